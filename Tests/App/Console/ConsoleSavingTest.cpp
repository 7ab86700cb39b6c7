/*
 * Saves, reverts and repairs a session through the console editor and compares what then lies on
 * the desk's disk with what the editor tells. A typical test changes the open document, lets
 * somebody else write, move or remove the file through desk.put or desk.files, and then saves,
 * opens again or reverts. Two memories decide the outcome: the file as the editor last knew it,
 * which a save is checked against, and the backup, which a revert puts back. The work is
 * asynchronous, so a task is either awaited at once or kept in a variable while something else
 * happens.
 */
#include "App/Console/ConsoleDesk.h"
#include "KestovanKit/Sessions/SessionFile.h"

using std::chrono::minutes;

namespace {

struct Desk : ConsoleDesk {
    using ConsoleDesk::ConsoleDesk;

    // Waits until the save is over, whether it went well or not; the outcome is then read through
    // told() or document.changed(). Tests that need something to happen during a save call
    // editor.saving.save() themselves and keep the task.
    void save()
    {
        clock.advance(minutes(1)); // backups are named after the minute
        await(editor.saving.save());
    }
    // A problem wins over a message, and with neither there is an empty string. A leftover problem
    // would hide a later success, so a check for "Saved to" also shows that the old problem is
    // gone.
    QString told() const
    {
        const S6Editor::Notes notes = editor.document.notes();
        return notes.problem.value_or(notes.message.value_or(QString()));
    }
    void rename(const QString &name) { editor.document.rename(1, name); }
};

} // namespace

class ConsoleSavingTest : public QObject {
    Q_OBJECT

private Q_SLOTS:
    // Two saves go by, and the revert must still lead back to the bytes from before the first: the
    // second save may not replace the backup with a file that already holds "One".
    void revertsToTheFirstSave()
    {
        Desk desk;
        const QByteArray before = desk.get(Desk::song);
        desk.rename("One");
        desk.save();
        QCOMPARE(desk.told(),
                 "Saved to Night Train. The original is backed up; Revert puts it back.");
        QCOMPARE(S6Session::open(desk.mac, Desk::song).original.layouts[1].name, "One");
        desk.rename("Two");
        desk.save();
        desk.rename("Three");
        // No answer is queued, so the question changes nothing and the unsaved "Three" stays.
        // Button 1 agrees further down.
        desk.await(desk.editor.saving.revert()); // asks
        QCOMPARE(desk.editor.document.layout()->name, "Three");
        desk.dialogs.answers = {{1}};
        desk.await(desk.editor.saving.revert());
        QCOMPARE(desk.get(Desk::song), before);
        QCOMPARE(desk.told(), "Reverted Night Train to the file as it was.");
        QVERIFY(!desk.editor.saving.files.backup());
        QVERIFY(desk.editor.document.document().undo.isEmpty());
        QCOMPARE(desk.editor.document.layout()->name, "Tracking");
    }

    // The file is overwritten without being opened again here. A save that wrote regardless would
    // wipe out "Theirs", so it has to refuse, leave the disk alone and keep the change here as
    // unsaved.
    void refusesWhatOthersChanged()
    {
        Desk desk;
        desk.rename("One");
        S6Sample::Song theirs = S6Sample::song();
        theirs.layouts[3].name = "Theirs";
        desk.put(Desk::song, Desk::session(theirs));
        desk.save();
        QVERIFY(desk.told().startsWith("Not saved: Night Train.ptx changed on disk"));
        QVERIFY(desk.editor.document.changed());
        QCOMPARE(desk.get(Desk::song), Desk::session(theirs));
    }

    // "Undo" after opening again brings back what was changed here, and takes back nobody's work.
    void worksTogetherWithOthers()
    {
        Desk desk;
        S6EditorModel &document = desk.editor.document;
        desk.rename("One");
        // The new layout becomes the current one, so document.layout()->pos below is its position.
        // Their "New" is given the same one to make the two collide.
        document.newLayout();
        S6Sample::Song theirs = S6Sample::song();
        theirs.layouts[3].name = "Theirs";
        theirs.layouts << S6Sample::Layout{"New", document.layout()->pos, {{0, 1}}};
        theirs.locked = {{5, 3}};
        theirs.tracks[2].guid = QByteArray(8, 'x'); // deleted, and made anew
        desk.put(Desk::song, Desk::session(theirs));
        desk.await(desk.editor.open(Desk::song));
        document.undo();
        desk.save();
        QVERIFY2(desk.told().startsWith("Saved to Night Train."), qPrintable(desk.told()));
        const S6::Surface now = S6Session::open(desk.mac, Desk::song).original;
        QStringList names;
        for (const S6::Layout &layout : now.layouts)
            names << layout.name;
        QCOMPARE(names,
                 QStringList({"Title Layout", "One", "Mix <A>", "Theirs", "New", "Layout 6"}));
        // Both new layouts claimed one position. Theirs keeps it and ours moves one up, while ours
        // is still called "Layout 6".
        QCOMPARE(now.layouts[5].pos, now.layouts[4].pos + 1);
        // The locks weren't touched here, so theirs stand.
        QCOMPARE(now.locks.keys(), QList{5});
    }

