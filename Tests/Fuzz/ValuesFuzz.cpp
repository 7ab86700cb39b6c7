/*
 * Takes arbitrary bytes as a setting's value, once as hex and once as text, and runs them through
 * the code that reads, compares and describes values. Apart from the favourites, which must
 * survive a round trip, it is enough that nothing crashes or throws.
 */
#include "Fuzz/Seeds.h"
#include "KestovanKit/Preferences/FileSettings.h"

// What a preferences file, or a profile from somewhere else, gives as a setting's value.

extern "C" int LLVMFuzzerInitialize(int *argc, char ***argv)
{
    // The stars take the values for granted: these names must make valid entries, or there is no
    // seed.
    const QString insert = *PluginEntry::insert("EQ III", "DigiEQ3 7bst", 1, 1);
    const QString list = Setting::favoritesHex({insert, *PluginEntry::audioSuite("DigiGainAS01")});
    return addSeeds(argc, argv,
                    {*bytesFromHex(insert), *bytesFromHex(list),
                     QByteArray::fromHex("0100000001000000410300000000ff5a"),
                     "Pro Tools Custom Hotkeys\nMute\tM\n", "{\"1\":\"a fade\"}"});
}

extern "C" int LLVMFuzzerTestOneInput(const uint8_t *data, size_t size)
{
    const QByteArray bytes(reinterpret_cast<const char *>(data), qsizetype(size));
    const QString hex = hexText(bytes);
    // A list that can be read at all must be written back to the same hex, or saving it unchanged
    // would alter the file.
    if (const auto entries = Setting::favoriteEntries(hex);
        entries && Setting::favoritesHex(*entries) != hex)
        __builtin_trap();

    Setting setting;
    for (const Setting::Control control :
         {Setting::Control::Plugin, Setting::Control::PluginList,
          Setting::Control::WorkspacePresets, Setting::Control::Number}) {
        setting.control = control;
        setting.describe({hex});
        setting.isKnown({hex});
    }
    // The last one is empty: a number without a known format must be handled too.
    for (const std::optional<Setting::NumberFormat> format :
         {std::optional(Setting::NumberFormat::Float),
          std::optional(Setting::NumberFormat::LinearDecibels),
          std::optional<Setting::NumberFormat>()}) {
        setting.format = format;
        setting.number(hex);
    }
    // Bytes that aren't valid UTF-8 become replacement characters, so this text may differ from
    // the input.
    const QString text = QString::fromUtf8(bytes);
    FileSettings::same(text, "{}");
    for (const char *file : {"PTCustomHotkeys.txt", "PTCustomTags.txt"}) {
        setting.file = file;
        FileSettings::describe(setting, text);
    }
    return 0;
}
