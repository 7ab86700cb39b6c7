/*
 * Builds session files for tests, either from ready blocks or from an S6 document with its tracks;
 * the second form makes the blocks and hands them to the first.
 */
#pragma once

#include "Studio/Samples/S6Sample.h"
#include "Studio/Samples/SessionSample.h"

inline QByteArray sessionFile(const QList<BlockFile::Block> &blocks, int scrambling = 5)
{
    // Stands behind the given blocks, so there is something after them.
    const BlockFile::Block other{7, 0x3001, QByteArray(500, 'x')};
    return SessionSample::make(
        {.scrambling = scrambling, .memoryLocations = {"Verse"}, .blocks = blocks + QList{other}});
}

// A session with this S6 document.
inline QByteArray sessionFile(const QByteArray &document, const QList<S6Sample::Track> &tracks,
                              int scrambling = 5)
{
    return sessionFile(QList{S6Sample::s6Block(document)} + S6Sample::trackBlocks(tracks),
                       scrambling);
}
