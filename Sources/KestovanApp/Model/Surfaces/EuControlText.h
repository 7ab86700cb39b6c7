#pragma once

#include "KestovanKit/Surfaces/EuControlChanges.h"

// "2 EuControl options, soft keys and 1 knob map".
QString euconSummary(const QList<EuControl::Change> &changes);
// Whether a sentence with that summary speaks of one thing.
bool euconIsOne(const QList<EuControl::Change> &changes);

// "General · Show Meter Clip" for "Gen/ShowMeterClip".
QString euconOptionTitle(const QString &key);
