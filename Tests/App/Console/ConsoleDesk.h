/*
 * Sets up a test studio with a console editor in it that has already opened a sample song. The
 * song is written as a session file and read through the editor itself, so tests start from the
 * same state as after a real opening.
 */
#pragma once

#include "App/Profiles/ReadAnew.h"
#include "Fixtures/S6Fixture.h"
#include "Fixtures/TestStudio.h"
#include "KestovanApp/Model/Console/ConsoleEditor.h"

// The console editor with a song open, and what it needs around it.
struct ConsoleDesk : TestStudio {
    inline static const QString song = "/Users/anna/Music/Night Train.ptx";

    explicit ConsoleDesk(const S6Sample::Song &sample = S6Sample::song())
    {
        put(song, session(sample));
        await(editor.open(song));
    }
    static QByteArray session(const S6Sample::Song &sample)
    {
        return sessionFile(S6Sample::document(sample), sample.tracks);
    }
    QString guid(const QString &track) const
    {
        for (const S6::Track &one : editor.document.session()->tracks)
            if (one.name == track) return one.guid;
        // Ends the test program, so a misspelt track can't pass as an empty guid.
        qFatal("no track %s", qPrintable(track));
    }

    // Whose profile may be changed, and who works here.
    void signIn(const QString &name)
    {
        put("/Users/anna/Documents/Kestovan/Profiles/" + name + ".kestovan",
            encode(Profile{.name = name, .created = clock.now()}));
        // The library has to read the new file before the name is signed in, or it wouldn't know
        // the profile.
        readAnew(*this, library);
        signedIn.setKey(name);
        signedIn.become(name);
    }
    Profile profile(const QString &name) const { return library.storedProfile(name)->profile; }

    // Built from top to bottom, each from those above it; keep the editor last.
    Common common{mac, {.schema = BlockSchema::bundled(mac)}};
    const Maps &maps = common.maps;
    AppSettings &settings = common.settings;
    ProToolsRun &run = common.proTools;
    SignedIn signedIn{common};
    Library library{common, signedIn};
    Surfaces surfaces{common, library};
    ConsoleEditor editor{common, library, surfaces};
};
