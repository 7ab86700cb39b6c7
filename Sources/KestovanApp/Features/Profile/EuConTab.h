#pragma once

#include "KestovanApp/Layout/Records.h"
#include "KestovanApp/Model/AppModel.h"

// What the EUCON tab of a profile shows: its EuControl settings beside those of this Mac.
struct EuConTabState {
    std::optional<StoredProfile> profile;
    std::optional<QString> locked; // why it can't be changed
    std::optional<EuControlSettings> now;
    bool isInstalled = false;
    bool operator==(const EuConTabState &) const = default;

    static EuConTabState of(const AppModel &model);
};
Group euconTab(AppModel &model, const EuConTabState &now);
