/*
 * Ties a profile to the file it lies in, and gives others a short reference of file and name to
 * hold instead.
 */
#pragma once

#include "KestovanKit/Profiles/Profile.h"

// A profile as others refer to it.
struct ProfileRef {
    QString file, name;
    bool operator==(const ProfileRef &) const = default;
};

struct StoredProfile {
    QString file;
    Profile profile;

    template <class Members>
    static void members(Members &m)
    {
        m("file", &StoredProfile::file);
        m("profile", &StoredProfile::profile);
    }
    ProfileRef ref() const { return {file, profile.name}; }
    void renamed(const ProfileRef &from, const ProfileRef &to)
    {
        // Matched by file alone, so a reference with an outdated name still takes effect.
        if (file != from.file) return;
        file = to.file;
        profile.name = to.name;
    }
    QDateTime date() const { return profile.updated.value_or(profile.created); }
    bool operator==(const StoredProfile &) const = default;
};
