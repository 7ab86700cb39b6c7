#include "KestovanApp/Model/Console/S6History.h"

#include "KestovanKit/Base/TextRules.h"
#include "KestovanKit/Surfaces/S6Origins.h"

namespace S6History {

using S6::Layout, S6::Surface;

namespace {

// Of layouts in two files, of which others wrote the second: they may also have numbered them anew.
int likenessInFiles(const Layout &one, const Layout &other)
{
    const int alike =
        2 * (one.name == other.name) + (one.pos == other.pos) + (one.strips == other.strips);
    return alike > 1 ? alike : 0;
}

int likenessOfMaps(const KnobMap &one, const KnobMap &other)
{
    if (one.id() == other.id()) return 2 + (one == other);
    return one.sameTarget(other); // it was replaced
}

// As the later file has it. A console numbers everything anew when it saves: what shows no track of
// the session, like one that was deleted, is found again by its name, if it has one.
Surface asIn(const S6Session &after, Surface surface, const S6Session &before)
{
    QMultiHash<QString, S6::Assignment> known;  // by name
    for (const S6::Track &track : after.tracks) // one that was made anew may be on no fader yet
        known.insert(textKey(track.name), S6::Assignment::track(track.guid));
    const auto add = [&](const S6::Strips &strips) {
        for (const S6::Assignment &strip : strips)
            known.insert(textKey(after.nameOf(strip)), strip);
    };
    add(after.original.locks);
    for (const Layout &layout : after.original.layouts)
        add(layout.strips);
    const auto names = after.document.table("NameID");
    const auto isGone = [&](S6::Strips::iterator strip) {
        const QString name = textKey(before.nameOf(*strip));
        if (after.track(strip->guid) || strip->name == u"?" || known.contains(name, *strip))
            return false;
        if (known.contains(name)) {
            *strip = known.value(name);
            return false;
        }
        // On no fader any more, but its number may still hold.
        const auto number = numberOf(Markup::attributes(strip->xml), "NAMEID");
        return !number || names.value(*number) != strip->name;
    };
    surface.locks.removeIf(isGone);
    for (Layout &layout : surface.layouts)
        layout.strips.removeIf(isGone);
    return surface;
}

// Mine where I changed it, else theirs.
template <class T>
T latest(const T &mine, const T &then, const T &theirs)
{
    return mine == then ? theirs : mine;
}

Layout mergedLayout(const Layout &mine, const Layout &then, const Layout &theirs)
{
    Layout layout = theirs;
    layout.name = latest(mine.name, then.name, theirs.name);
    layout.pos = latest(mine.pos, then.pos, theirs.pos);
    if (mine.strips != then.strips || mine.bank != then.bank) {
        layout.strips = mine.strips;
        layout.bank = mine.bank;
    }
    return layout;
}

// What one side added or changed stays, also when the other removed it. The likenesses find what
// was there before.
template <class T, class Likeness, class Merge>
QList<T> merged(const QList<T> &mine, const QList<T> &before, const QList<T> &theirs,
                Likeness toMine, Likeness toTheirs, Merge merge)
{
    const auto mineWere = S6::originsOf(mine, before, toMine);
    const auto theirsWere = S6::originsOf(theirs, before, toTheirs);
    QList<T> all;
    for (qsizetype i = 0; i < theirs.size(); ++i) {
        const auto then = theirsWere[i];
        const qsizetype own = then ? mineWere.indexOf(then) : -1;
        if (own >= 0)
            all << merge(mine[own], before[*then], theirs[i]);
        else if (!then || !(before[*then] == theirs[i]))
            all << theirs[i];
    }
    for (qsizetype i = 0; i < mine.size(); ++i) {
        const auto then = mineWere[i];
        if (then && (theirsWere.contains(then) || before[*then] == mine[i])) continue;
        if (all.contains(mine[i])) continue; // both did the same
        all << mine[i];
        if constexpr (std::is_same_v<T, Layout>) all.last().from.reset(); // new to their file
    }
    return all;
}

} // namespace

Surface afterSaving(Surface surface, const Surface &written)
{
    const auto origins = S6::originsOf(surface.layouts, written.layouts, S6::likeness);
    for (qsizetype i = 0; i < origins.size(); ++i)
        surface.layouts[i].from =
            origins[i] ? std::optional(written.layouts[*origins[i]].pos) : std::nullopt;
    return surface;
}

Surface together(const S6Session &before, const Surface &edited, const S6Session &after)
{
    const Surface then = asIn(after, before.original, before), mine = asIn(after, edited, before),
                  &theirs = after.original;
    Surface all;
    all.layouts = merged(mine.layouts, then.layouts, theirs.layouts, S6::likeness, likenessInFiles,
                         mergedLayout);
    for (Layout &layout : all.layouts) // both sides may have taken a number
        if (layout.from != layout.pos &&
            std::ranges::count(all.layouts, layout.pos, &Layout::pos) > 1)
            layout.pos = S6::freeNumber(all.layouts).value_or(layout.pos);
    all.knobMaps = merged(mine.knobMaps, then.knobMaps, theirs.knobMaps, likenessOfMaps,
                          likenessOfMaps, latest<KnobMap>);
    for (const KnobMap &own : mine.knobMaps) // both sides may have added one for a target
        if (std::ranges::none_of(then.knobMaps, std::bind_front(&KnobMap::sameTarget, &own)))
            all.knobMaps.removeIf([&](const KnobMap &other) {
                return own.sameTarget(other) && !mine.knobMaps.contains(other);
            });
    for (const int fader : mine.locks.keys() + theirs.locks.keys()) {
        const auto lock =
            latest(mine.locks.value(fader), then.locks.value(fader), theirs.locks.value(fader));
        if (lock != S6::Assignment()) all.locks.insert(fader, lock);
    }
    return all;
}

std::optional<int> placeAfter(const Surface &before, int index, const Surface &now)
{
    const QList<Layout> &old = before.layouts, &all = now.layouts;
    if (index < 0 || index >= old.size()) return {};
    // Most steps concern one layout, and leave those above and below it: so also equal ones are
    // told apart.
    const auto above = std::mismatch(old.begin(), old.end(), all.begin(), all.end());
    const auto below = std::mismatch(old.rbegin(), old.rend(), all.rbegin(), all.rend());
    const qsizetype same = above.first - old.begin(), sameBelow = below.first - old.rbegin();
    if (index < same) return index;
    if (old.size() - index <= sameBelow) return index + int(all.size() - old.size());
    if (old.size() == all.size() && same + sameBelow + 1 == all.size()) return index;
    const auto likeness = [](const Layout &one, const Layout &other) {
        return 2 * (one.from == other.from) + (one.name == other.name) +
               (one.strips == other.strips);
    };
    const qsizetype place = S6::originsOf(all, old, likeness).indexOf(index);
    return place < 0 ? std::nullopt : std::optional(int(place));
}

} // namespace S6History
