/*
 * Drives the console editor the way its window would: opening, saving, importing, exporting and
 * renaming, with the answers to its dialogs laid out beforehand. An answer starts with the number
 * of the button, followed where needed by the text typed into the field. Outcomes are read from
 * the document, from its notes (a problem or a message), from the questions that were asked and
 * from the files. Slow disks are played by stalling a path, while the simulated clock is moved on
 * by hand.
 */
#include "App/Console/ConsoleDesk.h"

#include <QRegularExpression>

class ConsoleEditorTest : public QObject {
    Q_OBJECT

private Q_SLOTS:
    void asksBeforeGivingUpChanges()
    {
        ConsoleDesk desk;
        S6EditorModel &document = desk.editor.document;
        // The ending is in capitals on purpose: it must be accepted, and left out of the session's
        // name.
        const QString other = "/Users/anna/Music/Other.PTX";
        desk.put(other, ConsoleDesk::session(S6Sample::otherSong()));
        document.rename(1, "Mine");

        // Button 0 keeps the changes and the open song; button 1, further down, gives them up.
        desk.dialogs.answers = {{0}};
        desk.await(desk.editor.open(other));
        QCOMPARE(document.sessionName(), "Night Train");
        QCOMPARE(document.layout()->name, "Mine");
        QCOMPARE(desk.dialogs.asked.last().title, "“Night Train” has changes that aren't saved");

        desk.await(desk.editor.open(ConsoleDesk::song)); // itself: read anew, nothing lost
        QCOMPARE(desk.dialogs.asked.size(), 1);
        // The rename outlived the reading, but undo no longer reaches back to before it, so the
        // name stays.
        document.undo();
        QCOMPARE(document.layout()->name, "Mine");

        desk.await(desk.editor.open("/gone.ptx")); // and isn't asked to give them up for nothing
        QCOMPARE(desk.dialogs.asked.size(), 1);
        QVERIFY(document.notes().problem->startsWith("Couldn't read gone.ptx: "));
        // A file that can't be read leaves the open song and its changes as they were.
        QVERIFY(document.changed());

        desk.dialogs.answers = {{1}};
        desk.await(desk.editor.open(other));
        QCOMPARE(document.sessionName(), "Other");
        QVERIFY(!document.changed());
    }

    void theLastChoiceCounts()
    {
        ConsoleDesk desk;
        const QString other = "/Users/anna/Music/Other.ptx", third = "/Users/anna/Music/Third.ptx";
        desk.put(other, ConsoleDesk::session(S6Sample::otherSong()));
        desk.put(third, "no session");
        // Started but not awaited, so the opening below overtakes it. Its failure must then
        // neither close Other nor leave a problem behind.
        desk.editor.start(desk.editor.open(third));
        desk.await(desk.editor.open(other));
        QCOMPARE(desk.editor.document.sessionName(), "Other");
        QVERIFY(!desk.editor.document.notes().problem);
        desk.await(desk.editor.open(third));
        // Chosen last this time, the same file does count. With no changes to protect, the failed
        // opening leaves no session at all.
        QVERIFY(!desk.editor.document.session());
        QVERIFY(desk.editor.document.notes().problem->startsWith("Couldn't read Third.ptx: "));
    }

