/*
 * Parses a file into a chain of blocks, finds blocks and fields in it, and replaces bytes without
 * breaking the structure. The constructor settles where the chain starts and numbers the blocks;
 * after that only the cache of laid-out fields changes, under a lock. Reading a span goes from
 * block key to laid-out fields to a byte range. Splicing parses the bytes anew and then corrects
 * the holder's size, the first block's pointer and the index.
 */
#include "KestovanKit/Preferences/PrefsFile.h"

#include "KestovanKit/Base/Bytes.h"
#include "KestovanKit/Preferences/PrefsHealth.h"

#include <QMutex>
#include <QtEndian>
#include <unordered_map>

namespace {

constexpr quint16 indexId = 0x0002;
// Fifty times what a large file has; a damaged one must not fill the memory.
constexpr qsizetype mostBlocks = 1'000'000;
// Serves twice: as the mark for the first block in an index entry, and as the largest number that
// four bytes can hold.
constexpr quint32 firstBlock = ~quint32(0);

// Holds either fields or a failure. Failures are kept as well, so a block that can't be laid out
// is tried once and then throws the same error each time.
struct Laid {
    BlockSchema::Fields fields;
    std::optional<PrefsError> failure;
};

void put(QByteArray &bytes, qint64 at, qint64 value)
{
    // A size or position that no longer fits in four bytes is refused here instead of being cut
    // off.
    if (value < 0 || value > firstBlock) throw PrefsError::structureChanged();
    qToLittleEndian(quint32(value), bytes.data() + at);
}

} // namespace

struct PrefsFile::Shared {
    const QByteArray bytes;
    const std::shared_ptr<const BlockSchema> schema;
    qint64 headerLength = 0;
    QList<PrefsBlock> blocks;
    QHash<quint16, QList<qsizetype>> places; // in the list of blocks, by content id

    QMutex lock; // of `laid`
    // The keys are addresses inside `blocks`, so that list must not change once fields have been
    // laid out.
    std::unordered_map<const PrefsBlock *, Laid> laid;

    const PrefsBlock *find(quint16 id, quint32 occurrence) const
    {
        const auto found = places.find(id);
        return found != places.end() && occurrence < found->size() ? &blocks[(*found)[occurrence]]
                                                                   : nullptr;
    }

    // Numbers blocks of one content id in file order: the second 2302 becomes "2302#1". The
    // pointer block is left out because its content id is really the low half of the position it
    // holds, and could pass for some other block's id.
    void countOccurrences()
    {
        for (qsizetype i = 0; i < blocks.size(); ++i) {
            if (blocks[i].isPointer) continue;
            QList<qsizetype> &same = places[blocks[i].contentId];
            blocks[i].occurrence = same.size();
            same.append(i);
        }
    }

    const PrefsBlock *startingAt(qint64 position) const
    {
        // The binary search needs ascending positions, which chain() ensures by appending each
        // block at the end of the one before.
        const auto found = std::lower_bound(
            blocks.begin(), blocks.end(), position,
            [](const PrefsBlock &block, qint64 position) { return block.position < position; });
        return found != blocks.end() && found->position == position ? &*found : nullptr;
    }

    // The index is a count and as many positions of blocks. Nothing when it isn't.
    std::optional<quint32> slotCount(const PrefsBlock &index) const
    {
        const auto count = Bytes(bytes).u32le(index.payload());
        const qint64 room = index.end() - index.payload() - 4;
        // The slots must fill the payload exactly: a count of 3 needs 12 bytes after it, no more
        // and no fewer. The product is taken in 64 bits so that a huge count can't wrap round to a
        // fitting size.
        return count && room == qint64(*count) * 4 ? count : std::nullopt;
    }

    // Returns the failure instead of throwing it, so that fields() can store it. A file without a
    // schema takes the same way.
    Laid layOut(const PrefsBlock &block) const
    {
        try {
            if (!schema) throw Failure(QStringLiteral("it isn't known at all."));
            return {schema->layOut(block.contentId, bytes, {block.payload(), block.end()}), {}};
        } catch (const Failure &failure) {
            return {{},
                    PrefsError::damaged("this part of the Prefs file (block " +
                                        block.key().toUpper() + ") isn't laid out the way " +
                                        (schema ? schema->program() : AppName::folder) +
                                        " knows - " + failure.text())};
        }
    }
};

QString PrefsBlock::key() const
{
    if (isPointer) return QStringLiteral("pointer#0");
    return QString::number(contentId, 16).rightJustified(4, u'0') + u'#' +
           QString::number(occurrence);
}

