#pragma once

#include "KestovanApp/Model/Preferences/Comparison.h"
#include "KestovanKit/ProTools/LiveMap.h"

// "Title: old → new" for each value that a person changed.
QStringList changesBetween(const Profile &before, const Profile &now, const Comparison &compare,
                           const QList<LiveSetting> &live);

// "on" as a person reads it; "—" for nothing.
QString shownLive(const std::optional<QString> &value);
