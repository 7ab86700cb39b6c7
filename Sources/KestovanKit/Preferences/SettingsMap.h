#pragma once

#include "KestovanKit/Preferences/Setting.h"
#include "Mac/Mac.h"

// Every known preference of Pro Tools, from "settings-map.json".
struct SettingsMap {
    int version = 0;
    std::optional<QStringList> checkedVersions; // of Pro Tools
    // Layout numbers of a block that hold the settings in the same places.
    QMap<QString, QList<int>> compatibleLayouts;
    QList<Setting> settings;

    static SettingsMap bundled(const AnyThread &mac); // throws PrefsError, FileError or JsonError

    const Setting *setting(const QString &label) const;
    // With other places for the settings named, where the number of spans fits.
    SettingsMap overriding(const QMap<QString, QList<SpanRef>> &spans) const;
    bool wasChecked(const std::optional<QString> &proToolsVersion) const;

    template <class Members>
    static void members(Members &m)
    {
        m("version", &SettingsMap::version);
        m("checkedVersions", &SettingsMap::checkedVersions);
        m.whenSet("compatibleLayouts", &SettingsMap::compatibleLayouts);
        m("settings", &SettingsMap::settings);
    }
};
