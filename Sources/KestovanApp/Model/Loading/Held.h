#pragma once

#include "KestovanApp/Model/Preferences/Comparison.h"
#include "KestovanApp/Model/Preferences/LiveSettings.h"

// What Pro Tools and the Mac held at one time, to be saved now or later. A value.
struct Held {
    std::shared_ptr<const Comparison> by; // with Pro Tools' preferences
    // As that run of Pro Tools began. None: a person saves by hand, which takes all.
    std::shared_ptr<const PrefsSnapshot> started;
    Profile profile;                    // made of it; without a name
    QString noEuControl;                // why its settings couldn't be read
    Run run;                            // of Pro Tools, at that time
    std::optional<LiveState> live = {}; // to be saved, too

    const PrefsSnapshot &prefs() const { return by->prefs(); }
    bool isOfThisRun(const QString &label) const; // it was another when Pro Tools started
    // What an update makes of a profile. `only`: of these. `asked`: for a new version of Pro Tools,
    // as it was when its person was asked; what differed before that run stays the profile's own.
    Profile savedTo(const Profile &own, const std::optional<QSet<QString>> &only,
                    const Profile *asked = nullptr) const;
};
