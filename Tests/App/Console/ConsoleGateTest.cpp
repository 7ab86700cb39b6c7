/*
 * Checks what the console editor does when the world changes between the wish to save, revert or
 * repair and the writing of the file. A simulated Pro Tools runs with another song open, and its
 * playback holds a save back; saveWhile lets something happen in that gap. The tests then compare
 * the bytes on disk, the notes and whether the document still counts as changed. Where a save is
 * called off or refused, the file must be untouched and the changes still there to be saved later.
 */
#include "App/Console/ConsoleDesk.h"
#include "Studio/Samples/PrefsSample.h"

using namespace std::chrono_literals;

namespace {

const QString other = "/Users/anna/Music/Other.ptx";

// With Pro Tools up.
struct Desk : ConsoleDesk {
    explicit Desk(const S6Sample::Song &sample = S6Sample::song()) : ConsoleDesk(sample)
    {
        put(other, session(S6Sample::otherSong()));
        put("/Users/anna/Library/Preferences/Avid/Pro Tools/Pro Tools Prefs",
            PrefsSample().bytes(mac));
        proTools.install("2024.10.2");
        // Opens the other song, so the one in the editor is free to be saved until a test has Pro
        // Tools open it.
        proTools.start(other);
        runUntil([&] { return proTools.isRunning() && proTools.session() == other; });
        run.startWatching();
    }
    QString told() const
    {
        const S6Editor::Notes notes = editor.document.notes();
        // A problem comes before a message; with neither it is an empty text.
        return notes.problem.value_or(notes.message.value_or(QString()));
    }
    // Saves, with something happening while it waits for the playback to end.
    void saveWhile(const std::function<void()> &happens)
    {
        proTools.play();
        const auto saving = editor.saving.save();
        // Goes on only once the save is known to be waiting, so that what happens next falls into
        // the gap and not before it.
        runUntil([&] { return !run.transportWaits().isEmpty(); });
        happens();
        // Also ends a playback that was started anew by what happened in between.
        proTools.stop();
        runUntil([&] { return saving.isReady(); });
    }
};

} // namespace

// Between the press of a button and the change of a file minutes can pass.
class ConsoleGateTest : public QObject {
    Q_OBJECT

private Q_SLOTS:
    void savesOncePlaybackStops()
    {
        Desk desk;
        desk.editor.document.rename(1, "One");
        // Changed after the save was asked for and written all the same: the save takes the
        // document as it is when the playback ends.
        desk.saveWhile([&] { desk.editor.document.rename(2, "Two"); });
        const auto layouts = S6Session::open(desk.mac, Desk::song).original.layouts;
        QCOMPARE(layouts[1].name, "One");
        QCOMPARE(layouts[2].name, "Two");
        QVERIFY(!desk.editor.document.changed());
    }

    void anotherSessionIsOpenByThen()
    {
        Desk desk;
        const QByteArray first = desk.get(Desk::song), second = desk.get(other);
        desk.editor.document.rename(1, "One");
        desk.saveWhile([&] {
            desk.dialogs.answers = {{1}};
            // Button 1 gives up "One". The save still waiting was meant for the first song, so it
            // must write neither that nor the second one, whose own change stays unsaved.
            desk.await(desk.editor.open(other));
            desk.editor.document.rename(1, "Other's");
        });
        QCOMPARE(desk.editor.document.layout()->name, "Other's");
        QCOMPARE(desk.get(Desk::song), first);
        QCOMPARE(desk.get(other), second);
    }

    void aSaveThatWaitsCanBeCancelled()
    {
        Desk desk;
        const QByteArray before = desk.get(Desk::song);
        desk.editor.document.rename(1, "One");
        const SessionSaving &files = desk.editor.saving.files;
        desk.saveWhile([&] {
            QVERIFY(files.isWaiting() && !desk.editor.saving.maySave());
            desk.editor.saving.files.stopWaiting();
            // Saving is allowed again at once, while the playback still goes on.
            QVERIFY(!files.isWaiting() && desk.editor.saving.maySave());
        });
        QCOMPARE(desk.get(Desk::song), before);
        // Cancelling dropped the wait, not the change, so a new save writes it.
        desk.await(desk.editor.saving.save());
        QVERIFY(!desk.editor.document.changed());
    }

