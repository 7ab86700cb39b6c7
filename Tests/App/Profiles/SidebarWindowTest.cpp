/*
 * Drives the sidebar in a real main window with keys, clicks and context menus, and checks that
 * selection, scrolling and focus stay with the person. SidebarDesk fills the rig before it builds
 * the window, then sends events to the list and reads the result from the model as well as from
 * the rows. Events and changes of the model need turn() before their effect on the window is
 * checked. Rows are found by name and given in the coordinates of the list's viewport, which is
 * where the clicks go.
 */
#include "App/Loading/LoadingDesk.h"
#include "KestovanApp/Features/Main/MainWindow.h"
#include "KestovanApp/Model/Preferences/ProfileEdits.h"
#include "Layout/Hands.h"
#include "Layout/InStyle.h"

#include <QContextMenuEvent>
#include <QLineEdit>
#include <QMenu>
#include <QPushButton>
#include <QScrollBar>

namespace {

// The main window with as many profiles as a big studio has.
struct SidebarDesk : LoadingDesk {
    // A member of the derived struct, so it is destroyed before the model in the base, on which it
    // was built.
    std::unique_ptr<MainWindow> window;
    RowList *list = nullptr;

    // Adds “Person 0” up to one less than the given number, besides the Anna the tests count on.
    // The list gets the focus so that keys reach it at once.
    explicit SidebarDesk(int profiles)
    {
        for (int i = 0; i < profiles; ++i)
            put(rig, named("Person " + QString::number(i)));
        refresh();
        window = std::make_unique<MainWindow>(model);
        present(*window);
        list = listOf(*window, "Profiles");
        list->setFocus();
    }
    // Taken from the model, not from the list, so a highlighted row alone isn't enough. Empty when
    // nothing is selected.
    QString shown() const
    {
        const auto profile = model.library.selectedProfile();
        return profile ? profile->profile.name : QString();
    }
    // The place depends on how far the list is scrolled and may lie outside the viewport. An
    // unknown name gives an invalid rectangle.
    QRect rowOf(const QString &name) const
    {
        for (int row = 0; row < list->rows().rowCount(); ++row)
            if (const QModelIndex index = list->rows().index(row, 0); index.data() == name)
                return list->visualRect(index);
        return {};
    }
    // Sends the right click and the request for a menu separately, since a widget gets both. The
    // menu has to open without blocking, as sendEvent returns only when the handler is done.
    QStringList menuAt(const QString &name)
    {
        const QPoint at = rowOf(name).center();
        QTest::mouseClick(list->viewport(), Qt::RightButton, {}, at);
        QContextMenuEvent event(QContextMenuEvent::Mouse, at, list->viewport()->mapToGlobal(at));
        QApplication::sendEvent(list->viewport(), &event);
        QStringList titles;
        auto *menu = qobject_cast<QMenu *>(QApplication::activePopupWidget());
        if (!menu) return {};
        for (const QAction *action : menu->actions())
            titles << action->text();
        // Closes the popup and gives the focus back, or the next key presses would miss the list.
        menu->close();
        window->activateWindow();
        list->setFocus();
        turn();
        return titles;
    }
};

} // namespace

// The sidebar as a person uses it.
class SidebarWindowTest : public QObject {
    Q_OBJECT

private Q_SLOTS:
    void keysFindOneOfFiveHundred()
    {
        SidebarDesk desk(500);
        // Typed letters search from the start of a name: after “person 4” the “2” leads to 42, not
        // to 420. That 43 follows shows that numbers are sorted by value; by letters it would be
        // “Person 420”.
        QTest::keyClicks(desk.list, "person 42");
        turn();
        QCOMPARE(desk.shown(), "Person 42");
        QVERIFY(desk.list->viewport()->rect().contains(desk.rowOf("Person 42").center()));
        press(Qt::Key_Down);
        QCOMPARE(desk.shown(), "Person 43");
        press(Qt::Key_Home);
        QCOMPARE(desk.shown(), "Anna");
    }

