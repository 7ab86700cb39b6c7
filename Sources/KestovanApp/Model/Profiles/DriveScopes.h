#pragma once

#include "KestovanKit/Base/Reachability.h"

// What waits for the sake of something on a drive, a question about it above all, ends when that
// drive goes. Declare it as a scope, as the owner's last member.
class DriveScopes {
public:
    explicit DriveScopes(Workspace &workspace)
        : m_unmounted(
              workspace.unmounted.subscribe([this](const QString &volume) { of(volume).cancel(); }))
    {
    }
    Scope &of(const QString &path) { return m_scopes[Reachability::volumeOf(path)]; }

private:
    std::map<QString, Scope> m_scopes; // by volume
    Subscription m_unmounted;
};
