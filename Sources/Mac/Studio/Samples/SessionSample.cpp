#include "Mac/Studio/Samples/SessionSample.h"

using namespace BlockFile;

namespace {

QByteArray guidBytes(const SessionSample::Track &track)
{
    return QByteArray("\x2A\0\0\0", 4) + QByteArray::fromHex(SessionSample::guid(track).toLatin1());
}

QByteArray filled(qsizetype length)
{
    return QByteArray(length, 0);
}

// Each list of tracks is a block whose payload holds one block for each track.
Block trackList(quint16 contentId, quint16 recordId, const QList<SessionSample::Track> &tracks,
                QByteArray (*record)(const SessionSample::Track &))
{
    QList<QByteArray> records;
    for (const auto &track : tracks)
        records += block({1, recordId, record(track)});
    return {3, contentId, list(records)};
}

Block names(const QList<SessionSample::Track> &tracks)
{
    return trackList(0x2519, 0x251A, tracks, [](const SessionSample::Track &track) {
        return filled(2) + text(track.name) + filled(4) + guidBytes(track) +
               number(track.colour, 2);
    });
}

Block kinds(const QList<SessionSample::Track> &tracks)
{
    return trackList(0x2107, 0x210B, tracks, [](const SessionSample::Track &track) {
        return filled(3) + number(track.kind, 1) + text(track.name) + filled(6) + guidBytes(track) +
               filled(8);
    });
}

Block routing(const QList<SessionSample::Track> &tracks)
{
    return trackList(0x2624, 0x2619, tracks, [](const SessionSample::Track &track) {
        return text(track.name) + filled(8) + guidBytes(track) + filled(118) +
               number(track.routingFolder, 1) + filled(3);
    });
}

Block memoryLocations(const QStringList &locations)
{
    QList<QByteArray> records;
    for (const QString &name : locations)
        records += number(records.size() + 1, 2) + text(name) + number(48000 * records.size(), 8) +
                   text("");
    return {5, 0x2030, list(records)};
}

} // namespace

QString SessionSample::guid(const Track &track)
{
    return QStringLiteral("%1").arg(track.id, 16, 16, QChar(u'0'));
}

QByteArray SessionSample::scramble(QByteArray plain, int type, quint8 seed)
{
    plain[18] = char(type);
    plain[19] = char(type == 1 ? seed * 53 : type == 5 ? -seed * 11 : seed);
    if (type == 0) return plain;
    for (qsizetype at = 20; at < plain.size(); ++at)
        plain[at] = plain[at] ^ char((type == 1 ? at : at / 4096) * seed);
    return plain;
}

QByteArray SessionSample::make(const Content &content)
{
    const QList<Block> own{memoryLocations(content.memoryLocations), names(content.tracks),
                           kinds(content.tracks), routing(content.tracks)};
    const QByteArray plain = BlockFile::make(signature() + filled(3), own + content.blocks);
    return scramble(plain, content.scrambling, content.seed);
}
