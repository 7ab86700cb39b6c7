/*
 * Loads a stored profile into Pro Tools' preferences on a simulated Mac and compares the file's
 * bytes, the questions, the notifications and the status text afterwards. A load goes in through
 * requestApply, which settles how it is done (at once, at the quit, with a restart or not at all)
 * and may ask about it, or straight through run or carryOut. The tests build their own desks, so
 * nothing carries over from one to the next. Faults, stalls and answers have to be set up before
 * the step that meets them.
 */
#include "App/Loading/LoadingDesk.h"
#include "Studio/Samples/EuControlSample.h"

// From a profile into Pro Tools' preferences, and back.
class LoadingTest : public QObject {
    Q_OBJECT

private Q_SLOTS:
    void loadsAtOnceWhileProToolsIsClosed()
    {
        LoadingDesk desk;
        // The whole file is kept, not just the one setting, so that the undo has to bring back
        // each byte.
        const QByteArray before = desk.studio.get(desk.prefs);
        Loading &loading = desk.model.loading;
        QCOMPARE(desk.studio.await(loading.requestApply(desk.load())), How::Now);
        QCOMPARE(desk.inPrefs(), desk.wanted);
        QCOMPARE(desk.model.messages.sessionStatus(), "Loaded 1 preference from “Anna”");
        QCOMPARE(desk.studio.notifications.posted.last().title, "Loaded “Anna”");
        QVERIFY(desk.asked().isEmpty());

        // There is one step of undo: it is there after the load and used up once it has been
        // taken.
        QVERIFY(loading.canUndo());
        QVERIFY(desk.studio.await(loading.undoLastApply()).done);
        QCOMPARE(desk.studio.get(desk.prefs), before);
        QVERIFY(!loading.canUndo());
        // What was undone differs again.
        QCOMPARE(desk.model.prefs.compare()->changedByLoad(desk.anna().profile).size(), 1);
    }

    void onlyAWholeLoadBringsEuControlsSettings()
    {
        LoadingDesk desk;
        installEuControl(desk.studio);
        desk.model.signedIn.setKey("Anna");
        // Saving comes before the file is altered below, so that the profile holds the same
        // settings as `hers`, which a whole load must bring back.
        desk.studio.await(desk.model.surfaces.saveEuControl(desk.anna()));
        const QString file = desk.studio.euControl.configuration();
        // The two differ in "Medium" and "High" alone, which relies on the sample's file having
        // "Medium" in it. Otherwise both would be equal and the comparisons would show nothing.
        const QByteArray hers = desk.studio.get(file),
                         others = QByteArray(hers).replace("Medium", "High");
        desk.studio.put(file, others);
        LoadRequest load = desk.load();
        // `only` limits the load to the labels in it. The preference still arrives, but the
        // surface's file has to stay as the others left it until a load without `only` follows.
        load.only = QSet<QString>{desk.toggle.label};
        desk.studio.await(desk.model.loading.requestApply(load));
        // The file is looked at five seconds later, so that something written after the load had
        // reported its end would be noticed too.
        desk.studio.pass(5s);
        QCOMPARE(desk.inPrefs(), desk.wanted);
        QCOMPARE(desk.studio.get(file), others);
        desk.studio.await(desk.model.loading.requestApply(desk.load()));
        desk.studio.pass(5s);
        QCOMPARE(desk.studio.get(file), hers);
    }

