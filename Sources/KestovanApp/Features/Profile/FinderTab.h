#pragma once

#include "KestovanApp/Layout/Records.h"
#include "KestovanApp/Model/AppModel.h"

// What the Finder tab of a profile shows: the windows that open when it loads.
struct FinderTabState {
    std::optional<StoredProfile> profile;
    std::optional<QString> locked; // why it can't be changed
    int screens = 1;
    QStringList missing; // of the windows' paths
    bool operator==(const FinderTabState &) const = default;

    static FinderTabState of(AppModel &model);
    FinderLayout layout() const
    {
        return profile ? profile->profile.finder.value_or(FinderLayout()) : FinderLayout();
    }
};
Group finderTab(AppModel &model, const FinderTabState &now);
