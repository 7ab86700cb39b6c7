#pragma once

#include "Mac/Studio/Samples/BlockFile.h"

// Makes session and template files as Pro Tools saves them, scrambled.
namespace SessionSample {

struct Track {
    QString name;
    quint64 id = 0;  // its GUID in the session, one of its own for each track
    quint8 kind = 0; // 0 audio, 1 MIDI, 2 aux, 5 master, 7 instrument, 9 VCA, 11 folder
    quint16 colour = 0;
    bool routingFolder = false;
};

struct Content {
    int scrambling = 5;          // 0, 1 or 5
    quint8 seed = 0x25;          // of the scrambling
    QStringList memoryLocations; // "kestovan: Anna" makes it Anna's session
    QList<Track> tracks;
    QList<BlockFile::Block> blocks; // whatever else it holds
};

QByteArray make(const Content &content);
// Only the scrambling, of a file whose header asks for none.
QByteArray scramble(QByteArray plain, int type, quint8 seed);

// A track's GUID as 16 hexadecimal digits.
QString guid(const Track &track);

} // namespace SessionSample
