/*
 * Plays through days at a simulated studio and checks which preferences and live settings end up
 * in Anna's stored profile. Each test builds its own ChangesDesk, sets how the person replies,
 * flips settings by their index, lets Pro Tools quit or move to another session, and compares the
 * indexes found in the profile with the expected ones. A reply whose second value is std::nullopt
 * has no time of its own: most tests with such replies call person.comesBack() and pass a few
 * seconds before they look. Preferences and live options are numbered separately, so toggle 1 and
 * option 1 have nothing to do with each other.
 */
#include "App/Loading/ChangesDesk.h"
#include "KestovanKit/Base/AppName.h"
#include "Studio/Samples/EuControlSample.h"
#include "Studio/Samples/PluginSamples.h"

// What an answer saves: what its person changed, as it was last, and nothing else.
class KeptChangesTest : public QObject {
    Q_OBJECT

private Q_SLOTS:
    // Marked as only stored while the question is up.
    void areKeptAsAskedAbout()
    {
        ChangesDesk desk;
        // Without this, the quit on the next line would be followed by a load of the room, which
        // would mix with the preferences that the test puts there itself.
        desk.model->settings.loadRoomAtQuit.set(false);
        desk.quit();
        // Written while Pro Tools is closed, so toggle 3 already differs from her profile when the
        // session starts, without a flip during the run.
        desk.putPrefs({0, 3});
        desk.person.replies = [](const Question &question) {
            // The {} is an empty optional here, the same as the std::nullopt of the other tests:
            // the question stays up until comesBack(), which leaves time to change the recall
            // below.
            return question.title.startsWith("Pro Tools quit") ? Person::Reply{"Update", {}}
                                                               : Person::Reply{};
        };
        desk.studio.proTools.start(desk.annasSong);
        desk.pass(60s);
        desk.quit();
        // This must be finished before she comes back. It changes how toggle 3 is recalled, not
        // its value, so the answer still has to save what the question was about.
        QVERIFY(desk.studio.await(desk.model->draft.setProfileRecall(
            *desk.model->library.storedProfile("Anna"), desk.toggles[3], Recall::Stored)));
        desk.person.comesBack();
        desk.pass(5s);
        // No test flips toggle 0. It is in the expected sets because her profile holds it from the
        // start, and no save may lose it.
        QCOMPARE(desk.flippedIn(desk.profile("Anna")), (QSet<int>{0, 3}));
    }

    // She answers in the evening, for two runs of Pro Tools.
    void areAllKeptWhenAnsweredLate()
    {
        ChangesDesk desk;
        desk.person.replies = [](const Question &) {
            return Person::Reply{"Update", std::nullopt};
        };
        // Toggle 3 is flipped only in the first run and toggle 4 only in the second. Neither
        // answer may replace the profile with the state of its own run, or one of the two would be
        // missing at the end.
        desk.flip(3);
        desk.quit();
        desk.begin();
        desk.flip(4);
        desk.quit();
        // One return for each of the two runs, with some seconds after it for the save and for a
        // further question to come up.
        for (int i = 0; i < 2; ++i) {
            desk.person.comesBack();
            desk.pass(5s);
        }
        QCOMPARE(desk.flippedIn(desk.profile("Anna")), (QSet<int>{0, 3, 4}));
    }

