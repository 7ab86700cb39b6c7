#pragma once

#include "KestovanKit/Base/SafeWriter.h"
#include "KestovanKit/Plugins/UADProfile.h"

// What the program remembers of Universal Audio's licences, in its support folder.
struct UADSaved {
    std::optional<UADProfile> profile;       // imported last
    std::optional<QString> source;           // the file that it came from
    std::optional<QDateTime> sourceModified; // when that was saved
    QStringList keep;                        // bundles that stay though no licence is found

    template <class Members>
    static void members(Members &m)
    {
        m("profile", &UADSaved::profile);
        m("source", &UADSaved::source);
        m("sourceModified", &UADSaved::sourceModified);
        m("keep", &UADSaved::keep);
    }
    bool operator==(const UADSaved &) const = default;

    // Empty when the file is missing or can't be read.
    static UADSaved read(const AnyThread &mac);
    // Sets a damaged file aside first. Throws Failure, also when it can't be read now.
    static void change(const AnyThread &mac, const SafeWriter &writer,
                       const std::function<void(UADSaved &)> &change);

    // The profile, dated by its file when it doesn't say itself.
    std::optional<UADProfile> datedProfile() const;
    // Whether licences are looked at: as chosen, else when Universal Audio's software is there.
    static bool isEnabled(Mac &mac);
};
