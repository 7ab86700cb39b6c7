#include "App/DayDesk.h"
#include "KestovanKit/Base/AppName.h"
#include "Studio/Samples/EuControlSample.h"
#include "Studio/Samples/PluginSamples.h"

// What people change in Pro Tools is theirs to keep, whatever comes next.
class ChangesTest : public QObject {
    Q_OBJECT

    struct Desk : DayDesk {
        Desk()
        {
            startProgram(); // the room is remembered as it is
            putProfile("Anna", {0}, {});
            putProfile("Ben", {1}, {});
            model->refreshFromDisk();
            pass(5s);
            model->settings.loadRoomAtQuit.set(true);
            begin();
        }
        // Anna's day: her preferences, and her song.
        void begin()
        {
            studio.await(model->sessions.selectCurrentProfile("Anna"));
            if (flippedInPrefs() != QSet<int>{0})
                studio.await(model->current.applyCurrentProfile());
            studio.proTools.start(annasSong);
            pass(60s);
            takeAsked();
        }
        void quit()
        {
            studio.proTools.quit();
            pass(40s);
        }
    };

private Q_SLOTS:
    void areOffered_data()
    {
        static const QString more = "/Users/anna/Documents/More.ptx";
        QTest::addColumn<std::function<void(Desk &)>>("next");
        QTest::addColumn<QString>("asked");
        const QString leaves = "Preferences changed while working as “Anna”. Save them to “Anna”?",
                      quits = "Pro Tools quit with 1 changed preference and 1 changed live setting";
        const auto row = [](const char *name, const QString &asked,
                            std::function<void(Desk &)> next) {
            QTest::newRow(name) << std::move(next) << asked;
        };
        row("quits", quits, [](Desk &) {});
        row("her next song", quits, [](Desk &desk) {
            desk.putSession(more, {"kestovan: Anna"});
            desk.studio.proTools.openSession(more);
        });
        row("another's song", leaves,
            [](Desk &desk) { desk.studio.proTools.openSession(desk.bensSong); });
        row("nobody's song", quits,
            [](Desk &desk) { desk.studio.proTools.openSession(desk.jingle); });
        row("chooses another", leaves, [](Desk &desk) {
            desk.studio.await(desk.model->sessions.selectCurrentProfile("Ben"));
        });
        row("Kestovan starts again", quits, [](Desk &desk) { desk.startProgram(); });
        row("nobody's song, and Kestovan starts again", quits, [](Desk &desk) {
            desk.studio.proTools.openSession(desk.jingle);
            desk.pass(60s);
            desk.startProgram();
        });
        const auto heldFor = [](Clock::Duration time, bool isHers) {
            return [time, isHers](Desk &desk) {
                desk.studio.proTools.openSession(isHers ? desk.annasSong : desk.jingle);
                desk.pass(60s);
                desk.studio.files.fail(StudioFiles::Call::Read, "At Work.json",
                                       FileError::Kind::Other, 1000);
                const Subscription over =
                    desk.studio.clock.after(time, [&desk] { desk.studio.files.forgetFaults(); });
                desk.startProgram();
                desk.pass(60s);
            };
        };
        row("Kestovan can't read at once who worked", quits, heldFor(3s, false));
        row("Kestovan can't read for long who worked", quits, heldFor(60s, false));
        row("Kestovan can't read for long that she worked, and goes on", quits, heldFor(60s, true));
        row("Pro Tools has written its preferences, and Kestovan starts again", quits,
            [](Desk &desk) {
                desk.studio.proTools.openSession(desk.jingle);
                desk.pass(60s);
                desk.studio.await(desk.studio.proTools.writePreferences());
                desk.startProgram();
            });
        row("Kestovan starts again, and her profile is large", quits, [](Desk &desk) {
            Profile hers = desk.profile("Anna");
            hers.knobMaps = {QString(17 << 20, u'x')};
            desk.studio.put(desk.file("Anna"), encode(hers));
            desk.model->refreshFromDisk();
            desk.pass(5s);
            desk.putSession(more, {"kestovan: Anna"});
            desk.studio.proTools.openSession(more);
            desk.pass(60s);
            desk.startProgram();
        });
        row("another, without a song", leaves, [](Desk &desk) {
            desk.studio.proTools.closeSession();
            desk.pass(5s);
            desk.studio.await(desk.model->sessions.selectCurrentProfile("Ben"));
            desk.quit();
            desk.studio.proTools.start(desk.jingle);
        });
        row("takes her load back", leaves, [](Desk &desk) {
            desk.studio.proTools.quit();
            desk.studio.runUntil(
                [&] { return desk.studio.proTools.state() == StudioProgram::State::Stopped; });
            desk.model->undo(); // Pro Tools still writes
        });
        row("signs out", leaves, [](Desk &desk) { desk.studio.await(desk.model->signOut()); });
    }
    void areOffered()
    {
        QFETCH(std::function<void(Desk &)>, next);
        QFETCH(QString, asked);
        Desk desk;
        desk.person.replies = [](const Question &question) {
            return Person::Reply{question.title.startsWith("Pro Tools quit") ? "Update"
                                 : question.title.startsWith("Restart")      ? "Load When"
                                 : question.title.contains("Save them")      ? "Save"
                                                                             : "Switch"};
        };
        desk.flip(0); // back to what her load had replaced
        desk.flipOption(1);
        next(desk);
        desk.pass(90s);
        desk.quit();
        QCOMPARE(desk.takeAsked().filter("change"), QStringList{asked});
        QCOMPARE(desk.flippedIn(desk.profile("Anna")), QSet<int>());
        QCOMPARE(desk.liveFlippedIn(desk.profile("Anna")), QSet<int>{1});
        QCOMPARE(desk.flippedIn(desk.profile("Ben")), QSet<int>{1});
        QCOMPARE(desk.liveFlippedIn(desk.profile("Ben")), QSet<int>());
        QCOMPARE(desk.flippedInPrefs(), QSet<int>());
    }

