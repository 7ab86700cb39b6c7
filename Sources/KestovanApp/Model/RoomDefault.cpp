#include "KestovanApp/Model/RoomDefault.h"

#include "KestovanApp/Model/NotBuilt.h"

RoomDefault::RoomDefault(Common &common, SignedIn &signedIn, Library &library, LiveSettings &live,
                         Capture &capture, Loading &loading, CurrentProfile &current,
                         SessionFollower &sessions)
    : m_common(common), m_signedIn(signedIn), m_library(library), m_live(live), m_capture(capture),
      m_loading(loading), m_current(current), m_sessions(sessions)
{
}

QCoro::Task<> RoomDefault::createRoomDefaultIfNeeded()
{
    notBuilt();
    co_return;
}

QCoro::Task<> RoomDefault::updateRoomDefault()
{
    notBuilt();
    co_return;
}

QCoro::Task<> RoomDefault::handleLogin()
{
    notBuilt();
    co_return;
}

QCoro::Task<Outcome> RoomDefault::signOut()
{
    notBuilt();
    co_return {};
}

QCoro::Task<Outcome> RoomDefault::resetRoomAtQuit()
{
    notBuilt();
    co_return {};
}
