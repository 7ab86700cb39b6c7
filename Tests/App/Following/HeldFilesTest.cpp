/*
 * Lets a simulated studio day go on while one file can't be read, and checks what the program
 * asks, what it shows and what ends up in the preferences. A test builds a Desk, calls hold() with
 * part of a path, lets time go by with pass() and, where the file comes free again, calls
 * forgetFaults(). The fault acts from the call on, so whatever must still be read normally has to
 * come before hold().
 */
#include "App/DayDesk.h"
#include "KestovanKit/Surfaces/EuControl.h"
#include "Studio/Samples/EuControlSample.h"

// A virus scanner or a service that syncs folders holds on to a file: it can't be read until later.
class HeldFilesTest : public QObject {
    Q_OBJECT

    struct Desk : DayDesk {
        // Anna's profile is written twice: putProfile() lays it down, then it goes back with the
        // EuControl settings read from the installed sample. So installEuControl() must come
        // before that read, and refreshFromDisk() after the last write, which goes past the
        // library.
        Desk()
        {
            installEuControl(studio);
            startProgram();
            putProfile("Anna", {0}, {});
            Profile anna = profile("Anna");
            anna.eucon = EuControl::read(studio.files, EuControl::Paths::standard(studio.places));
            studio.put(file("Anna"), encode(anna));
            model->refreshFromDisk();
            pass(5s);
            model->settings.loadRoomAtQuit.set(true);
            studio.await(model->sessions.selectCurrentProfile("Anna"));
        }
        // Only reads are made to fail. The default of 1000 stands for a file that stays held until
        // forgetFaults(), while a small number lets reads work again by themselves.
        void hold(const QString &part, int times = 1000)
        {
            studio.files.fail(StudioFiles::Call::Read, part, FileError::Kind::Other, times);
        }
        void open()
        {
            studio.proTools.start(annasSong);
            pass(60s);
        }
    };

private Q_SLOTS:
    // The first row holds the file for the whole minute, so the trouble is told; in the second,
    // five reads fail and later ones work, so nothing is told. The test itself adds the question
    // that both rows end with.
    void loseNoChangesAtAQuit_data()
    {
        QTest::addColumn<QString>("held");
        QTest::addColumn<int>("times");
        QTest::addColumn<QStringList>("told");
        QTest::newRow("preferences")
            << "Pro Tools Prefs" << 1000 << QStringList{"What was changed can't be read"};
        QTest::newRow("EuControl") << "EuControl.cfg" << 5 << QStringList();
    }
    void loseNoChangesAtAQuit()
    {
        QFETCH(QString, held);
        QFETCH(int, times);
        QFETCH(QStringList, told);
        Desk desk;
        desk.open();
        desk.takeAsked();
        desk.flip(5);
        const QString keys = desk.studio.euControl.softKeys() + "/Video.xml";
        desk.studio.put(keys, desk.studio.get(keys).replace("Online", "Offline"));
        desk.studio.proTools.quit();
        desk.hold(held, times);
        desk.pass(60s);
        desk.studio.files.forgetFaults();
        desk.pass(60s);
        told << "Pro Tools quit with 1 changed preference and soft keys";
        QCOMPARE(desk.takeAsked(), told);
        // Neither Anna's own 0 nor the changed 5 is left: loadRoomAtQuit has still done its work.
        QCOMPARE(desk.flippedInPrefs(), QSet<int>());
    }

    // Nor is Pro Tools closed for good by it.
    void dontKeepALoadFromEndingForEver()
    {
        Desk desk;
        desk.studio.proTools.start(desk.jingle);
        desk.pass(60s);
        desk.putProfile("Ben", {1}, {});
        desk.model->refreshFromDisk();
        desk.pass(5s);
        // Never lifted in this test: the load has to end although the file stays held.
        desk.hold("EuControl.cfg");
        desk.person.replies = [](const Question &question) {
            return Person::Reply{question.title.startsWith("Restart") ? "Restart" : "Switch"};
        };
        desk.studio.await(desk.model->sessions.selectCurrentProfile("Ben"));
        desk.pass(120s);
        QCOMPARE(desk.flippedInPrefs(), QSet<int>{1});
        QVERIFY(desk.studio.proTools.state() != StudioProgram::State::Stopped);
    }

    void matchNothing_data()
    {
        QTest::addColumn<QString>("held");
        QTest::addColumn<QString>("status");
        QTest::newRow("preferences") << "Pro Tools Prefs"
                                     << "preferences can't be read now";
        QTest::newRow("EuControl") << "EuControl.cfg"
                                   << "EuControl settings not loaded";
    }
    void matchNothing()
    {
        QFETCH(QString, held);
        QFETCH(QString, status);
        Desk desk;
        desk.hold(held);
        desk.startProgram();
        desk.open();
        QCOMPARE(desk.model->messages.sessionStatus(), "Anna's Song → Anna: " + status);
        desk.studio.files.forgetFaults();
        desk.pass(5s);
        QVERIFY(!desk.model->messages.sessionStatus().contains("can't be read"));
    }

