/*
 * Checks that the date functions write one fixed moment the way the Mac does in several languages.
 * The date and the locale are both passed in, so the language set on the machine that runs the
 * tests plays no part.
 */
#include "KestovanKit/Base/DateText.h"

#include <QTest>

class DateTextTest : public QObject {
    Q_OBJECT

private Q_SLOTS:
    void readAsTheMacWritesThem()
    {
        // An afternoon hour tells 12-hour from 24-hour clocks, and the one-digit minute and second
        // show the padding: 15:04:05 becomes 3:04:05 PM.
        const QDateTime date(QDate(2026, 12, 14), QTime(15, 4, 5), Qt::UTC);
        // Joined into one string, all six forms are compared at once and a failure shows them side
        // by side.
        const auto all = [&](const QLocale &locale) {
            return QStringList{dateText(date, locale),           dayText(date, locale),
                               timeText(date, locale),           dateAndTimeText(date, locale),
                               dateAndSecondsText(date, locale), completeDateText(date, locale)}
                .join(" | ");
        };
        QCOMPARE(all(QLocale("en_US")),
                 "Dec 14, 2026 | Dec 14 | 3:04 PM | Dec 14, 2026 at 3:04 PM | "
                 "Dec 14, 2026 at 3:04:05 PM | Monday, December 14, 2026 at 3:04:05 PM");
        QCOMPARE(all(QLocale("de_DE")),
                 "14. Dez. 2026 | 14. Dez. | 15:04 | 14. Dez. 2026, 15:04 | "
                 "14. Dez. 2026, 15:04:05 | Montag, 14. Dezember 2026, 15:04:05");
        // The first pair is spelled out to give the list its element type, which bare braces
        // can't.
        for (const auto &[language, day] : {std::pair("es_ES", "14 de dic"),
                                            {"fr_FR", "14 déc."},
                                            {"ja_JP", "12月14日"},
                                            {"ru_RU", "14 дек."},
                                            {"lv_LV", "14. dec."},
                                            {"lt_LT", "gruod. 14 d."},
                                            {"ur_PK", "14 دسمبر"},
                                            {"ug_CN", "14-دېكابىر"}})
            QCOMPARE(dayText(date, QLocale(language)), day);
        // Urdu has a comma of its own, which must stand in both places.
        QCOMPARE(dateAndTimeText(date, QLocale("ur_PK")), "14 دسمبر، 2026، 3:04 PM");
        QCOMPARE(dateText(date, QLocale("ru_RU")), "14 дек. 2026 г.");
    }
};

QTEST_GUILESS_MAIN(DateTextTest)
#include "DateTextTest.moc"
