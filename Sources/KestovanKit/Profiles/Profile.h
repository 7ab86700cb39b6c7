#pragma once

#include "KestovanKit/Plugins/RigSnapshot.h"
#include "KestovanKit/Preferences/Recall.h"
#include "KestovanKit/Profiles/FinderLayout.h"
#include "KestovanKit/Surfaces/EuControlSettings.h"
#include "KestovanKit/Surfaces/PortableLayout.h"

// One preference as a profile keeps it.
struct CapturedSetting {
    QStringList spans; // each span's bytes in lower-case hexadecimal
    std::optional<QString> value;
    std::optional<QMap<QString, int>> layouts; // the layout number of each block at capture
    std::optional<QMap<QString, int>> sizes;   // carried along as read

    template <class Members>
    static void members(Members &m)
    {
        m("spans", &CapturedSetting::spans);
        m("value", &CapturedSetting::value);
        m("layouts", &CapturedSetting::layouts);
        m("sizes", &CapturedSetting::sizes);
    }
    bool operator==(const CapturedSetting &) const = default;
};

// One person's whole set-up. Absent and empty parts differ, in memory and in the file.
struct Profile {
    static constexpr int currentFormat = 1;
    static constexpr int versionsKept = 50;

    int format = currentFormat;
    QString name;
    QDateTime created; // whole seconds, as `updated`
    int mapVersion = 0;
    std::optional<QString> proToolsVersion;
    QMap<QString, CapturedSetting> settings; // by the setting's label, as `files` and `recall`
    QMap<QString, QString> files;
    std::optional<QDateTime> updated;
    std::optional<QMap<QString, QString>> live;
    std::optional<QMap<QString, Recall>> recall;
    std::optional<FinderLayout> finder;
    std::optional<QList<PortableLayout>> s6Layouts;
    std::optional<QStringList> knobMaps;
    std::optional<EuControlSettings> eucon;
    std::optional<RigSnapshot> rig;
    std::optional<QString> integrity;
    std::optional<QStringList> versions;

    template <class Members>
    static void members(Members &m)
    {
        m("format", &Profile::format);
        m("name", &Profile::name);
        m("created", &Profile::created);
        m("mapVersion", &Profile::mapVersion);
        m("proToolsVersion", &Profile::proToolsVersion);
        m("settings", &Profile::settings);
        m("files", &Profile::files);
        m("updated", &Profile::updated);
        m("live", &Profile::live);
        m("recall", &Profile::recall);
        m("finder", &Profile::finder);
        m("s6Layouts", &Profile::s6Layouts);
        m("knobMaps", &Profile::knobMaps);
        m("eucon", &Profile::eucon);
        m("rig", &Profile::rig);
        m("integrity", &Profile::integrity);
        m("versions", &Profile::versions);
    }
    bool operator==(const Profile &) const = default;

    // Of the settings and files alone: whether they were edited outside the program.
    QString computedIntegrity() const;
    enum class Integrity { Unchecked, Ok, Changed };
    Integrity integrityState() const;
    // Of all that a person put into it: tells two states of a profile apart. Throws JsonError
    // when the profile holds a number that no file can.
    QString contentHash() const;

    // By the file's name alone.
    static bool isProfileFile(const QString &path);
    static QStringList readableExtensions(); // the current one first
    // Whether a key of `live` belongs to Pro Tools' Options menu, not to the Mac.
    static bool isLive(const QString &key) { return !key.startsWith(u"mac."); }
};