    void aServerThatHangsHoldsNobodyUp()
    {
        ConsoleDesk desk;
        S6EditorModel &document = desk.editor.document;
        const QString far = "/Volumes/Server/Far.ptx", server = "/Volumes/Server/";
        // Waits until the editor shows the given text, for at most 1000 turns of 1 ms real and 100
        // ms simulated time. It is true only if the task is still unfinished then, which proves
        // that the stall holds it and that the event loop kept running meanwhile.
        const auto lasts = [&](const QCoro::Task<> &task, const QString &told) {
            for (int turn = 0; desk.editor.underway.now() != told && turn < 1000; ++turn) {
                QTest::qWait(1);
                desk.clock.advance(std::chrono::milliseconds(100));
            }
            return !task.isReady() && desk.editor.underway.now() == told;
        };
        desk.put(far, ConsoleDesk::session(S6Sample::otherSong()));
        QTest::failOnWarning(QRegularExpression("would stand still"));

        Subscription hangs = desk.files.stall(server);
        const auto reading = desk.editor.open(far);
        QVERIFY(lasts(reading, "Opening “Far”…"));
        // The old song can still be worked on while the new one is being read.
        document.selectLayout(2);
        // Takes the progress text away at once, although the read itself is stuck until the stall
        // ends. What it brings then is dropped, and Night Train stays.
        desk.editor.stopOpening();
        QVERIFY(!desk.editor.underway.now());
        hangs.reset();
        desk.runUntil([&] { return reading.isReady(); });
        QCOMPARE(document.sessionName(), "Night Train");
        desk.await(desk.editor.open(far));

        document.rename(1, "Mine");
        hangs = desk.files.stall(server);
        const auto saving = desk.editor.saving.save();
        QVERIFY(lasts(saving, "Saving “Far”…"));
        // Made after the save had begun, so it isn't part of what is written. That is why the
        // document still counts as changed once the save is reported.
        document.newLayout(); // stays
        hangs.reset();
        desk.runUntil([&] { return saving.isReady(); });
        QVERIFY(document.notes().message->startsWith("Saved to Far. "));
        QVERIFY(document.changed());

        hangs = desk.files.stall(server);
        desk.dialogs.answers = {{1}};
        // Revert and export are stuck on the same server together, and the export's text must show
        // all the same.
        desk.editor.start(desk.editor.saving.revert());
        desk.dialogs.saveAnswers = {server + "Mine.json"};
        const auto exporting = desk.editor.exportLayouts();
        QVERIFY(lasts(exporting, "Exporting layouts…"));
        hangs.reset();
        // The revert was handed to the editor and has no variable here to ask, so an empty
        // progress text is what tells that it has ended too.
        desk.runUntil([&] { return exporting.isReady() && !desk.editor.underway.now(); });
    }

    void aDriveThatIsGoneHoldsNobodyUp()
    {
        ConsoleDesk desk;
        const QString other = "/Users/anna/Music/Other.ptx";
        desk.put(other, ConsoleDesk::session(S6Sample::otherSong()));
        desk.editor.document.rename(1, "Mine");
        desk.files.remove(ConsoleDesk::song);
        // The session file has vanished, so the save fails with a note. The changes can still be
        // given up, or nobody could get to another song.
        desk.await(desk.editor.saving.save());
        QVERIFY(desk.editor.document.notes().problem->startsWith("Not saved: "));
        desk.dialogs.answers = {{1}};
        desk.await(desk.editor.open(other));
        QCOMPARE(desk.editor.document.sessionName(), "Other");
    }

    void refusesOtherFiles()
    {
        ConsoleDesk desk;
        // The name must come out with its & and <b> as typed, and without the folder.
        desk.editor.dropped({"/a/Notes & <b>.txt"});
        QCOMPARE(desk.editor.document.notes().problem,
                 "Notes & <b>.txt isn't a Pro Tools session or template (.ptx / .ptxt).");
    }

