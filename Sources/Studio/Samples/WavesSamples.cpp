/*
 * Writes sample Waves bundles, each with a page table, a category flag and a list of hidden
 * components, and a shell bundle that lies apart from them. install() calls put() for each plug-in
 * bundle, and put() takes the page table's XML from pageTable(). The version's folder is part of
 * the path, so a bundle of one name can lie in several versions side by side.
 */
#include "Studio/Samples/WavesSamples.h"

#include "Studio/Samples/PluginSamples.h"

QByteArray WavesSamples::pageTable(const QByteArray &product, const QList<Entry> &entries)
{
    QByteArray text = "<?xml version=\"1.0\" encoding=\"UTF-8\"?>\n<PageTables vers=\"7.0.0\">\n";
    // Code and description go in unescaped, so a description must come as XML already, with its
    // ampersands and angle brackets as entities.
    for (const Entry &entry : entries)
        text += "  <Plugin manID='ksWV' prodID='" + product + "' plugID='" + entry.code +
                "'>\n    <Desc>" + entry.description + "</Desc>\n  </Plugin>\n";
    return text + "</PageTables>\n";
}

void WavesSamples::put(const StudioFiles &files, const QString &version, const Bundle &bundle)
{
    const QString path = "/Applications/Waves/Plug-Ins " + version + u'/' + bundle.name + ".bundle";
    PluginSamples::putBundle(
        files, path, {"com.waves." + bundle.name, bundle.name, bundle.version, bundle.version});
    const QString resources = path + "/Contents/Resources/";
    files.put(resources + "PageTable/3950.xml", pageTable(bundle.product, bundle.entries));
    files.put(resources + "DAEFlags/flags.xml",
              "<Flags><Flag>ePlugInCategory_" + bundle.category + "</Flag></Flags>\n");
    QByteArray process = "<Process>\n";
    // A hidden code still stands in the page table: VelvetComp has VCxU in both. Without hidden
    // codes the file holds an empty Process element.
    for (const QByteArray &code : bundle.hidden)
        process += "  <SubComponentType kind=\"shell\">\n    '" + code + "'</SubComponentType>\n";
    files.put(resources + "ProcessXML/process.xml", process + "</Process>\n");
}

void WavesSamples::install(const StudioFiles &files)
{
    const Bundle amber{
        "AmberEQ",
        "15.0.30",
        "AmbE",
        "EQ",
        {{"AEqO", "Amber EQ Mono by Waves Audio"}, {"AEqU", "Amber EQ Stereo by Waves Audio"}}};
    put(files, "V15", amber);
    put(files, "V15",
        {"VelvetComp",
         "15.0.30",
         "VlvC",
         "Dynamics",
         {{"VCmO", "Velvet Comp"},
          {"VCmU", "Velvet Comp"},
          {"VCsS", "Velvet Comp 1 to 2"},
          {"VCxU", "Velvet Comp Sidechain"}},
         {"VCxU"}});
    put(files, "V15",
        {"GlassRoom",
         "15.2",
         "GlsR",
         "Reverb",
         {{"GRmS", "Glass &amp; Room 2 -&gt; 2"}, {"GRmT", "Glass &amp; Room 5 -&gt; 5"}}});
    // Only the version differs, so V14 and V15 hold AmberEQ with the same product and plug-in
    // codes.
    Bundle older = amber;
    older.version = "14.12";
    put(files, "V14", older);
    put(files, "V14", {"OldFlange", "14.12", "OldF", "Modulation", {{"OFlU", "Old Flange"}}});

    const QString shell = "WaveShell1-AAX 15.0.aaxplugin";
    PluginSamples::putBundle(
        files, "/Library/Application Support/Avid/Audio/Plug-Ins/" + shell,
        {"com.WavesAudio.WaveShell1_AAX_15_0", "WaveShell1-AAX 15.0", "15.0.30", "15.0.30"});
    // Named after the shell's whole file name, extension included.
    files.put("/Users/Shared/Pro Tools/AAXPlugInCache/" + shell + ".ignore", {});
}
