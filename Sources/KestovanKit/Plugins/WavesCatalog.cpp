/*
 * Builds the list of Waves plug-ins from the XML files inside the bundles, without loading a
 * plug-in. `variants` goes through the version folders from the highest down, `bundleVariants`
 * reads one bundle's page table and ranks what it finds, and `inserts` drops the duplicates. The
 * order carries the meaning: the first of several equal entries stays, so the sorting must come
 * before `inserts`. The AudioSuite twins are derived last, from the entries that were kept.
 */
#include "KestovanKit/Plugins/WavesCatalog.h"

#include "KestovanKit/Base/Readable.h"
#include "KestovanKit/Base/TextRules.h"
#include "KestovanKit/Plugins/AaxCache.h"
#include "KestovanKit/Plugins/PluginCategory.h"

#include <QSet>

using PluginCatalog::Variant;

namespace {

constexpr qint64 largestFile = 64 << 20;
// These are codes for stem formats, not numbers of channels: mono is 0 and stereo 1.
constexpr qint64 mono = 0, stereo = 1, surround50 = 5, surround51 = 6;

const QMap<QString, quint32> categoryBits{
    {"EQ", PluginCategory::eq},
    {"Dynamics", PluginCategory::dynamics},
    {"PitchShift", 0x4},
    {"Reverb", 0x8},
    {"Delay", 0x10},
    {"Modulation", 0x20},
    {"Harmonic", 0x40},
    {"NoiseReduction", 0x80},
    {"Dither", 0x100},
    {"SoundField", 0x200},
    {"SWGenerators", PluginCategory::instrument},
    {"Effect", 0x2000},
};

QString textOf(const FileOps &files, const QString &path)
{
    // A file that can't be read is the same as an empty one to the callers.
    return QString::fromUtf8(Readable::file(files, path, largestFile).value_or(QByteArray()));
}

// What the pattern's first group holds in each match, over all XML files of a folder.
QStringList captured(const FileOps &files, const QString &folder, const QRegularExpression &pattern)
{
    QStringList found;
    for (const QString &name : Readable::names(files, folder, FileOps::Hidden::Show)) {
        if (pathExtension(name) != u"xml") continue;
        const QString text = textOf(files, folder + u'/' + name);
        for (const auto &match : pattern.globalMatch(text))
            found << match.captured(1);
    }
    return found;
}

quint32 categoryIn(const FileOps &files, const QString &resources)
{
    static const auto pattern = unicodePattern("ePlugInCategory_([A-Za-z]+)");
    quint32 bits = 0;
    // A bundle may name several categories, whose bits add up. A name that isn't in the table adds
    // none.
    for (const QString &name : captured(files, resources + "/DAEFlags", pattern))
        bits |= categoryBits.value(name);
    return bits;
}

struct Description {
    QString name;
    qint64 inStem, outStem;
};

// The description tells the widths, or the last character of the plug-in's code does.
std::optional<Description> parse(QString text, QChar suffix)
{
    static const auto pattern = unicodePattern("^(.*?) (\\d) (?:->|to) (\\d)$");
    static const QMap<QString, qint64> widths{
        {"1", mono}, {"2", stereo}, {"5", surround50}, {"6", surround51}};
    static const QMap<QChar, std::pair<qint64, qint64>> bySuffix{
        {'O', {mono, mono}}, {'U', {stereo, stereo}}, {'Z', {mono, stereo}}};

    // The text comes straight from XML, where an arrow is written as "-&gt;"; the pattern below
    // needs the plain sign.
    text.replace("&gt;", ">").replace("&amp;", "&");
    for (const QString ending : {" by Waves Audio", " by Waves", " Ltd."})
        if (text.endsWith(ending)) text.chop(ending.size());

    Description result;
    const auto match = pattern.match(text);
    // "Comp 1 -> 2" gives "Comp" from mono to stereo. Without a match the groups are empty and so
    // not among the widths. A digit that isn't there, such as 4, leads to the suffix as well, and
    // the name then keeps its whole text.
    if (widths.contains(match.captured(2)) && widths.contains(match.captured(3)))
        result = {match.captured(1), widths[match.captured(2)], widths[match.captured(3)]};
    else if (const auto stems = bySuffix.find(suffix); stems != bySuffix.end())
        result = {text, stems->first, stems->second};
    result.name = trimBlanks(result.name);
    // When neither way fits, the name is still empty and the widths were never set, so the result
    // must not get out.
    return result.name.isEmpty() ? std::nullopt : std::optional(result);
}

// The first of each id, and of each name and width.
QList<Variant> inserts(const QList<WavesCatalog::Ranked> &ranked)
{
    // An entry must be new in both respects. The form, such as "Comp|0|1", is noted only if the id
    // was new, so a repeated id takes no form away from a later entry.
    QSet<QString> ids, forms;
    const auto isNew = [](QSet<QString> &seen, const QString &key) {
        const qsizetype before = seen.size();
        seen.insert(textKey(key));
        return seen.size() > before;
    };
    QList<Variant> kept;
    for (const auto &[v, rank] : ranked)
        if (isNew(ids, v.id) && isNew(forms, v.name + u'|' + QString::number(v.inStem) + u'|' +
                                                 QString::number(v.outStem)))
            kept << v;
    return kept;
}

QList<Variant> audioSuiteTwins(const QList<Variant> &inserts)
{
    QList<Variant> twins;
    for (const qint64 width : {mono, stereo}) {
        QSet<QString> names;
        // A copy, as it is turned into the twin itself. Only variants with the same width on both
        // sides qualify, and no instruments.
        for (Variant variant : inserts) {
            const bool fits = variant.inStem == width && variant.outStem == width &&
                              !(variant.category & PluginCategory::instrument);
            const auto id = fits ? WavesCatalog::audioSuiteID(variant.id) : std::nullopt;
            // The name is noted after the id was found to be usable. A variant without such an id
            // thus doesn't keep out another of the same name. Mono and stereo have separate names,
            // so one plug-in can have a twin in each.
            if (!id || names.contains(textKey(variant.name))) continue;
            names.insert(textKey(variant.name));
            variant.id = *id;
            variant.isAudioSuite = true;
            twins << variant;
        }
    }
    return twins;
}

} // namespace

