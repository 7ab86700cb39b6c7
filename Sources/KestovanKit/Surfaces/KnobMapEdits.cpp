/*
 * Makes changed copies of a knob map and leaves the map itself alone. Swapping, copying and
 * clearing take one path: KnobMapPage::read() gives a layout's pages, their knobs are changed, and
 * withPages() writes them back and parses the new XML, so that the copy's fields match it.
 * adding() works on the markup directly, as it takes over whole layouts.
 */
#include "KestovanKit/Base/Markup.h"
#include "KestovanKit/Surfaces/KnobMap.h"
#include "KestovanKit/Surfaces/KnobMapPages.h"

namespace {

using Pages = QList<KnobMapPage>;

std::optional<KnobMap> withPages(const KnobMap &map, const QString &layout, const Pages &pages)
{
    const auto xml = KnobMapPage::write(map.xml, layout, pages);
    return xml ? KnobMap::parse(*xml) : std::nullopt;
}

void leaveOutEmpty(Pages &pages)
{
    pages.removeIf([](const KnobMapPage &page) { return page.knobs.isEmpty(); });
}

auto standsAt(KnobMap::Cell cell)
{
    return
        [cell](const KnobMapPage::Knob &knob) { return KnobMap::Cell{knob.row, knob.col} == cell; };
}

bool isValid(KnobMap::Cell cell)
{
    return cell.row >= 0 && cell.col >= 0;
}

} // namespace

std::optional<KnobMap> KnobMap::swapping(const QString &layout, int page, Cell one,
                                         Cell other) const
{
    auto pages = KnobMapPage::read(xml, layout);
    if (!pages || page < 0 || page >= pages->size()) return {};
    auto &all = (*pages)[page].knobs;
    // One of the two cells may be empty, and the swap is then a plain move. With both empty there
    // is nothing to do.
    if (one == other || !isValid(one) || !isValid(other) ||
        (std::none_of(all.begin(), all.end(), standsAt(one)) &&
         std::none_of(all.begin(), all.end(), standsAt(other))))
        return {};
    const bool hasRows = grid(layout).rows > 1;
    for (auto &knob : all) {
        // Both directions are settled in one pass, so a knob that has moved isn't met again and
        // moved back.
        const Cell at{knob.row, knob.col}, next = at == one ? other : at == other ? one : at;
        knob.moveTo(next.row, next.col, hasRows);
    }
    return withPages(*this, layout, *pages);
}

std::optional<KnobMap> KnobMap::copying(const Place &from, const Place &to) const
{
    const auto source = KnobMapPage::read(xml, from.layout);
    if (from == to || to.page < 0 || !isValid(to.cell) || !source || from.page < 0 ||
        from.page >= source->size())
        return {};
    const auto &there = (*source)[from.page].knobs;
    const auto found = std::find_if(there.begin(), there.end(), standsAt(from.cell));
    if (found == there.end()) return {};

    auto target = KnobMapPage::read(xml, to.layout);
    if (!target && layouts.contains(to.layout)) return {}; // a second one of its name would hide it
    Pages pages = target.value_or(Pages());
    // A page past the end becomes one new page at the end: with 2 pages, a `to.page` of 7 gives
    // index 2.
    const qsizetype page = std::min<qsizetype>(to.page, pages.size());
    if (page == pages.size()) pages << KnobMapPage();

    const bool hasRows = std::max(Grid::empty(to.layout).rows, grid(to.layout).rows) > 1;
    KnobMapPage::Knob copy = *found;
    // A knob from a layout with rows brings its ROW along. It has to go before moveTo(), which
    // keeps a ROW that it finds.
    if (!hasRows && to.cell.row == 0) copy.leaveOutRow();
    copy.moveTo(to.cell.row, to.cell.col, hasRows);
    pages[page].knobs.removeIf(standsAt(to.cell));
    pages[page].knobs << copy;
    leaveOutEmpty(pages);
    return withPages(*this, to.layout, pages);
}

std::optional<KnobMap> KnobMap::clearing(const Place &place) const
{
    auto pages = KnobMapPage::read(xml, place.layout);
    if (!pages || place.page < 0 || place.page >= pages->size() ||
        (*pages)[place.page].knobs.removeIf(standsAt(place.cell)) == 0)
        return {};
    // Clearing a page's last knob drops the page, so the pages after it move up by one.
    leaveOutEmpty(*pages);
    return withPages(*this, place.layout, *pages);
}

std::optional<KnobMap> KnobMap::adding(const KnobMap &layoutsOf) const
{
    const QByteArray unit = "    ";
    const Markup mine(xml), theirs(layoutsOf.xml);
    const auto parent = mine.element("KnobMapLayout");
    if (!parent) return {};
    QList<QByteArray> added;
    for (const QString &layout : layoutsOf.layouts) {
        // A layout that both maps have stays as it is in this one; their knobs aren't merged.
        const auto element =
            layouts.contains(layout) ? std::nullopt : theirs.element(layout.toUtf8());
        if (element)
            added << reindent(theirs.textWithIndent(element->all), unit,
                              mine.lineIndent(parent->all.start) + unit)
                         .trimmed();
    }
    if (added.isEmpty()) return {};
    Edits edits;
    mine.addChildren(edits, *parent, {}, added, unit);
    return parse(edits.applied(xml));
}
