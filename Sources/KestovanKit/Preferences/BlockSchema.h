#pragma once

#include "KestovanKit/Base/PrefsError.h"
#include "Mac/Mac.h"

#include <QMap>
#include <memory>

// How the fields of each kind of block follow one another, from "block-schema.json".
class BlockSchema {
public:
    struct Range {
        qint64 start = 0, end = 0; // half open, in the file
        qint64 length() const { return end - start; }
        bool operator==(const Range &) const = default;
    };

    static std::shared_ptr<const BlockSchema> bundled(Mac &mac);
    static std::shared_ptr<const BlockSchema> fromJson(const QByteArray &json);

    // The range of every field of the block at `position`, by path ("204B/head", "2107/item[3]").
    // Throws PrefsError::io with the bare reason when the bytes aren't laid out so.
    QMap<QString, Range> layOut(const QByteArray &bytes, qint64 position) const;

    BlockSchema();
    ~BlockSchema();

private:
    struct Parts;
    std::unique_ptr<Parts> m_parts;
};
