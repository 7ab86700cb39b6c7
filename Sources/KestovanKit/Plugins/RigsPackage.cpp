/*
 * Keeps each rig's inventory as a JSON file in a shared package, and the chosen reference in
 * settings.json beside them. Reading goes file by file, so one that can't be used becomes a
 * problem and the rest still load. Writing first takes the bytes that are there through
 * `replaceable` and hands them on with the new ones, so that the swap knows what it is replacing.
 */
#include "KestovanKit/Plugins/RigsPackage.h"

#include "KestovanKit/Base/AppName.h"
#include "KestovanKit/Base/Readable.h"
#include "KestovanKit/Base/SwapIn.h"
#include "KestovanKit/Base/TextRules.h"

// 16 MiB, the limit for each read here.
static constexpr qint64 largestFile = 16 << 20;

RigsPackage RigsPackage::in(const AnyThread &mac, const QString &folder)
{
    return {mac, folder + "/Rigs." + AppName::rigsExtension};
}

RigsPackage::Contents RigsPackage::rigs() const
{
    Contents found;
    for (const QString &file : Readable::names(m_mac.files, rigsFolder())) {
        if (pathExtension(file) != u"json") continue;
        const auto problem = [&](const QString &reason) {
            found.problems << Problem{file, reason};
        };
        try {
            const auto rig =
                decode<RigInventory>(m_mac.files.read(rigsFolder() + u'/' + file, largestFile));
            // The name must be the rig's id: a file "ab 2.json" that holds the rig "ab" is
            // refused, so one rig can't appear twice through a copy.
            if (!sameText(withoutExtension(file), rig.id))
                problem("a copy of " + rig.name + "'s file (a sync conflict?) - not used");
            else if (rig.format > RigInventory::currentFormat)
                problem("written by a newer version of " + AppName(m_mac).display());
            else
                found.rigs << rig;
        } catch (const Failure &) {
            problem("can't be read (damaged, still syncing or from a newer version)");
        }
    }
    const FinderOrder finder;
    std::stable_sort(
        found.rigs.begin(), found.rigs.end(),
        [&](const RigInventory &a, const RigInventory &b) { return finder(a.name, b.name); });
    return found;
}

// Others can put a link here: it leads to no file of this Mac's person.
std::optional<QByteArray> RigsPackage::replaceable(const QString &path)
{
    const auto info = m_mac.files.info(path);
    // What isn't a regular file is moved to the Trash rather than deleted, and the path is then
    // free for a new file.
    if (info && !info->isFile()) m_mac.files.trash(path);
    return Readable::fileUnlessMissing(m_mac.files, path, largestFile);
}

// A missing file and one that can't be decoded both give nothing, so `write` replaces either
// without further checks.
static std::optional<RigInventory> rigIn(const std::optional<QByteArray> &bytes)
{
    try {
        return bytes ? std::optional(decode<RigInventory>(*bytes)) : std::nullopt;
    } catch (const Failure &) {
        return {};
    }
}

void RigsPackage::makeRigsFolder()
{
    try {
        m_mac.files.makePath(rigsFolder());
    } catch (const FileError &error) {
        // Only a folder that isn't found is told as not connected; other errors pass on unchanged.
        if (error.kind != FileError::Kind::NotFound) throw;
        throw FileError(error.kind, "“" + parentFolder(m_path) + "” isn't connected right now.");
    }
}

bool RigsPackage::write(const RigInventory &rig, bool force)
{
    makeRigsFolder();
    // When the swap isn't made, the next round reads the file again and repeats the checks on what
    // stands there now.
    for (;;) {
        const auto before = replaceable(rigPath(rig.id));
        const auto stored = rigIn(before);
        const bool isOurs = stored && stored->id == rig.id;
        // The same id with another model means that a different Mac uses it. This comes before
        // `force` is looked at, so forcing doesn't override it. A model unknown on either side
        // isn't a conflict.
        if (isOurs && stored->model && rig.model && stored->model != rig.model) throw Taken();
        // A file that `rigs` would refuse doesn't say the same, whatever plug-ins it lists.
        if (!force && isOurs && stored->format == rig.format && stored->samePlugins(rig))
            return false;
        if (swapInFor(m_mac, rigPath(rig.id), before, encode(rig))) return true;
    }
}

RigsPackage::Settings RigsPackage::settings() const
{
    // A missing or damaged file gives the default settings instead of an error.
    try {
        return decode<Settings>(m_mac.files.read(m_path + "/settings.json", largestFile));
    } catch (const Failure &) {
        return {};
    }
}

void RigsPackage::setReference(const SafeWriter &writer, const std::optional<QString> &rig,
                               const std::optional<QString> &insteadOf)
{
    makeRigsFolder(); // or tells that it isn't connected
    const QString path = m_path + "/settings.json";
    SafeWriter::merging([&] {
        const auto before = replaceable(path);
        // The plain JSON object is edited, not Settings, so keys that this code doesn't know are
        // kept.
        QJsonObject now;
        try {
            if (before) now = parseJson(*before).toObject();
        } catch (const JsonError &) {
            // Damaged: its backup has all that it held.
        }
        // The change is made only while the reference is still the expected one; if someone has
        // chosen another since, theirs stays.
        if (insteadOf && now.value("referenceRig") != *insteadOf) return;
        now.remove("referenceRig");
        if (rig) now.insert("referenceRig", *rig);
        writer.replace(
            {path, before, writeJson(now, JsonStyle::Pretty), "before another reference"});
    });
}

void RigsPackage::remove(const QString &rig)
{
    makeRigsFolder(); // or tells that it isn't connected
    // The settings may still name this rig as the reference; a comparison drops a reference that
    // is none of its rigs.
    m_mac.files.remove(rigPath(rig));
}
