#pragma once

#include <QByteArray>
#include <QList>

// Knob maps as EuControl and an S6 keep them.
namespace KnobMapSample {

struct Map {
    QByteArray name, uid, function; // function: "EQ", "Dynamics" or "Inserts"
    QList<QByteArray> pids;
    struct Page {
        QList<QByteArray> parameters; // row by row
    };
    struct Layout {
        QByteArray element; // "Map_4x8"
        int columns;
        QList<Page> pages;
    };
    QList<Layout> layouts;
};

Map equalizer();
Map compressor();
Map reverb();

// The element, each level two blanks further in after `indent`, without a line break at its end.
QByteArray element(const Map &map, const QByteArray &indent = {});
// A file of EuControl's folder.
QByteArray file(const Map &map);

} // namespace KnobMapSample
