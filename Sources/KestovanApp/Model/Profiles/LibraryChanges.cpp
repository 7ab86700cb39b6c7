#include "KestovanApp/Model/Profiles/EarlierProfiles.h"
#include "KestovanApp/Model/Profiles/FileMove.h"
#include "KestovanApp/Model/Profiles/Library.h"
#include "KestovanApp/Model/Profiles/ProfileNames.h"
#include "KestovanKit/Base/AppName.h"
#include "KestovanKit/Base/DateText.h"
#include "KestovanKit/Base/TextRules.h"
#include "KestovanKit/Profiles/ProfileFile.h"
#include "KestovanKit/Sessions/SessionFile.h"

using namespace std::chrono_literals;

static QString isGone(const QString &file)
{
    return "The file “" + lastComponent(file) + "” isn't there any more.";
}

std::optional<Saved> Library::refused(const StoredProfile &profile, Allowed allowed)
{
    const bool isAllowed = allowed == Allowed::RoomDefault && isRoom(profile.file);
    const auto why = isAllowed ? std::nullopt : m_signedIn.locked(profile.ref());
    if (why) return Saved{Saved::Locked, profile, *why};
    const QString folder = parentFolder(profile.file);
    if (Reachability::mayTakeLong(folder) && !m_reachability.folderIsThere(folder))
        return Saved{Saved::Failed, profile, cantReach(folder)};
    return {};
}

// The window would stand still for a drive that doesn't answer.
QString Library::cantReach(const QString &folder) const
{
    return "The folder " + placeName(folder, m_common.mac.places.home()) +
           " can't be reached right now.";
}

// Nobody gets past the lock by putting something beside the Room Default.
std::optional<QString> Library::lockedFolder(const QString &folder) const
{
    if (!ProfilePlaces::isRoomFolder(m_common.mac, folder)) return {};
    const QString name = ProfilePlaces::roomName;
    return m_signedIn.locked({roomFolder() + u'/' + name, name});
}

Saved Library::edit(const StoredProfile &asRead, const std::function<void(Profile &)> &change,
                    Allowed allowed)
{
    if (const auto no = refused(asRead, allowed)) return *no;
    Profile profile = asRead.profile;
    change(profile);
    const bool isSound = profile.integrityState() != Profile::Integrity::Changed;
    if (profile == asRead.profile && isSound) return {Saved::Same, asRead, {}};
    profile.updated = wholeSeconds(m_common.mac.clock.now());
    const auto work = [asRead, profile, isHeld = isHeld(asRead.file), &files = m_common.mac.files,
                       writer = m_common.writer]() mutable {
        // A file that someone removed stays so, unless a person still works on what it held.
        if (!files.exists(asRead.file) && !isHeld) throw Failure(isGone(asRead.file));
        return ProfileFile::write(writer, asRead.file, profile, asRead.profile);
    };
    try {
        return written(asRead,
                       {asRead.file, m_reachability.atOnce(parentFolder(asRead.file), work)});
    } catch (const Failure &failure) {
        return {Saved::Failed, asRead, failure.text()};
    }
}

QCoro::Task<Saved> Library::replaceCopy(StoredProfile copy, StoredProfile by)
{
    if (const auto no = refused(copy)) co_return *no;
    const auto work = [copy, by, &files = m_common.mac.files, writer = m_common.writer]() mutable {
        const QByteArray now = files.read(copy.file, ProfileFile::largest),
                         bytes = files.read(by.file, ProfileFile::largest);
        if (decode<Profile>(now) != copy.profile || decode<Profile>(bytes) != by.profile)
            return false;
        writer.replace({copy.file, now, bytes, "before updating from another copy"});
        return true;
    };
    try {
        if (!co_await m_reachability.on(m_scope, parentFolder(copy.file), work))
            co_return Saved{Saved::Changed, copy, {}};
    } catch (const Failure &failure) {
        co_return Saved{Saved::Failed, copy, failure.text()};
    }
    co_return saved({copy.file, by.profile});
}

