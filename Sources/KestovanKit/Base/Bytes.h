#pragma once

#include <QByteArray>
#include <QByteArrayView>
#include <QString>
#include <algorithm>
#include <optional>

// Reads numbers from bytes that came from outside; nothing where they end. Positions are 64 bits
// wide, so that a size from a file added to a position can't wrap.
class Bytes {
public:
    Bytes(QByteArrayView bytes) : m_bytes(bytes) {}

    qint64 size() const { return m_bytes.size(); }
    bool holds(qint64 at, qint64 length) const
    {
        return at >= 0 && length >= 0 && at <= size() && length <= size() - at;
    }
    std::optional<quint8> u8(qint64 at) const { return read<quint8, 1, false>(at); }
    std::optional<quint16> u16le(qint64 at) const { return read<quint16, 2, false>(at); }
    std::optional<quint32> u32le(qint64 at) const { return read<quint32, 4, false>(at); }
    std::optional<quint32> u32be(qint64 at) const { return read<quint32, 4, true>(at); }
    std::optional<QByteArrayView> slice(qint64 at, qint64 length) const
    {
        return holds(at, length) ? std::optional(m_bytes.sliced(at, length)) : std::nullopt;
    }

private:
    template <class T, int count, bool bigEndian>
    std::optional<T> read(qint64 at) const
    {
        if (!holds(at, count)) return {};
        quint32 value = 0;
        for (int i = 0; i < count; ++i)
            value |= quint32(quint8(m_bytes[at + i])) << 8 * (bigEndian ? count - 1 - i : i);
        return T(value);
    }
    QByteArrayView m_bytes;
};

inline QByteArray u32leBytes(quint32 value)
{
    QByteArray bytes(4, 0);
    for (int i = 0; i < 4; ++i)
        bytes[i] = char(value >> 8 * i);
    return bytes;
}

inline QByteArray u32beBytes(quint32 value)
{
    QByteArray bytes = u32leBytes(value);
    std::reverse(bytes.begin(), bytes.end());
    return bytes;
}

inline QString hexText(QByteArrayView bytes)
{
    return QString::fromLatin1(bytes.toByteArray().toHex());
}

// Nothing unless the text is pairs of hexadecimal digits, of either case, and nothing else.
std::optional<QByteArray> bytesFromHex(const QString &text);
