#pragma once

#include "KestovanApp/Model/Base/Gate.h"
#include "KestovanApp/Model/Finder/FinderControl.h"
#include "KestovanApp/Model/Profiles/Library.h"
#include "KestovanKit/Base/Reachability.h"

// The Finder windows of profiles. Each operation tells the person what became of it.
class FinderWindows {
public:
    FinderWindows(Common &common, Library &library);

    // Once the transport has stopped, one at a time; an equal one that waits as the last is enough.
    // `onLoad`: only when the profile opens its windows by itself. `quiet`: without a notification.
    QCoro::Task<Outcome> arrangeFinder(Profile profile, bool quiet, bool onLoad);
    // The same, also while an equal one waits: what became of the windows. Nothing: they aren't
    // arranged.
    QCoro::Task<std::optional<FinderControl::Result>> arrange(Profile profile, bool quiet,
                                                              bool onLoad);
    // The windows open now. Throws Failure, and tells nobody.
    QCoro::Task<FinderLayout> capture();
    QCoro::Task<> captureFinderLayout(StoredProfile profile);
    QCoro::Task<> updateFinderPositions(StoredProfile profile);
    QCoro::Task<> chooseFinderFolders(StoredProfile profile); // asks, then adds them
    // Each in a free spot, and opened there.
    QCoro::Task<> addFinderFolders(StoredProfile profile, QStringList folders);
    // These tell nobody.
    QCoro::Task<Saved> changeFinderLayout(StoredProfile profile,
                                          std::function<void(FinderLayout &)> change);
    int screenCount() const;
    bool isFolder(const QString &path);         // now; a view that follows learns of drives
    void lookAgain() { m_looks = m_looks + 1; } // folders may have come and gone

private:
    struct Waiting {
        int number;
        QString name;
        QByteArray layout; // as it is written: without the ids
        bool quiet;
    };
    // Whether it is to be quiet, as the last who asked for the same has it.
    bool stopWaiting(int number);

    Common &m_common;
    Library &m_library;
    FinderControl m_finder;
    Gate m_gate;
    QList<Waiting> m_waiting;
    int m_lastNumber = 0;
    Reachability m_reachability;
    QProperty<int> m_looks;
    Subscription m_reachable;
    Scope m_scope;
};
