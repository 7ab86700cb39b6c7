#pragma once

#include "KestovanApp/Model/LiveSettings.h"
#include "KestovanApp/Model/ProToolsPrefs.h"
#include "KestovanApp/Model/Rigs.h"

// What Pro Tools writes only when it quits, to be taken then.
struct AtQuit {
    ProfileRef profile;
    QSet<QString> labels;
    bool operator==(const AtQuit &) const = default;
};

// From Pro Tools into a profile.
class Capture {
public:
    Capture(Common &common, SignedIn &signedIn, Library &library, ProToolsPrefs &prefs,
            LiveSettings &live, Rigs &rigs);

    // Nothing: there are no preferences.
    QCoro::Task<std::optional<Profile>> fresh(QString name,
                                              std::optional<QMap<QString, QString>> savedLive = {});
    QCoro::Task<Saved> create(QString name);
    QCoro::Task<Saved> savePrefs(StoredProfile into, std::optional<QSet<QString>> only = {});
    // Asks; what is missing yet follows at the quit.
    QCoro::Task<> updateProfile(StoredProfile profile, QSet<QString> ticked);
    std::optional<AtQuit> atQuit() const;
    void forgetAtQuit();
    QCoro::Task<> updateAtQuit();
    QCoro::Task<bool> offerUpdateForNewVersion();
    void renamed(const ProfileRef &from, const ProfileRef &to);

private:
    Common &m_common;
    SignedIn &m_signedIn;
    Library &m_library;
    ProToolsPrefs &m_prefs;
    LiveSettings &m_live;
    Rigs &m_rigs;
    Scope m_scope;
};
