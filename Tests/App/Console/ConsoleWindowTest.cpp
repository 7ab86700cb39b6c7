/*
 * Puts a real console window on a desk and works it as a person would, with clicks, keys, drags
 * and menus, then compares the document, the labels on the faders and the files. Room joins the
 * parts: its helpers send input to a widget and let the events run, while document, window and
 * view belong to the same editor. Steps that touch files go on after the input returns, so
 * finishWork, runUntil or await has to come before their result is read. Faders count from 1 in
 * Room's helpers and in labels, but from 0 in the document and the view.
 */
#include "KestovanApp/Features/Console/ConsoleWindow.h"
#include "App/Console/ConsoleDesk.h"
#include "Fixtures/ProToolsStudio.h"
#include "KestovanKit/Surfaces/S6Blank.h"
#include "Layout/Hands.h"
#include "Layout/InStyle.h"

#include <QAccessible>
#include <QLabel>
#include <QLineEdit>
#include <QTabBar>

using namespace S6Editor;

namespace {

// The members are built in the order they stand: the window needs the editor of the base class,
// and view is found by searching the finished window. The constructor's body runs after them, when
// there is something to present.
struct Room : ConsoleDesk {
    explicit Room(const S6Sample::Song &sample = S6Sample::song()) : ConsoleDesk(sample)
    {
        present(window);
        turn();
    }

    // Sends the click to the child widget under the middle of the fader, in that child's own
    // coordinates, because QTest delivers a click to the widget it is given and not to what lies
    // at the point. Fader 12 is index 11 in the view.
    void click(int fader, Qt::KeyboardModifiers modifiers = {})
    {
        const QPoint at = view.placeOf(fader - 1).center();
        QWidget *module = view.childAt(at);
        QTest::mouseClick(module, Qt::LeftButton, modifiers, module->mapFrom(&view, at));
        turn();
    }
    // Looks for the name in the first line of the first cell. Without a match nothing is clicked,
    // and a later check has to notice.
    void clickTrack(const QString &name, Qt::KeyboardModifiers modifiers = {})
    {
        RowList &list = *listOf(window, "Tracks");
        const auto &rows = list.rows().rows();
        for (int row = 0; row < rows.size(); ++row)
            if (rows[row].cells[0].lines[0].text == name)
                QTest::mouseClick(list.viewport(), Qt::LeftButton, modifiers,
                                  list.visualRect(list.model()->index(row, 0)).center());
        turn();
    }
    // A QVERIFY2 in here marks the test as failed but returns from use alone, so the test goes on
    // with its next step. The :: is needed because Room has a click of its own.
    void use(const QString &name) { QVERIFY2(::click(window, name), qPrintable(name)); }
    void segment(const QString &bar, int index)
    {
        for (auto *one : window.findChildren<QTabBar *>())
            if (one->accessibleName() == bar) one->setCurrentIndex(index);
        turn();
    }
    // An item view takes its mouse events at the viewport, and visualRect counts in the viewport's
    // coordinates, so this and rowOf go together.
    QWidget &rowsOf(const QString &list) { return *listOf(window, list)->viewport(); }
    QPoint rowOf(const QString &name, int row)
    {
        RowList &list = *listOf(window, name);
        return list.visualRect(list.model()->index(row, 0)).center();
    }
    void clickRow(const QString &name, int row)
    {
        QTest::mouseClick(&rowsOf(name), Qt::LeftButton, {}, rowOf(name, row));
        turn();
    }
    void chooseOn(const QString &name, int row, const QString &entry)
    {
        chooseAt(rowsOf(name), rowOf(name, row), entry);
    }
    // Goes by the accessible name, and a label counts if it would show along with the window, so
    // texts in hidden panels aren't found.
    bool says(const QString &text)
    {
        return std::ranges::any_of(window.findChildren<QLabel *>(), [&](const QLabel *line) {
            return line->accessibleName() == text && line->isVisibleTo(&window);
        });
    }
    // Gives position and name in the document's order, for the sample "0 Title Layout, 1 Tracking,
    // 2 Mix <A>, 5 Vocals".
    QString layouts() const
    {
        QStringList names;
        for (const S6::Layout &layout : document.document().surface.layouts)
            names << QString::number(layout.pos) + ' ' + layout.name;
        return names.join(", ");
    }
    QString label(int fader) { return view.fader(fader - 1).label; }
    QList<int> landing()
    {
        QList<int> faders;
        for (int i = 0; i < view.count(); ++i)
            if (view.fader(i).strip.landing) faders << i + 1;
        return faders;
    }
    // With letGo false the drag hovers without being dropped, so that landing() can be read first.
    bool drop(const QMimeData &data, int fader, bool letGo = true)
    {
        return dropOn(view, view.placeOf(fader - 1).center(), data, letGo);
    }

    S6EditorModel &document = editor.document;
    ConsoleWindow window{editor};
    // Ends the run if the window has no such child, so the reference is bound to a real widget.
    ConsoleView &view = *[this] {
        for (QWidget *widget : window.findChildren<QWidget *>())
            if (auto *view = dynamic_cast<ConsoleView *>(widget)) return view;
        qFatal("no console");
    }();
};

} // namespace

