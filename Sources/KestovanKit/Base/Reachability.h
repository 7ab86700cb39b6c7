#pragma once

#include "Mac/Mac.h"

// Whether folders can be reached now. On a drive or server such a question may take for ever:
// there the answer comes from memory, while the folder is looked at in the background. Main thread.
class Reachability {
public:
    explicit Reachability(Mac &mac);

    // Returns at once. A folder on a drive or server isn't there until it has been seen, and no
    // longer when it hasn't answered within a second.
    bool folderIsThere(const QString &folder);

    // It was made just now: that it wasn't there no longer holds.
    void wasMade(const QString &folder);
    // An answer is on its way.
    bool isLooking(const QString &folder) const;
    // It lies on a drive that isn't there, or on one that keeps somebody waiting just now.
    bool isOutOfReach(const QString &folder) const;
    // On a drive or server.
    static bool mayTakeLong(const QString &folder);

    // Another answer than before has come: ask again.
    Event<> changed;

private:
    struct Known {
        bool there = false;
        std::optional<Clock::Duration> at; // of the steady clock; nothing: never looked at
        Subscription look, patience;
    };
    bool isMounted(const QString &path) const; // the drive that it lies on
    void look(const QString &folder);
    void learn(const QString &folder, bool there);
    void forget(const QString &volume);

    Mac &m_mac;
    std::map<QString, Known> m_known;
    Subscription m_mounted, m_unmounted;
};
