/*
 * Takes a picture of the loader's window in each of its states without loading anything. One
 * ordinary state is made up by hand, and the others are copies of it with a few fields changed.
 * describe() turns each state into the screen that the view shows, with handlers that do nothing.
 */
#include "KestovanLoader/LoaderView.h"
#include "Programs/Gallery/Gallery.h"

namespace {

using Entry = DiskLoader::Entry;

LoaderState loaderState()
{
    LoaderState state;
    state.display = "Ostrelle";
    state.mainApp = "Kestovan";
    state.folder = "/Volumes/TRAVEL";
    state.listed = true;
    // The last name has markup and a %1 in it, which would show up changed if it were read as HTML
    // or put through arg().
    for (const char *name : {"Anna", "Ben - Tracking", "Guest R&B <b>%1</b>"})
        state.entries.append(
            Entry{QString("/Volumes/TRAVEL/Profiles/") + name, name, Profile(), {}});
    // This entry has no profile, but a reason why it can't be read.
    state.entries.append(
        Entry{"/Volumes/TRAVEL/Old", "Old mix room", {}, "It can't be read - it may be damaged."});
    state.selected = state.entries[1].path;
    DiskLoader::Plan plan;
    // resize fills these lists with default values: 14 changes, 6 of the next kind and 3 options.
    plan.prefs.changes.resize(14);
    plan.prefs.storedOnly.resize(6);
    plan.options.resize(3);
    plan.prefs.fileChanges = {{"a", "b"}};
    plan.mac = {{"mac.a", "b"}, {"mac.c", "d"}};
    plan.optionsNeedSession = {"Loop Playback", "Pre-Fader Metering", "Dynamic Transport"};
    plan.leftOut = {{"Favorites", {"Halden Plate", "Brune Comp"}}};
    state.plan = plan;
    return state;
}

QMap<QString, LoaderState> loaderStates()
{
    QMap<QString, LoaderState> states;
    const LoaderState plain = loaderState();
    states["ready"] = plain;
    // Set back to plain before each further state, so that nothing carries over from the one
    // before.
    LoaderState state = plain;
    state.proToolsOpen = state.canRevert = true;
    state.loaded = DiskLoader::Loaded{{"Anna", "Ben - Tracking"}, {}};
    states["pro-tools-open"] = state;
    state = plain;
    // Entry 3 is the old mix room that can't be read.
    state.selected = plain.entries[3].path;
    states["damaged"] = state;
    state = plain;
    state.selected = plain.entries[2].path;
    state.mainInstalled = true;
    states["main-installed"] = state;
    state = plain;
    state.entries.clear();
    states["empty"] = state;
    state = plain;
    state.loadError = "live-map.json is missing from the package resources";
    states["maps-missing"] = state;
    state = plain;
    state.canRevert = true;
    state.loaded = DiskLoader::Loaded{{"Ben - Tracking"}, {}};
    state.lastLoaded = "Ben - Tracking";
    state.message = loadedMessage("Ben - Tracking", {18, {"a", "b"}, {"c"}, {}});
    states["loaded"] = state;
    state = plain;
    // Adds to the two names already there, which makes 202 under Favorites. The plan in plain is a
    // separate copy and stays short.
    for (int i = 1; i <= 200; ++i)
        state.plan->leftOut["Favorites"] << "Guest Plug-in " + QString::number(i);
    states["many-left-out"] = state;
    state = plain;
    state.busy = "Loading “Ben - Tracking”…";
    states["busy"] = state;
    return states;
}

} // namespace

void loaderPictures(Gallery &gallery)
{
    const auto states = loaderStates();
    // The map is sorted by key, so the pictures come in alphabetical order, from busy on.
    for (auto it = states.begin(); it != states.end(); ++it) {
        // Declared before the view, which holds a pointer to it, and so destroyed after it.
        QProperty<LoaderScreen> screen(describe(*it, [](LoaderCommand) {}));
        LoaderView view(&screen, [](const QString &) {});
        view.resize(700, 480);
        gallery.take("loader-" + it.key(), view);
    }
}
