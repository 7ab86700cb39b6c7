/*
 * Exercises the console editor's model without a window, from opening a session file through
 * edits, undo and saving to reading the file again. Desk puts a sample session into a test
 * environment and opens it. The editor's document holds a surface (layouts, locks and knob maps)
 * and its undo steps. Saving has two halves: the session writes a surface, then saved() gets the
 * reread file together with the surface that was written. Several tests edit between those halves
 * or leave the second one out, to see that no edit is lost and none is reported that the file
 * already has.
 */
#include "KestovanApp/Model/Console/S6EditorModel.h"
#include "Fixtures/S6Fixture.h"
#include "Fixtures/TestStudio.h"
#include "KestovanKit/Sessions/SessionFile.h"

#include <QRandomGenerator>

using namespace S6Editor;

namespace {

const QString song = "/Users/anna/Music/Night Train.ptx";

struct Desk : TestStudio {
    explicit Desk(const S6Sample::Song &sample = S6Sample::song())
    {
        put(song, sessionFile(S6Sample::document(sample), sample.tracks));
        editor.open(S6EditorModel::read(mac, song));
    }

    // Looks a track up by name and takes the first match; an unknown name aborts the run, so a
    // mistyped track can't pass as an empty guid.
    QString guid(const QString &track) const
    {
        for (const S6::Track &one : editor.session()->tracks)
            if (one.name == track) return one.guid;
        qFatal("no track %s", qPrintable(track));
    }
    QStringList guids(const QStringList &tracks) const
    {
        QStringList result;
        for (const QString &track : tracks)
            result << guid(track);
        return result;
    }
    // The names on the first faders, "-" for none.
    QString faders(int count) const
    {
        QStringList names;
        for (int fader = 0; fader < count; ++fader) {
            const auto shown = editor.info(fader).assignment;
            names << (shown ? editor.nameOf(*shown) : "-");
        }
        return names.join(' ');
    }
    QStringList layouts() const
    {
        QStringList names;
        for (const S6::Layout &layout : editor.document().surface.layouts)
            names << QString::number(layout.pos) + ' ' + layout.name;
        return names;
    }
    void save()
    {
        // The surface is copied before writing because saved() needs exactly what went into the
        // file to tell it from edits made meanwhile.
        const S6::Surface written = editor.document().surface;
        editor.session()->write(mac, writer, written);
        editor.saved(S6EditorModel::read(mac, song), written);
    }
    // The session's file without what belongs to the console.
    QList<QByteArray> otherBlocks() const
    {
        const PrefsFile file(SessionFile::decode(get(song)).bytes);
        QList<QByteArray> blocks;
        // Leaves out the first block and the two with console keys, and compares the rest as raw
        // bytes, so that even a change that would read the same is noticed.
        for (const PrefsBlock &block : file.blocks().sliced(1))
            if (block.key() != u"2302#0" && block.key() != u"0002#0")
                blocks << file.bytes().mid(block.position, block.end() - block.position);
        return blocks;
    }

    SafeWriter writer{mac};
    S6EditorModel editor{mac};
};

S6::Surface inOrder(S6::Surface surface)
{
    // New layouts stand at the end of the editor's list whatever their number, while a saved file
    // is read back by number. The sort is stable because several layouts may share a number and
    // must keep their order.
    std::stable_sort(surface.layouts.begin(), surface.layouts.end(),
                     [](const auto &a, const auto &b) { return a.pos < b.pos; });
    return surface;
}

} // namespace

class S6EditorModelTest : public QObject {
    Q_OBJECT

