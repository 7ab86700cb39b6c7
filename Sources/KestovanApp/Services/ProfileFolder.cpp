/*
 * Reads the profiles in a folder, taking over from the earlier result those whose file info is
 * unchanged, so only new or changed files are parsed. The rest end up among the profiles or the
 * unreadable ones.
 */
#include "KestovanApp/Services/ProfileFolder.h"

#include "KestovanKit/Base/TextRules.h"
#include "KestovanKit/Profiles/ProfileFile.h"

ProfileFolder ProfileFolder::read(const FileOps &files, const QString &folder,
                                  const ProfileFolder &before)
{
    QStringList names;
    try {
        names = files.list(folder, FileOps::Hidden::Show);
    } catch (const FileError &) {
        return {};
    }
    QHash<QString, const File *> known;
    // These point into `before`, which has to stay unchanged during the call.
    for (const File &file : before.profiles)
        known.insert(file.stored.file, &file);

    ProfileFolder now{.listed = true};
    for (const QString &name : names) {
        const QString path = folder + u'/' + name;
        if (!Profile::isProfileFile(path)) continue;
        const auto info = files.target(path);
        const File *old = known.value(path);
        // A file whose info can't be had is read anew, even if it was known.
        if (old && info && old->info == info) {
            now.profiles << *old;
            continue;
        }
        try {
            now.profiles << File{{path, ProfileFile::read(files, path)}, info};
        } catch (const Failure &) {
            if (name.startsWith("._")) continue; // attributes, which some disks keep in files
            now.unreadable << Unreadable{path, "The file can't be read - it may be damaged, or "
                                               "still syncing from another Mac."};
        }
    }
    return now;
}

QStringList ProfileFolder::names() const
{
    QStringList names;
    for (const File &file : profiles)
        if (!names.contains(file.stored.profile.name)) names << file.stored.profile.name;
    // Sorted after duplicates are dropped, as two files may hold profiles of the same name.
    std::sort(names.begin(), names.end(), plainLess);
    return names;
}
