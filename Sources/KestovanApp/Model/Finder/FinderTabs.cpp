/*
 * Rebuilds the Finder's windows from two sources that share only the tabs' names. parse reads the
 * script's lines into a flat list of tabs, with ids, folders and bounds; group then deals these
 * out to the windows whose titles were seen, removing each tab as it is used. The list's order
 * matters, as it decides between tabs of one name.
 */
#include "KestovanApp/Model/Finder/FinderTabs.h"

#include "KestovanApp/Model/Finder/FinderScripts.h"
#include "KestovanKit/Base/TextRules.h"

namespace FinderTabs {

// The numbers are two corners, not a corner and a size: "0,25,500,800" is 500 wide and 775 high. A
// part that isn't a number is dropped, and the count then fails.
static std::optional<QRectF> bounds(const QString &text)
{
    QList<double> numbers;
    for (const QString &part : text.split(u',', Qt::SkipEmptyParts))
        if (const auto number = parseNumber(trimWhite(part))) numbers << *number;
    if (numbers.size() != 4) return {};
    return QRectF(QPointF(numbers[0], numbers[1]), QPointF(numbers[2], numbers[3]));
}

// Needs the id and the bounds; a view that isn't known only leaves that field empty.
static std::optional<Tab> tab(const QStringList &fields)
{
    if (fields.size() < 5) return {};
    const auto id = parseInt64(trimWhite(fields[0]));
    const auto place = bounds(fields[2]);
    if (!id || !place) return {};
    // A name may hold a tab character itself.
    return Tab{int(*id), fields.sliced(4).join(u'\t'), fields[1], *place,
               FinderScripts::viewKey(fields[3])};
}

Listing parse(const QString &text)
{
    Listing listing;
    for (const QString &line : text.split(u'\n', Qt::SkipEmptyParts)) {
        const QStringList fields = line.split(u'\t');
        if (fields.first() == u"#")
            listing.failures << fields.sliced(1).join(u' ');
        else if (const auto found = tab(fields))
            listing.tabs << *found;
    }
    return listing;
}

// Takes the tab out of the list, so that the next one of the same name gets another.
static std::optional<Tab> take(QList<Tab> &tabs, const QString &name)
{
    for (qsizetype i = 0; i < tabs.size(); ++i)
        if (sameText(tabs[i].name, name)) return tabs.takeAt(i);
    return {};
}

// Folders of one name are told apart by their order: a script meets the tab shown before those
// behind it.
static Window takeWindow(QList<Tab> &tabs, const Titles &titles)
{
    // For two tabs named "A" with the second selected, and ids 5 and 7 listed in that order, 5
    // becomes the selected one and 7 the first: the window holds 7, 5.
    const auto shown = take(tabs, titles.tabs.value(titles.selected));
    Window window;
    for (int i = 0; i < titles.tabs.size(); ++i) {
        const auto tab = i == titles.selected ? shown : take(tabs, titles.tabs[i]);
        if (!tab) continue;
        // The position among the tabs found, not among the titles, as titles without a tab are
        // skipped.
        if (i == titles.selected) window.selected = int(window.tabs.size());
        window.tabs << *tab;
    }
    return window;
}

QList<Window> group(QList<Tab> tabs, const std::optional<QList<Titles>> &windows)
{
    QList<Window> grouped;
    for (const Titles &titles : windows.value_or(QList<Titles>()))
        if (const Window window = takeWindow(tabs, titles); !window.tabs.isEmpty())
            grouped << window;
    // Whatever no title claimed becomes a window of its own, so no tab is lost.
    for (const Tab &tab : tabs)
        grouped << Window{{tab}};
    return grouped;
}

} // namespace FinderTabs
