/*
 * Builds a whole window as a description made from one value, Main, and builds it again from the
 * new value when that changes. Handlers in the description never touch widgets: they go through
 * change(), which replaces the value in the State, and MainWindow follows that and sets the new
 * description. What has no effect in the sample is only noted in done. The handlers hold the State
 * by reference, so it has to outlive the window. Rows are found again by profile id or setting
 * name, which therefore have to be unique.
 */
#pragma once

#include "KestovanApp/Layout/Menus.h"
#include "KestovanApp/Layout/Pane.h"
#include "KestovanApp/Layout/Pieces.h"
#include "KestovanKit/Base/Follow.h"

// A window like the main application's, on a small state of its own.
namespace sample {

// mainState() fills this by position, so the order of the fields matters, and a new one belongs at
// the end or into each of those lists.
struct Profile {
    QString id, name, note;
    // Stands in when a profile names no marks, as "evening" does in mainState(). A list that is
    // given replaces it and isn't added to it.
    QList<Cell::Mark> marks = {{"person"}};
    Tone tone = Tone::Secondary;
    bool operator==(const Profile &) const = default;
};

// A preference as it is now and as the profile has it. Whether the two differ is worked out anew
// where it is needed and isn't stored, so it can't go stale.
struct Setting {
    QString group, name, now, saved;
    bool ticked = false;
    // An index into the two choices in settingRow(): 0 loads, 1 only stores. Other numbers would
    // read past the end of that list.
    int recall = 0;
    QString capsule = {};
    Line note = {};
    bool operator==(const Setting &) const = default;
};

// The comparison isn't just for tests: QProperty uses it to tell nobody when a value is set that
// equals the old one. A field that were left out of it could change without the window following.
struct Main {
    QList<std::pair<QString, QList<Profile>>> places;
    QString selected;
    QList<Setting> settings;
    QString filter;
    bool onlyDifferences = false, showsInfo = false, showsSidebar = true, changed = true;
    // 0 is the page with the preferences; any other tab shows the empty page.
    int tab = 0;
    QString status = "“Evening Mix” will be loaded when Pro Tools quits";
    QStringList done; // what a person did
    bool operator==(const Main &) const = default;
};

using State = QProperty<Main>;

// Works on a copy and sets it once, so whoever follows the state sees all the changes of one call
// together. Don't call it from within the function handed to it: the outer call would write its
// older copy over the inner change.
inline void change(State &state, const std::function<void(Main &)> &change)
{
    Main now = state;
    // The parameter hides the function of the same name, so this calls what was handed in, not
    // change() itself.
    change(now);
    state = now;
}

// The text is copied into the handler, the state is not. Each call of the handler adds one entry,
// also when the same one is already there.
inline Handler<void()> doing(State &state, const QString &what)
{
    return [&state, what] { change(state, [&](Main &now) { now.done << what; }); };
}

inline Row settingRow(State &state, const Setting &setting)
{
    // Decides three things: whether the row can be ticked, the arrow's tone, and whether the saved
    // value is set in strong type.
    const bool differs = setting.now != setting.saved;
    Cell cell{.lines = {{setting.name}}, .ticked = setting.ticked, .canTick = differs};
    if (!setting.note.text.isEmpty()) cell.lines << setting.note;
    if (!setting.capsule.isEmpty()) cell.capsules << setting.capsule;
    const QStringList recalls{"Load", "Store Only"};
    // Keeps the name and not the setting or its position, as the list may have been replaced by
    // the time someone chooses. If no setting has the name any more, nothing changes.
    const auto recall = [&state, id = setting.name](int chosen) {
        change(state, [&](Main &now) {
            for (Setting &one : now.settings)
                if (one.name == id) one.recall = chosen;
        });
    };
    // The fixed widths keep the values of all rows in line below each other, whatever their texts.
    // The menu's choices are made only when it is asked for them, from copies, because the setting
    // may be gone by then.
    cell.trailing = {{setting.now, Tone::Secondary, 96, Qt::AlignRight},
                     {.tone = differs ? Tone::Accent : Tone::Faint, .symbol = "arrow.right"},
                     {setting.saved, Tone::Normal, 96, Qt::AlignLeft,
                      differs ? Theme::Text::Strong : Theme::Text::Body},
                     {.text = recalls[setting.recall],
                      .width = 88,
                      .menu = [=, now = setting.recall] { return choices(recalls, now, recall); },
                      .name = "When Loading"}};
    return {setting.name, {cell}};
}

// All places go into a single list, each under a heading. The ids therefore have to differ between
// places too, even for profiles of the same name, as with "anna" and "anna2".
inline Group sidebar(State &state, const Main &now)
{
    QList<Row> rows;
    for (const auto &[place, profiles] : now.places) {
        rows << section(place);
        for (const Profile &profile : profiles) {
            Cell cell{.lines = {{profile.name}}, .marks = profile.marks};
            if (!profile.note.isEmpty()) cell.lines << Line{profile.note, profile.tone};
            rows << Row{profile.id, {cell}};
        }
    }
    const auto select = [&state](const QStringList &ids) {
        // value(0) gives an empty text when nothing is selected, where first() would need an
        // entry. The sidebar then shows no profile as selected.
        change(state, [&](Main &now) { now.selected = ids.value(0); });
    };
    // The entries are the same for every profile, so the ids are ignored, and done tells what was
    // chosen but not for which row.
    const auto menu = [&state](const QStringList &) {
        return QList<Action>{
            {.title = "Rename…", .run = doing(state, "rename")},
            {.title = "Delete…", .run = doing(state, "delete"), .destructive = true}};
    };
    Group foot{.parts = {Action{.title = "New Profile from Pro Tools…",
                                .run = doing(state, "new"),
                                .symbol = "plus.circle",
                                .look = Action::Bare},
                         Action{.title = "Load Key Session…",
                                .run = doing(state, "key"),
                                .symbol = "key",
                                .look = Action::Bare}},
               .spacing = 0,
               .margins = {8, 6, 8, 8}};
    Group side = column({List{.name = "Profiles",
                              .rows = rows,
                              .selected = QStringList{now.selected},
                              .select = select,
                              .menu = menu},
                         Rule{}, foot});
    side.ground = Group::Sidebar;
    side.width = 210;
    return side;
}

inline Group toolbar(State &state, const Main &now)
{
    // Takes a pointer to the flag's member, so one function serves both columns. The flag is read
    // when the button is pressed, not when the toolbar is built.
    const auto flip = [&state](bool Main::*flag) {
        return [&state, flag] { change(state, [&](Main &now) { now.*flag = !(now.*flag); }); };
    };
    const auto tool = [&](const QString &title, const QString &symbol) {
        return Action{
            .title = title, .run = doing(state, title), .symbol = symbol, .look = Action::Symbol};
    };
    Action sidebar = tool(now.showsSidebar ? "Hide Sidebar" : "Show Sidebar", "sidebar.left");
    // Replaces the handler from tool(), which would only have noted the title in done.
    sidebar.run = flip(&Main::showsSidebar);
    Action info = tool("Profile Info", "sidebar.right");
    info.run = flip(&Main::showsInfo);
    const auto tab = [&state](int tab) { change(state, [&](Main &now) { now.tab = tab; }); };
    const auto filter = [&state](const QString &text) {
        change(state, [&](Main &now) { now.filter = text; });
    };
    return bar({Part(sidebar, "sidebar"), Space{},
                Segments{{"Preferences", "Live Settings", "Finder Windows", "EUCON"}, now.tab, tab},
                Space{}, tool("Read Settings Again", "arrow.clockwise"),
                tool("Update Profile…", "arrow.triangle.2.circlepath"),
                tool("Edit Profile", "pencil"),
                Field{.label = {},
                      .text = now.filter,
                      .typed = filter,
                      .hint = "Filter settings",
                      .width = 168,
                      .search = true},
                info},
               Theme::bar, Group::Window, 4);
}

// The filter is only passed on to the list here, while "Only differences" leaves rows out before
// the list sees them.
inline Group preferences(State &state, const Main &now)
{
    QList<Row> rows;
    QString group;
    int ticked = 0;
    for (const Setting &setting : now.settings) {
        // Counted before rows are left out, so the number on the button also covers ticked
        // settings that don't show. With mainState() it is 3.
        ticked += setting.ticked;
        if (now.onlyDifferences && setting.now == setting.saved) continue;
        // exchange() gives back the group before and stores the new one, so a heading comes in
        // only where the group changes. Settings of one group have to stand together, or it would
        // get several headings. As hidden settings are skipped above, a group without any
        // differences has no heading either.
        if (std::exchange(group, setting.group) != setting.group) rows << section(setting.group);
        rows << settingRow(state, setting);
    }
    // Ticking all leaves out settings that are the same in both, as their rows can't be ticked one
    // by one. In mainState() 7 of the 10 are ticked by it, also while a filter hides some.
    // Unticking clears every one.
    const auto tickAll = [&state](bool on) {
        return [&state, on] {
            change(state, [on](Main &now) {
                for (Setting &one : now.settings)
                    one.ticked = on && one.now != one.saved;
            });
        };
    };
    // Takes the tick as it comes, without comparing the values as tickAll() does. That the setting
    // differs is left to canTick in settingRow().
    const auto tick = [&state](const QString &id, bool on) {
        change(state, [&](Main &now) {
            for (Setting &one : now.settings)
                if (one.name == id) one.ticked = on;
        });
    };
    return tabPage(
        {Action{.title = "Only differences",
                .run =
                    [&state] {
                        change(state,
                               [](Main &now) { now.onlyDifferences = !now.onlyDifferences; });
                    },
                .look = Action::Switch,
                .checked = now.onlyDifferences},
         Action{.title = "Tick All", .run = tickAll(true)},
         Action{.title = "Untick All", .run = tickAll(false)},
         Part(Action{.title = QString("Load %1 into Pro Tools…").arg(ticked),
                     .run = doing(state, "load"),
                     .enabled = ticked > 0,
                     .symbol = "arrow.up.document",
                     .look = Action::Main},
              "load")},
        {"Pro Tools is open. It only reads its preferences when it starts, so loading needs a "
         "restart - or happens when you quit it.",
         Tone::Secondary, "arrow.clockwise.circle"},
        {List{.name = "Preferences",
              .rows = rows,
              .look = List::Lined,
              .filter = now.filter,
              .tick = tick}});
}

// Gets no State because nothing in it can be pressed. Only the status text comes from the value;
// the rest is fixed.
inline Group statusBar(const Main &now)
{
    const auto small = [](const QString &text, const QString &symbol = {},
                          std::optional<Tone> tint = {}) {
        return Line{text, Tone::Secondary, symbol, Theme::Text::Secondary, tint};
    };
    Line name = small("Evening Mix");
    // Set apart from the quieter words around it, with which it shares the closer spacing of the
    // inner row.
    name.tone = Tone::Normal;
    return bar({row({small("Profile:", "lock.fill"), name, small(" Saved Dec 19 · PT 2024.6")}, 4),
                Rule{}, small("Pro Tools is open", "circle.fill", Tone::Waiting), Rule{},
                small(now.status), Space{}},
               Theme::statusBar, Group::Window, 10);
}

// The facts are fixed text, so the column looks the same whichever profile is selected.
inline Group infoColumn(State &state)
{
    Group info{
        .parts = {facts({{"Profile"},
                         {"Name", "Evening Mix"},
                         {"Saved", "Dec 19, 2026 at 23:05"},
                         {"Holds", "212 preferences, 9 live settings"},
                         {"File"},
                         {"Location", "This Rig"},
                         {"Check", "Unchanged since saved"}}),
                  row({Action{.title = "Show in Finder", .run = doing(state, "show")}, Space{}})},
        .spacing = Theme::margin,
        .margins = {Theme::margin, Theme::margin, Theme::margin, Theme::margin},
        .ground = Group::Window,
        .width = 260,
        .scrolls = true};
    return info;
}

// From the outside in: the sidebar beside the detail, and in that from top to bottom the toolbar,
// the banner, the page with the info column, and the status bar. Parts that are switched off are
// left out of the lists together with their rule, so no stray line stays behind.
inline Group mainWindow(State &state, const Main &now)
{
    QList<Part> detail{Part(toolbar(state, now), "toolbar"), Rule{}};
    // "Not Now" clears the flag, and the next description has no banner. The other buttons only
    // note what was pressed and leave it standing.
    if (now.changed)
        detail << banner(
            {"3 preferences changed from “Evening Mix”. Restart Pro Tools to load "
             "them, or make them by hand. 2 more in the list won't change with a "
             "restart.",
             "clock.arrow.circlepath",
             Tone::Attention,
             {{"Not Now", [&state] { change(state, [](Main &now) { now.changed = false; }); }},
              {"View Changes…", doing(state, "view")},
              {"Load When Pro Tools Quits", doing(state, "wait")},
              {.title = "Restart Pro Tools & Load",
               .run = doing(state, "restart"),
               .isDefault = true}}});
    const Group page =
        now.tab ? emptyPage({"Nothing here yet", "folder", "This tab is not part of the sample."})
                : preferences(state, now);
    QList<Part> middle{Part(page, "page")};
    if (now.showsInfo) middle << Rule{} << infoColumn(state);
    detail << Part(row(middle, 0), "middle") << Rule{} << Part(statusBar(now), "status");
    Group right = column(detail);
    right.ground = Group::Page;
    QList<Part> parts{Part(right, "detail")};
    // The sidebar has to come first in the row, so a new list is made with the detail behind it.
    if (now.showsSidebar) parts = QList<Part>{Part(sidebar(state, now), "sidebar"), Rule{}} + parts;
    Group window = row(parts, 0);
    // Adds each file as an entry of its own, in the order in which they are handed over.
    window.dropped = [&state](const QStringList &files) {
        change(state, [&](Main &now) { now.done << files; });
    };
    return window;
}

class MainWindow : public Pane {
public:
    explicit MainWindow(State &state)
    {
        resize(1080, 720);
        // The first function reads the value, the second turns it into a description. Everything
        // that shows goes this way, so a handler needs only to change the state.
        follow(
            this, [&state] { return state.value(); },
            [this, &state](const Main &now) { set(mainWindow(state, now)); });
    }
};

// Covers the cases that the builders above tell apart: profiles with and without a note or marks
// of their own, and settings that are the same, differ, are ticked, or have a capsule or note.
inline Main mainState()
{
    const Cell::Mark key{"key.fill", Tone::Attention};
    Main state;
    state.places = {
        {"This Rig",
         {{"anna", "Anna", "Dec 14, 2026 at 18:20", {{"person.fill", Tone::Good}, key}},
          {"evening", "Evening Mix", "Dec 19, 2026 at 23:05"},
          {"ben", "Ben - Tracking", "Nov 30, 2026 at 09:41", {{"person", Tone::Good}}},
          {"old", "Old mix room", {}, {{"exclamationmark.triangle", Tone::Attention}}}}},
        {"Profiles (on TRAVEL)",
         {{"anna2", "Anna", "Same as the copy in This Rig"},
          {"chloe",
           "Chloe",
           "Not used - a newer “Chloe” is in This Rig",
           {{"person"}},
           Tone::Attention}}},
        {"This Mac",
         {{"room",
           "Room Default",
           "Oct 2, 2026 at 10:00",
           {{"person"}, {"arrow.uturn.backward.circle.fill"}}}}}};
    // Has to be the id of one of the profiles above, not its name, or the sidebar shows no
    // selection.
    state.selected = "evening";
    // By position: group, name, now, saved, ticked, recall, capsule, note. Only settings whose two
    // values differ are ticked here, as in the window itself, and those of a group follow one
    // another for the headings.
    state.settings = {
        {"Display", "Draw Grids in Edit Window", "Off", "On", true},
        {"Display", "Organize Plug-In Menus By", "Category", "Manufacturer", true},
        {"Display", "Draw Waveforms Rectified", "Off", "Off"},
        {"Operation",
         "Timeline Insertion/Play Start Marker Follows Playback",
         "On",
         "Off",
         false,
         0,
         "per session",
         {"Saved in each session - the open session's setting wins", Tone::Secondary}},
        {"Operation", "Latch Forward/Rewind", "On", "On"},
        {"Operation", "Audio During Fast Forward/Rewind", "Off", "On", true, 0, "at quit"},
        {"Playback Engine", "H/W Buffer Size", "128", "512", false, 1, "room"},
        {"Playback Engine",
         "Disk Cache Size",
         "Normal",
         "8 GB",
         false,
         0,
         {},
         {"Can't be read reliably here - left alone", Tone::Attention, "exclamationmark.triangle"}},
        {"Plug-in Favorites",
         "Insert Favorites",
         "12 plug-ins",
         "14 plug-ins",
         false,
         0,
         {},
         {"Not installed on this Mac, left out when loading: Halden Plate, Brune Comp",
          Tone::Secondary, "puzzlepiece.extension"}},
        {"Plug-in Favorites", "AudioSuite Favorites", "3 plug-ins", "3 plug-ins"}};
    return state;
}

} // namespace sample
