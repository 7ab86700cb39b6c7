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
// These throw PrefsError for a file that isn't a session.
QList<Location> memoryLocations(const QByteArray &file);
QByteArray withMemoryLocations(const QByteArray &file, const QList<Location> &locations);

QMap<QString, QStringList> settings(const QByteArray &file);
QByteArray withSettings(const QByteArray &file, const QMap<QString, QStringList> &settings);

// Only the scrambling, of a file whose header asks for none.
QByteArray scramble(QByteArray plain, int type, quint8 seed);

} // namespace SessionSample
