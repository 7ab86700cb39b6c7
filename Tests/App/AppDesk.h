#pragma once

#include "App/ProfileDesk.h"
#include "App/Profiles/ReadAnew.h"
#include "KestovanApp/Model/AppModel.h"

// The whole state of the program on a studio Mac.
struct AppDesk : ProfileDesk {
    AppModel model{studio.mac, Maps()};

    void refresh() { readAnew(studio, model.library); }
    // Until the drives have answered, too.
    void settle()
    {
        Scope scope;
        studio.await(model.library.settled(scope));
    }
};
