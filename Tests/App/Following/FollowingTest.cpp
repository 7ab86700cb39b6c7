/*
 * Plays whole working days against a simulated studio and checks what the program asks, loads,
 * saves and tells. A test lays out profiles and preferences, sets how the person replies, drives
 * Pro Tools, lets simulated time pass, and then compares the questions, notes, current profile and
 * flipped toggles that result. The replies stay in force until they are replaced, and the lists of
 * questions and notes begin anew whenever they are taken, so a test takes them just before the
 * part it wants to judge. Whatever must be there when the program starts has to be put in place
 * before startProgram; the scenarios that depend on this begin from the bare DayDesk, the others
 * from a desk that is already set up.
 */
#include "App/DayDesk.h"
#include "App/GroupParts.h"
#include "KestovanApp/App/StatusMenu.h"
#include "KestovanApp/Features/Main/EmptyStates.h"
#include "KestovanApp/Features/Main/NewProfileSheet.h"
#include "Studio/Samples/EuControlSample.h"
#include "Studio/Samples/MainAppSample.h"

// What follows when sessions are opened, Pro Tools comes and goes, and somebody logs in.
class FollowingTest : public QObject {
    Q_OBJECT

    struct Desk : DayDesk {
        Desk()
        {
            // The first set holds preference toggles, the second live options. Many expected
            // numbers follow from these two lines: against untouched preferences Anna differs by
            // toggles 0 and 1, hence "2 preferences have changed", and Ben by toggle 4 alone.
            putProfile("Anna", {0, 1}, {0});
            putProfile("Ben", {4}, {});
            startProgram();
            // Off for all tests that don't turn it on themselves, so that an opened session
            // doesn't set options in Pro Tools and the options that a test flips stay as they are.
            model->settings.autoApplyLive.set(false);
            // Drops what the start itself asked; otherwise the first takeAsked of a test would
            // return those titles too.
            takeAsked();
        }
        QString status() const { return model->messages.sessionStatus(); }
        // Nobody being current comes out as an empty string, which is why tests compare with ""
        // and why the status can read "staying as “”".
        QString current() const { return model->signedIn.now().current.value_or(QString()); }
        // Replaces all earlier replies, it doesn't add to them. A key is a piece of the question's
        // title, compared with its case: "tagged" answers "This session is tagged “Ben”. Switch to
        // “Ben”?". Keys are tried in their sorted order and the first that fits wins; a question
        // that none fits gets the default reply.
        void answers(const QMap<QString, QString> &buttons)
        {
            // The buttons are captured by value because the closure is called long after the
            // caller's map has gone.
            person.replies = [buttons](const Question &question) {
                for (const auto &[title, button] : buttons.asKeyValueRange())
                    if (question.title.contains(title)) return Person::Reply{button};
                return Person::Reply();
            };
        }
        // The 20 seconds are part of it: loads, resets and questions that follow a quit happen in
        // simulated time, and the checks after this call rely on them being done.
        void quit()
        {
            studio.proTools.quit();
            pass(20s);
        }
        // Entries without a title are left out, so that tests can count positions from the top:
        // first() is the line about Pro Tools.
        QStringList menu() const
        {
            QStringList titles;
            for (const Action &action : statusMenu(*model))
                if (!action.title.isEmpty()) titles << action.title;
            return titles;
        }
        // Picks by the exact title, including quotes and the ellipsis, from the menu as it is at
        // this moment. Every entry with that title is run, and the minute passes even if there was
        // none, so the check that follows has to show that something happened.
        void choose(const QString &title)
        {
            // The entries of submenus are appended to this copy while the loop goes over a second,
            // fresh menu; growing the list that is being iterated would invalidate the loop. Only
            // one level of submenus is opened.
            QList<Action> menu = statusMenu(*model);
            for (const Action &action : statusMenu(*model))
                if (action.menu) menu += action.menu();
            for (const Action &action : menu)
                if (action.title == title) action.run();
            pass(60s);
        }
    };

private Q_SLOTS:
    // Begins from the bare desk, since the other app's data, the profile, the stored name and the
    // running Pro Tools all have to be there before the first start.
    void theStartTakesUpWhatIsThere()
    {
        DayDesk desk;
        auto &studio = desk.studio;
        installMainApp(studio);
        desk.put(desk.rig, desk.named("Anna"), "json");
        // No profile has this name. The start must end with nobody current instead of holding on
        // to a name that leads nowhere.
        studio.defaults.set("currentProfileName", "Gone");
        studio.proTools.install("2031.6.0");
        studio.proTools.start();
        desk.pass(30s);
        desk.person.replies = [](const Question &) { return Person::Reply{"Open at Login"}; };
        desk.startProgram();
        desk.pass(15s);
        QVERIFY(studio.files.exists(desk.file("Anna")));
        QVERIFY(!desk.model->signedIn.now().current);
        QVERIFY(desk.model->rigs.thisRig());
        QCOMPARE(studio.web.requests.size(), 1);
        QCOMPARE(desk.takeAsked(), (QStringList{"Open Kestovan when you log in?",
                                                "Pro Tools 2031.6.0 hasn't been checked yet"}));
        // The exchange does two things: it proves that the answer had switched the login item on,
        // and it switches it off again. The second start thus has the same reason to ask as the
        // first, and the empty list after it shows that the question isn't repeated.
        QVERIFY(std::exchange(studio.loginItem.on, false));
        desk.startProgram();
        QCOMPARE(desk.takeAsked(), QStringList());
    }

    // The preferences are written behind the program's back. With those it read at the start, Anna
    // would have 2 to load; 0 shows that coming forward alone made it read the file again, within
    // a second.
    void comingForwardReadsThePreferencesAgain()
    {
        Desk desk;
        desk.putPrefs({0, 1});
        desk.studio.application.comeForward();
        desk.pass(1s);
        QCOMPARE(desk.model->prefs.compare()->toLoad(desk.profile("Anna")), 0);
    }

    // A crash while Pro Tools wrote them leaves a part, in which everything matches.
    void damagedPreferencesArentTakenForLoaded()
    {
        Desk desk;
        desk.choose("Anna");
        const QString prefs = ProTools::defaultPrefs(desk.studio.places);
        // The bytes are taken after Anna was loaded, so the half that is written back agrees with
        // her profile as far as it goes. A comparison that ignored the cut would find nothing to
        // load.
        const QByteArray whole = desk.studio.get(prefs);
        desk.studio.put(prefs, whole.first(whole.size() / 2));
        desk.choose("Load “Anna” into Pro Tools…");
        QCOMPARE(desk.takeAsked(), QStringList{"Couldn't load “Anna”"});
        QVERIFY(!emptyState(*desk.model)); // Pro Tools may just be writing them

        // Those that it makes instead are nobody's change.
        desk.answers({{"have changed", "Restart"}});
        desk.studio.proTools.start(desk.annasSong);
        desk.pass(120s);
        // New preferences lack Anna's toggles 0 and 1, which gives the 2. That this is the only
        // title matters as much: the restart includes a quit, and there the replaced preferences
        // must not be taken for changes that somebody made and be asked about.
        QCOMPARE(desk.takeAsked(), QStringList{"2 preferences have changed"});
    }

    // The damaged file is replaced by new preferences when Pro Tools starts. Anna's load is put
    // off to the quit, so toggle 2 is flipped in preferences that aren't hers yet; it must still
    // be offered for saving and join her 0 and 1.
    void whatIsChangedInPlaceOfDamagedPreferencesIsKept()
    {
        Desk desk;
        desk.choose("Anna");
        // The first 2000 bytes of proper preferences, so the file begins correctly but isn't
        // whole.
        desk.studio.put(ProTools::defaultPrefs(desk.studio.places), desk.prefsWith({}).first(2000));
        desk.answers({{"have changed", "Load When Pro Tools Quits"}, {"Save them", "Save"}});
        desk.studio.proTools.start(desk.annasSong);
        desk.pass(60s);
        desk.flip(2);
        desk.quit();
        QCOMPARE(desk.flippedIn(desk.profile("Anna")), (QSet<int>{0, 1, 2}));
    }

    // The file lies outside the folder of the profiles. Delivering it leads to a question first,
    // and the default reply leaves it at that.
    void aProfileFileCanBeOpenedFromTheFinder()
    {
        Desk desk;
        const QString file = desk.put("/Users/anna/Downloads", desk.named("Chloe"));
        desk.studio.application.deliverFiles({file});
        desk.pass(5s);
        QCOMPARE(desk.takeAsked(), QStringList{"Open “Chloe”?"});
    }

    // Toggle 2 was ignored at the first quit and toggle 3 is flipped in the second run, so Pro
    // Tools has 0, 1, 2 and 3 while Anna's profile has 0 and 1. The next load would take back both
    // 2 and 3, and the question must count both, not just the later one.
    void aLoadNamesAllThatItTakesBack()
    {
        Desk desk;
        desk.choose("Anna");
        desk.putPrefs({0, 1, 2});
        // Ignoring leaves the preferences as they are, neither saved nor reverted, which is what
        // makes toggle 2 still differ at the next start.
        desk.answers({{"quit with", "Ignore"}});
        desk.studio.proTools.start(desk.annasSong);
        desk.pass(60s);
        desk.flip(3);
        desk.quit();
        desk.takeAsked();
        desk.studio.proTools.start(desk.annasSong);
        desk.pass(60s);
        QCOMPARE(desk.takeAsked(), QStringList{"2 preferences have changed"});
    }

    // Three hangs of different length: a look at the options that has to wait, a load that
    // outlasts a short hang, and a load that gives up on a long one. The preferences match Anna
    // from the beginning, so only options are left to set.
    void aBusyProToolsGetsThePersonsOptionsAllTheSame()
    {
        Desk desk;
        desk.model->settings.autoApplyLive.set(true);
        desk.putPrefs({0, 1});
        StudioProTools &proTools = desk.studio.proTools;
        proTools.start(desk.annasSong);
        desk.pass(60s);
        const QString status = desk.status();
        // Holds Pro Tools up for the given time and then allows a minute for the program to
        // recover. The flag must be cleared before that minute, or the hang would last through it.
        const auto hang = [&](Clock::Duration time) {
            proTools.hangs = true;
            desk.pass(time);
            proTools.hangs = false;
            desk.pass(60s);
        };
        desk.model->run(desk.model->live.refreshLive(), "Live settings");
        hang(20s);
        QCOMPARE(desk.status(), status); // it says no more that it waits

        // Pro Tools now has options 0 and 2, Anna's profile only 0. The load therefore has
        // something to take back, and the set with only 0 proves that it did so in spite of the 7
        // seconds.
        desk.flipOption(2);
        desk.model->run(desk.model->current.applyCurrentProfile(), "Load");
        hang(7s);
        QCOMPARE(desk.liveFlippedIn(proTools.memoryBytes()), QSet<int>{0});
        desk.model->run(desk.model->current.applyCurrentProfile(), "Load");
        // A minute is longer than the load is prepared to wait, so the notification has to name
        // how many options were left unset instead of staying silent.
        hang(60s);
        QCOMPARE(desk.studio.notifications.posted.last().body, "3 couldn't be set.");
    }

