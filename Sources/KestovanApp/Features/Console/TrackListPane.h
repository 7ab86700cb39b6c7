#pragma once

#include "KestovanApp/Layout/Pane.h"
#include "KestovanApp/Model/Console/ConsoleEditor.h"

// The session's tracks: found by name and kind, picked, and dragged onto faders.
class TrackListPane : public Pane {
public:
    explicit TrackListPane(ConsoleEditor &editor);
};
