/*
 * Translates between the hexadecimal span texts of a setting and what people read: names, numbers,
 * plug-ins and presets. The helpers at the top decode and encode bytes, and give nothing for input
 * they can't read or numbers that don't fit; the methods pass that on as an empty optional.
 * number() and numberHex() are each other's reverse and must agree on format and scale. The
 * methods for favourites share entriesOf(), so they accept the same lists.
 */
#include "KestovanKit/Preferences/Setting.h"

#include "KestovanKit/Base/TextRules.h"
#include "KestovanKit/Preferences/StemFormat.h"

#include <bit>

namespace {

constexpr double slack = 0.000000001; // limits are met in spite of rounding

// Reads four little-endian bytes as a float. As decibels, a stored 1.0 gives 0 and 0.5 about
// -6.02; zero and below give minus infinity, as they have no logarithm.
std::optional<double> floatNumber(const QByteArray &bytes, bool decibels)
{
    const auto bits = bytes.size() == 4 ? Bytes(bytes).u32le(0) : std::nullopt;
    if (!bits) return {};
    const double value = std::bit_cast<float>(*bits);
    if (std::isnan(value)) return {};
    if (!decibels) return value;
    return value > 0 ? 20 * std::log10(value) : -std::numeric_limits<double>::infinity();
}

std::optional<double> wholeNumber(const QByteArray &bytes)
{
    if (bytes.isEmpty() || bytes.size() > 8) return {};
    // Starts with the sign's bits, so that short negative numbers stay negative: the bytes fe ff
    // give -2, where a start at 0 would give 65534.
    quint64 value = qint8(bytes.back()) < 0 ? ~quint64(0) : 0;
    // The lowest byte comes first in the file, so the loop runs from the last byte down.
    for (qsizetype i = bytes.size(); i-- > 0;)
        value = value << 8 | quint8(bytes[i]);
    return double(qint64(value));
}

std::optional<QByteArray> floatBytes(double number, int length)
{
    const float value = float(number);
    // Tested after the narrowing, since a number that fits a double can be too large for a float.
    if (length != 4 || !std::isfinite(value)) return {};
    return u32leBytes(std::bit_cast<quint32>(value));
}

std::optional<QByteArray> wholeBytes(double number, int length)
{
    const double rounded = std::round(number);
    if (length < 1 || length > 8) return {};
    // For one byte the end is 128, so -128 to 127 fit. 127.4 rounds to 127 and passes, 127.5
    // rounds to 128 and doesn't.
    const double end = std::ldexp(1, 8 * length - 1);
    // Written as a negation so that NaN, which fails both comparisons, is refused as well. The
    // cast below is undefined for numbers out of range, so this has to come first.
    if (!(rounded >= -end && rounded < end)) return {};
    const auto value = quint64(qint64(rounded));
    QByteArray bytes(length, 0);
    for (int i = 0; i < length; ++i)
        bytes[i] = char(value >> 8 * i);
    return bytes;
}

std::optional<PluginEntry::Found> singleEntry(const QString &hex)
{
    const auto bytes = bytesFromHex(hex);
    const auto found = bytes ? PluginEntry::read(*bytes, 0) : std::nullopt;
    // The entry must fill the bytes exactly. It may still hold no plug-in, which is an empty slot
    // and not an error.
    return found && found->size == bytes->size() ? found : std::nullopt;
}

// A favourite together with its own bytes, so that lists can be compared and joined again without
// encoding a plug-in.
struct Entry {
    FavoritePlugin plugin;
    QString hex;
};

// The list begins with its count; nothing may follow the last entry.
std::optional<QList<Entry>> entriesOf(const QString &hex)
{
    const auto bytes = bytesFromHex(hex);
    const auto count = bytes ? Bytes(*bytes).u32le(0) : std::nullopt;
    if (!count) return {};
    QList<Entry> entries;
    qint64 at = 4;
    for (quint32 i = 0; i < *count; ++i) {
        const auto found = PluginEntry::read(*bytes, at);
        // An empty slot, though valid for a single plug-in, makes a list unreadable. A count that
        // is too high ends here too, once no further entry can be read.
        if (!found || !found->plugin) return {};
        entries << Entry{*found->plugin, hexText(QByteArrayView(*bytes).sliced(at, found->size))};
        at += found->size;
    }
    return at == bytes->size() ? std::optional(entries) : std::nullopt;
}

QString formatText(const FavoritePlugin &plugin)
{
    const auto &formats = StemFormat::table();
    // Both stems must be in the table. Equal names are written once, different ones as "in/out";
    // otherwise the width decides, and widths other than 1 and 2 add no text.
    if (plugin.inStem && plugin.outStem && formats.contains(*plugin.inStem) &&
        formats.contains(*plugin.outStem)) {
        const QString in = formats[*plugin.inStem].name, out = formats[*plugin.outStem].name;
        return " (" + (in == out ? in : in + u'/' + out) + ")";
    }
    if (plugin.width == 1) return " (mono)";
    return plugin.width == 2 ? QStringLiteral(" (stereo)") : QString();
}

} // namespace

