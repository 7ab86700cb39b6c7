/*
 * Plays working days on a simulated Mac, in which songs open, settings are flipped and Pro Tools
 * quits or crashes, and then checks whose profile took which change and what was asked. Sets of
 * numbers are indices of flipped preferences or options; unless a test says otherwise, Anna's
 * profile has preference 0 flipped and Ben's has 1. `person.replies` answers the questions, so it
 * has to be set before the step that asks. takeAsked and takeNotes also empty their lists, so a
 * call before a step limits the next check to that step.
 */
#include "App/Loading/ChangesDesk.h"
#include "Studio/Samples/EuControlSample.h"

// What others changed, or nobody, isn't taken for a person's own.
class WhoseChangesTest : public QObject {
    Q_OBJECT

    // Anna's control surface is bright, also in her profile.
    struct SurfaceDesk : ChangesDesk {
        // Ben's knob map is put there after her surface was saved, so her profile doesn't have it.
        // If it turns up there later, somebody else's surface was taken for hers. The room's own
        // settings are switched off at the quit, so that they don't replace hers between two runs.
        SurfaceDesk()
        {
            installEuControl(studio);
            studio.await(model->surfaces.saveEuControl(*model->library.storedProfile("Anna")));
            quit();
            studio.put(studio.euControl.knobMaps() + "/Ben's.xml", "<KnobMapLayout/>");
            begin();
            model->settings.loadRoomAtQuit.set(false);
        }
        QByteArray surface() const { return studio.get(studio.euControl.configuration()); }
        // Changes the file as EuControl would, wherever `from` occurs. If it doesn't occur,
        // nothing changes, so a caller has to know the present value. The brackets keep 80 from
        // matching inside a longer number.
        void turn(const char *from, const char *to)
        {
            studio.put(studio.euControl.configuration(), surface().replace(from, to));
        }
        // She has dimmed it, and answers while she works again, with it bright or otherwise.
        void answersLate(const QString &button, const char *today = ">80<")
        {
            // A reply without a time is held back until comesBack. Only the question after the
            // quit gets that; others are answered in the default way.
            person.replies = [=](const Question &asked) {
                const bool quits = asked.title.startsWith("Pro Tools quit");
                return quits ? Person::Reply{button, std::nullopt} : Person::Reply();
            };
            // The order matters: the quit sees the surface at 35 and asks, the next run starts and
            // settles, and the surface gets today's value before the answer comes. The answer is
            // then about yesterday's value, not today's.
            turn(">80<", ">35<");
            quit();
            studio.proTools.start(annasSong);
            pass(60s);
            takeAsked();
            turn(">80<", today);
            person.comesBack();
            pass(10s);
        }
        void dimElsewhere(const std::optional<QString> &proToolsVersion = {})
        {
            Profile newer = profile("Anna");
            // The option is found by its value, 80, and gets 35, the same numbers that stand in
            // the configuration file.
            newer.eucon->options[newer.eucon->options.key("80")] = "35";
            // Without an argument this clears the profile's version instead of leaving it as it
            // was.
            newer.proToolsVersion = proToolsVersion;
            put(rig, newer);
            pass(10s);
        }
        // As another Mac has saved it, which EuControl doesn't quit to take.
        void comesInVain()
        {
            quit();
            dimElsewhere();
            studio.euControl.start();
            // Her newer surface would need EuControl to quit first. As it refuses for all of the
            // 700 s, the surface still isn't hers when the test goes on.
            studio.euControl.refusesToQuit = true;
            studio.proTools.start(annasSong);
            pass(700s);
        }
        bool isDimInProfile() const
        {
            return profile("Anna").eucon->options.values().contains("35");
        }
    };

private Q_SLOTS:
    // Ben has come by the time that she answers.
    void arentTakenBackFromAnother()
    {
        ChangesDesk desk;
        desk.model->settings.loadRoomAtQuit.set(false);
        // Her reply to the question about reverting waits for comesBack, while the others are
        // answered. So Ben can be chosen in between.
        desk.person.replies = [](const Question &question) {
            return question.buttons.first().startsWith("Revert")
                       ? Person::Reply{"Revert", std::nullopt}
                       : Person::Reply{"Switch"};
        };
        desk.flip(3);
        desk.quit();
        desk.studio.await(desk.model->sessions.selectCurrentProfile("Ben"));
        desk.pass(60s);
        desk.takeNotes();
        desk.person.comesBack();
        desk.pass(5s);
        // 1 is Ben's own. Had her late answer still been carried out, 0 would be flipped here.
        QCOMPARE(desk.flippedInPrefs(), QSet<int>{1});
        QCOMPARE(desk.takeNotes(), QStringList{"“Anna” wasn't loaded"});
    }

