/*
 * Drives the running app by URL through moments when it can't finish at once: an open question,
 * playing music, a quit in the middle of a load, a lost drive or a folder that doesn't answer.
 * send gives a number and leaves the command running, and reply waits for the answer to that
 * number; run gives the message itself. A question that is decided without a queued answer counts
 * as cancelled. With hesitates set, it stays open until decide, so the studio can change in the
 * meantime.
 */
#include "App/Automation/AutomationDesk.h"

using Desk = AutomationDesk;

// Commands that meet questions, music, and what can't be done.
class AutomationWaitsTest : public QObject {
    Q_OBJECT

private Q_SLOTS:
    void leavesTheRoomWhenTheProfileCantBeSaved()
    {
        Desk desk;
        desk.run("save?profile=Gina&create=1");
        desk.app->signedIn.become("Gina");
        desk.open("Glass Harbour");
        // Set after the profile was created, so that it is the save before the reset that meets
        // the full disk.
        desk.studio.files.fail(StudioFiles::Call::Replace, "Gina", FileError::Kind::NoSpace, 9);
        desk.answer(0);
        const QString told = desk.run("room");
        QVERIFY2(told.startsWith("FAILED Couldn't save “Gina”: ") &&
                     told.endsWith(" - the room wasn't reset"),
                 qPrintable(told));
        QCOMPARE(desk.app->signedIn.now().current, "Gina");
    }

    void tellsWhenTheRoomsPreferencesArentLoaded()
    {
        Desk desk;
        desk.answer(0);
        desk.run("load?profile=/Volumes/TRAVEL/Profiles/Ben.kestovan");
        desk.open("Glass Harbour");
        // Nothing is queued here, so the question is dismissed. The sign-in has changed all the
        // same, and the reply says so instead of claiming a reset.
        QCOMPARE(desk.run("room"), "FAILED “Room Default” is the current profile, but its "
                                   "preferences aren't loaded");
        QCOMPARE(desk.app->signedIn.now().current, "Room Default");
        // The same command asks again although Room Default is current by now; button 1 waits for
        // the next quit, button 0 restarts.
        desk.answer(1);
        QCOMPARE(desk.run("room"), "The room is reset to “Room Default” when Pro Tools quits");
        desk.answer(0);
        QCOMPARE(desk.run("room"), "Pro Tools restarts to reset the room to “Room Default”");
    }

    void tellsThePersonWhatCantBeTakenOver()
    {
        Desk desk;
        const QString file = "/Volumes/TRAVEL/Profiles/Ben.kestovan";
        desk.answer(0);
        // Ejects the drive while the question is open, so the file is there when asked about and
        // gone when loading starts.
        desk.studio.dialogs.meanwhile = [&] { desk.studio.workspace.eject("TRAVEL"); };
        QVERIFY(desk.run("load?profile=" + file).startsWith("FAILED Couldn't load “Ben”: "));
        QVERIFY(!desk.app->signedIn.now().current);
        desk.studio.workspace.mount("TRAVEL");
        // Broken JSON: what fails now is reading the file, and a dialog has to say so as well as
        // the reply.
        desk.studio.put(file, "{");
        const QString told = desk.run("load?profile=" + file);
        QVERIFY2(told.startsWith("FAILED Couldn't load “Ben”: "), qPrintable(told));
        QCOMPARE(desk.asked(), "Couldn't load “Ben”");
    }

    // The drive has it as it was before Ben worked here.
    void takesOverTheLatestState()
    {
        Desk desk;
        const QString drive = "/Volumes/TRAVEL/Profiles/",
                      here = desk.app->library.rigFolder() + "/Ben.kestovan";
        desk.studio.files.copy(drive + "Ben.kestovan", here);
        const Profile before = ProfileFile::read(desk.studio.files, here);
        // The rig's copy gets Chloe's settings while the drive keeps Ben's older ones. Loading by
        // the drive's path must end with the rig's copy in the preferences.
        Profile now = before;
        now.settings =
            ProfileFile::read(desk.studio.files, drive + "Chloe - Mixing.kestovan").settings;
        SafeWriter writer(desk.studio.mac);
        ProfileFile::write(writer, here, now, before);
        desk.answer(0);
        desk.run("load?profile=" + drive + "Ben.kestovan");
        QVERIFY(desk.app->prefs.compare()->isLoaded(now));
    }

    void tellsThatItAsksAboutUndo()
    {
        Desk desk;
        desk.answer(0);
        desk.run("load?profile=/Volumes/TRAVEL/Profiles/Ben.kestovan");
        desk.open("Glass Harbour");
        // Set after the first load, whose own question would otherwise stay open and hold up run.
        desk.studio.dialogs.hesitates = true;
        QCOMPARE(desk.run("undo"), "Kestovan is asking about Undo Last Load");
        desk.answer(0);
        desk.studio.dialogs.decide();
        desk.studio.runUntil([&] { return !desk.app->loading.canUndo(); });
    }

    void quittingWaitsForALoad()
    {
        Desk desk;
        desk.open("Glass Harbour");
        // Sent without waiting, so that the quit below comes in the middle of the load.
        const int load = desk.send("load?profile=Emil");
        desk.pass(1s); // some of Pro Tools' options are set by now
        desk.studio.dialogs.hesitates = true;
        desk.app->run(desk.app->quit(), "Quit");
        desk.pass(1s);
        QCOMPARE(desk.asked(), "Loading live settings…");
        // The app may end only when the load is through. Its reply must be there by then, hence
        // the 0s.
        desk.studio.runUntil([&] { return desk.studio.application.ended; });
        QVERIFY(desk.reply(load, 0s).endsWith(" live settings loaded"));
        QCOMPARE(desk.app->live.liveDifferences(desk.onDisk("Emil")), QStringList());
    }