    // On in the morning, off again in the afternoon; both questions wait for her.
    void areKeptAsTheyWereLast_data()
    {
        QTest::addColumn<bool>("again"); // something else, too, in the afternoon
        QTest::addColumn<bool>("copied");
        QTest::addColumn<QSet<int>>("kept");
        // Traced for the first two rows: toggle 3 goes on in the morning and off in the afternoon,
        // which leaves {0}; with toggle 4 flipped as well, {0, 4} is left. The newer copy in the
        // third row must not bring the morning's value back.
        QTest::newRow("turned back") << false << false << QSet<int>{0};
        QTest::newRow("turned back, and another") << true << false << QSet<int>{0, 4};
        QTest::newRow("turned back, with a newer copy") << false << true << QSet<int>{0};
    }
    void areKeptAsTheyWereLast()
    {
        QFETCH(bool, again);
        QFETCH(bool, copied);
        QFETCH(QSet<int>, kept);
        ChangesDesk desk;
        // With both loads off, the morning's values are still in place when Pro Tools starts
        // again. That is why the same flips in the afternoon turn them off instead of on.
        desk.model->settings.loadRoomAtQuit.set(false);
        desk.model->settings.autoApplyLive.set(false);
        desk.person.replies = [](const Question &question) {
            return question.buttons.contains("Not Now") ? Person::Reply()
                                                        : Person::Reply{"Update", std::nullopt};
        };
        desk.flip(3);
        desk.flipOption(0);
        desk.quit();
        // Has to come between the two runs: the morning's question then stands for a profile that
        // has been replaced since.
        if (copied) desk.bringNewerCopy();
        desk.studio.proTools.start(desk.annasSong);
        desk.pass(60s);
        desk.flip(3);
        desk.flipOption(0);
        if (again) desk.flip(4);
        desk.quit();
        for (int i = 0; i < 2; ++i) {
            desk.person.comesBack();
            desk.pass(5s);
        }
        const Profile anna = desk.model->library.storedProfile("Anna")->profile;
        QCOMPARE(desk.flippedIn(anna), kept);
        // Option 0 was flipped twice as well, so no live change may be left over from the
        // morning's question.
        QCOMPARE(desk.liveFlippedIn(anna), QSet<int>());
        // A question whose changes were all undone must not stay up after both rounds.
        QVERIFY(!desk.model->messages.pendingQuestion());
    }

    // Of the morning's question only her option is left by the time that she answers.
    void thatWereTurnedBackDontComeAlong()
    {
        ChangesDesk desk;
        desk.model->settings.loadRoomAtQuit.set(false);
        desk.person.replies = [](const Question &question) {
            // Takes the first button whatever it says, since the question may be worded
            // differently once only a live option is left in it.
            return question.buttons.contains("Not Now")
                       ? Person::Reply()
                       : Person::Reply{question.buttons.first(), std::nullopt};
        };
        desk.flip(3);
        desk.flipOption(0);
        desk.quit();
        desk.studio.proTools.start(desk.annasSong);
        desk.pass(60s);
        // Turns off only the preference. Option 0 keeps its morning value, so the one answer below
        // has to save the option without toggle 3.
        desk.flip(3);
        desk.quit();
        desk.person.comesBack();
        desk.pass(5s);
        QCOMPARE(desk.liveFlippedIn(desk.profile("Anna")), QSet<int>{0});
        QCOMPARE(desk.flippedIn(desk.profile("Anna")), QSet<int>{0});
    }

    // Her profile has another name by the time that she answers.
    void areKeptInARenamedProfile()
    {
        ChangesDesk desk;
        desk.model->settings.loadRoomAtQuit.set(false);
        desk.person.replies = [](const Question &question) {
            return question.title.startsWith("Pro Tools quit")
                       ? Person::Reply{"Update", std::nullopt}
                       : Person::Reply{"Rename", 2s, "Zoe"};
        };
        desk.flip(3);
        desk.quit();
        desk.studio.proTools.start(desk.annasSong);
        desk.pass(60s);
        // An unknown name gives an empty profile, so a failed rename shows up as a failed
        // comparison and not as access to an empty optional.
        const auto stored = [&](const QString &name) {
            return desk.model->library.storedProfile(name).value_or(StoredProfile());
        };
        // Awaited, unlike the edit in the next test: when she answers, the profile exists only
        // under its new name, and the answer has to find it there.
        desk.studio.await(desk.model->sessions.renameProfile(stored("Anna")));
        desk.person.comesBack();
        desk.pass(5s);
        QCOMPARE(desk.flippedIn(stored("Zoe").profile), (QSet<int>{0, 3}));
    }

    // It gets another name while her answer waits to be saved.
    void areKeptInAProfileThatIsBeingRenamed()
    {
        ChangesDesk desk;
        desk.model->settings.loadRoomAtQuit.set(false);
        desk.person.replies = [](const Question &) {
            return Person::Reply{"Update", std::nullopt};
        };
        desk.flip(3);
        desk.quit();
        // Empties the list of notes, so that the comparison at the end sees only what the rename
        // and her answer have caused.
        desk.takeNotes();
        // Started but not awaited, so the edit is still under way when she comes back for the
        // first time and the two writes meet.
        desk.model->run(desk.model->library.edit(
                            *desk.model->library.storedProfile("Anna"),
                            [](Profile &profile) { profile.name = "Zoe"; }, Allowed::OwnChanges),
                        "Rename");
        for (int i = 0; i < 3; ++i) { // it couldn't be saved, and she is asked again
            desk.person.comesBack();
            desk.pass(5s);
        }
        const auto zoe = desk.model->library.storedProfile("Zoe").value_or(StoredProfile());
        QCOMPARE(desk.flippedIn(zoe.profile), (QSet<int>{0, 3}));
        // Exactly one note, under the new name: the attempt that failed must not be reported as a
        // save.
        QCOMPARE(desk.takeNotes(), QStringList{"Updated “Zoe”"});
    }

