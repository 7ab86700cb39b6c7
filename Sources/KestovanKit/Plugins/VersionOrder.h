#pragma once

#include <QString>
#include <QVarLengthArray>

// The one order of version texts, number by number: 1.0 and 1 are the same, 2.10 is newer than
// 2.9. < 0 when the first is the older, 0 or > 0.
int compareVersions(const QString &a, const QString &b);

// The same for many: taken apart once each.
using VersionNumbers = QVarLengthArray<qint64, 8>;
VersionNumbers versionNumbers(const QString &text);
int compareVersions(const VersionNumbers &a, const VersionNumbers &b);
