#pragma once

#include <QByteArray>
#include <QList>
#include <QString>

// Makes files of blocks as Pro Tools writes them: a header, a first block that holds the index
// block's position, the blocks, and the index block 0002 with the position of each.
namespace BlockFile {

struct Block {
    quint16 type = 1; // the layout number
    quint16 contentId = 0;
    QByteArray payload;
};

// What payloads are made of.
QByteArray number(quint64 value, int bytes = 4); // little-endian
QByteArray text(const QString &text);            // its length in 4 bytes, then UTF-8
QByteArray list(const QList<QByteArray> &items); // their count in 4 bytes, then each
// A whole block, also to lie inside another one's payload.
QByteArray block(const Block &block);

// A preferences file: a header of 19 bytes, not scrambled.
QByteArray preferences(const QList<Block> &blocks);
// The same after any header; a session's has 20 bytes.
QByteArray make(const QByteArray &header, const QList<Block> &blocks);
// What all headers begin with: 17 bytes.
QByteArray signature();

} // namespace BlockFile
