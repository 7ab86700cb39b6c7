/*
 * Keeps a tree view in step with a List that is handed over whole. set() stores it in m_now and
 * adjusts the view; arrange() then puts the rows into the model, measures them, restores the
 * selection and goes back to the scroll position, in that order. What the user does goes the other
 * way, to functions held in m_now. Handlers copy such a function before they call it, as the call
 * may lead back to set() and replace m_now. While m_arranging is up, the list's own changes to
 * header and selection aren't taken for the user's.
 */
#include "KestovanApp/Layout/RowList.h"

#include "KestovanApp/Layout/Aloud.h"
#include "KestovanApp/Layout/Menus.h"

#include <QApplication>
#include <QContextMenuEvent>
#include <QDrag>
#include <QHeaderView>
#include <QLineEdit>
#include <QMimeData>
#include <QPainter>
#include <QScrollBar>
#include <QShortcut>

RowList::RowList()
{
    setModel(&m_model);
    setItemDelegate(&m_delegate);
    setFrameShape(QFrame::NoFrame);
    viewport()->setAutoFillBackground(false);
    setRootIsDecorated(false);
    setVerticalScrollMode(ScrollPerPixel);
    setEditTriggers(EditKeyPressed | SelectedClicked);
    header()->setDefaultAlignment(Qt::AlignLeft | Qt::AlignVCenter);
    header()->setSectionsClickable(true);
    header()->setSortIndicatorShown(true);
    header()->setSortIndicator(-1, Qt::AscendingOrder);
    // Connected after the indicator is cleared above, so that this doesn't arrange a list that has
    // nothing yet.
    connect(header(), &QHeaderView::sortIndicatorChanged, this, [this](int column) {
        if (m_arranging) return;
        verticalScrollBar()->setValue(0); // another order is read from its beginning
        // Without `sorted` the list orders its rows itself, by the indicator that the header now
        // shows.
        if (!m_now.sorted) return arrange();
        const auto sort = m_now.sort;
        showSorting(); // the state decides, not the click
        if (sort) sort(column);
    });
    header()->setContextMenuPolicy(Qt::CustomContextMenu);
    connect(header(), &QWidget::customContextMenuRequested, this, &RowList::showColumnMenu);
    m_delegate.tick = [this](const QModelIndex &index) {
        const auto tick = m_now.tick;
        // The delegate calls this only for a cell whose `ticked` holds a value, so it is read
        // without asking.
        if (tick) tick(m_model.row(index).id, !*m_model.cell(index).ticked);
    };
    m_delegate.press = [this](const Trailing &part, const QRect &where) {
        // The first that is set wins. A part with neither menu nor edit needs a `run`.
        if (part.menu)
            openMenu(this, viewport()->mapToGlobal(where.bottomLeft()), part.menu());
        else if (part.edit)
            openField(part, where);
        else
            part.run();
    };
    connect(this, &QTreeView::doubleClicked, this, [this](const QModelIndex &index) {
        const auto open = m_now.open;
        if (open) open(m_model.row(index).id);
    });
    // Left clicks don't come this way while selectsByClick() holds: their press isn't passed to
    // QTreeView, and mouseReleaseEvent calls click() itself.
    connect(this, &QTreeView::clicked, this, [this](const QModelIndex &index) {
        click(index, QGuiApplication::keyboardModifiers());
    });
}

