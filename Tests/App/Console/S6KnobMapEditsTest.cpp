/*
 * Runs knob map edits against an editor and checks the resulting maps, the message shown and the
 * way back through undo. S6KnobMapEdits works on the editor it is given, so the tests read results
 * from editor.document() and editor.notes(). Edits name their map by id or pass a whole map, and
 * cells are given as layout, page and position.
 */
#include "KestovanApp/Model/Console/S6KnobMapEdits.h"
#include "Fixtures/S6Fixture.h"
#include "Fixtures/TestStudio.h"
#include "Studio/Samples/KnobMapSample.h"

class S6KnobMapEditsTest : public QObject {
    Q_OBJECT

private Q_SLOTS:
    void everyEditCanBeUndone()
    {
        TestStudio studio;
        S6EditorModel editor(studio.mac);
        S6KnobMapEdits edits(editor);
        const KnobMap reverb = *KnobMap::parse(KnobMapSample::file(KnobMapSample::reverb()));
        // With no session open, the request still returns true but adds nothing.
        QVERIFY(edits.request(reverb));
        QVERIFY(editor.document().surface.knobMaps.isEmpty()); // without a session

        const auto song = S6Sample::song();
        const QString path = "/Users/anna/Song.ptx";
        studio.put(path, sessionFile(S6Sample::document(song), song.tracks));
        editor.open(S6EditorModel::read(studio.mac, path));
        const auto maps = [&] { return editor.document().surface.knobMaps; };

        QVERIFY(edits.request(reverb));
        QCOMPARE(maps().size(), 3);
        QCOMPARE(maps().last(), reverb);
        QVERIFY(edits.request(reverb));
        // The second request for the same map adds no undo step, only a note.
        QCOMPARE(editor.document().undo.size(), 1);
        QCOMPARE(editor.notes().message,
                 "The session already has this “" + reverb.name + "” knob map.");

        const KnobMap mine = maps().first();
        const QString layout = mine.layouts.first();
        const KnobMap::Knob knob = mine.grid(layout).pages[0].first();
        const KnobMap::Cell here{knob.row, knob.col};
        // Picks another column in the same row, 1 for a knob in column 0 and otherwise 0, so the
        // two cells always differ.
        const KnobMap::Cell there{knob.row, knob.col == 0 ? 1 : 0};
        // True if the change altered the maps, gave a message with this beginning, and one undo()
        // brought the old maps back. maps() returns a copy, so before is not touched by the edit.
        // The message is checked before undo() runs.
        const auto undone = [&](auto change, const QString &message) {
            const auto before = maps();
            change();
            const bool changed = maps() != before && editor.notes().message->startsWith(message);
            if (!changed) qWarning("%s", qPrintable(editor.notes().message.value_or("-")));
            editor.undo();
            return changed && maps() == before;
        };
        QVERIFY(undone([&] { edits.swap(mine.id(), layout, 0, here, there); }, "Swapped two "));
        QVERIFY(undone([&] { edits.clear(mine.id(), {layout, 0, here}); }, "Cleared a knob in “"));
        QVERIFY(undone([&] { edits.remove(mine); }, "Removed the “"));
        for (const QString &other : KnobMap::standardLayouts()) {
            if (mine.layouts.contains(other)) continue;
            QVERIFY(undone([&] { edits.copy(mine.id(), {layout, 0, here}, {other, 0, {0, 0}}); },
                           "Copied “" + knob.shownName() + "” to the " +
                               KnobMap::surfaceName(other).brief + " (a new layout in “"));

            // This is mine plus one knob in a layout it lacks. request() returns false and leaves
            // the maps alone, and replace() or addLayouts() then carries out the choice.
            const KnobMap richer = *mine.copying({layout, 0, here}, {other, 0, {0, 0}});
            QVERIFY(!edits.request(richer)); // the person must choose
            QCOMPARE(maps().first(), mine);
            QVERIFY(undone([&] { edits.replace(richer); }, "Replaced the “"));
            QVERIFY(undone([&] { edits.addLayouts(richer); }, "Added " + other + " to “"));
        }
        edits.addLayouts(mine);
        QVERIFY(editor.notes().message->endsWith("already has every layout this one has."));
    }

    void theLastKnobStays()
    {
        TestStudio studio;
        S6EditorModel editor(studio.mac);
        S6KnobMapEdits edits(editor);
        KnobMap map = *KnobMap::parse(KnobMapSample::file(KnobMapSample::reverb()));
        // Clears the first knob found in any grid and page, and the return ends all three loops.
        const auto clearOne = [&] {
            for (const KnobMap::Grid &grid : map.grids())
                for (int page = 0; page < grid.pages.size(); ++page)
                    if (const auto knobs = grid.pages[page]; !knobs.isEmpty())
                        return edits.clear(map.id(),
                                           {grid.name, page, {knobs[0].row, knobs[0].col}});
        };
        editor.change({{}, {}, {map}});
        // With three knobs the passes see 3, 2 and 1. The last pass tries to clear the only knob
        // left, which is refused, so the count is still 1 afterwards. The map is read again each
        // time because clear() changes the editor's document, not this copy.
        for (int knobs = map.knobs; knobs > 0; --knobs) {
            QCOMPARE(map.knobs, knobs);
            clearOne();
            map = editor.document().surface.knobMaps.first();
        }
        QCOMPARE(map.knobs, 1);
        QVERIFY(editor.notes().message->startsWith("That's the only knob in “"));
    }
};

QTEST_GUILESS_MAIN(S6KnobMapEditsTest)
#include "S6KnobMapEditsTest.moc"
