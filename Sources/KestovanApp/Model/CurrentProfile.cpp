/*
 * Holds references to the ten objects it is built from, so these must outlive it. The const
 * queries answer with empty values without consulting them, and the other methods pass straight to
 * notBuilt().
 */
#include "KestovanApp/Model/CurrentProfile.h"

#include "KestovanApp/Model/NotBuilt.h"

CurrentProfile::CurrentProfile(Common &common, SignedIn &signedIn, Library &library, Drives &drives,
                               ProToolsPrefs &prefs, LiveSettings &live, Surfaces &surfaces,
                               FinderWindows &finder, Capture &capture, Loading &loading)
    : m_common(common), m_signedIn(signedIn), m_library(library), m_drives(drives), m_prefs(prefs),
      m_live(live), m_surfaces(surfaces), m_finder(finder), m_capture(capture), m_loading(loading)
{
}

std::optional<Watched> CurrentProfile::watched() const
{
    return {};
}

Differences CurrentProfile::differences() const
{
    return {};
}

// The empty braces give false here, as they do in `prefsAttention`.
bool CurrentProfile::hasKey() const
{
    return {};
}

bool CurrentProfile::prefsAttention() const
{
    return {};
}

void CurrentProfile::make(std::optional<ProfileRef>, Because)
{
    notBuilt();
}

int CurrentProfile::watchProfile(const StoredProfile &, Because, bool)
{
    // There is no return value after this call, so the function relies on notBuilt() not
    // returning.
    notBuilt();
}

void CurrentProfile::clearWatchedProfile()
{
    notBuilt();
}

Before CurrentProfile::before() const
{
    return {};
}

QCoro::Task<> CurrentProfile::switchTo(StoredProfile)
{
    notBuilt();
    // The co_return makes this body a coroutine, so what happens in it reaches the caller through
    // the Task; the other Task methods here need theirs for the same reason.
    co_return;
}

QCoro::Task<> CurrentProfile::applyCurrentProfile()
{
    notBuilt();
    co_return;
}

QCoro::Task<> CurrentProfile::loadTicked(StoredProfile, QSet<QString>)
{
    notBuilt();
    co_return;
}

QCoro::Task<> CurrentProfile::deleteProfile(StoredProfile)
{
    notBuilt();
    co_return;
}

QCoro::Task<> CurrentProfile::answer(PrefsAnswer)
{
    notBuilt();
    co_return;
}

void CurrentProfile::expect(int)
{
    notBuilt();
}

void CurrentProfile::renamed(const ProfileRef &, const ProfileRef &)
{
    notBuilt();
}
