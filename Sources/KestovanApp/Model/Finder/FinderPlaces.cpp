/*
 * Turns window places kept as parts of a screen into the Finder's points and back. The list from
 * usableAreas is what both directions work with: bounds multiplies by an area's size, take divides
 * by it, and a window's screen is an index into that list, so its order must stay the same between
 * the two. freeSpot works in parts alone and needs no areas.
 */
#include "KestovanApp/Model/Finder/FinderPlaces.h"

#include "KestovanKit/Base/TextRules.h"

namespace FinderPlaces {

QList<QRectF> usableAreas(QList<Screen> screens)
{
    // The sort below starts at the second screen, which needs a first one to exist.
    if (screens.isEmpty()) return {};
    std::stable_sort(screens.begin() + 1, screens.end(), [](const Screen &a, const Screen &b) {
        return a.frame.left() < b.frame.left();
    });
    // Screens count upwards from the bottom of the first one, the Finder downwards from its top,
    // so each area is flipped by the first screen's full height. With a height of 1000, a visible
    // part at y 80 that is 895 high gets its top at 1000 - 975 = 25.
    const double height = screens.first().frame.height();
    QList<QRectF> areas;
    for (const Screen &screen : screens) {
        const QRectF seen = screen.visible;
        areas << QRectF(seen.x(), height - (seen.y() + seen.height()), seen.width(), seen.height());
    }
    return areas;
}

QRect bounds(const FinderWindowSpec &window, const QList<QRectF> &areas)
{
    // areas.first() is evaluated even when the window's screen exists, so the list must not be
    // empty.
    const QRectF area = areas.value(window.screen, areas.first());
    // Profiles come from other people: no number may be beyond what a screen can have.
    const auto whole = [](double value) { return int(std::clamp(value, -1e6, 1e6)); };
    // The edges are rounded down to points, not the sizes, so that neighbours meet without a gap.
    // On an area from 0 that is 1001 wide, two halves become 0 to 500 and 500 to 1001.
    const int left = whole(area.x() + window.x * area.width());
    const int top = whole(area.y() + window.y * area.height());
    const int right = whole(area.x() + (window.x + window.width) * area.width());
    const int bottom = whole(area.y() + (window.y + window.height) * area.height());
    return {left, top, right - left, bottom - top};
}

// Goes by the window's centre, with 40 points to spare above and below, so a centre slightly
// behind the menu bar or Dock still counts. The first area that fits wins; a centre outside them
// all falls to the first screen.
static int screenOf(const QRectF &bounds, const QList<QRectF> &areas)
{
    for (int i = 0; i < areas.size(); ++i)
        if (areas[i].adjusted(-1, -40, 1, 40).contains(bounds.center())) return i;
    return 0;
}

void take(FinderWindowSpec &window, const QRectF &bounds, const QList<QRectF> &areas)
{
    const auto part = [](double length, double whole) { return whole > 0 ? length / whole : 0; };
    window.screen = screenOf(bounds, areas);
    // Without any areas the window is measured against itself, and so fills its screen.
    const QRectF area = areas.value(window.screen, bounds);
    window.width = std::min(part(bounds.width(), area.width()), 1.0);
    window.height = std::min(part(bounds.height(), area.height()), 1.0);
    const double x = std::clamp(part(bounds.x() - area.x(), area.width()), 0.0, 1.0);
    const double y = std::clamp(part(bounds.y() - area.y(), area.height()), 0.0, 1.0);
    // Moves the window back so that it ends within the area: at a width of 0.5, an x of 0.7
    // becomes 0.5.
    window.x = std::min(x, 1 - window.width);
    window.y = std::min(y, 1 - window.height);

    // All four numbers must be within 0.04 of the same place, and the first such place in the list
    // is taken. For a place at 0 that is 0.5 wide, an x of 0.02 and a width of 0.48 are near
    // enough.
    const auto near = [](double a, double b) { return std::abs(a - b) < 0.04; };
    for (const auto &place : FinderWindowSpec::places) {
        if (near(window.x, place.x) && near(window.y, place.y) && near(window.width, place.width) &&
            near(window.height, place.height))
            return window.put(place);
    }
}

// Tries spots of 0.4 by 0.45 in steps of 0.05. The last column, 0.6, and the last row, 0.55, end
// exactly at the screen's edge, so the loop limits depend on that size. With one window of the
// same size at 0, 0 the first spot covers 0.18, and the one at x 0.4 in the same row is the first
// to cover nothing.
FinderWindowSpec::Place freeSpot(const QList<FinderWindowSpec> &windows)
{
    FinderWindowSpec::Place best{"", 0, 0, 0.4, 0.45};
    double least = std::numeric_limits<double>::infinity();
    for (int row = 0; row <= 11; ++row) {
        for (int column = 0; column <= 12; ++column) {
            const QRectF spot(column / 20.0, row / 20.0, best.width, best.height);
            double covered = 0;
            for (const FinderWindowSpec &window : windows) {
                if (window.screen != 0) continue;
                const QRectF common =
                    spot.intersected({window.x, window.y, window.width, window.height});
                // Summed for each window, so a spot over two stacked windows counts twice.
                covered += common.width() * common.height();
            }
            // The small margin keeps rounding errors from moving the choice: among equal spots the
            // topmost wins, then the leftmost.
            if (covered >= least - 0.0001) continue;
            least = covered;
            best.x = spot.x();
            best.y = spot.y();
        }
    }
    return best;
}

} // namespace FinderPlaces