    // Anna has left without an answer; the room is reset, and Ben works as himself.
    void waitForTheAnswerAndHoldNothingUp()
    {
        Desk desk;
        desk.flip(4);
        desk.person.replies = [](const Question &question) {
            if (question.title.startsWith("Pro Tools quit"))
                return Person::Reply{"Update", std::nullopt};
            return Person::Reply{"Switch"};
        };
        desk.quit();
        QCOMPARE(desk.flippedInPrefs(), QSet<int>());
        desk.studio.proTools.start(desk.bensSong);
        desk.pass(90s);
        QCOMPARE(desk.flippedInPrefs(), QSet<int>{1});
        QCOMPARE(desk.studio.proTools.session(), desk.bensSong);
        desk.person.comesBack();
        desk.pass(5s);
        QCOMPARE(desk.flippedIn(desk.profile("Anna")), (QSet<int>{0, 4}));
        QCOMPARE(desk.flippedIn(desk.profile("Ben")), QSet<int>{1});
    }

    // She answers in the evening, for two runs of Pro Tools.
    void areAllKeptWhenAnsweredLate()
    {
        Desk desk;
        desk.person.replies = [](const Question &) {
            return Person::Reply{"Update", std::nullopt};
        };
        desk.flip(3);
        desk.quit();
        desk.begin();
        desk.flip(4);
        desk.quit();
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
        QTest::addColumn<QSet<int>>("kept");
        QTest::newRow("turned back") << false << QSet<int>{0};
        QTest::newRow("turned back, and another") << true << QSet<int>{0, 4};
    }
    void areKeptAsTheyWereLast()
    {
        QFETCH(bool, again);
        QFETCH(QSet<int>, kept);
        Desk desk;
        desk.model->settings.loadRoomAtQuit.set(false);
        desk.model->settings.autoApplyLive.set(false);
        desk.person.replies = [](const Question &question) {
            return question.buttons.contains("Not Now") ? Person::Reply()
                                                        : Person::Reply{"Update", std::nullopt};
        };
        desk.flip(3);
        desk.flipOption(0);
        desk.quit();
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
        QCOMPARE(desk.flippedIn(desk.profile("Anna")), kept);
        QCOMPARE(desk.liveFlippedIn(desk.profile("Anna")), QSet<int>());
        QVERIFY(!desk.model->messages.pendingQuestion());
    }

