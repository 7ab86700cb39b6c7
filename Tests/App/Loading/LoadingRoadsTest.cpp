/*
 * Crosses four ways to start a load with five events that can happen before the person answers,
 * and checks the end state of each pair. The data function builds the rows from two tables and
 * works out which toggles must be flipped; the test then takes the road, lets the event happen
 * halfway and looks at the preferences, Pro Tools and the messages. Toggles count from preferences
 * with none flipped, so an empty set means that nothing was loaded.
 */
#include "App/DayDesk.h"

using Desk = DayDesk;
using Work = std::function<void(Desk &)>;
Q_DECLARE_METATYPE(Work)

// Every way to load, while Pro Tools is open with a session, by somebody who answers ten minutes
// later; and what may happen in between.
class LoadingRoadsTest : public QObject {
    Q_OBJECT

    static StoredProfile anna(Desk &desk)
    {
        return desk.model->library.storedProfile("Anna").value();
    }
    static QString prefs(Desk &desk) { return ProTools::defaultPrefs(desk.studio.places); }
    static void start(Desk &desk) { desk.studio.proTools.start(desk.jingle); }

private Q_SLOTS:
    void endsWithWhatIsThereThen_data()
    {
        struct Road {
            const char *name;
            Work take;
            // The first says that everything in the source is loaded and not just ticked settings,
            // the second that the source is the stored profile and so follows later changes to it.
            bool whole, fromProfile;
        };
        const Road roads[]{
            {"whole",
             [](Desk &desk) {
                 desk.model->run(desk.model->loading.requestApply({.source = anna(desk).ref()}),
                                 "");
             },
             true, true},
            {"ticked",
             [](Desk &desk) {
                 desk.model->run(
                     desk.model->current.loadTicked(anna(desk), {desk.toggles[0].label}), "");
             },
             false, true},
            {"the current profile",
             [](Desk &desk) {
                 desk.model->signedIn.become("Anna");
                 desk.model->run(desk.model->current.applyCurrentProfile(), "");
             },
             true, true},
            {"a backup",
             [](Desk &desk) {
                 const QString backup = desk.model->writer.backups(prefs(desk)).value(0).path;
                 desk.model->run(desk.model->loading.requestApply(
                                     {.source = Backup::at(desk.studio.mac, backup)}),
                                 "");
             },
             true, false},
        };
        struct Meanwhile {
            const char *name;
            Work happens;
            // The defaults fit an event that changes nothing in the outcome, so each row names
            // only what is different.
            bool runsAfterwards = true, fails = false, isNewer = false;
        };
        const Meanwhile events[]{
            {"nothing", [](Desk &) {}},
            {"Pro Tools quits", [](Desk &desk) { desk.studio.proTools.quit(); }, false},
            {"Pro Tools quits and starts",
             [](Desk &desk) {
                 desk.studio.proTools.quit();
                 desk.pass(30s);
                 start(desk);
             }},
            {"the profile changes on another Mac",
             [](Desk &desk) { desk.putProfile("Anna", {0, 2}, {}); }, true, false, true},
            {"the disk is full",
             [](Desk &desk) {
                 desk.studio.files.fail(StudioFiles::Call::Create, "Pro Tools Prefs",
                                        FileError::Kind::NoSpace, 99);
             },
             true, true},
        };
        QTest::addColumn<Work>("take");
        QTest::addColumn<Work>("happens");
        QTest::addColumn<QSet<int>>("flipped");
        QTest::addColumn<bool>("runs");
        for (const Road &road : roads)
            for (const Meanwhile &event : events) {
                // A backup doesn't change with the profile, so that pair is left out: 4 times 5
                // less 1 makes 19 rows.
                if (event.isNewer && !road.fromProfile) continue;
                // When the profile gets toggle 2 meanwhile, a whole load ends with {0, 2}, but the
                // ticked one still with {0}, since only toggle 0 was ticked. On a full disk
                // nothing is flipped on any road.
                QSet<int> flipped{0};
                if (event.isNewer && road.whole) flipped << 2;
                if (event.fails) flipped = {};
                QTest::addRow("%s, %s", road.name, event.name)
                    << road.take << event.happens << flipped << event.runsAfterwards;
            }
    }
    void endsWithWhatIsThereThen()
    {
        QFETCH(Work, take);
        QFETCH(Work, happens);
        QFETCH(QSet<int>, flipped);
        QFETCH(bool, runs);
        Desk desk;
        desk.putProfile("Anna", {0}, {});
        desk.startProgram();
        desk.putPrefs({0});
        // The backup has to be made between the two writes. It then holds toggle 0, just as the
        // profile does, while the preferences in use have none flipped.
        desk.model->writer.backup(prefs(desk), "before a test");
        desk.putPrefs({});
        start(desk);
        desk.pass(20s);
        QCOMPARE(desk.takeAsked(), QStringList());
        QCOMPARE(desk.takeNotes(), QStringList());

        desk.person.replies = [](const Question &question) {
            const bool asksHow = question.buttons.contains("Restart Pro Tools");
            return asksHow ? Person::Reply{"Restart Pro Tools", 10min} : Person::Reply{};
        };
        take(desk);
        desk.pass(5min);
        // Halfway to the answer nothing may have been loaded yet.
        QCOMPARE(desk.flippedInPrefs(), QSet<int>());
        happens(desk);
        // Five and six minutes make eleven, which is past the answer at ten and leaves about a
        // minute for the restart and the load.
        desk.pass(6min);
        QCOMPARE(desk.studio.proTools.isRunning(), runs);
        QCOMPARE(desk.studio.proTools.session(), runs ? desk.jingle : QString());
        QCOMPARE(desk.flippedInPrefs(), flipped);
        QCOMPARE(desk.model->loading.waiting(), Waiting());
        // The person knows which of both it was.
        const QStringList notes = desk.takeNotes(), asked = desk.takeAsked();
        // The bool counts as 1 or 0 here: a load that worked gives exactly one such note and no
        // “Couldn't” question, a failed one the reverse.
        QCOMPARE(notes.filter(QRegularExpression("^(Loaded|Reverted)")).size(), !flipped.isEmpty());
        QCOMPARE(asked.filter(QRegularExpression("^Couldn't")).size(), flipped.isEmpty());
    }
};

QTEST_GUILESS_MAIN(LoadingRoadsTest)
#include "LoadingRoadsTest.moc"
