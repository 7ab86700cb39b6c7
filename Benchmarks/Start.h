#pragma once

#include <QString>

// This program starts itself with it: it shows one window and ends once that is painted. An empty
// one, or Kestovan's on the studio Mac in that folder.
inline const QString startOption = QStringLiteral("--start");
int start(const QString &studio);
