/*
 * Starts some piece of work on a fresh ProgramDesk, interrupts it by closing the windows or
 * terminating the program, and then reads the files back. The first test takes its beginnings from
 * a table and runs each of them twice on the same desk, once for the windows and once for the
 * quit. The others leave while a background job is busy, and quit while a save is stalled. Time in
 * the desk moves when a test calls pass, advance or step, so a test decides how far the work gets
 * before it is interrupted.
 */
#include "KestovanApp/App/StatusMenu.h"
#include "KestovanKit/Preferences/ProTools.h"
#include "KestovanKit/Profiles/ProfileFile.h"
#include "Layout/InStyle.h"
#include "StudioPrograms/ProgramDesk.h"

// Whatever is under way, windows can be closed and the program can be ended, and nothing is left
// half done.
class ProgramsEndTest : public QObject {
    Q_OBJECT

    struct Case {
        const char *what;
        // Called twice per case on one desk, so it has to work again after its first run was
        // interrupted.
        std::function<void(ProgramDesk &)> begin;
    };
    inline static const QString song =
        "/Users/anna/Documents/Pro Tools/Night Train/Night Train.ptx";

    static QList<Case> cases()
    {
        return {
            {"a load",
             [](ProgramDesk &desk) {
                 AppModel &model = desk.model();
                 const auto emil = *model.library.storedProfile("Emil");
                 model.run(model.loading.requestApply({.source = emil.ref(), .how = How::Now}),
                           "Load");
             }},
            {"a capture",
             [](ProgramDesk &desk) {
                 desk.model().run(desk.model().sessions.capture("Gina", false), "New");
             }},
            {"a question", [](ProgramDesk &desk) { desk.model().messages.showError("Told", "x"); }},
            {"an open panel",
             [](ProgramDesk &desk) {
                 desk.model().run(desk.model().drives.importProfiles(), "Import");
             }},
            {"a save panel",
             [](ProgramDesk &desk) {
                 desk.model().run(desk.model().diagnostics.exportLogs(), "Logs");
             }},
            {"a console save",
             [](ProgramDesk &desk) {
                 ConsoleEditor &console = desk.model().console;
                 desk.model().showing.open(Window::Console);
                 // The opening is awaited because the rename needs a document to work on. The save
                 // below is only started, so that it is still under way when the interruption
                 // comes.
                 desk.await(console.open(song));
                 console.document.rename(1, "Renamed");
                 desk.model().run(console.saving.save(), "Save");
             }},
            {"a rig move",
             [](ProgramDesk &desk) {
                 const auto paths = PluginInventory::Paths::standard();
                 // Takes the first plug-in listed, so the desk must come with at least one.
                 const QString name = desk.files.list(paths.plugIns).first();
                 desk.model().run(desk.model().rigs.movePlugins({{name, true}}, true), "Move");
             }},
        };
    }
    // Old or new, never half.
    static void allIsWhole(ProgramDesk &desk)
    {
        // The results are dropped. What counts is that each reader gets through its file: a
        // failure raised here ends the test.
        PrefsFile::read(desk.files, ProTools::defaultPrefs(desk.places),
                        BlockSchema::bundled(desk.mac));
        S6Session::open(desk.mac, song);
        for (const QString &name : desk.files.list(ProgramDesk::profiles))
            ProfileFile::read(desk.files, ProgramDesk::profiles + u'/' + name);
    }

private Q_SLOTS:
    void inTheMiddleOfAnything_data()
    {
        QTest::addColumn<int>("number");
        // The row carries an index, and the test calls cases() again to look it up. That works
        // because the list is built in the same order each time.
        for (qsizetype i = 0; i < cases().size(); ++i)
            QTest::newRow(cases()[i].what) << int(i);
    }
    void inTheMiddleOfAnything()
    {
        QFETCH(int, number);
        const Case one = cases()[number];
        ProgramDesk desk;
        desk.start();
        one.begin(desk);
        for (QWidget *window : desk.programs->kestovan->windows().all())
            window->close();
        desk.pass(5s);
        // One Escape may bring up another sheet, hence the loop with a pass after each key.
        // Stopping after nine keeps a sheet that won't close from hanging the test; the check
        // below then fails with its text.
        for (int i = 0; i < 9 && ProgramDesk::sheet(); ++i) {
            QTest::keyClick(ProgramDesk::sheet(), Qt::Key_Escape);
            desk.pass();
        }
        QVERIFY2(!ProgramDesk::sheet(), qPrintable(ProgramDesk::asked()));
        QVERIFY(desk.model().messages.isQuiet());
        allIsWhole(desk);
        // Shows that the program outlived its windows, and gives the second half a running program
        // to quit.
        desk.model().showing.open(Window::Main);
        QVERIFY(desk.window().isVisible());

        one.begin(desk);
        // Even cases get 40 ms before the quit and odd ones none: the load (0) has begun to move,
        // the capture (1) is hit at once.
        desk.clock.advance(number % 2 ? 0ms : 40ms);
        desk.workspace.terminate(desk.workspace.running(ProgramDesk::id).first().pid);
        desk.pass(2s);
        // Only questions about unsaved work are answered here. Any other sheet stays up and fails
        // the check below.
        while (ProgramDesk::asked().contains("aren't saved"))
            desk.answer("Quit Anyway");
        QVERIFY(!desk.programs->kestovan && desk.seats.isEmpty());
        QVERIFY2(!ProgramDesk::sheet(), qPrintable(ProgramDesk::asked()));
        allIsWhole(desk);
    }

