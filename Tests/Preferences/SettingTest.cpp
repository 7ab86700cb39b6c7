/*
 * Checks how Setting turns numbers, plug-ins and lists of favourites into hex text and back, and
 * how it words them for people. The number tests build a Setting with numeric(), write a value
 * with numberHex() and read the same text back with number(). The plug-in tests share a few
 * entries made once as constants and hand them to Setting's static readers. The last test walks
 * through the bundled SettingsMap and holds its mergeable settings to their own factory values.
 */
#include "Fixtures/TestStudio.h"
#include "KestovanKit/Preferences/SettingsMap.h"
#include "KestovanKit/Preferences/StemFormat.h"

namespace {

const QString eq = *PluginEntry::insert("EQ III 7-Band", "DigiEQ3 7bst", 1, 1);
// The name is 64 characters long, two repeated 32 times, and takes 192 bytes as UTF-8. The stem
// number 12 is the highest that the tests see accepted, as 13 is refused below.
const QString reverb =
    *PluginEntry::insert(QString::fromUtf8("録音").repeated(32), "VWskRvrb0123", 0, 12);
const QString gain = *PluginEntry::audioSuite("DigiGainAS01");

Setting numeric(std::optional<Setting::NumberFormat> format, std::optional<double> scale,
                double low, double high, int length)
{
    Setting setting;
    setting.control = Setting::Control::Number;
    setting.format = std::move(format);
    setting.scale = scale;
    setting.minValue = low;
    setting.maxValue = high;
    // There is a single span, so numberHex() gives one text. Its length counts bytes, and a byte
    // takes two hex digits: length 2 gives "feff".
    setting.spans = {{"2110#0", "2110/basics", 0, length}};
    return setting;
}

Setting plugins(Setting::Control control)
{
    Setting setting;
    setting.control = control;
    return setting;
}

} // namespace

class SettingTest : public QObject {
    Q_OBJECT

private Q_SLOTS:
    void readsAndWritesNumbers_data()
    {
        QTest::addColumn<Setting>("setting");
        QTest::addColumn<double>("number");
        QTest::addColumn<QString>("hex"); // empty: can't be written
        // The limits lie far outside what two bytes can hold, so in those rows it's the width that
        // refuses a number and not the range.
        const auto whole = [](int length) { return numeric({}, {}, -1e12, 1e12, length); };
        // In two's complement -2 is 0xFFFE, and the low byte comes first.
        QTest::newRow("signed") << whole(2) << -2.0 << "feff";
        QTest::newRow("largest") << whole(2) << 32767.0 << "ff7f";
        // 32768 is 0x8000, which would come back as -32768 from two signed bytes.
        QTest::newRow("would read as negative") << whole(2) << 32768.0 << "";
        QTest::newRow("eight bytes") << whole(8) << -1.0 << "ffffffffffffffff";
        // The stored number is the value divided by the scale: 0.25 / 0.001 = 250, which is 0xFA.
        QTest::newRow("scaled") << numeric({}, 0.001, 0, 60, 4) << 0.25 << "fa000000";
        QTest::newRow("above") << numeric({}, {}, 0, 10, 4) << 10.1 << "";
        QTest::newRow("not a number") << numeric({}, {}, 0, 10, 4) << qQNaN() << "";
        // As a four-byte float 1.5 is 0x3FC00000, again with the low byte first.
        QTest::newRow("float") << numeric(Setting::NumberFormat::Float, {}, 0, 10, 4) << 1.5
                               << "0000c03f";
        QTest::newRow("float needs four bytes")
            << numeric(Setting::NumberFormat::Float, {}, 0, 10, 2) << 1.5 << "";
        // 0 dB is a gain of 1, and 1.0 as a float is 0x3F800000.
        QTest::newRow("decibels") << numeric(Setting::NumberFormat::LinearDecibels, {}, -144, 12, 4)
                                  << 0.0 << "0000803f";
    }
    void readsAndWritesNumbers()
    {
        QFETCH(Setting, setting);
        QFETCH(double, number);
        QFETCH(QString, hex);
        const auto written = setting.numberHex(number);
        QCOMPARE(written.has_value(), !hex.isEmpty());
        if (!written) return;
        QCOMPARE(written->first(), hex);
        // QCOMPARE allows doubles a tiny difference, so rounding by the scale does no harm here.
        QCOMPARE(*setting.number(hex), number);
    }

