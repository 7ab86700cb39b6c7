/*
 * Describes the table of plug-ins: one row for each, a few leading columns, then one column per
 * rig. table() gathers all that decides the rows into a key, and rows() chooses and orders them
 * anew only if that key has changed, while the columns are made each time because they tell ages.
 * Cells are made on demand from a column number. That numbering, leading columns first and then
 * the rigs in table order, is shared by columns(), rows() and the sort keys, and has to stay the
 * same in all three.
 */
#include "KestovanApp/Features/Plugins/PluginCells.h"
#include "KestovanApp/Features/Plugins/PluginsPage.h"
#include "KestovanKit/Base/AgoText.h"
#include "KestovanKit/Base/AppName.h"
#include "KestovanKit/Base/DateText.h"
#include "KestovanKit/Base/TextRules.h"

using SortKey = RigComparison::SortKey;
using SortColumn = SortKey::Column;

// The columns before those of the rigs.
struct LeadingColumn {
    SortColumn sorts;
    QString title;
    int width;
    // Gets the row alone, so a leading column can't depend on the rigs' order or on the UAD
    // switch.
    Cell (*cell)(const RigComparison::Row &row);
};
// The order here is the order on screen. Titles, cells and sort keys all walk this list, so a
// column added here shifts the rigs' columns in all of them alike.
static const QList<LeadingColumn> leading{
    {SortColumn::Name, "Plug-in", 220, PluginCells::name},
    {SortColumn::Manufacturer, "Manufacturer", 150, PluginCells::maker},
    {SortColumn::Type, "Type", 72, PluginCells::type}};

// This Mac and rigs read from a profile are never stale, whatever their date.
static bool isStale(const RigsState &rigs, const RigInventory &rig, const QString &thisRig,
                    const QDateTime &now)
{
    // 7 days of 86,400 seconds. Exactly a week isn't stale yet, nor is a date in the future, for
    // which secsTo() is negative.
    constexpr int week = 604'800;
    return rig.id != thisRig && !rigs.fromProfiles.contains(rig.id) &&
           rig.updated.secsTo(now) > week;
}

Column PluginsPage::rigColumn(const RigsState &rigs, const RigInventory &rig)
{
    Mac &mac = m_common.mac;
    const QDateTime now = mac.clock.now();
    const bool stale = isStale(rigs, rig, thisRig(), now);
    const bool isReference = rigs.table->comparison.reference() == rig.id;
    // One lookup gives both answers: whether the rig comes from a profile and, through the
    // iterator, that profile's name.
    const auto profile = rigs.fromProfiles.constFind(rig.id);
    const bool fromProfile = profile != rigs.fromProfiles.constEnd();

    QString help;
    if (fromProfile)
        help = "From the plug-in list saved in the profile “" + *profile + "” on " +
               dateAndTimeText(rig.updated, mac) + " - read-only here.\n";
    // The hint about age takes the place of the line with macOS and model; it isn't added to it.
    help += stale ? "This rig's list hasn't changed for over a week - fine if nothing was "
                    "installed, or " +
                        AppName(mac).display() + " hasn't run there."
                  : rig.name + ": macOS " + rig.macOS + (rig.model ? ", " + *rig.model : "");
    help += "\nClick to sort by this rig: missing first, then Unused, then issues";

    // The handlers take the id by value, because they run long after the reference to the rig has
    // gone.
    QList<Action> menu{{.title = "Use as Reference",
                        .run = [this, id = rig.id] { m_rigs.setReferenceRig(id); },
                        .enabled = !isReference}};
    // This Mac can't be removed from its own list, and a rig out of a profile is read-only here.
    if (rig.id != thisRig() && !fromProfile)
        menu << Action{
            .title = "Remove Rig…",
            .run = [this,
                    id = rig.id] { start(m_rigs.removeRig(id), "The rig couldn't be removed"); },
            .destructive = true};
    // The star goes before the document symbol, so a reference that comes from a profile shows the
    // star, and only the help still names the profile.
    return {.title = rig.name + (rig.id == thisRig() ? " (this Mac)" : ""),
            .width = 192, // "PT 2024.10.2 · 59 minutes ago"
            .note = "PT " + rig.proTools.value_or("?") + " · " + agoText(rig.updated, now),
            .symbol = isReference   ? "star.fill"
                      : fromProfile ? "doc.text"
                                    : "",
            .tint = isReference ? Tone::Star : Tone::Secondary,
            .noteTone = stale ? Tone::Attention : Tone::Secondary,
            .help = help,
            .menu = [menu] { return menu; }};
}

// count is the number of rows that passed filter and search, not of all plug-ins; it goes into the
// first title, as in "Plug-in (214)".
QList<Column> PluginsPage::columns(const RigsState &rigs, qsizetype count)
{
    QList<Column> columns;
    for (const LeadingColumn &column : leading)
        columns << Column{.title = column.title,
                          .width = column.width,
                          .help = "Click to sort; click again to reverse"};
    columns.first().title += " (" + QString::number(count) + ')';
    for (const RigInventory &rig : rigs.table->rigs())
        columns << rigColumn(rigs, rig);
    return columns;
}

