/*
 * Builds files of blocks as bytes and works out the positions that their index holds.
 */
#include "Studio/Samples/BlockFile.h"

QByteArray BlockFile::number(quint64 value, int bytes)
{
    QByteArray result;
    // The lowest byte comes first, and what doesn't fit is dropped: 0x204B in 2 bytes gives 4B 20.
    for (; bytes > 0; --bytes, value /= 256)
        result += char(value % 256);
    return result;
}

QByteArray BlockFile::text(const QString &text)
{
    const QByteArray utf8 = text.toUtf8();
    return number(utf8.size()) + utf8;
}

QByteArray BlockFile::list(const QList<QByteArray> &items)
{
    return number(items.size()) + items.join();
}

QByteArray BlockFile::block(const Block &block)
{
    // The length counts the 2 bytes of the contentId too: a payload of 5 gives 7.
    return 'Z' + number(block.type, 2) + number(block.payload.size() + 2) +
           number(block.contentId, 2) + block.payload;
}

QByteArray BlockFile::make(const QByteArray &header, const QList<Block> &blocks)
{
    // One byte for the Z, 2 for the type, 4 for the length and 4 for the index position. With a
    // header of 19 the next block begins at 30.
    constexpr int firstLength = 11;
    QByteArray body;
    QList<QByteArray> positions{number(header.size())};
    for (const Block &each : blocks) {
        positions += number(header.size() + firstLength + body.size());
        body += block(each);
    }
    const QByteArray index = number(header.size() + firstLength + body.size());
    return header + 'Z' + number(1, 2) + number(4) + index + body + block({1, 2, list(positions)});
}

QByteArray BlockFile::preferences(const QList<Block> &blocks)
{
    return make(signature() + number(0, 2), blocks);
}

QByteArray BlockFile::signature()
{
    // The literal is split so that the digits aren't read as part of the hex escape.
    return "\x03"
           "0010111100101011";
}