    // Of the morning's question only her option is left by the time that she answers.
    void thatWereTurnedBackDontComeAlong()
    {
        Desk desk;
        desk.model->settings.loadRoomAtQuit.set(false);
        desk.person.replies = [](const Question &question) {
            return question.buttons.contains("Not Now")
                       ? Person::Reply()
                       : Person::Reply{question.buttons.first(), std::nullopt};
        };
        desk.flip(3);
        desk.flipOption(0);
        desk.quit();
        desk.studio.proTools.start(desk.annasSong);
        desk.pass(60s);
        desk.flip(3);
        desk.quit();
        desk.person.comesBack();
        desk.pass(5s);
        QCOMPARE(desk.liveFlippedIn(desk.profile("Anna")), QSet<int>{0});
        QCOMPARE(desk.flippedIn(desk.profile("Anna")), QSet<int>{0});
    }

    // Ben has come by the time that she answers.
    void arentTakenBackFromAnother()
    {
        Desk desk;
        desk.model->settings.loadRoomAtQuit.set(false);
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
        QCOMPARE(desk.flippedInPrefs(), QSet<int>{1});
        QCOMPARE(desk.takeNotes(), QStringList{"“Anna” wasn't loaded"});
    }

    // Her profile has another name by the time that she answers.
    void areKeptInARenamedProfile()
    {
        Desk desk;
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
        const auto stored = [&](const QString &name) {
            return desk.model->library.storedProfile(name).value_or(StoredProfile());
        };
        desk.studio.await(desk.model->sessions.renameProfile(stored("Anna")));
        desk.person.comesBack();
        desk.pass(5s);
        QCOMPARE(desk.flippedIn(stored("Zoe").profile), (QSet<int>{0, 3}));
    }

    // It gets another name while her answer waits to be saved.
    void areKeptInAProfileThatIsBeingRenamed()
    {
        Desk desk;
        desk.model->settings.loadRoomAtQuit.set(false);
        desk.person.replies = [](const Question &) {
            return Person::Reply{"Update", std::nullopt};
        };
        desk.flip(3);
        desk.quit();
        desk.takeNotes();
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
        QCOMPARE(desk.takeNotes(), QStringList{"Updated “Zoe”"});
    }

    // The profile is brought up to a new Pro Tools, which holds less than she is still asked about.
    void areKeptBesideAnUpdateForANewVersion()
    {
        Desk desk;
        Profile hers = desk.profile("Anna");
        hers.proToolsVersion = "2024.10.2";
        desk.studio.put(desk.file("Anna"), encode(hers));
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
        QCOMPARE(desk.flippedIn(desk.profile("Anna")), (QSet<int>{0, 3, 5}));
        QVERIFY(desk.studio.files.exists(AppName(desk.mac).supportFolder() +
                                         "/Pro Tools Versions/Pro Tools Prefs 2025.6.0.prefs"));
    }

    // Pro Tools restarts for Ben, and holds Anna's until then.
    void ofAnotherArentTakenForANewVersion()
    {
        Desk desk;
        Profile his = desk.profile("Ben");
        his.proToolsVersion = "2023.6.0";
        desk.studio.put(desk.file("Ben"), encode(his));
        desk.model->refreshFromDisk();
        desk.person.replies = [](const Question &question) {
            return Person::Reply{question.buttons.first()};
        };
        desk.studio.proTools.openSession(desk.bensSong);
        desk.pass(120s);
        desk.flipOption(1);
        desk.quit();
        his = desk.profile("Ben");
        QCOMPARE(desk.flippedIn(his), QSet<int>{1});
        QCOMPARE(his.proToolsVersion, "2024.10.2");
        QCOMPARE(desk.liveFlippedIn(his), QSet<int>{1});
    }

