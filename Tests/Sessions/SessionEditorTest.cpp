/*
 * Checks that the bounce settings in a Pro Tools session can be read, edited and put back without
 * disturbing the rest of the file. A Song builds a session from a sample, stores it in a test
 * studio and keeps the original bytes in `file`. The tests read with bounceMix(), edit with
 * apply(), and hold the stored result against those bytes. An edit that asks for what is already
 * there writes nothing and makes no backup, and a refused one leaves the file as it was. The
 * backup that apply() returns is what revert() needs later.
 */
#include "KestovanKit/Sessions/SessionEditor.h"
#include "Fixtures/TestStudio.h"
#include "KestovanKit/Preferences/PrefsHealth.h"
#include "KestovanKit/Sessions/SessionCheck.h"
#include "KestovanKit/Sessions/SessionFile.h"
#include "Studio/Samples/BounceSample.h"
#include "Studio/Samples/SessionSample.h"

using Destination = BounceMix::Destination;
using FileType = BounceMix::FileType;
using Changes = QMap<qint64, int>; // new bytes, by their place from the block's start on

// Qt Test runs the private slots. A slot ending in _data fills a table first, and its namesake
// then runs once for each row, so the two must agree on column names and types. Helpers stay out
// of the slots section, or they would be run as tests.
class SessionEditorTest : public QObject {
    Q_OBJECT

    const QString path = "/Users/anna/Documents/Song/Song.ptx";

    // With blocks before and after the one that is changed.
    static QByteArray session(const BounceSample &bounce)
    {
        // The last block's content begins with "Z", which is 5A, the byte that starts a block. An
        // edit that searched for blocks by that byte alone could take this content for one.
        return SessionSample::make(
            {.memoryLocations = {"Verse"},
             .blocks = {bounce.block(), {1, 0x1001, "after"}, {3, 0x1001, "Z\x01"}}});
    }

    // The order of the members matters, as they are built from top to bottom: the writer needs the
    // studio, and the editor needs both.
    struct Song {
        TestStudio studio;
        SafeWriter writer{studio.mac};
        SessionEditor editor{studio.files, writer, BlockSchema::bundled(studio.mac)};
        QByteArray file;
        Song(const QString &path, const BounceSample &bounce) : file(session(bounce))
        {
            studio.put(path, file);
        }
    };

private Q_SLOTS:
    void reads()
    {
        // The two copies of the file type disagree here: 3 in the first, 4 in the second. So
        // fileTypeName() follows the second, while fileType() gives nothing. The rate of 32000 is
        // read as it stands, although apply() refuses it as a new value.
        const BounceSample saved{.destination = 2,
                                 .folder = {"Users", "mé"},
                                 .fileName = "Final",
                                 .type = 3,
                                 .fileFormat = 9,
                                 .sampleRate = 32000,
                                 .padToFrame = true,
                                 .secondType = "\x04"};
        const BounceMix mix = Song(path, saved).editor.bounceMix(path);
        QCOMPARE(mix.destination(), Destination::Directory);
        QCOMPARE(mix.folderPath(), "Users/mé");
        QCOMPARE(mix.fileName, "Final");
        QCOMPARE(mix.subfolder, "Bounced Files");
        QCOMPARE(mix.sampleRate, 32000u);
        QCOMPARE(mix.bitDepth(), "24-bit");
        QCOMPARE(mix.fileFormatCode, 9);
        QCOMPARE(mix.fileTypeName(), "AIFF"); // the second copy is what Pro Tools shows
        QVERIFY(!mix.fileType() && mix.canChangeFileType() && !mix.tailSubPosition);
        QCOMPARE(mix.padToFrame, true);

        // Destination 5 is unknown and reads as none. Without a subfolder, the padding setting
        // isn't found either, and the type can't be changed.
        const BounceMix old =
            Song(path, {.destination = 5, .type = 8, .subfolder = {}}).editor.bounceMix(path);
        QVERIFY(!old.destination() && !old.hasSavedFolder() && !old.subfolder && !old.padToFrame);
        QCOMPARE(old.fileTypeName(), "MP3");
        QVERIFY(!old.canChangeFileType());
        QVERIFY(!Song(path, {.subfolder = "a\tb"}).editor.bounceMix(path).subfolderRange);
    }

