#include "KestovanKit/Plugins/RigsPackage.h"

#include "KestovanKit/Base/AppName.h"
#include "KestovanKit/Base/Readable.h"
#include "KestovanKit/Base/SwapIn.h"
#include "KestovanKit/Base/TextRules.h"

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

std::optional<RigInventory> RigsPackage::stored(const QString &id) const
{
    try {
        return decode<RigInventory>(m_mac.files.read(rigPath(id), largestFile));
    } catch (const Failure &) {
        return {};
    }
}

bool RigsPackage::isTaken(const RigInventory &rig) const
{
    const auto stored = this->stored(rig.id);
    return stored && stored->id == rig.id && stored->model && rig.model &&
           stored->model != rig.model;
}

// A file that `rigs` would refuse doesn't say the same, whatever plug-ins it lists.
bool RigsPackage::holds(const RigInventory &rig) const
{
    const auto stored = this->stored(rig.id);
    return stored && stored->id == rig.id && stored->format == rig.format &&
           stored->samePlugins(rig);
}

bool RigsPackage::write(const RigInventory &rig, bool force)
{
    if (!force && holds(rig)) return false;
    m_mac.files.makePath(rigsFolder());
    swapIn(m_mac, rigPath(rig.id), encode(rig));
    return true;
}

RigsPackage::Settings RigsPackage::settings() const
{
    try {
        return decode<Settings>(m_mac.files.read(m_path + "/settings.json", largestFile));
    } catch (const Failure &) {
        return {};
    }
}

void RigsPackage::setSettings(const Settings &settings)
{
    m_mac.files.makePath(m_path);
    swapIn(m_mac, m_path + "/settings.json", encode(settings));
}

void RigsPackage::remove(const QString &rig)
{
    m_mac.files.remove(rigPath(rig));
}