    // Ben goes on with Anna's today.
    void thatWerePutAsideArentTakenForANewVersion()
    {
        Desk desk;
        desk.model->settings.loadRoomAtQuit.set(false);
        desk.quit();
        Profile his = desk.profile("Ben");
        his.proToolsVersion = "2023.6.0";
        desk.studio.put(desk.file("Ben"), encode(his));
        desk.model->refreshFromDisk();
        desk.person.replies = [](const Question &) { return Person::Reply{"Update"}; };
        desk.studio.await(desk.model->sessions.selectCurrentProfile({}));
        desk.studio.proTools.start(desk.bensSong);
        desk.pass(60s);
        desk.studio.await(desk.model->current.answer(PrefsAnswer::NotNow));
        desk.quit();
        QCOMPARE(desk.flippedIn(desk.profile("Ben")), QSet<int>{1});
    }

    void areOfferedAgainWhenTheyCouldntBeSaved()
    {
        Desk desk;
        desk.flip(4);
        desk.person.replies = [](const Question &) { return Person::Reply{"Update"}; };
        desk.studio.files.fail(StudioFiles::Call::Replace, "Anna.kestovan",
                               FileError::Kind::NoSpace, 2);
        desk.quit();
        QCOMPARE(desk.takeAsked().filter("Couldn't update “Anna”").size(), 2);
        QCOMPARE(desk.flippedIn(desk.profile("Anna")), (QSet<int>{0, 4}));
        QCOMPARE(desk.flippedInPrefs(), QSet<int>());
    }

    // Chloe keeps her profile on a drive that comes late.
    void areOfferedOnceTheProfileIsThere_data()
    {
        QTest::addColumn<bool>("isHers"); // else nobody works here, and no profile is wanted
        QTest::addColumn<bool>("comesBeforeTheQuit");
        QTest::addColumn<bool>("startsAgain");
        QTest::newRow("she has left") << true << false << false;
        QTest::newRow("Kestovan starts again") << true << false << true;
        QTest::newRow("ignored, in time") << false << true << false;
        QTest::newRow("ignored") << false << false << false;
    }
    void areOfferedOnceTheProfileIsThere()
    {
        QFETCH(bool, isHers);
        QFETCH(bool, comesBeforeTheQuit);
        QFETCH(bool, startsAgain);
        Desk desk;
        desk.quit();
        const QString file = "/Volumes/TRAVEL/Chloe.kestovan", song = "/Users/anna/Chloe's.ptx";
        desk.putSession(song, {"kestovan: Chloe"});
        desk.model->settings.autoCreateProfiles.set(false);
        desk.studio.put(file, encode(desk.profileWith("Chloe", {2}, {})));
        desk.studio.workspace.eject("TRAVEL");
        desk.studio.workspace.mount("TRAVEL");
        desk.pass(5s);
        desk.studio.await(desk.model->sessions.selectCurrentProfile(
            isHers ? std::optional<QString>("Chloe") : std::nullopt));
        desk.studio.workspace.eject("TRAVEL");
        desk.pass(5s);
        desk.studio.proTools.start(song);
        desk.pass(60s);
        QCOMPARE(desk.takeAsked().contains("No profile named “Chloe”"), !isHers);
        desk.flip(4);
        desk.flipOption(1);
        desk.person.replies = [](const Question &question) {
            const bool keeps = question.title.contains("working as “Chloe”") ||
                               question.title.startsWith("Pro Tools quit");
            return Person::Reply{keeps ? question.buttons.first() : QString()};
        };
        if (startsAgain) desk.startProgram();
        if (comesBeforeTheQuit) desk.studio.workspace.mount("TRAVEL");
        desk.pass(60s);
        desk.quit();
        QCOMPARE(desk.flippedInPrefs(), QSet<int>());
        if (!comesBeforeTheQuit) desk.studio.workspace.mount("TRAVEL");
        desk.pass(60s);
        const Profile hers = ProfileFile::read(desk.studio.files, file);
        QCOMPARE(desk.flippedIn(hers), (QSet<int>{2, 4}));
        QCOMPARE(desk.liveFlippedIn(hers), QSet<int>{1});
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
        Desk desk;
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
        desk.studio.await(
            desk.model->capture.updateProfile(*desk.model->library.storedProfile("Anna"), {}));
        if (benComes) desk.studio.proTools.openSession(desk.bensSong);
        desk.pass(60s);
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
        Desk desk;
        desk.quit();
        desk.putPrefs({0});
        desk.studio.await(desk.model->sessions.selectCurrentProfile(std::nullopt));
        desk.studio.proTools.start(desk.jingle);
        desk.pass(60s);
        desk.flipOption(1);
        desk.studio.proTools.openSession(desk.annasSong);
        desk.pass(60s);
        desk.takeAsked();
        desk.quit();
        QCOMPARE(desk.takeAsked(), QStringList());
    }

