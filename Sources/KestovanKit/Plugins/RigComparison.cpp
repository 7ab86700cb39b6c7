/*
 * Gathers the plug-ins of several rigs into rows, one for each key, and judges each row on each
 * rig. The constructor first collects the cells of all rigs, since an issue can depend on a rig
 * that comes later, then judges, then orders the rows and numbers their places. `sorted` works
 * from these numbers alone, so its rows must come from a finished comparison. The last two
 * functions use no rows: they hold what a profile needs against a single rig.
 */
#include "KestovanKit/Plugins/RigComparison.h"

#include "KestovanKit/Base/TextRules.h"
#include "KestovanKit/Plugins/PluginIndex.h"
#include "KestovanKit/Plugins/VersionOrder.h"

#include <array>
#include <unordered_map>

using Row = RigComparison::Row;
using Issue = RigComparison::Issue;
using Column = RigComparison::SortKey::Column;

namespace {

// The pointer leads into `row.cells` and holds only as long as that map isn't changed. Null means
// that the rig doesn't have the plug-in.
const RigPlugin *cellOf(const Row &row, const QString &rig)
{
    const auto cell = row.cells.constFind(rig);
    return cell == row.cells.constEnd() ? nullptr : &*cell;
}

// 0 also stands for "can't tell": 2.1 against a cell with neither version nor build counts as no
// difference, so it becomes neither older nor newer.
int compareCells(const RigPlugin &a, const RigPlugin &b)
{
    const auto &left = a.versionOrBuild(), &right = b.versionOrBuild();
    return left && right ? compareVersions(*left, *right) : 0;
}

// Judges one plug-in on every rig; what holds for the whole row is found once.
class Judge {
public:
    Judge(const Row &row, const std::optional<QString> &reference)
        : m_row(row), m_reference(reference),
          m_onReference(reference ? cellOf(row, *reference) : nullptr)
    {
        std::optional<QString> version;
        for (const RigPlugin &cell : row.cells) {
            m_usedSomewhere |= !cell.unused;
            const auto &own = cell.versionOrBuild();
            // Comparing with the last known version is enough to find a difference anywhere in the
            // row. With 1.0, nothing and 1.1, the middle cell is passed over, 1.0 is kept, and 1.1
            // sets the flag.
            m_versionsDiffer |= own && version && !sameText(*own, *version);
            if (own) version = own;
        }
    }

    QList<Issue> issues(const RigInventory &rig) const
    {
        QList<Issue> found;
        const RigPlugin *here = cellOf(m_row, rig.id);
        // A plug-in that is set aside, or a rig with an Intel processor, gives no such issue.
        if (here && !here->unused && here->intelOnly() && rig.appleSilicon)
            found << Issue{Issue::Kind::IntelOnly};
        // An absent `inCache` isn't equal to false, so a rig whose cache state is unknown gets no
        // issue.
        if (here && here->inCache == false) found << Issue{Issue::Kind::NotScanned};
        // The reference rig isn't compared with itself, but the two checks above hold for it too.
        if (!m_reference)
            compareAmongAll(here, found);
        else if (rig.id != *m_reference)
            compareWithReference(here, found);
        return found;
    }

private:
    void compareAmongAll(const RigPlugin *here, QList<Issue> &found) const
    {
        if (!here) {
            found << Issue{Issue::Kind::Missing};
            return;
        }
        // This marks each rig that has the plug-in, even one whose own version is unknown, because
        // nothing says which of the versions is the right one.
        if (m_versionsDiffer) found << Issue{Issue::Kind::VersionsDiffer};
        // A plug-in that is set aside on all rigs that have it is no difference.
        if (here->unused && m_usedSomewhere) found << Issue{Issue::Kind::UnusedHere};
    }

    void compareWithReference(const RigPlugin *here, QList<Issue> &found) const
    {
        // A plug-in in Unused on the reference counts as not in use there, yet its version is
        // still compared. In use here as 1.0 and unused there as 2.0, it gets both NotOnReference
        // and Older.
        const bool usedThere = m_onReference && !m_onReference->unused;
        if (!here) {
            if (usedThere) found << Issue{Issue::Kind::Missing};
            return;
        }
        if (here->unused && usedThere) found << Issue{Issue::Kind::UnusedHere};
        if (!here->unused && !usedThere) found << Issue{Issue::Kind::NotOnReference};
        // The order can only be other than 0 when the reference has a cell, so `m_onReference` can
        // be followed below.
        if (const int order = m_onReference ? compareCells(*here, *m_onReference) : 0)
            found << Issue{order < 0 ? Issue::Kind::Older : Issue::Kind::Newer,
                           here->versionLabel(), m_onReference->versionLabel()};
    }

