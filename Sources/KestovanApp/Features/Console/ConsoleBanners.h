#pragma once

#include "KestovanApp/Layout/Records.h"
#include "KestovanApp/Model/Console/ConsoleEditor.h"

// What needs a word above the console: lost track names, what the last operation did or why it
// didn't, and what to do with picked tracks.
QList<Part> consoleBanners(ConsoleEditor &editor);
