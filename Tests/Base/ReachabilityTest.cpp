/*
 * Checks Reachability, which says at once whether a folder is there and runs file work on other
 * volumes without letting a silent one block the program. A test stalls part of a volume, moves
 * the clock and looks at who has given up and who still waits; resetting the stall lets the volume
 * answer. folderIsThere tells what was last seen, and changed announces when that turns out
 * different. The calls on, write and atLength return tasks and differ in how long they wait.
 */
#include "KestovanKit/Base/Reachability.h"
#include "Fixtures/TestStudio.h"
#include "KestovanKit/Base/TextRules.h"

using namespace std::chrono_literals;

class ReachabilityTest : public QObject {
    Q_OBJECT

private Q_SLOTS:
    void foldersOfThisMacAreLookedAtDirectly()
    {
        TestStudio studio;
        Reachability reachability(studio.mac);
        studio.put("/Users/anna/Documents/file", "");
        // The first call already has the right answer here, unlike for a drive, where it has to be
        // found out in the background. A plain file is no folder, and neither is a path on a
        // volume that isn't mounted.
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

        // Nothing has been seen yet, so the answer is no, although the folder exists. The look
        // that the call starts then announces the change.
        QVERIFY(!reachability.folderIsThere(folder));
        studio.runUntil([&] { return changes == 1; });
        QVERIFY(reachability.folderIsThere(folder));

        // It stops answering: believed for 10 s, then for the second that a new look may take.
        Subscription stalled = studio.files.stall("/TRAVEL/");
        studio.clock.advance(9s);
        // The folder is asked for first and busy() second, so that a look started by the call
        // itself is seen. At 9 seconds there is none, at 10 there is one.
        QVERIFY(reachability.folderIsThere(folder) && !studio.background.busy());
        studio.clock.advance(1s);
        QVERIFY(reachability.folderIsThere(folder) && studio.background.busy());
        // The new look has had its second without an answer, so the folder now counts as gone.
        studio.clock.advance(1s);
        QCOMPARE(changes, 2);
        QVERIFY(!reachability.folderIsThere(folder));

        // The look that was held up ends now and brings the folder back, without anybody asking
        // again.
        stalled.reset();
        studio.runUntil([&] { return changes == 3; });
        QVERIFY(reachability.folderIsThere(folder));

        studio.workspace.eject("TRAVEL");
        // Ejecting is announced at once, with no look and no time passing.
        QCOMPARE(changes, 4);
        QVERIFY(!reachability.folderIsThere(folder));
    }

    void aHangingServerHoldsOneWorkerAndTheLaterWriteStays()
    {
        TestStudio studio;
        studio.workspace.mount("SERVER");
        Reachability reachability(studio.mac);
        Scope scope;
        const QString folder = "/Volumes/SERVER/Rigs", file = folder + "/name";
        const auto write = [&](const QByteArray &name) {
            // The work may run after this function has returned, so the path and the name are
            // copied into it. Only the studio, which outlives it, is held by reference.
            return reachability.on(scope, folder, [&studio, file, name] {
                studio.files.makePath(parentFolder(file));
                studio.put(file, name);
            });
        };
        Subscription stalled = studio.files.stall("/SERVER/");
        std::vector<QCoro::Task<>> early;
        for (int i = 0; i < 50; ++i)
            early.push_back(write("early"));
        studio.clock.advance(20s);
        // Ready means over, not successful: within 20 seconds each caller is freed with an error,
        // which awaiting the first one brings out.
        QVERIFY(std::ranges::all_of(early, &QCoro::Task<>::isReady));
        QVERIFY(failureOf([&] { studio.await(std::move(early.front())); }).endsWith("answer."));
        bool others = false;
        // Work that has nothing to do with the server still gets a turn, although 50 requests to
        // it are unanswered.
        const auto free =
            studio.background.run(Background::Queue::General, [] {}, [&] { others = true; });
        QTRY_VERIFY(others);

        // This write is asked for while the server is still silent. If one of those given up
        // earlier ran after it, the file would end up as "early".
        auto late = write("late");
        stalled.reset();
        studio.await(std::move(late));
        QCOMPARE(studio.get(file), "late");
    }

