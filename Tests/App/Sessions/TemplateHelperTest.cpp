/*
 * Checks the bounce settings of session files on three levels: as plain values with choices laid
 * over them, through the state that opens, saves, reverts and restores a file, and through a
 * window worked by clicks, keys and a drop. Sessions are built from samples, put into a test
 * studio with its own files, clock and dialogs, and read back as bytes to compare. Work that goes
 * on in the background is awaited or run to its end before its outcome is checked. Order matters
 * within a test, since later steps build on the backups, pending choices and open file that
 * earlier ones left.
 */
#include "Fixtures/ProToolsStudio.h"
#include "KestovanApp/Features/TemplateHelper/BounceForm.h"
#include "KestovanApp/Features/TemplateHelper/TemplateHelperWindow.h"
#include "KestovanKit/Base/TextRules.h"
#include "KestovanKit/Sessions/SessionFile.h"
#include "Layout/Hands.h"
#include "Layout/InStyle.h"
#include "Studio/Samples/BounceSample.h"
#include "Studio/Samples/SessionSample.h"

#include <QLineEdit>
#include <QPushButton>
#include <QRegularExpression>

using Destination = BounceMix::Destination;
using FileType = BounceMix::FileType;
using std::chrono::minutes;

namespace {

// Wraps one bounce block in a complete session with a single memory location, so that tests differ
// only in the sample fields they name.
QByteArray session(const BounceSample &bounce)
{
    return SessionSample::make({.memoryLocations = {"Verse"}, .blocks = {bounce.block()}});
}

// Goes the way of a real file: the sample is encoded, decoded and read with the bundled schema, so
// a test sees what reading yields and not the sample itself. The studio ends with the call, and
// the mix returned is used after that.
BounceMix mixOf(const BounceSample &bounce)
{
    TestStudio studio;
    return BounceMix(
        PrefsFile(SessionFile::decode(session(bounce)).bytes, BlockSchema::bundled(studio.mac)));
}

// Both are called Mix.ptx and only their folders differ, so code that told files apart by name
// alone would confuse them.
const QString mix = "/Users/anna/Documents/A/Mix.ptx", otherMix = "/Users/anna/Documents/B/Mix.ptx";

// With the owners that it needs.
struct Helper {
    // Built from top to bottom, each from the one before: common needs studio.mac and state needs
    // common. They are destroyed the other way round, so the state never outlives what it refers
    // to.
    TestStudio studio;
    Common common{studio.mac, {.schema = BlockSchema::bundled(studio.mac)}};
    TemplateHelperState state{common};
    // The bytes at the start, with a rate of 44100. Tests compare with them to see that a file was
    // left alone or put back completely.
    const QByteArray before = session({.sampleRate = 44100});

    Helper()
    {
        studio.put(mix, before);
        studio.await(state.open(mix));
    }
    // Changes the choice only. The file keeps its rate until save().
    void choose(quint32 rate) { state.choose(&BounceChoices::sampleRate, rate); }
    // Moves the clock on first, so that saves in a row happen at different times.
    void save()
    {
        studio.clock.advance(minutes(1));
        studio.await(state.save());
    }
    // The rate that was read or saved, not the one chosen: it can be 48000 while 96000 is pending.
    // It reads an optional unchecked, so a file with bounce settings has to be open.
    quint32 rate() { return state.now().bounce->sampleRate; }
    // Joins both texts, so comparing with one exact sentence also proves that the other text is
    // empty.
    QString report() { return state.now().message + state.now().problem; }
};

} // namespace

