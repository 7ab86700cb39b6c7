/*
 * Applies an edit to a session's descrambled bytes and checks the outcome before giving it out.
 * BounceWriter patches a copy at the positions that BounceMix found. The new bytes are then parsed
 * afresh, compared field by field with the old ones, and read back to see that they hold what was
 * asked. A check that fails throws, so the caller gets checked bytes, or nothing when no byte
 * differs.
 */
#include "KestovanKit/Sessions/BounceEdit.h"

#include "KestovanKit/Base/Bytes.h"
#include "KestovanKit/Sessions/SessionCheck.h"

namespace {

bool isOneOf(quint8 code, const QList<BounceMix::Code> &known)
{
    return std::any_of(known.begin(), known.end(),
                       [&](const BounceMix::Code &each) { return each.code == code; });
}

// A path of slashes alone gives an empty string: both loops stop where `start` meets `end`.
QString withoutOuterSlashes(const QString &path)
{
    qsizetype start = 0, end = path.size();
    while (start < end && path[start] == u'/')
        ++start;
    while (end > start && path[end - 1] == u'/')
        --end;
    return path.sliced(start, end - start);
}

// Nothing equals only nothing, while "/Mixes/" and "Mixes" are the same folder.
bool isSameFolder(const std::optional<QString> &one, const std::optional<QString> &other)
{
    return one.has_value() == other.has_value() &&
           (!one || withoutOuterSlashes(*one) == withoutOuterSlashes(*other));
}

// Puts an edit into the bytes that a BounceMix was read from, or throws.
class BounceWriter {
public:
    BounceWriter(const BounceMix &mix, const QByteArray &plain, const QString &name)
        : m_mix(mix), m_name(name), m_bytes(plain)
    {
    }

    // Positions all come from the bytes as first read. Writes that keep the length therefore go
    // first and the splices last. A throw on the way leaves the caller's bytes alone, as only the
    // copy was touched.
    QByteArray write(const BounceEdit &edit)
    {
        if (edit.destination) set(m_mix.destinationPosition, quint8(*edit.destination));
        // Skipped when the type is so already, which also leaves the byte at `tailSubPosition` as
        // the file has it.
        if (edit.fileType && edit.fileType != m_mix.fileType()) setType(*edit.fileType);
        if (edit.fileFormat) setFormat(*edit.fileFormat);
        if (edit.bitDepth) setBitDepth(*edit.bitDepth);
        if (edit.sampleRate) setRate(*edit.sampleRate);
        if (edit.padToFrame) setPadding(*edit.padToFrame);
        const bool otherFolder = edit.subfolder && !isSameFolder(edit.subfolder, m_mix.subfolder);
        // Has to come before the splice, which takes `subfolderRange` for granted.
        if (otherFolder) checkFolder(*edit.subfolder);

        // From the end on: what lies before a change stays where it was read.
        if (otherFolder)
            splice(*m_mix.subfolderRange,
                   u32leBytes(edit.subfolder->size()) + edit.subfolder->toLatin1());
        // The folder parts, the name and the four bytes between them become eight zero bytes, so
        // the block can change its length.
        if (edit.clearSavedFolder && m_mix.hasSavedFolder())
            splice(m_mix.folderAndNameRange, QByteArray(8, 0));
        return m_bytes;
    }

private:
    void set(qint64 at, quint8 value) { m_bytes[at] = char(value); }
    void splice(PrefsFile::Range range, const QByteArray &with)
    {
        m_bytes = PrefsFile::splice(m_bytes, range, with);
    }

    // The type stands in the head and, in some files, again in the tail. Both are set, as
    // `BounceMix::fileType` gives nothing when they disagree and the edit would then fail its
    // read-back. Offset 11 from the block is byte 2 of a head that starts 9 bytes in, and the
    // offsets 12, 13 and 15 below follow the same count.
    void setType(BounceMix::FileType type)
    {
        if (!m_mix.canChangeFileType())
            throw PrefsError::io(m_name + ": its export type (" + m_mix.fileTypeName() +
                                 ") can't be changed here yet, so nothing was changed.");
        set(m_mix.blockStart + 11, quint8(type));
        if (m_mix.tailTypePosition) set(*m_mix.tailTypePosition, quint8(type));
        if (m_mix.tailSubPosition)
            set(*m_mix.tailSubPosition, type == BounceMix::FileType::Aiff ? 2 : 0);
    }

    void setFormat(quint8 code)
    {
        // The byte could hold other codes, but only listed ones are written.
        if (!isOneOf(code, BounceMix::fileFormats))
            throw PrefsError::io(QStringLiteral("Unknown file format %1.").arg(code));
        set(m_mix.blockStart + 12, code);
    }

    void setBitDepth(quint8 code)
    {
        if (!isOneOf(code, BounceMix::bitDepths))
            throw PrefsError::io(QStringLiteral("Unknown bit depth %1.").arg(code));
        set(m_mix.blockStart + 13, code);
    }

    void setRate(quint32 rate)
    {
        if (!BounceMix::sampleRates.contains(rate))
            throw PrefsError::io(QStringLiteral("Unknown sample rate %1.").arg(rate));
        // Four bytes for four, so nothing moves: 48000 is 0xBB80 and goes in as 80 BB 00 00.
        m_bytes.replace(m_mix.blockStart + 15, 4, u32leBytes(rate));
    }