    // Something else looks at them at the same moment.
    void aProfileTakesTheOptionsThatAreSetNow()
    {
        Desk desk;
        desk.studio.proTools.start(desk.annasSong);
        desk.pass(60s);
        // Flipped after the program has had a minute to look at the options, so what it knows of
        // them is out of date by now. The save has to read them anew.
        desk.flipOption(2);
        const auto saving = desk.model->live.saveLive(*desk.model->library.storedProfile("Anna"));
        // Started while the save is still under way, so that two readers want the options at once.
        // The wait below is for the save alone.
        desk.model->run(desk.model->live.refreshLive(), "Live settings");
        desk.studio.runUntil([&] { return saving.isReady(); });
        // Only 2: option 0 of Anna's old profile was never set in Pro Tools because live settings
        // don't load by themselves on this desk. If the save had kept the old list or used a stale
        // reading, 0 or nothing would show here.
        QCOMPARE(desk.liveFlippedIn(desk.profile("Anna")), QSet<int>{2});
    }

    // The preferences already match Anna, so the load could only concern her live option 0.
    // Without a session there is nothing to set it in, and the empty body shows that it isn't
    // counted among those that "couldn't be set", even though access is refused.
    void withoutAccessNoOptionCountsAsFailed()
    {
        Desk desk;
        desk.putPrefs({0, 1});
        desk.studio.accessibility.trust = false;
        desk.studio.await(desk.model->sessions.selectCurrentProfile("Anna"));
        desk.studio.proTools.start(); // no session: nothing to set
        desk.pass(60s);
        desk.choose("Load “Anna” into Pro Tools…");
        QCOMPARE(desk.studio.notifications.posted.last().body, "");
    }

    // Another Mac saves them while the question stands.
    void liveSettingsAreLoadedAsTheyAreByThen_data()
    {
        // An empty value means that Ben is chosen in the program; otherwise it is the front part
        // of a URL, and the path of Ben's file is appended to it.
        QTest::addColumn<QString>("begin");
        QTest::newRow("chosen") << QString();
        QTest::newRow("handed over") << "kestovan://load?id=1&profile=";
    }
    void liveSettingsAreLoadedAsTheyAreByThen()
    {
        QFETCH(QString, begin);
        Desk desk;
        desk.model->settings.autoApplyLive.set(true);
        // Ben's preferences are in place already, so no restart is needed and only his live
        // settings remain to be loaded.
        desk.putPrefs({4});
        desk.studio.proTools.start(desk.jingle);
        desk.pass(60s);
        // Runs when the question is put, and rewrites Ben's file at that moment: option 1 is added
        // after the program has read the profile but 10 seconds before the answer arrives.
        desk.person.replies = [&](const Question &question) {
            desk.putProfile("Ben", {4}, {1});
            return Person::Reply{question.title.startsWith("Switch") ? "Switch" : "Load When", 10s};
        };
        if (begin.isEmpty())
            desk.model->run(desk.model->sessions.selectCurrentProfile("Ben"), "Switch");
        else
            desk.studio.application.deliverUrl(begin + desk.file("Ben"));
        desk.pass(3min);
        QCOMPARE(desk.current(), "Ben");
        // Compared with the profile as it is on disk now, with option 1. Had the load used the Ben
        // of the moment when the question was put, who had no options, option 1 would be listed as
        // a difference.
        QCOMPARE(desk.model->live.liveDifferences(desk.profile("Ben")), QStringList());
    }

    // It uses Pro Tools' Preferences window, which a restart would close. Pro Tools ends during the
    // first one.
    void aSessionWaitsForTheCheckOfANewVersion()
    {
        Desk desk;
        desk.studio.proTools.install("2031.6.0");
        // The first answer starts the check of the version, the second the restart that Anna's
        // session needs. The test is about the restart not cutting into the check.
        desk.answers({{"hasn't been checked yet", "Check Now"}, {"changed", "Restart"}});
        desk.studio.proTools.start(desk.annasSong);
        // Goes forward in steps of a second in order to stop within the check. The limit of 60
        // keeps the test from running forever if the check doesn't begin; the comparisons at the
        // end would then tell.
        for (int i = 0; i < 60 && !desk.status().startsWith("Checking"); ++i)
            desk.pass(1s);
        // Ends Pro Tools in the middle of the check. The check must be taken up at the next start,
        // and only then may the session bring its load.
        desk.studio.proTools.forceQuit();
        desk.pass(60s);
        desk.studio.proTools.start(desk.annasSong);
        desk.pass(120s);
        QCOMPARE(desk.model->prefs.prefsCheck().value_or(PrefsCheck::Report()).proToolsVersion,
                 "2031.6.0");
        // Anna's toggles arrived as well, so the session's load was put off by the check and not
        // dropped.
        QCOMPARE(desk.flippedInPrefs(), (QSet<int>{0, 1}));
    }

    // A save alone brings nothing up again; a new marker does.
    void severalMarkersAreAskedAboutOnce()
    {
        Desk desk;
        const QString both = "/Users/anna/Documents/Both.ptx";
        desk.putSession(both, {"kestovan: Ben", "kestovan: Anna"});
        desk.answers({{"has markers for", "Stay"}});
        desk.studio.proTools.start(both);
        desk.pass(30s);
        QCOMPARE(desk.takeAsked(),
                 QStringList{"“Both” has markers for 2 profiles. Which do you want to use?"});
        // The name is empty because nobody was current when the person chose to stay.
        QCOMPARE(desk.status(), "Both: several markers - staying as “”");
        desk.studio.proTools.saveSession();
        desk.pass(35s);
        QCOMPARE(desk.takeAsked(), QStringList());

        desk.answers({{"has markers for", "Ben"}, {"changed", "Not Now"}});
        // A third location beside the two that the session came with. It is added in Pro Tools
        // first and then saved, so the program has a different set of markers to find after this
        // save than after the one before.
        desk.studio.scripting.locations << QJsonObject{{"number", 3}, {"name", "kestovan: Chloe"}};
        desk.studio.proTools.saveSession();
        desk.pass(40s);
        // Only the first title is compared, because the switch to Ben may bring its own question
        // about changed preferences, which is answered with "Not Now".
        QCOMPARE(desk.takeAsked().first(),
                 "“Both” has markers for 3 profiles. Which do you want to use?");
        QCOMPARE(desk.current(), "Ben");
    }

    void aMarkersProfileIsMadeWhenWanted_data()
    {
        // The toggles that are flipped between the making of the profile and the quit.
        QTest::addColumn<QSet<int>>("changed");
        QTest::newRow("and changed") << QSet<int>{5};
        QTest::newRow("and left so") << QSet<int>();
    }
    void aMarkersProfileIsMadeWhenWanted()
    {
        QFETCH(QSet<int>, changed);
        Desk desk;
        const QString chloes = "/Users/anna/Documents/Chloe's Song.ptx";
        desk.putSession(chloes, {"kestovan: Chloe"});
        // Toggle 2 is on before the profile exists. It must be in the new profile from the start,
        // since that is made from what Pro Tools has.
        desk.putPrefs({2});
        desk.answers({{"No profile named “Chloe”", "Create"}});
        desk.studio.proTools.start(chloes);
        desk.pass(30s);
        QCOMPARE(desk.status(), "Chloe's Song → created “Chloe”");
        QCOMPARE(desk.current(), "Chloe");
        QCOMPARE(desk.flippedIn(desk.model->library.storedProfile("Chloe")->profile), QSet<int>{2});
        // It began as Pro Tools was: what follows until the quit belongs to it.
        for (const int toggle : changed)
            desk.flip(toggle);
        // Both lists are emptied here so that the checks below see only what the quit itself asks
        // and tells.
        desk.takeAsked();
        desk.takeNotes();
        desk.quit();
        QCOMPARE(desk.takeAsked(), QStringList());
        QCOMPARE(desk.takeNotes(), QStringList{"Profile “Chloe” is ready"});
        // A union: with the first row {5} and {2} make {2, 5}, with the second it stays {2}. The
        // changes get in without any question, unlike those to a profile that existed before.
        QCOMPARE(desk.flippedIn(desk.model->library.storedProfile("Chloe")->profile),
                 changed + QSet<int>{2});
    }

    // Anna's file appears on the server a minute after the start, and her session opens directly
    // afterwards with no time in between and no refresh. The marker must find her profile all the
    // same; otherwise the question would be about a name without a profile.
    void aProfileThatAnotherMacHasJustMadeIsFollowed()
    {
        DayDesk desk;
        const QString server = "/Volumes/SERVER/Studio";
        // The volume is mounted and chosen as the rig folder before the start, so the program
        // works on the server from the beginning.
        desk.studio.workspace.mount("SERVER");
        desk.studio.defaults.set("rigFolder", server);
        desk.startProgram();
        desk.pass(1min);
        desk.studio.put(server + "/Profiles/Anna.kestovan",
                        encode(desk.profileWith("Anna", {0, 1}, {})));
        desk.studio.proTools.start(desk.annasSong);
        desk.pass(30s);
        QCOMPARE(desk.takeAsked(), QStringList{"2 preferences have changed"});
    }

    // As the settings say it.
    void aNewMarkersProfile_data()
    {
        // An empty "asked" stands for a profile that is made without a question. That is expected
        // in one case alone: the setting is on and nobody is current. Somebody else being current
        // turns it into a question even with the setting on.
        QTest::addColumn<bool>("byItself");
        QTest::addColumn<QString>("current");
        QTest::addColumn<QString>("asked");
        QTest::newRow("on, nobody works here") << true << QString() << QString();
        QTest::newRow("on, as somebody else")
            << true << "Anna"
            << "New marker “Chloe”. Create new profile and switch?";
        QTest::newRow("off, nobody works here") << false << QString() << "No profile named “Chloe”";
        QTest::newRow("off, as somebody else") << false << "Anna"
                                               << "No profile named “Chloe”";
    }
    void aNewMarkersProfile()
    {
        QFETCH(bool, byItself);
        QFETCH(QString, current);
        QFETCH(QString, asked);
        Desk desk;
        desk.model->settings.autoCreateProfiles.set(byItself);
        if (!current.isEmpty())
            desk.studio.await(desk.model->sessions.selectCurrentProfile(current));
        const QString chloes = "/Users/anna/Documents/Chloe's Song.ptx";
        desk.putSession(chloes, {"kestovan: Chloe"});
        desk.studio.proTools.start(chloes);
        desk.pass(30s);
        // The titles are joined so that one string covers both cases: no question gives an empty
        // string, and a second question would show up behind the bar.
        QCOMPARE(desk.takeAsked().join('|'), asked);
        // The default reply declines, so Chloe exists afterwards exactly where nothing was asked,
        // and only there does she become current.
        QCOMPARE(desk.model->library.storedProfile("Chloe").has_value(), asked.isEmpty());
        QCOMPARE(desk.current(), asked.isEmpty() ? "Chloe" : current);
    }

