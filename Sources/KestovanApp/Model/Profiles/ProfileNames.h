#pragma once

#include "KestovanKit/Profiles/Profile.h"

#include <QTimeZone>

// Why nobody's profile can be called that; nothing for a good name.
std::optional<QString> profileNameProblem(const QString &name);

// "Anna 2025-03-03 14.05.09.kestovan"; a long name is cut so that every disk takes it.
QString profileFileName(const Profile &profile, const QTimeZone &zone);
// "Anna.kestovan"
QString undatedFileName(const QString &name);
