#pragma once

#include "KestovanApp/Model/AppSettings.h"
#include "KestovanApp/Model/Messages.h"
#include "KestovanApp/Model/ProToolsRun.h"
#include "KestovanApp/Model/Showing.h"
#include "KestovanKit/Base/SafeWriter.h"
#include "KestovanKit/Preferences/BlockSchema.h"
#include "KestovanKit/Preferences/SettingsMap.h"
#include "KestovanKit/ProTools/LiveMap.h"
#include "KestovanKit/ProTools/PTSL.h"
#include "KestovanKit/ProTools/ProToolsMenus.h"

// As shipped.
struct Maps {
    SettingsMap settings;
    LiveMap live;
    std::shared_ptr<const BlockSchema> schema;
};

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