// The field lies over the row until the list scrolls. Return and Escape give the keyboard back to
// the row; Escape gives up what was typed.
void RowList::openField(const Trailing &part, QRect where)
{
    // A row that the list's edge cuts off comes into sight first: else Qt scrolls to it while one
    // types.
    const int before = verticalScrollBar()->value();
    // If this scrolls down by 20 the row moves up by 20, and `where` has to follow. The bar counts
    // in pixels because the list scrolls per pixel.
    scrollTo(indexAt(where.center()));
    where.translate(0, before - verticalScrollBar()->value());
    // Qt tells of an end only when something was typed. A menu and another window give the keyboard
    // back.
    struct Passing : QLineEdit {
        using QLineEdit::QLineEdit;
        // deleteLater, because the field is still busy with its own event here.
        void focusOutEvent(QFocusEvent *event) override
        {
            QLineEdit::focusOutEvent(event);
            if (event->reason() != Qt::PopupFocusReason &&
                event->reason() != Qt::ActiveWindowFocusReason)
                deleteLater();
        }
    };
    auto *field = new Passing(part.text, viewport());
    field->setAccessibleName(part.name);
    field->setAlignment(part.align);
    field->setGeometry(where.left(), where.center().y() - 13, where.width(), Theme::control);
    // Each change is passed on as it is typed, so Return has nothing left to hand over.
    connect(field, &QLineEdit::textEdited, this, part.edit);
    // They work only while the field itself has the keyboard. `edit` is copied, since `part` may
    // be gone by then. setFocus() takes the keyboard from the field, and its focusOutEvent then
    // deletes it.
    for (const auto key : {Qt::Key_Return, Qt::Key_Enter, Qt::Key_Escape}) {
        auto *end = new QShortcut(key, field);
        end->setContext(Qt::WidgetShortcut);
        connect(end, &QShortcut::activated, this, [this, edit = part.edit, key] {
            if (key == Qt::Key_Escape) edit({});
            setFocus();
        });
    }
    // With the field as context, the connection ends with it. A second deleteLater after the one
    // in focusOutEvent does no harm.
    connect(verticalScrollBar(), &QScrollBar::valueChanged, field, [this, field] {
        setFocus();
        field->deleteLater(); // nothing tells it in a window that isn't in front
    });
    setTabOrder(this, field);
    field->selectAll();
    field->show();
    field->setFocus();
}

// From the row at the upper edge to the last that begins above the lower one. Without rows indexAt
// gives an invalid index, and the result is empty.
QModelIndexList RowList::inSight() const
{
    QModelIndexList rows;
    for (QModelIndex row = indexAt({0, 0});
         row.isValid() && visualRect(row).top() < viewport()->height(); row = indexBelow(row))
        rows << row;
    return rows;
}

// A list's rows that are made when they are drawn say by themselves how they looked before; a
// table's may look at what is there now.
QHash<QString, Cell> RowList::cellsInSight() const
{
    QHash<QString, Cell> cells;
    if (m_now.columns.isEmpty())
        for (const QModelIndex &row : inSight())
            if (m_model.row(row).make) cells.insert(m_model.row(row).id, m_model.cell(row));
    return cells;
}

void RowList::set(const List &list)
{
    // Has to come first, while m_now and the model still hold the earlier rows.
    const QHash<QString, Cell> before = cellsInSight();
    const QList<Column> columns = std::exchange(m_now, list).columns;
    // Compared before m_selected is replaced: only a selection that differs from the list's own
    // makes it scroll at the end.
    const bool moved = list.selected && *list.selected != m_selected;
    // A state without `selected` leaves the list its own selection.
    if (list.selected) m_selected = *list.selected;
    m_model.rename = list.rename;
    m_delegate.look = list.look;
    tellName(this, list.name);
    setSelectionMode(selectsByClick() ? NoSelection
                     : list.several   ? ExtendedSelection
                                      : SingleSelection);
    setDragEnabled(list.drags);
    // The viewport's background doubles as the memory of whether the list is framed, so nothing is
    // set twice.
    if (list.framed != viewport()->autoFillBackground()) {
        setFrameShape(list.framed ? QFrame::Box : QFrame::NoFrame);
        viewport()->setAutoFillBackground(list.framed); // else it lies on the ground of its pane
    }
    setHeaderHidden(list.columns.isEmpty());
    // Equal means that they disagree: stripes without columns, or columns without stripes.
    if (alternatingRowColors() == list.columns.isEmpty()) // each call paints all anew
        setAlternatingRowColors(!list.columns.isEmpty());
    setHorizontalScrollBarPolicy(list.columns.isEmpty() ? Qt::ScrollBarAlwaysOff
                                                        : Qt::ScrollBarAsNeeded);
    if (list.height) setFixedHeight(list.height);
    // Up until arrange() ends. The changes to the header below would otherwise be heard as clicks,
    // and arrange the rows early or call `sort`.
    m_arranging = true;
    m_model.setColumns(list.columns);
    // Only columns beyond the earlier count get a width, so that one the user has dragged stays.
    // From three columns to five, these are 3 and 4.
    for (int i = int(columns.size()); i < list.columns.size(); ++i)
        setColumnWidth(i, list.columns[i].width);
    // An order that the state gives is shown each time. A table that sorts itself starts with its
    // first column when it first gets columns, and keeps the user's choice afterwards.
    if (list.sorted)
        showSorting();
    else if (columns.isEmpty() && !list.columns.isEmpty())
        header()->setSortIndicator(0, Qt::AscendingOrder);
    arrange();
    // Rows with `make` are compared with the cells taken at the start, and just those that look
    // different are drawn again. An id that wasn't in sight compares with an empty Cell. For a
    // table no cells were taken, so one such row has everything drawn.
    for (const QModelIndex &row : inSight()) {
        if (!m_model.row(row).make) continue;
        if (!list.columns.isEmpty()) {
            viewport()->update();
            break;
        }
        if (before.value(m_model.row(row).id) != m_model.cell(row)) update(row);
    }
    if (!m_model.rowCount()) viewport()->update(); // says why, in other words
    if (moved) scrollTo(currentIndex());
}

