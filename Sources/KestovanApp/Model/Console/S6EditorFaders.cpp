/*
 * Turns clicks and drags on faders into changes of the strips being edited, which are the locked
 * faders in Locks mode and otherwise those of the selected layout. Faders are positions on the
 * surface and slots are keys in the strips; `slots()` translates between them, and every edit has
 * to pass through it. Placing and moving let `S6Placement` work out the new strips, then `accept`
 * stores them through `setCurrent` as one undoable change and selects where they landed.
 */
#include "KestovanApp/Model/Console/S6EditorModel.h"

using namespace S6Editor;
using S6::Assignment;

bool S6EditorModel::goesAround() const
{
    return console().mode == Mode::Layouts && console().bankAround;
}

S6Slots S6EditorModel::slots() const
{
    // The locks are handed over only when the layout goes around them, so the same fader can mean
    // another slot after the mode or that setting changes.
    const int faders = console().faderCount;
    return goesAround() ? S6Slots(faders, document().surface.locks) : S6Slots(faders);
}

S6Placement::Way S6EditorModel::way() const
{
    return console().insert ? S6Placement::Way::Insert : S6Placement::Way::Replace;
}

void S6EditorModel::setCurrent(const S6::Strips &strips, std::optional<QString> message)
{
    // In layout mode without a valid layout the surface stays as it is, and `change` then ignores
    // it.
    preview({}); // nothing changes behind one
    S6::Surface surface = document().surface;
    if (console().mode == Mode::Locks)
        surface.locks = strips;
    else if (layout())
        surface.layouts[console().layoutIndex].strips = strips;
    change(std::move(surface), std::move(message));
}

QString S6EditorModel::names(const QList<Assignment> &strips) const
{
    QStringList names;
    for (const Assignment &strip : strips)
        names << nameOf(strip);
    return names.join(", ");
}

QStringList S6EditorModel::notesOn(const S6Placement::Placed &placed) const
{
    // Two different losses: fallen strips are no longer in the layout, while unseen ones are still
    // in it without a fader to show them.
    QStringList notes;
    if (!placed.fallen.isEmpty())
        notes << "Pushed past fader " + QString::number(console().faderCount) +
                     " and taken off: " + names(placed.fallen);
    QList<Assignment> unseen;
    // With 16 slots shown and four strips placed from slot 14, this looks at slots 16 and 17.
    // Slots 14 and 15 are visible and need no note.
    for (int slot = std::max(placed.first, slots().shown()); slot < placed.first + placed.count;
         ++slot)
        if (placed.strips.contains(slot)) unseen << placed.strips[slot];
    if (!unseen.isEmpty())
        notes << "In the layout, but past the last unlocked fader: " + names(unseen);
    return notes;
}

void S6EditorModel::accept(const S6Placement::Placed &placed, const QStringList &notes, int fader)
{
    QList<int> filled;
    for (int slot = placed.first; slot < placed.first + placed.count; ++slot)
        filled << slot;
    // Slots without a fader drop out here. If none is left, the fader that was aimed at is
    // selected, so the selection doesn't end up empty.
    const QList<int> selection = slots().faders(filled);
    setCurrent(placed.strips, notes.isEmpty() ? std::nullopt : std::optional(notes.join(" · ")));
    select(selection.isEmpty() ? QList{fader} : selection);
}

void S6EditorModel::select(const QList<int> &faders)
{
    edit(m_console, [&](Console &now) {
        now.selection = faders;
        // The first entry becomes the start of a later range, so callers pass the faders in
        // ascending order. An empty list gives 0.
        now.anchor = faders.value(0);
    });
}

void S6EditorModel::placeTracks(const QStringList &guids, int fader)
{
    if (!session()) return;
    QList<Assignment> placeable;
    QStringList others;
    for (const QString &guid : guids) {
        const S6::Track *track = session()->track(guid);
        // A picked track may be gone from the session; it is passed over.
        if (!track) continue;
        if (track->kind.s6Type())
            placeable << Assignment::track(guid);
        else
            others << track->name;
    }
    if (placeable.isEmpty()) {
        tellProblem("Folder tracks can't be placed yet: the S6 type for them hasn't been seen in a "
                    "session.");
        // Leaves before the picked tracks are let go, so they remain picked.
        return;
    }
    const auto placed =
        S6Placement::put(current(), placeable, slots().slot(fader), console().faderCount, way());
    QStringList notes = notesOn(placed);
    if (!others.isEmpty()) notes << "Not placed (folder tracks): " + others.join(", ");
    accept(placed, notes, fader);
    // While tracks are picked, a click on a fader places them. Without this the next click would
    // place them again.
    pickTracks({});
}

void S6EditorModel::moveFaders(const QList<int> &faders, int to)
{
    const QList<int> from = slots().slotsOf(faders);
    if (from.isEmpty()) return;
    const auto placed =
        S6Placement::move(current(), from, slots().slot(to), console().faderCount, way());
    accept(placed, notesOn(placed), to);
}