    void proToolsHasTheFile()
    {
        Desk desk;
        desk.editor.document.rename(1, "One");
        const QByteArray before = desk.get(Desk::song);
        desk.proTools.closeSession();
        // Lets the other song go first, so that the opening below starts from a closed session.
        desk.runUntil([&] { return desk.proTools.session() != other; });
        desk.proTools.openSession(Desk::song);
        desk.runUntil([&] { return desk.proTools.session() == Desk::song; });
        desk.await(desk.editor.saving.save());
        QCOMPARE(desk.told(), "Night Train is open in Pro Tools. Close it there first.");
        QCOMPARE(desk.get(Desk::song), before);
        QVERIFY(desk.editor.document.changed());
    }

    void proToolsOpensTheFileMeanwhile()
    {
        Desk desk;
        const QByteArray before = desk.get(Desk::song);
        desk.editor.document.rename(1, "One");
        desk.saveWhile([&] {
            desk.proTools.hangs = true; // as it does while a session opens
            desk.proTools.openSession(Desk::song);
            // Asks the simulated program itself; while it hangs, the watcher can't have learned of
            // the new session from it.
            desk.runUntil([&] { return desk.proTools.session() == Desk::song; });
            desk.proTools.play(); // until it is known to answer again
            desk.proTools.hangs = false;
            // Waits for the looks in the background and for the menus to finish. By then the open
            // song is known, and stopping the playback lets the save run into its refusal.
            desk.runUntil([&] { return !desk.background.busy() && !desk.common.menus.isBusy(); });
        });
        QCOMPARE(desk.told(), "Night Train is open in Pro Tools. Close it there first.");
        QCOMPARE(desk.get(Desk::song), before);
        QVERIFY(desk.editor.document.changed());
    }

    void revertAsksAboutLaterWork()
    {
        Desk desk;
        const QByteArray before = desk.get(Desk::song);
        desk.editor.document.rename(1, "One");
        desk.await(desk.editor.saving.save());
        S6Sample::Song theirs = S6Sample::song();
        theirs.layouts[3].name = "Recorded all day";
        desk.put(Desk::song, Desk::session(theirs));
        // Button 0 keeps what others wrote after our save, button 1 overwrites it.
        desk.dialogs.answers = {{0}, {1}};
        desk.await(desk.editor.saving.revert());
        QCOMPARE(desk.get(Desk::song), Desk::session(theirs));
        desk.clock.advance(1min);
        desk.await(desk.editor.saving.revert());
        QCOMPARE(desk.dialogs.asked.size(), 2);
        // Back to the bytes from before our save, not to those that were there when revert was
        // asked for.
        QCOMPARE(desk.get(Desk::song), before);
    }

    void repairAsksAboutUnsavedChanges()
    {
        S6Sample::Song blank = S6Sample::song();
        blank.tables = S6Sample::Tables::Lost;
        Desk desk(blank);
        // A backup of the same song that still has the track names, beside the session that lost
        // them.
        desk.put("/Users/anna/Music/Night Train.bak.001.ptx", Desk::session(S6Sample::song()));
        desk.editor.document.newLayout();
        // Two questions come up, the repair and the unsaved layout. A second answer of 0 leaves
        // all as it is, while 1 lets the repair go through.
        desk.dialogs.answers = {{0}, {0}};
        desk.await(desk.editor.saving.repair());
        QCOMPARE(desk.dialogs.asked.size(), 2);
        QVERIFY(desk.editor.document.changed());
        desk.dialogs.answers = {{0}, {1}};
        desk.await(desk.editor.saving.repair());
        QVERIFY(desk.told().startsWith("Repaired. "));
    }
};

QTEST_GUILESS_MAIN(ConsoleGateTest)
#include "ConsoleGateTest.moc"
