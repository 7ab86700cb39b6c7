/*
 * Draws the sidebar in two steps: sidebarState reads the model into a plain value, and sidebar
 * turns that value into list rows and the footer's buttons. The main window follows the first and
 * calls the second with its result, so whatever should make the sidebar change by itself has to be
 * read in sidebarState. Rows for profiles and unreadable files have the file's path as their id,
 * which is what the list hands to selectProfile and profileMenu; headings and notes have ids that
 * are no file.
 */
#include "KestovanApp/Features/Main/Sidebar.h"

#include "KestovanApp/Features/Main/ProfileMenu.h"
#include "KestovanApp/Layout/Pieces.h"
#include "KestovanKit/Base/AppName.h"
#include "KestovanKit/Base/DateText.h"
#include "KestovanKit/Base/TextRules.h"
#include "KestovanKit/Sessions/SessionFile.h"

namespace {

bool isPending(const AppModel &model, const QString &file)
{
    const auto load = model.loading.waiting().load;
    // A load can have sources other than a profile. For those, and when nothing is waiting, the
    // pointer is null and no row is pending.
    const auto *profile = load ? std::get_if<ProfileRef>(&load->source) : nullptr;
    return profile && profile->file == file;
}

SidebarProfile rowOf(const AppModel &model, const StoredProfile &stored)
{
    const auto current = model.signedIn.now().current;
    SidebarProfile row{.profile = stored.ref(),
                       .unlocked = model.signedIn.isUnlocked(stored.ref()),
                       .loadsAtQuit = model.settings.loadRoomAtQuit.value() &&
                                      model.library.isRoom(stored.file),
                       .insteadOf = model.library.copyInUse(stored.file),
                       .date = stored.date()};
    // Pending is tested first and by file, so it marks exactly the copy that will be loaded and
    // wins over Current. The current profile is known only by name, which several copies can
    // share; insteadOf tells the copy in use from the others.
    if (isPending(model, stored.file))
        row.standing = SidebarProfile::Pending;
    else if (current && sameIgnoringCase(*current, stored.profile.name))
        row.standing = row.insteadOf ? SidebarProfile::OtherCopyIsCurrent : SidebarProfile::Current;
    return row;
}

// A copy that isn't in use says how it relates to the one that is, and in which place that is.
// Identical contents are harmless and stay quiet; a difference calls for attention, with a wording
// of its own when the other copy is newer. A row without such a copy shows its date.
Line noteOf(const AppModel &model, const SidebarProfile &row)
{
    if (!row.insteadOf) return {dateAndTimeText(row.date, model.mac), Tone::Secondary};
    const CopyInUse &copy = *row.insteadOf;
    if (copy.same) return {"Same as the copy in " + copy.place, Tone::Secondary};
    if (!copy.newer) return {"Not used - differs from the copy in " + copy.place, Tone::Attention};
    return {"Not used - a newer “" + row.profile.name + "” is in " + copy.place, Tone::Attention};
}

// The first mark tells the row's standing and is always there. It can be pressed only when the
// profile is neither pending nor current in any copy; then it makes this the profile to work as.
// The marks for loading at quit and for the key are added independently of it.
QList<Cell::Mark> marksOf(AppModel &model, const SidebarProfile &row)
{
    const QString name = row.profile.name;
    QList<Cell::Mark> marks;
    if (row.standing == SidebarProfile::Pending)
        marks << Cell::Mark{.symbol = "person",
                            .tone = Tone::Good,
                            .help = "Pending profile - will be loaded when Pro Tools quits"};
    else if (row.standing == SidebarProfile::Current)
        marks << Cell::Mark{.symbol = "person.fill",
                            .tone = Tone::Good,
                            .help = "Current profile - the one Pro Tools is set up for"};
    else if (row.standing == SidebarProfile::OtherCopyIsCurrent)
        marks << Cell::Mark{.symbol = "person", .help = "Another copy is the current profile"};
    else
        marks << Cell::Mark{.symbol = "person", .help = "Work as " + name, .run = [&model, name] {
                                workAs(model, name);
                            }};
    if (row.loadsAtQuit)
        marks << Cell::Mark{.symbol = "arrow.uturn.backward.circle.fill",
                            .help = "Loaded whenever Pro Tools quits (Settings › Profiles)"};
    // A profile is open to changes for one of two reasons, and the help names the one that
    // applies: it is among those listed as made, looked up by nameKey, or the session carries its
    // marker.
    if (row.unlocked)
        marks << Cell::Mark{.symbol = "key.fill",
                            .tone = Tone::Attention,
                            .help = model.signedIn.now().made.contains(nameKey(name))
                                        ? QString("Can be changed: it's new")
                                        : "Can be changed: the session's marker is “" +
                                              SessionFile::marker(name) + "”"};
    return marks;
}

// Words that can't be selected: their id is no file.
Row note(const QString &id, const Line &line)
{
    return {.id = id, .cells = {{.lines = {line}}}, .selectable = false};
}

QList<Row> rowsOf(AppModel &model, const SidebarState::Place &place)
{
    const ProfileLocation &location = place.location;
    Row heading = section(location.displayName());
    // The folder is added so that two locations with the same display name still have different
    // ids.
    heading.id += location.folder;
    heading.help = location.folder;
    QList<Row> rows{heading};
    // Said only after the folder has been read. Before that, or while it is out of reach, an empty
    // list doesn't mean that there are no profiles.
    if (place.profiles.isEmpty() && location.reachable && location.isRead)
        rows << note(location.folder + "/none",
                     {"No profiles here yet", Tone::Secondary, {}, Theme::Text::Secondary});
    // The row starts with the name and an empty second line; `make` supplies the real cell with
    // its note and marks. It holds a copy of the row, because the state it came from may be gone
    // when it is called.
    for (const SidebarProfile &row : place.profiles)
        rows << Row{.id = row.profile.file,
                    .cells = {{.lines = {{row.profile.name}, {}}}},
                    .make = Handler<Cell(int)>([&model, row](int) {
                        return Cell{.lines = {{row.profile.name}, noteOf(model, row)},
                                    .marks = marksOf(model, row)};
                    })};
    // The id is the file's path here too, so a damaged file can be selected. The main window then
    // explains what is wrong with it, and its menu offers the file and the backups.
    for (const ProfileLocation::Unreadable &file : location.unreadable) {
        Row row{file.file,
                {{.lines = {{fileTitle(file.file)}},
                  .marks = {{"exclamationmark.triangle", Tone::Attention, "Can't be read"}}}}};
        row.help = file.why + " Its earlier versions are in " + AppName(model.mac).possessive() +
                   " Backups folder.";
        rows << row;
    }
    // Names known from this location without a file to open, so they are plain notes. The name is
    // part of the id, which keeps them apart from each other and from the "Not connected" line.
    for (const QString &name : location.knownNames)
        rows << note(location.folder + "/away/" + name, {name, Tone::Secondary});
    if (!location.reachable)
        rows << note(location.folder + "/away",
                     {"Not connected", Tone::Secondary, "externaldrive.badge.xmark",
                      Theme::Text::Secondary});
    return rows;
}

Group footer(AppModel &model, const SidebarState &now)
{
    const Action make{.title = "New Profile from Pro Tools…",
                      .run = [&model] { model.showing.setSheet(NewProfileSheet{}); },
                      .enabled = now.canMakeProfile,
                      .help = "Locations for profiles are in Settings › Profiles",
                      .symbol = "plus.circle",
                      .look = Action::Bare};
    // Available only while sessions are watched, as the state's followsSessions says.
    const Action load{
        .title = "Load Key Session…",
        .run =
            [&model] { model.run(model.library.loadKeySession({}), "Couldn't load the session"); },
        .enabled = now.followsSessions,
        .help =
            "Unlock a profile for changes without Pro Tools: pick a session or template with its "
            "marker",
        .symbol = "key",
        .look = Action::Bare};
    // Built even without a key session, hence the fallback to an empty name. It is shown only when
    // there is one, in the place where Load Key Session stands otherwise.
    const Action lock{.title = "Lock “" + now.keySession.value_or(QString()) + "”",
                      .run = [&model] { model.signedIn.lockKeySession(); },
                      .help =
                          "Lock the profile again (it also locks when " + now.program + " quits)",
                      .symbol = "lock",
                      .look = Action::Bare};
    return {.parts = {Part(make, "new"), Part(now.keySession ? lock : load, "key")},
            .spacing = 0,
            .margins = {8, 6, 8, 8}};
}

} // namespace

