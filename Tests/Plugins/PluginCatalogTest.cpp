/*
 * Checks how lists of plug-in variants are put together from Pro Tools cache records, cache texts
 * and Waves bundle descriptions. Tests that need files build a fake studio, write samples below
 * the shared default paths, load them and compare the variants as short text lines of name, id and
 * width. The table tests take their cases from a slot ending in _data, which Qt Test runs before
 * the slot of the same name. The last tests hand plain values to the code that picks AudioSuite
 * variants and names categories.
 */
#include "Fixtures/TestStudio.h"
#include "KestovanKit/Plugins/AaxCache.h"
#include "KestovanKit/Plugins/PluginCategory.h"
#include "KestovanKit/Plugins/WavesCatalog.h"
#include "KestovanKit/Preferences/StemFormat.h"
#include "Studio/Samples/PluginSamples.h"
#include "Studio/Samples/WavesSamples.h"

using PluginCatalog::Variant;

class PluginCatalogTest : public QObject {
    Q_OBJECT

    const PluginInventory::Paths paths;

    static QStringList lines(const QList<Variant> &variants)
    {
        QStringList lines;
        for (const Variant &variant : variants)
            lines << variant.name + ' ' + variant.id + ' ' + variant.widthLabel() +
                         (variant.isAudioSuite ? " AS" : "");
        return lines;
    }

    // The fixed maker code and the category bits 0x3 reappear in the expected results. Four-letter
    // codes come out reversed in an id: Mkr1, Ten1 and AAAB give 1rkM1neTBAAA.
    static PluginSamples::Cached cached(const QString &name, const QByteArray &product,
                                        const QList<PluginSamples::Cached::Form> &forms)
    {
        return {name + ".aaxplugin", name, "Maker", "Mkr1", product, 0x3, forms};
    }

private Q_SLOTS:
    void listsWhatProToolsKnows()
    {
        TestStudio studio;
        putCached(studio.files,
                  cached("Plug 10", "Ten1", {{"AAAA", false, 1, 1}, {"AAAB", false, 0, 1}}));
        putCached(studio.files, cached("Plug 2", "Two2", {{"BBBB", true, 1, 1}}));
        // Gone is in the cache but gets no bundle on disk, so the first load must leave it out.
        putCached(studio.files, cached("Gone", "Gone", {{"CCCC"}}));
        studio.files.makePath(paths.plugIns + "/Plug 10.aaxplugin");
        studio.files.makePath(paths.plugIns + "/Sub/Plug 2.aaxplugin");
        // A text with two sets of codes. The first set, read backwards, makes the key
        // ksWVDCBAHGFE; the later manufacturerID ksWV reads as VWsk, which is why the maker's name
        // is looked up under VWsk.
        studio.put(paths.cache + "/extra.txt",
                   "name: Other\nmanufacturerID: VWsk\nproductID: ABCD\nplugInID: EFGH\n"
                   "plugin:\nplugInID: IJKL\nmanufacturerID: ksWV\nMfgName: Waves Ltd");
        WavesSamples::put(studio.files, "V15", {"B", "1", "Prod", "Dynamics", {{"AEqU", "Amber"}}});

        const auto catalog = PluginCatalog::load(studio.files, paths);
        // Names sort by number, so Plug 2 precedes Plug 10. Within Plug 10 the mono/stereo form
        // comes first although its id, ending in BAAA, is the greater one and it was written
        // second.
        QCOMPARE(lines(catalog.variants),
                 (QStringList{"Amber VWskdorPUqEA stereo", "Amber VWskdorPTpD@ stereo AS",
                              "Plug 2 1rkM2owTBBBB stereo AS", "Plug 10 1rkM1neTBAAA mono/stereo",
                              "Plug 10 1rkM1neTAAAA stereo"}));
        QCOMPARE(catalog.names.value("ksWVDCBAHGFE"), "Other");
        QCOMPARE(catalog.names.size(), 6);
        QCOMPARE(catalog.manufacturers.value("VWsk"), "Waves Ltd");
        QCOMPARE(catalog.manufacturers.value("1rkM"), "Maker");
        QCOMPARE(catalog.insertVariants().size() + catalog.audioSuiteVariants().size(), 5);
        // Bits 0 and 1 of the mask 0x3 set by cached() are EQ and Dynamics.
        QCOMPARE(catalog.variants.last().categoryNames(), (QStringList{"EQ", "Dynamics"}));
        QVERIFY(catalog.variants.first().entryHex());

        // Without a plug-ins folder there is nothing to check the cache against, so nothing is
        // filtered: the five variants from before plus Gone make six.
        studio.files.remove(paths.plugIns);
        QCOMPARE(PluginCatalog::load(studio.files, paths).variants.size(), 6);
    }