class TemplateHelperTest : public QObject {
    Q_OBJECT

private Q_SLOTS:
    // Each row has a sample, a change to the choices and the edit that should then be pending. An
    // empty edit means that there is nothing to save.
    void findsWhatIsPending_data()
    {
        QTest::addColumn<BounceSample>("bounce");
        QTest::addColumn<std::function<void(BounceChoices &)>>("choose");
        QTest::addColumn<BounceEdit>("edit");
        const auto row = [](const char *name, const BounceSample &bounce,
                            std::function<void(BounceChoices &)> choose, const BounceEdit &edit) {
            QTest::newRow(name) << bounce << choose << edit;
        };
        const BounceSample folder{.folder = {"Users"}, .subfolder = "Stems"};
        const auto nothing = [](BounceChoices &) {};
        row("as opened", folder, nothing, {});
        // Nothing is chosen here, yet an edit is pending: 5 is no known destination, and the
        // session folder takes its place.
        row("unknown destination", {.destination = 5}, nothing,
            {.destination = Destination::SessionFolder});
        // This blank is in the file, so the trimmed name differs from it and is pending. In the
        // next row the blanks are only typed, and trimming leads back to the name in the file.
        row("blanks in the file", {.subfolder = "Stems "}, nothing, {.subfolder = "Stems"});
        row("blanks", folder, [](auto &c) { c.subfolder = "\tStems "; }, {});
        // Trimming doesn't touch the case: " stems" becomes "stems", which still differs from
        // "Stems".
        row("letter case", folder, [](auto &c) { c.subfolder = " stems"; }, {.subfolder = "stems"});
        // Trimmed, this is empty, and an empty name changes nothing instead of removing the one in
        // the file.
        row("no subfolder", folder, [](auto &c) { c.subfolder = " "; }, {});
        // A subfolder typed for a destination that doesn't use it is left out, so the edit holds
        // the destination alone.
        row("subfolder unused", folder,
            [](auto &c) {
                c.subfolder = "x";
                c.destination = Destination::Prompt;
            },
            {.destination = Destination::Prompt});
        // This sample has no field for a subfolder, so the typed name can't be stored and must not
        // count as pending.
        row("no place for one", {.subfolder = {}}, [](auto &c) { c.subfolder = "x"; }, {});
        row("folder removed", folder, [](auto &c) { c.removeSavedFolder = true; },
            {.clearSavedFolder = true});
        // With destination 2 the saved folder is in use, and the wish to remove it has no effect.
        // In the row above, the same wish under the default destination does clear it.
        row("folder in use", {.destination = 2, .folder = {"Users"}},
            [](auto &c) { c.removeSavedFolder = true; }, {});
        row("no folder", {}, [](auto &c) { c.removeSavedFolder = true; }, {});
        // The two places that hold the file type disagree. That alone is no reason for an edit;
        // only picking a type makes one.
        const BounceSample torn{.secondType = QByteArray("\x04\x02")};
        row("types differ", torn, nothing, {});
        row("types mended", torn, [](auto &c) { c.fileType = FileType::Wav; },
            {.fileType = FileType::Wav});
        row("bit depth", {}, [](auto &c) { c.bitDepth = 16; }, {});
        row("no padding there", {.padToFrame = {}}, [](auto &c) { c.padToFrame = true; }, {});
        // Three fields changed together come out as one edit, with no others in it.
        row("format", {},
            [](auto &c) {
                c.fileFormat = 1;
                c.sampleRate = 96000;
                c.padToFrame = true;
            },
            {.fileFormat = 1, .sampleRate = 96000, .padToFrame = true});
    }
    void findsWhatIsPending()
    {
        QFETCH(BounceSample, bounce);
        QFETCH(std::function<void(BounceChoices &)>, choose);
        QFETCH(BounceEdit, edit);
        const BounceMix mix = mixOf(bounce);
        BounceChoices choices(mix);
        choose(choices);
        // No pending edit and an empty one are treated alike here, so the rows can write {} for
        // both.
        QCOMPARE(choices.pendingEdit(mix).value_or(BounceEdit()), edit);
    }

