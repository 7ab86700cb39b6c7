/*
 * Reads arbitrary bytes as the records of S6 tracks and checks the tracks that come out. No error
 * is caught, so a refusal ends the run like a crash.
 */
#include "Fuzz/Seeds.h"
#include "KestovanKit/Surfaces/S6Reader.h"
#include "Studio/Samples/S6Sample.h"

extern "C" int LLVMFuzzerInitialize(int *argc, char ***argv)
{
    QList<QByteArray> seeds;
    for (const BlockFile::Block &block : S6Sample::trackBlocks(S6Sample::song().tracks.first(3)))
        seeds << block.payload;
    return addSeeds(argc, argv, seeds);
}

extern "C" int LLVMFuzzerTestOneInput(const uint8_t *data, size_t size)
{
    const QByteArray records(reinterpret_cast<const char *>(data), qsizetype(size));
    const QByteArray header = BlockFile::signature() + QByteArray(3, 0);
    // The same records go into three kinds of block, so one input tries the reading of each.
    const auto tracks = S6::readTracks(PrefsFile(BlockFile::make(
        header, {{1, 0x2519, records}, {1, 0x2107, records}, {1, 0x2624, records}})));
    // Order counts from 1 without gaps: the track at index 0 has order 1.
    for (qsizetype i = 0; i < tracks.size(); ++i)
        if (tracks[i].guid.size() != 16 || tracks[i].order != i + 1) __builtin_trap();
    return 0;
}
