/*
 * Checks that SafeWriter never loses what a file held. A replacement names the path, the contents
 * expected there, the new contents and a reason; it goes ahead only if the expectation still
 * holds, backs the old contents up first and returns a receipt for putBack. The tests arrange a
 * fault, a change by others or several writers at once, and then look at what is on the disk.
 * Backups of all files share one folder, where a record called .origins says which belongs to
 * whom. swapIn takes no expected contents.
 */
#include "KestovanKit/Base/SafeWriter.h"
#include "Fixtures/SeveralMacs.h"
#include "KestovanKit/Base/SwapIn.h"
#include "KestovanKit/Base/TextRules.h"

using Step = ReplaceError::Step;
using Call = StudioFiles::Call;
using Kind = FileError::Kind;

class SafeWriterTest : public QObject {
    Q_OBJECT

    const QString song = "/Users/anna/Documents/A/Mix.ptx";
    // It has the same file name as the song but another folder, so their backups can't be told
    // apart by that name alone.
    const QString other = "/Users/anna/Documents/B/Mix.ptx";

    // The startup disk can exchange two files.
    void disks() const
    {
        // The column is called song like the member, so in the tests that fetch it the row's path
        // hides the member's.
        QTest::addColumn<QString>("song");
        QTest::newRow("startup disk") << song;
        QTest::newRow("server") << "/Volumes/SERVER/Mix.ptx";
    }

private Q_SLOTS:
    void replacesAndPutsBack()
    {
        TestStudio studio;
        SafeWriter writer(studio.mac);
        studio.put(song, "old");
        // The reason becomes part of the backup's name. A slash can't stand in a file name, so
        // test/1 turns into test-1.
        const auto receipt = writer.replace({song, "old", "new", "before a test/1"});
        QCOMPARE(studio.get(song), "new");
        QCOMPARE(*receipt.backup,
                 writer.backupFolder() + "/Mix.ptx 2025-03-14 10.26.53 · before a test-1");
        QCOMPARE(studio.get(*receipt.backup), "old");

        // With a minute between them, the two backups have different times in their names. Putting
        // back is itself a replacement that saves what it takes away, so "new" is then the latest
        // backup.
        studio.clock.advance(std::chrono::minutes(1));
        writer.putBack(receipt, "before undo");
        QCOMPARE(studio.get(song), "old");
        QCOMPARE(studio.get(writer.backups(song).first().path), "new");

        // No expected contents means that there is no file yet, so there is nothing to back up.
        // Putting that back means taking the file away, and it goes to the Trash, where it can
        // still be fetched.
        const auto made = writer.replace({other, {}, "fresh", ""});
        QVERIFY(!made.backup);
        writer.putBack(made, "before undo");
        QVERIFY(!studio.files.exists(other));
        QCOMPARE(studio.get("/Users/anna/.Trash/Mix.ptx"), "fresh");
    }

    void leavesTheFileAsItWas_data()
    {
        QTest::addColumn<int>("step");
        QTest::addColumn<std::function<void(TestStudio &)>>("fault");
        const auto row = [&](const char *name, Step step, std::function<void(TestStudio &)> fault) {
            QTest::newRow(name) << int(step) << fault;
        };
        // The fault is applied after the song is stored and before it is replaced, so here the
        // contents no longer match what the writer is told to expect.
        row("changed meanwhile", Step::Changed, [this](auto &s) { s.put(song, "theirs"); });
        row("unreadable", Step::Backup,
            [](auto &s) { s.files.fail(Call::Read, "A/Mix", Kind::NoPermission); });
        row("no backup", Step::Backup,
            [](auto &s) { s.files.fail(Call::Copy, "Mix", Kind::NoSpace); });
        // A fault strikes paths containing the given text. ".Mix.ptx" is the hidden file that
        // first takes the new contents, and "A/Mix" is the song itself, so the two can fail
        // separately.
        row("disk full", Step::Write,
            [](auto &s) { s.files.fail(Call::Create, ".Mix.ptx", Kind::NoSpace); });
        row("not swapped", Step::Write,
            [](auto &s) { s.files.fail(Call::Replace, "A/Mix", Kind::Other); });
        // No call reports an error in this case. Only reading the file again shows the damage, and
        // the old contents have to be brought back.
        row("lands damaged", Step::ReadBack, [](auto &s) { s.files.damage("A/Mix"); });
    }
    void leavesTheFileAsItWas()
    {
        QFETCH(int, step);
        QFETCH(std::function<void(TestStudio &)>, fault);
        TestStudio studio;
        SafeWriter writer(studio.mac);
        studio.put(song, "what was there");
        fault(studio);
        // If somebody else has saved meanwhile, "as it was" means their contents and not those the
        // writer expected.
        const QByteArray before = step == int(Step::Changed) ? "theirs" : "what was there";
        try {
            writer.replace({song, "what was there", "the new contents", "test"});
            QFAIL("it was replaced");
        } catch (const ReplaceError &error) {
            QCOMPARE(int(error.step), step);
            // Callers rely on this flag to tell people that the file holds what it held before.
            QVERIFY(error.asBefore);
        }
        QCOMPARE(studio.get(song), before);
        // Hidden files are listed as well, so a half-written one left beside the song would be
        // noticed.
        QCOMPARE(studio.files.list("/Users/anna/Documents/A", FileOps::Hidden::Show),
                 QStringList{"Mix.ptx"});
    }

