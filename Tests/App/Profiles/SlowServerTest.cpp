/*
 * Holds up file access on one volume with stall() and checks that work elsewhere goes on and that
 * nothing meant for the server is lost or overwritten. Access stays blocked as long as the
 * returned Subscription lives; resetting it lets the server answer. Tasks are started without
 * waiting for them, and pass() moves the simulated clock, so the order of stall, change, release
 * and pass decides which work overlaps. The numbers in the sets are the toggles that differ: at
 * first 0 for Anna, 4 for Ben and 5 for Chris. Results are mostly read from the stored profile,
 * not from the model.
 */
#include "App/DayDesk.h"
#include "Fixtures/S6Fixture.h"
#include "KestovanApp/Features/Main/MainWindow.h"
#include "Layout/InStyle.h"
#include "Studio/Samples/PluginSamples.h"

// The server that holds the rigs, a profile and some sessions stops answering. What lies elsewhere
// can be used as always.
class SlowServerTest : public QObject {
    Q_OBJECT

    static constexpr const char *server = "/Volumes/SERVER";
    // Members are initialized in the order they are declared, so rigs must stay before chris. The
    // song lies on the server, the console session on the local disk.
    const QString rigs = "/Volumes/SERVER/Kestovan", chris = rigs + "/Profiles/Chris.kestovan",
                  song = "/Volumes/SERVER/Sessions/Chris's Song.ptx",
                  console = "/Users/anna/Music/Night Train.ptx";

    struct Desk : DayDesk {
        // Starts the update and returns at once, so a test can do other things while it waits for
        // the server. The profile must already be in the library.
        void update(const QString &name) // all, by hand
        {
            model->run(model->capture.updateProfile(model->library.storedProfile(name).value(), {}),
                       "Test");
        }
        // Whoever is asked agrees.
        static Person::Reply agrees(const Question &question)
        {
            // The order of these words decides, not that of the buttons, and the start of a
            // button's text is enough: “Update” also fits a longer title. If none fits, the reply
            // is empty.
            for (const char *wish : {"Restart", "Switch", "Update", "Move"})
                for (const QString &button : question.buttons)
                    if (button.startsWith(wish)) return {button};
            return {};
        }
        void start(const QString &session)
        {
            studio.proTools.start(session);
            pass(2min);
        }
        void quit()
        {
            studio.proTools.quit();
            pass(1min);
        }
        // Returns after a minute whether or not the task has ended; one that needs the server
        // simply goes on waiting.
        void run(QCoro::Task<> task)
        {
            model->run(std::move(task), "Test");
            pass(1min);
        }
    };