    void readsHouseFormats_data()
    {
        QTest::addColumn<QString>("stored");
        QTest::addColumn<QString>("applied"); // empty: nothing changes
        const auto row = [](const char *stored, const char *applied) {
            QTest::newRow(stored) << stored << applied;
        };
        row("3,3,24,48000,1", "3,3,24,48000,1");
        // The mix under test has type 4, so the leading 0 gives way to 4 and the depth reads 24
        // instead of 16, while 2 and 44100 come out as stored.
        row("0,2,16,44100,2", "4,2,24,44100,0"); // the type and the depth stay
        // The empty part and the "x" are passed over, and the five numbers that remain are read in
        // order.
        row("3,,x,3,24,48000,1", "3,3,24,48000,1");
        // Too few numbers, too many, or one that isn't allowed: each makes the whole string
        // invalid. 259 is there because cut to eight bits it would be 3, which is a valid value in
        // that place.
        for (const char *junk : {"", "3,3,24,48000", "3,3,24,48000,1,1", "300,3,24,48000,1",
                                 "3,259,24,48000,1", "3,4,24,48000,1", "3,3,24,32000,1"})
            row(junk, "");
    }
    void readsHouseFormats()
    {
        QFETCH(QString, stored);
        QFETCH(QString, applied);
        const BounceMix mix = mixOf({.type = 4, .secondType = QByteArray("\x04\x02")});
        const BounceChoices before(mix);
        BounceChoices after = before;
        // A refused string has to return false and leave every part as it was, so a format applied
        // halfway would fail the next comparison.
        QCOMPARE(after.applyHouseFormat(stored, mix), !applied.isEmpty());
        QCOMPARE(after.houseFormat(), applied.isEmpty() ? before.houseFormat() : applied);
    }

    // First a template provides the house format, then an untidy session is dropped on the same
    // window and takes it over.
    void cleansUpToTheHouseFormat()
    {
        Helper helper;
        const QString folder = SessionTemplates(helper.studio.mac).folder();
        for (const char *name : {"/One.ptxt", "/Two.ptxt"})
            helper.studio.put(folder + name, helper.before);
        const QByteArray untidy =
            session({.destination = 2, .folder = {"Users"}, .subfolder = "Stems"});
        helper.studio.put(otherMix, untidy);
        TemplateHelperWindow window(helper.state);
        present(window);
        // QVERIFY2 returns from the lambda only. A button that can't be clicked is recorded as a
        // failure, but the test goes on to its next step.
        const auto use = [&](const QString &button) {
            QVERIFY2(click(window, button), qPrintable(button));
            helper.studio.finishWork();
        };
        ::choose(window, "Other Template", "Two");
        helper.studio.finishWork();
        QCOMPARE(helper.state.now().file, folder + "/Two.ptxt");
        turn();
        ::choose(window, "44.1 kHz", "96 kHz");
        // Clicked before Save, so the format comes from the choice of 96 kHz and not from the
        // file. The Save that follows leaves nothing pending, for which opening another file would
        // ask a question.
        use("Use as House Format");
        use("Save");

        QMimeData files;
        files.setUrls({QUrl::fromLocalFile(otherMix)});
        QVERIFY(dropOn(window, window.rect().center(), files));
        // A drop returns no task to await, so the new file name is the sign that opening has got
        // there.
        helper.studio.runUntil([&] { return helper.state.now().file == otherMix; });
        use("Clean Up");
        // An edit holds differences only: of the whole house format just the rate appears. The
        // saved folder can be cleared because the destination no longer uses it.
        QCOMPARE(helper.state.pendingEdit(), (BounceEdit{.destination = Destination::SessionFolder,
                                                         .subfolder = "Bounced Files",
                                                         .clearSavedFolder = true,
                                                         .sampleRate = 96000}));
        use("Save");
        QCOMPARE(helper.rate(), 96000u);
        use("Revert");
        QCOMPARE(helper.studio.get(otherMix), untidy);
    }

    void savesAndRevertsToTheBeginning()
    {
        Helper helper;
        // With a limit of one, three saves would push out the backup of the very first state. It
        // has to be kept beyond the limit, or revert() couldn't get back to 44100.
        helper.common.writer.setKeepCount(1);
        for (const quint32 rate : {48000u, 88200u, 96000u}) {
            helper.choose(rate);
            helper.save();
            QCOMPARE(helper.report(), "Saved.");
            QCOMPARE(helper.rate(), rate);
            QVERIFY(!helper.state.pendingEdit());
        }
        QCOMPARE(helper.state.backups().size(), 2); // the last, and the one to go back to
        helper.studio.await(helper.state.revert());
        QCOMPARE(helper.report(), "Reverted to the file as it was.");
        QCOMPARE(helper.studio.get(mix), helper.before);
        QVERIFY(!helper.state.canRevert());
        // The file is still as it was last saved here, so reverting needs no question.
        QVERIFY(helper.studio.dialogs.asked.isEmpty());
    }

