/*
 * Merges the profiles of several folders into one list and decides which copy of each name counts.
 * read() fetches a folder through m_reachability.run() into m_folders; listed() merges those
 * results, and publish() stores the merged list in m_listed, follows renames and notifies
 * `changed`. Lookups such as at() and storedProfile() answer from m_listed, not from the disk.
 * put() and drop() change m_folders directly and mark the folder, so that a look already under way
 * can't bring back the old state; their changes show only after publish().
 */
#include "KestovanApp/Model/Profiles/Library.h"

#include "KestovanKit/Base/TextRules.h"
#include "KestovanKit/Profiles/ProfileSync.h"

using namespace std::chrono_literals;

// A first profile needs a place; where that can't be made now, the next look tries again.
static void makeIfPossible(FileOps &files, const QString &folder)
{
    try {
        files.makePath(folder);
    } catch (const FileError &) {
        return;
    }
}

Library::Library(Common &common, SignedIn &signedIn)
    : m_common(common), m_signedIn(signedIn), m_places(common.mac, common.settings),
      m_reachability(common.reachability),
      m_watcher(common.mac.files.watcher(400ms, [this] { refresh(); })),
      m_reachable(m_reachability.changed.subscribe([this] { refresh(); }))
{
}

QList<StoredProfile> Library::profiles() const
{
    return m_listed.value().profiles;
}

QList<ProfileLocation> Library::locations() const
{
    return m_listed.value().locations;
}

std::optional<StoredProfile> Library::at(const QString &file) const
{
    const QList<StoredProfile> all = profiles();
    auto found = std::ranges::find(all, file, &StoredProfile::file);
    if (found == all.end())
        found = std::ranges::find_if(
            all, [&](const StoredProfile &profile) { return sameText(profile.file, file); });
    return found == all.end() ? std::nullopt : std::optional(*found);
}

StoredProfile Library::latest(const StoredProfile &profile) const
{
    return at(profile.file).value_or(profile);
}

std::optional<StoredProfile> Library::storedProfile(const std::optional<QString> &name) const
{
    if (!name) return {};
    const Listed &now = m_listed.value();
    // inUse holds positions in `profiles`, so both must come from the same Listed.
    const auto copy = now.inUse.constFind(nameKey(*name));
    return copy == now.inUse.constEnd() ? std::nullopt : std::optional(now.profiles[*copy]);
}

// By the states that each has been in, as no two clocks agree; else by date.
static bool isNewer(const StoredProfile &copy, const StoredProfile &other)
{
    // One copy knows another if its versions contain the other's last. With versions a, b, c
    // against a, b, the first knows the second but not the reverse, so it is newer whatever the
    // dates say. With a, b, c against a, b, d neither knows the other, and the date decides.
    const auto knows = [](const StoredProfile &one, const StoredProfile &other) {
        const auto &states = one.profile.versions, &others = other.profile.versions;
        return states && others && !others->isEmpty() && states->contains(others->last());
    };
    const bool knowsOther = knows(copy, other);
    return knowsOther != knows(other, copy) ? knowsOther : copy.date() > other.date();
}

std::optional<CopyInUse> Library::copyInUse(const QString &insteadOf) const
{
    const auto &known = m_listed.value().notInUse;
    const auto copy = known.constFind(insteadOf);
    return copy == known.constEnd() ? std::nullopt : std::optional(*copy);
}

struct Library::Copy {
    const ProfileFolder::File *file;
    const ProfileLocation *place;
    bool comesAndGoes() const { return place->kind == ProfileLocation::Temporary; }
    bool isRoom() const { return place->kind == ProfileLocation::Room; }
    // The latest counts; of equals rather one that stays. Another Mac's Room Default never stands
    // for that of this one.
    bool isBefore(const Copy &other) const
    {
        if (isRoom() != other.isRoom()) return isRoom();
        const StoredProfile &own = file->stored, &theirs = other.file->stored;
        return isNewer(own, theirs) ||
               (!isNewer(theirs, own) && other.comesAndGoes() && !comesAndGoes());
    }
};

void Library::compare(const std::vector<Copy> &copies, Listed &now)
{
    // Groups the copies by name key. The numbers are positions in `copies` and equally in
    // now.profiles, as listed() fills that in the same order.
    QHash<QString, QList<qsizetype>> byName;
    for (qsizetype i = 0; i < qsizetype(copies.size()); ++i)
        byName[copies[i].file->nameKey] << i;
    for (auto name = byName.constBegin(); name != byName.constEnd(); ++name) {
        // Starts from the first, and only a copy that is strictly before it takes over, so equals
        // keep the order of the list. Of positions 0, 3 and 5, if 3 wins, inUse gets 3, and the
        // files at 0 and 5 go into notInUse.
        qsizetype best = name->first();
        for (const qsizetype i : *name)
            if (copies[i].isBefore(copies[best])) best = i;
        now.inUse.insert(name.key(), best);
        const Copy &used = copies[best];
        for (const qsizetype i : *name)
            if (const ProfileFolder::File &file = *copies[i].file; i != best)
                now.notInUse.insert(file.stored.file,
                                    {used.place->displayName(), file.content == used.file->content,
                                     isNewer(used.file->stored, file.stored)});
    }
}