    // The console has it under another number each time that more tracks come before it.
    void worksTogetherAlsoWhereATrackWasDeleted()
    {
        S6Sample::Song song = S6Sample::song();
        // Makes the document from the whole track list but leaves entry 24, "Lead Vox", out of the
        // file's own list, so layouts refer to a track that the session no longer has. It reads
        // song by reference: the second call takes in what was changed in between.
        const auto withoutLeadVox = [&] {
            QList<S6Sample::Track> left = song.tracks;
            left.removeAt(24);
            return sessionFile(S6Sample::document(song), left);
        };
        Desk desk;
        S6EditorModel &document = desk.editor.document;
        desk.put(Desk::song, withoutLeadVox());
        desk.await(desk.editor.open(Desk::song));
        document.selectLayout(3);
        document.moveFaders({1}, 20);
        document.deleteLayout(2); // held it, too
        song.layouts[0].tracks.insert(30, 40);
        song.tracks[26].guid = QByteArray(8, 'x'); // deleted, and made anew
        desk.put(Desk::song, withoutLeadVox());
        desk.await(desk.editor.open(Desk::song));
        document.undo();
        desk.save();
        QVERIFY2(desk.told().startsWith("Saved to Night Train."), qPrintable(desk.told()));
        const S6Session now = S6Session::open(desk.mac, Desk::song);
        // Four layouts less the deleted "Mix <A>", so "Vocals" is now at index 2. Its strips are
        // compared by name, since the numbers behind them differ between the two files.
        QCOMPARE(now.original.layouts.size(), 3);
        QCOMPARE(now.nameOf(now.original.layouts[2].strips[0]), "Lead Vox");
        QCOMPARE(now.nameOf(now.original.layouts[2].strips[2]), "BV 1");
        QCOMPARE(now.nameOf(now.original.layouts[2].strips[20]), "Lead Dbl");
    }

    // One of its tracks was deleted, one made anew, and no other fader shows them.
    void aLayoutThatWasDeletedAndSavedComesBackWhole()
    {
        S6Sample::Song song = S6Sample::song();
        song.layouts = {{"Title Layout", 0, {{0, 1}}}, {"Vocals", 1, {{0, 24}, {1, 25}}}};
        song.locked = {};
        // Made before the track is removed, so the document still refers to it.
        const QByteArray document = S6Sample::document(song);
        song.tracks.removeAt(24);
        Desk desk;
        desk.put(Desk::song, sessionFile(document, song.tracks));
        desk.await(desk.editor.open(Desk::song));
        desk.editor.document.deleteLayout(1);
        desk.save();
        desk.editor.document.undo();
        // After removeAt(24) this entry is the former 25, "Lead Dbl".
        song.tracks[24].guid = QByteArray(8, 'x');
        const S6Session saved = S6Session::open(desk.mac, Desk::song);
        // Keeps the document as it was saved, without "Vocals", and changes the track list around
        // it. What the last undo brings back isn't in this file and has to come from what the
        // editor kept.
        desk.put(Desk::song, sessionFile(saved.document.bytes(), song.tracks));
        desk.await(desk.editor.open(Desk::song));
        desk.editor.document.undo();
        desk.save();
        const S6Session now = S6Session::open(desk.mac, Desk::song);
        QCOMPARE(now.original.layouts.size(), 2);
        QCOMPARE(now.nameOf(now.original.layouts[1].strips[0]), "Lead Vox");
        QCOMPARE(now.nameOf(now.original.layouts[1].strips[1]), "Lead Dbl");
    }

    void saysThatTheFileIsGone()
    {
        Desk desk;
        desk.rename("One");
        desk.files.move(Desk::song, "/Users/anna/Music/Final.ptx");
        desk.save();
        QCOMPARE(desk.told(), "Not saved: “" + Desk::song + "” isn't there any more.");
        desk.files.move("/Users/anna/Music/Final.ptx", Desk::song);
        desk.save();
        QVERIFY(!desk.editor.document.changed());
    }

