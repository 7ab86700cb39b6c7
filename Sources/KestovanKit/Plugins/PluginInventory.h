#pragma once

#include "KestovanKit/Plugins/RigInventory.h"
#include "Mac/Mac.h"

// The plug-ins installed on this Mac, read afresh from the disk on every call. Any thread.
namespace PluginInventory {

struct Paths {
    QString plugIns = "/Library/Application Support/Avid/Audio/Plug-Ins";
    QString unused = "/Library/Application Support/Avid/Audio/Plug-Ins (Unused)";
    QString cache = "/Users/Shared/Pro Tools/AAXPlugInCache";
    QString waves = "/Applications/Waves";
    QString components = "/Library/Audio/Plug-Ins/Components"; // Audio Units

    static Paths standard() { return {}; }
    // The folders whose changes call for a new scan.
    QStringList watched(const FileOps &files) const;
};

// Throws FileError when a folder is there but can't be listed: an inventory with a part missing
// would tell every other Mac that those plug-ins are gone. Folders within that this account may not
// open stay closed: with `closed` they are noted there and passed over.
RigInventory read(const AnyThread &mac, const QString &rigId, const QString &rigName,
                  const Paths &paths, const std::optional<QString> &proTools,
                  QStringList *closed = nullptr);

// The AAX bundles at any depth below a folder, as paths within it, in plain order. Throws
// FileError as `read` does.
QStringList aaxFiles(const FileOps &files, const QString &folder, QStringList *closed = nullptr);
// Of a folder within, as `read` and `aaxFiles` list it.
QStringList namesWithin(const FileOps &files, const QString &folder, QStringList *closed);

} // namespace PluginInventory