    // The profile made for the marker would take in changes until the quit without asking. Once
    // Chloe's own profile arrives on a drive, that must end: her file isn't to be filled with what
    // happened here, so the change of toggle 3 is asked about.
    void whoseDriveComesLaterIsAskedNonetheless()
    {
        Desk desk;
        desk.model->settings.autoCreateProfiles.set(true);
        // Off, so that the preferences compared at the end are those that the revert left and not
        // the room's.
        desk.model->settings.loadRoomAtQuit.set(false);
        const QString chloes = "/Users/anna/Documents/Chloe's Song.ptx",
                      onDrive = "/Volumes/TRAVEL/Chloe.kestovan";
        desk.putSession(chloes, {"kestovan: Chloe"});
        desk.studio.proTools.start(chloes);
        desk.pass(60s);
        desk.studio.put(onDrive, encode(desk.profileWith("Chloe", {5}, {})));
        // The file is put first and the volume then goes and comes back, so the program meets a
        // newly mounted drive that already holds the profile.
        desk.studio.workspace.eject("TRAVEL");
        desk.studio.workspace.mount("TRAVEL");
        desk.pass(5s);
        desk.flip(3);
        desk.takeAsked();
        desk.answers({{"quit with", "Revert"}});
        desk.quit();
        QCOMPARE(desk.takeAsked().first(), "Pro Tools quit with 1 changed preference");
        // The revert leaves the file on the drive with toggle 5 alone, and the preferences follow
        // it: toggle 3 is gone and 5 has come.
        QCOMPARE(desk.flippedIn(ProfileFile::read(desk.studio.files, onDrive)), QSet<int>{5});
        QCOMPARE(desk.flippedInPrefs(), QSet<int>{5});
    }

    void whatASessionKeepsGivesWayOnlyWhenWanted_data()
    {
        QTest::addColumn<bool>("wanted");
        QTest::newRow("the session's") << false;
        QTest::newRow("the profile's") << true;
    }
    void whatASessionKeepsGivesWayOnlyWhenWanted()
    {
        QFETCH(bool, wanted);
        Desk desk;
        desk.model->settings.autoApplyLive.set(true);
        desk.model->settings.profileOverridesSession.set(wanted);
        // Looked up by its label in the map of settings, which also supplies the bytes for "on"
        // and the place in memory where the value is read back.
        const Setting latch =
            *desk.maps.settings.setting("Operation / Transport / Latch Forward/Rewind");
        // Made without toggles and options, so that the only things the profile disagrees about
        // are the two added below: one preference that a session keeps and one live setting.
        Profile anna = desk.profileWith("Anna", {}, {});
        anna.settings.insert(latch.label, {.spans = latch.values["on"]});
        anna.live->insert("click", "off");
        ProfileFile::write(desk.model->writer, desk.file("Anna"), anna);
        desk.answers({{"session preference", "Change"}});
        desk.studio.proTools.start(desk.annasSong);
        desk.pass(60s);
        // Read from the memory of the running Pro Tools, not from the file. The two expectations
        // are opposites on purpose: wanted gives latch on and click off as in the profile,
        // otherwise latch off and click on remain as the session has them.
        QCOMPARE(latch.valueName({desk.studio.proTools.memory().hex(latch.spans[0])}),
                 wanted ? "on" : "off");
        QCOMPARE(desk.model->live.now().current("click"), wanted ? "off" : "on");
        // Changing a setting inside the session must not leave preferences that the program can no
        // longer read as a whole.
        QCOMPARE(desk.model->prefs.now()->whyNotWhole(), std::nullopt);
    }

    void aSwitchPromisesLiveSettingsOnlyWhereTheyLoad()
    {
        Desk desk;
        // Ben's preferences are there already, so Pro Tools can stay open in both rounds and the
        // messages differ only in what they say about live settings.
        desk.putPrefs({4});
        desk.studio.proTools.start(desk.jingle);
        desk.pass(30s);
        for (const bool load : {true, false}) {
            desk.model->settings.autoApplyLive.set(load);
            QString told;
            // Keeps the message and then gives the default reply. The switch isn't made, so the
            // second round asks the same question again under the other setting.
            desk.person.replies = [&told](const Question &question) {
                told = question.message;
                return Person::Reply();
            };
            desk.studio.await(desk.model->sessions.selectCurrentProfile("Ben"));
            QVERIFY(told.contains("stays open"));
            QCOMPARE(told.contains("live settings load now"), load);
        }
    }

    void euControlComesWithThePersonAndGoesByUndo_data()
    {
        // Whether Pro Tools is running, and whether it has Ben's own song open. The pair "not
        // running, his song" makes no sense and is left out.
        QTest::addColumn<bool>("runs");
        QTest::addColumn<bool>("hisSong");
        QTest::newRow("chosen, with preferences") << false << false;
        QTest::newRow("chosen while Pro Tools runs") << true << false;
        QTest::newRow("by his session") << true << true;
    }
    void euControlComesWithThePersonAndGoesByUndo()
    {
        QFETCH(bool, runs);
        QFETCH(bool, hisSong);
        Desk desk;
        installEuControl(desk.studio);
        // Reads the files anew at each call, so the comparisons are with what is on disk and not
        // with what the program remembers.
        const auto now = [&desk] {
            return EuControl::read(desk.studio.files,
                                   EuControl::Paths::standard(desk.studio.places));
        };
        const auto before = now();
        Profile ben = desk.profile("Ben");
        // Starts from the present state and changes a single option. Comparing the whole
        // afterwards thus also shows that the load disturbed nothing else.
        ben.eucon = before;
        ben.eucon->options["General/MeterBallistics"] = "VU";
        ProfileFile::write(desk.model->writer, desk.file("Ben"), ben);
        if (runs) {
            // With Ben's toggle 4 in place no restart is called for, and the undo later concerns
            // EuControl's settings alone.
            desk.putPrefs({4});
            desk.studio.proTools.start(hisSong ? desk.bensSong : QString());
        }
        desk.pass(60s);
        desk.studio.await(desk.model->sessions.selectCurrentProfile("Ben"));
        desk.pass(10s);
        QCOMPARE(now(), ben.eucon);
        desk.model->undo();
        desk.pass(10s);
        QCOMPARE(now(), before);
    }

    // The switch was agreed to, but the session went before it could be made.
    void aSwitchThatIsOvertakenIsTold()
    {
        Desk desk;
        desk.studio.await(desk.model->sessions.selectCurrentProfile("Anna"));
        desk.answers({{"tagged", "Switch"}});
        desk.studio.proTools.start(desk.bensSong);
        // Stops at the very moment the session is open, so that the music starts before the
        // program has had time to ask.
        desk.studio.runUntil([&] { return desk.studio.proTools.session() == desk.bensSong; });
        desk.studio.proTools.play();
        desk.pass(20s);
        QCOMPARE(desk.takeAsked(), QStringList()); // not while it plays
        desk.studio.proTools.stop();
        // Looks at the list without taking it, to catch the moment of the question. Playing again
        // right after this holds back the switch that was just agreed to.
        desk.studio.runUntil([&] { return !desk.person.asked.isEmpty(); });
        desk.studio.proTools.play();
        desk.pass(10s);
        desk.takeNotes();
        // The consent is still on record while the music plays. Without this check the test could
        // pass with a switch that had never been approved.
        QVERIFY(desk.model->sessions.now()->approval);
        desk.studio.proTools.openSession(desk.jingle);
        desk.pass(30s);
        QCOMPARE(desk.takeNotes(), QStringList{"Not switched to “Ben”"});
        QCOMPARE(desk.current(), "Anna");
        QCOMPARE(desk.status(), "Jingle has no kestovan marker - “Anna” can't be updated from it");
        desk.quit();
        // Anna's preferences are still there after the quit: the overtaken switch has neither
        // loaded Ben's nor left anything waiting.
        QCOMPARE(desk.flippedInPrefs(), (QSet<int>{0, 1}));
    }

    void aSwitchAgreedToWhileItPlaysWaits()
    {
        Desk desk;
        desk.studio.proTools.start();
        desk.pass(30s);
        // The session opens while the question stands, and the answer comes 15 seconds later. When
        // the restart is agreed to, there is thus something open that can play.
        desk.person.replies = [&desk](const Question &) {
            desk.studio.proTools.openSession(desk.jingle);
            return Person::Reply{"Restart", 15s};
        };
        // Called once the answer has been given, so the music starts between the consent and the
        // restart, the gap that this test is about.
        desk.person.answered = [&desk](const Question &, const QString &) {
            desk.studio.proTools.play();
        };
        desk.model->run(desk.model->sessions.selectCurrentProfile("Anna"), "Switch");
        desk.pass(30s);
        QVERIFY(desk.status().startsWith("Waiting for Pro Tools to stop before "));
        // The choice has been made but not carried out: nobody is current yet, and Anna becomes so
        // only after the music has stopped.
        QCOMPARE(desk.current(), "");
        desk.studio.proTools.stop();
        desk.pass(60s);
        QCOMPARE(desk.current(), "Anna");
    }

    void ofTwoChoicesWhileItPlaysTheLastCounts()
    {
        Desk desk;
        desk.studio.proTools.start(desk.jingle);
        desk.pass(60s);
        desk.studio.proTools.play();
        desk.takeAsked();
        for (const char *name : {"Anna", "Ben"}) {
            // Started without waiting for it, because the choice can't be completed while the
            // music plays and an await would stand in the way of the second one.
            desk.model->run(desk.model->sessions.selectCurrentProfile(name), "Switch");
            desk.pass(5s);
        }
        desk.studio.proTools.stop();
        desk.pass(30s);
        const QStringList asked = desk.takeAsked();
        // The earlier choice must not leave a question of its own behind: one question in all, and
        // it is about Ben.
        QCOMPARE(asked.size(), 1);
        QVERIFY2(asked.first().contains("Ben"), qPrintable(asked.first()));
    }

    // The open session is hers: by whatever way she comes, she may change her profile.
    void whoLoadsTheirProfileAsAGuestUnlocksIt()
    {
        Desk desk;
        // Makes Ben current without loading anything, so Anna's song is open with somebody else at
        // work. The default reply to the question about her marker leaves it so.
        desk.model->signedIn.become("Ben");
        desk.studio.proTools.start(desk.annasSong);
        desk.pass(60s);
        const StoredProfile anna = *desk.model->library.storedProfile("Anna");
        QVERIFY(!desk.model->signedIn.isUnlocked(anna.ref()));
        // The names of all the settings in which Anna's profile differs, handed over as the ticks,
        // so that nothing of hers is left out of the load.
        const QStringList all = desk.model->prefs.compare()->changedByLoad(anna.profile);
        desk.studio.await(desk.model->current.loadTicked(
            anna, QSet<QString>(all.begin(), all.end()), How::AtQuit));
        QCOMPARE(desk.current(), "Anna");
        // The load itself is only due at the quit, but she is current and may change her profile
        // at once, because the open session carries her marker.
        QVERIFY(desk.model->signedIn.isUnlocked(anna.ref()));
    }