    // What others saved between two of our savings isn't taken back.
    void othersWorkBeginsANewBackup()
    {
        Desk desk;
        desk.rename("One");
        desk.save();
        S6Sample::Song theirs = S6Sample::song();
        theirs.layouts[3].name = "Theirs";
        desk.put(Desk::song, Desk::session(theirs));
        desk.await(desk.editor.open(Desk::song));
        desk.rename("Two");
        desk.save();
        // Nothing is unsaved here, and the revert goes ahead with no answer queued. It leads to
        // their file, not to the one from before "One".
        desk.await(desk.editor.saving.revert());
        QCOMPARE(desk.get(Desk::song), Desk::session(theirs));
    }

    // Somebody writes between the editor's own write and its look at the folder afterwards. If the
    // editor took what it finds there for its own work, the next save or revert would overwrite
    // theirs without a question.
    void whatOthersSaveRightAfterwardsIsTheirs()
    {
        Desk desk;
        S6Sample::Song theirs = S6Sample::song();
        theirs.layouts[3].name = "Theirs";
        desk.rename("One");
        desk.files.onCall = [&](StudioFiles::Call call, const QString &path) {
            if (call == StudioFiles::Call::List && path == parentFolder(Desk::song))
                desk.put(Desk::song, Desk::session(theirs));
        };
        desk.save();
        // Ends the intrusion, so that the later steps meet a file that stays put.
        desk.files.onCall = {};
        QVERIFY(desk.told().startsWith("Saved to Night Train."));
        QCOMPARE(desk.get(Desk::song), Desk::session(theirs));

        desk.await(desk.editor.saving.revert());
        QCOMPARE(desk.dialogs.asked.last().title,
                 "“Night Train” has changed since it was saved here");
        desk.rename("Two");
        desk.save();
        QVERIFY(desk.told().startsWith("Not saved: Night Train.ptx changed on disk"));
        QCOMPARE(desk.get(Desk::song), Desk::session(theirs));
    }

    // Whichever comes first.
    void openedAgainWhileItIsSaved()
    {
        for (const bool first : {true, false}) {
            Desk desk;
            desk.rename("One");
            QCoro::Task<> opening, saving;
            if (first) opening = desk.editor.open(Desk::song);
            saving = desk.editor.saving.save();
            if (!first) opening = desk.editor.open(Desk::song);
            desk.runUntil([&] { return opening.isReady() && saving.isReady(); });
            QCOMPARE(desk.editor.document.layout()->name, "One");
            QVERIFY(!desk.editor.document.changed());
            // One more save shows that the editor knows the file as it is now. With an older
            // picture of it, the save would be refused because the file changed on disk.
            desk.rename("Two");
            desk.save();
            QVERIFY(desk.told().startsWith("Saved to Night Train."));
        }
    }

    void aFullDiskLosesNothing()
    {
        Desk desk;
        desk.rename("One");
        const QByteArray before = desk.get(Desk::song);
        // The failure hits one call: the second save below goes through without anything being set
        // back.
        desk.files.fail(StudioFiles::Call::Replace, "Night Train.ptx", FileError::Kind::NoSpace);
        desk.save();
        QVERIFY(desk.told().startsWith("Not saved: "));
        QCOMPARE(desk.get(Desk::song), before);
        QVERIFY(desk.editor.document.changed());
        desk.save();
        QVERIFY(!desk.editor.document.changed());
    }

    void aLostBackupIsForgotten()
    {
        Desk desk;
        desk.rename("One");
        desk.save();
        desk.files.remove(*desk.editor.saving.files.backup());
        desk.await(desk.editor.saving.revert());
        QCOMPARE(desk.told(), "Couldn't revert: the backup isn't there any more.");
        QVERIFY(!desk.editor.saving.files.backup());
    }

    void anotherSessionOpenedMeanwhileStays()
    {
        Desk desk;
        const QString other = "/Users/anna/Music/Other.ptx";
        desk.put(other, Desk::session(S6Sample::otherSong()));
        desk.rename("One");
        const auto saving = desk.editor.saving.save();
        desk.await(desk.editor.open(other));
        // "One" isn't on disk yet, but its save is under way, so opening another session asks
        // nothing.
        QVERIFY(desk.dialogs.asked.isEmpty());
        desk.rename("Other's");
        desk.runUntil([&] { return saving.isReady(); });
        QCOMPARE(desk.editor.document.sessionName(), "Other");
        QCOMPARE(desk.editor.document.layout()->name, "Other's");
        QCOMPARE(desk.get(other), Desk::session(S6Sample::otherSong()));
        QCOMPARE(S6Session::open(desk.mac, Desk::song).original.layouts[1].name, "One");
    }

