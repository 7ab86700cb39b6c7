/*
 * Applies three bounce edits to arbitrary session bytes and checks that an edit is finished after
 * one pass: applied to its own result, it must find nothing left to change. Bytes that can't be
 * decoded or edited may be refused with a PrefsError.
 */
#include "Fuzz/Seeds.h"
#include "KestovanKit/Sessions/BounceEdit.h"
#include "KestovanKit/Sessions/SessionFile.h"
#include "Studio/Samples/BounceSample.h"
#include "Studio/Samples/SessionSample.h"

extern "C" int LLVMFuzzerInitialize(int *argc, char ***argv)
{
    QList<QByteArray> seeds;
    // A plain bounce, one with a folder path and file name, and one of another type without a
    // subfolder. Scrambling 0 keeps the block's bytes open to the fuzzer's changes.
    for (const BounceSample &bounce :
         {BounceSample(), BounceSample{.folder = {"Users", "anna"}, .fileName = "Final"},
          BounceSample{.type = 8, .subfolder = {}}})
        seeds += SessionSample::make({.scrambling = 0, .blocks = {bounce.block()}});
    return addSeeds(argc, argv, seeds);
}

namespace {

// The last three fields are optional, so a block may end right after file_name.
const auto schema = BlockSchema::fromJson(R"({"blocks": {"204B": [
    {"name": "head", "bytes": 10}, {"name": "options", "bytes": 17},
    {"name": "folder", "list": [{"name": "piece", "text": true}]},
    {"name": "file_name", "text": true}, {"name": "subfolder", "text": true, "optional": true},
    {"name": "options2", "bytes": 1, "optional": true},
    {"name": "format", "rest": true, "optional": true}]}})");

// The long and the short subfolder name give the block different lengths, which the edit has to
// carry through.
const QList<BounceEdit> edits{BounceEdit::cleanUp(),
                              {.destination = BounceMix::Destination::Prompt,
                               .subfolder = "Another folder for bounces",
                               .fileType = BounceMix::FileType::Aiff,
                               .sampleRate = 96000},
                              {.subfolder = "B", .clearSavedFolder = true, .padToFrame = true}};

} // namespace

extern "C" int LLVMFuzzerTestOneInput(const uint8_t *data, size_t size)
{
    const QByteArray bytes(reinterpret_cast<const char *>(data), qsizetype(size));
    for (const BounceEdit &edit : edits) {
        // Within the loop, so that a refusal of one edit doesn't keep the next from its turn.
        try {
            const auto edited = edit.edited(SessionFile::decode(bytes).bytes, schema, "Song.ptx");
            if (edited && edit.edited(*edited, schema, "Song.ptx")) __builtin_trap();
        } catch (const PrefsError &) {
        }
    }
    return 0;
}
