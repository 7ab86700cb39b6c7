/*
 * Decodes arbitrary bytes as a session and checks that encoding the plain bytes gives back exactly
 * the file they came from.
 */
#include "Fuzz/Seeds.h"
#include "KestovanKit/Base/PrefsError.h"
#include "KestovanKit/Sessions/SessionFile.h"
#include "Studio/Samples/SessionSample.h"

extern "C" int LLVMFuzzerInitialize(int *argc, char ***argv)
{
    QList<QByteArray> seeds;
    for (const int type : {0, 1, 5})
        seeds += SessionSample::make({type,
                                      3,
                                      {"Verse", "kestovan: Anna"},

                                      {{1, 0x2050, BlockFile::text("HD:Übung:a.ptx")}}});
    return addSeeds(argc, argv, seeds);
}

extern "C" int LLVMFuzzerTestOneInput(const uint8_t *data, size_t size)
{
    const QByteArray bytes(reinterpret_cast<const char *>(data), qsizetype(size));
    // Outside the try, so the list of recent sessions has to cope with bytes of any kind.
    SessionFile::recentSessions(bytes, "HD");
    try {
        const QByteArray plain = SessionFile::decode(bytes).bytes;
        // encode() gets the plain bytes alone, so they must still tell how the file was scrambled.
        if (SessionFile::encode(plain) != bytes || !SessionFile::decodesTo(bytes, plain))
            __builtin_trap();
        SessionFile::profilesMarkedIn(plain);
    } catch (const PrefsError &) {
    }
    return 0;
}
