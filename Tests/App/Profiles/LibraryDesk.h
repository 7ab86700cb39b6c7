/*
 * Puts the program's shared parts and the profile library on top of the studio Mac, with short
 * ways to read results back. Members are built from top to bottom and use those above them, so
 * their order matters. The references are only other names for parts of common.
 */
#pragma once

#include "App/ProfileDesk.h"
#include "App/Profiles/ReadAnew.h"
#include "KestovanApp/Model/Profiles/Library.h"
#include "KestovanKit/Profiles/ProfileFile.h"

// The library on a studio Mac, with all that it needs.
struct LibraryDesk : ProfileDesk {
    Common common{studio.mac, Maps::bundled(studio.mac)};
    const Maps &maps = common.maps;
    SafeWriter &writer = common.writer;
    AppSettings &settings = common.settings;
    Messages &messages = common.messages;
    Showing &showing = common.showing;
    ProToolsRun &proTools = common.proTools;
    SignedIn signedIn{common};
    Library library{common, signedIn};

    StoredProfile stored(const QString &name) const
    {
        // An unknown name gives an empty profile, so a comparison fails instead of the test
        // crashing.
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
    // Reads the file itself, whatever the library lists.
    Profile onDisk(const QString &file) const { return ProfileFile::read(studio.files, file); }
    void refresh() { readAnew(studio, library); }
    // Until the drives have answered, too.
    void settle()
    {
        Scope scope;
        studio.await(library.settled(scope));
    }
    void wait(int milliseconds) { studio.clock.advance(std::chrono::milliseconds(milliseconds)); }
};
