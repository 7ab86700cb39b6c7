#include "KestovanApp/Model/Console/S6History.h"

namespace S6History {

using S6::Layout, S6::Surface;

namespace {

template <class Is>
const Layout *pick(const QList<Layout> &layouts, const QString &name, Is is)
{
    const Layout *found = nullptr;
    for (const Layout &layout : layouts) {
        if (!is(layout)) continue;
        if (layout.name == name) return &layout;
        if (!found) found = &layout;
    }
    return found;
}

const Layout *numbered(std::optional<int> number, const QString &name, const QList<Layout> &layouts)
{
    return pick(layouts, name, [&](const Layout &layout) { return layout.pos == number; });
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

QList<int> numbers(const QList<Layout> &layouts)
{
    QList<int> numbers;
    for (const Layout &layout : layouts)
        numbers << layout.pos;
    return numbers;
}

// What one side added or changed stays, also when the other removed it.
template <class T, class Is, class Merge>
QList<T> merged(QList<T> mine, const QList<T> &before, const QList<T> &after, Is is, Merge merge)
{
    const auto in = [&](const QList<T> &list, const T &one) {
        return std::find_if(list.begin(), list.end(),
                            [&](const T &other) { return is(one, other); });
    };
    QList<T> all;
    for (const T &theirs : after) {
        const auto then = in(before, theirs);
        const auto own = then == before.end() ? mine.cend() : in(mine, *then);
        if (own != mine.cend()) {
            all << merge(*own, *then, theirs);
            mine.erase(own);
        } else if (then == before.end() || !(*then == theirs)) {
            all << theirs;
        }
    }
    for (const T &own : mine)
        if (!before.contains(own)) all << own;
    return all;
}

} // namespace

Surface afterSaving(Surface surface, const Surface &written)
{
    for (Layout &layout : surface.layouts) {
        if (!layout.from) continue;
        const Layout *saved = pick(written.layouts, layout.name,
                                   [&](const Layout &one) { return one.from == layout.from; });
        layout.from = saved ? std::optional(saved->pos) : std::nullopt;
    }
    return surface;
}

Surface together(const S6Session &before, const Surface &mine, const S6Session &after)
{
    const Surface &then = before.original, &theirs = after.original;
    const auto isThatLayout = [](const Layout &one, const Layout &other) {
        return one.from && one.from == other.from;
    };
    const auto isThatMap = [](const KnobMap &one, const KnobMap &other) {
        return one.id() == other.id();
    };
    Surface all;
    all.layouts = merged(mine.layouts, then.layouts, theirs.layouts, isThatLayout, mergedLayout);
    for (Layout &layout : all.layouts) // new ones of both sides
        while (!layout.from && numbers(all.layouts).count(layout.pos) > 1)
            layout.pos = std::ranges::max(numbers(all.layouts)) + 1;
    all.knobMaps =
        merged(mine.knobMaps, then.knobMaps, theirs.knobMaps, isThatMap, latest<KnobMap>);
    for (const int fader : mine.locks.keys() + theirs.locks.keys()) {
        const auto lock =
            latest(mine.locks.value(fader), then.locks.value(fader), theirs.locks.value(fader));
        if (lock != S6::Assignment()) all.locks.insert(fader, lock);
    }
    const auto isGone = [&](S6::Strips::iterator strip) {
        return strip->isTrack() && !after.track(strip->guid);
    };
    all.locks.removeIf(isGone);
    for (Layout &layout : all.layouts)
        layout.strips.removeIf(isGone);
    return all;
}

std::optional<int> find(const Layout &layout, const QList<Layout> &in)
{
    const Layout *found = numbered(layout.pos, layout.name, in);
    return found ? std::optional(int(found - in.constData())) : std::nullopt;
}

} // namespace S6History
