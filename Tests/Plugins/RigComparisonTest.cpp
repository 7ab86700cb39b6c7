/*
 * Checks how the plug-ins of several rigs are lined up in rows and judged, either against a
 * reference rig or against each other. Small builders turn short state texts into plug-ins and
 * rigs; a comparison made from these gives rows with a cell and a list of issues per rig, which
 * the tests flatten to text. On top of that come sorting by a stored key, the printed report and
 * the search for plug-ins that a profile uses but a rig lacks.
 */
#include "KestovanKit/Plugins/RigComparison.h"
#include "Fixtures/TestStudio.h"

using SortKey = RigComparison::SortKey;
using Column = SortKey::Column;

// "1.0", "1.0 Unused", or empty for none.
static std::optional<RigPlugin> plugin(const QString &key, const QString &state)
{
    // No plug-in at all differs from a question mark, which gives a plug-in without a version.
    if (state.isEmpty()) return {};
    const QString version = state.section(' ', 0, 0);
    return RigPlugin{.key = key,
                     .name = key,
                     .version = version == "?" ? std::nullopt : std::optional(version),
                     .file = key,
                     .unused = state.endsWith("Unused")};
}

// The map hands out its keys in order, so plug-ins are added sorted by key. Tests that need a
// duplicate key or a set position append to the list afterwards.
static RigInventory rig(const QString &id, const QMap<QString, QString> &plugins)
{
    RigInventory rig{.id = id, .name = "Studio " + id, .macOS = "14.5.0"};
    for (auto it = plugins.begin(); it != plugins.end(); ++it)
        if (const auto one = plugin(it.key(), *it)) rig.plugins << *one;
    return rig;
}

static QString labels(const RigComparison::Row &row, const QString &rig)
{
    QStringList labels;
    for (const auto &issue : row.issues.value(rig))
        labels << issue.label();
    return labels.join(", ");
}

static QString names(const QList<RigComparison::Row> &rows)
{
    QStringList names;
    for (const auto &row : rows)
        names << row.name;
    return names.join(' ');
}

class RigComparisonTest : public QObject {
    Q_OBJECT
private Q_SLOTS:
    void judgesEachRig_data()
    {
        QTest::addColumn<QStringList>("states");    // on A, B and C
        QTest::addColumn<QString>("withReference"); // what B gets when A is the reference
        QTest::addColumn<QString>("without");
        const auto row = [](const QStringList &states, const char *with, const char *without) {
            QTest::newRow(qPrintable(states.join('|'))) << states << with << without;
        };
        row({"1", "1", "1"}, "", "");
        row({"1", "", "1"}, "missing", "missing");
        // A has it in Unused, so against A nothing is missing on B. Without a reference, C has it
        // in use and B lacks it.
        row({"1 Unused", "", "1"}, "", "missing");
        row({"", "", "1"}, "", "missing");
        row({"1", "1 Unused", ""}, "in Unused", "in Unused");
        row({"1 Unused", "1 Unused", ""}, "", "");
        row({"1 Unused", "1", ""}, "not on the reference", "");
        row({"", "1", ""}, "not on the reference", "");
        row({"", "1 Unused", ""}, "", "");
        row({"2.3", "2.1", ""}, "older (2.1, reference 2.3)", "versions differ");
        // Compared part by part as numbers: 10 is greater than 3, although "2.10" sorts before
        // "2.3" as text.
        row({"2.3", "2.10", ""}, "newer (2.10, reference 2.3)", "versions differ");
        // Against a reference a missing part counts as zero, so these are equal. Without one, any
        // difference in the text is reported.
        row({"1.0", "1.0.0", ""}, "", "versions differ");
        // An unknown version is neither older, newer nor different.
        row({"1", "?", "1"}, "", "");
        // Both issues are reported, but their order depends on whether there is a reference.
        row({"2", "1 Unused", ""}, "in Unused, older (1, reference 2)",
            "versions differ, in Unused");
        row({"1 Unused", "2", ""}, "not on the reference, newer (2, reference 1)",
            "versions differ");
    }
    void judgesEachRig()
    {
        QFETCH(QStringList, states);
        QFETCH(QString, withReference);
        QFETCH(QString, without);
        const QList<RigInventory> rigs{rig("A", {{"x", states[0]}}), rig("B", {{"x", states[1]}}),
                                       rig("C", {{"x", states[2]}})};
        const RigComparison with(rigs, "A");
        QCOMPARE(labels(with.rows().first(), "B"), withReference);
        // The reference is not measured against itself, whatever the other rigs have.
        QCOMPARE(labels(with.rows().first(), "A"), "");
        // An id that matches no rig falls back to comparing the rigs with each other.
        const RigComparison among(rigs, "no such rig");
        QVERIFY(!among.reference());
        QCOMPARE(labels(among.rows().first(), "B"), without);
    }

