/*
 * One table ties category bits to their names, and its row order is the display order. Both
 * functions walk it, so moving a row changes the lists and the places alike.
 */
#include "KestovanKit/Plugins/PluginCategory.h"

#include <algorithm>
#include <array>

namespace {

struct Category {
    quint32 bit;
    const char *name;
};
constexpr std::array<Category, 13> categories{{
    {PluginCategory::eq, "EQ"},
    {PluginCategory::dynamics, "Dynamics"},
    {0x4, "Pitch Shift"},
    {0x8, "Reverb"},
    {0x10, "Delay"},
    {0x20, "Modulation"},
    {0x40, "Harmonic"},
    {0x80, "Noise Reduction"},
    {0x100, "Dither"},
    {0x200, "Sound Field"},
    {PluginCategory::instrument, "Instrument"},
    {0x2000, "Effect"},
    {0x10000, "MIDI Effect"},
}};

} // namespace

QStringList PluginCategory::names(quint32 bits)
{
    // 0x3 gives "EQ" and "Dynamics". Unknown bits are passed over, and "Other" appears only when
    // no known bit is set.
    QStringList names;
    for (const Category &category : categories)
        if (bits & category.bit) names << category.name;
    return names.isEmpty() ? QStringList{"Other"} : names;
}

int PluginCategory::order(const QString &name)
{
    const auto found =
        std::find_if(categories.begin(), categories.end(), [&](const Category &category) {
            return name == QLatin1StringView(category.name);
        });
    // A name not in the table, "Other" included, gets 13, the place after the last row.
    return int(found - categories.begin());
}