    // Pro Tools restarts for Ben, and holds Anna's until then.
    void ofAnotherArentTakenForANewVersion()
    {
        ChangesDesk desk;
        desk.putOlder(desk.profile("Ben"));
        desk.person.replies = [](const Question &question) {
            return Person::Reply{question.buttons.first()};
        };
        desk.studio.proTools.openSession(desk.bensSong);
        desk.pass(120s);
        // Flipped after the restart, so this one is Ben's and has to be in his profile along with
        // the new version.
        desk.flipOption(1);
        desk.quit();
        const Profile his = desk.profile("Ben");
        // Pro Tools had Anna's preference 0 when his song opened. It must not slip in with the
        // update to the new version, so his set stays {1}.
        QCOMPARE(desk.flippedIn(his), QSet<int>{1});
        QCOMPARE(his.proToolsVersion, "2024.10.2");
        QCOMPARE(desk.liveFlippedIn(his), QSet<int>{1});
    }

    // Ben goes on with Anna's today.
    void thatWerePutAsideArentTakenForANewVersion()
    {
        ChangesDesk desk;
        // Keeps Anna's preferences in the file after the quit, which Ben then goes on with.
        desk.model->settings.loadRoomAtQuit.set(false);
        desk.quit();
        desk.putOlder(desk.profile("Ben"));
        desk.person.replies = [](const Question &) { return Person::Reply{"Update"}; };
        desk.studio.await(desk.model->sessions.selectCurrentProfile({}));
        desk.studio.proTools.start(desk.bensSong);
        desk.pass(60s);
        // Putting his own aside makes Anna's the ones in use, but not his. The update at the quit
        // mustn't write 0 into his profile.
        desk.studio.await(desk.model->current.answer(PrefsAnswer::NotNow));
        desk.quit();
        QCOMPARE(desk.flippedIn(desk.profile("Ben")), QSet<int>{1});
    }

    // She goes on with what Pro Tools has, and then has her profile updated for a new version.
    void thatWereThereBeforeArentTakenForANewVersion_data()
    {
        QTest::addColumn<std::function<void(ChangesDesk &)>>("before");
        QTest::newRow("preferences were trashed") << std::function([](ChangesDesk &desk) {
            desk.studio.await(desk.model->runFollower.startTrash(
                {{ProTools::defaultPrefs(desk.studio.places)}, {}, true, {}}));
        });
        QTest::newRow("her change on another rig") << std::function(
            [](ChangesDesk &desk) { desk.putOlder(desk.profileWith("Anna", {0, 5}, {})); });
    }
    void thatWereThereBeforeArentTakenForANewVersion()
    {
        QFETCH(std::function<void(ChangesDesk &)>, before);
        ChangesDesk desk;
        desk.model->settings.loadRoomAtQuit.set(false);
        desk.quit();
        desk.putOlder(desk.profile("Anna"));
        before(desk);
        // Read after `before` has run, as a row may have changed the profile: the second one
        // expects {0, 5}.
        const QSet<int> flipped = desk.flippedIn(desk.profile("Anna"));
        desk.person.replies = [](const Question &question) {
            // Just the question about the new version is agreed to. Others get "Not Now", so Pro
            // Tools keeps what it had.
            return Person::Reply{question.title.contains("is now") ? "Update Profile" : "Not Now"};
        };
        desk.studio.proTools.start(desk.annasSong);
        desk.pass(90s);
        desk.quit();
        QCOMPARE(desk.profile("Anna").proToolsVersion, "2024.10.2");
        QCOMPARE(desk.flippedIn(desk.profile("Anna")), flipped);
    }

    void ofEuControlThatWereSavedElsewhereArentHers_data()
    {
        using Save = std::function<void(SurfaceDesk &)>;
        QTest::addColumn<Save>("save");
        QTest::newRow("late") << Save([](SurfaceDesk &desk) { desk.answersLate("Update"); });
        QTest::newRow("late, and she opens another song") << Save([](SurfaceDesk &desk) {
            desk.answersLate("Update");
            // The other song is tagged with her name too, so the same person goes on, and her late
            // answer must still be remembered.
            desk.putSession(desk.jingle, {"kestovan: Anna"});
            desk.studio.proTools.openSession(desk.jingle);
        });
        QTest::newRow("late, and the program starts again") << Save([](SurfaceDesk &desk) {
            desk.answersLate("Update");
            // What is known about her surface must outlast a restart of the program, not just live
            // in its memory.
            desk.startProgram();
        });
        QTest::newRow("by another Mac") << Save([](SurfaceDesk &desk) { desk.dimElsewhere(); });
    }
    void ofEuControlThatWereSavedElsewhereArentHers()
    {
        QFETCH(std::function<void(SurfaceDesk &)>, save);
        SurfaceDesk desk;
        save(desk);
        desk.pass(60s);
        desk.flip(3);
        // Replaces the replies that answersLate has set, since the quit below has to be answered
        // at once.
        desk.person.replies = [](const Question &) { return Person::Reply{"Update"}; };
        desk.takeAsked();
        desk.quit();
        // Only the flipped preference counts as changed. The surface is at 80 and her profile at
        // 35, but that difference was made by the save, not by her.
        QCOMPARE(desk.takeAsked(), QStringList{"Pro Tools quit with 1 changed preference"});
        QCOMPARE(desk.flippedIn(desk.profile("Anna")), (QSet<int>{0, 3}));
        QVERIFY(desk.isDimInProfile());
        QVERIFY(!desk.profile("Anna").eucon->knobMaps.contains("Ben's.xml"));
    }

