#include "Fixtures/TestStudio.h"
#include "KestovanKit/Base/Bytes.h"
#include "KestovanKit/Preferences/SettingsMap.h"
#include "Studio/Samples/PrefsSample.h"

using namespace std::chrono_literals;
using State = StudioProgram::State;

static const QString prefs = "/Users/anna/Library/Preferences/Avid/Pro Tools/Pro Tools Prefs";
static const QString song = "/Users/anna/Documents/Song.ptx";

struct StudioWithProTools : TestStudio {
    const QByteArray before = PrefsSample().bytes(mac);

    StudioWithProTools()
    {
        proTools.install("2024.10.2");
        put(prefs, before);
        put(song, "a song");
    }
    void open(const QString &document = {})
    {
        workspace.open(*workspace.application("com.avid.ProTools"), document);
        runUntil(
            [this, &document] { return proTools.isRunning() && proTools.session() == document; });
    }
    qsizetype processes() const { return workspace.running("com.avid.ProTools").size(); }
};

static SpanRef firstSpan(Mac &mac)
{
    for (const Setting &setting : SettingsMap::bundled(mac).settings)
        if (setting.isMergeable()) return setting.spans.first();
    return {};
}

// What a person and other programs see of the studio's Pro Tools.
class StudioProToolsTest : public QObject {
    Q_OBJECT

private Q_SLOTS:
    void writesItsOwnMemoryWhenItQuits()
    {
        StudioWithProTools studio;
        studio.open();
        studio.put(prefs, "written while it ran");
        const SpanRef span = firstSpan(studio.mac);
        const QByteArray value(span.length, '\x7b');
        studio.proTools.hold(span, value);
        QVERIFY(studio.workspace.terminate(studio.proTools.pid()));
        QCOMPARE(studio.get(prefs), studio.proTools.memoryBytes().first(studio.before.size() / 2));
        QCOMPARE(studio.processes(), 1);
        studio.clock.advance(1s);
        const PrefsFile written(studio.get(prefs), BlockSchema::bundled(studio.mac));
        QCOMPARE(written.hex(span), hexText(value));
        QCOMPARE(written.bytes().size(), studio.before.size());
        QCOMPARE(studio.processes(), 0);
    }

    void savesWhileItSaves()
    {
        StudioWithProTools studio;
        studio.open();
        studio.proTools.writePreferences();
        studio.clock.advance(100ms);
        studio.proTools.setMemory(PrefsSample{.otherBlocks = 2}.bytes(studio.mac));
        studio.proTools.quit();
        studio.clock.advance(5s);
        QCOMPARE(studio.get(prefs), studio.proTools.memoryBytes());
    }

    void makesPreferencesWhenThereAreNone()
    {
        StudioWithProTools studio;
        for (const QByteArray &broken : {QByteArray(), studio.before.first(10)}) {
            studio.put(prefs, broken);
            studio.open();
            QCOMPARE(studio.get(prefs), studio.before);
            studio.proTools.forceQuit();
        }
    }

    void remembersItsSessions()
    {
        StudioWithProTools studio;
        studio.put("/Volumes/TRAVEL/Other.ptx", "another");
        studio.open("/Volumes/TRAVEL/Other.ptx");
        studio.open(song);
        studio.open("/Volumes/TRAVEL/Other.ptx");
        studio.proTools.quit();
        studio.clock.advance(1s);
        const QByteArray written = studio.get(prefs);
        const qsizetype other = written.indexOf("TRAVEL:Other.ptx");
        QVERIFY(other > 0 && other < written.indexOf("Macintosh HD:Users:anna:Documents:Song.ptx"));
        QCOMPARE(written.count("Other.ptx"), 1);
        QVERIFY(PrefsFile(written).indexEntries().headerOK);
    }

    void takesItsTimeToStart()
    {
        StudioWithProTools studio;
        QList<State> seen;
        const auto watch =
            studio.proTools.changed.subscribe([&] { seen << studio.proTools.state(); });
        const QString bundle = *studio.workspace.application("com.avid.ProTools");
        QVERIFY(studio.workspace.open(bundle));
        QVERIFY(studio.workspace.open(bundle, song));
        QCOMPARE(studio.processes(), 0);
        studio.clock.advance(5s);
        QCOMPARE(studio.processes(), 1);
        QCOMPARE(studio.proTools.state(), State::Starting);
        studio.clock.advance(10s);
        QCOMPARE(studio.proTools.session(), song);
        QCOMPARE(studio.processes(), 1);
        studio.proTools.uninstall();
        QVERIFY(!studio.workspace.application("com.avid.ProTools"));
    }

    void asksBeforeItLosesASession_data()
    {
        QTest::addColumn<QString>("button");
        QTest::addColumn<qsizetype>("processes");
        QTest::addRow("save") << "Save" << qsizetype(0);
        QTest::addRow("don't") << "Don't Save" << qsizetype(0);
        QTest::addRow("cancel") << "Cancel" << qsizetype(1);
    }
    void asksBeforeItLosesASession()
    {
        QFETCH(QString, button);
        QFETCH(qsizetype, processes);
        StudioWithProTools studio;
        studio.open(song);
        studio.proTools.edit();
        QVERIFY(studio.proTools.quit());
        studio.clock.advance(1h);
        QCOMPARE(studio.proTools.alert()->text, "Save changes to “Song” before closing?");
        QCOMPARE(studio.processes(), 1);
        studio.proTools.answer(button);
        studio.clock.advance(1s);
        QCOMPARE(studio.processes(), processes);
        QCOMPARE(studio.proTools.session(), processes ? song : QString());
        QCOMPARE(studio.get(song), "a song");
    }

    void staysWhenItRefusesOrHangs()
    {
        StudioWithProTools studio;
        studio.open();
        studio.proTools.refusesToQuit = true;
        QVERIFY(!studio.workspace.terminate(studio.proTools.pid()));
        studio.proTools.refusesToQuit = false;
        studio.proTools.hangs = true;
        QVERIFY(studio.workspace.terminate(studio.proTools.pid()));
        studio.clock.advance(1h);
        QCOMPARE(studio.processes(), 1);
        studio.proTools.setMemory(PrefsSample{.otherBlocks = 1}.bytes(studio.mac));
        studio.proTools.forceQuit();
        QCOMPARE(studio.processes(), 0);
        QCOMPARE(studio.get(prefs), studio.before);
    }
};

QTEST_GUILESS_MAIN(StudioProToolsTest)
#include "StudioProToolsTest.moc"
