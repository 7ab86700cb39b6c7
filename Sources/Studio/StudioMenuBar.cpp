/*
 * Turns a flat list of menu items into the tree of controls that Accessibility shows, one level of
 * the paths at a time.
 */
#include "Studio/StudioMenuBar.h"

static void addShortcut(StudioControl &control, const QString &shortcut)
{
    if (shortcut.isEmpty()) return;
    // Accessibility counts Shift as 1, Option as 2, Control as 4 and a missing Command as 8: "⇧⌘S"
    // gives 1, "⌥S" gives 10.
    const int modifiers = (shortcut.contains(u'⇧') ? 1 : 0) | (shortcut.contains(u'⌥') ? 2 : 0) |
                          (shortcut.contains(u'⌃') ? 4 : 0) | (shortcut.contains(u'⌘') ? 0 : 8);
    control.attributes.insert("AXMenuItemCmdChar", shortcut.last(1));
    control.attributes.insert("AXMenuItemCmdModifiers", double(modifiers));
}

static QList<StudioControl> level(const QList<StudioMenuItem> &items, int depth)
{
    QList<StudioControl> controls;
    // Each round must move i on, either past a whole submenu or past one item. Paths need more
    // than depth parts.
    for (qsizetype i = 0; i < items.size();) {
        const StudioMenuItem &item = items[i];
        QList<StudioMenuItem> below;
        // Only neighbours are joined: two runs of "File" items with "Edit" between them make two
        // File menus.
        while (i < items.size() && items[i].path.size() > depth + 1 &&
               items[i].path[depth] == item.path[depth])
            below << items[i++];
        StudioControl control{depth ? "AXMenuItem" : "AXMenuBarItem", item.path[depth]};
        if (below.isEmpty()) {
            ++i;
            control.attributes.insert("AXEnabled", double(item.enabled));
            if (item.checked) control.attributes.insert("AXMenuItemMarkChar", "✓");
            // A disabled item offers no press at all.
            if (item.enabled && item.pressed) control.actions.insert("AXPress", item.pressed);
            addShortcut(control, item.shortcut);
        } else {
            control.children << StudioControl{"AXMenu", "", {}, level(below, depth + 1)};
        }
        controls << control;
    }
    return controls;
}

StudioControl studioMenuBar(const QList<StudioMenuItem> &items)
{
    return {"AXMenuBar", "", {}, level(items, 0)};
}