    // Ben is unlocked by hand while the room is signed in. A session without a marker doesn't end
    // that; the quit, with which the room is loaded again, does.
    void whatIsUnlockedByHandStaysSoUntilSomebodyComes()
    {
        Desk desk;
        desk.model->settings.loadRoomAtQuit.set(true);
        desk.studio.await(desk.model->sessions.selectCurrentProfile("Room Default"));
        const ProfileRef ben = desk.model->library.storedProfile("Ben")->ref();
        desk.model->signedIn.setKeySession("Ben");
        desk.studio.proTools.start(desk.jingle);
        desk.pass(60s);
        QVERIFY(desk.model->signedIn.isUnlocked(ben));
        desk.quit();
        QVERIFY(!desk.model->signedIn.isUnlocked(ben));
    }

    // Ben's preferences are to be there tomorrow; she works on.
    void whoGoesBackToTheirSessionWorksAsThemselves()
    {
        Desk desk;
        desk.putPrefs({0, 1});
        desk.studio.proTools.start(desk.annasSong);
        desk.pass(60s);
        installEuControl(desk.studio);
        // Anna's profile now holds "Medium" for the surface. The replacement below changes the
        // file to "High" without saving it, so profile and file differ by something that she did
        // herself.
        desk.studio.await(
            desk.model->surfaces.saveEuControl(*desk.model->library.storedProfile("Anna")));
        const QString eucon = desk.studio.euControl.configuration();
        desk.studio.put(eucon, desk.studio.get(eucon).replace("Medium", "High"));
        const StoredProfile ben = *desk.model->library.storedProfile("Ben");
        const QStringList all = desk.model->prefs.compare()->changedByLoad(ben.profile);
        desk.studio.await(desk.model->current.loadTicked(ben, QSet<QString>(all.begin(), all.end()),
                                                         How::AtQuit));
        QCOMPARE(desk.current(), "Ben");
        // Going back is done through the menu, while Ben's load still waits for the quit.
        desk.choose("Anna");
        QCOMPARE(desk.current(), "Anna");
        QVERIFY(!desk.model->loading.waiting().load);
        // Coming back to her own open session only calls off Ben's load. If it loaded her profile
        // as well, the saved "Medium" would overwrite her later change.
        QVERIFY(desk.studio.get(eucon).contains("High")); // what she has changed there
    }

    // Ben's EuControl settings came while no session was open.
    void whoComesBackGetsTheirSurfaces()
    {
        Desk desk;
        desk.putPrefs({0, 1});
        installEuControl(desk.studio);
        const QString eucon = desk.studio.euControl.configuration();
        // Changes the configuration on disk, reads it as a whole and stores it in the named
        // profile. Both profiles get toggles 0 and 1, the same as the preferences, so nothing but
        // the surface can differ.
        const auto bring = [&](const QString &name, const char *from, const char *to) {
            desk.studio.put(eucon, desk.studio.get(eucon).replace(from, to));
            Profile profile = desk.profileWith(name, {0, 1}, {});
            profile.eucon =
                EuControl::read(desk.studio.files, EuControl::Paths::standard(desk.studio.places));
            ProfileFile::write(desk.model->writer, desk.file(name), profile);
        };
        // The order matters: Ben's call turns Medium into High, and Anna's turns it back. Swapped,
        // the first replacement would find nothing to change. Afterwards the file is at Anna's
        // "Medium".
        bring("Ben", "Medium", "High");
        bring("Anna", "High", "Medium");
        desk.model->refreshFromDisk();
        desk.answers({{"Switch to “Anna”?", "Switch"}});
        desk.studio.proTools.start(desk.annasSong);
        desk.pass(60s);
        desk.studio.proTools.closeSession();
        desk.pass(60s);
        desk.choose("Ben");
        QVERIFY(desk.studio.get(eucon).contains("High"));
        // Anna is known from before, but Ben's settings came in between. Opening her song again
        // has to bring "Medium" back and not just change the name.
        desk.studio.proTools.openSession(desk.annasSong);
        desk.pass(60s);
        QVERIFY(desk.studio.get(eucon).contains("Medium"));

        // EuControl quits only once his song is open.
        desk.studio.proTools.closeSession();
        desk.studio.euControl.start();
        desk.pass(60s);
        // The choice of Ben is made while EuControl refuses to quit, so his settings can't be put
        // in place then. They have to be made up for when his own song opens.
        desk.studio.euControl.refusesToQuit = true;
        desk.choose("Ben");
        desk.studio.euControl.refusesToQuit = false;
        desk.pass(60s);
        desk.studio.proTools.openSession(desk.bensSong);
        desk.pass(60s);
        QVERIFY(desk.studio.get(eucon).contains("High"));
    }

    // Three ways in which a session ends: another one opens, Pro Tools comes back without one, or
    // the program stops watching. Each starts from a fresh desk, because what one leaves behind
    // would affect the next. Anna stays current in all of them; only the right to change her
    // profile ends.
    void aProfileIsLockedOnceItsSessionIsOver()
    {
        const QList<std::function<void(Desk &)>> ends{
            [](Desk &desk) { desk.studio.proTools.openSession(desk.jingle); },
            [](Desk &desk) {
                desk.quit();
                desk.studio.proTools.start();
            },
            [](Desk &desk) { desk.model->runFollower.applyWatchMode(false); }};
        for (const auto &end : ends) {
            Desk desk;
            desk.studio.proTools.start(desk.annasSong);
            desk.pass(60s);
            const ProfileRef anna = desk.model->library.storedProfile("Anna")->ref();
            QVERIFY(desk.model->signedIn.isUnlocked(anna));
            end(desk);
            desk.pass(60s);
            QCOMPARE(desk.current(), "Anna");
            QVERIFY(!desk.model->signedIn.isUnlocked(anna));
        }
    }

    // Here or by another Mac; while the music plays, or the question stands.
    void aChoiceFollowsARenamedProfile_data()
    {
        QTest::addColumn<bool>("elsewhere");
        QTest::addColumn<bool>("asked");
        // Makes all four combinations, for instance "elsewhere, asked": another Mac renames the
        // file while the question is on the screen.
        for (const bool elsewhere : {false, true})
            for (const bool asked : {false, true})
                QTest::addRow("%s, %s", elsewhere ? "elsewhere" : "here", asked ? "asked" : "waits")
                    << elsewhere << asked;
    }
    void aChoiceFollowsARenamedProfile()
    {
        QFETCH(bool, elsewhere);
        QFETCH(bool, asked);
        Desk desk;
        desk.studio.proTools.start(desk.jingle);
        desk.pass(60s);
        desk.takeAsked();
        // Only a question that offers "Switch" is answered with it, and after 20 seconds. The
        // rename comes about 5 seconds after the choice, so in the "asked" rows it falls between
        // question and answer.
        desk.person.replies = [](const Question &question) {
            return question.buttons.contains("Switch") ? Person::Reply{"Switch", 20s}
                                                       : Person::Reply();
        };
        // With the music playing the question is held back, so the rename meets a choice that
        // hasn't even been asked about yet. The stop further down releases it.
        if (!asked) desk.studio.proTools.play();
        desk.model->run(desk.model->sessions.selectCurrentProfile("Ben"), "Switch");
        desk.pass(5s);
        const auto rename = [](Profile &profile) { profile.name = "Bennie"; };
        if (elsewhere)
            desk.renameElsewhere(desk.file("Ben"), "Bennie");
        else
            desk.studio.await(desk.model->library.edit(*desk.model->library.storedProfile("Ben"),
                                                       rename, Allowed::OwnChanges));
        desk.pass(5s);
        desk.studio.proTools.stop();
        desk.pass(120s);
        QCOMPARE(desk.current(), "Bennie");
        // Toggle 4 shows that the renamed file was really loaded, not just that its new name was
        // taken over.
        QCOMPARE(desk.flippedInPrefs(), QSet<int>{4});
    }

    // On a drive, where another Mac gives it a name of its own.
    void nobodyFollowsAnOlderCopyThatIsRenamed()
    {
        Desk desk;
        Profile old = desk.profile("Ben");
        // Nine days older, never updated since and without versions, so that the program can tell
        // this file from the Ben on this Mac and see which one is older.
        old.created = old.created.addDays(-9);
        old.updated = old.created;
        old.versions.reset();
        desk.studio.put("/Volumes/TRAVEL/Notes.txt", "");
        SafeWriter writer(desk.mac);
        ProfileFile::write(writer, "/Volumes/TRAVEL/Ben.kestovan", old);
        desk.studio.workspace.eject("TRAVEL");
        desk.studio.workspace.mount("TRAVEL");
        desk.pass(5s);
        desk.studio.await(desk.model->sessions.selectCurrentProfile("Ben"));
        // It counts as a copy of the profile in use, which is the condition for this test: only
        // then could its new name be mistaken for a rename of Ben himself.
        QVERIFY(desk.model->library.copyInUse("/Volumes/TRAVEL/Ben.kestovan"));
        desk.renameElsewhere("/Volumes/TRAVEL/Ben.kestovan", "Ben on tour");
        desk.model->refreshFromDisk();
        desk.pass(5s);
        // After the rename the copy stands as a profile of its own, and whoever works as Ben goes
        // on as Ben.
        QVERIFY(desk.model->library.storedProfile("Ben on tour"));
        QCOMPARE(desk.current(), "Ben");
    }

    // The load and the rename are started one right after the other with no time between, so the
    // new name comes while the load is still asking. Both the current name and the load that waits
    // for the quit have to go along with it.
    void aLoadFollowsAProfileThatIsRenamedMeanwhile()
    {
        Desk desk;
        desk.studio.await(desk.model->sessions.selectCurrentProfile("Ben"));
        desk.studio.proTools.start(desk.jingle);
        desk.pass(60s);
        desk.model->settings.autoApplyLive.set(true);
        // Different from the Ben who was loaded first: toggle 3 in place of 4, and three options.
        // This gives the load something to do.
        desk.putProfile("Ben", {3}, {0, 1, 2});
        desk.model->refreshFromDisk();
        desk.pass(5s);
        desk.takeAsked();
        desk.person.replies = [](const Question &) { return Person::Reply{"Load When"}; };
        desk.model->run(desk.model->current.applyCurrentProfile(), "Load");
        desk.model->run(desk.model->library.edit(
                            *desk.model->library.storedProfile("Ben"),
                            [](Profile &profile) { profile.name = "Bennie"; }, Allowed::OwnChanges),
                        "Rename");
        desk.pass(60s);
        QCOMPARE(desk.current(), "Bennie");
        desk.quit();
        QCOMPARE(desk.flippedInPrefs(), QSet<int>{3});
    }

