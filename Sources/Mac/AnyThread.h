#pragma once

#include "Mac/Application.h"
#include "Mac/Clock.h"
#include "Mac/FileOps.h"
#include "Mac/Places.h"
#include "Mac/Processes.h"
#include "Mac/SystemInfo.h"
#include "Mac/Workspace.h"

// What work away from the main thread may ask of the machine. A worker takes a copy of this and
// never the whole `Mac`. What is constant here only answers; the rest belongs to the main thread.
struct AnyThread {
    const Application &application;
    const Places &places;
    SystemInfo &system;
    const Clock &clock;
    FileOps &files;
    const Workspace &workspace;
    Processes &processes;
};
