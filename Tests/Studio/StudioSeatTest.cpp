/*
 * Puts simulated programs side by side on one studio Mac and checks what they share and what they
 * keep apart. A StudioSeat stands for a running program for as long as the object lives, and its
 * mac is the system as that program sees it; the studio holds the common workspace, defaults,
 * clock and login. StudioSeat::install() ties a bundle id to a function that makes the seat, so
 * opening a URL or file, or logging in, can start the program.
 */
#include "Studio/StudioSeat.h"

using namespace std::chrono_literals;
#include "Fixtures/TestStudio.h"
#include "Studio/Samples/MainAppSample.h"

// Several programs on one studio Mac.
class StudioSeatTest : public QObject {
    Q_OBJECT

    inline static const QString kestovan = "/Applications/Kestovan.app",
                                loader = "/Volumes/TRAVEL/Ostrelle.app",
                                id = "com.kestovan.Kestovan";

private Q_SLOTS:
    void runsWhileItLives()
    {
        TestStudio studio;
        installMainApp(studio);
        StudioDialogs dialogs;
        // Made outside the block below, so it outlives the other seat and can show that ending one
        // leaves the other alone.
        StudioSeat other(studio, loader, dialogs);
        {
            StudioSeat seat(studio, kestovan, dialogs);
            QCOMPARE(studio.workspace.running(id).size(), 1);
            QCOMPARE(studio.workspace.frontmost()->bundleId, id);
            int forward = 0;
            const auto counting = seat.mac.application.becameActive.subscribe([&] { ++forward; });
            const auto attention = seat.mac.application.requestAttention();
            other.mac.application.activate();
            QCOMPARE(studio.workspace.frontmost()->pid, other.pid());
            QCOMPARE(seat.application.attention, 1);
            seat.windowFocused();
            // The program is already in front, so the second call must not report becameActive
            // again.
            seat.windowFocused();
            QCOMPARE(forward, 1);
            // Coming to the front clears the request, even though attention is still held here.
            QCOMPARE(seat.application.attention, 0);
            QVERIFY(studio.workspace.terminate(seat.pid()));
            QVERIFY(seat.application.ended && !other.application.ended);
        }
        // The seat's destructor ran at the end of the block and took its process off the list.
        QVERIFY(studio.workspace.running(id).isEmpty());
    }

    void keepsWhatIsItsOwn()
    {
        TestStudio studio;
        installMainApp(studio);
        StudioDialogs dialogs;
        StudioSeat one(studio, kestovan, dialogs), two(studio, loader, dialogs);
        // Without a domain the value goes under the program's own bundle id, which is where the
        // studio finds it below. The global domain is common to both programs.
        one.mac.defaults.set("name", "Anna");
        one.mac.defaults.set("speed", 2, Defaults::global);
        QVERIFY(!two.mac.defaults.value("name"));
        // search() also finds global values, whereas value() above looked in the program's own
        // domain.
        QCOMPARE(two.mac.defaults.search("speed"), Value(2));
        QCOMPARE(studio.defaults.value("name", id), Value("Anna"));
    }

    void getsWhatIsOpenedWithIt()
    {
        TestStudio studio;
        StudioDialogs dialogs;
        std::unique_ptr<StudioSeat> seat;
        QVERIFY(!studio.workspace.openUrl("kestovan://load"));
        installMainApp(studio);
        StudioSeat::install(studio, id, [&](const QString &) {
            seat = std::make_unique<StudioSeat>(studio, kestovan, dialogs);
        });
        // This starts the program through the function given above, before anyone listens for
        // URLs. Both early ones have to wait and arrive in order once onUrl() is called; a second
        // start would replace the seat and lose the first.
        QVERIFY(studio.workspace.openUrl("kestovan://early"));
        QVERIFY(studio.workspace.openUrl("kestovan://second"));
        QStringList urls, files;
        auto urlsToo = seat->mac.application.onUrl([&](const QString &url) { urls << url; });
        QVERIFY(studio.workspace.openUrl("kestovan://late"));
        QCOMPARE(urls, (QStringList{"kestovan://early", "kestovan://second", "kestovan://late"}));

        // The handler goes before the seat it was made on. With no seat left, the next open has to
        // start the program afresh, and its file waits for a handler as the URLs did.
        urlsToo.reset();
        seat.reset();
        QVERIFY(studio.workspace.open(kestovan, "/Users/anna/A.kestovan"));
        const auto filesToo =
            seat->mac.application.onOpenFiles([&](const QStringList &paths) { files << paths; });
        QVERIFY(studio.workspace.open(kestovan, "/Users/anna/B.kestovan"));
        QCOMPARE(files, (QStringList{"/Users/anna/A.kestovan", "/Users/anna/B.kestovan"}));
    }

    void logsInAgain()
    {
        TestStudio studio;
        installMainApp(studio);
        StudioDialogs dialogs;
        std::unique_ptr<StudioSeat> seat;
        Subscription ending;
        int starts = 0;
        const auto start = [&] {
            ++starts;
            seat = std::make_unique<StudioSeat>(studio, kestovan, dialogs);
            seat->application.onTerminate = [&] {
                // Resetting the seat here directly would destroy the function that is running, so
                // it is put off to the clock's next turn. The subscription is kept outside the
                // lambda to last until then.
                ending = studio.clock.after(0ms, [&] { seat.reset(); });
            };
        };
        StudioSeat::install(studio, id, [&](const QString &) { start(); });
        studio.login.begin();
        const auto first = *studio.mac.system.consoleLogin();
        // Started by hand, as the first of two starts. The second comes from the login item at the
        // next login.
        start();
        seat->mac.loginItem.set(true);
        studio.proTools.install("2024.10.2");
        studio.proTools.start();
        studio.clock.advance(1h);
        studio.login.again();
        studio.clock.advance(1min);
        QCOMPARE(starts, 2);
        QVERIFY(seat->mac.loginItem.enabled());
        // Pro Tools ran before but is not a login item, so it does not come back.
        QCOMPARE(studio.proTools.pid(), 0);
        // The hour before again() lies between the two logins; the minute after it does not count.
        QCOMPARE(first.secsTo(*studio.mac.system.consoleLogin()), 3600);

        // A new StudioLogin on the same studio still finds the last login, so that time does not
        // live in the object.
        studio.system.login.reset();
        const StudioLogin later(studio);
        QCOMPARE(first.secsTo(*studio.mac.system.consoleLogin()), 3600);
        QVERIFY(studio.mac.system.bootTime() < first);
    }
};

QTEST_GUILESS_MAIN(StudioSeatTest)
#include "StudioSeatTest.moc"
