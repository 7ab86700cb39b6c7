/*
 * Drives the studio's simulated Pro Tools and checks what it leaves in the preferences file, the
 * session, the process list and the window notifications. StudioWithProTools installs the program
 * and lays down both files, and its open() runs the studio until the wanted session is open.
 * Settings live in the program's memory while it runs and reach the file when it writes them, so
 * tests change that memory, quit, advance the clock and then read the file. Time passes on the
 * studio's clock, which is why the steps between quitting and checking must advance it.
 */
#include "Fixtures/TestStudio.h"
#include "KestovanKit/Base/Bytes.h"
#include "KestovanKit/Preferences/SettingsMap.h"
#include "Studio/Samples/PrefsSample.h"
#include "Studio/Samples/SessionSample.h"

using namespace std::chrono_literals;
using State = StudioProgram::State;

static const QString prefs = "/Users/anna/Library/Preferences/Avid/Pro Tools/Pro Tools Prefs";
static const QString song = "/Users/anna/Documents/Song.ptx";

struct StudioWithProTools : TestStudio {
    // Built from mac, which the base class has already constructed when this member is
    // initialised. Tests compare the file with these bytes to see whether it came back whole or
    // was left alone.
    const QByteArray before = PrefsSample().bytes(mac);

    StudioWithProTools()
    {
        proTools.install("2024.10.2");
        put(prefs, before);
        put(song, "a song");
    }
    // Returns once Pro Tools runs with exactly this document; the empty default waits for a start
    // without a session. If the program already runs, the session alone decides how long this
    // takes.
    void open(const QString &document = {})
    {
        // application() gives an optional, so dereferencing it needs the install() from the
        // constructor.
        workspace.open(*workspace.application("com.avid.ProTools"), document);
        runUntil(
            [this, &document] { return proTools.isRunning() && proTools.session() == document; });
    }
    qsizetype processes() const { return workspace.running("com.avid.ProTools").size(); }
};