// wanted has to be made from the same view that is passed beside it: the key decides whether to
// work, but visibleRows() reads the view. A new field of the view that bears on choice or order
// must go into Shown too, or the old rows stay.
QList<Row> PluginsPage::rows(const Shown &wanted, const PluginsView &view)
{
    if (wanted == m_shown) return m_rows;
    m_shown = wanted;
    m_rows.clear();
    const auto &table = wanted.table;
    // Shared by the cell functions of all rows. Each keeps a pointer into this list, so it has to
    // live as long as any of them, even after m_rows has been replaced.
    const auto shown =
        std::make_shared<const QList<RigComparison::Row>>(visibleRows(*table, view, thisRig()));
    m_rows.reserve(shown->size());
    for (const RigComparison::Row &row : *shown) {
        // place is the row's index in the whole table, not among the rows shown, so it stays right
        // after filtering and sorting.
        const RigTable::Facts &facts = table->facts[row.place];
        // With three leading columns, 0 to 2 are theirs and 3 is the first rig. With two rigs,
        // column 5 is past the end and gets an empty cell.
        const auto make = [table, shown, row = &row, uad = wanted.uadEnabled](int column) {
            if (column < leading.size()) return leading[column].cell(*row);
            const qsizetype rig = column - leading.size();
            return rig < table->rigs().size() ? PluginCells::onRig(*row, table->rigs()[rig], uad)
                                              : Cell();
        };
        m_rows << Row{.id = row.key,
                      .make = make,
                      .lines = wanted.uadEnabled ? facts.linesWithUAD : facts.lines};
    }
    return m_rows;
}

List PluginsPage::table(const RigsState &rigs, const PluginsView &view)
{
    const QList<Row> shown = rows({rigs.table, view.filter, view.search, view.sortStored,
                                   view.sortAscending, rigs.uadEnabled},
                                  view);
    // Built in the order of the columns, so that the number of a clicked header is the index of
    // its key.
    QList<SortKey> keys;
    for (const LeadingColumn &column : leading)
        keys << SortKey{column.sorts};
    for (const RigInventory &rig : rigs.table->rigs())
        keys << SortKey{SortColumn::Rig, rig.id};

    // A search explains an empty table before the filter does. Filters other than Missing give no
    // text of their own.
    const QString search = trimBlanks(view.search);
    QString empty;
    if (!search.isEmpty())
        empty = "Nothing matches “" + search + "”.";
    else if (view.filter == PluginFilter::Missing)
        empty = rigs.table->rigs().size() > 1
                    ? "Every rig has every plug-in."
                    : "Missing compares rigs - add " + AppName(m_common.mac).display() +
                          " on another Mac with the same rigs folder.";
    // sortKey() gives up a stored rig that has left the table, so the mark isn't sought on a
    // column that isn't there. The row menu is made for the first of the selected keys only.
    return {.name = "Plug-ins",
            .rows = shown,
            .columns = columns(rigs, shown.size()),
            .selected = view.selected,
            .several = true,
            .whenEmpty = empty,
            .sorted = Sorting{int(keys.indexOf(view.sortKey(*rigs.table))), view.sortAscending},
            .sort =
                [this, keys](int column) {
                    // Compared before and after, so only what changed is written. A second click
                    // on the same header writes the direction alone; going from a descending
                    // column to another writes both.
                    const PluginsView before = m_view;
                    change(m_view, [&](PluginsView &view) { view.sortBy(keys[column]); });
                    const PluginsView now = m_view;
                    Defaults &defaults = m_common.mac.defaults;
                    if (now.sortStored != before.sortStored)
                        defaults.set("pluginsSort", now.sortStored);
                    if (now.sortAscending != before.sortAscending)
                        defaults.set("pluginsSortAscending", now.sortAscending);
                },
            .select =
                [this](const QStringList &keys) {
                    change(m_view, [&](PluginsView &view) { view.selected = keys; });
                },
            .menu = [this, rigs](const QStringList &keys) { return rowMenu(rigs, keys.first()); }};
}

// An AAX plug-in lies in one of two folders, by its unused flag. Any other kind is sought in the
// Waves folder of its version: wavesFolder "V14" leads to "/Plug-Ins V14/" under paths.waves.
static QString placeOf(const RigPlugin &plugin)
{
    const PluginInventory::Paths paths = PluginInventory::Paths::standard();
    if (plugin.kind == RigPlugin::Kind::Aax)
        return (plugin.unused ? paths.unused : paths.plugIns) + '/' + plugin.file;
    return paths.waves + "/Plug-Ins " + plugin.wavesFolder.value_or("") + '/' + plugin.file;
}

// Offers only what can be done on this Mac, so the menu is empty if this rig isn't in the table or
// hasn't got the plug-in, even where other rigs have it.
QList<Action> PluginsPage::rowMenu(const RigsState &rigs, const QString &key)
{
    const RigInventory *here = rigs.table->rig(thisRig());
    const auto mine = here ? here->plugin(key) : std::nullopt;
    if (!mine) return {};
    QList<Action> menu;
    // The target is the opposite of where the file is now. Other kinds than AAX get no move.
    if (mine->kind == RigPlugin::Kind::Aax)
        menu << Action{.title = mine->unused ? "Move Back to Plug-Ins" : "Move to Unused",
                       .run = move({{mine->file, !mine->unused}}, false)};
    // Keeping makes sense only for a plug-in that has a licence state on this rig; for others
    // licenceOf() gives nothing.
    if (rigs.uadEnabled && rigs.thisRig && licenceOf(*rigs.thisRig, *mine))
        menu << Action{.title = m_rigs.uadKept(mine->file) ? "Stop Keeping (UAD)"
                                                           : "Keep - It's Licensed (UAD)",
                       .run = [this, file = mine->file] { m_rigs.toggleUADKeep(file); }};
    return menu << Action{.title = "Show in Finder", .run = [this, place = placeOf(*mine)] {
                              m_common.mac.workspace.reveal({place});
                          }};
}