    void whatOthersDoDisturbsNobody()
    {
        SidebarDesk desk(100);
        desk.model.library.select(desk.rig + "/Person 50.kestovan");
        turn();
        // The list must really be scrolled, otherwise the unchanged row position checked at the
        // end would prove nothing.
        const int scrolled = desk.list->verticalScrollBar()->value();
        QVERIFY(scrolled > 0);
        const int top = desk.rowOf("Person 50").top();
        QVERIFY(click(*desk.window, "New Profile from Pro Tools…"));
        QVERIFY(sheet());
        QTest::keyClicks(QApplication::focusWidget(), "Zo");
        // A QPointer becomes null when its widget is destroyed, so a rebuilt sheet fails the
        // comparison below.
        QPointer<QWidget> field = QApplication::focusWidget();

        // A profile above gets another name, another comes, the selected one changes.
        desk.model.signedIn.made("Anna");
        QVERIFY(desk.studio.await(
            desk.model.library.edit(desk.anna(), [](Profile &p) { p.name = "Zoe"; })));
        // “Zoe” sorts behind all the Persons and “Aaron” before them, so one row leaves from above
        // the selected one and another arrives there.
        desk.put(desk.rig, desk.named("Aaron"));
        Profile changed = desk.named("Person 50");
        changed.proToolsVersion = "2026.3";
        desk.put(desk.rig, changed);
        desk.refresh();
        turn();
        QCOMPARE(QApplication::focusWidget(), field);
        // Continues “Zo”: had the text been replaced, selected or its cursor moved, this wouldn't
        // give “Zoe”.
        QTest::keyClicks(field, "e");
        turn();
        QCOMPARE(qobject_cast<QLineEdit *>(field)->text(), "Zoe");
        QVERIFY(!titled<QPushButton>(sheet(), "Create")->isEnabled()); // the name is taken now
        press(Qt::Key_Escape);
        QVERIFY(!sheet());
        QCOMPARE(desk.shown(), "Person 50");
        QCOMPARE(desk.rowOf("Person 50").top(), top);
    }

    void aPersonIsChosenByTheirSymbol()
    {
        SidebarDesk desk(3);
        const int top = desk.rowOf("Person 1").top();
        // Aims at the symbol near the row's left edge, measured from the top of the row.
        QTest::mouseClick(desk.list->viewport(), Qt::LeftButton, {}, {Theme::margin + 7, top + 15});
        desk.studio.pass(5s);
        QCOMPARE(desk.model.signedIn.now().current, "Person 1");
    }

    void aMenuLeavesTheSelectionAlone()
    {
        SidebarDesk desk(3);
        desk.model.library.select(desk.anna().file);
        desk.model.signedIn.made("Anna");
        desk.model.draft.beginEditing(desk.anna());
        desk.model.draft.change(
            [](Profile &p) { ProfileEdits::setLive(p, "mac.naturalScrolling", "off"); });
        turn();
        QVERIFY(!desk.model.draft.draftChanges().isEmpty());
        // The menu belongs to the row under the pointer. Opening it there neither selects that row
        // nor asks about Anna's unsaved changes.
        QCOMPARE(desk.menuAt("Person 1").first(), "Work as “Person 1”");
        QCOMPARE(desk.asked(), QStringList());
        QCOMPARE(desk.shown(), "Anna");

        // Another profile is shown only once the person has decided about the changes.
        desk.answer(2);
        press(Qt::Key_Down);
        QCOMPARE(desk.asked().size(), 1);
        QCOMPARE(desk.shown(), "Anna");
        // The list moves its own selection on a key press, so it must be put back too, not just
        // the model's.
        QVERIFY(desk.list->selectionModel()->selectedRows().first().data() == "Anna");
        // The other decision on the same question: the draft ends and the next row, “Person 0”, is
        // shown.
        desk.answer(1);
        press(Qt::Key_Down);
        QCOMPARE(desk.shown(), "Person 0");
        QVERIFY(!desk.model.draft.editing());
    }
};

int main(int argc, char **argv)
{
    return runInStyle<SidebarWindowTest>(argc, argv);
}
#include "SidebarWindowTest.moc"
