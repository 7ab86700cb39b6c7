#pragma once

#include "KestovanKit/Base/Record.h"

struct RigInventory;
struct RigPlugin;

// Whether a Mac may use a Universal Audio plug-in, best first.
enum class UADLicence {
    Authorized,
    NativeActivated,
    OwnedDownload,
    Keep,
    OtherStatus,
    NotAuthorized,
    NoLicenceFound,
    Unknown,
};
constexpr std::array<const char *, 8> jsonNames(UADLicence)
{
    return {"authorized",  "nativeActivated", "ownedDownload",  "keep",
            "otherStatus", "notAuthorized",   "noLicenceFound", "unknown"};
}
QString label(UADLicence licence);
constexpr bool licensed(UADLicence licence)
{
    return licence <= UADLicence::Keep;
}
// Whether the plug-in is offered for moving to "Plug-Ins (Unused)".
constexpr bool movable(UADLicence licence)
{
    return licence == UADLicence::NotAuthorized || licence == UADLicence::NoLicenceFound;
}

struct UADBundle {
    UADLicence licence = UADLicence::Unknown;
    std::optional<QString> detail; // the status that led to it

    template <class Members>
    static void members(Members &m)
    {
        m("licence", &UADBundle::licence);
        m("detail", &UADBundle::detail);
    }
    bool operator==(const UADBundle &) const = default;
};

struct UADState {
    std::optional<QDateTime> profileDate;
    std::optional<QString> software;
    QStringList devices;
    QMap<QString, QString> products; // product: status as written
    std::optional<bool> profileOutOfDate;
    std::optional<QMap<QString, QString>> nativeActivated;
    std::optional<QMap<QString, QString>> ownedDownloads;
    std::optional<QStringList> keep;
    QMap<QString, UADBundle> bundles; // by the plug-in's `file`

    bool hasProfile() const { return !products.isEmpty(); }
    // The plug-ins in use that may be moved away, in the rig's order.
    QList<RigPlugin> unlicensed(const RigInventory &in) const;

    template <class Members>
    static void members(Members &m)
    {
        m("profileDate", &UADState::profileDate);
        m("software", &UADState::software);
        m("devices", &UADState::devices);
        m("products", &UADState::products);
        m("profileOutOfDate", &UADState::profileOutOfDate);
        m("nativeActivated", &UADState::nativeActivated);
        m("ownedDownloads", &UADState::ownedDownloads);
        m("keep", &UADState::keep);
        m("bundles", &UADState::bundles);
    }
    bool operator==(const UADState &) const = default;
};
