#pragma once

#include "Mac/Devices.h"
#include "Mac/Mac.h"

#include <QMap>
#include <QSet>

// The pointing devices that a Mac has, and which of its settings belong to them.
namespace MacDevices {

inline const QString key = QStringLiteral("mac.devices"); // where a profile records them
inline const QString trackpad = QStringLiteral("trackpad");
inline const QString mouse = QStringLiteral("mouse");

QSet<QString> present(const Devices &devices);
// An external one. Counts as there when the system doesn't tell.
bool mouseConnected(const Devices &devices);
// Nothing for settings that any Mac has.
std::optional<QString> device(const QString &settingKey);

QString encode(const QSet<QString> &devices); // "mouse,trackpad"
QSet<QString> decode(const QString &text);

// Whether a saved setting means something here: its device must be there now, and have been there
// when it was saved. Profiles that don't tell are trusted on the Mac that they were saved on.
bool shouldLoad(const QString &settingKey, const QMap<QString, QString> &saved,
                const QSet<QString> &here, bool savedOnThisMac);

} // namespace MacDevices
