/*
 * Loads the table of settings from a bundled JSON resource and answers questions about it by label
 * or version. `overriding` works on a copy, so the map it is called on stays as loaded.
 */
#include "KestovanKit/Preferences/SettingsMap.h"

#include "KestovanKit/Base/PackageResources.h"
#include "KestovanKit/Preferences/ProTools.h"

SettingsMap SettingsMap::bundled(const AnyThread &mac)
{
    return decode<SettingsMap>(PackageResources::read(mac, "settings-map", "json"));
}

const Setting *SettingsMap::setting(const QString &label) const
{
    // The first of equal labels wins. The pointer leads into `settings`, so it holds only while
    // this map lives and its list stays unchanged.
    const auto found = std::find_if(settings.begin(), settings.end(),
                                    [&](const Setting &setting) { return setting.label == label; });
    return found == settings.end() ? nullptr : &*found;
}

SettingsMap SettingsMap::overriding(const QMap<QString, QList<SpanRef>> &spans) const
{
    SettingsMap map = *this;
    for (Setting &setting : map.settings) {
        const auto other = spans.constFind(setting.label);
        // A list of another length is passed over: one place given for a setting with two spans
        // leaves both as they were.
        if (other != spans.constEnd() && other->size() == setting.spans.size())
            setting.spans = *other;
    }
    return map;
}

bool SettingsMap::wasChecked(const std::optional<QString> &proToolsVersion) const
{
    // Without a list, or without a version to compare, the answer is false.
    const QStringList checked = checkedVersions.value_or(QStringList());
    return proToolsVersion &&
           std::any_of(checked.begin(), checked.end(), [&](const QString &version) {
               return ProTools::sameRelease(version, *proToolsVersion);
           });
}
