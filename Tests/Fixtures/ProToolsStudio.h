/*
 * Starts Pro Tools on a simulated studio and returns from the constructor once it runs with the
 * wanted session, so that a test can go straight to its screen and menus.
 */
#pragma once

#include "Fixtures/TestStudio.h"
#include "KestovanKit/ProTools/ProToolsMenus.h"
#include "Studio/Samples/PrefsSample.h"

// A studio whose Pro Tools is up, with or without a session.
struct ProToolsStudio : TestStudio {
    inline static const QString song = "/Users/anna/Documents/Song 1.ptx";
    inline static const QString prefs =
        "/Users/anna/Library/Preferences/Avid/Pro Tools/Pro Tools Prefs";

    explicit ProToolsStudio(const QString &session = song)
    {
        // Put there even if another session is asked for.
        put(song, "a song");
        put(prefs, PrefsSample().bytes(mac));
        proTools.install("2024.10.2");
        proTools.start(session);
        runUntil([&] { return proTools.isRunning() && proTools.session() == session; });
    }

    StudioProToolsScreen &screen = *proToolsScreen;
    ProToolsMenus menus{mac};
    Scope scope;
};
