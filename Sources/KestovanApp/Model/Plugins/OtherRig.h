#pragma once

#include "KestovanApp/Model/Base/Common.h"
#include "KestovanKit/Plugins/RigComparison.h"
#include "KestovanKit/Profiles/Profile.h"

// The rig that a profile was saved on, where it isn't this one, and the plug-ins that this one
// lacks or has in an older version.
struct OtherRig {
    RigSnapshot rig;
    RigComparison::ProfileRigDifference difference;

    // Nothing until this rig's plug-ins are known.
    static std::optional<OtherRig> of(const Profile &profile, const QString &thisRigID,
                                      const std::optional<RigInventory> &thisRig);
    QStringList lines() const;

    // Until the profile is saved again.
    static void hideBanner(AppSettings &settings, const Profile &profile);
    static bool isBannerHidden(const AppSettings &settings, const Profile &profile);
};

// The whole list can be copied.
QCoro::Task<> showOtherRigList(Common &common, Scope &scope, OtherRig other);
