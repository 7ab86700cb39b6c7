/*
 * Changes profiles on disk and keeps the library's listing in step with them. The usual path is a
 * coroutine that waits for the file's turn, asks whether the lock or an unreachable folder stands
 * against it, hands the file work to m_reachability and updates the listing once that has
 * succeeded. The work carries its own copies of the profiles and the writer, and refers to the
 * Mac's files but not to the library. A Failure on the way becomes a Saved that holds its text;
 * restoreProfile has no result and shows the error itself. Followers such as the selection and the
 * signed-in state are told last.
 */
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

static QString savingText(const QString &file)
{
    return "Saving “" + withoutExtension(lastComponent(file)) + "”…";
}

// Pairs the profile at its new path with whether the writer could bring its backups along. The
// file goes first, so a move that throws leaves the backups where they belong.
static Library::Relocated relocated(const AnyThread &mac, const SafeWriter &writer,
                                    const StoredProfile &profile, const QString &to)
{
    moveFile(mac, profile.file, to);
    return {{to, profile.profile}, writer.moved(profile.file, to)};
}

// A new name renames the file, too. One that can't have it keeps its own.
static Library::Relocated namedAnew(const AnyThread &mac, const SafeWriter &writer,
                                    const StoredProfile &asRead, const Profile &now)
{
    // The old path with the new contents: the result wherever the file isn't renamed.
    const StoredProfile stored{asRead.file, now};
    const QString file = parentFolder(asRead.file) + u'/' + profileFileName(now, mac.clock.zone());
    // The profile's name decides, not the file's. A file “b” that holds a profile “A” stays “b”
    // through each save that leaves the name “A”, and is renamed once that becomes “C”.
    if (now.name == asRead.profile.name || file == asRead.file) return {stored};
    try {
        // The callers have written the new contents before they get here, so a rename that fails
        // mustn't make the save look failed.
        return relocated(mac, writer, stored, file);
    } catch (const FileError &) {
        return {stored};
    }
}

