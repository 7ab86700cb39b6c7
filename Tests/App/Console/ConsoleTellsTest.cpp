/*
 * Exports layouts and changes profiles on a desk whose disk can be made to fail, and reads the
 * editor's notes after each attempt. A problem has to go once a later attempt succeeds, and it has
 * to name the profile that it is about.
 */
#include "App/Console/ConsoleDesk.h"

// What the console editor tells of files other than the session.
class ConsoleTellsTest : public QObject {
    Q_OBJECT

private Q_SLOTS:
    // An earlier failure hid that the second try went well.
    void aSuccessFollowsAFailure()
    {
        ConsoleDesk desk;
        // A reference, so the checks below see the notes as they are by then.
        const auto &notes = desk.editor.document.notes();
        desk.files.makePath("/Users/anna/Desktop");
        desk.dialogs.saveAnswers = {"/nowhere/Mine.json", "/Users/anna/Desktop/Mine.json"};
        desk.await(desk.editor.exportLayouts());
        QVERIFY(notes.problem->startsWith("Couldn't export: "));
        desk.await(desk.editor.exportLayouts());
        QCOMPARE(notes.message, "Exported 4 layouts to Mine.json.");
        QCOMPARE(notes.problem.value_or("none"), "none"); // the window shows it first
    }
    void aProfileIsSavedAtTheSecondTry()
    {
        ConsoleDesk desk;
        const auto &notes = desk.editor.document.notes();
        desk.signIn("Anna");
        // The disk is full for as long as this subscription lives; reset() makes room again for
        // the second try.
        Subscription full = desk.files.set(StudioFiles::State::Full, "/Profiles/");
        desk.await(desk.editor.addToProfile(false));
        QVERIFY(notes.problem);
        full.reset();
        desk.await(desk.editor.addToProfile(false));
        QVERIFY(notes.message->startsWith("Added “"));
        QCOMPARE(notes.problem.value_or("none"), "none");
    }
    // Which profile, and what didn't go.
    void saysWhichProfileWasNotSaved()
    {
        ConsoleDesk desk;
        const auto &notes = desk.editor.document.notes();
        desk.signIn("Ben");
        desk.await(desk.editor.addToProfile(true));
        const StoredProfile ben = *desk.library.storedProfile(QString("Ben"));
        {
            // The braces end the full disk here, so the refusal further down can come from the
            // lock alone.
            const Subscription full = desk.files.set(StudioFiles::State::Full, "/Profiles/");
            desk.await(desk.editor.removeFrom(ben, "Tracking"));
            QVERIFY2(notes.problem->startsWith("Couldn't save “Ben”"), qPrintable(*notes.problem));
        }
        desk.signIn("Anna");
        // Anna is signed in now, and Ben's profile isn't hers to change.
        desk.await(desk.editor.removeFrom(ben, "Tracking"));
        QVERIFY2(notes.problem->startsWith("“Ben” is locked"), qPrintable(*notes.problem));
    }
};

QTEST_GUILESS_MAIN(ConsoleTellsTest)
#include "ConsoleTellsTest.moc"
