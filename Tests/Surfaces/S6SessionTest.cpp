/*
 * Checks how a session's S6 data is read, changed and written back. A sample song becomes a
 * document, goes into a session file and is put into a TestStudio; S6Session::open reads it into a
 * surface, a test edits a copy of that, write stores it through a SafeWriter, and the file is
 * opened again and compared. A session writes against the file as it was when opened, so each
 * further change starts from a newly opened one. The rest is about what must not happen: unknown
 * content getting lost, damaged data being used, or a failed write leaving the file changed.
 */
#include "KestovanKit/Surfaces/S6Session.h"
#include "Fixtures/S6Fixture.h"
#include "Fixtures/TestStudio.h"
#include "KestovanKit/Preferences/PrefsHealth.h"
#include "KestovanKit/Sessions/SessionEditor.h"
#include "KestovanKit/Sessions/SessionFile.h"
#include "KestovanKit/Surfaces/S6Blank.h"
#include "Studio/Samples/KnobMapSample.h"

using S6::Assignment;
using Call = StudioFiles::Call;
using Edit = std::function<void(S6::Surface &, const S6Session &)>;

class S6SessionTest : public QObject {
    Q_OBJECT

    const QString path = "/Users/anna/Documents/Night Train/Night Train.ptx";

    // Puts the file at the one path that all tests share, so calling this again overwrites what an
    // earlier session was read from.
    S6Session opened(TestStudio &studio, const QByteArray &file)
    {
        studio.put(path, file);
        return S6Session::open(studio.mac, path);
    }
    S6Session opened(TestStudio &studio, const S6Sample::Song &song = S6Sample::song())
    {
        return opened(studio, sessionFile(S6Sample::document(song), song.tracks));
    }

    // Finds a track by its name and returns an assignment that holds its GUID. The first match
    // counts, so twins can't be told apart here. A missing name ends the whole run, since a test
    // can't go on without it.
    static Assignment track(const S6Session &session, const QString &name)
    {
        for (const S6::Track &track : session.tracks)
            if (track.name == name) return Assignment::track(track.guid);
        qFatal("no track %s", qPrintable(name));
    }