    // She answers for the morning while she works again, as her profile had it before.
    void savedLateArentChangedBack()
    {
        Desk desk;
        desk.person.replies = [](const Question &) {
            return Person::Reply{"Update", std::nullopt};
        };
        desk.flip(3);
        desk.quit();
        desk.begin();
        desk.person.comesBack();
        desk.pass(5s);
        desk.takeAsked();
        desk.quit();
        QCOMPARE(desk.takeAsked(), QStringList());
        QCOMPARE(desk.flippedIn(desk.profile("Anna")), (QSet<int>{0, 3}));
    }

    // She tries something, saves it, and doesn't like it after all.
    void savedAndTurnedBackAreOffered()
    {
        Desk desk;
        desk.person.replies = [](const Question &) { return Person::Reply{"Update"}; };
        desk.flip(3);
        desk.flipOption(1);
        desk.studio.await(desk.studio.proTools.writePreferences());
        desk.studio.await(
            desk.model->capture.updateProfile(*desk.model->library.storedProfile("Anna"), {}));
        QCOMPARE(desk.flippedIn(desk.profile("Anna")), (QSet<int>{0, 3}));
        desk.flip(3);
        desk.flipOption(1);
        desk.quit();
        QCOMPARE(desk.flippedIn(desk.profile("Anna")), QSet<int>{0});
        QCOMPARE(desk.liveFlippedIn(desk.profile("Anna")), QSet<int>());
    }

    void savedElsewhereStayAfterAnUpdateOfTickedOnes()
    {
        Desk desk;
        desk.putProfile("Anna", {0, 5}, {});
        desk.model->refreshFromDisk();
        desk.pass(5s);
        desk.person.replies = [](const Question &question) {
            return Person::Reply{question.buttons[1]};
        };
        desk.studio.await(desk.model->capture.updateProfile(
            *desk.model->library.storedProfile("Anna"), {desk.toggles[2].label}));
        QVERIFY(desk.takeNotes().contains("Updated “Anna”"));
        desk.takeAsked();
        desk.quit();
        QCOMPARE(desk.takeAsked(), QStringList());
    }

    // Her preferences couldn't be loaded, so she goes on with the others'.
    void areOfferedToWhomNothingWasLoaded()
    {
        Desk desk;
        desk.quit();
        desk.studio.await(desk.model->sessions.selectCurrentProfile("Room Default"));
        desk.studio.proTools.start(desk.annasSong);
        desk.person.replies = [&](const Question &question) {
            if (question.title.contains("tagged"))
                desk.studio.files.fail(StudioFiles::Call::Read, "Anna.kestovan",
                                       FileError::Kind::Other, 1000);
            return Person::Reply{"Switch"};
        };
        desk.pass(60s);
        desk.studio.files.forgetFaults();
        QVERIFY(desk.takeAsked().contains("Couldn't load “Anna”"));
        desk.flip(3);
        desk.quit();
        QCOMPARE(desk.takeAsked().filter("Pro Tools quit with").size(), 1);
    }

    // It starts again with an older Options menu, and somebody else.
    void ofACrashArentAnybodys()
    {
        Desk desk;
        desk.model->settings.loadRoomAtQuit.set(false);
        desk.quit();
        desk.putProfile("Ben", {0}, {1});
        desk.person.replies = [](const Question &question) {
            return Person::Reply{question.title.contains("tagged") ? "Switch" : ""};
        };
        desk.studio.proTools.start(desk.bensSong);
        desk.pass(60s);
        QCOMPARE(desk.liveFlippedIn(desk.studio.proTools.memoryBytes()), QSet<int>{1});
        // Until this is answered, nobody is asked about their changes.
        desk.person.replies = [](const Question &) {
            return Person::Reply{"Cancel", std::nullopt};
        };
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
        Desk desk;
        desk.quit();
        const QString song = "/Users/anna/Documents/Zoe's.ptx";
        desk.putSession(song, {"kestovan: Zoe"});
        desk.studio.files.remove(ProTools::defaultPrefs(desk.studio.places));
        desk.startProgram();
        desk.model->settings.autoCreateProfiles.set(true);
        desk.studio.await(desk.model->sessions.selectCurrentProfile(std::nullopt));
        desk.studio.proTools.start(song);
        desk.pass(60s);
        QCOMPARE(desk.takeAsked(), QStringList());
        QCOMPARE(desk.model->signedIn.now().key, "Zoe");
    }

