#pragma once

#include "KestovanApp/Model/Plugins/RigTable.h"
#include "KestovanApp/Model/Plugins/UADSaved.h"
#include "KestovanKit/Plugins/PluginMover.h"
#include "KestovanKit/Plugins/RigsPackage.h"
#include "KestovanKit/Preferences/SettingsMap.h"
#include "KestovanKit/Profiles/Profile.h"

// What is read of rigs, away from the main thread: each takes values and gives one.
namespace RigReading {

// This Mac's plug-ins. Throws FileError when a part of them can't be listed.
struct ThisRig {
    QString id, name;
    bool uadEnabled = false;
    UADSaved uad;
};
struct Reading {
    RigInventory rig;
    QStringList closed; // folders that this account may not open
};
Reading read(const AnyThread &mac, const ThisRig &about);

// The rigs that are known only, or better, from the profiles saved there; by name.
struct ProfileRig {
    RigInventory rig;
    QString profile;
};
QList<ProfileRig> profileRigs(const QList<Profile> &profiles, const QString &thisRig,
                              const QList<RigInventory> &inFolder);

// What lies in the rig folder.
struct InFolder {
    RigsPackage::Contents contents;
    std::optional<QString> reference;
    std::optional<PluginMover::Batch> lastMoves;
};
// Throws FileError when the folder's drive or server isn't there.
InFolder readFolder(const AnyThread &mac, const QString &folder, const QString &thisRig);

struct Around {
    QString thisRig;
    std::shared_ptr<const RigInventory> own; // as last read: its file may be older
    QList<Profile> profiles;
    QList<Setting> settings;
    QMap<QString, QString> pluginNames; // by id
    std::shared_ptr<const RigTable> before;
};
struct AllRigs {
    std::shared_ptr<const RigTable> table; // that of before when nothing is new
    QMap<QString, QString> fromProfiles;   // rig id: profile
    QString undoWhat;
};
AllRigs together(const InFolder &folder, const Around &around);

} // namespace RigReading
