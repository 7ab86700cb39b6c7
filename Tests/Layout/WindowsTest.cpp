/*
 * Checks that windows drawn anew from their state leave alone what a person is doing in them:
 * focus, typed text, open menus, scrolling, selection. The tests either change a QProperty, which
 * a window follows at the next turn of the event loop, or hand a Pane a new description directly.
 * They then look at the same widget pointers as before, so a widget that was replaced instead of
 * updated shows up as a failure. Keys go to whatever has the focus, as they would from a keyboard.
 * The palette belongs to the whole application, so tests that darken it set the light one again at
 * the end.
 */
#include "KestovanApp/Layout/LineView.h"
#include "Layout/Hands.h"
#include "Layout/InStyle.h"
#include "Layout/SampleMainWindow.h"
#include "Layout/SampleRigsWindow.h"

#include <QAccessible>
#include <QCheckBox>
#include <QDropEvent>
#include <QFocusFrame>
#include <QLineEdit>
#include <QMenu>
#include <QMenuBar>
#include <QMimeData>
#include <QPushButton>
#include <QScrollBar>

using sample::change;

class WindowsTest : public QObject {
    Q_OBJECT

private Q_SLOTS:
    void aViewFollowsItsSliceOnceATurn()
    {
        QProperty<int> size(1);
        auto other = std::make_unique<QProperty<int>>(1);
        QList<int> shown;
        int reads = 0;
        auto view = std::make_unique<QWidget>();
        // The slice is a sum of two properties, so that both have to be watched, and the division
        // hides changes below a hundred.
        follow(
            view.get(), [&] { return ++reads, size / 100 + *other; },
            [&](int now) {
                shown << now;
                // Replaces the last two digits: 100 becomes 150, and the slice 150 / 100 + 2 is
                // still 3.
                size = size / 100 * 100 + 50; // a view that writes isn't called again
            });
        turn();
        reads = 0;
        // Fifty writes, one read: the values 0 to 49 all give the slice 0 + 1, so nothing new is
        // shown either.
        for (int i = 0; i < 50; ++i)
            size = i;
        turn();
        QCOMPARE(reads, 1);
        // Two changes before one turn lead to one call, with 100 / 100 + 2 = 3, and not before the
        // turn.
        size = 100;
        *other = 2;
        QCOMPARE(shown, QList{1});
        turn();
        QCOMPARE(shown, (QList{1, 3}));
        other.reset();
        // Leaves a reading due whose lambda would use the pointer just emptied. Destroying the
        // view before the turn has to drop it.
        size = 1000;
        view.reset();
        turn();
        QCOMPARE(shown.size(), 2);
    }

