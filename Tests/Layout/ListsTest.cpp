/*
 * Checks how a list in a window gets from one state to the next. A test hands a whole new list to
 * set() and then looks at what the model reports, what is painted, where the keyboard is and what
 * the handlers were told. Handlers that only record leave the list as it was, so a test that wants
 * another state on the screen has to call set() again. Keys go through press(), which lets waiting
 * events run before it returns. Paintings records from the moment it is made, so the first
 * painting of a window has to be over by then.
 */
#include "KestovanApp/Layout/Pieces.h"
#include "Layout/Hands.h"
#include "Layout/InStyle.h"

#include <QAbstractItemModelTester>
#include <QAccessible>
#include <QLineEdit>
#include <QPointer>
#include <QScrollBar>

// Each row has a value to type.
static List fields(const QStringList &ids, const Handler<void(QString)> &edit)
{
    // The handler is copied into each row's make function, so the rows stay usable after this
    // function returns. The shown value stays "1" whatever is typed, since nothing here writes the
    // text back.
    List list{.name = "Rows"};
    for (const QString &id : ids)
        list.rows << Row{
            .id = id,
            .make = Handler<Cell(int)>([edit](int) {
                return Cell{
                    .lines = {{"Level"}},
                    .trailing = {{.text = "1", .width = 60, .edit = edit, .name = "Level"}}};
            })};
    return list;
}

class ListsTest : public QObject {
    Q_OBJECT

private Q_SLOTS:
    // Each step starts from the list that the step before left in the model, so the order of the
    // comparisons matters. The model tester checks the signals and indexes along the way and fails
    // the test by itself.
    void newListsBecomeChanges()
    {
        RowModel model;
        QAbstractItemModelTester tester(&model);
        // The changes in short: + for inserted, - for removed and = for altered rows, with the
        // first and last row as counted at that moment, and "order" for a new order.
        QStringList said;
        connect(&model, &RowModel::rowsInserted, this,
                [&](auto, int a, int b) { said << QString("+%1-%2").arg(a).arg(b); });
        connect(&model, &RowModel::rowsRemoved, this,
                [&](auto, int a, int b) { said << QString("-%1-%2").arg(a).arg(b); });
        connect(&model, &RowModel::layoutChanged, this, [&] { said << "order"; });
        connect(&model, &RowModel::dataChanged, this,
                [&](auto a, auto b) { said << QString("=%1-%2").arg(a.row()).arg(b.row()); });
        const auto changes = [&](const QList<Row> &rows) {
            said.clear();
            model.set(rows);
            return said.join(' ');
        };
        QCOMPARE(changes(rows({"a", "b", "c", "d"})), "+0-3");
        QCOMPARE(changes(rows({"a", "b", "c", "d"})), "");
        // First c goes from row 2, which leaves a, b, d. Then x and y come in at rows 1 and 2, and
        // z at row 5 of what is there by then.
        QCOMPARE(changes(rows({"a", "x", "y", "b", "d", "z"})), "-2-2 +1-2 +5-5");
        QCOMPARE(changes(rows({"z", "a", "x", "y", "b", "d"})), "order");
        // Rows 2 to 5 go, and a, now in row 1, has a capsule more. The row z is the same as before
        // and isn't reported.
        QList<Row> changed = rows({"z", "a"});
        changed[1].cells[0].capsules << "new";
        QCOMPARE(changes(changed), "-2-5 =1-1");

        // Any list leads to any other, and every index stays with its row.
        std::srand(1);
        // The fixed seed repeats the same lists in every run with the same C library. Up to 11 ids
        // are drawn from 16 letters, so empty lists and ids that occur twice come up as well.
        for (int round = 0; round < 2000; ++round) {
            QStringList ids;
            for (int i = std::rand() % 12; i > 0; --i)
                ids << QString(QChar('a' + std::rand() % 16));
            QMap<QString, QPersistentModelIndex> held;
            for (int i = 0; i < model.rowCount(); ++i)
                held[model.rows()[i].id] = model.index(i, 0);
            model.set(rows(ids));
            // Of ids that occur twice the model is expected to keep the first, as
            // removeDuplicates() does.
            ids.removeDuplicates();
            QCOMPARE(model.rows(), rows(ids));
            // For a row that has gone, indexOf() gives -1, and so does row() of an index that has
            // become invalid. One comparison thus covers the rows that stayed and those that left.
            for (const auto &[id, index] : held.asKeyValueRange())
                QCOMPARE(index.row(), int(ids.indexOf(id)));
        }
        // Nothing is compared here: the model tester, still attached, watches the columns come and
        // go.
        model.setColumns({{"A"}, {"B"}, {"C"}});
        model.setColumns({{"A"}});
    }

