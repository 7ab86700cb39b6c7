/*
 * Runs ProToolsRun against a simulated Pro Tools and checks two things: which events it tells, and
 * when work that must not disturb playback may go on. RunDesk writes the events down by name in
 * the order they come, and the tests move the simulated clock, program, screen and files, then
 * compare that list or the Turn a wait returned. Work asks through whenTransportStopped; a wait
 * ends with the playback, with cancelTransportWaits or with the Scope it was asked for.
 */
#include "App/Profiles/LibraryDesk.h"
#include "Fixtures/ProToolsStudio.h"

using namespace std::chrono_literals;

// The order of the members matters: the later ones are built from studio and from each other. On
// the way out the subscriptions go before told and run, so no event can reach a list that is gone.
struct RunDesk {
    ProToolsStudio studio;
    ProToolsMenus menus{studio.mac};
    PTSL ptsl{studio.mac};
    AppSettings settings{studio.defaults, studio.system};
    Messages messages{studio.mac};
    Reachability reachability{studio.mac};
    ProToolsRun run{studio.mac, reachability, menus, ptsl, settings, messages};
    QStringList told;
    std::vector<Subscription> events;
    Scope scope;

    explicit RunDesk(const QString &session = ProToolsStudio::song) : studio(session)
    {
        const auto tell = [this](const char *what) {
            // Takes whatever arguments an event passes and drops them, so one lambda fits all
            // five. It holds the address of this desk, which therefore must stay where it was
            // built.
            return [this, what](auto...) { told << what; };
        };
        events.push_back(run.launched.subscribe(tell("launched")));
        events.push_back(run.ended.subscribe(tell("ended")));
        events.push_back(run.sessionOpened.subscribe(tell("opened")));
        events.push_back(run.sessionSaved.subscribe(tell("saved")));
        events.push_back(run.sessionClosed.subscribe(tell("closed")));
        // Comes after the subscriptions, so that the first "opened" is written down too.
        run.startWatching();
    }
    void until(const QString &what)
    {
        // Looks through all that was told so far and returns at once if the word is already there.
        // To wait for a second "opened", clear told first.
        studio.runUntil([&] { return told.contains(what); });
    }
};

// What the program knows of the running Pro Tools.
class ProToolsRunTest : public QObject {
    Q_OBJECT

private Q_SLOTS:
    void followsASessionFromOpeningToTheQuit()
    {
        RunDesk desk;
        desk.until("opened");
        // A snapshot: still() compares it with the present, so it holds while the song is open and
        // fails once the session is closed.
        const Run then = desk.run.now();
        QCOMPARE(then.session->file, ProToolsStudio::song);
        QVERIFY(then.session->opened);
        QVERIFY(desk.run.still(then));

        desk.studio.clock.advance(2s);
        desk.studio.proTools.edit();
        desk.studio.proTools.saveSession();
        desk.until("saved");

        desk.studio.proTools.closeSession();
        desk.until("closed");
        QVERIFY(!desk.run.still(then));
        QVERIFY(!desk.run.now().session);

        QVERIFY(desk.studio.await(desk.run.quit(desk.scope)));
        desk.until("ended");
        // There is no "launched" at the front, because Pro Tools was already up when the watching
        // began.
        QCOMPARE(desk.told, (QStringList{"opened", "saved", "closed", "ended"}));
        desk.run.launch(ProToolsStudio::song);
        // Drops the "opened" of the first round, which would end the wait below before the new
        // launch was seen.
        desk.told.clear();
        desk.until("opened");
        QCOMPARE(desk.told, (QStringList{"launched", "opened"}));
    }

    // It would be opened anew, and what was changed in its Options menu set back.
    void silenceIsNoClosedSession()
    {
        RunDesk desk;
        desk.until("opened");
        desk.studio.screen.manner = [](auto &, const QString &attribute) {
            // Just the question for the windows is singled out; other attributes are answered as
            // usual and without delay.
            return StudioScreen::Manner{0ms, attribute == u"AXWindows"};
        };
        desk.studio.pass(40s);
        // Compares the whole list, so neither a "closed" nor a second "opened" may turn up in
        // those 40 seconds.
        QCOMPARE(desk.told, QStringList{"opened"});
    }

    void aSessionOnAServerThatHangsHoldsNobodyUp()
    {
        const QString song = "/Volumes/SERVER/Song 2.ptx";
        RunDesk desk;
        desk.studio.workspace.mount("SERVER");
        desk.studio.put(song, "a song");
        desk.until("opened");
        desk.studio.proTools.openSession(song);
        // Waits for the simulated program alone, then forgets the "opened" of the first song, so
        // that the loop below can end only on the one from the server.
        desk.studio.runUntil([&] { return desk.studio.proTools.session() == song; });
        desk.told.clear();
        {
            // The server hangs as long as this subscription lives, which is to the end of the
            // block.
            const Subscription hangs = desk.studio.files.stall("/Volumes/SERVER");
            QTest::failOnWarning(QRegularExpression(".*"));
            // Gives up after 1000 rounds instead of waiting for ever. Each round moves the
            // simulated clock by a second and leaves the real event loop 10 ms.
            for (int i = 0; i < 1000 && !desk.told.contains("opened"); ++i) {
                desk.studio.clock.advance(1s);
                QTest::qWait(10); // the looks at Pro Tools happen in the background
            }
            QVERIFY(desk.told.contains("opened"));
        }
        desk.until("saved"); // nobody could know whether it was
    }

