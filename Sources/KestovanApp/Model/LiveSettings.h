#pragma once

#include "KestovanApp/Model/Library.h"
#include "KestovanKit/ProTools/LiveEngine.h"
#include "KestovanKit/Profiles/MacSettings.h"

struct LiveState {
    std::optional<LiveEngine::Reading> reading;
    std::optional<QString> error;
    MacSettings::Values mac;
    std::optional<LiveEngine::Values> snapshot; // while a session was last open
    bool operator==(const LiveState &) const = default;
};
struct LiveOutcome {
    QStringList applied, stillDifferent;
    QList<LiveEngine::Skip> failed, skipped;
};

// The settings of Pro Tools' Options menu and the Mac's own.
class LiveSettings {
public:
    LiveSettings(Common &common, Library &library);

    enum Which {
        All,
        AsSessionOpens, // without what the session keeps, unless the profile wins
        OnlyMac
    };
    LiveState now() const;
    QStringList liveDifferences(const Profile &profile) const;
    QStringList liveChangesAtQuit(const Profile &profile) const;

    QCoro::Task<> refreshLive();
    QCoro::Task<LiveOutcome> applyLive(Profile profile, Which which,
                                       std::optional<QSet<QString>> only = {});
    // What to store now.
    QCoro::Task<QMap<QString, QString>> liveValues(std::optional<QMap<QString, QString>> saved);
    QCoro::Task<Saved> saveLive(StoredProfile profile, std::optional<QSet<QString>> only = {});
    // After a quit: from the snapshot.
    [[nodiscard]] Saved saveLiveValues(const StoredProfile &profile, const QStringList &ids);

private:
    Common &m_common;
    Library &m_library;
    Scope m_scope;
};