    void onlyWhatChangedIsPaintedAnew()
    {
        RowList view;
        List list{.name = "Rows", .rows = rows({"a", "b", "c", "d"}), .look = List::Lined};
        view.set(list);
        view.resize(300, 400);
        present(view);
        // The window's first painting has to be over before Paintings starts to record, or it
        // would be taken for an effect of the change.
        QTest::qWait(50);
        const Paintings paintings;
        list.rows[2].cells[0].capsules << "new";
        view.set(list);
        turn();
        QVERIFY(!paintings.painted.isEmpty());
        // Only the height is compared: that of one row shows that the neighbours were left alone.
        for (const QRect &painted : paintings.painted)
            QCOMPARE(painted.height(), view.visualRect(view.model()->index(2, 0)).height());
        list.rows.clear();
        view.set(list);
        turn();
        const Paintings later;
        // The rows are the same as before, none at all, so only the new text can be the cause of
        // this painting.
        list.whenEmpty = "Nothing matches";
        view.set(list);
        turn();
        QVERIFY(!later.painted.isEmpty());
    }

    // Those that are made when they are drawn, too.
    void onlyMadeRowsThatLookOtherwiseArePaintedAnew()
    {
        RowList view;
        // Every call makes new handlers, also for rows that look the same. The view therefore has
        // to go by what the handlers return to leave a, b and d unpainted.
        const auto made = [](const QString &changed) {
            List list{.name = "Rows", .rows = rows({"a", "b", "c", "d"}), .look = List::Lined};
            for (Row &row : list.rows) {
                const Cell cell{.lines = {{row.id == changed ? "changed" : row.id}}};
                row = {.id = row.id, .make = Handler<Cell(int)>([cell](int) { return cell; })};
            }
            return list;
        };
        view.set(made({}));
        view.resize(300, 400);
        present(view);
        QTest::qWait(50);
        const Paintings paintings;
        view.set(made("c"));
        turn();
        QVERIFY(!paintings.painted.isEmpty());
        for (const QRect &painted : paintings.painted)
            QCOMPARE(painted, view.visualRect(view.model()->index(2, 0)));
    }

