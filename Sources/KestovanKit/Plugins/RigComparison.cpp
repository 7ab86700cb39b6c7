#include "KestovanKit/Plugins/RigComparison.h"

#include "KestovanKit/Plugins/PluginIndex.h"
#include "KestovanKit/Plugins/VersionOrder.h"

RigComparison::ProfileRigDifference RigComparison::difference(const RigSnapshot &from,
                                                              const RigInventory &to)
{
    ProfileRigDifference difference;
    const PluginIndex here(to.plugins);
    for (const RigSnapshot::Plugin &plugin : from.plugins) {
        if (plugin.unused) continue;
        const RigPlugin *found = here.find(plugin.key);
        if (!found || found->unused) {
            difference.missing << plugin;
            continue;
        }
        const auto have = found->versionOrBuild();
        if (have && plugin.version && compareVersions(*have, *plugin.version) < 0)
            difference.older << ProfileRigDifference::Older{plugin, *have};
    }
    return difference;
}
