#pragma once

#include "KestovanKit/Base/PrefsError.h"
#include "KestovanKit/Preferences/BlockSchema.h"
#include "KestovanKit/Preferences/SpanRef.h"

// One block: 5A, type, size, content id, payload.
struct PrefsBlock {
    qint64 position = 0;    // of its 5A
    quint32 size = 0;       // content id and payload
    quint32 occurrence = 0; // from 0, among the blocks of its content id
    quint16 blockType = 0;  // the layout number: another one may place the fields differently
    quint16 contentId = 0;
    bool isPointer = false; // the first block, which holds the index block's position

    // "2302#0": content id and occurrence; "pointer#0".
    QString key() const;
    qint64 payload() const { return position + 9; }
    qint64 end() const { return position + 7 + size; }
    bool operator==(const PrefsBlock &) const = default;
};

// A parsed file of blocks: Pro Tools' preferences, or a descrambled session. A cheap value whose
// copies share one cache of laid-out fields; any thread.
class PrefsFile {
public:
    using Range = BlockSchema::Range;
    struct IndexEntry {
        qint64 slot = 0;    // inside the index block
        quint32 target = 0; // content id; all bits set: the first block; 0: no block starts there
        bool operator==(const IndexEntry &) const = default;
    };
    struct Index {
        QList<IndexEntry> entries;
        bool headerOK = false;
    };

    // Throws PrefsError::notAPrefsFile when no chain of blocks is found. Without a schema the
    // blocks are there but no fields.
    explicit PrefsFile(QByteArray bytes, std::shared_ptr<const BlockSchema> schema = {});
    // Both throw PrefsError "Could not read PATH: REASON" too.
    static PrefsFile read(const FileOps &files, const QString &path,
                          std::shared_ptr<const BlockSchema> schema);
    static QByteArray readBytes(const FileOps &files, const QString &path);

    const QByteArray &bytes() const;
    qint64 headerLength() const;
    const QList<PrefsBlock> &blocks() const; // in file order
    const PrefsBlock *block(const QString &key) const;

    // All throw PrefsError: block missing, span out of bounds, damaged.
    BlockSchema::Fields fields(const QString &blockKey) const;
    Range fieldRange(const QString &path, const QString &blockKey) const;
    Range range(const SpanRef &span) const;
    QString hex(const SpanRef &span) const;

    Index indexEntries() const;
    quint32 u32(qint64 at) const;

    // New bytes with the range replaced and every size and pointer kept right. The range lies in
    // the payload of one block other than the first and the index, else PrefsError.
    static QByteArray splice(const QByteArray &bytes, Range range, const QByteArray &with);

    // The blocks that follow one another from `start` on, up to the first that isn't whole.
    // Their occurrences aren't counted.
    static QList<PrefsBlock> chain(const QByteArray &bytes, qint64 start);

private:
    struct Shared;
    std::shared_ptr<Shared> m_shared;
};
