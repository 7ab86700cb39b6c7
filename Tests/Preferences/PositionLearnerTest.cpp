/*
 * Checks how the place of a setting within a field is found by comparing a Prefs file from before
 * a change with one from after it. Each row gives the wanted values and the eight option bytes
 * afterwards, and lists the places that may be learned as label and offset. A place counts only if
 * it went from a known value to the wanted one and nothing else could explain it; in doubt,
 * nothing is learned.
 */
#include "KestovanKit/Preferences/PositionLearner.h"
#include "Fixtures/TestStudio.h"
#include "Studio/Samples/BlockFile.h"

using namespace BlockFile;

class PositionLearnerTest : public QObject {
    Q_OBJECT

    static PrefsFile prefs(const QByteArray &options, const QStringList &names, quint16 layout = 1)
    {
        // The names come before the options, so a further name moves the options within the block
        // while offsets within the field stay the same.
        static const auto schema = BlockSchema::fromJson(R"({"blocks": {"2103": [
            {"name": "names", "list": [{"name": "name", "text": true}]}, {"name": "options", "bytes": 8}]}})");
        QList<QByteArray> texts;
        for (const QString &name : names)
            texts += text(name);
        return PrefsFile(
            preferences({{1, 0x2050, "unknown"}, {layout, 0x2103, list(texts) + options}}), schema);
    }
    static PositionLearner::Wanted wanted(const QString &label, const QString &hex,
                                          const QString &other)
    {
        // The map's idea of the place is byte 7, so an answer such as 1 or 2 can only come from
        // the comparison.
        Setting setting{.label = label, .spans = {{"2103#0", "2103/options", 7, 1}}};
        setting.values = {{"wanted", {hex}}, {"other", {other}}};
        return {setting, {hex}};
    }

private Q_SLOTS:
    void learnsOnlyWhatIsBeyondDoubt_data()
    {
        QTest::addColumn<QList<PositionLearner::Wanted>>("wanted");
        QTest::addColumn<QByteArray>("after");
        QTest::addColumn<QString>("places");
        const auto row = [](const char *name, const QList<PositionLearner::Wanted> &wanted,
                            const char *after, const QString &places) {
            QTest::newRow(name) << wanted << QByteArray::fromHex(after) << places;
        };
        const auto a = wanted("A", "01", "00"), b = wanted("B", "05", "02"),
                   wide = wanted("W", "0100", "0000");
        // Before, the bytes are 00 00 02 00 and four more zeros. Byte 1 goes from 00 to 01, as A
        // wants, and byte 2 from 02 to 05, as B wants.
        row("each its own", {a, b}, "0001 0500 0000 0000", "A 1 B 2");
        row("unchanged", {a, b}, "0000 0200 0000 0000", "");
        row("two places", {a}, "0001 0201 0000 0000", "");
        // Byte 6 changes just as A would, but bytes 6 and 7 are passed to learn as taken. In the
        // next row byte 1 changes too, and being free it wins.
        row("another's place", {a}, "0000 0200 0000 0100", "");
        row("but for another's", {a}, "0001 0200 0000 0100", "A 1");
        // Byte 4 going from 00 to 01 suits A, and bytes 4 and 5 going from 0000 to 0100 suit W, so
        // neither gets it.
        row("wanted by two", {a, wide}, "0000 0200 0100 0000", "");
        // Byte 1 now holds the wanted 01 but was 00 before, and C's only other value is 07.
        row("never held its value", {wanted("C", "01", "07")}, "0001 0200 0000 0000", "");
        row("whole words", {wanted("N", "0000", "0200")}, "0000 0000 0000 0000", "N 2");
    }
    void learnsOnlyWhatIsBeyondDoubt()
    {
        QFETCH(QList<PositionLearner::Wanted>, wanted);
        QFETCH(QByteArray, after);
        QFETCH(QString, places);
        const auto before = prefs(QByteArray::fromHex("0000 0200 0000 0000"), {"a"});
        // The block has grown meanwhile; the field is the same.
        const auto learned = PositionLearner::learn(wanted, before, prefs(after, {"a", "longer"}),
                                                    {{"2103#0", "2103/options", 6, 2}});
        QStringList found;
        for (auto it = learned.begin(); it != learned.end(); ++it) {
            QCOMPARE(it->block + ' ' + it->field, "2103#0 2103/options");
            found << it.key() << QString::number(it->at);
        }
        QCOMPARE(found.join(' '), places);
        // With another layout in the later file, offsets can't be compared, whatever the bytes
        // say.
        QVERIFY(PositionLearner::learn(wanted, before, prefs(after, {"a"}, 2), {}).isEmpty());
    }
};

QTEST_GUILESS_MAIN(PositionLearnerTest)
#include "PositionLearnerTest.moc"
