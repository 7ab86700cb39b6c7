/*
 * Describes the toolbar above the console as a Group, built anew from the editor's present state.
 * Titles, help and enabling are fixed while it is built, whereas the handlers keep a reference to
 * the editor and act on what they find when pressed. It therefore has to be described again when
 * that state changes, and the editor must outlive it. Without a session only the tracks button and
 * the names are shown.
 */
#include "KestovanApp/Features/Console/ConsoleToolbar.h"

#include "KestovanApp/Layout/Pieces.h"

using S6Editor::Mode;

namespace {

Line subtitle(const QString &text, int keeps = 60)
{
    return {.text = text, .tone = Tone::Secondary, .size = Theme::Text::Secondary, .keeps = keeps};
}

// The session's name, and where its layouts belong. The name can be read at any width.
Group titleOf(const ConsoleEditor &editor)
{
    // The name has keeps 90 against 0 for host and system, so those give way first when room is
    // short.
    const S6EditorModel &document = editor.document;
    const auto &session = document.session();
    Line title{.text = session ? document.sessionName() : "S4/S6 Layouts & Locked Faders",
               .size = Theme::Text::Strong,
               .keeps = 90};
    if (!session) return row({title});
    // Both details have a fallback: without a host and with an empty system the line reads "S6 ·
    // system unknown".
    return row({title, subtitle(session->host.value_or("S6") + " · system " +
                                    (session->system.isEmpty() ? "unknown" : session->system),
                                0)});
}

// Whether all is saved can be read at any width.
Group subtitleOf(const ConsoleEditor &editor)
{
    // Work under way replaces the whole subtitle, with or without a session, and is marked to be
    // spoken at all times.
    if (const auto underway = editor.underway.now()) {
        Line told = subtitle(*underway);
        told.aloud = Aloud::Always;
        return row({told});
    }
    const S6EditorModel &document = editor.document;
    const auto &session = document.session();
    // Returns before session->name() is needed below.
    if (!session) return row({subtitle("Nothing is written until you press Save to Session")});
    const S6::Surface &surface = document.document().surface;
    const QString holds = QString::number(surface.layouts.size()) + " layouts · " +
                          QString::number(surface.locks.size()) + " locked faders";
    // The counts keep 20 and the saved state 80, so the counts are the first to be cut.
    return row(
        {subtitle(holds, 20),
         subtitle(document.changed() ? "· not saved yet" : "· as saved in " + session->name(), 80)},
        1);
}

// The pointer to member lets one function serve each bool of ConsolePanels. The title names what a
// press will do, so an open panel reads "Hide the".
Action panelButton(ConsoleEditor &editor, bool ConsolePanels::*panel, const QString &symbol,
                   const QString &what)
{
    return {.title = (editor.panels().*panel ? "Hide the " : "Show the ") + what,
            .run =
                [&editor, panel] {
                    // setPanels() takes the whole struct, so the present one is copied and a
                    // single flag flipped. Starting from an empty struct would lose the other
                    // panels and the track width.
                    ConsolePanels now = editor.panels();
                    now.*panel = !(now.*panel);
                    editor.setPanels(now);
                },
            .symbol = symbol,
            .look = Action::Symbol};
}

// The keys are only named in the help; the shortcuts themselves are handled in
// ConsoleWindow::keyPressEvent().
Action stepButton(const QString &title, const QString &keys, const QString &symbol, bool enabled,
                  const Handler<void()> &run)
{
    return {.title = title,
            .run = run,
            .enabled = enabled,
            .help = title + " (" + keys + ")",
            .symbol = symbol,
            .look = Action::Symbol};
}

// One button for two cases, told apart by whether a backup exists. With one, the help speaks of
// putting the file back; without one, of dropping the unsaved changes. Either a backup or a change
// enables it, but never while saving is busy.
Action revertButton(ConsoleEditor &editor)
{
    const bool saved = editor.saving.files.backup().has_value();
    return {.title = "Revert",
            .run = [&editor] { editor.start(editor.saving.revert()); },
            .enabled = !editor.saving.isBusy() && (editor.document.changed() || saved),
            .help = saved ? "Revert: put the session file back as it was before you saved"
                          : "Revert: back to the session as saved (Undo brings your changes "
                            "back)",
            .symbol = "arrow.counterclockwise",
            .look = Action::Symbol};
}

// Enabled by the same maySave() test that guards the save shortcut in ConsoleWindow, so button and
// key agree.
Action saveButton(ConsoleEditor &editor)
{
    return {.title = "Save to Session",
            .run = [&editor] { editor.start(editor.saving.save()); },
            .enabled = editor.saving.maySave(),
            .help = "Back up the session file, then write these layouts and locked faders into it",
            .symbol = "square.and.arrow.down",
            .look = Action::Main};
}

} // namespace

Group consoleToolbar(ConsoleEditor &editor)
{
    S6EditorModel &document = editor.document;
    const bool open = document.session() != nullptr;
    QList<Part> parts{
        Part(panelButton(editor, &ConsolePanels::tracks, "sidebar.left", "tracks"), "tracks")};
    if (open)
        parts << Part(Action{.title = "Other Session",
                             .look = Action::PopUp,
                             .menu = [&editor] { return sessionEntries(editor); }},
                      "session")
              << Space{2 * Theme::step};
    parts << Part(Group{.parts = {Part(titleOf(editor), "title"),
                                  Part(subtitleOf(editor), "subtitle")},
                        .spacing = 1},
                  "names")
          << Space{};
    // All that follows edits or saves a session, so it is left out until one is open.
    if (!open) return bar(parts);
    const S6Editor::Document &now = document.document();
    // The mode is cast to an index and back, so the titles must stand in the order of the Mode
    // enumerators. Adding or moving a mode means changing both.
    parts << Segments{.titles = {"Layouts", "Locked Faders", "Knob Maps"},
                      .chosen = int(document.console().mode),
                      .choose = [&document](int mode) { document.setMode(Mode(mode)); },
                      .name = "Edit"}
          << Space{2 * Theme::step}
          << Part(stepButton("Undo", "⌘Z", "arrow.uturn.backward", !now.undo.isEmpty(),
                             [&document] { document.undo(); }),
                  "undo")
          << Part(stepButton("Redo", "⇧⌘Z", "arrow.uturn.forward", !now.redo.isEmpty(),
                             [&document] { document.redo(); }),
                  "redo")
          << Part(revertButton(editor), "revert") << Space{Theme::step}
          << Part(saveButton(editor), "save") << Space{Theme::step}
          << Part(panelButton(editor, &ConsolePanels::inspector, "sidebar.right",
                              "layouts and selected-fader sidebar"),
                  "inspector");
    return bar(parts, Theme::bar, Group::Window, Theme::step);
}
