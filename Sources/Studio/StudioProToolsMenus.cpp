/*
 * Builds the menu items of the studio's Pro Tools for one drawing. Fixed menus come from text
 * tables, the switches and choices between them from the live map and the values now held.
 * menuItems() joins these in menu bar order and then attaches actions to single items by their
 * path, so a title in a table and the path given to on() must match exactly.
 */
#include "KestovanKit/ProTools/PrefsControl.h"
#include "Studio/Studio.h"
#include "Studio/StudioProToolsScreen.h"

// Titles by menu, "-" for a line between them; a shortcut stands behind two blanks. Items that
// begin with "*" need a session.
static const char menuTable[] = R"(
Apple: About This Mac | System Settings… | - | Force Quit…  ⌥⌘⎋
Pro Tools: About Pro Tools | - | Hide Pro Tools  ⌃⌘H | - | Quit Pro Tools  ⌘Q
File: New…  ⌘N | Open Session…  ⌘O | - | *Close Session  ⇧⌘W | *Save  ⌘S | *Save As… | *Save Copy In… | *Revert to Saved | - | *Bounce Mix  ⌥⌘B
Edit: *Undo  ⌘Z | *Redo  ⇧⌘Z | - | *Cut  ⌘X | *Copy  ⌘C | *Paste  ⌘V | *Clear  ⌘B | - | *Select All  ⌘A | *Duplicate  ⌘D | *Consolidate Clip  ⌥⇧3
View: *Narrow Mix  ⌥⌘M | *Main Counter | *Rulers
Track: *New…  ⇧⌘N | *Duplicate…  ⌥⇧D | *Delete… | *Create Click Track
Clip: *Mute/Unmute  ⌘M | *Lock/Unlock  ⌘L | *Group  ⌥⌘G | *Loop…  ⌥⌘L
Event: *Time Operations | *Tempo Operations | *Identify Beat…  ⌘I
)";
static const char audioSuiteMenu[] = R"(
AudioSuite: *EQ › EQ 3 1-Band | *EQ › EQ 3 7-Band | *Dynamics › Dynamics 3 Compressor/Limiter | *Pitch Shift › Pitch II | *Time Shift › Time Compression Expansion | *Other › Gain | *Other › Invert | *Other › Normalize | *Other › Reverse
)";
static const char laterMenus[] = R"(
Setup: Hardware… | Playback Engine | *Session  ⌘2 | I/O… | Peripherals | MIDI › MIDI Input Filter | - | Keyboard Shortcuts… | Preferences…
Window: *Mix  ⌘= | *Edit | *Transport  ⌘1 | *Memory Locations  ⌘5 | *Big Counter  ⌘3
Help: Pro Tools Help | Keyboard Shortcuts
)";

static QList<StudioMenuItem> fromTable(const char *table, bool session)
{
    QList<StudioMenuItem> items;
    for (const QString &line : QString::fromUtf8(table).split(u'\n', Qt::SkipEmptyParts)) {
        // Under File, "*Bounce Mix  ⌥⌘B" becomes the path File, Bounce Mix with the shortcut ⌥⌘B,
        // enabled only with a session. A "-" gets an empty last title, and each " › " adds a level
        // to the path.
        const QString menu = line.section(": ", 0, 0);
        for (QString entry : line.section(": ", 1).split(" | ")) {
            StudioMenuItem item;
            item.enabled = !entry.startsWith(u'*') || session;
            if (entry.startsWith(u'*')) entry.remove(0, 1);
            item.shortcut = entry.section("  ", 1);
            const QString title = entry.section("  ", 0, 0);
            item.path = QStringList(menu) + (title == u"-" ? QStringList("") : title.split(" › "));
            items << item;
        }
    }
    return items;
}

QList<StudioMenuItem> StudioProToolsScreen::options(const Memory &memory)
{
    const bool session = !m_proTools.session().isEmpty() && !m_proTools.isOpening();
    const QSet<QString> refused = this->refused.now();
    QList<StudioMenuItem> items;
    for (const LiveSetting &setting : maps().live.settings) {
        const auto place = setting.prefs.value_or(LiveSetting::PrefsPlace());
        const QString factory = setting.factory.value_or("off");
        // A setting without a place in the preferences has no spans and no named values. Its
        // factory value is then the name itself, say "off"; a press keeps "on" under its id, and
        // the next drawing reads that back.
        const QStringList held =
            value(memory, setting.id, place.spans, place.values.value(factory, {factory}));
        // Goes back from the held value to its name. One that has no name stands for itself by its
        // first part, and no option is checked unless it is called the same.
        const QString now = place.values.key(held, held.value(0));
        const auto add = [&](const QStringList &path, const QString &next, bool checked) {
            const QStringList value = place.values.value(next, {next});
            const bool refuses = refused.contains(setting.id);
            const auto press = [=, this] {
                // A refused item can still be pressed, but keeps nothing.
                if (!refuses) keep(setting.id, place.spans, value);
            };
            items << StudioMenuItem{path, press, session, checked};
        };
        if (setting.path) add(*setting.path, now == u"on" ? "off" : "on", now == u"on");
        for (const LiveOption &option : setting.options.value_or(QList<LiveOption>()))
            if (option.path) add(*option.path, option.name, option.name == now);
    }
    return items;
}

QList<StudioMenuItem> StudioProToolsScreen::menuItems(const Memory &memory)
{
    // Each key is both the tab of the settings map and the title of the dialog; the value is the
    // menu path that opens it. These tabs are left out of the Preferences below.
    static const QMap<QString, QStringList> ownWindows{
        {"Bounce Mix", {"File", "Bounce Mix"}},
        {"Playback Engine", {"Setup", "Playback Engine"}},
        {"Peripherals", {"Setup", "Peripherals"}},
        {"MIDI Input Filter", {"Setup", "MIDI", "MIDI Input Filter"}}};
    const bool session = !m_proTools.session().isEmpty() && !m_proTools.isOpening();
    QList<StudioMenuItem> items = fromTable(menuTable, session);
    // Favorites go in before the AudioSuite table, which puts them at the top of that menu.
    for (const QString &name : audioSuiteFavorites.now())
        items << StudioMenuItem{{"AudioSuite", name}, {}, session};
    items << fromTable(audioSuiteMenu, session) << options(memory)
          << fromTable(laterMenus, session);

    QStringList tabs;
    for (const Setting &setting : maps().settings.settings)
        if (!tabs.contains(setting.tab) && !ownWindows.contains(setting.tab) &&
            PrefsReading::of(setting))
            tabs << setting.tab;
    // Runs after all items are in the list. A path that isn't found is passed over silently, and
    // an item that no call names keeps the action it had.
    const auto on = [&](const QStringList &path, StudioControl::Act act) {
        for (StudioMenuItem &item : items)
            if (item.path == path) item.pressed = act;
    };
    on({"Setup", "Preferences…"}, [=, this] { openDialog("Pro Tools Preferences", tabs); });
    for (auto own = ownWindows.begin(); own != ownWindows.end(); ++own)
        on(*own, [this, tab = own.key()] { openDialog(tab, {tab}); });
    on({"File", "Close Session"}, [this] { m_proTools.closeSession(); });
    on({"File", "Save"}, [this] { m_proTools.saveSession(); });
    on({"Pro Tools", "Quit Pro Tools"}, [this] { m_proTools.quit(); });
    // Comes last so that it overrides whatever the tables and the session allowed.
    if (!m_proTools.isRunning())
        for (StudioMenuItem &item : items)
            item.enabled = false;
    return items;
}
