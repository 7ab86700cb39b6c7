#include "Fixtures/TestStudio.h"
#include "KestovanApp/Model/AppModel.h"
#include "KestovanKit/Base/Json.h"
#include "KestovanKit/Preferences/ProTools.h"
#include "KestovanKit/Profiles/ProfileFile.h"
#include "Studio/FurnishedStudio.h"

#include <quazip/quazip.h>

using namespace std::chrono_literals;

// The program as it runs in a furnished studio, driven by URLs from outside.
struct Desk {
    TestStudio studio;
    // Made in the constructor because the studio must be furnished before the model starts in it;
    // declared after studio, so it is destroyed first.
    std::unique_ptr<AppModel> app;
    // Number of the last command sent, counted up by send so that no two share a reply file.
    int last = 0;

    Desk()
    {
        furnish(studio);
        app = std::make_unique<AppModel>(studio.mac, Maps::bundled(studio.mac));
        app->start();
        // Gives what start sets going 15 studio seconds. Questions from that time are dropped, so
        // asked tells of the test's own.
        pass(15s);
        studio.dialogs.asked.clear();
    }
    // Lets studio time go by: a timer on the studio's clock sets the flag, and runUntil keeps the
    // studio going until then.
    void pass(Clock::Duration time)
    {
        bool over = false;
        const Subscription end = studio.clock.after(time, [&over] { over = true; });
        studio.runUntil([&over] { return over; });
    }
    void open(const QString &session)
    {
        // A session lies in a folder of its own name: “Glass Harbour” becomes Glass Harbour/Glass
        // Harbour.ptx.
        studio.proTools.start("/Users/anna/Documents/Pro Tools/" + session + u'/' + session +
                              ".ptx");
        pass(30s);
        studio.dialogs.asked.clear();
    }

    // Gives the number by which its reply is known.
    int send(const QString &command)
    {
        // The id joins a query that is there or starts one: ping becomes ping?id=1, and undo after
        // it undo?id=2.
        studio.application.deliverUrl("kestovan://" + command +
                                      (command.contains(u'?') ? "&id=" : "?id=") +
                                      QString::number(++last));
        return last;
    }
    // The reply's message, marked when it says that the command failed.
    QString reply(int number, Clock::Duration within = 300s)
    {
        const QString reply =
            ScriptReplies(studio.mac).folder() + "/reply-" + QString::number(number) + ".json";
        // The limit is studio time. With 0s the wait ends as soon as the clock moves on, which
        // suits a reply that should be there already.
        const auto latest = studio.clock.steady() + within;
        studio.runUntil(
            [&] { return studio.files.exists(reply) || studio.clock.steady() > latest; });
        if (!studio.files.exists(reply)) return "no reply";
        // A file that can't be parsed gives an empty object, which reads as FAILED with no
        // message.
        const QJsonObject told = parseJson(studio.get(reply)).toObject();
        return (told["ok"].toBool() ? "" : "FAILED ") + told["message"].toString();
    }
    QString run(const QString &command) { return reply(send(command)); }
    StoredProfile stored(const QString &name) const
    {
        // An unknown name gives an empty StoredProfile, so onDisk needs a profile that the library
        // already lists.
        return app->library.storedProfile(name).value_or(StoredProfile{});
    }
    Profile onDisk(const QString &name) const
    {
        return ProfileFile::read(studio.files, stored(name).file);
    }
    // Queues a button by number for a question still to come; what 0 and 1 do depends on the
    // question. It has to be queued before run, which returns only with the reply or when time is
    // up.
    void answer(int button) { studio.dialogs.answers << Answer{button}; }
    QString asked() const
    {
        return studio.dialogs.asked.isEmpty() ? QString() : studio.dialogs.asked.last().title;
    }
};

