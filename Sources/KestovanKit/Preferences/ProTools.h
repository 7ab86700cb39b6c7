#pragma once

#include "Mac/Mac.h"

// Facts about the Pro Tools on this Mac.
namespace ProTools {

inline const QString bundleId = QStringLiteral("com.avid.ProTools");

QString prefsFolder(const Places &places);
QString defaultPrefs(const Places &places); // the file "Pro Tools Prefs"
// Both ask anew each time.
qint64 process(const Workspace &workspace); // 0: it isn't running
bool isRunning(const Workspace &workspace);
// Waits until the file has settled that Pro Tools writes around its end. False: it runs again.
QCoro::Task<bool> prefsWritten(Mac &mac, Scope &scope);
std::optional<QString> installedVersion(const AnyThread &mac);
// Lower than the lowest of the list, by the first two numbers.
bool isOlder(const QString &version, const QStringList &than);
bool sameRelease(const QString &a, const QString &b);

} // namespace ProTools
