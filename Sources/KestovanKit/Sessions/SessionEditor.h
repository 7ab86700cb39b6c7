#pragma once

#include "KestovanKit/Base/SafeWriter.h"
#include "KestovanKit/Sessions/BounceEdit.h"

// Changes sessions and templates without Pro Tools. Whether Pro Tools has the file open is asked
// before, by `ProToolsRun::blockedByProTools`. Throws Failure.
class SessionEditor {
public:
    SessionEditor(const FileOps &files, SafeWriter writer,
                  std::shared_ptr<const BlockSchema> schema);

    // What became of a file, by its bytes. Without a backup it already was as asked.
    struct Written {
        std::optional<QString> backup;
        QByteArray before, after;
    };

    BounceMix bounceMix(const QString &path) const;
    BounceMix bounceMix(const QByteArray &file) const;
    Written apply(const BounceEdit &edit, const QString &path) const;

    struct Change {
        QString path;
        QByteArray before; // the file as read, scrambled
        QByteArray plain;  // what it shall hold, descrambled
        QString label;     // of the backup
    };
    // The one way that a session is changed: unchanged since it was read, backed up, written, read
    // back, else put back.
    static Written write(const SafeWriter &writer, const Change &change);
    // Gives the session back a backup's contents; a backup of the present ones is made first.
    static Written revert(const SafeWriter &writer, const QString &path, const QString &backup);

private:
    const FileOps &m_files;
    const SafeWriter m_writer;
    const std::shared_ptr<const BlockSchema> m_schema;
};
