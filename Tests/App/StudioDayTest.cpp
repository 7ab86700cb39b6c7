/*
 * Plays through whole days at a simulated studio: the program starts, Pro Tools opens and quits
 * sessions, a drive comes and goes, and profiles are loaded or updated along the way. Each test
 * builds its own DayDesk, sets desk.person.replies before the questions come, lets time go by with
 * desk.pass and then compares preferences, profiles, status texts and questions. takeAsked and
 * takeNotes hand over what has gathered since their last call, so moving one of those checks
 * changes what the next one sees.
 */
#include "App/DayDesk.h"

// People come and go, and share one Pro Tools.
class StudioDayTest : public QObject {
    Q_OBJECT

private Q_SLOTS:
    void aDay()
    {
        DayDesk desk;
        auto &studio = desk.studio;
        desk.startProgram(); // for the first time: the room is remembered as it is
        QVERIFY(desk.model->library.roomDefault());
        QCOMPARE(desk.person.asked, QStringList());
        desk.putProfile("Anna", {0, 1}, {0});
        desk.putProfile("Ben", {4}, {});

        // After the next login the room is as it was, whatever somebody left.
        desk.putPrefs({3});
        // A login at the present moment makes this start the first one after a login, which resets
        // the room. Toggle 3, left behind by putPrefs, has to be gone afterwards.
        studio.system.login = studio.clock.now();
        desk.startProgram();
        QCOMPARE(desk.flippedInPrefs(), QSet<int>());
        QCOMPARE(desk.model->messages.sessionStatus(), "Room reset to “Room Default”");
        QCOMPARE(desk.takeNotes(), QStringList{"Loaded “Room Default”"});

        // Anna's session brings her profile, and comes back with it.
        desk.person.replies = [](const Question &question) {
            const auto is = [&](const char *words) { return question.title.contains(words); };
            // Any other question gets an empty answer, and would show up as an extra entry in the
            // takeAsked lists below.
            return Person::Reply{is("tagged")                ? "Switch"
                                 : is("Pro Tools quit with") ? "Update"
                                                             : ""};
        };
        // Ben is selected first, so that finding Anna's file selected afterwards proves the
        // switch.
        desk.model->library.select(desk.file("Ben"));
        studio.proTools.start(desk.annasSong);
        desk.pass(60s);
        QCOMPARE(desk.model->library.selectedFile(), desk.file("Anna"));
        QCOMPARE(desk.flippedInPrefs(), (QSet<int>{0, 1}));
        QCOMPARE(studio.proTools.session(), desk.annasSong);
        QCOMPARE(desk.takeAsked(), QStringList{"This session is tagged “Anna”. Switch to “Anna”?"});
        QCOMPARE(desk.takeNotes(), QStringList{"Loaded “Anna”"});
        QCOMPARE(desk.model->messages.sessionStatus(), "Anna's Song → Anna: everything matches");

        // What she changes is kept when she quits, and the room is reset for the next.
        desk.model->settings.loadRoomAtQuit.set(true);
        // Her profile already has toggles 0 and 1. With 2, 3 and 5 that makes three changed
        // preferences in the question, and {0, 1, 2, 3, 5} in her file.
        for (const int toggle : {2, 3, 5})
            desk.flip(toggle);
        // Option 0 is hers already, so 1 and 2 are the two changed live settings and her file ends
        // up with {0, 1, 2}.
        for (const int option : {1, 2})
            desk.flipOption(option);
        studio.proTools.saveSession();
        desk.pass(35s);
        studio.proTools.quit();
        desk.pass(20s);
        QCOMPARE(
            desk.takeAsked(),
            QStringList{"Pro Tools quit with 3 changed preferences and 2 changed live settings"});
        // The room is loaded before her profile is updated, yet the file gets her five toggles.
        // Her changes must therefore be held apart from the preferences that the reset overwrites.
        QCOMPARE(desk.takeNotes(), (QStringList{"Loaded “Room Default”", "Updated “Anna”"}));
        QCOMPARE(desk.flippedIn(desk.profile("Anna")), (QSet<int>{0, 1, 2, 3, 5}));
        QCOMPARE(desk.liveFlippedIn(desk.profile("Anna")), (QSet<int>{0, 1, 2}));
        QCOMPARE(desk.flippedInPrefs(), QSet<int>());
        QCOMPARE(desk.model->messages.sessionStatus(), "Saved Pro Tools' preferences to “Anna”");

        // Ben works in Anna's session as himself; it stays hers, and nobody's profile changes.
        const QByteArray annas = studio.get(desk.file("Anna")), bens = studio.get(desk.file("Ben"));
        studio.await(desk.model->sessions.selectCurrentProfile("Ben"));
        QCOMPARE(desk.flippedInPrefs(), QSet<int>{4});
        desk.person.replies = [](const Question &) { return Person::Reply{"Stay"}; };
        studio.proTools.start(desk.annasSong);
        desk.pass(30s);
        QCOMPARE(desk.model->messages.sessionStatus(),
                 "Ben · guest in Anna's Song (marker “Anna”)");
        // A guest's change belongs to nobody: quitting must neither ask about toggle 5 nor write
        // it to a file, and the reset clears it.
        desk.flip(5);
        studio.proTools.quit();
        desk.pass(20s);
        QCOMPARE(desk.takeAsked(), QStringList{"This session is tagged “Anna”. Switch to “Anna”?"});
        QCOMPARE(desk.takeNotes(), (QStringList{"Loaded “Ben”", "Loaded “Room Default”"}));
        // Compared byte by byte, so even a rewrite with equal settings but other bytes would fail
        // here.
        QCOMPARE(studio.get(desk.file("Anna")), annas);
        QCOMPARE(studio.get(desk.file("Ben")), bens);
        QCOMPARE(desk.flippedInPrefs(), QSet<int>());
        QCOMPARE(desk.model->signedIn.now().current, "Room Default");
    }