class ConsoleWindowTest : public QObject {
    Q_OBJECT

private Q_SLOTS:
    // Fixes how far the mouse must go before a drag starts, so that a move of 30 pixels is enough
    // whatever the platform's own setting is.
    void initTestCase() { QApplication::setStartDragDistance(10); }

    void placesPickedTracksWithAClick()
    {
        Room room;
        room.document.selectLayout(2);
        room.clickTrack("Hat");
        room.clickTrack("Tom Lo", Qt::ShiftModifier);
        // Shift picked the rows from "Hat" to "Tom Lo", three tracks. One click puts them on
        // faders 12 to 14, indexes 11 to 13, as a single undo step.
        room.click(12);
        QCOMPARE(room.label(12), "Fader 12: Hat");
        QCOMPARE(room.label(14), "Fader 14: Tom Lo");
        QCOMPARE(room.document.console().selection, (QList{11, 12, 13}));
        QCOMPARE(room.document.document().undo.size(), 1);
        // Nothing is picked any more, so clicks select: 9 to 11 gives the indexes 8, 9 and 10, and
        // Control takes fader 10, index 9, out again.
        room.click(9);
        room.click(11, Qt::ShiftModifier);
        room.click(10, Qt::ControlModifier);
        QCOMPARE(room.document.console().selection, (QList{8, 10}));
        chooseAt(room.view, room.view.placeOf(12).center(), "Clear Fader");
        QCOMPARE(room.label(13), "Fader 13: empty");
        drag(room.rowsOf("Tracks"), room.rowOf("Tracks", 1), room.view,
             room.view.placeOf(12).center());
        QCOMPARE(room.label(13), "Fader 13: Kick In");

        const auto picked = [&] { return room.document.trackList().picked.size(); };
        // Control adds one track where Shift took the range, hence 2 and not 3.
        room.clickTrack("Hat");
        room.clickTrack("Tom Lo", Qt::ControlModifier);
        QCOMPARE(picked(), 2);
        room.use("Cancel");
        QCOMPARE(picked(), 0);
    }

    // The board keeps the keyboard, but not what the keys had picked up.
    void aButtonEndsWhatTheKeysCarry()
    {
        Room room;
        room.document.selectLayout(2);
        room.clickTrack("Hat");
        room.view.setFocus();
        press(Qt::Key_Right);
        // The picked track now goes along with the keys' cursor. If Cancel left it there, the
        // click on fader 12 would place it and make an undo step.
        QVERIFY(!room.landing().isEmpty());
        QTest::mouseClick(titled<QAbstractButton>(&room.window, "Cancel"), Qt::LeftButton);
        QVERIFY(room.view.hasFocus());
        QCOMPARE(room.document.drag(), Drag());
        room.click(12); // selects it, and that is all
        QVERIFY(room.document.document().undo.isEmpty());
    }

    void editingEndsAPreview()
    {
        Room room;
        // The previewed "Mix" has no strips, so a track's name on fader 12 shows that the
        // session's own layout is in view again.
        const auto preview = [&] {
            room.document.preview(PortableLayout{.name = "Mix"});
            turn();
        };
        preview();
        room.clickTrack("Hat");
        room.click(12);
        QCOMPARE(room.label(12), "Fader 12: Hat");
        preview();
        room.use("Clear Fader");
        QCOMPARE(room.label(12), "Fader 12: empty");
        preview();
        room.use("Undo");
        QCOMPARE(room.label(12), "Fader 12: Hat");
    }

    void everythingWithoutAMouse()
    {
        Room room;
        room.document.selectLayout(2);
        RowList &tracks = *listOf(room.window, "Tracks");
        // Home goes to the first row, Down to "Kick In", Space picks it, and Shift with Down takes
        // "Kick Out" as well.
        tracks.setFocus();
        press(Qt::Key_Home);
        press(Qt::Key_Down);
        press(Qt::Key_Space);
        press(Qt::Key_Down, Qt::ShiftModifier);
        QCOMPARE(room.document.trackList().picked,
                 (QStringList{room.guid("Kick In"), room.guid("Kick Out")}));

        room.view.setFocus();
        room.document.clear({}); // where the cursor is then
        // Five steps from fader 1 lead to 6, and the second picked track lands beside it on 7.
        for (int i = 0; i < 5; ++i)
            press(Qt::Key_Right);
        QCOMPARE(room.landing(), (QList{6, 7}));
        press(Qt::Key_Return);
        QCOMPARE(room.label(6), "Fader 6: Kick In");
        QCOMPARE(room.document.console().selection, (QList{5, 6}));

        press(Qt::Key_Down, Qt::AltModifier); // carries both
        // Escape puts down what is being carried; further on, with nothing carried, it lets go of
        // the picked tracks.
        press(Qt::Key_Escape);
        QCOMPARE(room.document.drag(), Drag());
        QCOMPARE(room.label(6), "Fader 6: Kick In");
        room.document.pickTracks({room.guid("Click")});
        press(Qt::Key_Escape);
        QVERIFY(room.document.trackList().picked.isEmpty());
        // Home is fader 1, Right goes to 2, and Shift with Right extends to 3, which makes the
        // indexes 1 and 2.
        press(Qt::Key_Home);
        press(Qt::Key_Right);
        press(Qt::Key_Right, Qt::ShiftModifier);
        QCOMPARE(room.document.console().selection, (QList{1, 2}));
        press(Qt::Key_Delete);
        QCOMPARE(room.label(2), "Fader 2: empty");

        // The sample has two locks, so Return makes a third at the cursor and Delete takes it away
        // again.
        room.document.setMode(Mode::Locks);
        room.document.pickTracks({room.guid("Click")});
        turn();
        press(Qt::Key_Return);
        QCOMPARE(room.document.document().surface.locks.size(), 3);
        press(Qt::Key_Delete);
        QCOMPARE(room.document.document().surface.locks.size(), 2);
    }

