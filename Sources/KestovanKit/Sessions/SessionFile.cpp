/*
 * Scrambles and descrambles session files by exclusive-or with a table that the header's type and
 * key determine. The header itself stays as it is, so the same pass works in both directions, and
 * the rest is worked through in pages of 4096 bytes. Decoding also tries to walk the blocks, but a
 * failure there only leaves their count empty. The comparison descrambles one page at a time into
 * a small buffer instead of building a whole second file.
 */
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
    // Products count modulo 256. With type 1 and key 9 the loop stops at d = 5, as 5 * 53 = 265
    // leaves 9. With type 5 and key 11 it stops at 1, and -1 is returned as 255.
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
class Scrambling {
public:
    // As the file's header says.
    explicit Scrambling(const QByteArray &file)
    {
        // The length check comes first, as the type and the key are read from the header right
        // after it.
        if (file.size() <= PrefsHealth::sessionStart || !file.startsWith(PrefsHealth::signature))
            throw PrefsError::io("This isn't a Pro Tools session or template file.");
        m_type = quint8(file[typeAt]);
        if (m_type != 0 && m_type != 1 && m_type != 5)
            throw PrefsError::io(QStringLiteral("Unknown session scrambling type %1.").arg(m_type));
        // Type 0 gives a table of zeros, with which the exclusive-or changes nothing, so plain
        // files need no case of their own in apply.
        const quint8 d = m_type ? step(m_type, file[keyAt]) : 0;
        for (int i = 0; i < tableLength; ++i)
            m_table[i] = char(i * d);
    }

    // One page of the file, `at` from its start on.
    void apply(const char *from, char *to, qint64 at, qint64 length) const
    {
        // Type 5 uses one table byte for a whole page: at 8192 that is entry 2. So the bytes given
        // must not cross into another page.
        if (m_type == 5)
            return exclusiveOr(from, to, m_table[at / pageLength % tableLength], length);
        for (qint64 next; length > 0; at += next, from += next, to += next, length -= next) {
            // The table repeats every 256 bytes of the file, counted from its start and not from
            // the header's end. From byte 20 the first run is 236 bytes long, and the next begins
            // at entry 0.
            next = std::min(tableLength - at % tableLength, length);
            exclusiveOr(from, to, &m_table[at % tableLength], next);
        }
    }

private:
    int m_type = 0;
    std::array<char, tableLength> m_table;
};

// Calls `page` with each page's place and length, the header left out.
void eachPage(const QByteArray &file, auto page)
{
    for (qint64 at = PrefsHealth::sessionStart, next; at < file.size(); at = next) {
        // Pages end at multiples of 4096 in the file, so the first runs from 20 to 4096 and has
        // 4076 bytes. The last ends with the file.
        next = std::min<qint64>((at / pageLength + 1) * pageLength, file.size());
        page(at, next - at);
    }
}

QByteArray scrambled(const QByteArray &file)
{
    const Scrambling scrambling(file);
    if (file[typeAt] == 0) return file;
    QByteArray result(file.size(), Qt::Uninitialized);
    const char *from = file.constData();
    char *to = result.data();
    // The result starts uninitialized: this copy and the pages together must fill every byte of
    // it.
    std::copy_n(from, PrefsHealth::sessionStart, to);
    eachPage(file,
             [&](qint64 at, qint64 length) { scrambling.apply(from + at, to + at, at, length); });
    return result;
}

} // namespace

SessionFile::Decoded SessionFile::decode(const QByteArray &file)
{
    // The members are set in order, so a file too short for a type has thrown in scrambled before
    // its type is read here.
    Decoded decoded{.bytes = scrambled(file), .xorType = quint8(file[typeAt])};
    const auto blocks = PrefsFile::chain(decoded.bytes, PrefsHealth::sessionStart);
    if (!blocks.isEmpty()) decoded.blockCount = blocks.size();
    return decoded;
}

QByteArray SessionFile::encode(const QByteArray &plain)
{
    return scrambled(plain);
}

bool SessionFile::decodesTo(const QByteArray &file, const QByteArray &plain)
{
    const Scrambling scrambling(file);
    constexpr qint64 start = PrefsHealth::sessionStart;
    // Equal sizes must be settled before the pages are compared, else reading could run past the
    // end of the shorter one.
    bool same = file.size() == plain.size() && file.first(start) == plain.first(start);
    std::array<char, pageLength> page;
    if (same)
        eachPage(file, [&](qint64 at, qint64 length) {
            scrambling.apply(file.constData() + at, page.data(), at, length);
            same = same && std::equal(page.data(), page.data() + length, plain.constData() + at);
        });
    return same;
}