// Every block needs its nine leading bytes before they are read, which is what makes the
// dereferences below valid.
QList<PrefsBlock> PrefsFile::chain(const QByteArray &bytes, qint64 start)
{
    QList<PrefsBlock> blocks;
    const Bytes read(bytes);
    for (qint64 at = start; read.u8(at) == 0x5A && read.holds(at, 9);) {
        PrefsBlock block{.position = at,
                         .size = *read.u32le(at + 3),
                         .blockType = *read.u16le(at + 1),
                         .contentId = *read.u16le(at + 7)};
        // The size includes the two bytes of the content id, so less than 2 is impossible. It also
        // guarantees that `at` moves on by at least nine bytes each time.
        if (block.size < 2 || !read.holds(at + 7, block.size) || blocks.size() == mostBlocks) break;
        // Only the block at `start` can be the pointer. Its size of 4 is the index position
        // itself, which begins where other blocks have their content id.
        block.isPointer = at == start && block.blockType == 1 && block.size == 4;
        blocks.append(block);
        at = block.end();
    }
    return blocks;
}

PrefsFile::PrefsFile(QByteArray bytes, std::shared_ptr<const BlockSchema> schema)
    : m_shared(new Shared{.bytes = std::move(bytes), .schema = std::move(schema)})
{
    // A session's key byte can look like the start of a block: the longer chain is the real one.
    Shared &file = *m_shared;
    // Chains are compared by where they end, not by their number of blocks. If both end at the
    // same byte, the first start tried is kept.
    qint64 reached = 0;
    for (const qint64 start : {PrefsHealth::prefsStart, PrefsHealth::sessionStart}) {
        QList<PrefsBlock> blocks = chain(file.bytes, start);
        if (blocks.isEmpty() || blocks.last().end() <= reached) continue;
        reached = blocks.last().end();
        file.headerLength = start;
        file.blocks = std::move(blocks);
    }
    // From here on there is at least one block, which the calls of first() elsewhere depend on.
    if (file.blocks.isEmpty()) throw PrefsError::notAPrefsFile();
    file.countOccurrences();
}

PrefsFile PrefsFile::read(const FileOps &files, const QString &path,
                          std::shared_ptr<const BlockSchema> schema)
{
    return PrefsFile(readBytes(files, path), std::move(schema));
}

QByteArray PrefsFile::readBytes(const FileOps &files, const QString &path)
{
    try {
        return files.read(path);
    } catch (const FileError &error) {
        throw PrefsError::io("Could not read " + path + ": " + error.text());
    }
}

const QByteArray &PrefsFile::bytes() const
{
    return m_shared->bytes;
}
qint64 PrefsFile::headerLength() const
{
    return m_shared->headerLength;
}
const QList<PrefsBlock> &PrefsFile::blocks() const
{
    return m_shared->blocks;
}

const PrefsBlock *PrefsFile::block(const QString &key) const
{
    const PrefsBlock &first = m_shared->blocks.first();
    if (first.isPointer && key == first.key()) return &first;
    const QStringView text(key);
    // Text that doesn't parse gives 0 and might hit a real block, so the key found is compared
    // with the one asked for. "2302#00" and upper-case hexadecimal digits are refused that way.
    const PrefsBlock *found =
        m_shared->find(text.left(4).toUShort(nullptr, 16), text.mid(5).toUInt());
    return found && found->key() == key ? found : nullptr;
}

BlockSchema::Fields PrefsFile::fields(const QString &blockKey) const
{
    const PrefsBlock *block = this->block(blockKey);
    if (!block) throw PrefsError::blockMissing(blockKey);
    // Held while the block is laid out, so two threads can't fill the same entry. The fields are
    // returned as a copy, usable after the lock is released.
    const QMutexLocker locker(&m_shared->lock);
    auto laid = m_shared->laid.find(block);
    if (laid == m_shared->laid.end())
        laid = m_shared->laid.emplace(block, m_shared->layOut(*block)).first;
    if (laid->second.failure) throw *laid->second.failure;
    return laid->second.fields;
}

PrefsFile::Range PrefsFile::fieldRange(const QString &path, const QString &blockKey) const
{
    const BlockSchema::Fields all = fields(blockKey);
    const auto found = all.find(path);
    if (found == all.end()) throw PrefsError::spanOutOfBounds("field " + path);
    return *found;
}