    void ofEuControlThatWereSavedElsewhereStayForANewVersion()
    {
        SurfaceDesk desk;
        // The older version makes the quit ask for an update. It may renew the version, but not
        // take the surface's 80 over the 35 that was saved elsewhere.
        desk.dimElsewhere("2023.6.0");
        desk.person.replies = [](const Question &) { return Person::Reply{"Update Profile"}; };
        desk.quit();
        QCOMPARE(desk.profile("Anna").proToolsVersion, "2024.10.2");
        QVERIFY(desk.isDimInProfile());
    }

    void ofEuControlArentHersWhileItTakesNone()
    {
        SurfaceDesk desk;
        desk.comesInVain();
        desk.turn(">80<", ">60<"); // it saves the last person's
        desk.flip(3);
        desk.person.replies = [](const Question &) { return Person::Reply{"Update"}; };
        desk.quit();
        // The answer saves preference 3 and nothing of the surface: EuControl never took hers, so
        // its 60 can't be her change.
        QCOMPARE(desk.flippedIn(desk.profile("Anna")), (QSet<int>{0, 3}));
        QVERIFY(desk.isDimInProfile());
    }

    // It was saved or loaded by hand, so it is a change to go back.
    void ofEuControlAreHersFromThenOn_data()
    {
        QTest::addColumn<bool>("comes");
        QTest::addColumn<bool>("loads");
        QTest::newRow("saved") << true << false;
        QTest::newRow("loaded") << true << true;
        QTest::newRow("saved, as hers couldn't be loaded") << false << false;
    }
    void ofEuControlAreHersFromThenOn()
    {
        QFETCH(bool, comes);
        QFETCH(bool, loads);
        SurfaceDesk desk;
        if (!comes) desk.comesInVain();
        // Read anew at each call, as the profile in the library changes during the test.
        const auto hers = [&] { return *desk.model->library.storedProfile("Anna"); };
        if (loads) {
            desk.dimElsewhere();
            desk.studio.await(desk.model->surfaces.loadEuControlNow(hers().profile));
        } else {
            desk.turn(">80<", ">35<");
            desk.studio.await(desk.model->surfaces.saveEuControl(hers()));
        }
        // Whichever way was taken, profile and surface now agree on 35. From here a turn back to
        // 80 is a change of hers, and the quit has to save it.
        QVERIFY(desk.isDimInProfile() && desk.surface().contains(">35<"));
        desk.turn(">35<", ">80<");
        desk.person.replies = [](const Question &) { return Person::Reply{"Update"}; };
        desk.quit();
        QVERIFY(!desk.isDimInProfile());
    }

    void ofEuControlStayWhenTheProgramStartsAgain_data()
    {
        QTest::addColumn<QString>("marker");
        QTest::newRow("her own profile") << "Anna";
        QTest::newRow("a new one") << "Zoe";
        QTest::newRow("a renamed one") << "Anna, renamed";
    }
    void ofEuControlStayWhenTheProgramStartsAgain()
    {
        QFETCH(QString, marker);
        SurfaceDesk desk;
        desk.model->settings.autoCreateProfiles.set(true);
        desk.person.replies = [&](const Question &question) {
            // The marker is also the text of the reply, which is how the renamed profile gets its
            // name.
            return Person::Reply{question.buttons.first(), 2s, marker};
        };
        if (marker == "Zoe") {
            desk.putSession(desk.jingle, {"kestovan: Zoe"});
            desk.studio.proTools.openSession(desk.jingle);
            desk.pass(60s);
        } else if (marker != "Anna") {
            desk.studio.await(
                desk.model->sessions.renameProfile(*desk.model->library.storedProfile("Anna")));
        }
        // Makes sure that the row really led to the expected person, before the surface is
        // changed.
        QCOMPARE(desk.model->signedIn.now().current, marker);
        // This is not in any profile yet. If the program loaded her profile again when it starts,
        // the 35 would be lost.
        desk.turn(">80<", ">35<");
        desk.pass(60s);
        desk.startProgram();
        desk.pass(30s);
        QVERIFY(desk.surface().contains(">35<"));
    }

