/*
 * Adds, renumbers, renames and deletes layouts, and keeps the right one selected. Each edit works
 * on a copy of the surface and hands it to `change`, so one Undo takes it back whole. A layout's
 * index in the list and its number `pos` are different things: callers pass indexes, and those can
 * shift when layouts are sorted or removed.
 */
#include "KestovanApp/Model/Console/S6EditorModel.h"
#include "KestovanKit/Base/TextRules.h"

using namespace S6Editor;
using S6::Layout, S6::Surface;

namespace {

bool isPlace(int index, const Surface &surface)
{
    return index >= 0 && index < surface.layouts.size();
}

bool isNumber(int number)
{
    return number >= S6::firstLayout && number <= S6::lastLayout;
}

} // namespace

void S6EditorModel::selectLayout(int index)
{
    // The index isn't checked here; `layout()` gives nothing for one outside the list.
    edit(m_console, [&](Console &now) {
        now.layoutIndex = index;
        now.preview.reset();
    });
}

void S6EditorModel::append(const QString &name, const S6::Strips &strips,
                           std::optional<QString> message, std::optional<int> number)
{
    // Only a missing number is looked up. One that the caller gives is used as it is, without a
    // test whether it is taken.
    if (!number) number = S6::freeNumber(document().surface.layouts);
    if (!number) {
        tellProblem("All 99 layout numbers are in use. Delete a layout first.");
        return;
    }
    Surface surface = document().surface;
    surface.layouts << Layout{
        name.isEmpty() ? "Layout " + QString::number(*number) : name, *number, strips, 0, {}};
    change(std::move(surface), std::move(message));
    setMode(Mode::Layouts);
    // Must follow `change`, which sets the selected index itself. The new layout is last in the
    // list, whatever its number.
    selectLayout(int(document().surface.layouts.size()) - 1);
}

void S6EditorModel::newLayout()
{
    append({}, {}, {});
}

void S6EditorModel::renumber(int index, int number)
{
    Surface surface = document().surface;
    if (!isPlace(index, surface) || !isNumber(number)) return;
    const int old = surface.layouts[index].pos;
    // A layout with number 0 keeps it.
    if (old == 0 || old == number) return;

    QString message = surface.layouts[index].name + " is now layout " + QString::number(number);
    // Searched before the new number is set, or the layout could find itself. If the number is
    // taken, the two swap: moving layout 3 to 5 makes the old 5 the new 3.
    if (const auto other = std::find_if(surface.layouts.begin(), surface.layouts.end(),
                                        [&](const Layout &one) { return one.pos == number; });
        other != surface.layouts.end()) {
        other->pos = old;
        message += ", " + other->name + " layout " + QString::number(old);
    }
    surface.layouts[index].pos = number;
    // Sorting makes `index` stale, so a copy is kept to find the layout again.
    const Layout moved = surface.layouts[index];
    std::stable_sort(surface.layouts.begin(), surface.layouts.end(),
                     [](const Layout &a, const Layout &b) { return a.pos < b.pos; });
    change(surface, message + ". Undo puts them back.");
    edit(m_console, [&](Console &now) { now.layoutIndex = int(surface.layouts.indexOf(moved)); });
}

std::optional<int> S6EditorModel::neighbour(int index, int step) const
{
    const Surface &surface = document().surface;
    if (!isPlace(index, surface) || surface.layouts[index].pos == 0) return {};
    QList<int> order;
    for (int i = 0; i < surface.layouts.size(); ++i)
        if (surface.layouts[i].pos != 0) order << i;
    // With numbers 0, 3, 1, 2 in the list, the order is the indexes 2, 3, 1. One step on from
    // index 3 gives index 1, and a further step gives nothing.
    std::stable_sort(order.begin(), order.end(),
                     [&](int a, int b) { return surface.layouts[a].pos < surface.layouts[b].pos; });
    const qsizetype place = order.indexOf(index) + step;
    return place >= 0 && place < order.size() ? std::optional(order[place]) : std::nullopt;
}

void S6EditorModel::rename(int index, const QString &name)
{
    Surface surface = document().surface;
    const QString trimmed = trimBlanks(name);
    // A blank name is ignored and the old one stays.
    if (!isPlace(index, surface) || trimmed.isEmpty()) return;
    surface.layouts[index].name = trimmed;
    change(std::move(surface));
}

void S6EditorModel::deleteLayout(int index)
{
    Surface surface = document().surface;
    // The last remaining layout can't be deleted.
    if (!isPlace(index, surface) || surface.layouts.size() < 2) return;
    const QString name = surface.layouts.takeAt(index).name;
    change(std::move(surface), "Deleted " + name + ". Undo brings it back.");
}