    void nothingIsDoneWhileItPlays()
    {
        RunDesk desk;
        desk.until("opened");
        // With the transport at rest the answer is Go, without a wait.
        QCOMPARE(desk.studio.await(desk.run.whenTransportStopped(desk.scope, "testing")), Turn::Go);
        desk.studio.proTools.play();
        std::optional<Turn> first, other;
        const auto ask = [&](std::optional<Turn> &turn, const QString &label) -> QCoro::Task<> {
            // Writes into first or other, which stay empty for as long as the wait lasts; that is
            // how the test sees that nothing has gone ahead.
            turn = co_await desk.run.whenTransportStopped(desk.scope, label, "Anna");
        };
        const auto waiting = ask(first, "loading the profile");
        desk.studio.runUntil([&] { return !desk.run.transportWaits().isEmpty(); });
        QCOMPARE(desk.messages.sessionStatus(),
                 "Waiting for Pro Tools to stop before loading the profile…");
        // The same label for the same "Anna" is turned away while the first one waits, so pressing
        // a button twice doesn't do the work twice.
        QCOMPARE(desk.studio.await(
                     desk.run.whenTransportStopped(desk.scope, "loading the profile", "Anna")),
                 Turn::AlreadyWaiting);
        desk.studio.clock.advance(20s);
        QVERIFY(!first);
        desk.studio.proTools.stop();
        desk.studio.runUntil([&] { return first.has_value(); });
        QCOMPARE(*first, Turn::Go);
        QCOMPARE(desk.messages.sessionStatus(), "");

        desk.studio.proTools.play();
        const auto cancelled = ask(other, "switching profile");
        desk.studio.runUntil([&] { return !desk.run.transportWaits().isEmpty(); });
        desk.run.cancelTransportWaits();
        // The status changes right away, before the waiting coroutine has gone on and set its
        // Turn.
        QCOMPARE(desk.messages.sessionStatus(), "Cancelled - nothing was changed");
        desk.studio.runUntil([&] { return other.has_value(); });
        QCOMPARE(*other, Turn::Cancelled);
    }

    void whatWaitsIsDoneInTheOrderOfAsking()
    {
        RunDesk desk;
        desk.until("opened");
        desk.studio.proTools.play();
        QStringList done;
        // Takes its text by value: it is used after the co_await, when the caller's argument is
        // long gone.
        const auto ask = [&](QString what) -> QCoro::Task<> {
            const Turn turn = co_await desk.run.whenTransportStopped(desk.scope, "saving");
            if (turn == Turn::Go) done << what;
        };
        std::vector<QCoro::Task<>> waiting;
        for (const char *what : {"one", "two", "three"}) {
            waiting.push_back(ask(what));
            desk.studio.clock.advance(300ms);
        }
        // All three wait under the label "saving". Without a name as third argument, equal labels
        // aren't turned away.
        desk.studio.runUntil([&] { return desk.run.transportWaits().size() == 3; });
        desk.studio.proTools.stop();
        desk.studio.runUntil([&] { return done.size() == 3; });
        QCOMPARE(done, (QStringList{"one", "two", "three"}));
    }

    void theOwnerOfAWaitMayGo()
    {
        RunDesk desk;
        desk.until("opened");
        desk.studio.proTools.play();
        {
            Scope scope;
            // The lambda is a temporary and gone after this statement, so nothing it captured may
            // be used after the co_await. The catch is for the wait ending along with its scope.
            const auto waiting = [&]() -> QCoro::Task<> {
                try {
                    co_await desk.run.whenTransportStopped(scope, "testing");
                } catch (const Cancelled &) {
                }
            }();
            desk.studio.runUntil([&] { return !desk.run.transportWaits().isEmpty(); });
        }
        QVERIFY(desk.run.transportWaits().isEmpty());
    }

    void onlyWhoHasAccessWaitsForItsMenus()
    {
        RunDesk desk;
        QVERIFY(desk.studio.await(desk.run.quit(desk.scope)));
        desk.studio.proTools.startingTime = 60s;
        desk.run.launch();
        desk.until("launched");
        // False has to come first. Without access Go comes while Pro Tools is still starting, so
        // isRunning() is false; with access the answer waits until it runs. The other way round it
        // would be up in both turns.
        for (const bool access : {false, true}) {
            desk.studio.accessibility.trust = access;
            QCOMPARE(desk.studio.await(desk.run.whenProToolsReady(desk.scope, "a test")), Turn::Go);
            QCOMPARE(desk.studio.proTools.isRunning(), access);
        }
    }

    void itsMenuQuitsItWhenTheRequestIsRefused()
    {
        RunDesk desk;
        desk.studio.proTools.refusesToQuit = true;
        auto quitting = desk.run.quit(desk.scope);
        // quit() has already made its request by now and was refused; what it tries next finds a
        // Pro Tools that gives in.
        desk.studio.proTools.refusesToQuit = false;
        QVERIFY(desk.studio.await(std::move(quitting)));
    }

    void itsPreferencesHaveSettled()
    {
        RunDesk desk;
        QVERIFY(desk.studio.await(desk.run.quit(desk.scope)));
        // True once Pro Tools has quit and false while it runs, as the second half shows.
        QVERIFY(desk.studio.await(desk.run.prefsWritten(desk.scope)));
        desk.run.launch();
        desk.studio.runUntil([&] { return desk.studio.proTools.isRunning(); });
        QVERIFY(!desk.studio.await(desk.run.prefsWritten(desk.scope)));
    }
};

QTEST_GUILESS_MAIN(ProToolsRunTest)
#include "ProToolsRunTest.moc"
