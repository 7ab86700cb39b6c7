#pragma once

#include "Studio/Samples/BlockFile.h"

// Makes session and template files as Pro Tools saves them, scrambled.
namespace SessionSample {

struct Content {
    int scrambling = 5;             // 0, 1 or 5
    quint8 seed = 0x25;             // of the scrambling
    QStringList memoryLocations;    // "kestovan: Anna" makes it Anna's session
    QList<BlockFile::Block> blocks; // all else; S6Sample makes those of tracks and of consoles
};

QByteArray make(const Content &content);

struct Location {
    int number = 0;
    QString name;
    qint64 start = 0; // in samples
    QString comment;
};
// Both throw PrefsError for a file that isn't a session.
QList<Location> memoryLocations(const QByteArray &file);
QByteArray withMemoryLocations(const QByteArray &file, const QList<Location> &locations);

// Only the scrambling, of a file whose header asks for none.
QByteArray scramble(QByteArray plain, int type, quint8 seed);

} // namespace SessionSample