    // What a load has left to Pro Tools' Preferences window.
    void keepNoSettingsWaitingForEver_data()
    {
        QTest::addColumn<bool>("isRunning");
        QTest::newRow("Pro Tools runs") << true;
        QTest::newRow("Pro Tools starts") << false;
    }
    void keepNoSettingsWaitingForEver()
    {
        QFETCH(bool, isRunning);
        Desk desk;
        const Setting &setting = desk.toggles[4];
        desk.model->prefs.setWindowQueue(
            WindowQueue{"Anna", {{setting.label, desk.other(setting)}}});
        // Pro Tools is there before the program starts, or comes after it; in both orders the
        // question must wait for the file and then come once.
        if (isRunning) desk.studio.proTools.start();
        desk.pass(1s);
        desk.hold("Window Queue.json");
        desk.takeAsked();
        desk.startProgram();
        if (!isRunning) desk.studio.proTools.start();
        desk.pass(60s);
        QCOMPARE(desk.takeAsked(), QStringList());
        desk.studio.files.forgetFaults();
        desk.pass(60s);
        QCOMPARE(desk.takeAsked(), QStringList{"Finish loading “Anna”?"});
    }

    // Its place in the file is another one in this Pro Tools.
    void letNoLoadWriteWhatTheWindowMustSet()
    {
        Desk desk;
        const QString label = desk.toggles[0].label;
        desk.putPrefs({});
        desk.model->prefs.setPrefsCheck(
            {.date = desk.studio.clock.now(),
             .proToolsVersion = "2024.10.2",
             .items = {{.label = label, .outcome = PrefsCheck::Outcome::Differs}}});
        // Copied out first, since the library it comes from goes with the model below.
        const ProfileRef anna = desk.model->library.storedProfile("Anna")->ref();
        desk.hold("Last Check.json", 3);
        // Reset on its own line: a plain assignment would build the new model while the old one
        // still exists on the same Mac.
        desk.model.reset();
        desk.model = std::make_unique<AppModel>(desk.mac, desk.maps);
        desk.model->start();
        desk.studio.await(desk.model->loading.run({.source = anna}));
        QCOMPARE(desk.flippedInPrefs(), QSet<int>());
        // Anna wants toggle 0 flipped, but the check says that this label differs, so it goes to
        // the window queue and not into the file. The three failed reads mustn't hide that.
        QCOMPARE(desk.model->prefs.windowQueue().value_or(WindowQueue()).settings.keys(),
                 QStringList{label});
    }

    void loseNothingThatWaitsToALoadOfOthers()
    {
        Desk desk;
        const Setting &waiting = desk.toggles[4];
        const WindowQueue queue{"Anna", {{waiting.label, desk.other(waiting)}}};
        desk.model->prefs.setWindowQueue(queue);
        desk.putPrefs({});
        desk.hold("Window Queue.json");
        desk.startProgram();
        LoadRequest load{.source = desk.model->library.storedProfile("Anna")->ref()};
        load.only = QSet<QString>{desk.toggles[0].label};
        // The load is for toggle 0 only, yet it must fail and write nothing while the queue can't
        // be read. Later the same load works and leaves toggle 4 waiting.
        QVERIFY(desk.studio.await(desk.model->loading.run(load)).error);
        QCOMPARE(desk.flippedInPrefs(), QSet<int>());
        desk.studio.files.forgetFaults();
        desk.pass(2s);
        QVERIFY(!desk.studio.await(desk.model->loading.run(load)).error);
        QCOMPARE(desk.model->prefs.windowQueue(), std::optional(queue));
    }

    // Another Mac has just saved it; nothing tells when it is free again.
    void keepNoProfileAwayForEver()
    {
        // Declared before the desk, so that it outlives the hook that counts into it by reference.
        std::atomic<int> looks = 0; // into another folder, which may lie on a drive that sleeps
        Desk desk;
        desk.hold("Anna.kestovan");
        desk.put(desk.rig, desk.profileWith("Anna", {0, 4}, {}));
        desk.studio.files.onCall =
            [&, room = desk.model->library.roomFolder()](StudioFiles::Call, const QString &path) {
                looks += path == room;
            };
        desk.model->refreshFromDisk();
        desk.pass(300s);
        QVERIFY(!desk.model->library.storedProfile("Anna"));
        // Fewer than 20 looks in 300 seconds means more than 15 seconds for each on average.
        QVERIFY(looks < 20);
        desk.studio.files.forgetFaults();
        desk.pass(20s);
        QVERIFY(desk.model->library.storedProfile("Anna"));
    }

    void areAsTheyWereRead()
    {
        Desk desk;
        // Read into the model before the hold: against Anna's {0}, the remembered {0, 5} differs
        // in one place, hence one changed preference.
        desk.putPrefs({0, 5});
        desk.model->prefs.reload();
        desk.hold("Pro Tools Prefs");
        desk.open();
        QCOMPARE(desk.takeAsked(), QStringList{"1 preference has changed"});
    }
};

QTEST_GUILESS_MAIN(HeldFilesTest)
#include "HeldFilesTest.moc"