bool Setting::isKnown(const QStringList &value) const
{
    if (control == Control::Plugin) return value.size() == 1 && singleEntry(value.first());
    if (control == Control::PluginList) return value.size() == 1 && entriesOf(value.first());
    // Without named values there is nothing to compare with, so whatever the spans hold is
    // accepted.
    if (values.isEmpty()) return true;
    if (value.size() != spans.size()) return false;
    // Each span is compared on its own. With the named values (00, 01) and (01, 00), the mixture
    // (00, 00) is known too, although valueName() finds no name for it.
    for (qsizetype i = 0; i < value.size(); ++i)
        if (std::none_of(values.begin(), values.end(),
                         [&](const QStringList &named) { return named.value(i) == value[i]; }))
            return false;
    return true;
}

std::optional<QString> Setting::describe(const QStringList &value) const
{
    const QString first = value.value(0);
    if (control == Control::Plugin) return pluginName(first);
    if (control == Control::WorkspacePresets) return workspacePresets(first);
    if (control != Control::PluginList) return valueName(value);
    const auto plugins = favorites(first);
    if (!plugins) return {};
    // No names are passed along, so a plug-in whose entry lacks one is described by its
    // manufacturer and ID.
    return describe(*plugins, {}, PluginEntry::extraManufacturers());
}

std::optional<QString> Setting::valueName(const QStringList &value) const
{
    for (auto it = values.begin(); it != values.end(); ++it)
        if (*it == value) return it.key();
    return {};
}

std::optional<double> Setting::number(const QString &hex) const
{
    const auto bytes = bytesFromHex(hex);
    if (!bytes) return {};
    if (format == NumberFormat::Float || format == NumberFormat::LinearDecibels)
        return floatNumber(*bytes, format == NumberFormat::LinearDecibels);
    const auto whole = wholeNumber(*bytes);
    // A stored 5 with a scale of 0.5 reads as 2.5; numberHex() divides by the same scale.
    return whole ? std::optional(*whole * scale.value_or(1)) : std::nullopt;
}

std::optional<QStringList> Setting::numberHex(double number) const
{
    if (control != Control::Number || spans.isEmpty() || !minValue || !maxValue) return {};
    // The negation refuses NaN too.
    if (!(number >= *minValue - slack && number <= *maxValue + slack)) return {};
    QStringList value;
    // Each span gets the same number, encoded in its own length. One that can't hold it makes the
    // whole result empty.
    for (const SpanRef &span : spans) {
        std::optional<QByteArray> bytes;
        // In linear decibels, 0 is stored as 1.0 and -20 as 0.1. Where the minimum means minus
        // infinity, it is stored as 0, which number() reads back as minus infinity.
        if (format == NumberFormat::Float)
            bytes = floatBytes(number, span.length);
        else if (format == NumberFormat::LinearDecibels)
            bytes = floatBytes(
                minIsMinusInfinity && number <= *minValue + slack ? 0 : std::pow(10, number / 20),
                span.length);
        else
            bytes = wholeBytes(number / scale.value_or(1), span.length);
        if (!bytes) return {};
        value << hexText(*bytes);
    }
    return value;
}

bool Setting::isWithinLimits(const QStringList &value) const
{
    if (control != Control::Number && control != Control::Numbers) return true;
    // Wider than slack, because 0.1 comes back from a float as about 0.1000000015, which is
    // already more than slack away.
    constexpr double rounding = 0.0001; // as a stored float has it
    const auto fits = [this](const QString &hex) {
        const auto held = number(hex);
        if (!held) return false;
        // Minus infinity lies below any finite minimum, so it has to pass before the limits are
        // compared.
        if (minIsMinusInfinity && std::isinf(*held) && *held < 0) return true;
        return (!minValue || *held >= *minValue - rounding) &&
               (!maxValue || *held <= *maxValue + rounding);
    };
    return std::all_of(value.begin(), value.end(), fits);
}

