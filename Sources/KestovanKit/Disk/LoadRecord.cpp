/*
 * Keeps one JSON record of what to put back, across any number of loads. The first load writes it,
 * and later ones only add paths and settings that it doesn't have yet, so the oldest values win.
 * Its backups share a folder with a limited count, so a new backup first holds on to those that a
 * revert may still need. A record that can't be used is copied aside before a new one takes its
 * place.
 */
#include "KestovanKit/Disk/LoadRecord.h"

#include "KestovanKit/Base/AppName.h"
#include "KestovanKit/Base/Record.h"
#include "KestovanKit/Base/TextRules.h"

static const QString damagedRecord = QStringLiteral("damaged");
static const QString endedRecord = QStringLiteral("without its backups");

QStringList LoadRecord::State::backups() const
{
    QStringList paths{prefsBackup};
    for (const auto &backup : files)
        if (backup) paths << *backup;
    return paths;
}

// What the first load replaced is what a revert brings back.
void LoadRecord::MacState::add(MacState later)
{
    // A revert picks its way by whether `held` is empty. Were the later values kept here, it would
    // follow them and miss the settings that are only in `mac`.
    if (held.isEmpty() && !mac.isEmpty()) later.held.clear(); // an earlier loader began it
    // Inserting a map overwrites equal keys, so the older value wins: with A=on on record, a later
    // A=off and B=1 give A=on and B=1.
    later.mac.insert(mac);
    later.held.insert(held);
    *this = std::move(later);
}

LoadRecord::LoadRecord(const AnyThread &mac)
    : writer(mac, mac.places.applicationSupport() + u'/' + AppName::loaderName), m_mac(mac)
{
    // A guest leaves nothing in the host's Trash.
    writer.setKeepCount(backupsKept, SafeWriter::Beyond::Deleted);
}

QString LoadRecord::folder() const
{
    return parentFolder(writer.backupFolder());
}

bool LoadRecord::exists() const
{
    return m_mac.files.exists(path());
}

std::optional<LoadRecord::State> LoadRecord::state() const
{
    const auto stored = bytes();
    if (!stored) return {};
    try {
        return decode<State>(*stored);
    } catch (const JsonError &) {
        // A damaged record looks the same as none here; callers that must tell them apart also ask
        // exists().
        return {};
    }
}

QStringList LoadRecord::missingBackups(const State &state) const
{
    QStringList missing;
    for (const QString &backup : state.backups())
        if (!m_mac.files.exists(backup)) missing << backup;
    return missing;
}

bool LoadRecord::remember(const SafeWriter::Receipts &replaced, const MacState &mac,
                          const QString &profile) const
{
    auto state = this->state();
    // One missing backup is enough to make the whole record useless, as revertFiles refuses to put
    // back only a part.
    const bool useless = state ? !missingBackups(*state).isEmpty() : exists();
    if (useless) backup(path(), state ? endedRecord : damagedRecord);
    if (useless || !state) {
        // The settings of the Mac are carried over even when the files' backups are gone.
        state = State{state ? MacState(*state) : MacState()}; // needs no backups
        state->date = m_mac.clock.now();
        state->prefsBackup = replaced.first().backup.value();
    }
    state->profiles << profile;
    // The preferences come first in `replaced` and have their own member. A path already on record
    // keeps its first backup.
    for (const auto &[path, backup, written] : replaced.sliced(1))
        if (!state->files.contains(path)) state->files.insert(path, backup);
    state->add(mac);
    m_mac.files.makePath(folder());
    writer.swapIn(path(), encode(*state));
    return !useless;
}

void LoadRecord::restore(const std::optional<QByteArray> &earlier) const
{
    try {
        if (earlier)
            writer.swapIn(path(), *earlier);
        else if (exists())
            remove();
    } catch (const FileError &) {
        // A revert then brings back what is there now.
    }
}

void LoadRecord::remove() const
{
    m_mac.files.remove(path());
}

QString LoadRecord::backup(const QString &path, const QString &label) const
{
    // The subscriptions must live until the new backup is made, so they are held in a vector to
    // the end of the method.
    std::vector<Subscription> needed;
    for (const QString &backup : neededBackups())
        needed.push_back(writer.keep(backup));
    return writer.backup(path, label);
}

// A damaged record may name any backup that was made before it was set aside.
QStringList LoadRecord::neededBackups() const
{
    const auto state = this->state();
    if (!m_mac.files.exists(writer.backupFolder())) return {};
    const QStringList copies = m_mac.files.list(writer.backupFolder());
    const auto date = [this](const QString &copy) {
        return SafeWriter::backupDate(copy, m_mac.clock.zone());
    };
    std::optional<QDateTime> damaged;
    // The record in place is damaged now, so all backups up to this moment may be named in it.
    if (!state && exists()) damaged = m_mac.clock.now();
    for (const QString &copy : copies)
        if (SafeWriter::backupReason(copy) == damagedRecord)
            damaged = std::max(damaged, date(copy));

    QStringList needed = state ? state->backups() : QStringList();
    // An empty optional sorts before any date: without a damaged record no dated copy passes,
    // while a copy whose name gives no date always does and is kept.
    for (const QString &copy : copies)
        if (date(copy) <= damaged) needed << writer.backupFolder() + u'/' + copy;
    return needed;
}
