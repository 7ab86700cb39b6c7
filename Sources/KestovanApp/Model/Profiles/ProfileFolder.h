#pragma once

#include "KestovanKit/Profiles/StoredProfile.h"
#include "Mac/FileOps.h"

// The profile files of one folder, as they were when it was last read.
struct ProfileFolder {
    struct Unreadable {
        QString file, why;
        QString name; // that it had, or that its file has
        bool operator==(const Unreadable &) const = default;
    };
    struct File {
        StoredProfile stored;
        QString content;              // its hash
        std::optional<FileInfo> info; // when it was read
    };

    bool listed = false; // false: it isn't there, or can't be looked into
    QList<File> profiles;
    QList<Unreadable> unreadable;

    // Reads only the files that changed since `before`. Any thread; may take as long as the
    // slowest drive.
    static ProfileFolder read(const FileOps &files, const QString &folder,
                              const ProfileFolder &before);
    // Each name once, in plain order, with those that can't be read now.
    QStringList names() const;
};
