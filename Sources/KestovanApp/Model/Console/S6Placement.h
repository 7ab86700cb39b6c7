#pragma once

#include "KestovanKit/Surfaces/S6.h"

// Where strips end up when others are put among them.
namespace S6Placement {

enum class Way {
    Insert, // those in the way move along, as far as the next gaps
    Replace // those in the way are overwritten, or change places with what was moved
};

struct Placed {
    S6::Strips strips;
    QList<S6::Assignment> fallen; // off the end
    int first = 0, count = 0;     // the slots that took them
};

// `places` is how many slots there are; strips beyond them stay as they are.
Placed put(const S6::Strips &strips, const QList<S6::Assignment> &items, int at, int places,
           Way way);
Placed move(const S6::Strips &strips, QList<int> from, int to, int places, Way way);
// The slots that either would take.
QList<int> landing(int at, int count, int places, bool pushedBack);

} // namespace S6Placement
