/*
 * Builds a sample song, writes it as the XML document of a control surface, and packs that
 * document and the tracks into session blocks. Layouts, locked strips and the spill zone refer to
 * a track by its index in the song's list. Writing the strips collects names and UIDs under fresh
 * ids, and the lookup tables at the end of the document list them. s6Block wraps the finished
 * document, while trackBlocks, given the same tracks, writes the GUIDs that the document's UIDs
 * spell out.
 */
#include "Studio/Samples/S6Sample.h"

#include "Studio/Samples/KnobMapSample.h"

#include <QCryptographicHash>
#include <QtEndian>

namespace S6Sample {

using BlockFile::number;

namespace {

enum Kind {
    Audio = 0,
    Midi = 1,
    Aux = 2,
    Video = 4,
    Master = 5,
    Instrument = 7,
    Vca = 9,
    Folder = 11
};

// The GUID is the first 8 bytes of SHA-1 over the given text and the index, "Night Train0" for the
// first track. So it is the same on each run, but changes when a track moves in the list.
QList<Track> identified(QList<Track> tracks, const QByteArray &song)
{
    for (qsizetype i = 0; i < tracks.size(); ++i)
        tracks[i].guid =
            QCryptographicHash::hash(song + QByteArray::number(i), QCryptographicHash::Sha1)
                .first(8);
    return tracks;
}

// inARow(24, 10) puts tracks 24 to 33 on strips 0 to 9.
QMap<int, int> inARow(int first, int count)
{
    QMap<int, int> strips;
    for (int i = 0; i < count; ++i)
        strips.insert(i, first + i);
    return strips;
}

QByteArray big(quint32 value)
{
    QByteArray bytes(4, 0);
    qToBigEndian(value, bytes.data());
    return bytes;
}

// A routing folder counts as a folder whatever its kind: "DRUMS" is Aux, which alone gives 6, but
// yields 13. A kind that the table lacks, such as Video, gives 0.
int s6Type(const Track &track)
{
    static const QMap<int, int> types{{Audio, 1}, {Midi, 2}, {Instrument, 3}, {Master, 5},
                                      {Aux, 6},   {Vca, 8},  {Folder, 13}};
    return track.routingFolder ? 13 : types.value(track.kind);
}

QByteArray xml(const QString &text)
{
    return text.toHtmlEscaped().toUtf8();
}

// Serves for a single document, since text, tables and the last id are not reset. It keeps a
// reference to the song, which must outlive it.
class Writer {
public:
    explicit Writer(const Song &song) : m_song(song) {}

    QByteArray document()
    {
        const QByteArray open = QByteArray::number(m_song.open);
        line(0, "<Title>");
        line(1, "<TitleUID>7C1B3A52-0F3E-4A7B-9C55-20D1E6A4B001</TitleUID>");
        line(1, "<CreationDate>2025-02-03T10:15:00</CreationDate>");
        line(1, "<ModifiedDate>2025-03-12T18:42:07</ModifiedDate>");
        line(1, "<Surface>");
        line(2, "<BankingLayout LAYOUTS=\"" + QByteArray(m_song.open ? "ON" : "OFF") +
                    "\" LASTLAYOUT=\"" + open + "\" />");
        line(2, "<Metering LASTMETERLAYOUT=\"4294967295\" />");
        line(2, "<Strips>");
        line(3, "<Layouts>");
        for (const Layout &layout : m_song.layouts)
            addLayout(layout);
        line(3, "</Layouts>");
        section("LockedStrips", m_song.locked);
        // A negative track means no spill, and the empty map closes the element at once.
        section("SpillZones",
                m_song.spillTrack < 0 ? QMap<int, int>() : QMap<int, int>{{24, m_song.spillTrack}});
        line(2, "</Strips>");
        if (m_song.knobMaps) {
            line(2, "<KnobMaps>");
            line(3, KnobMapSample::element(KnobMapSample::equalizer(), "   "));
            line(3, KnobMapSample::element(KnobMapSample::compressor(), "   "));
            line(2, "</KnobMaps>");
        } else {
            line(2, "<KnobMaps />");
        }
        line(1, "</Surface>");
        line(1, "<LookupTables>");
        table("AppID", {{1, "Pro Tools 24Mac"}});
        table("HostID", {{2, m_song.host}});
        // Complete only now: addStrip fills m_names and m_uids while the layouts and sections
        // above are written, so the tables have to follow them.
        table("NameID", m_names);
        table("SessionID", {{3, m_song.name}});
        table("UID", m_uids);
        line(1, "</LookupTables>");
        line(0, "</Title>\n");
        return m_text;
    }

private:
    // The newline goes before the text, so the last closing tag has to bring its own.
    void line(int level, const QByteArray &text) { m_text += '\n' + QByteArray(level, ' ') + text; }

