#pragma once

#include "Studio/StudioScreen.h"

// An item of a program's menus; one with an empty title is a separator.
struct StudioMenuItem {
    QStringList path;
    StudioControl::Act pressed = {};
    bool enabled = true;
    bool checked = false;
    QString shortcut = {}; // "⇧⌘S"
};

// Submenus come from paths that begin alike.
StudioControl studioMenuBar(const QList<StudioMenuItem> &items);
