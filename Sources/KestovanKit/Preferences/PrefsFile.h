#pragma once

#include "KestovanKit/Preferences/BlockSchema.h"
#include "KestovanKit/Preferences/SpanRef.h"

#include <QList>

struct PrefsBlock {
    QString key;         // "2302#0": content id and occurrence; "pointer#0" for the first block
    qint64 position = 0; // of its 5A
    quint16 blockType = 0;
    quint32 size = 0; // content id and payload; the block ends at position + 7 + size
    quint16 contentId = 0;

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
    // Throws PrefsError "Could not read PATH: REASON" too.
    static PrefsFile read(const FileOps &files, const QString &path,
                          std::shared_ptr<const BlockSchema> schema);

    const QByteArray &bytes() const;
    qint64 headerLength() const;
    const QList<PrefsBlock> &blocks() const; // in file order
    const PrefsBlock *block(const QString &key) const;

    // All throw PrefsError: block missing, span out of bounds, damaged.
    Range fieldRange(const QString &path, const QString &blockKey) const;
    Range range(const SpanRef &span) const;
    QString hex(const SpanRef &span) const;

    Index indexEntries() const;
    quint32 u32(qint64 at) const;

    // New bytes with the range replaced and every size and pointer kept right.
    static QByteArray splice(const QByteArray &bytes, Range range, const QByteArray &with);

private:
    struct Shared;
    std::shared_ptr<Shared> m_shared;
};
