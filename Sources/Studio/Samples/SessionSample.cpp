#include "Studio/Samples/SessionSample.h"

#include "KestovanKit/Base/PrefsError.h"
#include "KestovanKit/Preferences/PrefsFile.h"
#include "KestovanKit/Sessions/SessionFile.h"

#include <QDataStream>
#include <QIODevice>

using namespace BlockFile;

namespace {

constexpr quint16 locationsId = 0x2030;

QByteArray payload(const QList<SessionSample::Location> &locations)
{
    QList<QByteArray> records;
    for (const auto &location : locations)
        records += number(location.number, 2) + text(location.name) + number(location.start, 8) +
                   text(location.comment);
    return list(records);
}

Block numbered(const QStringList &names)
{
    QList<SessionSample::Location> locations;
    for (const QString &name : names)
        locations += {int(locations.size()) + 1, name, 48000 * locations.size(), {}};
    return {5, locationsId, payload(locations)};
}

PrefsFile::Range place(const PrefsFile &session)
{
    const PrefsBlock *block = session.block(QString::number(locationsId, 16) + "#0");
    if (!block) throw PrefsError::blockMissing("of memory locations");
    return {block->payload(), block->end()};
}

} // namespace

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
    const QByteArray header = signature() + QByteArray(3, 0);
    const QByteArray plain =
        BlockFile::make(header, QList{numbered(content.memoryLocations)} + content.blocks);
    return scramble(plain, content.scrambling, content.seed);
}

QList<SessionSample::Location> SessionSample::memoryLocations(const QByteArray &file)
{
    const PrefsFile session(SessionFile::decode(file).bytes);
    QDataStream stream(session.bytes().sliced(place(session).start));
    stream.setByteOrder(QDataStream::LittleEndian);
    const auto text = [&] {
        quint32 length = 0;
        stream >> length;
        QByteArray utf8(std::min<qint64>(length, stream.device()->bytesAvailable()), 0);
        stream.readRawData(utf8.data(), utf8.size());
        return QString::fromUtf8(utf8);
    };
    quint32 count = 0;
    stream >> count;
    QList<Location> locations;
    while (locations.size() < count && !stream.atEnd()) {
        quint16 number = 0;
        stream >> number;
        Location location{.number = number, .name = text()};
        stream >> location.start;
        location.comment = text();
        locations += location;
    }
    return locations;
}

QByteArray SessionSample::withMemoryLocations(const QByteArray &file,
                                              const QList<Location> &locations)
{
    const PrefsFile session(SessionFile::decode(file).bytes);
    return SessionFile::encode(
        PrefsFile::splice(session.bytes(), place(session), payload(locations)));
}