// Gives the answer to hand back when a change may not go ahead, or nothing when it may. The lock
// comes before the folder, so a locked profile is reported as locked even if its drive is away
// too.
std::optional<Saved> Library::refused(const StoredProfile &profile, Allowed allowed)
{
    // An exemption holds for its own kind of file. RoomDefault with a room file gives true == true
    // and skips the lock; RoomDefault with another file gives false == true, and the lock is asked
    // after all. The same goes for another exemption with a room file. ByLock skips nothing.
    const bool isAllowed =
        allowed != Allowed::ByLock && isRoom(profile.file) == (allowed == Allowed::RoomDefault);
    const auto why = isAllowed ? std::nullopt : m_signedIn.locked(profile.ref());
    if (why) return Saved{Saved::Locked, profile, *why};
    const QString folder = parentFolder(profile.file);
    // A folder that answers quickly isn't asked about here; if it's missing, the file work finds
    // out.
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

// Two changes of one file follow each other, so that the second knows the first.
QCoro::Task<Subscription> Library::turn(StoredProfile profile)
{
    // One gate for each path, made at its first use. A gate that exists is left as it is, together
    // with whoever waits at it.
    Gate &gate = m_turns.try_emplace(profile.file, m_common.mac.clock).first->second;
    const auto turn =
        std::make_shared<Subscription>(co_await gate.enter(m_scope, Reachability::patience));
    // An empty Subscription means that the turn wasn't granted. Going on without it would let two
    // writes of one file overlap.
    if (!*turn) throw NoAnswer(parentFolder(profile.file));
    const auto told =
        std::make_shared<Subscription>(m_common.writing.tell(savingText(profile.file)));
    // The returned Subscription stands for both: ending it takes back the notice and lets the next
    // change in.
    co_return Subscription([turn, told] {
        // The notice goes first, since the next change may put up its own as soon as the turn is
        // free.
        told->reset();
        turn->reset();
    });
}

// Takes a function rather than a finished profile, because `wanted` runs only after the turn has
// come. It then starts from the latest state: of two edits made in quick succession, one of the
// name and one of something else, the second builds on the first and both last.
QCoro::Task<Saved> Library::edit(StoredProfile profile, std::function<void(Profile &)> change,
                                 Allowed allowed)
{
    const auto wanted = [this, profile, change = std::move(change)] {
        const StoredProfile now = latest(profile);
        Profile changed = now.profile;
        change(changed);
        return Wanted{now, changed};
    };
    return save(profile, wanted, allowed);
}

// Unlike edit, this keeps the state that the caller began from as the base, even if the file has
// changed since. ProfileFile::write gets that base beside the wanted state.
QCoro::Task<Saved> Library::merge(StoredProfile asRead, Profile changed)
{
    return save(asRead, [asRead, changed] { return Wanted{asRead, changed}; }, Allowed::ByLock);
}

QCoro::Task<Saved> Library::save(StoredProfile profile, std::function<Wanted()> wanted,
                                 Allowed allowed)
{
    try {
        // Needs its name: a temporary would end at the semicolon, and the turn with it, before
        // anything is written.
        const Subscription turn = co_await this->turn(profile);
        // Asked after the wait and about the latest state, as the change that went before may have
        // altered the profile.
        if (const auto no = refused(latest(profile), allowed)) co_return *no;
        auto [asRead, changed] = wanted();
        // A profile whose integrity state is Changed gets written even if the edit altered
        // nothing, so “Same” isn't the answer for it.
        const bool isSound = changed.integrityState() != Profile::Integrity::Changed;
        if (changed == asRead.profile && isSound) co_return Saved{Saved::Same, asRead, {}};
        // Stamped after the comparison. Before it, the new date alone could make an unchanged
        // profile look different and cause a write.
        changed.updated = wholeSeconds(m_common.mac.clock.now());
        // Whether the file is held is asked now, while still with the library; the work gets just
        // the answer.
        const auto work = [asRead, changed, isHeld = isHeld(asRead.file),
                           mac = AnyThread(m_common.mac), writer = m_common.writer]() mutable {
            // A file that someone removed stays so, unless a person still works on what it held.
            if (!mac.files.exists(asRead.file) && !isHeld) throw Failure(isGone(asRead.file));
            return namedAnew(mac, writer, asRead,
                             ProfileFile::write(writer, asRead.file, changed, asRead.profile));
        };
        // `asRead` goes along so that `written` can tell a new name from the old one.
        co_return written(asRead,
                          co_await m_reachability.write(m_scope, parentFolder(asRead.file), work));
    } catch (const Failure &failure) {
        co_return Saved{Saved::Failed, profile, failure.text()};
    }
}

QCoro::Task<Saved> Library::replaceCopy(StoredProfile copy, StoredProfile by)
{
    // Reads both files once more, because the question which copy to keep may have been open for
    // long. If either no longer holds what was compared, nothing is written and the result is
    // false.
    const auto work = [copy, by, &files = m_common.mac.files, writer = m_common.writer]() mutable {
        const QByteArray now = files.read(copy.file, ProfileFile::largest),
                         bytes = files.read(by.file, ProfileFile::largest);
        if (!decode<Profile>(now).isWrittenAs(copy.profile) ||
            !decode<Profile>(bytes).isWrittenAs(by.profile))
            return false;
        // Puts in the other file's bytes as they are. Encoding the profile again or giving it a
        // new date, as a save does, could leave the two copies different after all.
        writer.replace({copy.file, now, bytes, "before updating from another copy"});
        return true;
    };
    try {
        const Subscription turn = co_await this->turn(copy);
        if (const auto no = refused(copy)) co_return *no;
        // ProfileCopies::decide takes Changed as a cue to compare the pair again and ask anew.
        if (!co_await m_reachability.write(m_scope, parentFolder(copy.file), work))
            co_return Saved{Saved::Changed, copy, {}};
    } catch (const Failure &failure) {
        co_return Saved{Saved::Failed, copy, failure.text()};
    }
    // The copy stays under its own path; just the contents come from `by`.
    co_return saved({copy.file, by.profile});
}

// What follows once a profile's file holds something new.
Saved Library::written(const StoredProfile &asRead, const Relocated &now)
{
    // Compares exactly, so “Mix” to “mix” counts as a new name. That path is taken even if the
    // file couldn't be renamed, since whoever knows the profile by its old name has to learn the
    // new one.
    if (now.profile.profile.name == asRead.profile.name) return saved(now.profile);
    tellBackups(now);
    moved(asRead.ref(), now.profile);
    return {Saved::Done, now.profile, {}};
}

Saved Library::saved(const StoredProfile &now)
{
    put(now);
    publish();
    // A profile saved under another extension gets the present one afterwards, as a task of its
    // own, so that the save can return at once. Capital letters in the extension don't matter.
    if (pathExtension(now.file).toLower() != AppName::profileExtension)
        m_common.messages.start(m_scope, renameAfterSave(now.file),
                                "Couldn't rename “" + lastComponent(now.file) + "”");
    return {Saved::Done, now, {}};
}

void Library::takeOverEarlier()
{
    // Both steps are one piece of work, so the refresh below sees the folders after both.
    const auto work = [mac = AnyThread(m_common.mac), writer = m_common.writer, rig = rigFolder(),
                       room = roomFolder()] {
        EarlierProfiles::renameAll(mac, writer, {rig, room});
        EarlierProfiles::moveOld(mac, writer, rig);
    };
    // Shared with the callback, which outlives this method. It stays empty for a rig folder that
    // may take long, so nothing is held up for a slow drive.
    const auto expecting = std::make_shared<Subscription>();
    if (!Reachability::mayTakeLong(rigFolder())) *expecting = expectMore();
    m_takingOver = m_reachability.run(rigFolder(), work, [this, expecting] {
        // Asks for the new reading before the expectation ends; the other way round there would be
        // a moment in which nothing more seemed to come.
        refresh();
        expecting->reset();
    });
}

// Later, when whoever saved has finished.
QCoro::Task<> Library::renameAfterSave(QString file)
{
    co_await m_common.mac.clock.sleep(m_scope, 300ms);
    // Looked up again after the pause, as the profile may have gone or moved by then. One that is
    // held keeps its file name for now; a later save tries again.
    const auto profile = at(file);
    if (!profile || isHeld(file)) co_return;
    const auto work = [file, mac = AnyThread(m_common.mac), writer = m_common.writer]() mutable {
        return EarlierProfiles::renamed(mac, writer, file);
    };
    // No path means that nothing was renamed, and the listing stays as it is.
    if (const auto now = co_await m_reachability.write(m_scope, parentFolder(file), work))
        moved(profile->ref(), {*now, profile->profile});
}

// The Saved holds the profile that has the name, not the one that was turned down, so the caller
// can point to it.
static Saved takenBy(const StoredProfile &other)
{
    const QString name = other.profile.name;
    return {Saved::Taken, other,
            "Pick a different name. To change “" + name + "”, open a session with the marker “" +
                SessionFile::marker(name) + "” and use Update Profile."};
}

// Looks in three places: the listed profiles, those remembered from a location that isn't
// connected, and files that are there but can't be read. The last two have no profile to show, so
// their answer has just the name in it and no file.
std::optional<Saved> Library::taken(const QString &name) const
{
    if (const auto other = storedProfile(name)) return takenBy(*other);
    if (const auto away = unavailableLocation(name))
        return Saved{Saved::Taken,
                     {{}, {.name = name}},
                     "A profile with that name is in " + away->folderName() +
                         ", which isn't connected right now. Pick a different name, or connect "
                         "that location first."};
    if (const auto why = whyUnreadable(name))
        return Saved{Saved::Taken,
                     {{}, {.name = name}},
                     "There's already a profile called “" + name + "”. " + *why};
    return {};
}

QCoro::Task<Saved> Library::add(Profile profile, QString folder)
{
    const QString where = folder.isEmpty() ? m_places.rigFolder() : standardPath(folder);
    try {
        // There's no file yet to queue for, so the file name made from the profile's name stands
        // in. Two additions of one name wait for each other even if they go to different folders.
        const Subscription turn = co_await this->turn({undatedFileName(profile.name), profile});
        // `taken` goes by the listing, so that has to be up to date before it's asked.
        refresh();
        co_await settled(m_scope);
        // Names for the room's folder aren't held against those elsewhere.
        if (!ProfilePlaces::isRoomFolder(m_common.mac, where))
            if (const auto other = taken(profile.name)) co_return *other;
        if (m_reachability.isOutOfReach(where)) throw Failure(cantReach(where));
        // `before` is what was last read of that folder, or an empty reading if there's none.
        const auto work = [where, profile, &files = m_common.mac.files, writer = m_common.writer,
                           zone = m_common.mac.clock.zone(),
                           before = m_folders[where].read.value_or(ProfileFolder())] {
            return ProfileFolder::add(files, writer, where, profile, zone, before);
        };
        const auto added = co_await m_reachability.write(m_scope, where, work);
        m_reachability.wasMade(where);
        put(added.profile);
        refresh();
        // If the folder turns out to hold such a profile already, that one is listed and reported
        // as taken, and the new one isn't added.
        co_return added.isNew ? Saved{Saved::Done, added.profile, {}} : takenBy(added.profile);
    } catch (const Failure &failure) {
        co_return Saved{Saved::Failed, {{}, profile}, failure.text()};
    }
}

// Just a message: the profile itself has arrived, so the change still counts as done.
void Library::tellBackups(const Relocated &now)
{
    if (!now.withBackups)
        m_common.messages.say("The earlier versions of “" + lastComponent(now.profile.file) +
                              "” couldn't be brought along");
}

QCoro::Task<Saved> Library::move(StoredProfile profile, QString into)
{
    const QString folder = standardPath(into);
    const auto work = [profile, folder, mac = AnyThread(m_common.mac), writer = m_common.writer] {
        const QString name = lastComponent(profile.file), file = folder + u'/' + name;
        mac.files.makePath(folder);
        // Looked for before the move, so that a file of the same name isn't written over. A move
        // into the folder where the profile already lies ends here as well, as it meets its own
        // file.
        if (mac.files.exists(file))
            throw Failure("A file named " + name + " is already in that folder.");
        return relocated(mac, writer, profile, file);
    };
    try {
        const Subscription turn = co_await this->turn(profile);
        if (const auto no = refused(profile)) co_return *no;
        // Both ends count: the lock on the profile that leaves, and the one on the folder it goes
        // to.
        if (const auto why = lockedFolder(folder)) co_return Saved{Saved::Locked, profile, *why};
        if (m_reachability.isOutOfReach(folder)) throw Failure(cantReach(folder));
        const Relocated now = co_await m_reachability.write(m_scope, folder, work);
        m_common.messages.say("Moved “" + profile.profile.name + "” to " +
                              placeName(folder, m_common.mac.places.home()));
        tellBackups(now);
        // The folder has to be a known place before the refresh, or its other profiles wouldn't be
        // listed.
        m_places.add(folder);
        m_reachability.wasMade(folder);
        moved(profile.ref(), now.profile);
        refresh(); // the others in a folder that is new here
        // By the new path, which the listing knows since `moved`.
        select(now.profile.file);
        co_return Saved{Saved::Done, now.profile, {}};
    } catch (const Failure &failure) {
        co_return Saved{Saved::Failed, profile, failure.text()};
    }
}

// Catches up with files that have already been moved, given as pairs of old and new path. `before`
// is the listing from before that, as the old paths are looked up in it.
void Library::tookAlong(const QList<StoredProfile> &before,
                        const QList<std::pair<QString, QString>> &files)
{
    for (const auto &[from, to] : files) {
        const auto profile = std::ranges::find(before, from, &StoredProfile::file);
        // Comes before the check below, because a file that isn't among the listed profiles can
        // have backups too.
        tellBackups({{to, {}}, m_common.writer.moved(from, to)});
        if (profile == before.end()) continue;
        // The held profile and the wanted selection go by path and would otherwise point to a file
        // that is gone.
        if (isHeld(from)) m_held = StoredProfile{to, profile->profile};
        if (m_wanted.value() == from) m_wanted = to;
        renamed.notify(profile->ref(), {to, profile->profile.name});
    }
    refresh();
}

QCoro::Task<Saved> Library::trash(StoredProfile profile)
{
    try {
        const Subscription turn = co_await this->turn(profile);
        if (const auto no = refused(profile)) co_return *no;
        co_await m_reachability.write(
            m_scope, parentFolder(profile.file),
            [file = profile.file, &files = m_common.mac.files] { files.trash(file); });
    } catch (const Failure &error) {
        co_return Saved{Saved::Failed, profile, error.text()};
    }
    // Reached only if the file work went through; after a failure the profile stays listed.
    drop(profile.file);
    publish();
    trashed.notify(profile.file);
    // Asked after the drop, or it would find the very profile that was just removed. Another copy
    // under the same name keeps the sign-in as it is.
    if (!storedProfile(profile.profile.name)) m_signedIn.gone(profile.profile.name);
    co_return Saved{Saved::Done, profile, {}};
}

QCoro::Task<> Library::restoreProfile(StoredProfile profile, QString backup)
{
    const QString name = "“" + profile.profile.name + "”";
    Mac &mac = m_common.mac;
    // Used twice: before the question, so that nobody is asked in vain, and after the answer,
    // because the lock or the drive may have changed while it was open.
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
    // Button 0 is “Restore”, the first in the list.
    if (answer.button != 0 || isRefused()) co_return;
    QString file;
    try {
        const Subscription turn = co_await this->turn(profile);
        Profile earlier =
            co_await m_reachability.on(m_scope, parentFolder(backup), [backup, &files = mac.files] {
                return ProfileFile::read(files, backup);
            });
        // Somebody else may have that name by now.
        if (!sameIgnoringCase(earlier.name, profile.profile.name) && taken(earlier.name))
            earlier.name = profile.profile.name;
        // A state that no copy elsewhere has been in: else those would pass for later ones.
        earlier.updated = wholeSeconds(mac.clock.now());
        const auto work = [profile, earlier, mac = AnyThread(mac),
                           writer = m_common.writer]() mutable {
            if (!mac.files.exists(profile.file)) throw Failure(isGone(profile.file));
            return namedAnew(mac, writer, profile,
                             ProfileFile::restore(writer, profile.file, earlier));
        };
        // The earlier state may have another name, and then the file is named after it. So the
        // path for the selection and the notice comes from the result, not from `profile`.
        file = written(profile,
                       co_await m_reachability.write(m_scope, parentFolder(profile.file), work))
                   .profile.file;
    } catch (const Failure &failure) {
        m_common.messages.showError("Couldn't restore " + name, failure.text());
        co_return;
    }
    restored.notify(file);
    select(file);
    m_common.messages.say("Restored " + name + " as it was before " + time);
}
