/*
 * Lets the keyboard do on the console what the mouse does: move, choose, carry and drop. Keys
 * become a step for moveCursor(), which either clicks the new fader or hands over to carryTo().
 * m_carrying is true from the first carried step until Return drops, or Escape or a loss of focus
 * ends it.
 */
#include "KestovanApp/Features/Console/ConsoleView.h"

#include <QKeyEvent>

void ConsoleView::keyPressEvent(QKeyEvent *event)
{
    S6EditorModel &document = m_editor.document;
    // One row holds 8 faders for each column: with 3 columns, Down goes from position 5 to 29.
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
        return moveCursor(-current(), event->modifiers());
    case Qt::Key_End:
        return moveCursor(count() - 1 - current(), event->modifiers());
    case Qt::Key_Return:
    case Qt::Key_Enter:
    case Qt::Key_Space:
        return pressReturn(event->modifiers());
    case Qt::Key_Delete:
    case Qt::Key_Backspace:
        if (!isPreview()) document.clear(document.target(current()));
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
    const int to = current() + by;
    // A step past either end is refused, not shortened: of 48 faders, Down by 24 from 40 would be
    // 64, so the cursor stays.
    if (to < 0 || to >= count() || isPreview()) return draw();
    const bool carriesFaders = modifiers & Qt::AltModifier;
    const bool hasPicked = !m_editor.document.trackList().picked.isEmpty();
    // Once begun, carrying goes on without Option; picked tracks are carried by any arrow.
    if (m_carrying || carriesFaders || hasPicked) return carryTo(to);
    setCurrent(to);
    if (modifiers & Qt::ControlModifier)
        draw(); // Command and the space bar then add it
    else
        click(to, modifiers);
    showCurrent();
}

// What a drag shows while it is under way.
void ConsoleView::carryTo(int position)
{
    S6EditorModel &document = m_editor.document;
    // Only the first step starts the drag, and before setCurrent(), so that it begins at the fader
    // one leaves. Picked tracks go before faders.
    if (!std::exchange(m_carrying, true)) {
        const QStringList picked = document.trackList().picked;
        picked.isEmpty() ? document.dragFaders(current()) : document.dragTracks(picked.first());
    }
    setCurrent(position);
    document.dragOver(position);
    showCurrent();
}

void ConsoleView::pressReturn(Qt::KeyboardModifiers modifiers)
{
    m_byKeys = true;
    // Cleared before drop(), so that a loss of focus meanwhile doesn't end the drag as well.
    if (std::exchange(m_carrying, false))
        m_editor.document.drop(current());
    else
        click(current(), modifiers);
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