    void aWindowKeepsWhatAPersonIsDoing()
    {
        sample::State state(sample::mainState());
        // Held by pointer so that the window can go before its state does, near the end.
        auto owned = std::make_unique<sample::MainWindow>(state);
        sample::MainWindow &window = *owned;
        present(window);
        auto *settings = listOf(window, "Preferences");
        // Looked up once, by its first title. The pointer is used to the end, while the title
        // changes.
        auto *load = titled<QPushButton>(&window, "Load 3 into Pro Tools…");
        int round = 0;
        // What others do meanwhile, in every corner of the window, and the system's colours.
        const auto meanwhile = [&] {
            ++round;
            change(state, [&](sample::Main &now) {
                now.status = QString::number(round);
                now.changed = round % 2;
                now.showsInfo = round % 3;
                now.places[0].second.prepend({QString::number(round), "New", "just now"});
                now.settings[0].now = QString::number(round);
                now.settings[3].ticked = round % 2;
                now.settings.prepend({"New", QString::number(round), "1", "2"});
            });
            qApp->setPalette((round % 2 ? Theme::dark() : Theme::light()).palette());
            turn();
        };

        press(Qt::Key_F, Qt::ControlModifier);
        auto *filter = qobject_cast<QLineEdit *>(QApplication::focusWidget());
        QVERIFY(filter);
        QTest::keyClicks(filter, "in");
        // Between the two letters, because setting the text again would move the cursor to the
        // end.
        filter->setCursorPosition(1);
        meanwhile();
        QCOMPARE(QApplication::focusWidget(), filter);
        QCOMPARE(filter->text(), "in");
        QCOMPARE(filter->cursorPosition(), 1);
        press(Qt::Key_Return); // not for the default button
        QCOMPARE(state.value().done, QStringList());
        press(Qt::Key_Escape);
        QCOMPARE(state.value().filter, "");

        // The whole list by keyboard: choose, tick, open the pop-up of a row, pick.
        settings->setFocus();
        for (int i = 0; i < 7; ++i)
            press(Qt::Key_Down);
        // The row is remembered by id, as its number changes with each round.
        const QString id = settings->rows().row(settings->currentIndex()).id;
        const int y = settings->visualRect(settings->currentIndex()).top();
        press(Qt::Key_Down, Qt::AltModifier);
        auto *menu = qobject_cast<QMenu *>(QApplication::activePopupWidget());
        QVERIFY(menu);
        // The pop-up belongs to a row that is being drawn again and moved under it, and must stay
        // open.
        meanwhile();
        QVERIFY(menu->isVisible());
        // Into the submenu of the first entry reached, and its next entry is picked.
        press(Qt::Key_Down);
        press(Qt::Key_Right);
        press(Qt::Key_Down);
        press(Qt::Key_Return);
        // The pick must land on the row it was opened for, although rows were put in before it
        // meanwhile. Besides that row, "H/W Buffer Size" is the one setting with recall.
        for (const sample::Setting &setting : state.value().settings)
            QCOMPARE(setting.recall, setting.name == id || setting.name == "H/W Buffer Size");
        QCOMPARE(QApplication::focusWidget(), settings);
        QCOMPARE(settings->rows().row(settings->currentIndex()).id, id);
        // Moves the current row to a new height first, then expects it to stay there: the list has
        // to scroll along by the row put in above.
        settings->verticalScrollBar()->setValue(60);
        const int moved = settings->visualRect(settings->currentIndex()).top();
        QVERIFY(moved != y);
        meanwhile();
        QCOMPARE(settings->visualRect(settings->currentIndex()).top(), moved);

        // A button whose title and place change is still the same one.
        QVERIFY(load->text() != "Load 3 into Pro Tools…");
        load->setFocus();
        meanwhile();
        QCOMPARE(QApplication::focusWidget(), load);
        press(Qt::Key_Space);
        QCOMPARE(state.value().done, QStringList{"load"});

        // Tab goes by place through the whole window, however old its parts are.
        change(state, [](sample::Main &now) { now.changed = true; });
        turn();
        titled<QPushButton>(&window, "Not Now")->setFocus();
        QStringList order;
        for (int i = 0; i < 6; ++i) {
            press(Qt::Key_Tab);
            auto *button = qobject_cast<QAbstractButton *>(QApplication::focusWidget());
            order << (button ? button->text() : "?");
        }
        // Five of the six are compared. The doubled & is how a button's text writes a plain one.
        QCOMPARE(order.mid(0, 5),
                 (QStringList{"View Changes…", "Load When Pro Tools Quits",
                              "Restart Pro Tools && Load", "Only differences", "Tick All"}));

        QMimeData files;
        // One file and one web address are dropped; the file's path must be the last thing done.
        files.setUrls({QUrl("file:///Users/anna/a.ptx"), QUrl("https://example.com")});
        QDragEnterEvent enter({5, 5}, Qt::CopyAction, &files, Qt::LeftButton, {});
        QCoreApplication::sendEvent(&window, &enter);
        QVERIFY(enter.isAccepted());
        QDropEvent drop({5, 5}, Qt::CopyAction, &files, Qt::LeftButton, {});
        QCoreApplication::sendEvent(&window, &drop);
        QCOMPARE(state.value().done.last(), "/Users/anna/a.ptx");
        // The click changes the state and the window goes before the next turn, so the redrawing
        // that is due must go with it. The change after that finds no window.
        titled<QPushButton>(&window, "Not Now")->click();
        owned.reset();
        change(state, [](sample::Main &now) { now.changed = true; });
        qApp->setPalette(Theme::light().palette());
    }

