#pragma once

#include "KestovanApp/Layout/Records.h"
#include "KestovanApp/Model/AppModel.h"

// One profile of the sidebar: what is told about it, not what it holds.
struct SidebarProfile {
    enum Standing { Other, Current, OtherCopyIsCurrent, Pending /* loaded when Pro Tools quits */ };
    ProfileRef profile;
    Standing standing = Other;
    bool unlocked = false;
    bool loadsAtQuit = false; // the Room Default, whenever Pro Tools does
    std::optional<CopyInUse> insteadOf = {};
    QDateTime date;
    bool operator==(const SidebarProfile &) const = default;
};

struct SidebarState {
    struct Place {
        ProfileLocation location;
        QList<SidebarProfile> profiles;
        bool operator==(const Place &) const = default;
    };
    QList<Place> places;
    std::optional<QString> selected;   // a file
    std::optional<QString> keySession; // whose profile it unlocked
    bool canMakeProfile = false, followsSessions = true;
    QString program = {}; // its name
    bool operator==(const SidebarState &) const = default;
};

// All profiles by place, with the commands for new ones and for key sessions below.
SidebarState sidebarState(const AppModel &model);
Group sidebar(AppModel &model, const SidebarState &now);