    static void changeAnything(Desk &desk, QRandomGenerator &random)
    {
        S6EditorModel &editor = desk.editor;
        const auto any = [&](qsizetype below) { return int(random.bounded(int(below))); };
        const auto &tracks = editor.session()->tracks;
        const int layout = any(editor.document().surface.layouts.size());
        const int fader = any(editor.console().faderCount);
        switch (any(14)) {
        case 0:
            return editor.newLayout();
        case 1:
            // Draws 0 to 100, so it also tries the numbers 0 and 100, which renumbersAndMoves
            // expects to be refused.
            return editor.renumber(layout, any(101));
        case 2:
            // These are characters with a meaning in markup, so a name that isn't escaped or read
            // back properly shows up in the comparison after saving.
            return editor.rename(layout, "R&B <" + QString::number(any(9)) + ">");
        case 3:
            return editor.deleteLayout(layout);
        case 4:
            return editor.selectLayout(layout);
        case 5:
            // Two draws of three choose Layouts, so most edits go to layouts and some to the
            // locks.
            return editor.setMode(any(3) ? Mode::Layouts : Mode::Locks);
        case 6:
            return editor.setBankAround(any(2));
        case 7:
            return editor.setInsert(any(2));
        case 8:
            return editor.clear({fader, any(editor.console().faderCount)});
        case 9:
            // The target is one of the faders being moved, and both may be the same fader, so
            // overlapping and doubled input is covered too.
            return editor.moveFaders({fader, any(editor.console().faderCount)}, fader);
        case 10:
            return editor.undo();
        case 11:
            return editor.redo();
        default:
            // The second index needs a sample with at least nine tracks; both may pick the same
            // track.
            return editor.placeTracks({tracks[any(tracks.size())].guid, tracks[any(9)].guid},
                                      fader);
        }
    }

private Q_SLOTS:
    void savesWhatItShows()
    {
        // Fixed seeds make the same edits on every run, so a failure can be repeated.
        for (const quint32 seed : {1u, 2u}) {
            QRandomGenerator random(seed);
            Desk desk;
            const auto others = desk.otherBlocks();
            for (int step = 0; step < 150; ++step) {
                changeAnything(desk, random);
                QVERIFY(desk.editor.document().undo.size() <= S6EditorModel::steps);
                // Saves at steps 0, 15, 30 and so on up to 135, ten times per seed; the edits in
                // between pile up into one save.
                if (step % 15) continue;
                const S6::Surface shown = desk.editor.document().surface;
                desk.save();
                QVERIFY(!desk.editor.changed());
                QCOMPARE(S6Session::open(desk.mac, song).original, inOrder(shown));
                QCOMPARE(desk.otherBlocks(), others);
            }
        }
    }

    void undoesEverything()
    {
        QRandomGenerator random(7);
        Desk desk;
        const S6::Surface first = desk.editor.document().surface;
        for (int step = 0; step < 60; ++step)
            changeAnything(desk, random);
        const S6::Surface last = desk.editor.document().surface;
        // Counts the undo steps instead of assuming 60, since choosing a layout, an undo or a
        // refused edit adds none. The 60 edits stay below the limit of 100, so the oldest step is
        // still there to go back to.
        const qsizetype steps = desk.editor.document().undo.size();
        QVERIFY(steps > 10);
        for (qsizetype i = 0; i < steps; ++i)
            desk.editor.undo();
        QCOMPARE(desk.editor.document().surface, first);
        QVERIFY(!desk.editor.changed());
        // Redoes as many steps as were undone and no more: the random edits may have ended with an
        // undo, and one redo further would pass the last surface.
        for (qsizetype i = 0; i < steps; ++i)
            desk.editor.redo();
        QCOMPARE(desk.editor.document().surface, last);
    }

    // A hundred steps back hold one copy of every layout that didn't change.
    void undoSharesWhatIsEqual()
    {
        Desk desk;
        desk.editor.selectLayout(1);
        // Alternates two tracks on one fader so that each step really changes the layout; 150
        // steps overrun the limit and leave 100.
        for (int step = 0; step < 150; ++step)
            desk.editor.placeTracks({desk.guid(step % 2 ? "Hat" : "Room")}, 5);
        const auto &undo = desk.editor.document().undo;
        QCOMPARE(undo.size(), 100);
        const S6::Surface &now = desk.editor.document().surface;
        for (const auto &[earlier, index] : undo) {
            // isSharedWith() compares the storage and not the contents, so an equal but separate
            // copy fails here. The layout at index 2 isn't the edited one.
            QVERIFY(earlier.layouts[2].strips.isSharedWith(now.layouts[2].strips));
            QVERIFY(earlier.locks.isSharedWith(now.locks));
            QVERIFY(earlier.knobMaps.isSharedWith(now.knobMaps));
        }
    }

