#pragma once

#include "KestovanKit/Base/SafeWriter.h"
#include "KestovanKit/Base/TextRules.h"
#include "KestovanKit/Profiles/StoredProfile.h"

#include <QTimeZone>

// Of plug-ins, by the setting's label and their id, as Pro Tools saved them with its favourites.
using FavoriteNames = QMap<QString, QMap<QString, QString>>;
FavoriteNames favoriteNames(const SavedPreferences &preferences);

// The profile files of one folder, as they were when it was last read.
struct ProfileFolder {
    struct Unreadable {
        QString file, why;
        QString name; // that it had, or that its file has
        bool operator==(const Unreadable &) const = default;
    };
    // With all that takes long to find out.
    struct File {
        StoredProfile stored;
        std::optional<FileInfo> info; // when it was read
        QString nameKey = ::nameKey(stored.profile.name);
        QString content = stored.profile.contentHash();
        bool altered = stored.profile.integrityState() == Profile::Integrity::Changed;
        FavoriteNames favorites = favoriteNames(stored.profile);
        bool operator==(const File &) const = default;
        // Of one name, that whose file has it comes first; then the shorter file names.
        std::tuple<QString, bool, qsizetype, QString> order() const;
    };

    bool listed = false; // false: it isn't there, or can't be looked into
    QList<File> profiles;
    QList<Unreadable> unreadable;
    bool isHeld = false; // one of these by something that may let go of it without a sign

    // Reads only the files that changed since `before`. Any thread; may take as long as the
    // slowest drive.
    static ProfileFolder read(const FileOps &files, const QString &folder,
                              const ProfileFolder &before);
    struct Added {
        StoredProfile profile;
        bool isNew = true; // else others have made one of that name
    };
    // Stores a new profile, of several Macs in the same moment only one. `before` is the folder as
    // last read. Throws Failure.
    static Added add(FileOps &files, const SafeWriter &writer, const QString &folder,
                     const Profile &profile, const QTimeZone &zone, const ProfileFolder &before);
    // Each name once, in plain order, with those that can't be read now.
    QStringList names() const;
    bool operator==(const ProfileFolder &) const = default;
};