    // The button goes with the track, and the keys are then at the search field.
    void undoFollowsAButton()
    {
        Room room;
        room.document.selectLayout(2);
        room.click(1);
        const QString before = room.label(1);
        auto *clear = titled<QAbstractButton>(&room.window, "Clear Fader");
        // QAbstractButton::click doesn't move the focus, so it is set first, as it would be for
        // somebody who uses the keyboard.
        clear->setFocus();
        clear->click();
        turn();
        QCOMPARE(room.label(1), "Fader 1: empty");
        press(Qt::Key_Z, Qt::ControlModifier);
        QCOMPARE(room.label(1), before);
        press(Qt::Key_Z, Qt::ControlModifier | Qt::ShiftModifier);
        QCOMPARE(room.label(1), "Fader 1: empty");
    }

    void movesByDragging()
    {
        Room room;
        QMimeData ours;
        ours.setData(List::dragFormat, {});
        for (const bool insert : {true, false}) {
            room.document.setInsert(insert);
            room.document.clickFader(1);
            room.document.clickFader(2, Click::Range);
            room.document.dragFaders(2);
            // Indexes 1 and 2 are dragged, held by the second. When inserting, fader 48 alone is
            // marked and the selection then starts at index 47; when replacing, 47 and 48 are
            // marked and it starts at index 46.
            QVERIFY(room.drop(ours, 48, false));
            const QList<int> landing = room.landing();
            QCOMPARE(landing, insert ? QList{48} : QList({47, 48}));
            QVERIFY(room.drop(ours, 48));
            QCOMPARE(room.document.console().selection.first(), landing.first() - 1);
            room.document.undo();
        }
    }

    void aDragThatEndsElsewhereIsOver()
    {
        Room room;
        const QPoint from = room.view.placeOf(4).center(), to = from + QPoint(30, 0);
        QTest::mousePress(&room.view, Qt::LeftButton, {}, from);
        // The event says that the left button is held, and its 30 pixels exceed the start distance
        // of 10, so a drag begins. It ends without a drop, and the document must forget it and
        // change nothing.
        QMouseEvent move(QEvent::MouseMove, to, room.view.mapToGlobal(to), Qt::NoButton,
                         Qt::LeftButton, {});
        QCoreApplication::sendEvent(&room.view, &move); // offscreen it ends there
        QTest::mouseRelease(&room.view, Qt::LeftButton, {}, to);
        QCOMPARE(room.document.drag(), Drag());
        QVERIFY(room.document.document().undo.isEmpty());
    }

    void refusesWhatOthersDrag()
    {
        Room room;
        // Three drops are turned down: our format while nothing is being dragged, a foreign text
        // during a drag of ours, and a layout, which doesn't belong on a fader. The surface has to
        // come out equal to this copy.
        const S6::Surface before = room.document.document().surface;
        QMimeData ours, text;
        ours.setData(List::dragFormat, {});
        text.setText("Kick In");
        QVERIFY(!room.drop(ours, 3)); // nothing is dragged here
        room.document.dragFaders(0);
        QVERIFY(!room.drop(text, 3));
        room.document.dragLayout({.name = "Mix"});
        QVERIFY(!room.drop(ours, 3));
        QCOMPARE(room.document.document().surface, before);
    }