    void theMenuAnswersWhatIsOpen()
    {
        Desk desk;
        desk.studio.await(desk.model->sessions.selectCurrentProfile("Anna"));
        QCOMPARE(desk.menu().first(), "Pro Tools is closed");
        QCOMPARE(menuBarState(*desk.model), MenuBarState::Normal);
        // A reply without a time stays out, so the question remains open and the menu can be
        // looked at while it does.
        desk.person.replies = [](const Question &) { return Person::Reply{"", std::nullopt}; };
        desk.studio.proTools.start(desk.bensSong);
        desk.pass(30s);
        const QStringList asked{"Guest in “Ben's Song” (marker “Ben”) - nothing loaded",
                                "Waiting for you: This session is tagged “Ben”. Switch to “Ben”?",
                                "Show the Question",
                                "This session is tagged “Ben” — you're working as “Anna”.",
                                "Switch to Ben",
                                "Stay as Anna",
                                "Profile: Anna"};
        // Only the first seven entries are compared: the state, the open question with its entry,
        // the marker with its two choices, and the profile.
        QCOMPARE(desk.menu().mid(0, 7), asked);
        QCOMPARE(menuBarState(*desk.model), MenuBarState::Attention);
        desk.choose("Switch to Ben"); // the question goes, Pro Tools restarts with his preferences
        // The question was settled from the menu instead of in its own window. The key stands for
        // an unlocked profile: Ben is current, and the open session is his.
        QCOMPARE(desk.menu().mid(0, 2),
                 (QStringList{"🔑 “Ben's Song” - marker “Ben”", "Profile: Ben"}));
        desk.quit();
        QCOMPARE(desk.flippedInPrefs(), QSet<int>{4});

        desk.studio.proTools.start(desk.annasSong);
        desk.pass(30s);
        desk.choose("Stay as Ben");
        QCOMPARE(desk.menu().mid(0, 2),
                 (QStringList{"Guest in “Anna's Song” (marker “Anna”) - nothing loaded",
                              "Profile: Ben"}));
        // While Ben is a guest in Anna's song, the menu has to offer "Lock" because of the key
        // that was set by hand, and choosing it must take exactly that key away.
        desk.model->signedIn.setKeySession("Ben");
        desk.choose("Lock “Ben”");
        QVERIFY(!desk.model->signedIn.now().keySession);
        desk.choose("No Profile");
        QCOMPARE(desk.current(), "");
    }

    void theMenuTellsOnceThatTheFinderRefused()
    {
        Desk desk;
        Profile anna = desk.profile("Anna");
        anna.finder = FinderLayout{{FinderWindowSpec{.path = "~"}}};
        desk.put(desk.rig, anna);
        desk.pass(5s);
        desk.studio.await(desk.model->sessions.selectCurrentProfile("Anna"));
        desk.pass(5s);
        // Set only after Anna was chosen and her windows were arranged, so the refusal meets the
        // menu's command alone and a single message is expected.
        desk.studio.finder.refusesScripts = Scripts::refused;
        desk.choose("Arrange Finder Windows");
        QCOMPARE(desk.takeAsked(), QStringList{"Couldn't arrange Finder windows"});
    }

    // Each way in the menu of dealing with differing preferences is tried in turn on one desk, so
    // every part starts from what the last one left.
    void theMenuSettlesPreferencesThatDiffer()
    {
        Desk desk;
        desk.studio.proTools.start(desk.annasSong);
        desk.pass(60s);
        desk.choose("Load When Pro Tools Quits");
        QCOMPARE(menuBarState(*desk.model), MenuBarState::Waiting);
        // Takes back the waiting load, so the restart that follows is a new decision and not the
        // old load being carried out.
        desk.choose("Cancel");
        desk.choose("Restart Pro Tools & Load");
        QCOMPARE(desk.flippedInPrefs(), (QSet<int>{0, 1}));

        // From here on questions stay unanswered, so that the differences after each quit are
        // settled from the menu.
        desk.person.replies = [](const Question &) { return Person::Reply{"", std::nullopt}; };
        desk.flip(2);
        desk.quit();
        // Anna's profile becomes 0, 1 and 2. The revert further down proves it: after toggle 3 is
        // flipped it goes back to those three and not to the first two.
        desk.choose("Update “Anna” with Pro Tools' Preferences");
        desk.studio.proTools.start(desk.annasSong);
        desk.pass(60s);
        desk.flip(3);
        desk.quit();
        desk.choose("Revert to “Anna”");
        QCOMPARE(desk.flippedInPrefs(), (QSet<int>{0, 1, 2}));
        desk.studio.proTools.start(desk.annasSong);
        desk.pass(60s);
        desk.flip(3);
        desk.quit();
        desk.choose("Not Now");
        // Declining has to remove the offer itself; otherwise the menu would go on asking about
        // something that is settled.
        QVERIFY(!desk.menu().contains("Not Now"));
    }

    void aTrashedProfileIsAskedAboutOnlyOnceItIsBack_data()
    {
        QTest::addColumn<bool>("isPutBack");
        QTest::newRow("gone") << false;
        QTest::newRow("put back") << true;
    }
    void aTrashedProfileIsAskedAboutOnlyOnceItIsBack()
    {
        QFETCH(bool, isPutBack);
        Desk desk;
        // Kept from before the deletion, because this is what is put back later in the second row.
        const Profile hers = desk.profile("Anna");
        desk.putPrefs({0, 1});
        desk.studio.proTools.start(desk.annasSong);
        desk.pass(60s);
        desk.studio.await(
            desk.model->current.deleteProfile(*desk.model->library.storedProfile("Anna")));
        QCOMPARE(desk.current(), "Room Default");
        if (isPutBack) desk.put(desk.rig, hers);
        desk.model->refreshFromDisk();
        desk.flip(2);
        desk.quit();
        // The flipped toggle 2 differs from Anna's 0 and 1, but that is of interest only if her
        // profile exists again. Joining makes an empty list comparable with "" and would show any
        // further title.
        QCOMPARE(desk.takeAsked().join(u'\n'),
                 isPutBack ? "Pro Tools quit with 1 changed preference" : "");
    }

    void theChoiceAfterAQuitEndsWithWhatDiffers()
    {
        Desk desk;
        SafeWriter writer(desk.mac);
        Profile anna = desk.profile("Anna");
        // EuControl isn't installed on this desk, so these settings can't be loaded. They must not
        // count as an open difference, or the profile would never be settled here.
        anna.eucon = EuControlSettings{.options = {{"Meters/PeakHold", "3 s"}}}; // not here
        ProfileFile::write(writer, desk.file("Anna"), anna);
        desk.pass(10s);
        desk.studio.await(desk.model->sessions.selectCurrentProfile("Anna"));
        desk.studio.proTools.start();
        desk.pass(30s);
        desk.flip(2);
        desk.quit();
        const QString choice = "1 preference doesn't match “Anna”";
        QVERIFY(desk.menu().contains(choice));
        desk.studio.await(desk.model->current.applyCurrentProfile());
        QCOMPARE(desk.flippedInPrefs(), (QSet<int>{0, 1}));
        QVERIFY(!desk.menu().contains(choice));
        // All is settled although the surface settings still aren't there: toggle 2 was the only
        // difference that a load could remove.
        QVERIFY(desk.model->current.openPrefs().isSettled());
        QCOMPARE(menuBarState(*desk.model), MenuBarState::Normal);
        desk.model->undo();
        desk.pass(10s);
        // The undo brings back the preferences from before the load, with toggle 2, so the same
        // choice has to appear again.
        QVERIFY(desk.menu().contains(choice));
    }

    void finderWindowsComeWithTheirProfile()
    {
        Desk desk;
        FinderWindowSpec takes;
        takes.path = "~/Takes";
        desk.studio.files.makePath("/Users/anna/Takes");
        SafeWriter writer(desk.mac);
        Profile anna = desk.profile("Anna");
        anna.finder = FinderLayout{{takes}};
        ProfileFile::write(writer, desk.file("Anna"), anna);
        desk.pass(10s);
        const auto open = [&] { return desk.studio.finder.windows(); };
        desk.studio.await(desk.model->sessions.selectCurrentProfile("Anna"));
        desk.pass(10s);
        QCOMPARE(open().size(), 1);
        // Closes the window that came with the profile. Loading the same profile again must open
        // it once more, so the second count of 1 stands for a new window and not for the old one.
        desk.studio.finder.close(open().first().tabs.first().id);
        desk.studio.await(desk.model->current.applyCurrentProfile());
        desk.pass(10s);
        QCOMPARE(open().size(), 1);
    }

    // Anna's load is put off to the quit, then Ben comes, whose toggle 4 is already in place. He
    // needs no load of his own that would replace hers, so hers has to be ended expressly;
    // otherwise the quit would leave 0 and 1.
    void whoComesNextEndsALoadThatWaits()
    {
        Desk desk;
        desk.putPrefs({4}); // Ben's
        desk.studio.proTools.start();
        desk.pass(30s);
        desk.answers({{"Restart Pro Tools to load", "Load When"}});
        desk.studio.await(desk.model->sessions.selectCurrentProfile("Anna"));
        QVERIFY(desk.model->loading.waiting().load);
        desk.studio.await(desk.model->sessions.selectCurrentProfile("Ben"));
        desk.quit();
        QCOMPARE(desk.flippedInPrefs(), QSet<int>{4});
    }

    void withoutAProfileNothingIsLeftToLoad()
    {
        Desk desk;
        // Makes Anna current without loading her, which leaves her two toggles as an open
        // difference. Going back to no profile must clear it, as there is nobody left to differ
        // from.
        desk.model->signedIn.become("Anna");
        desk.studio.proTools.start();
        desk.pass(30s);
        QVERIFY(desk.menu().contains("2 preferences have changed"));
        desk.studio.await(desk.model->sessions.selectCurrentProfile({}));
        QVERIFY(desk.model->current.openPrefs().isSettled());
    }

    void aLoadWaitsForTheMusicUnderAnyName()
    {
        Desk desk;
        desk.model->signedIn.become("Anna");
        desk.studio.proTools.start(desk.jingle);
        desk.pass(60s);
        desk.studio.proTools.play();
        desk.takeAsked();
        // Started and left running, since it waits for the music to stop. The rename happens
        // during that wait, and the question that comes afterwards has to use the new name.
        desk.model->run(desk.model->current.applyCurrentProfile(), "Load");
        desk.pass(5s);
        const auto rename = [](Profile &profile) { profile.name = "Anne"; };
        QVERIFY(desk.studio.await(desk.model->library.edit(
            *desk.model->library.storedProfile("Anna"), rename, Allowed::OwnChanges)));
        desk.studio.proTools.stop();
        desk.pass(30s);
        QCOMPARE(desk.takeAsked(), QStringList{"Restart Pro Tools to load “Anne”?"});
    }

