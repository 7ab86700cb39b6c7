#pragma once

#include "KestovanKit/Preferences/PrefsCheck.h"

// Why a setting is skipped while a session is open. Counted apart.
inline const QString keptInSession =
    QStringLiteral("the open session's own value is showing - check with no session open");

// "140 match, 2 differ, 1 couldn't be read"
QString prefsCheckSummary(const PrefsCheck::Report &report);
// `title`: what the setting is shown as.
QString prefsCheckLine(const PrefsCheck::Item &item, const QString &title);
