/*
 * Collects what is known of rigs and their plug-ins, as functions that hold no state of their own
 * and can therefore run on a background queue. One reads this Mac, another the rig folder with its
 * reference rig and the last batch of moves. together() then joins these two results with the rigs
 * remembered in profiles and puts them into a RigTable. Its order matters: this Mac's own reading
 * goes in first, then the profiles are measured against that list, and the table is made last.
 */
#include "KestovanApp/Model/Plugins/RigReading.h"

#include "KestovanApp/Model/Plugins/PluginsUsed.h"
#include "KestovanKit/Base/Large.h"
#include "KestovanKit/Base/TextRules.h"
#include "KestovanKit/Plugins/UADLicensing.h"
#include "KestovanKit/Preferences/ProTools.h"

RigReading::Reading RigReading::read(const AnyThread &mac, const ThisRig &about)
{
    QStringList closed;
    RigInventory rig =
        PluginInventory::read(mac, about.id, about.name, PluginInventory::Paths::standard(),
                              ProTools::installedVersion(mac), &closed);
    // Needs the finished inventory, as the licence state is worked out from it. For a rig that has
    // no `uad`, licenceOf() finds no licence at all.
    if (about.uadEnabled)
        rig.uad = UADLicensing::state(
            rig, about.uad.datedProfile(), about.uad.keep, UADCatalog::load(mac.files),
            UAConnectLog::read(mac.files, UAConnectLog::path(mac.places)),
            UADLicensing::authChanged(mac.files, UADLicensing::authFolder(mac.places)));
    return {rig, closed};
}

QList<RigReading::ProfileRig> RigReading::profileRigs(const QList<Profile> &profiles,
                                                      const QString &thisRig,
                                                      const QList<RigInventory> &inFolder)
{
    // Points into `profiles`, which outlives the map.
    QMap<QString, const Profile *> latest; // by rig id
    for (const Profile &profile : profiles) {
        if (!profile.rig || profile.rig->id == thisRig) continue;
        // A new id starts with a null pointer, which the next line takes as none yet. Of two
        // profiles saved at the same time, the first in the list stays.
        const Profile *&kept = latest[profile.rig->id];
        if (!kept || profile.rig->saved > kept->rig->saved) kept = &profile;
    }
    QList<ProfileRig> found;
    for (const Profile *profile : latest) {
        // A rig in the folder is as good as the profile if its file is at least as new, or if it
        // is older but says the same. With a file from 10:00 and a profile from 12:00, the profile
        // counts only when the contents differ. The snapshot gets the profile's own date so that
        // the dates can't make the difference.
        const auto isAsNew = [&](const RigInventory &rig) {
            // Its file keeps its date for as long as nothing changes there.
            return rig.id == profile->rig->id &&
                   (rig.updated >= profile->rig->saved ||
                    RigSnapshot(rig, profile->rig->saved) == *profile->rig);
        };
        if (std::none_of(inFolder.begin(), inFolder.end(), isAsNew))
            found << ProfileRig{profile->rig->inventory(), profile->name};
    }
    const FinderOrder finder;
    // The map gave the rigs by id, so those with the same name stay in that order.
    std::stable_sort(found.begin(), found.end(), [&](const ProfileRig &a, const ProfileRig &b) {
        return finder(a.rig.name, b.rig.name);
    });
    return found;
}

static QString undoText(const QList<PluginMover::Move> &moves, const QList<RigInventory> &rigs,
                        const QString &thisRig)
{
    // Without a last batch this gives "0 plug-ins"; the undo count is 0 then, too.
    if (moves.size() != 1) return QString::number(moves.size()) + " plug-ins";
    const QString file = moves.first().file;
    for (const RigInventory &rig : rigs)
        if (rig.id == thisRig)
            for (const RigPlugin &plugin : rig.plugins)
                if (plugin.file == file) return quoted(plugin.name);
    // The rig may not list the file, or not be among the rigs; the file's name has to do.
    return quoted(file);
}

static std::shared_ptr<const RigTable> tableOf(const QList<RigInventory> &rigs,
                                               const std::optional<QString> &reference,
                                               const RigReading::Around &around)
{
    QList<RigTable::ProfileUse> uses;
    for (const Profile &profile : around.profiles)
        uses << RigTable::ProfileUse{profile.name,
                                     pluginsUsed(profile, around.settings, around.pluginNames)};
    // A reference that names none of these rigs is compared as no reference at all.
    const bool hasReference = std::any_of(
        rigs.begin(), rigs.end(), [&](const RigInventory &rig) { return rig.id == reference; });
    const auto &before = around.before;
    // The lists are compared with their order, so the same rigs in another order make a new table.
    if (before && before->rigs() == rigs && before->profiles == uses &&
        before->comparison.reference() == (hasReference ? reference : std::nullopt))
        return before;
    return makeLarge<RigTable>(rigs, reference, uses);
}

RigReading::InFolder RigReading::readFolder(const AnyThread &mac, const QString &folder,
                                            const QString &thisRig)
{
    RigsPackage package = RigsPackage::in(mac, folder);
    try {
        package.makeRigsFolder(); // so that it can be watched
    } catch (const FileError &error) {
        // What can't be written may be read all the same.
        if (error.kind == FileError::Kind::NotFound) throw;
    }
    return {
        package.rigs(), package.settings().referenceRig,
        PluginMover(mac).lastBatch(package.movesPath(thisRig), PluginInventory::Paths::standard())};
}

RigReading::AllRigs RigReading::together(const InFolder &folder, const Around &around)
{
    QList<RigInventory> rigs = folder.contents.rigs;
    if (around.own) {
        // This Mac's last reading replaces its stored entry when the plug-ins differ, and is added
        // when there is none. With the same plug-ins the stored entry stays, so that reading this
        // Mac again doesn't by itself lead to a new table.
        const auto stored = std::ranges::find(rigs, around.own->id, &RigInventory::id);
        if (stored == rigs.end())
            rigs << *around.own;
        else if (!stored->samePlugins(*around.own))
            *stored = *around.own;
        const FinderOrder finder;
        std::ranges::stable_sort(rigs, finder, &RigInventory::name);
    }
    AllRigs all;
    all.undoWhat = undoText(folder.lastMoves ? folder.lastMoves->moves : QList<PluginMover::Move>(),
                            rigs, around.thisRig);
    const auto fromProfiles = profileRigs(around.profiles, around.thisRig, rigs);
    for (const ProfileRig &one : fromProfiles)
        all.fromProfiles.insert(one.rig.id, one.profile);
    // Rigs known better from a profile replace their entries from the folder, or they would stand
    // there twice. With A and an outdated B in the folder, and a newer B and a C in profiles, the
    // list becomes A, then B and C from the profiles.
    rigs.removeIf([&](const RigInventory &rig) { return all.fromProfiles.contains(rig.id); });
    for (const ProfileRig &one : fromProfiles)
        rigs << one.rig;
    all.table = tableOf(rigs, folder.reference, around);
    return all;
}