std::optional<QString> Setting::pluginId(const QString &hex)
{
    // Gives nothing for an empty slot as well as for unreadable bytes; pluginName() tells the two
    // apart.
    const auto entry = singleEntry(hex);
    return entry && entry->plugin ? std::optional(entry->plugin->id) : std::nullopt;
}

std::optional<QString> Setting::pluginName(const QString &hex)
{
    const auto entry = singleEntry(hex);
    if (!entry) return {};
    return entry->plugin ? entry->plugin->name : QStringLiteral("None");
}

std::optional<QList<FavoritePlugin>> Setting::favorites(const QString &hex)
{
    const auto entries = entriesOf(hex);
    if (!entries) return {};
    QList<FavoritePlugin> plugins;
    for (const Entry &entry : *entries)
        plugins << entry.plugin;
    return plugins;
}

std::optional<QStringList> Setting::favoriteEntries(const QString &hex)
{
    const auto entries = entriesOf(hex);
    if (!entries) return {};
    QStringList texts;
    for (const Entry &entry : *entries)
        texts << entry.hex;
    return texts;
}

QString Setting::favoritesHex(const QStringList &entries)
{
    // The reverse of favoriteEntries(): two entries give "02000000" and then their texts. The
    // entries are joined unchecked, so each must be the hexadecimal text of one whole entry.
    return hexText(u32leBytes(quint32(entries.size()))) + entries.join(QString());
}

bool Setting::sameFavorites(const QString &a, const QString &b)
{
    auto left = favoriteEntries(a), right = favoriteEntries(b);
    // Lists that can't be taken apart are the same only if their texts are.
    if (!left || !right) return a == b;
    // Sorting makes the order irrelevant but keeps duplicates, so a favourite listed twice differs
    // from one listed once.
    left->sort();
    right->sort();
    return left == right;
}

QString Setting::describe(const QList<FavoritePlugin> &plugins, const QMap<QString, QString> &names,
                          const QMap<QString, QString> &manufacturers)
{
    if (plugins.isEmpty()) return QStringLiteral("None");
    QStringList texts;
    for (const FavoritePlugin &plugin : plugins) {
        // The first four characters of the ID are the key to the manufacturer.
        const QString maker = manufacturers.value(plugin.id.left(4));
        const QString unnamed =
            maker.isEmpty() ? "ID " + plugin.id : maker + " plug-in (ID " + plugin.id + ")";
        // The name in the entry goes first, then the one from names, then the text with the ID.
        texts << plugin.name.value_or(names.value(plugin.id, unnamed)) + formatText(plugin);
    }
    return texts.join(", ");
}

// A count, then each preset's name and its contents, both after their length.
std::optional<QString> Setting::workspacePresets(const QString &hex)
{
    const auto held = bytesFromHex(hex);
    // Unreadable hexadecimal becomes an empty view, so the missing count below covers that case
    // too.
    const Bytes bytes(held ? QByteArrayView(*held) : QByteArrayView());
    const auto count = bytes.u32le(0);
    if (!count) return {};
    QStringList names;
    qint64 at = 4;
    // Reads one part and moves past it; a part that is cut short leaves the place as it was. The
    // name "Mix" takes 4 + 3 bytes, so the place goes from 4 to 11.
    const auto next = [&]() -> std::optional<QByteArray> {
        const auto length = bytes.u32le(at);
        const auto part = length ? bytes.slice(at + 4, *length) : std::nullopt;
        if (!part) return {};
        at += 4 + qint64(*length);
        return part->toByteArray();
    };
    for (quint32 i = 0; i < *count; ++i) {
        const auto nameBytes = next();
        const auto name = nameBytes ? decodeUtf8(*nameBytes) : std::nullopt;
        // The second next() steps over the preset's contents, which must be there although they
        // aren't shown.
        if (!name || !next()) return {};
        names << *name;
    }
    if (at != bytes.size()) return {};
    return names.isEmpty() ? QStringLiteral("None") : names.join(", ");
}
