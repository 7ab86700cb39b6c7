/*
 * Keeps references to the three objects it is given, which must outlive it, and has each of its
 * operations call notBuilt().
 */
#include "KestovanApp/Model/Drives.h"

#include "KestovanApp/Model/NotBuilt.h"

Drives::Drives(Common &common, SignedIn &signedIn, Library &library)
    : m_common(common), m_signedIn(signedIn), m_library(library)
{
}

void Drives::startDriveWatching()
{
    notBuilt();
}

void Drives::checkCopies()
{
    notBuilt();
}

QCoro::Task<> Drives::openProfileFiles(QStringList)
{
    notBuilt();
    // This keeps the function a coroutine although nothing is awaited; the other Task methods end
    // likewise.
    co_return;
}

QCoro::Task<> Drives::importProfiles()
{
    notBuilt();
    co_return;
}

QCoro::Task<> Drives::copy(StoredProfile, QString)
{
    notBuilt();
    co_return;
}

QCoro::Task<> Drives::copyToOtherFolder(StoredProfile)
{
    notBuilt();
    co_return;
}

void Drives::useTemporarily(const QString &, const std::optional<QString> &)
{
    notBuilt();
}

void Drives::offerToRemember(const QString &)
{
    notBuilt();
}
