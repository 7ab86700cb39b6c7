/*
 * Checks how layouts travel between sessions as JSON: tracks are looked up by name, layouts are
 * exported and read back, damaged files are refused, and a layout in the editor takes over
 * imported strips. Most tests go through Desk, which opens the sample session in an editor and
 * ties an import to it. The lookup test needs no editor and works on a plain list of tracks.
 */
#include "KestovanApp/Model/Console/S6LayoutImport.h"
#include "Fixtures/S6Fixture.h"
#include "Fixtures/TestStudio.h"

#include <QJsonDocument>

namespace {

const QString music = "/Users/anna/Music/";

// The editor is declared before the import because the import is built from it. Both exist before
// the constructor body stores the sample file and opens it.
struct Desk : TestStudio {
    Desk()
    {
        put(music + "Night Train.ptx", file(S6Sample::song()));
        editor.open(S6EditorModel::read(mac, music + "Night Train.ptx"));
    }
    static QByteArray file(const S6Sample::Song &song)
    {
        return sessionFile(S6Sample::document(song), song.tracks);
    }
    // Returns the message of the failed read, or an empty string if the file was accepted.
    QString refusal(const QByteArray &bytes)
    {
        put(music + "Layouts.JSON", bytes);
        return failureOf([&] { S6LayoutImport::read(mac, music + "Layouts.JSON"); });
    }

    S6EditorModel editor{mac};
    S6LayoutImport import{mac, editor};
};

PortableLayout layout(const QString &name, const QStringList &tracks)
{
    PortableLayout layout{.name = name};
    for (const QString &track : tracks)
        layout.strips << PortableStrip{int(layout.strips.size()) + 1, track};
    return layout;
}

} // namespace

class S6LayoutImportTest : public QObject {
    Q_OBJECT

private Q_SLOTS:
    void findsTracksByName()
    {
        const S6::Track unknown{"kick", "0", S6::Kind(S6::Kind::Other, 4)};
        const S6::Track bass{"Bass", "1", S6::Kind::Audio}, low{"bass", "2", S6::Kind::Aux};
        const S6::Track kick{"Kick ", "3", S6::Kind::Audio}, cafe{"Cafe\u0301", "4", S6::Kind::Vca};
        const S6TrackNames names({unknown, bass, low, kick, cafe});
        // An exact name wins, so "bass" finds the second of the two. Otherwise case, outer spaces
        // and the way an accent is composed don't count, and the first match is taken. The track
        // of kind Other is passed over even though its name is exactly "kick".
        QCOMPARE(names.find("bass"), low);
        QCOMPARE(names.find("\tBASS "), bass);
        QCOMPARE(names.find("kick"), kick);
        QCOMPARE(names.find("CAF\u00c9"), cafe);
        PortableLayout asked = layout("A", {"Bass", "?", "bass", "?"});
        asked.strips << PortableStrip{300, "Bass"} << PortableStrip{1, "kick"};
        QVERIFY(names.missing(asked).names.isEmpty());
        QCOMPARE(names.missing(asked).unnamed, 2);
        // Strip numbers count from 1 and keys from 0. Strip 1 is asked for twice and the later
        // "kick" wins, strip 3 becomes key 2, and strip 300 is dropped along with the two unnamed
        // ones.
        QCOMPARE(names.strips(asked),
                 (S6::Strips{{0, S6::Assignment::track("3")}, {2, S6::Assignment::track("2")}}));
    }

    void exportsForOtherSessions()
    {
        Desk desk;
        desk.editor.rename(1, "R&B / “One”");
        const QByteArray file = desk.import.exportData();
        const QJsonObject json = QJsonDocument::fromJson(file).object();
        QCOMPARE(json.keys(), (QStringList{"exported", "format", "layouts", "session", "version"}));
        QCOMPARE(json["session"], "Night Train");
        desk.put(music + "Mine.json", file);

        S6Sample::Song other = S6Sample::song();
        other.layouts.resize(1);
        desk.put(music + "Other.ptx", Desk::file(other));
        // Copied before open() puts the other session in the editor, so the strips can be compared
        // afterwards.
        const S6::Surface exported = desk.editor.document().surface;
        desk.editor.open(S6EditorModel::read(desk.mac, music + "Other.ptx"));
        const auto source = S6LayoutImport::read(desk.mac, music + "Mine.json");
        QCOMPARE(source.name, "Mine");
        // The other session kept its first layout, so only the remaining three are added, which
        // makes four.
        for (const PortableLayout &layout : source.layouts.sliced(1))
            desk.import.add(layout, layout.name);
        const auto &now = desk.editor.document().surface.layouts;
        QCOMPARE(now.size(), 4);
        QCOMPARE(now[1].name, "R&B / “One”");
        for (int i = 1; i < 4; ++i) {
            QCOMPARE(now[i].strips, exported.layouts[i].strips);
            QCOMPARE(now[i].pos, i);
        }
    }

    void refusesOtherFiles()
    {
        Desk desk;
        const QByteArray good = desk.import.exportData();
        QCOMPARE(desk.refusal(good), "");
        QCOMPARE(desk.refusal(QByteArray(good).replace("\"version\" : 1", "\"version\" : 2")), "");
        QCOMPARE(desk.refusal(QByteArray(good).replace("S6 Layouts", "s6 layouts")),
                 "Couldn't read Layouts.JSON: Layouts.JSON isn't a Kestovan layouts file.");
        const QList<std::pair<QByteArray, QByteArray>> damages{
            {"\"fader\" : 2,", "\"fader\" : 1.5,"},
            {"\"fader\" : 2,", "\"fader\" : -9e18,"},
            {"\"fader\" : 2,", ""},
            {"\"session\"", "\"Session\""},
            {"\"exported\" : \"2", "\"exported\" : \"x"}};
        for (const auto &[before, after] : damages) {
            // Without this check, a text that the export doesn't contain would leave the file
            // undamaged.
            QVERIFY(good.contains(before));
            QVERIFY(desk.refusal(QByteArray(good).replace(before, after))
                        .startsWith("Couldn't read Layouts.JSON: "));
        }
        // Half a file, very deep nesting, no bytes at all and 20 MiB of spaces must each end in a
        // message.
        for (const QByteArray &bytes : {good.first(good.size() / 2), QByteArray(1 << 20, '['),
                                        QByteArray(), QByteArray(20 << 20, ' ')})
            QVERIFY(desk.refusal(bytes).startsWith("Couldn't read Layouts.JSON: "));
    }

    void replacesOnlyTheStrips()
    {
        Desk desk;
        const PortableLayout vocals = layout("Vocals", {"Hat", "Gone"});
        desk.editor.preview(vocals);
        desk.import.replace(vocals);
        const auto now = desk.editor.layout();
        QCOMPARE(now->pos, 5);
        QCOMPARE(now->from, 5);
        // "Hat" finds its track, while "Gone" has none in the session and leaves no strip.
        QCOMPARE(now->strips.size(), 1);
        QVERIFY(!desk.editor.console().preview);
        desk.editor.undo();
        // One undo() takes back the whole replacement.
        QVERIFY(!desk.editor.changed());
        QCOMPARE(desk.import.uniqueName("Vocals"), "Vocals 2");
        QCOMPARE(desk.import.uniqueName("Free"), "Free 2");
        // The same call with "Vocals" left the editor on number 5, and with this name it ends on
        // 6.
        desk.import.replace(layout("New", {"Hat"}));
        QCOMPARE(desk.editor.layout()->pos, 6);
    }
};

QTEST_GUILESS_MAIN(S6LayoutImportTest)
#include "S6LayoutImportTest.moc"
