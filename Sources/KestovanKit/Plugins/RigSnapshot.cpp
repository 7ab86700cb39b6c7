/*
 * Turns a rig's inventory into the smaller record that a profile keeps, and back into an inventory
 * that can be compared with others.
 */
#include "KestovanKit/Plugins/RigSnapshot.h"

RigSnapshot::RigSnapshot(const RigInventory &rig, const QDateTime &saved)
    : id(rig.id), name(rig.name), saved(wholeSeconds(saved)), proTools(rig.proTools),
      macOS(rig.macOS), appleSilicon(rig.appleSilicon)
{
    plugins.reserve(rig.plugins.size());
    // Version and build become one value: a plug-in with only the build 1234 comes back with 1234
    // as its version.
    for (const RigPlugin &plugin : rig.plugins)
        plugins << Plugin{
            plugin.key,  plugin.kind,  plugin.name, plugin.manufacturer, plugin.versionOrBuild(),
            plugin.file, plugin.unused};
}

RigInventory RigSnapshot::inventory() const
{
    RigInventory rig{.id = id,
                     .name = name,
                     .updated = saved,
                     .proTools = proTools,
                     .macOS = macOS,
                     .appleSilicon = appleSilicon};
    // Architectures, cache state and ids stay unset, so in a comparison this rig is never reported
    // as Intel only or not scanned.
    rig.plugins.reserve(plugins.size());
    for (const Plugin &plugin : plugins)
        rig.plugins << RigPlugin{.key = plugin.key,
                                 .kind = plugin.kind,
                                 .name = plugin.name,
                                 .manufacturer = plugin.manufacturer,
                                 .version = plugin.version,
                                 .file = plugin.file,
                                 .unused = plugin.unused};
    return rig;
}
