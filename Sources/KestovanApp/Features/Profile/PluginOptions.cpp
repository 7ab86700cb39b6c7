/*
 * Gathers the plug-ins that a setting can take, from the current preferences, the stored profiles,
 * the draft and the catalog. all() takes the slot path or the favorites path by the setting's
 * control, then drops repeats; used ones are added first, so they win over the catalog's. The
 * comparison, the catalog and the draft are taken once at construction, while the library's
 * profiles are read at each call.
 */
#include "KestovanApp/Features/Profile/PluginOptions.h"

#include "KestovanKit/Base/TextRules.h"
#include "KestovanKit/Plugins/PluginCategory.h"

using ProfileEdits::FavoriteEntry;

namespace {

// The detail joins the category names, as in "A + B", but the group is the first one alone, here
// A, or "Other" without any. A variant without an entry gets an empty value, which all() removes.
PluginOption option(const PluginCatalog::Variant &variant, const QString &title)
{
    const QStringList categories = variant.categoryNames();
    return {variant.entryHex().value_or(QString()), title, categories.join(" + "),
            categories.value(0, "Other")};
}

PluginOption usedBefore(const QString &hex, const QString &title)
{
    return {hex, title, "used before", "Used Before"};
}

} // namespace

PluginOptions::PluginOptions(const AppModel &model)
    : m_model(model), m_compare(model.prefs.compare()), m_catalog(model.prefs.pluginCatalog()),
      m_draft(model.draft.shownProfile().value_or(Profile()))
{
}

QList<PluginChoice> PluginOptions::choices(const Setting &slot) const
{
    // Keyed by value, so a plug-in held by several profiles becomes one choice.
    QMap<QString, QString> names; // by value
    // Only the first span is read. A holder without the setting, or with a value that yields no
    // plug-in name, adds nothing.
    const auto add = [&](const SavedPreferences &held) {
        const QStringList spans = held.settings.value(slot.label).spans;
        if (spans.isEmpty()) return;
        if (const auto name = Setting::pluginName(spans.first()))
            names.insert(spans.first(), *name);
    };
    add(m_compare->prefs().current);
    for (const StoredProfile &profile : m_model.library.profiles())
        add(profile.profile);
    add(m_draft);
    QList<PluginChoice> choices;
    for (const auto &[hex, name] : names.asKeyValueRange())
        choices << PluginChoice{name, hex};
    tolerantStableSort(choices, [](const PluginChoice &a, const PluginChoice &b) {
        return finderCompare(a.name, b.name) < 0;
    });
    return choices;
}

// Favorites held elsewhere that the draft lacks. Entries are compared by plugin and not by hex,
// and the first one found stays: current preferences come before profiles.
QList<FavoriteEntry> PluginOptions::usedFavorites(const Setting &setting) const
{
    QList<FavoriteEntry> found;
    const auto inDraft = ProfileEdits::favorites(setting, m_draft).value_or(QList<FavoriteEntry>());
    const auto isIn = [](const QList<FavoriteEntry> &entries, const FavoriteEntry &entry) {
        return std::ranges::any_of(
            entries, [&](const FavoriteEntry &one) { return one.plugin == entry.plugin; });
    };
    const auto add = [&](const SavedPreferences &held) {
        const QStringList spans = held.settings.value(setting.label).spans;
        if (spans.isEmpty()) return;
        const auto entries = ProfileEdits::favoritesIn(spans.first());
        for (const FavoriteEntry &entry : entries.value_or(QList<FavoriteEntry>()))
            if (!isIn(inDraft, entry) && !isIn(found, entry)) found << entry;
    };
    add(m_compare->prefs().current);
    for (const StoredProfile &profile : m_model.library.profiles())
        add(profile.profile);
    tolerantStableSort(found, [&](const FavoriteEntry &a, const FavoriteEntry &b) {
        return finderCompare(m_compare->describe(a.plugin), m_compare->describe(b.plugin)) < 0;
    });
    return found;
}

void PluginOptions::addSlots(QList<PluginOption> &options, const Setting &setting) const
{
    for (const PluginChoice &choice : choices(setting))
        options << usedBefore(choice.hex, choice.name);
    const auto required = ProfileEdits::requiredCategory(setting);
    // A variant with either stem set is left out. The categories are bits and one in common is
    // enough: with 4 required, 6 passes (6 & 4 is 4) and 3 doesn't (3 & 4 is 0). The used ones
    // above aren't filtered this way.
    for (const PluginCatalog::Variant &variant : m_catalog->insertVariants())
        if (!variant.inStem && !variant.outStem && (!required || variant.category & *required))
            options << option(variant, variant.name);
}

void PluginOptions::addFavorites(QList<PluginOption> &options, const Setting &setting) const
{
    for (const FavoriteEntry &entry : usedFavorites(setting))
        options << usedBefore(entry.hex, m_compare->describe(entry.plugin));
    // The title's beginning decides which variants are offered, so rewording that title would
    // change the list. Insert variants carry their width, which tells those of one name apart.
    if (setting.title.startsWith("AudioSuite")) {
        for (const auto &variant :
             PluginCatalog::preferredAudioSuite(m_catalog->audioSuiteVariants()))
            options << option(variant, variant.name);
    } else {
        for (const PluginCatalog::Variant &variant : m_catalog->insertVariants())
            options << option(variant, variant.name + " (" + variant.widthLabel() + ")");
    }
}

QList<PluginOption> PluginOptions::all(const Setting &setting) const
{
    QList<PluginOption> options;
    QSet<QString> listed{QString()}; // a variant that no preference can hold has no value
    if (setting.control == Setting::Control::Plugin) {
        addSlots(options, setting);
    } else {
        addFavorites(options, setting);
        // Favorites that the draft already has are not offered again. A slot has no such step, so
        // its present plug-in stays in the list.
        const auto held = ProfileEdits::favorites(setting, m_draft);
        for (const FavoriteEntry &entry : held.value_or(QList<FavoriteEntry>()))
            listed.insert(entry.hex);
    }
    // The test remembers what it has seen, so the first option of each value stays: values A, B, A
    // become A, B.
    options.removeIf([&](const PluginOption &option) {
        const bool again = listed.contains(option.hex);
        listed.insert(option.hex);
        return again;
    });
    return options;
}
