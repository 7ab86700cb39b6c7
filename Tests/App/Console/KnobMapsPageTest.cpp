/*
 * Drives the console window, or the editor behind it on its own, with simulated drags, keys, menu
 * choices and dialog answers, then compares what the knob board shows with the knob maps in the
 * document. Room opens the window on a sample session in knob map mode, and its helpers turn a
 * place (layout, page, cell) into a cell of the board to read or drag. A gesture runs from the
 * board through the editor into the document, whose undo list shows whether it counted as a
 * change. Copying and sending take time, so those tests wait before reading a result.
 */
#include "App/Console/ConsoleDesk.h"
#include "KestovanApp/Features/Console/ConsoleWindow.h"
#include "Layout/Hands.h"
#include "Layout/InStyle.h"
#include "Studio/Samples/EuControlSample.h"
#include "Studio/Samples/KnobMapSample.h"

namespace {

struct Room : ConsoleDesk {
    Room()
    {
        editor.document.setMode(S6Editor::Mode::KnobMaps);
        present(window);
        editor.knobMaps.select(map().id());
        turn();
    }
    // Returns a copy, so a test can keep the map from before an edit and compare it later.
    KnobMap map() const { return editor.document.document().surface.knobMaps.first(); }
    // Searches the window's children on every call instead of keeping a pointer; without a board
    // the test run aborts, so callers need no null check.
    KnobBoard &board()
    {
        for (QWidget *widget : window.findChildren<QWidget *>())
            if (auto *board = dynamic_cast<KnobBoard *>(widget)) return *board;
        qFatal("no knobs");
    }
    // Gives -1 for a place the board doesn't show. name() and drag() pass the index on unchecked,
    // so the place's layout must be on the board before they are called.
    int cell(const KnobMap::Place &place)
    {
        for (int i = 0; i < board().count(); ++i)
            if (board().cell(i).place == place) return i;
        return -1;
    }
    QString name(const KnobMap::Place &place)
    {
        const auto &knob = board().cell(cell(place)).knob;
        return knob ? knob->shownName() : "-";
    }
    void drag(const KnobMap::Place &from, QPoint to)
    {
        // The leading colons reach the global drag helper, which the member functions of the same
        // name would otherwise hide.
        KnobBoard &knobs = board();
        ::drag(knobs, knobs.placeOf(cell(from)).center(), knobs, to);
    }
    void drag(const KnobMap::Place &from, const KnobMap::Place &to)
    {
        drag(from, board().placeOf(cell(to)).center());
    }

    // As a member of the derived struct, the window is built after the editor it refers to and
    // destroyed before it.
    ConsoleWindow window{editor};
};

// Page, row and column count from 0 here but from 1 in labels: otherPage, page 1 and cell {2, 3},
// reads as "page 2, row 3, column 4".
const KnobMap::Place first{"Map_4x8", 0, {0, 0}}, second{"Map_4x8", 0, {0, 1}},
    otherPage{"Map_4x8", 1, {2, 3}};

} // namespace

class KnobMapsPageTest : public QObject {
    Q_OBJECT

private Q_SLOTS:
    void dragsKnobs()
    {
        Room room;
        const KnobMap before = room.map();
        const QString one = room.name(first), two = room.name(second);
        room.drag(first, second);
        QCOMPARE(room.name(first), two);
        QCOMPARE(room.name(second), one);
        // Within a page a drag swaps the two knobs; onto another page it copies, so the first
        // place keeps its knob and both show the same name.
        room.drag(first, otherPage);
        QCOMPARE(room.name(first), two);
        QCOMPARE(room.name(otherPage), two);
        const qsizetype steps = room.editor.document.document().undo.size();
        QCOMPARE(steps, 2);
        // A drop outside the board and a drop on the starting place must leave no undo step.
        room.drag(first, QPoint(-50, -50));
        room.drag(first, first);
        QCOMPARE(room.editor.document.document().undo.size(), steps);
        room.editor.document.undo();
        room.editor.document.undo();
        QCOMPARE(room.map(), before);

        // The undos put the original knob back on the first place, so that is the name expected
        // here. The second layout has to be added first, or cell() finds no such place.
        const KnobMap::Place elsewhere{"Map_4x2", 0, {3, 1}};
        choose(room.window, "Add Layout", KnobMap::surfaceName(elsewhere.layout).full);
        room.drag(first, elsewhere);
        QCOMPARE(room.name(elsewhere), one);
    }

