#pragma once

#include "KestovanApp/Model/Base/Gate.h"
#include "KestovanApp/Model/Profiles/Library.h"
#include "KestovanKit/ProTools/LiveEngine.h"
#include "KestovanKit/Profiles/MacSettings.h"

struct LiveState {
    std::optional<LiveEngine::Reading> reading;
    std::optional<QString> error;
    bool starting = false; // the error is that Pro Tools hasn't finished starting
    MacSettings::Values mac;
    bool operator==(const LiveState &) const = default;

    // Whether Pro Tools' Options menu can be compared and set.
    bool isUsable() const { return reading && reading->sessionOpen != false; }
    std::optional<QString> current(const QString &id) const;
    QMap<QString, QString> values() const; // that can be set now
    QMap<QString, QString> toSave(const std::optional<QMap<QString, QString>> &saved) const;
};
struct LiveOutcome {
    QStringList applied, stillDifferent; // ids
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
    LiveState now() const { return m_now; }
    const QList<LiveSetting> &settings() const { return m_settings; } // Pro Tools', then the Mac's
    const LiveSetting *setting(const QString &id) const;
    QString nameOf(const QString &id) const;
    bool loadsHere(const QString &id, const Profile &profile) const; // its device may be missing
    // Ids, in the order of the settings.
    QStringList liveDifferences(const Profile &profile) const;
    // Of these values, those that it holds otherwise.
    QMap<QString, QString> differing(QMap<QString, QString> values, const Profile &profile) const;

    QCoro::Task<> refreshLive();
    QCoro::Task<LiveOutcome> applyLive(Profile profile, Which which,
                                       std::optional<QSet<QString>> only = {});
    // What to store now.
    QCoro::Task<QMap<QString, QString>> liveValues(std::optional<QMap<QString, QString>> saved);
    QCoro::Task<Saved> saveLive(StoredProfile profile, std::optional<QSet<QString>> only = {});

    // These tell the person what became of it.
    QCoro::Task<> loadTicked(Profile profile, QSet<QString> ids); // once the transport stopped
    QCoro::Task<> updateProfile(StoredProfile profile, QSet<QString> ticked); // asks first

    Event<StoredProfile> updated; // to Changes: by hand, and it holds what is there now

private:
    QCoro::Task<> readWhenReady();
    void tellSaved(const Saved &saved);
    bool savedHere(const Profile &profile) const;
    bool differs(const LiveSetting &setting, const Profile &profile,
                 const std::optional<QString> &now) const;
    QCoro::Task<LiveOutcome> applyOptions(LiveEngine::Values wanted,
                                          std::optional<QSet<QString>> only);
    QStringList report(const LiveOutcome &outcome) const;

    Common &m_common;
    Library &m_library;
    const LiveEngine m_engine;
    const QList<LiveSetting> m_settings;
    QProperty<LiveState> m_now;
    int m_asked = 0, m_read = 0; // numbers of readings: the last one, and the one that is shown
    Gate m_menu{m_common.mac.clock};
    bool m_waitsForStart = false;
    QObject m_following;
    Scope m_scope;
};
