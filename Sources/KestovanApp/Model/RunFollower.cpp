#include "KestovanApp/Model/RunFollower.h"

#include "KestovanApp/Model/NotBuilt.h"

RunFollower::RunFollower(Common &common, SignedIn &signedIn, Library &library, ProToolsPrefs &prefs,
                         PrefsWindow &window, LiveSettings &live, Surfaces &surfaces, Rigs &rigs,
                         Capture &capture, Loading &loading, CurrentProfile &current,
                         SessionFollower &sessions, RoomDefault &room)
    : m_common(common), m_signedIn(signedIn), m_library(library), m_prefs(prefs), m_window(window),
      m_live(live), m_surfaces(surfaces), m_rigs(rigs), m_capture(capture), m_loading(loading),
      m_current(current), m_sessions(sessions), m_room(room)
{
}

QCoro::Task<> RunFollower::proToolsLaunched()
{
    notBuilt();
    co_return;
}

QCoro::Task<> RunFollower::proToolsQuit()
{
    notBuilt();
    co_return;
}

void RunFollower::checkPrefsAtLaunch()
{
    notBuilt();
}

void RunFollower::applyWatchMode(bool)
{
    notBuilt();
}

QCoro::Task<> RunFollower::startTrash(TrashRequest)
{
    notBuilt();
    co_return;
}

std::optional<TrashRequest> RunFollower::pendingTrash() const
{
    return {};
}
