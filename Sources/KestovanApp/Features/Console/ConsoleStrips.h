#pragma once

#include "KestovanApp/Layout/Records.h"
#include "KestovanApp/Layout/Strips.h"
#include "KestovanApp/Model/Console/ConsoleEditor.h"

// A fader as the console's picture shows it, and as a screen reader tells it.
struct ConsoleFader {
    Strip strip;
    QString label;
    bool operator==(const ConsoleFader &) const = default;
};

// All faders: the locks, the layout, or the layout that is previewed.
QList<ConsoleFader> describeFaders(const ConsoleEditor &editor);

// In Pro Tools' colour for it; grey when it has none.
QColor colourOf(const S6::Track &track, const PTPalette &palette);

// The one command for faders, on a strip or all that are selected: clear them, or unlock them.
Action clearAction(ConsoleEditor &editor, std::optional<int> fader);

S6Editor::Click clickOf(Qt::KeyboardModifiers modifiers);