    void findsWhatARigCantRun()
    {
        RigInventory intel = rig("A", {{"x", "1"}});
        intel.plugins[0].archs = QStringList{"x86_64"};
        intel.plugins[0].inCache = false;
        // These issues concern the rig alone, so even the reference gets them.
        QCOMPARE(labels(RigComparison({intel}, "A").rows()[0], "A"),
                 "Intel only, not scanned by Pro Tools");
        // On an Intel Mac an Intel plug-in runs as it should, so just the cache issue is left.
        intel.appleSilicon = false;
        QCOMPARE(labels(RigComparison({intel}, {}).rows()[0], "A"), "not scanned by Pro Tools");
        intel.appleSilicon = true;
        // Being Intel only doesn't matter while the plug-in is in Unused, so no difference
        // remains.
        intel.plugins[0].unused = true;
        intel.plugins[0].inCache = {};
        QVERIFY(RigComparison({intel}, {}).differences().isEmpty());
    }

    void linesUpRigs()
    {
        RigInventory a = rig("A", {{"Plug 10", "1"}, {"plug 2", "1"}}),
                     b = rig("B", {{"Zed", "2"}});
        a.plugins << *plugin("plug 2", "9"); // listed twice: the first counts
        b.plugins << *plugin("one", "1") << *plugin("two", "1");
        // After the builder, Zed is at index 0 and the two appended ones follow. Sharing the name
        // Same, they are ordered by their keys, one before two.
        b.plugins[1].name = b.plugins[2].name = "Same";
        const RigComparison comparison({a, b}, {});
        QStringList keys;
        for (const auto &row : comparison.rows())
            keys << row.key;
        QCOMPARE(keys, QStringList({"plug 2", "Plug 10", "one", "two", "Zed"}));
        QCOMPARE(comparison.rows()[0].cells["A"].version, "1");
        // A rig without the plug-in has no cell in the row at all, rather than an empty one.
        QCOMPARE(comparison.rows()[0].cells.keys(), QStringList{"A"});
        QCOMPARE(comparison.rows()[4].cells.keys(), QStringList{"B"});
    }