    void tellsWhatEachFaderShows()
    {
        ConsoleDesk desk;
        S6EditorModel &document = desk.editor.document;
        // Describes the surface afresh at each call, so a change to the document shows in the next
        // at().
        const auto at = [&](int fader) { return describeFaders(desk.editor)[fader - 1]; };
        ConsoleFader lock = at(23);
        QCOMPARE(lock.label, "Fader 23: Lead Vox, locked");
        QVERIFY(lock.strip.locked && lock.strip.dimmed && !lock.strip.washed);
        QCOMPARE(lock.strip.note, "Covers VOCALS");
        // Banking around moves the layout's tracks off the locked strips, so the lock covers
        // nothing. With locked tracks hidden as well, the fader is empty.
        document.setBankAround(true);
        QCOMPARE(at(23).strip.note, "");
        document.setShowLocked(false);
        QCOMPARE(at(23).label, "Fader 23: empty, locked");
        QCOMPARE(at(23).strip.placeholder, "");
        // Without banking, the layout's "VOCALS" is back on fader 23 and shows there, as the
        // lock's own track is hidden.
        document.setBankAround(false);
        QCOMPARE(at(23).label, "Fader 23: VOCALS, locked");
        QVERIFY(!at(23).strip.dimmed);
        // In this mode the faders show locks and not the layout, so fader 1 is empty.
        document.setMode(Mode::Locks);
        lock = at(23);
        QVERIFY(lock.strip.washed && !lock.strip.dimmed);
        QCOMPARE(at(1).label, "Fader 1: empty");

        // "hat" finds the session's "Hat" in spite of the small letter and gets a colour, but
        // keeps the spelling of the import. "Gone" finds no track, which its note tells.
        document.preview(PortableLayout{.name = "Mix", .strips = {{1, "hat"}, {2, "Gone"}}});
        QCOMPARE(at(1).label, "Fader 1: hat, from the layout being imported");
        QVERIFY(at(1).strip.colour.isValid());
        QCOMPARE(at(2).strip.note, "Not in this session");
    }

    void offersOneCommandForFaders()
    {
        ConsoleDesk desk;
        S6EditorModel &document = desk.editor.document;
        document.selectLayout(2);
        document.clickFader(3);
        document.clickFader(5, Click::Range);
        // An index within the selection, or none, stands for the whole selection; another index
        // stands for that fader alone. Indexes 3 to 5 are selected and the title still says 2,
        // since it counts the faders that hold something.
        QCOMPARE(clearAction(desk.editor, 4).title, "Clear 2 Faders");
        QCOMPARE(clearAction(desk.editor, {}).title, "Clear 2 Faders");
        QCOMPARE(clearAction(desk.editor, 0).title, "Clear Fader");
        const Action nothing = clearAction(desk.editor, 40);
        QVERIFY(nothing.title == "Nothing on this fader" && !nothing.enabled);
        document.setMode(Mode::Locks);
        QCOMPARE(clearAction(desk.editor, 22).title, "Unlock Fader");
        // The selection is the same as before, but there are no locks on it.
        QCOMPARE(clearAction(desk.editor, {}).title, "Nothing on these faders");
    }

    void screenReadersFindTheFaders()
    {
        Room room;
        QAccessibleInterface *faders = QAccessible::queryAccessibleInterface(&room.view);
        QCOMPARE(faders->childCount(), 48);
        QAccessibleInterface *fifth = faders->child(4);
        QCOMPARE(fifth->text(QAccessible::Name), "Fader 5: Hat");
        // Goes the way of a screen reader, and must select the fader as a click does.
        fifth->actionInterface()->doAction(QAccessibleActionInterface::pressAction());
        turn();
        QVERIFY(fifth->state().selected);
        QCOMPARE(faders->indexOfChild(fifth), 4);
        // Both rect() and childAt() use screen coordinates, so the middle of the fader can be
        // handed over as it is.
        QCOMPARE(faders->childAt(fifth->rect().center().x(), fifth->rect().center().y()), fifth);
        room.document.setFaderCount(8);
        turn();
        QCOMPARE(faders->childCount(), 8);
        // The indexes now run from 0 to 7, and one past the end gives null.
        QVERIFY(!faders->child(8));
    }

    void anyNameKeepsTheWindowsShape()
    {
        S6Sample::Song sample = S6Sample::song();
        const QString name = "R&B <img src=x> " + QString(500, 'w');
        // The first 16 characters hold an ampersand and a tag, which Qt can take for a shortcut
        // mark and for rich text; the letter w fills the other 234 of 250. The label has to show
        // them as they are.
        sample.tracks[1].name = sample.layouts[1].name = name.first(250);
        Room room(sample);
        const QSize size = room.window.size();
        QCOMPARE(room.window.width(), size.width());
        // 1180 is the window's smallest width. A label that claimed room for its whole text would
        // push the window beyond it.
        QVERIFY(room.window.minimumSizeHint().width() <= 1180);
        QVERIFY(room.label(1).contains("R&B <img src=x> www"));
    }

    // On a small screen: what else stands in its line gives way.
    void theLayoutsNameShowsWhole()
    {
        Room room;
        room.document.setFaderCount(16); // fewer than the layouts have strips, which is told
        room.window.resize(room.window.minimumSize());
        for (const QString name : {"Title Layout", "1  Tracking"}) {
            // The comparison serves as the index: false is layout 0 and true is layout 1.
            room.document.selectLayout(name.startsWith('1'));
            turn();
            const auto *title = titled<QLabel>(&room.window, name);
            QVERIFY2(title && title->width() >= title->sizeHint().width(), qPrintable(name));
        }
    }