    void aLoadThatWasUndoneStaysSoForTheSession()
    {
        Desk desk;
        // The second answer belongs to the undo: Pro Tools is open, so it has to quit before the
        // earlier preferences can come back.
        desk.answers({{"changed", "Restart"}, {"Quit Pro Tools first", "Quit"}});
        desk.studio.proTools.start(desk.annasSong);
        desk.pass(60s);
        QCOMPARE(desk.status(), "Anna's Song → Anna: everything matches");
        desk.takeAsked();
        desk.model->undo();
        desk.pass(60s);
        QCOMPARE(desk.status(), "Anna's Song → Anna: previous preferences kept (Undo Last Load) - "
                                "not loaded again this session");
        // After the undo Pro Tools runs again with Anna's song, and her two toggles differ as they
        // did at first. The program must not offer the load again, so the request to quit is the
        // only title.
        QCOMPARE(desk.takeAsked(), QStringList{"Quit Pro Tools first"});
        desk.quit();
        QCOMPARE(desk.flippedInPrefs(), QSet<int>());
    }

    // However somebody else came to work here.
    void anUndoneLoadTakesThePersonBack_data()
    {
        QTest::addColumn<std::function<void(Desk &)>>("leaves");
        QTest::addColumn<QString>("now");
        using Leaves = std::function<void(Desk &)>;
        // The lambda is wrapped in the column's exact type, because the test data takes whatever
        // type it is handed and wouldn't convert a bare lambda to the function type that QFETCH
        // asks for.
        QTest::newRow("another profile") << Leaves([](Desk &desk) {
            desk.studio.await(desk.model->sessions.selectCurrentProfile("Ben"));
        }) << "Ben";
        QTest::newRow("another's session") << Leaves([](Desk &desk) {
            desk.studio.proTools.start(desk.bensSong);
            desk.pass(60s);
            desk.answers({{"Quit Pro Tools first", "Quit"}}); // now Ben's session is left so
        }) << "Ben";
        QTest::newRow("signs out")
            << Leaves([](Desk &desk) { desk.studio.await(desk.model->room.signOut()); })
            << "Room Default";
        QTest::newRow("the room at the quit") << Leaves([](Desk &desk) {
            // On only for this one quit. Left on, the quit at the end of the test would load the
            // room over the preferences that the undo brought back.
            desk.model->settings.loadRoomAtQuit.set(true);
            desk.studio.proTools.start(desk.jingle);
            desk.pass(30s);
            desk.quit();
            desk.model->settings.loadRoomAtQuit.set(false);
        }) << "Room Default";
    }
    void anUndoneLoadTakesThePersonBack()
    {
        QFETCH(std::function<void(Desk &)>, leaves);
        QFETCH(QString, now);
        Desk desk;
        desk.answers({{"tagged", "Switch"}});
        desk.studio.await(desk.model->sessions.selectCurrentProfile("Anna"));
        leaves(desk);
        QCOMPARE(desk.current(), now);
        // Makes sure that the preferences are no longer Anna's, since otherwise the undo would
        // have nothing to prove.
        QVERIFY(desk.flippedInPrefs() != (QSet<int>{0, 1}));
        desk.model->undo();
        desk.pass(60s);
        QCOMPARE(desk.current(), "Anna");
        desk.quit();
        QCOMPARE(desk.flippedInPrefs(), (QSet<int>{0, 1}));
        // What is backed up next is Anna's, too.
        desk.studio.await(desk.model->sessions.selectCurrentProfile("Ben"));
        // The newest backup comes first. Its name says whose preferences it holds, and after the
        // undo that must be Anna again and not the person who had left in between.
        const auto backups = desk.model->writer.backups(ProTools::defaultPrefs(desk.studio.places));
        QVERIFY2(backups.first().path.contains("Anna · before loading Ben"),
                 qPrintable(backups.first().path));
    }

    // Only a session of their own lets people change their profile, and only themselves.
    void whoLeavesLocksTheirProfile()
    {
        Desk desk;
        // Fetches the profile from the library on each call, so the answer is for its present
        // state.
        const auto mayChange = [&desk](const QString &name) {
            return desk.model->signedIn.isUnlocked(desk.model->library.storedProfile(name)->ref());
        };
        desk.studio.await(desk.model->sessions.selectCurrentProfile("Anna"));
        // Being chosen isn't enough to unlock a profile; it takes the session with the marker.
        // After the quit the right remains until somebody else is chosen.
        QVERIFY(!mayChange("Anna"));
        desk.studio.proTools.start(desk.annasSong);
        desk.pass(30s);
        desk.quit();
        QVERIFY(mayChange("Anna"));
        desk.studio.await(desk.model->sessions.selectCurrentProfile("Ben"));
        QVERIFY(!mayChange("Anna") && !mayChange("Ben"));
        desk.model->undo();
        desk.pass(10s);
        QCOMPARE(desk.current(), "Anna");
        // The undo returns the person but not the right to change the profile, because no session
        // of hers is open.
        QVERIFY(!mayChange("Anna"));

        // A load that still waits is given up, in her session and in nobody's.
        desk.answers({{"Switch to “Ben”", "Switch"}});
        // In the first round her own song stays open, in the second one without a marker takes its
        // place while Ben's load waits.
        for (const QString &open : {desk.annasSong, desk.jingle}) {
            desk.studio.proTools.start(desk.annasSong);
            desk.pass(30s);
            QVERIFY(mayChange("Anna"));
            // Keeps the restart from happening, so the switch to Ben is agreed to but its load
            // keeps waiting until it is cancelled.
            desk.studio.proTools.refusesToQuit = true;
            desk.studio.await(desk.model->sessions.selectCurrentProfile("Ben"));
            QVERIFY(!mayChange("Anna"));
            if (open != desk.annasSong) desk.studio.proTools.openSession(open);
            desk.pass(30s);
            desk.model->loading.cancelQueuedApply();
            QCOMPARE(desk.current(), "Anna");
            // Cancelling leads back to Anna both times. She may change her profile again only in
            // the first round, where her song is still open.
            QCOMPARE(mayChange("Anna"), open == desk.annasSong);
            // Lifted before the quit, which would otherwise be refused too and leave Pro Tools
            // running for the next round.
            desk.studio.proTools.refusesToQuit = false;
            desk.quit();
        }
    }

    void aRestartThatIsCancelledBringsTheSessionBack_data()
    {
        QTest::addColumn<bool>("asksToSave");
        QTest::newRow("while Pro Tools asks to save") << true;
        QTest::newRow("once it has quit") << false;
    }
    void aRestartThatIsCancelledBringsTheSessionBack()
    {
        QFETCH(bool, asksToSave);
        Desk desk;
        StudioProTools &proTools = desk.studio.proTools;
        desk.answers({{"changed", "Restart"}});
        proTools.start(desk.annasSong);
        // Stops when the session has just opened, before the restart. An edit made now leaves
        // something unsaved, which is what makes Pro Tools ask at the quit.
        desk.studio.runUntil([&] { return proTools.session() == desk.annasSong; });
        if (asksToSave) proTools.edit();
        // Either event ends the wait, and the check after it makes sure that it was the one this
        // row is about.
        desk.studio.runUntil(
            [&] { return proTools.alert() || proTools.state() == StudioProgram::State::Stopped; });
        QCOMPARE(proTools.alert().has_value(), asksToSave);
        // Without this the earlier answer would agree to another restart as soon as the song is
        // open again.
        desk.answers({});
        desk.model->loading.cancelQueuedApply();
        // Cancelling in the program doesn't close Pro Tools' own alert; it still has to be
        // answered before anything goes on.
        if (asksToSave) proTools.answer(proTools.alert()->buttons.last());
        desk.pass(60s);
        QCOMPARE(proTools.session(), desk.annasSong);
        QCOMPARE(desk.flippedInPrefs(), QSet<int>());
    }

    void aStartBeforeTheLoadIsTold()
    {
        Desk desk;
        desk.answers({{"changed", "Load When"}});
        desk.studio.proTools.start(desk.annasSong);
        desk.pass(30s);
        QVERIFY(desk.menu().contains("“Anna” will be loaded when Pro Tools quits"));
        QCOMPARE(menuBarState(*desk.model), MenuBarState::Waiting);
        desk.takeAsked();
        // Quits directly and not through the desk's quit, which would let 20 seconds pass and so
        // give the load its time. Here Pro Tools is started again after one second.
        desk.studio.proTools.quit();
        desk.pass(1s);
        desk.studio.proTools.start();
        desk.pass(10s);
        QCOMPARE(desk.takeAsked(), QStringList{"“Anna” wasn't loaded"});
        // Nothing of Anna's got in while Pro Tools was already starting; the person is told
        // instead.
        QCOMPARE(desk.flippedInPrefs(), QSet<int>());
    }

    void nothingWaitsForAProfileInTheTrash()
    {
        Desk desk;
        desk.answers({{"Restart Pro Tools to load", "Load When"}, {"Update “Anna”", "Update All"}});
        desk.studio.proTools.start(desk.annasSong);
        desk.pass(30s);
        desk.choose("Load “Anna” into Pro Tools…");
        desk.choose("Update “Anna” from Pro Tools…");
        // Takes back only the additions that wait for the quit. The load that was chosen just
        // before goes on waiting, as the combined check below shows.
        desk.choose("Don't Add Them");
        QVERIFY(!desk.model->capture.atQuit());
        desk.choose("Update “Anna” from Pro Tools…");
        QVERIFY(desk.model->loading.waiting().load && desk.model->capture.atQuit());
        desk.takeAsked();
        desk.studio.await(
            desk.model->current.deleteProfile(*desk.model->library.storedProfile("Anna")));
        // Deleting has to end both kinds of waiting, the load from the profile and the additions
        // to it. Either would otherwise concern a file in the Trash at the next quit.
        QVERIFY(!desk.model->loading.waiting().load && !desk.model->capture.atQuit());
        desk.quit();
        QCOMPARE(desk.takeAsked(), QStringList());
    }

    void nothingIsAddedToARestoredProfile()
    {
        Desk desk;
        desk.answers({{"Update “Anna”", "Update All"}, {"Restore", "Restore"}});
        desk.studio.proTools.start(desk.annasSong);
        desk.pass(30s);
        // The update writes the profile at once, which leaves a backup to restore, and puts the
        // rest off to the quit. Once the older state is restored, that rest must not be added to
        // it.
        desk.choose("Update “Anna” from Pro Tools…");
        QVERIFY(desk.model->capture.atQuit());
        const StoredProfile anna = *desk.model->library.storedProfile("Anna");
        desk.studio.await(desk.model->library.restoreProfile(
            anna, desk.model->writer.backups(anna.file).first().path));
        QVERIFY(!desk.model->capture.atQuit());
    }