    void addLayout(const Layout &layout)
    {
        const QByteArray bank =
            layout.bank ? " BANK=\"" + QByteArray::number(layout.bank) + '"' : QByteArray();
        line(4, "<Layout NAME=\"" + xml(layout.name) + "\" POS=\"" +
                    QByteArray::number(layout.number) + '"' + bank + '>');
        line(5, "<LastModifiedBy>Pro Tools : " + xml(m_song.host) + "</LastModifiedBy>");
        line(5, "<ModifiedDate>2025-03-12T18:42:07</ModifiedDate>");
        // All 48 strips are written, the empty ones through the index -1. An entry at strip 48 or
        // beyond would not appear.
        for (int strip = 0; strip < 48; ++strip)
            addStrip(5, strip, layout.tracks.value(strip, -1));
        line(4, "</Layout>");
    }

    void section(const QByteArray &name, const QMap<int, int> &tracks)
    {
        if (tracks.isEmpty()) return line(3, '<' + name + " />");
        line(3, '<' + name + '>');
        for (auto strip = tracks.begin(); strip != tracks.end(); ++strip)
            addStrip(4, strip.key(), *strip);
        line(3, "</" + name + '>');
    }

    // A negative index writes an empty strip; any other must lie within the song's tracks, and its
    // GUID must have 8 bytes, as the UID shows it in two halves of 4.
    void addStrip(int level, int strip, int index)
    {
        const QByteArray opening = "<Strip POS=\"" + QByteArray::number(strip) + '"';
        if (index < 0) return line(level, opening + " />");
        const Track &track = m_song.tracks[index];
        const QByteArray uid = "ProTools " + m_song.system.toUtf8() + "/{00000000-2a000000-" +
                               track.guid.first(4).toHex() + '-' + track.guid.last(4).toHex() + '}';
        // SESSIONID, APPID and HOSTID point to the fixed entries that document() writes. ORDER
        // counts from 1, so track 0 gets 1.
        QByteArray tag = "<Track UID=\"" + idOf(m_uids, QString::fromUtf8(uid)) + "\" NAMEID=\"" +
                         idOf(m_names, track.name) +
                         "\" SESSIONID=\"3\" APPID=\"1\" HOSTID=\"2\" ORDER=\"" +
                         QByteArray::number(index + 1) + '"';
        tag += " TYPE=\"" + QByteArray::number(s6Type(track)) + "\" WSINDEX=\"0\" />";
        line(level, opening + '>');
        line(level + 1, "<Context />");
        line(level + 1, tag);
        line(level, "</Strip>");
    }

    // Finds a text by its value and gives it a new id only the first time, so a track on several
    // layouts keeps one id. Both tables draw on m_lastId, so they share no id. 0 can stand for
    // "not found" because the ids given here start at 4.
    QByteArray idOf(QMap<int, QString> &table, const QString &text)
    {
        const int known = table.key(text, 0);
        if (!known) table.insert(++m_lastId, text);
        return QByteArray::number(known ? known : m_lastId);
    }

    void table(const QByteArray &type, const QMap<int, QString> &entries)
    {
        const QByteArray opening =
            "<LookupTable TYPE=\"" + (m_song.tables == Tables::Named ? type : "") + '"';
        if (entries.isEmpty() || m_song.tables == Tables::Lost) return line(2, opening + " />");
        line(2, opening + '>');
        for (auto entry = entries.begin(); entry != entries.end(); ++entry)
            line(3, "<Entry ID=\"" + QByteArray::number(entry.key()) + "\">" + xml(*entry) +
                        "</Entry>");
        line(2, "</LookupTable>");
    }