    // After a save, what Undo brings back refers to the file as it is now.
    void undoAfterSavingRestoresTheFile()
    {
        S6Sample::Song sample = S6Sample::song();
        // A bank other than 0 gives the undo one more value to bring back into the file.
        sample.layouts[2].bank = 2;
        Desk desk(sample);
        const S6Session before = S6Session::open(desk.mac, song);
        desk.editor.renumber(1, 2);
        desk.save();
        QCOMPARE(S6Session::open(desk.mac, song).openLayout, 2);
        desk.editor.undo();
        // The save made the renumbered surface the file's state, so going back behind it counts as
        // a change that has to be saved again.
        QVERIFY(desk.editor.changed());
        desk.save();
        const S6Session after = S6Session::open(desk.mac, song);
        QCOMPARE(after.openLayout, before.openLayout);
        // Compares the whole document byte by byte, which also catches leftovers of the
        // renumbering that reading would pass over.
        QCOMPARE(after.document.bytes(), before.document.bytes());
    }

    void keepsItsPlaceWhenSaved()
    {
        S6Sample::Song sample = S6Sample::song();
        // Puts Vocals, number 5, at index 1, ahead of numbers 1 and 2. In number order it belongs
        // at index 3, so an editor that kept the index through the save would end up at another
        // layout.
        sample.layouts.move(3, 1);
        Desk desk(sample);
        desk.editor.selectLayout(1);
        QCOMPARE(desk.editor.layout()->name, "Vocals");
        desk.editor.placeTracks({desk.guid("Hall")}, 7);
        desk.editor.setMode(Mode::KnobMaps);
        desk.save();
        QCOMPARE(desk.editor.layout()->name, "Vocals");
        QCOMPARE(desk.editor.console().mode, Mode::KnobMaps);
        QCOMPARE(desk.editor.console().selection, QList{7});
    }

    // The file keeps their order when no layout has changed.
    void keepsItsPlaceWhenOthersAreSaved()
    {
        S6Sample::Song sample = S6Sample::song();
        sample.layouts.move(3, 1);
        Desk desk(sample);
        desk.editor.selectLayout(1);
        desk.editor.setMode(Mode::Locks);
        // In Locks mode the drop goes to the locks, so Vocals stays at index 1 in the file too,
        // and sorting the selection's index by number would be wrong here.
        desk.editor.placeTracks({desk.guid("Hall")}, 7);
        desk.save();
        QCOMPARE(desk.editor.layout()->name, "Vocals");
    }

    // Also where number and name occur twice.
    void keepsTheLayoutWhenSaved()
    {
        S6Sample::Song sample = S6Sample::song();
        // The three differ in their strips alone, and number 2 is taken by Mix <A> as well, so the
        // contents have to tell which one was selected.
        sample.layouts << S6Sample::Layout{"Mix", 2, {{0, 1}}}
                       << S6Sample::Layout{"Mix", 2, {{0, 2}}}
                       << S6Sample::Layout{"Mix", 2, {{0, 3}}};
        Desk desk(sample);
        for (const int index : {5, 4, 6}) {
            desk.editor.selectLayout(index);
            // Uses the index as the fader too, so the three edited layouts stay different from
            // each other.
            desk.editor.placeTracks({desk.guid("Hall")}, index);
            const auto edited = desk.editor.layout();
            desk.save();
            QCOMPARE(desk.editor.layout(), edited);
        }
    }

