#pragma once

#include "KestovanKit/Preferences/SettingsMap.h"

// The Pro Tools settings that are plain text files: hotkeys, tags, Quick Presets, the theme.
namespace FileSettings {

QString path(const Places &places, const Setting &setting);
// The text of each by label. A file that isn't there is absent; one that can't be read throws
// FileError, so that a saved text is never taken for "none".
QMap<QString, QString> read(Mac &mac, const SettingsMap &map);
bool same(const std::optional<QString> &a, const std::optional<QString> &b);
QString describe(const Setting &setting, const std::optional<QString> &text);

} // namespace FileSettings