    // A revert took the place of Ben's load; Anna works by the time that it is cancelled.
    void aCancelledRevertSendsNobodyAway()
    {
        Desk desk;
        desk.putPrefs({0, 1});
        desk.studio.put("/Users/anna/Old", desk.prefsWith({5}));
        desk.answers({{"Restart", "Load When"}, {"tagged", "Switch"}});
        desk.studio.await(desk.model->sessions.selectCurrentProfile("Room Default"));
        // Anna's toggles again, so that her session later needs no load of its own and the switch
        // to her is all that happens.
        desk.putPrefs({0, 1});
        desk.studio.proTools.start();
        desk.pass(60s);
        desk.studio.await(desk.model->sessions.selectCurrentProfile("Ben"));
        // Takes the place of Ben's waiting load, while the person stays Ben. What is to be undone
        // on a cancel now belongs to this revert and no longer to a person who came with it.
        desk.studio.await(
            desk.model->loading.requestApply({.source = Backup{"/Users/anna/Old", "the backup"}}));
        desk.studio.proTools.openSession(desk.annasSong);
        desk.pass(60s);
        QCOMPARE(desk.current(), "Anna");
        desk.model->loading.cancelQueuedApply();
        QCOMPARE(desk.current(), "Anna");
    }

    void whoWorksInTheirSessionStaysAfterACancel()
    {
        Desk desk;
        desk.putPrefs({0, 1});
        desk.answers({{"Restart", "Load When"}, {"have changed", "Load When"}});
        desk.studio.await(desk.model->sessions.selectCurrentProfile("Room Default"));
        // Differs from Anna by more than her own toggles, so choosing her needs a load, which is
        // put off to the quit.
        desk.putPrefs({5});
        desk.studio.proTools.start();
        desk.pass(60s);
        desk.studio.await(desk.model->sessions.selectCurrentProfile("Anna"));
        desk.studio.proTools.openSession(desk.annasSong);
        desk.pass(60s);
        // A cancelled load usually takes the person back to whoever was there before, here the
        // Room Default. With Anna's own session open she has to stay.
        desk.model->loading.cancelQueuedApply();
        QCOMPARE(desk.current(), "Anna");
    }

    void passiveOnlyLoads()
    {
        Desk desk;
        desk.studio.proTools.start(desk.annasSong);
        desk.pass(30s);
        desk.takeAsked();
        // Stops the watching while Pro Tools runs. Ben's song then brings no question, and it is
        // asked about once watching begins again, without being opened a second time.
        desk.model->runFollower.applyWatchMode(false);
        QCOMPARE(desk.status(), "Passive - Pro Tools is open");
        QCOMPARE(desk.menu().first(), "Pro Tools is open · Passive");
        QVERIFY(!desk.model->current.watched());
        desk.studio.proTools.openSession(desk.bensSong);
        desk.pass(40s);
        QCOMPARE(desk.takeAsked(), QStringList());
        desk.model->runFollower.applyWatchMode(true);
        desk.pass(15s);
        QCOMPARE(desk.takeAsked(), QStringList{"This session is tagged “Ben”. Switch to “Ben”?"});
    }

    void aNewProfileMarksItsSessionAndTakesWhatChanges()
    {
        Desk desk;
        desk.studio.proTools.start(desk.jingle);
        desk.pass(60s);
        // Without a marker first: if Zoe came first, the session would already have her marker and
        // the form would have none to offer for Yves.
        for (const bool marks : {false, true}) {
            NewProfileForm form(*desk.model); // the session has no marker: it offers one
            const Sheet sheet = newProfileSheet(form, form.state());
            // The first action in the sheet turns off the marker that the form offers.
            if (!marks) all<Action>({sheet.content}).first().run();
            // The spaces around Zoe are there to be removed, as the menu's title shows.
            form.setName(marks ? " Zoe " : "Yves");
            form.create();
            desk.pass(30s);
            QCOMPARE(desk.menu().first(),
                     marks ? "🔑 “Jingle” - marker “Zoe”" : "“Jingle” - no kestovan marker");
        }
        QVERIFY(desk.model->signedIn.isUnlocked(desk.model->library.storedProfile("Yves")->ref()));
        desk.flip(2);
        desk.studio.await(desk.studio.proTools.saveSession());
        desk.quit();
        QCOMPARE(desk.takeAsked(), QStringList());
        // Zoe was made last and is current, so the change up to the quit goes into her profile
        // without a question.
        QCOMPARE(desk.flippedIn(desk.model->library.storedProfile("Zoe")->profile), QSet<int>{2});
    }

    // Pro Tools' preferences hold it by its id alone; its menu works only in a session.
    void aSessionTellsTheNameOfAnAudioSuiteFavorite()
    {
        Desk desk;
        PrefsSample sample;
        // The sample preferences contain the favorite by its id only; the name appears nowhere but
        // on the simulated screen set below.
        sample.settings["Plug-in Favorites / AudioSuite Favorites"] = {
            Setting::favoritesHex({*PluginEntry::audioSuite("RareRareAS01")})};
        desk.studio.put(ProTools::defaultPrefs(desk.studio.places), sample.bytes(desk.mac));
        desk.studio.proToolsScreen->audioSuiteFavorites = {"Rare Verb"};
        desk.studio.proTools.start(desk.jingle);
        desk.pass(60s);
        // Started anew, so the name that was read from the open session has to have been kept and
        // is not just still in memory.
        desk.startProgram();
        QVERIFY(desk.model->prefs.pluginNames().values().contains("Rare Verb"));
    }

    void whatIsUntickedAtTheQuitIsntSaved()
    {
        Desk desk;
        desk.putPrefs({4});
        desk.studio.proTools.start(desk.bensSong);
        desk.pass(60s);
        desk.flip(2);
        desk.flipOption(1);
        desk.person.replies = [](const Question &) {
            // The ticks stand in the order of the question's list: preferences on, live settings
            // off. So toggle 2 joins Ben's 4, while the flipped option 1 stays out.
            return Person::Reply{.button = "Update", .checked = {true, false}};
        };
        desk.quit();
        QCOMPARE(desk.flippedIn(desk.profile("Ben")), (QSet<int>{2, 4}));
        QCOMPARE(desk.liveFlippedIn(desk.profile("Ben")), QSet<int>());
    }

    void asManyBackupsAreKeptAsWasChosen()
    {
        Desk desk;
        // Saves Ben the given number of times and returns how many backups there are then. Toggles
        // 0 and 1 alternate so that each save differs from the last, and 2 seconds lie between
        // them. With 0 it only counts.
        const auto keptAfter = [&](int saves) {
            for (int i = 0; i < saves; ++i) {
                ProfileFile::write(desk.model->writer, desk.file("Ben"),
                                   desk.profileWith("Ben", {i % 2}, {}));
                desk.pass(2s);
            }
            return desk.model->writer.backups(desk.file("Ben")).size();
        };
        desk.model->keepBackups(0); // every one
        QCOMPARE(keptAfter(4), 4);
        desk.model->keepBackups(2);
        // The limit applies at once and not just from the next save: 4 backups have become 2
        // without anything being written.
        QCOMPARE(keptAfter(0), 2);
        desk.startProgram();
        // After a new start two more saves still leave 2; if the number had been forgotten, there
        // would be 4.
        QCOMPARE(keptAfter(2), 2);
    }

    // Backed up, in the Trash, and the profile loads into the preferences that Pro Tools makes.
    void trashedPreferencesComeBackAsThePersons()
    {
        Desk desk;
        const QString prefs = ProTools::defaultPrefs(desk.studio.places);
        const ProfileRef anna = desk.model->library.storedProfile("Anna")->ref();
        // What to trash, whose profile is loaded afterwards, and whether Pro Tools is started
        // again; with true it comes back by itself.
        const TrashRequest request{{prefs}, anna, true, {}};
        desk.studio.proTools.start(desk.jingle);
        desk.pass(30s);

        // The refusal is tried first. The preferences must stay where they are as long as Pro
        // Tools runs, since it would write them again at its quit.
        desk.studio.proTools.refusesToQuit = true;
        desk.studio.await(desk.model->runFollower.startTrash(request));
        QCOMPARE(desk.status(), "Pro Tools didn't quit - preferences not trashed");
        desk.studio.proTools.refusesToQuit = false;
        desk.takeNotes();

        // Sets the old preferences apart from new ones. Without it an empty set of toggles after
        // the trashing would prove nothing.
        desk.flip(3);
        desk.studio.await(desk.model->runFollower.startTrash(request));
        desk.pass(40s);
        QCOMPARE(desk.takeNotes(), QStringList{"Pro Tools' preferences trashed"});
        QVERIFY(desk.studio.files.exists("/Users/anna/.Trash/Pro Tools Prefs"));
        const QString backup = desk.model->writer.backups(prefs).value(0).path;
        QVERIFY2(backup.contains("before trashing"), qPrintable(backup));
        QCOMPARE(desk.studio.proTools.session(), desk.jingle);
        QCOMPARE(desk.flippedInPrefs(), QSet<int>()); // new ones
        desk.quit();
        // Anna's toggles get in only at the next quit: until then Pro Tools works with the
        // preferences it has just made.
        QCOMPARE(desk.flippedInPrefs(), (QSet<int>{0, 1}));
        QCOMPARE(desk.takeNotes(), QStringList{"Loaded “Anna”"});
    }

    // The next quit leaves them as they are, and says so; one with somebody's in them doesn't.
    void theRoomIsResetOnceFreshPreferencesWereUsed()
    {
        Desk desk;
        desk.model->settings.loadRoomAtQuit.set(true);
        QString toSession, told;
        // Keeps the message of the question after the quit and answers the one about changed
        // preferences with what the present round wants. Other questions get an empty answer.
        desk.person.replies = [&](const Question &question) {
            if (question.title.contains("quit with")) told = question.message;
            return Person::Reply{question.title.contains("have changed") ? toSession : QString()};
        };
        const auto workInFreshOnes = [&](const QString &answer) {
            toSession = answer;
            desk.studio.await(desk.model->runFollower.startTrash(
                {{ProTools::defaultPrefs(desk.studio.places)}, {}, true, {}}));
            desk.pass(40s);
            desk.studio.proTools.openSession(desk.annasSong);
            desk.pass(60s);
            desk.flip(3);
            desk.quit();
        };
        // Nobody's preferences are loaded in this round, so toggle 3 stays in the fresh ones
        // although the room is to be loaded at a quit.
        workInFreshOnes("Not Now");
        QVERIFY2(!told.contains("The room goes back"), qPrintable(told));
        QCOMPARE(desk.flippedInPrefs(), QSet<int>{3});
        // Now Anna's are loaded by the restart. With toggle 3 there are 0, 1 and 3 at the quit,
        // and the room is reset to its own, which has none of them.
        workInFreshOnes("Restart");
        QVERIFY2(told.contains("The room goes back"), qPrintable(told));
        QCOMPARE(desk.current(), "Room Default");
        QCOMPARE(desk.flippedInPrefs(), QSet<int>());
    }

