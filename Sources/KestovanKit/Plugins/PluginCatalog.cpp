/*
 * Builds the catalog from Pro Tools' cache folder and the Waves folder. The cache's text files
 * come first and give names, makers and types by id; the record files then give variants with the
 * help of those types, and the Waves variants follow. At the end repeated variants are dropped and
 * the rest sorted. `preferredAudioSuite` works apart from that, on a list it is given.
 */
#include "KestovanKit/Plugins/PluginCatalog.h"

#include "KestovanKit/Base/Readable.h"
#include "KestovanKit/Base/TextRules.h"
#include "KestovanKit/Plugins/AaxCache.h"
#include "KestovanKit/Plugins/PluginCategory.h"
#include "KestovanKit/Plugins/WavesCatalog.h"
#include "KestovanKit/Preferences/StemFormat.h"

#include <QSet>

using namespace PluginCatalog;

QStringList Variant::categoryNames() const
{
    return PluginCategory::names(category);
}

QString Variant::widthLabel() const
{
    // A stem code that the table doesn't have is shown as its number, so a variant always gets a
    // label.
    const auto label = [](qint64 stem) {
        if (stem == StemFormat::any) return QStringLiteral("any");
        const auto &formats = StemFormat::table();
        return formats.contains(stem) ? formats[stem].name : QString::number(stem);
    };
    return inStem == outStem ? label(inStem) : label(inStem) + u'/' + label(outStem);
}

// An AudioSuite entry is made from the id alone; an insert also needs the name and both widths.
std::optional<QString> Variant::entryHex() const
{
    return isAudioSuite ? PluginEntry::audioSuite(id)
                        : PluginEntry::insert(name, id, inStem, outStem);
}

static QList<Variant> ofKind(const QList<Variant> &variants, bool audioSuite)
{
    QList<Variant> found;
    for (const Variant &variant : variants)
        if (variant.isAudioSuite == audioSuite) found << variant;
    return found;
}

QList<Variant> Catalog::insertVariants() const
{
    return ofKind(variants, false);
}

QList<Variant> Catalog::audioSuiteVariants() const
{
    return ofKind(variants, true);
}

namespace {

// The text files of the cache, read into names, makers and types.
class TextReader {
public:
    explicit TextReader(Catalog &catalog) : m_catalog(catalog) {}

    void read(const FileOps &files, const QString &path)
    {
        // The files share one reader. Without this reset a file that doesn't begin with a "plugin"
        // line would take over the last block of the file before.
        m_block = {};
        cacheLines(files, path, [this](QStringView key, QStringView value) { take(key, value); });
    }

    QMap<QString, QString> types; // by id

private:
    // What the current block has said so far. The id is there only once a plug-in code has
    // followed name, maker and product.
    struct Block {
        std::optional<QString> name, maker, product, id;
    };

    // The order of lines counts: a type before its id, or a maker's name before the maker's code,
    // is passed over. A "plugin" line forgets everything collected before it.
    void take(QStringView key, QStringView value)
    {
        if (key == u"plugin")
            m_block = {};
        else if (key == u"name")
            m_block.name = value.toString();
        else if (key == u"manufacturerID")
            m_block.maker = fourCharacterCode(value);
        else if (key == u"productID")
            m_block.product = fourCharacterCode(value);
        else if (key == u"plugInID")
            takeId(fourCharacterCode(value));
        else if (key == u"PlugInType" && m_block.id)
            types.insert(*m_block.id, value.toString());
        else if (key == u"MfgName" && m_block.maker && !value.isEmpty())
            m_catalog.manufacturers.insert(pluginId(*m_block.maker, {}, {}), value.toString());
    }
    void takeId(const std::optional<QString> &code)
    {
        // A block can hold several plug-in codes. Each complete one replaces the id, so a type
        // line belongs to the id set last before it.
        if (!code || !m_block.name || !m_block.maker || !m_block.product) return;
        m_block.id = pluginId(*m_block.maker, *m_block.product, *code);
        m_catalog.names.insert(*m_block.id, *m_block.name);
    }

