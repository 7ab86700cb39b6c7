/*
 * Builds a real Library over a simulated Mac, so that a test can change profiles and compare what
 * the library lists with what lies on disk. Members are built in the order they stand in, and
 * later ones take earlier ones as arguments, so that order must stay.
 */
#pragma once

#include "App/ProfileDesk.h"
#include "KestovanApp/Model/Library.h"
#include "KestovanKit/Profiles/ProfileFile.h"

// The library on a studio Mac, with all that it needs.
struct LibraryDesk : ProfileDesk {
    const Maps maps = Maps::bundled(studio.mac);
    SafeWriter writer{studio.mac};
    ProToolsMenus menus{studio.mac};
    PTSL ptsl{studio.mac};
    AppSettings settings{studio.defaults, studio.system};
    Messages messages{studio.mac};
    Showing showing;
    ProToolsRun proTools{studio.mac, menus, ptsl, settings, messages};
    Common common{studio.mac, maps, writer, menus, ptsl, settings, messages, showing, proTools};
    SignedIn signedIn{common};
    Library library{common, signedIn};

    // An unknown name gives an empty profile, so a test fails in a comparison and not on an empty
    // optional.
    StoredProfile stored(const QString &name) const
    {
        const auto profile = library.storedProfile(name);
        return profile ? *profile : StoredProfile{};
    }
    QStringList names() const
    {
        QStringList names;
        for (const StoredProfile &profile : library.profiles())
            names << profile.profile.name;
        return names;
    }
    Profile onDisk(const QString &file) const { return ProfileFile::read(studio.files, file); }
    // Until the drives have answered, too.
    void settle()
    {
        Scope scope;
        studio.await(library.settled(scope));
    }
    void wait(int milliseconds) { studio.clock.advance(std::chrono::milliseconds(milliseconds)); }
};
