#include "KestovanApp/Model/Plugins/RigFolder.h"

#include "KestovanApp/Model/Profiles/FileMove.h"
#include "KestovanApp/Model/Profiles/ProfileFolder.h"
#include "KestovanKit/Base/Readable.h"
#include "KestovanKit/Base/TextRules.h"
#include "KestovanKit/Plugins/RigsPackage.h"
#include "KestovanKit/Profiles/ProfileFile.h"

#include <map>

namespace {

QStringList profileFiles(const AnyThread &mac, const QString &folder)
{
    QStringList files = Readable::namesUnlessMissing(mac.files, folder + "/Profiles");
    files.removeIf([](const QString &name) { return !Profile::isProfileFile(name); });
    return files;
}

// Whose profiles others have in the new folder. What an earlier move has left there isn't theirs.
QSet<QString> namesTaken(const FileOps &files, const QString &from, const QString &to)
{
    QSet<QString> names;
    for (const ProfileFolder::File &file : ProfileFolder::read(files, to, {}).profiles) {
        try {
            const QString &there = file.stored.file;
            if (isSameFile(files, from + u'/' + lastComponent(there), there)) continue;
        } catch (const FileError &) {
            // No such file in the old folder.
        }
        names << file.nameKey;
    }
    return names;
}

// Takes files along while others may still save, rename or trash them.
class Carrier {
public:
    Carrier(const AnyThread &mac, const SafeWriter &writer, const QSet<QString> &taken = {})
        : m_mac(mac), m_writer(writer), m_taken(taken)
    {
    }

    // Does nothing for one that hasn't changed since the last time.
    void carry(const QString &from, const QString &to)
    {
        const auto now = m_mac.files.info(from);
        File &file = m_all[from];
        if (!now || file.seen == now) return;
        takeBack(file);
        file = {.to = to, .seen = now, .rounds = file.rounds};
        m_isNews = true;
        try {
            if (!m_mac.files.exists(to)) {
                if (isTaken(from)) return;
                m_mac.files.copy(from, to);
                file.made = m_mac.files.info(to);
            }
            file.isThere = file.made || isSameFile(m_mac.files, from, to);
        } catch (const Failure &failure) {
            file.failure = failure.text();
        }
    }
    // Whether anything was carried, or removed by others, since the last time.
    bool hadNews()
    {
        for (auto file = m_all.begin(); file != m_all.end();) {
            const bool wasRemoved = !file->second.isMoved && isGone(file->first);
            if (wasRemoved) takeBack(file->second);
            file = wasRemoved ? m_all.erase(file) : std::next(file);
        }
        return std::exchange(m_isNews, false);
    }
    // False when none was left to remove. What others have just saved is to be carried once more.
    bool removeOriginals()
    {
        bool any = false;
        for (auto &[from, file] : m_all) {
            if (!file.isThere || file.isMoved || !file.failure.isEmpty()) continue;
            any = true;
            try {
                file.isMoved = removeCopied(m_mac, from, file.to);
                if (file.isMoved) continue;
                if (!Profile::isProfileFile(from)) {
                    file.failure = "It has changed meanwhile.";
                } else if (++file.rounds < 10) {
                    file.seen.reset();
                } else { // nobody is to work with that copy
                    takeBack(file);
                    file.isThere = false;
                    file.failure = "Its copy did not read back as written.";
                }
            } catch (const Failure &failure) {
                if (!isGone(from)) file.failure = failure.text();
            }
        }
        return any;
    }
    RigFolder::Left left() const
    {
        RigFolder::Left left;
        for (const auto &[from, file] : m_all) {
            const QString name = lastComponent(from);
            if (!file.failure.isEmpty())
                left.failed << name + " - " + file.failure;
            else if (!file.isThere)
                left.already << name;
            if (file.isThere && Profile::isProfileFile(from)) left.taken.append({from, file.to});
        }
        return left;
    }

private:
    struct File {
        QString to;
        std::optional<FileInfo> seen = {}, made = {}; // the original then, and its copy
        bool isThere = false, isMoved = false;
        int rounds = 0; // a server may never keep the copy as it was written
        QString failure = {};
    };
    bool isTaken(const QString &from) const
    {
        if (m_taken.isEmpty() || !Profile::isProfileFile(from)) return false;
        try {
            return m_taken.contains(nameKey(ProfileFile::read(m_mac.files, from).name));
        } catch (const JsonError &) {
            return false; // it goes by its file name
        }
    }
    bool isGone(const QString &from) const // itself, not its drive
    {
        return !m_mac.files.exists(from) && m_mac.files.exists(parentFolder(from));
    }
    // Others may have changed the copy, too: then it is theirs.
    void takeBack(const File &file)
    {
        try {
            if (file.made && m_mac.files.info(file.to) == file.made)
                m_writer.putAside(file.to, "others changed the original");
        } catch (const Failure &) {
            // It stays: one copy too many does no harm.
        }
    }

