#include "KestovanApp/Model/Plugins/RigFolder.h"

#include "KestovanApp/Model/Profiles/FileMove.h"
#include "KestovanKit/Base/Readable.h"
#include "KestovanKit/Base/TextRules.h"
#include "KestovanKit/Plugins/RigsPackage.h"
#include "KestovanKit/Profiles/Profile.h"

namespace {

QStringList profileFiles(const AnyThread &mac, const QString &folder)
{
    QStringList files = Readable::namesUnlessMissing(mac.files, folder + "/Profiles");
    files.removeIf([](const QString &name) { return !Profile::isProfileFile(name); });
    return files;
}

class Carrier {
public:
    explicit Carrier(FileOps &files) : m_files(files) {}

    void carry(const QString &from, const QString &to)
    {
        const QString name = lastComponent(from);
        try {
            if (!m_files.exists(to)) {
                m_files.copy(from, to);
            } else if (!isSameFile(m_files, from, to)) {
                left.already << name;
                return;
            }
            m_copied.append({from, to});
            if (Profile::isProfileFile(from)) left.taken.append({from, to});
        } catch (const Failure &failure) {
            left.failed << name + " - " + failure.text();
        }
    }
    void removeOriginals()
    {
        for (const auto &[from, to] : m_copied) {
            try {
                removeCopied(m_files, from, to);
            } catch (const Failure &failure) {
                left.failed << lastComponent(from) + " - " + failure.text();
            }
        }
    }

    RigFolder::Left left;

private:
    FileOps &m_files;
    QList<std::pair<QString, QString>> m_copied;
};

// What a rig needs of its own in a folder that has other rigs' files: its list and its moves.
void copyOwn(const AnyThread &mac, const RigsPackage &from, const RigsPackage &to,
             const QString &rig, RigFolder::Left &left)
{
    Carrier carrier(mac.files);
    for (const auto &[old, now] : {std::pair{from.rigPath(rig), to.rigPath(rig)},
                                   {from.movesPath(rig), to.movesPath(rig)}}) {
        if (!mac.files.exists(old) || mac.files.exists(now)) continue;
        try {
            mac.files.makePath(parentFolder(now));
            carrier.carry(old, now);
        } catch (const FileError &error) {
            left.failed << lastComponent(old) + " - " + error.text();
        }
    }
    left.failed << carrier.left.failed;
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
                 "is newer: Import Profile… finds that one again.";
    if (!failed.isEmpty()) parts << "Couldn't be moved:\n" + failed.join('\n');
    return parts.join("\n\n");
}

RigFolder::Left RigFolder::carryOver(const AnyThread &mac, const QString &from, const QString &to,
                                     const QString &thisRig)
{
    const Contents now = contents(mac, from, thisRig);
    mac.files.makePath(to + "/Profiles");
    Carrier carrier(mac.files);
    for (const QString &name : profileFiles(mac, from))
        carrier.carry(from + "/Profiles/" + name, to + "/Profiles/" + name);

    const RigsPackage old = RigsPackage::in(mac, from), fresh = RigsPackage::in(mac, to);
    const bool merges = now.shared || mac.files.exists(fresh.path());
    if (now.hasRigs && merges) copyOwn(mac, old, fresh, thisRig, carrier.left);
    if (now.hasRigs && !now.shared) carrier.carry(old.path(), fresh.path());
    if (!mac.files.exists(to))
        throw FileError(FileError::Kind::NotFound,
                        "“" + to + "” is gone, so the rig folder stays as it was.");
    if (!now.shared) carrier.removeOriginals();
    return carrier.left;
}
