/*
 * Renames a profile through its menu while that person's session is open, then checks that
 * library, file, marker, backups and signed-in person agree. RenamingDesk brings the program and a
 * simulated Pro Tools to that state. The tests set the person's replies beforehand, let the clock
 * run, and read the outcome from the model and from the session itself. The later tests break off
 * at different points: an unsound name, a session that can't be saved, a file that vanishes. In
 * those, the old marker has to be there afterwards.
 */
#include "App/DayDesk.h"
#include "KestovanApp/Features/Main/ProfileMenu.h"

namespace {

// Anna's session is open, and she works as herself.
struct RenamingDesk : DayDesk {
    // Filled by the handler set in the constructor. A question with a single button leaves no
    // choice, so it counts as an alert.
    QStringList alerts; // title: message

    // Anna is made current before her session opens. The handler comes last, so nothing asked
    // while the desk is being set up gets into alerts.
    RenamingDesk()
    {
        startProgram();
        putProfile("Anna", {}, {});
        putProfile("Ben", {}, {});
        pass(1s);
        studio.await(model->sessions.selectCurrentProfile("Anna"));
        studio.proTools.start(annasSong);
        pass(30s);
        person.answered = [this](const Question &question, const QString &) {
            if (question.buttons.size() == 1) alerts << question.title + ": " + question.message;
        };
    }
    // Looks the profile up at each call, so the path is the present one. A profile named Anna must
    // exist: after a successful renaming this can't be called until the name is back.
    StoredProfile anna() const { return *model->library.storedProfile("Anna"); }
    // Goes the way a person does: takes the entry from the menu of Anna's file, types the name
    // into the question that has a field, and lets 30 seconds pass for the work to end.
    void rename(const QString &name)
    {
        // The name is captured by value because the lambda stays in person.replies after this
        // method has returned.
        person.replies = [name](const Question &question) {
            return question.field ? Person::Reply{"Rename", 2s, name} : Person::Reply{};
        };
        for (const Action &action : profileMenu(*model, anna().file))
            if (action.title == "Rename…") action.run();
        pass(30s);
    }
    // Asks the session in Pro Tools, not the model, and compares the whole location name including
    // upper and lower case.
    bool isMarked(const QString &name) const
    {
        return studio.scripting.locationNames().contains("kestovan: " + name);
    }
};

} // namespace

// A profile gets another name together with its marker in the open session.
class RenamingTest : public QObject {
    Q_OBJECT

private Q_SLOTS:
    void everythingFollowsTheNewName()
    {
        RenamingDesk desk;
        QCOMPARE(desk.model->signedIn.now().key, "Anna");
        // This change is made under the old name, so that the backups counted below must be found
        // under the new path.
        QVERIFY(desk.studio.await(desk.model->library.edit(
            desk.anna(), [](Profile &p) { p.knobMaps = QStringList{"EQ"}; })));
        // Kept now, because the file's name changes with the profile's and the old path can't be
        // asked for later. The spaces around the new name are to be dropped.
        const QString old = desk.anna().file;
        desk.rename("  Zoë ");
        QCOMPARE(desk.model->messages.sessionStatus(),
                 "Renamed “Anna” to “Zoë” - marker and session saved");
        QVERIFY(desk.isMarked("Zoë") && !desk.isMarked("Anna"));
        QVERIFY(!desk.studio.proTools.hasUnsavedChanges());
        const StoredProfile zoe = *desk.model->library.storedProfile("Zoë");
        QVERIFY(!desk.studio.files.exists(old));
        QVERIFY(lastComponent(zoe.file).startsWith("Zoë 2026-"));
        QCOMPARE(desk.model->writer.backups(zoe.file).size(), 2);
        const Standing now = desk.model->signedIn.now();
        QCOMPARE(now.current, "Zoë");
        QCOMPARE(now.key, "Zoë");
        QCOMPARE(desk.model->library.selectedFile(), zoe.file);
        QVERIFY(!desk.model->sessions.whyNotRenamed(zoe.ref()));
        // After a new start the name can't come from memory: what was stored must already say
        // “Zoë”.
        desk.studio.proTools.quit();
        desk.startProgram();
        QCOMPARE(desk.model->signedIn.now().current, "Zoë");
    }

