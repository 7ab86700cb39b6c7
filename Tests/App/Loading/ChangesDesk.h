#pragma once

#include "App/DayDesk.h"

// What people change in Pro Tools is theirs to keep: on Anna's day, in the room that she shares
// with Ben.
struct ChangesDesk : DayDesk {
    ChangesDesk()
    {
        startProgram(); // the room is remembered as it is
        putProfile("Anna", {0}, {});
        putProfile("Ben", {1}, {});
        model->refreshFromDisk();
        pass(5s);
        model->settings.loadRoomAtQuit.set(true);
        begin();
    }
    // Her preferences, and her song.
    void begin()
    {
        studio.await(model->sessions.selectCurrentProfile("Anna"));
        if (flippedInPrefs() != QSet<int>{0}) studio.await(model->current.applyCurrentProfile());
        studio.proTools.start(annasSong);
        pass(60s);
        takeAsked();
    }
    // A profile as an older Pro Tools has saved it.
    void putOlder(Profile profile)
    {
        profile.proToolsVersion = "2023.6.0";
        put(rig, profile);
        model->refreshFromDisk();
    }
    // In Anna's profile, by hand; Pro Tools follows.
    void editOption(int option)
    {
        model->draft.beginEditing(*model->library.storedProfile("Anna"));
        model->draft.change([&](Profile &profile) {
            profile.live->insert(options[option].id, other(options[option]));
        });
        studio.await(model->draft.saveDraft());
    }
    // An option with more than two values.
    void scroll(const QString &how)
    {
        const auto &place = *model->live.setting("editWindowScrolling")->prefs;
        turn(place.spans, place.values[how], place.values["Page"]);
    }
    // Of her profile, with a drive.
    QString bringNewerCopy(const QSet<int> &flipped = {0})
    {
        const QString copy = "/Volumes/TRAVEL/Anna.kestovan";
        Profile newer = profile("Anna");
        newer.settings = profileWith("Anna", flipped, {}).settings;
        newer.knobMaps = {"Strip"};
        studio.put(copy, studio.get(file("Anna")));
        SafeWriter writer(mac);
        ProfileFile::write(writer, copy, newer);
        studio.workspace.eject("TRAVEL");
        studio.workspace.mount("TRAVEL");
        pass(5s);
        return copy;
    }
    void quit()
    {
        studio.proTools.quit();
        pass(40s);
    }
};
