/*
 * Finds what differs between a stored profile and what was held at the end of a run, and later
 * saves it into the profile or drops what needs no more asking. whatIsUnkept builds the value, and
 * savedTo applies it to a profile as that is by then. In between, only, afterUpdate and notSince
 * return reduced copies and leave their object unchanged. The profile and held kept inside are the
 * two sides that isLeft, notSince and savedTo compare with the present.
 */
#include "KestovanApp/Model/Loading/Unkept.h"

#include "KestovanApp/Model/Preferences/SettingScope.h"

Unkept Unkept::only(bool withPrefs, bool withLive) const
{
    Unkept part = *this;
    // The comma puts both clears under the one condition: eucon goes and stays together with
    // prefs.
    if (!withPrefs) part.prefs.clear(), part.eucon.clear();
    if (!withLive) part.live.clear();
    return part;
}

Unkept Unkept::afterUpdate() const
{
    Unkept rest = *this;
    // Live values stay in the result, since a new version doesn't take them.
    rest.prefs.removeIf([this](const QString &label) { return held.isOfThisRun(label); });
    rest.eucon.clear();
    return rest;
}

Unkept Unkept::notSince(const Unkept &now) const
{
    const bool isSame = sameIgnoringCase(profile.profile.name, now.profile.profile.name);
    // Another profile's run, or one without held.by, settles nothing here, so all is still to be
    // asked.
    if (!isSame || !now.held.by) return *this;
    Unkept rest = *this;
    // A label goes if its person worked alone and it is of that run, or if it is asked now with
    // the same held value. With A and B left and only A asked again unchanged, B stays.
    rest.prefs.removeIf([&](const QString &label) {
        return (now.alone && now.held.isOfThisRun(label)) ||
               (now.prefs.contains(label) && now.held.prefs().holdsSame(held.prefs(), label));
    });
    rest.live.removeIf([&](const std::pair<const QString &, QString &> &one) {
        return now.touched.contains(one.first);
    });
    rest.eucon.removeIf([&](const EuControl::Change &change) {
        return std::ranges::find(now.eucon, change.part, &EuControl::Change::part) !=
               now.eucon.end();
    });
    // With isAll still set, savedTo could pass no labels at all, and what was just taken out would
    // be saved too.
    rest.isAll = false;
    rest.along.clear(); // it holds what was taken out here, too
    return rest;
}

bool Unkept::isLeft(const QString &label, const StoredProfile &now,
                    const PrefsSnapshot &prefs) const
{
    // The parameter hides the field of the same name, hence this->.
    return profile.file == now.file && this->prefs.contains(label) &&
           held.prefs().holdsSame(prefs, label) && holdSame(profile.profile, now.profile, label);
}

bool Unkept::isHeldBy(const Profile &now) const
{
    for (const QString &label : prefs)
        if (!holdSame(now, held.profile, label)) return false;
    for (const auto &[id, value] : live.asKeyValueRange())
        if (!now.live || now.live->value(id) != value) return false;
    // EuControl is compared as a whole, not by changed part, so a difference in another part also
    // counts as not held.
    return eucon.isEmpty() || now.eucon == held.profile.eucon;
}

Profile Unkept::savedTo(const Profile &now, bool withPrefs, bool withLive) const
{
    Profile saved = now;
    if (withPrefs) {
        // What an earlier answer or another Mac has saved since then stays.
        const bool isAsItWas = now.isWrittenAs(profile.profile);
        QSet<QString> labels(prefs.begin(), prefs.end());
        for (const EuControl::Change &change : eucon)
            labels.insert(EuControl::itemName(change.part));
        // In a profile that was saved since, these could overwrite newer values, so they go along
        // only while it is unchanged.
        if (isAsItWas) labels += along;
        saved = held.savedTo(now, isAll && isAsItWas ? std::nullopt : std::optional(labels));
    }
    if (!withLive || live.isEmpty()) return saved;
    // Created only when there is something to put in; insert then replaces the values of the same
    // ids and keeps the others.
    if (!saved.live) saved.live.emplace();
    saved.live->insert(live);
    return saved;
}

Unkept whatIsUnkept(const UnkeptFacts &facts)
{
    const auto &[profile, held, person, isThere, workers, left] = facts;
    Unkept found{.profile = profile, .held = held, .alone = workers == 1};
    // held.by must be set: it is used here without a check.
    const QStringList differing = held.by->changedByLoad(profile.profile);
    for (const QString &label : differing) {
        const auto isLeft = [&](const Unkept &left) {
            return left.isLeft(label, profile, held.prefs());
        };
        if (held.prefs().doubtful.contains(label)) continue; // only Pro Tools' own window knows it
        // A difference of this run is kept even if its person has left. An older one needs them to
        // be there, not to have left it so before, and not to have saved it since.
        if (held.isOfThisRun(label))
            found.others = workers > 1;
        else if (!isThere || std::ranges::any_of(left, isLeft) ||
                 person.isSavedSince(label, profile.profile))
            continue;
        found.prefs << label;
    }
    if (found.alone)
        for (const Setting &setting : held.by->map().settings)
            if (!isSessions(setting) && held.isOfThisRun(setting.label))
                found.along << setting.label;

    // Who has left gets only these: EuControl and the session's own values may be the next one's.
    if (!isThere) return found;
    // Labels are added in the order of differing, so the lists are equal only if none was skipped:
    // three differing and one doubtful give two, and isAll stays false.
    found.isAll = held.prefs().isWhole() && found.prefs == differing;
    // Where EuControl has no settings, or none that can be read, there are none to keep.
    const auto isLeft = [&](const Unkept &left) {
        return left.profile.file == profile.file && !left.eucon.isEmpty() &&
               left.held.profile.eucon == held.profile.eucon &&
               left.profile.profile.eucon == profile.profile.eucon;
    };
    if (profile.profile.eucon && held.profile.eucon && std::ranges::none_of(left, isLeft))
        found.eucon = EuControl::changes(*profile.profile.eucon, held.profile.eucon);
    return found;
}
