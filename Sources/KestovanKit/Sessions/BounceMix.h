#pragma once

#include "KestovanKit/Preferences/PrefsFile.h"

// What a session or template keeps of Pro Tools' Bounce Mix window, and where in its descrambled
// bytes each of the values lies.
struct BounceMix {
    enum class Destination : quint8 { SessionFolder, Prompt, Directory };
    enum class FileType : quint8 { Wav = 3, Aiff };
    struct Code {
        quint8 code;
        QString name;
    };

    static inline const QString block = QStringLiteral("204b#0");
    static inline const QString defaultSubfolder = QStringLiteral("Bounced Files");
    static const QList<quint32> sampleRates;
    static const QList<Code> bitDepths, fileFormats;

    // Throws PrefsError.
    explicit BounceMix(const PrefsFile &file);

    quint8 destinationCode = 0;
    qint64 destinationPosition = 0;
    QStringList folder;
    QString fileName;
    std::optional<QString> subfolder; // nothing when it isn't there or isn't plain text
    PrefsFile::Range folderAndNameRange;
    std::optional<PrefsFile::Range> subfolderRange; // with its length
    quint32 sampleRate = 0;
    quint8 bitDepthCode = 0;
    quint8 fileFormatCode = 0;
    quint8 typeCode = 0;
    std::optional<quint8> tailTypeCode; // a second copy, which Pro Tools' window shows
    std::optional<qint64> tailTypePosition, tailSubPosition;
    std::optional<bool> padToFrame;
    std::optional<qint64> padPosition;
    qint64 blockStart = 0;

    std::optional<Destination> destination() const;
    std::optional<FileType> fileType() const; // nothing when the two copies differ
    bool canChangeFileType() const;
    bool hasSavedFolder() const { return !folder.isEmpty() || !fileName.isEmpty(); }
    QString fileTypeName() const, bitDepth() const, folderPath() const;

    bool operator==(const BounceMix &) const = default;

private:
    void readOptional(const PrefsFile &file);
};
