/*
 * Takes the pictures of the sheets and dialogs that open on the programs' windows. The main window
 * gets its sheets through the page's state, the settings window by clicking its buttons, and the
 * dialogs are asked for directly on a bare window. Each of the three groups has a studio of its
 * own. The sheets are taken away again or left unanswered, so nothing is carried out from them.
 */
#include "KestovanApp/Features/Main/MainWindow.h"
#include "KestovanApp/Layout/Sheets.h"
#include "KestovanApp/Settings/SettingsWindow.h"
#include "Programs/Gallery/Gallery.h"
#include "Programs/Gallery/GalleryStudio.h"

#include <QAbstractButton>

// Those of the main window, and a profile while it is edited.
static void mainSheets(Gallery &gallery)
{
    GalleryStudio studio;
    AppModel &app = studio.app;
    app.start();
    studio.settle();
    for (const StoredProfile &profile : app.library.profiles())
        if (profile.profile.name == "Frida - Post") app.library.select(profile.file);
    // The selection must have worked, as it is taken without a check. The copy stays the same
    // whatever the library does later.
    const StoredProfile frida = *app.library.selectedProfile();
    MainWindow window(app);
    const auto take = [&](const QString &name, const PageSheet &sheet) {
        app.showing.setSheet(sheet);
        studio.settle();
        gallery.take(name, window);
        // Removes the sheet and settles again, so that the next one opens on a plain window.
        app.showing.setSheet({});
        studio.settle();
    };
    const QSet<QString> differing = app.prefs.differing(frida.profile);
    take("sheet-new-profile", NewProfileSheet{});
    take("sheet-plan",
         PlanSheet{frida.file, app.prefs.compare()->profilePlan(frida.profile, differing), true});

    app.current.watchProfile(frida);
    app.signedIn.setKey(frida.profile.name);
    // Needs at least one setting in which Frida's profile differs from the Mac; begin() of an
    // empty set must not be read.
    take("sheet-checklist", ChecklistSheet{{*differing.begin()}});
    app.messages.show({"Loaded 3 preferences", "Pro Tools will use them when it starts.", true});
    studio.settle();
    gallery.take("sheet-alert", window);
    app.messages.dismissAlert();

    // Comes last, since the window stays in editing from here on, also behind the plug-in picker.
    app.draft.beginEditing(frida);
    studio.settle();
    gallery.take("main-editing", window);
    for (const Setting &setting : app.maps.settings.settings)
        if (setting.control == Setting::Control::Plugin)
            return take("sheet-plug-ins", PluginPicker{setting.label});
}

static void settingsSheets(Gallery &gallery)
{
    GalleryStudio studio;
    studio.app.start();
    studio.settle();
    SettingsWindow window(studio.app);
    const auto press = [&](const char *tab, const QString &title, const QString &name) {
        window.showTab(tab);
        studio.settle();
        window.show();
        studio.settle();
        // The title must match the button's text exactly, ellipsis included. If none matches,
        // nothing is clicked and the picture shows the window without a sheet.
        for (auto *button : window.findChildren<QAbstractButton *>())
            if (button->text() == title) button->click();
        studio.settle();
        gallery.take(name, window);
        window.close();
    };
    press("general", "Which settings?", "sheet-session-stored");
    press("advanced", "Trash Preferences…", "sheet-trash");
}

// What the program asks with.
static void dialogs(Gallery &gallery)
{
    GalleryStudio studio;
    QWidget window;
    window.resize(900, 700);
    window.show();
    Sheets sheets(studio.studio.files, studio.studio.places, studio.studio.workspace,
                  studio.studio.background, studio.studio.clock);
    // Tells the sheets which window to open on, and so must be set before the first is asked for.
    sheets.window = [&] { return &window; };
    const auto take = [&](const QString &name, const auto &ask) {
        Scope scope;
        // The task is kept but never awaited, because nobody answers: awaiting it would hold up
        // the picture. It lives just until the picture is taken, and the scope, declared first,
        // outlives it.
        const auto task = ask(scope);
        studio.settle();
        gallery.take(name, window);
    };
    take("sheet-question", [&](Scope &scope) {
        return sheets.askFully(scope, {.title = "Rename “Anna”?",
                                       .message = "Its marker is renamed, too.",
                                       .buttons = {"Rename", "Cancel"},
                                       .checkBoxes = {{"In other sessions as well"}},
                                       .field = "Anna"});
    });
    take("sheet-open", [&](Scope &scope) {
        return sheets.open(scope, {.message = "Choose a session", .mayCreate = true});
    });
    take("sheet-save", [&](Scope &scope) {
        return sheets.save(scope, {"Save the report", "Report", {}, "txt"});
    });
}

void sheetPictures(Gallery &gallery)
{
    // Each call makes its own studio and drops it on return, so the three could run in another
    // order.
    mainSheets(gallery);
    settingsSheets(gallery);
    dialogs(gallery);
}
