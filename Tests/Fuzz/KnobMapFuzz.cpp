/*
 * Parses arbitrary bytes as a knob map and, for the first knob of each layout, tries to swap, copy
 * and clear it. An operation may decline by returning nothing, but a map it does return must show
 * the change when it is read through its grid.
 */
#include "Fuzz/Seeds.h"
#include "KestovanKit/Surfaces/KnobMap.h"
#include "Studio/Samples/KnobMapSample.h"

namespace {

void require(bool holds)
{
    if (!holds) __builtin_trap();
}

// The first knob's parameter there; white space may change with the indentation.
std::optional<QString> parameterAt(const KnobMap &map, const KnobMap::Place &place)
{
    // Empty where the page or the knob is missing. That differs from a knob with an empty
    // parameter, so a lost knob can't pass for one.
    const auto pages = map.grid(place.layout).pages;
    if (place.page >= pages.size()) return {};
    for (const KnobMap::Knob &knob : pages[place.page])
        if (KnobMap::Cell{knob.row, knob.col} == place.cell) return knob.parameter.simplified();
    return {};
}

qsizetype knobsIn(const KnobMap &map, const QString &layout)
{
    // Counts over all pages, so clearing a knob may also drop its page.
    qsizetype count = 0;
    for (const auto &page : map.grid(layout).pages)
        count += page.size();
    return count;
}

void edit(const KnobMap &map, const KnobMap::Place &place)
{
    const auto parameter = parameterAt(map, place);
    require(parameter.has_value());
    // The neighbour to the right, {1, 2} for {1, 1}. It may be empty or beyond the grid, where the
    // swap may decline.
    const KnobMap::Cell aside{place.cell.row, place.cell.col + 1};
    if (const auto swapped = map.swapping(place.layout, place.page, place.cell, aside))
        require(parameterAt(*swapped, {place.layout, place.page, aside}) == parameter);
    // Tried only where the map has no such layout yet, so the parameter found there afterwards
    // must come from the copy.
    const KnobMap::Place fresh{"Map_3x3", 0, {1, 1}};
    if (!map.layouts.contains(fresh.layout))
        if (const auto copied = map.copying(place, fresh))
            require(parameterAt(*copied, fresh) == parameter);
    // Asks for fewer knobs, not for one fewer, which leaves room for several in one cell.
    if (const auto cleared = map.clearing(place))
        require(knobsIn(*cleared, place.layout) < knobsIn(map, place.layout));
}

} // namespace

extern "C" int LLVMFuzzerInitialize(int *argc, char ***argv)
{
    const QByteArray map = KnobMapSample::file(KnobMapSample::reverb());
    // The same map with its own line ends, on a single line, and with tabs and Windows line ends.
    return addSeeds(argc, argv,
                    {map, QByteArray(map).replace("\n", ""),
                     QByteArray(map).replace("  ", "\t").replace("\n", "\r\n")});
}

extern "C" int LLVMFuzzerTestOneInput(const uint8_t *data, size_t size)
{
    const auto map = KnobMap::parse(QByteArray(reinterpret_cast<const char *>(data), size));
    if (!map) return 0;
    // Carriage returns are let off because XML readers turn line ends into plain line feeds.
    require(KnobMap::parse(map->xml) == map || map->xml.contains('\r'));
    for (const KnobMap::Grid &grid : map->grids())
        if (!grid.pages.isEmpty() && !grid.pages.first().isEmpty()) {
            const KnobMap::Knob &first = grid.pages.first().first();
            edit(*map, {grid.name, 0, {first.row, first.col}});
        }
    return 0;
}
