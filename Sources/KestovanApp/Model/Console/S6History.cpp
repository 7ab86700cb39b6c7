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

Surface afterReading(Surface surface, const Surface &before, const Surface &after)
{
    for (Layout &layout : surface.layouts) {
        if (!layout.from) continue;
        const Layout *then = numbered(layout.from, layout.name, before.layouts);
        const Layout *now = then ? numbered(layout.from, then->name, after.layouts) : nullptr;
        if (!now || !(*now == *then)) layout.from.reset();
    }
    return surface;
}

std::optional<int> find(const Layout &layout, const QList<Layout> &in)
{
    const Layout *found = numbered(layout.pos, layout.name, in);
    return found ? std::optional(int(found - in.constData())) : std::nullopt;
}

} // namespace S6History
