/*
 * Checks that versions are compared by the numbers in them, one after the other, and not as text.
 * Each row is tried in both directions, so the order can't depend on which side comes first.
 */
#include "KestovanKit/Plugins/VersionOrder.h"

#include <QTest>

class VersionOrderTest : public QObject {
    Q_OBJECT
private Q_SLOTS:
    void comparesNumberByNumber_data()
    {
        QTest::addColumn<QString>("older");
        QTest::addColumn<QString>("newer");
        QTest::addColumn<bool>("same");
        const auto row = [](const char *older, const char *newer, bool same) {
            QTest::addRow("%s %s %s", older, same ? "=" : "<", newer)
                << QString::fromUtf8(older) << QString::fromUtf8(newer) << same;
        };
        // As text 1.10 would come before 1.2, but 10 is more than 2.
        row("1.2", "1.10", false);
        row("9.9", "10.0.1", false);
        // Numbers after other text count as further parts, so this is 1.0 against 1.0.300. For the
        // same reason 1.0b2 is newer than 1.0.
        row("1.0", "1.0 (build 300)", false);
        row("1.0", "1.0b2", false);
        row("", "0.0.1", false);
        row("1", "1.0", true);
        row("1.01", "v1.1", true);
        row("", "99999999999999999999", true);
        row("", "1½", true);
        row("", "1𝟙", true);
        // The Roman numeral is one character and no digit from 0 to 9, so only the 2 counts.
        row("2", "Ⅷ 2", true);
    }
    void comparesNumberByNumber()
    {
        QFETCH(QString, older);
        QFETCH(QString, newer);
        QFETCH(bool, same);
        QCOMPARE(compareVersions(older, newer), same ? 0 : -1);
        QCOMPARE(compareVersions(newer, older), same ? 0 : 1);
    }
};

QTEST_APPLESS_MAIN(VersionOrderTest)
#include "VersionOrderTest.moc"
