/*
 * Gives each operation of the class a body that calls notBuilt() and does no work on windows or
 * profiles; the constructor only keeps its two references.
 */
#include "KestovanApp/Model/FinderWindows.h"

#include "KestovanApp/Model/NotBuilt.h"

FinderWindows::FinderWindows(Common &common, Library &library)
    : m_common(common), m_library(library)
{
}

QCoro::Task<Outcome> FinderWindows::arrangeFinder(Profile, bool, bool)
{
    notBuilt();
    // The co_return makes this a coroutine; without one, the function would have to return a Task
    // object itself.
    co_return {};
}

QCoro::Task<std::optional<FinderLayout>> FinderWindows::capture()
{
    notBuilt();
    co_return {};
}

QCoro::Task<> FinderWindows::captureFinderLayout(StoredProfile)
{
    notBuilt();
    co_return;
}

QCoro::Task<> FinderWindows::updateFinderPositions(StoredProfile)
{
    notBuilt();
    co_return;
}

QCoro::Task<> FinderWindows::addFinderFolders(StoredProfile, QStringList)
{
    notBuilt();
    co_return;
}

Saved FinderWindows::saveFinderLayout(const StoredProfile &, const FinderLayout &)
{
    notBuilt();
}
