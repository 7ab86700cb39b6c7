#pragma once

#include "KestovanKit/Profiles/FinderLayout.h"
#include "Mac/Screens.h"

#include <QRect>

// Where Finder windows lie: parts of a screen on one side, the Finder's points on the other, which
// count from the top left corner of the first screen.
namespace FinderPlaces {

// Each screen without its menu bar and Dock: the one with the menu bar first, the others from left
// to right. A window's `screen` counts these.
QList<QRectF> usableAreas(QList<Screen> screens);

// Where the window belongs; on the first screen when it has none of its own. Not without screens.
QRect bounds(const FinderWindowSpec &window, const QList<QRectF> &areas);
// The reverse, drawn to a usual place that is near.
void take(FinderWindowSpec &window, const QRectF &bounds, const QList<QRectF> &areas);

// For one more window on the first screen, where it covers least.
FinderWindowSpec::Place freeSpot(const QList<FinderWindowSpec> &windows);

} // namespace FinderPlaces
