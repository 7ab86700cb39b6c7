/*
 * Describes a sample window that compares plug-ins across several rigs, all of it drawn from one
 * plain value. rigsWindow turns a Rigs into a tree of parts, with pluginTable making its table.
 * The callbacks in that tree write to the QProperty, and RigsWindow follows the property and sets
 * a fresh tree, so no part keeps data of its own. The structs compare by value because a QProperty
 * tells nobody when it is given an equal value. rigsState supplies the data to start from.
 */
#pragma once

#include "KestovanApp/Layout/Menus.h"
#include "KestovanApp/Layout/Pane.h"
#include "KestovanApp/Layout/Pieces.h"
#include "KestovanKit/Base/Follow.h"

// A table of plug-ins, on a small state of its own.
namespace sample {

// A default Version stands for a plug-in that isn't there: its text is the dash that pluginTable
// looks for to use the quieter tone.
struct Version {
    QString text = "—";
    Line issue = {}, licence = {};
    bool unused = false;
    bool operator==(const Version &) const = default;
};

// Versions belong to rigs by position alone: versions[i] lands under the column of rigs[i]. Adding
// or removing a rig in one list shifts nothing in the other.
struct Plugin {
    QString name, maker, type;
    QList<Version> versions; // one a rig
    bool operator==(const Plugin &) const = default;
};

// reference is an index into rigs, and -1 means none. selected holds plug-in names, which are also
// the ids of the table's rows.
struct Rigs {
    QList<Column> rigs;
    QList<Plugin> plugins;
    QString name = "Studio A", filter;
    QStringList selected;
    int shown = 0, reference = 1;
    bool operator==(const Rigs &) const = default;
};

inline List pluginTable(const Rigs &now)
{
    QList<Row> rows;
    for (const Plugin &plugin : now.plugins) {
        // The name goes in twice, as the row's id and as its first cell, so two plug-ins of one
        // name would share an id.
        Row row{plugin.name,
                {{{{plugin.name}}},
                 {{{plugin.maker, Tone::Secondary}}},
                 {{{plugin.type, Tone::Secondary}}}}};
        for (const Version &version : plugin.versions) {
            Cell cell{{{version.text, version.text == "—" ? Tone::Secondary : Tone::Normal}}};
            // An empty issue or licence adds no line, so a plain version stays one line high. The
            // sample's Brune Gate in the first rig gets "1.0.8", a line "in Unused" and the
            // capsule.
            for (const Line &line : {version.issue, version.licence})
                if (!line.text.isEmpty()) cell.lines << line;
            if (version.unused) cell.capsules << "Unused";
            row.cells << cell;
        }
        rows << row;
    }
    QList<Column> columns{
        {QString("Plug-in (%1)").arg(rows.size()), 190}, {"Manufacturer", 130}, {"Type", 72}};
    // The rigs' columns follow the three fixed ones, in the order in which the cells were added.
    // The star goes on the copy in columns, not on the state. A reference of -1, or one past the
    // last rig, marks no column.
    for (int i = 0; i < now.rigs.size(); ++i) {
        columns << now.rigs[i];
        if (i != now.reference) continue;
        columns.last().symbol = "star.fill";
        columns.last().tint = Tone::Star;
    }
    return {.name = "Plug-ins", .rows = rows, .columns = columns};
}

inline Group rigsWindow(QProperty<Rigs> &state, const Rigs &now)
{
    // Makes a callback for one member. It copies the state as it is when called, not the now that
    // the window was drawn from, so changes made since then are kept. Assigning the whole value
    // back is what notifies the followers. The property is held by reference and must outlive the
    // parts.
    const auto set = [&state](auto member) {
        return [&state, member](const auto &value) {
            Rigs now = state;
            now.*member = value;
            state = now;
        };
    };
    const auto one = [&](const char *title, bool enabled = true) {
        return Action{.title = title, .run = [] {}, .enabled = enabled};
    };
    List table = pluginTable(now);
    table.selected = now.selected;
    table.filter = now.filter;
    table.several = true;
    table.select = set(&Rigs::selected);
    QStringList references{"None"};
    // "None" comes first, so the pop-up's entries are one ahead of the rigs: reference 1 shows
    // entry 2, "Studio B". refer takes the one off again, and choosing "None" gives 0 - 1 = -1.
    for (const Column &rig : now.rigs)
        references << rig.title;

    const Action rename{
        .title = "Rename…",
        .look = Action::Bare,
        .popover = {
            Field{.label = "Rig name", .text = now.name, .done = set(&Rigs::name), .width = 220}}};
    const Group name{
        .parts = {row({Line{.text = now.name, .size = Theme::Text::Title}, rename, Space{}}),
                  Line{"This Mac · Pro Tools 2024.6 · 318 AAX, 42 Waves, 6 in Unused",
                       Tone::Secondary,
                       {},
                       Theme::Text::Secondary}},
        .spacing = 0};
    const auto refer = [&state](int chosen) {
        Rigs now = state;
        now.reference = chosen - 1;
        state = now;
    };
    // "Move to Unused" depends on the selection. As selecting a row writes the state, the window
    // is drawn again and the button follows.
    Group commands{.parts = {row({Segments{{"Differences", "Missing", "All", "In Unused Here",
                                            "UAD Unlicensed"},
                                           now.shown,
                                           set(&Rigs::shown)},
                                  Field{.label = {},
                                        .text = now.filter,
                                        .typed = set(&Rigs::filter),
                                        .hint = "Filter plug-ins or manufacturers",
                                        .width = 240,
                                        .search = true}}),
                             row({one("Move to Unused", !now.selected.isEmpty()), one("Move Back"),
                                  one("Undo Move", false)})},
                   .flow = Group::Beside,
                   .margins = {Theme::margin, Theme::gap, Theme::margin, Theme::gap},
                   .ground = Group::Page};
    Group content{.parts = {table}, .margins = {8, 0, 8, 0}, .ground = Group::Page};
    return column(
        {Part(bar({name, Space{}, Line{"Reference rig"},
                   popUp("Reference rig", references, now.reference + 1, refer),
                   Action{.title = "Match This Rig…", .symbol = "arrow.left.arrow.right"}},
                  60),
              "head"),
         Rule{}, Part(commands, "commands"),
         bar({Line{"UAD: System Profile of Dec 2, 2026 at 14:10 · 37 licensed · 4 without a "
                   "licence",
                   Tone::Secondary, "waveform.badge.magnifyingglass", Theme::Text::Secondary},
              Space{}, one("Import UAD Profile…"), one("Move Unlicensed UAD…")},
             44, Group::Page),
         Part(content, "table"), Rule{},
         bar({Line{"3 rigs · ~/Documents/Kestovan/Rigs",
                   Tone::Secondary,
                   {},
                   Theme::Text::Secondary},
              Space{}, one("Rig Folder…"), one("Copy Report"),
              Action{.title = "Refresh", .symbol = "arrow.clockwise", .look = Action::Symbol}},
             44)});
}

// Holds the property by reference, so the state must be declared before the window and outlive it.
class RigsWindow : public Pane {
public:
    explicit RigsWindow(QProperty<Rigs> &state)
    {
        resize(1180, 700);
        // The whole state is the slice that is watched, so a change to any member draws the window
        // again.
        follow(
            this, [&state] { return state.value(); },
            [this, &state](const Rigs &now) { set(rigsWindow(state, now)); });
    }
};

// The issues are written out by hand to fit the default reference, rigs[1]: "3.1.0" is older than
// Studio B's "3.4.2". The two empty versions of the last plug-in become dashes.
inline Rigs rigsState()
{
    const Line older{"older", Tone::Attention}, missing{"missing", Tone::Danger};
    return {.rigs = {{"Studio A (this Mac)", 190, "PT 2024.6 · 2 hours ago"},
                     {"Studio B", 190, "PT 2024.10 · yesterday"},
                     {"Travel Rig", 190, "PT 2023.12 · 2 weeks ago"}},
            .plugins =
                {{"Brune Comp", "Brune", "AAX", {{"3.1.0", older}, {"3.4.2"}, {"3.4.2"}}},
                 {"Brune Gate",
                  "Brune",
                  "AAX",
                  {{"1.0.8", {"in Unused", Tone::Accent}, {}, true}, {"1.0.8"}, {"—", missing}}},
                 {"Halden Plate", "Halden Audio", "AAX", {{"—", missing}, {"5.2"}, {"5.1", older}}},
                 {"Tidewater EQ", "Tidewater", "Waves", {{"14.0"}, {"14.0"}, {"13.2", older}}},
                 {"UAD Marlow 76",
                  "Universal Audio",
                  "AAX",
                  {{"11.4", {"not on reference", Tone::Accent}, {"UAD-2 authorized", Tone::Good}},
                   {},
                   {}}}},
            .selected = {"Brune Gate"}};
}

} // namespace sample