    // Runs before startProgram in each test, so the program finds folders, profiles and settings
    // in place when it starts.
    void furnish(Desk &desk)
    {
        // Fails the running test on any warning with these words. Qt forgets it at the end of a
        // test function, so it has to be set for each.
        QTest::failOnWarning(QRegularExpression("stand still"));
        installPlugins(desk.studio);
        desk.studio.workspace.mount("SERVER");
        desk.putSession(song, {"kestovan: Chris"});
        desk.studio.put(console,
                        sessionFile(S6Sample::document(S6Sample::song()), S6Sample::song().tracks));
        // The number is the one toggle that the profile has changed, by which its loading can be
        // recognized later.
        for (const auto &[name, toggle] : {std::pair("Anna", 0), {"Ben", 4}}) {
            const QString own = "/Users/anna/Music/" + QString(name);
            desk.studio.files.makePath(own);
            Profile profile = desk.profileWith(name, {toggle}, {});
            profile.finder.emplace();
            // Each has a window on the server and one on the local disk. While the server hangs,
            // the second must still open.
            for (const QString &folder : {rigs, own})
                profile.finder->windows << FinderWindowSpec{.path = folder};
            desk.studio.put(desk.file(name), encode(profile));
        }
        Profile his = desk.profileWith("Chris", {5}, {});
        desk.studio.put(chris, encode(his));
        desk.studio.defaults.set("rigFolder", rigs);
        desk.studio.defaults.set("profileLocations", Value::List{desk.rig});
        // A test that needs another answer replaces this later.
        desk.person.replies = Desk::agrees;
    }

private Q_SLOTS:
    void theDayGoesOnForAnHour()
    {
        Desk desk;
        furnish(desk);
        desk.startProgram();
        AppModel &model = *desk.model;
        MainWindow window(model);
        window.show();
        desk.start(song);
        QCOMPARE(model.signedIn.now().current, "Chris");
        // Chris now has 3 besides the 5 from his profile. This change has to survive the whole
        // hour and arrive as {3, 5}.
        desk.flip(3);

        Subscription hangs = desk.studio.files.stall(server);
        // Start of the hour; the time the steps below use up is counted against it.
        const auto since = desk.studio.clock.steady();
        desk.pass(1min);
        QCOMPARE(desk.takeNotes().last(), "“SERVER” doesn't answer");
        model.refreshFromDisk(); // as when the program comes forward
        desk.quit();             // what Chris changed is for the server

        // Others load their own, change and keep it.
        for (const auto &[name, session] :
             {std::pair("Anna", desk.annasSong), {"Ben", desk.bensSong}}) {
            desk.start(session);
            QCOMPARE(model.signedIn.now().current, name);
            // takeNotes() also empties the list, so each pass sees what was reported since the
            // last look.
            QVERIFY(desk.takeNotes().contains("Loaded “" + QString(name) + "”"));
            QCOMPARE(window.windowTitle(), name);
            const auto arranged = desk.studio.finder.windows();
            QVERIFY(!arranged.isEmpty());
            // The folder on the local disk comes first, so the unreachable one before it in the
            // profile didn't hold up the arranging.
            QCOMPARE(arranged.first().tabs.first().name({}), name);
            desk.flip(2);
            desk.studio.proTools.saveSession();
            desk.quit();
            // Read back from the file: the change made in this session was stored although Chris's
            // update is still waiting.
            QVERIFY(desk.flippedIn(desk.profile(name)).contains(2));
        }
        desk.run(model.sessions.selectCurrentProfile("Chris"));
        QVERIFY(desk.takeAsked().contains("“Chris” isn't there"));
        desk.run(model.sessions.selectCurrentProfile("Anna"));
        // Ben was loaded last, with 2 and 4. Anna's own 0 and the 2 she just saved must be there,
        // and Ben's 4 must be gone.
        QCOMPARE(desk.flippedInPrefs(), (QSet<int>{0, 2}));

        // The rigs' window.
        model.rigs.windowShown();
        const QString plugin = "Northlight Peak.aaxplugin";
        desk.run(model.rigs.movePlugins({{plugin, true}}, false));
        QVERIFY(desk.studio.files.exists(PluginInventory::Paths().unused + u'/' + plugin));
        // The rigs are stored on the server, so this name can't get there yet. It is looked for in
        // the package after the release.
        model.rigs.renameRig("Studio Z");

        // Sessions there are waited for, and hold up no others.
        desk.run(model.templateHelper.open(song));
        desk.run(model.console.open(song));
        // Opened while the session before it still waits. The later request must win and not queue
        // behind the first.
        desk.run(model.console.open(console));
        QVERIFY(model.console.document.isOpen(console));
        model.console.document.rename(0, "New");
        desk.run(model.console.saving.save());
        QVERIFY(!model.console.document.changed());
        desk.run(model.diagnostics.writeLogs("/Users/anna/Desktop/Logs.zip"));
        QVERIFY(desk.studio.files.exists("/Users/anna/Desktop/Logs.zip"));

        // Fills up what is left of the hour, however much the steps above took.
        desk.pass(since + 1h - desk.studio.clock.steady());
        // If new attempts were started again and again, they would pile up over the hour; fewer
        // than five may be waiting.
        QVERIFY(desk.studio.files.heldUp() < 5);
        // Drops the earlier notes, so “Updated “Chris”” must have come after the server answered.
        desk.takeNotes();
        hangs.reset();
        desk.pass(1min);
        QVERIFY(desk.takeNotes().contains("Updated “Chris”"));
        QCOMPARE(desk.flippedIn(ProfileFile::read(desk.studio.files, chris)), (QSet<int>{3, 5}));
        QCOMPARE(model.templateHelper.now().file, song);
        QCOMPARE(model.rigs.now().table->rig(model.settings.rigID())->name, "Studio Z");
        // Reads the package from the disk anew, as the model's table could have the name without
        // its being stored.
        const auto stored = RigsPackage::in(desk.mac, rigs).rigs().rigs;
        QCOMPARE(stored.first().name, "Studio Z");
        desk.start(song);
        QCOMPARE(desk.flippedInPrefs(), (QSet<int>{3, 5}));
    }