    void theTrackListCanBeWider()
    {
        Room room;
        RowList &tracks = *listOf(room.window, "Tracks");
        room.window.resize(1440, 800);
        turn();
        const int before = tracks.width();
        // Takes hold of whatever widget lies at the list's right edge, 300 pixels down, and pulls
        // it by the given distance. The points are in that widget's own coordinates, and the move
        // event says that the left button is held.
        const auto drag = [&](int by) {
            const QPoint edge(tracks.mapTo(&room.window, QPoint(tracks.width(), 300)));
            QWidget *grip = room.window.childAt(edge);
            const QPoint from = grip->mapFrom(&room.window, edge), to = from + QPoint(by, 0);
            QTest::mousePress(grip, Qt::LeftButton, {}, from);
            QMouseEvent move(QEvent::MouseMove, to, grip->mapToGlobal(to), Qt::NoButton,
                             Qt::LeftButton, {});
            QCoreApplication::sendEvent(grip, &move);
            QTest::mouseRelease(grip, Qt::LeftButton, {}, to);
            turn();
        };
        drag(60);
        QCOMPARE(tracks.width(), before + 60);
        // The list stops at 380 however far it is pulled. In the smallest window it gives way to
        // 250, and 200 is the least it can be pulled to.
        drag(400);
        QCOMPARE(tracks.width(), 380);
        room.window.resize(room.window.minimumSize());
        turn();
        QCOMPARE(room.window.size(), QSize(1180, 760));
        QCOMPARE(tracks.width(), 250);
        QVERIFY(room.window.minimumSizeHint().width() <= 1180); // the toolbar is whole
        drag(-400);
        QCOMPARE(tracks.width(), 200);
    }

    void addsLayoutsToTheProfile()
    {
        Room room;
        room.signIn("Berta");
        room.signIn("Anna");
        turn();
        choose(room.window, "More", "Add All Layouts to “Anna”");
        room.finishWork();
        QVERIFY(room.document.notes().message->startsWith("Added 4 layouts to “Anna”. "));
        room.document.selectLayout(3);
        turn();
        // Who works here changes while the question is up: it named Anna's profile, locked by now.
        room.dialogs.answers = {{1}};
        room.dialogs.meanwhile = [&] { room.signedIn.become("Berta"); };
        // Button 1 keeps both, which would make five layouts of four. The answer must reach
        // neither profile: Anna's is locked by now, and Berta's isn't the one that the question
        // named.
        room.await(room.editor.addToProfile(false));
        QCOMPARE(room.dialogs.asked.last().title, "“Vocals” is already in “Anna”");
        QVERIFY(room.document.notes().problem->contains("“kestovan: Anna”"));
        QCOMPARE(room.profile("Anna").s6Layouts->size(), 4);
        QVERIFY(!room.profile("Berta").s6Layouts);
    }

    void opensASessionThatIsDroppedOnTheFaders()
    {
        Room room;
        const QString other = "/Users/anna/Music/Other.PTXT";
        room.put(other, ConsoleDesk::session(S6Sample::otherSong()));
        // Neither the ending in capitals nor the text file beside it may keep the session from
        // being opened.
        QMimeData files;
        files.setUrls({QUrl::fromLocalFile(other), QUrl::fromLocalFile("/a/Notes.txt")});
        QVERIFY(room.drop(files, 3));
        room.runUntil([&] { return room.document.sessionName() == "Other"; });
        turn();
        QCOMPARE(room.window.windowTitle(), "Other");
        // Sessions that are new to the console begin like it from now on.
        QCOMPARE(S6Blank::titleTemplate(room.mac)->from, "Other");
    }

    // Made while the window was open.
    void offersNewTemplates()
    {
        Room room;
        const QString folder = room.editor.templates.folder();
        for (const QString name : {"One", "Two"}) {
            room.put(folder + u'/' + name + ".ptxt", ConsoleDesk::session(S6Sample::otherSong()));
            // The menu has to offer the new file once five seconds of desk time have gone by.
            room.clock.advance(std::chrono::seconds(5));
            choose(room.window, "Other Session", name);
            room.runUntil([&] { return room.document.sessionName() == name; });
        }
    }
    void tellsTemplatesOfOneNameApart()
    {
        Room room;
        for (const QString category : {"Anna", "Ben"})
            room.put(room.editor.templates.folder() + u'/' + category + "/Mix.ptxt",
                     ConsoleDesk::session(S6Sample::otherSong()));
        room.clock.advance(std::chrono::seconds(5));
        choose(room.window, "Other Session", "Mix - Ben");
        room.runUntil([&] { return room.document.sessionName() == "Mix"; });
        // Either template is called "Mix" once it is open, so the path has to tell which was
        // taken.
        QVERIFY(room.document.session()->path.endsWith("/Ben/Mix.ptxt"));
    }
    // The first of all, made in Pro Tools just after this was opened.
    void offersTemplatesOnceThereAreSome()
    {
        ConsoleDesk desk;
        // A second editor on the same desk, with no session open. Its window is declared after it
        // and is therefore destroyed first.
        ConsoleEditor empty(desk.common, desk.library, desk.surfaces);
        ConsoleWindow window(empty);
        present(window);
        QVERIFY(!titled<QAbstractButton>(&window, "Templates"));
        desk.put(empty.templates.folder() + "/One.ptxt",
                 ConsoleDesk::session(S6Sample::otherSong()));
        desk.application.becameActive.notify(); // the person comes back
        turn();
        choose(window, "Templates", "One");
        desk.runUntil([&] { return empty.document.sessionName() == "One"; });
    }