    // Nothing that could be asked later holds up people who wait for their settings.
    void aGuestsDriveAsksAfterTheLoad()
    {
        DayDesk desk;
        auto &studio = desk.studio;
        desk.startProgram();
        studio.workspace.mount("TRAVEL");
        Profile hers = desk.profileWith("Anna", {0, 1}, {0});
        SafeWriter writer(desk.mac);
        ProfileFile::write(writer, "/Volumes/TRAVEL/Anna.kestovan", hers);
        // The file was written while the drive was mounted. Ejecting and mounting it again lets
        // the drive arrive with the profile already on it.
        studio.workspace.eject("TRAVEL");
        studio.workspace.mount("TRAVEL");
        desk.pass(5s);

        desk.person.replies = [](const Question &question) {
            if (question.title.contains("have changed")) return Person::Reply{"Restart"};
            return Person::Reply{"", std::nullopt}; // left open
        };
        studio.proTools.start(desk.annasSong);
        desk.pass(90s);
        QCOMPARE(desk.flippedInPrefs(), (QSet<int>{0, 1}));
        QCOMPARE(studio.proTools.session(), desk.annasSong);
        // The first question is skipped; the drive's must be the only one after it. It is still
        // open here, while Anna's toggles are loaded and her session is back.
        QCOMPARE(desk.takeAsked().mid(1), QStringList{"Remember the removable device “TRAVEL”?"});
        desk.studio.proTools.openSession(desk.jingle); // while that is still asked
        desk.pass(40s);
        QCOMPARE(desk.model->messages.sessionStatus(),
                 "Jingle has no kestovan marker - “Anna” can't be updated from it");
    }

    // Her session's marker has made a profile here by then.
    void returnLeavesAGuestsOwnProfileAsItIs()
    {
        DayDesk desk;
        auto &studio = desk.studio;
        desk.startProgram();
        studio.proTools.start(desk.annasSong);
        desk.pass(60s);
        // Toggles 0 and 1 are the mark of the drive's copy, by which it is recognized at the end.
        const QString hers = desk.put("/Volumes/TRAVEL", desk.profileWith("Anna", {0, 1}, {}));
        studio.workspace.eject("TRAVEL");
        studio.workspace.mount("TRAVEL");
        // Agrees to whatever is harmless and leaves risky questions without a choice.
        desk.person.replies = [](const Question &question) {
            return Person::Reply{question.isRisky ? "" : question.buttons.first()};
        };
        desk.pass(60s);
        QCOMPARE(desk.takeAsked().last(), "“Anna” was changed in both places");
        // Still what was put on the drive, so the profile made from the marker has not replaced
        // it.
        QCOMPARE(desk.flippedIn(ProfileFile::read(studio.files, hers)), (QSet<int>{0, 1}));
    }

    // While Pro Tools starts again her profile is locked, and no answer could be followed.
    void theCopiesAreAskedAboutOnceHerSessionIsBack()
    {
        DayDesk desk;
        auto &studio = desk.studio;
        desk.startProgram();
        desk.putProfile("Anna", {0}, {});
        const QString onDrive = "/Volumes/TRAVEL/Anna.kestovan";
        // Both places start with the same bytes. Only the drive's copy is then written again,
        // which makes it “newer” instead of “changed in both places”.
        studio.put(onDrive, studio.get(desk.file("Anna")));
        SafeWriter writer(desk.mac);
        Profile newer = desk.profile("Anna");
        newer.knobMaps = {"Strip"};
        ProfileFile::write(writer, onDrive, newer);
        studio.workspace.eject("TRAVEL");
        studio.workspace.mount("TRAVEL");
        desk.pass(5s);
        // Declines to remember the drive and takes the first button otherwise, which accepts the
        // newer copy.
        desk.person.replies = [](const Question &question) {
            return Person::Reply{question.buttons.first().startsWith("Remember")
                                     ? QString()
                                     : question.buttons.first()};
        };
        studio.proTools.start(desk.annasSong);
        desk.pass(90s);
        // The filter drops questions that don't name Anna, such as the one about remembering the
        // drive. One entry is left, so the copies were asked about once.
        QCOMPARE(desk.takeAsked().filter("“Anna”"), QStringList{"“Anna” on “TRAVEL” is newer"});
        QCOMPARE(desk.profile("Anna").knobMaps, newer.knobMaps);
    }
};

// Runs the tests on a QCoreApplication, without a GUI. The moc file has to be included below
// because the Q_OBJECT class is defined in this source file.
QTEST_GUILESS_MAIN(StudioDayTest)
#include "StudioDayTest.moc"
