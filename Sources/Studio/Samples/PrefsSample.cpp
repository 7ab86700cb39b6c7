/*
 * Makes the bytes of a preferences file and changes them as opening a session does. For bytes(),
 * Blocks keeps one Field per schema entry, takes hexadecimal values into spans of these fields and
 * writes them out as blocks; recent sessions and filler blocks are added before BlockFile joins
 * them all. afterOpening() works on finished bytes and replaces the contents of one block.
 * PrefsTexts makes two plain-text files.
 */
#include "Studio/Samples/PrefsSample.h"

#include "KestovanKit/Base/Bytes.h"
#include "KestovanKit/Base/PackageResources.h"
#include "KestovanKit/Preferences/PrefsFile.h"
#include "KestovanKit/Preferences/SettingsMap.h"
#include "KestovanKit/ProTools/LiveMap.h"
#include "Studio/Samples/BlockFile.h"

#include <QRandomGenerator>

namespace {

// A field's bytes as its values leave them.
class Field {
public:
    explicit Field(const BlockField &field)
    {
        m_isText = field.text;
        if (!field.list.isEmpty())
            m_bytes = BlockFile::list({});
        else
            m_bytes.fill(0, field.bytes);
    }
    void set(const SpanRef &span, const QString &hex)
    {
        const QByteArray value = QByteArray::fromHex(hex.toLatin1());
        // A span to the field's end takes a value of any length, since replace() stops at the last
        // byte. For a fixed span the value must be as long as the span, or the bytes behind it
        // would move.
        m_bytes.replace(span.at, span.length == SpanRef::toFieldEnd ? m_bytes.size() : span.length,
                        value);
    }
    QByteArray written() const
    {
        // The length is added only here, so it counts the final bytes, and span positions don't
        // include it.
        return m_isText ? BlockFile::number(m_bytes.size()) + m_bytes : m_bytes;
    }

private:
    QByteArray m_bytes;
    bool m_isText = false;
};

class Blocks {
public:
    explicit Blocks(Mac &mac)
    {
        const QByteArray schema = PackageResources::read(mac, "block-schema", "json");
        m_schema = fromJson<BlockSchema::Blocks>(parseJson(schema)["blocks"]);
        for (auto block = m_schema.begin(); block != m_schema.end(); ++block)
            for (const BlockField &field : *block)
                m_fields.insert(block.key() + u'/' + field.name, Field(field));
    }
    void set(const QList<SpanRef> &spans, const QStringList &value)
    {
        // Spans and values match by position. A span's field must be a key of m_fields, block and
        // name joined by a slash, as the result of find() is used at once.
        for (qsizetype i = 0; i < spans.size(); ++i)
            m_fields.find(spans[i].field)->set(spans[i], value.value(i));
    }
    QList<BlockFile::Block> written(quint16 layout) const
    {
        QList<BlockFile::Block> blocks;
        for (auto block = m_schema.begin(); block != m_schema.end(); ++block) {
            QByteArray payload;
            for (const BlockField &field : *block)
                payload += m_fields.value(block.key() + u'/' + field.name, Field(field)).written();
            blocks << BlockFile::Block{layout, block.key().toUShort(nullptr, 16), payload};
        }
        return blocks;
    }

private:
    BlockSchema::Blocks m_schema;
    QMap<QString, Field> m_fields;
};

// "/Users/anna/Song.ptx" as "Macintosh HD:Users:anna:Song.ptx".
QString hfsPath(QString path, const QString &startupVolume)
{
    // HFS separates folders by colons, so a colon within a name has to become a slash.
    // "/Volumes/Audio/Song.ptx" turns into "Audio:Song.ptx"; paths elsewhere get the startup
    // volume in front.
    for (QChar &c : path)
        c = c == u'/' ? u':' : c == u':' ? u'/' : c.unicode();
    const QString volumes = ":Volumes:";
    return path.startsWith(volumes) ? path.mid(volumes.size()) : startupVolume + path;
}

BlockFile::Block recentSessions(const QStringList &paths, const QString &startupVolume)
{
    QList<QByteArray> items;
    for (const QString &path : paths)
        items << BlockFile::text(hfsPath(path, startupVolume));
    return {2, 0x2201, BlockFile::list(items)};
}

BlockFile::Block other(int number, int size)
{
    // The number is the seed, so a block has the same bytes on each run. Its ids repeat after 64
    // blocks.
    QRandomGenerator random(number);
    QByteArray payload = BlockFile::text("Window " + QString::number(number));
    while (payload.size() < size)
        payload += char(random.bounded(256));
    return {1, quint16(0x2210 + number % 64), payload};
}

} // namespace

QByteArray PrefsSample::bytes(Mac &mac) const
{
    Blocks own(mac);
    for (const Setting &setting : SettingsMap::bundled(mac).settings)
        if (setting.isMergeable())
            own.set(setting.spans, settings.value(setting.label, setting.factory));
    // Runs after the settings, so a live value wins where both write the same span.
    for (const LiveSetting &setting : LiveMap::bundled(mac).settings)
        if (setting.prefs)
            own.set(setting.prefs->spans,
                    setting.prefs->values.value(live.value(setting.id, *setting.factory)));

    QList<BlockFile::Block> blocks = own.written(layout);
    blocks << ::recentSessions(recentSessions, mac.places.startupVolume());
    // The first 200 are scattered, the rest appended, which spares shifting a long list each time.
    // The recent sessions are already in it, so the remainder never divides by zero.
    for (int i = 0; i < otherBlocks; ++i) // among the others, as windows come and go
        blocks.insert(i < 200 ? i * 7 % blocks.size() : blocks.size(), other(i, otherSize));
    return BlockFile::preferences(blocks);
}

QByteArray PrefsSample::afterOpening(const QString &session, const QByteArray &prefs,
                                     const QString &startupVolume)
{
    const PrefsFile file(prefs);
    const PrefsBlock *recent = file.block("2201#0");
    if (!recent) return prefs;
    const PrefsFile::Range contents{recent->position + 9, recent->end()};
    const Bytes list(QByteArrayView(prefs).sliced(contents.start, contents.length()));
    QList<QByteArray> items{BlockFile::text(hfsPath(session, startupVolume))};
    // Items start at 4, each a length of four bytes and its contents: one of 20 bytes at 4 puts
    // the next at 28. The loop ends where no length can be read.
    for (qint64 at = 4; const auto length = list.u32le(at); at += 4 + *length) {
        const auto item = list.slice(at, 4 + qint64(*length));
        // The slice includes the length, as the new first item does, so the two compare directly.
        // A session listed before moves to the front instead of appearing twice, and ten remain at
        // most.
        if (item && *item != items.first() && items.size() < 10) items << item->toByteArray();
    }
    return PrefsFile::splice(prefs, contents, BlockFile::list(items));
}

QString PrefsTexts::hotkeys(const QMap<QString, QString> &keysByCommand)
{
    QString text = "Pro Tools Custom Hotkeys\n";
    // QMap goes through its keys in order, so the lines are sorted by command.
    for (auto key = keysByCommand.begin(); key != keysByCommand.end(); ++key)
        text += key.key() + u'\t' + *key + u'\n';
    return text;
}

QString PrefsTexts::tags(const QStringList &tags)
{
    return "Pro Tools Custom Tags\n" + tags.join(u'\n') + u'\n';
}
