#pragma once

#include "KestovanKit/Plugins/UADState.h"

// One installed plug-in.
struct RigPlugin {
    enum class Kind { Aax, Waves };
    friend constexpr std::array<const char *, 2> jsonNames(Kind) { return {"aax", "waves"}; }

    QString key; // its identity on every rig
    Kind kind = Kind::Aax;
    QString name;
    std::optional<QString> manufacturer;
    std::optional<QString> version;
    std::optional<QString> build;
    QString file; // below the plug-ins folder
    QStringList archs;
    bool unused = false;
    std::optional<QString> wavesFolder;
    std::optional<QStringList> otherVersions;
    std::optional<bool> inCache;
    std::optional<QStringList> ids;

    QString versionLabel() const; // "2.1.0 (1234)", "?" when nothing is known
    bool intelOnly() const;

    template <class Members>
    static void members(Members &m)
    {
        m("key", &RigPlugin::key);
        m("kind", &RigPlugin::kind);
        m("name", &RigPlugin::name);
        m("manufacturer", &RigPlugin::manufacturer);
        m("version", &RigPlugin::version);
        m("build", &RigPlugin::build);
        m("file", &RigPlugin::file);
        m("archs", &RigPlugin::archs);
        m("unused", &RigPlugin::unused);
        m("wavesFolder", &RigPlugin::wavesFolder);
        m("otherVersions", &RigPlugin::otherVersions);
        m("inCache", &RigPlugin::inCache);
        m("ids", &RigPlugin::ids);
    }
    bool operator==(const RigPlugin &) const = default;

    // What versions are compared by.
    const std::optional<QString> &versionOrBuild() const { return version ? version : build; }
};

// One studio Mac and its plug-ins.
struct RigInventory {
    static constexpr int currentFormat = 1;

    int format = currentFormat;
    QString id;
    QString name;
    QDateTime updated; // whole seconds
    std::optional<QString> proTools;
    QString macOS;
    std::optional<QString> model;
    bool appleSilicon = true;
    QList<RigPlugin> plugins;
    std::optional<UADState> uad;

    // Whether a stored rig can stay as it is: when it was read, and on which model, doesn't count.
    bool samePlugins(const RigInventory &other) const;
    // The first with that key.
    std::optional<RigPlugin> plugin(const QString &key) const;

    template <class Members>
    static void members(Members &m)
    {
        m("format", &RigInventory::format);
        m("id", &RigInventory::id);
        m("name", &RigInventory::name);
        m("updated", &RigInventory::updated);
        m("proTools", &RigInventory::proTools);
        m("macOS", &RigInventory::macOS);
        m("model", &RigInventory::model);
        m("appleSilicon", &RigInventory::appleSilicon);
        m("plugins", &RigInventory::plugins);
        m("uad", &RigInventory::uad);
    }
    bool operator==(const RigInventory &) const = default;
};
