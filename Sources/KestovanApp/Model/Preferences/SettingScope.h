#pragma once

#include "KestovanKit/Preferences/Setting.h"

#include <QSet>

// Where a setting lives, apart from the person's preferences.
enum class SettingScope {
    PerSession,     // saved in sessions; the open one's holds
    FollowsSession, // every session keeps its own; the last one's comes back into the preferences
    AtQuit,         // Pro Tools writes it only when it quits
    Room,           // the studio's rather than the person's
    Global,         // Pro Tools keeps the last value used
    ThisMac,
};
std::optional<SettingScope> scopeOf(const Setting &setting);
QString labelOf(SettingScope scope); // short, beside the setting's title
QString helpOf(SettingScope scope);

// Labels of the preferences that sessions keep, too.
const QSet<QString> &sessionStoredLabels();
const QSet<QString> &quitOnlyLabels();
// Whether a load of the preferences can't change it, because the open session's value holds.
bool isSessions(const Setting &setting);
