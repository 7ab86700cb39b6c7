#pragma once

#include "Studio/Samples/BlockFile.h"

#include <QMap>
#include <QStringList>

// Makes session and template files as Pro Tools saves them, scrambled.
namespace SessionSample {

struct Content {
    int scrambling = 5;             // 0, 1 or 5
    quint8 seed = 0x25;             // of the scrambling
    QStringList memoryLocations;    // "kestovan: Anna" makes it Anna's session
    QList<BlockFile::Block> blocks; // all else; S6Sample makes those of tracks and of consoles
    // What it brings along, by a preference's label or an Options-menu setting's id.
    QMap<QString, QStringList> settings;
};

QByteArray make(const Content &content);

struct Location {
    int number = 0;
    QString name;
    qint64 start = 0; // in samples
    QString comment;
};
// What the studio's Pro Tools takes from a session that it opens, and saves with it. A file that
// only stands for a session holds nothing, and stays as it is.
struct Held {
    QList<Location> memoryLocations;
    QMap<QString, QStringList> settings;
};
Held heldIn(const QByteArray &file);
QByteArray with(const Held &held, const QByteArray &file);

// Only the scrambling, of a file whose header asks for none.
QByteArray scramble(QByteArray plain, int type, quint8 seed);

} // namespace SessionSample