    // One change each, listed by the name that a failure shows. They rely on the sample song: four
    // layouts, locks on faders 22 and 23, and two knob maps. The session is passed along because
    // tracks have to be looked up in the very file that is edited.
    static QMap<QString, Edit> edits()
    {
        return {
            {"place a track",
             [](auto &s, auto &session) { s.layouts[1].strips[40] = track(session, "Click"); }},
            {"place past the 48th",
             [](auto &s, auto &session) { s.layouts[0].strips[70] = track(session, "Hall"); }},
            {"swap two faders",
             [](auto &s, auto &) { std::swap(s.layouts[1].strips[0], s.layouts[1].strips[3]); }},
            {"empty a fader", [](auto &s, auto &) { s.layouts[1].strips.remove(2); }},
            {"rename", [](auto &s, auto &) { s.layouts[1].name = "R&B <b>\"é\" '🎹' $1"; }},
            {"renumber", [](auto &s, auto &) { std::swap(s.layouts[1].pos, s.layouts[2].pos); }},
            {"another bank", [](auto &s, auto &) { s.layouts[2].bank += 3; }},
            {"add a layout",
             [](auto &s, auto &session) {
                 // Its number leaves a gap after the others, and one of its tracks is also locked,
                 // so a track may stand in several places.
                 s.layouts << S6::Layout{
                     "New", 77, {{0, track(session, "Hall")}, {3, s.locks.first()}}, 2, {}};
             }},
            {"delete a layout", [](auto &s, auto &) { s.layouts.removeAt(0); }},
            {"delete all layouts", [](auto &s, auto &) { s.layouts.clear(); }},
            {"lock a fader", [](auto &s, auto &session) { s.locks[1] = track(session, "Hall"); }},
            {"unlock one", [](auto &s, auto &) { s.locks.remove(22); }},
            {"unlock all", [](auto &s, auto &) { s.locks.clear(); }},
            {"no knob maps", [](auto &s, auto &) { s.knobMaps.clear(); }},
            {"knob maps turned round",
             [](auto &s, auto &) { std::swap(s.knobMaps[0], s.knobMaps[1]); }},
            {"another knob map",
             [](auto &s, auto &) {
                 // Goes in front of the others, so those move down by one.
                 s.knobMaps.prepend(*KnobMap::parse(KnobMapSample::file(KnobMapSample::reverb())));
             }},
        };
    }

private Q_SLOTS:
    void readsASong()
    {
        TestStudio studio;
        const S6Session session = opened(studio);
        QCOMPARE(session.name(), "Night Train");
        QCOMPARE(session.system, "S6 Studio A");
        QCOMPARE(session.host, "studio-a");
        QCOMPARE(session.openLayout, 1);
        QVERIFY(!session.isNew && !session.hasBlankLookupTables());
        QCOMPARE(session.tracks.size(), 41);
        // The kinds aren't plain numbers: a routing folder is told from a folder, and one without
        // a name of its own keeps its number, as track 38 does with 4.
        QCOMPARE(session.tracks[0].kind, S6::Kind(S6::Kind::RoutingFolder));
        QCOMPARE(session.tracks[11].kind, S6::Kind(S6::Kind::Aux));
        QCOMPARE(session.tracks[14].kind, S6::Kind(S6::Kind::Folder));
        QCOMPARE(session.tracks[38].kind, S6::Kind(S6::Kind::Other, 4));
        QCOMPARE(session.tracks[29].name, "Café Choir");
        QCOMPARE(session.tracks[29].color, 18);
        // The order counts from one, so the track at index 29 has 30.
        QCOMPARE(session.tracks[29].order, 30);

        const S6::Surface &surface = session.original;
        QCOMPARE(surface.layouts.size(), 4);
        // The angle brackets show that escaped characters come back as they were.
        QCOMPARE(surface.layouts[2].name, "Mix <A>");
        QCOMPARE(surface.layouts[2].pos, 2);
        QCOMPARE(surface.layouts[2].strips.size(), 9);
        QCOMPARE(session.nameOf(surface.layouts[2].strips[8]), "Lead Vox");
        QCOMPARE(session.nameOf(surface.locks[23]), "Master");
        QCOMPARE(surface.knobMaps.size(), 2);
        QCOMPARE(surface.knobMaps[0].name, "Seven Bands & Filters");
    }

    // Reading back finds a track by its UID alone; a console looks at all the rest, too.
    void placesATrackAsAConsoleWould()
    {
        // Lists the attributes of all track tags, with each lookup number replaced by the text it
        // stands for. Two documents that number their entries differently but mean the same then
        // compare as equal.
        const auto tags = [](const S6XML &document) {
            QList<QMap<QString, QString>> all;
            for (const auto &tag : document.trackTags()) {
                auto attributes = document.attributes(tag);
                for (const auto &[name, table] : S6XML::lookups)
                    attributes[name] = document.table(table).value(attributes[name].toLongLong());
                all << attributes;
            }
            return all;
        };
        TestStudio studio;
        const S6Session session = opened(studio);
        S6Sample::Song song = S6Sample::song();
        S6::Surface wanted = session.original;
        // The same layout is built twice: once in the sample, which is written the way a console
        // does it, and once in the surface that the editor has to write.
        song.layouts << S6Sample::Layout{"All", 9};
        wanted.layouts << S6::Layout{"All", 9, {}, 0, {}};
        for (int i = 0; i < song.tracks.size(); ++i) {
            // Tracks of a kind without an S6 type can't be on a fader and are left out on both
            // sides, which leaves gaps in the faders.
            if (!session.tracks[i].kind.s6Type()) continue;
            song.layouts.last().tracks[i] = i;
            wanted.layouts.last().strips[i] = Assignment::track(session.tracks[i].guid);
        }
        session.write(studio.mac, SafeWriter(studio.mac), wanted);
        QCOMPARE(tags(S6Session::open(studio.mac, path).document),
                 tags(S6XML(S6Sample::document(song))));
    }