    // Pro Tools has her preferences, and EuControl had hers before she changed it again.
    void ofTodayStayWhenYesterdaysAreReverted()
    {
        SurfaceDesk desk;
        // There are three values in play: 80 in her profile, 35 from yesterday and 60 today.
        // Reverting yesterday's would bring 80, but today's 60 has to stay.
        desk.answersLate("Revert", ">60<");
        QCOMPARE(desk.takeAsked(), QStringList());
        QCOMPARE(desk.model->messages.sessionStatus(), "“Anna” already loaded");
        QVERIFY(desk.surface().contains(">60<"));
    }

    // The room is back by the time that she has answered for a new version.
    void ofEuControlAreNamed()
    {
        SurfaceDesk desk;
        // Turned on again after the desk's constructor has switched it off, since this test is
        // about the room coming back at the quit.
        desk.model->settings.loadRoomAtQuit.set(true);
        desk.putOlder(desk.profile("Anna"));
        desk.turn(">80<", ">35<");
        desk.takeAsked();
        desk.quit();
        // No preference was flipped, so the second question is there for the surface alone, which
        // has gone from 80 to 35.
        QCOMPARE(
            desk.takeAsked(),
            (QStringList{"Pro Tools is now 2024.10.2. Update “Anna”?",
                         "Preferences changed while working as “Anna”. Save them to “Anna”?"}));
    }

    // Ben worked between her songs, without a restart.
    void ofSeveralPeopleArentTakenForANewVersion()
    {
        ChangesDesk desk;
        desk.model->settings.loadRoomAtQuit.set(false);
        // Ben's preferences are the same as Anna's, so his song opens without a restart and both
        // work in one run.
        desk.putProfile("Ben", {0}, {});
        desk.putOlder(desk.profile("Anna"));
        desk.person.replies = [](const Question &question) { // Return
            return Person::Reply{question.isRisky ? "" : question.buttons.first()};
        };
        desk.studio.proTools.openSession(desk.bensSong);
        desk.pass(60s);
        desk.flip(4);
        desk.studio.proTools.openSession(desk.annasSong);
        desk.pass(60s);
        desk.quit();
        // 4 was flipped while Ben's song was open. Her update for the new version must leave it
        // out, so her set is still {0}.
        QCOMPARE(desk.flippedIn(desk.profile("Anna")), QSet<int>{0});
    }

    // They follow her update at the quit, unless Ben came after it and changed his.
    void ofShortcutsArentAnothers_data()
    {
        QTest::addColumn<bool>("benComes");
        QTest::newRow("alone") << false;
        QTest::newRow("Ben, whose preferences are the same") << true;
    }
    void ofShortcutsArentAnothers()
    {
        QFETCH(bool, benComes);
        ChangesDesk desk;
        // The shortcuts aren't in the preferences file but in one of their own beside it, whose
        // name comes from the setting.
        const QString label = "Keyboard Shortcuts / Custom Shortcuts",
                      file = parentFolder(ProTools::defaultPrefs(desk.studio.places)) + u'/' +
                             *desk.maps.settings.setting(label)->file;
        desk.studio.put(file, "Anna's");
        desk.putProfile("Ben", {0}, {});
        desk.person.replies = [](const Question &question) {
            return Person::Reply{question.title.startsWith("Update")    ? "Update All"
                                 : question.title.contains("is tagged") ? "Switch"
                                                                        : ""};
        };
        // Puts "Anna's" into her profile, which is what the later text is measured against.
        desk.studio.await(
            desk.model->capture.updateProfile(*desk.model->library.storedProfile("Anna"), {}));
        if (benComes) desk.studio.proTools.openSession(desk.bensSong);
        desk.pass(60s);
        // The same change in both rows. Alone it can only be hers and goes into the profile at the
        // quit; once Ben has come it stays out and is asked about.
        desk.studio.put(file, "Later ones");
        desk.takeAsked();
        desk.quit();
        QCOMPARE(desk.profile("Anna").files.value(label), benComes ? "Anna's" : "Later ones");
        QCOMPARE(desk.takeAsked().contains("Favorites and shortcuts changed while several people "
                                           "worked. Save them to “Anna”?"),
                 benComes);
    }