    void anotherFileMayLieWhereNothingAnswers()
    {
        // A warning with these words makes this test fail, even if all the comparisons hold.
        QTest::failOnWarning(QRegularExpression("stand still"));
        LoadingDesk desk;
        Loading &loading = desk.model.loading;
        ProToolsPrefs &prefs = desk.model.prefs;
        const QString file = "/Volumes/SERVER/Old Prefs";
        const QByteArray before = desk.studio.get(desk.prefs);
        desk.studio.workspace.mount("SERVER");
        // The file on the server starts as a copy of the default one, so `before` is what both of
        // them must come back to.
        desk.studio.put(file, before);
        // One answer for each of the three times that a file is chosen: while the volume hangs,
        // when it answers again, and after the default file was in use.
        desk.studio.dialogs.openAnswers = {{file}, {file}, {file}};

        // The volume hangs for as long as this subscription is held, and reset() lets it answer
        // again. A choice that gets no answer throws and leaves the path as it was.
        Subscription hangs = desk.studio.files.stall("/Volumes/SERVER");
        QVERIFY_THROWS_EXCEPTION(NoAnswer, desk.studio.await(prefs.choosePrefsFile()));
        QCOMPARE(prefs.path(), desk.prefs);
        hangs.reset();
        desk.studio.await(prefs.choosePrefsFile());
        QCOMPARE(prefs.path(), file);

        // Gives the error's text, or an empty string if the load or undo had none.
        const auto run = [&](const LoadRequest &load) {
            return desk.studio.await(loading.run(load)).error.value_or(QString());
        };
        QCOMPARE(run(desk.load()), "");
        QCOMPARE(prefs.now()->current.settings[desk.toggle.label].spans, desk.wanted);
        const QByteArray loaded = desk.studio.get(file);
        QVERIFY(loaded != before);

        prefs.useDefaultFile();
        // The undo belongs to the file that was loaded into. With the default file in use it is
        // refused, and neither file is written.
        QVERIFY(run({.source = Undo()}).contains("another file is in use"));
        QCOMPARE(desk.studio.get(desk.prefs), before);
        desk.studio.await(prefs.choosePrefsFile());

        // Kept to show that a reload from a volume that hangs doesn't replace the last good
        // reading.
        const auto reading = prefs.now();
        hangs = desk.studio.files.stall("/Volumes/SERVER");
        prefs.reload();
        QVERIFY(run(desk.load()).startsWith("Nothing was changed. “/Volumes/SERVER”"));
        QVERIFY(run({.source = Undo()}).contains("doesn't answer"));
        QCOMPARE(prefs.now(), reading);
        hangs.reset();
        QCOMPARE(desk.studio.get(file), loaded);

        // The two refusals haven't used up the undo. As soon as the volume answers and the same
        // file is in use, it still goes back to `before`.
        QCOMPARE(run({.source = Undo()}), "");
        QCOMPARE(desk.studio.get(file), before);
        QCOMPARE(desk.studio.get(desk.prefs), before);
        prefs.useDefaultFile();
        QCOMPARE(prefs.path(), desk.prefs);
    }

    // Pro Tools writes its preferences when it quits: the load must come after that.
    void aRestartLoadsBetweenTheQuitAndTheStart()
    {
        LoadingDesk desk;
        desk.start();
        // Answers the question about the restart in advance, as the request below waits for it.
        desk.answer(0);
        QCOMPARE(desk.studio.await(desk.model.loading.requestApply(desk.load())), How::Restart);
        QCOMPARE(desk.asked(), QStringList{"Restart Pro Tools to load “Anna”?"});
        // The test takes over what waits and plays the quit itself. Until it calls run with the
        // load, the file must still have the other value, which shows that nothing was written
        // ahead of the quit.
        const Waiting waiting = desk.takeAtQuit();
        QCOMPARE(waiting.restart, std::optional(Restart{desk.song}));
        QCOMPARE(desk.inPrefs(), desk.other);
        desk.studio.await(desk.model.loading.run(*waiting.load, true));
        QCOMPARE(desk.inPrefs(), desk.wanted);
        QCOMPARE(desk.studio.notifications.posted.last().body,
                 "Pro Tools is reopening with “Anna”'s settings.");
        QCOMPARE(desk.model.loading.waiting(), Waiting());
    }

    void aProToolsThatStaysKeepsTheLoadWaiting()
    {
        LoadingDesk desk;
        desk.start();
        // With this, the restart that was agreed to can't happen, and the request stays behind.
        desk.studio.proTools.refusesToQuit = true;
        desk.answer(0);
        desk.studio.await(desk.model.loading.requestApply(desk.load()));
        QVERIFY(desk.model.loading.waiting().restart);
        // After 181 s the restart has been given up, but not the load, which still waits for a
        // quit. If both were dropped, her choice would be lost without a trace.
        desk.studio.clock.advance(181s);
        QVERIFY(!desk.model.loading.waiting().restart);
        QVERIFY(desk.model.loading.waiting().load);
        QCOMPARE(desk.studio.notifications.posted.last().title, "Pro Tools didn't quit");
    }

