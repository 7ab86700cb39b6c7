#pragma once

#include "KestovanApp/Model/Automation.h"
#include "KestovanApp/Model/Diagnostics.h"
#include "KestovanApp/Model/Draft.h"
#include "KestovanApp/Model/RunFollower.h"
#include "KestovanApp/Model/TemplateHelperState.h"
#include "KestovanApp/Model/Updates.h"

// Makes the owners of the program's state, connects their events and starts the program. Each
// knows only those above it.
class AppModel {
public:
    AppModel(Mac &mac, Maps maps);

    Mac &mac;
    const Maps maps;
    SafeWriter writer;
    ProToolsMenus menus;
    PTSL ptsl;
    AppSettings settings;
    Messages messages;
    Showing showing;
    ProToolsRun proTools;
    Common common;

    SignedIn signedIn;
    Library library;
    Drives drives;
    ProToolsPrefs prefs;
    PrefsWindow window;
    LiveSettings live;
    Surfaces surfaces;
    FinderWindows finder;
    Rigs rigs;
    Capture capture;
    Loading loading;
    CurrentProfile current;
    Draft draft;
    SessionFollower sessions;
    RoomDefault room;
    RunFollower runFollower;
    Automation automation;
    Updates updates;
    Diagnostics diagnostics;
    TemplateHelperState templateHelper;

    // What a person began in a window. A failure nobody caught is told under the title.
    void run(QCoro::Task<> task, const QString &title)
    {
        messages.start(m_scope, std::move(task), title);
    }

private:
    std::vector<Subscription> m_events;
    Scope m_scope;
};
