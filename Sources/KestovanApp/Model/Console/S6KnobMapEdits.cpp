/*
 * Brings knob maps into the open session and edits those it has. Each edit copies the document's
 * surface, alters the copy and hands it to `m_editor.change` with a message, so the document stays
 * as it is until then. Maps from elsewhere are matched by target through `knobIndex`, while edits
 * of single knobs look up an id through `find`. The map's own operations return nothing when they
 * don't apply, and then no change is made.
 */
#include "KestovanApp/Model/Console/S6KnobMapEdits.h"

namespace {

QString quoted(const KnobMap &map)
{
    return "“" + map.name + "”";
}

QString knobName(const KnobMap &map, const KnobMap::Place &place)
{
    // A page that isn't there gives an empty list, so the loop finds nothing and the general
    // wording below is used.
    for (const KnobMap::Knob &knob : map.grid(place.layout).pages.value(place.page))
        if (knob.row == place.cell.row && knob.col == place.cell.col)
            return "“" + knob.shownName() + "”";
    return "“the knob”";
}

} // namespace

std::optional<int> S6KnobMapEdits::knobIndex(const KnobMap &map) const
{
    const auto &maps = m_editor.document().surface.knobMaps;
    for (int i = 0; i < maps.size(); ++i)
        if (maps[i].sameTarget(map)) return i;
    return {};
}

QStringList S6KnobMapEdits::ids() const
{
    QStringList ids;
    for (const KnobMap &map : m_editor.document().surface.knobMaps) {
        QString id = map.id();
        // Three maps that share the id "a" become "a", "a+" and "a++". The suffix depends on the
        // order in the list: without the first one, the second becomes "a".
        while (ids.contains(id))
            id += u'+';
        ids << id;
    }
    return ids;
}

std::optional<int> S6KnobMapEdits::find(const QString &id) const
{
    // The ids are made anew for each search, so an id kept from before an edit may by now belong
    // to another map or to none.
    const qsizetype place = ids().indexOf(id);
    return place < 0 ? std::nullopt : std::optional(int(place));
}

// `index` isn't checked here. It must come from `knobIndex` or `find` on the surface as it is now,
// with no change in between.
void S6KnobMapEdits::put(int index, const KnobMap &map, const QString &message)
{
    S6::Surface surface = m_editor.document().surface;
    surface.knobMaps[index] = map;
    m_editor.change(std::move(surface), message);
}

bool S6KnobMapEdits::request(const KnobMap &map)
{
    if (!m_editor.session()) return true;
    S6::Surface surface = m_editor.document().surface;
    if (const auto index = knobIndex(map)) {
        // Only the content is compared. When it differs nothing is touched, and the caller goes on
        // with `replace` or `addLayouts` once the person has chosen.
        if (surface.knobMaps[*index].content() != map.content()) return false;
        m_editor.say("The session already has this " + quoted(map) + " knob map.");
        return true;
    }
    surface.knobMaps << map;
    m_editor.change(std::move(surface),
                    "Added the " + quoted(map) + " knob map. Save to Session writes it in.");
    return true;
}

void S6KnobMapEdits::replace(const KnobMap &map)
{
    if (const auto index = knobIndex(map))
        put(*index, map,
            "Replaced the " + quoted(map) + " knob map. Undo brings the old one back.");
    else
        request(map);
}

void S6KnobMapEdits::addLayouts(const KnobMap &from)
{
    const auto index = knobIndex(from);
    if (!index) {
        request(from);
        return;
    }
    const KnobMap before = m_editor.document().surface.knobMaps[*index];
    // Nothing comes back when `from` has no layout that the session's map lacks.
    const auto extended = before.adding(from);
    if (!extended) {
        m_editor.say("The session's " + quoted(before) +
                     " map already has every layout this one has.");
        return;
    }
    QStringList added = from.layouts;
    // The message names just what is new: if the session's map has B and `from` has A and B, it
    // says A.
    added.removeIf([&](const QString &layout) { return before.layouts.contains(layout); });
    put(*index, *extended, "Added " + added.join(", ") + " to " + quoted(*extended) + ".");
}

void S6KnobMapEdits::remove(const KnobMap &map)
{
    S6::Surface surface = m_editor.document().surface;
    // Compares with `==`, not by target as `knobIndex` does: a different map for the same function
    // stays.
    surface.knobMaps.removeAll(map);
    m_editor.change(std::move(surface),
                    "Removed the " + quoted(map) + " knob map. Undo brings it back.");
}

void S6KnobMapEdits::swap(const QString &id, const QString &layout, int page, KnobMap::Cell one,
                          KnobMap::Cell other)
{
    const auto index = find(id);
    if (!index) return;
    const auto swapped =
        m_editor.document().surface.knobMaps[*index].swapping(layout, page, one, other);
    if (!swapped) return;
    put(*index, *swapped,
        QStringLiteral("Swapped two ") + (KnobMap::isFaders(layout) ? "faders" : "knobs") + " in " +
            quoted(*swapped) + ". Save to Session writes it in.");
}

void S6KnobMapEdits::copy(const QString &id, const KnobMap::Place &from, const KnobMap::Place &to)
{
    const auto index = find(id);
    if (!index) return;
    const KnobMap before = m_editor.document().surface.knobMaps[*index];
    const auto copied = before.copying(from, to);
    if (!copied) return;
    // The knob is named from the result at `to`, where the copy now is. Whether the layout is new
    // can only be told from `before`, since the result already has it.
    put(*index, *copied,
        "Copied " + knobName(*copied, to) + " to the " + KnobMap::surfaceName(to.layout).brief +
            (before.layouts.contains(to.layout) ? QString()
                                                : " (a new layout in " + quoted(*copied) + ")") +
            ". Save to Session writes it in.");
}

void S6KnobMapEdits::clear(const QString &id, const KnobMap::Place &place)
{
    const auto index = find(id);
    if (!index) return;
    const KnobMap before = m_editor.document().surface.knobMaps[*index];
    // The last knob can't be cleared, so that no map is left without knobs. Removing the map is an
    // edit of its own.
    if (before.knobs < 2) {
        m_editor.say("That's the only knob in " + quoted(before) + " - remove the map instead.");
        return;
    }
    if (const auto cleared = before.clearing(place))
        put(*index, *cleared, "Cleared a knob in " + quoted(*cleared) + ". Undo puts it back.");
}