    void readsRecords_data()
    {
        QTest::addColumn<QByteArray>("records");
        QTest::addColumn<QString>("type");
        QTest::addColumn<QStringList>("variants");
        const auto one = [](quint32 in, quint32 out) {
            return cacheRecords(cached("Plug", "Prod", {{"AAAA", false, in, out}}));
        };
        // Damages one byte, counted from the DPICPP marker, and appends an intact mono record. A
        // reader that gives up at the damage would lose the mono one; a reader that ignores the
        // damage would also report the stereo one.
        const auto changed = [&](qsizetype at, char byte) {
            QByteArray records = one(1, 1);
            records[records.indexOf("DPICPP") + at] = byte;
            return records + one(0, 0);
        };
        const auto row = [](const char *name, const QByteArray &records, const char *type,
                            const QStringList &variants) {
            QTest::newRow(name) << records << type << variants;
        };
        const quint32 any = StemFormat::any;
        const QString stereo = "Plug 1rkMdorPAAAA stereo", mono = "Plug 1rkMdorPAAAA mono";
        row("insert", one(1, 1), "3", {stereo});
        // The type text decides between insert and AudioSuite: 3 gives an insert and 1 gives
        // AudioSuite, even though the form's own flag is false here. A width of any is accepted
        // for AudioSuite but drops an insert.
        row("AudioSuite of any width", one(any, 99), "1", {"Plug 1rkMdorPAAAA any/99 AS"});
        row("insert of any width", one(any, any), "3", {});
        row("unknown type", one(1, 1), "2", {});
        row("cut by a byte", one(1, 1).chopped(1), "3", {});
        row("no name", changed(12, 0), "3", {mono});
        // The byte at offset 12 is the length of the name; 0 and 32 are both refused.
        row("long name", changed(12, 32), "3", {mono});
        row("unprintable id", changed(44, 0x7f), "3", {mono});
        row("another second id", changed(250, 'x'), "3", {mono});
        // Writing D over D leaves the record intact. The marker put at byte 600 must be passed
        // over as part of the record, or the search would start a false record there.
        row("marker within a record", changed(0, 'D').replace(600, 6, "DPICPP"), "3",
            {stereo, mono});
    }
    void readsRecords()
    {
        QFETCH(QByteArray, records);
        QFETCH(QString, type);
        // The types are keyed by the full id, so they apply to both records that changed() builds.
        QTEST(lines(PluginCatalog::variants(records, {{"1rkMdorPAAAA", type}})), "variants");
    }

