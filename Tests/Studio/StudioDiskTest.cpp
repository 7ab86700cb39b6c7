/*
 * Tries the studio's disk, which keeps its files in a real folder while the programs see Mac paths
 * such as /Users/anna. Files come in from outside, drives are mounted and ejected, and items are
 * trashed and copied. The tests for watched folders mix two kinds of time: real notices from the
 * file system, and the studio's own clock, on which the quiet time of 400 ms passes. runUntil()
 * drives both until a condition holds, and clock.step() tells whether something was still waiting.
 */
#include "Fixtures/TestStudio.h"

using namespace std::chrono_literals;

// Drives that come and go, the Trash, copies, and folders that are watched.
class StudioDiskTest : public QObject {
    Q_OBJECT

private Q_SLOTS:
    void takesWhatIsBroughtFromOutside()
    {
        TestStudio studio;
        QTemporaryDir outside;
        QFile file(outside.filePath("Mix.kestovan"));
        QVERIFY(file.open(QIODevice::WriteOnly) && file.write("mix") == 3);
        // Closing writes out what QFile still holds in its buffer. Without it, receive() could
        // copy an empty file.
        file.close();
        QCOMPARE(studio.files.receive(file.fileName()), "/Users/anna/Downloads/Mix.kestovan");
        // The name is taken by now, so the second copy gets "2 " in front and the first one stays.
        QCOMPARE(studio.files.receive(file.fileName()), "/Users/anna/Downloads/2 Mix.kestovan");
        QCOMPARE(studio.get("/Users/anna/Downloads/2 Mix.kestovan"), "mix");
        studio.put("/Users/anna/a", "a");
        // A real path that lies inside the studio's own folder is given back as its studio path,
        // not brought to Downloads.
        QCOMPARE(studio.files.receive(studio.files.real("/Users/anna/a")), "/Users/anna/a");
        QVERIFY(!studio.files.receive(outside.filePath("nothing")));
    }

    void drivesComeBackWithWhatIsOnThem()
    {
        TestStudio studio;
        QStringList log;
        auto &workspace = studio.workspace;
        const auto came =
            workspace.mounted.subscribe([&](const QString &path) { log << "+" + path; });
        const auto went =
            workspace.unmounted.subscribe([&](const QString &path) { log << "-" + path; });
        workspace.mount("TRAVEL");
        studio.files.create("/Volumes/TRAVEL/Anna.kestovan", "hers");
        workspace.eject("TRAVEL");
        QVERIFY(!studio.files.exists("/Volumes/TRAVEL/Anna.kestovan"));
        QCOMPARE(workspace.volumes(), QStringList());
        // The drive is gone already, so this must do nothing. The log at the end proves it with
        // one "-" between two "+".
        workspace.eject("TRAVEL");
        workspace.mount("TRAVEL");
        QCOMPARE(workspace.volumes(), QStringList{"/Volumes/TRAVEL"});
        QCOMPARE(studio.get("/Volumes/TRAVEL/Anna.kestovan"), "hers");
        QCOMPARE(log, (QStringList{"+/Volumes/TRAVEL", "-/Volumes/TRAVEL", "+/Volumes/TRAVEL"}));
    }

    void trashKeepsEverything()
    {
        TestStudio studio;
        studio.workspace.mount("TRAVEL");
        // Two files of the same name are trashed one after the other. Reading "1" and then "2"
        // shows that the second didn't replace the first, and each stays on the volume it came
        // from.
        for (const QString &folder : {QString("/Users/anna/Desktop"), QString("/Volumes/TRAVEL")}) {
            studio.put(folder + "/a.txt", "1");
            const QString first = studio.files.trash(folder + "/a.txt");
            studio.put(folder + "/a.txt", "2");
            const QString second = studio.files.trash(folder + "/a.txt");
            QCOMPARE(studio.get(first) + studio.get(second), "12");
            QCOMPARE(Places::volume(second), Places::volume(folder));
        }
    }

