/*
 * Drives Kestovan's real windows and menus by keys, clicks and menu entries, and checks what a
 * person would notice: focus, scroll place, text that fits, the window in front, the order of
 * questions, and word of failures. Each slot builds its own ProgramDesk, starts the program and
 * reaches its state through model(), window() and sheet(). The static meanwhile() stirs up files,
 * drives, messages and Pro Tools while something is open, and the slot then checks that it still
 * stands as it was left.
 */
#include "KestovanApp/App/MenuBar.h"
#include "KestovanApp/App/StatusMenu.h"
#include "Layout/InStyle.h"
#include "StudioPrograms/ProgramDesk.h"

#include <QAccessible>
#include <QJsonArray>
#include <QJsonDocument>
#include <QJsonObject>
#include <QLineEdit>
#include <QMenu>
#include <QScrollArea>
#include <QScrollBar>
#include <QTextBrowser>

using Call = StudioFiles::Call;
using Kind = FileError::Kind;

// What a person is doing in the program's windows while other things happen.
class HandsOnTest : public QObject {
    Q_OBJECT

    // All that can come in between: files, drives, Pro Tools, messages.
    static void meanwhile(ProgramDesk &desk)
    {
        // Static, so it counts on through the whole run and each guest gets a name of its own. It
        // also steers the drive: round 1 ejects TRAVEL, round 2 mounts it, round 3 ejects it
        // again.
        static int round = 0;
        const QString name = "Guest " + QString::number(++round);
        // A copy of a real profile under another name, so that the new file holds something the
        // library can read.
        Profile profile = desk.model().library.profiles().first().profile;
        profile.name = name;
        desk.put(ProgramDesk::profiles + u'/' + name + ".kestovan", encode(profile));
        round % 2 ? desk.workspace.eject("TRAVEL") : desk.workspace.mount("TRAVEL");
        desk.model().messages.say("Round " + QString::number(round));
        // Both arms of the conditional have to be void, hence the cast around quit(). Pro Tools
        // changes between running and closed at each call.
        desk.proTools.isRunning() ? void(desk.proTools.quit()) : desk.proTools.start();
        desk.pass(5s);
        // Proves that the program has taken in the new file; without it the callers could pass
        // although nothing had happened. A failure here leaves only this helper, but the test is
        // still marked as failed.
        QVERIFY(desk.model().library.storedProfile(name));
    }

private Q_SLOTS:
    void nothingIsTakenAway()
    {
        ProgramDesk desk;
        desk.start();
        QWidget &window = desk.window();
        window.activateWindow();
        // Key presses and focus count only in an active window, so the test waits for it.
        QVERIFY(QTest::qWaitForWindowActive(&window));
        press(Qt::Key_F, Qt::ControlModifier);
        auto *filter = qobject_cast<QLineEdit *>(QApplication::focusWidget());
        QVERIFY(filter);
        QTest::keyClicks(filter, "window");
        // A place in the middle of the word. Setting the text again would move the cursor to the
        // end, from 2 to 6, and so be noticed even with the same text.
        filter->setCursorPosition(2);
        meanwhile(desk);
        QCOMPARE(QApplication::focusWidget(), filter);
        QCOMPARE(filter->text(), "window");
        QCOMPARE(filter->cursorPosition(), 2);
        press(Qt::Key_Escape);

        auto *list = listOf(window, "Profiles");
        QVERIFY(list);
        list->setFocus();
        // Asks for the menu as the keyboard does, at the middle of the current row. It goes to the
        // viewport, whose coordinates visualRect uses.
        QContextMenuEvent event(QContextMenuEvent::Keyboard,
                                list->visualRect(list->currentIndex()).center());
        QCoreApplication::sendEvent(list->viewport(), &event);
        // A QPointer turns null when its widget is deleted, so the check after the round can tell
        // a menu that was destroyed from one that was only hidden.
        const QPointer<QWidget> menu = QApplication::activePopupWidget();
        QVERIFY(menu);
        meanwhile(desk);
        QVERIFY(menu && menu->isVisible());
        menu->close();

        // The menu bar's own menu is brought up to date where it stands.
        for (auto *button : desk.programs->kestovan->menuBar().findChildren<QAbstractButton *>())
            if (!button->text().isEmpty()) button->click();
        const QPointer<QMenu> status = qobject_cast<QMenu *>(QApplication::activePopupWidget());
        QVERIFY(status);
        const QString before = status->actions().first()->text();
        meanwhile(desk);
        QVERIFY(status && status->isVisible());
        // The same QMenu has to stay open and yet read differently, so rebuilding it as a new menu
        // would fail here just as leaving it stale would.
        QVERIFY(status->actions().first()->text() != before);
        status->close();
    }

