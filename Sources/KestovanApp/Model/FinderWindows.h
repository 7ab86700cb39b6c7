#pragma once

#include "KestovanApp/Model/Library.h"

// The Finder windows of profiles.
class FinderWindows {
public:
    FinderWindows(Common &common, Library &library);

    // One at a time; an equal one that waits is enough.
    QCoro::Task<Outcome> arrangeFinder(Profile profile, bool quiet, bool onLoad);
    QCoro::Task<std::optional<FinderLayout>> capture();
    QCoro::Task<> captureFinderLayout(StoredProfile profile);
    QCoro::Task<> updateFinderPositions(StoredProfile profile);
    QCoro::Task<> addFinderFolders(StoredProfile profile, QStringList folders);
    [[nodiscard]] Saved saveFinderLayout(const StoredProfile &profile, const FinderLayout &layout);

private:
    Common &m_common;
    Library &m_library;
    Scope m_scope;
};
