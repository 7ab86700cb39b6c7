#pragma once

#include "KestovanApp/Model/Loading/Held.h"
#include "KestovanApp/Model/Plugins/Rigs.h"
#include "KestovanApp/Model/Preferences/LiveSettings.h"
#include "KestovanApp/Model/Preferences/ProToolsPrefs.h"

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

    // Nothing: there are no preferences. `started`: nobody saves them by hand, see Held.
    std::optional<Held> held(std::shared_ptr<const PrefsSnapshot> started = {}) const;
    QCoro::Task<std::optional<Profile>> fresh(QString name,
                                              std::optional<QMap<QString, QString>> savedLive = {});
    QCoro::Task<Saved> create(QString name, std::optional<FinderLayout> finder = {});

    // These tell what became of it.
    QCoro::Task<Saved> savePrefs(StoredProfile into, std::optional<Held> from,
                                 std::optional<QSet<QString>> only = {});
    bool tellSaved(const Saved &saved);
    // Asks; what is missing yet follows at the quit.
    QCoro::Task<> updateProfile(StoredProfile profile, QSet<QString> ticked);
    std::optional<AtQuit> atQuit() const { return m_atQuit.value(); }
    void forgetAtQuit() { m_atQuit = std::nullopt; }
    void forgetAtQuit(const QString &file); // only if it is due there
    QCoro::Task<> updateAtQuit();
    // True: the current profile has what was changed in that run, as this version stores it.
    QCoro::Task<bool> offerUpdateForNewVersion(std::optional<Held> held);
    void renamed(const ProfileRef &from, const ProfileRef &to);

    Event<StoredProfile> updated; // to Changes: by hand, from what Pro Tools holds now

private:
    struct Due : AtQuit {
        SavedPreferences saved; // by the update that goes on then
        bool operator==(const Due &) const = default;
    };
    // Pro Tools may have quit just now, and still be writing them. Nothing: there are none, or they
    // are damaged.
    QCoro::Task<std::optional<Held>> whole();
    QCoro::Task<Saved> update(StoredProfile into, std::optional<QSet<QString>> only,
                              std::optional<Held> from, Allowed allowed);
    void tellMissing(const Held &saved);
    Question updateForVersion(const StoredProfile &profile, const QString &version) const;

    Common &m_common;
    SignedIn &m_signedIn;
    Library &m_library;
    ProToolsPrefs &m_prefs;
    LiveSettings &m_live;
    Rigs &m_rigs;
    QProperty<std::optional<Due>> m_atQuit;
    Scope m_scope;
};