    // Forms in which the same data may arrive. Each row is a complete session file, and the test
    // runs all edits on it.
    void writesWhatWasAskedFor_data()
    {
        QTest::addColumn<QByteArray>("file");
        const S6Sample::Song song = S6Sample::song();
        const QByteArray document = S6Sample::document(song);
        // The last argument goes to sessionFile and chooses how the file is scrambled; 0 leaves it
        // plain.
        const auto row = [&](const char *name, QByteArray text, int scrambling = 5) {
            QTest::newRow(name) << sessionFile(text, song.tracks, scrambling);
        };
        row("as a console writes it", document);
        row("an older session", document, 1);
        row("not scrambled", document, 0);
        row("CR LF", QByteArray(document).replace("\n", "\r\n"));
        // Removes each line break with the indentation after it, so there is no line left to copy
        // the layout of new ones from.
        row("on one line",
            QString::fromUtf8(document).replace(QRegularExpression("\\n *"), "").toUtf8());
        // The layout "Tracking" loses both, and the edits still have to hit the right one.
        row("a layout without name and number",
            QByteArray(document).replace(" NAME=\"Tracking\" POS=\"1\"", " COLOR=\"1\""));
        // Single quotes around the name and blanks around an equals sign are as valid in XML, so a
        // plain search for NAME=" would miss them.
        row("other quotes and blanks",
            QString::fromUtf8(document)
                .replace(QRegularExpression("NAME=\"([^\"]*)\" POS=\""), "NAME='\\1' POS = \"")
                .toUtf8());
        row("knob maps indented anyhow",
            QByteArray(document).replace("\n     <", "\n  \t <").replace("\n       <", "\n <"));
        S6Sample::Song odd = song;
        odd.layouts[2].bank = 8;
        // Layouts 2 and 3 now share a number, and the first and last change places in the file.
        // Neither number nor place alone can identify a layout any more.
        odd.layouts[3].number = 2; // twice
        odd.layouts.swapItemsAt(0, 3);
        row("numbers twice, out of order, with a bank", S6Sample::document(odd));
    }
    void writesWhatWasAskedFor()
    {
        QFETCH(QByteArray, file);
        const auto all = edits();
        TestStudio studio;
        SafeWriter writer(studio.mac);
        // Each edit starts from the same file again, so one can't hide what another broke.
        for (auto edit = all.begin(); edit != all.end(); ++edit) {
            studio.clock.advance(std::chrono::minutes(1));
            const S6Session session = opened(studio, file);
            S6::Surface wanted = session.original;
            (*edit)(wanted, session);
            const auto backup = session.write(studio.mac, writer, wanted).backup;
            QVERIFY2(backup && backup->endsWith(" · before S6 editor"), qPrintable(edit.key()));
            // The backup has to be the file byte for byte, including how it was scrambled.
            QCOMPARE(studio.get(*backup), file);

            // The order in the file may differ from that in the surface, so both are sorted by
            // number first. The sort has to be stable: two layouts with the same number must keep
            // their order, or the comparison would depend on chance.
            std::stable_sort(wanted.layouts.begin(), wanted.layouts.end(),
                             [](const auto &a, const auto &b) { return a.pos < b.pos; });
            S6Session written = S6Session::open(studio.mac, path);
            std::stable_sort(written.original.layouts.begin(), written.original.layouts.end(),
                             [](const auto &a, const auto &b) { return a.pos < b.pos; });
            QVERIFY2(written.original == wanted, qPrintable(edit.key()));
            // Each track tag has to find its entry in the tables, or the session would be one that
            // needs a repair.
            QCOMPARE(written.document.unnamedTracks(), 0);

            // Decoded, because scrambled bytes would hide which blocks are the same.
            const PrefsFile before(SessionFile::decode(file).bytes);
            const PrefsFile after(SessionFile::decode(studio.get(path)).bytes);
            QVERIFY(PrefsHealth::check(after.bytes(), PrefsHealth::sessionStart).isEmpty());
            for (const PrefsBlock &block : before.blocks()) {
                // These three blocks may differ after a write. Any other has to be the same byte
                // for byte, wherever in the file it lies now.
                if (block.key() == u"pointer#0" || block.key() == u"0002#0" ||
                    block.key() == u"2302#0")
                    continue;
                const PrefsBlock *same = after.block(block.key());
                QCOMPARE(after.bytes().mid(same->position, same->size + 7),
                         before.bytes().mid(block.position, block.size + 7));
            }
        }
    }