    void theKeyboardsPlaceShowsAfterScrolling()
    {
        Pane pane;
        // Buttons 300 apart in a pane 200 high: each Tab goes to one that has to be scrolled into
        // view.
        Group page{.spacing = 300, .scrolls = true};
        for (int i = 0; i < 5; ++i)
            page.parts << Action{.title = QString::number(i)};
        pane.set({.parts = {page}});
        pane.resize(200, 200);
        present(pane);
        titled<QPushButton>(&pane, "0")->setFocus();
        for (int i = 1; i < 5; ++i) {
            press(Qt::Key_Tab);
            auto *button = qobject_cast<QPushButton *>(QApplication::focusWidget());
            QVERIFY(button);
            QCOMPARE(button->text(), QString::number(i));
            const auto *ring = pane.findChild<QFocusFrame *>();
            // isVisible() is also true for a ring that is scrolled out of sight; the visible
            // region isn't, so it has to be asked too.
            QVERIFY(ring && ring->isVisible() && !ring->visibleRegion().isEmpty());
        }
    }

    void whatStandsStillIsPaintedOnce()
    {
        Pane pane;
        const QString words = "Pro Tools is open. It only reads its preferences when it starts.";
        // Wrapped text makes height depend on width, where a layout could keep correcting itself
        // and painting again.
        pane.set(column({Line{.text = words, .symbol = "lock", .wraps = true}, Line{words}}));
        pane.resize(200, 200);
        present(pane);
        // Counts what is painted in 200 ms without any change. A view that goes on painting fails
        // each try until the 30 seconds are over.
        const auto standsStill = [] {
            const Paintings paintings;
            QTest::qWait(200);
            return paintings.painted.isEmpty();
        };
        QTRY_VERIFY_WITH_TIMEOUT(standsStill(), 30000); // at once, but for a busy machine
    }

    void anOpenWindowFollowsTheMacIntoTheDark()
    {
        sample::State state(sample::mainState());
        sample::MainWindow open(state);
        present(open);
        const auto picture = [](QWidget &window) {
            // With no active window, neither picture shows signs of being active, and the two
            // windows can be compared pixel by pixel.
            QApplication::setActiveWindow(nullptr);
            turn();
            return window.grab().toImage();
        };
        const QImage light = picture(open);
        qApp->setPalette(Theme::dark().palette());
        turn();
        const QImage dark = picture(open);
        QVERIFY(dark != light);
        // A window opened in the dark is the measure: the one that was recoloured must look just
        // the same, with no light colour left from before.
        sample::MainWindow opened(state);
        opened.resize(open.size());
        present(opened);
        QVERIFY(picture(opened) == dark);
        qApp->setPalette(Theme::light().palette());
        turn();
        QVERIFY(picture(open) == light);
    }

    void aLongMenuStaysOnTheScreen()
    {
        QWidget window;
        present(window);
        QString chosen;
        QList<Action> actions;
        // Far more entries than fit on a screen. The name is captured by value, since it ends with
        // its round of the loop; End and Return must reach number 499.
        for (int i = 0; i < 500; ++i) {
            const QString name = "Profile " + QString::number(i);
            actions << Action{.title = name, .run = [&chosen, name] { chosen = name; }};
        }
        openMenu(&window, {}, actions);
        const QWidget *menu = QApplication::activePopupWidget();
        QVERIFY(menu);
        QVERIFY(menu->height() <= window.screen()->availableGeometry().height());
        press(Qt::Key_End);
        press(Qt::Key_Return);
        QCOMPARE(chosen, "Profile 499");
    }