    void inEuControlAreNamed()
    {
        Desk desk;
        installEuControl(desk.studio);
        desk.studio.await(
            desk.model->surfaces.saveEuControl(*desk.model->library.storedProfile("Anna")));
        const QString file = desk.studio.euControl.configuration();
        desk.studio.put(file, desk.studio.get(file).replace("Medium", "High"));
        desk.quit();
        QCOMPARE(desk.takeAsked(), QStringList{"Pro Tools quit with 1 EuControl option"});
    }

    // Others' preferences were there, and she doesn't want hers today.
    void thatNobodyMadeAreAskedAboutOnce()
    {
        Desk desk;
        desk.model->settings.loadRoomAtQuit.set(false);
        desk.quit();
        desk.putPrefs({3});
        for (const bool isFirst : {true, false}) {
            desk.takeAsked();
            desk.studio.proTools.start(desk.annasSong);
            desk.pass(60s);
            QCOMPARE(desk.takeAsked(), QStringList{"2 preferences have changed"});
            QCOMPARE(desk.model->messages.sessionStatus(),
                     "Anna's Song → Anna: 2 preferences changed");
            desk.quit();
            QCOMPARE(desk.takeAsked().size(), isFirst);
            QCOMPARE(desk.model->messages.sessionStatus(), "2 preferences differ from “Anna”");
        }
    }

    // The banner and the menu bar offer the same as the question.
    void arentAskedAboutOnceAnsweredElsewhere_data()
    {
        QTest::addColumn<PrefsAnswer>("answer");
        QTest::addColumn<bool>("live");
        QTest::addColumn<QStringList>("open");
        QTest::newRow("updated") << PrefsAnswer::Update << false << QStringList();
        QTest::newRow("but live settings") << PrefsAnswer::Update << true << QStringList{"Anna"};
        QTest::newRow("reverted") << PrefsAnswer::Load << true << QStringList();
    }
    void arentAskedAboutOnceAnsweredElsewhere()
    {
        QFETCH(PrefsAnswer, answer);
        QFETCH(bool, live);
        QFETCH(QStringList, open);
        Desk desk;
        desk.model->settings.loadRoomAtQuit.set(false);
        desk.person.replies = [](const Question &question) {
            return question.title.contains("Pro Tools quit with") ? Person::Reply{"", {}}
                                                                  : Person::Reply{};
        };
        desk.flip(3);
        if (live) desk.flipOption(1);
        desk.quit();
        QCOMPARE(desk.model->runFollower.open(), QStringList{"Anna"});
        desk.studio.await(desk.model->current.answer(answer));
        desk.pass(1s);
        QCOMPARE(desk.model->runFollower.open(), open);
        desk.person.comesBack();
        desk.pass(5s);
        QCOMPARE(desk.takeAsked().filter("Live settings changed").size(), open.size());
    }

