/*
 * Lays out the console window: tracks at the side, then the toolbar above the centre and the
 * inspector. The constructor follows a snapshot of the editor's state, and each new one sets the
 * window title and a fresh description. describe() asks panes() which widgets belong to the
 * present session and mode and arranges them. The panes are members, so they last as long as the
 * window while descriptions come and go.
 */
#include "KestovanApp/Features/Console/ConsoleWindow.h"

#include "KestovanApp/Features/Console/ConsoleBanners.h"
#include "KestovanApp/Features/Console/ConsoleToolbar.h"
#include "KestovanApp/Layout/Pieces.h"
#include "KestovanKit/Base/Follow.h"

#include <QKeyEvent>

using S6Editor::Mode;

namespace {

// The second number is the width left for everything right of the tracks when widestSide() works
// out its limit.
constexpr int narrowestSide = 200, toolbarNeeds = 930;

// State that describe() reads but that is missing here would change without the window being
// described again.
struct Shown {
    S6Editor::Document document;
    S6Editor::Mode mode{};
    ConsolePanels panels;
    int widestSide = 0;
    S6Editor::Notes notes;
    // Only the number of picked tracks is compared, so picking a different single track does not
    // count as a change here.
    qsizetype picked = 0;
    std::optional<QString> underway, backup;
    bool looking = false, busy = false, waiting = false, templates = false;
    Run proTools;
    bool operator==(const Shown &) const = default;
};

} // namespace

ConsoleWindow::ConsoleWindow(ConsoleEditor &editor)
    : m_editor(editor), m_tracks(editor), m_console(editor), m_layouts(editor), m_import(editor),
      m_faders(editor), m_knobSources(editor), m_knobPreview(editor), m_knobSession(editor)
{
    setMinimumSize(1180, 760);
    resize(1600, 920);
    // Set before follow() is called, because the snapshot reads it through widestSide().
    m_width = width();
    follow(
        this,
        [this, &editor] {
            return Shown{editor.document.document(),
                         editor.document.console().mode,
                         editor.panels(),
                         widestSide(),
                         editor.document.notes(),
                         editor.document.trackList().picked.size(),
                         editor.underway.now(),
                         editor.saving.files.backup(),
                         editor.saving.isLooking(),
                         editor.saving.isBusy(),
                         editor.saving.files.isWaiting(),
                         !editor.templates.files().isEmpty(),
                         editor.common.proTools.now()};
        },
        [this](const Shown &now) {
            setWindowTitle(now.document.session ? m_editor.document.sessionName()
                                                : "S4/S6 Layouts & Locked Faders");
            set(describe());
        });
}

void ConsoleWindow::resizeEvent(QResizeEvent *event)
{
    Pane::resizeEvent(event);
    // The snapshot holds the limit and not this width, so resizing matters to it only while the
    // limit moves.
    m_width = width();
}

// What was told has been read. What is still under way tells whoever opens the window next.
void ConsoleWindow::closeEvent(QCloseEvent *event)
{
    m_editor.document.tellProblem({});
    m_editor.document.say({});
    // Fields not named here return to their defaults, so open panels are reset and only the width
    // of the tracks is kept.
    m_editor.setPanels({.trackWidth = m_editor.panels().trackWidth});
    Pane::closeEvent(event);
}

int ConsoleWindow::widestSide() const
{
    // A window 1180 wide allows 1180 - 930 = 250 for the tracks; at 1600 the 670 left over are cut
    // to 380.
    return std::clamp(m_width - toolbarNeeds, narrowestSide, 380);
}

// What stands left of the console, in its place and right of it.
ConsoleWindow::Panes ConsoleWindow::panes()
{
    // Handled before the mode, so without a session the invitation stands in the centre and the
    // inspector has no parts.
    if (!m_editor.document.session())
        return {&m_tracks, Part(consoleInvitation(m_editor), "start"), {}};
    switch (m_editor.document.console().mode) {
    case Mode::KnobMaps:
        return {&m_knobSources, &m_knobPreview, {&m_knobSession}};
    case Mode::Layouts:
        // The import list stands between layouts and faders, and only while its panel is switched
        // on.
        return {&m_tracks, &m_console,
                m_editor.panels().import ? QList<Part>{&m_layouts, &m_import, &m_faders}
                                         : QList<Part>{&m_layouts, &m_faders}};
    // Leaves the switch for the return below it, which also gives the function a result on every
    // path.
    case Mode::Locks:
        break;
    }
    return {&m_tracks, &m_console, {&m_faders}};
}

Group ConsoleWindow::describe()
{
    const ConsolePanels panels = m_editor.panels();
    const Panes shown = panes();
    QList<Part> middle{Part(column(consoleBanners(m_editor) << shown.centre), "centre")};
    // An empty inspector is skipped together with its rule, even when the panel is switched on.
    if (panels.inspector && !shown.inspector.isEmpty())
        middle << Rule{}
               << Part(Group{.parts = shown.inspector,
                             .spacing = 10,
                             .margins = {10, 10, 10, 10},
                             .width = 300},
                       "inspector");
    Group right =
        column({Part(consoleToolbar(m_editor), "toolbar"), Rule{}, Part(row(middle, 0), "middle")});
    right.ground = Group::Page;
    QList<Part> parts{Part(right, "right")};
    if (panels.tracks) {
        // Limits only what is shown. With 380 stored, a window 1200 wide shows 270, and the 380
        // return when it grows.
        const int width = std::min(panels.trackWidth, widestSide());
        // Dragging the edge stores the new width in a copy of the present panels, so the other
        // panels stay as they are.
        const Rule edge{narrowestSide, widestSide(), [this](int width) {
                            ConsolePanels now = m_editor.panels();
                            now.trackWidth = width;
                            m_editor.setPanels(now);
                        }};
        parts = {Part(Group{.parts = {shown.side}, .width = width}, "side"), Part(edge, "edge"),
                 Part(right, "right")};
    }
    Group window = row(parts, 0);
    window.dropped = [this](const QStringList &files) { m_editor.dropped(files); };
    return window;
}

// Each handled key returns at once and does not reach Pane. Save is taken only while saving is
// possible; otherwise it goes on to Pane like any other key. Escape drops the picked tracks.
void ConsoleWindow::keyPressEvent(QKeyEvent *event)
{
    S6EditorModel &document = m_editor.document;
    if (event->matches(QKeySequence::Undo)) return document.undo();
    if (event->matches(QKeySequence::Redo)) return document.redo();
    if (event->matches(QKeySequence::Save) && m_editor.saving.maySave())
        return m_editor.start(m_editor.saving.save());
    if (event->key() == Qt::Key_Escape) return document.pickTracks({});
    Pane::keyPressEvent(event);
}
