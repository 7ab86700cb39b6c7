#pragma once

#include "KestovanApp/Model/Capture.h"
#include "KestovanApp/Model/FinderWindows.h"
#include "KestovanApp/Model/Loading.h"

enum class Because { Chosen, Marker, Loaded, RoomReset, SignedOut, Deleted, PutBack };
enum class PrefsAnswer { Load, Update, ViewChanges, Restart, AtQuit, DoneByHand, NotNow };

// The profile one works as, watched against Pro Tools.
class CurrentProfile {
public:
    CurrentProfile(Common &common, SignedIn &signedIn, Library &library, Drives &drives,
                   ProToolsPrefs &prefs, LiveSettings &live, Surfaces &surfaces,
                   FinderWindows &finder, Capture &capture, Loading &loading);

    std::optional<Watched> watched() const;
    Differences differences() const;
    bool hasKey() const;
    bool prefsAttention() const;

    void make(std::optional<ProfileRef> profile, Because why);
    // `make`, then watches it; how many preferences differ.
    int watchProfile(const StoredProfile &profile, Because why, bool created = false);
    void clearWatchedProfile();
    Before before() const; // that of a load that still waits, else now
    // Live settings, selection, watch; no preferences.
    QCoro::Task<> switchTo(StoredProfile profile);
    QCoro::Task<> applyCurrentProfile();
    QCoro::Task<> loadTicked(StoredProfile profile, QSet<QString> labels);
    QCoro::Task<> deleteProfile(StoredProfile profile);
    // Banner, menu and questions about changed preferences.
    QCoro::Task<> answer(PrefsAnswer answer);
    void expect(int differences); // RunFollower: the choice that waits after a quit
    void renamed(const ProfileRef &from, const ProfileRef &to);

private:
    Common &m_common;
    SignedIn &m_signedIn;
    Library &m_library;
    Drives &m_drives;
    ProToolsPrefs &m_prefs;
    LiveSettings &m_live;
    Surfaces &m_surfaces;
    FinderWindows &m_finder;
    Capture &m_capture;
    Loading &m_loading;
    Scope m_scope;
};
