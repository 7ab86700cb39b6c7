#pragma once

#include "KestovanKit/Base/AppName.h"
#include "KestovanKit/Base/Record.h"

#include <memory>

// One field of a block. It is of one kind: so many bytes, a text (4 bytes of length, then UTF-8),
// a list (4 bytes of count, then items with fields of their own) or all that is left.
struct BlockField {
    QString name;
    int bytes = 0;
    bool text = false;
    QList<BlockField> list;
    bool rest = false;
    bool optional = false; // the block may end before it

    template <class Members>
    static void members(Members &m)
    {
        m("name", &BlockField::name);
        m.whenSet("bytes", &BlockField::bytes);
        m.whenSet("text", &BlockField::text);
        m.whenSet("list", &BlockField::list);
        m.whenSet("rest", &BlockField::rest);
        m.whenSet("optional", &BlockField::optional);
    }
    bool operator==(const BlockField &) const = default;
};

// How the fields of each kind of block follow one another: "block-schema.json".
class BlockSchema {
public:
    struct Range {
        qint64 start = 0, end = 0; // half open, in the file
        qint64 length() const { return end - start; }
        bool operator==(const Range &) const = default;
    };
    // By path: "204B/head", "204B/folder" (with its count), "204B/folder[1]",
    // "204B/folder[1]/piece". A text's range is the text alone, after its length.
    using Fields = QMap<QString, Range>;
    // By content id, "204B".
    using Blocks = QMap<QString, QList<BlockField>>;

    // Throws JsonError when the blocks contradict themselves. `program` is what messages call us.
    explicit BlockSchema(Blocks blocks, QString program = AppName::folder);
    static std::shared_ptr<const BlockSchema> bundled(const AnyThread &mac);
    static std::shared_ptr<const BlockSchema> fromJson(const QByteArray &json,
                                                       const QString &program = AppName::folder);

    const QString &program() const { return m_program; }
    // Throws Failure with the reason when the payload isn't laid out so.
    Fields layOut(quint16 contentId, QByteArrayView file, Range payload) const;

private:
    Blocks m_blocks;
    QString m_program;
};
