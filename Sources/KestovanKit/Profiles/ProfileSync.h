#pragma once

#include "KestovanKit/Profiles/Profile.h"

// How two copies of one profile relate, by the states that each has been in.
namespace ProfileSync {

enum class Relation { Same, OtherNewer, StoredNewer, BothChanged };

Relation compare(const Profile &stored, const Profile &other);
// Changes with either copy: what a person decided about a pair holds until then.
QString pairKey(const QString &name, const QString &storedContent, const QString &otherContent);

} // namespace ProfileSync
