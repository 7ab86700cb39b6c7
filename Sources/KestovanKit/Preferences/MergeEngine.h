#pragma once

#include "KestovanKit/Preferences/PrefsFile.h"
#include "KestovanKit/Preferences/SavedPreferences.h"
#include "KestovanKit/Preferences/SettingsMap.h"

#include <QSet>

// Captures a profile's preferences from a file of Pro Tools', and plans how to load them.
class MergeEngine {
public:
    struct Change {
        Setting setting;
        QStringList fromHex; // one text per span; none for a plain-text file that is held back
        QStringList toHex;
        bool operator==(const Change &) const = default;
    };
    struct Skip {
        QString label;
        QString reason;
        bool operator==(const Skip &) const = default;
    };
    struct Plan {
        QList<Change> changes;
        QStringList unchanged;
        QList<Skip> skipped;
        QStringList notInThisVersion;
        QList<Change> storedOnly;           // differ, but are held back
        QMap<QString, QString> fileChanges; // label: new text of a plain-text file
        bool operator==(const Plan &) const = default;
    };
    struct Captured {
        SavedPreferences preferences;
        QStringList warnings;
    };

    MergeEngine(SettingsMap map, std::optional<QString> proToolsVersion);

    const SettingsMap &map() const { return m_map; }
    const std::optional<QString> &proToolsVersion() const { return m_proToolsVersion; }

    // Strict leaves out, with a warning each, what doesn't read as a value that is known.
    Captured capture(const PrefsFile &from, const std::optional<QString> &themeText = {},
                     const QMap<QString, QString> &files = {}, bool strict = false) const;
    Plan plan(const SavedPreferences &preferences, const PrefsFile &target,
              const QMap<QString, QString> &currentFiles,
              const std::optional<QSet<QString>> &selection = {},
              const QSet<QString> &holdBack = {}) const;

    QStringList currentHex(const Setting &setting,
                           const PrefsFile &file) const; // throws PrefsError
    QMap<QString, int> layouts(const Setting &setting, const PrefsFile &file) const;
    std::optional<QStringList> savedSpans(const Setting &setting,
                                          const SavedPreferences &preferences) const;
    bool hasSaved(const Setting &setting, const SavedPreferences &preferences) const;
    // Reasons, nothing when the setting's place can be trusted.
    std::optional<QString> layoutMismatch(const Setting &setting,
                                          const SavedPreferences &preferences,
                                          const PrefsFile &target) const;
    std::optional<QString> unknownLayout(const Setting &setting, const PrefsFile &file) const;
    QMap<QString, QString> untrusted(const PrefsFile &file) const; // label: reason
    QSet<QString> absent(const PrefsFile &file) const;

    // The same without plug-in choices that aren't installed, and what was left out by label.
    // Favorites that are in `current` already stay.
    static std::pair<SavedPreferences, QMap<QString, QStringList>>
    withInstalledPlugins(const SavedPreferences &preferences, const SettingsMap &map,
                         const QSet<QString> &installed,
                         const std::function<QString(const FavoritePlugin &)> &name,
                         const SavedPreferences &current = {});

private:
    SettingsMap m_map;
    std::optional<QString> m_proToolsVersion;
};
