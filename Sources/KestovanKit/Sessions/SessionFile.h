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

// A memory location named "kestovan: Anna" makes a session Anna's.
inline const QString markerPrefix = QStringLiteral("kestovan");
inline const QStringList markerTags{markerPrefix};
QString marker(const QString &profile);
std::optional<QString> profileName(const QString &tag);
// Each name once, in the order of the session's text. Throws PrefsError.
QStringList markedProfiles(const FileOps &files, const QString &session);
std::optional<QString> markedProfile(const FileOps &files, const QString &session);

// Sessions that Pro Tools' preferences list as recent, newest first; the ones there are.
QStringList recentSessions(Mac &mac, const QByteArray &prefs);

} // namespace SessionFile
