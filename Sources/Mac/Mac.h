/*
 * Gathers the machine's services by reference, so that one value can be passed around instead of
 * each service. It owns none of them: whoever builds it must keep them alive for longer than it
 * and its copies.
 */
#pragma once

#include "Mac/Accessibility.h"
#include "Mac/AnyThread.h"
#include "Mac/Application.h"
#include "Mac/Background.h"
#include "Mac/Clock.h"
#include "Mac/Defaults.h"
#include "Mac/Devices.h"
#include "Mac/Dialogs.h"
#include "Mac/FileOps.h"
#include "Mac/InputEvents.h"
#include "Mac/LoginItem.h"
#include "Mac/Notifications.h"
#include "Mac/Places.h"
#include "Mac/Processes.h"
#include "Mac/Screens.h"
#include "Mac/Scripts.h"
#include "Mac/SystemInfo.h"
#include "Mac/Web.h"
#include "Mac/Workspace.h"

// Everything that the programs ask of the machine they run on.
struct Mac {
    Application &application;
    Places &places;
    SystemInfo &system;
    Clock &clock;
    Background &background;
    FileOps &files;
    Defaults &defaults;
    Workspace &workspace;
    Processes &processes;
    Accessibility &accessibility;
    InputEvents &events;
    Scripts &scripts;
    Screens &screens;
    Devices &devices;
    Notifications &notifications;
    Dialogs &dialogs;
    LoginItem &loginItem;
    Web &web;

    // Implicit, so a Mac fits wherever an AnyThread is expected. Defaults and Dialogs, bound to
    // the main thread, are left out.
    operator AnyThread() const
    {
        return {application, places, system, clock, files, workspace, processes};
    }
};