    void importsAfterQuestions()
    {
        ConsoleDesk desk;
        const auto layouts = [&] { return desk.editor.document.document().surface.layouts; };
        const auto import = [&](const PortableLayout &layout, QList<Answer> answers) {
            // Emptied for each import, so asked[0] is the first question of that import.
            desk.dialogs.asked.clear();
            desk.dialogs.answers = answers;
            desk.await(desk.editor.requestImport(layout));
        };
        // Gives cause for two questions: "Gone" is no track of this session, and a layout called
        // "Vocals" is already there.
        const PortableLayout vocals{.name = "Vocals", .strips = {{1, "Hat"}, {2, "Gone"}}};
        import({.name = "Fine", .strips = {{1, "Hat"}}}, {});
        // Its track exists and its name is free, so it goes in unasked: 4 layouts become 5.
        QVERIFY(desk.dialogs.asked.isEmpty());
        QCOMPARE(layouts().size(), 5);

        import(vocals, {{2}});
        // Button 2 calls the import off.
        QCOMPARE(layouts().size(), 5);
        QVERIFY(desk.dialogs.asked[0].message.contains(
            "1 of its tracks aren't in this session and will be left empty: Gone."));
        import(vocals, {{0}, {0, {}, "  Vocals 2 "}});
        // The field offers the next free name. What was typed has its outer blanks cut off, "
        // Vocals 2 " becoming "Vocals 2".
        QCOMPARE(desk.dialogs.asked[1].field, "Vocals 2");
        QCOMPARE(layouts().last().name, "Vocals 2");
        import(vocals, {{0}, {0, {}, "Fine"}});
        QCOMPARE(desk.editor.document.notes().problem,
                 "There's already a layout called “Fine”. Choose another name.");
        import(vocals, {{0}, {0, {}, " "}});
        QCOMPARE(desk.editor.document.notes().problem,
                 "“Vocals” wasn't imported: it needs a name of its own.");
        // "Vocals 2" made it 6; the taken name and the blank one added nothing.
        QCOMPARE(layouts().size(), 6);
        import(vocals, {{1}});
        // Two strips came in and one is left, as "Gone" has no track to sit on. The count is still
        // 6 at the end, so button 1 added no layout.
        QCOMPARE(desk.editor.document.layout()->strips.size(), 1);

        // One more track than the message lists by name: 12 are written out, and 13 - 12 leaves "1
        // more".
        PortableLayout many{.name = "Many"};
        for (int i = 1; i <= 13; ++i)
            many.strips << PortableStrip{i, "T" + QString::number(i)};
        import(many, {{1}});
        QCOMPARE(desk.dialogs.asked[0].message,
                 "Layouts are matched to tracks by name. These 13 tracks aren't in Night Train, so "
                 "their faders will be left empty: T1, T2, T3, T4, T5, T6, T7, T8, T9, T10, T11, "
                 "T12 and 1 more.");
        QCOMPARE(layouts().size(), 6);
    }

    // Whose names the console lost.
    void tellsOfFadersWithoutNames()
    {
        S6Sample::Song blank = S6Sample::song();
        blank.tables = S6Sample::Tables::Lost;
        ConsoleDesk desk(blank);
        desk.signIn("Anna");
        desk.settings.currentProfileName.set(QString("Anna"));
        const PortableLayout lost = desk.editor.import.layoutsForProfile(true)[2];
        // The strips are all kept even though their names are lost; only what may be done with
        // them changes.
        QCOMPARE(lost.strips.size(), 9);

        desk.await(desk.editor.addToProfile(true));
        QCOMPARE(desk.dialogs.asked.last().title, "Some track names are lost");
        // No answer was laid out, and without consent nothing goes into the profile. The export
        // stops as well, before it gets to ask for a file.
        QVERIFY(!desk.profile("Anna").s6Layouts);
        desk.await(desk.editor.exportLayouts());
        QVERIFY(desk.dialogs.saved.isEmpty());

        desk.dialogs.answers = {{2}};
        desk.await(desk.editor.requestImport(lost));
        const QString message = desk.dialogs.asked.last().message;
        // The 9 strips counted above are told as lost names, not as tracks missing from this
        // session.
        QVERIFY2(message.contains("lost the track names of 9 faders"), qPrintable(message));
    }

    void numbersLayoutsByHand()
    {
        ConsoleDesk desk;
        S6EditorModel &document = desk.editor.document;
        // Just below and just above the range, not a number, nothing at all, and more digits than
        // an integer can hold.
        for (const QString typed : {"0", "100", "12a", "", "99999999999999999999"}) {
            // Clears the note of the turn before, which would otherwise pass for this one's.
            document.tellProblem({});
            desk.dialogs.answers = {{0, {}, typed}};
            desk.await(desk.editor.renumberLayout(1));
            QCOMPARE(document.notes().problem, "Layout numbers go from 1 to 99.");
            QVERIFY(!document.changed());
        }
        // A tab, a plus sign and a blank around the number do no harm: this is 7.
        desk.dialogs.answers = {{0, {}, "\t+7 "}};
        desk.await(desk.editor.renumberLayout(1));
        QCOMPARE(document.layout()->pos, 7);
        desk.dialogs.answers = {{0, {}, " New "}};
        // Asks for the index again instead of using 1, as a new number may move the layout within
        // the list.
        desk.await(desk.editor.renameLayout(document.console().layoutIndex));
        QCOMPARE(document.layout()->name, "New");
    }

