#pragma once

#include "KestovanApp/Layout/Pane.h"
#include "KestovanApp/Model/Console/ConsoleEditor.h"

// The selected faders: where they are, what is on them, and the command that clears them.
class FaderPanel : public Pane {
public:
    explicit FaderPanel(ConsoleEditor &editor);
};
