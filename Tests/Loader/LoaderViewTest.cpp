/*
 * Works the loader's window by key presses, with a state made by hand in place of the model.
 * describe() turns the state into a screen, the view shows the screen property, and selections and
 * commands come back through callbacks. The view doesn't see the state itself, so each change has
 * to be followed by setting the property again.
 */
#include "KestovanLoader/LoaderView.h"
#include "KestovanApp/Layout/Symbol.h"
#include "Layout/InStyle.h"

#include <QApplication>
#include <QTest>

// The window with hands on the keyboard alone.
class LoaderViewTest : public QObject {
    Q_OBJECT
private Q_SLOTS:
    void hasADrawingForEverySymbol()
    {
        for (const QString &name : symbolDrawings().keys())
            QVERIFY2(!symbol(name).isNull(), qPrintable(name));
    }

    void worksFromTheKeyboard()
    {
        LoaderState state;
        // The second name holds what could be taken for a shortcut mark, for markup and for a
        // placeholder. It has to come back unchanged when its row is selected.
        for (const char *name : {"Anna", "R&B <b>%1</b>"})
            state.entries.append({QString("/") + name, name, Profile(), {}});
        state.selected = "/Anna";
        QList<LoaderCommand> commands;
        const auto describeIt = [&] {
            return describe(state, [&](LoaderCommand command) { commands << command; });
        };
        QProperty<LoaderScreen> screen(describeIt());
        LoaderView view(&screen, [&](const QString &path) {
            state.selected = path;
            screen = describeIt();
        });
        view.show();
        QVERIFY(QTest::qWaitForWindowActive(&view));
        state.listed = true; // a drive takes its time
        screen = describeIt();
        // Lets waiting events run, so that the view has caught up before the next key.
        QTest::qWait(0);
        QTest::keyClick(view.focusWidget(), Qt::Key_Down);
        QCOMPARE(state.selected, "/R&B <b>%1</b>");
        QTest::keyClick(view.focusWidget(), Qt::Key_Return);
        QCOMPARE(commands, QList{LoaderCommand::LoadAll});

        state.message = {"Loaded", "All of it"};
        state.lastLoaded = "Anna";
        screen = describeIt();
        QTRY_VERIFY(view.findChild<QDialog *>()->isVisible());
        // Escape has to reach the model as Dismiss; if it merely hid the dialog, the message would
        // stay in the state.
        QTest::keyClick(view.findChild<QDialog *>(), Qt::Key_Escape);
        QCOMPARE(commands.last(), LoaderCommand::Dismiss);

        state.message.reset();
        state.proToolsOpen = true;
        screen = describeIt();
        QTest::qWait(0);
        QTest::keyClick(&view, Qt::Key_Return);
        // The two are LoadAll and Dismiss from above.
        QCOMPARE(commands.size(), 2); // nothing loads while Pro Tools is open

        state.busy = "Loading…";
        screen = describeIt();
        QTest::qWait(0);
        QVERIFY(!view.close()); // half a load would be left
        state.busy.clear();
        screen = describeIt();
        QTest::qWait(0);
        QApplication::setActiveWindow(&view); // offscreen, nobody else does when the alert goes
        QTest::keyClick(&view, Qt::Key_W, Qt::ControlModifier);
        QVERIFY(!view.isVisible());
    }
};

int main(int argc, char **argv)
{
    return runInStyle<LoaderViewTest>(argc, argv);
}
#include "LoaderViewTest.moc"
