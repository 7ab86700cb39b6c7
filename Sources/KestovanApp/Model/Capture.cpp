/*
 * Stores the objects that capturing from Pro Tools into a profile draws on, and gives each
 * operation an empty result after a call to notBuilt; atQuit alone answers without that call,
 * saying that nothing waits for the quit.
 */
#include "KestovanApp/Model/Capture.h"

#include "KestovanApp/Model/NotBuilt.h"

// Keeps references only, so all six objects must outlive this one.
Capture::Capture(Common &common, SignedIn &signedIn, Library &library, ProToolsPrefs &prefs,
                 LiveSettings &live, Rigs &rigs)
    : m_common(common), m_signedIn(signedIn), m_library(library), m_prefs(prefs), m_live(live),
      m_rigs(rigs)
{
}

QCoro::Task<std::optional<Profile>> Capture::fresh(QString, std::optional<QMap<QString, QString>>)
{
    notBuilt();
    co_return {};
}

QCoro::Task<Saved> Capture::create(QString)
{
    notBuilt();
    co_return {};
}

QCoro::Task<Saved> Capture::savePrefs(StoredProfile, std::optional<QSet<QString>>)
{
    notBuilt();
    co_return {};
}

QCoro::Task<> Capture::updateProfile(StoredProfile, QSet<QString>)
{
    notBuilt();
    co_return;
}

std::optional<AtQuit> Capture::atQuit() const
{
    return {};
}

void Capture::forgetAtQuit()
{
    notBuilt();
}

QCoro::Task<> Capture::updateAtQuit()
{
    notBuilt();
    co_return;
}

QCoro::Task<bool> Capture::offerUpdateForNewVersion()
{
    notBuilt();
    co_return {};
}

void Capture::renamed(const ProfileRef &, const ProfileRef &)
{
    notBuilt();
}
