#include "KestovanKit/Base/Reachability.h"
#include "Fixtures/TestStudio.h"

using namespace std::chrono_literals;

class ReachabilityTest : public QObject {
    Q_OBJECT

private Q_SLOTS:
    void foldersOfThisMacAreLookedAtDirectly()
    {
        TestStudio studio;
        Reachability reachability(studio.mac);
        studio.put("/Users/anna/Documents/file", "");
        QVERIFY(reachability.folderIsThere("/Users/anna/Documents/"));
        QVERIFY(!reachability.folderIsThere("/Users/anna/Documents/file"));
        QVERIFY(!reachability.folderIsThere("/Volumes/ELSEWHERE/Profiles"));
    }

    void aDriveNeverHoldsItsCallerUp()
    {
        TestStudio studio;
        const QString folder = "/Volumes/TRAVEL/Profiles";
        studio.workspace.mount("TRAVEL");
        studio.files.makePath(folder);
        Reachability reachability(studio.mac);
        int changes = 0;
        const auto changed = reachability.changed.subscribe([&] { ++changes; });

        QVERIFY(!reachability.folderIsThere(folder));
        studio.runUntil([&] { return changes == 1; });
        QVERIFY(reachability.folderIsThere(folder));

        // It stops answering: believed for 10 s, then for the second that a new look may take.
        Subscription stalled = studio.files.stall("/TRAVEL/");
        studio.clock.advance(9s);
        QVERIFY(reachability.folderIsThere(folder) && !studio.background.busy());
        studio.clock.advance(1s);
        QVERIFY(reachability.folderIsThere(folder) && studio.background.busy());
        studio.clock.advance(1s);
        QCOMPARE(changes, 2);
        QVERIFY(!reachability.folderIsThere(folder));

        stalled.reset();
        studio.runUntil([&] { return changes == 3; });
        QVERIFY(reachability.folderIsThere(folder));

        studio.workspace.eject("TRAVEL");
        QCOMPARE(changes, 4);
        QVERIFY(!reachability.folderIsThere(folder));
    }

    void whatWasSeenOfAnotherDriveOfThatNameIsForgotten()
    {
        TestStudio studio;
        const QString folder = "/Volumes/TRAVEL/Profiles";
        studio.workspace.mount("TRAVEL");
        Reachability reachability(studio.mac);
        QVERIFY(!reachability.folderIsThere(folder));
        studio.runUntil([&] { return !studio.background.busy(); });

        studio.workspace.eject("TRAVEL");
        studio.workspace.mount("TRAVEL");
        studio.files.makePath(folder);
        QVERIFY(!reachability.folderIsThere(folder)); // not seen yet, but looked for at once
        bool changed = false;
        const auto told = reachability.changed.subscribe([&] { changed = true; });
        studio.runUntil([&] { return changed; });
        QVERIFY(reachability.folderIsThere(folder));
    }
};

QTEST_GUILESS_MAIN(ReachabilityTest)
#include "ReachabilityTest.moc"
