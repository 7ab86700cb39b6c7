/*
 * Reads a folder of profile files into memory and stores new profiles in it. Reading is given the
 * folder as it was last read: files whose info is the same are taken over, the others are read in
 * parallel, and those that fail are listed with a reason. Adding first claims a file name without
 * a date, then reads the whole folder to see whether another profile has the same name, and only
 * then moves the file to its dated name. A profile is told by the name inside its file, not by the
 * file's own name.
 */
#include "KestovanApp/Model/Profiles/ProfileFolder.h"

#include "KestovanApp/Model/Profiles/ProfileNames.h"
#include "KestovanKit/Base/AppName.h"
#include "KestovanKit/Base/Parallel.h"
#include "KestovanKit/Base/TextRules.h"
#include "KestovanKit/Preferences/Setting.h"
#include "KestovanKit/Profiles/ProfileFile.h"

namespace {

// One file on its way through a read. The listing sets path and info; after `readFile` either
// `file` is set or `why` tells the person what is wrong.
struct Look {
    QString path;
    std::optional<FileInfo> info;
    std::optional<ProfileFolder::File> file;
    QString why; // it can't be read
    bool isHeld = false;
};

// Runs for several files at once, so it writes to nothing but its own `look`. A Failure ends up in
// `why`, so that one bad file doesn't stop the reading of the others.
void readFile(const FileOps &files, Look &look)
{
    try {
        const Profile profile = ProfileFile::read(files, look.path);
        look.file = {.stored = {look.path, profile}, .info = look.info};
    } catch (const ProfileFile::NameTooLong &failure) {
        look.why = failure.text();
    } catch (const Failure &failure) {
        const auto *error = dynamic_cast<const FileError *>(&failure);
        // Only a file error of the kind Other counts as held. Contents that can't be understood,
        // or a missing permission, don't.
        look.isHeld = error && error->kind == FileError::Kind::Other;
        look.why = "The file can't be read - it may be damaged, or still syncing from another Mac.";
        if (error && error->kind == FileError::Kind::NoPermission) look.why = error->text();
    }
}

} // namespace

// Nothing but a list of favourites reads as one.
FavoriteNames favoriteNames(const SavedPreferences &preferences)
{
    // A label gets its entry with its first named plug-in, so a setting without any leaves no
    // empty map behind.
    FavoriteNames names;
    for (const auto &[label, saved] : preferences.settings.asKeyValueRange())
        for (const FavoritePlugin &plugin :
             Setting::favorites(saved.spans.value(0)).value_or(QList<FavoritePlugin>()))
            if (plugin.name) names[label].insert(plugin.id, *plugin.name);
    return names;
}

// False sorts before true, hence the negation. The full path comes last and settles what is still
// equal, so that the order doesn't depend on how the disk lists the files.
std::tuple<QString, bool, qsizetype, QString> ProfileFolder::File::order() const
{
    const QString &file = stored.file;
    return {nameKey, !sameIgnoringCase(ProfileFile::nameIn(file), stored.profile.name), file.size(),
            file};
}

ProfileFolder ProfileFolder::read(const FileOps &files, const QString &folder,
                                  const ProfileFolder &before)
{
    QStringList names;
    try {
        names = files.list(folder, FileOps::Hidden::Show);
    } catch (const FileError &) {
        // `listed` stays false here, which tells a folder that can't be listed from an empty one.
        return {};
    }
    // Points into `before`, which has to stay unchanged until the reading is done.
    QHash<QString, const File *> known;
    QHash<QString, QString> knownNames;
    for (const File &file : before.profiles) {
        known.insert(file.stored.file, &file);
        knownNames.insert(file.stored.file, file.stored.profile.name);
    }
    // A file that couldn't be read last time either hands on the name it had, so the name outlasts
    // several failed reads in a row.
    for (const Unreadable &file : before.unreadable)
        knownNames.insert(file.file, file.name);

    std::vector<Look> looks;
    for (const QString &name : names) {
        const QString path = folder + u'/' + name;
        if (!Profile::isProfileFile(path)) continue;
        // Taken before the contents are read. If the file changes in between, the older info is
        // kept with it, and the next read sees a difference and reads it again.
        const auto info = files.target(path);
        const File *old = known.value(path);
        const bool same = old && info && old->info == info;
        looks.push_back({path, info, same ? std::optional(*old) : std::nullopt, {}});
    }
    // Files that failed last time are in here too, as only readable ones are in `known`. The
    // pointers hold because `looks` no longer grows.
    std::vector<Look *> changed;
    for (Look &look : looks)
        if (!look.file) changed.push_back(&look);
    inParallel(changed, [&](Look *look) { readFile(files, *look); });

    ProfileFolder now{.listed = true, .isHeld = std::ranges::any_of(looks, &Look::isHeld)};
    for (const Look &look : looks)
        if (look.file)
            now.profiles << *look.file;
        else if (!lastComponent(look.path).startsWith("._")) // attributes that some disks keep
            now.unreadable << Unreadable{
                look.path, look.why, knownNames.value(look.path, ProfileFile::nameIn(look.path))};
    std::ranges::sort(now.profiles, {}, &File::order);
    return now;
}

