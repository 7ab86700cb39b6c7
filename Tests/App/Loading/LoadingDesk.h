/*
 * Sets up the program's model beside a simulated Pro Tools and gives tests short steps for loading
 * Anna's profile. The constructor picks a setting with two values, writes a profile that holds one
 * of them and leaves the other in the preferences, so a load has exactly one thing to change.
 * Tests can then request a load, end Pro Tools and read the value back with inPrefs().
 */
#pragma once

#include "App/ProfileDesk.h"
#include "KestovanApp/Model/AppModel.h"
#include "KestovanKit/Preferences/ProTools.h"
#include "KestovanKit/Profiles/ProfileFile.h"
#include "Studio/Samples/PrefsSample.h"

using namespace std::chrono_literals;

// The program beside a Pro Tools whose preferences differ from Anna's profile in one setting.
struct LoadingDesk : ProfileDesk {
    LoadingDesk()
    {
        putPrefs({});
        studio.put(song, "a song");
        studio.proTools.install("2024.10.2");
        model.proTools.startWatching();
        model.prefs.reload();
        // Needs the preferences loaded just before, as it chooses among the settings that the
        // model lists for them.
        toggle = anyToggle();
        Profile anna = Profile::of(model.prefs.now()->current, "Anna", studio.clock.now());
        anna.settings = {{toggle.label, anna.settings[toggle.label]}};
        wanted = anna.settings[toggle.label].spans;
        // The toggle has exactly two values, so the one that isn't wanted is the other: with
        // values A and B and A in the profile, B goes into the preferences.
        for (const QStringList &value : toggle.values)
            if (value != wanted) other = value;
        ProfileFile::write(model.writer, rig + "/Anna.kestovan", anna);
        putPrefs({{toggle.label, other}});
        model.prefs.reload();
        refresh();
    }

    const QString song = "/Users/anna/Documents/Song 1.ptx";
    const QString prefs = ProTools::defaultPrefs(studio.places);
    AppModel model{studio.mac, Maps::bundled(studio.mac)};
    Setting toggle;
    QStringList wanted, other; // its value in the profile, and in Pro Tools
    Scope scope;

    void putPrefs(const QMap<QString, QStringList> &settings)
    {
        PrefsSample sample;
        // Laid over the sample's own settings, so an empty map writes the plain sample.
        sample.settings.insert(settings);
        studio.put(prefs, sample.bytes(studio.mac));
    }
    void refresh()
    {
        model.library.refresh();
        studio.await(model.library.settled(scope));
    }
    StoredProfile anna() const { return model.library.storedProfile("Anna").value(); }
    LoadRequest load() const { return {.source = anna().ref(), .count = 1}; }
    QStringList inPrefs()
    {
        model.prefs.reload();
        return model.prefs.now()->current.settings.value(toggle.label).spans;
    }
    void start()
    {
        studio.proTools.start(song);
        studio.runUntil([&] { return model.proTools.now().session.has_value(); });
    }
    // As whoever follows Pro Tools' end does it.
    Waiting takeAtQuit()
    {
        // The order counts: take() comes only after the preferences are written, so that a waiting
        // load doesn't meet a file that Pro Tools is still saving.
        studio.runUntil([&] { return !model.proTools.now().running; });
        model.loading.proToolsQuit();
        studio.await(model.proTools.prefsWritten(scope));
        return model.loading.take();
    }
    void answer(int button) { studio.dialogs.answers << Answer{button}; }
    QStringList asked() const
    {
        QStringList titles;
        for (const Question &question : studio.dialogs.asked)
            titles << question.title;
        return titles;
    }

private:
    // One that Pro Tools' Preferences window has, too.
    Setting anyToggle() const
    {
        for (const Setting &setting : model.prefs.compare()->listedSettings())
            if (setting.values.size() == 2 && !setting.room && !scopeOf(setting) &&
                PrefsControl::of(setting, setting.values.first()))
                return setting;
        // Without a match this is an empty setting, and the desk would have nothing to load.
        return {};
    }
};
