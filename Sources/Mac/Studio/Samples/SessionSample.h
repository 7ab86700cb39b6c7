#pragma once

#include "Mac/Studio/Samples/BlockFile.h"

// Makes session and template files as Pro Tools saves them, scrambled.
namespace SessionSample {

struct Content {
    int scrambling = 5;             // 0, 1 or 5
    quint8 seed = 0x25;             // of the scrambling
    QStringList memoryLocations;    // "kestovan: Anna" makes it Anna's session
    QList<BlockFile::Block> blocks; // all else; S6Sample makes those of tracks and of consoles
};

QByteArray make(const Content &content);
// Only the scrambling, of a file whose header asks for none.
QByteArray scramble(QByteArray plain, int type, quint8 seed);

} // namespace SessionSample