    void aWriteThatHasBegunIsWaitedFor()
    {
        TestStudio studio;
        studio.workspace.mount("SERVER");
        Reachability reachability(studio.mac);
        Scope scope;
        const QString folder = "/Volumes/SERVER/Profiles";
        studio.files.makePath(folder);
        QStringList told;
        const auto telling = reachability.told.subscribe([&](const QString &volume, bool answers) {
            told << volume + (answers ? " answers" : " is silent");
        });
        const auto write = [&](const QString &name) {
            return reachability.write(scope, folder, [&studio, file = folder + u'/' + name] {
                studio.files.create(file, "");
            });
        };
        Subscription stalled = studio.files.stall("/SERVER/");
        auto first = write("first"), second = write("second");
        auto look =
            reachability.atLength(scope, folder, [&] { return studio.files.list(folder).size(); });
        studio.clock.advance(20s);
        // The first write has begun and may still take effect, so its caller can't be told that it
        // failed. The second hasn't begun and can be called off with an error. What runs through
        // atLength goes on waiting too.
        QVERIFY(!first.isReady() && second.isReady() && !look.isReady());
        QVERIFY(failureOf([&] { studio.await(std::move(second)); }).endsWith("answer."));
        // Even an hour of silence is announced once, and not again with each wait.
        studio.clock.advance(3600s);
        QCOMPARE(told, QStringList("/Volumes/SERVER is silent")); // once

        stalled.reset();
        studio.await(std::move(first));
        studio.await(std::move(look));
        studio.runUntil([&] { return told.size() == 2 && !studio.background.busy(); });
        QCOMPARE(told.last(), "/Volumes/SERVER answers");
        // The write that was reported as failed must not be made up for later, so there is no
        // "second".
        QCOMPARE(studio.files.list(folder), QStringList("first"));
    }

    void whatTakesLongHoldsUpNoShortRequest()
    {
        TestStudio studio;
        studio.workspace.mount("SERVER");
        Reachability reachability(studio.mac);
        Scope scope;
        // Only the Sessions folder is stalled. The long task hangs there, while a short request to
        // another folder of the same server has to get through.
        const Subscription stalled = studio.files.stall("/SERVER/Sessions");
        const auto carrying = reachability.atLength(scope, "/Volumes/SERVER", [&] {
            return studio.files.exists("/Volumes/SERVER/Sessions/1");
        });
        QVERIFY(!studio.await(reachability.on(scope, "/Volumes/SERVER/Profiles", [&] {
            return studio.files.exists("/Volumes/SERVER/Profiles/Anna");
        })));
    }

    void whatWasSeenOfAnotherDriveOfThatNameIsForgotten()
    {
        TestStudio studio;
        const QString folder = "/Volumes/TRAVEL/Profiles";
        studio.workspace.mount("TRAVEL");
        Reachability reachability(studio.mac);
        // The folder isn't on the first drive, so the background look ends with a no that is
        // remembered.
        QVERIFY(!reachability.folderIsThere(folder));
        studio.runUntil([&] { return !studio.background.busy(); });

        studio.workspace.eject("TRAVEL");
        studio.workspace.mount("TRAVEL");
        studio.files.makePath(folder);
        // Were the old no still believed, this call would start no look, and the change waited for
        // below would never come: the clock isn't moved here.
        QVERIFY(!reachability.folderIsThere(folder)); // not seen yet, but looked for at once
        bool changed = false;
        const auto told = reachability.changed.subscribe([&] { changed = true; });
        studio.runUntil([&] { return changed; });
        QVERIFY(reachability.folderIsThere(folder));
    }
};

QTEST_GUILESS_MAIN(ReachabilityTest)
#include "ReachabilityTest.moc"
