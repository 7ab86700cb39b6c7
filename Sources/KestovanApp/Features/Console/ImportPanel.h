#pragma once

#include "KestovanApp/Layout/Pane.h"
#include "KestovanApp/Model/Console/ConsoleEditor.h"

// Layouts kept elsewhere: looked at on the console, and brought into the session.
class ImportPanel : public Pane {
public:
    explicit ImportPanel(ConsoleEditor &editor);
};
