#pragma once

#include "KestovanKit/Plugins/RigInventory.h"
#include "Mac/Value.h"

#include <functional>

// Who made a plug-in of which Pro Tools doesn't say it.
namespace PluginInventory {

// "Maker" of "Copyright © 2019-2024 Maker. All rights reserved."
std::optional<QString> copyrightCompany(const QString &text);

// Names a maker for records without one: by their subfolder, by what other records with the same
// beginning of the identifier say, by the copyright.
void fillMakers(QList<RigPlugin> &plugins,
                const std::function<Value::Dictionary(const RigPlugin &)> &info);

} // namespace PluginInventory
