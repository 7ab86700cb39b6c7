#include "KestovanApp/Model/Sessions/BounceChoices.h"

#include "KestovanKit/Base/TextRules.h"

using Destination = BounceMix::Destination;
using FileType = BounceMix::FileType;

namespace {

std::optional<FileType> firstType(const BounceMix &mix)
{
    const auto is = [&](FileType type) { return mix.typeCode == quint8(type); };
    return is(FileType::Wav)    ? std::optional(FileType::Wav)
           : is(FileType::Aiff) ? std::optional(FileType::Aiff)
                                : std::nullopt;
}

QString formatName(quint8 code)
{
    for (const BounceMix::Code &known : BounceMix::fileFormats)
        if (known.code == code) return known.name;
    return {};
}

} // namespace

BounceChoices::BounceChoices(const BounceMix &mix)
    : destination(mix.destination().value_or(Destination::SessionFolder)),
      subfolder(mix.subfolder.value_or(QString())), fileType(mix.fileType()),
      fileFormat(mix.fileFormatCode), bitDepth(mix.bitDepthCode), sampleRate(mix.sampleRate),
      padToFrame(mix.padToFrame.value_or(false))
{
}

std::optional<BounceEdit> BounceChoices::pendingEdit(const BounceMix &mix) const
{
    BounceEdit edit;
    if (mix.destination() != destination) edit.destination = destination;
    if (const QString folder = trimBlanks(subfolder); destination == Destination::SessionFolder &&
                                                      mix.subfolder && !folder.isEmpty() &&
                                                      folder != mix.subfolder)
        edit.subfolder = folder;
    edit.clearSavedFolder =
        removeSavedFolder && mix.hasSavedFolder() && destination != Destination::Directory;
    // A type that was chosen also mends a file whose two copies of it differ.
    if (fileType &&
        (firstType(mix) != fileType || mix.tailTypeCode.value_or(mix.typeCode) != mix.typeCode))
        edit.fileType = fileType;
    if (fileFormat != mix.fileFormatCode) edit.fileFormat = fileFormat;
    if (sampleRate != mix.sampleRate) edit.sampleRate = sampleRate;
    if (mix.padToFrame && mix.padToFrame != padToFrame) edit.padToFrame = padToFrame;
    return edit == BounceEdit() ? std::nullopt : std::optional(edit);
}

QString BounceChoices::houseFormat() const
{
    return QStringLiteral("%1,%2,%3,%4,%5")
        .arg(fileType ? int(*fileType) : 0)
        .arg(fileFormat)
        .arg(bitDepth)
        .arg(sampleRate)
        .arg(int(padToFrame));
}

bool BounceChoices::applyHouseFormat(const QString &stored, const BounceMix &mix)
{
    QList<qint64> numbers;
    for (const QString &piece : stored.split(u',', Qt::SkipEmptyParts))
        if (const auto number = parseInt64(piece)) numbers << *number;
    const auto isByte = [&](int i) { return numbers[i] >= 0 && numbers[i] <= 255; };
    if (numbers.size() != 5 || !isByte(0) || !isByte(1) || !isByte(2) ||
        formatName(quint8(numbers[1])).isEmpty() ||
        std::count(BounceMix::sampleRates.begin(), BounceMix::sampleRates.end(), numbers[3]) == 0)
        return false;

    if ((numbers[0] == 3 || numbers[0] == 4) && mix.canChangeFileType())
        fileType = FileType(numbers[0]);
    fileFormat = quint8(numbers[1]);
    sampleRate = quint32(numbers[3]);
    if (mix.padToFrame) padToFrame = numbers[4] == 1;
    return true;
}

QString BounceChoices::formatText() const
{
    const QString type = !fileType ? "type as saved" : fileType == FileType::Wav ? "WAV" : "AIFF";
    return type + ", " + formatName(fileFormat) + ", " + rateName(sampleRate) +
           (padToFrame ? ", padded" : "");
}

QString rateName(quint32 rate)
{
    return (rate % 1000 ? QString::number(rate / 1000.0, 'f', 1) : QString::number(rate / 1000)) +
           " kHz";
}