QString Library::contentOf(const QString &file) const
{
    return m_listed.value().contents.value(file);
}

bool Library::isAltered(const QString &file) const
{
    return m_listed.value().altered.contains(file);
}

// As it is listed: others may write "é" in another way.
std::optional<QString> Library::listedFile(const QString &file) const
{
    if (file.isEmpty()) return {};
    if (const auto profile = at(file)) return profile->file;
    for (const ProfileLocation &location : locations())
        for (const ProfileLocation::Unreadable &one : location.unreadable)
            if (sameText(one.file, file)) return one.file;
    return {};
}

std::optional<QString> Library::selectedFile() const
{
    if (const std::optional<StoredProfile> held = m_held) return held->file;
    if (const auto wanted = listedFile(m_wanted)) return wanted;
    if (const auto profile = storedProfile(m_signedIn.now().current)) return profile->file;
    // A person's before the room's own, which is the newest on the first day.
    const auto all = profiles();
    for (const StoredProfile &profile : all)
        if (!isRoom(profile.file)) return profile.file;
    return all.isEmpty() ? std::nullopt : std::optional(all.first().file);
}

std::optional<StoredProfile> Library::selectedProfile() const
{
    const auto file = selectedFile();
    const auto profile = file ? at(*file) : std::nullopt;
    return profile ? profile : m_held.value(); // its file may be gone for a moment
}

void Library::select(const QString &file)
{
    m_wanted = file;
    m_common.showing.tickDifferences();
}

Subscription Library::hold(const QString &file)
{
    m_wanted = file;
    m_held = at(file);
    // Only the latest hold can let go. If hold A has number 1 and B number 2, the end of A's
    // subscription finds that 1 is not 2, and B stays held. `alive` keeps a subscription that
    // outlives the library from touching it.
    return Subscription([this, number = ++m_holds, alive = m_scope.alive()] {
        if (!alive.expired() && number == m_holds) m_held = std::nullopt;
    });
}

bool Library::isHeld(const QString &file) const
{
    const std::optional<StoredProfile> held = m_held;
    return held && held->file == file;
}

std::optional<StoredProfile> Library::roomDefault() const
{
    // Of several room defaults, the one for which copyInUse() has nothing: that is the one in use.
    for (const StoredProfile &profile : profiles())
        if (isRoom(profile.file) && !copyInUse(profile.file)) return profile;
    return {};
}

bool Library::isRoom(const QString &file) const
{
    return ProfilePlaces::isRoom(m_common.mac, file);
}

QString Library::roomFolder() const
{
    return ProfilePlaces::roomFolder(m_common.mac);
}

bool Library::isOnThisRig(const QString &file) const
{
    return sameText(parentFolder(standardPath(file)), rigFolder());
}

std::optional<ProfileLocation> Library::unavailableLocation(const QString &holding) const
{
    // listed() fills in knownNames for a place that can't be reached or hasn't been read yet, so a
    // name can be found here even before the first look is done.
    for (const ProfileLocation &location : locations())
        for (const QString &name : location.knownNames)
            if (sameIgnoringCase(name, holding)) return location;
    return {};
}

std::optional<QString> Library::whyUnreadable(const QString &name) const
{
    for (const ProfileLocation &location : locations())
        for (const ProfileLocation::Unreadable &file : location.unreadable)
            if (sameIgnoringCase(file.name, name)) return file.why;
    return {};
}

bool Library::isUnknown(const QString &name) const
{
    return !storedProfile(name) && !unavailableLocation(name) && !whyUnreadable(name);
}

void Library::refresh()
{
    for (const ProfileLocation &place : m_places.all())
        read(place.folder);
    // Doesn't wait for the looks just begun: places that came or went show now, and a look that
    // finds news publishes it later.
    publish();
}

Subscription Library::expectMore()
{
    // A multiset, as two may begin at the same time. Its iterators survive other insertions and
    // erasures, so each subscription takes out just its own entry.
    const auto since = m_expected.insert(m_common.mac.clock.steady());
    return Subscription([this, since, alive = m_scope.alive()] {
        if (!alive.expired()) m_expected.erase(since);
    });
}