    Catalog &m_catalog;
    Block m_block;
};

// The cache's files without those of bundles that are no longer installed.
QStringList cacheFiles(const FileOps &files, const PluginInventory::Paths &paths)
{
    const QString extension = ".aaxplugin";
    QStringList names = Readable::names(files, paths.cache, FileOps::Hidden::Show);
    // Without a plug-ins folder there is nothing to compare with, so all names stay.
    if (!files.target(paths.plugIns)) return names;
    QSet<QString> installed;
    try {
        // No list for closed folders is passed, so a single closed subfolder throws too. An
        // incomplete set would drop the cache of plug-ins that are still installed.
        for (const QString &file : PluginInventory::aaxFiles(files, paths.plugIns))
            installed.insert(textKey(lastComponent(file)));
    } catch (const FileError &) {
        return names; // who knows what is installed
    }
    // The bundle's name is the part up to the end of ".aaxplugin": "Comp.aaxplugin.txt" stays only
    // if "Comp.aaxplugin" is installed. Names without that extension belong to no bundle and stay.
    names.removeIf([&](const QString &name) {
        const qsizetype at = name.indexOf(extension);
        return at >= 0 && !installed.contains(textKey(name.left(at + extension.size())));
    });
    return names;
}

// The flag is part of the key because one id can be both an insert and an AudioSuite plug-in. The
// first one stays, so the cache wins over Waves.
QList<Variant> firstOfEachId(const QList<Variant> &variants)
{
    QSet<std::pair<QString, bool>> seen;
    QList<Variant> kept;
    for (const Variant &variant : variants) {
        const std::pair key(variant.id, variant.isAudioSuite);
        if (seen.contains(key)) continue;
        seen.insert(key);
        kept << variant;
    }
    return kept;
}

// Variants of one name go by input width. Any that still tie keep the order they were loaded in,
// as the sort is stable.
bool before(const Variant &a, const Variant &b)
{
    if (const int order = finderCompare(a.name, b.name)) return order < 0;
    return sameText(a.name, b.name) && a.inStem < b.inStem;
}

} // namespace

Catalog PluginCatalog::load(const FileOps &files, const PluginInventory::Paths &paths)
{
    constexpr qint64 largestFile = 64 << 20;
    Catalog catalog;
    TextReader texts(catalog);
    const QStringList names = cacheFiles(files, paths);
    // All text files must be read before the first record file, since the variants look up their
    // types there.
    for (const QString &name : names)
        if (pathExtension(name) == u"txt") texts.read(files, paths.cache + u'/' + name);
    for (const QString &name : names)
        if (pathExtension(name) == u"plugincache")
            if (const auto records = Readable::file(files, paths.cache + u'/' + name, largestFile))
                catalog.variants << PluginCatalog::variants(*records, texts.types);
    for (const Variant &variant : WavesCatalog::variants(files, paths.waves)) {
        // A name that the cache gave stays; the Waves one only fills a gap.
        if (!catalog.names.contains(variant.id)) catalog.names.insert(variant.id, variant.name);
        catalog.variants << variant;
    }
    // This must come before the sort: which duplicate is kept depends on the order of loading.
    catalog.variants = firstOfEachId(catalog.variants);
    tolerantStableSort(catalog.variants, before);
    return catalog;
}

QList<Variant> PluginCatalog::preferredAudioSuite(const QList<Variant> &variants)
{
    // The lowest rank wins: 1/1 has 0, any other with input 0 has 1, the rest 2. Of the ranks 2,
    // 1, 1 the second variant is kept, because an equal rank doesn't replace it.
    const auto rank = [](const Variant &variant) {
        if (variant.inStem == 1 && variant.outStem == 1) return 0;
        return variant.inStem == 0 ? 1 : 2;
    };
    QMap<QString, Variant> best; // by name
    for (const Variant &variant : ofKind(variants, true)) {
        const auto chosen = best.find(textKey(variant.name));
        if (chosen == best.end())
            best.insert(textKey(variant.name), variant);
        else if (rank(variant) < rank(*chosen))
            *chosen = variant;
    }
    // The map runs in the order of its text keys, which needn't be the Finder's, so the values are
    // sorted again.
    QList<Variant> sorted = best.values();
    tolerantStableSort(sorted, [](const Variant &a, const Variant &b) {
        return finderCompare(a.name, b.name) < 0;
    });
    return sorted;
}
