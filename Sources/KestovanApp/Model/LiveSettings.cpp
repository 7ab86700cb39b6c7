/*
 * Reports an empty LiveState and no differences, and passes the other calls to notBuilt(). The
 * common and library objects are kept by reference and must outlive this one.
 */
#include "KestovanApp/Model/LiveSettings.h"

#include "KestovanApp/Model/NotBuilt.h"

LiveSettings::LiveSettings(Common &common, Library &library) : m_common(common), m_library(library)
{
}

LiveState LiveSettings::now() const
{
    return {};
}

QStringList LiveSettings::liveDifferences(const Profile &) const
{
    return {};
}

QStringList LiveSettings::liveChangesAtQuit(const Profile &) const
{
    return {};
}

QCoro::Task<> LiveSettings::refreshLive()
{
    notBuilt();
    co_return;
}

QCoro::Task<LiveOutcome> LiveSettings::applyLive(Profile, Which, std::optional<QSet<QString>>)
{
    notBuilt();
    // Keeps this a coroutine whose result is a LiveOutcome with four empty lists; the Task is made
    // from it.
    co_return {};
}

QCoro::Task<QMap<QString, QString>> LiveSettings::liveValues(std::optional<QMap<QString, QString>>)
{
    notBuilt();
    co_return {};
}

QCoro::Task<Saved> LiveSettings::saveLive(StoredProfile, std::optional<QSet<QString>>)
{
    notBuilt();
    co_return {};
}

Saved LiveSettings::saveLiveValues(const StoredProfile &, const QStringList &)
{
    notBuilt();
}