    void leavesAloneWhatDidNotChange()
    {
        TestStudio studio;
        SafeWriter writer(studio.mac);
        const S6Session session = opened(studio);
        // Writing what was read does nothing, not even a backup.
        QVERIFY(!session.write(studio.mac, writer, session.original).backup);
        QVERIFY(writer.backups(path).isEmpty());

        // What the editor doesn't understand stays beside what it changes.
        QByteArray document = S6Sample::document(S6Sample::song());
        document.replace("<Strip POS=\"4\">", "<Strip POS=\"4\" COLOR=\"7\">");
        // Text, an element and a comment that the surface has no field for, on a fader without a
        // track.
        document.replace("<Strip POS=\"47\" />",
                         "<Strip POS=\"47\"><Context>Send A</Context></Strip><!-- end -->");
        const S6Session odd = opened(studio, sessionFile(document, S6Sample::song().tracks));
        S6::Surface wanted = odd.original;
        // Moves a track from fader 4 to 45 within one layout.
        wanted.layouts[1].strips[45] = wanted.layouts[1].strips.take(4);
        wanted.layouts[2].strips.remove(0);
        odd.write(studio.mac, writer, wanted);
        const QByteArray written = S6Session::open(studio.mac, path).document.bytes();
        // Compared by count with the document of before: nothing may vanish, and nothing may be
        // doubled.
        QCOMPARE(written.count("<!-- end -->"), document.count("<!-- end -->"));
        QCOMPARE(written.count("Send A"), document.count("Send A"));
        QCOMPARE(written.count("COLOR=\"7\""), document.count("COLOR=\"7\""));
        // The unknown attribute went along with the moved track. It is there once because only one
        // layout was changed.
        QCOMPARE(written.count("<Strip POS=\"45\" COLOR=\"7\">"), 1);
    }

    void endsNewLinesAsTheOthers()
    {
        TestStudio studio;
        SafeWriter writer(studio.mac);
        S6Sample::Song song = S6Sample::song();
        // Without locks the section starts out empty, and the new line there has no neighbor to
        // take its ending from.
        song.locked.clear();
        const S6Session session = opened(
            studio, sessionFile(S6Sample::document(song).replace("\n", "\r\n"), song.tracks));
        S6::Surface wanted = session.original;
        // Adds something to each of the three sections: locks, layouts and knob maps.
        wanted.locks[3] = track(session, "Hall");
        wanted.layouts << S6::Layout{"New", 77, {{0, track(session, "Click")}}, 0, {}};
        wanted.knobMaps << *KnobMap::parse(KnobMapSample::file(KnobMapSample::reverb()));
        session.write(studio.mac, writer, wanted);
        const QByteArray written = S6Session::open(studio.mac, path).document.bytes();
        // If both counts are the same, each LF has its CR before it.
        QCOMPARE(written.count("\n"), written.count("\r\n"));
    }

