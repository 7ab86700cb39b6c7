/*
 * Decides what stands in the main window when no profile page can be shown, and words it with
 * buttons that call into the model. The checks run from the most basic need to the most specific:
 * preferences that exist, preferences that can be read, then a selected profile. An empty result
 * means that the page can be shown; the main window also relies on it to leave out the info
 * column.
 */
#include "KestovanApp/Features/Main/EmptyStates.h"

#include "KestovanApp/Model/Base/Questions.h"
#include "KestovanKit/Base/AppName.h"
#include "KestovanKit/Base/TextRules.h"
#include "KestovanKit/Sessions/SessionFile.h"

namespace {

EmptyState noPrefsYet(AppModel &model)
{
    QString text = "Pro Tools builds fresh preferences when it opens and saves them when it quits.";
    // A queued load needs preferences to go into, so the text tells that it follows once Pro Tools
    // has quit and saved them.
    if (const auto waiting = model.loading.waiting().load)
        text += ' ' + loadLabel(*waiting) + " is loaded into them when you quit it.";
    EmptyState state{"No Pro Tools preferences yet", "sparkles", text};
    // While Pro Tools runs there is nothing to open, and the state has no button.
    if (!model.proTools.now().running)
        state.actions = {{.title = "Open Pro Tools", .run = [&model] { model.proTools.launch(); }}};
    return state;
}

EmptyState prefsError(AppModel &model, const QString &error)
{
    const auto choose = [&model] {
        model.run(model.prefs.choosePrefsFile(), "Couldn't read the preferences");
    };
    return {"Can't read Pro Tools' preferences",
            "exclamationmark.triangle",
            error,
            {{.title = "Choose Prefs File…", .run = choose}}};
}

EmptyState damagedProfile(AppModel &model, const ProfileLocation::Unreadable &damaged)
{
    QString text = damaged.why + " Earlier versions are in " + AppName(model.mac).possessive() +
                   " Backups folder.";
    // The advice to put a backup in place is given only if this file has one. The copy must take
    // the damaged file's name, because the backup's own name may differ.
    if (!model.writer.backups(damaged.file).isEmpty())
        text += " If this one is damaged, put a copy of one of them in its place, named " +
                quoted(lastComponent(damaged.file)) + '.';
    return {quoted(fileTitle(damaged.file)) + " can't be used",
            "exclamationmark.triangle",
            text,
            {{.title = "Show in Finder",
              .run = [&model, file = damaged.file] { model.mac.workspace.reveal({file}); }},
             {.title = "Show Backups in Finder",
              .run = [&model] { model.mac.workspace.openFolder(model.writer.backupFolder()); }}}};
}

// The example marker is put together from SessionFile::markerPrefix, so the text keeps in step if
// the prefix changes.
EmptyState noProfile(AppModel &model)
{
    return {"No profile yet",
            "person.crop.square",
            "A profile holds one person's Pro Tools preferences and Options-menu settings. Create "
            "one from Pro Tools' current settings - or add a marker named “" +
                SessionFile::markerPrefix + ": YOUR NAME” to a session and " +
                AppName(model.mac).display() + " creates it when the session opens.",
            {{.title = "New Profile from Pro Tools…",
              .run = [&model] { model.showing.setSheet(NewProfileSheet{}); }}}};
}

} // namespace

std::optional<EmptyState> emptyState(AppModel &model)
{
    const auto prefs = model.prefs.now();
    // Both must be missing. Preferences that are there without a file having been settled on go on
    // to the error check instead.
    if (!prefs->file && !prefs->isThere) return noPrefsYet(model);
    if (prefs->error) return prefsError(model, *prefs->error);
    if (model.library.selectedProfile()) return {};
    const auto selected = model.library.selectedFile();
    // No readable profile is selected, but the selected path may still be that of a file listed as
    // unreadable. Then its reason is shown; a path that matches none of them ends in the general
    // invitation to make a profile.
    for (const ProfileLocation &location : model.library.locations())
        for (const ProfileLocation::Unreadable &damaged : location.unreadable)
            if (damaged.file == selected) return damagedProfile(model, damaged);
    return noProfile(model);
}
