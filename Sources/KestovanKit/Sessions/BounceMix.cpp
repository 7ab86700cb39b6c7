/*
 * Reads a session's Bounce Mix block into values and keeps beside them the positions where they
 * lie, so that an edit can write to the same places. The constructor throws when the block is
 * missing or its main fields are too short; `readOptional` leaves as nothing what a file doesn't
 * have. The other methods turn raw codes into known types or names.
 */
#include "KestovanKit/Sessions/BounceMix.h"

namespace {

using Range = PrefsFile::Range;

QByteArray bytesIn(const PrefsFile &file, Range range)
{
    return file.bytes().mid(range.start, range.length());
}

QString nameOf(quint8 code, const QList<BounceMix::Code> &codes)
{
    for (const BounceMix::Code &known : codes)
        if (known.code == code) return known.name;
    // An unknown code stays visible, as in "code 7".
    return "code " + QString::number(code);
}

bool isPlain(const QByteArray &text)
{
    // Bytes from 0x80 on fail whether `char` is signed or not. Empty text passes.
    return std::all_of(text.begin(), text.end(), [](char c) { return c >= 0x20 && c <= 0x7E; });
}

} // namespace

const QList<quint32> BounceMix::sampleRates{44100, 48000, 88200, 96000, 176400, 192000};
const QList<BounceMix::Code> BounceMix::bitDepths{
    {16, "16-bit"}, {24, "24-bit"}, {32, "32-bit float"}};
const QList<BounceMix::Code> BounceMix::fileFormats{
    {1, "Mono (summed)"}, {2, "Multiple mono"}, {3, "Interleaved"}};

BounceMix::BounceMix(const PrefsFile &file)
{
    const PrefsBlock *found = file.block(block);
    if (!found) throw PrefsError::blockMissing(block);
    blockStart = found->position;

    // The lengths checked below cover the fixed offsets read later: the sample rate ends at byte 9
    // of the head, and the destination is byte 16 of the options, which takes 17 bytes.
    const Range head = file.fieldRange("204B/head", block);
    const Range options = file.fieldRange("204B/options", block);
    const Range parts = file.fieldRange("204B/folder", block);
    const Range name = file.fieldRange("204B/file_name", block);
    // Clearing both at once writes over all that lies between them.
    if (head.length() <= 9 || options.length() < 17 || name.start != parts.end + 4)
        throw PrefsError::spanOutOfBounds("Bounce Mix in " + block);

    const BlockSchema::Fields fields = file.fields(block);
    // Pieces are numbered from 0; the first number that is missing ends the folder.
    for (int i = 0;; ++i) {
        const auto piece = fields.find(QStringLiteral("204B/folder[%1]/piece").arg(i));
        if (piece == fields.end()) break;
        folder << QString::fromUtf8(bytesIn(file, *piece));
    }
    fileName = QString::fromUtf8(bytesIn(file, name));
    folderAndNameRange = {parts.start, name.end};

    const auto byte = [&](qint64 at) { return quint8(file.bytes()[at]); };
    destinationPosition = options.start + 16;
    destinationCode = byte(destinationPosition);
    typeCode = byte(head.start + 2);
    fileFormatCode = byte(head.start + 3);
    bitDepthCode = byte(head.start + 4);
    sampleRate = file.u32(head.start + 6);
    readOptional(file);
}

void BounceMix::readOptional(const PrefsFile &file)
{
    const BlockSchema::Fields fields = file.fields(block);
    const auto range = [&](const char *name) {
        const auto found = fields.find("204B/" + QLatin1StringView(name));
        return found == fields.end() ? std::nullopt : std::optional(*found);
    };
    const auto byte = [&](qint64 at) { return quint8(file.bytes()[at]); };

    // Other text leaves the range unset as well, so BounceWriter refuses to change that subfolder.
    if (const auto text = range("subfolder"); text && isPlain(bytesIn(file, *text))) {
        subfolder = QString::fromLatin1(bytesIn(file, *text));
        // Takes in the four bytes before the text, where the writer puts the new length: text from
        // 10 to 20 gives the range 6 to 20.
        subfolderRange = {text->start - 4, text->end};
    }
    if (const auto options = range("options2"); options && options->length() > 0) {
        padPosition = options->start;
        padToFrame = byte(options->start) != 0;
    }
    // The type is the third byte; a field of just three has no fourth for `tailSubPosition`.
    if (const auto format = range("format"); format && format->length() >= 3) {
        tailTypePosition = format->start + 2;
        tailTypeCode = byte(*tailTypePosition);
        if (format->length() > 3) tailSubPosition = format->start + 3;
    }
}

std::optional<BounceMix::Destination> BounceMix::destination() const
{
    // A code beyond Directory's gives nothing instead of an enum value without a name.
    return destinationCode <= quint8(Destination::Directory)
               ? std::optional(Destination(destinationCode))
               : std::nullopt;
}

std::optional<BounceMix::FileType> BounceMix::fileType() const
{
    const bool known = typeCode == quint8(FileType::Wav) || typeCode == quint8(FileType::Aiff);
    // Without a tail the head decides alone. A WAV head with an MP3 tail gives nothing.
    return known && tailTypeCode.value_or(typeCode) == typeCode ? std::optional(FileType(typeCode))
                                                                : std::nullopt;
}

bool BounceMix::canChangeFileType() const
{
    // A type that isn't known can still be replaced when there is a tail to set along with the
    // head.
    return fileType() || tailTypePosition;
}

QString BounceMix::fileTypeName() const
{
    // The tail goes before the head: 3 in the head and 19 in the tail is "M4A".
    const quint8 code = tailTypeCode.value_or(typeCode);
    switch (code) {
    case 3:
        return "WAV";
    case 4:
        return "AIFF";
    case 8:
        return "MP3";
    case 19:
        return "M4A";
    case 36:
        return "ADM BWF";
    default:
        return "type " + QString::number(code);
    }
}

QString BounceMix::bitDepth() const
{
    return nameOf(bitDepthCode, bitDepths);
}

QString BounceMix::folderPath() const
{
    return folder.join(u'/');
}