    void undoCancelsALoadThatStillWaits()
    {
        LoadingDesk desk;
        desk.start();
        Loading &loading = desk.model.loading;
        const Before before{.current = "Ben"};
        LoadRequest load = desk.load();
        // Only the first request is given `before` here. The cancellation at the end must hand
        // back this very value, so it has to outlast the replacement by the second load.
        load.before = before;
        desk.studio.await(loading.carryOut(load, How::AtQuit));
        // Another one instead; who is there stays the same.
        LoadRequest other = desk.load();
        std::get<ProfileRef>(other.source).name = "Chris";
        desk.studio.await(loading.carryOut(other, How::AtQuit));
        QCOMPARE(desk.model.messages.sessionStatus(),
                 "“Chris” will be loaded when Pro Tools quits (instead of “Anna”)");

        std::optional<Before> back;
        // The subscription has to be held until the undo is over, or the event wouldn't be heard.
        // `byUndo` keeps out cancellations with another cause.
        const Subscription event =
            loading.cancelled.subscribe([&](const std::optional<Before> &before, bool byUndo) {
                if (byUndo) back = before;
            });
        // Nothing has been written yet, so the undo takes back the waiting load instead of the
        // file's content, and the preferences stay as they were.
        QVERIFY(desk.studio.await(loading.undoLastApply()).done);
        QCOMPARE(back, std::optional(before));
        QCOMPARE(loading.waiting(), Waiting());
        QCOMPARE(desk.inPrefs(), desk.other);
    }

    void whatHappensWhileTheQuestionIsUpCounts()
    {
        LoadingDesk starts;
        // Runs while a question is up. Pro Tools is closed when the first one is asked and runs
        // when it is answered, so the way to load must be decided after the answer. That is why a
        // second question follows.
        starts.studio.dialogs.meanwhile = [&] {
            starts.studio.proTools.start();
            starts.studio.runUntil([&] { return starts.studio.proTools.isRunning(); });
        };
        starts.answer(0);
        starts.answer(1);
        LoadRequest load = starts.load();
        // Without this, a load into a closed Pro Tools would go ahead with no question, and
        // nothing could happen meanwhile.
        load.askFirst = true;
        QCOMPARE(starts.studio.await(starts.model.loading.requestApply(load)), How::AtQuit);
        QCOMPARE(starts.asked(),
                 (QStringList{"Load “Anna” into Pro Tools?", "Restart Pro Tools to load “Anna”?"}));
        QCOMPARE(starts.inPrefs(), starts.other);

        // The other way round: Pro Tools runs when the restart is offered and has quit by the time
        // of the answer. The quit finds no load to take yet, so the answer itself must lead to the
        // load.
        LoadingDesk quits;
        quits.start();
        quits.studio.dialogs.meanwhile = [&] {
            quits.studio.proTools.quit();
            quits.takeAtQuit();
        };
        quits.answer(0);
        quits.studio.await(quits.model.loading.requestApply(quits.load()));
        QCOMPARE(quits.inPrefs(), quits.wanted);
    }

    void aFailedLoadChangesNothingAndSaysSo_data()
    {
        QTest::addColumn<std::function<void(LoadingDesk &)>>("fault");
        using Fault = std::function<void(LoadingDesk &)>;
        // The lambdas are wrapped in Fault because a row must be given exactly the type of its
        // column.
        QTest::newRow("disk full") << Fault([](LoadingDesk &desk) {
            desk.studio.files.fail(StudioFiles::Call::Create, "Pro Tools Prefs",
                                   FileError::Kind::NoSpace, 9);
        });
        QTest::newRow("damaged on the way")
            << Fault([](LoadingDesk &desk) { desk.studio.files.damage("Pro Tools Prefs"); });
        QTest::newRow("profile gone") << Fault(
            [](LoadingDesk &desk) { desk.studio.files.remove(desk.rig + "/Anna.kestovan"); });
    }
    void aFailedLoadChangesNothingAndSaysSo()
    {
        QFETCH(std::function<void(LoadingDesk &)>, fault);
        LoadingDesk desk;
        const LoadRequest load = desk.load();
        const QByteArray before = desk.studio.get(desk.prefs);
        // The fault comes after the request and `before` were made, so that both still come from
        // intact files.
        fault(desk);
        desk.studio.await(desk.model.loading.requestApply(load));
        QCOMPARE(desk.studio.get(desk.prefs), before);
        QCOMPARE(desk.asked(), QStringList{"Couldn't load “Anna”"});
        QVERIFY(desk.studio.dialogs.asked.last().message.startsWith("Nothing was changed. "));
        // A failure is told in a dialog alone. A notification, or a last loaded profile, would
        // claim a load that didn't happen.
        QVERIFY(desk.studio.notifications.posted.isEmpty());
        QVERIFY(!desk.model.settings.lastLoadedProfile.value());
    }

