#pragma once

#include "Mac/Mac.h"

// Pro Tools' session and template files, which lie scrambled on disk.
namespace SessionFile {

struct Decoded {
    QByteArray bytes; // header kept, blocks from byte 20
    int xorType = 0;
    std::optional<int> blockCount; // nothing when the blocks don't parse
};

// Both throw PrefsError.
Decoded decode(const QByteArray &file);
QByteArray encode(const QByteArray &plain);
// Whether `decode` would give these bytes, without another copy of a long session.
bool decodesTo(const QByteArray &file, const QByteArray &plain);

// A memory location named "kestovan: Anna" makes a session Anna's.
inline const QString markerPrefix = QStringLiteral("kestovan");
inline const QStringList markerTags{markerPrefix};
QString marker(const QString &profile);
std::optional<QString> profileName(const QString &tag);
// Each name once, in the order of the session's text. Throws PrefsError.
QStringList markedProfiles(const FileOps &files, const QString &session);
QStringList profilesMarkedIn(const QByteArray &plain);
std::optional<QString> markedProfile(const FileOps &files, const QString &session);

// The sessions and templates that Pro Tools' preferences list as recent, each once, in their
// order. They may be gone.
QStringList recentSessions(const QByteArray &prefs, const QString &startupVolume);

} // namespace SessionFile
