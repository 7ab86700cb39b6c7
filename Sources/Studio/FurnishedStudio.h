#pragma once

#include "Studio/Studio.h"

// Fills a new studio Mac with what its people have: Pro Tools as it was left, sessions, templates,
// plug-ins, EuControl, profiles here and on a drive, and other rigs. One that has a Pro Tools
// already stays as it is.
void furnish(Studio &studio);
