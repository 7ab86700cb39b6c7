#pragma once

#include "Studio/Samples/BlockFile.h"

#include <QStringList>
#include <optional>

// What a session keeps of Pro Tools' Bounce Mix window. Older versions of Pro Tools end the block
// earlier: all after the first value that isn't there is left out.
struct BounceSample {
    quint8 destination = 0;
    QStringList folder;
    QString fileName;
    quint8 type = 3, fileFormat = 3, bitDepth = 24;
    quint32 sampleRate = 48000;

    std::optional<QByteArray> subfolder = "Bounced Files";
    std::optional<bool> padToFrame = false;
    std::optional<QByteArray> secondType = QByteArray("\x03\x00", 2); // and its sub-code

    BlockFile::Block block() const;
};
