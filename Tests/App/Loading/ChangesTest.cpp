/*
 * Checks, on a simulated desk, that what was changed in Pro Tools is offered to the person who
 * changed it and saved to the right profile. A test builds its own ChangesDesk, scripts the
 * answers in person.replies, flips preferences or live options, lets simulated time pass and quits
 * Pro Tools. It then compares questions, profiles and preferences with what it expects. Replies
 * have to be set before the step that raises the question, and takeAsked() empties the log, so its
 * place decides which questions count. A slot ending in _data fills the rows for the slot of the
 * same name.
 */
#include "App/Loading/ChangesDesk.h"
#include "Studio/Samples/EuControlSample.h"
#include "Studio/Samples/PluginSamples.h"

// Who has changed something in Pro Tools is asked to keep it, whatever comes next.
class ChangesTest : public QObject {
    Q_OBJECT

private Q_SLOTS:
    void areOffered_data()
    {
        // Static, because the lambdas below use it without capturing it and run in areOffered(),
        // after this method has returned.
        static const QString more = "/Users/anna/Documents/More.ptx";
        QTest::addColumn<std::function<void(ChangesDesk &)>>("next");
        QTest::addColumn<QString>("asked");
        // The first wording belongs to rows in which she stops being the one at work, the second
        // to rows in which she still is at the quit. Its counts are 1 and 1 because areOffered()
        // flips one preference and one option before the row's step.
        const QString leaves = "Preferences changed while working as “Anna”. Save them to “Anna”?",
                      quits = "Pro Tools quit with 1 changed preference and 1 changed live setting";
        // Streams next before asked, the order in which the columns were added; QTest checks each
        // value against the type of its column.
        const auto row = [](const char *name, const QString &asked,
                            std::function<void(ChangesDesk &)> next) {
            QTest::newRow(name) << std::move(next) << asked;
        };
        row("quits", quits, [](ChangesDesk &) {});
        row("her next song", quits, [](ChangesDesk &desk) {
            desk.putSession(more, {"kestovan: Anna"});
            desk.studio.proTools.openSession(more);
        });
        row("a newer copy comes with her drive", quits,
            [](ChangesDesk &desk) { desk.bringNewerCopy(); });
        // The file here ends up with the bytes of the copy, so the model reads something else than
        // what her changes were made on. The quit must still count those changes alone.
        row("the copy here becomes that of her drive, which she began with", quits,
            [](ChangesDesk &desk) {
                const QString copy = desk.bringNewerCopy();
                desk.putSession(more, {"kestovan: Anna"});
                desk.studio.proTools.openSession(more);
                desk.pass(60s);
                desk.studio.put(desk.file("Anna"), desk.studio.get(copy));
                desk.model->refreshFromDisk();
            });
        row("another's song", leaves,
            [](ChangesDesk &desk) { desk.studio.proTools.openSession(desk.bensSong); });
        // A song that belongs to nobody hands the desk to nobody, so her changes stay hers and
        // wait for the quit.
        row("nobody's song", quits,
            [](ChangesDesk &desk) { desk.studio.proTools.openSession(desk.jingle); });
        row("chooses another", leaves, [](ChangesDesk &desk) {
            desk.studio.await(desk.model->sessions.selectCurrentProfile("Ben"));
        });
        row("Kestovan starts again", quits, [](ChangesDesk &desk) { desk.startProgram(); });
        // After the restart the open song doesn't tell who worked, so that has to come from what
        // the earlier run stored.
        row("nobody's song, and Kestovan starts again", quits, [](ChangesDesk &desk) {
            desk.studio.proTools.openSession(desk.jingle);
            desk.pass(60s);
            desk.startProgram();
        });
        // Makes a row in which the record of who worked can't be read for the given time. The
        // arguments are captured by value because the row runs long after this call has returned.
        const auto heldFor = [](Clock::Duration time, bool isHers) {
            return [time, isHers](ChangesDesk &desk) {
                desk.studio.proTools.openSession(isHers ? desk.annasSong : desk.jingle);
                desk.pass(60s);
                desk.studio.files.fail(StudioFiles::Call::Read, "At Work.json",
                                       FileError::Kind::Other, 1000);
                // Set up before the restart, so the time runs from there: with 3s the reads
                // succeed again early in the minute that follows, with 60s at about its end. The
                // high count above leaves it to this timer to end the failures.
                const Subscription over =
                    desk.studio.clock.after(time, [&desk] { desk.studio.files.forgetFaults(); });
                desk.startProgram();
                desk.pass(60s);
            };
        };
        row("Kestovan can't read at once who worked", quits, heldFor(3s, false));
        row("Kestovan can't read for long who worked", quits, heldFor(60s, false));
        row("Kestovan can't read for long that she worked, and goes on", quits, heldFor(60s, true));
        // The changes are in the preferences file before the restart, so comparing that file with
        // what Pro Tools holds would show no difference to the new run.
        row("Pro Tools has written its preferences, and Kestovan starts again", quits,
            [](ChangesDesk &desk) {
                desk.studio.proTools.openSession(desk.jingle);
                desk.pass(60s);
                desk.studio.await(desk.studio.proTools.writePreferences());
                desk.startProgram();
            });
        row("Kestovan starts again, and her profile is large", quits, [](ChangesDesk &desk) {
            Profile hers = desk.profile("Anna");
            // 17 << 20 is 17 × 1,048,576 = 17,825,792 characters in a single knob map.
            hers.knobMaps = {QString(17 << 20, u'x')};
            desk.put(desk.rig, hers);
            desk.model->refreshFromDisk();
            desk.pass(5s);
            desk.putSession(more, {"kestovan: Anna"});
            desk.studio.proTools.openSession(more);
            desk.pass(60s);
            desk.startProgram();
        });
        row("another, without a song", leaves, [](ChangesDesk &desk) {
            desk.studio.proTools.closeSession();
            desk.pass(5s);
            desk.studio.await(desk.model->sessions.selectCurrentProfile("Ben"));
            // This row quits by itself and starts a second run. areOffered() then quits again, and
            // as one question is expected in all, the second quit must not repeat it.
            desk.quit();
            desk.studio.proTools.start(desk.jingle);
        });
        row("takes her load back", leaves, [](ChangesDesk &desk) {
            desk.studio.proTools.quit();
            // Waits just until the state is Stopped, so the undo comes at the earliest moment
            // after the quit.
            desk.studio.runUntil(
                [&] { return desk.studio.proTools.state() == StudioProgram::State::Stopped; });
            desk.model->undo(); // Pro Tools still writes
        });
        row("signs out", leaves,
            [](ChangesDesk &desk) { desk.studio.await(desk.model->signOut()); });
    }
    void areOffered()
    {
        QFETCH(std::function<void(ChangesDesk &)>, next);
        QFETCH(QString, asked);
        ChangesDesk desk;
        // Tested from top to bottom, the first match wins. A title that matches none gets
        // "Switch", which lets the rows with another's song hand over.
        desk.person.replies = [](const Question &question) {
            return Person::Reply{question.title.startsWith("Pro Tools quit") ? "Update"
                                 : question.title.startsWith("Restart")      ? "Load When"
                                 : question.title.contains("Save them")      ? "Save"
                                                                             : "Switch"};
        };
        desk.flip(0); // back to what her load had replaced
        // Anna's profile starts with preference 0 flipped and no option. Turning 0 back and
        // flipping option 1 therefore has to leave {} and {1} in it after the save.
        desk.flipOption(1);
        next(desk);
        desk.pass(90s);
        desk.quit();
        // The filter drops questions that don't speak of a change, such as those about switching.
        // Comparing with a list of one proves that she was asked once, not both at the handover
        // and at the quit.
        QCOMPARE(desk.takeAsked().filter("change"), QStringList{asked});
        const Profile anna = desk.model->library.storedProfile("Anna")->profile;
        QCOMPARE(desk.flippedIn(anna), QSet<int>());
        QCOMPARE(desk.liveFlippedIn(anna), QSet<int>{1});
        // Ben keeps what he had: a row that ends with him at work must not carry her option into
        // his profile.
        QCOMPARE(desk.flippedIn(desk.profile("Ben")), QSet<int>{1});
        QCOMPARE(desk.liveFlippedIn(desk.profile("Ben")), QSet<int>());
        QCOMPARE(desk.flippedInPrefs(), QSet<int>());
    }

