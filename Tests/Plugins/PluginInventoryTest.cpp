/*
 * Checks the scan that turns plug-in folders, the Pro Tools cache and the Waves folders into one
 * inventory of a rig. Most tests fill a fake studio, run the scan with fixed rig details and
 * compare what comes back, partly as one text line per plug-in. Others call the folder search and
 * the cache reader directly, to pin down which bundles count and how damaged or odd texts are
 * read. Several state what the scan must not do: fail on a missing folder, hide an unreadable one,
 * or get stuck on what other programs leave behind.
 */
#include "KestovanKit/Plugins/PluginInventory.h"
#include "Fixtures/TestStudio.h"
#include "KestovanKit/Plugins/CacheEntry.h"
#include "Studio/Samples/PluginSamples.h"
#include "Studio/Samples/WavesSamples.h"

#include <sys/stat.h>

using namespace PluginSamples;

class PluginInventoryTest : public QObject {
    Q_OBJECT

    const PluginInventory::Paths paths;

    RigInventory scan(TestStudio &studio) const
    {
        return PluginInventory::read(studio.mac, "7E", "Studio A", paths, "2025.6");
    }

    // Notes are added just for what stands out, so a plain plug-in has four parts. An unknown
    // maker prints as a dash.
    static QString line(const RigPlugin &plugin)
    {
        QStringList parts{plugin.name, plugin.manufacturer.value_or("-"), plugin.versionLabel(),
                          plugin.file};
        if (plugin.unused) parts << "unused";
        // Compared with false outright: the expected list shows no cache note for bundles in
        // Unused or in the Waves folders.
        if (plugin.inCache == false) parts << "not in cache";
        if (plugin.intelOnly()) parts << "Intel";
        if (plugin.wavesFolder) parts << *plugin.wavesFolder;
        if (plugin.otherVersions) parts << "also " + plugin.otherVersions->join(u' ');
        return parts.join(" | ");
    }

private Q_SLOTS:
    void findsEveryPlugin()
    {
        TestStudio studio;
        installPlugins(studio);
        studio.system.version = "15.3";
        const RigInventory rig = scan(studio);
        QStringList lines;
        for (const RigPlugin &plugin : rig.plugins)
            lines << line(plugin);
        // Sorted by name with numbers read as numbers, so Northlight EQ 2 precedes EQ 10. Amber EQ
        // is installed in two Waves folders but makes one line, with the older version after
        // "also". A bundle without a readable version shows a question mark.
        const QStringList expected{
            "Amber EQ | Waves | 15.0.30 | AmberEQ.bundle | V15 | also 14.12",
            "Channel Strip | Avid | 24.10.0 | Channel Strip.aaxplugin",
            "Click II | Avid | 24.10.0 | Click II.aaxplugin",
            "Fennel Echo | Fennel DSP | 0.9.8 (412) | Fennel Echo.aaxplugin | unused",
            "Fennel Gate | Fennel DSP | 1.0.7 | Fennel DSP/Fennel Gate.aaxplugin",
            "Fennel Tape | Fennel DSP | 1.2.0 | Fennel DSP/Fennel Tape.aaxplugin",
            "Glass & Room | Waves | 15.2 | GlassRoom.bundle | V15",
            "Half Installed | - | ? | Half Installed.aaxplugin | not in cache",
            "Harbour Keys | Harbour Instruments | 5.0.2 | Harbour Keys.aaxplugin",
            "Larkfield Width | Larkfield Sound | 1.3.0 | Larkfield Width.aaxplugin | not in cache",
            "Northlight Chorus | Northlight Audio | 1.1 | Northlight Chorus.aaxplugin | unused | "
            "Intel",
            "Northlight EQ 2 | Northlight Audio | 2.4.1 | Northlight EQ 2.aaxplugin",
            "Northlight EQ 10 | Northlight Audio | 10.0.3 | Northlight EQ 10.aaxplugin",
            "Northlight Peak | Northlight Audio | 1.9 | Northlight Peak.aaxplugin",
            "Northlight Room | Northlight Audio | 3.1.0 | Northlight Room.aaxplugin",
            "Old Flange | Waves | 14.12 | OldFlange.bundle | V14",
            "Time Adjuster | Avid | 24.10.0 | Time Adjuster.aaxplugin",
            "UAD Opto Leveler | Universal Audio | 11.4.0 | UAD Opto Leveler.aaxplugin",
            "UAD Plate Room | Universal Audio | 11.4.0 | UAD Plate Room.aaxplugin",
            "UAD Tape Deck | Universal Audio | 11.4.0 | UAD Tape Deck.aaxplugin",
            "UADx Opto Leveler | Universal Audio (UADx) | 1.6.2 | uaudio_opto_leveler.aaxplugin | "
            "not in cache",
            "UADx Velvet Strings | Universal Audio (UADx) | 1.6.2 | "
            "uaudio_velvet_strings.aaxplugin | not in cache",
            "Velvet Comp | Waves | 15.0.30 | VelvetComp.bundle | V15",
            "WaveShell1-AAX 15.0 | Waves | 15.0.30 | WaveShell1-AAX 15.0.aaxplugin",
        };
        QCOMPARE(lines, expected);
        // The two Waves codes each bring an AudioSuite twin with every byte of the code lowered by
        // one, such as OqEA and NpD@.
        QCOMPARE(rig.plugin("waves:AmberEQ")->ids,
                 (QStringList{"VWskEbmANpD@", "VWskEbmAOqEA", "VWskEbmATpD@", "VWskEbmAUqEA"}));
        QCOMPARE(rig.plugin("aax:com.avid.clickii")->ids, QStringList{"igiD2klCaklC"});
        // The system reported 15.3; the inventory fills it up to three parts.
        QCOMPARE(rig.macOS, "15.3.0");
        // Scanning an unchanged studio again must encode to the same result, so the order may not
        // depend on how folders happen to be listed.
        QCOMPARE(encode(scan(studio)), encode(rig));
    }

