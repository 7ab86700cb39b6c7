/*
 * Puts questions and file panels through Sheets as a person would, with key presses and closed
 * sheets, on a TestStudio that supplies the files and the clock. The questions are coroutines:
 * each runs until it has to wait, and goes on when its sheet is answered. Several can therefore be
 * asked in a row, and the order in which their sheets appear is part of what is checked. Scopes
 * own the waiting tasks, so a scope that ends takes its questions with it. A following sheet may
 * come later from the event loop, hence the many QTRY checks.
 */
#include "KestovanApp/Layout/Sheets.h"
#include "Fixtures/TestStudio.h"
#include "KestovanKit/Base/Start.h"
#include "Layout/Hands.h"
#include "Layout/InStyle.h"

#include <QLineEdit>
#include <QPushButton>
#include <QScrollArea>
#include <QScrollBar>

using namespace std::chrono_literals;

// Q_OBJECT in a .cpp needs moc's output included at the end of the same file.
class SheetsTest : public QObject {
    Q_OBJECT

private Q_SLOTS:
    void noFailureIsLost()
    {
        TestStudio studio;
        QStringList told;
        const auto tell = [&](const QString &text) { told << text; };
        // The scope is a member, so it ends together with the owner, and with it the tasks started
        // on it.
        struct Owner {
            StudioClock &clock;
            Scope scope{};
            QCoro::Task<> fail(Clock::Duration wait)
            {
                // With 0s nothing suspends: a QCoro task runs at once, so it has failed before
                // start() gets it. With 1s it fails later, out of the clock. Both ways must reach
                // tell.
                if (wait > 0s) co_await clock.sleep(scope, wait);
                throw Failure("No.");
            }
        };
        {
            Owner owner{studio.clock};
            start(owner.scope, owner.fail(0s), tell);
            start(owner.scope, owner.fail(1s), tell);
            studio.clock.advance(2s);
            QCOMPARE(told, (QStringList{"No.", "No."}));
            // This one is still asleep when the block ends and takes the owner with it, so its
            // failure isn't told and the count stays at 2.
            start(owner.scope, owner.fail(1s), tell);
        }
        QCOMPARE(told.size(), 2);
    }

    void questionsAreAwaited()
    {
        TestStudio studio;
        Sheets sheets(studio.files, studio.places, studio.workspace, studio.background,
                      studio.clock);
        QStringList answers;
        // The question is taken by value, so that the coroutine's frame keeps it over the
        // co_await; a reference to the temporary would dangle. What comes by reference must
        // outlive the task.
        const auto ask = [](Sheets &sheets, Scope &scope, Question question,
                            QStringList &answers) -> QCoro::Task<> {
            const Answer answer = co_await sheets.askFully(scope, question);
            // Packs an answer into one word: "A0Live+" is question A, button 0, the text "Live"
            // and a ticked first box. value(0) gives false where a question has no boxes.
            answers << question.title + QString::number(answer.button) + answer.text +
                           (answer.checked.value(0) ? "+" : "");
        };
        auto window = std::make_unique<QWidget>();
        present(*window);
        Scope scope;
        // B gets a scope of its own so that it can be given up while the others wait.
        auto owner = std::make_unique<Scope>();
        // All four are asked before the first is answered, so B, C and D have to queue. "Mix" is
        // the text A begins with; typing replaces it, as the answer is "Live" and not "MixLive".
        ask(sheets, scope, {"A", "Name it", {"OK", "Cancel"}, -1, {{"Also"}}, "Mix"}, answers);
        ask(sheets, *owner, {"B", "", {"OK", "Cancel"}}, answers);
        ask(sheets, scope,
            {.title = "C",
             .message = QString("Long\n").repeated(300),
             .buttons = {"Delete", "Keep", "Other"},
             .cancel = 1,
             .isRisky = true},
            answers);
        ask(sheets, scope, {"D", "x", {"OK", "No"}}, answers);
        QVERIFY(sheets.modalUp());
        QCOMPARE(sheet()->windowTitle(), "A");
        // A moment passes before the keys. D below gets none, and there a Space answers nothing.
        QTest::qWait(20);
        QTest::keyClicks(QApplication::focusWidget(), "Live");
        press(Qt::Key_Tab);
        press(Qt::Key_Space);
        press(Qt::Key_Return);
        QCOMPARE(answers, QStringList{"A0Live+"});

        QTRY_VERIFY(sheet() && sheet()->windowTitle() == "B");
        owner.reset(); // throws Cancelled into an abandoned task
        QTRY_VERIFY(sheet() && sheet()->windowTitle() == "C");
        // 300 lines of message don't fit on a sheet, so it has to stay low and scroll.
        QVERIFY(sheet()->height() < 700);
        QVERIFY(sheet()->findChild<QScrollArea *>()->verticalScrollBar()->maximum() > 0);
        // C is risky, so Return gives button 1, its cancel, and not "Delete", the first.
        QTest::keyClick(sheet(), Qt::Key_Return); // deletes nothing
        QCOMPARE(answers.last(), "C1");

        QTRY_VERIFY(sheet() && sheet()->windowTitle() == "D");
        // Losing the window must not lose the question: D is still to be answered afterwards.
        window.reset();
        QTRY_VERIFY(sheet() && sheet()->windowTitle() == "D");
        press(Qt::Key_Space); // was typed before the question came
        QCOMPARE(answers.last(), "C1");
        // D names no cancel button; closing its sheet counts as its last one, "No", which is 1.
        sheet()->close();
        QCOMPARE(answers.last(), "D1");
        QVERIFY(!sheets.modalUp());
    }

