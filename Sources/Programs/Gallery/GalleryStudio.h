/*
 * Sets up a studio Mac in a temporary folder and runs the app's model on it. The order of the
 * members matters: the folder must exist before the studio, and the studio before furnished()
 * fills it for the app.
 */
#pragma once

#include "KestovanApp/Model/AppModel.h"
#include "Studio/FurnishedStudio.h"

#include <QTemporaryDir>

// The main application on a furnished studio Mac of its own.
class GalleryStudio {
    QTemporaryDir m_folder;

    Maps furnished()
    {
        studio.useResources(KESTOVAN_RESOURCES);
        furnish(studio);
        return {SettingsMap::bundled(studio.mac), LiveMap::bundled(studio.mac),
                BlockSchema::bundled(studio.mac)};
    }

public:
    Studio studio{m_folder.path()};
    AppModel app{studio.mac, furnished()};

    void settle()
    {
        // Handling events can start new background work, and finished work can post new events,
        // hence several rounds.
        for (int turn = 0; turn < 5; ++turn) {
            studio.runUntil([this] { return !studio.background.busy(); });
            QCoreApplication::processEvents();
        }
    }
};