    void tellsOfADiskThatTakesNothing()
    {
        using State = StudioFiles::State;
        for (const State state : {State::Full, State::ReadOnly, State::Closed}) {
            TestStudio studio;
            SafeWriter writer(studio.mac);
            studio.put(song, "old");
            const QString fresh = parentFolder(song) + "/New.ptx";
            {
                // The disk is sick only while this object lives. The block ends before the
                // contents are read, since a closed folder couldn't be read at all.
                const Subscription sick = studio.files.set(state, parentFolder(song));
                QVERIFY(!failureOf([&] { writer.replace({song, "old", "new", ""}); }).isEmpty());
                QVERIFY(!failureOf([&] { writer.replace({fresh, {}, "new", ""}); }).isEmpty());
                QVERIFY(!failureOf([&] { writer.swapIn(song, "new"); }).isEmpty());
                // What can't be looked at isn't gone.
                QVERIFY(studio.files.exists(song));
                // Nothing was created in any state. But a closed folder can't be looked into, so
                // exists says yes even for this file, as a no would claim more than is known.
                QCOMPARE(studio.files.exists(fresh), state == State::Closed);
            }
            QCOMPARE(studio.get(song), "old");
            QCOMPARE(studio.files.list(parentFolder(song), FileOps::Hidden::Show),
                     QStringList{"Mix.ptx"});
        }
    }

    void neverWritesOverWhatOthersSaveMeanwhile_data() { disks(); }
    void neverWritesOverWhatOthersSaveMeanwhile()
    {
        QFETCH(QString, song);
        // Lets somebody else save at each file call in turn. If a replacement makes 5 calls,
        // moments 0 to 4 each get a save; at moment 5 the count is no longer above the moment, no
        // save took place, and the loop ends.
        for (int moment = 0;; ++moment) {
            TestStudio studio;
            SafeWriter writer(studio.mac);
            studio.put(song, "old");
            int calls = 0;
            studio.files.onCall = [&](Call, const QString &) {
                // The count goes up before the save, so calls made by the save itself can't set
                // off another one.
                if (calls++ == moment) studio.put(song, "theirs");
            };
            // Whether it fails depends on the moment, so the result isn't looked at. What counts
            // is that the other's contents are there in the end.
            failureOf([&] { writer.replace({song, "old", "ours", ""}); });
            // Taken away before the count is compared and the song is read, so that reading is not
            // counted as part of the replacement.
            studio.files.onCall = {};
            if (calls <= moment) break;
            QCOMPARE(studio.get(song), "theirs");
        }
    }

