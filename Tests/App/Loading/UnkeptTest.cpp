/*
 * Works out which changed preferences a person is asked about and which end up in the saved
 * profile. The sets of numbers are indices into the desk's toggles, from 0. What Pro Tools had at
 * the start is compared with what it has at the end and with the profile, so the order in which
 * the files are put decides the result.
 */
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
            // The first look finds all 3. Those that aren't of this run are noted as left, so the
            // second look asks about 1 and saves {0, 2}.
            Unkept left = whatIsUnkept(facts);
            left.prefs.removeIf([&](const QString &label) { return left.held.isOfThisRun(label); });
            facts.left << left;
        });
        row("another Mac has flipped the first since she came", 2, {0, 1, 2},
            [](DayDesk &desk, UnkeptFacts &facts) {
                // She came with nothing flipped, so the first one is newer in her profile than in
                // Pro Tools. It is kept and not asked about.
                facts.person.profile.profile = desk.profileWith("Anna", {}, {});
            });
        // This comes after the facts were gathered, so 3 are still asked about. The save goes into
        // the newer profile {0, 3} and keeps its 3.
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
        // Must be taken between the two puts, or the third toggle wouldn't count as changed in
        // this run.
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

    // A new Pro Tools has stored the first two in another form, and the third was changed. Anna's
    // profile has only the first one flipped.
    void areTakenInTheFormOfANewVersion()
    {
        DayDesk desk;
        const auto put = [&](const QSet<int> &flipped, quint16 layout) {
            PrefsSample sample{.layout = layout};
            for (const int i : flipped)
                sample.settings.insert(desk.toggles[i].label, desk.other(desk.toggles[i]));
            desk.studio.put(ProTools::defaultPrefs(desk.studio.places), sample.bytes(desk.mac));
        };
        put({0, 1}, 2);
        desk.startProgram();
        const auto started = desk.model->prefs.now();
        put({0, 1, 2}, 3);
        Profile hers = desk.profileWith("Anna", {0}, {});
        const QString label = desk.toggles[0].label, block = desk.toggles[0].spans[0].block;
        hers.settings[label].layouts = {{block, 2}};
        // Toggle 1 is flipped at both ends and differs in form alone, so just 2 is added to {0}.
        // The value of toggle 0 moves from layout 2 to 3.
        const Profile saved = desk.model->capture.held(started)->savedTo(hers, {}, &hers);
        QCOMPARE(desk.flippedIn(saved), (QSet<int>{0, 2}));
        QCOMPARE(saved.settings[label].layouts->value(block), 3);
    }
};

QTEST_GUILESS_MAIN(UnkeptTest)
#include "UnkeptTest.moc"
