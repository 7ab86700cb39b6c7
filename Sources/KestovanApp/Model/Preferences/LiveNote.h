#pragma once

#include "KestovanApp/Model/Preferences/LiveSettings.h"

// What setting a profile's live settings came to, in words.
struct LiveCounts {
    int loaded = 0, notSet = 0;
    static LiveCounts of(const LiveOutcome &outcome);
    bool operator==(const LiveCounts &) const = default;
};
// "loaded 3 live settings (1 couldn't be set)"; nothing when there was nothing to do.
std::optional<QString> liveNote(const LiveCounts &counts);