    // An option changed while nobody was known isn't hers, who comes next.
    void ofSomebodyUnknownArentOffered()
    {
        ChangesDesk desk;
        desk.quit();
        // Has the same flips as her profile, so no preference differs and only the option below
        // could lead to a question.
        desk.putPrefs({0});
        desk.studio.await(desk.model->sessions.selectCurrentProfile(std::nullopt));
        desk.studio.proTools.start(desk.jingle);
        desk.pass(60s);
        // Flipped before her song opens, with nobody signed in, so it mustn't be counted as hers
        // at the quit.
        desk.flipOption(1);
        desk.studio.proTools.openSession(desk.annasSong);
        desk.pass(60s);
        desk.takeAsked();
        desk.quit();
        QCOMPARE(desk.takeAsked(), QStringList());
    }

    void savedElsewhereStayAfterAnUpdateOfTickedOnes()
    {
        ChangesDesk desk;
        // Another Mac has saved 5, which Pro Tools here doesn't have. It differs from now on,
        // though she has changed nothing.
        desk.putProfile("Anna", {0, 5}, {});
        desk.model->refreshFromDisk();
        desk.pass(5s);
        desk.person.replies = [](const Question &question) {
            return Person::Reply{question.buttons[1]};
        };
        // Only toggle 2 is ticked, so 5 stays in the profile. The update mustn't make the rest
        // look compared and agreed, or the quit would offer to take 5 back.
        desk.studio.await(desk.model->capture.updateProfile(
            *desk.model->library.storedProfile("Anna"), {desk.toggles[2].label}));
        QVERIFY(desk.takeNotes().contains("Updated “Anna”"));
        desk.takeAsked();
        desk.quit();
        QCOMPARE(desk.takeAsked(), QStringList());
    }

    void savedElsewhereStayWhenSheOpensAnotherSong()
    {
        ChangesDesk desk;
        desk.putProfile("Anna", {0, 5}, {});
        desk.putSession(desk.jingle, {"kestovan: Anna"});
        desk.pass(5s);
        // Her second song must not start a new comparison with the newer profile, in which the
        // missing 5 would look like a change of hers.
        desk.studio.proTools.openSession(desk.jingle);
        desk.pass(60s);
        desk.takeAsked();
        desk.quit();
        QCOMPARE(desk.takeAsked(), QStringList());
    }

    // She starts over with what Pro Tools has, and then turns some of it back.
    void areTakenByAProfileThatWasMadeAnew()
    {
        ChangesDesk desk;
        desk.flip(3);
        // Has the flip written to the file before the profile is captured from it.
        desk.studio.await(desk.studio.proTools.writePreferences());
        desk.studio.await(
            desk.model->current.deleteProfile(*desk.model->library.storedProfile("Anna")));
        desk.studio.await(desk.model->sessions.capture("Anna", true));
        desk.flip(3);
        desk.quit();
        // The new profile was captured with {0, 3}. Flipping 3 again is a change of this run, and
        // it is taken into the profile: {0} is left.
        QCOMPARE(desk.flippedIn(desk.model->library.storedProfile("Anna")->profile), QSet<int>{0});
    }

    // It starts again with an older Options menu, and somebody else.
    void ofACrashArentAnybodys()
    {
        ChangesDesk desk;
        desk.model->settings.loadRoomAtQuit.set(false);
        desk.quit();
        desk.putProfile("Ben", {0}, {1});
        desk.person.replies = [](const Question &question) {
            return Person::Reply{question.title.contains("tagged") ? "Switch" : ""};
        };
        desk.studio.proTools.start(desk.bensSong);
        desk.pass(60s);
        // Looks into Pro Tools' memory, not its file: Ben's menu is in use, but after the crash
        // the file may have an older one.
        QCOMPARE(desk.liveFlippedIn(desk.studio.proTools.memoryBytes()), QSet<int>{1});
        // Until this is answered, nobody is asked about their changes.
        desk.person.replies = [](const Question &) {
            return Person::Reply{"Cancel", std::nullopt};
        };
        // Started without waiting for it, because its question gets no reply before comesBack.
        // Waiting here would hold up the crash that has to come in between.
        desk.model->run(desk.model->sessions.selectCurrentProfile("Anna"), "Choose");
        desk.pass(5s);
        desk.studio.proTools.forceQuit();
        desk.pass(20s);
        desk.studio.proTools.start(desk.annasSong);
        desk.pass(60s);
        desk.person.replies = [](const Question &) { return Person::Reply{"Switch"}; };
        desk.person.comesBack();
        desk.pass(60s);
        desk.takeAsked();
        desk.quit();
        QCOMPARE(desk.takeAsked(), QStringList());
    }