    void popoversAndTables()
    {
        QProperty<sample::Rigs> state(sample::rigsState());
        sample::RigsWindow window(state);
        present(window);
        // Changes a copy and assigns it whole, so the window sees one change, then lets it draw.
        // The parameter change hides sample::change in here.
        const auto update = [&](const std::function<void(sample::Rigs &)> &change) {
            sample::Rigs now = state;
            change(now);
            state = now;
            turn();
        };
        auto *table = listOf(window, "Plug-ins");
        titled<QPushButton>(&window, "Rename…")->click();
        turn();
        auto *name = qobject_cast<QLineEdit *>(QApplication::focusWidget());
        // The field is in a window of its own, the popover, while the change below draws the
        // window under it.
        QVERIFY(name && name->window() != &window);
        QTest::keyClicks(name, "Studio C");
        update([](sample::Rigs &now) { now.rigs << Column{"New Rig", 100}; });
        QCOMPARE(name->text(), "Studio C");
        // Three fixed columns, three rigs and the new one make 7. The plug-ins have no version for
        // the new rig, so their rows are one cell short.
        QCOMPARE(table->model()->columnCount(), 7);
        press(Qt::Key_Return);
        QCOMPARE(state.value().name, "Studio C");
        QVERIFY(!name->isVisible());
        // The popover opens with the same field as before, so name is still valid. Escape leaves
        // the state as Return last set it.
        titled<QPushButton>(&window, "Rename…")->click();
        QTest::keyClicks(name, "Studio D");
        press(Qt::Key_Escape); // given up
        QCOMPARE(state.value().name, "Studio C");
        QVERIFY(!name->isVisible());
        // Low enough that the five rows can be scrolled at all.
        table->setFixedHeight(100);
        table->verticalScrollBar()->setValue(40);
        // Column 1 is the manufacturer; descending, "Universal Audio" comes before "Tidewater".
        table->sortByColumn(1, Qt::DescendingOrder);
        QCOMPARE(table->rows().rows()[0].id, "UAD Marlow 76");
        QCOMPARE(table->verticalScrollBar()->value(), 0); // one reads it from the beginning
        // One of four rigs is left, and reference 1 now points past it, so no column has the star.
        // The order and the selected "Brune Gate" must survive the loss of columns.
        update([](sample::Rigs &now) { now.rigs.remove(1, 3); });
        QCOMPARE(table->rows().rows()[0].id, "UAD Marlow 76");
        QCOMPARE(table->selectionModel()->selectedRows().size(), 1);
    }

    void whatMayBreakIsntShortened()
    {
        LineView view;
        view.resize(120, 200);
        // A path can break at its slashes and Japanese between its characters, so both fit in 120
        // pixels over several lines and stay whole.
        for (const QString &text : {QString("In /Volumes/TRAVEL/Sessions/Night Train/Audio"),
                                    QString("東京レコーディングスタジオ・ミックス用")}) {
            view.set(Line{text});
            QCOMPARE(view.text(), text);
        }
        // One word is wider than the view and has no place to break. It is cut inside itself, and
        // the word after it stays readable.
        view.set(Line{"A Donaudampfschifffahrtsgesellschaft too"});
        QVERIFY(view.text().contains("Donau") && view.text().endsWith("… too"));
    }

    void aWindowsOwnWidgetComesBack()
    {
        Pane pane;
        // The QPointer turns null if the pane deletes the widget along with the page around it.
        const QPointer<QWidget> own = new QWidget(&pane);
        const Group tab{.parts = {Group{.parts = {own.data()}, .scrolls = true}}};
        for (const bool there : {true, false, true}) {
            pane.set({.parts = there ? QList<Part>{tab} : QList<Part>{Line{"Other"}}});
            present(pane);
            // Carries out the deletions that were put off with deleteLater(); without this a
            // widget about to be deleted would still pass.
            QCoreApplication::sendPostedEvents(nullptr, QEvent::DeferredDelete);
            QVERIFY(own);
            QCOMPARE(own->isVisible(), there);
        }
    }

