#pragma once

#include "KestovanApp/Model/Loading/Capture.h"
#include "KestovanApp/Model/Preferences/LiveNote.h"
#include "KestovanApp/Model/Surfaces/Surfaces.h"

// What a person changed in Pro Tools and on the Mac, and their profile doesn't hold. It can be
// saved whatever comes next.
struct Unkept {
    StoredProfile profile;   // as it was then
    Held held;               // all that there was
    QStringList prefs;       // labels
    QSet<QString> ofThisRun; // of these: others when Pro Tools started
    qsizetype eucon = 0;
    QMap<QString, QString> live; // by id
    bool isAll = false;          // what differs: nothing was left out

    bool isEmpty() const { return prefs.isEmpty() && !eucon && live.isEmpty(); }
};

// The one account of what people changed and no profile holds yet. What its person left so isn't
// brought up again while both sides stay as they were.
class Changes {
public:
    Changes(Common &common, Library &library, ProToolsPrefs &prefs, LiveSettings &live,
            Surfaces &surfaces, Capture &capture);

    void proToolsStarted(); // with the preferences that are there now
    void proToolsEnded();   // and has written them
    // Notes first what was changed in the Options menu until now. All: by hand; who loads their own
    // again gives that up.
    QCoro::Task<LiveCounts> loadLive(StoredProfile profile,
                                     LiveSettings::Which which = LiveSettings::AsSessionOpens);
    // In a session of their own: what they change is theirs to keep.
    void works(const StoredProfile &profile);
    QList<StoredProfile> worked() const; // in this run of Pro Tools

    // Labels of preferences that a load would change.
    QStringList open(const StoredProfile &profile) const;
    // Once it has ended. `ofThisRun`: no other preferences.
    Unkept unkept(const StoredProfile &profile, bool ofThisRun) const;
    QCoro::Task<Saved> keep(Unkept changed, bool prefs, bool live);
    void leave(const Unkept &asked);
    void asked() { m_people.clear(); } // everybody: the next run is another one
    void renamed(const ProfileRef &from, const ProfileRef &to);

private:
    // Somebody who was there in this run of Pro Tools.
    struct Person {
        StoredProfile profile;
        bool works = false;
        bool loaded = false;         // their Options menu
        QMap<QString, QString> live; // changed, and replaced since
        QString file() const { return profile.file; }
    };
    Person &comes(const StoredProfile &profile);
    bool isThere(const StoredProfile &profile) const;
    qsizetype heldInMenu() const; // whose Options menu Pro Tools holds
    QCoro::Task<> noteLive();
    StoredProfile latest(const StoredProfile &profile) const;
    bool isLeft(const StoredProfile &profile, const QString &label, bool ofThatRun) const;

    Common &m_common;
    Library &m_library;
    ProToolsPrefs &m_prefs;
    LiveSettings &m_live;
    Surfaces &m_surfaces;
    Capture &m_capture;
    std::shared_ptr<const PrefsSnapshot> m_started; // what Pro Tools read
    QList<Person> m_people;                         // the last one is there now
    QList<Unkept> m_left;

    mutable Compared<StoredProfile> m_open;
    Scope m_scope;
};