    // She has trashed the old ones, and hers load at the quit.
    void inFreshPreferencesAreOffered()
    {
        ChangesDesk desk;
        // Her profile is named here but waits for the quit. Until then she works on fresh
        // preferences, so her flip is a change against those and not against her profile.
        desk.studio.await(
            desk.model->runFollower.startTrash({{ProTools::defaultPrefs(desk.studio.places)},
                                                desk.model->library.storedProfile("Anna")->ref(),
                                                true,
                                                {}}));
        desk.pass(90s);
        desk.flip(4);
        // Drops what was asked so far, so the comparison sees just what the quit raises.
        desk.takeAsked();
        desk.quit();
        QCOMPARE(desk.takeAsked(),
                 QStringList{"Preferences changed while working as “Anna”. Save them to “Anna”?"});
    }

    // Anna has left without an answer; the room is reset, and Ben works as himself.
    void waitForTheAnswerAndHoldNothingUp()
    {
        ChangesDesk desk;
        desk.flip(4);
        // The empty second member holds this answer back until comesBack(); other questions are
        // answered at once.
        desk.person.replies = [](const Question &question) {
            if (question.title.startsWith("Pro Tools quit"))
                return Person::Reply{"Update", std::nullopt};
            return Person::Reply{"Switch"};
        };
        desk.quit();
        // The room is back while the question is still open, so the reset doesn't depend on the
        // answer.
        QCOMPARE(desk.flippedInPrefs(), QSet<int>());
        desk.studio.proTools.start(desk.bensSong);
        desk.pass(90s);
        QCOMPARE(desk.flippedInPrefs(), QSet<int>{1});
        QCOMPARE(desk.studio.proTools.session(), desk.bensSong);
        desk.person.comesBack();
        desk.pass(5s);
        // The late answer saves what was noted at the quit, her 0 and the new 4. Were the
        // preferences read only now, Ben's 1 would land in her profile.
        QCOMPARE(desk.flippedIn(desk.profile("Anna")), (QSet<int>{0, 4}));
        QCOMPARE(desk.flippedIn(desk.profile("Ben")), QSet<int>{1});
    }

