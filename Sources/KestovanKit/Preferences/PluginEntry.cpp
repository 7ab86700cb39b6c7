/*
 * Turns a plug-in into the bytes of a preference's slot and back. The two writers share one helper
 * for the kind and the id, and give nothing when a check fails. The reader takes the same layout
 * apart by offsets from the entry's start, and reports how many bytes the entry fills, which is
 * the step to whatever follows it.
 */
#include "KestovanKit/Preferences/PluginEntry.h"

#include "KestovanKit/Base/TextRules.h"
#include "KestovanKit/Preferences/StemFormat.h"

namespace {

enum Kind : quint8 { None, Insert, AudioSuite };
constexpr qint64 idSize = 12;

// The size is measured in UTF-8 bytes, not characters: twelve characters with a two-byte letter
// among them make 13 and are refused.
std::optional<QByteArray> head(Kind kind, const QString &id)
{
    const QByteArray bytes = id.toUtf8();
    if (bytes.size() != idSize) return {};
    return char(kind) + bytes;
}

// Writing an insert needs a known format, so nothing here stops it. Reading only leaves the width
// empty and keeps the raw stem number.
std::optional<int> channels(qint64 stem)
{
    const auto format = StemFormat::table().constFind(stem);
    return format == StemFormat::table().constEnd() ? std::nullopt
                                                    : std::optional(format->channels);
}

} // namespace

std::optional<QString> PluginEntry::insert(const QString &name, const QString &id, qint64 inStem,
                                           qint64 outStem)
{
    const auto start = head(Insert, id);
    if (!start || !channels(inStem) || !channels(outStem)) return {};
    const QByteArray text = name.toUtf8();
    // The length counts the name's UTF-8 bytes, so it is taken from `text` and not from `name`.
    return hexText(*start + u32leBytes(quint32(inStem)) + u32leBytes(quint32(outStem)) +
                   u32leBytes(quint32(text.size())) + text);
}

std::optional<QString> PluginEntry::audioSuite(const QString &id)
{
    const auto start = head(AudioSuite, id);
    if (!start) return {};
    return hexText(*start + u32leBytes(quint32(StemFormat::any)));
}

std::optional<PluginEntry::Found> PluginEntry::read(QByteArrayView held, qint64 at)
{
    const Bytes bytes(held);
    const auto kind = bytes.u8(at);
    // Has to come before the id is read: an empty slot at the very end has no twelve bytes after
    // it.
    if (kind == None) return Found{{}, 1};
    const auto idBytes = bytes.slice(at + 1, idSize);
    const auto id = idBytes ? decodeUtf8(idBytes->toByteArray()) : std::nullopt;
    const auto stem = bytes.u32le(at + 13);
    if (!id || !stem) return {};
    // 17 is the kind, the id and one stem: 1 + 12 + 4.
    if (kind == AudioSuite) return Found{FavoritePlugin{{}, *id, channels(*stem), {}, {}}, 17};
    if (kind != Insert) return {};

    const auto outStem = bytes.u32le(at + 17), length = bytes.u32le(at + 21);
    const auto nameBytes = length ? bytes.slice(at + 25, *length) : std::nullopt;
    const auto name = nameBytes ? decodeUtf8(nameBytes->toByteArray()) : std::nullopt;
    if (!name) return {};
    // Two stems and the length make the fixed part 1 + 12 + 4 + 4 + 4 = 25, so a name of 5 bytes
    // gives an entry of 30.
    return Found{FavoritePlugin{*name, *id, channels(*stem), *stem, *outStem}, 25 + *length};
}

const QMap<QString, QString> &PluginEntry::extraManufacturers()
{
    static const QMap<QString, QString> makers{{"VWsk", "Waves"}};
    return makers;
}