// `sorted` has to hold a value. The flag is put back to what it was, not just lowered, because
// set() calls this while it is up and still needs it.
void RowList::showSorting()
{
    const bool before = std::exchange(m_arranging, true);
    header()->setSortIndicator(m_now.sorted->column,
                               m_now.sorted->ascending ? Qt::AscendingOrder : Qt::DescendingOrder);
    m_arranging = before;
}

// As a click on its title does.
void RowList::sortBy(int column)
{
    const bool again = header()->sortIndicatorSection() == column;
    const bool ascending = header()->sortIndicatorOrder() == Qt::AscendingOrder;
    // The handler in the constructor hears this and arranges, or asks the state. A column that is
    // ascending turns descending; in any other case the order becomes ascending.
    header()->setSortIndicator(column,
                               again && ascending ? Qt::DescendingOrder : Qt::AscendingOrder);
}

void RowList::arrange()
{
    m_arranging = true;
    // Describing the row before and after is only worth it while something reads the screen aloud
    // and the keyboard is in this list.
    const bool heard = hasFocus() && currentIndex().isValid() && QAccessible::isActive();
    const QString id = heard ? m_model.row(currentIndex()).id : QString();
    const DrawnItem was = heard ? item(currentItem()) : DrawnItem();
    // Place and chosen ids are taken before the model changes, since they can't be told from it
    // afterwards.
    const Place place = this->place();
    QSet<QString> before; // chosen
    for (const QModelIndex &row : selectionModel()->selectedRows())
        before << m_model.row(row).id;
    selectionModel()->clearSelection(); // Qt takes long to lead thousands of them through changes
    const bool own = !m_now.sorted && !m_now.columns.isEmpty();
    // -1 when the state sorts or there are no columns: the header then has no say in the order.
    const int column = own ? header()->sortIndicatorSection() : -1;
    m_model.set(arranged(m_now.rows, m_now.filter, column, header()->sortIndicatorOrder()));

    // Heights come first, since positions depend on them. select() may move the keyboard's row and
    // so scroll the list, which is why the place is restored last.
    measure();
    select(before);
    goBackTo(place);
    m_arranging = false;
    // Only if the keyboard is still on the row with the same id; otherwise this was a move.
    if (heard && currentIndex().isValid() && m_model.row(currentIndex()).id == id) tellChange(was);
}

// Of the row that the keyboard is on; Qt tells of moves only.
void RowList::tellChange(const DrawnItem &was)
{
    const DrawnItem now = item(currentItem());
    if (now.state.checked != was.state.checked) {
        QAccessible::State changed;
        // In this event the state names what has changed, not what it has become.
        changed.checked = true;
        QAccessibleStateChangeEvent told(this, changed);
        told.setChild(currentItem());
        QAccessible::updateAccessibility(&told);
    }
    // selectionChanged passes over QTreeView while the list arranges, so a change made meanwhile
    // is told here.
    if (now.state.selected != was.state.selected)
        tellCurrent(now.state.selected ? QAccessible::SelectionAdd : QAccessible::SelectionRemove);
    if (now.name != was.name) tellCurrent(QAccessible::NameChanged);
}

// What one looks at stays where it is when rows come, go or grow above it: the keyboard's row, or
// the one at the top.
RowList::Place RowList::place() const
{
    // At the very top there is no place to keep, so rows that arrive above the first come into
    // sight.
    if (!verticalScrollBar()->value()) return {};
    const QRect current = visualRect(currentIndex());
    // The keyboard's row counts only while all of it is in sight.
    const QModelIndex row = viewport()->rect().contains(current) && current.isValid()
                                ? currentIndex()
                                : indexAt({0, 0});
    return {row, visualRect(row).top()};
}

