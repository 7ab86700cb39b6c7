/*
 * Checks the wording people get from the model: why a profile is locked, and what the status line
 * says after an action. Each test builds a fresh DayDesk, stores Anna and Ben before the program
 * starts, and makes Ben the current profile. From then on, await brings one asynchronous call to
 * its end and pass lets time go by, so that what follows from the call has settled before a text
 * is read.
 */
#include "App/DayDesk.h"
#include "KestovanApp/Features/Main/ProfileMenu.h"

using Act = std::function<void(DayDesk &)>;

// What people read about their own actions, and why something can't be done.
class ToldTest : public QObject {
    Q_OBJECT

private Q_SLOTS:
    // Who follows the words can change the profile.
    void aGuestIsToldHowToUnlock()
    {
        DayDesk desk;
        desk.putProfile("Anna", {}, {});
        desk.putProfile("Ben", {}, {});
        desk.startProgram();
        desk.studio.await(desk.model->sessions.selectCurrentProfile("Ben"));
        // The reply is set before Pro Tools opens Anna's song, because the question comes up while
        // Ben is current. "Stay" keeps Ben current, which the lock checked below depends on.
        desk.person.replies = [](const Question &) { return Person::Reply{"Stay"}; };
        desk.studio.proTools.start(desk.annasSong);
        desk.pass(30s);

        AppModel &model = *desk.model;
        const ProfileRef anna = model.library.storedProfile("Anna")->ref();
        QCOMPARE(model.signedIn.locked(anna),
                 "Its session is open, but the profile can only be changed while you work as "
                 "“Anna”. To do that, choose “Switch Profile › Anna” in the menu bar.");
        QCOMPARE(model.sessions.whyNotRenamed(anna), "Work as “Anna” to rename");
        QCOMPARE(profileMenu(model, anna.file).last().title,
                 "🔒 Locked – work as “Anna” to change it");

        desk.studio.await(model.sessions.selectCurrentProfile("Anna"));
        desk.pass(30s);
        // An empty result means that nothing stands in the way. Anna's session is still open here,
        // so it is the switch alone that lifts the lock.
        QVERIFY(!model.signedIn.locked(anna));
        QVERIFY(!model.sessions.whyNotRenamed(anna));
        // Pro Tools quits before the switch back to Ben, so Anna is locked again for another
        // reason than an open session, and the text has to differ from the first one.
        desk.studio.proTools.quit();
        desk.pass(30s);
        desk.studio.await(model.sessions.selectCurrentProfile("Ben"));
        QVERIFY(model.signedIn.locked(anna)->contains("while a session with the marker"));
    }

    void theStatusLineTellsWhatWasDoneLast_data()
    {
        QTest::addColumn<Act>("act");
        QTest::addColumn<QString>("status");
        // The parameter type turns each lambda into an Act. Streamed directly, a lambda would
        // arrive as its own closure type and not match the column.
        const auto row = [](const char *name, Act act, const QString &status) {
            QTest::newRow(name) << std::move(act) << status;
        };
        row(
            "create",
            [](DayDesk &desk) { desk.studio.await(desk.model->sessions.capture("Zoe", false)); },
            "Created “Zoe”");
        row(
            "move",
            [](DayDesk &desk) {
                desk.model->signedIn.made("Anna");
                // The home folder is shortened in the message: /Users/anna/Desktop/Mix is told as
                // ~/Desktop/Mix.
                desk.studio.await(desk.model->library.move(
                    *desk.model->library.storedProfile("Anna"), "/Users/anna/Desktop/Mix"));
            },
            "Moved “Anna” to “~/Desktop/Mix”");
        row(
            "switch",
            [](DayDesk &desk) {
                desk.studio.await(desk.model->sessions.selectCurrentProfile("Anna"));
            },
            "Switched to “Anna”");
        row(
            "nobody",
            [](DayDesk &desk) { desk.studio.await(desk.model->sessions.selectCurrentProfile({})); },
            "Working as No Profile");
        // Ben has been loaded by the common preparation, so applying him again has nothing to load
        // and says so.
        row(
            "load again",
            [](DayDesk &desk) { desk.studio.await(desk.model->current.applyCurrentProfile()); },
            "“Ben” already loaded");
        row(
            "the room",
            [](DayDesk &desk) {
                // The answer has to be in place before the call, since awaiting the update leaves
                // no later moment to give it.
                desk.person.replies = [](const Question &) { return Person::Reply{"Update"}; };
                desk.studio.await(desk.model->room.updateRoomDefault());
            },
            "Updated the Room Default");
    }
    void theStatusLineTellsWhatWasDoneLast()
    {
        QFETCH(Act, act);
        QFETCH(QString, status);
        DayDesk desk;
        desk.putProfile("Anna", {}, {});
        desk.putProfile("Ben", {}, {});
        desk.startProgram();
        desk.studio.await(desk.model->sessions.selectCurrentProfile("Ben"));
        desk.studio.proTools.start();
        desk.pass(60s);
        // This makes sure that the status comes from the act: a row whose action said nothing
        // would not show the expected text.
        desk.model->messages.say("Something older");
        act(desk);
        desk.pass(10s);
        QCOMPARE(desk.model->messages.sessionStatus(), status);
    }
};

QTEST_GUILESS_MAIN(ToldTest)
#include "ToldTest.moc"