    // The profile is brought up to a new Pro Tools, which holds less than she is still asked about.
    void areKeptBesideAnUpdateForANewVersion()
    {
        ChangesDesk desk;
        Profile hers = desk.profile("Anna");
        // The version that Pro Tools has at first. The first quit is then about her changes alone,
        // and the question about a new version comes from the install further down.
        hers.proToolsVersion = "2024.10.2";
        desk.put(desk.rig, hers);
        // The profile was written straight to disk, so the model has to read it again before it
        // can go by the changed version.
        desk.model->refreshFromDisk();
        desk.person.replies = [](const Question &question) {
            return question.title.startsWith("Pro Tools quit")
                       ? Person::Reply{"Update", std::nullopt}
                       : Person::Reply{question.buttons.first()};
        };
        desk.flip(3);
        desk.flip(5);
        desk.quit();
        desk.studio.proTools.install("2025.6.0");
        desk.begin();
        desk.flip(3);
        desk.quit();
        // Toggle 5 was flipped only before the first quit. Saving the second run's preferences for
        // the new version would give {0, 3}, so the 5 shows that the older question's changes
        // weren't dropped.
        QCOMPARE(desk.flippedIn(desk.profile("Anna")), (QSet<int>{0, 3, 5}));
        // The update also leaves a copy of the new version's preferences in the program's support
        // folder, with the version in its name.
        QVERIFY(desk.studio.files.exists(AppName(desk.mac).supportFolder() +
                                         "/Pro Tools Versions/Pro Tools Prefs 2025.6.0.prefs"));
    }

    // One was there before this run, so the update for a new version leaves it to her.
    void areKeptAfterAnUpdateForANewVersion_data()
    {
        QTest::addColumn<bool>("putAside");
        QTest::addColumn<QSet<int>>("kept");
        // Toggle 4 is there before Pro Tools starts, toggle 3 is flipped during the run. The
        // update for the version saves 3 in both rows; 4 follows only if she hasn't put it aside
        // before.
        QTest::newRow("asked about") << false << QSet<int>{0, 3, 4};
        QTest::newRow("put aside before") << true << QSet<int>{0, 3};
    }
    void areKeptAfterAnUpdateForANewVersion()
    {
        QFETCH(bool, putAside);
        QFETCH(QSet<int>, kept);
        ChangesDesk desk;
        desk.model->settings.loadRoomAtQuit.set(false);
        desk.quit();
        desk.putPrefs({0, 4});
        desk.putOlder(desk.profile("Anna"));
        desk.person.replies = [](const Question &question) {
            return question.title.endsWith("changed") ? Person::Reply{"", std::nullopt}
                                                      : Person::Reply{"Update"};
        };
        desk.studio.proTools.start(desk.annasSong);
        desk.pass(60s);
        // Not Now covers what is open at this moment, which is toggle 4 alone. Toggle 3 is flipped
        // after it and so isn't put aside with it; the order of these lines matters.
        if (putAside) desk.studio.await(desk.model->current.answer(PrefsAnswer::NotNow));
        desk.flip(3);
        desk.flipOption(1);
        // Drops the questions asked since the start, so that the list compared below holds only
        // those of the quit.
        desk.takeAsked();
        desk.quit();
        const QString rest =
            putAside ? "1 changed live setting" : "1 changed preference and 1 changed live setting";
        // The version comes first, and its update saves toggle 3, which the second question
        // therefore doesn't count. What remains is option 1 and, unless it was put aside, toggle
        // 4.
        QCOMPARE(desk.takeAsked(), (QStringList{"Pro Tools is now 2024.10.2. Update “Anna”?",
                                                "Pro Tools quit with " + rest}));
        QCOMPARE(desk.flippedIn(desk.profile("Anna")), kept);
        QCOMPARE(desk.liveFlippedIn(desk.profile("Anna")), QSet<int>{1});
    }