    void staysAtTheLayoutThatIsEdited()
    {
        using Edit = std::function<void(Desk &)>;
        // An Edit is one step of a case, run on a fresh desk. The member function save fits as
        // well, since std::function calls it on the desk it is given.
        const Edit undo = [](Desk &desk) { desk.editor.undo(); },
                   redo = [](Desk &desk) { desk.editor.redo(); },
                   add = [](Desk &desk) { desk.editor.newLayout(); },
                   moveUp = [](Desk &desk) { desk.editor.renumber(2, 1); },
                   empty = [](Desk &desk) { desk.editor.clear({0}); },
                   revert = [](Desk &desk) { desk.editor.revertInMemory(); }, save = &Desk::save;
        // The index is captured by value because the returned step runs after this call has ended.
        const auto remove = [](int index) {
            return Edit([index](Desk &desk) { desk.editor.deleteLayout(index); });
        };
        const auto choose = [](int index) {
            return Edit([index](Desk &desk) { desk.editor.selectLayout(index); });
        };
        // Each case starts at the layout "edited" and lists the selected index after every step.
        // With another chosen since: deleting 1 moves the selection from 2 to 1, choosing 2 picks
        // what was at 3, undo brings the deleted one back and makes it 3, and redo makes it 2
        // again. When the selected layout itself goes, its index stays, or drops by one at the end
        // of the list.
        const struct {
            const char *what;
            int edited;
            QList<Edit> steps;
            QList<int> places; // after each
        } cases[] = {
            {"one above is deleted", 2, {remove(1), undo, redo}, {1, 2, 1}},
            {"one below is deleted", 2, {remove(3), undo, redo}, {2, 2, 2}},
            {"it is deleted", 2, {remove(2), undo, redo}, {2, 2, 2}},
            {"the last is deleted", 6, {remove(6), undo, redo}, {5, 6, 5}},
            {"another is chosen since", 2, {remove(1), choose(2), undo, redo}, {1, 2, 3, 2}},
            {"others change places", 3, {moveUp, choose(3), undo, redo}, {1, 3, 3, 3}},
            {"it moves", 2, {moveUp, undo, redo}, {1, 2, 1}},
            {"a new one goes and comes", 2, {add, undo, redo}, {7, 2, 7}},
            {"all goes back", 5, {remove(1), revert, undo}, {4, 5, 4}},
            {"one of equal ones is deleted", 5, {remove(4)}, {4}},
            {"one of equal ones is emptied", 5, {empty, undo, redo}, {5, 5, 5}},
            {"all is saved meanwhile", 2, {moveUp, remove(0), save, undo, undo}, {1, 0, 0, 1, 2}},
        };
        S6Sample::Song sample = S6Sample::song();
        // i / 2 gives 0, 0, 1: the layouts at index 4 and 5 are equal in everything and the one at
        // 6 differs, so the cases about equal ones can't be solved by comparing contents.
        for (int i = 0; i < 3; ++i)
            sample.layouts << S6Sample::Layout{"Mix", 6, {{0, i / 2}}};
        for (const auto &one : cases) {
            Desk desk(sample);
            desk.editor.selectLayout(one.edited);
            QList<int> places;
            for (const Edit &step : one.steps) {
                step(desk);
                places << desk.editor.console().layoutIndex;
            }
            QVERIFY2(places == one.places, one.what);
        }
    }

    void editsMadeWhileSavingStay()
    {
        Desk desk;
        desk.editor.rename(1, "One");
        const S6::Surface written = desk.editor.document().surface;
        desk.editor.session()->write(desk.mac, desk.writer, written);
        // Falls between writing and saved(), as an edit during a slow save would. The file has
        // "One", so "Two" must stay and count as unsaved.
        desk.editor.rename(1, "Two");
        desk.editor.saved(S6EditorModel::read(desk.mac, song), written);
        QVERIFY(desk.editor.changed());
        QCOMPARE(desk.editor.layout()->name, "Two");
    }

