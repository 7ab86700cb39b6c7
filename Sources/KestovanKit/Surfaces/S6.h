#pragma once

#include "KestovanKit/Surfaces/KnobMap.h"

#include <QList>
#include <QMap>

// What an Avid S4 or S6 console keeps for one Pro Tools session, as plain values.
namespace S6 {

constexpr int faders = 48;
constexpr int maxLayoutStrips = 256;
constexpr int firstLayout = 1, lastLayout = 99; // 0 is the Title Layout

class Kind {
public:
    enum Type { Other, Audio, Aux, Vca, Folder, RoutingFolder, Instrument, Midi, Master };
    static constexpr int unknown = 255; // the session doesn't say

    constexpr Kind(Type type = Other, int code = unknown)
        : type(type), code(type == Other ? code : 0)
    {
    }
    // From Pro Tools' own code of a track's kind.
    static Kind fromCode(int code, bool routingFolder);

    Type type;
    int code; // of another kind

    QString label() const;
    std::optional<int> s6Type() const; // the number that the console's data gives it
    bool isFolder() const { return type == Folder || type == RoutingFolder; }
    bool operator==(const Kind &) const = default;
};

struct Track {
    QString name;
    QString guid; // 16 hexadecimal digits, lower case: the track's identity
    Kind kind;
    int color = 0; // see PTPalette
    int order = 0; // in the session, from 1
    bool operator==(const Track &) const = default;
};

// What a fader shows: a track of the session, or something of the console's own that we only
// know by its name and keep as it is.
struct Assignment {
    QString guid; // of the track; empty for anything else
    QString name;
    QByteArray xml;

    static Assignment track(const QString &guid) { return {guid, {}, {}}; }
    static Assignment other(const QString &name, const QByteArray &xml) { return {{}, name, xml}; }
    bool isTrack() const { return !guid.isEmpty(); }
    bool operator==(const Assignment &) const = default;
};

using Strips = QMap<int, Assignment>; // by fader, from 0; an empty fader has no entry

struct Layout {
    QString name;
    int pos = 0; // the number that recalls it
    Strips strips;
    int bank = 0;            // a fader's strip is this much further on
    std::optional<int> from; // its number in the session when it was read

    bool operator==(const Layout &other) const
    {
        return name == other.name && pos == other.pos && strips == other.strips &&
               bank == other.bank;
    }
};

// For another one; nothing when all are taken.
std::optional<int> freeNumber(const QList<Layout> &layouts);

struct Surface {
    QList<Layout> layouts;
    Strips locks;
    QList<KnobMap> knobMaps;
    bool operator==(const Surface &) const = default;
};

} // namespace S6