    const Row &m_row;
    const std::optional<QString> &m_reference;
    const RigPlugin *m_onReference;
    bool m_usedSomewhere = false, m_versionsDiffer = false;
};

// By name, then by key; notes each row's place.
void order(QList<Row> &rows)
{
    struct Place {
        QCollatorSortKey name;
        Row row;
    };
    const FinderOrder finder;
    std::vector<Place> places;
    places.reserve(rows.size());
    // Braces evaluate from left to right, so the sort key is made from the name before the row is
    // moved away.
    for (Row &row : rows)
        places.push_back({finder.sortKey(row.name), std::move(row)});
    std::stable_sort(places.begin(), places.end(), [&](const Place &a, const Place &b) {
        // The collator may call different names equal. The plain comparison and then the key
        // settle those, so the order doesn't depend on which rig came first.
        int order = a.name.compare(b.name);
        if (order == 0) order = plainCompare(a.row.name, b.row.name);
        return order ? order < 0 : plainLess(a.row.key, b.row.key);
    });
    for (int i = 0; i < int(rows.size()); ++i) {
        rows[i] = std::move(places[i].row);
        rows[i].place = i;
        // The row before is already back in `rows` with its number. Names A, B, B, C get the name
        // places 0, 1, 1, 3.
        const bool sameName = i > 0 && sameText(rows[i].name, rows[i - 1].name);
        rows[i].namePlace = sameName ? rows[i - 1].namePlace : i;
    }
}

// Numbers the distinct makers in Finder order. Rows without a maker keep 0, which the first maker
// has as well, so `makerPlace` alone can't tell them apart.
void orderMakers(QList<Row> &rows)
{
    QStringList makers;
    for (const Row &row : rows)
        if (row.manufacturer) makers << *row.manufacturer;
    makers.removeDuplicates();
    std::sort(makers.begin(), makers.end(),
              [](const QString &a, const QString &b) { return finderCompareTotal(a, b) < 0; });
    QHash<QString, int> places;
    for (const QString &maker : makers)
        places.insert(maker, int(places.size()));
    for (Row &row : rows)
        if (row.manufacturer) row.makerPlace = places[*row.manufacturer];
}

// Absent, set aside, in use with something wrong, fine.
int status(const RigPlugin *cell, const Row &row, const QString &rig)
{
    if (!cell) return 0;
    if (cell->unused) return 1;
    // The constructor stores no empty lists, so an entry for the rig means at least one issue.
    return row.issues.contains(rig) ? 2 : 3;
}

// Rows without a version to compare keep their place among their neighbours.
QList<Row> sortedOnRig(const QList<Row> &rows, const QString &rig, bool ascending)
{
    // The version is parsed once for each row rather than at each comparison. `row` points into
    // the caller's list, which stays unchanged until the copies are made.
    struct Judged {
        int status = 0;
        std::optional<VersionNumbers> version = {};
        const Row *row = nullptr;
    };
    std::vector<Judged> judged;
    judged.reserve(rows.size());
    for (const Row &row : rows) {
        const RigPlugin *cell = cellOf(row, rig);
        const bool known = cell && cell->versionOrBuild();
        judged.push_back(
            {status(cell, row, rig),
             known ? std::optional(versionNumbers(*cell->versionOrBuild())) : std::nullopt, &row});
    }
    // Ties aren't transitive here: 2.0 ties with a row without a version, and that one with 1.0,
    // yet 1.0 comes before 2.0. The standard sorts don't allow such an order.
    tolerantStableSort(judged, [&](const Judged &a, const Judged &b) {
        const int order = a.status != b.status     ? a.status - b.status
                          : a.version && b.version ? compareVersions(*a.version, *b.version)
                                                   : 0;
        // Turning the comparison round, instead of the finished list, keeps tied rows in their
        // order both ways.
        return ascending ? order < 0 : order > 0;
    });
    QList<Row> sorted;
    sorted.reserve(rows.size());
    for (const Judged &one : judged)
        sorted << *one.row;
    return sorted;
}

} // namespace

RigComparison::RigComparison(QList<RigInventory> rigs, const std::optional<QString> &reference)
    : m_rigs(std::move(rigs))
{
    std::unordered_map<QString, qsizetype> places;
    for (const RigInventory &rig : m_rigs) {
        // An absent reference equals no id, so `m_reference` is set only when one of the rigs has
        // that id.
        if (rig.id == reference) m_reference = reference;
        for (const RigPlugin &plugin : rig.plugins) {
            // The index offered is that of the row about to be added. For a key already met, the
            // map keeps the old index and no row is added.
            const auto [place, fresh] = places.try_emplace(textKey(plugin.key), m_rows.size());
            // Name, maker and kind are those of the first rig that lists the plug-in.
            if (fresh)
                m_rows << Row{plugin.key, plugin.name, plugin.manufacturer, plugin.kind, {}, {}};
            auto &cells = m_rows[place->second].cells;
            // The first entry of a rig wins when it lists a key twice, as in
            // `RigInventory::plugin`.
            if (!cells.contains(rig.id)) cells.insert(rig.id, plugin);
        }
    }
    for (Row &row : m_rows) {
        // The judge keeps a pointer into `row.cells`, so only `row.issues` may change while it is
        // in use.
        const Judge judge(row, m_reference);
        for (const RigInventory &rig : m_rigs)
            if (const auto issues = judge.issues(rig); !issues.isEmpty())
                row.issues.insert(rig.id, issues);
    }
    order(m_rows);
    orderMakers(m_rows);
}