PrefsFile::Range PrefsFile::range(const SpanRef &span) const
{
    const Range field = fieldRange(span.field, span.block);
    // An open length runs from `at` to the field's end: in a field of 10 bytes, `at` 2 gives 8. An
    // `at` of 12 gives -2, which the check below turns into an error.
    const qint64 length =
        span.length == SpanRef::toFieldEnd ? field.length() - span.at : span.length;
    if (span.at < 0 || length < 0 || span.at + length > field.length())
        throw PrefsError::spanOutOfBounds(
            QStringLiteral("%1+%2/%3").arg(span.block).arg(span.at).arg(span.length));
    return {field.start + span.at, field.start + span.at + length};
}

QString PrefsFile::hex(const SpanRef &span) const
{
    const Range place = range(span);
    return hexText(QByteArrayView(bytes()).sliced(place.start, place.length()));
}

quint32 PrefsFile::u32(qint64 at) const
{
    const auto value = Bytes(bytes()).u32le(at);
    if (!value) throw PrefsError::spanOutOfBounds(QString::number(at));
    return *value;
}

// Without an index block, or with a count that doesn't fit its size, the result has no entries and
// headerOK is false.
PrefsFile::Index PrefsFile::indexEntries() const
{
    const PrefsBlock *index = m_shared->find(indexId, 0);
    const auto count = index ? m_shared->slotCount(*index) : std::nullopt;
    if (!count) return {};
    const PrefsBlock &first = blocks().first();
    // The four bytes at +7 of the first block must name the position where the index was found.
    Index result{.headerOK = first.isPointer && u32(first.position + 7) == index->position};
    result.entries.reserve(*count);
    for (quint32 i = 0; i < *count; ++i) {
        const qint64 slot = index->payload() + 4 + 4 * qint64(i);
        const PrefsBlock *target = m_shared->startingAt(u32(slot));
        // Slots are given relative to the index block, so they stay comparable when the block
        // moves: the first is 9 + 4 = 13, the next 17.
        result.entries.append({slot - index->position, !target            ? 0
                                                       : target == &first ? firstBlock
                                                                          : target->contentId});
        // One slot that leads to no block is enough to fail the whole index.
        if (!target) result.headerOK = false;
    }
    return result;
}

QByteArray PrefsFile::splice(const QByteArray &bytes, Range range, const QByteArray &with)
{
    // No schema is needed, since only blocks matter here. This parse describes the old bytes, and
    // every position below is an old one until moved() converts it.
    const PrefsFile file(bytes);
    const PrefsBlock &first = file.blocks().first();
    const PrefsBlock *index = file.m_shared->find(indexId, 0);
    const auto count = index ? file.m_shared->slotCount(*index) : std::nullopt;
    // The holder is the last block that starts before the range. An empty range right at a
    // payload's end therefore belongs to that block and appends to it, not to the block that
    // starts there.
    const auto after =
        std::partition_point(file.blocks().begin(), file.blocks().end(),
                             [&](const PrefsBlock &block) { return block.position < range.start; });
    if (!count || !first.isPointer || after == file.blocks().begin())
        throw PrefsError::structureChanged();
    const PrefsBlock &holder = *std::prev(after);
    if (&holder == &first || &holder == index || range.start < holder.payload() ||
        range.end < range.start || range.end > holder.end())
        throw PrefsError::structureChanged();

    const qint64 change = with.size() - range.length();
    QByteArray result;
    result.reserve(bytes.size() + change);
    result += QByteArrayView(bytes).first(range.start);
    result += with;
    result += QByteArrayView(bytes).sliced(range.end);
    // With equal lengths nothing has moved, so sizes and pointers are still right.
    if (change == 0) return result;

    // Maps an old position to its new one. If 100 to 104 is replaced with 10 bytes, the change is
    // 6: 90 stays, 104 becomes 110, and 102 is refused.
    const auto moved = [&](qint64 at) {
        if (at >= range.end) return at + change;
        if (at >= range.start) throw PrefsError::structureChanged(); // what it points at is gone
        return at;
    };
    // The holder and the first block both start before the range, so their own positions need no
    // mapping.
    put(result, holder.position + 3, holder.size + change);
    put(result, first.position + 7, moved(file.u32(first.position + 7)));
    for (quint32 i = 0; i < *count; ++i) {
        const qint64 slot = index->payload() + 4 + 4 * qint64(i);
        // The slot and the position it holds are mapped separately, since the index may lie behind
        // the range while its target lies before it, or the other way round. The old value comes
        // from `file`, because `result` is being rewritten.
        put(result, moved(slot), moved(file.u32(slot)));
    }
    return result;
}
