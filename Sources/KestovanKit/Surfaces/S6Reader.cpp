/*
 * Reads the tracks out of a session's binary blocks and ties the strips of a console document to
 * them. `readTracks` first gathers kinds and routing folders by track identity from two blocks,
 * then walks a third that sets the order. `readSurface` hands the tracks to a `StripReader`, which
 * looks up each strip's numbers in the document's tables and settles on a track of the session or,
 * failing that, on the strip's own text.
 */
#include "KestovanKit/Surfaces/S6Reader.h"

#include "KestovanKit/Base/Bytes.h"
#include "KestovanKit/Base/TextRules.h"
#include "KestovanKit/Surfaces/S6KnobMaps.h"

#include <QSet>

namespace S6 {

namespace {

// A record nested in a block: 5A, type, length, content id, contents.
struct Record {
    qint64 start = 0, end = 0;
};

QList<Record> recordsOf(const PrefsFile &session, const QString &key, quint16 contentId)
{
    const PrefsBlock *block = session.block(key);
    if (!block) return {};
    const Bytes bytes(session.bytes());
    const qint64 end = std::min(block->end(), bytes.size());
    QList<Record> found;
    // Skips the block's first 9 bytes, as many as a record's 5A, type, length and content id take.
    // The same 9 must fit before the end, which is what lets the reads below be dereferenced
    // unchecked.
    for (qint64 at = block->position + 9; at + 9 <= end;) {
        const qint64 next = at + 7 + *bytes.u32le(at + 3);
        // The length counts from the content id, so it must be at least 2 to cover it: `next` is
        // then `at` + 9 or more. A match is jumped over whole, so nothing is looked for inside it;
        // a miss moves on by one byte.
        if (*bytes.u8(at) == 0x5A && *bytes.u16le(at + 7) == contentId && next > at + 8 &&
            next <= end) {
            found << Record{at, next};
            at = next;
        } else {
            ++at;
        }
    }
    return found;
}

// A record's name and, a few bytes after it, its track's identity.
struct Named {
    QByteArrayView name;
    QString guid;
    qint64 nameEnd;
};

std::optional<Named> namedAt(const Bytes &bytes, const Record &record, int lengthAt, int window)
{
    const auto length = bytes.u32le(record.start + lengthAt);
    if (!length || *length < 1 || *length > 255) return {};
    const auto name = bytes.slice(record.start + lengthAt + 4, *length);
    if (!name) return {};
    const qint64 end = record.start + lengthAt + 4 + *length;
    // The identity has no fixed place: the first 0x2A within the window marks it, and the 8 bytes
    // behind the marker become 16 hexadecimal digits. With a window of 10, eleven places are
    // tried.
    for (qint64 at = end; at <= end + window && at + 12 <= bytes.size(); ++at)
        if (*bytes.u32le(at) == 0x2A) return Named{*name, hexText(*bytes.slice(at + 4, 8)), end};
    return {};
}

class StripReader {
public:
    StripReader(const S6XML &document, const QList<Track> &tracks)
        : m_document(document), m_uids(document.table("UID")), m_names(document.table("NameID"))
    {
        for (const Track &track : tracks) {
            m_guids.insert(track.guid);
            // Where tracks share a name, the first in the session's order gets it.
            if (!m_byName.contains(textKey(track.name)))
                m_byName.insert(textKey(track.name), track.guid);
        }
    }

    Strips read(const Markup::Element &section, int bank) const
    {
        const S6XML::Strips found = m_document.strips(section);
        Strips strips;
        for (auto strip = found.begin(); strip != found.end(); ++strip) {
            // With a bank of 8, the strip at 10 belongs to fader 2. The subtraction is done in 64
            // bits, and a result that no int holds is dropped.
            const qint64 fader = qint64(strip.key()) - bank;
            if (strip->track && std::in_range<int>(fader))
                strips.insert(int(fader), assignment(*strip->track));
        }
        return strips;
    }

private:
    Assignment assignment(Markup::Range tag) const
    {
        const auto attributes = m_document.attributes(tag);
        // Identity goes before name, so a renamed track is still found. An identity that the
        // session doesn't have isn't the end: the name gets its turn below.
        if (const auto uid = numberOf(attributes, "UID"))
            if (const auto guid = S6XML::guidFromUid(m_uids.value(*uid));
                guid && m_guids.contains(*guid))
                return Assignment::track(*guid);
        const auto nameId = numberOf(attributes, "NAMEID");
        const auto name = nameId ? m_names.constFind(*nameId) : m_names.constEnd();
        // The tag's text is kept even without a name, so that the assignment still holds what the
        // document said.
        if (name == m_names.constEnd()) return Assignment::other("?", m_document.text(tag));
        const auto track = m_byName.constFind(textKey(*name));
        return track != m_byName.constEnd() ? Assignment::track(*track)
                                            : Assignment::other(*name, m_document.text(tag));
    }

    const S6XML &m_document;
    const QMap<qint64, QString> m_uids, m_names;
    QSet<QString> m_guids;
    QHash<QString, QString> m_byName;
};

} // namespace

QList<Track> readTracks(const PrefsFile &session)
{
    const Bytes bytes(session.bytes());
    QHash<QString, int> kinds;
    for (const Record &record : recordsOf(session, "2107#0", 0x210B))
        if (const auto named = namedAt(bytes, record, 13, 12))
            kinds.insert(named->guid, *bytes.u8(record.start + 12));

    QSet<QString> routing;
    for (const Record &record : recordsOf(session, "2624#0", 0x2619)) {
        const auto named = namedAt(bytes, record, 9, 12);
        // The first condition keeps the byte at 138 inside the record, so a shorter record makes
        // no routing folder.
        if (named && named->nameEnd + 139 <= record.end && bytes.u8(named->nameEnd + 138) == 1)
            routing.insert(named->guid);
    }

    QList<Track> tracks;
    QSet<QString> seen;
    for (const Record &record : recordsOf(session, "2519#0", 0x251A)) {
        const auto named = namedAt(bytes, record, 11, 10);
        if (!named || named->nameEnd + 18 > record.end) continue;
        // The first identity that comes again ends the whole list; records after it aren't read,
        // even if they are new.
        if (seen.contains(named->guid)) break;
        seen.insert(named->guid);
        // A track without a kind record becomes Other with code 255. The colour is the record's
        // last two bytes. The order counts the tracks accepted so far, so a record passed over
        // leaves no gap in the numbers.
        tracks << Track{
            QString::fromUtf8(named->name), named->guid,
            Kind::fromCode(kinds.value(named->guid, Kind::unknown), routing.contains(named->guid)),
            *bytes.u16le(record.end - 2), int(tracks.size()) + 1};
    }
    return tracks;
}

Surface readSurface(const S6XML &document, const QList<Track> &tracks)
{
    const StripReader reader(document, tracks);
    Surface surface;
    // The position goes in twice: `pos` may be changed later, while `from` keeps the number as
    // read, by which `likeness` pairs a layout with its earlier self.
    for (const S6XML::Layout &layout : document.layouts())
        surface.layouts << Layout{layout.name, layout.pos, reader.read(layout.element, layout.bank),
                                  layout.bank, layout.pos};
    if (const auto locked = document.element("LockedStrips"))
        surface.locks = reader.read(*locked, 0);
    for (const S6KnobMaps::Entry &entry : S6KnobMaps::read(document))
        surface.knobMaps << entry.map;
    return surface;
}

} // namespace S6
