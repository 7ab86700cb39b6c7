/*
 * Builds the shared services once, around one Mac, and hands them to one another by reference, so
 * the order of the members is their order of construction and, reversed, of destruction.
 */
#pragma once

#include "KestovanApp/Model/Base/AppSettings.h"
#include "KestovanApp/Model/Base/Messages.h"
#include "KestovanApp/Model/Base/ProToolsRun.h"
#include "KestovanApp/Model/Base/Showing.h"
#include "KestovanApp/Model/Base/Underway.h"
#include "KestovanKit/Base/Reachability.h"
#include "KestovanKit/Base/SafeWriter.h"
#include "KestovanKit/Disk/DiskLoader.h"
#include "KestovanKit/ProTools/PTSL.h"
#include "KestovanKit/ProTools/ProToolsMenus.h"

using Maps = DiskLoader::Maps; // as shipped

// What every owner may use.
struct Common {
    explicit Common(Mac &mac, Maps maps = {}) : mac(mac), maps(std::move(maps)) {}

    Mac &mac;
    const Maps maps;
    Reachability reachability{mac};
    SafeWriter writer{mac};
    ProToolsMenus menus{mac};
    PTSL ptsl{mac};
    AppSettings settings{mac.defaults, mac.system};
    Messages messages{mac};
    Showing showing;
    Underway writing{mac.clock}; // into people's files: quitting waits for it
    // Last, because its constructor already asks `menus` and it keeps references to members above.
    ProToolsRun proTools{mac, reachability, menus, ptsl, settings, messages};
};
