#pragma once

#include "KestovanKit/Profiles/Profile.h"

#include <QTimeZone>

// "Anna 2025-03-03 14.05.09.kestovan"; a long name is cut so that every disk takes it.
QString profileFileName(const Profile &profile, const QTimeZone &zone);
