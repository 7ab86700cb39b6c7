/*
 * Joins two sources into one lookup from products to bundle file names. `load` first reads the
 * manifests, which say which bundles have which VST and render ids, and then goes through the
 * products of UA.xml, which refer to those ids. The manifests must come first, since a product's
 * bundles are looked up in them. `bundlesOf` later answers from the finished maps without touching
 * the disk.
 */
#include "KestovanKit/Plugins/UADCatalog.h"

#include "KestovanKit/Base/Json.h"
#include "KestovanKit/Base/Readable.h"
#include "KestovanKit/Base/TextRules.h"

#include <QJsonArray>
#include <QJsonObject>

static constexpr qint64 largestFile = 16 << 20;

using Names = UADCatalog::Names;

namespace {

// The bundles of all manifests by what a product of UA.xml refers to.
struct Manifests {
    QHash<QString, Names> byVstId, byRenderId;
};

std::optional<QString> textOf(const QJsonValue &value)
{
    return value.isString() ? std::optional(textKey(value.toString())) : std::nullopt;
}

// Takes `vstID` and `vstids`, each as a text with commas, and `vstids` as an array too. An array
// with anything but texts in it is left out as a whole, while the ids from the texts stay.
Names vstIds(const QJsonObject &manifest)
{
    Names ids = UADCatalog::splitIds(textOf(manifest["vstID"]).value_or(QString()));
    ids.unite(UADCatalog::splitIds(textOf(manifest["vstids"]).value_or(QString())));
    Names listed;
    for (const QJsonValue &id : manifest["vstids"].toArray()) {
        if (!id.isString()) return ids;
        listed << textKey(id.toString());
    }
    return ids.unite(listed);
}

std::optional<QString> renderId(const QJsonValue &value)
{
    const qint64 whole = value.toInteger();
    // 42 and 42.0 both give "42"; 42.5 gives nothing. Without `isDouble` a text would pass as 0,
    // because both conversions give 0 for it.
    if (value.isDouble() && double(whole) == value.toDouble()) return QString::number(whole);
    return textOf(value);
}

std::optional<QJsonObject> readManifest(const FileOps &files, const QString &path)
{
    try {
        const QJsonValue json = parseJson(files.read(path, largestFile));
        return json.isObject() ? std::optional(json.toObject()) : std::nullopt;
    } catch (const Failure &) {
        // One broken manifest costs only its own bundles: the caller goes on with the next.
        return {};
    }
}

// Fills two things in one pass: the returned maps by id, which `load` needs just for matching, and
// the catalog's own `productIds` and `bundles`.
Manifests readManifests(const FileOps &files, const QString &folder, UADCatalog &catalog)
{
    Manifests all;
    for (const QString &entry : Readable::names(files, folder)) {
        const auto manifest = readManifest(files, folder + u'/' + entry + "/manifest.json");
        if (!manifest) continue;
        const auto pluginId = textOf((*manifest)["plugin_id"]);
        // A bundle may be named after the product or after its identifier, so both names are
        // noted. Without a `name` the manifest's folder stands in.
        Names bundles{textOf((*manifest)["name"]).value_or(textKey(entry)) + ".aaxplugin"};
        if (pluginId) {
            bundles << *pluginId + ".aaxplugin";
            catalog.productIds[*pluginId].unite(bundles);
        }
        catalog.bundles.unite(bundles);
        for (const QString &id : vstIds(*manifest))
            all.byVstId[id].unite(bundles);
        if (const auto render = renderId((*manifest)["renderID"]))
            all.byRenderId[*render].unite(bundles);
    }
    return all;
}

} // namespace

UADCatalog UADCatalog::load(const FileOps &files, const QString &from)
{
    UADCatalog catalog;
    const Manifests manifests = readManifests(files, from + "/Manifest", catalog);
    const auto list = Readable::file(files, from + "/UA.xml", largestFile);
    // The whole text goes through `textKey` before it is taken apart, so that ids and titles
    // compare equal to the keys made from the manifests.
    for (const QString &line :
         splitLines(textKey(decodeUtf8(list.value_or(QByteArray())).value_or(QString())))) {
        if (!line.contains(u"<plugin id=")) continue;
        const auto product = attributes(line);
        Names found;
        for (const QString &id : splitIds(product["vstids"]))
            found.unite(manifests.byVstId.value(id));
        if (!product["renderid"].isEmpty())
            found.unite(manifests.byRenderId.value(product["renderid"]));
        // Products of the same title add up. One without a known bundle gets no entry.
        if (!product["title"].isEmpty() && !found.isEmpty())
            catalog.products[product["title"]].unite(found);
    }
    return catalog;
}

Names UADCatalog::bundlesOf(const QString &productId, const QString &software) const
{
    // The identifier and the software's title are looked up independently and their bundles
    // united; one that is unknown adds nothing.
    const QString title = textKey(software), prefixed = "UAD " + title;
    Names found = productIds.value(textKey(productId));
    return found.unite(products.value(products.contains(prefixed) ? prefixed : title));
}

bool UADCatalog::isNative(const QString &file)
{
    return lastComponent(file).startsWith(u"uaudio_");
}

Names UADCatalog::splitIds(const QString &text)
{
    Names ids;
    for (const QString &piece : text.split(u','))
        ids << trimBlanks(piece);
    // "a,,b" gives a and b. An empty id would tie together all manifests and products that have
    // none.
    ids.remove({});
    return ids;
}

QMap<QString, QString> UADCatalog::attributes(const QString &line)
{
    static const QRegularExpression attribute = unicodePattern("(\\w+)=\"([^\"]*)\"");
    QMap<QString, QString> found;
    // Only values in double quotes are found; of two attributes with one name the later wins.
    for (auto match = attribute.globalMatch(line); match.hasNext();) {
        const auto one = match.next();
        QString value = one.captured(2);
        // "&" comes last, so that "&amp;lt;" stays the text "&lt;".
        value.replace("&quot;", "\"")
            .replace("&apos;", "'")
            .replace("&lt;", "<")
            .replace("&gt;", ">");
        found.insert(one.captured(1), value.replace("&amp;", "&"));
    }
    return found;
}
