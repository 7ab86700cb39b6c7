#pragma once

#include "KestovanKit/Plugins/RigSnapshot.h"
#include "KestovanKit/Preferences/Recall.h"
#include "KestovanKit/Preferences/SavedPreferences.h"
#include "KestovanKit/Profiles/FinderLayout.h"
#include "KestovanKit/Surfaces/EuControlSettings.h"
#include "KestovanKit/Surfaces/PortableLayout.h"

// One person's whole set-up. Absent and empty parts differ, in memory and in the file.
struct Profile : SavedPreferences {
    static constexpr int currentFormat = 1;
    static constexpr int versionsKept = 50;

    int format = currentFormat;
    QString name;
    QDateTime created; // whole seconds, as `updated`
    std::optional<QDateTime> updated;
    std::optional<QMap<QString, QString>> live;
    std::optional<QMap<QString, Recall>> recall; // by the setting's label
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
        SavedPreferences::members(m);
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
    // Also when read apart, which gives Finder windows and layouts other ids.
    bool isWrittenAs(const Profile &other) const;

    static Profile of(SavedPreferences preferences, const QString &name, const QDateTime &created);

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