    void readingAgainLosesNothing()
    {
        Desk desk;
        desk.editor.rename(1, "Mine");
        // Opening the same session again shows the file's state, but the unsaved edit becomes an
        // undo step, from where it can be restored and saved.
        desk.editor.open(S6EditorModel::read(desk.mac, song));
        QCOMPARE(desk.editor.layout()->name, "Tracking");
        QVERIFY(!desk.editor.changed());
        desk.editor.undo();
        QCOMPARE(desk.editor.layout()->name, "Mine");
        desk.save();
        QCOMPARE(S6Session::open(desk.mac, song).original.layouts[1].name, "Mine");
    }

    void readingAgainOffersNothingThatIsInTheFile()
    {
        Desk desk;
        desk.editor.newLayout();
        // Writes without calling saved(), so the editor still takes the layout for unsaved.
        // Reading then finds it in the file, and there is nothing to offer for undo or to report.
        desk.editor.session()->write(desk.mac, desk.writer, desk.editor.document().surface);
        desk.editor.open(S6EditorModel::read(desk.mac, song));
        QVERIFY(desk.editor.document().undo.isEmpty());
        QVERIFY(!desk.editor.notes().message);
    }

    void aFileThatCantBeReadLeavesNothingBehind()
    {
        Desk desk;
        desk.editor.rename(1, "Mine");
        desk.editor.pickTracks({desk.guid("Hat")});
        desk.editor.cannotOpen("/a/Broken.ptx", "It is damaged.");
        QVERIFY(!desk.editor.session() && !desk.editor.changed());
        QVERIFY(desk.editor.trackList().picked.isEmpty());
        // The first note, the message, is empty and the second is the problem, which gives the
        // file's name without its folder.
        QCOMPARE(desk.editor.notes(), (Notes{{}, "Couldn't read Broken.ptx: It is damaged."}));
    }

    void placesTracks()
    {
        Desk desk;
        desk.editor.selectLayout(3);
        desk.editor.setFaderCount(4);
        QCOMPARE(desk.faders(4), "Lead Vox Lead Dbl BV 1 BV 2");
        // Faders count from 0 here and from 1 in messages. Picture is left out without leaving a
        // gap, so Hat and Room take faders 2 and 3, and BV 1 and BV 2 no longer fit on four.
        desk.editor.placeTracks(desk.guids({"Hat", "Picture", "Room"}), 2);
        QCOMPARE(desk.faders(4), "Lead Vox Lead Dbl Hat Room");
        QCOMPARE(desk.editor.notes().message, "Pushed past fader 4 and taken off: BV 1, BV 2 · "
                                              "Not placed (folder tracks): Picture");
        QCOMPARE(desk.editor.console().selection, (QList{2, 3}));
        // With nothing placeable in the drop, the note is a problem instead of a message.
        desk.editor.placeTracks({desk.guid("Picture")}, 0);
        QVERIFY(desk.editor.notes().problem->startsWith("Folder tracks can't be placed yet"));
        // Shows what lies beyond the fourth fader: BV 3 follows Room, so BV 1 and BV 2 have left
        // the layout instead of moving further on.
        desk.editor.setFaderCount(48);
        QCOMPARE(desk.faders(10),
                 "Lead Vox Lead Dbl Hat Room BV 3 Café Choir Vox Comp Plate Slap Hall");
    }

    void saysWhatNoFaderShows()
    {
        Desk desk;
        desk.editor.selectLayout(3);
        desk.editor.setFaderCount(24); // the last two are locked
        // Banking around the locks spreads the strips over the 22 unlocked faders, which hold
        // strips 0 to 21. Hat becomes strip 22 and has no fader.
        desk.editor.setBankAround(true);
        desk.editor.placeTracks({desk.guid("Hat")}, 23);
        QCOMPARE(desk.editor.notes().message,
                 "In the layout, but past the last unlocked fader: Hat");
        QCOMPARE(desk.editor.whereTracksAre()[desk.guid("Hat")], "off");
        QCOMPARE(desk.editor.offSurface(), 1);
        QVERIFY(!desk.editor.info(23).covers);
        // Without banking around, strip 22 lies at fader 22 underneath a lock: "23*" counts from 1
        // and marks it as covered.
        desk.editor.setBankAround(false);
        QCOMPARE(desk.editor.whereTracksAre()[desk.guid("Hat")], "23*");
        QCOMPARE(desk.editor.info(22).covers, S6::Assignment::track(desk.guid("Hat")));
    }

