/*
 * Gives the verdicts their wording for the user and picks out the plug-ins of a rig that may be
 * moved away.
 */
#include "KestovanKit/Plugins/RigInventory.h"

QString label(UADLicence licence)
{
    // Has no default, so that the compiler can warn about a new licence without a text.
    switch (licence) {
    case UADLicence::Authorized:
        return "UAD-2 authorized";
    case UADLicence::NativeActivated:
        return "native licence (UA Connect)";
    case UADLicence::OwnedDownload:
        return "your plug-ins (UA Connect)";
    case UADLicence::Keep:
        return "kept";
    case UADLicence::OtherStatus:
        return "UAD status";
    case UADLicence::NotAuthorized:
        return "not authorized";
    case UADLicence::NoLicenceFound:
        return "no licence found";
    case UADLicence::Unknown:
        return "UAD: unknown";
    }
    return {};
}

QList<RigPlugin> UADState::unlicensed(const RigInventory &in) const
{
    QList<RigPlugin> found;
    for (const RigPlugin &plugin : in.plugins) {
        // Looked up by the exact `file` that `UADLicensing::evaluate` used as key. A plug-in
        // without a verdict isn't Universal Audio's or isn't AAX, and is left alone, as is one
        // already unused.
        const auto bundle = bundles.constFind(plugin.file);
        if (!plugin.unused && bundle != bundles.constEnd() && movable(bundle->licence))
            found << plugin;
    }
    return found;
}
