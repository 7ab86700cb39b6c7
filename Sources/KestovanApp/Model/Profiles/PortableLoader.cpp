/*
 * Puts the bundled loader beside the profiles on a drive and renews it when it differs. `put`
 * works out the place, isCurrent compares what lies there, and `replace` swaps it by way of hidden
 * neighbours. Loaders under earlier names are removed last, when the present one is in place.
 */
#include "KestovanApp/Model/Profiles/PortableLoader.h"

#include "KestovanKit/Base/AppName.h"
#include "KestovanKit/Base/TextRules.h"
#include "Mac/Plist.h"

namespace {

// Limits for reading, 1 MiB and 256 MiB.
constexpr qint64 largestInfo = 1 << 20, largestProgram = 256 << 20;

struct Bundle {
    std::optional<QString> version;
    QString program; // empty: it names none that lies in the bundle
};

Bundle about(const FileOps &files, const QString &bundle)
{
    const auto plist = parsePlist(files.read(bundle + "/Contents/Info.plist", largestInfo));
    const auto info = plist ? plist->as<Value::Dictionary>() : std::nullopt;
    const auto text = [&](const char *key) {
        // The empty iterator isn't compared with anything, as `info` is tested first in the next
        // line.
        const auto value = info ? info->constFind(key) : Value::Dictionary::const_iterator();
        return info && value != info->constEnd() ? value->as<QString>() : std::nullopt;
    };
    // A drive's file says what it likes: only a plain name stays within the bundle.
    const QString name = text("CFBundleExecutable").value_or(QString());
    // “../Tool”, for one, has a slash and is turned down; the program then stays empty.
    const bool isPlain = !name.isEmpty() && !name.contains(u'/') && name != u"." && name != u"..";
    return {text("CFBundleVersion"), isPlain ? bundle + "/Contents/MacOS/" + name : QString()};
}

void removeIfPossible(FileOps &files, const QString &path)
{
    try {
        files.remove(path);
    } catch (const FileError &) {
        // A hidden leftover is the lesser evil.
    }
}

} // namespace

bool PortableLoader::isCurrent(const QString &copy) const
{
    try {
        const Bundle ours = about(m_files, m_bundled), theirs = about(m_files, copy);
        // Equal versions aren't enough, as two missing ones are equal too. So the programs'
        // contents must match, and a bundle without a usable program counts as outdated.
        return ours.version == theirs.version && !ours.program.isEmpty() &&
               !theirs.program.isEmpty() &&
               m_files.holds(theirs.program, m_files.read(ours.program, largestProgram));
    } catch (const FileError &) {
        // A copy that can't be read is treated as outdated and gets replaced.
        return false;
    }
}

// The old one goes only once the new one is there whole.
void PortableLoader::replace(const QString &target) const
{
    // For “Drive/Loader.app” these are “Drive/.Loader.app.new” and “Drive/.Loader.app.old”, in the
    // same folder as the target.
    const QString hidden = parentFolder(target) + "/." + lastComponent(target);
    const QString fresh = hidden + ".new", old = hidden + ".old";
    // An attempt that was broken off may have left these behind, and both paths must be free.
    for (const QString &leftover : {fresh, old})
        if (m_files.exists(leftover)) m_files.remove(leftover);
    m_files.copy(m_bundled, fresh);
    const bool replaces = m_files.exists(target);
    try {
        if (replaces) m_files.move(target, old);
        try {
            m_files.move(fresh, target);
        } catch (const FileError &) {
            // Puts the old loader back, then passes the error on to the outer handler, which
            // clears away the new one.
            if (replaces) m_files.move(old, target);
            throw;
        }
    } catch (const FileError &) {
        removeIfPossible(m_files, fresh);
        throw;
    }
    if (replaces) removeIfPossible(m_files, old);
}

void PortableLoader::put(const QString &profileFolder, Place place) const
{
    const QString folder = standardPath(profileFolder);
    if (Places::volume(folder).isEmpty() || !m_files.exists(m_bundled)) return;
    // It lists the profiles beside it and those in a "Profiles" folder there.
    const bool isWithin = lastComponent(folder) == u"Profiles" &&
                          !Places::volume(parentFolder(folder)).isEmpty(); // not the drive's name
    // “Drive/Profiles” gets the loader in “Drive”. If the drive itself is called “Profiles”, the
    // folder above it is on no volume, and the loader goes into the drive's top folder.
    const QString beside = isWithin ? parentFolder(folder) : folder;
    const QString target = beside + u'/' + AppName::loaderName + ".app";
    QStringList earlier;
    for (const QString &name : AppName::previousLoaderNames)
        if (const QString copy = beside + u'/' + name + ".app"; m_files.exists(copy))
            earlier << copy;
    // A loader under an earlier name counts as one that is there, so it's replaced by the present
    // one even with OnlyRefresh.
    if (place == Place::OnlyRefresh && earlier.isEmpty() && !m_files.exists(target)) return;
    if (!m_files.exists(target) || !isCurrent(target)) replace(target);
    for (const QString &copy : earlier)
        m_files.remove(copy);
}