    void keepsWhatProToolsSavedMeanwhile()
    {
        Helper helper;
        helper.choose(48000);
        helper.save();
        // Stands for a save by Pro Tools: the rate is the one saved here, but the file format
        // makes the bytes differ.
        const QByteArray theirs = session({.fileFormat = 1, .sampleRate = 48000});
        helper.studio.put(mix, theirs);

        helper.studio.await(helper.state.revert());
        QCOMPARE(helper.studio.dialogs.asked.first().title,
                 "“Mix” has changed since it was saved here");
        QCOMPARE(helper.studio.get(mix), theirs); // the question was cancelled

        // Saving on top of the foreign bytes moves the point that revert() goes back to. It is now
        // their version and no longer the 44100 session from the start.
        helper.choose(96000);
        helper.save();
        helper.studio.await(helper.state.revert());
        QCOMPARE(helper.studio.get(mix), theirs); // not what was before their work
    }

    void tellsWhatBecameOfTheFile()
    {
        Helper helper;
        // Saving includes a copy, and this one fails for lack of space. The save must then stop
        // before it touches the file and keep the choice pending, so that it can be tried again.
        helper.studio.files.fail(StudioFiles::Call::Copy, "Mix", FileError::Kind::NoSpace);
        helper.choose(48000);
        helper.save();
        QVERIFY(helper.report().startsWith("Not changed: "));
        QCOMPARE(helper.studio.get(mix), helper.before);
        QVERIFY(!helper.state.canRevert() && helper.state.pendingEdit());

        const QString none = "/Users/anna/none.ptx";
        for (const bool changed : {true, false}) { // which isn't given up for nothing
            helper.studio.await(helper.state.open(none));
            QVERIFY(helper.report().startsWith("Couldn't read none.ptx: "));
            // The beginning already says that reading failed, so the reason after the colon must
            // not say it a second time.
            QVERIFY(!helper.report().contains("Could not"));
            QCOMPARE(helper.state.now().bounce.has_value(), changed);
            // Back to the rate in the file, so nothing is pending when the second pass begins, and
            // the failed opening then leaves no bounce settings. After that pass the call meets a
            // state without any, which it has to bear.
            helper.choose(44100);
        }
    }

    void whatWasReadStaysGood()
    {
        Helper helper;
        helper.choose(48000);
        // The open file can't be read again. What was read before and the choice of 48000 both
        // survive, as the save below proves.
        helper.studio.files.fail(StudioFiles::Call::Read, "Mix.ptx", FileError::Kind::Other);
        helper.studio.await(helper.state.open(mix));
        QVERIFY(helper.report().startsWith("Couldn't read Mix.ptx: "));
        helper.save();
        QCOMPARE(helper.rate(), 48000u);
    }

    void aServerThatHangsHoldsNobodyUp()
    {
        const QString far = "/Volumes/Server/Far.ptx";
        Helper helper;
        helper.studio.put(far, helper.before);
        // From here on a warning with these words fails the test, so a call that blocks is noticed
        // even if all results are right.
        QTest::failOnWarning(QRegularExpression("would stand still"));
        // Holds up calls below the server's folder, begins a task, and checks that it is still
        // reported as underway five minutes later. Then meanwhile() runs, and only after it are
        // the calls let go. The task comes as a function because the stall has to be in place
        // before it begins.
        const auto during = [&](const QString &told, auto begin, auto meanwhile) {
            Subscription hangs = helper.studio.files.stall("/Volumes/Server/");
            const QCoro::Task<> task = begin();
            QTRY_VERIFY(helper.studio.files.heldUp());
            helper.studio.clock.advance(minutes(5));
            QCOMPARE(helper.state.underway(), told);
            QVERIFY(!task.isReady());
            meanwhile();
            // Ends the stall. Without this the task could never become ready and the wait below
            // would not end.
            hangs.reset();
            helper.studio.runUntil([&] { return task.isReady(); });
        };
        during("Opening “Far”…", [&] { return helper.state.open(far); }, [] {});
        QCOMPARE(helper.state.now().file, far);
        helper.choose(48000);
        // Runs while the save of 48000 hangs. It makes a new choice and tries to open another
        // file, which must ask about that choice at once instead of waiting for the server.
        const auto goOn = [&] {
            helper.choose(96000);
            helper.state.start(helper.state.open(mix));
            helper.studio.runUntil([&] { return !helper.studio.dialogs.asked.isEmpty(); });
            QCOMPARE(helper.studio.dialogs.asked.first().title, "“Far” isn't saved yet");
        };
        during("Saving “Far”…", [&] { return helper.state.save(); }, goOn);
        QCOMPARE(helper.report(), "Saved.");
        // A save writes the choices as they were when it began: 48000 is in the file, and the
        // 96000 chosen meanwhile is still to be saved.
        QCOMPARE(helper.rate(), 48000u);
        QCOMPARE(helper.state.pendingEdit(), (BounceEdit{.sampleRate = 96000})); // stays
    }

