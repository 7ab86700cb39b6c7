/*
 * Builds one record per Waves bundle name by walking the version folders newest first. The first
 * bundle met under a name becomes the record; later ones only add to its otherVersions. A record
 * takes its name and ids from the variants in the bundle's resources, and its version and
 * architectures from the bundle itself.
 */
#include "KestovanKit/Plugins/WavesScan.h"

#include "KestovanKit/Base/Readable.h"
#include "KestovanKit/Base/TextRules.h"
#include "KestovanKit/Plugins/PluginBundle.h"
#include "KestovanKit/Plugins/PluginInventory.h"
#include "KestovanKit/Plugins/WavesCatalog.h"

namespace {

std::optional<QStringList> idsOf(const QList<WavesCatalog::Ranked> &variants)
{
    QStringList ids;
    for (const auto &[variant, rank] : variants) {
        ids << variant.id;
        // The twin has to be added before recordIds sees the list, so that a plug-in used as
        // AudioSuite is matched to the same bundle.
        if (const auto twin = WavesCatalog::audioSuiteID(variant.id)) ids << *twin;
    }
    return PluginInventory::recordIds(ids);
}

RigPlugin recordOf(const FileOps &files, const QString &path, const Value::Dictionary &info)
{
    const auto variants = WavesCatalog::bundleVariants(files, path + "/Contents/Resources");
    QStringList names;
    for (const auto &[variant, rank] : variants)
        names << variant.name;

    RigPlugin plugin;
    plugin.file = lastComponent(path);
    const QString base = withoutExtension(plugin.file);
    plugin.key = "waves:" + base;
    plugin.kind = RigPlugin::Kind::Waves;
    plugin.name = PluginInventory::wavesName(names, base);
    plugin.manufacturer = "Waves";
    plugin.version = PluginInventory::text(info, "CFBundleShortVersionString");
    plugin.build = PluginInventory::text(info, "CFBundleVersion");
    // A build that repeats the version says nothing new, so it is left unset.
    if (plugin.build == plugin.version) plugin.build.reset();
    plugin.archs = PluginInventory::archs(files, path, info);
    plugin.ids = idsOf(variants);
    return plugin;
}

} // namespace

QList<RigPlugin> PluginInventory::waves(const FileOps &files, const QString &folder,
                                        QStringList *closed)
{
    QList<RigPlugin> plugins;
    // Holds indexes, not pointers, because the list may move its records as it grows.
    QMap<QString, qsizetype> places; // by bundle name
    for (const QString &version :
         WavesCatalog::versionFolders(Readable::namesUnlessMissing(files, folder))) {
        // Cut by length alone: "Plug-Ins V14" gives "V14".
        const QString label = version.mid(QStringLiteral("Plug-Ins ").size());
        for (const QString &name : namesWithin(files, folder + u'/' + version, closed)) {
            if (pathExtension(name) != u"bundle") continue;
            const QString path = folder + u'/' + version + u'/' + name;
            const Value::Dictionary info = PluginInventory::info(files, path);
            const auto place = places.find(textKey(name));
            if (place == places.end()) {
                places.insert(textKey(name), plugins.size());
                plugins << recordOf(files, path, info);
                plugins.last().wavesFolder = label;
                continue;
            }
            auto &others = plugins[*place].otherVersions;
            if (!others) others.emplace();
            // An older bundle without a version text is listed by its folder's label.
            others->append(text(info, "CFBundleShortVersionString").value_or(label));
        }
    }
    return plugins;
}

// Keeps the words that all variants begin with: "H-Delay Mono" and "H-Delay Stereo" give
// "H-Delay".
QString PluginInventory::wavesName(const QStringList &variants, const QString &bundle)
{
    if (variants.isEmpty()) return bundle;
    const auto wordsOf = [](const QString &name) { return name.split(u' ', Qt::SkipEmptyParts); };
    QStringList shared = wordsOf(variants.first());
    // A lone variant has nothing to be compared with, so its channel word is dropped here, unless
    // it is the only word.
    if (variants.size() == 1 && shared.size() > 1 &&
        (shared.last() == u"Mono" || shared.last() == u"Stereo"))
        shared.removeLast();
    for (const QString &name : variants.mid(1)) {
        const QStringList words = wordsOf(name);
        const auto differs =
            std::mismatch(shared.begin(), shared.end(), words.begin(), words.end(), sameText);
        shared.erase(differs.first, shared.end());
    }
    const QString name = shared.join(u' ');
    // "C4" has just two characters, so the bundle's name is used instead.
    return characterCount(name) > 2 ? name : bundle;
}
