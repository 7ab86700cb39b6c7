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
    return extensions.contains(pathExtension(folder).toLower()) ||
           files.exists(folder + "/Contents/Info.plist");
}

void addAaxFiles(const FileOps &files, const QString &folder, const QString &below,
                 QStringList &found)
{
    for (const QString &name : Readable::namesUnlessMissing(files, folder)) {
        const QString path = folder + u'/' + name;
        if (pathExtension(name) == aaxExtension)
            found << below + name;
        else if (isFolder(files, path) && !isPackage(files, path))
            addAaxFiles(files, path, below + name + u'/', found);
    }
}

} // namespace

QStringList PluginInventory::aaxFiles(const FileOps &files, const QString &folder)
{
    QStringList found;
    addAaxFiles(files, folder, {}, found);
    std::sort(found.begin(), found.end(), plainLess);
    return found;
}

QStringList PluginInventory::Paths::watched(const FileOps &files) const
{
    QStringList folders{plugIns, unused, cache};
    for (const QString &folder : {plugIns, unused})
        for (const QString &name : Readable::names(files, folder))
            if (pathExtension(name) != aaxExtension && isFolder(files, folder + u'/' + name))
                folders << folder + u'/' + name;
    for (const QString &name : Readable::names(files, waves, FileOps::Hidden::Show))
        if (name.startsWith(u"Plug-Ins V")) folders << waves + u'/' + name;
    return folders;
}