    void aLongTableKeepsItsPlace()
    {
        ProgramDesk desk;
        QJsonArray plugins;
        for (int i = 0; i < 5000; ++i) {
            // Filled up with zeros to four digits, from Unit 0000 to Unit 4999, so that order by
            // name and order by number agree.
            const QString name = QString("Unit %1").arg(i, 4, 10, QChar('0'));
            plugins << QJsonObject{{"key", "aax:org.example." + name},
                                   {"kind", "aax"},
                                   {"name", name},
                                   {"manufacturer", "Example"},
                                   {"version", "1.0"},
                                   {"file", name + ".aaxplugin"},
                                   {"archs", QJsonArray{"arm64"}},
                                   {"unused", false}};
        }
        // Takes plugins by reference, so a later call writes the list as it is by then. Writing
        // the same id again replaces that rig's file.
        const auto putRig = [&](const QString &rig) {
            desk.put("/Users/anna/Documents/Kestovan/Rigs.kestovan-rigs/rigs/" + rig + ".json",
                     QJsonDocument(QJsonObject{{"format", 1},
                                               {"id", rig},
                                               {"name", "Rig " + rig},
                                               {"updated", "2025-03-13T16:20:00Z"},
                                               {"proTools", "2024.10.1"},
                                               {"macOS", "14.7.4"},
                                               {"model", "Mac13,1"},
                                               {"appleSilicon", true},
                                               {"plugins", plugins}})
                         .toJson());
        };
        putRig("LARGE");
        desk.start();
        desk.model().showing.open(Window::Plugins);
        desk.pass(5s);
        auto *table = listOf(desk.window(Window::Plugins), "Plug-ins");
        QVERIFY(table);
        // More than the 5000 written, since the table has rows besides those of the rig.
        QVERIFY(table->rows().rowCount() > 5000);
        table->setFocus();
        const QModelIndex far = table->rows().index(3000, 0);
        table->setCurrentIndex(far);
        table->scrollTo(far, QTreeView::PositionAtCenter);
        // The row is remembered by its id and its height in the view, because its number is about
        // to change: with one row gone above it, what stood at 3000 belongs at 2999.
        const QString chosen = table->rows().row(table->currentIndex()).id;
        const int y = table->visualRect(table->currentIndex()).top();
        plugins.removeAt(5); // above it
        putRig("LARGE");
        putRig("SECOND");
        desk.pass(5s);
        QVERIFY(!desk.model().rigs.nameOf("SECOND").contains("SECOND") ||
                desk.model().rigs.nameOf("SECOND") == "Rig SECOND");
        QCOMPARE(table->rows().row(table->currentIndex()).id, chosen);
        // Holding the scroll value alone would shift the chosen row up by one row's height; the
        // view has to scroll along with what was removed.
        QCOMPARE(table->visualRect(table->currentIndex()).top(), y);
        QVERIFY(table->hasFocus());
    }