    // The answer still counts: it is about the session, whatever was saved of it by then.
    void savedWhileAQuestionIsUp()
    {
        Desk desk;
        ConsoleEditor &editor = desk.editor;
        // Makes an unsaved change, starts to save it, and lets that save finish while the question
        // of ask() is up, before the button answers it. What meanwhile holds refers to this call's
        // task, so it serves this call's question and is set anew by the next call.
        const auto answered = [&](auto ask, int button) {
            editor.document.newLayout();
            const auto saving = editor.saving.save();
            desk.dialogs.meanwhile = [&] { desk.runUntil([&] { return saving.isReady(); }); };
            desk.dialogs.answers = {{button}};
            desk.await(ask());
            return desk.told();
        };
        const auto import = [&](const PortableLayout &layout) {
            return [&editor, layout] { return editor.requestImport(layout); };
        };
        const KnobMap map = editor.document.document().surface.knobMaps.first();
        const auto knobs = [&] {
            return editor.knobMaps.request(*map.clearing({"Map_4x8", 0, {0, 0}}));
        };
        QVERIFY(answered(import({.name = "Vocals"}), 1).startsWith("Replaced “Vocals”"));
        QVERIFY(answered(import({.name = "Strings", .strips = {{1, "Violins"}}}), 0)
                    .startsWith("Imported “Strings”"));
        QVERIFY(answered(knobs, 0).startsWith("Replaced the “" + map.name));
    }

    void aServerThatHangsHoldsUpItsOwnSessionOnly()
    {
        Desk desk;
        const QString far = "/Volumes/Server/Far.ptx";
        desk.put(far, Desk::session(S6Sample::otherSong()));
        desk.await(desk.editor.open(far));
        desk.rename("One");
        Subscription hangs = desk.files.stall("/Volumes/Server/");
        const auto saving = desk.editor.saving.save();
        QTRY_VERIFY(desk.files.heldUp());
        desk.dialogs.answers = {{1}};
        // Moves real time and desk time together, for at most 2000 turns of 1 ms and 100 ms, which
        // is 200 seconds on the desk's clock. Time limits kept by that clock can run out, and a
        // task that hangs fails the test instead of blocking it.
        const auto wait = [&](const QCoro::Task<> &task) {
            for (int turn = 0; !task.isReady() && turn < 2000; ++turn) {
                QTest::qWait(1);
                desk.clock.advance(std::chrono::milliseconds(100));
            }
            return task.isReady();
        };
        QVERIFY(wait(desk.editor.open(Desk::song)));
        desk.rename("Two");
        // The stuck save belongs to the server's session, so for the one open now nothing is being
        // written and saving is allowed.
        QVERIFY(desk.editor.saving.maySave() && !desk.editor.saving.files.isWriting());
        QVERIFY(wait(desk.editor.saving.save()));
        QVERIFY2(!desk.editor.document.changed(), qPrintable(desk.told()));
        hangs.reset();
        desk.runUntil([&] { return saving.isReady(); });
        QCOMPARE(S6Session::open(desk.mac, far).original.layouts[1].name, "One");
    }

    // The copy beside the session is found without a file dialog: no answer is queued for one. The
    // repair writes the session and leaves a backup, so a revert can bring back the very bytes
    // with the lost tables.
    void repairsLostNames()
    {
        S6Sample::Song blank = S6Sample::song();
        blank.tables = S6Sample::Tables::Lost;
        Desk desk(blank);
        const QString copy = "/Users/anna/Music/Night Train.bak.001.ptx";
        desk.put(copy, Desk::session(S6Sample::song()));
        const QByteArray before = desk.get(Desk::song);
        desk.dialogs.answers = {{0}};
        desk.await(desk.editor.saving.repair());
        QVERIFY(desk.told().startsWith("Repaired. "));
        QVERIFY(!desk.editor.document.session()->hasBlankLookupTables());
        desk.await(desk.editor.saving.revert());
        QCOMPARE(desk.get(Desk::song), before);
    }
};

QTEST_GUILESS_MAIN(ConsoleSavingTest)
#include "ConsoleSavingTest.moc"
