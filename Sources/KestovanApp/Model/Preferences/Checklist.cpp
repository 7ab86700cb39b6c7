/*
 * Lists what a person would have to set by hand to match a profile, and where in Pro Tools to find
 * it. The differences come from Comparison's plan, first the settings and then those kept in files
 * of their own.
 */
#include "KestovanApp/Model/Preferences/Checklist.h"

#include "KestovanKit/Preferences/FileSettings.h"

// The file's name is tested first, then the kind of control, then the tab. A group that repeats
// the tab is left out: tab and group "Peripherals" give just "Setup › Peripherals".
QString locationOf(const Setting &setting)
{
    static const QMap<QString, QString> otherDialogs{
        {"Peripherals", "Setup › Peripherals"},
        {"Playback Engine", "Setup › Playback Engine"},
        {"MIDI Input Filter", "Setup › MIDI › MIDI Input Filter"},
        {"Bounce Mix", "File › Bounce Mix"}};
    const QString file = setting.file.value_or(QString());
    if (file.endsWith("PTCustomHotkeys.txt")) return "Setup › Keyboard Shortcuts";
    if (file.endsWith("PTCustomTags.txt")) return "Pro Tools' tags";
    if (setting.control == Setting::Control::Presets) return setting.title + " › Quick Presets 1–5";
    if (setting.control == Setting::Control::PluginList)
        return setting.title.startsWith("AudioSuite") ? "AudioSuite menu › Favorites"
                                                      : "Insert plug-in menu › Favorites";
    QStringList parts{otherDialogs.value(setting.tab, "Setup › Preferences › " + setting.tab)};
    for (const QString &group : setting.groups)
        if (!group.isEmpty() && group != setting.tab) parts << group;
    return parts.join(" › ");
}

QList<ChecklistItem> checklist(const Comparison &compare, const Profile &profile)
{
    const MergeEngine::Plan plan = compare.profilePlan(profile);
    QList<ChecklistItem> items;
    const auto add = [&](const Setting &setting, const QString &current, const QString &wanted) {
        items << ChecklistItem{setting.label, compare.displayTitle(setting), locationOf(setting),
                               current, wanted};
    };
    // countedChanges leaves out values that the Pro Tools window already showed, so nobody is sent
    // to change them.
    for (const MergeEngine::Change &change : compare.countedChanges(plan))
        add(change.setting, compare.currentValue(change.setting),
            compare.display(change.setting, change.toHex));
    // A file whose label isn't in the map has no title or place to show and is passed over.
    for (const auto &[label, text] : plan.fileChanges.asKeyValueRange())
        if (const Setting *setting = compare.map().setting(label))
            add(*setting, compare.currentValue(*setting), FileSettings::describe(*setting, text));
    return items;
}