    void anyTextFits()
    {
        ProgramDesk desk;
        // Three traps in one name: Qt can take & as the mark of a shortcut key, <b> as rich text
        // and %1 as a place for QString::arg.
        const QString name = "R&B <b>%1</b>";
        Profile profile{.name = name, .created = desk.clock.now()};
        const QString file = ProgramDesk::profiles + "/R&B.kestovan";
        desk.put(file, encode(profile));
        desk.start();
        desk.model().library.select(file);
        // The name is put in by a single arg(). Its own %1 is then part of the text, and one more
        // arg() would fill it. The nine copies make the message far too long for the bar, and the
        // last leaves a space at the end, which is trimmed before comparing.
        const QString long_ = QString("Loaded “%1”: everything matches. ").arg(name).repeated(9);
        desk.model().messages.say(long_);
        QWidget &window = desk.window();
        window.resize(window.minimumSizeHint()); // or what the page needs
        desk.pass();
        QCOMPARE(window.windowTitle(), name);
        QVERIFY(!ProgramDesk::in(statusMenu(desk.model()), name).title.isEmpty());

        // The message alone gives way, and can be read whole.
        QLabel *shown = nullptr;
        // The name can stand on more than one label. Only one more than 500 pixels down the window
        // counts, and the last such label found is used.
        for (auto *label : window.findChildren<QLabel *>())
            if (label->text() == name && label->mapTo(&window, QPoint()).y() > 500) shown = label;
        QVERIFY(shown && shown->textFormat() == Qt::PlainText);
        QCOMPARE(shown->width(), shown->sizeHint().width());
        for (auto *button : window.findChildren<QAbstractButton *>())
            if (button->text().startsWith("Loaded")) {
                // The button is narrower than its text would like and still ends inside the
                // window, so the text must be cut short on screen. What is cut has to be whole in
                // the accessible name or description.
                QVERIFY(button->width() < button->sizeHint().width());
                QVERIFY(button->geometry().right() < window.width());
                const QAccessibleInterface *heard = QAccessible::queryAccessibleInterface(button);
                QVERIFY((heard->text(QAccessible::Name) + heard->text(QAccessible::Description))
                            .contains(long_.trimmed()));
                return;
            }
        QFAIL("no status");
    }

    void helpOpensWhereItWasAskedFor()
    {
        ProgramDesk desk;
        desk.start();
        desk.choose(helpMenu(desk.model()), "SoundFlow…");
        desk.press(desk.window(Window::Scripts), "Help with SoundFlow");
        // The cast to a reference throws if the help window is something else. The same browser is
        // used for all the later choices, so help has to stay one window.
        auto &help = dynamic_cast<QTextBrowser &>(desk.window(Window::Help));
        // True only if the heading is found and its place lies inside the visible part. cursorRect
        // is measured from the viewport, so a heading further down gives a rectangle outside it.
        // find() stops at the first match, so that is the one that has to be in view.
        const auto shows = [&](const QString &heading) {
            const QTextCursor at = help.document()->find(heading);
            return help.isVisible() && !at.isNull() &&
                   help.viewport()->rect().contains(help.cursorRect(at));
        };
        QVERIFY(shows("SoundFlow and other automation"));
        desk.choose(helpMenu(desk.model()), "Quick Start");
        QVERIFY(shows("Make your profile"));
        desk.choose(helpMenu(desk.model()), "Kestovan User Guide");
        QVERIFY(shows("Profiles and where they lie"));
        desk.choose(helpMenu(desk.model()), "Contact Support");
        // Compares the whole list, so it also shows that none of the help entries before this one
        // opened a web page.
        QCOMPARE(desk.workspace.openedUrls, QStringList{"https://kestovan.example/support"});
    }

