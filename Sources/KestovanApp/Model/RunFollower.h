#pragma once

#include "KestovanApp/Model/Questions.h"
#include "KestovanApp/Model/RoomDefault.h"

struct TrashRequest {
    QStringList items;               // paths
    std::optional<ProfileRef> start; // loaded afterwards
    bool reopen = false;
    std::optional<QString> session; // to open then
    bool operator==(const TrashRequest &) const = default;
};

// What is due when Pro Tools starts and quits, trashing its preferences included.
class RunFollower {
public:
    RunFollower(Common &common, SignedIn &signedIn, Library &library, ProToolsPrefs &prefs,
                PrefsWindow &window, LiveSettings &live, Surfaces &surfaces, Rigs &rigs,
                Capture &capture, Loading &loading, CurrentProfile &current,
                SessionFollower &sessions, RoomDefault &room);

    QCoro::Task<> proToolsLaunched();
    QCoro::Task<> proToolsQuit();
    void checkPrefsAtLaunch();
    void applyWatchMode(bool follow);
    QCoro::Task<> startTrash(TrashRequest request);
    std::optional<TrashRequest> pendingTrash() const { return m_trash; }
    QList<StoredProfile> trashStartChoices() const; // the Room Default first

private:
    QCoro::Task<> becomeReady();
    void keepOrTell(const Waiting &lost);
    // Each ends once Pro Tools has started again since that quit.
    QCoro::Task<> quitWork(Run quit);
    QCoro::Task<> offerFavorites(Waiting waiting, Run quit);
    QCoro::Task<bool> continueLoad(Waiting waiting, Run quit); // false: nothing waited
    QCoro::Task<> offerChanges(Run quit);
    QCoro::Task<> keepChanges(StoredProfile profile, Questions::AtQuitAnswer answer, int prefs,
                              QStringList live);
    QCoro::Task<> performTrash(TrashRequest request, Waiting waiting = {});
    QCoro::Task<QString> startAfterTrash(LoadRequest load);
    bool holds(const std::shared_ptr<const PrefsSnapshot> &asked, const QString &profile);
    bool isClosed() const;

    Common &m_common;
    SignedIn &m_signedIn;
    Library &m_library;
    ProToolsPrefs &m_prefs;
    PrefsWindow &m_window;
    LiveSettings &m_live;
    Surfaces &m_surfaces;
    Rigs &m_rigs;
    Capture &m_capture;
    Loading &m_loading;
    CurrentProfile &m_current;
    SessionFollower &m_sessions;
    RoomDefault &m_room;
    QProperty<std::optional<TrashRequest>> m_trash; // waits for Pro Tools to quit
    bool m_ending = false; // it has quit, and what waits for that comes yet
    bool m_skipRoomOnce = false;
    Scope m_scope;
};
