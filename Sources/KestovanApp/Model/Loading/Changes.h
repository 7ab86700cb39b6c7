#pragma once

#include "KestovanApp/Model/Preferences/LiveSettings.h"
#include "KestovanApp/Model/Surfaces/Surfaces.h"

// What Pro Tools and the Mac hold and a profile doesn't, as a quit of Pro Tools told it.
struct Unkept {
    std::shared_ptr<const PrefsSnapshot> from;
    QStringList prefs, titles; // labels, and as they are shown
    QSet<QString> ofThisRun;   // of the labels: those that were others when Pro Tools started
    qsizetype eucon = 0;
    QStringList live;                  // ids
    std::optional<QSet<QString>> only; // to be saved; none: whatever there is
};

// The one account of what people changed and no profile holds yet. What its person left so isn't
// brought up again while both sides stay as they were.
class Changes {
public:
    Changes(ProToolsPrefs &prefs, LiveSettings &live, Surfaces &surfaces);

    void proToolsStarted(); // with the preferences that are there now
    void proToolsEnded();   // and has written them
    // Preferences that a load would change.
    Differences open(const StoredProfile &profile) const;
    // Once it has ended. `ofThisRun`: no others.
    Unkept unkept(const StoredProfile &profile, bool ofThisRun) const;
    void leave(const StoredProfile &profile, const Unkept &asked); // what is of this run

private:
    const Settled *left(const StoredProfile &profile) const;

    ProToolsPrefs &m_prefs;
    LiveSettings &m_live;
    Surfaces &m_surfaces;
    std::shared_ptr<const PrefsSnapshot> m_started; // what Pro Tools read
    QMap<QString, Settled> m_left;                  // by the profile's file

    // Counted anew when one of these is another.
    mutable std::shared_ptr<const Comparison> m_countedBy;
    mutable StoredProfile m_countedOf;
    mutable Differences m_open;
};