// What follows once a profile's file holds something new.
Saved Library::written(const StoredProfile &asRead, const StoredProfile &now)
{
    if (now.profile.name != asRead.profile.name) {
        const StoredProfile named = fileNamedAfter(now);
        moved(asRead.ref(), named);
        return {Saved::Done, named, {}};
    }
    return saved(now);
}

Saved Library::saved(const StoredProfile &now)
{
    put(now);
    publish();
    if (pathExtension(now.file).toLower() != AppName::profileExtension)
        m_common.messages.start(m_scope, renameAfterSave(now.file),
                                "Couldn't rename “" + lastComponent(now.file) + "”");
    return {Saved::Done, now, {}};
}

// A file that can't have the name keeps its own: the profile is renamed all the same.
StoredProfile Library::fileNamedAfter(const StoredProfile &profile)
{
    const QString file = parentFolder(profile.file) + u'/' +
                         profileFileName(profile.profile, m_common.mac.clock.zone());
    if (file == profile.file) return profile;
    try {
        relocate(profile.file, file);
        return {file, profile.profile};
    } catch (const FileError &) {
        return profile;
    }
}

void Library::takeOverEarlier()
{
    const auto work = [mac = AnyThread(m_common.mac), writer = m_common.writer, rig = rigFolder(),
                       room = roomFolder()] {
        EarlierProfiles::renameAll(mac, writer, {rig, room});
        EarlierProfiles::moveOld(mac, writer, rig);
    };
    if (!Reachability::mayTakeLong(rigFolder())) return work();
    m_takingOver = m_reachability.run(rigFolder(), work, [this] {
        m_takingOver.reset();
        refresh();
    });
}

// Later, when whoever saved has finished.
QCoro::Task<> Library::renameAfterSave(QString file)
{
    co_await m_common.mac.clock.sleep(m_scope, 300ms);
    const auto profile = at(file);
    if (!profile || isHeld(file)) co_return;
    if (const auto now = EarlierProfiles::renamed(m_common.mac, m_common.writer, file))
        moved(profile->ref(), {*now, profile->profile});
}

std::optional<Saved> Library::taken(const QString &name) const
{
    if (const auto other = storedProfile(name)) {
        const QString listed = other->profile.name;
        return Saved{Saved::Taken, *other,
                     "Pick a different name. To change “" + listed +
                         "”, open a session with the marker “" + SessionFile::marker(listed) +
                         "” and use Update Profile."};
    }
    if (const auto away = unavailableLocation(name))
        return Saved{Saved::Taken,
                     {{}, {.name = name}},
                     "A profile with that name is in " + away->displayName() +
                         ", which isn't connected right now. Pick a different name, or connect "
                         "that location first."};
    if (const auto why = whyUnreadable(name))
        return Saved{Saved::Taken,
                     {{}, {.name = name}},
                     "There's already a profile called “" + name + "”. " + *why};
    return {};
}

Saved Library::add(Profile profile, const QString &folder)
{
    const QString where = folder.isEmpty() ? m_places.rigFolder() : standardPath(folder);
    refresh();
    if (!ProfilePlaces::isRoomFolder(m_common.mac, where))
        if (const auto other = taken(profile.name)) return *other;
    if (m_reachability.isOutOfReach(where)) return {Saved::Failed, {{}, profile}, cantReach(where)};
    const QString name = profileFileName(profile, m_common.mac.clock.zone());
    const auto work = [where, name, profile, &files = m_common.mac.files,
                       writer = m_common.writer]() mutable {
        QString file = where + u'/' + name;
        for (int count = 2; files.exists(file); ++count)
            file = where + u'/' + withoutExtension(name) + u' ' + QString::number(count) + u'.' +
                   AppName::profileExtension;
        return StoredProfile{file, ProfileFile::write(writer, file, profile)};
    };
    try {
        const StoredProfile stored = m_reachability.atOnce(where, work);
        m_reachability.wasMade(where);
        put(stored);
        refresh();
        return {Saved::Done, stored, {}};
    } catch (const Failure &failure) {
        return {Saved::Failed, {{}, profile}, failure.text()};
    }
}