    void aProfileThatWasEditedOutsideIsAskedAbout()
    {
        LoadingDesk desk;
        const QString file = desk.rig + "/Anna.kestovan";
        Profile profile = ProfileFile::read(desk.studio.files, file);
        profile.settings[desk.toggle.label].spans = desk.other;
        // The changed profile goes straight into the file instead of through ProfileFile::write,
        // as an edit by another program would. The load notices it and asks before it uses the
        // values.
        desk.studio.put(file, encode(profile));
        desk.answer(0);
        QCOMPARE(desk.studio.await(desk.model.loading.requestApply(desk.load())), How::No);
        QCOMPARE(desk.asked(), QStringList{"“Anna” may be damaged"});
    }

    // What the check found to read differently is never written into the file.
    void doubtfulSettingsWaitForTheWindow()
    {
        LoadingDesk desk;
        desk.model.prefs.setPrefsCheck(
            {.date = desk.studio.clock.now(),
             .proToolsVersion = "2024.10.2",
             .items = {{.label = desk.toggle.label, .outcome = PrefsCheck::Outcome::Differs}}});
        const QByteArray before = desk.studio.get(desk.prefs);
        desk.studio.await(desk.model.loading.requestApply(desk.load()));
        QCOMPARE(desk.studio.get(desk.prefs), before);
        // The setting waits with its label and the wanted value, while the file keeps all its
        // bytes.
        QCOMPARE(desk.model.prefs.windowQueue(),
                 std::optional(WindowQueue{"Anna", {{desk.toggle.label, desk.wanted}}}));
        QCOMPARE(desk.model.messages.sessionStatus(),
                 "1 preference from “Anna” will be set in Pro Tools' Preferences window when it "
                 "starts");

        // The window showed it to be right once; it may be another by now.
        desk.model.prefs.setWindowQueue(std::nullopt);
        desk.model.prefs.shownInWindow(
            {{desk.toggle.label, desk.toggle.valueName(desk.wanted).value()}});
        desk.model.prefs.reload();
        QCOMPARE(desk.model.prefs.compare()->changedByLoad(desk.anna().profile).size(), 0);
        desk.model.signedIn.become("Anna");
        // The comparison above finds 0 changes, and yet applying the profile queues the setting
        // again, since what the window once showed isn't proof for today.
        desk.studio.await(desk.model.current.applyCurrentProfile());
        QCOMPARE(desk.model.prefs.windowQueue(),
                 std::optional(WindowQueue{"Anna", {{desk.toggle.label, desk.wanted}}}));

        // A load of other settings leaves it waiting; a revert doesn't.
        LoadRequest others = desk.load();
        others.only = QSet<QString>{"Display / Basics / dropdown 1"};
        desk.studio.await(desk.model.loading.requestApply(others));
        QVERIFY(desk.model.prefs.windowQueue());
        const QString backup = desk.model.writer.backup(desk.prefs, "before a test");
        // The backup covers the waiting setting as well. If the queue outlived the revert, the
        // window would later set Anna's value over it.
        desk.studio.await(desk.model.loading.requestApply(
            {.source = Backup::at(desk.studio.mac, backup), .how = How::Now}));
        QVERIFY(!desk.model.prefs.windowQueue());
        QVERIFY(desk.studio.notifications.posted.last().title.startsWith(
            "Reverted to the backup from "));
        QVERIFY(desk.model.messages.sessionStatus().startsWith("Reverted to the backup from "));
    }

    void whatWaitsWithAnotherValueIsStillToLoad()
    {
        LoadingDesk desk;
        // The file and the profile are the same in both cases; just the waiting value changes. The
        // profile's own value counts as dealt with and gives 0, another one gives 1.
        const auto toLoad = [&](const QStringList &waits) {
            desk.model.prefs.setWindowQueue(WindowQueue{"Anna", {{desk.toggle.label, waits}}});
            return desk.model.prefs.compare()->toLoad(desk.anna().profile);
        };
        QCOMPARE(toLoad(desk.wanted), 0);
        QCOMPARE(toLoad(desk.other), 1); // she has changed it since, or it was another's
    }

