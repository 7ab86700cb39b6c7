#include "KestovanApp/Features/Console/ConsoleView.h"

#include <QAccessible>
#include <QKeyEvent>
#include <QScrollArea>

void ConsoleView::keyPressEvent(QKeyEvent *event)
{
    S6EditorModel &document = m_editor.document;
    const int below = 8 * columns(width());
    switch (event->key()) {
    case Qt::Key_Left:
        return moveCursor(-1, event->modifiers());
    case Qt::Key_Right:
        return moveCursor(1, event->modifiers());
    case Qt::Key_Up:
        return moveCursor(-below, event->modifiers());
    case Qt::Key_Down:
        return moveCursor(below, event->modifiers());
    case Qt::Key_Home:
        return moveCursor(-m_cursor, event->modifiers());
    case Qt::Key_End:
        return moveCursor(count() - 1 - m_cursor, event->modifiers());
    case Qt::Key_Return:
    case Qt::Key_Enter:
    case Qt::Key_Space:
        return pressReturn(event->modifiers());
    case Qt::Key_Delete:
    case Qt::Key_Backspace:
        if (!isPreview()) document.clear(document.target(m_cursor));
        return;
    case Qt::Key_Escape:
        if (std::exchange(m_carrying, false)) return document.endDrag();
        break;
    default:
        break;
    }
    QWidget::keyPressEvent(event);
}

void ConsoleView::moveCursor(int by, Qt::KeyboardModifiers modifiers)
{
    m_byKeys = true;
    const int to = m_cursor + by;
    if (to < 0 || to >= count() || isPreview()) return draw();
    const bool carriesFaders = modifiers & Qt::AltModifier;
    const bool hasPicked = !m_editor.document.trackList().picked.isEmpty();
    if (m_carrying || carriesFaders || hasPicked) return carryTo(to);
    m_cursor = to;
    if (modifiers & Qt::ControlModifier)
        draw(); // Command and the space bar then add it
    else
        click(to, modifiers);
    tellCursor();
}

// What a drag shows while it is under way.
void ConsoleView::carryTo(int position)
{
    S6EditorModel &document = m_editor.document;
    if (!std::exchange(m_carrying, true)) {
        const QStringList picked = document.trackList().picked;
        picked.isEmpty() ? document.dragFaders(m_cursor) : document.dragTracks(picked.first());
    }
    m_cursor = position;
    document.dragOver(position);
    tellCursor();
}

void ConsoleView::pressReturn(Qt::KeyboardModifiers modifiers)
{
    m_byKeys = true;
    if (std::exchange(m_carrying, false))
        m_editor.document.drop(m_cursor);
    else
        click(m_cursor, modifiers);
}

void ConsoleView::tellCursor()
{
    QAccessibleEvent event(this, QAccessible::Focus);
    event.setChild(m_cursor);
    QAccessible::updateAccessibility(&event);
    for (QWidget *around = parentWidget(); around; around = around->parentWidget())
        if (auto *scrolling = qobject_cast<QScrollArea *>(around)) {
            const QRect place = placeOf(m_cursor).translated(mapTo(scrolling->widget(), QPoint()));
            scrolling->ensureVisible(place.center().x(), place.center().y(), 0, place.height());
        }
}

void ConsoleView::focusInEvent(QFocusEvent *event)
{
    if (event->reason() != Qt::MouseFocusReason) m_byKeys = true;
    draw();
}

void ConsoleView::focusOutEvent(QFocusEvent *)
{
    if (std::exchange(m_carrying, false)) m_editor.document.endDrag();
    draw();
}
