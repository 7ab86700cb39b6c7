/*
 * Decodes the bundled JSON into the list of settings and gathers their group names in order of
 * first appearance.
 */
#include "KestovanKit/ProTools/LiveMap.h"

#include "KestovanKit/Base/PackageResources.h"

LiveMap LiveMap::bundled(const AnyThread &mac)
{
    return decode<LiveMap>(PackageResources::read(mac, "live-map", "json"));
}

QStringList LiveMap::groups() const
{
    QStringList groups;
    for (const LiveSetting &setting : settings)
        if (!groups.contains(setting.group)) groups << setting.group;
    return groups;
}