    // Pro Tools' next new session begins with it.
    void loadsWhatSessionsKeepWhileProToolsIsClosed()
    {
        LoadingDesk desk;
        const QString click = "MIDI / Basics / Automatically Create Click Track in New Sessions";
        const auto values = desk.model.maps.settings.setting(click)->values;
        const auto now = [&] {
            // now() gives the last reading, so the file has to be read again to see what a load
            // has written.
            desk.model.prefs.reload();
            return desk.model.prefs.now()->current.settings[click].spans;
        };
        Profile anna = desk.anna().profile;
        anna.settings = {{click, {.spans = values["on"]}}};
        ProfileFile::write(desk.model.writer, desk.anna().file, anna);
        desk.refresh();
        desk.model.signedIn.become("Anna");
        desk.studio.await(desk.model.current.applyCurrentProfile());
        QCOMPARE(now(), values["on"]);
        desk.model.signedIn.setKey("Anna");
        // Saving the draft of whoever is current also loads it: "off" reaches the file with no
        // further call to apply it.
        desk.model.draft.beginEditing(desk.anna());
        desk.model.draft.change(
            [&](Profile &draft) { draft.settings[click].spans = values["off"]; });
        desk.studio.await(desk.model.draft.saveDraft());
        QCOMPARE(now(), values["off"]);
    }

    // Pro Tools' quit may load the room's own, each time.
    void whatCantBeLoadedIsAskedAboutWhenSomebodyChoseIt()
    {
        LoadingDesk desk;
        const Setting type = *desk.model.maps.settings.setting("Bounce Mix / File / File Type");
        Profile anna = desk.anna().profile;
        anna.settings = {
            {type.label, {type.values["AIFF"], {}, {{{type.spans[0].block, 99}}}, {}}}};
        ProfileFile::write(desk.model.writer, desk.anna().file, anna);
        desk.refresh();
        // run stands for a load that nobody chose, so the setting that can't be loaded is told in
        // the status alone. The same load through requestApply asks about it.
        desk.studio.await(desk.model.loading.run({.source = desk.anna().ref()}));
        desk.studio.pass(2s);
        QCOMPARE(desk.asked(), QStringList());
        QCOMPARE(desk.model.messages.sessionStatus(), "No preferences were loaded from “Anna”");
        desk.studio.await(desk.model.loading.requestApply(desk.load()));
        desk.studio.pass(2s);
        const QString told = "1 setting couldn't be loaded";
        QCOMPARE(desk.asked(), QStringList{told});
        desk.studio.put("/Users/anna/Old", "");
        // Trashing with a profile to load afterwards counts as somebody's choice too, so the same
        // message comes a second time.
        desk.studio.await(
            desk.model.runFollower.startTrash({{"/Users/anna/Old"}, desk.anna().ref(), false, {}}));
        desk.studio.pass(2s);
        QCOMPARE(desk.asked(), (QStringList{told, told}));
    }

    void noReportClaimsWhatDidntHappen()
    {
        // The report depends on the outcome alone, so no desk is needed here.
        const auto status = [](const LoadOutcome &outcome) {
            return LoadReport::of(outcome, "Anna", false).status;
        };
        QCOMPARE(status({}), "Pro Tools' preferences already match “Anna”");
        QCOMPARE(status({.written = 2, .queued = 1}),
                 "Loaded 2 preferences from “Anna” - 1 more goes in through Pro Tools' Preferences "
                 "window when it starts");
        // Nothing was written here either, but a setting failed, so it mustn't be reported as
        // matching already.
        QCOMPARE(status({.notLoaded = {"A"}}), "No preferences were loaded from “Anna”");
        QCOMPARE(status({.written = 1, .leftOut = {"A", "B"}}),
                 "Loaded 1 preference from “Anna” - left out (not installed on this Mac): A, B");
    }
};

// Runs the slots without a window system. The include after it is needed because a class with
// Q_OBJECT is declared in a source file.
QTEST_GUILESS_MAIN(LoadingTest)
#include "LoadingTest.moc"