    // Live settings aren't loaded by themselves here.
    void thatNobodyMadeAreToldOfLiveSettingsToo()
    {
        Desk desk;
        desk.model->settings.loadRoomAtQuit.set(false);
        desk.quit();
        desk.model->settings.autoApplyLive.set(false);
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
        Desk desk;
        desk.model->settings.loadRoomAtQuit.set(false);
        desk.quit();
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

    // Others' preferences, which she has put aside, don't become hers with what she changes.
    void areKeptWithoutWhatSomebodyLeft()
    {
        Desk desk;
        desk.quit();
        desk.studio.proTools.start(desk.annasSong);
        desk.person.replies = [](const Question &question) {
            return Person::Reply{question.title.contains("tagged") ? "Switch" : "Update"};
        };
        desk.pass(60s);
        desk.model->undo(); // the room's come back
        desk.pass(90s);
        desk.flip(4);
        desk.quit();
        QCOMPARE(desk.flippedIn(desk.profile("Anna")), (QSet<int>{0, 4}));
    }

    // Ben's preferences are the same as hers, so his EuControl comes while Pro Tools runs.
    void areKeptWithoutWhatTheNextOneBrought()
    {
        Desk desk;
        installEuControl(desk.studio);
        desk.studio.await(
            desk.model->surfaces.saveEuControl(*desk.model->library.storedProfile("Anna")));
        const Profile hers = desk.profile("Anna");
        Profile his = desk.profileWith("Ben", {0}, {});
        his.eucon = hers.eucon;
        his.eucon->options[his.eucon->options.key("Medium")] = "High";
        desk.studio.put(desk.file("Ben"), encode(his));
        desk.model->refreshFromDisk();
        desk.person.replies = [](const Question &question) {
            return Person::Reply{question.buttons.first()};
        };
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
        Desk desk;
        const QString label = "Keyboard Shortcuts / Custom Shortcuts";
        Profile hers = desk.profile("Anna");
        hers.recall = {{desk.toggles[4].label, Recall::Stored}};
        desk.studio.put(desk.file("Anna"), encode(hers));
        desk.model->refreshFromDisk();
        desk.person.replies = [](const Question &question) {
            return Person::Reply{question.buttons.first()};
        };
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
        Desk desk;
        installPlugins(desk.studio);
        desk.quit();
        desk.model->settings.loadRoomAtQuit.set(false);
        const QString favorites = "Plug-in Favorites / AudioSuite Favorites";
        Profile hers = desk.profileWith("Anna", {0, 4, 5}, {});
        hers.proToolsVersion = savedWith;
        hers.recall = {{desk.toggles[4].label, Recall::Stored},
                       {desk.toggles[6].label, Recall::Stored}};
        hers.settings[desk.toggles[5].label].layouts = {{desk.toggles[5].spans[0].block, 99}};
        hers.settings[favorites].spans = {
            Setting::favoritesHex({*PluginEntry::audioSuite("RareRareAS01")})};
        desk.studio.put(desk.file("Anna"), encode(hers));
        desk.model->refreshFromDisk();
        desk.pass(5s);
        desk.person.replies = [&](const Question &) { return Person::Reply{button}; };
        desk.begin();
        QVERIFY(desk.model->prefs.now()->current.settings[favorites].spans !=
                hers.settings[favorites].spans);
        desk.flip(3);
        desk.flip(6);
        desk.quit();
        if (button.isEmpty()) desk.studio.await(desk.model->current.answer(PrefsAnswer::Update));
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
        Desk desk;
        installPlugins(desk.studio);
        desk.quit();
        desk.model->settings.loadRoomAtQuit.set(false);
        const QString favorites = "Plug-in Favorites / AudioSuite Favorites";
        const auto installed =
            PluginCatalog::load(desk.studio.files, PluginInventory::Paths::standard())
                .audioSuiteVariants();
        QVERIFY(installed.size() > 1);
        const QStringList here{*installed[0].entryHex(), *installed[1].entryHex()};
        const QString missing = *PluginEntry::audioSuite("RareRareAS01");
        Profile hers = desk.profileWith("Anna", {0}, {});
        hers.settings[favorites].spans = {Setting::favoritesHex({missing, here[0]})};
        desk.studio.put(desk.file("Anna"), encode(hers));
        desk.model->refreshFromDisk();
        desk.pass(5s);
        desk.person.replies = [](const Question &) { return Person::Reply{"Update"}; };
        desk.begin();
        if (byHand) {
            desk.studio.await(
                desk.model->capture.updateProfile(*desk.model->library.storedProfile("Anna"), {}));
            QCOMPARE(desk.profile("Anna").settings[favorites].spans,
                     hers.settings[favorites].spans);
        }
        desk.studio.proTools.hold(desk.maps.settings.setting(favorites)->spans[0],
                                  QByteArray::fromHex(Setting::favoritesHex(here).toLatin1()));
        desk.quit();
        QCOMPARE(Setting::favoriteEntries(desk.profile("Anna").settings[favorites].spans[0]),
                 here + QStringList(missing));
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
        Desk desk;
        desk.quit();
        desk.putProfile("Anna", {0}, {0, 1});
        desk.model->refreshFromDisk();
        desk.studio.proToolsScreen->greyedOut << desk.options[1].path->join(" › ");
        desk.begin();
        QCOMPARE(desk.liveFlippedIn(desk.studio.proTools.memoryBytes()), QSet<int>{0});
        if (!next.isEmpty()) desk.studio.proTools.openSession(next);
        desk.pass(60s);
        desk.quit();
        QCOMPARE(desk.takeAsked().filter("change"), QStringList());
    }

    void arentEuControlsOnAMacWithoutIt()
    {
        Desk desk;
        desk.quit();
        Profile hers = desk.profileWith("Anna", {0}, {});
        hers.eucon = EuControlSettings{.options = {{"Meters/PeakHold", "3 s"}}};
        desk.studio.put(desk.file("Anna"), encode(hers));
        desk.model->refreshFromDisk();
        desk.begin();
        desk.quit();
        QCOMPARE(desk.takeAsked(), QStringList());
    }

    // Its file still holds the menu of whoever worked before.
    void areNobodysAfterACrash()
    {
        Desk desk;
        desk.flipOption(1);
        desk.quit();
        desk.begin();
        desk.studio.proTools.forceQuit();
        desk.pass(40s);
        QCOMPARE(desk.takeAsked(), QStringList());
    }

    // Both work without a restart between them. Pro Tools doesn't tell who changed a preference; a
    // live setting is known to be Anna's.
    void ofSeveralPeopleHarmNobody()
    {
        Desk desk;
        desk.quit();
        desk.putProfile("Ben", {0}, {});
        desk.model->refreshFromDisk();
        desk.begin();
        desk.person.replies = [](const Question &question) { // Return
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
        for (const char *name : {"Anna", "Ben"}) {
            QCOMPARE(desk.flippedIn(desk.profile(name)), QSet<int>{0});
            QCOMPARE(desk.liveFlippedIn(desk.profile(name)), QSet<int>());
        }
    }

    // Somebody is chosen while another's song opens: the menu is whose name is shown.
    void areToldApartWhileASongOpens_data()
    {
        QTest::addColumn<int>("seconds");
        for (const int seconds : {3, 4, 5})
            QTest::addRow("after %d s", seconds) << seconds;
    }
    void areToldApartWhileASongOpens()
    {
        QFETCH(int, seconds);
        Desk desk;
        desk.quit();
        desk.putProfile("Anna", {}, {0});
        desk.putProfile("Ben", {}, {1});
        desk.putPrefs({});
        desk.model->refreshFromDisk();
        desk.studio.await(desk.model->sessions.selectCurrentProfile("Ben"));
        desk.studio.proTools.start();
        desk.pass(40s);
        desk.person.replies = [](const Question &) { return Person::Reply{"Switch", 500ms}; };
        desk.studio.proTools.openSession(desk.bensSong);
        desk.pass(std::chrono::seconds(seconds) + 100ms);
        desk.model->run(desk.model->sessions.selectCurrentProfile("Anna"), "Choose");
        desk.pass(60s);
        const bool isAnna = desk.model->signedIn.now().current == "Anna";
        QCOMPARE(desk.liveFlippedIn(desk.studio.proTools.memoryBytes()), QSet<int>{isAnna ? 0 : 1});
        desk.takeAsked();
        desk.quit();
        QCOMPARE(desk.takeAsked(), QStringList());
    }

    // "Don't Update" was about that day.
    void areAskedAboutEachTimeTheyAreMade()
    {
        Desk desk;
        for (int day = 0; day < 2; ++day) {
            desk.flip(3);
            desk.quit();
            QCOMPARE(desk.takeAsked(), QStringList{"Pro Tools quit with 1 changed preference"});
            desk.begin();
        }
    }
};

QTEST_GUILESS_MAIN(ChangesTest)
#include "ChangesTest.moc"
