/*
 * Reads arbitrary bytes as a preferences file and traps when a field's range leaves its block or
 * when a splice disturbs more than the range it replaces. A PrefsError is a fair answer to damaged
 * bytes and ends that attempt quietly.
 */
#include "Fuzz/Seeds.h"
#include "KestovanKit/Preferences/PrefsFile.h"
#include "KestovanKit/Preferences/PrefsHealth.h"
#include "Studio/Samples/BlockFile.h"

using namespace BlockFile;

extern "C" int LLVMFuzzerInitialize(int *argc, char ***argv)
{
    // A text and a list of two entries, as the schema has them for 1001. The first seed adds an
    // "x", which fills the optional byte "more".
    const QByteArray nested =
        text("a") + list({text("b") + number(5, 2), text("c") + number(6, 2)});
    return addSeeds(
        argc, argv,
        {preferences({{1, 0x1001, nested + "x"}, {1, 0x1001, nested}, {2, 0x1002, "12"}})});
}

namespace {

const auto schema = BlockSchema::fromJson(R"({"blocks": {
    "1001": [{"name": "text", "text": true},
             {"name": "list", "list": [{"name": "name", "text": true}, {"name": "kind", "bytes": 2}]},
             {"name": "more", "bytes": 1, "optional": true}, {"name": "rest", "rest": true}],
    "1002": [{"name": "all", "rest": true}]}})");

void require(bool holds)
{
    // A trap stops the process in release builds too, where an assert would be gone.
    if (!holds) __builtin_trap();
}

// What a change of length must leave as it is.
void splice(const PrefsFile &file, PrefsFile::Range range)
{
    // Four bytes replace the range: a payload of 10 bytes shrinks by 6, an empty one grows by 4.
    QByteArray changed;
    try {
        changed = PrefsFile::splice(file.bytes(), range, "with");
    } catch (const PrefsError &) {
        return;
    }
    const PrefsFile after(changed, schema);
    const auto blocks = file.blocks(), now = after.blocks();
    require(blocks.size() == now.size());
    for (qsizetype i = 0; i < blocks.size(); ++i)
        require(blocks[i].key() == now[i].key());
    require(file.indexEntries().entries == after.indexEntries().entries);
    // The input may have been unhealthy before, so the splice is held to adding no findings rather
    // than to having none.
    require(PrefsHealth::check(changed, after.headerLength()).size() <=
            PrefsHealth::check(file.bytes(), file.headerLength()).size());
}

} // namespace

extern "C" int LLVMFuzzerTestOneInput(const uint8_t *data, size_t size)
{
    const QByteArray bytes(reinterpret_cast<const char *>(data), qsizetype(size));
    // Outside the try: the health check has to take any bytes without throwing.
    PrefsHealth::check(bytes);
    try {
        const PrefsFile file(bytes, schema);
        file.indexEntries();
        // A splice copies and reads the whole file again, so eight blocks at most keep one input
        // quick.
        for (const PrefsBlock &block :
             file.blocks().first(std::min<qsizetype>(file.blocks().size(), 8))) {
            try {
                for (const auto &range : file.fields(block.key()))
                    require(range.start <= range.end && range.end <= block.end());
            } catch (const PrefsError &) {
            }
            splice(file, {block.payload(), block.end()});
        }
    } catch (const PrefsError &) {
    }
    return 0;
}