QStringList WavesCatalog::versionFolders(QStringList names)
{
    names.removeIf([](const QString &name) { return !name.startsWith(u"Plug-Ins V"); });
    // Descending, so that the entries of the highest version come first and win over those of
    // older ones.
    tolerantStableSort(names,
                       [](const QString &a, const QString &b) { return finderCompare(a, b) > 0; });
    return names;
}

QList<WavesCatalog::Ranked> WavesCatalog::bundleVariants(const FileOps &files,
                                                         const QString &resources)
{
    // The attributes must stand in this order, with codes of exactly four characters, and the
    // description must follow directly.
    static const auto plugin = unicodePattern(
        "<Plugin manID=[\"'](.{4})[\"'] prodID=[\"'](.{4})[\"'] plugID=[\"'](.{4})[\"']>"
        "\\s*<Desc>([^<]*)</Desc>");
    static const auto component = unicodePattern("<SubComponentType[^>]*>\\s*'(.{4})'");

    const QString table = textOf(files, resources + "/PageTable/3950.xml");
    if (table.isEmpty()) return {};
    // Codes listed here belong to components of another plug-in and are left out below.
    const QStringList excluded = captured(files, resources + "/ProcessXML", component);
    const quint32 category = categoryIn(files, resources);
    QList<Ranked> found;
    for (const auto &match : plugin.globalMatch(table)) {
        const QString code = match.captured(3);
        // The pattern gives four characters, so there is a last one. It decides three things:
        // whether the entry is skipped, its widths if the description doesn't tell them, and its
        // rank.
        const QChar suffix = code.back();
        if (excluded.contains(code) || suffix == u'Q' || suffix == u'W') continue;
        const auto described = parse(match.captured(4), suffix);
        const QString id = PluginCatalog::pluginId(match.captured(1), match.captured(2), code);
        // `audioSuiteID` counts on 12 bytes. A character beyond ASCII takes more than one byte in
        // UTF-8, so the length is checked in bytes and not in characters.
        if (!described || id.toUtf8().size() != 12) continue;
        const int rank = QStringView(u"OUZ").contains(suffix) ? 0 : 1;
        found << Ranked{
            {described->name, id, false, described->inStem, described->outStem, category}, rank};
    }
    return found;
}

QList<Variant> WavesCatalog::variants(const FileOps &files, const QString &waves)
{
    QList<Ranked> ranked;
    for (const QString &version : versionFolders(Readable::names(files, waves))) {
        const QString folder = waves + u'/' + version;
        for (const QString &name : Readable::names(files, folder, FileOps::Hidden::Show))
            if (pathExtension(name) == u"bundle")
                ranked << bundleVariants(files, folder + u'/' + name + "/Contents/Resources");
    }
    // Must be stable: within a rank the higher version stays in front. Rank goes before version,
    // so an entry of rank 0 from an older folder wins over an equal one of rank 1 from a newer.
    std::stable_sort(ranked.begin(), ranked.end(),
                     [](const Ranked &a, const Ranked &b) { return a.rank < b.rank; });
    // An entry dropped here gets no twin either.
    const QList<Variant> kept = inserts(ranked);
    return kept + audioSuiteTwins(kept);
}

std::optional<QString> WavesCatalog::audioSuiteID(const QString &insertId)
{
    // Each of the last four bytes goes down by one, so an id ending in "ABCO" becomes one ending
    // in "@ABN". The first eight stay.
    QByteArray id = insertId.toUtf8();
    if (id.size() != 12) return {};
    for (qsizetype i = 8; i < 12; ++i) {
        // Without `quint8` a byte above 0x7f could be negative. The result must be printable
        // ASCII: a space would become 0x1f, so an id with one among these four has no twin.
        const int lowered = quint8(id[i]) - 1;
        if (lowered < 0x20 || lowered > 0x7e) return {};
        id[i] = char(lowered);
    }
    return QString::fromUtf8(id);
}
