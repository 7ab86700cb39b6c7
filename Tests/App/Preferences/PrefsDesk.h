#pragma once

#include "App/Profiles/LibraryDesk.h"
#include "KestovanApp/Model/Preferences/ProToolsPrefs.h"
#include "KestovanKit/Preferences/ProTools.h"
#include "Studio/Samples/PrefsSample.h"

// A library beside a Pro Tools with preferences.
struct PrefsDesk : LibraryDesk {
    PrefsDesk()
    {
        studio.put(ProTools::defaultPrefs(studio.places), PrefsSample().bytes(studio.mac));
        studio.proTools.install("2024.10.2");
    }
    ProToolsPrefs prefs{common, library};

    // Pro Tools' preferences with another value for one setting.
    void change(const QString &label, const QStringList &value)
    {
        PrefsSample sample;
        sample.settings.insert(label, value);
        studio.put(ProTools::defaultPrefs(studio.places), sample.bytes(studio.mac));
        prefs.reload();
    }
    Profile captured(const QString &name) const
    {
        return Profile::of(prefs.now()->current, name, studio.clock.now());
    }
    // One that has two values to choose from, and is the person's own.
    Setting toggle() const
    {
        for (const Setting &setting : prefs.compare()->listedSettings())
            if (setting.values.size() == 2 && !setting.room && !scopeOf(setting)) return setting;
        return {};
    }
};