    void aListKeepsItsPlace()
    {
        List list{.name = "Rows", .selected = QStringList{"Row 2000"}, .several = true};
        // A heading stands before every hundredth row. Up to "Row 2000" there are 21 of them, for
        // 0, 100 and so on to 2000, so that row is at 2000 + 21 = 2021 in the list.
        for (int i = 0; i < 5000; ++i) {
            const QString id = QString("Row %1").arg(i, 4, 10, QChar('0'));
            if (i % 100 == 0) list.rows << section(QString::number(i));
            list.rows << Row{id, {{.lines = {{id}, {"note"}}, .ticked = false, .editable = true}}};
        }
        QStringList chosen, ticked, renamed;
        list.select = [&](const QStringList &ids) { chosen << ids.join('+'); };
        list.tick = [&](const QString &id, bool on) { ticked << id + (on ? "+" : "-"); };
        list.rename = [&](const QString &id, const QString &to) { renamed << id + ">" + to; };
        RowList view;
        view.resize(500, 400);
        view.set(list);
        present(view);
        view.setFocus();
        // In the middle of the view there are rows above and below, so the row would visibly move
        // if the view kept its scroll position instead of the row's place.
        view.scrollTo(view.currentIndex(), QTreeView::PositionAtCenter);
        const int y = view.visualRect(view.currentIndex()).top();
        QVERIFY(y > 50);
        press(Qt::Key_F2);
        auto *editor = view.findChild<QLineEdit *>();
        QVERIFY(editor);
        QTest::keyClicks(editor, "Half ty");

        // Taking 500 rows out from 10 on moves the edited row from 2021 to 1521. The row put in
        // front then makes it 1522, and the two rows that are swapped are both above it.
        list.rows.remove(10, 500);
        list.rows[1521].cells[0].capsules << "changed"; // the edited row
        QCOMPARE(list.rows[1521].id, "Row 2000");
        list.rows.prepend(Row{"new", {{{{"New"}}}}});
        list.rows.swapItemsAt(4, 900);
        view.set(list);
        turn();
        QCOMPARE(view.rows().cell(view.currentIndex()).capsules, QStringList{"changed"});
        // The row has another number now, but it has to stand at the same height, with the editor,
        // its half typed text and the focus untouched.
        QCOMPARE(view.visualRect(view.currentIndex()).top(), y);
        QCOMPARE(QApplication::focusWidget(), editor);
        QCOMPARE(editor->text(), "Half ty");
        press(Qt::Key_Return);
        QCOMPARE(renamed, QStringList{"Row 2000>Half ty"});

        // A selection that is filtered away comes back; nobody is told that it had changed.
        list.filter = "3300 note";
        view.set(list);
        QVERIFY(view.selectionModel()->selectedRows().isEmpty());
        QCOMPARE(view.rows().rows()[0].heading, "3300");
        list.filter.clear();
        view.set(list);
        QCOMPARE(view.selectionModel()->selectedRows().size(), 1);
        QCOMPARE(chosen, QStringList());

        view.setFocus();
        // The handler only records, and the list still names "Row 2000" as selected. The key is
        // reported, but the keyboard's place stays.
        press(Qt::Key_Home);
        QCOMPARE(chosen, QStringList{"new"});
        QCOMPARE(view.rows().row(view.currentIndex()).id, "Row 2000"); // the state refused
        chosen.clear();
        // Without a value for selected the view keeps the selection itself, so the same key now
        // does move.
        list.selected.reset();
        view.set(list);
        press(Qt::Key_Home);
        // The row "new" has no tick, so the space bar does nothing there: no tick is recorded, and
        // no second choice.
        press(Qt::Key_Space);
        QCOMPARE(chosen, QStringList{"new"});
        press(Qt::Key_Down);
        QCOMPARE(chosen.last(), "Row 0000"); // over the heading
        press(Qt::Key_Space);
        const QRect row = view.visualRect(view.currentIndex());
        // Both ticks are reported as "+", because the handler doesn't write the first one back
        // into the list, where the row is still unticked.
        QTest::mouseClick(view.viewport(), Qt::LeftButton, {}, {24, row.center().y()});
        QCOMPARE(ticked, (QStringList{"Row 0000+", "Row 0000+"}));
    }

    void onlyTheChosenRowIsChosenWhenItsPredecessorGoes()
    {
        RowList view;
        List list{.name = "Rows", .rows = rows({"a", "b", "c"}), .selected = QStringList{"b"}};
        view.set(list);
        present(view);
        list.rows = rows({"a", "c"});
        list.selected = QStringList{"a"};
        view.set(list);
        // The whole selection is compared, so a neighbour that got selected while b was being
        // removed would be noticed, even next to a.
        QCOMPARE(view.selectionModel()->selectedRows(), QModelIndexList{view.model()->index(0, 0)});
    }

    // A value in a row is typed from the row's menu, and counts at once. Then the keyboard is at
    // the row again.
    void aFieldInARowGivesTheKeyboardBack()
    {
        QString typed;
        RowList view;
        view.set(fields({"a", "b"}, [&](const QString &text) { typed = text; }));
        present(view);
        view.setFocus();
        press(Qt::Key_End);
        // Return and Escape are tried on a field that Return opens directly. For Tab, Alt+Down
        // opens the row's menu first, and the same Return then chooses the entry that Down went
        // to.
        for (const auto end : {Qt::Key_Return, Qt::Key_Escape, Qt::Key_Tab}) {
            if (end == Qt::Key_Tab) { // by the row's menu, else at once
                press(Qt::Key_Down, Qt::AltModifier);
                press(Qt::Key_Down);
            }
            press(Qt::Key_Return);
            auto *field = qobject_cast<QLineEdit *>(QApplication::focusWidget());
            QVERIFY(field);
            // The right edge of a QRect is its last pixel inside, hence the 1: the field ends
            // exactly where the margin begins.
            QCOMPARE(field->parentWidget()->mapToGlobal(field->geometry().topRight()).x(),
                     view.mapToGlobal(QPoint(view.viewport()->width() - Theme::margin - 1, 0)).x());
            QTest::keyClicks(field, "27");
            QCOMPARE(typed, "27");
            press(end);
            // Every key has already been reported by now. Escape takes that back by reporting an
            // empty text, while Return and Tab leave the 27 standing.
            QCOMPARE(typed, end == Qt::Key_Escape ? "" : "27");
            QCOMPARE(QApplication::focusWidget(), &view);
            QCOMPARE(view.rows().row(view.currentIndex()).id, "b");
            // processEvents() leaves objects given to deleteLater() waiting, so the old field is
            // deleted here before the next round opens another.
            QCoreApplication::sendPostedEvents(nullptr, QEvent::DeferredDelete);
        }
    }

