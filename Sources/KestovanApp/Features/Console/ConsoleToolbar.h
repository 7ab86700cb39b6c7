#pragma once

#include "KestovanApp/Layout/Records.h"
#include "KestovanApp/Model/Console/ConsoleEditor.h"

Group consoleToolbar(ConsoleEditor &editor);
// Ways to a session: the one in Pro Tools, the templates, any other.
QList<Action> sessionEntries(ConsoleEditor &editor);
// What the window is about while no session is open.
Group consoleInvitation(ConsoleEditor &editor);