    const AnyThread m_mac;
    const SafeWriter m_writer;
    const QSet<QString> m_taken;   // names of profiles
    std::map<QString, File> m_all; // by the original
    bool m_isNews = false;
};

// What a rig needs of its own in a folder that has other rigs' files: its list and its moves.
void copyOwn(const AnyThread &mac, const SafeWriter &writer, const RigsPackage &from,
             const RigsPackage &to, const QString &rig, QStringList &failed)
{
    Carrier carrier(mac, writer);
    for (const auto &[old, now] : {std::pair{from.rigPath(rig), to.rigPath(rig)},
                                   {from.movesPath(rig), to.movesPath(rig)}}) {
        if (!mac.files.exists(old) || mac.files.exists(now)) continue;
        try {
            mac.files.makePath(parentFolder(now));
            carrier.carry(old, now);
        } catch (const FileError &error) {
            failed << lastComponent(old) + " - " + error.text();
        }
    }
    failed << carrier.left().failed;
}

} // namespace

RigFolder::Contents RigFolder::contents(const AnyThread &mac, const QString &folder,
                                        const QString &thisRig)
{
    const RigsPackage package = RigsPackage::in(mac, folder);
    // A rig that was removed from the list may still be in use, and take its moves back.
    const auto hasOthers = [&](const QString &own) {
        const QStringList names = Readable::namesUnlessMissing(mac.files, parentFolder(own));
        return std::any_of(names.begin(), names.end(),
                           [&](const QString &name) { return name != lastComponent(own); });
    };
    return {int(profileFiles(mac, folder).size()), mac.files.exists(package.path()),
            hasOthers(package.rigPath(thisRig)) || hasOthers(package.movesPath(thisRig))};
}

bool RigFolder::isInside(const AnyThread &mac, const QString &to, const QString &from)
{
    const QString rigs = RigsPackage::in(mac, from).path();
    return to == rigs || to.startsWith(rigs + u'/');
}

QString RigFolder::Left::text() const
{
    QStringList parts;
    if (!already.isEmpty())
        parts << "Already in the new folder, so not moved: " + already.join(", ") + '.';
    if (std::ranges::any_of(already, Profile::isProfileFile))
        parts << "The profile in the new folder is used from now on, even if the one left behind "
                 "is newer. To keep that one instead, choose Import Profile… while its session is "
                 "open.";
    if (othersCame)
        parts << "Other rigs use the old folder by now, so everything there stays. The new folder "
                 "has copies.";
    if (!failed.isEmpty()) parts << "Couldn't be moved:\n" + failed.join('\n');
    return parts.join("\n\n");
}

RigFolder::Left RigFolder::carryOver(const AnyThread &mac, const SafeWriter &writer,
                                     const QString &from, const QString &to, const QString &thisRig,
                                     Originals originals)
{
    const auto isShared = [&] { return contents(mac, from, thisRig).shared; };
    const bool stays = originals == Originals::Stay || isShared();
    mac.files.makePath(to + "/Profiles");
    Carrier carrier(mac, writer, namesTaken(mac.files, from + "/Profiles", to + "/Profiles"));
    const auto copyProfiles = [&] {
        do
            for (const QString &name : profileFiles(mac, from))
                carrier.carry(from + "/Profiles/" + name, to + "/Profiles/" + name);
        while (carrier.hadNews());
    };
    copyProfiles();

    const RigsPackage old = RigsPackage::in(mac, from), fresh = RigsPackage::in(mac, to);
    QStringList failed;
    if (mac.files.exists(old.path())) {
        if (stays || mac.files.exists(fresh.path()))
            copyOwn(mac, writer, old, fresh, thisRig, failed);
        if (!stays) carrier.carry(old.path(), fresh.path());
    }
    if (!mac.files.exists(to))
        throw FileError(FileError::Kind::NotFound,
                        "“" + to + "” is gone, so the rig folder stays as it was.");
    const bool moves = !stays && !isShared();
    try {
        while (moves && carrier.removeOriginals())
            copyProfiles();
    } catch (const FileError &error) { // the others are in the new folder by now
        failed << "Profiles - " + error.text();
    }
    Left left = carrier.left();
    left.failed << failed;
    left.othersCame = !moves && originals == Originals::Move;
    return left;
}