    void whatWasReadIsntToldAgain()
    {
        Room room;
        const auto &notes = room.document.notes();
        room.document.say("Exported 4 layouts.");
        room.document.tellProblem("Not saved.");
        // Closing the window counts as having read both notes.
        room.window.close();
        QCOMPARE(notes, Notes());

        room.window.show();
        room.document.rename(1, "One");
        // This save begins before the window closes and ends while it is closed. Nobody has read
        // its message, so it must still be there when the window shows again.
        const auto saving = room.editor.saving.save();
        room.window.close();
        room.runUntil([&] { return saving.isReady(); });
        room.window.show();
        turn();
        QVERIFY(notes.message->startsWith("Saved to Night Train."));
    }

    void listsLayouts()
    {
        Room room;
        const QString before = room.layouts();
        room.clickRow("Layouts", 3);
        QCOMPARE(room.document.layout()->name, "Vocals");
        room.document.preview(PortableLayout{.name = "Mix"});
        // Row 3 is the current layout already. The click must end the preview even though the
        // choice doesn't change.
        room.clickRow("Layouts", 3);
        QVERIFY(!room.document.console().preview);
        listOf(room.window, "Layouts")->setFocus();
        press(Qt::Key_Up);
        QCOMPARE(room.document.console().layoutIndex, 2);

        room.use("New Layout");
        // Moving changes the layouts' order while the numbers stay put: "Vocals" goes up to 2 and
        // "Mix <A>" takes 5. Deleting "Tracking" then leaves number 1 free.
        room.chooseOn("Layouts", 3, "Move Up");
        room.chooseOn("Layouts", 1, "Delete Layout");
        QCOMPARE(room.layouts(), "0 Title Layout, 2 Vocals, 5 Mix <A>, 6 Layout 6");
        room.chooseOn("Layouts", 1, "Move Down");
        QCOMPARE(room.layouts(), "0 Title Layout, 2 Mix <A>, 5 Vocals, 6 Layout 6");
        // Nothing has been saved so far, so this drops the changes made here. The Revert at the
        // end comes after a save and has to bring back the file.
        room.use("Revert");
        QCOMPARE(room.layouts(), before);

        room.clickRow("Layouts", 1);
        // In an answer the first value is the button and the third the text that is typed in. With
        // number 9, "Choir" goes behind "Vocals", which has 5.
        room.dialogs.answers = {{0, {}, "Choir"}, {0, {}, "9"}};
        room.chooseOn("Layouts", 2, "Rename…");
        room.chooseOn("Layouts", 2, "Renumber…");
        const QString now = "0 Title Layout, 1 Tracking, 5 Vocals, 9 Choir";
        QCOMPARE(room.layouts(), now);
        room.use("Undo");
        QVERIFY(room.layouts() != now);
        room.use("Redo");
        QCOMPARE(room.layouts(), now);
        QTest::keyClick(&room.view, Qt::Key_S, Qt::ControlModifier);
        room.finishWork();
        QVERIFY(!room.document.changed());
        room.use("Revert");
        room.finishWork();
        QCOMPARE(room.layouts(), before);
    }

    void showsWhatIsChosen()
    {
        Room room;
        const auto tracks = [&] { return listOf(room.window, "Tracks")->rows().rows().size(); };
        QTest::keyClicks(room.window.findChild<QLineEdit *>(), "vox");
        turn();
        QCOMPARE(tracks(), 3);
        room.use("Types");
        room.use("VCA");
        room.use("Show Track Type in List");
        // The menu stays open for several choices, so it is closed by hand. One of the three
        // tracks found is a VCA, which leaves 2.
        QApplication::activePopupWidget()->close();
        QCOMPARE(tracks(), 2);
        QVERIFY(!room.view.fader(0).strip.kind.isEmpty());
        room.use("Types");
        room.use("Show All Types");
        QCOMPARE(tracks(), 3);

        choose(room.window, "Console 48 faders (S6)", "24 faders (S4 / S6)");
        QCOMPARE(room.view.count(), 24);
        room.segment("Onto faders in use", 1);
        QVERIFY(!room.document.console().insert);
        room.click(23);
        // A module has eight strips. Fader 23 is index 22, which is two whole modules and six
        // strips further, so module 3, strip 7.
        QVERIFY(room.says("Module 3, strip 7") && room.says("VOCALS") && room.says("Lead Vox"));
        room.use("Show Locked");
        QCOMPARE(room.label(23), "Fader 23: VOCALS, locked");
        room.use("Bank Around Locked Strips");
        QCOMPARE(room.label(23), "Fader 23: empty, locked");
        // Banking moved "VOCALS" to fader 25, which a console of 24 doesn't have. With 32 it comes
        // into view.
        choose(room.window, "Console 24 faders (S4 / S6)", "32 faders (S6)");
        room.click(25); // where the track went
        QVERIFY(room.label(25) == "Fader 25: VOCALS" && room.says("VOCALS"));
        room.click(23);
        room.segment("Edit", 1);
        QVERIFY(room.says("2 of 32 locked") && room.says("Locked to") && room.says("Lead Vox"));
        room.segment("Edit", 2);
        QVERIFY(room.says("In This Session"));

        room.segment("Edit", 0);
        for (const auto &[list, panel] :
             {std::pair{"Tracks", "tracks"}, {"Layouts", "layouts and selected-fader sidebar"}})
            for (const bool shown : {false, true}) {
                room.use((shown ? "Show the " : "Hide the ") + QString(panel));
                QCOMPARE(room.rowsOf(list).isVisibleTo(&room.window), shown);
            }
        room.use("Hide the tracks");
        // A panel that was hidden is back when the window is presented anew.
        room.window.close();
        present(room.window);
        turn();
        QVERIFY(room.rowsOf("Tracks").isVisibleTo(&room.window));
    }

