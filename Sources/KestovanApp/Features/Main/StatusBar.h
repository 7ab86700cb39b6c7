#pragma once

#include "KestovanApp/Layout/Records.h"
#include "KestovanApp/Model/AppModel.h"

// Along the window's bottom edge: the selected profile, Pro Tools, and what was done last.
Group statusBar(AppModel &model);

// "Saved Dec 19 · PT 2024.10"
QString savedSummary(const Profile &profile, const QDateTime &now, const QLocale &locale);