    void readsMinusInfinityDecibels()
    {
        Setting fader = numeric(Setting::NumberFormat::LinearDecibels, {}, -144, 12, 4);
        fader.minIsMinusInfinity = true;
        // With minIsMinusInfinity set, the lowest value is written as a gain of 0, and that gain
        // reads as minus infinity instead of -144.
        QCOMPARE(fader.numberHex(-144)->first(), "00000000");
        QCOMPARE(*fader.number("00000000"), -qInf());
        // No text, half a byte, letters that aren't hex, too many bytes, and 0x7FC00000, which is
        // a float's NaN.
        for (const char *none : {"", "0", "zz", "000000000000000000", "0000c07f"})
            QVERIFY(!fader.number(none));
    }

    void decodesPlugins()
    {
        QCOMPARE(*Setting::pluginId(eq), "DigiEQ3 7bst");
        QCOMPARE(*Setting::pluginName(reverb), QString::fromUtf8("録音").repeated(32));
        // An empty slot has a name to show but no ID.
        QCOMPARE(*Setting::pluginName("00"), "None");
        QVERIFY(!Setting::pluginId("00"));
        QVERIFY(!Setting::pluginName(eq + "00"));
        // The IDs accepted in these tests have twelve characters, this one has five.
        QVERIFY(!PluginEntry::insert("x", "short", 0, 0));
        QVERIFY(!PluginEntry::insert("x", "DigiEQ3 7bst", 0, 13));

        const QString list = Setting::favoritesHex({eq, gain});
        QCOMPARE(*Setting::favoriteEntries(list), (QStringList{eq, gain}));
        // Reading keeps the order of the list, but the comparison of two lists ignores it.
        QVERIFY(Setting::sameFavorites(list, Setting::favoritesHex({gain, eq})));
        QVERIFY(!Setting::sameFavorites(list, Setting::favoritesHex({gain})));
        QVERIFY(!Setting::favorites(list + "00"));
        QVERIFY(!Setting::favorites("ffffffff" + eq));
        QVERIFY(plugins(Setting::Control::PluginList).isKnown({list}));
        QVERIFY(!plugins(Setting::Control::Plugin).isKnown({list}));
    }

    void describesPlugins()
    {
        // Names are looked up by the whole ID, makers by its first four characters.
        const QMap<QString, QString> names{{"DigiGainAS01", "Gain"}}, makers{{"VWsk", "Waves"}};
        const auto text = [&](FavoritePlugin plugin) {
            return Setting::describe({plugin}, names, makers);
        };
        QCOMPARE(Setting::describe({}, names, makers), "None");
        // The cases go down the fallbacks: the entry's own name, the name known for its ID, the
        // maker with the ID, and the bare ID. Equal stem formats are told once, so 1 and 1 give
        // "stereo", while 0 and 6 give "mono/5.1".
        QCOMPARE(text({"EQ", "DigiEQ3 7bst", {}, 1, 1}), "EQ (stereo)");
        QCOMPARE(text({{}, "DigiGainAS01", {}, 0, 6}), "Gain (mono/5.1)");
        QCOMPARE(text({{}, "VWskabcdefgh", 1, StemFormat::any, 0}),
                 "Waves plug-in (ID VWskabcdefgh) (mono)");
        QCOMPARE(text({{}, "Some12345678", 3, {}, {}}), "ID Some12345678");
        QCOMPARE(*plugins(Setting::Control::PluginList).describe({Setting::favoritesHex({gain})}),
                 "ID DigiGainAS01");
    }

    void knowsEverySetting()
    {
        TestStudio studio;
        const SettingsMap map = SettingsMap::bundled(studio.mac);
        // Without a lower bound, an empty map would pass the loop below with nothing checked.
        QVERIFY(map.settings.size() >= 200);
        for (const Setting &setting : map.settings) {
            if (!setting.isMergeable()) continue;
            QVERIFY2(setting.isKnown(setting.factory), qPrintable(setting.label));
            // Numbers must be readable as such, while the other controls must find words for their
            // factory value.
            const bool number = setting.control == Setting::Control::Number ||
                                setting.control == Setting::Control::Numbers;
            QVERIFY2(number ? setting.number(setting.factory.first()).has_value()
                            : setting.describe(setting.factory).has_value(),
                     qPrintable(setting.label));
            QVERIFY2(setting.isWithinLimits(setting.factory), qPrintable(setting.label));
        }
        QVERIFY(map.wasChecked("2024.6.1"));
        QVERIFY(!map.wasChecked("2023.6"));
    }
};

QTEST_GUILESS_MAIN(SettingTest)
#include "SettingTest.moc"