    void leavesOutWhatXmlCannotHold()
    {
        TestStudio studio;
        SafeWriter writer(studio.mac);
        S6Sample::Song song = S6Sample::song();
        for (S6Sample::Track &track : song.tracks)
            if (track.name == "Click") track.name = "Tick\x02";
        const S6Session session = opened(studio, song);
        S6::Surface wanted = session.original;
        // The string is in two parts because the B would otherwise be read as a hex digit of the
        // escape, which would make it one character.
        wanted.layouts[1].name = "A\x01"
                                 "B";
        wanted.layouts[1].strips[40] = track(session, "Tick\x02");
        session.write(studio.mac, writer, wanted);
        const S6Session written = S6Session::open(studio.mac, path);
        QCOMPARE(written.original.layouts[1].name, "AB");
        // The track is stored by its GUID, so it is still found although its name is written as
        // "Tick".
        QCOMPARE(written.original.layouts[1].strips, wanted.layouts[1].strips);
        QVERIFY(written.document.bytes().contains(">Tick</Entry>"));
    }

    void keepsTwinsApart()
    {
        TestStudio studio;
        SafeWriter writer(studio.mac);
        S6Sample::Song song = S6Sample::song();
        for (int i : {1, 2})
            song.layouts[i].name = "Twin", song.layouts[i].number = 4;
        QByteArray document = S6Sample::document(song);
        for (const char *mark : {"first", "second"}) { // what the editor doesn't know
            // Finds the first twin that has no mark yet. The search text ends in the closing
            // bracket, and offset 14 is right before it; once the mark is in between, the next
            // round no longer finds this one and goes on to the other.
            const qsizetype at = document.indexOf("\"Twin\" POS=\"4\">");
            document.insert(at + 14, " MARK=\"" + QByteArray(mark) + '"');
        }
        const S6Session session = opened(studio, sessionFile(document, song.tracks));
        S6::Surface wanted = session.original;
        // Changes a third layout. If both twins were matched to the same old text, one mark would
        // be there twice and the other would be gone.
        wanted.layouts[3].name = "Renamed";
        session.write(studio.mac, writer, wanted);
        const QByteArray written = S6Session::open(studio.mac, path).document.bytes();
        QCOMPARE(written.count("MARK=\"first\""), 1);
        QCOMPARE(written.count("MARK=\"second\""), 1);
    }

    void followsTheOpenLayout()
    {
        TestStudio studio;
        SafeWriter writer(studio.mac);
        const S6Session session = opened(studio);
        S6::Surface wanted = session.original;
        // The open layout is remembered by its number, 1. When the layout itself moves to number
        // 2, the open one has to follow it there.
        std::swap(wanted.layouts[1].pos, wanted.layouts[2].pos);
        session.write(studio.mac, writer, wanted);
        QCOMPARE(S6Session::open(studio.mac, path).openLayout, 2);
    }

    void addsALayoutAfterAllWereDeleted()
    {
        TestStudio studio;
        SafeWriter writer(studio.mac);
        // An empty surface deletes all layouts, locks and knob maps.
        opened(studio).write(studio.mac, writer, {});
        // Opened again, as the next write has to start from the file as it is now, and from
        // sections with nothing in them to copy.
        const S6Session empty = S6Session::open(studio.mac, path);
        QCOMPARE(empty.original, S6::Surface{});
        S6::Surface wanted;
        wanted.layouts << S6::Layout{"Again", 1, {{0, track(empty, "Hall")}}};
        empty.write(studio.mac, writer, wanted);
        QCOMPARE(S6Session::open(studio.mac, path).original, wanted);
    }

