#pragma once

#include "KestovanApp/Model/Plugins/RigTable.h"

enum class PluginFilter { Differences, Missing, All, UnusedHere, UADUnlicensed };
inline const QStringList pluginFilterTitles{
    QStringLiteral("Differences"), QStringLiteral("Missing"), QStringLiteral("All"),
    QStringLiteral("In Unused Here"), QStringLiteral("UAD Unlicensed")};

// What a sheet's person ticked; counts for the plan that it was made for.
struct PlanTicks {
    std::shared_ptr<const void> plan = {}; // held, so that no later one can take its place
    QSet<QString> files = {};
    bool operator==(const PlanTicks &) const = default;
};

// What the window shows of the rigs. Only the order of the rows outlives it.
struct PluginsView {
    PluginFilter filter = PluginFilter::Differences;
    QString search;
    QStringList selected; // keys of rows, also of those that the filter hides
    QString sortStored = "name";
    bool sortAscending = true;
    bool showsLacks = false;
    PlanTicks ticks = {};
    bool operator==(const PluginsView &) const = default;

    // By the stored column, unless that is a rig which isn't there.
    RigComparison::SortKey sortKey(const RigTable &table) const;
    void sortBy(const RigComparison::SortKey &key);
};

QList<RigComparison::Row> visibleRows(const RigTable &table, const PluginsView &view,
                                      const QString &thisRig);
