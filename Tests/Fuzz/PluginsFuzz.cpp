#include "Fuzz/Seeds.h"
#include "KestovanKit/Plugins/AaxCache.h"
#include "KestovanKit/Plugins/PluginBundle.h"
#include "KestovanKit/Plugins/PluginMakers.h"
#include "Mac/Plist.h"
#include "Studio/Samples/PluginSamples.h"

// What plug-ins and Pro Tools leave in folders that anybody can write to.

using namespace PluginSamples;

extern "C" int LLVMFuzzerInitialize(int *argc, char ***argv)
{
    // Text, a whole number, a fraction and a truth value, so that the XML and the binary seed both
    // start with several types.
    const Value info =
        Value::Dictionary{{"CFBundleName", "Tape"}, {"List", Value::List{1, 1.5, true}}};
    return addSeeds(argc, argv,
                    {writePlist(info), writePlist(info, PlistForm::Binary),
                     executable({Processor::X86_64, Processor::Arm64}).left(4096),
                     cacheRecords({"A.aaxplugin", "A", "M", "Mker", "Prod", 1, {{"Code"}}}),
                     "Copyright © 2020-2024 Maker. All rights reserved."});
}

extern "C" int LLVMFuzzerTestOneInput(const uint8_t *data, size_t size)
{
    const QByteArray bytes(reinterpret_cast<const char *>(data), qsizetype(size));
    parsePlist(bytes);
    PluginInventory::machOArchs(bytes);
    PluginInventory::copyrightCompany(QString::fromUtf8(bytes));
    for (const auto &variant : PluginCatalog::variants(bytes, {}))
        if (!variant.entryHex()) __builtin_trap(); // an insert that Pro Tools couldn't store
    return 0;
}
