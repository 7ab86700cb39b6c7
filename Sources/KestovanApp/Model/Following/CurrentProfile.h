#pragma once

#include "KestovanApp/Model/Finder/FinderWindows.h"
#include "KestovanApp/Model/Loading/Capture.h"
#include "KestovanApp/Model/Loading/Changes.h"
#include "KestovanApp/Model/Loading/Loading.h"

enum class Finder { Arrange, Leave };

// What is open about preferences; the first that holds.
struct OpenPrefs {
    enum What {
        Nothing,
        Choice,     // after a quit: the profile's, or those of Pro Tools
        Waiting,    // a load, or a restart
        DoneByHand, // settled until Pro Tools quits
        Changed     // while Pro Tools runs: load them?
    } what = Nothing;
    int count = 0; // of preferences to choose or load
    bool isSettled() const { return what == Nothing || what == DoneByHand; }
};

// The profile one works as, watched against Pro Tools.
class CurrentProfile {
public:
    CurrentProfile(Common &common, SignedIn &signedIn, Library &library, Drives &drives,
                   ProToolsPrefs &prefs, Surfaces &surfaces, FinderWindows &finder,
                   Changes &changes, Capture &capture, Loading &loading);

    std::optional<Watched> watched() const;
    bool isWatched(const ProfileRef &profile) const;
    QStringList changedByLoad() const; // labels, of the watched profile
    bool hasKey() const;               // its person may keep changes in it
    OpenPrefs openPrefs() const;

    // Its Finder windows come with another profile.
    void make(const std::optional<ProfileRef> &profile, Finder finder = Finder::Arrange);
    // `make`, then watches it; how many preferences differ.
    int watchProfile(const StoredProfile &profile, Finder finder = Finder::Arrange);
    int watch(const StoredProfile &profile);         // the current one, as it is
    void watchCreated(const StoredProfile &profile); // just now, from Pro Tools
    void clearWatchedProfile();
    Before before() const; // that of a load that still waits, else now
    // Live settings, selection, watch; no preferences. False: Pro Tools was started again
    // meanwhile, and that run has its own.
    [[nodiscard]] QCoro::Task<bool> switchTo(StoredProfile profile);
    QCoro::Task<> applyCurrentProfile(std::optional<Before> before = {});
    // Of whoever takes over: what that changes isn't the last person's.
    QCoro::Task<LiveCounts> loadLive(StoredProfile profile)
    {
        return m_changes.loadLive(std::move(profile), LiveSettings::AsSessionOpens, true);
    }
    // `chosen`: in the preview, so the person isn't asked again.
    QCoro::Task<> loadTicked(StoredProfile profile, QSet<QString> labels,
                             std::optional<How> chosen = {});
    QCoro::Task<> deleteProfile(StoredProfile profile);
    // Banner, menu and questions about changed preferences.
    QCoro::Task<> answer(PrefsAnswer answer);
    // The same to a question about that profile; another may be watched by now, and that is told.
    QCoro::Task<> answer(PrefsAnswer answer, ProfileRef about);
    void expect(int differences); // RunFollower: the choice that waits after a quit
    void dontAskAtQuit();
    void keepWatching(); // a choice that was put aside
    void loadCancelled(const std::optional<Before> &before, bool undone);
    void renamed(const ProfileRef &from, const ProfileRef &to);

    Event<> changed; // to SessionFollower: another person may be there
    // To RunFollower, which asks the same: its preferences were saved, or are loaded again.
    Event<ProfileRef, PrefsAnswer> settled;

private:
    void change(const std::function<void(Watched &)> &change);
    std::optional<StoredProfile> watchedProfile() const;
    int choice() const;
    std::optional<LoadRequest> watchedLoad() const;
    void arrangeFinder(const QString &file, bool quiet = true);
    QCoro::Task<> alreadyLoaded(StoredProfile profile, LiveCounts live);
    QCoro::Task<> updateWatched();
    void viewChanges();
    void notNow();

    Common &m_common;
    SignedIn &m_signedIn;
    Library &m_library;
    Drives &m_drives;
    ProToolsPrefs &m_prefs;
    Surfaces &m_surfaces;
    FinderWindows &m_finder;
    Changes &m_changes;
    Capture &m_capture;
    Loading &m_loading;
    QProperty<std::optional<Watched>> m_watched;
    Scope m_scope;
};
