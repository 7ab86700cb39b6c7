/*
 * Puts an arbitrary S6 document into a session with three good tracks, reads it and asks for
 * several changes at once. Either a PrefsError refuses the document or the change, or an edited
 * session comes back. The seeds come from one small song with different line ends.
 */
#include "Fixtures/S6Fixture.h"
#include "Fuzz/Seeds.h"
#include "KestovanKit/Surfaces/S6Session.h"
#include "Studio/Studio.h"

namespace {

const S6Sample::Song &smallSong()
{
    // Few tracks and layouts keep the seeds short, and its strips and lock lie below 4, which
    // seed() relies on.
    static const S6Sample::Song small = [] {
        S6Sample::Song song = S6Sample::song();
        song.tracks = song.tracks.first(3);
        song.layouts = {{"A", 1, {{0, 1}}}, {"B", 2, {{1, 2}}, 1}};
        song.locked = {{3, 1}};
        song.knobMaps = false;
        return song;
    }();
    return small;
}

QByteArray seed()
{
    QByteArray text = S6Sample::document(smallSong());
    // Takes out the empty strips 4 to 47 wherever they occur. A strip that holds something has
    // another text and stays.
    for (int strip = 4; strip < 48; ++strip)
        text.replace("\n     <Strip POS=\"" + QByteArray::number(strip) + "\" />", "");
    return text.replace("<KnobMaps />",
                        "<KnobMaps>\n   <KnobMap>\n     <KnobMapName>EQ</KnobMapName>\n"
                        "     <Map_1x8/>\n   </KnobMap>\n  </KnobMaps>");
}

Mac &mac()
{
    // One studio serves the whole run. The folder is declared first, so it is removed after the
    // studio that uses it.
    static QTemporaryDir folder;
    static Studio studio(folder.path());
    return studio.mac;
}

void change(S6::Surface &surface, const QString &track)
{
    surface.locks.insert(5, S6::Assignment::track(track));
    // Moves the first knob map to the end; a lone one stays where it is.
    if (!surface.knobMaps.isEmpty()) surface.knobMaps << surface.knobMaps.takeFirst();
    // The fuzzer can leave a document without layouts, and first() needs one.
    if (surface.layouts.isEmpty()) return;
    S6::Layout &first = surface.layouts.first();
    // Both characters must be escaped in XML, or the document couldn't be read again.
    first.name += "<&";
    first.strips.insert(2, S6::Assignment::track(track));
    surface.layouts << S6::Layout{"New", 50, first.strips};
}

} // namespace

extern "C" int LLVMFuzzerInitialize(int *argc, char ***argv)
{
    return addSeeds(argc, argv, {seed(), seed().replace("\n", "\r\n"), seed().replace("\n", "")});
}

// A change is refused, or the document shows it when it is read again.
extern "C" int LLVMFuzzerTestOneInput(const uint8_t *data, size_t size)
{
    const QByteArray text(reinterpret_cast<const char *>(data), qsizetype(size));
    try {
        const S6Session session =
            S6Session::read(mac(), "/a.ptx", sessionFile(text, smallSong().tracks, 0));
        S6::Surface wanted = session.original;
        // The tracks come from the small song and not from the input, so there is a last one.
        change(wanted, session.tracks.last().guid);
        if (!session.edited(mac(), wanted)) __builtin_trap();
    } catch (const PrefsError &) {
    }
    return 0;
}
