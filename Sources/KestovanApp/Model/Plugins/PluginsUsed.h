#pragma once

#include "KestovanKit/Preferences/SettingsMap.h"
#include "KestovanKit/Profiles/Profile.h"

// The plug-ins that the profile's settings name: names by id. `names` has those that Pro Tools
// knows. Any thread.
QMap<QString, QString> pluginsUsed(const Profile &profile, const QList<Setting> &settings,
                                   const QMap<QString, QString> &names);
