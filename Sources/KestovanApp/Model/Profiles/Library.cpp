#include "KestovanApp/Model/Profiles/Library.h"

#include "KestovanKit/Base/TextRules.h"

using namespace std::chrono_literals;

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

std::optional<StoredProfile> Library::storedProfile(const QString &name) const
{
    QList<StoredProfile> copies;
    for (const StoredProfile &profile : profiles())
        if (sameIgnoringCase(profile.profile.name, name)) copies << profile;
    return copies.isEmpty() ? std::nullopt : std::optional(inUse(copies));
}

// By the states that each has been in, as no two clocks agree; else by date.
static bool isNewer(const StoredProfile &copy, const StoredProfile &other)
{
    const auto knows = [](const StoredProfile &one, const StoredProfile &other) {
        const auto &states = one.profile.versions, &others = other.profile.versions;
        return states && others && !others->isEmpty() && states->contains(others->last());
    };
    const bool knowsOther = knows(copy, other);
    return knowsOther != knows(other, copy) ? knowsOther : copy.date() > other.date();
}

// The latest; of equals rather one that stays.
StoredProfile Library::inUse(const QList<StoredProfile> &copies) const
{
    const auto comesAndGoes = [this](const StoredProfile &copy) {
        return m_places.isTemporary(parentFolder(copy.file));
    };
    StoredProfile best = copies.first();
    for (const StoredProfile &copy : copies)
        if (isNewer(copy, best) ||
            (!isNewer(best, copy) && comesAndGoes(best) && !comesAndGoes(copy)))
            best = copy;
    return best;
}

std::optional<CopyInUse> Library::copyInUse(const QString &insteadOf) const
{
    const auto &known = m_listed.value().notInUse;
    const auto copy = known.constFind(insteadOf);
    return copy == known.constEnd() ? std::nullopt : std::optional(*copy);
}

QString Library::contentOf(const StoredProfile &profile)
{
    auto &[hashed, hash] = m_contents[profile.file];
    if (hash.isEmpty() || hashed != profile.profile) {
        hashed = profile.profile;
        hash = profile.profile.contentHash();
    }
    return hash;
}

QMap<QString, CopyInUse> Library::notInUse(const Listed &now)
{
    QHash<QString, QList<StoredProfile>> byName;
    for (const StoredProfile &profile : now.profiles)
        byName[nameKey(profile.profile.name)] << profile;
    QMap<QString, CopyInUse> others;
    for (const QList<StoredProfile> &copies : byName) {
        if (copies.size() < 2) continue;
        const StoredProfile best = inUse(copies);
        QString place = parentFolder(best.file);
        for (const ProfileLocation &location : now.locations)
            if (location.folder == place) {
                place = location.displayName();
                break;
            }
        for (const StoredProfile &copy : copies)
            if (copy.file != best.file)
                others.insert(copy.file,
                              {place, contentOf(copy) == contentOf(best), isNewer(best, copy)});
    }
    return others;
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
    if (const auto current = m_signedIn.now().current)
        if (const auto profile = storedProfile(*current)) return profile->file;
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
}

Subscription Library::hold(const QString &file)
{
    m_wanted = file;
    m_held = at(file);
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
    for (const StoredProfile &profile : profiles())
        if (isRoom(profile.file)) return profile;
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
    return m_listed.value().complete && !storedProfile(name) && !unavailableLocation(name) &&
           !whyUnreadable(name);
}

// A first profile needs a place; where that can't be made now, the next look tries again.
void Library::makeRigFolder()
{
    const QString folder = rigFolder();
    if (Reachability::mayTakeLong(folder) || m_common.mac.files.exists(folder)) return;
    try {
        m_common.mac.files.makePath(folder);
    } catch (const FileError &) {
        return;
    }
}

void Library::refresh()
{
    makeRigFolder();
    for (const ProfileLocation &place : m_places.all()) {
        Folder &folder = m_folders[place.folder];
        if (Reachability::mayTakeLong(place.folder))
            readInBackground(place.folder);
        else
            folder.read = ProfileFolder::read(m_common.mac.files, place.folder,
                                              folder.read.value_or(ProfileFolder()));
    }
    publish();
}

void Library::readInBackground(const QString &path)
{
    Folder &folder = m_folders[path];
    folder.again = true;
    if (folder.reading || !m_reachability.folderIsThere(path)) return;
    folder.again = false;
    const auto now = std::make_shared<ProfileFolder>();
    folder.since = m_common.mac.clock.steady();
    folder.reading = m_reachability.run(
        path,
        [&files = m_common.mac.files, path, now, before = folder.read.value_or(ProfileFolder())] {
            *now = ProfileFolder::read(files, path, before);
        },
        [this, path, now] {
            Folder &folder = m_folders[path];
            const Subscription done = std::move(folder.reading);
            if (folder.again) return readInBackground(path);
            folder.read = *now;
            publish();
        });
}

bool Library::isSettled()
{
    return std::ranges::none_of(m_places.all(), [this](const ProfileLocation &place) {
        const Folder &folder = m_folders[place.folder];
        return m_reachability.isLooking(place.folder) ||
               (folder.reading && m_common.mac.clock.steady() - folder.since < 20s &&
                m_reachability.folderIsThere(place.folder));
    });
}

QCoro::Task<> Library::settled(Scope &scope)
{
    while (!isSettled())
        co_await m_common.mac.clock.sleep(scope, 50ms);
}

Library::Listed Library::listed()
{
    Listed now;
    for (ProfileLocation place : m_places.all()) {
        const auto &folder = m_folders[place.folder].read;
        place.reachable = m_reachability.folderIsThere(place.folder) && (!folder || folder->listed);
        if (place.reachable && folder) {
            place.unreadable = folder->unreadable;
            for (const ProfileFolder::File &file : folder->profiles)
                now.profiles << file.stored;
        } else {
            const auto known = m_places.knownNames(place.folder);
            place.knownNames = known.value_or(QStringList());
            now.complete &= known.has_value();
        }
        now.locations << place;
    }
    std::stable_sort(now.profiles.begin(), now.profiles.end(), [](const auto &a, const auto &b) {
        return a.profile.created > b.profile.created;
    });
    now.notInUse = notInUse(now);
    return now;
}

void Library::publish()
{
    Listed now = listed();
    for (const ProfileLocation &place : now.locations)
        if (const auto &folder = m_folders[place.folder].read;
            (place.kind == ProfileLocation::Rig || place.kind == ProfileLocation::Added) &&
            place.reachable && folder)
            m_places.remember(place.folder, folder->names());
    watch();
    if (now == m_listed.value()) return;
    m_listed = std::move(now);
    changed.notify();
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
    drop(profile.file);
    if (auto &folder = m_folders[parentFolder(profile.file)].read) {
        const auto at = std::ranges::find_if(
            folder->profiles, [&](const auto &other) { return other.stored.file > profile.file; });
        // Read again at the next look: another Mac may have written it in the meantime.
        folder->profiles.insert(at, {profile, {}});
    }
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
    drop(from.file);
    put(to);
    if (isHeld(from.file)) m_held = to;
    if (m_wanted.value() == from.file) m_wanted = to.file;
    publish();
    renamed.notify(from, to.ref());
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
    refresh();
}

void Library::removeTemporary(const QString &volume)
{
    m_places.removeTemporary(volume);
    refresh();
}
