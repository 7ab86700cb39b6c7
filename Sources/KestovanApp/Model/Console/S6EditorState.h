#pragma once

#include "KestovanKit/Surfaces/PortableLayout.h"
#include "KestovanKit/Surfaces/S6Session.h"

#include <QSet>

// What the console editor knows: records that change as one. Faders are counted from 0; texts for
// people count them from 1.
namespace S6Editor {

using SessionPointer = std::shared_ptr<const S6Session>;

enum class Mode { Layouts, Locks, KnobMaps };

struct Step {
    S6::Surface surface;
    int layoutIndex = 0; // the one that was edited then
    bool operator==(const Step &) const = default;
};

struct Document {
    SessionPointer session; // as read
    S6::Surface surface;    // as edited
    QList<Step> undo, redo; // the last one comes back first

    bool changed() const { return session && surface != session->original; }
    bool operator==(const Document &) const = default;
};

struct Console {
    Mode mode = Mode::Layouts;
    int layoutIndex = 0; // its place in the surface's list, not its number
    QList<int> selection{0};
    int anchor = 0; // where a range begins
    bool insert = true;
    bool bankAround = false; // layouts go around the locked faders
    bool showLocked = true;
    int faderCount = 48;
    std::optional<PortableLayout> preview; // from elsewhere, shown instead of the layout
    bool operator==(const Console &) const = default;
};

enum class Filter { Audio, Aux, Vca, Instrument, Midi, Folder, Master, Other };
constexpr int filterCount = 8;
QString filterName(Filter filter);
Filter filterOf(const S6::Kind &kind);
QSet<Filter> allFilters();

struct TrackList {
    QStringList picked; // GUIDs, in the session's order
    std::optional<QString> anchor;
    QString query;
    QSet<Filter> kinds = allFilters();
    bool showType = false;
    bool operator==(const TrackList &) const = default;
};

struct Drag {
    QStringList tracks; // one of these three
    QList<int> faders;
    std::optional<PortableLayout> layout;
    std::optional<int> over; // a fader
    bool operator==(const Drag &) const = default;
};

// What the last operation says: one of the two is shown, the problem first.
struct Notes {
    std::optional<QString> message, problem;
    bool operator==(const Notes &) const = default;
};

// What one fader shows.
struct StripInfo {
    std::optional<S6::Assignment> assignment;
    bool locked = false;
    bool dimmed = false;                  // a lock, seen from a layout
    std::optional<S6::Assignment> covers; // the layout's own below the lock
    bool operator==(const StripInfo &) const = default;
};

enum class Click { Plain, Add, Range }; // with Command, with Shift

} // namespace S6Editor
