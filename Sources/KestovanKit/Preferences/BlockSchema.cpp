/*
 * Lays a block's payload out by a schema: each field, list and list item gets its byte range in
 * the file, keyed by path. The constructor checks the schema first, and the walk relies on the
 * rules enforced there. A payload fits only when its fields end exactly where it does; anything
 * else is a Failure.
 */
#include "KestovanKit/Preferences/BlockSchema.h"

#include "KestovanKit/Base/Bytes.h"
#include "KestovanKit/Base/PackageResources.h"

namespace {

struct SchemaFile {
    BlockSchema::Blocks blocks;

    template <class Members>
    static void members(Members &m)
    {
        m("blocks", &SchemaFile::blocks);
    }
};

// Goes down into lists with the longer path, so a name must be unique among its siblings only.
void check(const QString &path, const QList<BlockField> &fields, bool inList)
{
    bool mayHaveEnded = false;
    QStringList names;
    for (const BlockField &field : fields) {
        const auto refuse = [&](const char *why) {
            throw JsonError(
                QStringLiteral("Field “%1/%2” %3.").arg(path, field.name, QLatin1StringView(why)));
        };
        // Paths are built with these two characters, so a name that held one could be mistaken for
        // another field's path.
        if (field.name.isEmpty() || field.name.contains(u'/') || field.name.contains(u'['))
            refuse("has no usable name");
        if (names.contains(field.name)) refuse("is there twice");
        // Adds up the kinds as 0 or 1 each: a field with both bytes and text gives 2 and is
        // refused, as is one with none, which gives 0.
        if ((field.bytes > 0) + field.text + !field.list.isEmpty() + field.rest != 1)
            refuse("isn't of one kind");
        // Every item takes some bytes, so a list can't be longer than its block.
        if (inList && (field.optional || field.rest)) refuse("is open-ended inside a list");
        // The walk stops at the first optional field that finds the payload used up, so a required
        // field after it would be passed over without an error.
        if (mayHaveEnded && !field.optional && !field.rest)
            refuse("follows one that may be missing");
        if (field.rest && &field != &fields.last()) refuse("leaves nothing for the next");
        mayHaveEnded = mayHaveEnded || field.optional;
        names << field.name;
        check(path + u'/' + field.name, field.list, true);
    }
}

class Walk {
public:
    Walk(QByteArrayView file, qint64 end) : m_file(file), m_end(end) {}

    qint64 fields(const QString &path, const QList<BlockField> &fields, qint64 at)
    {
        for (const BlockField &field : fields) {
            // Whatever follows is optional or the rest, so none of it gets a range. A rest field
            // with no optional one before it is noted even when empty.
            if (field.optional && at == m_end) break;
            at = one(path + u'/' + field.name, field, at);
        }
        return at;
    }

    BlockSchema::Fields found;

private:
    // A damaged count must not fill the memory with names.
    static constexpr int mostFields = 100'000;

    // Returns the offset just after the field, where the next one starts.
    qint64 one(const QString &path, const BlockField &field, qint64 at)
    {
        if (field.rest) return note(path, at, m_end - at);
        // With a length of 5 at offset 100, the range is 104 to 109.
        if (field.text) return note(path, at + 4, number(path, at));
        if (field.list.isEmpty()) return note(path, at, field.bytes);

        const qint64 start = at;
        const quint32 count = number(path, at);
        at += 4;
        for (quint32 i = 0; i < count; ++i) {
            const QString item = path + u'[' + QString::number(i) + u']';
            const qint64 next = fields(item, field.list, at);
            // The item's own fields are noted before it; its range spans them all.
            at = note(item, at, next - at);
        }
        // Starts at the count: two items of 3 bytes after a count at 10 give 10 to 20.
        return note(path, start, at - start);
    }

    quint32 number(const QString &path, qint64 at) const
    {
        if (at + 4 > m_end) throw Failure(path + " is cut off.");
        return *Bytes(m_file).u32le(at);
    }

    qint64 note(const QString &path, qint64 at, qint64 length)
    {
        // The sum is in 64 bits, so even the largest 32-bit length can't wrap round and pass.
        if (at + length > m_end) throw Failure(path + " is cut off.");
        if (found.size() == mostFields) throw Failure(path + " has too many parts.");
        found.insert(path, {at, at + length});
        return at + length;
    }

    const QByteArrayView m_file;
    const qint64 m_end;
};

} // namespace

BlockSchema::BlockSchema(Blocks blocks, QString program)
    : m_blocks(std::move(blocks)), m_program(std::move(program))
{
    for (auto it = m_blocks.begin(); it != m_blocks.end(); ++it)
        check(it.key(), *it, false);
}

std::shared_ptr<const BlockSchema> BlockSchema::bundled(const AnyThread &mac)
{
    return fromJson(PackageResources::read(mac, "block-schema", "json"), AppName(mac).display());
}

std::shared_ptr<const BlockSchema> BlockSchema::fromJson(const QByteArray &json,
                                                         const QString &program)
{
    return std::make_shared<BlockSchema>(decode<SchemaFile>(json).blocks, program);
}

BlockSchema::Fields BlockSchema::layOut(quint16 contentId, QByteArrayView file, Range payload) const
{
    // Four upper-case digits with leading zeros, so 0x4B looks for "004B"; the schema's keys must
    // be spelled the same way.
    const QString id = QStringLiteral("%1").arg(contentId, 4, 16, QChar(u'0')).toUpper();
    const auto known = m_blocks.find(id);
    if (known == m_blocks.end()) throw Failure(QStringLiteral("it isn't known at all."));
    Walk walk(file, payload.end);
    const qint64 end = walk.fields(id, *known, payload.start);
    if (end != payload.end)
        throw Failure(QStringLiteral("it goes on for %1 bytes.").arg(payload.end - end));
    return walk.found;
}