    void importsFromAProfile()
    {
        Room room;
        room.signIn("Anna");
        room.document.selectLayout(3);
        turn();
        room.dialogs.answers = {{0}, {1}}; // Replace, Keep Both
        // The first round finds no "Vocals" in the profile and asks nothing. The second replaces
        // it, so there is still 1, and the third keeps both, which makes 2.
        for (const int held : {1, 1, 2}) {
            choose(room.window, "More", "Add Layout to “Anna”");
            room.finishWork();
            QCOMPARE(room.profile("Anna").s6Layouts->size(), held);
        }
        room.document.deleteLayout(3);

        choose(room.window, "More", "Import from Session…");
        choose(room.window, "Choose…", "Anna (2)");
        // Row 1 is the one that was kept as "Vocals 2"; row 0 is "Vocals".
        room.clickRow("Layouts to import", 1);
        QCOMPARE(room.label(1), "Fader 1: Lead Vox, from the layout being imported");
        room.use("Import");
        QCOMPARE(room.label(1), "Fader 1: Lead Vox");

        // "Vocals" is let go near the top of the list and still goes to the end as number 4,
        // behind "Vocals 2", which the button had brought in as 3.
        drag(room.rowsOf("Layouts to import"), room.rowOf("Layouts to import", 0),
             room.rowsOf("Layouts"), {20, 20});
        QCOMPARE(room.layouts(), "0 Title Layout, 1 Tracking, 2 Mix <A>, 3 Vocals 2, 4 Vocals");

        room.chooseOn("Layouts to import", 0, "Remove from “Anna”");
        room.finishWork();
        QCOMPARE(room.profile("Anna").s6Layouts->first().name, "Vocals 2");
        // The panel follows the profile: one layout is left after the removal, and adding the
        // current layout makes it two again without choosing the source anew.
        QCOMPARE(room.editor.import.source()->layouts.size(), 1);
        room.await(room.editor.addToProfile(false));
        QCOMPARE(room.editor.import.source()->layouts.size(), 2);
    }

    void tellsCopiesOfAProfileApart()
    {
        Room room;
        const QString drive = "/Volumes/TRAVEL/Profiles";
        room.signIn("Anna");
        room.await(room.editor.addToProfile(true));
        // The same profile in another folder makes a second "Anna". The menu tells it apart by its
        // folder, and the 4 is its number of layouts.
        room.put(drive + "/Anna.kestovan", encode(room.profile("Anna")));
        room.library.addLocation(drive, true);
        readAnew(room, room.library);
        choose(room.window, "More", "Import from Session…");
        choose(room.window, "Choose…", "Anna - “TRAVEL › Profiles” (4)");
        QCOMPARE(room.editor.import.source()->profile, drive + "/Anna.kestovan");
    }