    // Also when nothing was typed.
    void aFieldInARowGoes_data()
    {
        QTest::addColumn<bool>("scrolls");
        QTest::newRow("when it is left") << false;
        QTest::newRow("when the list scrolls") << true;
    }
    void aFieldInARowGoes()
    {
        QFETCH(bool, scrolls);
        RowList view;
        view.set(fields({"a", "b", "c", "d", "e", "f", "g", "h"}, [](const QString &) {}));
        // Eight rows don't fit into this height, so there is something to scroll.
        view.resize(300, 100);
        present(view);
        view.setFocus();
        press(Qt::Key_Home);
        press(Qt::Key_Return);
        const QPointer field = qobject_cast<QLineEdit *>(QApplication::focusWidget());
        QVERIFY(field);
        scrolls ? view.verticalScrollBar()->setValue(20) : press(Qt::Key_Escape);
        QCoreApplication::sendPostedEvents(nullptr, QEvent::DeferredDelete);
        // A QPointer becomes null when its object is deleted, so this asks for more than a hidden
        // field.
        QVERIFY(!field);
    }

    // In a row that the list's edge cuts off, to which Qt scrolls a moment after a click; and while
    // one looks something up in another window.
    void aFieldInARowStays()
    {
        RowList view;
        view.set(fields({"a", "b", "c", "d", "e"}, [](const QString &) {}));
        view.resize(300, 110);
        present(view);
        const int top = view.visualRect(view.rows().index(3, 0)).top();
        // The value is 60 wide and ends at the margin, so 30 to the left of that is its middle.
        // Eight pixels below the row's top is still in the part that shows.
        QTest::mouseClick(view.viewport(), Qt::LeftButton, {},
                          {view.viewport()->width() - Theme::margin - 30, top + 8});
        const QPointer field = qobject_cast<QLineEdit *>(QApplication::focusWidget());
        QVERIFY(field);
        // Qt waits for the double click interval before it scrolls to a clicked row, so the test
        // has to wait longer than that to see whether the field survives.
        QTest::qWait(QApplication::doubleClickInterval() + 200);
        QVERIFY(field && view.viewport()->rect().contains(field->geometry()));
        QWidget other;
        present(other);
        present(view);
        QCOMPARE(QApplication::focusWidget(), field);
    }

    // In a list whose state decides about clicks, too, and when what it stands on is given up.
    void theKeyboardsPlaceShowsAndStays()
    {
        RowList view;
        // An empty list is not the same as no value: the state decides about the selection, and at
        // first nothing is selected.
        List list{.name = "Rows", .rows = rows({"a", "b", "c", "d"}), .selected = QStringList()};
        list.click = [&](const QString &id, Qt::KeyboardModifiers) {
            // A click turns a row on or off: removeOne() is true if the id was there and has been
            // taken out, else it is added.
            if (!list.selected->removeOne(id)) *list.selected << id;
            view.set(List(list));
        };
        view.set(list);
        view.resize(300, 200);
        present(view);
        view.setFocus();
        press(Qt::Key_Home);
        const QImage first = view.grab().toImage();
        press(Qt::Key_Down);
        // Nothing is selected yet, so the two pictures can only differ by the mark of the
        // keyboard's place.
        QVERIFY(view.grab().toImage() != first);
        press(Qt::Key_Space);
        press(Qt::Key_Down);
        press(Qt::Key_Space);
        QCOMPARE(*list.selected, (QStringList{"b", "c"}));
        press(Qt::Key_Space);
        QCOMPARE(*list.selected, QStringList{"b"});
        QCOMPARE(view.rows().row(view.currentIndex()).id, "c");
        // A selection from the state takes the keyboard's place along, here from c to d.
        list.selected = QStringList{"d"};
        view.set(list);
        QCOMPARE(view.rows().row(view.currentIndex()).id, "d");
        list.rows = rows({"e", "f"}); // a ring stands around all of them, until the next key
        view.set(list);
        turn();
        const Paintings paintings;
        press(Qt::Key_Down);
        // The ring goes with this key, and it ran around the whole view, so one row's painting
        // wouldn't be enough.
        QVERIFY(paintings.painted.contains(view.viewport()->rect()));
    }