    // What is changed by hand while the last changes are still being saved.
    void aDraftOutlastsASave()
    {
        Desk desk;
        furnish(desk);
        desk.startProgram();
        AppModel &model = *desk.model;
        Draft &draft = model.draft;
        // Unlocks the profile before editing it. Calling it again for another name moves both the
        // key and the draft.
        const auto edit = [&](const QString &name) {
            model.signedIn.setKeySession(name);
            draft.beginEditing(model.library.storedProfile(name).value());
        };
        // Changes the draft alone; Pro Tools' own preferences aren't touched.
        const auto flip = [&](int toggle) {
            const Setting &setting = desk.toggles[toggle];
            draft.change([&](Profile &profile) {
                profile.settings[setting.label].spans = DayDesk::other(setting);
            });
        };
        // While the server hangs, the save is still under way when this returns.
        const auto save = [&] {
            model.run(draft.saveDraft(), "Test");
            desk.pass(3s);
        };
        // Goes past the model to the file itself, so it is called only after the server has been
        // released.
        const auto saved = [&] {
            return desk.flippedIn(ProfileFile::read(desk.studio.files, chris));
        };
        edit("Chris");
        flip(0);
        Subscription hangs = desk.studio.files.stall(server);
        // The save takes 0 along. Toggle 1 is changed after that, so the file gets {0, 5} and the
        // draft keeps one change, instead of losing it when the save ends.
        save();
        flip(1);
        hangs.reset();
        desk.pass(3s);
        QCOMPARE(saved(), (QSet<int>{0, 5}));
        QCOMPARE(draft.draftChanges().size(), 1);

        hangs = desk.studio.files.stall(server);
        save();
        // Chris's draft is given up while his save waits. The save must still arrive, and its end
        // must not touch the draft for Anna that was begun meanwhile.
        draft.cancelEditing();
        edit("Anna");
        flip(2);
        hangs.reset();
        desk.pass(3s);
        QCOMPARE(saved(), (QSet<int>{0, 1, 5}));
        QCOMPARE(draft.draftChanges().size(), 1);
        save();
        // Nothing was changed during this save, so the draft ends with it.
        QVERIFY(!draft.editing());
        QCOMPARE(desk.flippedIn(desk.profile("Anna")), (QSet<int>{0, 2}));

        // Who goes to another profile meanwhile gets there.
        edit("Chris");
        flip(3);
        hangs = desk.studio.files.stall(server);
        save();
        desk.person.replies = [](const Question &) { return Person::Reply{"Save Changes"}; };
        bool left = false;
        // The coroutine uses what the lambda captured, so the lambda must outlive it; as a
        // temporary it would be gone after the first suspension. left turns true only if leaving
        // succeeds.
        const auto leave = [&]() -> QCoro::Task<> { left = co_await draft.leave(); };
        model.run(leave(), "Test");
        desk.pass(3s);
        hangs.reset();
        desk.pass(3s);
        QVERIFY(left);
        QCOMPARE(saved(), (QSet<int>{0, 1, 3, 5}));

        edit("Chris");
        flip(4);
        hangs = desk.studio.files.stall(server);
        save();
        draft.cancelEditing();
        // When the save ends, it must not bring the selection back to Chris.
        model.library.select(desk.file("Anna"));
        hangs.reset();
        desk.pass(3s);
        QCOMPARE(model.library.selectedFile(), desk.file("Anna"));
    }

    // Others come while a profile there waits to be updated.
    void anUpdateTakesWhatWasThereWhenItWasAskedFor()
    {
        Desk desk;
        furnish(desk);
        desk.startProgram();
        AppModel &model = *desk.model;
        // Only 3 is changed in the preferences, and that is what the update has to store, though
        // Chris's profile has 5.
        desk.putPrefs({3});
        model.signedIn.made("Chris");
        Subscription hangs = desk.studio.files.stall(chris);
        desk.update("Chris");
        desk.pass(5s);
        model.run(model.sessions.selectCurrentProfile("Anna"), "Test");
        desk.pass(5s);
        // Anna's toggle has replaced the 3 by now. An update that read the preferences only after
        // the release would store {0}.
        QCOMPARE(desk.flippedInPrefs(), QSet<int>{0});
        hangs.reset();
        desk.pass(1min);
        QCOMPARE(desk.flippedIn(ProfileFile::read(desk.studio.files, chris)), QSet<int>{3});
    }

    // Pro Tools quits while an update waits for the server.
    void whatIsAnsweredLaterStays()
    {
        Desk desk;
        furnish(desk);
        desk.startProgram();
        desk.start(song);
        Subscription hangs = desk.studio.files.stall(chris);
        // This update begins with 5 alone. The 3 follows while it waits and is saved by the answer
        // at the quit. If the older update had the last word, 3 would be lost.
        desk.update("Chris");
        desk.pass(5s);
        desk.flip(3);
        desk.studio.proTools.quit();
        desk.pass(13s);
        QCOMPARE(desk.takeAsked().last(), "Pro Tools quit with 1 changed preference");
        hangs.reset();
        desk.pass(1min);
        const Profile his = ProfileFile::read(desk.studio.files, chris);
        QCOMPARE(desk.flippedIn(his), (QSet<int>{3, 5}));
    }

