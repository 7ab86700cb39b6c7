#include "KestovanApp/Features/Console/ConsoleWindow.h"

#include "KestovanApp/Features/Console/ConsoleToolbar.h"
#include "KestovanApp/Layout/Follow.h"
#include "KestovanApp/Layout/Pieces.h"

#include <QKeyEvent>

namespace {

struct Shown {
    S6Editor::Document document;
    S6Editor::Mode mode{};
    ConsolePanels panels;
    std::optional<QString> opening;
    Run proTools;
    bool operator==(const Shown &) const = default;
};

} // namespace

ConsoleWindow::ConsoleWindow(ConsoleEditor &editor)
    : m_editor(editor), m_tracks(editor), m_console(editor), m_layouts(editor)
{
    editor.setPanels({});
    setMinimumSize(1180, 760);
    resize(1600, 920);
    follow(
        this,
        [&editor] {
            return Shown{editor.document.document(), editor.document.console().mode,
                         editor.panels(), editor.opening(), editor.common.proTools.now()};
        },
        [this](const Shown &now) {
            setWindowTitle(now.document.session ? m_editor.document.sessionName()
                                                : "S4/S6 Layouts & Locked Faders");
            set(describe());
        });
}

Group ConsoleWindow::describe()
{
    const ConsolePanels panels = m_editor.panels();
    const bool open = m_editor.document.session() != nullptr;
    QList<Part> middle{open ? Part(&m_console) : Part(consoleInvitation(m_editor), "start")};
    if (open && panels.inspector && m_editor.document.console().mode == S6Editor::Mode::Layouts)
        middle << Rule{}
               << Part(Group{.parts = {&m_layouts}, .margins = {10, 10, 10, 10}, .width = 290},
                       "inspector");
    Group right =
        column({Part(consoleToolbar(m_editor), "toolbar"), Rule{}, Part(row(middle, 0), "middle")});
    right.ground = Group::Page;
    QList<Part> parts{Part(right, "right")};
    if (panels.tracks)
        parts = {Part(Group{.parts = {&m_tracks}, .width = 240}, "tracks"), Rule{},
                 Part(right, "right")};
    Group window = row(parts, 0);
    window.dropped = [this](const QStringList &files) { m_editor.dropped(files); };
    return window;
}

void ConsoleWindow::keyPressEvent(QKeyEvent *event)
{
    S6EditorModel &document = m_editor.document;
    if (event->matches(QKeySequence::Undo)) return document.undo();
    if (event->matches(QKeySequence::Redo)) return document.redo();
    Pane::keyPressEvent(event);
}
