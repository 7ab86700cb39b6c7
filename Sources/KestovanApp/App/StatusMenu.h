#pragma once

#include "KestovanApp/Layout/Records.h"
#include "KestovanApp/Model/AppModel.h"

// The program in the Mac's menu bar: an icon that tells whether somebody is needed, the current
// profile's name, and the commands for every day.
enum class MenuBarState { Normal, Attention, Waiting, Idle };
MenuBarState menuBarState(const AppModel &model);
QString menuBarTitle(const AppModel &model);
QString menuBarSymbol(MenuBarState state);
Tone menuBarTone(MenuBarState state);

QList<Action> statusMenu(AppModel &model);
QList<Action> helpMenu(AppModel &model);
// One line about Pro Tools and the open session.
QString statusLine(const AppModel &model);
