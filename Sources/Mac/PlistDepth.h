#pragma once

#include <QByteArray>

// Whether a property list can be taken apart safely. The parser follows any nesting until the
// stack ends, and builds a shared part again wherever it is used, which a small file can use to
// fill the memory.
bool plistIsShallow(const QByteArray &bytes, int deepest);