    // A bank further on than a strip's place leaves the strip before the first fader.
    void stripsBeforeTheFirstFader()
    {
        S6Sample::Song sample = S6Sample::song();
        // With bank 2 the first fader shows the third strip, here Snare Top; the two strips before
        // it are the two counted as off the surface.
        sample.layouts[1].bank = 2;
        Desk desk(sample);
        for (const bool around : {false, true}) {
            desk.editor.setBankAround(around);
            QCOMPARE(desk.editor.whereTracksAre()[desk.guid("Kick In")], "off");
            QCOMPARE(desk.editor.whereTracksAre()[desk.guid("Snare Top")], "1");
        }
        QCOMPARE(desk.editor.offSurface(), 2);
    }

    void whatADropFillsIsSelectedAfterwards()
    {
        Desk desk;
        desk.editor.setFaderCount(24);
        // The three bits of variant stand for insert, bank around and locks, which makes all eight
        // combinations. The desk is kept throughout, so later drops meet faders that earlier ones
        // have rearranged.
        for (int variant = 0; variant < 8; ++variant) {
            desk.editor.setInsert(variant & 1);
            desk.editor.setBankAround(variant & 2);
            desk.editor.setMode(variant & 4 ? Mode::Locks : Mode::Layouts);
            for (const int fader : {0, 5, 20}) {
                desk.editor.clickFader(2);
                desk.editor.clickFader(3, Click::Range);
                desk.editor.dragFaders(3);
                desk.editor.dragOver(fader);
                // Read before the drop, which clears the drag. What the editor announces while
                // dragging must be what it selects afterwards.
                const QList<int> landing = desk.editor.landing();
                desk.editor.drop(fader);
                QCOMPARE(desk.editor.console().selection, landing);
                QCOMPARE(desk.editor.drag(), Drag());
            }
        }
    }

    void selectsFaders()
    {
        Desk desk;
        desk.editor.clickFader(6);
        desk.editor.clickFader(4, Click::Range);
        QCOMPARE(desk.editor.console().selection, (QList{4, 5, 6}));
        // An Add click on a selected fader takes it out again. target() then gives the whole
        // selection for a fader inside it, and just the fader itself for one outside.
        desk.editor.clickFader(5, Click::Add);
        QCOMPARE(desk.editor.target(4), (QList{4, 6}));
        QCOMPARE(desk.editor.target(5), QList{5});
        desk.editor.clickFader(3);
        // The last selected fader stays selected, so an Add click can't empty the selection.
        desk.editor.clickFader(3, Click::Add);
        QCOMPARE(desk.editor.console().selection, QList{3});
        // Fader 30 no longer exists on 16 faders and has to leave the selection.
        desk.editor.clickFader(30, Click::Add);
        desk.editor.setFaderCount(16);
        QCOMPARE(desk.editor.console().selection, QList{3});
    }

    void picksTracks()
    {
        Desk desk;
        // The order in which the list shows the tracks; ranges follow it, and the picks come out
        // in it even when the range is drawn upwards.
        const QStringList seen = desk.guids({"Kick In", "Hat", "Room", "Plate"});
        desk.editor.clickTrack(seen[2], seen);
        desk.editor.clickTrack(seen[0], seen, Click::Range);
        QCOMPARE(desk.editor.trackList().picked, seen.first(3));
        desk.editor.clickTrack(seen[1], seen, Click::Add);
        QCOMPARE(desk.editor.trackList().picked, (QStringList{seen[0], seen[2]}));
        desk.editor.clickTrack(seen[3], {seen[3]}, Click::Range); // its anchor is hidden
        QCOMPARE(desk.editor.trackList().picked, QStringList{seen[3]});
        // A plain click on the one picked track lets go of it, unlike with faders.
        desk.editor.clickTrack(seen[3], seen);
        QVERIFY(desk.editor.trackList().picked.isEmpty());

        // The surrounding white space and the capitals must not matter to the search.
        desk.editor.setQuery("\tKICK ");
        QCOMPARE(desk.editor.visibleTracks().size(), 2);
        desk.editor.setQuery("");
        desk.editor.setKinds({Filter::Other, Filter::Folder});
        QCOMPARE(desk.editor.visibleTracks().size(), 4);
    }