    void whatAMenuOpensComesForward()
    {
        ProgramDesk desk;
        desk.start();
        // Both functions give a list of actions for the model, so the same steps run through
        // either menu. The menu is asked for anew before each choice.
        for (const auto &menu : {programMenus, statusMenu}) {
            // With the main window closed, the question has to bring it back by itself.
            desk.window().close();
            desk.choose(menu(desk.model()), "New Profile from Pro Tools…");
            QCOMPARE(ProgramDesk::asked(), "New Profile from Pro Tools");
            QVERIFY(desk.window().isVisible());
            // Every sheet is cancelled before the next step, or it would still be the one that
            // sheet() can find.
            desk.answer("Cancel");
            desk.choose(menu(desk.model()), "Import Profile…");
            desk.answer("Cancel");
            desk.choose(menu(desk.model()), "Plug-ins & Rigs");
            QVERIFY(desk.window(Window::Plugins).isActiveWindow());
        }
        desk.choose(statusMenu(desk.model()), "Load Key Session…");
        desk.answer("Cancel");
        desk.choose(programMenus(desk.model()), "Template Helper");
        // Another window must have come forward, otherwise the check on the main window below
        // would prove nothing.
        QVERIFY(!desk.window().isActiveWindow());
        desk.window().showMinimized();
        desk.choose(statusMenu(desk.model()), "Open Kestovan Window");
        QVERIFY(desk.window().isActiveWindow() && !desk.window().isMinimized());
        desk.window().showMinimized();
        // Opening a program that already runs has to bring back its window from the Dock.
        desk.workspace.open(ProgramDesk::kestovan);
        desk.pass();
        QVERIFY(!desk.window().isMinimized());
        QTest::keyClick(&desk.window(), Qt::Key_Comma, Qt::ControlModifier);
        desk.pass();
        QWidget &settings = desk.window(Window::Settings);
        QVERIFY(settings.isActiveWindow());
        // Closes the settings alone; the main window has to stay open.
        QTest::keyClick(&settings, Qt::Key_W, Qt::ControlModifier);
        QVERIFY(!settings.isVisible() && desk.window().isVisible());
        desk.choose(statusMenu(desk.model()), "Open Pro Tools");
        desk.pass(10s);
        QVERIFY(desk.proTools.isRunning());
        // Comes last, because model() and window() can't be used once the program has gone.
        desk.choose(statusMenu(desk.model()), "Quit Kestovan");
        desk.pass(5s);
        QVERIFY(!desk.programs->kestovan);
    }

    void questionsQueue()
    {
        ProgramDesk desk;
        desk.start();
        desk.model().showing.open(Window::Console);
        desk.pass();
        Messages &messages = desk.model().messages;
        QList<Answer> answers;
        Scope scope;
        // A coroutine keeps its parameters but not the captures of its lambda, so everything is
        // handed in. The question is copied; the messages, the scope and the answers are
        // references and have to outlive the wait. QCoro starts the task at once, so the returned
        // Task can be dropped.
        const auto ask = [](Messages &messages, Scope &scope, Question question,
                            QList<Answer> &answers) -> QCoro::Task<> {
            answers << co_await messages.ask(scope, question);
        };
        ask(messages, scope, {"First", "x", {"OK", "Cancel"}, -1, {{"Live", true}, {"More"}}},
            answers);
        // Shown between the two questions but expected after both. Its 400 lines are there to
        // outgrow the screen.
        messages.showError("R&B <b>%1</b>", QString("A line.\n").repeated(400));
        ask(messages, scope, {"Name", "", {"OK", "Cancel"}, -1, {}, "Anna"}, answers);
        desk.pass();
        QCOMPARE(ProgramDesk::asked(), "First");
        QCOMPARE(ProgramDesk::sheet()->parentWidget(), &desk.window(Window::Console)); // in front
        QCOMPARE(messages.pendingQuestion(), "First");
        QCOMPARE(menuBarState(desk.model()), MenuBarState::Attention);
        // Live starts ticked and More doesn't. One press on each turns true, false into false,
        // true, which is what the answer has to hold.
        desk.press(*ProgramDesk::sheet(), "Live");
        desk.press(*ProgramDesk::sheet(), "More");
        QTest::keyClick(ProgramDesk::sheet(), Qt::Key_Return);
        QCOMPARE(answers.value(0).button, 0);
        QCOMPARE(answers.value(0).checked, (QList{false, true}));
        desk.pass();
        QCOMPARE(messages.pendingQuestion(), "Name"); // what only tells comes last
        // Typed without clearing the field, which starts with Anna. The answer is Ben only if the
        // old text was selected; otherwise the two would run together.
        QTest::keyClicks(QApplication::focusWidget(), "Ben");
        QTest::keyClick(ProgramDesk::sheet(), Qt::Key_Return);
        QCOMPARE(answers.value(1).text, "Ben");
        desk.pass();
        QCOMPARE(messages.pendingQuestion(), "R&B <b>%1</b>");
        QDialog *long_ = ProgramDesk::sheet();
        QVERIFY(titled<QLabel>(long_, "R&B <b>%1</b>"));
        // The window stays below the height of the screen, and a scroll bar with somewhere to go
        // shows that the rest can still be reached.
        QVERIFY(long_->height() < long_->screen()->availableGeometry().height());
        QVERIFY(long_->findChild<QScrollArea *>()->verticalScrollBar()->maximum() > 0);
        QTest::keyClick(long_, Qt::Key_Escape);
        desk.pass();
        QVERIFY(!ProgramDesk::sheet() && !messages.pendingQuestion());
    }

