#pragma once

#include "KestovanKit/Preferences/PrefsFile.h"
#include "KestovanKit/Preferences/Setting.h"

// Finds where a setting's bytes landed, from the file before and after Pro Tools changed it.
namespace PositionLearner {

struct Wanted {
    Setting setting;
    QStringList toHex;
};

// Only what could be found beyond doubt, by label. `taken`: places that are known to be others'.
QMap<QString, SpanRef> learn(const QList<Wanted> &wanted, const PrefsFile &before,
                             const PrefsFile &after, const QList<SpanRef> &taken);

} // namespace PositionLearner
