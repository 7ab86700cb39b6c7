#pragma once

#include "Studio/StudioSeat.h"

#include <QWidget>

// What the programs that a person starts have in common: their bundle lies on the studio Mac, and
// the real screen answers for it.

// Copies a bundle of the build there, as a person installs it.
void putBundle(Studio &studio, const QString &real, const QString &folder);

// The bundle that this process was started from.
QString ownBundle();

void savePicture(QWidget &window, const QString &file);
