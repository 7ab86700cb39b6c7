/*
 * Translates Pro Tools' codes of track kinds into kinds, and these into the console's numbers and
 * readable names; it also picks the number for a further layout. The two numberings are separate:
 * a MIDI track is 1 to Pro Tools and 2 to the console, so neither can stand in for the other.
 */
#include "KestovanKit/Surfaces/S6.h"

#include <QSet>

namespace S6 {

Kind Kind::fromCode(int code, bool routingFolder)
{
    switch (code) {
    case 0:
        return Audio;
    case 1:
        return Midi;
    case 2:
        return routingFolder ? RoutingFolder : Aux;
    case 5:
        return Master;
    case 7:
        return Instrument;
    case 9:
        return Vca;
    case 11:
        return Folder;
    default:
        // The code is kept, so that two unknown kinds with different codes stay unequal.
        return {Other, code};
    }
}

QString Kind::label() const
{
    switch (type) {
    case Audio:
        return "Audio";
    case Aux:
        return "Aux";
    case Vca:
        return "VCA";
    case Folder:
        return "Folder";
    case RoutingFolder:
        return "Routing Folder";
    case Instrument:
        return "Instrument";
    case Midi:
        return "MIDI";
    case Master:
        return "Master";
    case Other:
        break;
    }
    return "Other";
}

std::optional<int> Kind::s6Type() const
{
    switch (type) {
    case Audio:
        return 1;
    case Midi:
        return 2;
    case Instrument:
        return 3;
    case Master:
        return 5;
    case Aux:
        return 6;
    case Vca:
        return 8;
    case Folder:
    case RoutingFolder:
        return 13;
    case Other:
        break;
    }
    return {};
}

std::optional<int> freeNumber(const QList<Layout> &layouts)
{
    QSet<int> taken;
    int highest = 0;
    for (const Layout &layout : layouts) {
        taken << layout.pos;
        highest = std::max(highest, layout.pos);
    }
    // One past the highest comes first, even over gaps: with 1, 2 and 5 taken it is 6. Once 99 is
    // taken, the lowest gap is used.
    if (highest < lastLayout) return highest + 1;
    for (int number = firstLayout; number <= lastLayout; ++number)
        if (!taken.contains(number)) return number;
    return {};
}

} // namespace S6