    // Nobody's were loaded into them.
    void aRestartWithoutALoadKeepsFreshPreferences()
    {
        for (const bool cancelled : {true, false}) {
            Desk desk;
            desk.model->settings.loadRoomAtQuit.set(true);
            // Not started again by the request this time; the test starts Pro Tools itself.
            desk.studio.await(desk.model->runFollower.startTrash(
                {{ProTools::defaultPrefs(desk.studio.places)}, {}, false, {}}));
            desk.studio.proTools.start();
            desk.pass(30s);
            desk.flip(3);
            Loading &loading = desk.model->loading;
            desk.studio.await(loading.requestApply(
                {.source = desk.model->library.storedProfile("Anna")->ref(), .how = How::Restart}));
            // The restart has to be under way already, so that what follows stops a load that has
            // begun and not one that was merely planned.
            QVERIFY(loading.waiting().restart);
            // Two ways for the restart to end without a load: it is cancelled, or the profile's
            // file is gone by the time it is needed.
            if (cancelled)
                loading.cancelQueuedApply();
            else
                desk.studio.files.remove(desk.file("Anna"));
            desk.pass(60s);
            desk.quit();
            // Toggle 3 survives the quit. A restart alone must not count as use by somebody, or
            // the room would be loaded over the fresh preferences here.
            QCOMPARE(desk.flippedInPrefs(), QSet<int>{3});
        }
    }

    // Nobody loses by quitting the program what they thought was kept, or would be loaded.
    void aQuitTellsWhatWouldBeLost_data()
    {
        QTest::addColumn<std::function<void(Desk &)>>("begin");
        QTest::addColumn<QString>("told");
        using Begin = std::function<void(Desk &)>;
        QTest::newRow("nothing") << Begin([](Desk &) {}) << QString();
        QTest::newRow("a profile that is edited") << Begin([](Desk &desk) {
            // Treats Anna's profile as one made here, which lets it be edited without a session of
            // hers.
            desk.model->signedIn.made("Anna");
            desk.model->draft.beginEditing(*desk.model->library.storedProfile("Anna"));
            desk.model->draft.change([](Profile &draft) { draft.live->clear(); });
        }) << "Changes to “Anna” aren't saved";
        QTest::newRow("a question that nobody answered") << Begin([](Desk &desk) {
            desk.studio.proTools.start(desk.annasSong);
            desk.pass(30s);
            desk.flip(3);
            // Questions that stand aside stay open, the others are answered with "Switch". So Ben
            // takes over while the question about Anna's toggle 3 is still waiting.
            desk.person.replies = [](const Question &question) {
                return question.aside ? Person::Reply{"", std::nullopt} : Person::Reply{"Switch"};
            };
            desk.studio.proTools.openSession(desk.bensSong);
            desk.pass(60s);
            QCOMPARE(desk.current(), "Ben");
        }) << "Changes made in Pro Tools aren't saved to “Anna”";
        QTest::newRow("what Pro Tools writes at its quit") << Begin([](Desk &desk) {
            desk.studio.proTools.start(desk.annasSong);
            desk.pass(30s);
            // The update saves what Pro Tools has now. Favorites and shortcuts are written only
            // when it quits, and those are what would be lost.
            desk.answers({{"Update “Anna” from Pro Tools", "Update All"}});
            desk.studio.await(
                desk.model->capture.updateProfile(*desk.model->library.storedProfile("Anna"), {}));
        }) << "Favorites and shortcuts aren't saved to “Anna” yet";
        QTest::newRow("a load that waits") << Begin([](Desk &desk) {
            desk.answers({{"Restart Pro Tools to load", "Load When"}});
            desk.studio.proTools.start();
            desk.pass(30s);
            desk.studio.await(desk.model->sessions.selectCurrentProfile("Ben"));
        }) << "“Ben” isn't loaded yet";
    }
    void aQuitTellsWhatWouldBeLost()
    {
        QFETCH(std::function<void(Desk &)>, begin);
        QFETCH(QString, told);
        Desk desk;
        begin(desk);
        // Drops what was asked while the state was being prepared, so that only the questions of
        // the two quits are counted.
        desk.takeAsked();
        if (!told.isEmpty()) {
            desk.answers({{told, "Cancel"}});
            // Cancelling must leave the program running with everything as it was, which the
            // second quit confirms by asking the same again.
            desk.studio.await(desk.model->quit());
            QVERIFY(!desk.studio.application.ended);
            desk.answers({{told, "Quit"}});
        }
        desk.studio.await(desk.model->quit());
        QVERIFY(desk.studio.application.ended);
        QCOMPARE(desk.takeAsked(), told.isEmpty() ? QStringList() : QStringList({told, told}));
    }

    void theFirstRoomTakesNothingOfTheOpenSession()
    {
        // Begins from the bare desk because the session has to be open when the program first
        // starts and records the room.
        DayDesk desk;
        desk.studio.proTools.start(desk.jingle);
        desk.pass(60s);
        desk.startProgram();
        const QStringList live = desk.model->library.roomDefault()->profile.live->keys();
        QVERIFY(!live.isEmpty());
        // The room has live settings, but none that belong to an open session; otherwise the song
        // that happened to be open would decide what the room is reset to.
        QVERIFY2(std::ranges::none_of(live, Profile::isLive), qPrintable(live.join(' ')));
    }

    void whoQuitsTwiceAnswersOnce()
    {
        Desk desk;
        desk.model->signedIn.made("Anna");
        desk.model->draft.beginEditing(*desk.model->library.storedProfile("Anna"));
        desk.model->draft.change([](Profile &draft) { draft.live->clear(); });
        desk.person.replies = [](const Question &) { return Person::Reply{"", std::nullopt}; };
        // The second quit comes while the question of the first is unanswered. Once the person
        // comes back and answers, no second question may be left.
        for (int pressed = 0; pressed < 2; ++pressed)
            desk.model->run(desk.model->quit(), "Couldn't quit");
        desk.pass(1s);
        desk.person.comesBack();
        desk.pass(1s);
        QCOMPARE(desk.model->messages.pendingQuestion(), std::nullopt);
    }

    void theAnswerToAnEarlierQuestionLeavesTheLastOneOpen()
    {
        Desk desk;
        desk.model->settings.autoApplyLive.set(true);
        desk.choose("Anna");
        // The questions that stand aside wait until the person comes back and then get their first
        // button; the others get the default reply at once.
        desk.person.replies = [](const Question &question) {
            return question.aside ? Person::Reply{question.buttons.first(), std::nullopt}
                                  : Person::Reply();
        };
        for (const int toggle : {2, 3}) {
            desk.studio.proTools.start(desk.annasSong);
            desk.pass(60s);
            desk.flip(toggle);
            // Only the first run changes an option too, so its question differs from that of the
            // second run and both are there to be answered.
            if (toggle == 2) desk.flipOption(1);
            desk.quit();
        }
        for (int answers = 0; answers < 2; ++answers) { // about the option, then "Revert"
            desk.person.comesBack();
            desk.pass(20s);
        }
        // The first answer concerned the earlier run only. If it had closed the later question as
        // well, the revert wouldn't happen and toggles 2 and 3 would remain.
        QCOMPARE(desk.flippedInPrefs(), (QSet<int>{0, 1}));
    }

    void theRoomIsResetToWhatItWasUpdatedWith()
    {
        Desk desk;
        desk.answers({{"Room Default", "Update"}});
        desk.studio.proTools.start(desk.jingle);
        desk.pass(60s);
        desk.studio.await(desk.model->room.updateRoomDefault());
        desk.quit();
        // The second update is made without Pro Tools, so it can renew the preferences but not the
        // live settings. Those from the first update must stay in the profile.
        desk.putPrefs({3});
        desk.studio.await(desk.model->room.updateRoomDefault());
        // Only an open session has them.
        QVERIFY(desk.model->library.roomDefault()->profile.live->contains(desk.options[0].id));
        desk.choose("Anna");
        QCOMPARE(desk.flippedInPrefs(), (QSet<int>{0, 1}));
        desk.choose("Sign Out / Reset Room");
        QCOMPARE(desk.flippedInPrefs(), QSet<int>{3});
        desk.choose("Undo Last Load");
        QCOMPARE(desk.flippedInPrefs(), (QSet<int>{0, 1}));
        // Applies to the creation of files with this name, so the failure meets the save of the
        // room and not the loads before it.
        desk.studio.files.fail(StudioFiles::Call::Create, "Room Default", FileError::Kind::NoSpace);
        desk.studio.await(desk.model->room.updateRoomDefault());
        QCOMPARE(desk.takeAsked().last(), "Couldn't save the Room Default");
    }

    // The first start since a login resets the room, and only that.
    void loginsResetTheRoom_data()
    {
        QTest::addColumn<bool>("byLogin"); // else by the boot time
        QTest::addColumn<int>("seconds");  // since the last one
        QTest::addColumn<bool>("resets");
        QTest::newRow("the same login") << true << 0 << false;
        QTest::newRow("a new login") << true << 20 << true;
        QTest::newRow("the clock was set") << false << 20 << false;
        QTest::newRow("a new start of the Mac") << false << 900 << true;
    }
    void loginsResetTheRoom()
    {
        QFETCH(bool, byLogin);
        QFETCH(int, seconds);
        QFETCH(bool, resets);
        DayDesk desk;
        auto &system = desk.studio.system;
        // A pointer to the member that the row is about, so one body serves both the login and the
        // boot time. The login is cleared first, which leaves the boot time as the only sign in
        // the rows that use it.
        const auto begun = byLogin ? &StudioSystem::login : &StudioSystem::boot;
        system.login.reset();
        system.*begun = desk.studio.clock.now();
        desk.startProgram(); // the first ever: the room is remembered as it is
        desk.putPrefs({3});
        desk.startProgram();
        QCOMPARE(desk.flippedInPrefs(), QSet<int>{3});
        // Moves the remembered moment. 20 seconds make a new login but are taken for a corrected
        // clock when it is the boot time; 900 seconds are too much for that and count as a new
        // start of the Mac.
        system.*begun = (system.*begun)->addSecs(seconds);
        desk.startProgram();
        QCOMPARE(desk.flippedInPrefs(), resets ? QSet<int>() : QSet<int>{3});
        desk.putPrefs({3});
        // The same login or boot once more: the reset has been done for it, so toggle 3 must now
        // survive the start in every row.
        desk.startProgram();
        QCOMPARE(desk.flippedInPrefs(), QSet<int>{3});
    }
};

// Needs no windows, so it runs on a QCoreApplication. The include after it is required because the
// class with Q_OBJECT is declared in a .cpp, where its generated code isn't compiled by itself.
QTEST_GUILESS_MAIN(FollowingTest)
#include "FollowingTest.moc"