    void restoresOnlyItsOwnBackups()
    {
        Helper helper;
        helper.choose(48000);
        helper.save();
        const auto backup = helper.state.backups().first();
        helper.studio.put(otherMix, session({}));
        helper.studio.await(helper.state.open(otherMix));
        // The backup made above belongs to a file of the same name in another folder, so it must
        // not be listed here.
        QVERIFY(helper.state.backups().isEmpty());

        helper.studio.await(helper.state.open(mix));
        // Laid out before the call, since restore() asks its question while it is being awaited.
        helper.studio.dialogs.answers = {{.button = 0}};
        helper.studio.await(helper.state.restore(backup));
        const QString title = helper.state.backupTitle(backup);
        QVERIFY2(title.endsWith(" - before Template Helper"), qPrintable(title));
        QCOMPARE(helper.report(), "Restored from the backup of " + title + ".");
        QCOMPARE(helper.studio.get(mix), helper.before);
    }

    void asksBeforeChoicesAreLost()
    {
        Helper helper;
        helper.studio.put(otherMix, session({}));
        helper.choose(48000);
        // No answer is laid out, so the question counts as cancelled and the first file stays
        // open. With button 1, further down, the opening goes ahead.
        helper.studio.await(helper.state.open(otherMix));
        QCOMPARE(helper.state.now().file, mix);
        helper.studio.dialogs.answers = {{.button = 1}};
        helper.studio.await(helper.state.open(otherMix));
        QCOMPARE(helper.state.now().file, otherMix);
        // The message names the file without its folder, and the blank in the name is kept.
        helper.state.dropped({"/Users/anna/a b.wav"});
        QCOMPARE(helper.report(), "a b.wav isn't a Pro Tools session or template (.ptx / .ptxt).");
    }

    void leavesAFileThatProToolsHolds()
    {
        Helper helper;
        helper.studio.put(ProToolsStudio::prefs, PrefsSample().bytes(helper.studio.mac));
        helper.studio.proTools.install("2024.10.2");
        helper.studio.proTools.start(mix);
        helper.studio.runUntil([&] { return helper.studio.proTools.session() == mix; });
        helper.choose(48000);
        helper.save();
        QCOMPARE(helper.report(), "Mix is open in Pro Tools. Close it there first.");
        QCOMPARE(helper.studio.get(mix), helper.before);

        // Without this trust the helper can't tell that the session is open, so it asks.
        // Unanswered, the question ends the save with the file untouched and the earlier message
        // gone.
        helper.studio.accessibility.trust = false;
        helper.save();
        QCOMPARE(helper.studio.dialogs.asked.last().title, "Is “Mix” closed in Pro Tools?");
        QCOMPARE(helper.report(), "");
        QCOMPARE(helper.studio.get(mix), helper.before);
    }

    void seesAFileOpenedDuringTheQuestion()
    {
        Helper helper;
        helper.choose(48000);
        helper.save();
        const QByteArray saved = helper.studio.get(mix);
        helper.studio.put(ProToolsStudio::prefs, PrefsSample().bytes(helper.studio.mac));
        helper.studio.proTools.install("2024.10.2");
        helper.studio.dialogs.answers = {{.button = 0}};
        // Runs while the question is on screen: the session is opened between asking and
        // answering. A check made only before the question would miss it and write to a file in
        // use.
        helper.studio.dialogs.meanwhile = [&] {
            helper.studio.proTools.start(mix);
            helper.studio.runUntil([&] { return helper.studio.proTools.session() == mix; });
        };
        helper.studio.await(helper.state.restore(helper.state.backups().first()));
        QCOMPARE(helper.report(), "Mix is open in Pro Tools. Close it there first.");
        QCOMPARE(helper.studio.get(mix), saved);
    }

