/*
 * Presents a board to screen readers as a list with one element for each cell. Qt asks the
 * installed factory for an interface to a widget; for a Board it gets a BoardAccess, which makes
 * the cells' elements when they are first asked for. Those elements hold no copy of the content:
 * each answer is read from the board at that moment, and actions go back to it.
 */
#include "KestovanApp/Features/Console/Board.h"

#include <QAccessibleWidget>
#include <QPointer>

namespace {

// Stands for a position, not for what is shown there. It can outlast its cell or the board, hence
// the QPointer and the isValid() checks: if the board shrinks from 8 cells to 5, elements 5 to 7
// turn invalid, and valid again if it grows back.
class CellAccess : public QAccessibleInterface, public QAccessibleActionInterface {
public:
    CellAccess(Board *board, int cell) : m_board(board), m_cell(cell) {}

    bool isValid() const override { return m_board && m_cell < m_board->count(); }
    QObject *object() const override { return nullptr; }
    QAccessibleInterface *parent() const override
    {
        return QAccessible::queryAccessibleInterface(m_board);
    }
    QAccessibleInterface *child(int) const override { return nullptr; }
    QAccessibleInterface *childAt(int, int) const override { return nullptr; }
    int childCount() const override { return 0; }
    int indexOfChild(const QAccessibleInterface *) const override { return -1; }
    QAccessible::Role role() const override { return QAccessible::ListItem; }
    QRect rect() const override
    {
        if (!isValid()) return {};
        const QRect place = m_board->placeOf(m_cell);
        // Screen readers work in screen coordinates, placeOf() in those of the board.
        return {m_board->mapToGlobal(place.topLeft()), place.size()};
    }
    QString text(QAccessible::Text kind) const override
    {
        if (!isValid()) return {};
        if (kind == QAccessible::Name) return m_board->label(m_cell);
        return kind == QAccessible::Description ? m_board->note(m_cell) : QString();
    }
    void setText(QAccessible::Text, const QString &) override {}
    QAccessible::State state() const override
    {
        QAccessible::State state;
        state.invalid = !isValid();
        if (state.invalid) return state;
        state.selectable = state.multiSelectable = state.focusable = true;
        state.selected = m_board->isSelected(m_cell);
        state.focused = m_board->hasFocus() && m_board->current() == m_cell;
        return state;
    }
    void *interface_cast(QAccessible::InterfaceType type) override
    {
        // The caller gets a bare void pointer, so the cast has to pick the right base class; a
        // plain this would point to the other one.
        return type == QAccessible::ActionInterface
                   ? static_cast<QAccessibleActionInterface *>(this)
                   : nullptr;
    }
    QStringList actionNames() const override { return {pressAction(), showMenuAction()}; }
    QStringList keyBindingsForAction(const QString &) const override { return {}; }
    void doAction(const QString &name) override
    {
        if (!isValid()) return;
        if (name == pressAction()) m_board->press(m_cell);
        if (name == showMenuAction()) m_board->openMenuOn(m_cell);
    }

private:
    const QPointer<Board> m_board;
    const int m_cell;
};

class BoardAccess : public QAccessibleWidget {
public:
    explicit BoardAccess(Board *board) : QAccessibleWidget(board, QAccessible::List), m_board(board)
    {
    }
    ~BoardAccess() override
    {
        // The elements were registered with Qt's cache, which owns them, so they are removed there
        // by id.
        for (const QAccessible::Id id : m_cells)
            QAccessible::deleteAccessibleInterface(id);
    }

    int childCount() const override { return m_board->count(); }
    QAccessibleInterface *child(int cell) const override
    {
        if (cell < 0 || cell >= m_board->count()) return nullptr;
        // Fills the list without gaps, so that the index in m_cells is the cell number: asking for
        // cell 3 first registers 0 to 3.
        while (m_cells.size() <= cell)
            m_cells << QAccessible::registerAccessibleInterface(
                new CellAccess(m_board, int(m_cells.size())));
        return QAccessible::accessibleInterface(m_cells[cell]);
    }
    int indexOfChild(const QAccessibleInterface *child) const override
    {
        // Gives -1 for an interface that isn't among the cells made so far.
        return int(
            m_cells.indexOf(QAccessible::uniqueId(const_cast<QAccessibleInterface *>(child))));
    }
    QAccessibleInterface *childAt(int x, int y) const override
    {
        // Beside the cells cellAt() gives -1, for which child() returns null.
        return child(m_board->cellAt(m_board->mapFromGlobal(QPoint(x, y))));
    }
    QAccessibleInterface *focusChild() const override
    {
        return m_board->hasFocus() ? child(m_board->current()) : nullptr;
    }

private:
    Board *const m_board;
    // Mutable because child(), which is const, adds to it.
    mutable QList<QAccessible::Id> m_cells;
};

QAccessibleInterface *make(const QString &, QObject *object)
{
    auto *board = dynamic_cast<Board *>(object);
    // Null leaves the object to Qt's other factories. The cast, unlike the class name passed in,
    // also recognises subclasses.
    return board ? new BoardAccess(board) : nullptr;
}

} // namespace

void Board::makeAccessible()
{
    // A static is initialised once, so further calls install nothing; the comma expression gives
    // it its value.
    static const bool once = (QAccessible::installFactory(make), true);
    Q_UNUSED(once);
}
