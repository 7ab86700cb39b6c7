/*
 * Builds the page that explains the program's SoundFlow commands and how to get them. scriptsPage
 * puts together a heading, a panel with one row for each command or pair of commands, a panel on
 * installing and a row of buttons. It is built once from the model and follows no changes. Whether
 * a store address is known decides both the wording and the buttons.
 */
#include "KestovanApp/Features/Help/ScriptsWindow.h"

#include "KestovanApp/Layout/Pieces.h"
#include "KestovanKit/Base/AppName.h"

static Group panel(const QList<Part> &parts)
{
    return {.parts = parts,
            .margins = {Theme::gap, Theme::gap, Theme::gap, Theme::gap},
            .ground = Group::Panel};
}

// One row: a symbol in a column of fixed width, so that the texts line up, and the text with its
// command names set off. The names should be spelled as they are in the text, and there must be at
// least one because the first also names the part. "Undo Last Load" and "Reset Room" share a row,
// which is then named after the former.
static Part command(const QStringList &names, const QString &text, const QString &symbol)
{
    Line line{text};
    line.strong = names;
    return Part(
        row({Line{.text = {}, .tone = Tone::Secondary, .symbol = symbol, .width = 18}, line}),
        names.first());
}

Group scriptsPage(AppModel &model)
{
    const QString display = AppName(model.mac).display();
    // May be unset. It is only dereferenced inside the button that is added when it is set; the
    // text then tells the user to search the store instead.
    const auto store = AppName::soundFlowStoreURL;
    const Line note{.text = "A preset can name the profile (its name, or the path of a profile "
                            "file), load only some parts, or show what changed before saving. On a "
                            "Mac without " +
                            display + ", " + AppName::loaderName +
                            " on your drive loads your profile.",
                    .tone = Tone::Secondary,
                    .size = Theme::Text::Callout};
    const QString get =
        store ? "Install the " + display +
                    " package from the SoundFlow Store. Updates arrive through SoundFlow."
              : "In SoundFlow, open the Store, search for “" + display +
                    "” and choose Install. Updates arrive through SoundFlow.";
    // The part after # is the place within the guide; HelpWindow::showPage splits the two.
    QList<Part> buttons{
        Action{.title = "Help with SoundFlow",
               .run = [&model] { model.showing.open(Window::Help, "guide#soundflow"); }},
        Space{}};
    // With a store address, opening the store is the default button, to the right of the space.
    // Without one, only the help button is there. The action runs after this function has
    // returned, so it keeps its own copy of the address, while the model is held by reference and
    // must outlive the page.
    if (store)
        buttons << Action{.title = "Open in the SoundFlow Store",
                          .run = [&model, store] { model.mac.workspace.openUrl(*store); },
                          .isDefault = true};
    return {
        .parts = {Line{.text = "SoundFlow", .size = Theme::Text::Large},
                  Line{.text = "SoundFlow commands put " + display +
                               " on a deck, a Stream Deck or a keyboard shortcut. " + display +
                               " does the work, with its own rules - the commands start it if it "
                               "isn't running."},
                  Part(panel({command({"Load Profile"},
                                      "Load Profile - the Options menu, Mac settings and Finder "
                                      "windows of the open session's profile, one you pick, or a "
                                      "profile file you choose.",
                                      "arrow.down.circle"),
                              command({"Save Profile"},
                                      "Save Profile - Pro Tools' Options menu, the Mac settings "
                                      "and the open Finder windows into a profile.",
                                      "arrow.up.circle"),
                              command({"Arrange Finder Windows"},
                                      "Arrange Finder Windows - a profile's Finder windows.",
                                      "macwindow.on.rectangle"),
                              command({"Undo Last Load", "Reset Room"},
                                      "Undo Last Load and Reset Room - put the preferences back, "
                                      "or hand the room back with the Room Default.",
                                      "arrow.uturn.backward.circle"),
                              command({"Profile Status"},
                                      "Profile Status - which profile is loaded.", "info.circle"),
                              note}),
                       "commands"),
                  Part(panel({Line{.text = "Get them", .size = Theme::Text::Strong}, Line{get}}),
                       "get"),
                  row(buttons)},
        .spacing = 14,
        .margins = {20, 20, 20, 20},
        .ground = Group::Window};
}