    void refusesToLeaveOutWhatCantBeListed_data()
    {
        QTest::addColumn<QString>("folder");
        for (const QString &folder : {paths.plugIns, paths.plugIns + "/Fennel DSP", paths.unused,
                                      paths.cache, paths.waves, paths.waves + "/Plug-Ins V15"})
            QTest::newRow(qPrintable(folder)) << folder;
    }
    void refusesToLeaveOutWhatCantBeListed()
    {
        QFETCH(QString, folder);
        TestStudio studio;
        installPlugins(studio);
        // A folder that exists but can't be listed must stop the scan. Going on would make its
        // plug-ins look uninstalled.
        studio.files.fail(StudioFiles::Call::List, folder, FileError::Kind::Other);
        QVERIFY(!failureOf([&] { scan(studio); }).isEmpty());
        // A folder that isn't there is different: it counts as empty and the scan succeeds.
        studio.files.remove(folder);
        QCOMPARE(failureOf([&] { scan(studio); }), QString());
    }

    void looksIntoFoldersButNotIntoPackages()
    {
        TestStudio studio;
        // Two of these count. Inner lies inside a bundle, C inside an app package, D in a hidden
        // folder, and E has its suffix in other capitals.
        for (const char *bundle :
             {"Deep/er/A.aaxplugin", "B.aaxplugin", "B.aaxplugin/Inner.aaxplugin",
              "Tool.app/C.aaxplugin", ".hidden/D.aaxplugin", "E.AAXplugin"})
            studio.files.makePath(paths.plugIns + '/' + bundle);
        studio.files.makePath(paths.waves + "/Plug-Ins V15");
        studio.files.makePath(paths.waves + "/Data");
        QCOMPARE(PluginInventory::aaxFiles(studio.files, paths.plugIns),
                 (QStringList{"B.aaxplugin", "Deep/er/A.aaxplugin"}));
        // The three fixed folders are listed even though Unused and the cache were not created
        // here. Below Plug-Ins just one level is added, Deep but not Deep/er, without bundles and
        // hidden folders. Of the Waves folders those named Plug-Ins count, so Data is left out.
        QCOMPARE(paths.watched(studio.files),
                 (QStringList{paths.plugIns, paths.unused, paths.cache, paths.plugIns + "/Deep",
                              paths.plugIns + "/E.AAXplugin", paths.plugIns + "/Tool.app",
                              paths.waves + "/Plug-Ins V15"}));
    }