void RowList::goBackTo(const Place &place)
{
    // Until the waiting layout is done, row positions and the bar's range are the earlier ones.
    executeDelayedItemsLayout();
    if (!place.row.isValid()) return;
    QScrollBar *bar = verticalScrollBar();
    // A row that stood at -10 and is at 86 after three rows of 32 came in above it moves the bar
    // by 86 + 10 = 96, and stands at -10 again.
    bar->setValue(bar->value() + visualRect(place.row).top() - place.offset);
}

// Else each of thousands is measured by Qt.
void RowList::measure()
{
    // height() reads the width, so it has to be set before any row is measured.
    m_delegate.width = viewport()->width();
    const QList<Row> &rows = m_model.rows();
    // Without rows this is true and rows[0] isn't touched. If the heights agree Qt measures one
    // row for all; a single other height makes it ask for each.
    const bool uniform = std::all_of(rows.begin(), rows.end(), [&](const Row &row) {
        return m_delegate.height(row) == m_delegate.height(rows[0]);
    });
    if (uniform == uniformRowHeights()) return;
    setUniformRowHeights(uniform);
    scheduleDelayedItemsLayout();
}

void RowList::resizeEvent(QResizeEvent *event)
{
    // Taken before the base class handles the new size and may move the rows.
    const Place place = this->place();
    QTreeView::resizeEvent(event);
    // Only Lined rows change their height with the width. The delegate still has the earlier width
    // here, until measure() replaces it.
    if (m_now.look != List::Lined || m_delegate.width == viewport()->width()) return;
    measure();
    scheduleDelayedItemsLayout(); // names may need a line more, or less
    goBackTo(place);
}

// The keyboard follows what was chosen anew, and stays where something was given up.
void RowList::select(const QSet<QString> &before)
{
    QItemSelection selection;
    QModelIndex fresh;
    const QSet<QString> ids(m_selected.begin(), m_selected.end());
    // Also remembers, on its way, the first chosen row that wasn't chosen before.
    const auto chosen = [&](int row) {
        const QString &id = m_model.rows()[row].id;
        if (!ids.contains(id)) return false;
        if (!fresh.isValid() && !before.contains(id)) fresh = m_model.index(row, 0);
        return true;
    };
    // Neighbours are joined into one range, which keeps the selection small. With rows 2 to 4
    // chosen, the inner loop stops at 5 and the outer goes on with 6, as 5 has just been found not
    // chosen.
    for (int row = 0; row < m_model.rowCount() && !ids.isEmpty(); ++row) {
        const int first = row;
        while (row < m_model.rowCount() && chosen(row))
            ++row;
        if (row > first)
            selection.select(m_model.index(first, 0),
                             m_model.index(row - 1, m_model.columnCount() - 1));
    }
    // Without ids the selection is empty, and this clears what there was.
    selectionModel()->select(selection, QItemSelectionModel::ClearAndSelect);
    // NoUpdate moves the keyboard alone and leaves the selection just made.
    if (fresh.isValid() && !selectionModel()->isSelected(currentIndex()))
        selectionModel()->setCurrentIndex(fresh, QItemSelectionModel::NoUpdate);
}

void RowList::selectionChanged(const QItemSelection &now, const QItemSelection &before)
{
    // What only moves with its rows isn't told again.
    if (m_arranging) return QAbstractItemView::selectionChanged(now, before);
    QTreeView::selectionChanged(now, before);
    m_selected.clear();
    for (const QModelIndex &index : selectionModel()->selectedRows())
        m_selected << m_model.row(index).id;
    const auto select = m_now.select;
    if (select) select(m_selected);
    // Without `selected` the list's own choice stands. Otherwise the comparison waits until the
    // current event is over, by when the state may have answered through set().
    if (!m_now.selected) return;
    // The state may have refused, or still be asking.
    QMetaObject::invokeMethod(
        this,
        [this] {
            // The copy is needed: set() moves the old m_now out before it assigns the new one, so
            // a reference to m_now itself would be empty by then.
            if (m_now.selected != m_selected) set(List(m_now));
        },
        Qt::QueuedConnection);
}

void RowList::currentChanged(const QModelIndex &now, const QModelIndex &before)
{
    QTreeView::currentChanged(now, before);
    if (now.isValid() != before.isValid()) viewport()->update(); // the ring around all rows
}

// By the mouse it is about the row that was pointed at; what is selected stays so.
void RowList::contextMenuEvent(QContextMenuEvent *event)
{
    const bool byKeyboard = event->reason() == QContextMenuEvent::Keyboard;
    showMenu(event->globalPos(), byKeyboard ? currentIndex() : indexAt(event->pos()), byKeyboard);
}

