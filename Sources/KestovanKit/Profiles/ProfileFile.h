#pragma once

#include "KestovanKit/Base/SafeWriter.h"
#include "KestovanKit/Profiles/Profile.h"

// Profiles as files. Any thread.
namespace ProfileFile {

constexpr qint64 largest = 64 << 20;

// The profile's name as the file carries it: the date that follows tells files of one name apart.
QString nameIn(const QString &path);

// One that no file could bear, and no window show.
class NameTooLong : public JsonError {
public:
    NameTooLong() : JsonError("The profile's name is longer than a file's can be.") {}
};

// Throws FileError, JsonError when it isn't a profile, or NameTooLong.
Profile read(const FileOps &files, const QString &path);

// Stores a new profile; nothing when there is a file already. Throws as `write` does.
std::optional<Profile> add(const SafeWriter &writer, const QString &path, const Profile &profile);
// Stores the profile with fresh hashes, and gives it as it is stored. What it replaces is backed
// up where that can be done. Throws FileError, ReplaceError or JsonError.
Profile write(SafeWriter &writer, const QString &path, const Profile &profile);
// The same, with what others changed in the file since it was read as `before`.
Profile write(SafeWriter &writer, const QString &path, const Profile &profile,
              const Profile &before);
// Makes an earlier state the newest. Nothing is replaced unless it could be backed up.
Profile restore(SafeWriter &writer, const QString &path, Profile earlier);

// What is now on disk, with what the caller changed between `before` and `after`.
QJsonObject merge(const QJsonObject &disk, const QJsonObject &before, const QJsonObject &after);

} // namespace ProfileFile