    // The whole studio goes while Pro Tools is being asked whether it plays.
    void whileSomethingWaitsForTheTransport()
    {
        ProgramDesk desk;
        desk.start();
        desk.proTools.start(song);
        desk.runUntil([&] { return desk.model().proTools.now().session.has_value(); });
        desk.proTools.play();
        AppModel &model = desk.model();
        model.run(model.surfaces.loadEuControlNow({.name = "Emil"}), "Load");
        desk.pass(5s);
        // Counted after the load has had its five seconds, so that the loop ends at the next
        // scripting call or as soon as the background is busy. Only the latter passes. The desk is
        // then destroyed at the end of the test with that job still running, which is the
        // situation being tried.
        const qsizetype calls = desk.scripting.calls.size();
        while (desk.scripting.calls.size() == calls && !desk.background.busy())
            desk.clock.step();
        QVERIFY(desk.background.busy());
    }

    // On a disk that takes its time. Whoever doesn't wait is told what may come of it.
    void quittingWaitsForASave_data()
    {
        QTest::addColumn<bool>("waits");
        QTest::newRow("waits") << true;
        QTest::newRow("quits anyway") << false;
    }
    void quittingWaitsForASave()
    {
        QFETCH(bool, waits);
        ProgramDesk desk;
        desk.start();
        ConsoleEditor &console = desk.model().console;
        desk.await(console.open(song));
        console.document.rename(1, "Renamed");
        // Matches the name with a dot in front, not the song itself. The subscription is kept
        // because resetting it is what lets the file through.
        Subscription stalls = desk.files.stall("/.Night Train.ptx");
        desk.model().run(console.saving.save(), "Save");
        // Without this wait the quit could come before the save has reached the disk, and there
        // would be nothing to wait for.
        QTRY_VERIFY(desk.files.heldUp());
        desk.workspace.terminate(desk.workspace.running(ProgramDesk::id).first().pid);
        desk.clock.advance(1s);
        QTRY_COMPARE(ProgramDesk::asked(), "Saving “Night Train”…");
        if (waits)
            stalls.reset();
        else
            for (auto *button : ProgramDesk::sheet()->findChildren<QAbstractButton *>())
                if (button->text() == "Quit Anyway") button->click();
        // Each turn gives a millisecond of real time to threads and events and one to the desk's
        // clock, since the quit may depend on both. It stops once the program is gone, or after
        // 5000 turns.
        for (int turn = 0; desk.programs->kestovan && turn < 5000; ++turn) {
            QTest::qWait(1);
            desk.clock.advance(1ms);
        }
        QVERIFY(!desk.programs->kestovan);
        // For "quits anyway" the file is still held up at this point. Letting it go and finishing
        // the background work brings both rows to the same end: layout 1 has its new name on disk.
        stalls.reset();
        desk.background.finish();
        QCOMPARE(S6Session::open(desk.mac, song).original.layouts[1].name, "Renamed");
    }
};

int main(int argc, char **argv)
{
    return runInStyle<ProgramsEndTest>(argc, argv);
}
#include "ProgramsEndTest.moc"