    // Each does what a click does, also in a row that is made when it is drawn.
    void aScreenReaderUsesWhatARowShows()
    {
        QStringList done;
        const auto does = [&done](const QString &what) {
            return Handler<void()>([&done, what] { done << what; });
        };
        List list{.name = "Rows", .rows = {section("Basics"), {.id = "a", .cells = {}}}};
        list.rows[1].make = Handler<Cell(int)>([&](int) {
            return Cell{
                .lines = {{"Theme"}},
                .marks = {{"key", Tone::Attention, "Can be changed"}},
                .trailing = {{.text = "Off", .name = "now"},
                             {.symbol = "arrow.right"},
                             {.run = does("value"), .checked = true, .name = "Theme"},
                             {.symbol = "minus.circle", .run = does("less"), .name = "Less"}},
                .ticked = false};
        });
        list.tick = [&](const QString &id, bool on) { done << id + (on ? "+" : "-"); };
        list.open = [&](const QString &id) { done << "open " + id; };
        RowList view;
        view.set(list);
        present(view);
        QAccessibleInterface *reader = QAccessible::queryAccessibleInterface(&view);
        QCOMPARE(reader->childCount(), 3); // with the column's title, as Qt counts
        QCOMPARE(reader->child(1)->text(QAccessible::Name), "Basics");
        QCOMPARE(reader->child(1)->role(), QAccessible::Heading);
        QAccessibleInterface *row = reader->child(2);
        // The name is put together from the line, the mark's words and the trailing values.
        // "Less", which only runs something, is left out and can be reached as a child.
        QCOMPARE(row->text(QAccessible::Name), "Theme, Can be changed, now Off, set to on");
        QVERIFY(row->state().checkable && !row->state().checked);
        // The heading takes the first 36 pixels and the row the next 32. Screen readers count from
        // the screen's corner, hence mapToGlobal().
        QCOMPARE(row->rect(), QRect(view.viewport()->mapToGlobal(QPoint(0, 36)),
                                    QSize(view.viewport()->width(), 32)));
        const auto act = [](QAccessibleInterface *item, const QString &action) {
            item->actionInterface()->doAction(action);
        };
        // On the row itself, toggling ticks it and pressing opens it. Its two children are the
        // trailing pieces with something to run; the plain value and the arrow are none.
        act(row, QAccessibleActionInterface::toggleAction());
        act(row, QAccessibleActionInterface::pressAction());
        QCOMPARE(row->childCount(), 2);
        QVERIFY(row->child(0)->state().checked);
        act(row->child(0), QAccessibleActionInterface::toggleAction());
        act(row->child(1), QAccessibleActionInterface::pressAction());
        QCOMPARE(done, (QStringList{"a+", "open a", "value", "less"}));
        view.setFocus();
        press(Qt::Key_Home);
        // Pointers are compared, so the row has to be given out as the same object as before.
        QCOMPARE(reader->focusChild(), row);
    }

    void aMarkCanBePressed()
    {
        int pressed = 0;
        const Cell::Mark person{.symbol = "person", .run = [&] { ++pressed; }};
        RowList view;
        view.resize(300, 200);
        view.set({.name = "Rows",
                  .rows = {{"a", {{.lines = {{"Anna"}, {"note"}}, .marks = {{"key"}, person}}}}}});
        present(view);
        const QRect row = view.visualRect(view.rows().index(0, 0));
        const auto click = [&](int mark, int line) {
            QTest::mouseClick(view.viewport(), Qt::LeftButton, {},
                              {Theme::margin + 19 * mark + 7, row.top() + 15 + 18 * line});
        };
        // These three must do nothing: a mark without a handler, the place below the person in the
        // second line, and the one to the right of the last mark.
        click(0, 0);
        click(1, 1);
        click(2, 0);
        QCOMPARE(pressed, 0);
        click(1, 0);
        QCOMPARE(pressed, 1);
    }
};

// The heights and edges compared above depend on the style, so the tests can't run under the
// platform's own.
int main(int argc, char **argv)
{
    return runInStyle<ListsTest>(argc, argv);
}
#include "ListsTest.moc"
