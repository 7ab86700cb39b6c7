#pragma once

#include "Mac/FileOps.h"

#include <QMap>

namespace PluginInventory {

// What a scan takes from Pro Tools' cache for one bundle.
struct CacheEntry {
    std::optional<QString> name;
    std::optional<QString> manufacturer;
    QStringList ids;
};

// By the bundle's file name, as `textKey` gives it.
QMap<QString, CacheEntry> readCache(const FileOps &files, const QString &folder);

} // namespace PluginInventory