void Library::relocate(const QString &from, const QString &to)
{
    moveFile(m_common.mac.files, from, to);
    bringBackups(from, to);
}

void Library::bringBackups(const QString &from, const QString &to)
{
    if (!m_common.writer.moved(from, to))
        m_common.messages.say("The earlier versions of “" + lastComponent(to) +
                              "” couldn't be brought along");
}

Saved Library::move(const StoredProfile &profile, const QString &folder)
{
    if (const auto no = refused(profile)) return *no;
    if (const auto why = lockedFolder(folder)) return {Saved::Locked, profile, *why};
    if (m_reachability.isOutOfReach(folder)) return {Saved::Failed, profile, cantReach(folder)};
    const QString name = lastComponent(profile.file);
    const StoredProfile now{standardPath(folder) + u'/' + name, profile.profile};
    try {
        m_common.mac.files.makePath(standardPath(folder));
        if (m_common.mac.files.exists(now.file))
            return {Saved::Failed, profile, "A file named " + name + " is already in that folder."};
        relocate(profile.file, now.file);
    } catch (const FileError &error) {
        return {Saved::Failed, profile, error.text()};
    }
    m_places.add(folder);
    m_reachability.wasMade(folder);
    moved(profile.ref(), now);
    refresh(); // the others in a folder that is new here
    select(now.file);
    return {Saved::Done, now, {}};
}

void Library::tookAlong(const QList<StoredProfile> &before,
                        const QList<std::pair<QString, QString>> &files)
{
    for (const auto &[from, to] : files) {
        bringBackups(from, to);
        const auto profile = std::ranges::find(before, from, &StoredProfile::file);
        if (profile == before.end()) continue;
        if (isHeld(from)) m_held = StoredProfile{to, profile->profile};
        if (m_wanted.value() == from) m_wanted = to;
        renamed.notify(profile->ref(), {to, profile->profile.name});
    }
    refresh();
}

Saved Library::trash(const StoredProfile &profile)
{
    if (const auto no = refused(profile)) return *no;
    try {
        m_reachability.atOnce(
            parentFolder(profile.file),
            [file = profile.file, &files = m_common.mac.files] { files.trash(file); });
    } catch (const Failure &error) {
        return {Saved::Failed, profile, error.text()};
    }
    drop(profile.file);
    publish();
    if (!storedProfile(profile.profile.name)) m_signedIn.gone(profile.profile.name);
    return {Saved::Done, profile, {}};
}

QCoro::Task<> Library::restoreProfile(StoredProfile profile, QString backup)
{
    const QString name = "“" + profile.profile.name + "”";
    Mac &mac = m_common.mac;
    const auto isRefused = [&] {
        const auto no = refused(profile);
        if (no)
            m_common.messages.showError(no->how == Saved::Locked ? name + " is locked"
                                                                 : "Couldn't restore " + name,
                                        no->why);
        return no.has_value();
    };
    if (isRefused()) co_return;
    const auto date = SafeWriter::backupDate(backup, mac.clock.zone());
    const QString time = date ? dateAndTimeText(*date, mac) : QStringLiteral("the backup");
    const Answer answer = co_await m_common.messages.ask(
        m_scope, {"Restore " + name + " as it was before " + time + '?',
                  "The profile as it is now is kept as an earlier version too. Nothing is loaded "
                  "into Pro Tools.",
                  {"Restore", "Cancel"}});
    if (answer.button != 0 || isRefused()) co_return;
    QString restored;
    try {
        const auto work = [file = profile.file, backup, &files = mac.files,
                           writer = m_common.writer]() mutable {
            if (!files.exists(file)) throw Failure(isGone(file));
            return ProfileFile::restore(writer, file, ProfileFile::read(files, backup));
        };
        const Profile earlier =
            co_await m_reachability.on(m_scope, parentFolder(profile.file), work);
        restored = written(profile, {profile.file, earlier}).profile.file;
    } catch (const Failure &failure) {
        m_common.messages.showError("Couldn't restore " + name, failure.text());
        co_return;
    }
    select(restored);
    m_common.messages.say("Restored " + name + " as it was before " + time);
}
