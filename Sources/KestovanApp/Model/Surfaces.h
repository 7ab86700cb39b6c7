/*
 * Offers a profile's surface settings in two ways: calls that exchange settings with EuControl are
 * tasks to be awaited, while edits of a stored profile answer at once with a Saved.
 */
#pragma once

#include "KestovanApp/Model/Library.h"
#include "KestovanKit/Surfaces/EuControlChanges.h"
#include "KestovanKit/Surfaces/KnobMap.h"

// EuControl's settings, S6 layouts and knob maps of profiles.
class Surfaces {
public:
    Surfaces(Common &common, Library &library);

    QList<EuControl::Change> changes(const Profile &profile) const; // against EuControl now
    // Without a set there is no restriction; an empty set is a different value from none.
    QCoro::Task<Outcome> loadEuControl(Profile profile, std::optional<QSet<QString>> only = {});
    QCoro::Task<Outcome> undoEuControlLoad();
    bool canUndo() const;
    void forgetUndo(); // a new load begins

    // The compiler warns when one of these results is dropped, so a caller has to deal with it.
    [[nodiscard]] Saved saveEuControl(const StoredProfile &profile);
    [[nodiscard]] Saved addS6Layouts(const StoredProfile &profile,
                                     const QList<PortableLayout> &layouts, bool replacing);
    [[nodiscard]] Saved removeS6Layout(const StoredProfile &profile, const QString &name);
    [[nodiscard]] Saved addKnobMaps(const StoredProfile &profile, const QList<KnobMap> &maps);
    [[nodiscard]] Saved removeKnobMap(const StoredProfile &profile, const KnobMap &map);
    QCoro::Task<Outcome> sendKnobMapsToEuControl(QList<KnobMap> maps);

private:
    // Held by reference, so both have to outlive this object.
    Common &m_common;
    Library &m_library;
    Scope m_scope;
};
