/*
 * Decides which rows of a rig table are shown and in what order. A row has to pass both the filter
 * and the search; the rest are then sorted by the stored key, with a fallback if its rig is gone.
 */
#include "KestovanApp/Features/Plugins/PluginsView.h"

#include "KestovanKit/Base/TextRules.h"

using SortKey = RigComparison::SortKey;

SortKey PluginsView::sortKey(const RigTable &table) const
{
    const SortKey stored = SortKey::fromStored(sortStored);
    // Only the answer falls back. sortStored is left alone, so the order returns once the rig
    // does.
    const bool gone = stored.column == SortKey::Column::Rig && !table.rig(stored.rig);
    return gone ? SortKey() : stored;
}

void PluginsView::sortBy(const SortKey &key)
{
    // Has to come before sortStored is replaced. From "name" ascending, a click on name gives
    // descending; a click on another column gives ascending.
    sortAscending = key.stored() != sortStored || !sortAscending;
    sortStored = key.stored();
}

QList<RigComparison::Row> visibleRows(const RigTable &table, const PluginsView &view,
                                      const QString &thisRig)
{
    // Sought as one piece, so two words match only where they stand together like that.
    const QString needle = RigTable::searchable(trimBlanks(view.search));
    const auto passes = [&](const RigComparison::Row &row) {
        switch (view.filter) {
        case PluginFilter::Differences:
            return row.hasIssues();
        case PluginFilter::Missing:
            // A row has a cell for each rig that has the plug-in: two cells among three rigs mean
            // that one lacks it.
            return row.cells.size() < table.rigs().size();
        case PluginFilter::All:
            return true;
        case PluginFilter::UnusedHere: {
            const auto mine = row.cells.constFind(thisRig);
            return mine != row.cells.constEnd() && mine->unused;
        }
        case PluginFilter::UADUnlicensed:
            return table.facts[row.place].unlicensed;
        }
        return false;
    };
    QList<RigComparison::Row> rows;
    for (const RigComparison::Row &row : table.comparison.rows())
        if (passes(row) && table.facts[row.place].words.contains(needle)) rows << row;
    return RigComparison::sorted(std::move(rows), view.sortKey(table), view.sortAscending);
}
