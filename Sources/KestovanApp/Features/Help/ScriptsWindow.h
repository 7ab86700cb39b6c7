#pragma once

#include "KestovanApp/Layout/Pane.h"
#include "KestovanApp/Model/AppModel.h"

// What the program's commands for automation do, and where to get them.
Group scriptsPage(AppModel &model);

class ScriptsWindow : public Pane {
public:
    explicit ScriptsWindow(AppModel &model)
    {
        setWindowTitle("SoundFlow");
        set(scriptsPage(model));
        setFixedSize(fitting(520));
    }
};
