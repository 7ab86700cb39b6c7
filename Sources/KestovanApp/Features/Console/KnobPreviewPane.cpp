/*
 * Shows one knob map as a board of layouts under a header, or a hint when there is none to show.
 * The first function given to follow gathers the map, its id in the session and the added layouts
 * into a Shown; the second builds the whole pane from it. Add Layout in the header writes to
 * m_added, which the first function reads, so the new empty layout comes back through the same
 * path as a change of map.
 */
#include "KestovanApp/Features/Console/KnobMapPanes.h"

#include "KestovanApp/Layout/Pieces.h"
#include "KestovanKit/Base/Follow.h"

namespace {

struct Shown {
    std::optional<KnobMap> map;
    std::optional<QString> id; // in the session: it can be edited
    QStringList added;
    bool operator==(const Shown &) const = default;
};

// Needs now.map to be set; the pane returns early with its hint when it isn't. The map's own grids
// come first, then the added ones.
QList<KnobMap::Grid> gridsOf(const Shown &now)
{
    QList<KnobMap::Grid> grids = now.map->grids();
    // An added layout that the map has by now is skipped, so it isn't listed twice once a knob has
    // landed on it.
    for (const QString &layout : now.added)
        if (!now.map->layouts.contains(layout)) grids << KnobMap::Grid::empty(layout);
    return grids;
}

QString functionHelp(const QString &function)
{
    return function == "Inserts" ? "Used for this plug-in when it's opened through Inserts"
                                 : "Made through the S6's " + function +
                                       ": used for every plug-in of that kind opened through it";
}

Line note(const QString &text, const QString &help = {})
{
    return {.text = text,
            .tone = Tone::Secondary,
            .size = Theme::Text::Secondary,
            .wraps = false,
            .help = help};
}

Group header(ConsoleKnobMaps &knobs, const Shown &now, const QList<KnobMap::Grid> &grids,
             const std::function<void(QString)> &add)
{
    Group head = row({Line{.text = now.map->name,
                           .symbol = "dial.medium",
                           .size = Theme::Text::Strong,
                           .wraps = false}});
    if (const auto function = now.map->functionName())
        head.parts << Part(note(*function, functionHelp(*function)), "function");
    // What is left here is offered in the menu. Added empty layouts are in grids too: with three
    // standard layouts, one in the map and one added, a single one remains.
    QStringList missing = KnobMap::standardLayouts();
    for (const KnobMap::Grid &grid : grids)
        missing.removeAll(grid.name);
    if (now.id)
        head.parts << Part(note("Drag to swap within a layout, or onto another layout to copy"),
                           "hint");
    head.parts << Space{};
    if (now.id && !missing.isEmpty()) {
        Action menu{.title = "Add Layout",
                    .help = "Show an empty layout to drag knobs onto - from the Knob Module onto "
                            "the Master Module, say",
                    .symbol = "plus.rectangle.on.rectangle",
                    .look = Action::Bare};
        // The action runs long after this function has returned, so add and layout are captured by
        // value.
        for (const QString &layout : missing)
            menu.submenu << Action{.title = KnobMap::surfaceName(layout).full,
                                   .run = [add, layout] { add(layout); }};
        head.parts << menu;
    }
    head.parts << Action{.title = "Close",
                         .run = [&knobs] { knobs.closePreview(); },
                         .symbol = "xmark.circle.fill",
                         .look = Action::Symbol};
    return head;
}

} // namespace

KnobPreviewPane::KnobPreviewPane(ConsoleEditor &editor) : m_board(editor.knobMaps.edits)
{
    ConsoleKnobMaps &knobs = editor.knobMaps;
    follow(
        this,
        [this, &knobs] { return Shown{knobs.preview(), knobs.now().selected, m_added.value()}; },
        [this, &knobs](Shown now) {
            if (!now.map) {
                set({.parts = {emptyPanel({"Knob maps", "dial.medium",
                                           "Left: maps to bring in - from EuControl on this Mac, a "
                                           "profile or another session. Right: the maps in this "
                                           "session, which Save to Session writes. Click a map on "
                                           "either side to see its knobs and faders here; drag one "
                                           "onto another to swap them."}),
                               Space{}},
                     .margins = {10, 10, 10, 10}});
                return;
            }
            // Compares the id of the map shown before with the new one, as exchange stores the new
            // id and returns the old. Closing the preview returns above without touching m_id, so
            // opening the same map again keeps its added layouts.
            if (std::exchange(m_id, now.map->id()) != m_id) {
                // The snapshot was taken before m_added is emptied, so its copy must be cleared
                // too. Otherwise this pass would draw the previous map's empty layouts on the new
                // one.
                now.added.clear();
                m_added = QStringList();
            }
            // Board and header get the same grids, so the menu leaves out just what the board
            // shows.
            const auto grids = gridsOf(now);
            m_board.show(*now.map, grids, now.id);
            const auto add = [this](const QString &layout) {
                m_added = m_added.value() + QStringList{layout};
            };
            const Group board{
                .parts = {&m_board, Space{}}, .margins = {0, 0, Theme::gap, 0}, .scrolls = true};
            set({.parts = {Part(header(knobs, now, grids, add), "header"), Part(board, "board")},
                 .spacing = Theme::gap,
                 .margins = {Theme::margin, Theme::gap, Theme::step, Theme::gap}});
        });
}