class AutomationRunsTest : public QObject {
    Q_OBJECT

private Q_SLOTS:
    void loadsWhatTakesEffectAtOnce()
    {
        Desk desk;
        QCOMPARE(desk.run("load?profile=Nobody"), "FAILED No profile named “Nobody”");
        QCOMPARE(desk.run("load?path=/no/one.kestovan"), "FAILED No profile at /no/one.kestovan");
        QCOMPARE(desk.run("load?profile=Frida%20-%20Post"), "“Frida - Post”: nothing to load");
        // The name is matched without regard to case and told as stored. No session is open yet,
        // so the options can't be loaded and the reply says why.
        QCOMPARE(desk.run("load?profile=emil&only=options"),
                 "“Emil”: live settings already match (Pro Tools' Options menu needs a session "
                 "open)");

        desk.open("Glass Harbour");
        // Counted before the load, which brings it to zero; more than one, since the reply's
        // wording is plural.
        const auto differing = desk.app->live.liveDifferences(desk.onDisk("Emil")).size();
        QVERIFY(differing > 1);
        QCOMPARE(desk.run("load?profile=emil&only=mac"), "“Emil”: nothing to load");
        QCOMPARE(desk.run("load?profile=emil"),
                 "“Emil”: " + QString::number(differing) + " live settings loaded");
        QCOMPARE(desk.app->live.liveDifferences(desk.onDisk("Emil")), QStringList());
        QCOMPARE(desk.run("load?profile=Emil"), "“Emil”: live settings already match");

        // The settings matched a moment ago, but a load reads the menu anew, so a hanging Pro
        // Tools has to make it fail.
        desk.studio.proTools.hangs = true;
        const QString silent = desk.run("load?profile=Emil");
        QVERIFY2(silent.startsWith("FAILED “Emil”: Pro Tools' Options menu couldn't be read: "),
                 qPrintable(silent));
    }

    void savesWhatIsOpenNow()
    {
        Desk desk;
        // Three refusals follow: a locked profile, a path that isn't listed, and a missing name
        // without create=1.
        QVERIFY(desk.run("save?profile=Emil").startsWith("FAILED “Emil” is locked. The profile "));
        QCOMPARE(desk.run("save?path=/no/one.kestovan"),
                 "FAILED No listed profile at /no/one.kestovan");
        QCOMPARE(desk.run("save?profile=Gina"), "FAILED No profile named “Gina”");
        desk.studio.finder.open("/Users/anna/Documents", {40, 60, 700, 400});
        QCOMPARE(desk.run("save?profile=Gina&create=1"),
                 "Created “Gina” from Pro Tools' current settings");
        QCOMPARE(desk.onDisk("Gina").finder.value_or(FinderLayout()).windows.size(), 1);
        QVERIFY(!desk.onDisk("Gina").settings.isEmpty());

        desk.open("Glass Harbour");
        desk.studio.finder.open("/Users/anna/Music", {90, 90, 700, 400});
        // Kept to compare with after the unanswered preview, which must leave the encoded profile
        // the same.
        const Profile before = desk.onDisk("Gina");
        QCOMPARE(desk.run("save?profile=gina&preview=1"),
                 "FAILED Save of “Gina” cancelled - nothing was changed");
        QCOMPARE(desk.asked(), "Save into “Gina”?");
        QCOMPARE(encode(desk.onDisk("Gina")), encode(before));
        // Without preview it saves unasked. The second window is the one opened above, and with a
        // session open more live settings are saved than at creation.
        QCOMPARE(desk.run("save?profile=gina"),
                 "Saved live settings, 2 Finder windows into “Gina”");
        QCOMPARE(desk.onDisk("Gina").finder->windows.size(), 2);
        QVERIFY(desk.onDisk("Gina").live->size() > before.live->size());

        desk.studio.files.remove(ProTools::defaultPrefs(desk.studio.places));
        QCOMPARE(desk.run("save?profile=Hugo&create=1"),
                 "FAILED Pro Tools' Prefs file couldn't be read");
    }

    void arrangesFinderWindows()
    {
        Desk desk;
        QCOMPARE(desk.run("finder?profile=Nobody"), "FAILED No profile named “Nobody”");
        QCOMPARE(desk.run("finder?profile=Emil"), "FAILED “Emil” has no Finder windows saved");
        const int tab = desk.studio.finder.open("/Users/anna/Documents", {40, 60, 700, 400});
        desk.run("save?profile=Gina&create=1");
        desk.studio.finder.close(tab);
        QCOMPARE(desk.run("finder?profile=gina"), "Arranging 1 Finder window for “Gina”");
        // The reply comes before the windows do, hence the wait; value below gives a default
        // instead of failing when no window is there.
        desk.pass(20s);
        QCOMPARE(desk.studio.finder.windows().value(0).tabs.value(0).folder,
                 "/Users/anna/Documents");
    }

