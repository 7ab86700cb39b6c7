/*
 * Writes single fields in the protocol buffers' wire form and walks through a finished message.
 * Written fields can be joined into a message, which `bytes` can in turn wrap as a field of
 * another. Reading goes from front to back, with one position that each step moves on.
 */
#include "KestovanKit/ProTools/Protobuf.h"

#include "KestovanKit/Base/Bytes.h"

namespace {

enum Wire { Varint = 0, Fixed64 = 1, Length = 2, Fixed32 = 5 };

QByteArray varint(quint64 value)
{
    QByteArray bytes;
    // Seven bits a byte, lowest first, with the top bit set while more follow: 300 becomes AC 02.
    for (; value > 0x7F; value >>= 7)
        bytes += char(value | 0x80);
    return bytes + char(value);
}

std::optional<quint64> readVarint(const Bytes &bytes, qint64 &at)
{
    quint64 value = 0;
    // Ten bytes at most; a longer number, or one cut short, gives nothing.
    for (int shift = 0; shift < 64; shift += 7) {
        const auto byte = bytes.u8(at++);
        if (!byte) return {};
        value |= quint64(*byte & 0x7F) << shift;
        if (*byte < 0x80) return value;
    }
    return {};
}

} // namespace

QByteArray Protobuf::number(int field, quint64 value)
{
    return varint(field << 3 | Varint) + varint(value);
}

QByteArray Protobuf::bytes(int field, const QByteArray &value)
{
    return varint(field << 3 | Length) + varint(value.size()) + value;
}

bool Protobuf::read(QByteArrayView message, const std::function<void(const Field &)> &take)
{
    const Bytes bytes(message);
    for (qint64 at = 0; at < bytes.size();) {
        const auto tag = readVarint(bytes, at);
        // Field number 0 is invalid, and the 32-bit limit makes the id fit an int.
        if (!tag || *tag >> 3 == 0 || *tag >> 32) return false;
        Field field{.id = int(*tag >> 3)};
        const int wire = *tag & 7;
        if (wire == Varint || wire == Length) {
            const auto value = readVarint(bytes, at);
            if (!value) return false;
            field.number = *value;
        }
        if (wire != Varint) {
            const quint64 length = wire == Length    ? field.number
                                   : wire == Fixed64 ? 8
                                   : wire == Fixed32 ? 4
                                                     : ~quint64(0);
            const auto value = bytes.slice(at, qint64(length));
            if (!value) return false;
            field.bytes = *value;
            at += value->size();
        }
        // Fields before a damaged place have been handed over by the time false is returned.
        take(field);
    }
    return true;
}