// Turns the controls of one cell into menu entries. A part's own menu is built now and becomes a
// submenu.
QList<Action> RowList::controlsOf(const QModelIndex &index)
{
    QList<Action> controls;
    const Cell cell = m_model.cell(index);
    for (int i = 0; i < cell.trailing.size(); ++i) {
        const Trailing &part = cell.trailing[i];
        if (!part.isControl()) continue;
        Action control{.title = part.name,
                       .run = part.run,
                       .enabled = part.enabled,
                       .checked = part.checked,
                       .submenu = part.menu ? part.menu() : QList<Action>()};
        // Rows may change while the menu is open, so the index is a persistent one and is tested
        // again, and the field's place is worked out only when the entry is chosen.
        if (part.edit)
            control.run = [this, part, index = QPersistentModelIndex(index), i] {
                if (index.isValid())
                    openField(part, m_delegate.placeOf(i, index, visualRect(index)));
            };
        controls << control;
    }
    return controls;
}

void RowList::showColumnMenu(const QPoint &where)
{
    // Beside the columns logicalIndexAt gives -1, for which value() returns a default Column.
    const auto menu = m_now.columns.value(header()->logicalIndexAt(where)).menu;
    if (menu) openMenu(this, header()->mapToGlobal(where), menu());
}

// Whatever can be pressed in the row is in its menu, too, so that the keyboard gets there; with the
// keyboard the menus of the columns as well.
void RowList::showMenu(const QPoint &where, const QModelIndex &row, bool byKeyboard)
{
    QList<Action> columns;
    // Runs for the keyboard only; with the mouse `columns` stays empty.
    for (int i = 0; i < m_now.columns.size() && byKeyboard; ++i) {
        const Column &column = m_now.columns[i];
        const Action sort{.title = "Sort by This Column", .run = [this, i] { sortBy(i); }};
        columns << Action{.title = column.title,
                          .submenu = QList{sort} + (column.menu ? column.menu() : QList<Action>())};
    }
    if (!row.isValid() || !(row.flags() & Qt::ItemIsSelectable))
        return openMenu(this, where, columns);
    const QString id = m_model.row(row).id;
    QStringList ids = m_selected;
    // With a, b and c selected, a menu on b is about b, a, c, and one on d about d alone. The row
    // it was opened on comes first. Where clicks select, it is about that row only.
    if (selectsByClick() || !ids.removeOne(id)) ids.clear();
    ids.prepend(id);
    QList<Action> actions;
    for (int column = 0; column < m_model.columnCount(); ++column)
        actions << controlsOf(m_model.index(row.row(), column));
    const QList<Action> others = m_now.menu ? m_now.menu(ids) : QList<Action>();
    // An empty Action goes between two groups only when both have entries, so that none stands at
    // an end.
    if (!actions.isEmpty() && !others.isEmpty()) actions << Action();
    if (!columns.isEmpty() && !(actions + others).isEmpty()) columns.prepend(Action());
    actions << others << columns;
    if (actions.isEmpty()) return;
    // The delegate draws a ring around the row in `asked`. The function handed to openMenu clears
    // it again.
    const auto mark = [this](const QPersistentModelIndex &asked) {
        m_delegate.asked = asked;
        viewport()->update();
    };
    mark(row);
    openMenu(this, where, actions, [mark] { mark({}); });
}

// The order of the branches matters. Return opens the row if the list can open rows, and only
// otherwise looks for a control; useControl() presses it while the condition is tested. During
// editing Return goes on to QTreeView.
void RowList::keyPressEvent(QKeyEvent *event)
{
    const bool enter = event->key() == Qt::Key_Return || event->key() == Qt::Key_Enter;
    if (event->key() == Qt::Key_Down && event->modifiers() & Qt::AltModifier) {
        showMenu(viewport()->mapToGlobal(visualRect(currentIndex()).center()), currentIndex(),
                 true);
    } else if (enter && m_now.open && state() != EditingState && currentIndex().isValid()) {
        const auto open = m_now.open;
        open(m_model.row(currentIndex()).id);
    } else if (enter && state() != EditingState && useControl(currentIndex())) {
        return;
    } else if (selectsByClick() && event->key() == Qt::Key_Space) {
        click(currentIndex(), event->modifiers());
    } else {
        const QModelIndex before = currentIndex();
        QTreeView::keyPressEvent(event);
        // A step with Shift counts as a click with Shift on the new row. At the edge of the list,
        // where the row stays the same, nothing is told.
        if (selectsByClick() && event->modifiers() & Qt::ShiftModifier && currentIndex() != before)
            click(currentIndex(), Qt::ShiftModifier);
    }
}

