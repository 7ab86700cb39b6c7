#pragma once

#include "KestovanKit/Base/Record.h"

#include <QStringList>

// One item of Pro Tools' menus.
struct MenuItemInfo {
    QStringList path; // the menu's title first, the item's own last
    bool enabled = true;
    bool checked = false;
    std::optional<QString> mark; // the character beside it
    bool hasSubmenu = false;
    std::optional<QString> shortcut; // "⇧⌘S"

    template <class Members>
    static void members(Members &m)
    {
        m("path", &MenuItemInfo::path);
        m("enabled", &MenuItemInfo::enabled);
        m("checked", &MenuItemInfo::checked);
        m("mark", &MenuItemInfo::mark);
        m("hasSubmenu", &MenuItemInfo::hasSubmenu);
        m("shortcut", &MenuItemInfo::shortcut);
    }
    bool operator==(const MenuItemInfo &) const = default;
};
