/*
 * Works out, on copies of a strip map, which strips end up where when some are dropped in or
 * moved. `put` places new items and `move` relocates occupied slots; both take their target range
 * from `landing` and return the new map together with what found no slot. Inserting goes through
 * `insert`, replacing during a move through `swapWith`, and both first lift strips out with
 * `taken`-style steps so that overlapping ranges don't overwrite each other.
 */
#include "KestovanApp/Model/Console/S6Placement.h"

namespace S6Placement {

namespace {

using S6::Assignment, S6::Strips;

// Each occupant joins the back of the queue before the front is set down, so order is kept and the
// push ends at the first gap that empties the queue. X at 0 into 0:A 1:B 3:D gives 0:X 1:A 2:B,
// and D stays. What is left at `places` is returned.
QList<Assignment> insert(Strips &strips, QList<Assignment> queue, int at, int places)
{
    for (; at < places && !queue.isEmpty(); ++at) {
        if (strips.contains(at)) queue << strips[at];
        strips[at] = queue.takeFirst();
    }
    return queue;
}

// The strips at these slots, which are empty afterwards.
QList<std::optional<Assignment>> taken(Strips &strips, const QList<int> &slots)
{
    QList<std::optional<Assignment>> result;
    for (const int slot : slots) {
        result << (strips.contains(slot) ? std::optional(strips[slot]) : std::nullopt);
        strips.remove(slot);
    }
    return result;
}

QList<int> others(const QList<int> &slots, const QList<int> &without)
{
    QList<int> result;
    std::copy_if(slots.begin(), slots.end(), std::back_inserter(result),
                 [&](int slot) { return !without.contains(slot); });
    return result;
}

// Everything is lifted before anything is set down, because the ranges may overlap. With 1:A 2:B
// 3:C, moving {1,2} to {2,3} displaces C, puts A and B at 2 and 3, and C into the vacated 1. An
// empty slot moves along as a gap.
void swapWith(Strips &strips, const QList<int> &from, const QList<int> &block)
{
    auto displaced = taken(strips, others(block, from));
    displaced.removeIf([](const auto &strip) { return !strip; });
    const auto moved = taken(strips, from);
    for (qsizetype i = 0; i < block.size(); ++i)
        if (moved[i]) strips.insert(block[i], *moved[i]);
    for (const int slot : others(from, block))
        if (!displaced.isEmpty()) strips.insert(slot, *displaced.takeFirst());
}

} // namespace

QList<int> landing(int at, int count, int places, bool pushedBack)
{
    // Four strips at 6 of 8 places start at 4 when pushed back; otherwise only 6 and 7 are taken.
    if (pushedBack) at = std::max(0, std::min(places - count, at));
    QList<int> slots;
    for (int slot = at; slot < std::min(at + count, places); ++slot)
        slots << slot;
    return slots;
}

Placed put(const Strips &strips, const QList<Assignment> &items, int at, int places, Way way)
{
    Placed result{strips, {}, at, int(landing(at, int(items.size()), places, false).size())};
    if (way == Way::Insert) {
        result.fallen = insert(result.strips, items, at, places);
        return result;
    }
    for (int i = 0; i < items.size(); ++i) {
        if (at + i < places)
            result.strips[at + i] = items[i];
        else
            result.fallen << items[i];
    }
    return result;
}

Placed move(const Strips &strips, QList<int> from, int to, int places, Way way)
{
    std::sort(from.begin(), from.end());
    const QList<int> block = landing(to, int(from.size()), places, way == Way::Replace);
    Placed result{strips, {}, block.value(0, to), int(block.size())};
    if (way == Way::Replace) {
        swapWith(result.strips, from, block);
        return result;
    }
    // Slots vacated after `to` count as gaps: with 0:A 1:B 2:C, moving 2 to 0 gives C, A, B and
    // nothing falls.
    QList<Assignment> moved;
    for (const auto &strip : taken(result.strips, from))
        if (strip) moved << *strip;
    result.fallen = insert(result.strips, moved, to, places);
    return result;
}

} // namespace S6Placement
