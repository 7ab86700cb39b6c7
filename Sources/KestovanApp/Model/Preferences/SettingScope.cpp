/*
 * Sorts settings by where their value is kept and puts that into words for the person. scopeOf
 * checks the tab, then two fixed sets of labels, then the setting's own room flag, and the first
 * match wins. labelOf and helpOf turn the result into a short tag and a longer explanation, while
 * isSessions asks only whether a session holds the value. The sets hold exact label texts, so a
 * label that is reworded elsewhere drops out of its scope without notice.
 */
#include "KestovanApp/Model/Preferences/SettingScope.h"

static bool followsSession(const Setting &setting)
{
    return setting.tab == "Bounce Mix" || setting.tab == "MIDI Input Filter";
}

const QSet<QString> &sessionStoredLabels()
{
    // Built on the first call and kept until the program ends, so callers may hold the reference.
    // The label broken over two literals is one entry that ends in "in Workspace/Locations"; the
    // space before the break belongs to it.
    static const QSet<QString> labels{
        "Display / General Color / Default Clip Color Coding",
        "Display / General Color / Default Track Color Coding",
        "Display / Marker Colors / Timeline Marker Rulers",
        "Display / Marker Colors / Tracks",
        "Display / Basics / dropdown 1",
        "Operation / User Media and Settings Location / Show Sound Libraries in "
        "Workspace/Locations",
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
        "MIDI / Note Display / Note Display",
    };
    return labels;
}

const QSet<QString> &quitOnlyLabels()
{
    static const QSet<QString> labels{
        "Plug-in Favorites / Insert Favorites", "Plug-in Favorites / AudioSuite Favorites",
        "Keyboard Shortcuts / Custom Shortcuts", "Workspace Presets / Workspace Presets"};
    return labels;
}

// True exactly when scopeOf gives FollowsSession or PerSession; a test added to one of the two
// belongs in the other.
bool isSessions(const Setting &setting)
{
    return followsSession(setting) || sessionStoredLabels().contains(setting.label);
}

// The order settles overlaps: a setting with room set whose label is also in sessionStoredLabels
// is PerSession, not Room. Global and ThisMac are never results here.
std::optional<SettingScope> scopeOf(const Setting &setting)
{
    if (followsSession(setting)) return SettingScope::FollowsSession;
    if (sessionStoredLabels().contains(setting.label)) return SettingScope::PerSession;
    if (quitOnlyLabels().contains(setting.label)) return SettingScope::AtQuit;
    // The explicit optional gives both branches a common type.
    return setting.room ? std::optional(SettingScope::Room) : std::nullopt;
}

QString labelOf(SettingScope scope)
{
    // Without a default case, a compiler can point out a scope that has no text yet.
    switch (scope) {
    case SettingScope::PerSession:
    case SettingScope::FollowsSession:
        return "per session";
    case SettingScope::AtQuit:
        return "at quit";
    case SettingScope::Room:
        return "room";
    case SettingScope::Global:
        return "global";
    case SettingScope::ThisMac:
        return "this Mac";
    }
    return {};
}

QString helpOf(SettingScope scope)
{
    switch (scope) {
    case SettingScope::PerSession:
        return "Saved inside each session and template - the open session's value is the one Pro "
               "Tools uses";
    case SettingScope::FollowsSession:
        return "Every session keeps its own; Pro Tools writes the last session's back into its "
               "preferences when it quits";
    case SettingScope::AtQuit:
        return "Pro Tools writes this only when it quits";
    case SettingScope::Room:
        return "Belongs to the studio rather than the person (interface, monitoring, sync) - see "
               "Settings › Room Settings";
    case SettingScope::Global:
        return "Pro Tools keeps the last value used, across sessions";
    case SettingScope::ThisMac:
        return "A setting of this Mac, not of Pro Tools - set as soon as this profile becomes "
               "current, no Load needed";
    }
    return {};
}
