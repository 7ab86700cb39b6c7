/*
 * Lists the session's tracks with a search field, a menu of track types and a count, and lets them
 * be picked and dragged. Typing, choosing types and clicking change only the document; follow then
 * takes a new Shown from it and describe builds the pane again. Rows, selection and places all use
 * the track's guid as their key. What a drag carries is kept in the document too, from dragTracks
 * until endDrag.
 */
#include "KestovanApp/Features/Console/TrackListPane.h"

#include "KestovanApp/Features/Console/ConsoleStrips.h"
#include "KestovanApp/Layout/Pieces.h"
#include "KestovanKit/Base/Follow.h"

using namespace S6Editor;

namespace {

struct Shown {
    SessionPointer session;
    TrackList list;
    // Track guid to the text for where that track sits.
    QHash<QString, QString> places;
    bool operator==(const Shown &) const = default;
};

// Names the chosen types for the tooltip. The loop goes through the filters by number because a
// QSet has no fixed order; so the same choice gives the same text each time.
QString summaryOf(const QSet<Filter> &kinds)
{
    if (kinds.size() == filterCount) return "All Types";
    QStringList names;
    for (int i = 0; i < filterCount; ++i)
        if (kinds.contains(Filter(i))) names << filterName(Filter(i));
    return names.isEmpty() ? "No Types" : names.join(", ");
}

Action typesMenu(S6EditorModel &document, const TrackList &now)
{
    const bool all = now.kinds.size() == filterCount;
    Action types{.title = "Types",
                 .help = "Showing: " + summaryOf(now.kinds) +
                         ". Click to choose which track types to list.",
                 .symbol = all ? "line.3.horizontal.decrease.circle"
                               : "line.3.horizontal.decrease.circle.fill",
                 .look = Action::Bare};
    for (int i = 0; i < filterCount; ++i) {
        // Starts from the document's present types rather than from the snapshot, so that several
        // clicks in a row add up. The filter is captured by value since i moves on.
        const auto flip = [&document, filter = Filter(i)] {
            QSet<Filter> kinds = document.trackList().kinds;
            // remove returns false if the type wasn't in the set, and then it is added. With types
            // 0 and 2 chosen, flipping 2 leaves 0, and flipping it again brings 2 back.
            if (!kinds.remove(filter)) kinds << filter;
            document.setKinds(kinds);
        };
        types.popover << Action{
            .title = filterName(Filter(i)), .run = flip, .checked = now.kinds.contains(Filter(i))};
    }
    types.popover
        << Rule{}
        << Action{.title = "Show All Types",
                  .run = [&document] { document.setKinds(allFilters()); },
                  .enabled = !all}
        << Rule{}
        << Action{.title = "Show Track Type in List",
                  .run = [&document] { document.setShowType(!document.trackList().showType); },
                  .checked = now.showType};
    return types;
}

Row trackRow(const S6::Track &track, const Shown &now, const PTPalette &palette)
{
    // A kind without an S6 type can't go on a fader. Such a track is still listed, but dimmed and
    // with another help text.
    const bool placeable = track.kind.s6Type().has_value();
    const bool folder = track.kind.isFolder();
    Cell cell{.lines = {{.text = track.name,
                         .tone = placeable ? Tone::Normal : Tone::Secondary,
                         .size = folder ? Theme::Text::Strong : Theme::Text::Body}},
              .swatch = colourOf(track, palette)};
    if (folder) cell.marks << Cell::Mark{"folder"};
    if (now.list.showType)
        cell.trailing << Trailing{
            .text = track.kind.label(), .tone = Tone::Secondary, .size = Theme::Text::Small};
    // A track that is on no fader isn't in the hash; value then gives an empty string and the
    // label is left out.
    if (const QString place = now.places.value(track.guid); !place.isEmpty())
        cell.trailing << Trailing{
            .text = place, .tone = Tone::Secondary, .size = Theme::Text::Small, .name = "on fader"};
    const QString help = placeable
                             ? "Click to select, ⇧-click a range, ⌘-click to add. Then click a "
                               "fader, or drag onto one."
                             : "Folder tracks can't be placed on the S6 from here yet.";
    return {.id = track.guid, .cells = {cell}, .help = help};
}

// With 12 of 40 tracks visible and 3 picked this gives "3 selected · 12 of 40", and with none
// picked "12 of 40". The picked ones are counted as the document holds them, not cut down to the
// visible rows. Without a session the total is 0.
QString countText(const Shown &now, qsizetype visible)
{
    const QString count = QString::number(visible) + " of " +
                          QString::number(now.session ? now.session->tracks.size() : 0);
    const qsizetype picked = now.list.picked.size();
    return picked ? QString::number(picked) + " selected · " + count : count;
}

Group describe(ConsoleEditor &editor, const Shown &now)
{
    S6EditorModel &document = editor.document;
    // Asked from the document and not held in Shown. The query and the types are in Shown, so
    // changing either still leads to a new list.
    const QList<S6::Track> visible = document.visibleTracks();
    QList<Row> rows;
    // The guids in the order of the rows. clickTrack gets them with each click, since a range
    // picked with ⇧ depends on the order on screen.
    QStringList ids;
    for (const S6::Track &track : visible) {
        rows << trackRow(track, now, editor.palette);
        ids << track.guid;
    }
    const Field search{.label = {},
                       .text = now.list.query,
                       .typed = [&document](const QString &text) { document.setQuery(text); },
                       .hint = "Search tracks",
                       .search = true};
    const Line count{.text = countText(now, visible.size()),
                     .tone = Tone::Secondary,
                     .size = Theme::Text::Secondary,
                     .wraps = false};
    Group head{
        .parts = {search, row({Part(typesMenu(document, now.list), "types"), Space{}, count})},
        .spacing = 6,
        .margins = {Theme::gap, 10, Theme::gap, 2}};
    QList<Part> parts{Part(head, "head")};
    // Only said when there is a session; without one the list is just empty.
    if (now.session && visible.isEmpty())
        parts << Group{.parts = {Line{"No tracks match.", Tone::Secondary}},
                       .margins = {Theme::margin, 2 * Theme::step, Theme::margin, 0}};
    parts << List{.name = "Tracks",
                  .rows = rows,
                  .look = List::Dense,
                  .selected = now.list.picked,
                  .click =
                      [&document, ids](const QString &id, Qt::KeyboardModifiers modifiers) {
                          document.clickTrack(id, ids, clickOf(modifiers));
                      },
                  .drag = [&document](const QString &id) { document.dragTracks(id); },
                  .dragEnd = [&document] { document.endDrag(); }};
    Group pane = column(parts);
    pane.ground = Group::Sidebar;
    return pane;
}

} // namespace

TrackListPane::TrackListPane(ConsoleEditor &editor)
{
    const S6EditorModel &document = editor.document;
    // The places are part of the snapshot, so putting a track on a fader changes its row here
    // although the track itself stays the same.
    follow(
        this,
        [&document] {
            return Shown{document.session(), document.trackList(), document.whereTracksAre()};
        },
        [this, &editor](const Shown &now) { set(describe(editor, now)); });
}
