#pragma once

#include "KestovanKit/Base/SafeWriter.h"

// Changes sessions and templates without Pro Tools. Whether Pro Tools has the file open is asked
// before, by `ProToolsRun::blockedByProTools`. All failures are PrefsError.
class SessionEditor {
public:
    struct Change {
        QString path;
        QByteArray before; // the file as read, scrambled
        QByteArray plain;  // what it shall hold, descrambled
        QString label;     // of the backup
    };
    // The one way that a session is changed: unchanged since it was read, backed up, written, read
    // back, else put back. The backup made.
    static QString write(SafeWriter &writer, const Change &change);
    // Gives the session back a backup's contents; a backup of the present ones is made first.
    static void revert(SafeWriter &writer, const QString &path, const QString &backup);
};
