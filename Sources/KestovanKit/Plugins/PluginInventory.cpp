/*
 * Makes a rig's inventory from what is on the disk. `read` creates a `Scan`, which loads the cache
 * once, then makes a record for each bundle in the active and the unused folder, and lets
 * `fillMakers` supply missing makers. The Waves plug-ins are added, everything is sorted, and
 * facts about the Mac complete the result.
 */
#include "KestovanKit/Plugins/PluginInventory.h"

#include "KestovanKit/Base/TextRules.h"
#include "KestovanKit/Plugins/CacheEntry.h"
#include "KestovanKit/Plugins/PluginBundle.h"
#include "KestovanKit/Plugins/PluginMakers.h"
#include "KestovanKit/Plugins/WavesScan.h"

using namespace PluginInventory;

namespace {

// What is known of a plug-in from outside its bundle.
CacheEntry uadxComponent(const FileOps &files, const QString &bundle, const QString &components)
{
    // For "uaudio_x.aaxplugin" this reads "uaudio_x.component", the Audio Unit of the same name,
    // and takes its first listed component.
    if (!bundle.startsWith(u"uaudio_")) return {};
    const auto component = info(files, components + u'/' + withoutExtension(bundle) + ".component");
    const auto list = component.value("AudioComponents", Value::List()).as<Value::List>();
    if (!list || list->isEmpty()) return {};
    const auto first = list->first().as<Value::Dictionary>();
    const auto name = first ? text(*first, "name") : std::nullopt;
    if (!name) return {};
    // "Maker: Product" is split at the first colon with a space, and the 2 skips both characters.
    // Without them the whole text is the name.
    const qsizetype colon = name->indexOf(u": ");
    if (colon < 0) return {name, "Universal Audio (UADx)", {}};
    return {name->mid(colon + 2), name->left(colon), {}};
}

class Scan {
public:
    // Files and paths are kept as references, so a `Scan` must not outlive them.
    Scan(const FileOps &files, const Paths &paths)
        : m_files(files), m_paths(paths), m_cache(readCache(files, paths.cache))
    {
    }

    QList<RigPlugin> aaxPlugins(QStringList *closed) const
    {
        QList<RigPlugin> plugins;
        for (const bool unused : {false, true})
            for (const QString &file : aaxFiles(m_files, folder(unused), closed))
                plugins << aax(file, unused);
        fillMakers(plugins, [this](const RigPlugin &plugin) {
            return info(m_files, folder(plugin.unused) + u'/' + plugin.file);
        });
        return plugins;
    }

private:
    const QString &folder(bool unused) const { return unused ? m_paths.unused : m_paths.plugIns; }

    RigPlugin aax(const QString &file, bool unused) const
    {
        const QString path = folder(unused) + u'/' + file;
        const QString bundle = lastComponent(file);
        const Value::Dictionary info = PluginInventory::info(m_files, path);
        // The cache goes by the bundle's name without its subfolder, so bundles of one name in
        // different subfolders share an entry.
        const auto cached = m_cache.find(textKey(bundle));
        const bool inCache = cached != m_cache.end();
        const CacheEntry known =
            inCache ? *cached : uadxComponent(m_files, bundle, m_paths.components);

        RigPlugin plugin;
        // Without an identifier the file name has to serve as the key, as in "aax:Comp.aaxplugin".
        plugin.key = "aax:" + text(info, "CFBundleIdentifier").value_or(bundle);
        plugin.name = known.name.value_or(text(info, "CFBundleName").value_or(QString()));
        // Also catches a name that is present but empty, so a record doesn't end up without a name
        // to show.
        if (plugin.name.isEmpty()) plugin.name = withoutExtension(bundle);
        plugin.manufacturer = known.manufacturer;
        plugin.version = cleanVersion(text(info, "CFBundleShortVersionString"));
        plugin.build = cleanVersion(text(info, "CFBundleVersion"));
        // Compared after cleaning: version "1.2" and build "1.2 (7)" both give "1.2", and the
        // build is dropped as it adds nothing.
        if (plugin.build == plugin.version) plugin.build.reset();
        plugin.file = file;
        plugin.archs = archs(m_files, path, info);
        plugin.unused = unused;
        // Stays unset for an unused plug-in, which is something else than "not in the cache".
        if (!unused) plugin.inCache = inCache;
        plugin.ids = recordIds(known.ids);
        return plugin;
    }

    const FileOps &m_files;
    const Paths &m_paths;
    const QMap<QString, CacheEntry> m_cache;
};

bool before(const RigPlugin &a, const RigPlugin &b)
{
    if (const int order = finderCompare(a.name, b.name)) return order < 0;
    // The key settles the order of plug-ins with the same name, so it doesn't depend on the folder
    // they were found in.
    return sameText(a.name, b.name) && plainLess(a.key, b.key);
}

// With all three numbers, "15.3.0".
QString threeNumbers(const QString &version)
{
    // "15" has no dot and gets two ".0", "15.3" gets one, "15.3.1" none. The lower bound of 0
    // covers versions with more than two dots.
    return version + QString(".0").repeated(std::max<qsizetype>(2 - version.count(u'.'), 0));
}

} // namespace

RigInventory PluginInventory::read(const AnyThread &mac, const QString &rigId,
                                   const QString &rigName, const Paths &paths,
                                   const std::optional<QString> &proTools, QStringList *closed)
{
    RigInventory rig;
    rig.id = rigId;
    rig.name = rigName;
    rig.proTools = proTools;
    // Both scans note closed folders in the same list. If either throws, no inventory is returned.
    rig.plugins = Scan(mac.files, paths).aaxPlugins(closed) + waves(mac.files, paths.waves, closed);
    tolerantStableSort(rig.plugins, before);
    rig.updated = wholeSeconds(mac.clock.now());
    rig.macOS = threeNumbers(mac.system.osVersion());
    if (const QString model = mac.system.model(); !model.isEmpty()) rig.model = model;
    return rig;
}
