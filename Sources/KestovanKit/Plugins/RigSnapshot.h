/*
 * Describes what a profile remembers of its rig: enough to name the plug-ins and compare their
 * versions, without the details that matter only on the rig itself. It is built from a
 * RigInventory and can be turned back into one, with gaps.
 */
#pragma once

#include "KestovanKit/Plugins/RigInventory.h"

// The plug-ins of the rig that a profile was saved on.
struct RigSnapshot {
    struct Plugin {
        QString key;
        RigPlugin::Kind kind = RigPlugin::Kind::Aax;
        QString name;
        std::optional<QString> manufacturer;
        // The build stands here when the plug-in had no version.
        std::optional<QString> version;
        QString file;
        bool unused = false;

        template <class Members>
        static void members(Members &m)
        {
            m("key", &Plugin::key);
            m("kind", &Plugin::kind);
            m("name", &Plugin::name);
            m("manufacturer", &Plugin::manufacturer);
            m("version", &Plugin::version);
            m("file", &Plugin::file);
            m.whenSet("unused", &Plugin::unused);
        }
        bool operator==(const Plugin &) const = default;
    };

    QString id;
    QString name;
    QDateTime saved; // whole seconds
    std::optional<QString> proTools;
    QString macOS;
    bool appleSilicon = true;
    QList<Plugin> plugins;

    // These names are the stored form, so renaming one changes what older profiles are read as.
    template <class Members>
    static void members(Members &m)
    {
        m("id", &RigSnapshot::id);
        m("name", &RigSnapshot::name);
        m("saved", &RigSnapshot::saved);
        m("proTools", &RigSnapshot::proTools);
        m("macOS", &RigSnapshot::macOS);
        m("appleSilicon", &RigSnapshot::appleSilicon);
        m("plugins", &RigSnapshot::plugins);
    }
    // `saved` counts too: two snapshots of an unchanged rig taken at different seconds aren't
    // equal.
    bool operator==(const RigSnapshot &) const = default;

    // Must be declared, since the constructor below would otherwise leave the type without a
    // default one.
    RigSnapshot() = default;
    RigSnapshot(const RigInventory &rig, const QDateTime &saved);
    // As a rig to show beside others; what a snapshot doesn't keep is absent.
    RigInventory inventory() const;
};
