/*
 * Collects the plug-ins that a profile's settings refer to, as names by id. It goes through the
 * settings twice, first for single plug-ins and then for lists of favorites, and held picks the
 * captured value for both.
 */
#include "KestovanApp/Model/Plugins/PluginsUsed.h"

// The value that the profile holds of a setting, when it is of that kind.
static std::optional<QString> held(const Profile &profile, const Setting &setting,
                                   Setting::Control control)
{
    if (setting.control != control) return {};
    const auto captured = profile.settings.constFind(setting.label);
    // A setting captured without spans counts as not held, which also keeps first() from being
    // called on an empty list.
    if (captured == profile.settings.constEnd() || captured->spans.isEmpty()) return {};
    return captured->spans.first();
}

QMap<QString, QString> pluginsUsed(const Profile &profile, const QList<Setting> &settings,
                                   const QMap<QString, QString> &names)
{
    QMap<QString, QString> used;
    for (const Setting &setting : settings) {
        const auto hex = held(profile, setting, Setting::Control::Plugin);
        const auto id = hex ? Setting::pluginId(*hex) : std::nullopt;
        if (id) used.insert(*id, Setting::pluginName(*hex).value_or(*id));
    }
    // Runs second, so for an id found in both passes the name from here replaces the earlier one.
    for (const Setting &setting : settings) {
        const auto hex = held(profile, setting, Setting::Control::PluginList);
        const auto favorites = hex ? Setting::favorites(*hex) : std::nullopt;
        // The name in the list goes first, then the one in names, and last the id itself, so an
        // unknown plug-in is still listed.
        for (const FavoritePlugin &plugin : favorites.value_or(QList<FavoritePlugin>()))
            used.insert(plugin.id, plugin.name.value_or(names.value(plugin.id, plugin.id)));
    }
    return used;
}
