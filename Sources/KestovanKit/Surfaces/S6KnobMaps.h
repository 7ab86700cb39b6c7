#pragma once

#include "KestovanKit/Base/Markup.h"
#include "KestovanKit/Surfaces/KnobMap.h"

// The knob maps inside a session's S6 document.
namespace S6KnobMaps {

struct Entry {
    KnobMap map;
    Markup::Range range; // without the indentation before it
};

QList<Entry> read(const Markup &document);
// Gives the document these maps; one that it had keeps its text. Throws PrefsError when it has no
// place for them, or one that can't be read and would be lost.
void edit(Edits &edits, const Markup &document, const QList<KnobMap> &maps,
          const QString &fileName);

} // namespace S6KnobMaps
