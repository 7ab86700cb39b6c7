#pragma once

#include "KestovanApp/Model/AppSettings.h"
#include "KestovanKit/Plugins/PluginCatalog.h"
#include "KestovanKit/Preferences/MergeEngine.h"
#include "KestovanKit/Preferences/PrefsCheck.h"
#include "KestovanKit/Preferences/PrefsHealth.h"
#include "KestovanKit/Profiles/Profile.h"

// What the preferences file held when it was last read.
struct PrefsSnapshot {
    QString path;
    std::optional<QString> error; // why there is no file
    std::shared_ptr<const PrefsFile> file;
    Profile current;                        // captured from it
    QMap<QString, QString> unreadable;      // label: reason
    QMap<QString, QString> files;           // of the settings kept in text files
    QMap<QString, QString> unreadableFiles; // label: reason; a saved text is never given up for it
    QList<PrefsHealth::Problem> health;
    QSet<QString> notInThisVersion, doubtful;
    std::shared_ptr<const MergeEngine> engine; // knows the places learned for this version
};

struct Differences {
    int count = 0;
    QStringList names;
    bool operator==(const Differences &) const = default;
};

// Profiles against one snapshot, and how settings are shown. A value; any thread.
class Comparison {
public:
    struct Facts {
        std::shared_ptr<const PrefsSnapshot> prefs;
        QMap<QString, Recall> recallDefaults;
        PluginCatalog::Catalog plugins;
        QMap<QString, QString> learnedPluginNames;
        std::optional<PrefsCheck::Report> check;
        QMap<QString, QStringList> lastWritten;
    };
    explicit Comparison(Facts facts) : m_facts(std::move(facts)) {}

    QList<Setting> listedSettings() const;
    QString displayTitle(const Setting &setting) const;
    QString currentValue(const Setting &setting) const;
    QString savedValue(const Setting &setting, const Profile &profile) const;
    bool differs(const Setting &setting, const Profile &profile) const;
    std::optional<QString> unreadableReason(const Setting &setting) const;
    QStringList missingPlugins(const Setting &setting, const Profile &profile) const;
    // The one rule for Load and Store Only.
    Recall recall(const Setting &setting, const Profile &profile) const;

    MergeEngine::Plan profilePlan(const Profile &profile,
                                  const std::optional<QSet<QString>> &only = {}) const;
    QList<MergeEngine::Change> countedChanges(const MergeEngine::Plan &plan) const;
    Differences differences(const Profile &profile) const;
    QSet<QString> suggestedTicks(const Profile &profile) const;

private:
    Facts m_facts;
};
