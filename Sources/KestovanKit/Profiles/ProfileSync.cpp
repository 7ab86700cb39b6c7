/*
 * Orders two copies by looking up each one's content hash in the other's `versions`: the copy that
 * lists the other's present state has moved on from it.
 */
#include "KestovanKit/Profiles/ProfileSync.h"

ProfileSync::Relation ProfileSync::compare(const Profile &stored, const Profile &other)
{
    const QString storedHash = stored.contentHash(), otherHash = other.contentHash();
    if (storedHash == otherHash) return Relation::Same;
    const auto knows = [](const Profile &profile, const QString &hash) {
        return profile.versions && profile.versions->contains(hash);
    };
    const bool otherKnows = knows(other, storedHash), storedKnows = knows(stored, otherHash);
    // Both or neither gives no order; a copy without `versions` knows nothing.
    if (otherKnows == storedKnows) return Relation::BothChanged;
    return otherKnows ? Relation::OtherNewer : Relation::StoredNewer;
}

QString ProfileSync::pairKey(const QString &name, const QString &storedContent,
                             const QString &otherContent)
{
    return name.toLower() + '|' + storedContent + '|' + otherContent;
}
