#include "KestovanApp/Settings/SettingsPieces.h"
#include "KestovanApp/Settings/SettingsWindow.h"

#include "KestovanApp/Model/Profiles/ProfilePlaces.h"
#include "KestovanKit/Base/AppName.h"
#include "KestovanKit/Base/DateText.h"

using namespace SettingsPieces;

namespace {

QString symbolOf(const ProfileLocation &location)
{
    if (!location.reachable) return "externaldrive.badge.xmark";
    if (location.kind == ProfileLocation::Rig) return "desktopcomputer";
    if (location.kind == ProfileLocation::Room) return "house";
    return location.folder.startsWith("/Volumes/") ? "externaldrive" : "folder";
}

QString noteOf(const ProfileLocation &location, const QString &home)
{
    switch (location.kind) {
    case ProfileLocation::Rig:
        return "This rig's own profiles and plug-in lists";
    case ProfileLocation::Room:
        return "The Room Default, kept on this Mac only";
    case ProfileLocation::Temporary:
        return "Connected now - not remembered";
    case ProfileLocation::Added:
        break;
    }
    return location.reachable ? shortPath(location.folder, home) : "Not connected";
}

std::optional<Action> commandOf(AppModel &model, const ProfileLocation &location)
{
    const QString folder = location.folder;
    switch (location.kind) {
    case ProfileLocation::Rig:
        return Action{.title = "Change…",
                      .run = [&model] { model.run(model.rigs.chooseRigFolder(), "Rig folder"); },
                      .help = "Choose this rig's folder: its profiles and plug-in lists"};
    case ProfileLocation::Temporary:
        return Action{.title = "Remember",
                      .run = [&model, folder] { model.library.addLocation(folder, false); },
                      .help = "List these profiles whenever it's connected, and keep their names "
                              "when it isn't"};
    case ProfileLocation::Added:
        return Action{.title = "Remove",
                      .run = [&model, folder] { model.library.removeLocation(folder); },
                      .help = "Stop listing this folder. Its profile files aren't deleted."};
    case ProfileLocation::Room:
        break;
    }
    return {};
}

Part place(AppModel &model, const ProfileLocation &location)
{
    const QString home = model.mac.places.home();
    const bool isRig = location.kind == ProfileLocation::Rig;
    const QString shown = isRig ? model.rigs.now().folder : location.folder;
    QList<Part> controls{Action{.title = "Show in Finder",
                                .run = [&model, shown] { model.mac.workspace.reveal({shown}); },
                                .enabled = location.reachable}};
    if (const auto command = commandOf(model, location)) controls << *command;
    const Part made =
        item(isRig ? "This Rig - " + shortPath(shown, home) : location.displayName(),
             noteOf(location, home), controls,
             {symbolOf(location), location.reachable ? Tone::Secondary : Tone::Attention},
             location.folder);
    return Part(std::get<Group>(made.what), location.folder);
}

QList<Part> roomDefault(AppModel &model, const QString &display)
{
    const auto room = model.library.roomDefault();
    QString title = "No Room Default";
    if (room)
        title = "Room Default - updated " +
                dateAndTimeText(room->profile.updated.value_or(room->profile.created), model.mac);
    QList<Part> controls{Action{
        .title = room ? "Update from Pro Tools…" : "Create from Pro Tools…", .run = [&model] {
            model.run(model.room.updateRoomDefault(), "Couldn't save the Room Default");
        }}};
    if (room)
        controls << Action{.title = "Show", .run = [&model, file = room->file] {
                               model.library.select(file);
                               model.showing.open(Window::Main);
                           }};
    const QString atQuit =
        room ? " - and quitting Pro Tools too, when the switch below is on." : ".";
    QList<Part> rows{item(title,
                          "The room's own settings, kept on this Mac. Sign Out / Reset Room in the "
                          "menu bar loads it, and so does every login to this Mac" +
                              atQuit,
                          controls)};
    if (room)
        rows << explained(
            "at quit",
            {toggle("Load Room Default when Pro Tools quits", model.settings.loadRoomAtQuit.value(),
                    [&model](bool on) { model.settings.loadRoomAtQuit.set(on); }),
             caption("Each time Pro Tools quits, the room goes back to its zero point. Not when " +
                     display +
                     " restarts Pro Tools to load a profile, or when a profile is waiting to load "
                     "at quit. If you were working as someone with changes, you're asked whether "
                     "to update their profile first.")});
    return rows;
}

} // namespace

Group profileSettings(AppModel &model)
{
    const QString display = AppName(model.mac).display();
    QList<Part> places;
    for (const ProfileLocation &location : model.library.locations())
        places << place(model, location);
    places << row({Action{.title = "Import Profile…",
                          .run = [&model] { model.run(model.drives.importProfiles(), "Import"); },
                          .help = "Copy a profile file into this rig's folder - one on a drive or "
                                  "server that wasn't found by itself"},
                   Space{}});
    return {
        .parts = {section("Profile locations", places,
                          "This rig's profiles are in one folder - choose a synced folder or a "
                          "server with Change… to share them between Macs. A connected drive's "
                          "profiles are listed while it's connected (Remember keeps them listed); "
                          "copy one there with right-click › Copy to in the " +
                              display +
                              " window. Import Profile… copies a profile found anywhere else into "
                              "this rig's folder."),
                  section("Room Default", roomDefault(model, display))}};
}
