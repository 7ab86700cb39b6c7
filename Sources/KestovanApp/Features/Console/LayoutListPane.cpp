/*
 * Lists the document's layouts, with a menu for the whole list and one for each row, and imports a
 * layout that is dropped on it. A row's id is the layout's index as text, which the list's
 * handlers turn back into a number for the document. While a fitting drag is over the pane,
 * m_targeted is true; it is part of Shown, so the panel changes its tone through the normal
 * rebuild. A drop first ends the drag and only then starts the import.
 */
#include "KestovanApp/Features/Console/LayoutListPane.h"

#include "KestovanApp/Layout/Pieces.h"
#include "KestovanKit/Base/Follow.h"

#include <QDragEnterEvent>
#include <QMimeData>

namespace {

// All that the pane draws, copied at one moment. Anything new that the rows or the list menu
// depend on belongs here, so that two snapshots compare as different when it changes.
struct Shown {
    QList<S6::Layout> layouts;
    int chosen = 0;
    S6Editor::SessionPointer session;
    std::optional<ProfileRef> profile; // that layouts can be added to
    bool targeted = false;
    bool operator==(const Shown &) const = default;
};

QList<Action> listMenu(ConsoleEditor &editor, const Shown &now)
{
    // Wraps a function so that it is called when the menu item is chosen, not while the menu is
    // built. Its result goes to editor.start.
    const auto starting = [&editor](auto begin) {
        return [&editor, begin] { editor.start(begin(editor)); };
    };
    const QString place = now.profile ? "“" + now.profile->name + "”" : "Profile";
    // An empty list with chosen at 0 fails the second test, as 0 < 0 is false, and so Add Layout
    // is disabled.
    const bool chosen = now.chosen >= 0 && now.chosen < now.layouts.size();
    return {{.title = "Export Layouts…",
             .run = starting([](ConsoleEditor &editor) { return editor.exportLayouts(); })},
            {},
            {.title = "Add Layout to " + place,
             .run = starting([](ConsoleEditor &editor) { return editor.addToProfile(false); }),
             .enabled = now.profile && chosen},
            {.title = "Add All Layouts to " + place,
             .run = starting([](ConsoleEditor &editor) { return editor.addToProfile(true); }),
             .enabled = now.profile && !now.layouts.isEmpty()},
            {},
            {.title = "Import from Session…", .run = [&editor] { editor.showImport(true); }},
            {.title = "Import from Layouts File…",
             .run = starting([](ConsoleEditor &editor) { return editor.chooseSource(true); })}};
}

// The actions keep the index, not the layout, so they hold for the order of layouts at the time
// the menu is made.
QList<Action> layoutMenu(ConsoleEditor &editor, int index)
{
    S6EditorModel &document = editor.document;
    const QList<S6::Layout> &layouts = document.document().surface.layouts;
    QList<Action> actions{{.title = "Rename…",
                           .run = [&editor, index] { editor.start(editor.renameLayout(index)); }}};
    // A move gives the layout its neighbour's number: if the one above has number 4, Move Up calls
    // renumber(index, 4). Without a neighbour the number is 0, but the action is disabled then.
    // This helper may capture by reference as it is used only inside this function; the run action
    // it returns outlives it and takes index and number by value.
    const auto move = [&](const QString &title, int step) {
        const auto neighbour = document.neighbour(index, step);
        const int number = neighbour ? layouts[*neighbour].pos : 0;
        return Action{.title = title,
                      .run = [&document, index, number] { document.renumber(index, number); },
                      .enabled = neighbour.has_value()};
    };
    // A layout with pos 0 is the Title Layout and has no number, so it can be neither renumbered
    // nor moved.
    if (layouts.value(index).pos)
        actions << Action{.title = "Renumber…",
                          .run = [&editor, index] { editor.start(editor.renumberLayout(index)); }}
                << move("Move Up", -1) << move("Move Down", 1);
    // The last layout can't be deleted from this menu.
    return actions << Action{.title = "Delete Layout",
                             .run = [&document, index] { document.deleteLayout(index); },
                             .enabled = layouts.size() > 1,
                             .destructive = true};
}

Row layoutRow(const S6::Layout &layout, int index, const Shown &now)
{
    const QString number = QString::number(layout.pos);
    // Both sides must be set before they are compared. Otherwise a layout without an origin would
    // match a session that names no layout to open.
    const bool opens = now.session && now.session->openLayout && layout.pos && layout.from &&
                       layout.from == now.session->openLayout;
    Cell cell{.lines = {{layout.name}}, .number = layout.pos ? number : "–"};
    if (opens)
        cell.trailing << Trailing{.tone = Tone::Secondary,
                                  .symbol = "play.circle",
                                  .name = "recalled when the session opens"};
    cell.trailing << Trailing{.text = QString::number(layout.strips.size()),
                              .tone = Tone::Secondary,
                              .width = 24,
                              .align = Qt::AlignRight,
                              .size = Theme::Text::Secondary,
                              .name = "strips:"};
    QString help = layout.pos
                       ? "Layout " + number + " on the S6"
                       : "Title Layout - what was on the surface when the session was saved, "
                         "not a numbered layout on the S6";
    if (opens) help += "\nThe S6 recalls this layout when the session opens (Layout mode)";
    // The id is only the place in this list. It changes when layouts are removed or reordered, so
    // it must not be kept beyond a rebuild.
    return {.id = QString::number(index), .cells = {cell}, .help = help};
}

Group describe(ConsoleEditor &editor, const Shown &now)
{
    S6EditorModel &document = editor.document;
    QList<Row> rows;
    for (int i = 0; i < now.layouts.size(); ++i)
        rows << layoutRow(now.layouts[i], i, now);
    const auto choose = [&document](const QString &id) { document.selectLayout(id.toInt()); };
    Action menu{.title = "More",
                .help =
                    "Export these layouts to a file, add them to the current profile, or import "
                    "layouts from elsewhere",
                .symbol = "ellipsis.circle",
                .look = Action::Symbol,
                .submenu = listMenu(editor, now)};
    const Group head = row({Line{.text = "Layouts", .size = Theme::Text::Strong, .wraps = false},
                            Line{.text = QString::number(now.layouts.size()),
                                 .tone = Tone::Secondary,
                                 .size = Theme::Text::Secondary,
                                 .wraps = false},
                            Space{}, menu});
    const Action fresh{
        .title = "New Layout", .run = [&document] { document.newLayout(); }, .symbol = "plus"};
    const List list{
        .name = "Layouts",
        .rows = rows,
        .look = List::Dense,
        .selected = QStringList{QString::number(now.chosen)},
        .select =
            [choose](const QStringList &ids) {
                // An empty selection is ignored, which leaves the document's chosen layout as it
                // was.
                if (!ids.isEmpty()) choose(ids.first());
            },
        .click = [choose](const QString &id, Qt::KeyboardModifiers) { choose(id); },
        .menu = [&editor](const QStringList &ids) { return layoutMenu(editor, ids[0].toInt()); }};
    return {.parts = {Part(head, "head"), fresh, list},
            .margins = {Theme::gap, Theme::gap, Theme::gap, Theme::gap},
            .ground = Group::Panel,
            .tone = now.targeted ? Tone::Accent : Tone::Normal};
}

} // namespace

