/*
 * Compares two rigs' plug-in lists by key and sorts the differences into lists of steps. One pass
 * over this rig finds what to switch on, what to switch off and what the reference lacks; a second
 * over the reference finds what is missing or older here. Nothing is moved or installed.
 */
#include "KestovanKit/Plugins/PluginIndex.h"
#include "KestovanKit/Plugins/PluginMover.h"
#include "KestovanKit/Plugins/VersionOrder.h"

// Unless both versions are known the answer is no, so a plug-in without a version never asks for
// an update.
static bool isOlder(const RigPlugin &plugin, const RigPlugin &other)
{
    const auto &own = plugin.versionOrBuild(), &its = other.versionOrBuild();
    return own && its && compareVersions(*own, *its) < 0;
}

PluginMover::MatchPlan PluginMover::matchPlan(const RigInventory &thisRig,
                                              const RigInventory &reference)
{
    MatchPlan plan;
    const PluginIndex here(thisRig.plugins), there(reference.plugins);
    for (const RigPlugin &plugin : thisRig.plugins) {
        if (plugin.kind != RigPlugin::Kind::Aax) continue;
        const RigPlugin *its = there.find(plugin.key);
        if (plugin.unused) {
            if (its && !its->unused) plan.toActive << plugin;
        } else if (!its) {
            plan.notOnReference << plugin;
        } else if (its->unused) {
            plan.toUnused << plugin;
        }
    }
    // Unlike the first pass this takes every kind of plug-in, not just AAX. An unused copy here
    // counts as present, so an old one can stand in both `toActive` and `toInstall`.
    for (const RigPlugin &plugin : reference.plugins) {
        if (plugin.unused) continue;
        const RigPlugin *own = here.find(plugin.key);
        if (!own)
            plan.toInstall << MatchPlan::Install{plugin, {}};
        else if (isOlder(*own, plugin))
            plan.toInstall << MatchPlan::Install{plugin, own->versionLabel()};
    }
    return plan;
}
