#pragma once

#include "Studio/Samples/BlockFile.h"

#include <QMap>

// A song as an S6 keeps it inside its Pro Tools session: the document, and the blocks of the
// session that it lies in and refers to.
namespace S6Sample {

struct Track {
    QString name;
    int kind = 0; // Pro Tools' code
    int color = 0;
    bool routingFolder = false;
    QByteArray guid{}; // 8 bytes
};

struct Layout {
    QString name;
    int number = 0;
    QMap<int, int> tracks{}; // by strip; indexes
    int bank = 0;
};

// What became of the lookup tables: sometimes a console saves them without saying what they are,
// or without their entries too.
enum class Tables { Named, Untyped, Lost };

struct Song {
    QString name = "Night Train";
    QString system = "S6 Studio A", host = "studio-a";
    QList<Track> tracks;
    QList<Layout> layouts;
    QMap<int, int> locked;
    int open = 1;
    int spillTrack = -1; // held in a spill zone
    bool knobMaps = true;
    Tables tables = Tables::Named;
};

// 41 tracks of every kind, a Title Layout and three more, two locked faders, two knob maps.
Song song();
// Other tracks under the same small numbers.
Song otherSong();

QByteArray document(const Song &song);

BlockFile::Block s6Block(const QByteArray &document);
BlockFile::Block neverOnAConsole();
QList<BlockFile::Block> trackBlocks(const QList<Track> &tracks);

} // namespace S6Sample
