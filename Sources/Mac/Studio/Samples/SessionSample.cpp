/*
 * Builds a session file in memory with the signature, one block of memory locations and the blocks
 * given, then scrambles it from byte 20 on.
 */
#include "Mac/Studio/Samples/SessionSample.h"

using namespace BlockFile;

namespace {

QList<Block> memoryLocations(const QStringList &locations)
{
    QList<QByteArray> records;
    // Counts from the records made so far: the first name gets 1 and 0, the second 2 and 48000.
    for (const QString &name : locations)
        records += number(records.size() + 1, 2) + text(name) + number(48000 * records.size(), 8) +
                   text("");
    return {{5, 0x2030, list(records)}};
}

} // namespace

QByteArray SessionSample::scramble(QByteArray plain, int type, quint8 seed)
{
    plain[18] = char(type);
    plain[19] = char(type == 1 ? seed * 53 : type == 5 ? -seed * 11 : seed);
    if (type == 0) return plain;
    // Type 5 changes by stretches of 4096 bytes: with seed 0x25, bytes 20 to 4095 are XORed with 0
    // and stay, and 4096 to 8191 with 0x25.
    for (qsizetype at = 20; at < plain.size(); ++at)
        plain[at] = plain[at] ^ char((type == 1 ? at : at / 4096) * seed);
    return plain;
}

QByteArray SessionSample::make(const Content &content)
{
    const QByteArray header = signature() + QByteArray(3, 0);
    const QByteArray plain =
        BlockFile::make(header, memoryLocations(content.memoryLocations) + content.blocks);
    return scramble(plain, content.scrambling, content.seed);
}
