/*
 * Reads a binary property list into a Value, or gives nothing if any part of it can't be read. The
 * trailer at the end names the root object; object() finds an object's place in the table, reads
 * its marker byte and passes it on to scalar(), text(), list() or dictionary(). The last two come
 * back to object() through item() for each member, one level deeper. Every read of the bytes goes
 * through slice(), which checks the bounds.
 */
#include "Mac/BinaryPlist.h"

#include <QHash>
#include <QStringDecoder>
#include <bit>
#include <cmath>

namespace {

// Header, objects, a table of their places, and a trailer that tells where all that is. Lists and
// dictionaries hold the numbers of other objects. The most significant byte comes first.
class Reader {
public:
    Reader(const QByteArray &bytes, int deepest)
        : m_bytes(bytes), m_deepest(deepest), m_usesLeft(bytes.size())
    {
    }

    std::optional<Value> read()
    {
        constexpr quint64 trailer = 32;
        const quint64 at = m_bytes.size() - trailer;
        // Has to come before the reads below, which rely on the whole trailer being there and so
        // use their results unchecked.
        if (quint64(m_bytes.size()) < trailer) return {};
        m_placeSize = *number(at + 6, 1);
        m_referenceSize = *number(at + 7, 1);
        m_count = *number(at + 8, 8);
        m_table = *number(at + 24, 8);
        return object(*number(at + 16, 8), 0);
    }

private:
    enum Kind { Simple, Whole, Real, Date, Data, Ascii, Utf16, List = 0xa, Dictionary = 0xd };

    std::optional<QByteArrayView> slice(quint64 at, quint64 length) const
    {
        const quint64 end = m_bytes.size();
        // Compares with what is left instead of adding at and length, since a sum of two numbers
        // from the file could overflow.
        if (at > end || length > end - at) return {};
        return QByteArrayView(m_bytes).sliced(at, length);
    }

    std::optional<quint64> number(quint64 at, quint64 size) const
    {
        const auto digits = slice(at, size);
        // A size of 0 or above 8 gives nothing, which also turns away odd sizes that the trailer
        // may state.
        if (!digits || size == 0 || size > 8) return {};
        quint64 value = 0;
        for (const char digit : *digits)
            value = value << 8 | quint8(digit);
        return value;
    }

    std::optional<Value> object(quint64 index, int depth)
    {
        // In an honest file every use of an object takes a byte of its own.
        if (--m_usesLeft < 0 || depth > m_deepest) return {};
        // Looked up only after the use has been counted, so texts that are used again count too.
        if (const auto known = m_texts.constFind(index); known != m_texts.constEnd()) return *known;
        // The second test bounds the index even if the stated count is made up, and so keeps the
        // product below from overflowing.
        if (index >= m_count || index > quint64(m_bytes.size())) return {};
        const auto place = number(m_table + index * m_placeSize, m_placeSize);
        const auto marker = place ? number(*place, 1) : std::nullopt;
        if (!marker) return {};
        // The high half of the marker is the kind, the low half a length or size: 0x5c is Ascii
        // text of 12 bytes, 0xd2 a dictionary of 2 pairs.
        const quint64 at = *place + 1, low = *marker & 0xf;
        const Kind kind = Kind(*marker >> 4);
        if (kind <= Date) return scalar(kind, at, low);

        quint64 start = at, length = low;
        if (low == 0xf) { // the length follows, as a whole number
            // After a marker 0x5f, the bytes 0x10 0x14 mean a number of 1 << 0 = 1 byte with the
            // value 20, and the text starts 2 bytes after the marker.
            const quint64 size = quint64(1) << (number(at, 1).value_or(0) & 0xf);
            const auto longer = number(at + 1, size);
            if (!longer || *longer > quint64(m_bytes.size())) return {};
            start += 1 + size;
            length = *longer;
        }
        if (kind == List) return list(start, length, depth);
        if (kind == Dictionary) return dictionary(start, length, depth);
        const auto value = text(kind, start, length);
        if (value) m_texts.insert(index, *value);
        return value;
    }

    std::optional<Value> scalar(Kind kind, quint64 at, quint64 low) const
    {
        if (kind == Simple)
            return low == 8 || low == 9 ? std::optional<Value>(low == 9) : std::nullopt;
        // The size is a power of two: low 0 is 1 byte, low 3 is 8 bytes. Low 4 would be 16, which
        // number() refuses.
        const auto bits = number(at, quint64(1) << low);
        if (!bits) return {};
        // Shorter numbers are filled up with zeros, so a single byte 0xff is 255; only 8 bytes can
        // give a negative number.
        if (kind == Whole) return Value(qint64(*bits));
        if (low != 2 && low != 3) return {};
        const double real =
            low == 2 ? std::bit_cast<float>(quint32(*bits)) : std::bit_cast<double>(*bits);
        if (kind == Real) return Value(real);
        constexpr qint64 appleEpoch = 978307200; // 2001-01-01
        // Written as a negation so that NaN is refused as well; the limit keeps the conversion to
        // a whole number in range.
        if (!(std::fabs(real) < 1e11)) return {};
        return Value(QDateTime::fromSecsSinceEpoch(appleEpoch + qint64(real), Qt::UTC));
    }

    std::optional<Value> text(Kind kind, quint64 at, quint64 length) const
    {
        // The length of Utf16 text counts units of two bytes, not bytes.
        const auto bytes = slice(at, kind == Utf16 ? 2 * length : length);
        if (!bytes) return {};
        if (kind == Data) return Value(bytes->toByteArray());
        if (kind == Ascii) return Value(QString::fromUtf8(*bytes));
        if (kind != Utf16) return {};
        const QString read = QStringDecoder(QStringDecoder::Utf16BE)(*bytes);
        // Half a character can't be stored: what is saved would never equal what was read.
        return Value(QString::fromUtf8(read.toUtf8()));
    }

    std::optional<Value> item(quint64 at, quint64 index, int depth)
    {
        const auto reference = number(at + index * m_referenceSize, m_referenceSize);
        return reference ? object(*reference, depth + 1) : std::nullopt;
    }

    std::optional<Value> list(quint64 at, quint64 count, int depth)
    {
        Value::List list;
        for (quint64 i = 0; i < count; ++i) {
            const auto value = item(at, i, depth);
            if (!value) return {};
            list << *value;
        }
        return Value(list);
    }

    std::optional<Value> dictionary(quint64 at, quint64 count, int depth)
    {
        Value::Dictionary dictionary;
        for (quint64 i = 0; i < count; ++i) {
            // All keys come first, then all values: with 2 pairs, references 0 and 1 are keys, 2
            // and 3 their values.
            const auto key = item(at, i, depth), value = item(at, count + i, depth);
            const auto name = key ? key->as<QString>() : std::nullopt;
            if (!name || !value) return {};
            dictionary.insert(*name, *value);
        }
        return Value(dictionary);
    }

    // Only a reference: the caller's bytes must outlive the reader, as they do in
    // parseBinaryPlist().
    const QByteArray &m_bytes;
    const int m_deepest;
    // Starts at the size of the file and falls with each use of an object, which ends lists that
    // contain themselves or multiply by nesting.
    qint64 m_usesLeft;
    quint64 m_placeSize = 0, m_referenceSize = 0, m_count = 0, m_table = 0;
    QHash<quint64, Value> m_texts; // read once, however often they are used
};

} // namespace

std::optional<Value> parseBinaryPlist(const QByteArray &bytes, int deepest)
{
    return Reader(bytes, deepest).read();
}