    void changesOnlyWhatIsAsked_data()
    {
        QTest::addColumn<BounceSample>("bounce");
        QTest::addColumn<BounceEdit>("edit");
        QTest::addColumn<Changes>("changes");
        const auto row = [](const char *name, const BounceSample &bounce, const BounceEdit &edit,
                            const Changes &changes) {
            QTest::newRow(name) << bounce << edit << changes;
        };
        // The rate is stored with its lowest byte first: 44100 is 44 AC and 48000 is 80 BB. The
        // higher bytes are zero in both, so just places 15 and 16 differ.
        row("rate", {.sampleRate = 44100}, {.sampleRate = 48000}, {{15, 0x80}, {16, 0xBB}});
        row("destination", {}, {.destination = Destination::Prompt}, {{35, 1}});
        row("AIFF", {}, {.fileType = FileType::Aiff}, {{11, 4}, {64, 4}, {65, 2}});
        // The first copy, at place 11, is WAV already and so is missing from the changes. The
        // second goes from 04 02 to 03 00.
        row("WAV, the copies differ", {.secondType = QByteArray("\x04\x02")},
            {.fileType = FileType::Wav}, {{64, 3}, {65, 0}});
        row("MP3 becomes WAV", {.type = 8, .secondType = QByteArray("\x08")},
            {.fileType = FileType::Wav}, {{11, 3}, {64, 3}});
        row("format and depth", {}, {.fileFormat = 1, .bitDepth = 16}, {{12, 1}, {13, 16}});
        row("padding", {}, {.padToFrame = true}, {{61, 1}});
        // Each value asked for is there already. The slash at the end of "Bounced Files/" doesn't
        // count as a difference, and there is no saved folder to clear.
        row("as it is", {.destination = 1, .sampleRate = 96000},
            {.destination = Destination::Prompt,
             .subfolder = "Bounced Files/",
             .clearSavedFolder = true,
             .fileType = FileType::Wav,
             .sampleRate = 96000,
             .padToFrame = false},
            {});
    }
    void changesOnlyWhatIsAsked()
    {
        QFETCH(BounceSample, bounce);
        QFETCH(BounceEdit, edit);
        QFETCH(Changes, changes);
        Song song(path, bounce);
        const auto date = song.studio.files.info(path)->modified;
        const qint64 start = song.editor.bounceMix(path).blockStart;
        const auto backup = song.editor.apply(edit, path).backup;
        QCOMPARE(backup.has_value(), !changes.isEmpty());
        // Without a backup the file must not even have been rewritten with the same bytes, which
        // the date would show.
        if (!backup) QCOMPARE(song.studio.files.info(path)->modified, date);

        // Places count in unscrambled bytes, so both files are decoded before they are compared.
        const QByteArray before = SessionFile::decode(song.file).bytes;
        const QByteArray after = SessionFile::decode(song.studio.get(path)).bytes;
        QCOMPARE(after.size(), before.size());
        // quint8 keeps bytes from 0x80 on positive. As a signed char, 0x80 would go into the map
        // as -128 and not match the 128 in the table.
        Changes found;
        for (qint64 i = 0; i < before.size(); ++i)
            if (before[i] != after[i]) found.insert(i - start, quint8(after[i]));
        QCOMPARE(found, changes);
    }

    void changesLengths_data()
    {
        // The sample's own subfolder, "Bounced Files", has 13 characters. These have 36 and 1, so
        // the text has to grow in one row and shrink in the other.
        QTest::addColumn<QString>("folder");
        QTest::newRow("longer") << "Bounces/For the client, second round";
        QTest::newRow("shorter") << "B";
    }
    void changesLengths()
    {
        QFETCH(QString, folder);
        // The session starts with a saved folder and file name so that clearing has something to
        // remove. The file it is compared with at the end is built without them, so a leftover
        // byte or an old length would show.
        Song song(path, {.folder = {"Users", "anna"}, .fileName = "Final"});
        const auto backup =
            song.editor
                .apply({.subfolder = folder, .clearSavedFolder = true, .padToFrame = true}, path)
                .backup;
        QCOMPARE(song.studio.get(*backup), song.file);

        BounceMix expected = song.editor.bounceMix(path);
        QCOMPARE(expected.subfolder, folder);
        QVERIFY(!expected.hasSavedFolder() && *expected.padToFrame);
        // As if Pro Tools had saved it so.
        const QByteArray same = session({.subfolder = folder.toLatin1(), .padToFrame = true});
        QCOMPARE(song.studio.get(path), same);
    }