    void startsASessionThatWasNeverOnAConsole()
    {
        TestStudio studio;
        SafeWriter writer(studio.mac);
        // Keeps what a session from a console looks like, so that one without S6 data can start
        // from it. The host and system checked below come from there.
        S6Blank::learn(studio.mac, opened(studio));
        // The same tracks, but with the S6 block of a session that no console has ever saved.
        const auto blocks = S6Sample::trackBlocks(S6Sample::song().tracks)
                            << S6Sample::neverOnAConsole();
        const S6Session fresh = opened(studio, sessionFile(blocks));
        QVERIFY(fresh.isNew);
        QCOMPARE(fresh.templateFrom, "Night Train");
        QCOMPARE(fresh.system, "S6 Studio A");
        QCOMPARE(fresh.host, "studio-a");
        QCOMPARE(fresh.original.layouts, {(S6::Layout{"Title Layout", 0, {}})});
        QVERIFY(fresh.original.locks.isEmpty() && fresh.original.knobMaps.isEmpty());
        QVERIFY(!fresh.openLayout);
        // Opening a new session and writing it without a change leaves the file alone.
        QVERIFY(!fresh.write(studio.mac, writer, fresh.original).backup);

        S6::Surface wanted = fresh.original;
        wanted.layouts[0].strips[3] = track(fresh, "Café Choir");
        wanted.locks[9] = track(fresh, "Plate");
        fresh.write(studio.mac, writer, wanted);
        const S6Session written = S6Session::open(studio.mac, path);
        QVERIFY(!written.isNew);
        QCOMPARE(written.original, wanted);

        // The one that comes with the program does as well.
        studio.files.remove(S6Blank::templatePath(studio.mac));
        // With the learned template removed, opening falls back on the bundled one. The surface
        // from before can be written again, since the tracks and so their GUIDs are the same.
        const S6Session bundled = opened(studio, sessionFile(blocks));
        QCOMPARE(bundled.original.layouts.size(), 1);
        bundled.write(studio.mac, writer, wanted);
        QCOMPARE(S6Session::open(studio.mac, path).original, wanted);
    }

    void namesProToolsAsTheConsoleDoes()
    {
        // The text before the first dot counts, and a full year is cut to its last two digits:
        // 2024.10.2 gives 24. A plain 123 stays whole, so it isn't a cut to two digits in general.
        // An empty or missing version counts as 26.
        const QList<std::pair<std::optional<QString>, QString>> versions{
            {"2024.10.2", "24"}, {"24.6", "24"}, {"123.4", "123"}, {"", "26"}, {{}, "26"}};
        for (const auto &[version, major] : versions)
            QCOMPARE(S6Blank::appName(version), "Pro Tools " + major + "Mac");
    }

    // Each fault strikes between opening and writing.
    void refusesOrPutsBack_data()
    {
        QTest::addColumn<std::function<void(TestStudio &)>>("fault");
        QTest::addColumn<QString>("message");
        QTest::addColumn<bool>("asBefore");
        // The last value tells whether the file has to be as it was when opened. It is off where
        // the fault itself changes or deletes the file.
        const auto row = [](const char *name, std::function<void(TestStudio &)> fault,
                            const QString &message, bool asBefore = true) {
            QTest::newRow(name) << fault << message << asBefore;
        };
        const char *changed = "Night Train.ptx changed on disk since it was opened here. Open it "
                              "again, then make the changes.";
        row("saved by Pro Tools", [this](auto &s) { s.put(path, "theirs"); }, changed, false);
        row(
            "deleted", [this](auto &s) { s.files.remove(path); },
            "“" + path + "” isn't there any more.", false);
        // The write goes through, but what lands on disk is wrong. This is noticed by reading it
        // back, and the backup replaces it.
        row(
            "lands damaged", [](auto &s) { s.files.damage("Night Train.ptx"); },
            "Safety check failed: Night Train.ptx didn't read back as written, so the backup was "
            "put back.");
    }
    void refusesOrPutsBack()
    {
        QFETCH(std::function<void(TestStudio &)>, fault);
        QFETCH(QString, message);
        QFETCH(bool, asBefore);
        TestStudio studio;
        SafeWriter writer(studio.mac);
        const S6Session session = opened(studio);
        // Read before the fault, to have the bytes that a refused or undone write must leave.
        const QByteArray before = studio.get(path);
        fault(studio);
        S6::Surface wanted = session.original;
        wanted.locks.clear();
        QCOMPARE(failureOf([&] { session.write(studio.mac, writer, wanted); }), message);
        if (asBefore) QCOMPARE(studio.get(path), before);
    }