    void bringsLayoutsFromFiles()
    {
        Room room;
        const QString file = "/Users/anna/Mine.json", faders = room.label(1);
        room.put(room.editor.templates.folder() + "/Other.ptxt",
                 ConsoleDesk::session(S6Sample::otherSong()));
        room.clock.advance(std::chrono::seconds(5));
        room.dialogs.saveAnswers = {file};
        choose(room.window, "More", "Export Layouts…");
        room.finishWork();
        QVERIFY(room.files.exists(file));
        room.dialogs.openAnswers = {{file}};
        choose(room.window, "More", "Import from Layouts File…");
        room.finishWork();
        turn();
        QCOMPARE(room.dialogs.opened.last().extensions, QStringList{"json"});
        room.clickRow("Layouts to import", 3);
        QCOMPARE(room.label(1), "Fader 1: Lead Vox, from the layout being imported");
        // A second click on the same row ends the preview, so fader 1 has the label again that it
        // had at the start.
        room.clickRow("Layouts to import", 3);
        QCOMPARE(room.label(1), faders);

        // Changes where layouts are imported from; the session being edited stays the same.
        choose(room.window, "Mine", "Other");
        room.finishWork();
        QCOMPARE(room.editor.import.source()->name, "Other");
        QCOMPARE(room.window.windowTitle(), "Night Train");

        room.dialogs.openAnswers = {{file}, {ConsoleDesk::song}};
        for (const auto &[from, entry, kind] : {std::tuple{"Other", "Layouts File…", "json"},
                                                {"Mine", "Choose a Session or Template…", "ptx"}}) {
            // The menu's button is named after the current source, so the events have to run
            // before it can be found under its new name.
            turn();
            choose(room.window, from, entry);
            room.finishWork();
            QCOMPARE(room.dialogs.opened.last().extensions.first(), kind);
        }
        QCOMPARE(room.editor.import.source()->name, "Night Train");
        turn();
        room.clickRow("Layouts to import", 1);
        room.dialogs.answers = {{0}, {0, {}, "Guest"}}; // its name is taken
        // Searched from the list's own parent, so that a button of this name elsewhere in the
        // window isn't taken.
        QVERIFY(::click(*listOf(room.window, "Layouts to import")->parentWidget(), "Import"));
        QVERIFY(room.layouts().endsWith(" Guest"));
        room.clickRow("Layouts to import", 0);
        room.use("Close");
        room.use("Close");
        QVERIFY(!room.document.console().preview && !room.editor.panels().import);
    }

    void besideProTools()
    {
        Room room;
        const QString playing = "/Users/anna/Music/Other.ptx";
        room.put(playing, ConsoleDesk::session(S6Sample::otherSong()));
        room.put(ProToolsStudio::prefs, PrefsSample().bytes(room.mac));
        room.proTools.install("2024.10.2");
        room.proTools.start(playing);
        room.run.startWatching();
        room.runUntil([&] { return room.run.now().session.has_value(); });

        room.proTools.play();
        room.document.rename(1, "One");
        const SessionSaving &files = room.editor.saving.files;
        // While Pro Tools plays, the save waits instead of writing. Cancel ends the waiting and
        // leaves the change unsaved.
        room.use("Save to Session");
        room.runUntil([&] { return files.isWaiting(); });
        room.use("Cancel");
        QVERIFY(!files.isWaiting() && room.document.changed());
        // Leaves nothing unsaved before another session is opened, as no answer is queued for a
        // question about it.
        room.document.undo();
        room.proTools.stop();

        choose(room.window, "Other Session", "Session Open in Pro Tools (view only)");
        room.finishWork();
        QCOMPARE(room.document.sessionName(), "Other");
        room.document.rename(1, "One");
        // A session opened for viewing isn't saved from here. The problem stays up until OK is
        // pressed.
        room.use("Save to Session");
        room.finishWork();
        QVERIFY(room.document.notes().problem);
        room.use("OK");
        QVERIFY(!room.document.notes().problem);

        ConsoleEditor empty(room.common, room.library, room.surfaces);
        ConsoleWindow window(empty);
        present(window);
        const QString open = "Open “Other” (open in Pro Tools - view only)";
        // Opening hangs for five seconds and is then cancelled. When the call comes back at last,
        // its session must not appear, and a second try has to work as if nothing had been.
        Subscription hangs = room.files.stall(playing);
        QVERIFY(::click(window, open));
        room.pass(std::chrono::seconds(5));
        QVERIFY(empty.underway.now());
        QVERIFY(::click(window, "Cancel"));
        hangs.reset();
        room.finishWork();
        QVERIFY(!empty.document.session());
        QVERIFY(::click(window, open));
        room.finishWork();
        QCOMPARE(empty.document.sessionName(), "Other");
    }

    void repairsFromAChosenSession()
    {
        S6Sample::Song blank = S6Sample::song();
        blank.tables = S6Sample::Tables::Lost;
        Room room(blank);
        const QString copy = "/Volumes/Archive/Earlier.ptx";
        room.put(copy, ConsoleDesk::session(S6Sample::song()));
        // Button 1 leads to the file dialog, which openAnswers serves, and button 0 then agrees to
        // the chosen session. The copy lies in another folder than the session, so it has to be
        // pointed out.
        room.dialogs.answers = {{1}, {0}};
        room.dialogs.openAnswers = {{copy}};
        room.use("Repair…");
        room.runUntil([&] { return room.document.notes().message.has_value(); });
        turn();
        const QString told = *room.document.notes().message;
        QVERIFY2(told.startsWith("Repaired. Earlier") && room.says(told), qPrintable(told));
        QVERIFY(!titled<QAbstractButton>(&room.window, "Repair…"));
    }
};

int main(int argc, char **argv)
{
    // What runInStyle returns becomes the exit status, by which a caller can tell that a test
    // failed.
    return runInStyle<ConsoleWindowTest>(argc, argv);
}
#include "ConsoleWindowTest.moc"