    void refuses_data()
    {
        QTest::addColumn<BounceSample>("bounce");
        QTest::addColumn<BounceEdit>("edit");
        QTest::addColumn<QString>("message");
        const auto row = [](const char *message, const BounceSample &bounce,
                            const BounceEdit &edit) {
            QTest::newRow(message) << bounce << edit << QString(message);
        };
        const char *letters =
            "The folder name can only use plain letters, numbers and punctuation.";
        // Unlike the MP3 row above that succeeds, this session has no second copy of the type, so
        // it can't be changed.
        row("Song.ptx: its export type (MP3) can't be changed here yet, so nothing was changed.",
            {.type = 8, .secondType = {}}, {.fileType = FileType::Wav});
        // The destination alone would be fine. One unknown value refuses the whole edit, and the
        // valid part isn't written either.
        row("Unknown file format 4.", {}, {.destination = Destination::Prompt, .fileFormat = 4});
        row("Unknown bit depth 8.", {}, {.bitDepth = 8});
        row("Unknown sample rate 32000.", {}, {.sampleRate = 32000});
        // Asking for false is not the same as leaving the setting out: a setting that isn't in the
        // file can't be confirmed as off, so the edit is refused.
        row("Song.ptx: Pad To Frame Boundary wasn't found, so nothing was changed.",
            {.padToFrame = {}}, {.padToFrame = false});
        row("Song.ptx: the Bounce Mix subfolder wasn't found, so nothing was changed.",
            {.subfolder = "\x80"}, {.subfolder = "Stems"});
        // In turn: empty, starting with a slash, a letter outside ASCII, and a line break. A slash
        // inside a name or at its end is accepted elsewhere in these tests.
        for (const char *folder : {"", "/Stems", "Übung", "a\nb"})
            row(letters, {}, {.subfolder = folder});
    }
    void refuses()
    {
        QFETCH(BounceSample, bounce);
        QFETCH(BounceEdit, edit);
        QFETCH(QString, message);
        Song song(path, bounce);
        // The message alone isn't enough. The stored bytes must be the old ones, and with no
        // backup left behind, the refusal has come before the writer kept one.
        QCOMPARE(failureOf([&] { song.editor.apply(edit, path); }), message);
        QCOMPARE(song.studio.get(path), song.file);
        QVERIFY(song.writer.backups(path).isEmpty());
    }

    void refusesWhatItDoesntKnow()
    {
        // A block is named by its type in hex and its number among blocks of that type, counted
        // from 0. An empty sample has no 204b, so 204b#0 is missing.
        Song song(path, {});
        song.studio.put(path, SessionSample::make({}));
        QCOMPARE(failureOf([&] { song.editor.bounceMix(path); }),
                 "Block 204b#0 is not in this file.");
        song.studio.put(path, "text");
        QCOMPARE(failureOf([&] { song.editor.bounceMix(path); }),
                 "This isn't a Pro Tools session or template file.");
    }

    void noticesAChangeElsewhere()
    {
        Song song(path, {});
        const auto schema = BlockSchema::bundled(song.studio.mac);
        const QByteArray plain = SessionFile::decode(song.file).bytes;
        // Runs the check on the plain session and a changed one, with the Bounce Mix block as the
        // one that may differ.
        const auto failure = [&](const QByteArray &bytes) {
            return failureOf([&] {
                SessionCheck{"Song.ptx", BounceMix::block}(PrefsFile(plain, schema),
                                                           PrefsFile(bytes, schema));
            });
        };
        // The same length, but in a block that wasn't to be changed: "after" is the first block of
        // type 1001. Replacing works on a copy, as it would otherwise alter `plain` too.
        QVERIFY(failure(QByteArray(plain).replace("after", "After")).contains("touched 1001#0"));
        // Four more bytes without a new block length break the structure itself, which is reported
        // as a matter of health.
        QVERIFY(failure(QByteArray(plain).replace("after", "afterwards")).contains("healthy"));
    }

    void putsBackWhatDidntRevert()
    {
        Song song(path, {});
        // The sample's destination isn't Prompt, so this edit changes a byte and there is a backup
        // to take from the optional.
        const QString backup =
            *song.editor.apply({.destination = Destination::Prompt}, path).backup;
        const QByteArray changed = song.studio.get(path);
        song.studio.files.damage("Song/Song.ptx");
        // After the damaged write, the file goes back to its state just before the revert, which
        // is `changed` and not the backup. The second revert then succeeds with the same backup,
        // so a failed try must not use it up.
        QCOMPARE(failureOf([&] { SessionEditor::revert(song.writer, path, backup); }),
                 "Song.ptx didn't read back as the backup, so the file as it was before was put "
                 "back.");
        QCOMPARE(song.studio.get(path), changed);
        SessionEditor::revert(song.writer, path, backup);
        QCOMPARE(song.studio.get(path), song.file);
    }
};

// Runs with an event loop but without a GUI. The .moc file has to be included after the class,
// because a Q_OBJECT class in a .cpp file has no header through which its generated code would be
// built.
QTEST_GUILESS_MAIN(SessionEditorTest)
#include "SessionEditorTest.moc"