    void revertsAndCanUndoThat()
    {
        TestStudio studio;
        SafeWriter writer(studio.mac);
        const S6Session session = opened(studio);
        const QByteArray first = studio.get(path);
        S6::Surface wanted = session.original;
        wanted.locks.clear();
        const QString backup = *session.write(studio.mac, writer, wanted).backup;
        const QByteArray second = studio.get(path);
        // The clock has to move, so that the backup made by the revert is newer than the first and
        // comes first in the list.
        studio.clock.advance(std::chrono::minutes(1));
        SessionEditor::revert(writer, path, backup);
        QCOMPARE(studio.get(path), first);
        // A revert makes its own backup of what it replaces, so it can be undone in the same way.
        const QString undo = writer.backups(path).first().path;
        QVERIFY(undo.endsWith("before Revert"));
        QCOMPARE(studio.get(undo), second);

        // With the backup itself no longer a session, the revert has to fail and leave the current
        // file in place.
        studio.put(backup, "not a session");
        QVERIFY(!failureOf([&] { SessionEditor::revert(writer, path, backup); }).isEmpty());
        QCOMPARE(studio.get(path), first);
    }

    void tellsWhatIsWrong_data()
    {
        QTest::addColumn<QByteArray>("file");
        QTest::addColumn<QString>("message");
        const auto row = [](const char *name, const QByteArray &file, const char *message) {
            QTest::newRow(name) << file << QString::fromUtf8(message);
        };
        const auto tracks = S6Sample::song().tracks;
        const QByteArray document = S6Sample::document(S6Sample::song());
        // Changes the bytes of the S6 block itself and puts it into a file without track blocks,
        // so that only the block can be what is refused.
        const auto withBlock = [&](auto change) {
            BlockFile::Block block = S6Sample::s6Block(document);
            change(block.payload);
            return sessionFile(QList<BlockFile::Block>{block});
        };
        const char *laidOut =
            "Safety check failed: Night Train.ptx's S6 data isn't laid out as expected, so the S6 "
            "editor can't use it.";
        row("no session", "RIFF", "This isn't a Pro Tools session or template file.");
        // A session with tracks but no S6 block at all. This differs from one that was never on a
        // console, which has an empty block to fill.
        row("no place", sessionFile(S6Sample::trackBlocks(tracks)),
            "Night Train.ptx has no place for S6 data, so the S6 editor can't use it.");
        row("one byte on", withBlock([](auto &block) { block.insert(36, ' '); }), laidOut);
        // One byte more than the length that the block states.
        row("longer than it says", withBlock([](auto &block) { block += ' '; }), laidOut);
        // The byte FF occurs nowhere in valid UTF-8.
        row("not UTF-8", withBlock([](auto &block) { block[60] = '\xFF'; }), laidOut);
        // Four bytes of which the last isn't zero: too little for data, yet not the blank state of
        // a new session.
        row("neither empty nor filled",
            withBlock([](auto &block) { block = QByteArray(3, 0) + '\1'; }),
            "Safety check failed: Night Train.ptx's S6 block isn't laid out as expected, so the S6 "
            "editor can't use "
            "it.");
        row("no layouts", sessionFile(QByteArray(document).replace("Layouts>", "Layout_>"), tracks),
            "Safety check failed: Night Train.ptx's S6 data has no layouts section, so the S6 "
            "editor can't use it.");
    }
    void tellsWhatIsWrong()
    {
        QFETCH(QByteArray, file);
        QFETCH(QString, message);
        TestStudio studio;
        // All of these fail on opening already, so no surface is ever offered for editing.
        QCOMPARE(failureOf([&] { opened(studio, file); }), message);
    }