    void whatSeveralMacsSaveAtOnceIsThereOrInABackup_data() { disks(); }
    void whatSeveralMacsSaveAtOnceIsThereOrInABackup()
    {
        QFETCH(QString, song);
        TestStudio studio;
        SeveralMacs macs(studio);
        studio.put(song, "start");
        // One set for each Mac, so that none adds to the set of another while they save at once.
        std::array<QSet<QByteArray>, 3> saved;
        macs.save([&](size_t mac, int) {
            // A new identifier as contents makes each save unique, so it can be traced afterwards.
            // Another Mac may save between this reading and the replacement; the replacement then
            // fails and isn't counted as saved.
            const QByteArray before = studio.get(song), now = studio.system.uuid().toUtf8();
            const SafeWriter &writer = macs.writers[mac];
            if (failureOf([&] { writer.replace({song, before, now, ""}); }).isEmpty())
                saved[mac] << now;
        });
        // Collects what the song holds now and all its backups as each writer sees them. What was
        // reported as saved but is missing here has been lost.
        QSet<QByteArray> kept{studio.get(song)};
        for (const SafeWriter &writer : macs.writers)
            for (const auto &backup : writer.backups(song))
                kept << studio.get(backup.path);
        for (const auto &one : saved)
            QCOMPARE(one - kept, QSet<QByteArray>());
    }

    // Pro Tools, or the service that brings what other Macs save.
    void keepsWhatProgramsSaveThatAskForNoLock()
    {
        TestStudio studio;
        studio.put(song, "start");
        // The highest number that our side has read. "start" and "ours" read as 0 and so don't
        // lower it.
        std::atomic<int> seen = 0;
        std::atomic<bool> over = false;
        auto ours = std::async(std::launch::async, [&] {
            while (!over) {
                const QByteArray before = studio.get(song);
                seen = std::max(seen.load(), before.toInt());
                // The contents just read are passed as those to be replaced. If a number arrives
                // in between, it must not be written over unseen.
                swapInFor(studio.mac, song, before, "ours");
            }
        });
        const QDeadlineTimer end(std::chrono::seconds(2));
        int saved = 0;
        // A new number is saved only after the last one was seen. A lost number leaves seen behind
        // for 20 seconds, which ends both loops and makes the comparison below fail.
        while (seen == saved && !end.hasExpired()) {
            studio.put(other, QByteArray::number(++saved));
            // The program's way of saving: a finished file takes the song's place, without asking
            // the writer or waiting for it.
            studio.files.replaceItem(song, other);
            const QDeadlineTimer lost(std::chrono::seconds(20));
            while (seen < saved && !lost.hasExpired())
                std::this_thread::yield();
        }
        // Has to come before get(), which waits for a thread that otherwise never ends.
        over = true;
        ours.get();
        QCOMPARE(seen, saved);
    }

    void replacesAllOrNone()
    {
        TestStudio studio;
        SafeWriter writer(studio.mac);
        studio.put(song, "1");
        studio.put(other, "2");
        // The last of three replacements fails, when the song has been replaced and the new file
        // made. Both have to be undone: the song gets "1" back and the new file goes.
        studio.files.fail(Call::Replace, "B/Mix", Kind::NoSpace);
        const QString text = failureOf([&] {
            writer.replaceAll({{song, "1", "one", ""},
                               {"/Users/anna/new.txt", {}, "new", ""},
                               {other, "2", "two", ""}});
        });
        QVERIFY(text.startsWith("Nothing was changed: There isn't enough space"));
        QCOMPARE(studio.get(song), "1");
        QCOMPARE(studio.get(other), "2");
        QVERIFY(!studio.files.exists("/Users/anna/new.txt"));

        // "Nothing was changed" isn't said when a file couldn't be put back.
        studio.files.fail(Call::Replace, "B/Mix", Kind::NoSpace);
        // This failure has to spare the first replacement of the song and strike when it is put
        // back. The song then keeps "one", so the message must name it and the copy that holds its
        // old contents.
        studio.files.fail(Call::Replace, "A/Mix", Kind::NoSpace, 1, 1);
        const QString truth = failureOf(
            [&] { writer.replaceAll({{song, "1", "one", ""}, {other, "2", "two", ""}}); });
        QVERIFY2(truth.startsWith("There isn't enough space"), qPrintable(truth));
        QVERIFY(truth.contains("These couldn't be put back: “Mix.ptx” (its copy is “"));

        // The one that failed was put back; the one before it wasn't.
        studio.put(song, "1");
        studio.files.damage("B/Mix");
        studio.files.fail(Call::Replace, "A/Mix", Kind::NoSpace, 1, 1);
        const QString mixed = failureOf(
            [&] { writer.replaceAll({{song, "1", "one", ""}, {other, "2", "two", ""}}); });
        QCOMPARE(studio.get(other), "2");
        QVERIFY2(mixed.endsWith("”)."), qPrintable(mixed));
    }