    void theSameByKeys()
    {
        Room room;
        const QString one = room.name(first), two = room.name(second);
        room.board().setFocus();
        // Alt with an arrow only proposes the move: Escape drops it and the names stay, while
        // Return carries it out as the same swap a drag makes. Delete then empties the second
        // place, so the current knob has gone along with the move.
        press(Qt::Key_Right, Qt::AltModifier);
        press(Qt::Key_Escape);
        QCOMPARE(room.name(first), one);
        press(Qt::Key_Left);
        press(Qt::Key_Right, Qt::AltModifier);
        press(Qt::Key_Return);
        QCOMPARE(room.name(first), two);
        QCOMPARE(room.name(second), one);
        press(Qt::Key_Delete);
        QCOMPARE(room.name(second), "-");
    }

    void eachPlaceHasANameOfItsOwn()
    {
        Room room;
        const auto label = [&](const KnobMap::Place &place) {
            return room.board().label(room.cell(place));
        };
        QVERIFY2(label(otherPage).startsWith("Knob Module, page 2, row 3, column 4: "),
                 qPrintable(label(otherPage)));
        QStringList places;
        // Cuts each label at the first ": " to leave out the knob's name, since equal knobs may
        // sit in several places. removeDuplicates() returns how many entries it dropped, so 0
        // means that no two places share a name.
        for (int i = 0; i < room.board().count(); ++i)
            places << room.board().label(i).section(": ", 0, 0);
        QCOMPARE(places.removeDuplicates(), 0);
    }

    void mapsOfOthersOnlyShow()
    {
        Room room;
        // look() shows a map as a preview instead of selecting it for editing, so the same drag
        // that swaps knobs elsewhere must leave the document unchanged. Close ends the preview.
        room.editor.knobMaps.look(room.map());
        turn();
        room.drag(first, second);
        QVERIFY(!room.editor.document.changed());
        QVERIFY(click(room.window, "Close") && !room.editor.knobMaps.preview());
    }

    void bringsMapsIn()
    {
        Room room;
        const QString other = "/Users/anna/Music/Other.ptx";
        room.put(other, ConsoleDesk::session(S6Sample::otherSong()));
        // The other session holds an equal map. This one is remembered and then removed, so that
        // finding it last in the session proves it was brought in.
        const KnobMap map = room.map();
        titled<QAbstractButton>(&room.window, "Remove")->click();
        room.dialogs.openAnswers = {{other}};
        choose(room.window, "EuControl on This Mac", "Another Session or Template…");
        room.finishWork();
        present(room.window);
        turn();
        listOf(room.window, "Knob maps to bring in")->setFocus();
        // Space previews the row without adding it.
        press(Qt::Key_Space);
        QCOMPARE(room.editor.knobMaps.preview(), map);
        press(Qt::Key_Return); // Add
        QCOMPARE(room.editor.document.document().surface.knobMaps.last(), map);
        listOf(room.window, "Knob maps in this session")->setFocus();
        press(Qt::Key_End);
        QCOMPARE(room.editor.knobMaps.selectedMap(), map);
    }

