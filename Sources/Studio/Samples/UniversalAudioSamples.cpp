/*
 * Writes a sample catalogue, log and system profile of Universal Audio plug-ins to a studio's
 * disk. The functions that make text only return bytes; putCatalog and installUniversalAudio put
 * them into files. One Product feeds both a manifest of its own and a line of the common list. In
 * the installed set, the products with a plug-in id appear in the log's commands, and the others
 * in the system profile.
 */
#include "Studio/Samples/UniversalAudioSamples.h"

#include <QJsonDocument>
#include <QJsonObject>

using namespace UniversalAudioSamples;

static const QString support = "/Library/Application Support/Universal Audio/";

QByteArray UniversalAudioSamples::manifest(const Product &product)
{
    QJsonObject json{{"name", product.bundle}, {"version", "11.4.0"}, {"vstID", product.vstIds}};
    // This key and the next are left out when unset, whereas pluginList keeps its renderid
    // attribute and leaves it empty.
    if (!product.pluginId.isEmpty()) json["plugin_id"] = product.pluginId;
    if (product.renderId) json["renderID"] = product.renderId;
    return QJsonDocument(json).toJson();
}

QByteArray UniversalAudioSamples::pluginList(const QList<Product> &products)
{
    QString xml = "<?xml version=\"1.0\" encoding=\"UTF-8\"?>\n<plugins>\n";
    // Ids count from 1. The one arg() call fills all four places in a single pass, so a "%2"
    // within a title would stay as it is. Only the title is escaped, so vstIds must hold no
    // characters special to XML.
    for (qsizetype i = 0; i < products.size(); ++i)
        xml +=
            QString("  <plugin id=\"%1\" title=\"%2\" vstids=\"%3\" renderid=\"%4\"/>\n")
                .arg(QString::number(i + 1), products[i].title.toHtmlEscaped(), products[i].vstIds,
                     products[i].renderId ? QString::number(products[i].renderId) : QString());
    return (xml + "</plugins>\n").toUtf8();
}

void UniversalAudioSamples::putCatalog(const StudioFiles &files, const QList<Product> &products)
{
    // The folder comes from `bundle`, not from `title`, so two products with one bundle name would
    // share a path.
    for (const Product &product : products)
        files.put(support + "Manifest/" + product.bundle + "/manifest.json", manifest(product));
    files.put(support + "UA.xml", pluginList(products));
}

QByteArray UniversalAudioSamples::connectLog(const QList<Command> &commands)
{
    QString log = "2025-03-01 09:00:00.000 [info] UA Connect 1.8.2 started\r\n";
    // All commands carry the same time, so only their order in the list tells which came last.
    for (const Command &command : commands)
        log += QString("2025-03-01 09:00:05.120 [info] execute command: %1/%2, software: %3, "
                       "client: %4\r\n")
                   .arg(command.pluginId, command.word, command.software, command.client);
    return log.toUtf8();
}

QByteArray
UniversalAudioSamples::systemProfile(const QString &date,
                                     const QList<QPair<QString, QString>> &authorizations)
{
    const QString rule(40, u'-');
    QStringList lines{"UAD System Profile",
                      rule,
                      "Date: " + date,
                      "UAD Software Release Version: 11.4.0",
                      "Device Type: UAD-2 Satellite Thunderbolt OCTO",
                      "Device Type: Apollo x8",
                      rule,
                      "UAD-2 Plug-in Authorizations"};
    for (const auto &[product, status] : authorizations)
        lines << "  " + product + ": " + status;
    // The empty last line makes join() end the text with a line break.
    lines << rule << "Host: Mac14,13"
          << "";
    return lines.join("\r\n").toUtf8();
}

void installUniversalAudio(Studio &studio)
{
    putCatalog(
        studio.files,
        {{"UAD Plate Room", "UAD Plate Room", {}, "50524D31,50524D32", 311},
         {"UAD Tape Deck", "UAD Tape Deck", {}, "54504431", 312},
         {"UAD Opto Leveler", "UAD Opto Leveler", {}, "4F504C31", 313},
         {"UAD Opto Leveler Native", "Opto Leveler", "uaudio_opto_leveler", "4F504E31", 413},
         {"UAD Velvet Strings", "Velvet Strings", "uaudio_velvet_strings", "56535431", 414}});
    const QString library = studio.places.library();
    // Order matters here: the last command for Opto Leveler is "activate", and for Velvet Strings
    // it is "deactivate". Where the fourth field is left out, the client is "UAConnect".
    studio.files.put(
        library + "/Logs/Universal Audio/UA Connect.log",
        connectLog({{"uaudio_opto_leveler", "download", "Opto Leveler", "CloudUserPlugins"},
                    {"uaudio_opto_leveler", "activate", "Opto Leveler"},
                    {"uaudio_velvet_strings", "activate", "Velvet Strings"},
                    {"uaudio_velvet_strings", "deactivate", "Velvet Strings"}}));
    studio.files.put(library + "/Preferences/Universal Audio/.uadauth/.3f9a.auth.1741600000", "");
    studio.files.put(
        studio.places.downloads() + "/UADSystemProfile.txt",
        systemProfile("12 Mar 2025 9:12:05AM", {{"UAD Plate Room", "Authorized for all devices"},
                                                {"UAD Tape Deck", "Demo not started"},
                                                {"UAD Opto Leveler", "Demo expired"}}));
}
