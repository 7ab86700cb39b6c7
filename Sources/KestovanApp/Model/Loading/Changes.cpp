#include "KestovanApp/Model/Loading/Changes.h"

Changes::Changes(ProToolsPrefs &prefs, LiveSettings &live, Surfaces &surfaces)
    : m_prefs(prefs), m_live(live), m_surfaces(surfaces), m_started(prefs.now())
{
}

void Changes::proToolsStarted()
{
    m_prefs.reload();
    m_started = m_prefs.now();
}

// Pro Tools puts some values back by itself. Where it ended with the profile's own, it didn't, and
// another one will be a change.
void Changes::proToolsEnded()
{
    m_prefs.reload();
    for (Settled &left : m_left) {
        const QStringList differing = m_prefs.compare()->differing(left.profile);
        left.labels &= QSet<QString>(differing.begin(), differing.end());
    }
}

const Settled *Changes::left(const StoredProfile &profile) const
{
    const auto left = m_left.constFind(profile.file);
    return left == m_left.constEnd() ? nullptr : &*left;
}

Differences Changes::open(const StoredProfile &profile) const
{
    const auto by = m_prefs.compare();
    if (by != m_countedBy || !(profile == m_countedOf)) {
        m_open = by->differences(profile.profile, left(profile));
        m_countedBy = by;
        m_countedOf = profile;
    }
    return m_open;
}

Unkept Changes::unkept(const StoredProfile &profile, bool ofThisRun) const
{
    const auto compared = m_prefs.compare();
    Unkept found{.from = m_prefs.now()};
    const QStringList differing = compared->differing(profile.profile);
    const Settled *settled = left(profile);
    for (const QString &label : differing) {
        if (settled && settled->holds(label, *found.from, profile.profile)) continue;
        if (found.from->doubtful.contains(label)) continue; // only Pro Tools' own window knows it
        const bool isOfThisRun = m_started->file && !found.from->holdsSame(*m_started, label);
        if (ofThisRun && !isOfThisRun) continue;
        if (isOfThisRun) found.ofThisRun << label;
        found.prefs << label;
        found.titles << compared->titleOf(label);
    }
    found.eucon = m_surfaces.changes(profile.profile).size();
    found.live = m_live.liveChangesAtQuit(profile.profile);
    if (found.prefs != differing) {
        found.only.emplace(found.prefs.begin(), found.prefs.end());
        for (const EuControl::Part part : EuControl::allParts)
            found.only->insert(EuControl::itemName(part));
    }
    return found;
}

void Changes::leave(const StoredProfile &profile, const Unkept &asked)
{
    Settled now{asked.from, profile.profile, asked.ofThisRun};
    if (const Settled *before = left(profile))
        for (const QString &label : before->labels)
            if (before->holds(label, *now.prefs, now.profile)) now.labels << label;
    m_left.insert(profile.file, now);
    m_countedBy.reset();
}