    void areOfferedAgainWhenTheyCouldntBeSaved()
    {
        ChangesDesk desk;
        desk.flip(4);
        desk.person.replies = [](const Question &) { return Person::Reply{"Update"}; };
        // Replacing her file fails twice. As each question is answered with "Update", the first
        // two tries bring a message each and the third one saves, hence 2 messages and {0, 4}.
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
        ChangesDesk desk;
        // Ends the run the desk began with, so that Chloe's song opens a new one.
        desk.quit();
        const QString file = "/Volumes/TRAVEL/Chloe.kestovan", song = "/Users/anna/Chloe's.ptx";
        desk.putSession(song, {"kestovan: Chloe"});
        // Otherwise a tag with an unknown name could bring a new profile into being, and the rows
        // about a missing profile would have none to miss.
        desk.model->settings.autoCreateProfiles.set(false);
        desk.studio.put(file, encode(desk.profileWith("Chloe", {2}, {})));
        // The file was written while the drive was already there; leaving and coming back makes
        // the drive arrive with the profile on it.
        desk.studio.workspace.eject("TRAVEL");
        desk.studio.workspace.mount("TRAVEL");
        desk.pass(5s);
        // Chosen while the drive is there, she stays the one at work when it leaves. With
        // std::nullopt nobody is chosen, and her song asks for a profile that can't be found.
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
            // Just the two questions that offer to keep the changes get their first button; others
            // get a null string, which names none.
            const bool keeps = question.title.contains("working as “Chloe”") ||
                               question.title.startsWith("Pro Tools quit");
            return Person::Reply{keeps ? question.buttons.first() : QString()};
        };
        if (startsAgain) desk.startProgram();
        if (comesBeforeTheQuit) desk.studio.workspace.mount("TRAVEL");
        desk.pass(60s);
        desk.quit();
        // The preferences are reset even when her drive is away, so the changes have to be held
        // elsewhere until it comes.
        QCOMPARE(desk.flippedInPrefs(), QSet<int>());
        if (!comesBeforeTheQuit) desk.studio.workspace.mount("TRAVEL");
        desk.pass(60s);
        // Read from the drive itself, not from the model, to prove that the changes arrived there.
        // The 2 she had stays beside the new 4.
        const Profile hers = ProfileFile::read(desk.studio.files, file);
        QCOMPARE(desk.flippedIn(hers), (QSet<int>{2, 4}));
        QCOMPARE(desk.liveFlippedIn(hers), QSet<int>{1});
    }

    // She tries something, saves it, also by hand, and doesn't like it after all.
    void savedAndTurnedBackAreOffered()
    {
        // Saving has to move the point of comparison. Once flipped back, 3 is again as it was
        // first loaded; measured against that, nothing would have changed and the saved 3 would
        // stay in her profile.
        for (const bool edited : {false, true}) {
            ChangesDesk desk;
            desk.model->settings.autoApplyLive.set(!edited); // that is about live settings only
            desk.person.replies = [](const Question &) { return Person::Reply{"Update"}; };
            desk.flip(3);
            desk.flipOption(1);
            desk.studio.await(desk.studio.proTools.writePreferences());
            const StoredProfile hers = *desk.model->library.storedProfile("Anna");
            if (edited) {
                desk.model->draft.beginEditing(hers);
                desk.model->draft.change([&](Profile &profile) {
                    // Sets the same state that flip(3) gave Pro Tools, so profile and preferences
                    // agree after the save.
                    profile.settings[desk.toggles[3].label].spans = desk.other(desk.toggles[3]);
                });
                desk.studio.await(desk.model->draft.saveDraft());
            } else {
                desk.studio.await(desk.model->capture.updateProfile(hers, {}));
            }
            QCOMPARE(desk.flippedIn(desk.profile("Anna")), (QSet<int>{0, 3}));
            desk.flip(3);
            desk.flipOption(1);
            desk.quit();
            QCOMPARE(desk.flippedIn(desk.profile("Anna")), QSet<int>{0});
            QCOMPARE(desk.liveFlippedIn(desk.profile("Anna")), QSet<int>());
        }
    }

    // On another rig she has gone back since.
    void savedAndTurnedBackElsewhereAreLoaded()
    {
        ChangesDesk desk;
        // Without the room's load at the quit, 3 stays in the preferences for the next run.
        desk.model->settings.loadRoomAtQuit.set(false);
        desk.person.replies = [](const Question &question) {
            return Person::Reply{question.buttons.contains("Ignore") ? "Update" : "Restart"};
        };
        desk.flip(3);
        desk.quit();
        QCOMPARE(desk.flippedIn(desk.profile("Anna")), (QSet<int>{0, 3}));
        // Her file now says {0} while the preferences still hold {0, 3}. That 3 was saved before,
        // so it isn't a new change to offer: her file wins and is loaded.
        desk.putProfile("Anna", {0}, {});
        desk.model->refreshFromDisk();
        desk.studio.proTools.start(desk.annasSong);
        desk.pass(90s);
        QCOMPARE(desk.flippedInPrefs(), QSet<int>{0});
    }

    // Only an option, on its own page or by editing the profile.
    void inTheMenuSavedAndTurnedBackAreOffered_data()
    {
        QTest::addColumn<bool>("edited");
        QTest::newRow("from Pro Tools") << false;
        QTest::newRow("by hand") << true;
    }
    void inTheMenuSavedAndTurnedBackAreOffered()
    {
        QFETCH(bool, edited);
        ChangesDesk desk;
        desk.person.replies = [](const Question &) { return Person::Reply{"Update"}; };
        if (edited) {
            desk.editOption(1);
        } else {
            desk.flipOption(1);
            desk.studio.await(
                desk.model->live.updateProfile(*desk.model->library.storedProfile("Anna"), {}));
        }
        QCOMPARE(desk.liveFlippedIn(desk.profile("Anna")), QSet<int>{1});
        // Either way Pro Tools itself has option 1 flipped by now, as an edit of the profile
        // reaches the running program too. The next flip therefore turns it back.
        QCOMPARE(desk.liveFlippedIn(desk.studio.proTools.memoryBytes()), QSet<int>{1});
        desk.flipOption(1);
        desk.quit();
        QCOMPARE(desk.liveFlippedIn(desk.profile("Anna")), QSet<int>());
        // Turning back counts as a change of its own: one setting is saved although none is
        // flipped in her profile afterwards.
        QCOMPARE(desk.studio.notifications.posted.last().body, "Saved 1 live setting.");
    }

    // Pro Tools takes what she edits at once, or by hand, and leaves the rest as she has it.
    void besideAnEditedProfileAreOffered()
    {
        for (const bool crashes : {false, true}) {
            ChangesDesk desk;
            // In the crashing round the edit isn't passed on by itself, so Pro Tools ends without
            // option 2. That must not be taken for her having turned it off.
            desk.model->settings.autoApplyLive.set(!crashes);
            desk.person.replies = [](const Question &) { return Person::Reply{"Update"}; };
            desk.flipOption(1);
            // Option 1 has to be on disk before the forced quit, which gives Pro Tools no chance
            // to write it.
            desk.studio.await(desk.studio.proTools.writePreferences());
            desk.editOption(2);
            if (crashes) desk.studio.proTools.forceQuit();
            desk.quit();
            QCOMPARE(desk.liveFlippedIn(desk.profile("Anna")), (QSet<int>{1, 2}));
        }
    }

    // Her preferences couldn't be loaded, so she goes on with the others'.
    void areOfferedToWhomNothingWasLoaded()
    {
        ChangesDesk desk;
        desk.quit();
        desk.studio.await(desk.model->sessions.selectCurrentProfile("Room Default"));
        desk.studio.proTools.start(desk.annasSong);
        desk.person.replies = [&](const Question &question) {
            // The reads start to fail when the question comes, not earlier, so her profile is
            // still known, the switch is accepted and just the load fails.
            if (question.title.contains("tagged"))
                desk.studio.files.fail(StudioFiles::Call::Read, "Anna.kestovan",
                                       FileError::Kind::Other, 1000);
            return Person::Reply{"Switch"};
        };
        desk.pass(60s);
        // Her profile is readable again before the quit, so the last check is about her later
        // change and not about the read error.
        desk.studio.files.forgetFaults();
        QVERIFY(desk.takeAsked().contains("Couldn't load “Anna”"));
        desk.flip(3);
        desk.quit();
        QCOMPARE(desk.takeAsked().filter("Pro Tools quit with").size(), 1);
    }

    // He loads his profile from his drive while her song is open; she may come back the same way.
    void arentThoseOfWhoTakesOver()
    {
        // In the second round her change has to outlast two handovers instead of one.
        for (const QStringList &loads : {QStringList{"Ben"}, QStringList{"Ben", "Anna"}}) {
            ChangesDesk desk;
            desk.putProfile("Ben", {1}, {2});
            desk.model->refreshFromDisk();
            desk.flipOption(1);
            desk.person.replies = [](const Question &question) {
                // Loads that need a restart are put off, so the handovers happen within one run of
                // Pro Tools.
                return Person::Reply{question.title.startsWith("Restart") ? "Load When" : "Save"};
            };
            for (const QString &name : loads) {
                const QUrl handOver("kestovan://load?profile=" + desk.file(name));
                desk.studio.await(desk.model->automation.runScriptCommand(handOver));
            }
            desk.quit();
            // Ben's profile has option 2, so {1} shows that her own change was saved and nothing
            // of his came with it.
            QCOMPARE(desk.liveFlippedIn(desk.profile("Anna")), QSet<int>{1});
        }
    }

    // Another's load was taken back; she works on.
    void areTheirsWhoGoOn()
    {
        for (const bool isHerSong : {true, false}) {
            ChangesDesk desk;
            desk.person.replies = [](const Question &question) {
                return Person::Reply{question.title.startsWith("Restart") ? "Load When" : "Update"};
            };
            if (!isHerSong) desk.studio.proTools.openSession(desk.jingle);
            desk.pass(60s);
            desk.putProfile("Anna", {0, 5}, {}); // by another Mac
            desk.model->refreshFromDisk();
            // Signing out queues a load and cancelling takes it back, so she is the one at work
            // when the option is flipped.
            desk.studio.await(desk.model->signOut());
            desk.model->loading.cancelQueuedApply();
            desk.flipOption(1);
            desk.quit();
            QCOMPARE(desk.liveFlippedIn(desk.profile("Anna")), QSet<int>{1});
            // The 5 came with the newer file and has to survive: saving adds the changed option
            // and leaves her preferences alone.
            QCOMPARE(desk.flippedIn(desk.profile("Anna")), (QSet<int>{0, 5}));
        }
    }

    void inEuControlAreNamed()
    {
        ChangesDesk desk;
        desk.model->settings.loadRoomAtQuit.set(false);
        installEuControl(desk.studio);
        // Her profile needs EuControl settings first, as the change below is measured against
        // them.
        desk.studio.await(
            desk.model->surfaces.saveEuControl(*desk.model->library.storedProfile("Anna")));
        const QString file = desk.studio.euControl.configuration();
        desk.studio.put(file, desk.studio.get(file).replace("Medium", "High"));
        // The question stays open, so that answer() below has something to answer.
        desk.person.replies = [](const Question &) { return Person::Reply{"", {}}; };
        desk.quit();
        QCOMPARE(desk.takeAsked(), QStringList{"Pro Tools quit with 1 EuControl option"});
        desk.studio.await(desk.model->current.answer(PrefsAnswer::ViewChanges));
        QCOMPARE(desk.model->showing.page().tab, DetailTab::Eucon);
    }

    // The banner and the menu bar offer the same as the question.
    void arentAskedAboutOnceAnsweredElsewhere_data()
    {
        // The column open lists whose changes are still unsettled afterwards. Update covers the
        // preferences alone, so with a flipped option Anna stays listed; Load gives up both kinds
        // and leaves nobody.
        QTest::addColumn<PrefsAnswer>("answer");
        QTest::addColumn<bool>("live");
        QTest::addColumn<QStringList>("open");
        QTest::addColumn<bool>("copied");
        QTest::newRow("updated") << PrefsAnswer::Update << false << QStringList() << false;
        QTest::newRow("but live settings")
            << PrefsAnswer::Update << true << QStringList{"Anna"} << false;
        QTest::newRow("reverted") << PrefsAnswer::Load << true << QStringList() << false;
        QTest::newRow("to a newer copy") << PrefsAnswer::Load << true << QStringList() << true;
    }
    void arentAskedAboutOnceAnsweredElsewhere()
    {
        QFETCH(PrefsAnswer, answer);
        QFETCH(bool, live);
        QFETCH(QStringList, open);
        QFETCH(bool, copied);
        ChangesDesk desk;
        desk.model->settings.loadRoomAtQuit.set(false);
        desk.person.replies = [](const Question &question) {
            return question.title.contains("Pro Tools quit with") ? Person::Reply{"", {}}
                                                                  : Person::Reply{};
        };
        desk.flip(3);
        if (live) desk.flipOption(1);
        desk.quit();
        QCOMPARE(desk.model->runFollower.open(), QStringList{"Anna"});
        // The copy comes when the question is already open. Load must then bring its {0, 5}, not
        // the {0} she began with.
        if (copied) desk.bringNewerCopy({0, 5});
        desk.studio.await(desk.model->current.answer(answer));
        desk.pass(1s);
        QCOMPARE(desk.model->runFollower.open(), open);
        if (copied) QCOMPARE(desk.flippedInPrefs(), (QSet<int>{0, 5}));
        desk.person.comesBack();
        desk.pass(5s);
        // On her return she is asked about live settings just where they are still unsettled:
        // open.size() is 1 in that row and 0 in the others.
        QCOMPARE(desk.takeAsked().filter("Live settings changed").size(), open.size());
    }

    // One is set aside and one was never here; Pro Tools still has all that it was given.
    void arentFavoritesThatAreSetAside()
    {
        ChangesDesk desk;
        desk.quit();
        installPlugins(desk.studio);
        desk.startProgram();
        desk.model->settings.loadRoomAtQuit.set(false);
        QStringList hers{*PluginEntry::audioSuite("RareRareAS01")};
        for (const auto &variant : desk.model->prefs.pluginCatalog()->audioSuiteVariants())
            if (variant.name.startsWith("Northlight")) hers << *variant.entryHex();
        Profile anna = desk.profileWith("Anna", {0}, {});
        const QString favorites = "Plug-in Favorites / AudioSuite Favorites";
        anna.settings[favorites].spans = {Setting::favoritesHex(hers)};
        desk.put(desk.rig, anna);
        desk.model->refreshFromDisk();
        desk.pass(5s);
        desk.begin();
        desk.quit();
        // Moved away between two runs, after her favorites were loaded, so Pro Tools still lists
        // what it can no longer find.
        desk.studio.await(
            desk.model->rigs.movePlugins({{"Northlight Peak.aaxplugin", true}}, true));
        desk.studio.proTools.start(desk.annasSong);
        desk.pass(60s);
        desk.quit();
        QCOMPARE(desk.takeAsked(), QStringList());
        const auto compare = desk.model->prefs.compare();
        // The comparison does report a missing plug-in; that alone must not become a question at
        // the quit.
        QCOMPARE(compare->missingPlugins(*compare->map().setting(favorites), anna).size(), 1);
    }

    // Turning watching off has to drop a load that waits for the quit. The first check proves that
    // there was one to drop.
    void inANewerCopyArentLoadedOncePassive()
    {
        ChangesDesk desk;
        desk.bringNewerCopy({0, 5});
        desk.studio.await(desk.model->current.answer(PrefsAnswer::AtQuit));
        QVERIFY(desk.model->loading.waiting().load);
        desk.model->runFollower.applyWatchMode(false);
        QVERIFY(!desk.model->loading.waiting().load);
    }

    // A save by hand has to close the question left open at the quit, or she would be asked about
    // the same changes again.
    void arentAskedAboutOnceUpdatedByHand()
    {
        ChangesDesk desk;
        desk.model->settings.loadRoomAtQuit.set(false);
        desk.person.replies = [](const Question &question) {
            return question.buttons.contains("Ignore") ? Person::Reply{"", {}}
                                                       : Person::Reply{"Update All"};
        };
        desk.flip(3);
        desk.quit();
        QCOMPARE(desk.model->runFollower.open(), QStringList{"Anna"});
        desk.studio.await(
            desk.model->capture.updateProfile(*desk.model->library.storedProfile("Anna"), {}));
        QCOMPARE(desk.model->runFollower.open(), QStringList());
    }

    // She left the question open, and chose once more in the next run.
    void arentAskedAboutOnceSavedByHand()
    {
        ChangesDesk desk;
        desk.model->settings.loadRoomAtQuit.set(false);
        desk.person.replies = [](const Question &question) {
            return question.title.contains("Pro Tools quit with") ? Person::Reply{"Update", {}}
                                                                  : Person::Reply{"Update"};
        };
        const auto save = [&] {
            desk.studio.await(
                desk.model->live.updateProfile(*desk.model->library.storedProfile("Anna"), {}));
        };
        // Gives her profile live settings to compare with before she makes the first choice.
        save();
        desk.scroll("None");
        desk.quit();
        QCOMPARE(desk.model->runFollower.open(), QStringList{"Anna"});
        desk.studio.proTools.start(desk.annasSong);
        desk.pass(60s);
        desk.scroll("Continuous");
        save();
        desk.quit();
        // The answer held back since the first quit arrives last and was about "None". It must not
        // replace "Continuous", which she saved later.
        desk.person.comesBack();
        desk.pass(5s);
        QCOMPARE(desk.profile("Anna").live->value("editWindowScrolling"), "Continuous");
    }

    // She chose before Ben came, and otherwise since.
    void areOverOnceALaterChoiceIsSaved()
    {
        ChangesDesk desk;
        // Ben gets the same preferences as Anna, so the changes of song below differ in who works,
        // not in what has to be loaded.
        desk.putProfile("Ben", {0}, {});
        desk.model->refreshFromDisk();
        desk.person.replies = [](const Question &question) {
            return Person::Reply{question.title.contains("is tagged") ? "Switch" : "Update"};
        };
        const auto save = [&] {
            desk.studio.await(
                desk.model->live.updateProfile(*desk.model->library.storedProfile("Anna"), {}));
        };
        save();
        desk.scroll("None");
        // Her "None" is still unsaved when his song opens. The save after her return has to settle
        // it as well, or the quit would offer it.
        for (const QString &song : {desk.bensSong, desk.annasSong}) {
            desk.studio.proTools.openSession(song);
            desk.pass(60s);
        }
        desk.scroll("Continuous");
        save();
        desk.takeAsked();
        desk.quit();
        QCOMPARE(desk.takeAsked(), QStringList());
        QCOMPARE(desk.profile("Anna").live->value("editWindowScrolling"), "Continuous");
    }

    // She saves another one first; another Mac has changed hers back since.
    void areOverOnceSavedAfterOthers()
    {
        ChangesDesk desk;
        desk.person.replies = [](const Question &question) {
            return Person::Reply{question.buttons[1]}; // only what is ticked
        };
        desk.flipOption(1);
        // Each save covers just the option passed to it, so after the first round option 1 still
        // counts as changed and the second settles it.
        for (const int ticked : {0, 1})
            desk.studio.await(desk.model->live.updateProfile(
                *desk.model->library.storedProfile("Anna"), {desk.options[ticked].id}));
        QCOMPARE(desk.liveFlippedIn(desk.profile("Anna")), QSet<int>{1});
        // Her file loses option 1 while Pro Tools still has it. As it was saved already, the
        // difference is the other Mac's doing and not a change of hers.
        desk.putProfile("Anna", {0}, {});
        desk.model->refreshFromDisk();
        desk.takeAsked();
        desk.quit();
        QCOMPARE(desk.takeAsked(), QStringList());
    }

    // "Don't Update" was about that day.
    void areAskedAboutEachTimeTheyAreMade()
    {
        ChangesDesk desk;
        // Both rounds make the same change, so the second proves that the first answer wasn't
        // remembered.
        for (int day = 0; day < 2; ++day) {
            desk.flip(3);
            desk.quit();
            QCOMPARE(desk.takeAsked(), QStringList{"Pro Tools quit with 1 changed preference"});
            desk.begin();
        }
    }
};

// The class with Q_OBJECT is declared in this source file, so moc's code for it has to be included
// after it.
QTEST_GUILESS_MAIN(ChangesTest)
#include "ChangesTest.moc"