    void leavesNoTraceOfItsOwnFiles()
    {
        TestStudio studio;
        SafeWriter writer(studio.mac);
        studio.put(song, "1");
        // Builds the name of a hidden file left behind by a write that many hours ago. The time is
        // part of the name, in seconds.
        const auto left = [&](int hours) {
            return "/Users/anna/Documents/A/.Mix.ptx.kestovan-" +
                   QString::number(studio.clock.now().addSecs(-3600 * hours).toSecsSinceEpoch()) +
                   "-1";
        };
        // After 25 hours the file counts as abandoned and is cleared away. After one hour somebody
        // may still be writing it, so it stays.
        const QString old = left(25), fresh = left(1);
        studio.put(old, "half");
        studio.put(fresh, "half");
        // This name also contains .kestovan- but belongs to something else, so clearing up must
        // not touch it.
        const QString others = "/Users/anna/Documents/A/.Rigs.kestovan-rigs.icloud";
        studio.put(others, "");
        studio.files.fail(Call::Create, "A/.Mix", Kind::NoSpace);
        QCOMPARE(failureOf([&] { writer.swapIn(song, "2"); }),
                 "There isn't enough space on the disk for “Mix.ptx”.");
        writer.swapIn(song, "2");
        QVERIFY(!studio.files.exists(old) && studio.files.exists(fresh));
        QVERIFY(studio.files.exists(others));
        const QStringList inTrash = studio.files.list("/Users/anna/.Trash");
        // One item is listed in the Trash, and it has the song's visible name, not the hidden name
        // of a file left behind.
        QCOMPARE(inTrash.size(), 1);
        QVERIFY(inTrash.first().startsWith("Mix.ptx"));
    }

    void writesBesideWhatALinkPointsAt()
    {
        TestStudio studio;
        SafeWriter writer(studio.mac);
        studio.put(song, "old");
        const QString link = "/Users/anna/Link.ptx";
        // The link's target is relative to /Users/anna. real() gives the place where the studio
        // truly keeps the link.
        QVERIFY(QFile::link("Documents/A/Mix.ptx", studio.files.real(link)));
        // Only creating a file beside the song fails, not beside the link. That the first
        // replacement fails shows where the new contents are written; the fault is then used up
        // and the second one succeeds.
        studio.files.fail(Call::Create, "Documents/A/.Mix", Kind::NoSpace);
        QVERIFY(!failureOf([&] { writer.replace({link, "old", "new", ""}); }).isEmpty());
        writer.replace({link, "old", "new", ""});
        QCOMPARE(studio.get(song), "new");
        // Had the link itself been replaced, it would now be a plain file and the song would still
        // hold "old".
        QCOMPARE(int(studio.files.info(link)->type), int(FileInfo::Type::Link));
    }

    void keepsSongsOfOneNameApart()
    {
        TestStudio studio;
        SafeWriter writer(studio.mac);
        studio.put(song, "a");
        studio.put(other, "b");
        const QString first = writer.backup(song), second = writer.backup(other, "x");
        QCOMPARE(writer.backups(song).size(), 1);
        QCOMPARE(writer.backups(song).first().path, first);
        QCOMPARE(writer.backups(other).first().path, second);
        // One from before there were records shows for both, as of unknown origin.
        studio.put(writer.backupFolder() + "/Mix.ptx 2020-01-01 12.00.00", "?");
        for (const QString &path : {song, other}) {
            QCOMPARE(writer.backups(path).size(), 2);
            QVERIFY(writer.backups(path).first().originKnown);
            QVERIFY(!writer.backups(path).last().originKnown);
        }
    }