    void takesOverFromTheLoaderAndUndoes()
    {
        Desk desk;
        QCOMPARE(desk.run("undo"), "FAILED Nothing to undo");
        const QString prefs = ProTools::defaultPrefs(desk.studio.places);
        // The bytes of the Prefs file: unchanged by the cancelled load, changed by the accepted
        // one, and the same again after undo.
        const QByteArray before = desk.studio.get(prefs);
        const QString handOver = "load?profile=/Volumes/TRAVEL/Profiles/Ben.kestovan";
        QCOMPARE(desk.run(handOver), "FAILED Load of “Ben” cancelled - nothing was changed");
        QCOMPARE(desk.studio.get(prefs), before);

        desk.answer(0);
        QCOMPARE(desk.run(handOver), "“Ben” was handed over");
        QVERIFY(desk.studio.get(prefs) != before);
        QCOMPARE(desk.app->signedIn.now().current, "Ben");
        const QString undone = desk.run("undo");
        QVERIFY2(!undone.startsWith("FAILED") && !undone.isEmpty(), qPrintable(undone));
        QCOMPARE(desk.studio.get(prefs), before);
    }

    void resetsTheRoom()
    {
        Desk desk;
        const auto room = desk.app->library.roomDefault();
        // Ends the test if there is no Room Default, as its path is needed below to remove the
        // file.
        QVERIFY(room);
        desk.run("save?profile=Gina&create=1");
        desk.app->signedIn.become("Gina");
        desk.open("Glass Harbour");
        // Unanswered, the question about saving Gina stops the whole reset; with button 0 Gina is
        // saved and the room follows.
        QCOMPARE(desk.run("room"), "FAILED Reset Room cancelled - nothing was changed");
        QCOMPARE(desk.asked(), "Save “Gina” before resetting the room?");
        QCOMPARE(desk.app->signedIn.now().current, "Gina");

        desk.answer(0);
        QCOMPARE(desk.run("room"), "Room reset to “Room Default”");
        QCOMPARE(desk.app->signedIn.now().current, "Room Default");
        QVERIFY(!desk.onDisk("Gina").live->isEmpty());
        desk.studio.files.remove(room->file);
        QCOMPARE(desk.run("room"),
                 "FAILED This Mac has no Room Default (Settings › Profiles makes one)");
    }

    void leavesTheRoomWhenTheProfileCantBeSaved()
    {
        Desk desk;
        desk.run("save?profile=Gina&create=1");
        desk.app->signedIn.become("Gina");
        desk.open("Glass Harbour");
        // Makes the save fail that precedes the reset. Gina must then stay signed in, or her
        // unsaved work would be left behind under another profile.
        desk.studio.files.fail(StudioFiles::Call::Replace, "Gina", FileError::Kind::NoSpace, 9);
        desk.answer(0);
        const QString told = desk.run("room");
        QVERIFY2(told.startsWith("FAILED Couldn't save “Gina”: ") &&
                     told.endsWith(" - the room wasn't reset"),
                 qPrintable(told));
        QCOMPARE(desk.app->signedIn.now().current, "Gina");
    }

    void tellsWhenTheRoomsPreferencesArentLoaded()
    {
        Desk desk;
        desk.answer(0);
        desk.run("load?profile=/Volumes/TRAVEL/Profiles/Ben.kestovan");
        desk.open("Glass Harbour");
        // The answer above went to Ben's load, so this question finds none, yet Room Default is
        // already current.
        QCOMPARE(desk.run("room"), "FAILED “Room Default” is the current profile, but its "
                                   "preferences aren't loaded");
        QCOMPARE(desk.app->signedIn.now().current, "Room Default");
    }

    void tellsThatItAsksAboutUndo()
    {
        Desk desk;
        desk.answer(0);
        desk.run("load?profile=/Volumes/TRAVEL/Profiles/Ben.kestovan");
        desk.open("Glass Harbour");
        desk.studio.dialogs.hesitates = true;
        QCOMPARE(desk.run("undo"), "Kestovan is asking about Undo Last Load");
        desk.answer(0);
        // Until here the question was open, and undo had replied without waiting for it; the undo
        // itself takes place from now on.
        desk.studio.dialogs.decide();
        desk.pass(120s);
        QVERIFY(!desk.app->loading.canUndo());
    }

    void waitsAgainWhenItPlaysMeanwhile()
    {
        Desk desk;
        desk.run("save?profile=Gina&create=1");
        desk.open("Glass Harbour");
        desk.studio.dialogs.hesitates = true;
        // Both are sent without waiting. The save is cancelled at decide, but by then music plays,
        // and the load must hold back until stop.
        const int save = desk.send("save?profile=Gina&preview=1"),
                  load = desk.send("load?profile=Emil");
        desk.pass(5s);
        desk.studio.proTools.play();
        desk.studio.dialogs.decide();
        QCOMPARE(desk.reply(save), "FAILED Save of “Gina” cancelled - nothing was changed");
        QCOMPARE(desk.reply(load, 60s), "no reply");
        desk.studio.proTools.stop();
        QVERIFY(desk.reply(load).endsWith(" live settings loaded"));
    }