    void waitsAgainWhenItPlaysMeanwhile()
    {
        Desk desk;
        desk.run("save?profile=Gina&create=1");
        desk.open("Glass Harbour");
        desk.studio.dialogs.hesitates = true;
        const int save = desk.send("save?profile=Gina&preview=1"),
                  load = desk.send("load?profile=Emil");
        desk.pass(5s);
        // Music starts while the save's question is still open. The load sent after it gives no
        // reply until playback stops.
        desk.studio.proTools.play();
        desk.studio.dialogs.decide();
        QCOMPARE(desk.reply(save), "FAILED Save of “Gina” cancelled - nothing was changed");
        QCOMPARE(desk.reply(load, 5s), "no reply");
        desk.studio.proTools.stop();
        QVERIFY(desk.reply(load).endsWith(" live settings loaded"));
    }

    void takesOverWhileProToolsRuns_data()
    {
        QTest::addColumn<int>("answer");
        QTest::addColumn<bool>("follows");
        // Button 0 restarts Pro Tools now, 1 leaves the change until it quits; follows is false
        // for Passive.
        QTest::newRow("restarts") << 0 << true;
        QTest::newRow("restarts, Passive") << 0 << false;
        QTest::newRow("at the next quit") << 1 << true;
    }
    void takesOverWhileProToolsRuns()
    {
        QFETCH(int, answer);
        QFETCH(bool, follows);
        Desk desk;
        desk.app->runFollower.applyWatchMode(follows);
        desk.open("Glass Harbour");
        const QString file = "/Volumes/TRAVEL/Profiles/Chloe - Mixing.kestovan";
        const QString handOver = "load?profile=" + QUrl::toPercentEncoding(file);
        // No answer is queued yet, so this first try has to leave the sign-in as it was.
        QCOMPARE(desk.run(handOver),
                 "FAILED Load of “Chloe - Mixing” cancelled - nothing was changed");
        QVERIFY(desk.app->signedIn.now().current != "Chloe - Mixing");

        desk.answer(answer);
        QCOMPARE(desk.run(handOver), "“Chloe - Mixing” was handed over");
        QCOMPARE(desk.app->signedIn.now().current, "Chloe - Mixing");
        // Here the preferences are taken over once Pro Tools is gone, so this row has to quit it.
        if (answer == 1) desk.studio.proTools.quit();
        const Profile chloe = ProfileFile::read(desk.studio.files, file);
        desk.studio.runUntil(
            [&] { return !desk.app->prefs.compare()->changedByLoad(chloe).size(); });
        // Passive, Kestovan doesn't know which session to open again.
        const bool reopens = answer == 0 && follows;
        // Of the three rows, only 0 with true brings the session back; the other two must end with
        // none.
        if (reopens) desk.studio.runUntil([&] { return bool(desk.app->proTools.now().session); });
        desk.pass(10s);
        // The session keeps its own.
        QStringList options = desk.app->live.liveDifferences(chloe);
        for (const LiveSetting &setting : desk.app->maps.live.settings)
            if (setting.scope == "session") options.removeAll(setting.id);
        QCOMPARE(options, QStringList());
        QCOMPARE(desk.studio.proTools.session().isEmpty(), !reopens);
    }

    void arrangesEachOnesWindowsAfterTheMusic()
    {
        Desk desk;
        desk.open("Glass Harbour");
        for (const QString &name : {"Gina", "Hank"}) {
            desk.run("save?create=1&profile=" + name);
            Profile profile = desk.onDisk(name);
            FinderWindowSpec window;
            window.path = "/Users/anna/" + name;
            desk.studio.files.makePath(window.path);
            profile.finder = FinderLayout{{window}, true};
            desk.studio.put(desk.stored(name).file, encode(profile));
        }
        desk.studio.proTools.play();
        // Both requests wait for the music. Hank's comes 300 ms after Gina's, and in the end one
        // window stands, Hank's: the later request takes the place of the earlier one.
        desk.run("finder?profile=Gina");
        desk.pass(300ms);
        desk.run("finder?profile=Hank");
        const int load = desk.send("load?profile=Hank&only=finder");
        desk.pass(5s);
        QVERIFY(desk.studio.finder.windows().isEmpty());
        desk.studio.proTools.stop();
        QCOMPARE(desk.reply(load), "“Hank”: 1 Finder window arranged");
        QCOMPARE(desk.studio.finder.windows().size(), 1);
        QCOMPARE(desk.studio.finder.windows().first().tabs.first().name({}), "Hank");
    }

    void tellsThatItIsThereWhateverHangs()
    {
        Desk desk;
        desk.run("profiles"); // every place answered just now
        const Subscription stalled = desk.studio.files.stall("/Volumes/TRAVEL");
        // Has to be answered within a second while a drive hangs, so ping can't wait for files
        // there.
        QCOMPARE(desk.reply(desk.send("ping"), 1s), "Kestovan is running");
    }

    void tellsThatTheRigFolderDoesntAnswer()
    {
        Desk desk;
        const Subscription stalled = desk.studio.files.stall("Rigs.kestovan-rigs");
        const int plugins = desk.send("plugins");
        // Sixty studio seconds go by in about 0.3 s, as qWait runs the event loop for 5 ms before
        // each step. The reply must be there at the end.
        for (int second = 0; second < 60; ++second) {
            QTest::qWait(5);
            desk.studio.clock.advance(1s);
        }
        QCOMPARE(desk.reply(plugins, 0s),
                 "FAILED Couldn't read the rig folder: “/Users/anna/Documents/Kestovan” doesn't "
                 "answer.");
    }
};

QTEST_GUILESS_MAIN(AutomationWaitsTest)
#include "AutomationWaitsTest.moc"