QString Issue::label() const
{
    switch (kind) {
    case Kind::Older:
        return "older (" + have + ", reference " + reference + ")";
    case Kind::Newer:
        return "newer (" + have + ", reference " + reference + ")";
    case Kind::Missing:
        return "missing";
    case Kind::NotOnReference:
        return "not on the reference";
    case Kind::VersionsDiffer:
        return "versions differ";
    case Kind::UnusedHere:
        return "in Unused";
    case Kind::IntelOnly:
        return "Intel only";
    case Kind::NotScanned:
        return "not scanned by Pro Tools";
    }
    // Without a default case, compilers can warn when a new kind has no label.
    return {};
}

// As settings hold them, in the order of Column; a rig's is named after its id.
static constexpr std::array storedColumns{"name", "manufacturer", "type"};
// The columns serve as indexes into the names, so Rig must stay last and a new column needs its
// name at the same position.
static_assert(storedColumns.size() == size_t(Column::Rig));

QString RigComparison::SortKey::stored() const
{
    return column == Column::Rig ? "rig:" + rig : QString(storedColumns[size_t(column)]);
}

RigComparison::SortKey RigComparison::SortKey::fromStored(const QString &text)
{
    // The prefix has four characters: "rig:ab" gives the id "ab". A text that matches nothing
    // falls back to sorting by name.
    if (text.startsWith(u"rig:")) return {Column::Rig, text.mid(4)};
    const auto column = std::find(storedColumns.begin(), storedColumns.end(), text);
    return column == storedColumns.end() ? SortKey()
                                         : SortKey{Column(column - storedColumns.begin())};
}

QList<Row> RigComparison::differences() const
{
    QList<Row> found;
    std::ranges::copy_if(m_rows, std::back_inserter(found), &Row::hasIssues);
    return found;
}

QList<Row> RigComparison::sorted(QList<Row> rows, const SortKey &by, bool ascending)
{
    // Going back to the comparison's own order first makes the result independent of an earlier
    // sort, and the stable sorts below then leave ties by name and key.
    const auto byPlace = [](const Row &a, const Row &b) { return a.place < b.place; };
    if (!std::is_sorted(rows.begin(), rows.end(), byPlace))
        std::sort(rows.begin(), rows.end(), byPlace);
    const auto sortBy = [&](auto number) {
        std::stable_sort(rows.begin(), rows.end(), [&](const Row &a, const Row &b) {
            return ascending ? number(a) < number(b) : number(b) < number(a);
        });
    };
    switch (by.column) {
    case Column::Name:
        // Ascending is the place order itself. Descending goes by `namePlace`, so 0, 1, 1, 3
        // becomes 3, 1, 1, 0 and the two equal names stay in key order.
        if (!ascending) sortBy([](const Row &row) { return row.namePlace; });
        break;
    case Column::Manufacturer:
        sortBy([](const Row &row) { return row.makerPlace; });
        // Rows without a maker go last in both directions.
        std::stable_partition(rows.begin(), rows.end(),
                              [](const Row &row) { return row.manufacturer.has_value(); });
        break;
    case Column::Type:
        sortBy([](const Row &row) { return int(row.kind); });
        break;
    case Column::Rig:
        return sortedOnRig(rows, by.rig, ascending);
    }
    return rows;
}

QList<QStringList>
RigComparison::missingProfilePlugins(const QList<QMap<QString, QString>> &profiles,
                                     const RigInventory &on)
{
    QSet<QString> ids;
    bool known = false;
    for (const RigPlugin &plugin : on.plugins) {
        // A plug-in in Unused also shows that ids are known for this rig, though its ids don't
        // count as in use.
        known |= plugin.ids.has_value();
        if (!plugin.unused)
            for (const QString &id : plugin.ids.value_or(QStringList()))
                ids << textKey(id);
    }
    QList<QStringList> all(profiles.size());
    // When no ids are known the loop doesn't run, but the result still has one empty list for each
    // profile, at the profile's index.
    for (qsizetype i = 0; known && i < profiles.size(); ++i) {
        for (const auto &[id, name] : profiles[i].asKeyValueRange())
            if (!ids.contains(textKey(id))) all[i] << name;
        // The map runs by id, so the names need an order of their own.
        std::stable_sort(all[i].begin(), all[i].end(), plainLess);
    }
    return all;
}

RigComparison::ProfileRigDifference RigComparison::difference(const RigSnapshot &from,
                                                              const RigInventory &to)
{
    ProfileRigDifference difference;
    const PluginIndex here(to.plugins);
    for (const RigSnapshot::Plugin &plugin : from.plugins) {
        if (plugin.unused) continue;
        const RigPlugin *found = here.find(plugin.key);
        // A plug-in that is here but set aside counts as missing, and its version isn't looked at.
        if (!found || found->unused) {
            difference.missing << plugin;
            continue;
        }
        const auto have = found->versionOrBuild();
        // Only an older version is noted; a newer one, or one unknown on either side, passes as
        // fine.
        if (have && plugin.version && compareVersions(*have, *plugin.version) < 0)
            difference.older << ProfileRigDifference::Older{plugin, *have};
    }
    return difference;
}