void S6EditorModel::clear(const QList<int> &faders)
{
    // All slots are removed from one copy, so a single Undo brings every strip back. Slots that
    // hold nothing do no harm.
    S6::Strips strips = current();
    for (const int slot : slots().slotsOf(faders))
        strips.remove(slot);
    setCurrent(strips);
    // Sorted for the anchor: faders 5 and 2 become 2 and 5, with the anchor at 2.
    QList<int> sorted = faders;
    std::sort(sorted.begin(), sorted.end());
    select(sorted);
}

// Counts strips, not faders: four selected faders of which two are empty give 2.
int S6EditorModel::clearCount(const QList<int> &faders) const
{
    const S6::Strips strips = current();
    const QList<int> held = slots().slotsOf(faders);
    return int(
        std::count_if(held.begin(), held.end(), [&](int slot) { return strips.contains(slot); }));
}

QList<int> S6EditorModel::target(std::optional<int> fader) const
{
    const QList<int> &selection = console().selection;
    // With 2 and 3 selected, a command at 3 concerns both, but one at 5 concerns 5 alone and
    // leaves the selection as it is.
    return !fader || selection.contains(*fader) ? selection : QList{*fader};
}

void S6EditorModel::clickFader(int fader, Click click)
{
    preview({});
    // Picked tracks take precedence, whatever kind of click it was.
    if (const QStringList picked = trackList().picked; !picked.isEmpty()) {
        placeTracks(picked, fader);
        return;
    }
    edit(m_console, [&](Console &now) {
        // The anchor stays put, so the next range starts from it again: with the anchor at 5, a
        // click at 2 selects 2 to 5, and one at 7 then selects 5 to 7.
        if (click == Click::Range) {
            now.selection.clear();
            for (int i = std::min(now.anchor, fader); i <= std::max(now.anchor, fader); ++i)
                now.selection << i;
            return;
        }
        // `removeAll` returns how many it removed; 0 means the fader wasn't selected and is added.
        // Taking away the last one selects it again below.
        if (click == Click::Plain)
            now.selection = {fader};
        else if (!now.selection.removeAll(fader))
            now.selection << fader;
        std::sort(now.selection.begin(), now.selection.end());
        if (now.selection.isEmpty()) now.selection = {fader};
        now.anchor = fader;
    });
}

StripInfo S6EditorModel::info(int fader) const
{
    const auto at = [](const S6::Strips &strips, int slot) {
        const auto found = strips.constFind(slot);
        return found == strips.constEnd() ? std::nullopt : std::optional(*found);
    };
    // Locks are looked up by fader, the layout's strips by slot.
    const auto lock = at(document().surface.locks, fader);
    if (console().mode == Mode::Locks) return {lock, lock.has_value()};
    if (!lock) return {at(current(), slots().slot(fader))};
    // A lock wins over the layout. The last value is the layout's strip hidden beneath it; when
    // the layout goes around the locks, nothing lies beneath.
    return {lock, true, true, goesAround() ? std::nullopt : at(current(), fader)};
}

int S6EditorModel::offSurface() const
{
    if (!goesAround()) return 0;
    const QList<int> held = current().keys();
    // `faders` leaves out slots that have none, so ten strips of which eight have a fader give 2.
    return int(held.size() - slots().faders(held).size());
}

void S6EditorModel::dragFaders(int fader)
{
    // Each start of a drag replaces the whole record, so only one kind of thing is dragged at a
    // time. `landing` and `drop` rely on that.
    m_drag = Drag{.faders = target(fader)};
}

void S6EditorModel::dragTracks(const QString &guid)
{
    const QStringList &picked = trackList().picked;
    m_drag = Drag{.tracks = picked.contains(guid) ? picked : QStringList{guid}};
}

void S6EditorModel::dragLayout(const PortableLayout &layout)
{
    m_drag = Drag{.layout = layout};
}

void S6EditorModel::dragOver(std::optional<int> fader)
{
    edit(m_drag, [&](Drag &now) { now.over = fader; });
}

void S6EditorModel::endDrag()
{
    m_drag = Drag{};
}

QList<int> S6EditorModel::landing() const
{
    const Drag &dragged = drag();
    if (!dragged.over) return {};
    const S6Slots places = slots();
    const bool faders = !dragged.faders.isEmpty();
    // Dragged faders are counted by their slots, as `moveFaders` does, so that the preview matches
    // the drop. A dragged layout counts as 0.
    const int count = int(faders ? places.slotsOf(dragged.faders).size() : dragged.tracks.size());
    return places.faders(S6Placement::landing(places.slot(*dragged.over), count,
                                              console().faderCount, faders && !console().insert));
}

void S6EditorModel::drop(int fader)
{
    // A copy, because `endDrag` empties the record that `drag()` refers to.
    const Drag dragged = drag();
    endDrag();
    // A single fader dropped on itself is left alone. A dragged layout only has its drag ended
    // here.
    if (!dragged.tracks.isEmpty())
        placeTracks(dragged.tracks, fader);
    else if (!dragged.faders.isEmpty() && dragged.faders != QList{fader})
        moveFaders(dragged.faders, fader);
}
