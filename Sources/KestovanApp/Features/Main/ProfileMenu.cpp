/*
 * Builds the menu for a file in the sidebar and holds the actions that the sidebar shares with it.
 * profileMenu looks the file up in the library: a readable profile gets the full menu, with
 * entries switched off where its lock or location forbids them, and any other file gets only the
 * ways to find it and its backups. The entries carry copies of the profile and its name, as they
 * run long after the menu was built. Failures are told through the text given to model.run.
 */
#include "KestovanApp/Features/Main/ProfileMenu.h"

#include "KestovanApp/Model/Profiles/SaveReport.h"

#include "KestovanKit/Base/DateText.h"
#include "KestovanKit/Base/TextRules.h"

namespace {

// The submenu takes the first 20 backups in the order the writer gives them; a shorter list is
// shown whole.
constexpr qsizetype versionsShown = 20;

// The path is taken by value because the coroutine can pause at leave(), when the caller's string
// may be gone. If leave() answers false the selection stays where it is.
QCoro::Task<> select(AppModel &model, QString file)
{
    if (model.draft.editing() && !co_await model.draft.leave()) co_return;
    model.library.select(file);
}

// Profile and folder are copies for the same reason: they must last until the move has finished.
QCoro::Task<> move(AppModel &model, StoredProfile profile, QString folder)
{
    savedOrTold(model.messages, co_await model.library.move(profile, folder), "move");
}

// Where else the profile can go, with what is to be done there.
QList<Action> places(const AppModel &model, const StoredProfile &profile,
                     const std::function<void(QString)> &go)
{
    // Left out are the Room, locations that can't be reached now, and the folder the profile is
    // already in. What happens with the chosen folder is up to `go`, so moving and copying share
    // this list.
    QList<Action> actions;
    for (const ProfileLocation &location : model.library.locations())
        if (location.kind != ProfileLocation::Room && location.reachable &&
            !sameText(location.folder, parentFolder(profile.file)))
            actions << Action{.title = location.displayName(),
                              .run = [go, folder = location.folder] { go(folder); }};
    return actions;
}

QList<Action> earlierVersions(AppModel &model, const StoredProfile &profile)
{
    QList<Action> actions;
    for (const SafeWriter::Backup &backup :
         model.writer.backups(profile.file).mid(0, versionsShown)) {
        // A backup without a date is listed by its file name, so it can still be picked.
        const QString title = backup.date ? "Before " + dateAndTimeText(*backup.date, model.mac)
                                          : lastComponent(backup.path);
        actions << Action{.title = title, .run = [&model, profile, file = backup.path] {
                              model.run(model.library.restoreProfile(profile, file),
                                        "Couldn't restore “" + profile.profile.name + "”");
                          }};
    }
    // Gives the submenu a line to show instead of opening empty.
    if (actions.isEmpty())
        actions << Action{.title = "No earlier versions yet", .look = Action::Heading};
    return actions;
}

QList<Action> damagedMenu(AppModel &model, const QString &file)
{
    return {
        {.title = "Show in Finder", .run = [&model, file] { model.mac.workspace.reveal({file}); }},
        {.title = "Show Backups in Finder",
         .run = [&model] { model.mac.workspace.openFolder(model.writer.backupFolder()); }}};
}

} // namespace

void selectProfile(AppModel &model, const QString &file)
{
    // The list passes an empty path when nothing is selected in it; the profile shown before then
    // stays.
    if (!file.isEmpty()) model.run(select(model, file), "Couldn't show the profile");
}

void workAs(AppModel &model, const QString &name)
{
    model.run(model.sessions.selectCurrentProfile(name), "Couldn't switch to “" + name + "”");
}

QList<Action> profileMenu(AppModel &model, const QString &file)
{
    const auto found = model.library.at(file);
    // The library has no readable profile at this path, so nothing that needs its contents can be
    // offered.
    if (!found) return damagedMenu(model, file);
    const StoredProfile profile = *found;
    const QString name = "“" + profile.profile.name + "”";
    // The lock governs moving, restoring and deleting. Renaming has a test of its own, which gives
    // the reason for a refusal, and copying needs no key because the original stays as it is.
    const bool unlocked = model.signedIn.isUnlocked(profile.ref());
    const auto noRename = model.sessions.whyNotRenamed(profile.ref());
    const auto current = model.signedIn.now().current;

    const QList<Action> targets =
        places(model, profile, [&model, profile, name](const QString &folder) {
            model.run(move(model, profile, folder), "Couldn't move " + name);
        });
    QList<Action> copies = places(model, profile, [&model, profile, name](const QString &folder) {
        model.run(model.drives.copy(profile, folder), "Couldn't copy " + name);
    });
    // The blank entry sets the known locations apart from the free choice of a folder. Without any
    // locations it would stand first, so it is left out.
    if (!copies.isEmpty()) copies << Action();
    copies << Action{.title = "Other Folder or Drive…", .run = [&model, profile, name] {
                         model.run(model.drives.copyToOtherFolder(profile),
                                   "Couldn't copy " + name);
                     }};

    QList<Action> actions;
    // Names are compared without regard to case: with "anna" as the current profile, "Anna" isn't
    // offered again.
    if (!current || !sameIgnoringCase(*current, profile.profile.name))
        actions << Action{.title = "Work as " + name,
                          .run = [&model, name = profile.profile.name] { workAs(model, name); }};
    // When renaming is refused, the reason takes the place of the usual help. "Move to" is also
    // off when there is nowhere to go, whereas "Copy to" always has at least the entry for another
    // folder.
    actions << Action{.title = "Rename…",
                      .run =
                          [&model, profile, name] {
                              model.run(model.sessions.renameProfile(profile),
                                        "Couldn't rename " + name);
                          },
                      .enabled = !noRename,
                      .help = noRename.value_or(
                          "Rename the profile and the marker in the open session")}
            << Action{.title = "Move to",
                      .enabled = unlocked && !targets.isEmpty(),
                      .submenu = targets}
            << Action{.title = "Copy to",
                      .enabled = !model.library.isRoom(file),
                      .help = "A copy for your own drive - the profile stays here too. When the "
                              "copies differ later, you're asked which to keep.",
                      .submenu = copies}
            << Action{.title = "Restore Earlier Version",
                      .enabled = unlocked,
                      .submenu = earlierVersions(model, profile)}
            << Action()
            << Action{.title = "Show in Finder",
                      .run = [&model, file] { model.mac.workspace.reveal({file}); }}
            << Action{.title = "Move to Trash",
                      .run =
                          [&model, profile, name] {
                              model.run(model.current.deleteProfile(profile),
                                        "Couldn't move " + name + " to the Trash");
                          },
                      .enabled = unlocked,
                      .destructive = true};
    // The reason for the lock closes the menu as a plain heading, to explain the entries that are
    // switched off.
    if (const auto locked = model.signedIn.lockedInShort(profile.ref()))
        actions << Action{.title = *locked, .look = Action::Heading};
    return actions;
}
