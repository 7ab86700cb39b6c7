/*
 * Checks simulated parts of the studio Mac other than Pro Tools: EuControl writing its files when
 * it ends, the Dock reading its settings on restart, ditto packing a folder, and the web answering
 * within a time limit. The tests reach them as a program would, through the workspace, the process
 * runner and mac.web. Where something waits, the studio's clock has to move on before the result
 * can be checked.
 */
#include "Fixtures/TestStudio.h"

#include <quazip/JlCompress.h>

using namespace std::chrono_literals;

// EuControl, and the parts of the system that take settings up when told to.
class StudioProgramsTest : public QObject {
    Q_OBJECT

private Q_SLOTS:
    void euControlWritesWhatItHolds()
    {
        TestStudio studio;
        auto &euControl = studio.euControl;
        const QStringList paths{euControl.configuration(), euControl.softKeys() + "/Edit.xml",
                                euControl.knobMaps() + "/EQ.xml"};
        for (const QString &path : paths)
            studio.put(path, "before");
        euControl.install("2024.10");
        euControl.start();
        studio.runUntil([&] { return euControl.isRunning(); });
        // The program started with "before" in these files and puts that back when it ends, so
        // changes made meanwhile are lost.
        for (const QString &path : paths)
            studio.put(path, "written while it ran");

        // With this set, terminate() is accepted but brings up the question, which is still there
        // two minutes later. The process ends after "Quit" is answered.
        euControl.asksBeforeEnd = {"A surface is still connected.", {"Cancel", "Quit"}};
        QVERIFY(studio.workspace.terminate(euControl.pid()));
        studio.clock.advance(2min);
        QVERIFY(euControl.alert());
        euControl.answer("Quit");
        studio.runUntil([&] { return euControl.pid() == 0; });
        for (const QString &path : paths)
            QCOMPARE(studio.get(path), "before");
    }

    void dockTakesSettingsUpWhenRestarted()
    {
        TestStudio studio;
        // Asks the Dock for the value it has taken up, not the stored one. The two differ until
        // the Dock is restarted, and killing Finder does not help.
        const auto corner = [&] { return studio.dock.value("wvous-tl-corner", "com.apple.dock"); };
        studio.defaults.set("wvous-tl-corner", 5, "com.apple.dock");
        QVERIFY(!corner());
        QCOMPARE(studio.processes.run("/usr/bin/killall", {"Finder"}).status, 1);
        QVERIFY(!corner());
        QCOMPARE(studio.processes.run("/usr/bin/killall", {"Dock"}).status, 0);
        QCOMPARE(corner(), Value(5));
        QVERIFY(!studio.processes.run("/bin/rm", {"-r", "/"}).status);
    }

    void packsAFolder()
    {
        TestStudio studio;
        studio.put("/private/tmp/Logs/Profiles/Änna.kestovan", "anna");
        // 3 << 20 is 3,145,728 bytes, in a hidden file that must be packed as well.
        studio.put("/private/tmp/Logs/.hidden", QByteArray(3 << 20, 'x'));
        const QStringList arguments{"-c",
                                    "-k",
                                    "--sequesterRsrc",
                                    "--keepParent",
                                    "/private/tmp/Logs",
                                    "/Users/anna/Desktop/Logs.zip"};
        const QString tool = "/usr/bin/ditto";
        QCOMPARE(studio.processes.run(tool, arguments).status, 0);
        QTemporaryDir unpacked;
        // JlCompress opens real files, so the studio's path has to be turned into the one on disk.
        const QString zip = studio.files.real(arguments.last());
        // Four entries: the folders Logs and Profiles and the two files. Logs is among them
        // because of --keepParent.
        QCOMPARE(JlCompress::extractDir(zip, unpacked.path()).size(), 4);
        QFile file(unpacked.filePath("Logs/Profiles/Änna.kestovan"));
        QVERIFY(file.open(QIODevice::ReadOnly));
        QCOMPARE(file.readAll(), "anna");
        QCOMPARE(QFileInfo(unpacked.filePath("Logs/.hidden")).size(), 3 << 20);

        QCOMPARE(studio.processes.run(tool, {"-c", "-k", "/nowhere", "/a.zip"}).status, 1);
        // The same arguments worked above, so the problem comes from the time limit alone.
        studio.processes.tooSlow << tool;
        QCOMPARE(studio.processes.run(tool, arguments).problem,
                 "“/usr/bin/ditto” took longer than 30 seconds.");
    }

    void webAnswersInTimeOrNotAtAll()
    {
        TestStudio studio;
        Scope scope;
        const Web::Request request{"https://kestovan.example/feed", "Kestovan/1"};
        const auto answer = [&] { return studio.await(studio.mac.web.get(scope, request)); };
        const auto before = studio.clock.steady();
        // Without a page for this address the request gives up empty after 20 s on the studio's
        // clock.
        QVERIFY(!answer());
        QCOMPARE(studio.clock.steady() - before, Clock::Duration(20s));
        studio.web.pages[request.url] = {200, "{}"};
        QCOMPARE(answer()->body, "{}");
        // The page is still there, but one second beyond the limit counts as no answer.
        studio.web.delay = 21s;
        QVERIFY(!answer());
    }
};

QTEST_GUILESS_MAIN(StudioProgramsTest)
#include "StudioProgramsTest.moc"
