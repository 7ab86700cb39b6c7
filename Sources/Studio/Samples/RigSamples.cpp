/*
 * Describes three other Macs as JSON, one file for each in a shared folder. installRigs() gives
 * put() a rig's own properties and its plug-ins; put() turns these into objects through aax(),
 * appends those made by waves(), adds what all rigs have in common and names the file after the
 * rig's id. The form without a folder picks one in the documents folder and calls the other.
 */
#include "Studio/Samples/RigSamples.h"

#include <QJsonArray>
#include <QJsonDocument>
#include <QJsonObject>

namespace {

struct Maker {
    QString name, domain;
};
const Maker avid{"Avid", "com.avid"}, northlight{"Northlight Audio", "com.northlight"},
    fennel{"Fennel DSP", "com.fenneldsp"}, harbour{"Harbour Instruments", "se.harbour"},
    universal{"Universal Audio", "com.uaudio"}, brightwater{"Brightwater", "com.brightwater"};

struct Plugin {
    // A reference, so only makers that outlive the Plugin will do, such as the constants above.
    const Maker &maker;
    QString name, version;
    bool unused = false;
};

QJsonObject aax(const Plugin &plugin)
{
    // The key is built like the identifiers in PluginSamples.cpp: "UAD Plate Room" gives
    // "aax:com.uaudio.uadplateroom". It leaves out the version, so a plug-in has the same key on
    // each Mac and versions can be compared.
    QJsonObject json{
        {"key", "aax:" + plugin.maker.domain + u'.' + QString(plugin.name).remove(u' ').toLower()},
        {"kind", "aax"},
        {"name", plugin.name},
        {"manufacturer", plugin.maker.name},
        {"version", plugin.version},
        {"file", plugin.name + ".aaxplugin"},
        {"archs", QJsonArray{"x86_64", "arm64"}},
        {"unused", plugin.unused}};
    // A plug-in set aside has no "inCache" at all, rather than a false one.
    if (!plugin.unused) json["inCache"] = true;
    return json;
}

QJsonObject waves(const QString &name, const QString &version)
{
    return {{"key", "waves:" + name},
            {"kind", "waves"},
            {"name", name},
            {"manufacturer", "Waves"},
            {"version", version},
            {"file", name + ".bundle"},
            {"archs", QJsonArray{"x86_64", "arm64"}},
            {"unused", false},
            {"wavesFolder", "V14"}};
}

// The rig comes as a copy that is completed here. It must have an "id": two rigs with the same one
// would go to the same path.
void put(Studio &studio, const QString &folder, QJsonObject rig, const QList<Plugin> &plugins,
         const QJsonArray &others)
{
    QJsonArray all;
    for (const Plugin &plugin : plugins)
        all << aax(plugin);
    for (const QJsonValue &other : others)
        all << other;
    rig["format"] = 1;
    rig["appleSilicon"] = true;
    rig["plugins"] = all;
    studio.files.put(folder + "/Rigs.kestovan-rigs/rigs/" + rig["id"].toString() + ".json",
                     QJsonDocument(rig).toJson());
}

} // namespace

void installRigs(Studio &studio)
{
    installRigs(studio, studio.places.documents() + "/Kestovan");
}

void installRigs(Studio &studio, const QString &folder)
{
    // Reads the studio's clock once, when the lambda is made, so the three ages count from the
    // same moment. They are in hours: 26 * 24 is 26 days.
    const auto ago = [now = studio.clock.now()](int hours) {
        return now.addSecs(-3600 * hours).toString(Qt::ISODate);
    };
    // Against installUsed() and installUnused(), Northlight EQ 2 is newer here (2.5.0 to 2.4.1)
    // and Northlight Room older (3.0.2 to 3.1.0). Northlight Peak is set aside, Fennel Echo is in
    // use, and Brightwater Vocal exists only here.
    put(studio, folder,
        {{"id", "6C0B6E52-3D0B-4C55-9B0E-0F6C1C1B2A01"},
         {"name", "Studio B"},
         {"updated", ago(5)},
         {"proTools", "2024.10.1"},
         {"macOS", "14.7.4"},
         {"model", "Mac13,1"}},
        {{avid, "Channel Strip", "24.10.0"},
         {avid, "Time Adjuster", "24.10.0"},
         {avid, "Click II", "24.10.0"},
         {northlight, "Northlight EQ 2", "2.5.0"},
         {northlight, "Northlight EQ 10", "10.0.3"},
         {northlight, "Northlight Room", "3.0.2"},
         {northlight, "Northlight Peak", "1.9", true},
         {fennel, "Fennel Echo", "0.9.8"},
         {universal, "UAD Plate Room", "11.4.0"},
         {brightwater, "Brightwater Vocal", "4.2"}},
        {waves("AmberEQ", "14.12")});
    // The rig that is behind: Avid's plug-ins are at 23.12.0, and it has no Waves.
    put(studio, folder,
        {{"id", "A7E1F7D0-58B4-4E0C-8C39-5D9E6B7C4402"},
         {"name", "Edit Room"},
         {"updated", ago(26 * 24)},
         {"proTools", "2023.12.1"},
         {"macOS", "13.6.9"},
         {"model", "Mac14,12"}},
        {{avid, "Channel Strip", "23.12.0"},
         {avid, "Time Adjuster", "23.12.0"},
         {northlight, "Northlight EQ 2", "2.4.1"},
         {northlight, "Northlight EQ 10", "10.0.3"},
         {harbour, "Harbour Keys", "5.0.2"},
         {universal, "UAD Plate Room", "11.4.0"}},
        {});
    // What it has matches Studio B's versions, so two rigs agree on Northlight EQ 2 2.5.0 and
    // Northlight Room 3.0.2. Four of Studio B's plug-ins are missing.
    put(studio, folder,
        {{"id", "1F0D7A34-90C2-4E7B-A1D5-7E2B8C35D003"},
         {"name", "Mix Stage"},
         {"updated", ago(3 * 24)},
         {"proTools", "2024.10.2"},
         {"macOS", "15.3.1"},
         {"model", "Mac14,14"}},
        {{avid, "Channel Strip", "24.10.0"},
         {avid, "Time Adjuster", "24.10.0"},
         {northlight, "Northlight EQ 2", "2.5.0"},
         {northlight, "Northlight EQ 10", "10.0.3"},
         {northlight, "Northlight Room", "3.0.2"},
         {universal, "UAD Plate Room", "11.4.0"}},
        {waves("AmberEQ", "14.12")});
}
