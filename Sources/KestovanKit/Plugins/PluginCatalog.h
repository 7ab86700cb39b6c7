#pragma once

#include "KestovanKit/Plugins/PluginInventory.h"
#include "KestovanKit/Preferences/PluginEntry.h"

// The plug-ins that Pro Tools itself knows on this Mac. A plug-in's id is twelve characters:
// maker, product and plug-in, four each.
namespace PluginCatalog {

// One form in which Pro Tools offers a plug-in.
struct Variant {
    QString name;
    QString id;
    bool isAudioSuite = false;
    qint64 inStem = 0; // codes of StemFormat
    qint64 outStem = 0;
    quint32 category = 0; // bits of PluginCategory

    QStringList categoryNames() const;
    QString widthLabel() const; // "stereo", "mono/stereo"
    // As Pro Tools' preferences hold it, in hexadecimal text.
    std::optional<QString> entryHex() const;
    bool operator==(const Variant &) const = default;
};

struct Catalog {
    QMap<QString, QString> names; // by id
    // By the first four characters of ids.
    QMap<QString, QString> manufacturers = PluginEntry::extraManufacturers();
    QList<Variant> variants;

    QList<Variant> insertVariants() const;
    QList<Variant> audioSuiteVariants() const;
    bool operator==(const Catalog &) const = default;
};

// Never fails; any thread. Leaves out what Pro Tools remembers of bundles that are gone from
// `paths.plugIns`.
Catalog load(const FileOps &files, const PluginInventory::Paths &paths);

// One AudioSuite variant for each name: stereo, else mono, else the first.
QList<Variant> preferredAudioSuite(const QList<Variant> &variants);

} // namespace PluginCatalog