    void whoLeavesADraftIsToldThatItsSaveHangs()
    {
        Desk desk;
        furnish(desk);
        desk.startProgram();
        Draft &draft = desk.model->draft;
        desk.model->signedIn.setKeySession("Chris");
        draft.beginEditing(desk.model->library.storedProfile("Chris").value());
        draft.change([](Profile &profile) { profile.live->clear(); });
        desk.pass(5s); // nothing else is read there any more
        // Lives until the end of the test, so the save never gets through.
        const Subscription hangs = desk.studio.files.stall(chris);
        desk.model->run(draft.saveDraft(), "Test");
        desk.person.replies = [](const Question &) { return Person::Reply{"Save Changes"}; };
        // The second text is the title under which a failure is reported. Leaving waits for the
        // hanging save and has to give up within the minute instead of waiting on silently.
        desk.model->run(draft.leave(), "Couldn't leave");
        desk.pass(1min);
        QVERIFY(desk.takeAsked().contains("Couldn't leave"));
    }

    // What was answered after the quit is still on its way to the server.
    void anUpdateKeepsLiveSettingsThatAreBeingSaved()
    {
        Desk desk;
        furnish(desk);
        desk.startProgram();
        desk.start(song);
        // A live setting, not one of the preferences, which is why liveFlippedIn reads the result.
        desk.flipOption(2);
        desk.pass(5s);
        Subscription hangs = desk.studio.files.stall(chris);
        desk.studio.proTools.quit();
        desk.pass(10s);
        // Now two changes of the same file are waiting. The update must not start from the stored
        // profile without the live setting, or it would undo what is being saved.
        desk.update("Chris");
        desk.pass(3s);
        hangs.reset();
        desk.pass(1min);
        QCOMPARE(desk.liveFlippedIn(ProfileFile::read(desk.studio.files, chris)), QSet<int>{2});
    }

    // What Pro Tools writes at the end came too late for it.
    void anUpdateThatWaitedTellsWhatItLacks()
    {
        Desk desk;
        furnish(desk);
        desk.startProgram();
        desk.studio.proTools.start();
        desk.pass(1min);
        desk.model->signedIn.made("Chris");
        Subscription hangs = desk.studio.files.stall(chris);
        desk.update("Chris");
        desk.pass(3s);
        // Pro Tools ends before the update gets through, so favorites and shortcuts can't be added
        // as they were meant to be. The notification must say what is missing and for whom.
        desk.studio.proTools.quit();
        desk.pass(10s);
        hangs.reset();
        desk.pass(1min);
        QCOMPARE(desk.studio.notifications.posted.last().body,
                 "Without favorites and shortcuts: Pro Tools quit before “Chris” was saved.");
    }

    // It starts while an update waits: what it writes at its end may be somebody else's.
    void anUpdateTakesNoShortcutsOfTheNextRun_data()
    {
        // Qt Test runs the test of the same name once for each row: with Pro Tools closed when the
        // update is asked for, or running and quit while it waits.
        QTest::addColumn<bool>("runs");
        QTest::newRow("Pro Tools was closed") << false;
        QTest::newRow("Pro Tools was quit") << true;
    }
    void anUpdateTakesNoShortcutsOfTheNextRun()
    {
        QFETCH(bool, runs);
        Desk desk;
        furnish(desk);
        // The shortcuts are a file of their own beside the preferences; its name comes from the
        // setting, which must have one.
        const QString label = "Keyboard Shortcuts / Custom Shortcuts",
                      file = parentFolder(ProTools::defaultPrefs(desk.studio.places)) + u'/' +
                             *desk.maps.settings.setting(label)->file;
        desk.studio.put(file, "Chris's");
        desk.startProgram();
        if (runs) desk.start({});
        desk.model->signedIn.made("Chris");
        Subscription hangs = desk.studio.files.stall(chris);
        desk.update("Chris");
        desk.pass(3s);
        desk.studio.proTools.quit();
        desk.pass(7s);
        // The next run begins while the update still waits, so its end could be mistaken for the
        // one the update was waiting for.
        desk.studio.proTools.start(desk.jingle);
        desk.pass(3s);
        hangs.reset();
        desk.pass(1min);
        // Written before the second run ends. If the update took the file at that quit, Chris
        // would get another's shortcuts.
        desk.studio.put(file, "Another's");
        desk.quit();
        QCOMPARE(ProfileFile::read(desk.studio.files, chris).files.value(label), "Chris's");
    }

    void theProgramStartsMeanwhile()
    {
        Desk desk;
        furnish(desk);
        // The server hangs before the program starts, so nothing on it has been read yet. Anna's
        // local profile must load all the same.
        Subscription hangs = desk.studio.files.stall(server);
        desk.startProgram();
        desk.start(desk.annasSong);
        QCOMPARE(desk.flippedInPrefs(), QSet<int>{0});
        desk.quit();
        hangs.reset();
        desk.pass(1min);
        // No new start in between: the library has to find Chris's profile by itself once the
        // server answers.
        desk.start(song);
        QCOMPARE(desk.flippedInPrefs(), QSet<int>{5});
    }
};

int main(int argc, char **argv)
{
    return runInStyle<SlowServerTest>(argc, argv);
}
#include "SlowServerTest.moc"