    // Sessions can hold several of one name; profiles can't.
    void keepsLayoutsOfOneNameApart()
    {
        ConsoleDesk desk;
        desk.signIn("Anna");
        // Now two layouts are called "Tracking"; the second is stored as "Tracking 2".
        desk.editor.document.rename(2, "Tracking");
        desk.dialogs.answers = {{0}}; // Replace
        // The second time everything is replaced, and the list must come out the same, with no
        // "Tracking 3" beside it.
        for (int time = 0; time < 2; ++time) {
            desk.await(desk.editor.addToProfile(true));
            QStringList held;
            const Profile anna = desk.profile("Anna");
            for (const PortableLayout &layout : *anna.s6Layouts)
                held << layout.name + ": " + layout.strips.first().track;
            QCOMPARE(held, (QStringList{"Title Layout: DRUMS", "Tracking: Kick In",
                                        "Tracking 2: VCA Drums", "Vocals: Lead Vox"}));
        }
    }

    void aLayoutKeepsItsNameBesideTwins()
    {
        S6Sample::Song song = S6Sample::song();
        // The third one already bears the name that a second "Mix" would be given.
        song.layouts = {{"Mix", 1, {{0, 1}}}, {"Old", 2, {{0, 2}}}, {"Mix 2", 3, {{0, 3}}}};
        ConsoleDesk desk(song);
        desk.signIn("Anna");
        desk.await(desk.editor.addToProfile(true));
        // Turns "Old" into a twin of "Mix". If the twin took "Mix 2", that name would start with
        // the track of "Old" instead of "Snare Top".
        desk.editor.document.rename(1, "Mix");
        desk.dialogs.answers = {{0}}; // Replace
        desk.await(desk.editor.addToProfile(true));
        const Profile anna = desk.profile("Anna");
        QMap<QString, QString> first;
        for (const PortableLayout &layout : *anna.s6Layouts)
            first[layout.name] = layout.strips.first().track;
        QCOMPARE(first.value("Mix 2"), "Snare Top");
    }

    void exportsAndReadsBack()
    {
        ConsoleDesk desk;
        S6EditorModel &document = desk.editor.document;
        const QString file = "/Users/anna/Desktop/Mine.json";
        // The folder has to exist: the export further down goes to one that doesn't, and fails.
        desk.files.makePath("/Users/anna/Desktop");
        desk.dialogs.saveAnswers = {file};
        desk.await(desk.editor.exportLayouts());
        QCOMPARE(desk.dialogs.saved[0].name, "Night Train S6 Layouts.json");
        QCOMPARE(document.notes().message, "Exported 4 layouts to Mine.json.");
        desk.dialogs.openAnswers = {{file}};
        desk.await(desk.editor.chooseSource(true));
        QCOMPARE(desk.editor.import.source()->layouts.size(), 4);
        QVERIFY(desk.editor.panels().import);
        desk.await(desk.editor.loadSource(QString("/gone.ptx")));
        QVERIFY(document.notes().problem->startsWith("Couldn't read gone.ptx: "));
        // A source that can't be read leaves the one loaded before in place.
        QCOMPARE(desk.editor.import.source()->name, "Mine");

        desk.dialogs.saveAnswers = {"/nowhere/at/all.json"};
        desk.await(desk.editor.exportLayouts());
        QVERIFY(document.notes().problem->startsWith("Couldn't export: "));
    }
};

QTEST_GUILESS_MAIN(ConsoleEditorTest)
#include "ConsoleEditorTest.moc"
