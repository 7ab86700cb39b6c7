#include "KestovanApp/Model/SessionFollower.h"

#include "KestovanApp/Model/NotBuilt.h"
#include "KestovanKit/Base/TextRules.h"
#include "KestovanKit/Sessions/SessionFile.h"

SessionFollower::SessionFollower(Common &common, SignedIn &signedIn, Library &library,
                                 Drives &drives, ProToolsPrefs &prefs, PrefsWindow &window,
                                 LiveSettings &live, Surfaces &surfaces, Capture &capture,
                                 Loading &loading, CurrentProfile &current)
    : m_common(common), m_signedIn(signedIn), m_library(library), m_drives(drives), m_prefs(prefs),
      m_window(window), m_live(live), m_surfaces(surfaces), m_capture(capture), m_loading(loading),
      m_current(current)
{
}

std::optional<Followed> SessionFollower::now() const
{
    return {};
}

void SessionFollower::dropQuestion()
{
    notBuilt();
}

void SessionFollower::forget()
{
    notBuilt();
}

void SessionFollower::forgetRun()
{
    notBuilt();
}

QCoro::Task<> SessionFollower::sessionOpened(OpenSession)
{
    notBuilt();
    co_return;
}

QCoro::Task<> SessionFollower::sessionSaved(OpenSession)
{
    notBuilt();
    co_return;
}

void SessionFollower::sessionClosed()
{
    notBuilt();
}

QCoro::Task<> SessionFollower::selectCurrentProfile(std::optional<QString>)
{
    notBuilt();
    co_return;
}

QCoro::Task<> SessionFollower::switchToSessionProfile()
{
    notBuilt();
    co_return;
}

void SessionFollower::stayAsCurrentProfile()
{
    notBuilt();
}

QCoro::Task<> SessionFollower::capture(QString, bool)
{
    notBuilt();
    co_return;
}

QCoro::Task<> SessionFollower::renameProfile(StoredProfile)
{
    notBuilt();
    co_return;
}

void SessionFollower::renamed(const ProfileRef &, const ProfileRef &)
{
    notBuilt();
}

std::optional<QString> SessionFollower::whyNotRenamed(const ProfileRef &profile) const
{
    if (m_library.isRoom(profile.file)) return "The Room Default can't be renamed";
    const auto followed = now();
    const auto key = m_signedIn.now().key;
    const auto isIts = [&](const std::optional<QString> &name) {
        return name && sameIgnoringCase(*name, profile.name);
    };
    if (m_common.proTools.now().session && followed && isIts(followed->marker) && isIts(key))
        return {};
    return "Open the session marked “" + SessionFile::marker(profile.name) +
           "” in Pro Tools to rename";
}
