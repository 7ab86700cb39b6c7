#pragma once

#include "KestovanKit/Base/Record.h"

#include <QStringList>

// One preference as a profile keeps it.
struct CapturedSetting {
    QStringList spans; // each span's bytes in lower-case hexadecimal
    std::optional<QString> value;
    std::optional<QMap<QString, int>> layouts; // the layout number of each block at capture
    std::optional<QMap<QString, int>> sizes;   // carried along as read

    template <class Members>
    static void members(Members &m)
    {
        m("spans", &CapturedSetting::spans);
        m("value", &CapturedSetting::value);
        m("layouts", &CapturedSetting::layouts);
        m("sizes", &CapturedSetting::sizes);
    }
    bool operator==(const CapturedSetting &) const = default;
};

// The part of a profile that was captured from Pro Tools' preferences.
struct SavedPreferences {
    int mapVersion = 0; // of the settings map that it was captured with
    std::optional<QString> proToolsVersion;
    QMap<QString, CapturedSetting> settings; // by the setting's label, as `files`
    QMap<QString, QString> files;

    template <class Members>
    static void members(Members &m)
    {
        m("mapVersion", &SavedPreferences::mapVersion);
        m("proToolsVersion", &SavedPreferences::proToolsVersion);
        m("settings", &SavedPreferences::settings);
        m("files", &SavedPreferences::files);
    }
    bool operator==(const SavedPreferences &) const = default;
};