    // Nor are there preferences yet.
    void ofSomebodyNewWithAFreshProTools()
    {
        ChangesDesk desk;
        desk.quit();
        const QString song = "/Users/anna/Documents/Zoe's.ptx";
        desk.putSession(song, {"kestovan: Zoe"});
        // Comes after the quit, as Pro Tools would otherwise write the file again. The program
        // then has to start without one.
        desk.studio.files.remove(ProTools::defaultPrefs(desk.studio.places));
        desk.startProgram();
        desk.model->settings.autoCreateProfiles.set(true);
        desk.studio.await(desk.model->sessions.selectCurrentProfile(std::nullopt));
        desk.studio.proTools.start(song);
        desk.pass(60s);
        QCOMPARE(desk.takeAsked(), QStringList());
        QCOMPARE(desk.model->signedIn.now().key, "Zoe");
    }

    // Others' preferences were there, and she doesn't want hers today.
    void thatNobodyMadeAreAskedAboutOnce()
    {
        ChangesDesk desk;
        desk.model->settings.loadRoomAtQuit.set(false);
        desk.quit();
        // Compared with her {0} this makes 2 differences: 0 is missing and 3 is too many.
        desk.putPrefs({3});
        for (const bool isFirst : {true, false}) {
            desk.takeAsked();
            desk.studio.proTools.start(desk.annasSong);
            desk.pass(60s);
            QCOMPARE(desk.takeAsked(), QStringList{"2 preferences have changed"});
            QCOMPARE(desk.model->messages.sessionStatus(),
                     "Anna's Song → Anna: 2 preferences changed");
            desk.quit();
            // `isFirst` is the expected count: one question after the first run and none after the
            // second, although the same 2 still differ.
            QCOMPARE(desk.takeAsked().size(), isFirst);
            QCOMPARE(desk.model->messages.sessionStatus(), "2 preferences differ from “Anna”");
        }
    }

    // Live settings aren't loaded by themselves here.
    void thatNobodyMadeAreToldOfLiveSettingsToo()
    {
        ChangesDesk desk;
        desk.model->settings.loadRoomAtQuit.set(false);
        desk.quit();
        desk.model->settings.autoApplyLive.set(false);
        // The preferences agree with {0}, so option 1 is the only difference. As it isn't loaded
        // automatically, it remains until the quit and is told in the status without a question.
        desk.putProfile("Anna", {0}, {1});
        desk.studio.proTools.start(desk.annasSong);
        desk.pass(60s);
        desk.quit();
        QCOMPARE(desk.takeAsked(), QStringList());
        QCOMPARE(desk.model->messages.sessionStatus(), "1 live setting differs from “Anna”");
    }

    // Going back to the profile loads all that differs, not only what was changed now.
    void areToldWithWhatDifferedBefore()
    {
        ChangesDesk desk;
        desk.model->settings.loadRoomAtQuit.set(false);
        desk.quit();
        // {3} against her {0} makes 2 differences that were there before she began. With 4 flipped
        // later there are 3, but the question speaks of the 1 that is new.
        desk.putPrefs({3});
        desk.studio.proTools.start(desk.annasSong);
        desk.pass(60s);
        desk.studio.await(desk.model->current.answer(PrefsAnswer::NotNow));
        desk.takeAsked();
        desk.flip(4);
        desk.quit();
        QCOMPARE(desk.takeAsked(), QStringList{"Pro Tools quit with 1 changed preference"});
        QCOMPARE(desk.model->messages.sessionStatus(), "3 preferences differ from “Anna”");
    }

    // An option of hers is greyed out today: that isn't her change.
    void thatProToolsDidntTakeArentHers_data()
    {
        QTest::addColumn<QString>("next");
        QTest::newRow("quits") << QString();
        QTest::newRow("Ben's song") << "/Users/anna/Documents/Ben's Song.ptx";
    }
    void thatProToolsDidntTakeArentHers()
    {
        QFETCH(QString, next);
        ChangesDesk desk;
        desk.quit();
        desk.putProfile("Anna", {0}, {0, 1});
        desk.model->refreshFromDisk();
        // The profile wants options 0 and 1, but the menu won't take 1. Pro Tools therefore has
        // only {0}, and the missing one mustn't be offered to her as a change.
        desk.studio.proToolsScreen->greyedOut << desk.options[1].path->join(" › ");
        desk.begin();
        QCOMPARE(desk.liveFlippedIn(desk.studio.proTools.memoryBytes()), QSet<int>{0});
        // An empty path means that she quits without another song in between.
        if (!next.isEmpty()) desk.studio.proTools.openSession(next);
        desk.pass(60s);
        desk.quit();
        // Only titles with "change" in them count here, as Ben's song may bring questions of its
        // own.
        QCOMPARE(desk.takeAsked().filter("change"), QStringList());
    }

