#pragma once

#include "KestovanApp/Layout/Records.h"

class QWidget;

// A push button or, when the action has a tick, a tick box or switch: made when there is none yet,
// and brought up to date. A submenu or popover opens on it; what `run` does comes with a submenu.
void setButton(QWidget *&button, const Action &action);

// How a control that setButton made looks; Style asks.
Action::Look lookOf(const QWidget *control);