    void readsCacheTexts_data()
    {
        QTest::addColumn<QByteArray>("text");
        QTest::addColumn<QString>("entry"); // bundle, name, maker, ids
        // The text may come from a temporary QByteArray that ends with the call, so it is copied
        // into the row here.
        const auto row = [](const char *name, const char *text, const char *entry) {
            QTest::newRow(name) << QByteArray(text) << QString(entry);
        };
        const QByteArray codes = "manufacturerID: ABCD (1)\nproductID:EFGH\n";
        // Spaces around a value and a number in brackets after a code are ignored. Each code is
        // reversed: ABCD, EFGH and IJKL make DCBAHGFELKJI.
        row("whole", codes + "\tfileName: X.aaxplugin \nname: X\nMfgName: M\nplugInID: IJKL (3)\n",
            "X.aaxplugin,X,M,DCBAHGFELKJI");
        // The two keys follow opposite rules: the first name that isn't empty stays, while a later
        // fileName replaces an earlier one.
        row("first name, last file", "fileName:Y\nname:\nname: One\nname: Two\nfileName: X",
            "X,One,,");
        // Without a fileName line, the bundle is taken from the text file's own name, up to
        // ".aaxplugin".
        row("no file line", "name: N", "F.aaxplugin,N,,");
        row("empty", "", "F.aaxplugin,,,");
        // An id is put together when its plugInID line is read, from the codes seen so far. Codes
        // that follow come too late for it.
        row("id before its codes", "plugInID: IJKL\n" + codes, "F.aaxplugin,,,");
        // EFG has three letters. It must wipe the earlier EFGH, or the next id would be built with
        // a product code that no longer applies.
        row("short code clears", codes + "productID: EFG (2)\nplugInID: IJKL\n", "F.aaxplugin,,,");
        // The carriage return makes the code five bytes long, so it is no valid code and gives no
        // id.
        row("carriage return belongs to the code", codes + "plugInID: IJKL\r\n", "F.aaxplugin,,,");
        // Each line is decoded on its own: a lone 0xe9 is not valid UTF-8 and is read as Latin-1,
        // while the next line is read as UTF-8.
        row("Latin line among UTF-8", "name: Caf\xe9\nMfgName: Caf\xc3\xa9",
            "F.aaxplugin,Café,Café,");
    }
    void readsCacheTexts()
    {
        QFETCH(QByteArray, text);
        TestStudio studio;
        studio.put(paths.cache + "/F.aaxplugin_pluginrunner_1.txt", text);
        const auto entries = PluginInventory::readCache(studio.files, paths.cache);
        QCOMPARE(entries.size(), 1);
        const auto &entry = entries.first();
        QTEST(entries.firstKey() + ',' + entry.name.value_or("") + ',' +
                  entry.manufacturer.value_or("") + ',' + entry.ids.join(' '),
              "entry");
    }

    void survivesWhatOthersLeave()
    {
        TestStudio studio;
        installPlugins(studio);
        // Taken before the odd files are added; the scan afterwards must equal it. The pipe has no
        // writer, so opening it for reading in the usual way would block the scan for good.
        const auto before = scan(studio);
        ::mkfifo(qPrintable(studio.files.real(paths.cache + "/pipe.txt")), 0644);
        studio.put(paths.cache + "/huge.txt", "name: Huge");
        // Grows the file to 104,857,600 bytes, far beyond a real cache text, without writing them.
        QVERIFY(QFile::resize(studio.files.real(paths.cache + "/huge.txt"), 100 << 20));
        // The link's target is relative to its own folder, so Loop leads back to Plug-Ins. A
        // search that followed it would go round in circles.
        QFile::link(".", studio.files.real(paths.plugIns + "/Loop"));
        QCOMPARE(scan(studio), before);
    }

    void namesWavesBundles_data()
    {
        QTest::addColumn<QList<QByteArray>>("variants");
        QTest::addColumn<QString>("name");
        QTest::newRow("none") << QList<QByteArray>{} << "Base";
        // A closing width word is dropped from the name, but not when it is the whole name, as in
        // the next row.
        QTest::newRow("one") << QList<QByteArray>{"Deep Tone Stereo"} << "Deep Tone";
        QTest::newRow("one word") << QList<QByteArray>{"Stereo"} << "Stereo";
        QTest::newRow("shared") << QList<QByteArray>{"Deep Tone Mono", "Deep Tone"} << "Deep Tone";
        // The variants share just "X1", too little for a name, so the bundle's own name is used,
        // as when there are no variants.
        QTest::newRow("too little shared") << QList<QByteArray>{"X1 A", "X1 B"} << "Base";
    }
    void namesWavesBundles()
    {
        QFETCH(QList<QByteArray>, variants);
        TestStudio studio;
        QList<WavesSamples::Entry> entries;
        // Numbers the codes AB0U, AB1U and so on. They stay four characters long for up to ten
        // variants.
        for (const QByteArray &name : variants)
            entries << WavesSamples::Entry{"AB" + QByteArray::number(entries.size()) + 'U', name};
        WavesSamples::put(studio.files, "V9", {"Base", "9.0 beta", "Prod", "EQ", entries});
        const auto plugins = scan(studio).plugins;
        QCOMPARE(plugins.size(), 1);
        QTEST(plugins.first().name, "name");
        QCOMPARE(plugins.first().version, "9.0 beta");
    }

    void takesTheNewestWavesVersion()
    {
        TestStudio studio;
        // V9 and V10 are compared as numbers; as text, V9 would come out newer.
        WavesSamples::put(studio.files, "V9", {"Base", "9.1"});
        WavesSamples::put(studio.files, "V10", {"Base", "10.0"});
        // This bundle is a bare folder with no version inside, so its folder name V8 stands in
        // among the other versions, which run from newer to older.
        studio.files.makePath(paths.waves + "/Plug-Ins V8/Base.bundle");
        const RigPlugin plugin = scan(studio).plugins.first();
        QCOMPARE(plugin.wavesFolder, "V10");
        QCOMPARE(plugin.otherVersions, (QStringList{"9.1", "V8"}));
    }
};

QTEST_GUILESS_MAIN(PluginInventoryTest)
#include "PluginInventoryTest.moc"
