/*
 * Checks the comparison of a setting's value in the Prefs file with the text shown for it in Pro
 * Tools' window. The hex is decoded as the setting's control and format demand, the window's text
 * is read with some tolerance, and the outcome is a match, a difference or unreadable. The result
 * also carries the file's value as text, and a note where the two values alone don't explain the
 * outcome.
 */
#include "KestovanKit/Preferences/PrefsCheck.h"
#include "Fixtures/CommaLocale.h"
#include "Fixtures/TestStudio.h"

using PrefsCheck::Outcome;

class PrefsCheckTest : public QObject {
    Q_OBJECT

    const CommaLocale comma; // the point in numbers is ours whatever the locale

private Q_SLOTS:
    void runsUnderACommaLocale()
    {
        // Without this skip, a machine that lacks the locale would pass the other tests without
        // having tried them under it.
        if (!comma.works()) QSKIP("There is no German locale here.");
    }

    void comparesNumbers_data()
    {
        QTest::addColumn<double>("scale");
        QTest::addColumn<QString>("hex");
        QTest::addColumn<QString>("window");
        QTest::addColumn<int>("outcome");
        QTest::addColumn<QString>("file");
        const auto row = [](double scale, const char *hex, const char *window, Outcome outcome,
                            const char *file) {
            QTest::newRow(window) << scale << QString(hex) << QString::fromUtf8(window)
                                  << int(outcome) << QString(file);
        };
        // Numbers have their low byte first: eeffffff is ffffffee, which is -18 as a signed
        // number. Spaces around the text and a minus spelled out are accepted.
        row(1, "eeffffff", " Minus 18 ", Outcome::Matches, "-18");
        row(1, "0a000000", "11", Outcome::Differs, "10");
        // The stored number is multiplied by the scale: 0f is 15, and 15 times 0.1 is 1.5.
        row(0.1, "0f000000", "1.5", Outcome::Matches, "1.5");
        // A comma is not taken for a decimal point, even under a locale that writes numbers so.
        row(0.1, "0f000000", "1,5", Outcome::Unreadable, "1.5");
        row(1, "0a000000", "10 ms", Outcome::Unreadable, "10");
        row(1, "", "10", Outcome::Differs, "");
    }
    void comparesNumbers()
    {
        QFETCH(double, scale);
        QFETCH(QString, hex);
        QFETCH(QString, window);
        QFETCH(int, outcome);
        QFETCH(QString, file);
        Setting setting;
        setting.control = Setting::Control::Number;
        setting.scale = scale;
        const auto item = PrefsCheck::compare(setting, {hex}, window, "Kestovan");
        QCOMPARE(int(item.outcome), outcome);
        QCOMPARE(item.file.value_or(QString()), file);
        // A plain difference needs no note, since both values can be shown. One is due when the
        // window's text can't be read or the file gives no value.
        QCOMPARE(item.note.has_value(), outcome == int(Outcome::Unreadable) || file.isEmpty());
    }

    void comparesFadersThatAreDown()
    {
        Setting fader;
        fader.control = Setting::Control::Number;
        // The file holds a gain as a float. 00000000 is 0.0, which in decibels is minus infinity,
        // and 0000803f is 1.0, which is 0 dB.
        fader.format = Setting::NumberFormat::LinearDecibels;
        const auto outcome = [&](const char *hex, const char *window) {
            return PrefsCheck::compare(fader, {hex}, QString::fromUtf8(window), "").outcome;
        };
        for (const char *down : {"-INF", "-∞", "minus inf"})
            QCOMPARE(outcome("00000000", down), Outcome::Matches);
        QCOMPARE(outcome("00000000", "-20"), Outcome::Differs);
        QCOMPARE(outcome("0000803f", "-INF"), Outcome::Differs);
    }

    void comparesNames()
    {
        Setting setting;
        setting.control = Setting::Control::Popup;
        setting.values = {{QString::fromUtf8("Groups & Caf\u00e9s"), {"01"}}};
        const auto outcome = [&](const char *hex, const char *window) {
            return PrefsCheck::compare(setting, {hex}, QString::fromUtf8(window), "Kestovan")
                .outcome;
        };
        // Case, "&" or "and", a colon at the end and the way the accent is encoded (one character,
        // or an e with a combining mark) make no difference. Half a name is still a different
        // name.
        QCOMPARE(outcome("01", "groups and cafe\u0301s:"), Outcome::Matches);
        QCOMPARE(outcome("01", "Groups"), Outcome::Differs);
        QCOMPARE(*PrefsCheck::compare(setting, {"02"}, "Groups", "Kestovan").note,
                 "the file's value isn't one Kestovan knows");
    }
};

QTEST_GUILESS_MAIN(PrefsCheckTest)
#include "PrefsCheckTest.moc"
