#pragma once

#include "KestovanApp/Layout/Records.h"

class QWidget;

// The entries of a menu, a menu bar or the menu of the system's bar. What stays is kept, so an open
// menu stays open.
void setMenu(QWidget *menu, const QList<Action> &actions);

// Opens at a point of the screen, and is gone once it closes.
void openMenu(QWidget *owner, const QPoint &where, const QList<Action> &actions,
              const Handler<void()> &closes = {});

// A button that shows which choice holds, and offers all of them.
Action popUp(const QString &name, const QStringList &choices, int chosen,
             const Handler<void(int)> &choose);
// Those choices alone, the one that holds ticked.
QList<Action> choices(const QStringList &titles, int chosen, const Handler<void(int)> &choose);
