#pragma once

#include "KestovanKit/Plugins/RigInventory.h"
#include "Mac/FileOps.h"

namespace PluginInventory {

// A record for each name of a Waves bundle, of the newest version that has it.
QList<RigPlugin> waves(const FileOps &files, const QString &folder, QStringList *closed);

// What a bundle's variants have in common.
QString wavesName(const QStringList &variants, const QString &bundle);

} // namespace PluginInventory
