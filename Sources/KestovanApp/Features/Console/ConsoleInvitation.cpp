/*
 * Offers the ways to open a session or template, as menu entries and as the page shown in place of
 * a console. Both draw on the same sources: the session now open in Pro Tools, the known
 * templates, and a choice by hand. They share the helpers here, whose handlers pass the work to
 * the editor's start() and refer to the editor, which must outlive them.
 */
#include "KestovanApp/Features/Console/ConsoleToolbar.h"
#include "KestovanApp/Layout/Pieces.h"
#include "KestovanKit/Base/TextRules.h"

namespace {

Handler<void()> opens(ConsoleEditor &editor, const QString &file)
{
    // The file name is copied, as the caller's string may be gone when the entry is chosen.
    return [&editor, file] { editor.start(editor.open(file)); };
}

QList<Action> templateEntries(ConsoleEditor &editor)
{
    QList<Action> entries;
    for (const QString &file : editor.templates.files())
        entries << Action{.title = editor.templates.title(file), .run = opens(editor, file)};
    return entries;
}

Action chooseAction(ConsoleEditor &editor)
{
    return {.title = "Choose a Session or Template…",
            .run = [&editor] { editor.start(editor.choose()); }};
}

} // namespace

QList<Action> sessionEntries(ConsoleEditor &editor)
{
    QList<Action> entries;
    // An empty Action follows a group only if that group has entries, so the list never begins
    // with one. With a session and two templates there are six: session, empty, two templates,
    // empty, choose; with neither, choose alone.
    if (const auto playing = editor.common.proTools.now().session)
        entries << Action{.title = "Session Open in Pro Tools (view only)",
                          .run = opens(editor, playing->file)}
                << Action();
    const QList<Action> templates = templateEntries(editor);
    entries << templates;
    if (!templates.isEmpty()) entries << Action();
    return entries << chooseAction(editor);
}

Group consoleInvitation(ConsoleEditor &editor)
{
    // While something is being opened, stopping it is all the page offers.
    if (const auto underway = editor.underway.now())
        return emptyPage({*underway,
                          "slider.vertical.3",
                          {},
                          {{.title = "Cancel", .run = [&editor] { editor.stopOpening(); }}}});
    QList<Action> actions;
    if (const auto playing = editor.common.proTools.now().session)
        actions << Action{.title = "Open “" + fileTitle(playing->file) +
                                   "” (open in Pro Tools - view only)",
                          .run = opens(editor, playing->file)};
    if (!editor.templates.files().isEmpty())
        actions << Action{.title = "Templates", .look = Action::PopUp, .menu = [&editor] {
                              return templateEntries(editor);
                          }};
    Action choose = chooseAction(editor);
    // Set on this copy; the same entry in sessionEntries() isn't the default.
    choose.isDefault = true;
    return emptyPage({"Choose a session or template", "slider.vertical.3",
                      "Edit the S6 layouts and locked faders saved in a Pro Tools session or "
                      "template - or drop one here from the Finder. Nothing is written until you "
                      "press Save to Session, and the file is backed up first.",
                      actions << choose});
}