    void arentEuControlsOnAMacWithoutIt()
    {
        ChangesDesk desk;
        desk.quit();
        Profile hers = desk.profileWith("Anna", {0}, {});
        // Her profile has surface settings from another Mac. With no EuControl here there is
        // nothing to compare them with, so they mustn't appear as changed.
        hers.eucon = EuControlSettings{.options = {{"Meters/PeakHold", "3 s"}}};
        desk.put(desk.rig, hers);
        desk.model->refreshFromDisk();
        desk.begin();
        desk.quit();
        QCOMPARE(desk.takeAsked(), QStringList());
    }

    // Its file still holds the menu of whoever worked before.
    void areNobodysAfterACrash()
    {
        ChangesDesk desk;
        desk.flipOption(1);
        desk.quit();
        desk.begin();
        // A crash writes nothing, so the file still has option 1 from the run before, and nobody
        // may be asked about it.
        desk.studio.proTools.forceQuit();
        desk.pass(40s);
        QCOMPARE(desk.takeAsked(), QStringList());
    }

    // It has written its preferences before an option was changed and saved.
    void thatWereSavedByHandStayAfterACrash_data()
    {
        using Save = std::function<void(ChangesDesk &, const StoredProfile &)>;
        QTest::addColumn<Save>("save");
        QTest::newRow("from Pro Tools") << Save([](ChangesDesk &desk, const StoredProfile &hers) {
            desk.flipOption(1);
            desk.studio.await(desk.model->live.updateProfile(hers, {}));
        });
        QTest::newRow("with the preferences")
            << Save([](ChangesDesk &desk, const StoredProfile &hers) {
                   desk.flipOption(1);
                   desk.studio.await(desk.model->capture.updateProfile(hers, {}));
               });
        QTest::newRow("by editing")
            << Save([](ChangesDesk &desk, const StoredProfile &) { desk.editOption(1); });
    }
    void thatWereSavedByHandStayAfterACrash()
    {
        QFETCH(std::function<void(ChangesDesk &, const StoredProfile &)>, save);
        ChangesDesk desk;
        desk.person.replies = [](const Question &) { return Person::Reply{"Update"}; };
        // Written before the option is flipped, so after the crash the file has the older menu. It
        // mustn't undo what was saved by hand since.
        desk.studio.await(desk.studio.proTools.writePreferences());
        desk.pass(5s);
        save(desk, *desk.model->library.storedProfile("Anna"));
        desk.takeAsked();
        desk.studio.proTools.forceQuit();
        desk.pass(40s);
        QCOMPARE(desk.takeAsked(), QStringList());
        QCOMPARE(desk.liveFlippedIn(desk.profile("Anna")), QSet<int>{1});
    }

    // Anna has changed an option before Pro Tools wrote its preferences, and saves only another
    // thing, or Ben comes.
    void thatWereWrittenAreWhoseTheyWereAfterACrash_data()
    {
        QTest::addColumn<bool>("benComes");
        QTest::newRow("she saves another") << false;
        QTest::newRow("Ben comes") << true;
    }
    void thatWereWrittenAreWhoseTheyWereAfterACrash()
    {
        QFETCH(bool, benComes);
        ChangesDesk desk;
        desk.putProfile("Ben", {0}, {});
        desk.model->refreshFromDisk();
        desk.person.replies = [](const Question &question) {
            // The second button saves only what is ticked, which leaves option 1 out of her
            // update. The question after the crash is answered by saving it.
            return Person::Reply{question.title.startsWith("Update") ? question.buttons[1]
                                 : question.title.startsWith("Pro Tools quit")
                                     ? "Update"
                                     : question.buttons.first()};
        };
        if (!benComes) desk.flip(3);
        desk.flipOption(1);
        // Here the option is flipped before the file is written, so it outlasts the crash and can
        // still be given to somebody.
        desk.studio.await(desk.studio.proTools.writePreferences());
        desk.pass(5s);
        if (benComes)
            desk.studio.proTools.openSession(desk.bensSong);
        else
            desk.studio.await(desk.model->capture.updateProfile(
                *desk.model->library.storedProfile("Anna"), {desk.toggles[3].label}));
        desk.pass(60s);
        desk.studio.proTools.forceQuit();
        desk.pass(40s);
        // Option 1 was Anna's when it was written. It goes to her in both rows, even if Ben was
        // there at the crash.
        QCOMPARE(desk.liveFlippedIn(desk.profile("Anna")), QSet<int>{1});
        QCOMPARE(desk.liveFlippedIn(desk.profile("Ben")), QSet<int>());
    }