    void listsTemplates()
    {
        TestStudio studio;
        SessionTemplates templates(studio.mac);
        // This first look matters. Its empty result is kept for a while, which is why the files
        // put next don't show until the clock has moved on.
        QVERIFY(templates.files().isEmpty());
        for (const char *name :
             {"Music/Mix 10.ptxt", "Mix 2.PTXT", "beta.ptxt", "Post/x/Delta.ptxt", "Song.ptx"})
            studio.put(templates.folder() + '/' + name, {});
        QVERIFY(templates.files().isEmpty()); // for a moment more
        studio.clock.advance(std::chrono::seconds(5));
        QStringList names;
        for (const QString &file : templates.files())
            names << lastComponent(file);
        // Sorted by file name whatever the folder, without regard to case and with numbers by
        // value: beta before Delta, and 2 before 10. The .ptx file is left out, while .PTXT in
        // capitals counts.
        QCOMPARE(names, QStringList({"beta.ptxt", "Delta.ptxt", "Mix 2.PTXT", "Mix 10.ptxt"}));
    }

    void isUsedInAWindow()
    {
        Helper helper;
        // Replaces the file that Helper has already opened, so it has to be opened again before
        // the window shows it.
        helper.studio.put(mix, session({.folder = {"Users", "anna"}, .fileName = "Final"}));
        helper.studio.await(helper.state.open(mix));
        TemplateHelperWindow window(helper.state);
        present(window);
        QPushButton *save = titled<QPushButton>(&window, "Save");
        QVERIFY(!save->isEnabled());

        titled<QPushButton>(&window, "Remove")->click();
        turn();
        QVERIFY(titled<QPushButton>(&window, "Keep"));
        // Takes the first line edit in the window; another one placed before it would get the keys
        // instead. Selecting all makes the typed text replace the old.
        auto *folder = window.findChild<QLineEdit *>();
        folder->setFocus();
        folder->selectAll();
        QTest::keyClicks(folder, "Stems");
        turn();
        // Return saves here without a click on Save. The report is empty until then, so any text
        // in it shows that the save has ended.
        press(Qt::Key_Return);
        helper.studio.runUntil([&] { return !helper.report().isEmpty(); });
        QCOMPARE(helper.report(), "Saved.");
        QCOMPARE(helper.state.now().bounce->subfolder, "Stems");
        QVERIFY(!helper.state.now().bounce->hasSavedFolder());

        // Leaves a second backup, in which the saved folder is already gone. The last in the list
        // is the older one, from before the first save, and brings the folder back.
        helper.choose(96000);
        helper.save();
        helper.studio.dialogs.answers = {{0}};
        ::choose(window, "Backups", helper.state.backupTitle(helper.state.backups().last()));
        helper.studio.finishWork();
        QVERIFY(helper.state.now().bounce->hasSavedFolder()); // as it was at first
        window.close();
        QCOMPARE(helper.report(), QString());

        window.show();
        ::choose(window, "Backups", "Show Backups in Finder");
        QCOMPARE(helper.studio.workspace.revealed.value(0),
                 QStringList{helper.state.backups().first().path});
        ::choose(window, "Session Folder", "Prompt For Location");
        ::choose(window, "WAV", "AIFF");
        QVERIFY(click(window, "Pad To Frame Boundary"));
        QCOMPARE(helper.state.pendingEdit(), (BounceEdit{.destination = Destination::Prompt,
                                                         .fileType = FileType::Aiff,
                                                         .padToFrame = true}));
        helper.studio.put(otherMix, helper.before);
        // The first answer is the file picked in the open dialog, the second the reply to the
        // question about the three choices that aren't saved yet.
        helper.studio.dialogs.openAnswers = {{otherMix}};
        helper.studio.dialogs.answers = {{1}};
        ::choose(window, "Other Template", "Other Template or Session…");
        helper.studio.finishWork();
        QCOMPARE(helper.state.now().file, otherMix);
    }
};

int main(int argc, char **argv)
{
    return runInStyle<TemplateHelperTest>(argc, argv);
}
#include "TemplateHelperTest.moc"