    const Song &m_song;
    QByteArray m_text = "<?xml version=\"1.0\" encoding=\"UTF-8\" ?>";
    QMap<int, QString> m_names, m_uids;
    // 1, 2 and 3 belong to the AppID, HostID and SessionID entries.
    int m_lastId = 3;
};

} // namespace

Song song()
{
    Song song;
    song.tracks = identified(
        {
            {"DRUMS", Aux, 0, true},    {"Kick In", Audio, 0},
            {"Kick Out", Audio, 0},     {"Snare Top", Audio, 1},
            {"Snare Btm", Audio, 1},    {"Hat", Audio, 2},
            {"Tom Hi", Audio, 2},       {"Tom Lo", Audio, 2},
            {"OH L", Audio, 3},         {"OH R", Audio, 3},
            {"Room", Audio, 3},         {"Drum Crush", Aux, 0},
            {"Bass DI", Audio, 6},      {"Bass Amp", Audio, 6},
            {"GUITARS", Folder, 8},     {"Gtr L", Audio, 8},
            {"Gtr R", Audio, 8},        {"Gtr Solo", Audio, 9},
            {"Acoustic", Audio, 9},     {"Piano", Instrument, 12},
            {"Rhodes", Instrument, 12}, {"Pad & Strings", Instrument, 13},
            {"Keys MIDI", Midi, 13},    {"VOCALS", Folder, 16},
            {"Lead Vox", Audio, 16},    {"Lead Dbl", Audio, 16},
            {"BV 1", Audio, 17},        {"BV 2", Audio, 17},
            {"BV 3", Audio, 17},        {"Café Choir", Audio, 18},
            {"Vox Comp", Aux, 16},      {"Plate", Aux, 20},
            {"Slap", Aux, 20},          {"Hall", Aux, 21},
            {"VCA Drums", Vca, 0},      {"VCA Band", Vca, 8},
            {"VCA Vox", Vca, 16},       {"Click", Audio, 22},
            {"Picture", Video, 23},     {"Mix Bus", Aux, 23},
            {"Master", Master, 23},
        },
        "Night Train");
    // The maps hold indexes into the tracks above, so a track inserted there shifts those after
    // it. On "Mix <A>", strip 0 holds 34, "VCA Drums", and strip 31 holds 40, "Master"; strips
    // that aren't named stay empty.
    song.layouts = {
        {"Title Layout", 0, inARow(0, 24)},
        {"Tracking", 1, inARow(1, 30)},
        {"Mix <A>",
         2,
         {{0, 34}, {1, 35}, {2, 36}, {3, 11}, {4, 30}, {8, 24}, {9, 25}, {23, 39}, {31, 40}}},
        {"Vocals", 5, inARow(24, 10)},
    };
    song.locked = {{22, 24}, {23, 40}};
    return song;
}

Song otherSong()
{
    Song other = song();
    other.name = "Someone Else";
    for (Track &track : other.tracks)
        track.name = "X " + track.name;
    // Without new GUIDs these tracks would keep the identities of the first song's. Their order
    // and count stay, so the copied layouts still fit.
    other.tracks = identified(other.tracks, "Someone Else");
    return other;
}

QByteArray document(const Song &song)
{
    return Writer(song).document();
}

BlockFile::Block s6Block(const QByteArray &document)
{
    const quint32 length = quint32(document.size());
    // The first length counts what follows it: two bytes, the second length and the document,
    // hence 6 more. For a document of 100 bytes it is 106, the second is 100, and `inner` comes to
    // 113 bytes.
    const QByteArray inner = QByteArray("\x5A\x00\x01", 3) + big(length + 6) +
                             QByteArray("\x00\x01", 2) + big(length) + document;
    const QByteArray outer = number(0x13, 6) + BlockFile::number(inner.size()) + inner;
    return {1, 0x2302, number(1) + BlockFile::block({1, 0x2301, outer})};
}

BlockFile::Block neverOnAConsole()
{
    return {1, 0x2302, number(0)};
}

// Each track gives a record in the first two lists, but only Aux tracks give one in the third: 41,
// 41 and 7 for song(). Name and identity are the same in all records of a track, which ties them
// together.
QList<BlockFile::Block> trackBlocks(const QList<Track> &tracks)
{
    QList<QByteArray> list, kinds, routing;
    for (const Track &track : tracks) {
        const QByteArray name = BlockFile::text(track.name), identity = number(0x2A) + track.guid;
        list += BlockFile::block({1, 0x251A,
                                  number(0, 2) + name + number(0x010101, 3) + identity +
                                      number(0, 6) + number(track.color, 2)});
        kinds += BlockFile::block(
            {1, 0x210B, number(0, 3) + char(track.kind) + name + number(0x010101, 5) + identity});
        QByteArray facts = number(0, 2) + identity;
        // Padding with zeros comes first, so that byte 138 exists when the flag is set.
        facts.resize(160, 0);
        facts[138] = track.routingFolder;
        if (track.kind == Aux) routing += BlockFile::block({1, 0x2619, name + facts});
    }
    return {{1, 0x2519, BlockFile::list(list)},
            {1, 0x2107, BlockFile::list(kinds)},
            {1, 0x2624, BlockFile::list(routing)}};
}

} // namespace S6Sample