    // By the time that she has answered for a new version, the room is back.
    void areKeptOnceTheRoomIsBack()
    {
        ChangesDesk desk;
        desk.putOlder(desk.profile("Anna"));
        desk.person.replies = [](const Question &question) {
            return Person::Reply{question.buttons.first()};
        };
        // The load of the room at quit stays on in this test. Her live change has to outlast it,
        // or there would be nothing left to save by the second question.
        desk.flipOption(1);
        desk.quit();
        QCOMPARE(desk.takeAsked(),
                 (QStringList{"Pro Tools is now 2024.10.2. Update “Anna”?",
                              "Live settings changed while working as “Anna”. Save them to "
                              "“Anna”?"}));
        QCOMPARE(desk.liveFlippedIn(desk.profile("Anna")), QSet<int>{1});
    }

    // In nobody's session she isn't asked: the banner tells what an update for a new version left.
    void areToldWithoutASessionOfHers()
    {
        ChangesDesk desk;
        desk.model->settings.loadRoomAtQuit.set(false);
        desk.quit();
        desk.putPrefs({0, 4});
        desk.putOlder(desk.profile("Anna"));
        // Her key is set but the session opened below is the jingle, not her song, so the quit
        // doesn't end a session of hers.
        desk.model->signedIn.setKeySession("Anna");
        desk.person.replies = [](const Question &) { return Person::Reply{"Update"}; };
        desk.studio.proTools.start(desk.jingle);
        desk.pass(60s);
        desk.flip(3);
        desk.quit();
        QCOMPARE(desk.flippedIn(desk.profile("Anna")), (QSet<int>{0, 3}));
        // Of {0, 3, 4} in the preferences, the update has saved 0 and 3. Toggle 4, which was there
        // before the run, is the one that the banner still counts.
        QCOMPARE(desk.model->current.openPrefs().count, 1);
    }

    // Pro Tools was forced to quit while it wrote them: the new version is offered at a later quit.
    void areKeptFromDamagedPreferences()
    {
        ChangesDesk desk;
        desk.model->settings.loadRoomAtQuit.set(false);
        desk.putOlder(desk.profile("Anna"));
        desk.person.replies = [](const Question &) { return Person::Reply{"Update"}; };
        // Put together in full first and cut in half after the forced quit. The damaged file has
        // to be in place before time passes, as that is when the program gets to read it.
        const QByteArray whole = desk.prefsWith({0, 3});
        desk.studio.proTools.forceQuit();
        desk.studio.put(ProTools::defaultPrefs(desk.studio.places), whole.first(whole.size() / 2));
        desk.pass(60s);
        QCOMPARE(desk.flippedIn(desk.profile("Anna")), (QSet<int>{0, 3}));
        // Her change is saved but the version stays the older one. If it were raised here, the
        // profile would count as up to date and the offer wouldn't come again.
        QCOMPARE(desk.profile("Anna").proToolsVersion, std::optional<QString>("2023.6.0"));
    }

    // She answers for the morning while she works again, as her profile had it before.
    void savedLateArentChangedBack()
    {
        ChangesDesk desk;
        desk.person.replies = [](const Question &) {
            return Person::Reply{"Update", std::nullopt};
        };
        desk.flip(3);
        desk.quit();
        desk.begin();
        // She answers while Pro Tools is running, so toggle 3 gets into the profile but not into
        // the preferences of this run.
        desk.person.comesBack();
        desk.pass(5s);
        desk.takeAsked();
        desk.quit();
        // At this quit the preferences differ from her profile in toggle 3, but she didn't change
        // it during the run. Taking that difference for a change would ask her to turn 3 off
        // again.
        QCOMPARE(desk.takeAsked(), QStringList());
        QCOMPARE(desk.flippedIn(desk.profile("Anna")), (QSet<int>{0, 3}));
    }

    // Others' preferences, which she has put aside, don't become hers with what she changes.
    void areKeptWithoutWhatSomebodyLeft()
    {
        ChangesDesk desk;
        desk.quit();
        desk.studio.proTools.start(desk.annasSong);
        desk.person.replies = [](const Question &question) {
            // The question about the tagged song gets “Switch”, the one at the quit gets “Update”.
            // Each label has to match a button of its question.
            return Person::Reply{question.title.contains("tagged") ? "Switch" : "Update"};
        };
        desk.pass(60s);
        desk.model->undo(); // the room's come back
        desk.pass(90s);
        // The only change made by her after the undo. The other differences between the room and
        // her profile must stay out of the answer, and her own toggle 0 must not be lost to the
        // room's value.
        desk.flip(4);
        desk.quit();
        QCOMPARE(desk.flippedIn(desk.profile("Anna")), (QSet<int>{0, 4}));
    }