// Takes the first mergeable setting in the map's own order, and of that its first span. A map
// without a mergeable setting gives an empty SpanRef.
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
        // The program has its settings in memory by now, so this text has to be gone after it
        // quits.
        studio.put(prefs, "written while it ran");
        const SpanRef span = firstSpan(studio.mac);
        const QByteArray value(span.length, '\x7b');
        studio.proTools.hold(span, value);
        QVERIFY(studio.workspace.terminate(studio.proTools.pid()));
        // Right after terminate() half of the bytes are in the file and the process still exists.
        // The rest follows within the next second, so a reader that comes too early finds a cut
        // file.
        QCOMPARE(studio.get(prefs), studio.proTools.memoryBytes().first(studio.before.size() / 2));
        QCOMPARE(studio.processes(), 1);
        studio.clock.advance(1s);
        const PrefsFile written(studio.get(prefs), BlockSchema::bundled(studio.mac));
        QCOMPARE(written.hex(span), hexText(value));
        // The short text put there earlier must be replaced in full, not just patched at the span.
        QCOMPARE(written.bytes().size(), studio.before.size());
        QCOMPARE(studio.processes(), 0);
    }

    void savesWhileItSaves()
    {
        StudioWithProTools studio;
        studio.open();
        studio.proTools.writePreferences();
        studio.clock.advance(100ms);
        // The memory changes 100 ms after the first write began, and quitting starts a second one.
        // What remains in the end must be the later memory in full, with nothing of the first
        // write landing on top.
        studio.proTools.setMemory(PrefsSample{.otherBlocks = 2}.bytes(studio.mac));
        studio.proTools.quit();
        studio.clock.advance(5s);
        QCOMPARE(studio.get(prefs), studio.proTools.memoryBytes());
    }

    void makesPreferencesWhenThereAreNone()
    {
        StudioWithProTools studio;
        // Two kinds of unusable file: an empty one, and one cut after ten bytes.
        for (const QByteArray &broken : {QByteArray(), studio.before.first(10)}) {
            studio.put(prefs, broken);
            studio.open();
            // Compared while the program still runs, so the fresh preferences are written at the
            // start and not at the end.
            QCOMPARE(studio.get(prefs), studio.before);
            // A forced end writes nothing, so the next round begins with just the broken file it
            // puts there.
            studio.proTools.forceQuit();
        }
    }

    // Opening Other, Song and Other again must leave Other first, Song second, and Other listed
    // once.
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
        // A missing name gives -1. If Other is missing the first half fails, and if Song is
        // missing no position of Other is below -1, so the check covers presence as well as order.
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
        // The second request comes before the first has produced a process. It must join that
        // start and hand over its document, not launch a second program.
        QVERIFY(studio.workspace.open(bundle, song));
        QCOMPARE(studio.processes(), 0);
        // The stages are: no process right after opening, one process in Starting five seconds
        // later, and the song once the start is done.
        studio.clock.advance(5s);
        QCOMPARE(studio.processes(), 1);
        QCOMPARE(studio.proTools.state(), State::Starting);
        studio.runUntil([&] { return studio.proTools.session() == song; });
        QCOMPARE(studio.processes(), 1);
        studio.proTools.uninstall();
        QVERIFY(!studio.workspace.application("com.avid.ProTools"));
    }

    // The number is how many Pro Tools processes remain after the answer: 0 when quitting goes on,
    // 1 when it is cancelled.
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
        // quit() has returned true, yet the question keeps the process alive however long nobody
        // answers.
        studio.clock.advance(1h);
        QCOMPARE(studio.proTools.alert()->text, "Save changes to “Song” before closing?");
        QCOMPARE(studio.processes(), 1);
        studio.proTools.answer(button);
        studio.finishWork();
        studio.clock.advance(1s);
        QCOMPARE(studio.processes(), processes);
        // The count serves as a condition: 1 means the song is still open, 0 means there is no
        // session left.
        QCOMPARE(studio.proTools.session(), processes ? song : QString());
        QCOMPARE(studio.get(song), "a song");
    }

    // Preferences and Options-menu settings that a session brings along, and keeps when saved.
    void takesUpWhatASessionHolds()
    {
        StudioWithProTools studio;
        const QString label = "MIDI / Note Display / Note Display";
        const Setting setting = *studio.proToolsScreen->maps().settings.setting(label);
        // Picks a value that differs from the factory one. If the factory value goes by the first
        // name the last is taken, otherwise the first.
        const QStringList other =
            setting.values.value(setting.valueName(setting.factory) == setting.values.firstKey()
                                     ? setting.values.lastKey()
                                     : setting.values.firstKey());
        // A setting with a single value would give the factory value again, and the checks below
        // would prove nothing.
        QVERIFY(!other.isEmpty() && other != setting.factory);
        studio.put(song, SessionSample::make({.settings = {{label, other}, {"countOff", {"on"}}}}));
        studio.put("/a.ptx", SessionSample::make({}));
        const auto held = [&] { return hexText(studio.proTools.held(setting.spans[0])); };
        const auto saved = [&] { return SessionSample::heldIn(studio.get(song)).settings; };

        studio.open();
        QCOMPARE(held(), setting.factory[0]);
        studio.open(song);
        QCOMPARE(held(), other[0]);
        // Puts the factory value back in memory only. The file keeps its two entries until
        // saveSession() has run.
        studio.proTools.hold(setting.spans[0], *bytesFromHex(setting.factory[0]));
        QCOMPARE(saved().size(), 2);
        studio.await(studio.proTools.saveSession());
        // Saving writes the full set of 33 entries where there were two. The label now has the
        // value from memory, while countOff keeps what the session brought.
        QCOMPARE(saved().size(), 19 + 14);
        QCOMPARE(saved()[label], setting.factory);
        QCOMPARE(saved()["countOff"], QStringList("on"));
        studio.open("/a.ptx");
        QCOMPARE(held(), setting.factory[0]);
    }

    void tellsWhatHappensToItsWindows()
    {
        StudioWithProTools studio;
        studio.open();
        QStringList told;
        std::vector<Subscription> watching;
        // The callback copies name, because the loop variable is gone by the time a notification
        // arrives.
        for (const QString name : {"AXWindowCreated", "AXUIElementDestroyed", "AXMainWindowChanged",
                                   "AXFocusedWindowChanged", "AXTitleChanged"})
            watching.push_back(*studio.accessibility.observe(studio.proTools.pid(), name,
                                                             [&told, name] { told << name; }));
        // Gives the notifications caused by one action, in order and without their prefix:
        // AXWindowCreated followed by AXMainWindowChanged becomes "WindowCreated
        // MainWindowChanged". Clearing first keeps earlier ones out.
        const auto after = [&](const std::function<void()> &act) {
            told.clear();
            act();
            studio.finishWork();
            studio.clock.advance(5s);
            return told.join(u' ').remove("AX");
        };
        const QString another = " MainWindowChanged FocusedWindowChanged";
        QCOMPARE(after([&] { studio.proTools.openSession(song); }), "WindowCreated" + another);
        QCOMPARE(after([&] { studio.proTools.edit(); }), "TitleChanged");
        QCOMPARE(after([&] { studio.proTools.saveSession(); }), "TitleChanged");
        QCOMPARE(after([&] { studio.proTools.play(); }), "");
        // Closing also changes the main and focused window, after the closed one is reported as
        // destroyed.
        QCOMPARE(after([&] { studio.proTools.closeSession(); }), "UIElementDestroyed" + another);

        // From here on one notification is on offer, so observe() comes back empty for the others.
        studio.accessibility.offers = [&](qint64, const QString &name) {
            return name == u"AXTitleChanged";
        };
        QVERIFY(!studio.accessibility.observe(studio.proTools.pid(), "AXWindowCreated", [] {}));
        QVERIFY(studio.accessibility.observe(studio.proTools.pid(), "AXTitleChanged", [] {}));
    }

    void takesItsTimeToOpenASession()
    {
        StudioWithProTools studio;
        studio.open();
        studio.proTools.openingTime = 20s;
        studio.proTools.openSession(song);
        studio.finishWork();
        studio.clock.advance(5s);
        // Looks at the first item of the Options menu alone; an empty menu counts as not usable.
        const auto usable = [&] {
            for (const StudioMenuItem &item : studio.proToolsScreen->optionsMenu())
                return item.enabled;
            return false;
        };
        // The session is named after 5 s although opening takes 20 s, so session() does not tell
        // that the program is ready. The menu does, at 25 s.
        QCOMPARE(studio.proTools.session(), song);
        QVERIFY(!usable());
        studio.clock.advance(20s);
        QVERIFY(usable());
    }

    void writesOnAfterItsEnd()
    {
        StudioWithProTools studio;
        studio.open();
        studio.proTools.writesAfterEnd = 6s;
        studio.proTools.quit();
        // The process is gone at once while its file is still being written, so an empty process
        // list does not mean a finished file.
        QCOMPARE(studio.processes(), 0);
        QByteArray last;
        // Looks at 0, 0.5 and so on up to 5 s. The file must have a new size at each look and stay
        // shorter than the whole; as last starts empty, the first look must already find
        // something. The loop ends at 5.5 s, and one more second passes the 6 s mark.
        for (int look = 0; look < 11; ++look) {
            const QByteArray now = studio.get(prefs);
            QVERIFY(now.size() < studio.before.size() && now.size() != last.size());
            last = now;
            studio.clock.advance(500ms);
        }
        studio.clock.advance(1s);
        QCOMPARE(studio.get(prefs), studio.before);

        studio.open();
        studio.proTools.quit();
        // One second into the six, so the program is opened again while its file is still
        // incomplete.
        studio.clock.advance(1s);
        studio.open(); // reads them whole all the same
        QCOMPARE(studio.proTools.memoryBytes(), studio.before);
    }

    void staysWhenItRefusesOrHangs()
    {
        StudioWithProTools studio;
        studio.open();
        studio.proTools.refusesToQuit = true;
        // A refusal shows in the result of terminate(). A program that hangs accepts the request
        // and then stays.
        QVERIFY(!studio.workspace.terminate(studio.proTools.pid()));
        studio.proTools.refusesToQuit = false;
        studio.proTools.hangs = true;
        QVERIFY(studio.workspace.terminate(studio.proTools.pid()));
        studio.clock.advance(1h);
        QCOMPARE(studio.processes(), 1);
        // Changed in memory just before the forced end; the file must still have its old bytes.
        studio.proTools.setMemory(PrefsSample{.otherBlocks = 1}.bytes(studio.mac));
        studio.proTools.forceQuit();
        QCOMPARE(studio.processes(), 0);
        QCOMPARE(studio.get(prefs), studio.before);
    }
};

// Runs without a GUI application. The .moc include below is needed because the Q_OBJECT class is
// defined in a .cpp file.
QTEST_GUILESS_MAIN(StudioProToolsTest)
#include "StudioProToolsTest.moc"