// The first in the row.
bool RowList::useControl(const QModelIndex &index)
{
    if (!index.isValid()) return false;
    const Cell cell = m_model.cell(index);
    for (int i = 0; i < cell.trailing.size(); ++i) {
        const Trailing &part = cell.trailing[i];
        // Disabled controls are passed over. If none is left, the false lets keyPressEvent try its
        // further branches.
        if (!part.isControl() || !part.enabled) continue;
        m_delegate.press(part, m_delegate.placeOf(i, index, visualRect(index)));
        return true;
    }
    return false;
}

void RowList::paintEvent(QPaintEvent *event)
{
    QTreeView::paintEvent(event);
    // Opened after the base class has drawn, so ring and words lie on top.
    QPainter painter(viewport());
    if (hasFocus() && !currentIndex().isValid()) { // else a row shows it
        painter.setRenderHint(QPainter::Antialiasing);
        painter.setPen(QPen(washed(Theme::of().link, 0.6), 2));
        painter.drawRoundedRect(viewport()->rect().adjusted(2, 2, -2, -2), Theme::radius,
                                Theme::radius);
    }
    if (m_model.rowCount() > 0) return;
    painter.setPen(Theme::of().secondary);
    painter.drawText(viewport()->rect().adjusted(Theme::margin, 0, -Theme::margin, 0),
                     Qt::AlignCenter | Qt::TextWordWrap, m_now.whenEmpty);
}

void RowList::click(const QModelIndex &index, Qt::KeyboardModifiers modifiers)
{
    const auto click = m_now.click;
    if (click && index.isValid()) click(m_model.row(index).id, modifiers);
}

void RowList::mousePressEvent(QMouseEvent *event)
{
    if (event->button() == Qt::RightButton) return; // opens a menu, and that is all
    if (!selectsByClick() || event->button() != Qt::LeftButton)
        return QTreeView::mousePressEvent(event);
    // Only remembered here, as this may become a click or a drag. The keyboard goes to the row,
    // but the selection is left alone.
    m_pressedAt = event->pos();
    m_pressed = indexAt(m_pressedAt);
    selectionModel()->setCurrentIndex(m_pressed, QItemSelectionModel::NoUpdate);
}

// The second press of a quick pair counts like the first, so its release is a click as well.
void RowList::mouseDoubleClickEvent(QMouseEvent *event)
{
    selectsByClick() ? mousePressEvent(event) : QTreeView::mouseDoubleClickEvent(event);
}

void RowList::mouseMoveEvent(QMouseEvent *event)
{
    if (!selectsByClick()) return QTreeView::mouseMoveEvent(event);
    const int way = (event->pos() - m_pressedAt).manhattanLength();
    if (!m_pressed.isValid() || !m_now.drag || way < QApplication::startDragDistance()) return;
    // Emptying m_pressed lets one press begin one drag only, and keeps its release from being a
    // click.
    const QPersistentModelIndex row = std::exchange(m_pressed, {});
    const QRect place = visualRect(row);
    // Taken before `drag` is called, since that may change the row's look.
    const QPixmap picture = viewport()->grab(place);
    auto *data = new QMimeData;
    data->setData(List::dragFormat, {});
    const auto begin = m_now.drag;
    begin(m_model.row(row).id);
    auto *drag = new QDrag(this);
    drag->setMimeData(data);
    drag->setPixmap(picture);
    // Holds the picture at the point where the row was pressed.
    drag->setHotSpot(m_pressedAt - place.topLeft());
    // exec() handles events until the drop, and the list may be deleted meanwhile. `dragEnd` is
    // read only afterwards, as m_now may have been replaced, too.
    const QPointer<RowList> alive(this);
    drag->exec(Qt::MoveAction);
    if (!alive) return;
    const auto end = m_now.dragEnd;
    if (end) end();
}

void RowList::mouseReleaseEvent(QMouseEvent *event)
{
    if (!selectsByClick() || event->button() != Qt::LeftButton)
        return QTreeView::mouseReleaseEvent(event);
    // A click needs press and release on the same cell. After a drag has begun m_pressed is empty,
    // and nothing is clicked.
    const QPersistentModelIndex pressed = std::exchange(m_pressed, {});
    if (pressed.isValid() && indexAt(event->pos()) == pressed) click(pressed, event->modifiers());
}