    void backupsGoWithAFileThatMoves()
    {
        TestStudio studio;
        SafeWriter writer(studio.mac);
        studio.put(song, "a");
        studio.put(other, "b");
        const QString copy = writer.backup(song), load = writer.backupForLoad(song, "");
        writer.backup(other);
        const auto paths = [&](const QString &path) {
            QStringList found;
            for (const auto &backup : writer.backups(path))
                found << backup.path;
            return found;
        };
        const QString moved = "/Volumes/TRAVEL/Songs/Remix.ptx";
        // First the file moves, then the folder it is in: A/Mix.ptx becomes A/Remix.ptx on the
        // other volume and then Songs/Remix.ptx. The backups have to follow both steps, also when
        // the folder is given with a slash at its end.
        QVERIFY(writer.moved(song, "/Volumes/TRAVEL/A/Remix.ptx"));
        QVERIFY(writer.moved("/Volumes/TRAVEL/A/", "/Volumes/TRAVEL/Songs"));
        QCOMPARE(paths(moved).size(), 2);
        QVERIFY(paths(moved).contains(copy) && paths(moved).contains(load));
        QCOMPARE(paths(song), QStringList());
        QCOMPARE(paths(other).size(), 1);

        // If the record can't be read, moved says so and changes nothing: the backups are still
        // found under the path they had.
        studio.files.fail(Call::Read, ".origins", Kind::NoPermission);
        QVERIFY(!writer.moved(moved, song));
        QCOMPARE(paths(moved).size(), 2);
    }

    void trimsOnlyWhatNobodyNeeds()
    {
        TestStudio studio;
        SafeWriter writer(studio.mac);
        writer.setKeepCount(2);
        studio.put(song, "a");
        const QString first = writer.backup(song);
        // While this object lives, the first backup is kept in addition to the two that the count
        // allows.
        const Subscription needed = writer.keep(first);
        QStringList made;
        for (int i = 0; i < 3; ++i) {
            studio.clock.advance(std::chrono::minutes(1));
            made << writer.backup(song);
        }
        // The clock is set back: the copies made now look like the oldest.
        studio.clock.setNow(studio.clock.now().addYears(-3));
        made << writer.backup(song) << writer.backup(song);
        QVERIFY(studio.files.exists(first));
        for (int i = 0; i < made.size(); ++i)
            QCOMPARE(studio.files.exists(made[i]), i > 2);
    }

    // Two songs have files of one name, and something holds on to the record of whose is whose.
    void trimsNothingWhileItCantTellWhoseItIs()
    {
        TestStudio studio;
        SafeWriter writer(studio.mac);
        writer.setKeepCount(1);
        // This hides the member of the same name. What matters is that the file is called Mix.ptx
        // like the song.
        const QString other = "/Users/anna/Other/" + lastComponent(song);
        studio.put(song, "a");
        studio.put(other, "b");
        const QString first = writer.backup(song);
        studio.clock.advance(std::chrono::minutes(1));
        const QString second = writer.backup(other);
        // Without the record, both copies look like backups of one file. With a count of 1, the
        // older would go, although it is the only copy of its song, so nothing may be trimmed.
        studio.files.fail(Call::Read, ".origins", Kind::Other);
        QCOMPARE(writer.trashOldBackups(), QStringList());
        QVERIFY(studio.files.exists(first) && studio.files.exists(second));
    }

    void fitsLongNames()
    {
        TestStudio studio;
        SafeWriter writer(studio.mac);
        // Each pair of characters takes 6 bytes in UTF-8, so 32 pairs and .ptx make 192 + 4 bytes.
        // With the date and a reason of more than 200 bytes, the name would go far beyond the 255
        // that a file name may have.
        const QString name =
            "/Users/anna/" + QString::fromUtf8("録音").repeated(32) + ".ptx"; // 196 bytes
        studio.put(name, "a");
        const QString copy =
            writer.backup(name, "before loading " + QString::fromUtf8("録音").repeated(32));
        QVERIFY(copy.section('/', -1).toUtf8().size() <= 255);
        // The reason may be cut short, but its beginning has to stay readable, and the shortened
        // name must still be found as a backup of this file.
        QVERIFY(SafeWriter::backupReason(copy)->startsWith("before loading"));
        QCOMPARE(writer.backups(name).size(), 1);
        QCOMPARE(writer.replace({name, "a", "b", QString(300, 'x')}).path, name);
    }
};

QTEST_GUILESS_MAIN(SafeWriterTest)
#include "SafeWriterTest.moc"