// "Anna.kestovan", then "Anna 2.kestovan": what `take` gives for the first that it can have.
template <class Take>
static auto firstFree(const QString &file, Take take)
{
    // `take` gives nothing to refuse a name, and the next number is tried without a limit.
    // Whatever it throws ends the search.
    for (int count = 1;; ++count) {
        const QString number = count == 1 ? QString() : u' ' + QString::number(count);
        if (auto taken = take(withoutExtension(file) + number + u'.' + AppName::profileExtension))
            return *taken;
    }
}

// Two Macs that add "Anna" at once both want "Anna.kestovan", and only one can get it. The other
// finds that file taken, reads "Anna" in it and returns that profile with `isNew` false.
ProfileFolder::Added ProfileFolder::add(FileOps &files, const SafeWriter &writer,
                                        const QString &folder, const Profile &profile,
                                        const QTimeZone &zone, const ProfileFolder &before)
{
    const auto hasName = [&](const Profile &other) {
        return sameIgnoringCase(other.name, profile.name);
    };
    // The dates in two files' names may differ: only one Mac can have the name without.
    const auto claim = [&](const QString &file) -> std::optional<Added> {
        // The name is taken if this gives nothing. A file with the same profile name then ends the
        // search; any other, or one that can't be read, leads to the next number. So "a?b" and
        // "a*b", which both become "a-b.kestovan", can lie side by side as "a-b" and "a-b 2".
        if (const auto added = ProfileFile::add(writer, file, profile))
            return Added{{file, *added}};
        try {
            const Profile other = ProfileFile::read(files, file);
            return hasName(other) ? std::optional(Added{{file, other}, false}) : std::nullopt;
        } catch (const Failure &) {
            return {};
        }
    };
    Added added = firstFree(folder + u'/' + undatedFileName(profile.name), claim);
    if (!added.isNew) return added;
    // A reference into `added`, so the move below also changes the path that is returned.
    QString &own = added.profile.file;
    // Must come after the claim: a profile that already has its dated file name doesn't collide
    // with the dateless one and is only found by reading the folder. Our own file is in there by
    // now and is skipped.
    for (const File &other : read(files, folder, before).profiles)
        if (other.stored.file != own && hasName(other.stored.profile)) {
            writer.putAside(own, "others made one of that name");
            return {other.stored, false};
        }
    // Moving the file frees the dateless name for the next claim. A dated name that exists leads
    // to the next number; any other error leaves the file where it is.
    own = firstFree(folder + u'/' + profileFileName(profile, zone), [&](const QString &file) {
        try {
            files.move(own, file);
            return std::optional(file);
        } catch (const FileError &error) {
            // It is stored, whatever its file is called.
            return error.kind == FileError::Kind::Exists ? std::nullopt : std::optional(own);
        }
    });
    return added;
}

QStringList ProfileFolder::names() const
{
    QStringList names;
    for (const File &file : profiles)
        names << file.stored.profile.name;
    for (const Unreadable &file : unreadable)
        names << file.name;
    // Sorting has to come first, since `unique` only drops neighbours.
    std::sort(names.begin(), names.end(), plainLess);
    names.erase(std::unique(names.begin(), names.end(), sameText), names.end());
    return names;
}
