/*
 * Turns mouse, keyboard, drag and screen reader input into the few operations that a subclass
 * supplies: carry, aim, putDown, letGo, click and reach. Every path works on cell numbers, found
 * by cellAt() from a point or by neighbour() from a key, and shares the cursor and the subclass's
 * isCarrying(). A mouse press is held back until it proves to be a click, on release, or a drag,
 * once the pointer has moved far enough. m_byKeys remembers whether the keyboard was used last,
 * which decides if the cursor shows and if losing focus drops what is carried.
 */
#include "KestovanApp/Features/Console/Board.h"

#include "KestovanApp/Layout/LineView.h"
#include "KestovanApp/Layout/Menus.h"

#include <QAccessible>
#include <QApplication>
#include <QContextMenuEvent>
#include <QDrag>
#include <QMimeData>
#include <QPointer>
#include <QScrollArea>
#include <QToolTip>

Board::Board()
{
    setFocusPolicy(Qt::StrongFocus);
    setAcceptDrops(true);
}

int Board::cellAt(QPoint at) const
{
    for (int cell = 0; cell < count(); ++cell)
        if (placeOf(cell).contains(at)) return cell;
    return -1;
}

void Board::press(int cell, Qt::KeyboardModifiers modifiers)
{
    setCurrent(cell);
    isCarrying() ? putDown(cell) : click(cell, modifiers);
    tellChange();
}

// Once the state has said what stands there now.
void Board::tellChange()
{
    // Queued, so that the new name is announced after the current event has been dealt with and
    // the subclass has had time to update.
    QMetaObject::invokeMethod(
        this, [this] { tellCurrent(QAccessible::NameChanged); }, Qt::QueuedConnection);
}

DrawnItem Board::item(int cell)
{
    DrawnItem item{.name = label(cell), .help = note(cell), .place = placeOf(cell)};
    item.state.selectable = item.state.multiSelectable = item.state.focusable = true;
    item.state.selected = isSelected(cell);
    item.state.focused = hasFocus() && current() == cell;
    // A menu asked for by a screen reader has no pointer position, so it opens at the middle of
    // the cell.
    const QPoint middle = mapToGlobal(item.place.center());
    item.actions = {{QAccessibleActionInterface::pressAction(), [this, cell] { press(cell); }},
                    {QAccessibleActionInterface::showMenuAction(),
                     [this, cell, middle] { openMenuOn(cell, middle); }}};
    return item;
}

bool Board::event(QEvent *event)
{
    if (event->type() != QEvent::ToolTip) return QWidget::event(event);
    const auto *asked = static_cast<QHelpEvent *>(event);
    QToolTip::showText(asked->globalPos(), helpText(helpAt(asked->pos())), this);
    return true;
}

void Board::mousePressEvent(QMouseEvent *event)
{
    // Other buttons store -1, so that neither a drag nor a click can follow from them.
    m_pressed = event->button() == Qt::LeftButton ? cellAt(event->pos()) : -1;
    m_pressedAt = event->pos();
    // The mouse takes over from the keyboard; redrawn only if the cursor was showing.
    if (std::exchange(m_byKeys, false)) refresh();
}

void Board::mouseMoveEvent(QMouseEvent *event)
{
    // Horizontal and vertical way added up: with a start distance of 10, 6 to the right and 4 down
    // begin the drag. Resetting m_pressed makes it begin once and keeps the release from counting
    // as a click.
    const int way = (event->pos() - m_pressedAt).manhattanLength();
    if (m_pressed >= 0 && way >= QApplication::startDragDistance())
        drag(std::exchange(m_pressed, -1));
}

void Board::mouseReleaseEvent(QMouseEvent *event)
{
    const int pressed = std::exchange(m_pressed, -1);
    // A click needs press and release on the same cell. The qualified call passes by a subclass's
    // override of press(), which is for Return and screen readers.
    if (pressed >= 0 && cellAt(event->pos()) == pressed) Board::press(pressed, event->modifiers());
}

void Board::drag(int cell)
{
    // Taken before carry(), so that the picture shows the cell as it was before it was picked up.
    const QPixmap picture = grab(placeOf(cell));
    carry(cell);
    // carry() may refuse; then no drag starts.
    if (!isCarrying()) return;
    auto *data = new QMimeData;
    // An empty payload: the format alone marks the drag as one of ours, while the board itself
    // knows what is carried. The text is for other programs.
    data->setData(List::dragFormat, {});
    data->setText(textOf(cell));
    auto *drag = new QDrag(this);
    drag->setMimeData(data);
    drag->setPixmap(picture);
    // Keeps the picture under the pointer where it was grabbed: pressed at (130, 45) in a cell
    // that starts at (100, 40) gives (30, 5).
    drag->setHotSpot(m_pressedAt - placeOf(cell).topLeft());
    // exec() runs until the drop and handles other events meanwhile, which may delete the board.
    const QPointer<Board> alive(this);
    drag->exec(Qt::MoveAction);
    // Also runs after a successful drop, so letGo() must cope with being called after putDown().
    if (alive) letGo();
}

void Board::dragEnterEvent(QDragEnterEvent *event)
{
    event->setAccepted(event->mimeData()->hasFormat(List::dragFormat) && isCarrying());
}

