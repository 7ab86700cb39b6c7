/*
 * Writes plug-in bundles and the cache files that go with them. putProduct() and
 * putProductInCache() turn one Product into a Bundle and a Cached, so both sides agree on its
 * name, and putBundle() and putCached() write these as files. installUsed() and installMany() do
 * both for each product, while the unused, unknown and native plug-ins get bundles without cache
 * files. installPlugins() runs the four fixed sets and then the Waves samples.
 */
#include "Studio/Samples/PluginSamples.h"

#include "KestovanKit/Base/Bytes.h"
#include "Studio/Samples/WavesSamples.h"

#include <algorithm>

using namespace PluginSamples;

namespace {

const QString plugIns = "/Library/Application Support/Avid/Audio/Plug-Ins/";
const QString unused = "/Library/Application Support/Avid/Audio/Plug-Ins (Unused)/";
const QString components = "/Library/Audio/Plug-Ins/Components/";
const QString cache = "/Users/Shared/Pro Tools/AAXPlugInCache/";

// The table of a universal file is big-endian whatever its processors are, unlike the headers from
// thin(): 12 becomes 00 00 00 0c.
QByteArray bigEndian(quint32 value)
{
    QByteArray bytes = u32leBytes(value);
    std::reverse(bytes.begin(), bytes.end());
    return bytes;
}

// Gives a code the byte order of a little-endian number: "Digi" becomes "igiD".
QByteArray reversed(QByteArray code)
{
    std::reverse(code.begin(), code.end());
    return code;
}

QByteArray thin(Processor processor)
{
    constexpr quint32 magic = 0xfeedface, wide = 1, bundle = 8;
    // Adding 1 to the 32-bit magic gives 0xfeedfacf, the 64-bit one, whose header is four bytes
    // longer. The zeros that fill up the header also stand for its counts and flags.
    const quint32 is64 = processor == Processor::I386 ? 0 : wide;
    QByteArray header = u32leBytes(magic + is64) + u32leBytes(quint32(processor)) + u32leBytes(0) +
                        u32leBytes(bundle);
    return header.leftJustified(is64 ? 32 : 28, 0); // no load commands
}

} // namespace

// One processor gives a bare header of 28 or 32 bytes. Any other number gives a universal file,
// and an empty list one whose table has no entries.
QByteArray PluginSamples::executable(const QList<Processor> &processors)
{
    if (processors.size() == 1) return thin(processors.first());
    constexpr int alignment = 12;
    QByteArray header = bigEndian(0xcafebabe) + bigEndian(processors.size());
    QByteArray slices;
    for (const Processor processor : processors) {
        const QByteArray slice = thin(processor);
        // Must be worked out before the slice is appended. The table fills the first 4096 bytes
        // and each slice is padded to 4096, so offsets run 4096, 8192 and so on, as the alignment
        // of 2 to the power of 12 demands. The size in the entry is the unpadded one, 32 for a
        // 64-bit slice.
        const quint32 offset = (1 << alignment) + slices.size();
        header += bigEndian(quint32(processor)) + bigEndian(0) + bigEndian(offset) +
                  bigEndian(slice.size()) + bigEndian(alignment);
        slices += slice.leftJustified(1 << alignment, 0);
    }
    return header.leftJustified(1 << alignment, 0) + slices;
}

void PluginSamples::putBundle(const StudioFiles &files, const QString &path, const Bundle &bundle)
{
    // Without an identifier PkgInfo is all that gets written, and the bundle's other members are
    // ignored.
    if (bundle.identifier.isEmpty()) return files.put(path + "/Contents/PkgInfo", "TDMwPTul");
    Value::Dictionary info{
        {"CFBundleExecutable", bundle.name},      {"CFBundleIdentifier", bundle.identifier},
        {"CFBundleInfoDictionaryVersion", "6.0"}, {"CFBundleName", bundle.name},
        {"CFBundlePackageType", "TDMw"},          {"CFBundleShortVersionString", bundle.version},
        {"CFBundleVersion", bundle.build},        {"LSMinimumSystemVersion", "10.15"},
    };
    if (!bundle.copyright.isEmpty()) info.insert("NSHumanReadableCopyright", bundle.copyright);
    files.put(path + "/Contents/Info.plist", writePlist(info, bundle.form));
    // The file name has to equal CFBundleExecutable above, or the bundle would name a program that
    // isn't there.
    files.put(path + "/Contents/MacOS/" + bundle.name, executable(bundle.processors));
}

