/*
 * Finds AAX bundles below a folder and names the folders to watch for changes. `aaxFiles` lists
 * the top folder, then `addAaxFiles` goes down through ordinary subfolders, listing each with
 * `namesWithin`, which decides whether a closed one is noted or ends the scan. `watched` looks
 * just one level down.
 */
#include "KestovanKit/Base/Readable.h"
#include "KestovanKit/Base/TextRules.h"
#include "KestovanKit/Plugins/PluginInventory.h"

namespace {

const QString aaxExtension = "aaxplugin";

bool isFolder(const FileOps &files, const QString &path)
{
    const auto info = files.info(path);
    return info && info->isFolder();
}

// What the Finder shows as one item.
bool isPackage(const FileOps &files, const QString &folder)
{
    static const QStringList extensions{"app",  "bundle", "component", "dpm",
                                        "kext", "plugin", "vst",       "vst3"};
    // The extension is tried first, which spares a look at the disk. The information file gives
    // away packages with other extensions.
    return extensions.contains(pathExtension(folder).toLower()) ||
           files.exists(folder + "/Contents/Info.plist");
}

// `below` is the path from the top folder, empty or ending in a slash, so "Comp.aaxplugin" in
// "Maker" is found as "Maker/Comp.aaxplugin". Neither bundles nor other packages are entered.
void addAaxFiles(const FileOps &files, const QString &folder, const QStringList &names,
                 const QString &below, QStringList &found, QStringList *closed)
{
    for (const QString &name : names) {
        const QString path = folder + u'/' + name;
        if (pathExtension(name) == aaxExtension)
            found << below + name;
        else if (isFolder(files, path) && !isPackage(files, path))
            addAaxFiles(files, path, PluginInventory::namesWithin(files, path, closed),
                        below + name + u'/', found, closed);
    }
}

} // namespace

QStringList PluginInventory::namesWithin(const FileOps &files, const QString &folder,
                                         QStringList *closed)
{
    try {
        return Readable::namesUnlessMissing(files, folder);
    } catch (const FileError &error) {
        // Only a lack of permission can be passed over, and only if the caller gave a list to note
        // it in. Any other error goes on to the caller.
        if (!closed || error.kind != FileError::Kind::NoPermission) throw;
        closed->append(folder);
        return {};
    }
}

QStringList PluginInventory::aaxFiles(const FileOps &files, const QString &folder,
                                      QStringList *closed)
{
    QStringList found;
    // The top folder is listed without `namesWithin`: if it is closed the scan throws, even when
    // `closed` is given.
    addAaxFiles(files, folder, Readable::namesUnlessMissing(files, folder), {}, found, closed);
    std::sort(found.begin(), found.end(), plainLess);
    return found;
}

QStringList PluginInventory::Paths::watched(const FileOps &files) const
{
    // These three are named whether or not they exist.
    QStringList folders{plugIns, unused, cache};
    for (const QString &folder : {plugIns, unused})
        for (const QString &name : Readable::names(files, folder))
            if (pathExtension(name) != aaxExtension && isFolder(files, folder + u'/' + name))
                folders << folder + u'/' + name;
    // Waves folders are chosen by the beginning of their name alone, without asking whether they
    // are folders.
    for (const QString &name : Readable::names(files, waves, FileOps::Hidden::Show))
        if (name.startsWith(u"Plug-Ins V")) folders << waves + u'/' + name;
    return folders;
}