void Board::dragMoveEvent(QDragMoveEvent *event)
{
    const int over = cellAt(event->position().toPoint());
    // Told about -1 too, so that the mark on the last cell goes when the pointer is between cells.
    aim(over);
    if (over >= 0) scrollTo(over);
    event->setAccepted(over >= 0);
}

void Board::dragLeaveEvent(QDragLeaveEvent *)
{
    aim(-1);
}

void Board::dropEvent(QDropEvent *event)
{
    const int over = cellAt(event->position().toPoint());
    if (over < 0) return;
    event->acceptProposedAction();
    setCurrent(over);
    putDown(over);
}

void Board::contextMenuEvent(QContextMenuEvent *event)
{
    if (event->reason() == QContextMenuEvent::Keyboard)
        openMenuOn(current(), mapToGlobal(placeOf(current()).center()));
    else
        openMenuOn(cellAt(event->pos()), event->globalPos());
}

void Board::openMenuOn(int cell, QPoint at)
{
    // Covers the -1 that cellAt() gives for a point beside the cells.
    if (cell < 0 || cell >= count()) return;
    if (const Action action = clearing(cell); !action.title.isEmpty()) openMenu(this, at, {action});
}

void Board::keyPressEvent(QKeyEvent *event)
{
    if (!count()) return QWidget::keyPressEvent(event);
    m_byKeys = true;
    switch (event->key()) {
    case Qt::Key_Left:
    case Qt::Key_Right:
    case Qt::Key_Up:
    case Qt::Key_Down:
    case Qt::Key_Home:
    case Qt::Key_End:
        return go(neighbour(event->key()), event->modifiers());
    case Qt::Key_Return:
    case Qt::Key_Enter:
    case Qt::Key_Space:
        return press(current(), event->modifiers());
    case Qt::Key_Delete:
    case Qt::Key_Backspace:
        // A disabled action, or one with nothing to run, still uses up the key.
        if (const Action action = clearing(current()); action.enabled && action.run) {
            action.run();
            tellChange();
        }
        return;
    case Qt::Key_Escape:
        // Escape is taken only while something is carried; otherwise it goes on to the base class,
        // so that what is around the board can use it.
        if (isCarrying()) return letGo();
        break;
    default:
        break;
    }
    QWidget::keyPressEvent(event);
}

void Board::go(int cell, Qt::KeyboardModifiers modifiers)
{
    // Picks up before the cursor moves, so that the cell one leaves is the one carried. Later
    // arrows carry on without Option, as isCarrying() is then true.
    if (!isCarrying() && modifiers & Qt::AltModifier) carry(current());
    // At an edge neighbour() returns the current cell, and nothing is aimed at or reached.
    if (cell != current()) {
        setCurrent(cell);
        isCarrying() ? aim(cell) : reach(cell, modifiers);
    }
    refresh();
    tellCurrent(QAccessible::Focus);
    scrollTo(cell);
}

// Left and right as one reads; up and down to the nearest cell there.
int Board::neighbour(int key) const
{
    if (key == Qt::Key_Home) return 0;
    if (key == Qt::Key_End) return count() - 1;
    if (key == Qt::Key_Left) return std::max(0, current() - 1);
    if (key == Qt::Key_Right) return std::min(count() - 1, current() + 1);
    const QPoint here = placeOf(current()).center();
    int found = current(), best = std::numeric_limits<int>::max();
    for (int cell = 0; cell < count(); ++cell) {
        const QPoint way = placeOf(cell).center() - here;
        const int along = key == Qt::Key_Up ? -way.y() : way.y();
        // Sideways counts three times, to favour cells straight above or below: going down from
        // (100, 100), a centre at (100, 200) scores 100 and wins over (140, 160) with 60 + 3 × 40
        // = 180. Cells not in that direction are skipped, a tie keeps the lower number, and with
        // none found the cursor stays.
        const int distance = along + 3 * std::abs(way.x());
        if (along <= 0 || distance >= best) continue;
        best = distance;
        found = cell;
    }
    return found;
}

void Board::scrollTo(int cell)
{
    // Goes on past the first scroll area, since one may lie within another.
    for (QWidget *around = parentWidget(); around; around = around->parentWidget())
        if (auto *scrolling = qobject_cast<QScrollArea *>(around)) {
            const QRect place = placeOf(cell).translated(mapTo(scrolling->widget(), QPoint()));
            // Measured from the middle, a margin of one cell height shows the whole cell and half
            // a height beyond it.
            scrolling->ensureVisible(place.center().x(), place.center().y(), 0, place.height());
        }
}

// What scrolls shows this place when Tab comes here.
QVariant Board::inputMethodQuery(Qt::InputMethodQuery query) const
{
    return query == Qt::ImCursorRectangle && count() ? placeOf(current())
                                                     : QWidget::inputMethodQuery(query);
}

void Board::focusInEvent(QFocusEvent *event)
{
    if (event->reason() != Qt::MouseFocusReason) m_byKeys = true;
    refresh();
}

void Board::focusOutEvent(QFocusEvent *)
{
    // Only a carry by keyboard ends here. Pressing the mouse has cleared m_byKeys, so a mouse drag
    // survives the loss of focus.
    if (m_byKeys && isCarrying()) letGo();
    refresh();
}
