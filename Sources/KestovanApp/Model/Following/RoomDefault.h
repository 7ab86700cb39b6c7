/*
 * Declares what brings a room back to its default profile, and what makes and updates that
 * profile.
 */
#pragma once

#include "KestovanApp/Model/Following/SessionFollower.h"

// How the room is when nobody works in it.
class RoomDefault {
public:
    RoomDefault(Common &common, SignedIn &signedIn, Library &library, ProToolsPrefs &prefs,
                LiveSettings &live, Capture &capture, Loading &loading, CurrentProfile &current,
                SessionFollower &sessions);

    QCoro::Task<> createRoomDefaultIfNeeded();
    QCoro::Task<> updateRoomDefault();
    QCoro::Task<> handleLogin();
    QCoro::Task<Outcome> signOut();
    // Without a Room Default, or while Pro Tools runs, it changes nothing and tells nothing.
    QCoro::Task<Outcome> resetRoomAtQuit();

private:
    // Held by reference: the objects passed in must outlive this one.
    Common &m_common;
    SignedIn &m_signedIn;
    Library &m_library;
    ProToolsPrefs &m_prefs;
    LiveSettings &m_live;
    Capture &m_capture;
    Loading &m_loading;
    CurrentProfile &m_current;
    SessionFollower &m_sessions;
    Scope m_scope;
};
