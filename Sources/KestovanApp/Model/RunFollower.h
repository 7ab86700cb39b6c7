#pragma once

#include "KestovanApp/Model/RoomDefault.h"

struct TrashRequest {
    QStringList items;
    std::optional<ProfileRef> start;
    bool reopen = false;
    std::optional<QString> session;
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
    std::optional<TrashRequest> pendingTrash() const;

private:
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
    Scope m_scope;
};
