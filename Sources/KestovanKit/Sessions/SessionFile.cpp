#include "KestovanKit/Sessions/SessionFile.h"

#include "KestovanKit/Base/PrefsError.h"
#include "KestovanKit/Preferences/PrefsFile.h"
#include "KestovanKit/Preferences/PrefsHealth.h"

#include <array>

namespace {

constexpr qint64 typeAt = 18, keyAt = 19;
constexpr qint64 tableLength = 256, pageLength = 4096;

// The step d of the table K[i] = i * d that the header's key stands for.
quint8 step(int type, quint8 key)
{
    const int factor = type == 1 ? 53 : 11;
    quint8 d = 0;
    while (quint8(d * factor) != key)
        ++d; // both factors are odd, so there is one
    return type == 1 ? d : -d;
}

void exclusiveOr(const char *from, char *to, const char *with, qint64 length)
{
    for (qint64 i = 0; i < length; ++i)
        to[i] = from[i] ^ with[i];
}

void exclusiveOr(const char *from, char *to, char with, qint64 length)
{
    for (qint64 i = 0; i < length; ++i)
        to[i] = from[i] ^ with;
}

// Scrambling twice gives the file back, so this is both ways.
QByteArray scrambled(const QByteArray &file)
{
    if (file.size() <= PrefsHealth::sessionStart || !file.startsWith(PrefsHealth::signature))
        throw PrefsError::io("This isn't a Pro Tools session or template file.");
    const int type = quint8(file[typeAt]);
    if (type == 0) return file;
    if (type != 1 && type != 5)
        throw PrefsError::io(QStringLiteral("Unknown session scrambling type %1.").arg(type));

    std::array<char, tableLength> table;
    const quint8 d = step(type, file[keyAt]);
    for (int i = 0; i < tableLength; ++i)
        table[i] = char(i * d);

    QByteArray result(file.size(), Qt::Uninitialized);
    const char *from = file.constData();
    char *to = result.data();
    std::copy_n(from, PrefsHealth::sessionStart, to);
    const qint64 chunk = type == 1 ? tableLength : pageLength;
    for (qint64 at = PrefsHealth::sessionStart, next; at < file.size(); at = next) {
        next = std::min<qint64>((at / chunk + 1) * chunk, file.size());
        if (type == 1)
            exclusiveOr(from + at, to + at, &table[at % tableLength], next - at);
        else
            exclusiveOr(from + at, to + at, table[at / pageLength % tableLength], next - at);
    }
    return result;
}

} // namespace

SessionFile::Decoded SessionFile::decode(const QByteArray &file)
{
    Decoded decoded{.bytes = scrambled(file), .xorType = quint8(file[typeAt])};
    const auto blocks = PrefsFile::chain(decoded.bytes, PrefsHealth::sessionStart);
    if (!blocks.isEmpty()) decoded.blockCount = blocks.size();
    return decoded;
}

QByteArray SessionFile::encode(const QByteArray &plain)
{
    return scrambled(plain);
}
