/*
 * Walks through a working day in one long test, with keys alone, and checks what a screen reader
 * would be told. Hands moves by Tab to a widget's accessible name, by arrows inside a list and by
 * Return through a file panel, while ears::take() hands over what has been said. comeTo() has to
 * come before the other steps, since it sets the window that gets the keyboard back. The steps
 * build on each other: the profile unlocked early is edited, loaded and locked again later.
 */
#include "Layout/Ears.h"
#include "Layout/InStyle.h"
#include "StudioPrograms/ProgramDesk.h"

#include <QLineEdit>
#include <QMenu>

// The roads of a day, by somebody who works by keys and by ear.
class KeysTest : public QObject {
    Q_OBJECT

    struct Hands : ProgramDesk {
        // With Tab, to what is called so; where windows change it waits for them.
        bool goTo(const QString &name)
        {
            // The window system gives the keyboard back when a sheet has gone; there is none here.
            if (!QApplication::activeWindow())
                QApplication::setActiveWindow(sheet() ? sheet() : here);
            // Looks before it tabs, so a widget that already has the focus is found at once. Names
            // match by their beginning and the first one reached wins; 80 steps keep a missing
            // name from looping for ever.
            for (int i = 0; i < 80; ++i) {
                QWidget *at = QApplication::focusWidget();
                if (at && at->accessibleName().startsWith(name)) return true;
                ::press(Qt::Key_Tab);
            }
            qWarning("can't reach %s; asked: %s; %s", qPrintable(name),
                     qPrintable(asked.join(", ")), qPrintable(model().messages.sessionStatus()));
            return false;
        }
        bool use(const QString &button)
        {
            if (!goTo(button)) return false;
            ::press(Qt::Key_Space);
            pass();
            return true;
        }
        // With the arrows, in the list that has the keyboard.
        bool choose(const QString &title)
        {
            // Gives null when nothing or something other than a list has the focus, so goTo() has
            // to come first.
            auto *list = dynamic_cast<RowList *>(QApplication::focusWidget());
            if (!list) return false;
            ::press(Qt::Key_Home);
            for (int i = 0; i < 400; ++i) {
                const Cell cell = list->rows().cell(list->currentIndex());
                // Compares the beginning of the cell's first line. The search ends with that row
                // as the current one, ready for the next key.
                if (cell.lines.value(0).text.startsWith(title)) return true;
                ::press(Qt::Key_Down);
            }
            QStringList there;
            for (const Row &row : list->rows().rows())
                there << row.id;
            qWarning("can't choose %s of %s", qPrintable(title), qPrintable(there.join(" ")));
            return false;
        }
        // In a panel that is open, from the folder that it shows.
        bool openFile(const QStringList &path)
        {
            for (const QString &name : path) {
                // Goes back to the list for each name, since every Return changes what the panel
                // shows. Of three names the first two open folders and the last opens the file.
                if (!goTo("Files") || !choose(name)) return false;
                ::press(Qt::Key_Return);
                pass();
            }
            return true;
        }
        void agree() // to all that is asked
        {
            // One answer can bring up the next question; five is the limit. Without a sheet
            // nothing happens, so it can be called just in case.
            for (int i = 0; i < 5 && sheet(); ++i) {
                asked << ProgramDesk::asked();
                QTest::keyClick(sheet(), Qt::Key_Return);
                pass(5s);
            }
        }
        static bool hears(const QString &said)
        {
            // Takes everything said so far, found or not, so a second call can't find the same
            // words. The whole text has to match, not just its beginning.
            const QStringList all = ears::take();
            if (all.contains(said)) return true;
            qWarning("can't hear %s in\n%s", qPrintable(said), qPrintable(all.join('\n')));
            return false;
        }
        bool comeTo(Window which)
        {
            model().showing.open(which); // the menu bar is the Mac's
            pass(5s);
            here = &window(which);
            return QTest::qWaitForWindowActive(here);
        }
        QWidget *here = nullptr;
        QStringList asked;
    };

private Q_SLOTS:
    void aDay()
    {
        Hands desk;
        desk.start();
        AppModel &model = desk.model();
        QVERIFY(desk.comeTo(Window::Main));
        for (const auto &[key, with] :
             {std::pair{Qt::Key_F10, Qt::NoModifier}, {Qt::Key_F8, Qt::ControlModifier}}) {
            ::press(key, with);
            QVERIFY(QApplication::activePopupWidget()); // the menus, the profile's own
            ::press(Qt::Key_Escape);
            // Gives the keyboard back to the main window after the popup has closed.
            QVERIFY(desk.comeTo(Window::Main));
        }

        QVERIFY(desk.goTo("Profiles"));
        QVERIFY(desk.choose("Anna"));
        desk.pass();
        QCOMPARE(model.library.selectedProfile()->profile.name, "Anna");
        QVERIFY(desk.use("Load Key Session…"));
        QVERIFY(desk.openFile({"Pro Tools", "Night Train", "Night Train.ptx"}));
        QVERIFY(desk.hears("Alert: “Anna” can be changed - unlocked with “Night Train”"));
        desk.agree();

        QVERIFY(desk.use("Edit Profile"));
        QVERIFY(desk.goTo("Preferences"));
        QVERIFY(desk.choose("Basics › Edit Window Default Length"));
        ::press(Qt::Key_Down, Qt::AltModifier);
        ::press(Qt::Key_Down);
        ::press(Qt::Key_Return);
        // Typed into whatever the three keys before it have given the focus.
        QTest::keyClicks(QApplication::focusWidget(), "17");
        ::press(Qt::Key_Return);
        QCOMPARE(model.draft.draftChanges().size(), 1);
        // The part that stays the same in what is said of this row, both while it is edited and
        // after it is saved.
        const QString length = "Basics › Edit Window Default Length, now 5 min, ";
        QVERIFY(desk.hears(length + "set to 17, 1–1440 min, When Loading Load"));
        QVERIFY(desk.choose("Basics › Draw Grids in Edit Window"));
        QVERIFY(desk.use("Save Changes (1)"));
        desk.agree();
        QVERIFY(!model.draft.editing());
        QVERIFY(desk.hears("Alert: Saved 1 change to “Anna” - make it the current profile to use "
                           "it"));
        QVERIFY(desk.goTo("Preferences"));
        QVERIFY(desk.choose("Basics › Edit Window Default Length"));
        // Space is pressed twice, so the row ends ticked as it began and is still part of what is
        // loaded below.
        for (const char *now : {"not ticked", "ticked"}) {
            // Empties what was heard before, so that the comparison proves that one key gives
            // exactly one announcement.
            ears::take();
            ::press(Qt::Key_Space);
            const QString row = length + "saved 17 min, When Loading Load: ";
            QCOMPARE(ears::take(), QStringList{row + now});
        }

        const QString prefs = model.prefs.path();
        const QByteArray before = desk.get(prefs);
        // The space at the end belongs to the name sought. Tab order decides if several names
        // begin this way.
        QVERIFY(desk.use("Load "));
        desk.agree();
        desk.pass(10s);
        QVERIFY(desk.get(prefs) != before);
        QVERIFY(desk.hears("Alert: Loaded 3 preferences from “Anna”"));
        QVERIFY(desk.use("Lock “Anna”"));
        QVERIFY(!model.signedIn.now().keySession);

        QVERIFY(desk.comeTo(Window::Plugins));
        QVERIFY(desk.goTo("Show"));
        ears::take();
        ::press(Qt::Key_Right);
        ::press(Qt::Key_Right); // all of them
        QCOMPARE(ears::take(), (QStringList{"Missing, Show", "All, Show"}));
        QString plugin;
        // Runs to the end, so the last AAX plug-in still in use is taken.
        for (const RigPlugin &one : model.rigs.now().thisRig->plugins)
            if (one.kind == RigPlugin::Kind::Aax && !one.unused) plugin = one.name;
        QVERIFY(desk.goTo("Plug-ins"));
        QVERIFY(desk.choose(plugin));
        QVERIFY(desk.use("Move to Unused"));
        desk.agree();
        QCOMPARE(model.rigs.now().undoCount, 1);
        QVERIFY(desk.hears("Alert: Moved 1 plug-in"));
        QVERIFY(desk.goTo("Reference rig None"));
        // Space, Down and Return open the choice, move on by one and take it.
        for (const auto key : {Qt::Key_Space, Qt::Key_Down, Qt::Key_Return})
            ::press(key);
        desk.pass();
        QVERIFY(desk.hears("Reference rig Edit Room"));

        QVERIFY(desk.comeTo(Window::Console));
        QVERIFY(desk.use("Choose a Session or Template…"));
        QVERIFY(desk.openFile({"Pro Tools", "Night Train", "Night Train.ptx"}));
        const S6EditorModel &console = model.console.document;
        QVERIFY(console.session());
        QVERIFY(desk.goTo("Tracks"));
        QVERIFY(desk.choose("Hat"));
        ::press(Qt::Key_Space);
        QVERIFY(desk.hears("Hat, on fader 5: selected"));
        QVERIFY(desk.goTo("Faders"));
        ::press(Qt::Key_End);
        QVERIFY(desk.hears("Fader 48: empty"));
        ::press(Qt::Key_Return);
        QVERIFY(desk.hears("Fader 48: Hat"));
        QVERIFY(console.changed());
        QVERIFY(desk.use("Save to Session"));
        desk.agree();
        desk.pass(5s);
        QVERIFY(!console.changed());
        QVERIFY(desk.hears("Alert: Saved to Night Train. The original is backed up; Revert puts it "
                           "back."));
    }
};

int main(int argc, char **argv)
{
    return runInStyle<KeysTest>(argc, argv);
}
#include "KeysTest.moc"