    // Documents that can be opened but have a flaw where the edit has to write. Each row pairs the
    // flaw with an edit that touches it.
    void refusesWhatWouldLoseSomething_data()
    {
        QTest::addColumn<QByteArray>("find");
        QTest::addColumn<QByteArray>("with");
        QTest::addColumn<Edit>("edit");
        const auto row = [](const char *name, const char *find, const char *with, Edit edit) {
            QTest::newRow(name) << QByteArray(find) << QByteArray(with) << edit;
        };
        const Edit knobs = [](auto &s, auto &) { s.knobMaps.clear(); };
        const Edit layouts = [](auto &s, auto &) { s.layouts.removeFirst(); };
        const Edit place = [](auto &s, auto &session) {
            s.layouts[1].strips[40] = track(session, "Click");
        };
        row("a knob map left open", "</KnobMaps>", "<KnobMap></KnobMaps>", knobs);
        // There is no section to put the new knob map into.
        row("no knob maps", "KnobMaps>", "Knobs>", [](auto &s, auto &) {
            s.knobMaps << *KnobMap::parse(KnobMapSample::file(KnobMapSample::reverb()));
        });
        row("a layout left open", "</Layouts>", "<Layout NAME=\"x\" POS=\"9\"></Layouts>", layouts);
        row("a fader left open", "<Strip POS=\"41\" />", "<Strip POS=\"41\">", place);
        // Without a table of names, a newly placed track would have no place for its name.
        row("no table", "TYPE=\"NameID\"", "TYPE=\"Names\"", place);
        // A position so high that filling up the faders before it would never end in practice.
        row("a fader far out", "<Strip POS=\"47\" />",
            "<Strip POS=\"2000000000\"><Track UID=\"1\" /></Strip>", place);
        // The highest number in use is one below the largest that 32 bits hold, so the track has
        // no room for new entries.
        row("no free number", "<Entry ID=\"1\">", "<Entry ID=\"4294967294\">", place);
    }
    void refusesWhatWouldLoseSomething()
    {
        QFETCH(QByteArray, find);
        QFETCH(QByteArray, with);
        QFETCH(Edit, edit);
        TestStudio studio;
        SafeWriter writer(studio.mac);
        QByteArray document = S6Sample::document(S6Sample::song());
        // Makes sure that the row changes something. Otherwise the test would run on a sound
        // document.
        QVERIFY(document.contains(find));
        const S6Session session =
            opened(studio, sessionFile(document.replace(find, with), S6Sample::song().tracks));
        const QByteArray before = studio.get(path);
        S6::Surface wanted = session.original;
        edit(wanted, session);
        const QString message = failureOf([&] { session.write(studio.mac, writer, wanted); });
        QVERIFY2(message.startsWith("Safety check failed: "), qPrintable(message));
        // A refusal has to come before anything is written.
        QCOMPARE(studio.get(path), before);
    }

    // Found by their names when they were imported anew, tracks are identified from then on.
    void identifiesTracksThatWereImportedAnew()
    {
        TestStudio studio;
        S6Sample::Song song = S6Sample::song();
        song.layouts = {{"Mix", 1, {{0, 1}, {1, 2}}}};
        song.locked = {};
        const QByteArray document = S6Sample::document(song);
        // The document was made with the old GUIDs, so after this only the names lead from the
        // faders to the tracks.
        for (S6Sample::Track &track : song.tracks)
            std::reverse(track.guid.begin(), track.guid.end());
        const S6Session session = opened(studio, sessionFile(document, song.tracks));
        S6::Surface wanted = session.original;
        // Any change will do to have the file written; this one moves a track from fader 0 to 7.
        wanted.layouts[0].strips[7] = wanted.layouts[0].strips.take(0);
        session.write(studio.mac, SafeWriter(studio.mac), wanted);
        const QByteArray written = S6Session::open(studio.mac, path).document.bytes();
        // Now the names no longer fit either. The faders are found again only if the write
        // replaced the old GUIDs by those of the session's tracks.
        for (S6Sample::Track &track : song.tracks)
            track.name += " 2";
        QCOMPARE(opened(studio, sessionFile(written, song.tracks)).original, wanted);
    }
};

QTEST_GUILESS_MAIN(S6SessionTest)
#include "S6SessionTest.moc"
