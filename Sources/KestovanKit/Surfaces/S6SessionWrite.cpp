/*
 * Builds the changed file in memory, checks it and hands it over for writing. A surface is
 * rendered to a document, which is spliced into the descrambled bytes, and the lengths around it
 * are adjusted. Both ways of editing pass through check() before they return a result, so save()
 * expects one that came from there.
 */
#include "KestovanKit/Base/AppName.h"
#include "KestovanKit/Base/Bytes.h"
#include "KestovanKit/Sessions/SessionCheck.h"
#include "KestovanKit/Surfaces/S6Blank.h"
#include "KestovanKit/Surfaces/S6Session.h"
#include "KestovanKit/Surfaces/S6Writer.h"

namespace {

// The lengths in the S6 block that count the document in, by their place in the block.
struct Length {
    int at;
    bool bigEndian;
};
constexpr Length lengths[] = {{3, false}, {16, false}, {28, false}, {35, true}, {41, true}};

// The old lengths are read from the bytes before the splice and written into those after it. All
// five lie ahead of the document, so their places don't move. When a document grows from 1000 to
// 1200 bytes, each rises by 200; a shorter document gives a negative difference.
void grow(QByteArray &bytes, const QByteArray &before, qint64 block, qint64 by)
{
    for (const auto &[at, bigEndian] : lengths) {
        const Bytes old(before);
        const qint64 length =
            (bigEndian ? old.u32be(block + at) : old.u32le(block + at)).value_or(0) + by;
        bytes.replace(block + at, 4,
                      bigEndian ? u32beBytes(quint32(length)) : u32leBytes(quint32(length)));
    }
}

} // namespace

std::optional<S6Session::Edited> S6Session::edited(const AnyThread &mac,
                                                   const S6::Surface &surface) const
{
    if (surface == original) return {};
    const QByteArray text =
        S6Writer(*this, AppName(mac).display(), mac.clock.local()).render(surface);
    if (!isNew) return edited(text);
    // An empty block has no document to replace, so its four zero bytes make way for the whole
    // contents.
    const Edited result{PrefsFile::splice(m_file.bytes(), {m_block + 9, m_block + 13},
                                          S6Blank::blockContents(text)),
                        text};
    check(result);
    return result;
}

std::optional<S6Session::Edited> S6Session::edited(const QByteArray &text) const
{
    const QByteArray &before = document.bytes();
    // A new session gives nothing here, since its blank document isn't in the file and there is no
    // range to splice.
    if (text == before || isNew) return {};
    const qint64 start = m_block + documentAt;
    Edited result{PrefsFile::splice(m_file.bytes(), {start, start + before.size()}, text), text};
    grow(result.bytes, m_file.bytes(), m_block, text.size() - before.size());
    check(result);
    return result;
}

void S6Session::check(const Edited &edited) const
{
    // A document that was already malformed when read may stay so; only a change that breaks a
    // well-formed one is refused.
    if (!Markup(edited.document).isWellFormed() && document.isWellFormed())
        throw PrefsError::damaged(fileName() +
                                  "'s S6 data wouldn't be readable after the change, so it wasn't "
                                  "changed.");
    const PrefsFile now(edited.bytes);
    SessionCheck{fileName(), blockKey}(m_file, now);

    const PrefsBlock *block = now.block(blockKey);
    const Bytes bytes(edited.bytes);
    const qint64 start = m_block + documentAt;
    // Comparing up to the block's end, not just the document's length, also catches a block whose
    // own size is off.
    if (!block || block->position != m_block || bytes.u32be(start - 4) != edited.document.size() ||
        bytes.slice(start, block->end() - start) != QByteArrayView(edited.document))
        throw PrefsError::damaged(fileName() +
                                  "'s S6 data didn't read back as written, so it wasn't changed.");
}

SessionEditor::Written S6Session::write(const AnyThread &mac, const SafeWriter &writer,
                                        const S6::Surface &surface) const
{
    const auto changed = edited(mac, surface);
    // Without a change nothing is written, and the data as read stands for both before and after.
    if (!changed) return {{}, m_data, m_data};
    return save(writer, *changed, "before S6 editor");
}

SessionEditor::Written S6Session::save(const SafeWriter &writer, const Edited &edited,
                                       const QString &label) const
{
    return SessionEditor::write(writer, {path, m_data, edited.bytes, label});
}

S6Session S6Session::afterwards(const AnyThread &mac, const QByteArray &data) const
{
    S6Session session = read(mac, path, data);
    // read() doesn't follow links, so the resolved path is carried over.
    session.file = file;
    return session;
}
