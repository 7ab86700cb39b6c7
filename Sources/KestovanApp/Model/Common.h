/*
 * Bundles references to the services that the model shares, so that one argument hands them all
 * on. It owns none of them: each must outlive it, and none can be exchanged once it is made.
 */
#pragma once

#include "KestovanApp/Model/AppSettings.h"
#include "KestovanApp/Model/Messages.h"
#include "KestovanApp/Model/ProToolsRun.h"
#include "KestovanApp/Model/Showing.h"
#include "KestovanKit/Base/SafeWriter.h"
#include "KestovanKit/Disk/DiskLoader.h"
#include "KestovanKit/ProTools/PTSL.h"
#include "KestovanKit/ProTools/ProToolsMenus.h"

using Maps = DiskLoader::Maps; // as shipped

// What everybody may use. Each is made once.
struct Common {
    Mac &mac;
    const Maps &maps;
    SafeWriter &writer;
    ProToolsMenus &menus;
    PTSL &ptsl;
    AppSettings &settings;
    Messages &messages;
    Showing &showing;
    ProToolsRun &proTools;
};