LayoutListPane::LayoutListPane(ConsoleEditor &editor) : m_editor(editor)
{
    follow(
        this,
        [this, &editor] {
            // Reads everything from the document and the editor afresh. Without a current profile
            // the reference stays empty, and the two Add items in the menu are disabled.
            const S6EditorModel &document = editor.document;
            const auto profile = editor.currentProfile();
            return Shown{document.document().surface.layouts, document.console().layoutIndex,
                         document.session(), profile ? std::optional(profile->ref()) : std::nullopt,
                         m_targeted.value()};
        },
        [this, &editor](const Shown &now) {
            set(describe(editor, now));
            // Qt delivers drag and drop events only to widgets that accept drops. It is turned on
            // again after each rebuild.
            setAcceptDrops(true);
        });
}

void LayoutListPane::dragEnterEvent(QDragEnterEvent *event)
{
    // The format only tells that the drag comes from a list. What is being dragged is kept in the
    // document, so that has to hold a layout as well.
    const bool ours = event->mimeData()->hasFormat(List::dragFormat) &&
                      m_editor.document.drag().layout.has_value();
    // A refused drag brings no leave event or drop to this widget, so m_targeted has to be right
    // from here on.
    event->setAccepted(ours);
    m_targeted = ours;
}

void LayoutListPane::dragLeaveEvent(QDragLeaveEvent *)
{
    m_targeted = false;
}

void LayoutListPane::dropEvent(QDropEvent *event)
{
    // Qt sends no leave event after a drop, so the highlight must be taken away here.
    m_targeted = false;
    // A copy, taken before endDrag, so that the import below doesn't depend on what the document
    // keeps of the drag.
    const auto layout = m_editor.document.drag().layout;
    event->setAccepted(layout.has_value());
    m_editor.document.endDrag();
    // The queued call below carries its own copy of the layout and has this pane as its context,
    // so Qt drops the call if the pane is destroyed first.
    if (!layout) return;
    // Questions come once the drag is over.
    QMetaObject::invokeMethod(
        this, [this, layout = *layout] { m_editor.start(m_editor.requestImport(layout)); },
        Qt::QueuedConnection);
}
