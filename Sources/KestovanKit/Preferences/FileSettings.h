#pragma once

#include "KestovanKit/Preferences/SettingsMap.h"

// The Pro Tools settings that are plain text files: hotkeys, tags, Quick Presets, the theme.
//
// Hotkeys and tags begin with a line that names them; then follows one a line, a hotkey as its
// command, a tab and its keys. The five slots of Quick Presets are a file each, an empty one for
// an empty slot; a profile keeps them together as a JSON object of the filled slots.
namespace FileSettings {

QStringList paths(const Places &places, const Setting &setting);
// By label. A file that isn't there is in neither; with the reason of one that can't be read, a
// saved text is never given up for "none".
struct Current {
    QMap<QString, QString> texts;
    QMap<QString, QString> unreadable;
};
Current read(const AnyThread &mac, const SettingsMap &map);
// Whether a load can write it: anything but Quick Presets that don't decode.
bool isWritable(const Setting &setting, const QString &text);
// What the files hold when the setting has this text, by path. Throws PrefsError for one
// that can't be written.
QMap<QString, QByteArray> contents(const Places &places, const Setting &setting,
                                   const QString &text);
bool same(const std::optional<QString> &a, const std::optional<QString> &b);
QString describe(const Setting &setting, const std::optional<QString> &text);

} // namespace FileSettings
