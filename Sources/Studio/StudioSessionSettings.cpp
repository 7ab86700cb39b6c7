#include "Studio/StudioProToolsScreen.h"

// The preferences that sessions store; of the Options menu it is those of that scope.
static const QStringList labels{
    "Display / General Color / Default Clip Color Coding",
    "Display / General Color / Default Track Color Coding",
    "Display / Marker Colors / Timeline Marker Rulers",
    "Display / Marker Colors / Tracks",
    "Display / Basics / dropdown 1",
    "Operation / User Media and Settings Location / Show Sound Libraries in Workspace/Locations",
    "Operation / Misc / number field 1",
    "Operation / Record / PEC/Direct Style Input Monitoring",
    "Operation / Record / number field 1",
    "Operation / Transport / Latch Forward/Rewind",
    "Operation / Transport / number field 1",
    "Operation / Transport / number field 2",
    "Mixing / Automation / Coalesce Trim Automation",
    "Processing / Import / Convert Imported \".wav\" Files to AES31/Broadcast Wave",
    "MIDI / Basics / Display Events as Modified by Real-Time Properties",
    "MIDI / Basics / Automatically Create Click Track in New Sessions",
    "MIDI / Basics / dropdown 2",
    "MIDI / Basics / number field 2",
    "MIDI / Note Display / Note Display"};

QList<StudioProToolsScreen::Kept> StudioProToolsScreen::keptInSessions()
{
    QList<Kept> kept;
    for (const QString &label : labels)
        if (const Setting *setting = maps().settings.setting(label))
            kept << Kept{label, setting->spans, setting->factory};
    for (const LiveSetting &setting : maps().live.settings) {
        if (setting.scope != u"session") continue;
        const auto place = setting.prefs.value_or(LiveSetting::PrefsPlace());
        const QString factory = setting.factory.value_or("off");
        kept << Kept{setting.id, place.spans, place.values.value(factory, {factory})};
    }
    return kept;
}

void StudioProToolsScreen::takeSettings(const QMap<QString, QStringList> &ofSession)
{
    for (const Kept &each : keptInSessions())
        if (ofSession.contains(each.key)) keep(each.key, each.spans, ofSession[each.key]);
}

QMap<QString, QStringList> StudioProToolsScreen::settingsForSession()
{
    QMap<QString, QStringList> settings;
    const Memory memory = this->memory();
    for (const Kept &each : keptInSessions())
        settings.insert(each.key, value(memory, each.key, each.spans, each.factory));
    return settings;
}
