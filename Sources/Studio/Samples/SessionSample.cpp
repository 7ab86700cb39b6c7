/*
 * Makes session files with memory locations and settings in two blocks of their own, and reads or
 * replaces those two in a finished file. Both payload functions write a list of records that
 * Records reads back field by field, so writer and reader must agree on order and widths. make()
 * scrambles last, over the whole file. heldIn() and with() have SessionFile decode the file first,
 * and answer a PrefsError with nothing held or with the file as it came.
 */
#include "Studio/Samples/SessionSample.h"

#include "KestovanKit/Base/PrefsError.h"
#include "KestovanKit/Preferences/PrefsFile.h"
#include "KestovanKit/Sessions/SessionFile.h"

#include <QDataStream>
#include <QIODevice>

using namespace BlockFile;

namespace {

constexpr quint16 locationsId = 0x2030, settingsId = 0x2031;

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
    // The size is read before the append, so the names get numbers 1, 2, 3 and starts of 0, 48000,
    // 96000.
    for (const QString &name : names)
        locations += {int(locations.size()) + 1, name, 48000 * locations.size(), {}};
    return {5, locationsId, payload(locations)};
}

QByteArray payload(const QMap<QString, QStringList> &settings)
{
    QList<QByteArray> records;
    for (auto setting = settings.begin(); setting != settings.end(); ++setting)
        records += text(setting.key()) + text(setting->join(u'\n'));
    return list(records);
}

PrefsFile::Range place(const PrefsFile &session, quint16 id)
{
    const PrefsBlock *block = session.block(QString::number(id, 16) + "#0");
    if (!block) throw PrefsError::blockMissing("that the session needs");
    return {block->payload(), block->end()};
}

QByteArray contents(const PrefsFile &session, quint16 id)
{
    const PrefsFile::Range range = place(session, id);
    return session.bytes().sliced(range.start, range.length());
}

// The records of one block, from first to last.
class Records {
public:
    Records(const PrefsFile &session, quint16 id) : m_stream(contents(session, id))
    {
        // Has to precede the first read, as QDataStream starts out big-endian.
        m_stream.setByteOrder(QDataStream::LittleEndian);
        m_stream >> m_left;
    }
    // Ends at the count or at the last byte, whichever comes first. Callers must stop at the first
    // false, because the unsigned m_left wraps round when it is lowered from 0.
    bool next() { return !m_stream.atEnd() && m_left-- > 0; }
    template <class Number>
    Number number()
    {
        Number value = 0;
        m_stream >> value;
        return value;
    }
    QString text()
    {
        const auto length = number<quint32>();
        // Capped by the bytes that are left, so a wrong length can't ask for a huge buffer.
        QByteArray utf8(std::min<qint64>(length, m_stream.device()->bytesAvailable()), 0);
        m_stream.readRawData(utf8.data(), utf8.size());
        return QString::fromUtf8(utf8);
    }

private:
    QDataStream m_stream;
    quint32 m_left = 0;
};

QList<SessionSample::Location> memoryLocations(const PrefsFile &session)
{
    QList<SessionSample::Location> locations;
    Records records(session, locationsId);
    while (records.next()) {
        SessionSample::Location location{.number = records.number<quint16>()};
        location.name = records.text();
        location.start = records.number<qint64>();
        location.comment = records.text();
        locations += location;
    }
    return locations;
}

QMap<QString, QStringList> settings(const PrefsFile &session)
{
    QMap<QString, QStringList> settings;
    Records records(session, settingsId);
    while (records.next()) {
        // Read in a statement of its own: as arguments of one call, the two texts could be read in
        // either order.
        const QString name = records.text();
        settings.insert(name, records.text().split(u'\n'));
    }
    return settings;
}

} // namespace

QByteArray SessionSample::scramble(QByteArray plain, int type, quint8 seed)
{
    plain[18] = char(type);
    // Needs at least 20 bytes. Seed 0x25 gives 0x69 for type 5, which is -407 modulo 256. Both
    // factors are odd, so no two seeds of a type share a byte.
    plain[19] = char(type == 1 ? seed * 53 : type == 5 ? -seed * 11 : seed);
    if (type == 0) return plain;
    // Type 1 changes the key at each byte; type 5 keeps it for 4096 bytes, starting with 0. So
    // with type 5 and seed 0x25, bytes 20 to 4095 stay plain and the next 4096 are XORed with
    // 0x25. The same XOR undoes it.
    for (qsizetype at = 20; at < plain.size(); ++at)
        plain[at] = plain[at] ^ char((type == 1 ? at : at / 4096) * seed);
    return plain;
}

QByteArray SessionSample::make(const Content &content)
{
    const QByteArray header = signature() + QByteArray(3, 0);
    const QByteArray plain =
        BlockFile::make(header, QList{numbered(content.memoryLocations),
                                      Block{1, settingsId, payload(content.settings)}} +
                                    content.blocks);
    return scramble(plain, content.scrambling, content.seed);
}

SessionSample::Held SessionSample::heldIn(const QByteArray &file)
try {
    const PrefsFile session(SessionFile::decode(file).bytes);
    return {memoryLocations(session), settings(session)};
} catch (const PrefsError &) {
    return {};
}

QByteArray SessionSample::with(const Held &held, const QByteArray &file)
try {
    QByteArray plain = SessionFile::decode(file).bytes;
    const auto put = [&plain](quint16 id, const QByteArray &payload) {
        // Parsed anew for each block, because the splice before may have moved the other one.
        plain = PrefsFile::splice(plain, place(PrefsFile(plain), id), payload);
    };
    put(locationsId, payload(held.memoryLocations));
    put(settingsId, payload(held.settings));
    return SessionFile::encode(plain);
} catch (const PrefsError &) {
    return file;
}