    // Ben's preferences are the same as hers, so his EuControl comes while Pro Tools runs.
    void areKeptWithoutWhatTheNextOneBrought()
    {
        ChangesDesk desk;
        installEuControl(desk.studio);
        desk.studio.await(
            desk.model->surfaces.saveEuControl(*desk.model->library.storedProfile("Anna")));
        // Read after saveEuControl, so this copy includes the EuControl settings that the last
        // checks compare with.
        const Profile hers = desk.profile("Anna");
        Profile his = desk.profileWith("Ben", {0}, {});
        his.eucon = hers.eucon;
        // Looks up the option that is set to “Medium”. The sample has to contain one: key()
        // returns an empty key when it finds none, and “High” would then be stored under that.
        his.eucon->options[his.eucon->options.key("Medium")] = "High";
        desk.put(desk.rig, his);
        desk.model->refreshFromDisk();
        desk.person.replies = [](const Question &question) {
            return Person::Reply{question.buttons.first()};
        };
        // Changed while she is still at work. Opening Ben's song ends her turn without a quit, and
        // only what came before it may be saved for her.
        desk.flipOption(1);
        desk.studio.proTools.openSession(desk.bensSong);
        desk.pass(90s);
        desk.quit();
        const Profile now = desk.profile("Anna");
        QCOMPARE(desk.liveFlippedIn(now), QSet<int>{1});
        QVERIFY(now.eucon == hers.eucon);
        QVERIFY(now.settings == hers.settings); // none of those that his song brought along
    }

    // Pro Tools restarts for Ben. No load of hers would change these two, so they count nowhere.
    void areKeptWithHerFirstShortcutsAndWhatIsOnlyStored()
    {
        ChangesDesk desk;
        const QString label = "Keyboard Shortcuts / Custom Shortcuts";
        Profile hers = desk.profile("Anna");
        // With this recall a load leaves toggle 4 alone. Her change to it is saved all the same,
        // together with toggle 3.
        hers.recall = {{desk.toggles[4].label, Recall::Stored}};
        desk.put(desk.rig, hers);
        desk.model->refreshFromDisk();
        desk.person.replies = [](const Question &question) {
            return Person::Reply{question.buttons.first()};
        };
        // Her profile has no such file yet. It is put beside the preferences, under the path that
        // the map gives for this setting, which is where the program finds it.
        desk.studio.put(parentFolder(ProTools::defaultPrefs(desk.studio.places)) + u'/' +
                            *desk.maps.settings.setting(label)->file,
                        "Anna's");
        desk.flip(3);
        desk.flip(4);
        desk.studio.proTools.openSession(desk.bensSong);
        desk.pass(120s);
        QCOMPARE(desk.flippedIn(desk.profile("Anna")), (QSet<int>{0, 3, 4}));
        QCOMPARE(desk.profile("Anna").files.value(label), "Anna's");
    }