void Library::read(const QString &path)
{
    Folder &folder = m_folders[path];
    // Set before the early return: a look under way then starts another when it ends, so a change
    // that it missed isn't lost.
    folder.again = true;
    if (folder.reading || (Reachability::mayTakeLong(path) && !m_reachability.folderIsThere(path)))
        return;
    folder.again = false;
    folder.since = m_common.mac.clock.steady();
    const auto now = std::make_shared<ProfileFolder>();
    const bool makes = path == rigFolder() && !Reachability::mayTakeLong(path);
    folder.reading = m_reachability.run(
        path,
        [&files = m_common.mac.files, path, makes, now,
         before = folder.read.value_or(ProfileFolder())] {
            if (makes) makeIfPossible(files, path);
            *now = ProfileFolder::read(files, path, before);
        },
        [this, path, now] {
            Folder &folder = m_folders[path];
            // Taken out of folder.reading first, as the read() further down returns early while
            // that is set.
            const Subscription done = std::move(folder.reading);
            const bool again = folder.again, news = folder.read != *now;
            // Something holds on to a file: looks again after 5 s, if the path is still among the
            // places by then.
            if (now->isHeld)
                folder.later = m_common.mac.clock.after(5s, [this, path] {
                    for (const ProfileLocation &place : m_places.all())
                        if (place.folder == path) read(path);
                });
            // A result that may be out of date is dropped, or it would undo a put() or drop() made
            // meanwhile. It is taken all the same when nothing was read before.
            if (!again || !folder.read) folder.read = std::move(*now);
            if (again) read(path); // only what has changed since
            if (news) publish();
        });
}

bool Library::isSettled()
{
    // An expected arrival or a read counts only while it is younger than `patience`, so a read
    // that never ends doesn't hold up settled() for good.
    const auto isFresh = [now = m_common.mac.clock.steady()](Clock::Duration since) {
        return now - since < Reachability::patience;
    };
    return std::ranges::none_of(m_expected, isFresh) &&
           std::ranges::none_of(m_places.all(), [&](const ProfileLocation &place) {
               const Folder &folder = m_folders[place.folder];
               return m_reachability.isLooking(place.folder) ||
                      (folder.reading && isFresh(folder.since) &&
                       (!Reachability::mayTakeLong(place.folder) ||
                        m_reachability.folderIsThere(place.folder)));
           });
}

QCoro::Task<> Library::settled(Scope &scope)
{
    while (!isSettled())
        co_await m_common.mac.clock.sleep(scope, 10ms);
}

Library::Listed Library::listed()
{
    Listed now;
    std::vector<Copy> copies;
    // Filled completely before the loop, which keeps pointers to its elements in `copies`; adding
    // a place later could leave them dangling.
    now.locations = m_places.all();
    for (ProfileLocation &place : now.locations) {
        const auto &folder = m_folders[place.folder].read;
        place.isRead = folder.has_value();
        // A folder that is there but couldn't be listed counts as out of reach; one not yet read
        // passes for reachable, though without profiles.
        place.reachable = m_reachability.folderIsThere(place.folder) && (!folder || folder->listed);
        if (place.reachable && folder) {
            place.unreadable = folder->unreadable;
            for (const ProfileFolder::File &file : folder->profiles)
                copies.push_back({&file, &place});
        } else {
            place.knownNames = m_places.knownNames(place.folder);
        }
    }
    // Newest first by creation; stable, so equal dates keep the order of the places.
    std::ranges::stable_sort(copies, std::greater(),
                             [](const Copy &copy) { return copy.file->stored.profile.created; });
    for (const Copy &copy : copies) {
        now.profiles << copy.file->stored;
        now.contents.insert(copy.file->stored.file, copy.file->content);
        if (copy.file->altered) now.altered << copy.file->stored.file;
        for (const auto &[label, names] : copy.file->favorites.asKeyValueRange())
            now.favorites[label].insert(names);
    }
    compare(copies, now);
    return now;
}

void Library::publish(const QString &movedHere)
{
    Listed now = listed();
    // The names in rig and added folders are remembered while these can be read, for listed() to
    // fall back on when they can't.
    for (const ProfileLocation &place : now.locations)
        if (const auto &folder = m_folders[place.folder].read;
            (place.kind == ProfileLocation::Rig || place.kind == ProfileLocation::Added) &&
            place.reachable && folder)
            m_places.remember(place.folder, folder->names());
    watch();
    if (now == m_listed.value()) return;
    // A copy, since m_listed is replaced next. The new list must be in place before
    // followRenamed(), whose calls to moved() publish again and compare with it.
    const Listed before = m_listed;
    m_listed = std::move(now);
    followRenamed(before, movedHere);
    changed.notify();
}