    // A key pressed twice would else reach the next button.
    void theKeyboardStaysAtAButtonThatIsBusy()
    {
        Pane pane;
        int loads = 0, others = 0;
        const auto show = [&](bool free) {
            pane.set(
                {{Action{.title = "Load", .run = [&loads] { ++loads; }, .enabled = free},
                  Action{.title = "Other", .run = [&others] { ++others; }, .checked = false}}});
        };
        show(true);
        present(pane);
        auto *load = titled<QPushButton>(&pane, "Load");
        load->setFocus();
        // The look of the free button, to check that the busy one looks different although it
        // keeps the focus.
        const QImage free = pane.grab().toImage();
        press(Qt::Key_Space);
        show(false);
        // The second press falls on the busy button: it must neither load again nor reach "Other",
        // so the counts stay at 1 and 0.
        press(Qt::Key_Space);
        QVERIFY(pane.grab().toImage() != free);
        QCOMPARE(std::pair(loads, others), std::pair(1, 0));
        show(true);
        press(Qt::Key_Space);
        QCOMPARE(loads, 2);
        show(false);
        // Qt moves the focus away from a widget that is disabled, so isEnabled() is asked after
        // Tab has left the button. From there Space reaches "Other".
        press(Qt::Key_Tab);
        QVERIFY(!load->isEnabled());
        press(Qt::Key_Space);
        QCOMPARE(std::pair(loads, others), std::pair(2, 1));
    }

    // Neither typing nor a second press may reach what nobody has chosen.
    void theKeyboardStaysNearAButtonThatGoes()
    {
        Pane pane;
        QString typed;
        // Draws the page with or without "Clear" and returns the button, so that a click also
        // lands on a page just drawn again.
        const auto show = [&](bool there) {
            QList<Part> parts{Field{.done = [&](const QString &text) { typed = text; }},
                              List{.name = "Rows", .rows = rows({"a", "b"})},
                              Action{.title = "Other"}};
            if (there) parts << Action{.title = "Clear", .run = [] {}};
            pane.set({parts});
            return titled<QPushButton>(&pane, "Clear");
        };
        show(true);
        present(pane);
        auto *list = listOf(pane, "Rows");
        list->setFocus();
        // A click leaves the focus in the list, so the arrow keys go on working there.
        QTest::mouseClick(show(true), Qt::LeftButton);
        QVERIFY(list->hasFocus());
        auto *field = pane.findChild<QLineEdit *>();
        field->setFocus();
        QTest::keyClicks(field, "17");
        // Here the click takes the focus from the field, which finishes the typing and hands over
        // "17".
        QTest::mouseClick(show(true), Qt::LeftButton);
        QCOMPARE(typed, "17");
        QVERIFY(show(true)->hasFocus());
        // With "Clear" gone the focus goes to the list: in the field, typing would change
        // something, and on "Other" a second press would.
        show(false);
        QVERIFY(list->hasFocus());
    }

    void oneActionFeedsEverything()
    {
        int done = 0;
        bool on = false;
        // Made anew for each drawing, with checked taken from on. run turns on true for odd counts
        // and false for even ones.
        const auto action = [&] {
            return Action{.title = "Follow R&B",
                          .run = [&] { on = ++done % 2; },
                          .symbol = "folder",
                          .checked = on,
                          .shortcut = QKeySequence("Ctrl+F")};
        };
        QWidget window;
        auto *bar = new QMenuBar(&window);
        auto *tools = new Pane(&window);
        const auto draw = [&] {
            setMenu(bar,
                    {{.title = "File",
                      .submenu = {action(), {}, {.title = "Tools", .look = Action::Heading}}}});
            tools->set({{action()}});
        };
        draw();
        present(window);
        // The menu and the pane both carry this shortcut. Qt runs neither of two equal ones it
        // finds ambiguous, and two that both ran would count 2.
        QTest::keyClick(&window, Qt::Key_F, Qt::ControlModifier);
        QCOMPARE(done, 1);
        const auto entries = bar->actions()[0]->menu()->actions();
        // Drawing again must update the entries in place; an open menu would lose them otherwise.
        draw();
        QCOMPARE(bar->actions()[0]->menu()->actions(), entries);
        auto *button = tools->findChild<QCheckBox *>();
        QVERIFY(button->isChecked() && entries[0]->isChecked());
        // Makes the count 2 and on false, but nothing is drawn after it, so the box must still
        // show the last state drawn.
        button->click();
        QVERIFY(button->isChecked()); // until the state says otherwise
        entries[0]->trigger();
        QCOMPARE(done, 3);
        // The way a screen reader presses it. It has to run the action as a click does, and leave
        // the tick alone too.
        auto *reader = QAccessible::queryAccessibleInterface(button)->actionInterface();
        reader->doAction(QAccessibleActionInterface::toggleAction());
        QCOMPARE(done, 4);
        QVERIFY(button->isChecked());
    }

