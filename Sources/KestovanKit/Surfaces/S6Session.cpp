/*
 * Turns the bytes of a session file into an S6Session: it descrambles them, finds the S6 block,
 * and takes the document from it or starts a blank one when the block is empty. Tracks come from
 * the file itself, and the surface is then read from document and tracks together. A block that is
 * neither laid out as expected nor empty is refused with a PrefsError.
 */
#include "KestovanKit/Surfaces/S6Session.h"

#include "KestovanKit/Base/AppName.h"
#include "KestovanKit/Base/Bytes.h"
#include "KestovanKit/Base/TextRules.h"
#include "KestovanKit/Preferences/ProTools.h"
#include "KestovanKit/Sessions/SessionFile.h"
#include "KestovanKit/Surfaces/S6Blank.h"
#include "KestovanKit/Surfaces/S6Reader.h"

namespace {

// Where the block's document begins; nothing when it isn't laid out as the console wants it.
std::optional<QByteArray> documentIn(const PrefsFile &file, const PrefsBlock &block, qint64 found)
{
    const Bytes bytes(file.bytes());
    const qint64 start = block.position + S6Session::documentAt;
    const auto length = bytes.u32be(start - 4);
    // The document must start exactly 45 bytes into the block, and the length in the four bytes
    // before it must reach exactly to the block's end. A document of 1000 bytes thus needs a block
    // that ends at position + 1045.
    if (found != start || !length || start + *length != block.end()) return {};
    const QByteArray text = bytes.slice(start, *length)->toByteArray();
    return decodeUtf8(text) ? std::optional(text) : std::nullopt;
}

bool isEmptyBlock(const PrefsFile &file, const PrefsBlock &block)
{
    // These four zero bytes are the ones that edited() later replaces with the first document.
    return block.size == 6 && Bytes(file.bytes()).u32le(block.position + 9) == 0;
}

std::optional<int> openLayoutOf(const S6XML &document)
{
    const auto tag = document.findOpen("BankingLayout");
    if (!tag) return {};
    const auto attributes = document.attributes(*tag);
    const auto last = numberOf(attributes, "LASTLAYOUT");
    // A last layout counts only while layouts are on. Numbers from S6XML::none up mean that no
    // layout is open.
    if (attributes.value("LAYOUTS") != u"ON" || !last || *last >= S6XML::none) return {};
    return std::in_range<int>(*last) ? std::optional(int(*last)) : std::nullopt;
}

} // namespace

S6Session::S6Session(QString path, QByteArray data, PrefsFile file)
    : path(std::move(path)), m_data(std::move(data)), m_file(std::move(file))
{
}

S6Session S6Session::open(const AnyThread &mac, const QString &path)
{
    S6Session session = read(mac, path, mac.files.read(path));
    // read() works from bytes alone and leaves this empty, so it has to be filled in here.
    session.file = mac.files.resolved(path);
    return session;
}

// Passing descrambled bytes only skips the decoding. The scrambled data is kept either way,
// because saving needs it as the state before the change.
S6Session S6Session::read(const AnyThread &mac, const QString &path, const QByteArray &data,
                          std::optional<QByteArray> descrambled)
{
    S6Session session(path, data,
                      PrefsFile(descrambled ? *descrambled : SessionFile::decode(data).bytes));
    session.readDocument(mac);
    session.tracks = S6::readTracks(session.m_file);
    if (!session.document.element("Layouts"))
        throw PrefsError::damaged(
            session.fileName() +
            "'s S6 data has no layouts section, so the S6 editor can't use it.");
    // Needs both the document and the tracks, so it comes after them. edited() compares against
    // this surface to tell whether anything changed.
    session.original = S6::readSurface(session.document, session.tracks);
    session.openLayout = openLayoutOf(session.document);
    const auto hosts = session.document.table("HostID");
    if (!hosts.isEmpty()) session.host = hosts.first();
    return session;
}

void S6Session::readDocument(const AnyThread &mac)
{
    const PrefsBlock *block = m_file.block(blockKey);
    if (!block)
        throw PrefsError::io(fileName() +
                             " has no place for S6 data, so the S6 editor can't use it.");
    m_block = block->position;
    // The search starts at the block and stops at its end, so XML elsewhere in the file is never
    // taken for the S6 document.
    const qint64 found =
        QByteArrayView(m_file.bytes()).first(block->end()).indexOf("<?xml", m_block);
    if (found >= 0) {
        const auto text = documentIn(m_file, *block, found);
        if (!text)
            throw PrefsError::damaged(
                fileName() +
                "'s S6 data isn't laid out as expected, so the S6 editor can't use it.");
        document = S6XML(*text);
        system = S6XML::mostUsedSystem(document.table("UID"));
        // A document that names no system borrows the one from the learned title. It stays the
        // session's own document, so isNew remains false.
        if (system.isEmpty())
            if (const auto learned = S6Blank::titleTemplate(mac)) system = learned->system;
        return;
    }
    if (!isEmptyBlock(m_file, *block))
        throw PrefsError::damaged(
            fileName() + "'s S6 block isn't laid out as expected, so the S6 editor can't use it.");
    // An empty block has nothing to build on, so here the learned title is required, while above
    // it was only a fallback.
    const auto learned = S6Blank::titleTemplate(mac);
    if (!learned)
        throw PrefsError::io(AppName(mac).display() + " has no S6 Title to start " + fileName() +
                             " from. Open a session that has been on your S6 in this window once, "
                             "then try again.");
    document = S6XML(S6Blank::blank(mac, learned->xml.toUtf8(), name()));
    isNew = true;
    system = learned->system;
    templateFrom = learned->from;
}

QString S6Session::name() const
{
    return fileTitle(path);
}

QString S6Session::fileName() const
{
    return lastComponent(path);
}

// The pointer leads into tracks and holds only as long as that list isn't changed. Null when no
// track has this GUID.
const S6::Track *S6Session::track(const QString &guid) const
{
    const auto found = std::find_if(tracks.begin(), tracks.end(),
                                    [&](const S6::Track &track) { return track.guid == guid; });
    return found == tracks.end() ? nullptr : &*found;
}

QString S6Session::nameOf(const S6::Assignment &assignment) const
{
    // Only track assignments are looked up, so a renamed track shows its current name. One whose
    // track is gone shows as a question mark.
    if (!assignment.isTrack()) return assignment.name;
    const S6::Track *found = track(assignment.guid);
    return found ? found->name : QStringLiteral("?");
}