    void copiesMapsOut()
    {
        Room room;
        installEuControl(room);
        room.signIn("Anna");
        room.euControl.start();
        room.runUntil([&] { return room.euControl.isRunning(); });
        room.drag(first, second); // else EuControl may have the same
        const KnobMap map = room.map();
        const auto message = [&] { return room.editor.document.notes().message.value_or(""); };

        choose(room.window, "Copy Out", "Add to “Anna”");
        room.finishWork();
        QCOMPARE(message(), "Added the “" + map.name + "” knob map to “Anna”.");
        QCOMPARE(Surfaces::knobMaps(room.profile("Anna")), QList{map});
        choose(room.window, "EuControl on This Mac", "Anna");
        QCOMPARE(room.editor.knobMaps.sourceMaps(), QList{map});
        // The first round removes the map from the profile through the source list, the second
        // adds it again through the session's own list, so the expected profile is empty and then
        // holds the map once.
        for (const auto &[list, entry] : {std::pair{"Knob maps to bring in", "Remove from “Anna”"},
                                          {"Knob maps in this session", "Add to “Anna”"}}) {
            RowList &maps = *listOf(room.window, list);
            chooseAt(*maps.viewport(), maps.visualRect(maps.model()->index(0, 0)).center(), entry);
            room.finishWork();
            turn();
            QCOMPARE(Surfaces::knobMaps(room.profile("Anna")),
                     list == QString("Knob maps in this session") ? QList{map} : QList<KnobMap>());
        }

        choose(room.window, "Copy Out", "Send to EuControl");
        room.runUntil([&] { return message().startsWith("Sent "); });
        QCOMPARE(message(), "Sent 1 knob map to EuControl. Undo Last Load takes it back out.");
        QVERIFY(room.surfaces.euControlKnobMaps().contains(map));
        room.runUntil([&] { return room.euControl.isRunning(); });
        choose(room.window, "Copy Out", "Send to EuControl");
        // The message from the first sending still stands, so this waits for it to change rather
        // than for the expected text; a wrong message then shows up in the comparison.
        room.runUntil([&] { return !message().startsWith("Sent "); });
        QCOMPARE(message(), "EuControl already has this knob map.");
    }

    void asksWhenAnotherMapIsThere()
    {
        ConsoleDesk desk;
        const KnobMap mine = desk.editor.document.document().surface.knobMaps.first();
        const KnobMap richer = *mine.copying(first, {"Map_4x2", 0, {0, 0}});
        // Answers are button positions, used up in order: 2 is Cancel in the first dialog, 0 is
        // Add Missing Layouts in the second, and 0 is Replace in the third, which has two buttons.
        desk.dialogs.answers = {{2}, {0}, {0}};
        desk.await(desk.editor.knobMaps.request(richer));
        QCOMPARE(desk.dialogs.asked.last().buttons,
                 (QStringList{"Add Missing Layouts", "Replace", "Cancel"}));
        QVERIFY(!desk.editor.document.changed());
        desk.await(desk.editor.knobMaps.request(richer));
        QVERIFY(desk.editor.document.notes().message->startsWith("Added Map_4x2 to "));
        desk.await(desk.editor.knobMaps.request(mine)); // lacks a layout: nothing to add
        QCOMPARE(desk.dialogs.asked.last().buttons, (QStringList{"Replace", "Cancel"}));
        QVERIFY(!desk.dialogs.asked.last().message.contains("Add Missing"));
        QCOMPARE(desk.editor.document.document().surface.knobMaps.first(), mine);
    }

    // Changed on two Macs, a map has one id in both forms.
    void tellsTwoFormsOfOneMapApart()
    {
        Room room;
        const auto maps = [&] { return room.editor.document.document().surface.knobMaps; };
        const QList<KnobMap> before = maps();
        S6::Surface both = room.editor.document.document().surface;
        // The added map keeps the id and differs by one swap, so finding a map by id alone could
        // preview, change or remove the wrong one.
        both.knobMaps << *room.map().swapping(first.layout, first.page, first.cell, second.cell);
        room.editor.document.change(both);
        turn();
        listOf(room.window, "Knob maps in this session")->setFocus();
        press(Qt::Key_End);
        QCOMPARE(room.editor.knobMaps.preview(), both.knobMaps.last());
        room.drag(first, otherPage);
        QVERIFY(maps().last() != both.knobMaps.last());
        RowList &list = *listOf(room.window, "Knob maps in this session");
        chooseAt(*list.viewport(), list.visualRect(list.currentIndex()).center(),
                 "Remove from Session");
        QCOMPARE(maps(), before);
    }

    void namesDoubledMaps()
    {
        ConsoleDesk desk;
        const QList<KnobMap> maps = desk.editor.document.document().surface.knobMaps;
        QCOMPARE(doubled(maps), QStringList());
        // Three copies of both maps still give two names: a doubled name is listed once, in the
        // order of the maps.
        QCOMPARE(doubled(maps + maps + maps), (QStringList{maps[0].name, maps[1].name}));
        QCOMPARE(surfaceNames({}), "no layouts");
    }
};

int main(int argc, char **argv)
{
    return runInStyle<KnobMapsPageTest>(argc, argv);
}
#include "KnobMapsPageTest.moc"