    void aPageAfterAnotherTakesAllTheWidth()
    {
        Pane window;
        const Group words{.parts = {Line{"Nothing"}}};
        Group narrow = words;
        narrow.width = 100;
        window.set(column({narrow}));
        window.resize(500, 100);
        present(window);
        auto *pane = window.findChild<QWidget *>();
        QCOMPARE(pane->width(), 100);
        // The pane reuses the widget of the narrow page, as the next check shows, so the width of
        // 100 must be taken off it again.
        window.set(column({words}));
        turn();
        QCOMPARE(window.findChild<QWidget *>(), pane);
        QCOMPARE(pane->width(), 500);
    }

    void anEmptyPageShowsItsButtonsWhole()
    {
        Pane pane;
        const QStringList titles{"Open “Night Train” (open in Pro Tools - view only)",
                                 "Choose a Session or Template…"};
        pane.set(emptyPage(
            {"Nothing", "tray", "Choose one.", {{.title = titles[0]}, {.title = titles[1]}}}));
        pane.resize(800, 400);
        present(pane);
        for (const QString &title : titles) {
            const auto *button = titled<QPushButton>(&pane, title);
            // At its size hint or wider, a button has room for its whole title.
            QVERIFY(button->width() >= button->sizeHint().width());
        }
    }

    // A banner comes up while somebody works in a list: their Return isn't its answer.
    void returnPressesOnlyTheDefaultButtonThatIsMeant()
    {
        QStringList done;
        const auto action = [&done](const QString &title, bool isDefault = false) {
            return Action{
                .title = title, .run = [&done, title] { done << title; }, .isDefault = isDefault};
        };
        Pane window;
        const auto show = [&](const QList<Part> &page) {
            window.set(column(
                QList<Part>{Part(banner({.text = "Restart?",
                                         .actions = {action("Not Now"), action("Restart", true)}}),
                                 "banner"),
                            List{.name = "Rows", .rows = rows({"a", "b"})}} +
                page));
        };
        show({});
        present(window);
        // Presses Return at a widget and returns what that did. The exchange empties the list, so
        // each call reports its own press.
        const auto pressAt = [&](QWidget *where) {
            where->setFocus();
            press(Qt::Key_Return);
            return std::exchange(done, {});
        };
        QCOMPARE(pressAt(listOf(window, "Rows")), QStringList());
        // The banner's own default is meant, not the button that has the focus.
        QCOMPARE(pressAt(titled<QPushButton>(&window, "Not Now")), QStringList{"Restart"});
        // Now there are two defaults at once, and the place of the focus decides: the page's
        // "Save" from the page, "Restart" from the banner.
        show({action("Other"), action("Save", true)});
        QCOMPARE(pressAt(titled<QPushButton>(&window, "Other")), QStringList{"Save"});
        QCOMPARE(pressAt(titled<QPushButton>(&window, "Not Now")), QStringList{"Restart"});
    }
};

int main(int argc, char **argv)
{
    return runInStyle<WindowsTest>(argc, argv);
}
#include "WindowsTest.moc"