    void readsWavesDescriptions_data()
    {
        QTest::addColumn<QByteArray>("code");
        QTest::addColumn<QByteArray>("description");
        QTest::addColumn<QStringList>("variants");
        const auto row = [](const char *code, const char *description,
                            const QStringList &variants) {
            QTest::newRow(description) << QByteArray(code) << QByteArray(description) << variants;
        };
        row("AAAS", "Q &amp; A 1 to 2", {"Q & A VWskdorPSAAA mono/stereo"});
        // An AudioSuite id is the insert id with each byte of the Waves code lowered by one: S
        // becomes R and A becomes @.
        row("AAAS", "Wide 2 -&gt; 2 by Waves Audio",
            {"Wide VWskdorPSAAA stereo", "Wide VWskdorPR@@@ stereo AS"});
        // The last letter of the code sets the width. O means mono and wins over the text, whose 4
        // to 4 then stays in the name; only S takes its width from the description.
        row("AAAO", "Odd 4 to 4",
            {"Odd 4 to 4 VWskdorPOAAA mono", "Odd 4 to 4 VWskdorPN@@@ mono AS"});
        row("AAAS", "Surround 5 to 6", {"Surround VWskdorPSAAA 5.0/5.1"});
        // Entities are decoded once, so a doubly escaped sign keeps its inner entity.
        row("AAAZ", "1 &amp;gt; 2", {"1 &gt; 2 VWskdorPZAAA mono/stereo"});
        // Lowering the space by one would give 0x1f, a control character, and no AudioSuite
        // variant is expected.
        row("AA U", "Blank", {"Blank VWskdorPU AA stereo"});
        row("AAAS", "No width", {});
        row("AAAQ", "Left out 1 to 1", {});
        row("AAAO", " ", {});
    }
    void readsWavesDescriptions()
    {
        QFETCH(QByteArray, code);
        QFETCH(QByteArray, description);
        TestStudio studio;
        WavesSamples::put(studio.files, "V15", {"B", "1", "Prod", "EQ", {{code, description}}});
        QTEST(lines(WavesCatalog::variants(studio.files, paths.waves)), "variants");
    }

    void choosesAmongWavesVariants()
    {
        TestStudio studio;
        const auto put = [&](const char *version, const char *bundle, const char *category,
                             const QList<WavesSamples::Entry> &entries) {
            WavesSamples::put(studio.files, version, {bundle, "1", "Prod", category, entries});
        };
        // BBBU is in both folders and the V10 name, New, wins. Tone is stereo in both under
        // different codes, and there CCCU is kept over DDDS although V9 is the older folder.
        put("V9", "A", "EQ", {{"BBBU", "Old"}, {"CCCU", "Tone"}});
        put("V10", "A", "EQ", {{"BBBU", "New"}, {"DDDS", "Tone 2 to 2"}});
        // A bundle of this category yields its insert but no AudioSuite variant.
        put("V10", "Keys", "SWGenerators", {{"EEEU", "Keys"}});
        QCOMPARE(lines(WavesCatalog::variants(studio.files, paths.waves)),
                 (QStringList{"New VWskdorPUBBB stereo", "Keys VWskdorPUEEE stereo",
                              "Tone VWskdorPUCCC stereo", "New VWskdorPTAAA stereo AS",
                              "Tone VWskdorPTBBB stereo AS"}));
    }

    void prefersStereoForAudioSuite()
    {
        const auto variant = [](const char *name, qint64 in, qint64 out, bool audioSuite = true) {
            return Variant{name, "", audioSuite, in, out};
        };
        // One variant remains for each name. P 10 takes stereo over mono/stereo, P 2 takes the one
        // with stereo output over the wider 3/3, and Q, with no stereo output, takes the narrower.
        // R is an insert and drops out. The double spaces come from the empty ids.
        QCOMPARE(lines(PluginCatalog::preferredAudioSuite(
                     {variant("P 10", 0, 1), variant("P 10", 1, 1), variant("P 2", 3, 3),
                      variant("P 2", 0, 1), variant("Q", 3, 3), variant("Q", 2, 2),
                      variant("R", 1, 1, false)})),
                 (QStringList{"P 2  mono/stereo AS", "P 10  stereo AS", "Q  Quad AS"}));
    }

    void namesCategories()
    {
        // 0x10401 has three bits set, but 0x400 adds no name of its own beside the others; alone
        // it gives Other.
        QCOMPARE(PluginCategory::names(0x10401), (QStringList{"EQ", "MIDI Effect"}));
        QCOMPARE(PluginCategory::names(0x400), QStringList{"Other"});
        QCOMPARE(PluginCategory::order("Dynamics"), 1);
        QCOMPARE(PluginCategory::order("Other"), 13);
    }
};

// Starts the tests with a QCoreApplication, so no display is needed. The moc file has to be
// included because the Q_OBJECT class is declared in this source file.
QTEST_GUILESS_MAIN(PluginCatalogTest)
#include "PluginCatalogTest.moc"