    // Her load has left the room's value where hers waits for Pro Tools' window, is only stored, or
    // names a plug-in that isn't installed here. Another that is only stored she changes herself.
    void areKeptWithoutWhatNoLoadReplaced_data()
    {
        QTest::addColumn<QString>("savedWith");
        QTest::addColumn<QString>("button");
        // The first two rows differ in the version stored in the profile and so in the question
        // that comes. In the last one no button is named, and the test answers through the
        // banner's own call.
        QTest::newRow("at the quit") << "2024.10.2"
                                     << "Update";
        QTest::newRow("for a new version") << "2023.6.0"
                                           << "Update";
        QTest::newRow("by the banner") << "2024.10.2"
                                       << "";
    }
    void areKeptWithoutWhatNoLoadReplaced()
    {
        QFETCH(QString, savedWith);
        QFETCH(QString, button);
        ChangesDesk desk;
        installPlugins(desk.studio);
        desk.quit();
        desk.model->settings.loadRoomAtQuit.set(false);
        const QString favorites = "Plug-in Favorites / AudioSuite Favorites";
        Profile hers = desk.profileWith("Anna", {0, 4, 5}, {});
        hers.proToolsVersion = savedWith;
        // Toggle 4 is stored and left alone by her; toggle 6 is stored too but flipped by her
        // later. Only the second may take its value from the preferences.
        hers.recall = {{desk.toggles[4].label, Recall::Stored},
                       {desk.toggles[6].label, Recall::Stored}};
        // This layout is what makes toggle 5 wait for the window, so the load doesn't write it
        // into the preferences.
        hers.settings[desk.toggles[5].label].layouts = {{desk.toggles[5].spans[0].block, 99}};
        hers.settings[favorites].spans = {
            Setting::favoritesHex({*PluginEntry::audioSuite("RareRareAS01")})};
        desk.put(desk.rig, hers);
        desk.model->refreshFromDisk();
        desk.pass(5s);
        desk.person.replies = [&](const Question &) { return Person::Reply{button}; };
        desk.begin();
        // Makes sure that the load really left the room's favorites in place. If they were equal
        // already, the last comparison would prove nothing.
        QVERIFY(desk.model->prefs.now()->current.settings[favorites].spans !=
                hers.settings[favorites].spans);
        desk.flip(3);
        desk.flip(6);
        desk.quit();
        if (button.isEmpty()) desk.studio.await(desk.model->current.answer(PrefsAnswer::Update));
        // Toggles 4 and 5 keep her values although the preferences hold the room's, while 3 and 6
        // come from her flips. Saving the preferences as they are would lose 4 and 5.
        QCOMPARE(desk.flippedIn(desk.profile("Anna")), (QSet<int>{0, 3, 4, 5, 6}));
        QCOMPARE(desk.profile("Anna").settings[favorites].spans, hers.settings[favorites].spans);
    }

    // She stars one more on a Mac that lacks one of hers.
    void areKeptBesideFavoritesThatArentInstalled_data()
    {
        QTest::addColumn<bool>("byHand");
        QTest::newRow("at the quit") << false;
        QTest::newRow("Update All") << true;
    }
    void areKeptBesideFavoritesThatArentInstalled()
    {
        QFETCH(bool, byHand);
        ChangesDesk desk;
        installPlugins(desk.studio);
        desk.quit();
        desk.model->settings.loadRoomAtQuit.set(false);
        const QString favorites = "Plug-in Favorites / AudioSuite Favorites";
        const auto installed =
            PluginCatalog::load(desk.studio.files, PluginInventory::Paths::standard())
                .audioSuiteVariants();
        // Two installed plug-ins are needed: the first is already among her favorites, the second
        // is the one that she stars.
        QVERIFY(installed.size() > 1);
        const QStringList here{*installed[0].entryHex(), *installed[1].entryHex()};
        const QString missing = *PluginEntry::audioSuite("RareRareAS01");
        Profile hers = desk.profileWith("Anna", {0}, {});
        hers.settings[favorites].spans = {Setting::favoritesHex({missing, here[0]})};
        desk.put(desk.rig, hers);
        desk.model->refreshFromDisk();
        desk.pass(5s);
        desk.person.replies = [](const Question &) { return Person::Reply{"Update"}; };
        desk.begin();
        if (byHand) {
            desk.studio.await(
                desk.model->capture.updateProfile(*desk.model->library.storedProfile("Anna"), {}));
            // Nothing has been starred yet, so an update by hand must leave her list as it was,
            // with the missing plug-in and in the same order.
            QCOMPARE(desk.profile("Anna").settings[favorites].spans,
                     hers.settings[favorites].spans);
        }
        desk.studio.proTools.hold(desk.maps.settings.setting(favorites)->spans[0],
                                  QByteArray::fromHex(Setting::favoritesHex(here).toLatin1()));
        desk.quit();
        // From [missing, first] in the profile and [first, second] on this Mac comes [first,
        // second, missing]: the list from here, then the entry that this Mac can't show. Comparing
        // lists checks the order as well.
        QCOMPARE(Setting::favoriteEntries(desk.profile("Anna").settings[favorites].spans[0]),
                 here + QStringList(missing));
    }
};

// Runs on a QCoreApplication, so no window system is needed. The moc file has to be included below
// because the Q_OBJECT class is declared in a .cpp file.
QTEST_GUILESS_MAIN(KeptChangesTest)
#include "KeptChangesTest.moc"