    void takesOverWhileProToolsRuns_data()
    {
        QTest::addColumn<int>("answer");
        QTest::addColumn<bool>("follows");
        QTest::newRow("restarts") << 0 << true;
        QTest::newRow("restarts, Passive") << 0 << false;
        QTest::newRow("at the next quit") << 1 << true;
    }
    void takesOverWhileProToolsRuns()
    {
        QFETCH(int, answer);
        QFETCH(bool, follows);
        Desk desk;
        desk.app->runFollower.applyWatchMode(follows);
        desk.open("Glass Harbour");
        const QString file = "/Volumes/TRAVEL/Profiles/Chloe - Mixing.kestovan";
        const QString handOver = "load?profile=" + QUrl::toPercentEncoding(file);
        QCOMPARE(desk.run(handOver),
                 "FAILED Load of “Chloe - Mixing” cancelled - nothing was changed");
        QVERIFY(desk.app->signedIn.now().current != "Chloe - Mixing");

        desk.answer(answer);
        QCOMPARE(desk.run(handOver), "“Chloe - Mixing” was handed over");
        QCOMPARE(desk.app->signedIn.now().current, "Chloe - Mixing");
        // Button 1 puts the change off until Pro Tools quits, which the test then does itself.
        if (answer == 1) desk.studio.proTools.quit();
        desk.pass(120s);
        const Profile chloe = ProfileFile::read(desk.studio.files, file);
        QCOMPARE(desk.app->prefs.compare()->differences(chloe).names, QStringList());
        // The session keeps its own.
        QStringList options = desk.app->live.liveDifferences(chloe);
        for (const LiveSetting &setting : desk.app->maps.live.settings)
            if (setting.scope == "session") options.removeAll(setting.id);
        QCOMPARE(options, QStringList());
        // After a restart a session has to be open again, with follows or without; after button 1
        // none is.
        QCOMPARE(desk.studio.proTools.session().isEmpty(), answer == 1);
    }

    void tellsThatTheRigFolderDoesntAnswer()
    {
        Desk desk;
        const Subscription stalled = desk.studio.files.stall("Rigs.kestovan-rigs");
        const int plugins = desk.send("plugins");
        // The clock is moved by hand, a second per step, with 5 ms of real event loop before each.
        // After 60 the failure must already be written, so reply gets 0s.
        for (int second = 0; second < 60; ++second) {
            QTest::qWait(5);
            desk.studio.clock.advance(1s);
        }
        QCOMPARE(desk.reply(plugins, 0s),
                 "FAILED Couldn't read the rig folder: “/Users/anna/Documents/Kestovan” doesn't "
                 "answer.");
    }

    void comparesPlugins()
    {
        Desk desk;
        const auto &comparison = desk.app->rigs.now().table->comparison;
        const auto differences = comparison.differences().size();
        // The expected counts come from the comparison that the model holds, not from fixed
        // numbers; two or more keep the plural.
        QVERIFY(differences > 1);
        QCOMPARE(desk.run("plugins"), QString::number(differences) + " plug-ins differ between " +
                                          QString::number(comparison.rigs().size()) + " rigs");
    }

    void packsTheLogs()
    {
        Desk desk;
        const QString zip = "/Users/anna/Desktop/For You.zip";
        // Not a zip: opening it below would fail unless writeLogs had put its own file in its
        // place.
        desk.studio.put(zip, "an older one");
        desk.studio.await(desk.app->diagnostics.writeLogs(zip));
        QuaZip packed(desk.studio.files.real(zip));
        QVERIFY(packed.open(QuaZip::mdUnzip));
        const QStringList names = packed.getFileNameList();
        // Entries lie in a folder named after the zip, “For You”.
        for (const char *name :
             {"Summary.txt", "Pro Tools Prefs Folder/Pro Tools Prefs",
              "Profiles/Profiles/Anna.kestovan", "Profiles/Profiles/2 Anna.kestovan"})
            QVERIFY2(names.contains("For You/" + QString(name)), name);
        // Whatever was gathered for packing must be gone from the temporary folder afterwards.
        QCOMPARE(desk.studio.files.list(desk.studio.places.temporary()).size(), 0);
    }
};

QTEST_GUILESS_MAIN(AutomationRunsTest)
#include "AutomationRunsTest.moc"
