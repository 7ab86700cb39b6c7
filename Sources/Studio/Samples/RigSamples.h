#pragma once

#include "Studio/Studio.h"

// Three more studio Macs beside this one: their plug-in lists in the shared rigs folder, with what
// rigs differ in: versions, plug-ins that are missing, set aside or only there.
void installRigs(Studio &studio);
// In another rig folder than the usual one.
void installRigs(Studio &studio, const QString &folder);
