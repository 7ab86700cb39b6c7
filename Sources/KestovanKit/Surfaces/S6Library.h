#pragma once

#include "KestovanKit/Surfaces/PortableLayout.h"

// The layouts that a profile keeps, each under its own name.
namespace S6Library {

// In place of the one with its name, or at the end under a name that is free.
QList<PortableLayout> adding(PortableLayout layout, QList<PortableLayout> to, bool replacing);
// "Mix 2", "Mix 3"...: never the name itself.
QString uniqueName(const QString &name, const QList<PortableLayout> &in);

} // namespace S6Library
