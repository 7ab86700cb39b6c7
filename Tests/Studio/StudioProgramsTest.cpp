#include "Fixtures/TestStudio.h"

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
        for (const QString &path : paths)
            studio.put(path, "written while it ran");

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
        const auto corner = [&] { return studio.dock.value("wvous-tl-corner", "com.apple.dock"); };
        studio.defaults.set("wvous-tl-corner", 5, "com.apple.dock");
        QVERIFY(!corner());
        QCOMPARE(studio.processes.run("/usr/bin/killall", {"Finder"}), 1);
        QVERIFY(!corner());
        QCOMPARE(studio.processes.run("/usr/bin/killall", {"Dock"}), 0);
        QCOMPARE(corner(), Value(5));
        QVERIFY(!studio.processes.run("/bin/rm", {"-r", "/"}));
    }
};

QTEST_GUILESS_MAIN(StudioProgramsTest)
#include "StudioProgramsTest.moc"