QByteArray PluginSamples::cacheText(const Cached &plugin)
{
    // Prints a code as text and as a big-endian number: "Digi" is followed by 1147758441. The code
    // must have four bytes. Each goes through quint8 first, since a signed char above 127 would
    // spill into the higher bits.
    const auto code = [](const char *key, const QByteArray &code) {
        const quint32 number = quint32(quint8(code[0])) << 24 | quint32(quint8(code[1])) << 16 |
                               quint32(quint8(code[2])) << 8 | quint8(code[3]);
        return QByteArray("\t") + key + ": " + code + " (" + QByteArray::number(number) + ")\n";
    };
    QByteArray text =
        "plugin:\n\tfileName: " + plugin.file.toUtf8() + "\n\tname: " + plugin.name.toUtf8() +
        '\n' + code("manufacturerID", plugin.makerCode) + code("productID", plugin.productCode);
    text += "\tMfgName: " + plugin.maker.toUtf8() + '\n';
    for (const Cached::Form &form : plugin.forms)
        text += code("plugInID", form.code) + "\tPlugInType: " + (form.audioSuite ? "1\n" : "3\n");
    return text;
}

// A header of 32 bytes, then 1764 bytes for each form, so form n starts at 32 + 1764 * n. The
// order is that of cacheText(), and a plug-in without forms leaves the header alone.
QByteArray PluginSamples::cacheRecords(const Cached &plugin)
{
    QByteArray records = QByteArray("AAXC").leftJustified(32, 0);
    for (const Cached::Form &form : plugin.forms) {
        // Twelve bytes, written twice: at 44, and at 250, where they end just before the stem at
        // 262. The product code in the middle tells "NEq2" and "NEqX" apart, whose forms have the
        // same codes.
        const QByteArray id =
            reversed(plugin.makerCode) + reversed(plugin.productCode) + reversed(form.code);
        // Cut to 31 bytes of UTF-8: with the length byte before it, the name then fills at most
        // the 32 bytes from 12 up to the id at 44.
        const QByteArray name = plugin.name.toUtf8().left(31);
        QByteArray record(1764, 0);
        // Overwrites as many bytes as it is given, so the record keeps its length and the later
        // positions hold.
        const auto write = [&](qsizetype at, const QByteArray &bytes) {
            record.replace(at, bytes.size(), bytes);
        };
        write(0, "DPICPP");
        write(12, char(name.size()) + name);
        write(44, id);
        write(250, id);
        write(262, u32leBytes(form.inStem));
        write(266, u32leBytes(form.outStem));
        write(438, u32leBytes(plugin.category));
        records += record;
    }
    return records;
}

void PluginSamples::putCached(const StudioFiles &files, const Cached &plugin)
{
    // The name keeps the bundle's extension, as in "Channel Strip.aaxplugin.plugincache". Both
    // files come from the same Cached, so they list the same forms.
    files.put(cache + plugin.file + "_pluginrunner.txt", cacheText(plugin));
    files.put(cache + plugin.file + ".plugincache", cacheRecords(plugin));
}

