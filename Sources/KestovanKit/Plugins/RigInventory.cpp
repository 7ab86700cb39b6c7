/*
 * Small questions about one plug-in or one rig, answered from the stored fields alone.
 */
#include "KestovanKit/Plugins/RigInventory.h"

#include "KestovanKit/Base/TextRules.h"

QString RigPlugin::versionLabel() const
{
    if (!version) return build.value_or(QStringLiteral("?"));
    // With version and build both 2.1.0 the label is just "2.1.0".
    return !build || build == version ? *version : *version + " (" + *build + ')';
}

bool RigPlugin::intelOnly() const
{
    // An empty list means unknown architectures, which doesn't count as Intel only.
    return !archs.isEmpty() && !archs.contains(u"arm64");
}

bool RigInventory::samePlugins(const RigInventory &other) const
{
    return plugins == other.plugins && uad == other.uad && name == other.name &&
           proTools == other.proTools && macOS == other.macOS;
}

std::optional<RigPlugin> RigInventory::plugin(const QString &key) const
{
    for (const RigPlugin &plugin : plugins)
        if (sameText(plugin.key, key)) return plugin;
    return {};
}