    void sorts()
    {
        RigInventory a =
            rig("A", {{"a", "2"}, {"b", "?"}, {"c", "1"}, {"d", "3 Unused"}, {"f", "2"}});
        RigInventory b = rig(
            "B", {{"a", "2"}, {"b", "?"}, {"c", "1"}, {"d", "3 Unused"}, {"e", "1"}, {"f", "1"}});
        // Turns true into kind 1 for c and false into kind 0 for the rest. Kinds and makers are
        // set on b alone, which is passed first to the comparison.
        for (RigPlugin &plugin : b.plugins)
            plugin.kind = RigPlugin::Kind(plugin.name == "c");
        const QMap<QString, QString> makers{
            {"a", "Zynaptiq"}, {"c", "avid"}, {"d", "Avid"}, {"f", "Zynaptiq"}};
        for (RigPlugin &plugin : b.plugins)
            if (makers.contains(plugin.name)) plugin.manufacturer = makers[plugin.name];
        const RigComparison comparison({b, a}, {});
        const auto sorted = [&](const QString &by, bool ascending) {
            return names(
                RigComparison::sorted(comparison.rows(), SortKey::fromStored(by), ascending));
        };
        QCOMPARE(sorted("name", false), "f e d c b a");
        // The capital M makes this an unknown key, which falls back to sorting by name.
        QCOMPARE(sorted("Manufacturer", true), "a b c d e f");
        QCOMPARE(sorted("manufacturer", true), "d c a f b e");
        // Descending turns the makers round, but a still precedes f under the same maker, and b
        // and e, without a maker, stay last.
        QCOMPARE(sorted("manufacturer", false), "a f c d b e");
        QCOMPARE(sorted("type", true), "a b d e f c");
        QCOMPARE(sorted("type", false), "c a b d e f");
        // "b" has no version to compare: where it lands among those in use is open.
        QCOMPARE(sorted("rig:A", true).remove("b").simplified(), "e d f c a");
        // The exact reverse of ascending, where e, missing on A, comes first, then d in Unused,
        // then f, whose versions differ between the rigs, and then c with 1 before a with 2.
        QCOMPARE(sorted("rig:A", false).remove("b").simplified(), "a c f d e");
        // A stored key must read back unchanged, even when the rig's id contains the colon that
        // separates it from the word rig, or is empty.
        for (const SortKey &key :
             {SortKey{}, SortKey{Column::Type}, SortKey{Column::Rig, "x:y"}, SortKey{Column::Rig}})
            QCOMPARE(SortKey::fromStored(key.stored()), key);
    }

    void writesAReport()
    {
        TestStudio studio;
        // Verb is in Unused on the reference and missing on B. That is no difference, so it is
        // absent from the report, though it counts among A's two plug-ins.
        RigInventory a = rig("A", {{"Comp", "2.3"}, {"Verb", "1 Unused"}}),
                     b = rig("B", {{"Comp", "2.1"}});
        a.updated = b.updated = studio.clock.now().addDays(-1);
        a.proTools = "2024.10";
        a.plugins[0].manufacturer = "Avid";
        const QLocale locale = studio.system.locale();
        // Times are printed in the studio's own time zone and in the form of the given locale. B
        // has no Pro Tools version and shows a question mark.
        QCOMPARE(
            RigComparison({a, b}, "A").report(studio.clock, locale),
            "Plug-in differences - Mar 14, 2025 at 10:26 AM\n"
            "  Studio A (reference): Pro Tools 2024.10, macOS 14.5.0, 2 plug-ins, updated Mar 13, "
            "2025 at 10:26 AM\n"
            "  Studio B: Pro Tools ?, macOS 14.5.0, 1 plug-ins, updated Mar 13, 2025 at 10:26 AM\n"
            "\n"
            "Comp - Avid\n"
            "    Studio A: 2.3\n"
            "    Studio B: 2.1 - older (2.1, reference 2.3)\n");
        // The locale changes the dates but not the words, which stay English.
        QVERIFY(RigComparison({a}, {})
                    .report(studio.clock, QLocale::German)
                    .endsWith("13. März 2025, 10:26\n\nNo differences.\n"));
    }

    void findsPluginsThatAProfileMisses()
    {
        RigInventory a = rig("A", {{"x", "1"}, {"y", "1 Unused"}, {"z", "1"}});
        a.plugins[0].ids = QStringList{"id1", "id2"};
        a.plugins[1].ids = QStringList{"id3"};
        // The rig has id2 through x. id3 belongs to y, which is in Unused and so counts as
        // missing.
        const QMap<QString, QString> used{
            {"id2", "Here"}, {"id3", "beta"}, {"id4", "Gone"}, {"id5", "Gone"}};
        // One list per profile, ordered by name and not by id. Gone appears twice because two ids
        // carry that name.
        QCOMPARE(RigComparison::missingProfilePlugins({used, {{"id1", "Here"}}}, a),
                 QList<QStringList>({{"Gone", "Gone", "beta"}, {}}));
        // No plug-in of this rig has known ids, so nothing can be called missing and the list
        // stays empty.
        QCOMPARE(RigComparison::missingProfilePlugins({used}, rig("B", {{"x", "1"}})),
                 QList<QStringList>{{}});
    }
};

QTEST_GUILESS_MAIN(RigComparisonTest)
#include "RigComparisonTest.moc"
