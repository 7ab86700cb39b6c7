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
        studio.system.login = studio.clock.now();
        desk.startProgram();
        QCOMPARE(desk.flippedInPrefs(), QSet<int>());
        QCOMPARE(desk.model->messages.sessionStatus(), "Room reset to “Room Default”");
        QCOMPARE(desk.takeNotes(), QStringList{"Loaded “Room Default”"});

        // Anna's session brings her profile, and comes back with it.
        desk.person.replies = [](const Question &question) {
            const auto is = [&](const char *words) { return question.title.contains(words); };
            return Person::Reply{is("tagged")                ? "Switch"
                                 : is("Pro Tools quit with") ? "Update"
                                                             : ""};
        };
        studio.proTools.start(desk.annasSong);
        desk.pass(60s);
        QCOMPARE(desk.flippedInPrefs(), (QSet<int>{0, 1}));
        QCOMPARE(studio.proTools.session(), desk.annasSong);
        QCOMPARE(desk.takeAsked(), QStringList{"This session is tagged “Anna”. Switch to “Anna”?"});
        QCOMPARE(desk.takeNotes(), QStringList{"Loaded “Anna”"});
        QCOMPARE(desk.model->messages.sessionStatus(), "Anna's Song → Anna: everything matches");
    }
};

QTEST_GUILESS_MAIN(StudioDayTest)
#include "StudioDayTest.moc"