    void failuresReachThePerson()
    {
        struct Case {
            QString what;
            Call call;
            QString on;
            std::function<void(ProgramDesk &)> act;
        };
        // Gives back a step to run later. The title is captured by value, because the reference it
        // came in by is gone by then.
        const auto inStatusMenu = [](const QString &title) {
            return [title](ProgramDesk &desk) { desk.choose(statusMenu(desk.model()), title); };
        };
        const auto inProfileMenu = [](const QString &title) {
            return [title](ProgramDesk &desk) { desk.choose(desk.profileMenuOf("Emil"), title); };
        };
        ProgramDesk desk;
        // Set before start(), so that the program finds Emil as the current name when it opens.
        desk.defaults.set("currentProfileName", "Emil", ProgramDesk::id);
        desk.start();
        desk.model().signedIn.setKeySession("Emil");
        desk.pass();
        // All cases share one desk, and those after the trash still use Emil, so they count on the
        // failed move having left him in place.
        for (const Case &one : std::initializer_list<Case>{
                 {"trash", Call::Trash, "Emil", inProfileMenu("Move to Trash")},
                 {"copy", Call::Copy, "Emil",
                  [](ProgramDesk &desk) {
                      const auto places =
                          ProgramDesk::in(desk.profileMenuOf("Emil"), "Copy to").submenu;
                      desk.choose(places, places.first().title);
                  }},
                 {"load", Call::Replace, "Pro Tools Prefs", inStatusMenu("Load “Emil”")},
                 {"new profile", Call::Create, "Gina",
                  [](ProgramDesk &desk) {
                      desk.choose(statusMenu(desk.model()), "New Profile from Pro Tools…");
                      QTest::keyClicks(QApplication::focusWidget(), "Gina");
                      desk.answer("Create");
                  }},
             }) {
            // The fault is set for one kind of call on one name, just before the step that should
            // run into it.
            desk.files.fail(one.call, one.on, Kind::NoSpace, 9);
            one.act(desk);
            QStringList told;
            // Return agrees to whatever is asked on the way, so one loop serves steps with and
            // without a question. The titles are kept in order, and the last has to be the
            // failure.
            while (ProgramDesk::sheet()) {
                told << ProgramDesk::asked();
                QTest::keyClick(ProgramDesk::sheet(), Qt::Key_Return);
                desk.pass(3s);
            }
            QVERIFY2(!told.isEmpty() && told.last().startsWith("Couldn't"),
                     qPrintable(one.what + ": " + told.join("; ") +
                                desk.model().messages.sessionStatus()));
            // Otherwise the fault could strike in the next case as well.
            desk.files.forgetFaults();
        }
    }
};

int main(int argc, char **argv)
{
    return runInStyle<HandsOnTest>(argc, argv);
}
#include "HandsOnTest.moc"