SidebarState sidebarState(const AppModel &model)
{
    const Standing standing = model.signedIn.now();
    const auto prefs = model.prefs.now();
    // A new profile is made from Pro Tools' preferences, so the button needs a preferences file to
    // be known.
    SidebarState state{.selected = model.library.selectedFile(),
                       .keySession = standing.keySession,
                       .canMakeProfile = prefs && prefs->file,
                       .followsSessions = model.settings.watchSessions.value(),
                       .program = AppName(model.mac).display()};
    const auto profiles = model.library.profiles();
    const FinderOrder order;
    // Every location gets a place, also one without profiles, so that its heading and its notes
    // appear.
    for (const ProfileLocation &location : model.library.locations()) {
        SidebarState::Place place{location, {}};
        // A profile belongs to the location whose folder holds it directly; one in a subfolder
        // doesn't match.
        for (const StoredProfile &stored : profiles)
            if (parentFolder(stored.file) == location.folder)
                place.profiles << rowOf(model, stored);
        // The sort is stable, so profiles whose names rank equal keep the library's order and
        // don't change places between two readings.
        std::stable_sort(
            place.profiles.begin(), place.profiles.end(),
            [&](const auto &a, const auto &b) { return order(a.profile.name, b.profile.name); });
        state.places << place;
    }
    return state;
}

Group sidebar(AppModel &model, const SidebarState &now)
{
    QList<Row> rows;
    for (const SidebarState::Place &place : now.places)
        rows << rowsOf(model, place);
    // value(0) gives an empty path for an empty selection instead of failing; selectProfile
    // ignores it. The id of the selected row is the path itself, so the model's selected file can
    // be passed straight to the list.
    Group side = column(
        {List{
             .name = "Profiles",
             .rows = rows,
             .selected = now.selected ? QStringList{*now.selected} : QStringList(),
             .select = [&model](const QStringList &files) { selectProfile(model, files.value(0)); },
             .menu =
                 [&model](const QStringList &files) { return profileMenu(model, files.value(0)); }},
         Rule{}, footer(model, now)});
    side.ground = Group::Sidebar;
    return side;
}