    void setPadding(bool on)
    {
        // `padToFrame` is read together with `padPosition`, so this check covers both.
        if (!m_mix.padPosition)
            throw PrefsError::io(m_name +
                                 ": Pad To Frame Boundary wasn't found, so nothing was changed.");
        // Any other number than none is on, and stays.
        if (on != *m_mix.padToFrame) set(*m_mix.padPosition, on);
    }

    void checkFolder(const QString &folder) const
    {
        if (!m_mix.subfolderRange)
            throw PrefsError::io(
                m_name + ": the Bounce Mix subfolder wasn't found, so nothing was changed.");
        // One byte for each character: the length written before the name is counted in
        // characters, and BounceMix only takes a subfolder in this same range.
        const bool plain = std::all_of(folder.begin(), folder.end(),
                                       [](QChar c) { return c >= u' ' && c <= u'~'; });
        if (folder.isEmpty() || !plain || folder.startsWith(u'/'))
            throw PrefsError::io(
                "The folder name can only use plain letters, numbers and punctuation.");
    }

    // Held by reference: the BounceMix must live until `write` is done, as the temporary in
    // `edited` does.
    const BounceMix &m_mix;
    const QString m_name;
    QByteArray m_bytes;
};

// By name, without those whose length may change.
QMap<QString, QByteArray> fieldBytes(const PrefsFile &file)
{
    constexpr int prefix = 5; // "204B/"
    QMap<QString, QByteArray> result;
    const BlockSchema::Fields fields = file.fields(BounceMix::block);
    for (auto field = fields.begin(); field != fields.end(); ++field) {
        // Compared by beginning, so that "folder[0]/piece" is left out along with "folder";
        // clearing the folder would otherwise look like a changed layout.
        const QString name = field.key().sliced(prefix);
        if (!name.startsWith("folder") && !name.startsWith("file_name") &&
            !name.startsWith("subfolder"))
            result.insert(name, file.bytes().mid(field->start, field->length()));
    }
    return result;
}

bool isOnlyChangedAt(const QList<qsizetype> &places, const QByteArray &before,
                     const QByteArray &after)
{
    // The places are offsets within the field, which mean nothing once its length differs.
    if (before.size() != after.size()) return false;
    for (qsizetype i = 0; i < before.size(); ++i)
        if (before[i] != after[i] && !places.contains(i)) return false;
    return true;
}

void checkFields(const PrefsFile &before, const PrefsFile &after, const QString &name)
{
    // Where the writer may write: in the head the type at 2, file format at 3, bit depth at 4 and
    // sample rate at 6 to 9; then the destination, the padding, and the type's two places in the
    // tail. A field that isn't listed gets an empty list and may not change at all.
    static const QMap<QString, QList<qsizetype>> changeable{
        {"head", {2, 3, 4, 6, 7, 8, 9}}, {"options", {16}}, {"options2", {0}}, {"format", {2, 3}}};
    const auto old = fieldBytes(before), now = fieldBytes(after);
    if (old.keys() != now.keys())
        throw PrefsError::damaged(
            "the change to " + name +
            " would have changed the Bounce Mix block's layout, so it wasn't changed.");
    for (auto field = old.begin(); field != old.end(); ++field)
        if (!isOnlyChangedAt(changeable.value(field.key()), *field, now[field.key()]))
            throw PrefsError::damaged("the change to " + name +
                                      " would have touched Bounce Mix field " + field.key() +
                                      ", so it wasn't changed.");
}

bool holds(const BounceMix &mix, const BounceEdit &edit)
{
    // What wasn't asked for passes. What was asked for fails when the file's value reads as
    // nothing.
    const auto is = [](const auto &asked, const auto &value) { return !asked || asked == value; };
    return is(edit.destination, mix.destination()) && is(edit.fileType, mix.fileType()) &&
           is(edit.fileFormat, mix.fileFormatCode) && is(edit.bitDepth, mix.bitDepthCode) &&
           is(edit.sampleRate, mix.sampleRate) && is(edit.padToFrame, mix.padToFrame) &&
           (!edit.subfolder || isSameFolder(edit.subfolder, mix.subfolder)) &&
           !(edit.clearSavedFolder && mix.hasSavedFolder());
}

} // namespace

std::optional<QByteArray> BounceEdit::edited(const QByteArray &plain,
                                             const std::shared_ptr<const BlockSchema> &schema,
                                             const QString &name) const
{
    const PrefsFile before(plain, schema);
    const QByteArray bytes = BounceWriter(BounceMix(before), plain, name).write(*this);
    // Compared by bytes, so an edit that asks for what is there already ends here.
    if (bytes == plain) return {};

    const PrefsFile after(bytes, schema);
    SessionCheck{name, BounceMix::block, true}(before, after);
    checkFields(before, after, name);
    if (!holds(BounceMix(after), *this))
        throw PrefsError::damaged(
            name + "'s Bounce Mix settings didn't read back as asked, so it wasn't changed.");
    return bytes;
}