    // A profile made in this run takes its changes without a question.
    void ofACrashArentTakenByANewProfile()
    {
        ChangesDesk desk;
        desk.quit();
        const QString song = "/Users/anna/Documents/Zoe's.ptx";
        desk.putSession(song, {"kestovan: Zoe"});
        desk.model->settings.autoCreateProfiles.set(true);
        desk.studio.await(desk.model->sessions.selectCurrentProfile(std::nullopt));
        desk.studio.proTools.start(song);
        desk.pass(60s);
        // The file is written without the option. What the new profile takes later is newer, and
        // the file that is left after the crash must not take it back.
        desk.studio.await(desk.studio.proTools.writePreferences());
        desk.pass(5s);
        desk.flipOption(1);
        desk.studio.await(desk.studio.proTools.saveSession());
        desk.pass(60s);
        const auto hers = [&] { return desk.model->library.storedProfile("Zoe")->profile; };
        // Saving the session was enough for the new profile to take the option, with no question
        // to answer.
        QCOMPARE(desk.liveFlippedIn(hers()), QSet<int>{1});
        desk.studio.proTools.forceQuit();
        desk.pass(40s);
        QCOMPARE(desk.liveFlippedIn(hers()), QSet<int>{1});
    }

    // Both work without a restart between them. Pro Tools doesn't tell who changed a preference; a
    // live setting is known to be Anna's.
    void ofSeveralPeopleHarmNobody()
    {
        ChangesDesk desk;
        desk.quit();
        // With the same preferences as Anna's, Ben needs no restart, so the two share one run.
        desk.putProfile("Ben", {0}, {});
        desk.model->refreshFromDisk();
        desk.begin();
        desk.person.replies = [](const Question &question) { // Return
            // A risky question gets the empty reply, as if just Return was pressed, and that may
            // not save anything to either profile.
            return Person::Reply{question.isRisky ? "" : question.buttons.first()};
        };
        desk.flipOption(1);
        desk.studio.proTools.openSession(desk.bensSong);
        desk.pass(60s);
        desk.flip(4);
        desk.takeAsked();
        desk.quit();
        QCOMPARE(
            desk.takeAsked(),
            (QStringList{"Preferences changed while several people worked. Save them to “Anna”?",
                         "Pro Tools quit with 1 changed preference"}));
        // Both profiles end as they began: preference 0 flipped and no option.
        for (const char *name : {"Anna", "Ben"}) {
            QCOMPARE(desk.flippedIn(desk.profile(name)), QSet<int>{0});
            QCOMPARE(desk.liveFlippedIn(desk.profile(name)), QSet<int>());
        }
    }

    // Somebody is chosen while another's song opens: the menu is whose name is shown.
    void areToldApartWhileASongOpens_data()
    {
        QTest::addColumn<int>("seconds");
        // The choice falls at three different moments of the song's opening.
        for (const int seconds : {3, 4, 5})
            QTest::addRow("after %d s", seconds) << seconds;
    }
    void areToldApartWhileASongOpens()
    {
        QFETCH(int, seconds);
        ChangesDesk desk;
        desk.quit();
        desk.putProfile("Anna", {}, {0});
        desk.putProfile("Ben", {}, {1});
        // No preferences are flipped in the file or in the profiles, so just the menu tells the
        // two apart: option 0 is Anna's and 1 is Ben's.
        desk.putPrefs({});
        desk.model->refreshFromDisk();
        desk.studio.await(desk.model->sessions.selectCurrentProfile("Ben"));
        desk.studio.proTools.start();
        desk.pass(40s);
        desk.person.replies = [](const Question &) { return Person::Reply{"Switch", 500ms}; };
        desk.studio.proTools.openSession(desk.bensSong);
        desk.pass(std::chrono::seconds(seconds) + 100ms);
        // Not waited for, as the song has to go on opening while Anna is being chosen.
        desk.model->run(desk.model->sessions.selectCurrentProfile("Anna"), "Choose");
        desk.pass(60s);
        // Either of them may win, depending on the moment. What must hold is that the menu in Pro
        // Tools belongs to the one who is shown as signed in, and that the quit then has nothing
        // to ask.
        const bool isAnna = desk.model->signedIn.now().current == "Anna";
        QCOMPARE(desk.liveFlippedIn(desk.studio.proTools.memoryBytes()), QSet<int>{isAnna ? 0 : 1});
        desk.takeAsked();
        desk.quit();
        QCOMPARE(desk.takeAsked(), QStringList());
    }
};

QTEST_GUILESS_MAIN(WhoseChangesTest)
#include "WhoseChangesTest.moc"