    void renumbersAndMoves()
    {
        Desk desk;
        // Number 5 is taken by Vocals, so the two swap numbers. The list is put in order again,
        // which brings Tracking from index 1 to 3, and the selection follows.
        desk.editor.renumber(1, 5);
        QCOMPARE(desk.layouts(),
                 (QStringList{"0 Title Layout", "1 Vocals", "2 Mix <A>", "5 Tracking"}));
        QCOMPARE(desk.editor.console().layoutIndex, 3);
        QCOMPARE(desk.editor.notes().message,
                 "Tracking is now layout 5, Vocals layout 1. Undo puts them back.");
        QCOMPARE(desk.editor.neighbour(3, 1), std::nullopt);
        QCOMPARE(desk.editor.neighbour(3, -1), 2);
        // Layout 0 has no neighbour to change places with although others follow it: it keeps its
        // number, which is why renumber(0, 3) is refused below.
        QCOMPARE(desk.editor.neighbour(0, 1), std::nullopt);
        const S6::Surface before = desk.editor.document().surface;
        // Refused are 0, which belongs to the title layout, numbers outside 1 to 99, and 5, which
        // the layout already has.
        for (const int refused : {0, -1, 100, 5})
            desk.editor.renumber(3, refused);
        desk.editor.renumber(0, 3);
        QCOMPARE(desk.editor.document().surface, before);
    }

    void numbersNewLayoutsAsTheConsoleCan()
    {
        Desk desk;
        desk.editor.newLayout();
        QCOMPARE(desk.layouts().last(), "6 Layout 6");
        // With 99 in use there is no higher number left, so the next new layout gets the lowest
        // free one: 0, 1, 2, 5 and 99 are taken, which gives 3.
        desk.editor.renumber(4, 99);
        desk.editor.newLayout();
        QCOMPARE(desk.layouts().last(), "3 Layout 3");
        // Goes on until the editor reports a problem, which must happen when all numbers from 0 to
        // 99 are used.
        while (!desk.editor.notes().problem)
            desk.editor.newLayout();
        QCOMPARE(desk.layouts().size(), 100);
        desk.save();
    }

    void reverts()
    {
        Desk desk;
        desk.editor.rename(2, "Mine");
        // Reverting is an undo step of its own, so the dropped edit can be brought back.
        desk.editor.revertInMemory();
        QVERIFY(!desk.editor.changed());
        desk.editor.undo();
        QVERIFY(desk.editor.changed());
    }

    void remembersHowTheConsoleIs()
    {
        Desk desk;
        desk.editor.setFaderCount(16);
        desk.editor.setBankAround(true);
        desk.editor.setShowLocked(false);
        // A second model on the same environment opens no session, so these values can come from
        // the stored settings alone.
        const S6EditorModel again(desk.mac);
        QCOMPARE(again.console().faderCount, 16);
        QVERIFY(again.console().bankAround && !again.console().showLocked);
        // Too low for a 32-bit int: cut off, it would turn into 1294967296 faders. The stored
        // value has to be limited before it is narrowed, which gives 0.
        desk.defaults.set("s6Faders", qint64(-3000000000));
        QCOMPARE(S6EditorModel(desk.mac).console().faderCount, 0);
    }
};

QTEST_GUILESS_MAIN(S6EditorModelTest)
#include "S6EditorModelTest.moc"
