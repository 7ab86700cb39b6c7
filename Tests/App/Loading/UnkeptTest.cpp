#include "App/DayDesk.h"

// Whose change a preference is. Anna's profile has the first one flipped. Pro Tools started with
// the second, and has ended with the third, too.
class UnkeptTest : public QObject {
    Q_OBJECT

    using Change = std::function<void(DayDesk &, UnkeptFacts &)>;

private Q_SLOTS:
    void areAskedAboutAndSaved_data()
    {
        QTest::addColumn<Change>("change");
        QTest::addColumn<int>("asked");
        QTest::addColumn<QSet<int>>("saved");
        const auto row = [](const char *name, int asked, const QSet<int> &saved, Change change) {
            QTest::newRow(name) << std::move(change) << asked << saved;
        };
        row("she is there", 3, {1, 2}, [](DayDesk &, UnkeptFacts &) {});
        row("she has left", 1, {0, 2},
            [](DayDesk &, UnkeptFacts &facts) { facts.isThere = false; });
        row("she left the others so before", 1, {0, 2}, [](DayDesk &, UnkeptFacts &facts) {
            Unkept left = whatIsUnkept(facts);
            left.prefs.removeIf([&](const QString &label) { return left.held.isOfThisRun(label); });
            facts.left << left;
        });
        row("another Mac has flipped the first since she came", 2, {0, 1, 2},
            [](DayDesk &desk, UnkeptFacts &facts) {
                facts.person.profile.profile = desk.profileWith("Anna", {}, {});
            });
        row("another Mac flips one more before she answers", 3, {1, 2, 3},
            [](DayDesk &desk, UnkeptFacts &) { desk.putProfile("Anna", {0, 3}, {}); });
    }
    void areAskedAboutAndSaved()
    {
        QFETCH(Change, change);
        QFETCH(int, asked);
        QFETCH(QSet<int>, saved);
        DayDesk desk;
        desk.putPrefs({1});
        desk.startProgram();
        const auto started = desk.model->prefs.now();
        desk.putPrefs({1, 2});
        desk.putProfile("Anna", {0}, {});
        UnkeptFacts facts{{desk.file("Anna"), desk.profile("Anna")},
                          *desk.model->capture.held(started)};
        facts.person.profile = facts.profile;
        change(desk, facts);
        const Unkept found = whatIsUnkept(facts);
        QCOMPARE(found.prefs.size(), asked);
        QCOMPARE(desk.flippedIn(found.savedTo(desk.profile("Anna"), true, true)), saved);
    }
};

QTEST_GUILESS_MAIN(UnkeptTest)
#include "UnkeptTest.moc"
