#pragma once

#include "KestovanApp/Layout/Records.h"
#include "KestovanApp/Model/AppModel.h"

// What the Live tab of a profile shows: its Options-menu and Mac settings beside those held now.
struct LiveTabState {
    std::optional<StoredProfile> selected;
    std::optional<Profile> shown;  // the draft while it is edited
    std::optional<QString> locked; // why the profile can't be updated
    bool editing = false, running = false, starting = false, accessible = false;
    LiveState live;
    QStringList differing; // ids
    QSet<QString> ticked;
    bool onlyDifferences = true;
    bool operator==(const LiveTabState &) const = default;

    static LiveTabState of(const AppModel &model);
    bool isReady() const { return running && accessible && live.isUsable(); }
};
Group liveTab(AppModel &model, const LiveTabState &now);
// One setting, also among the results of a search.
Row liveRow(AppModel &model, const LiveTabState &now, const LiveSetting &setting);
void tickLive(AppModel &model, const LiveTabState &now, const QString &id, bool on);
