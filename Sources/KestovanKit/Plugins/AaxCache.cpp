/*
 * Gets plug-ins out of two kinds of cache file. cacheLines splits a text file into keys and
 * values, from which four-character codes are joined into an id. variants scans a binary file for
 * records of fixed length and looks each record's id up in the types given to it, so ids from both
 * sides must be built alike.
 */
#include "KestovanKit/Plugins/AaxCache.h"

#include "KestovanKit/Base/Bytes.h"
#include "KestovanKit/Base/Readable.h"
#include "KestovanKit/Base/TextRules.h"
#include "KestovanKit/Preferences/StemFormat.h"

namespace {

constexpr qint64 largestFile = 64 << 20;
constexpr qsizetype recordLength = 1764;
constexpr QByteArrayView marker = "DPICPP";

QString reversed(QString code)
{
    // In four bytes, a character of two units stands alone.
    if (!(code.size() == 2 && code[0].isSurrogate())) std::reverse(code.begin(), code.end());
    return code;
}

// Some lines may be in UTF-8 and others in Latin-1.
QString decoded(const QByteArray &bytes)
{
    // The whole text is tried first; only if that fails is each line judged by itself, so one
    // Latin-1 line doesn't spoil the names in the others.
    if (const auto text = decodeUtf8(bytes)) return *text;
    QString text;
    for (const QByteArray &line : bytes.split('\n'))
        text += decodeUtf8(line).value_or(QString::fromLatin1(line)) + u'\n';
    return text;
}

bool printable(QByteArrayView bytes)
{
    return std::all_of(bytes.begin(), bytes.end(), [](char c) { return c >= 0x20 && c <= 0x7e; });
}

std::optional<PluginCatalog::Variant> variantOf(const QByteArrayView record,
                                                const QMap<QString, QString> &types)
{
    const QString insert = "3", audioSuite = "1";
    const Bytes bytes(record);
    // The fixed offsets need no check of their own, because variants passes only full records. The
    // name starts at 13 and may have 31 bytes, so it ends at 44 at the latest, where the id
    // begins.
    const int nameLength = *bytes.u8(12);
    const QByteArrayView id = record.sliced(44, 12);
    if (nameLength < 1 || nameLength > 31 || !printable(id)) return {};

    PluginCatalog::Variant variant{QString::fromUtf8(record.sliced(13, nameLength)),
                                   QString::fromLatin1(id),
                                   false,
                                   *bytes.u32le(262),
                                   *bytes.u32le(266),
                                   *bytes.u32le(438)};
    // An id that the text files don't list counts as an insert.
    const QString type = types.value(variant.id, insert);
    variant.isAudioSuite = type == audioSuite;
    if (variant.isAudioSuite) return variant;
    const auto &widths = StemFormat::table();
    const bool known = widths.contains(variant.inStem) && widths.contains(variant.outStem);
    // An insert must also have two known stem formats and the same id again at 250; AudioSuite has
    // returned before these tests.
    return known && record.sliced(250, 12) == id && type == insert ? std::optional(variant)
                                                                   : std::nullopt;
}

} // namespace

bool PluginCatalog::cacheLines(const FileOps &files, const QString &path, const TakeLine &take)
{
    const auto bytes = Readable::file(files, path, largestFile);
    if (!bytes) return false;
    const QString text = decoded(*bytes);
    for (const QStringView whole : QStringView(text).tokenize(u'\n')) {
        const QStringView line = trimBlanks(whole);
        // Only the first colon divides, so "name: EQ: Mono" gives "EQ: Mono". Both views point
        // into the local text, so `take` must copy what it wants to keep.
        if (const qsizetype colon = line.indexOf(u':'); colon >= 0)
            take(line.first(colon), trimBlanks(line.sliced(colon + 1)));
    }
    return true;
}

std::optional<QString> PluginCatalog::fourCharacterCode(QStringView value)
{
    const qsizetype end = value.indexOf(u" (");
    const QStringView code = end < 0 ? value : value.first(end);
    // Counted in UTF-8 bytes, not characters: "éab" passes with three characters.
    return code.toUtf8().size() == 4 ? std::optional(code.toString()) : std::nullopt;
}

QString PluginCatalog::pluginId(const QString &maker, const QString &product, const QString &plugin)
{
    // Each code is turned by itself and their order stays: ABCD, EFGH and IJKL give DCBAHGFELKJI.
    return reversed(maker) + reversed(product) + reversed(plugin);
}

QList<PluginCatalog::Variant> PluginCatalog::variants(const QByteArray &records,
                                                      const QMap<QString, QString> &types)
{
    QList<Variant> found;
    // After a marker at 100 the search goes on at 1864, so the same bytes inside a record don't
    // start another. A shorter rest at the end is left out.
    for (qsizetype at = records.indexOf(marker); at >= 0 && records.size() - at >= recordLength;
         at = records.indexOf(marker, at + recordLength))
        if (const auto variant = variantOf(QByteArrayView(records).sliced(at, recordLength), types))
            found << *variant;
    return found;
}
