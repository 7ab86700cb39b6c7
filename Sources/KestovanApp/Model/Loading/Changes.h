#pragma once

#include "KestovanApp/Model/Loading/AtWork.h"
#include "KestovanApp/Model/Loading/Capture.h"
#include "KestovanApp/Model/Loading/Unkept.h"
#include "KestovanApp/Model/Preferences/LiveNote.h"
#include "KestovanApp/Model/Surfaces/Surfaces.h"

// The one account of what people changed and no profile holds yet. What its person left so isn't
// brought up again while both sides stay as they were.
class Changes {
public:
    Changes(Common &common, Library &library, ProToolsPrefs &prefs, LiveSettings &live,
            Surfaces &surfaces, Capture &capture);

    QCoro::Task<> recall(); // who worked before this program started again
    void proToolsStarted(); // with the preferences that are there now
    void proToolsEnded();   // and has written them
    // Notes first what was changed in the Options menu until now. All is always by hand; who loads
    // their own again so gives that up.
    QCoro::Task<LiveCounts> loadLive(StoredProfile profile,
                                     LiveSettings::Which which = LiveSettings::AsSessionOpens,
                                     bool byHand = false);
    // Until nobody's are being loaded. False: somebody's were.
    QCoro::Task<bool> settled(Scope &scope);
    // In a session of their own: what they change is theirs to keep, wherever their profile is.
    void works(const QString &name);
    void goesOn(const QString &name); // somebody else's load was taken back
    // EuControl has their settings: what differs from now on is their change. Empty: nobody's yet.
    void surfacesAreOf(const QString &name);
    void surfacesDidntCome(); // what is there, or EuControl still saves, isn't their change
    bool hasSurfaces(const QString &name) const; // they come once in a run of Pro Tools
    // Its person has saved how things are: to go back from there is a change, too.
    void updated(const StoredProfile &profile);
    void nobodyWorks();             // who isn't known: what changes now isn't the next one's
    void gone(const QString &name); // put into the Trash here: there is nothing to keep them in
    QList<StoredProfile> worked() const; // in this run of Pro Tools
    // What an answer about this run saves. A part of EuControl's settings that is still as its
    // person was given it counts as their profile has it: what is more may be another's, or was
    // saved since, late or by another Mac.
    std::optional<Held> held(const Profile &own) const;

    // Labels of preferences that a load would change.
    QStringList open(const StoredProfile &profile) const;
    // Once it has ended. `ofThisRun`: no other preferences.
    Unkept unkept(const StoredProfile &profile, bool ofThisRun) const;
    // Of a profile that was away all the time, once it is there.
    QCoro::Task<Unkept> onceThere(Scope &scope, Unkept changed);
    QCoro::Task<Saved> keep(Unkept changed, bool prefs, bool live);
    void leave(const Unkept &asked);
    void asked(); // everybody: the next run is another one
    void renamed(const ProfileRef &from, const ProfileRef &to);

private:
    using Values = AtWork::Values;
    using Note = std::function<void(AtWork &)>;
    void note(const Note &note);
    void store();
    qint64 lastWritten() const; // Pro Tools' preferences
    Values menuAtEnd() const;
    void menuRead();
    Values present() const;
    StoredProfile profileOf(const QString &name) const;
    StoredProfile latest(const StoredProfile &profile) const;

    Common &m_common;
    Library &m_library;
    ProToolsPrefs &m_prefs;
    LiveSettings &m_live;
    Surfaces &m_surfaces;
    Capture &m_capture;
    std::shared_ptr<const PrefsSnapshot> m_started; // what Pro Tools read
    AtWork m_atWork;
    std::optional<QList<Note>> m_since; // while it can't be read yet who was there before
    QList<Unkept> m_left;

    mutable Compared<StoredProfile> m_open;
    Gate m_loads{m_common.mac.clock};
    Scope m_scope;
};