    void whatIsAskedAsideLetsOthersGoFirst()
    {
        TestStudio studio;
        Sheets sheets(studio.files, studio.places, studio.workspace, studio.background,
                      studio.clock);
        QStringList answers;
        const auto ask = [](Sheets &sheets, Scope &scope, Question question,
                            QStringList &answers) -> QCoro::Task<> {
            co_await sheets.askFully(scope, question);
            answers << question.title;
        };
        QWidget window;
        present(window);
        Scope scope;
        // A question asked aside is shown at once if nothing else is up, but modalUp() doesn't
        // count it.
        ask(sheets, scope, {.title = "Save?", .buttons = {"OK"}, .aside = true}, answers);
        QCOMPARE(sheet()->windowTitle(), "Save?");
        QVERIFY(!sheets.modalUp());
        // "Switch?" takes the place of the open "Save?", which comes back once "Switch?" is
        // closed.
        ask(sheets, scope, {.title = "Switch?", .buttons = {"OK"}}, answers);
        QVERIFY(sheets.modalUp());
        for (const char *title : {"Switch?", "Save?"}) {
            QTRY_VERIFY(sheet() && sheet()->windowTitle() == title);
            sheet()->close();
        }
        QCOMPARE(answers, (QStringList{"Switch?", "Save?"}));
    }

    // A person went on in another window, and asks for something there. What was asked before was
    // left with a button that a space would press.
    void whatIsOpenComesForwardWhenMoreIsAsked_data()
    {
        QTest::addColumn<bool>("onSheet");
        QTest::newRow("on a window") << false;
        QTest::newRow("on a window's own sheet") << true;
    }
    void whatIsOpenComesForwardWhenMoreIsAsked()
    {
        QFETCH(bool, onSheet);
        TestStudio studio;
        Sheets sheets(studio.files, studio.places, studio.workspace, studio.background,
                      studio.clock);
        QWidget settings, main;
        present(main);
        // Presented last, settings is the active window, and so the one that the question is put
        // on.
        present(settings);
        // Declared after settings, so it is destroyed first and its parent doesn't delete it a
        // second time.
        SheetView own(&settings);
        if (onSheet) {
            own.set(Sheet{.title = "Changes"});
            QTRY_VERIFY(own.isActiveWindow());
        }
        Scope scope;
        const auto first = sheets.askFully(scope, {.title = "Restart?", .buttons = {"OK"}});
        QDialog *open = sheet();
        QCOMPARE(open->windowTitle(), "Restart?");
        QCOMPARE(open->parentWidget(), onSheet ? &own : &settings);
        QTRY_VERIFY(open->isActiveWindow());
        titled<QPushButton>(open, "OK")->setFocus();
        settings.showMinimized();
        present(main);
        // The first question is still open, so asking again has to restore the window it hangs on,
        // even from the Dock.
        const auto next = sheets.askFully(scope, {.title = "Rename", .buttons = {"OK"}});
        QTRY_VERIFY(open->isActiveWindow());
        QVERIFY(!settings.isMinimized()); // else a key would answer what nobody sees
        QTest::keyClick(qApp->focusWidget(), Qt::Key_Space);
        QVERIFY(!first.isReady());
    }