    void copiesKeepDatesAndPermissions()
    {
        TestStudio studio;
        const QString tool = "/Applications/A.app/Contents/MacOS/A", copy = "/Applications/B.app";
        studio.put(tool, "#!");
        QFile file(studio.files.real(tool));
        // setFileTime() needs an open file. It is opened before the permissions change, as they
        // then no longer allow writing.
        QVERIFY(file.open(QIODevice::ReadWrite));
        // A date long past can't be mistaken for the moment of copying.
        const QDateTime date(QDate(2019, 5, 4), QTime(3, 2, 1), Qt::UTC);
        QVERIFY(file.setFileTime(date, QFileDevice::FileModificationTime));
        QVERIFY(file.setPermissions(QFileDevice::ReadOwner | QFileDevice::ExeOwner));
        // The link's target is relative to its own folder, so it also works inside the copy. It
        // must arrive as a link, not as a second file with the contents of A.
        QFile::link("A", studio.files.real("/Applications/A.app/Contents/MacOS/Link"));

        studio.files.copy("/Applications/A.app", copy);
        const QString copied = copy + "/Contents/MacOS/A";
        QCOMPARE(studio.files.info(copied)->modified, date);
        QVERIFY(QFile(studio.files.real(copied)).permissions() & QFileDevice::ExeOwner);
        QVERIFY(studio.files.info(copy + "/Contents/MacOS/Link")->type == FileInfo::Type::Link);
    }

    void tellsOfChangesOnceItIsQuiet()
    {
        TestStudio studio;
        const QString folder = "/Users/anna/Documents", file = folder + "/notes";
        studio.put(file, "1");
        int changes = 0;
        const auto watcher = studio.files.watcher(400ms, [&changes] { ++changes; });
        // A path that doesn't exist may be among those watched and must not disturb the others.
        watcher->watch({folder, file, "/nowhere"});
        // Two new files in quick succession make one report, as the quiet time isn't over when the
        // second comes. The later append makes the second report, and then nothing may be waiting.
        studio.put(folder + "/new", "");
        studio.put(folder + "/newer", "");
        studio.runUntil([&] { return changes > 0; });
        studio.files.append(file, "2");
        studio.runUntil([&] { return changes > 1; });
        QVERIFY(!studio.clock.step());
        QCOMPARE(changes, 2);
    }

    void tellsOfAChangeSeenBeforeOthersAreWatched()
    {
        TestStudio studio;
        const QString documents = "/Users/anna/Documents", desktop = "/Users/anna/Desktop";
        int changes = 0;
        const auto watcher = studio.files.watcher(400ms, [&changes] { ++changes; });
        watcher->watch({documents});
        studio.put(documents + "/new", "");
        // Waits for the real notice to arrive, but doesn't move the studio's clock, so the report
        // is still pending when the watched folders change.
        QCoreApplication::processEvents(QEventLoop::WaitForMoreEvents);
        // New folders must not discard that pending report. The next step of the clock delivers
        // it, which makes one.
        watcher->watch({desktop});
        QVERIFY(studio.clock.step());
        QCOMPARE(changes, 1);
        studio.put(documents + "/newer", "");
        studio.put(desktop + "/new", "");
        studio.runUntil([&] { return changes == 2; });
        QVERIFY(!studio.clock.step());
    }

    void aWatchedFileStaysWatchedWhenAnotherReplacesIt()
    {
        TestStudio studio;
        const QString file = "/Users/anna/Documents/notes";
        studio.put(file, "1");
        int changes = 0;
        const auto watcher = studio.files.watcher(400ms, [&changes] { ++changes; });
        watcher->watch({file});
        // Another file takes over the path each time, so a watch tied to the old file would fall
        // silent after the first round. Three rounds show that the watch is renewed after each.
        for (const int reports : {1, 2, 3}) {
            studio.put("/Users/anna/Documents/.new", "2");
            studio.files.replaceItem(file, "/Users/anna/Documents/.new");
            studio.runUntil([&] { return changes >= reports; });
        }
    }
};

QTEST_GUILESS_MAIN(StudioDiskTest)
#include "StudioDiskTest.moc"
