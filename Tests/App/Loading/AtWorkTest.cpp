/*
 * Feeds AtWork a row of events and then asks, for Anna and for Ben, which live values are their
 * own changes. Anna comes first and finds the click off; in the table the value at the end is on,
 * and a name is listed if changedBy() gives that value back.
 */
#include "KestovanApp/Model/Loading/AtWork.h"

#include <QTest>

// Whose change a live setting is. Anna has found the click off; when Pro Tools quits, it is on.
class AtWorkTest : public QObject {
    Q_OBJECT

    using Values = AtWork::Values;
    using Then = std::function<void(AtWork &)>;
    static inline const Values off{{"click", "off"}}, on{{"click", "on"}};
    static StoredProfile profile(const QString &name)
    {
        return {"/" + name + ".kestovan", {.name = name}};
    }

private Q_SLOTS:
    void isWhoseItWas_data()
    {
        QTest::addColumn<Then>("then");
        QTest::addColumn<QStringList>("changed");
        const auto row = [](const char *name, const QStringList &changed, Then then) {
            QTest::newRow(name) << std::move(then) << changed;
        };
        row("she stays", {"Anna"}, [](AtWork &) {});
        // The change was there before Ben came, so it stays Anna's; had he found it off, as in the
        // next row, it would be his.
        row("Ben finds it on", {"Anna"}, [](AtWork &run) { run.comes(profile("Ben"), on); });
        row("Ben finds it off", {"Ben"}, [](AtWork &run) { run.comes(profile("Ben"), off); });
        // Anna's change was there when he came. The load then turned it off, so finding it on at
        // the end means a second change, his.
        row("Ben loads his own over hers", {"Anna", "Ben"}, [](AtWork &run) {
            run.comes(profile("Ben"), on);
            run.give(off);
        });
        row("she comes back to Ben's", {"Ben"}, [](AtWork &run) {
            run.comes(profile("Ben"), off);
            run.take(on);
            run.comes(profile("anna"), on);
            run.give(on);
        });
        row("a load turns it on", {}, [](AtWork &run) { run.give(on); });
        row("nobody is known", {}, [](AtWork &run) { run.comes({}, off); });
    }
    void isWhoseItWas()
    {
        QFETCH(Then, then);
        AtWork run;
        run.comes(profile("Anna"), off);
        then(run);
        QStringList changed;
        for (const char *name : {"Anna", "Ben"})
            if (run.person(name).changedBy(on) == on) changed << name;
        QTEST(changed, "changed");
    }

    // Then it is a change to go back.
    void isTheirsOnceSaved()
    {
        AtWork run;
        run.comes(profile("Anna"), off);
        StoredProfile saved = profile("Anna");
        saved.profile.live = on;
        // Once on is what she has saved, on is no change any more, and going back to off is one.
        run.saved(saved, {}, on);
        QCOMPARE(run.person("Anna").changedBy(on), Values());
        QCOMPARE(run.person("Anna").changedBy(off), off);
    }
};

QTEST_GUILESS_MAIN(AtWorkTest)
#include "AtWorkTest.moc"
