#pragma once

#include "App/ProfileDesk.h"
#include "KestovanApp/Model/AppModel.h"

// The whole state of the program on a studio Mac.
struct AppDesk : ProfileDesk {
    AppModel model{studio.mac, Maps()};

    // Until the drives have answered, too.
    void settle()
    {
        Scope scope;
        studio.await(model.library.settled(scope));
    }
};