    void panelsBrowseTheStudio()
    {
        TestStudio studio;
        const QString folder = "/Users/anna/Documents";
        studio.files.makePath(folder + "/Songs");
        // The & and the tag would show up as a shortcut or as bold if a name were read as markup;
        // the chosen path must come back unchanged.
        studio.files.create(folder + "/Songs/R&B <b>1.ptx", "x");
        studio.files.create(folder + "/Songs/note.txt", "x");
        Sheets sheets(studio.files, studio.places, studio.workspace, studio.background,
                      studio.clock);
        QWidget window;
        present(window);
        Scope scope;
        QStringList chosen{"none"};
        const auto open = [](Sheets &sheets, Scope &scope, QStringList &chosen) -> QCoro::Task<> {
            chosen = co_await sheets.open(scope, {.message = "Choose", .extensions = {"ptx"}});
        };
        open(sheets, scope, chosen);
        RowList *files = listOf(*sheet(), "Files");
        // One row is the folder "Songs"; inside it there are two, since files of other kinds are
        // listed too.
        QTRY_COMPARE(files->rows().rowCount(), 1);
        QVERIFY(files->hasFocus());
        press(Qt::Key_Home);
        press(Qt::Key_Down);
        press(Qt::Key_Return); // into the folder
        QTRY_COMPARE(files->rows().rowCount(), 2);
        RowList *places = listOf(*sheet(), "Places");
        // The third place leads back to the list with the one folder.
        places->setCurrentIndex(places->rows().index(2, 0));
        QTRY_COMPARE(files->rows().rowCount(), 1);
        press(Qt::Key_Home);
        press(Qt::Key_Down);
        QVERIFY(click(*sheet(), "Open")); // so does the button
        QTRY_COMPARE(files->rows().rowCount(), 2);
        auto *button = titled<QPushButton>(sheet(), "Open");
        // Home goes to "note.txt", which isn't among the extensions, so neither the button nor
        // Return may take it.
        press(Qt::Key_Home);
        QVERIFY(!button->isEnabled()); // a text isn't a session
        press(Qt::Key_Return);
        QVERIFY(sheet());
        press(Qt::Key_Down);
        QVERIFY(button->isEnabled());
        press(Qt::Key_Return);
        QCOMPARE(chosen, QStringList{folder + "/Songs/R&B <b>1.ptx"});

        std::optional<QString> saved;
        const auto save = [](Sheets &sheets, Scope &scope, QString folder,
                             std::optional<QString> &saved) -> QCoro::Task<> {
            // "note" and "txt" make "note.txt", which exists in Songs, so the first Return leads
            // to a question instead of a result.
            saved = co_await sheets.save(scope, {"Save", "note", folder, "txt"});
        };
        save(sheets, scope, folder + "/Songs", saved);
        QTRY_VERIFY(sheet() && sheet()->isAncestorOf(QApplication::focusWidget()));
        press(Qt::Key_Return);
        QTRY_VERIFY(sheet()->windowTitle().contains("already exists"));
        // Escape refuses only the replacing. The panel is back with its name, and " 2" is added to
        // it: "note 2.txt".
        QTest::keyClick(sheet(), Qt::Key_Escape);
        QCOMPARE(sheet()->windowTitle(), "Save");
        QTest::keyClicks(sheet()->findChild<QLineEdit *>(), " 2");
        press(Qt::Key_Return);
        QTRY_COMPARE(saved, folder + "/Songs/note 2.txt");

        // saved still holds the path from before, so the last check shows that giving up really
        // returns an empty optional.
        save(sheets, scope, folder, saved);
        QTRY_VERIFY(sheet() && sheet()->isAncestorOf(QApplication::focusWidget()));
        QTest::keyClick(sheet(), Qt::Key_Escape);
        QVERIFY(!saved);
    }
};

int main(int argc, char **argv)
{
    return runInStyle<SheetsTest>(argc, argv);
}
#include "SheetsTest.moc"
