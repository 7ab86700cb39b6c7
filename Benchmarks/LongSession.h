/*
 * Builds a studio that holds one very large session file, for measuring work on it; the caller
 * chooses whether the studio's clock is real or moved by hand.
 */
#pragma once

#include "Studio/Samples/S6Sample.h"
#include "Studio/Samples/SessionSample.h"
#include "Studio/Studio.h"

#include <QTemporaryDir>

// A session of 200 MB with 99 layouts.
struct LongSession {
    inline static const QString path = "/Users/anna/Documents/Long.ptx";

    explicit LongSession(StudioClock::Time time = StudioClock::Time::ByHand)
        : studio(folder.path(), time)
    {
        S6Sample::Song song = S6Sample::song();
        for (int number = 6; number < 100; ++number) {
            song.layouts << song.layouts[1];
            song.layouts.last().number = number;
        }
        QList<BlockFile::Block> blocks = S6Sample::trackBlocks(song.tracks);
        blocks << S6Sample::s6Block(S6Sample::document(song));
        // 20,000 blocks of 10,000 bytes make the 200 MB; their types repeat after 500, from 0x3000
        // to 0x31F3.
        for (int i = 0; i < 20'000; ++i)
            blocks << BlockFile::Block{1, quint16(0x3000 + i % 500), QByteArray(10'000, 'p')};
        studio.files.put(path, SessionSample::make({.blocks = blocks}));
    }

    // Must stay above the studio, which is built from its path.
    QTemporaryDir folder;
    Studio studio;
};