namespace {

struct Maker {
    QString name;
    QString domain; // of identifiers
    QByteArray code;
};
const Maker avid{"Avid", "com.avid", "Digi"};
const Maker northlight{"Northlight Audio", "com.northlight", "NrLt"};
const Maker fennel{"Fennel DSP", "com.fenneldsp", "FnDs"};
const Maker harbour{"Harbour Instruments", "se.harbour", "Hrbr"};
const Maker universal{"Universal Audio", "com.uaudio", "UADx"};

// One plug-in of a maker; its product code also begins the codes of its forms.
struct Product {
    // A reference, so the Maker must outlive the Product. The constants above do, and so does the
    // local one in installMany() for its turn of the loop.
    const Maker &maker;
    QString name;
    QByteArray code;
    quint32 category;
    QString version;
    // Input and output stem of each form; the AudioSuite form is added on top of these.
    QList<QPair<quint32, quint32>> widths = {{0, 0}, {0, 1}, {1, 1}};
    bool audioSuite = true;
    QString folder = {}; // "Maker/"
};

// "Northlight EQ 2" becomes "com.northlight.northlighteq2".
QString identifierOf(const Product &product)
{
    return product.maker.domain + u'.' + QString(product.name).remove(u' ').toLower();
}

void putProduct(const StudioFiles &files, const QString &folder, const Product &product,
                Bundle bundle = {})
{
    bundle.identifier = identifierOf(product);
    bundle.name = product.name;
    bundle.version = product.version;
    if (bundle.build.isEmpty()) bundle.build = product.version;
    putBundle(files, folder + product.folder + product.name + ".aaxplugin", bundle);
}

void putProductInCache(const StudioFiles &files, const Product &product)
{
    Cached cached{product.name + ".aaxplugin",
                  product.name,
                  product.maker.name,
                  product.maker.code,
                  product.code,
                  product.category,
                  {}};
    // Forms take the first three characters of the product code and count up from 'a': "ChSt"
    // gives "ChSa", "ChSb" and "ChSc". AudioSuite has 'z', which leaves room for 25 widths before
    // two codes would be equal.
    char letter = 'a';
    for (const auto &[in, out] : product.widths)
        cached.forms << Cached::Form{product.code.left(3) + letter++, false, in, out};
    if (product.audioSuite) cached.forms << Cached::Form{product.code.left(3) + 'z', true, 1, 1};
    putCached(files, cached);
}

void installUsed(const StudioFiles &files)
{
    // Products that stop at the version get the three default widths and AudioSuite, so four forms
    // in the cache. The folder of the Fennel plug-ins counts for their bundles only; their cache
    // files lie beside the others.
    const QList<Product> products{
        {avid, "Channel Strip", "ChSt", 0x3, "24.10.0"},
        {avid, "Time Adjuster", "TmAj", 0x10, "24.10.0"},
        {avid, "Click II", "Clk2", 0x2000, "24.10.0", {{0, 0}}, false},
        {northlight, "Northlight EQ 2", "NEq2", 0x1, "2.4.1"},
        {northlight, "Northlight EQ 10", "NEqX", 0x1, "10.0.3"},
        {northlight, "Northlight Room", "NRom", 0x8, "3.1.0", {{0, 0}, {1, 1}, {6, 6}}},
        {northlight, "Northlight Peak", "NPek", 0x2, "1.9"},
        {fennel, "Fennel Tape", "FTap", 0x40, "1.2.0", {{0, 0}, {1, 1}}, true, "Fennel DSP/"},
        {fennel, "Fennel Gate", "FGat", 0x2, "1.0.7", {{0, 0}, {1, 1}}, true, "Fennel DSP/"},
        {harbour, "Harbour Keys", "HKey", 0x800, "5.0.2", {{1, 1}}, false},
        {universal, "UAD Plate Room", "UPlt", 0x8, "11.4.0"},
        {universal, "UAD Tape Deck", "UTap", 0x40, "11.4.0"},
        {universal, "UAD Opto Leveler", "UOpt", 0x2, "11.4.0"},
    };
    for (const Product &product : products) {
        putProduct(files, plugIns, product);
        putProductInCache(files, product);
    }
}

void installUnused(const StudioFiles &files)
{
    // One with a build of its own and a binary plist, then one for Intel only.
    putProduct(files, unused, {fennel, "Fennel Echo", "FEch", 0x10, "0.9.8"},
               {.build = "412", .form = PlistForm::Binary});
    putProduct(files, unused, {northlight, "Northlight Chorus", "NCho", 0x20, "1.1"},
               {.processors = {Processor::X86_64}});
}

// Pro Tools hasn't loaded these yet, or couldn't.
void installUnknown(const StudioFiles &files)
{
    putBundle(files, plugIns + "Larkfield Width.aaxplugin",
              {"org.larkfield.width", "Larkfield Width", "1.3.0", "1.3.0 (88)",
               "Copyright © 2021-2024 Larkfield Sound. All rights reserved."});
    // An empty Bundle has no identifier, so putBundle() leaves just the PkgInfo.
    putBundle(files, plugIns + "Half Installed.aaxplugin", {});
}

// Universal Audio's native plug-ins bring an Audio Unit that knows their name.
void installNative(const StudioFiles &files)
{
    const QList<QPair<QString, QString>> plugins{{"uaudio_opto_leveler", "Opto Leveler"},
                                                 {"uaudio_velvet_strings", "Velvet Strings"}};
    // The plug-in's own plist has only the file name, "uaudio_opto_leveler". The readable name
    // stands in the component, and the shared file name is what links the two.
    for (const auto &[file, name] : plugins) {
        putBundle(files, plugIns + file + ".aaxplugin",
                  {"com.uaudio.native." + file, file, "1.6.2", "1.6.2"});
        const Value::Dictionary component{{"name", "Universal Audio (UADx): UADx " + name},
                                          {"type", "aufx"}};
        const Value::Dictionary info{{"CFBundleIdentifier", "com.uaudio.au." + file},
                                     {"AudioComponents", Value::List{component}}};
        files.put(components + file + ".component/Contents/Info.plist", writePlist(info));
    }
}

} // namespace

void PluginSamples::installMany(const StudioFiles &files, int count)
{
    const QStringList kinds{"Compressor", "Equaliser", "Reverb", "Delay", "Chorus", "Limiter"};
    for (int i = 0; i < count; ++i) {
        const QString number = QString::number(i % 12);
        // Makers repeat after twelve. Counting from 10 keeps their codes at four characters,
        // "Mk10" to "Mk21".
        const Maker maker{"Maker " + number, "com.maker" + number,
                          "Mk" + QByteArray::number(10 + i % 12)};
        // Three digits and a letter that moves on after 900 plug-ins: 905 gives "105B". Codes stay
        // unique, and the letter a capital, up to 23,400 plug-ins.
        const QByteArray code = QByteArray::number(100 + i % 900) + char('A' + i / 900);
        const Product product{maker, kinds[i % kinds.size()] + ' ' + QString::number(i), code, 0x2,
                              "2." + QString::number(i % 7)};
        // The running number in the name keeps the paths apart. Numbers 0, 4, 8 and so on get a
        // binary plist.
        putProduct(files, plugIns, product, {.form = i % 4 ? PlistForm::Xml : PlistForm::Binary});
        putProductInCache(files, product);
    }
}

void installPlugins(Studio &studio)
{
    installUsed(studio.files);
    installUnused(studio.files);
    installUnknown(studio.files);
    installNative(studio.files);
    WavesSamples::install(studio.files);
}