    void anEarlierNameLeavesTheMarkerAsItIs()
    {
        RenamingDesk desk;
        desk.rename("Zoë");
        QCOMPARE(desk.model->sessions.now()->marker, "Zoë");
        const StoredProfile zoe = *desk.model->library.storedProfile("Zoë");
        // From here on each question is answered with “Restore”. The backup dates from before the
        // renaming, so it brings the name “Anna” back, while the marker stays “Zoë”.
        desk.person.replies = [](const Question &) { return Person::Reply{"Restore"}; };
        desk.studio.await(desk.model->library.restoreProfile(
            zoe, desk.model->writer.backups(zoe.file).first().path));
        QCOMPARE(desk.model->signedIn.now().current, "Anna");
        QVERIFY(desk.isMarked("Zoë"));
        QCOMPARE(desk.model->sessions.now()->marker, "Zoë");
        QVERIFY(desk.model->signedIn.isUnlocked(desk.anna().ref())); // to restore it again
    }

    void unsoundNamesAreAskedForAnew()
    {
        RenamingDesk desk;
        // Each name with the reason expected for it. 65 characters are one more than allowed, “
        // .A” shows that the space is dropped before the full stop is looked for, and “BEN” and
        // “room default” that upper and lower case make no difference.
        const QList<std::pair<QString, QString>> cases{
            {" ", "Enter a name."},
            {QString(65, u'x'), "Use 64 characters or fewer."},
            {"A/B", "A name can't contain “/” or “:”."},
            {"A\nB", "A name can't contain line breaks."},
            {" .A", "A name can't begin with a full stop."},
            {"room default", "“room default” is the Room Default's name."},
            {"BEN", "There's already a profile called “BEN”."}};
        QStringList messages;
        // The first question comes before any name was entered, so message i + 1 holds the
        // complaint about case i: “ ” answers message 0, and message 1 begins with “Enter a name.”
        // When the seven cases are used up, an empty reply ends the asking, which makes eight
        // messages.
        desk.person.replies = [&](const Question &question) {
            messages << question.message;
            const qsizetype next = messages.size() - 1;
            return next < cases.size() ? Person::Reply{"Rename", 1s, cases[next].first}
                                       : Person::Reply{};
        };
        desk.studio.await(desk.model->sessions.renameProfile(desk.anna()));
        QCOMPARE(messages.size(), cases.size() + 1);
        for (qsizetype i = 0; i < cases.size(); ++i)
            QVERIFY2(messages[i + 1].startsWith(cases[i].second + "\n\n"),
                     messages[i + 1].toUtf8());
        QVERIFY(desk.isMarked("Anna"));
    }

    void aSessionThatIsNotSavedKeepsItsMarker()
    {
        RenamingDesk desk;
        // The refusal comes at the last step, saving the session. Marker and profile must then
        // both have the old name, or they would no longer belong together.
        desk.studio.scripting.refusals[StudioScripting::SaveSession] = "The disk is full";
        desk.rename("Zoë");
        QVERIFY(desk.isMarked("Anna") && !desk.isMarked("Zoë"));
        QVERIFY(desk.model->library.storedProfile("Anna"));
        QCOMPARE(desk.alerts.size(), 1);
        QVERIFY(desk.alerts[0].startsWith("Couldn't rename the marker: Pro Tools didn't accept"));
    }

    void aProfileThatWentMeanwhileKeepsTheMarker()
    {
        RenamingDesk desk;
        // Takes the place of the desk's own handler, so alerts now holds bare messages of all
        // questions. The file goes at the moment the name is answered, between the asking and the
        // renaming.
        desk.person.answered = [&](const Question &question, const QString &) {
            if (question.field) desk.studio.files.remove(desk.anna().file);
            desk.alerts << question.message;
        };
        desk.rename("Zoë");
        QVERIFY(desk.isMarked("Anna"));
        QVERIFY(desk.alerts.last().endsWith("Nothing was changed."));
    }
};

// Makes a QCoreApplication, so no widget can be created in these tests; menus are used as plain
// data.
QTEST_GUILESS_MAIN(RenamingTest)
#include "RenamingTest.moc"
