#pragma once

#include "KestovanKit/Plugins/PluginCatalog.h"

// Waves' plug-ins reach Pro Tools through a shell, so its cache doesn't list them one by one:
// Waves' own folder tells what they are.
namespace WavesCatalog {

struct Ranked {
    PluginCatalog::Variant v;
    int rank = 0; // 0 is preferred over 1
};

// Those of Waves' versions among the names in its folder, the newest first.
QStringList versionFolders(QStringList names);
// Of a bundle's "Contents/Resources".
QList<Ranked> bundleVariants(const FileOps &files, const QString &resources);
// Inserts, then the AudioSuite variants that follow from them.
QList<PluginCatalog::Variant> variants(const FileOps &files, const QString &waves);

std::optional<QString> audioSuiteID(const QString &insertId);

} // namespace WavesCatalog