// Another Mac, or somebody in the Finder, may have given a profile another name. A copy that isn't
// in use becomes a profile of its own by that: nobody works with it.
void Library::followRenamed(const Listed &before, const QString &movedHere)
{
    const Listed now = m_listed;
    // Collected first and passed on after the loop, as each moved() publishes a new list.
    QList<std::pair<ProfileRef, StoredProfile>> renamed;
    for (const StoredProfile &then : before.profiles) {
        // moved() passes its old file in here and notifies of it itself; without this check the
        // same rename could be found and told twice.
        if (then.file == movedHere) continue;
        const auto isIt = [&](const StoredProfile &one) {
            // In the same file, a different name is a rename. Otherwise the old file must be gone,
            // the new one not listed before, and its contents the same or newer: if Talk vanishes
            // as News appears with equal contents, Talk became News.
            if (one.file == then.file) return one.profile.name != then.profile.name;
            using enum ProfileSync::Relation;
            return !now.contents.contains(then.file) && !before.contents.contains(one.file) &&
                   QList{Same, OtherNewer}.contains(
                       ProfileSync::compare(then.profile, one.profile));
        };
        const auto it = std::ranges::find_if(now.profiles, isIt);
        if (it == now.profiles.end()) continue;
        if (it->profile.name == then.profile.name || !before.notInUse.contains(then.file))
            renamed << std::pair(then.ref(), *it);
    }
    for (const auto &[from, to] : renamed)
        moved(from, to);
}

void Library::watch()
{
    QStringList paths;
    for (const ProfileLocation &place : m_places.all()) {
        const auto &folder = m_folders[place.folder].read;
        if (!folder || !folder->listed || !m_reachability.folderIsThere(place.folder)) continue;
        paths << place.folder;
        for (const ProfileFolder::File &file : folder->profiles)
            paths << file.stored.file;
        for (const ProfileFolder::Unreadable &file : folder->unreadable)
            paths << file.file;
    }
    if (std::exchange(m_watched, paths) != paths) m_watcher->watch(paths);
}

void Library::put(const StoredProfile &profile)
{
    // Takes out the older entry, so that the file isn't listed twice, and sets `again` for the
    // folder.
    drop(profile.file);
    auto &folder = m_folders[parentFolder(profile.file)].read;
    if (!folder || !folder->listed) folder = ProfileFolder{.listed = true};
    // Read again at the next look: another Mac may have written it in the meantime.
    const ProfileFolder::File file{profile};
    const auto at =
        std::ranges::lower_bound(folder->profiles, file.order(), {}, &ProfileFolder::File::order);
    folder->profiles.insert(at, file);
    // selectedProfile() falls back on m_held, which must not stay at the older state.
    if (isHeld(profile.file)) m_held = profile;
}

void Library::drop(const QString &file)
{
    Folder &folder = m_folders[parentFolder(file)];
    folder.again = true; // a look that is under way may have seen the file as it was
    if (!folder.read) return;
    folder.read->profiles.removeIf([&](const auto &one) { return one.stored.file == file; });
    folder.read->unreadable.removeIf([&](const auto &one) { return one.file == file; });
}

void Library::moved(const ProfileRef &from, const StoredProfile &to)
{
    // Lists, held and wanted all change before publish(), so whoever hears of the new list finds
    // the selection under its new file. `renamed` comes last, when at() can already find the
    // profile.
    drop(from.file);
    put(to);
    if (isHeld(from.file)) m_held = to;
    if (m_wanted.value() == from.file) m_wanted = to.file;
    publish(from.file);
    renamed.notify(from, to.ref());
}

Subscription Library::follow(ProfileRef &profile)
{
    // Keeps a reference to `profile`, which must outlive the subscription. A ref without a file is
    // matched by name, ignoring case, and stays without one: Talk becomes News, its file still
    // empty.
    return renamed.subscribe([&profile](const ProfileRef &from, const ProfileRef &to) {
        const bool isIt = profile.file.isEmpty() ? sameIgnoringCase(profile.name, from.name)
                                                 : profile.file == from.file;
        if (isIt) profile = {profile.file.isEmpty() ? QString() : to.file, to.name};
    });
}

void Library::addLocation(const QString &folder, bool temporary)
{
    if (temporary)
        m_places.addTemporary(folder);
    else
        m_places.add(folder);
    refresh();
}

void Library::removeLocation(const QString &folder)
{
    m_places.remove(folder);
    // The profiles of that place leave the list at once, as listed() goes by m_places.all(); what
    // m_folders still holds of it no longer counts.
    refresh();
}

void Library::removeTemporary(const QString &volume)
{
    m_places.removeTemporary(volume);
    refresh();
}
