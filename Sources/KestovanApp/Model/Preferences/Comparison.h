#pragma once

#include "KestovanApp/Model/Base/Remembered.h"
#include "KestovanApp/Model/Preferences/SettingScope.h"
#include "KestovanKit/Plugins/PluginCatalog.h"
#include "KestovanKit/Preferences/MergeEngine.h"
#include "KestovanKit/Preferences/PrefsHealth.h"
#include "KestovanKit/Profiles/Profile.h"

// What the preferences file held when it was last read.
struct PrefsSnapshot {
    QString path;
    bool isThere = true;
    std::optional<QString> error;           // why there is no file
    std::shared_ptr<const PrefsFile> file;  // null with an error
    SavedPreferences current;               // captured from it
    QMap<QString, QString> unreadable;      // label: reason
    QMap<QString, QString> files;           // of the settings kept in text files
    QMap<QString, QString> unreadableFiles; // label: reason; a saved text is never given up for it
    QList<PrefsHealth::Problem> health;
    QSet<QString> notInThisVersion;
    // Label: the value in Pro Tools' own window, where that wasn't what we read here.
    QMap<QString, QString> doubtful;
    QMap<QString, QString> options;            // of the Options menu, by id
    std::shared_ptr<const MergeEngine> engine; // knows the places learned for this version

    // In a part, which a crash or a write under way leaves, all the rest would count as matching.
    bool isWhole() const { return file && health.isEmpty(); }
    std::optional<QString> whyNotWhole() const;
    static constexpr auto remedy =
        "Settings › Advanced puts back a backup, or trashes the preferences "
        "so that Pro Tools makes new ones.";
    bool holdsSame(const PrefsSnapshot &other, const QString &label) const;
};

// Profiles against one reading of the preferences, and how settings are shown. A value; any thread.
class Comparison {
public:
    struct Facts {
        std::shared_ptr<const PrefsSnapshot> prefs;
        std::shared_ptr<const PluginCatalog::Catalog> plugins;
        QMap<QString, QString> pluginNames; // by id, from wherever one is known
        QMap<QString, Recall> recallDefaults;
        QMap<QString, QStringList> inWindowQueue; // by label
        QString roomDefault;                      // the name of that profile
        bool operator==(const Facts &) const = default;
    };
    explicit Comparison(Facts facts);

    const PrefsSnapshot &prefs() const { return *m_facts.prefs; }
    const SettingsMap &map() const { return prefs().engine->map(); }

    // What a profile can hold and compare here, in the map's order.
    const QList<Setting> &listedSettings() const { return m_listed; }
    QString displayTitle(const Setting &setting) const;
    QString display(const Setting &setting, const std::optional<QStringList> &spans) const;
    QString displayShown(const Setting &setting, const QString &inWindow) const;
    QString currentValue(const Setting &setting) const;
    QString savedValue(const Setting &setting, const Profile &profile) const;
    bool differs(const Setting &setting, const Profile &profile) const;
    std::optional<QString> unreadableReason(const Setting &setting) const;
    QString describe(const FavoritePlugin &plugin) const;
    QStringList missingPlugins(const Setting &setting, const Profile &profile) const;
    int notInThisVersion(const Profile &profile) const; // how many it holds

    // The one rule for Load and Store Only.
    Recall recall(const Setting &setting, const Profile &profile) const;
    Recall appRecall(const Setting &setting) const; // without the profile's own choice

    // Without a file: an empty one.
    MergeEngine::Plan profilePlan(const Profile &profile,
                                  const std::optional<QSet<QString>> &only = {}) const;
    // What a load can change: also what only Pro Tools' own window showed to be right. That keeps
    // a question quiet, but leaves nothing out of a load.
    QList<MergeEngine::Change> loadable(const MergeEngine::Plan &plan) const;
    int toLoad(const Profile &profile) const;
    // Of these, what is known to differ.
    QList<MergeEngine::Change> countedChanges(const MergeEngine::Plan &plan) const;
    QStringList changedByLoad(const Profile &profile) const; // labels
    // What sessions keep counts only while Pro Tools is closed: its next new one begins with it.
    int forNewSessions(const Profile &profile) const;
    // Not as the profile has them, and counted nowhere: only stored, waiting for Pro Tools' window,
    // or naming plug-ins that aren't installed.
    QSet<QString> leftByLoad(const Profile &profile) const;
    // Favorites that aren't installed here were never loaded, so nobody has taken them out.
    Profile withMissingFavorites(Profile fresh, const Profile &own) const;
    bool isLoaded(const Profile &profile) const; // never without a file
    QString titleOf(const QString &label) const;
    // Of the labels that differ, those that a load would change.
    QSet<QString> suggestedTicks(const Profile &profile, const QSet<QString> &differing) const;

private:
    bool wasShown(const Setting &setting, const QStringList &value) const;
    bool isQueued(const MergeEngine::Change &change) const;
    void loadDoubtful(MergeEngine::Plan &plan, const SavedPreferences &wanted,
                      const std::optional<QSet<QString>> &only,
                      const QSet<QString> &holdBack) const;
    std::optional<QStringList> savedSpans(const Setting &setting, const Profile &profile) const;
    std::pair<SavedPreferences, QMap<QString, QStringList>>
    withInstalled(const SavedPreferences &preferences) const;

    Facts m_facts;
    QSet<QString> m_installed; // ids of plug-ins
    QList<Setting> m_listed;
};

// Labels that a comparison found in a profile. Several views ask for the same in one turn.
template <class Of>
using Compared = Remembered<std::pair<std::shared_ptr<const Comparison>, Of>, QStringList>;

template <class Value>
bool holdSame(const QMap<QString, Value> &a, const QMap<QString, Value> &b, const QString &label)
{
    const auto inA = a.constFind(label), inB = b.constFind(label);
    if (inA == a.constEnd() || inB == b.constEnd())
        return inA == a.constEnd() && inB == b.constEnd();
    return *inA == *inB;
}
inline bool holdSame(const SavedPreferences &a, const SavedPreferences &b, const QString &label)
{
    return holdSame(a.settings, b.settings, label) && holdSame(a.files, b.files, label);
}

// "Changed: A, B and 4 more."; nothing for an empty list.
std::optional<QString> changedList(const QStringList &names, qsizetype most = 6);
