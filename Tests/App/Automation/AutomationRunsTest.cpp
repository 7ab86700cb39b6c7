/*
 * Checks the commands that scripts can send, mostly by their exact reply and then by what changed
 * in the studio. Each test builds its own desk, so none sees another's changes, but within a test
 * the steps build on one another. A question with no answer queued counts as cancelled, which is
 * how the tests show that a command asks before it changes something.
 */
#include "App/Automation/AutomationDesk.h"
#include "KestovanKit/Preferences/ProTools.h"
#include "KestovanKit/Profiles/MacSettings.h"

#include <quazip/quazip.h>

using Desk = AutomationDesk;

class AutomationRunsTest : public QObject {
    Q_OBJECT

private Q_SLOTS:
    void loadsWhatTakesEffectAtOnce()
    {
        Desk desk;
        QCOMPARE(desk.run("load?profile=Nobody"), "FAILED No profile named “Nobody”");
        QCOMPARE(desk.run("load?path=/no/one.kestovan"), "FAILED No profile at /no/one.kestovan");
        QCOMPARE(desk.run("load?profile=Frida%20-%20Post"), "“Frida - Post”: nothing to load");
        // A name is found whatever its case, and the reply uses the profile's own spelling.
        QCOMPARE(desk.run("load?profile=emil&only=options"),
                 "“Emil”: live settings not loaded (Pro Tools' Options menu needs a session open)");

        desk.open("Glass Harbour");
        // Counted before the load, which removes the differences. More than one is needed because
        // the expected reply is in the plural.
        const auto differing = desk.app->live.liveDifferences(desk.onDisk("Emil")).size();
        QVERIFY(differing > 1);
        // The differences lie outside the Mac's settings, so this part alone has nothing to do and
        // leaves them for the full load.
        QCOMPARE(desk.run("load?profile=emil&only=mac"), "“Emil”: nothing to load");
        QCOMPARE(desk.run("load?profile=emil"),
                 "“Emil”: " + QString::number(differing) + " live settings loaded");
        QCOMPARE(desk.app->live.liveDifferences(desk.onDisk("Emil")), QStringList());
        QCOMPARE(desk.run("load?profile=Emil"), "“Emil”: live settings already match");

        // Both causes share this beginning. For missing access the reason after it is checked too;
        // for a program that hangs, only the beginning is.
        const QString unread = "FAILED “Emil”: Pro Tools' Options menu couldn't be read: ";
        desk.studio.accessibility.trust = false;
        const QString kept = desk.run("load?profile=Emil");
        QVERIFY2(kept.startsWith(unread + "This app needs Accessibility access"), qPrintable(kept));
        desk.studio.accessibility.trust = true;
        desk.studio.proTools.hangs = true;
        const QString silent = desk.run("load?profile=Emil");
        QVERIFY2(silent.startsWith(unread), qPrintable(silent));
    }

    void loadsMacSettingsFromAFileThatIsntListed()
    {
        Desk desk;
        const QString file = "/Users/anna/Desktop/Gina.kestovan", key = "mac.naturalScrolling";
        const MacSettings settings(desk.studio.mac);
        // The opposite of what the Mac has now, so this one setting is sure to differ: "on"
        // becomes "off", and anything else becomes "on".
        const QString other = settings.read()[key] == "on" ? "off" : "on";
        Profile gina = desk.onDisk("Emil");
        gina.name = "Gina";
        gina.live->insert(key, other);
        desk.studio.put(file, encode(gina));
        desk.open("Glass Harbour");
        // The profile is a copy of one whose Mac settings already match, so the changed key is the
        // one setting counted.
        QCOMPARE(desk.run("load?only=mac&path=" + file), "“Gina”: 1 live setting loaded");
        QCOMPARE(settings.read()[key], other);
    }

    void tellsScriptsWhereProfilesLie()
    {
        Desk desk;
        // Reads the file anew at each call, so that later checks see what the program has
        // rewritten.
        const auto info = [&] {
            const QString file = ScriptReplies(desk.studio.mac).folder() + "/kestovan.json";
            return parseJson(desk.studio.get(file)).toObject();
        };
        QCOMPARE(info()["urlScheme"], "kestovan");
        QCOMPARE(info()["defaultProfileFolder"], "/Users/anna/Documents/Kestovan/Profiles");
        desk.app->library.addLocation("/Volumes/TRAVEL/Profiles", false);
        desk.pass(5s);
        // Only the added folder is listed here; the default one has its own key.
        QCOMPARE(info()["profileFolders"].toArray(), QJsonArray({"/Volumes/TRAVEL/Profiles"}));
    }

    void savesWhatIsOpenNow()
    {
        Desk desk;
        QVERIFY(desk.run("save?profile=Emil").startsWith("FAILED “Emil” is locked. The profile "));
        QCOMPARE(desk.run("save?path=/no/one.kestovan"),
                 "FAILED No listed profile at /no/one.kestovan");
        QCOMPARE(desk.run("save?profile=Gina"), "FAILED No profile named “Gina”");
        // Decoded, these are ../x, a:b, a lone space and a name with a line break. Each has to be
        // refused even with create=1.
        for (const char *bad : {"..%2Fx", "a:b", "%20", "a%0Ab"})
            QVERIFY(
                desk.run("save?create=1&profile=" + QString(bad)).startsWith("FAILED Couldn't"));
        desk.studio.finder.open("/Users/anna/Documents", {40, 60, 700, 400});
        QCOMPARE(desk.run("save?profile=Gina&create=1"),
                 "Created “Gina” from Pro Tools' current settings");
        // A profile without a layout counts as 0 windows here, so the check fails instead of
        // reading an empty optional.
        QCOMPARE(desk.onDisk("Gina").finder.value_or(FinderLayout()).windows.size(), 1);
        QVERIFY(!desk.onDisk("Gina").settings.isEmpty());

        desk.open("Glass Harbour");
        desk.studio.finder.open("/Users/anna/Music", {90, 90, 700, 400});
        // Kept for two checks: the cancelled save has to leave the content the same, and the later
        // one has to add live settings.
        const Profile before = desk.onDisk("Gina");
        // With preview=1 the save asks first, and no answer is queued.
        QCOMPARE(desk.run("save?profile=gina&preview=1"),
                 "FAILED Save of “Gina” cancelled - nothing was changed");
        QCOMPARE(desk.asked(), "Save into “Gina”?");
        QCOMPARE(encode(desk.onDisk("Gina")), encode(before));
        // Without preview it goes through with no answer queued. The two windows are the one from
        // before and the one just opened.
        QCOMPARE(desk.run("save?profile=gina"),
                 "Saved live settings, 2 Finder windows into “Gina”");
        QCOMPARE(desk.onDisk("Gina").finder->windows.size(), 2);
        // With a session open, more live settings can be saved than when the profile was made.
        QVERIFY(desk.onDisk("Gina").live->size() > before.live->size());

        // A new profile takes its settings from this file, so with it gone the command has to
        // fail.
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
        // Closed again, so that the window found later can only come from the command.
        desk.studio.finder.close(tab);
        QCOMPARE(desk.run("finder?profile=gina"), "Arranging 1 Finder window for “Gina”");
        // The reply comes when arranging begins, so the windows are looked at only after some
        // time.
        desk.pass(20s);
        QCOMPARE(desk.studio.finder.windows().value(0).tabs.value(0).folder,
                 "/Users/anna/Documents");

        const auto choose = [](Profile &gina) {
            gina.finder->openOnLoad = false;
            gina.finder->closeOthers = true;
        };
        desk.studio.await(desk.app->library.edit(*desk.app->library.storedProfile("Gina"), choose));
        // With openOnLoad off, a plain load leaves the windows alone, yet only=finder still
        // arranges them.
        QVERIFY(!desk.run("load?profile=gina").contains("arranged"));
        QCOMPARE(desk.run("load?profile=gina&only=finder"), "“Gina”: 1 Finder window arranged");
        // Saving takes the windows anew but has to keep the choices made about them.
        desk.run("save?profile=gina");
        QVERIFY(desk.onDisk("Gina").finder->closeOthers);
    }

    void takesOverFromTheLoaderAndUndoes()
    {
        Desk desk;
        QCOMPARE(desk.run("undo"), "FAILED Nothing to undo");
        const QString prefs = ProTools::defaultPrefs(desk.studio.places);
        const QByteArray before = desk.studio.get(prefs);
        const QString handOver = "load?profile=/Volumes/TRAVEL/Profiles/Ben.kestovan";
        QCOMPARE(desk.run(handOver), "FAILED Load of “Ben” cancelled - nothing was changed");
        QCOMPARE(desk.app->messages.sessionStatus(),
                 "Load of “Ben” cancelled - nothing was changed");
        QCOMPARE(desk.studio.get(prefs), before);

        // The same command again, this time with the first button chosen in advance.
        desk.answer(0);
        QCOMPARE(desk.run(handOver), "“Ben” was handed over");
        QVERIFY(desk.studio.get(prefs) != before);
        QCOMPARE(desk.app->signedIn.now().current, "Ben");
        QCOMPARE(desk.run("undo"), "Previous preferences restored");
        // Undo has to give back the file byte for byte, not merely equal settings.
        QCOMPARE(desk.studio.get(prefs), before);
    }

    void resetsTheRoom()
    {
        Desk desk;
        const auto room = desk.app->library.roomDefault();
        QVERIFY(room);
        desk.run("save?profile=Gina&create=1");
        desk.app->signedIn.become("Gina");
        desk.open("Glass Harbour");
        // The question is left unanswered, so the reset stops and the same profile stays signed
        // in.
        QCOMPARE(desk.run("room"), "FAILED Reset Room cancelled - nothing was changed");
        QCOMPARE(desk.asked(), "Save “Gina” before resetting the room?");
        QCOMPARE(desk.app->signedIn.now().current, "Gina");

        desk.answer(0);
        // What Pro Tools holds by now shows only once it quits.
        QCOMPARE(desk.run("room"), "The room is reset to “Room Default” when Pro Tools quits");
        // The sign-in changes at once, although the reset itself waits for Pro Tools to quit.
        QCOMPARE(desk.app->signedIn.now().current, "Room Default");
        desk.studio.proTools.quit();
        desk.pass(60s);
        // Pro Tools no longer runs, so this second reset needn't wait, and the reply says that it
        // is done.
        QCOMPARE(desk.run("room"), "Room reset to “Room Default”");
        QVERIFY(!desk.onDisk("Gina").live->isEmpty());
        desk.studio.files.remove(room->file);
        QCOMPARE(desk.run("room"),
                 "FAILED This Mac has no Room Default (Settings › Profiles makes one)");
    }

    void comparesPlugins()
    {
        Desk desk;
        // The expected reply is built from the table that the program holds, so no counts are
        // fixed here; more than one difference is needed for the plural.
        const auto &comparison = desk.app->rigs.now().table->comparison;
        const auto differences = comparison.differences().size();
        QVERIFY(differences > 1);
        QCOMPARE(desk.run("plugins"), QString::number(differences) + " plug-ins differ between " +
                                          QString::number(comparison.rigs().size()) + " rigs");
    }

    void packsTheLogs()
    {
        Desk desk;
        const QString zip = "/Users/anna/Desktop/For You.zip";
        // A file of that name is there already and is no zip archive, so the export has to replace
        // it for the archive to open below.
        desk.studio.put(zip, "an older one");
        // The preferences file in use may lie among a person's own files.
        desk.studio.put("/Users/anna/Desktop/Taxes.txt", "nobody's business");
        desk.studio.put("/Users/anna/Desktop/Old Prefs", "damaged");
        desk.studio.dialogs.openAnswers = {{"/Users/anna/Desktop/Old Prefs"}};
        desk.studio.await(desk.app->prefs.choosePrefsFile());
        // The chosen file can't be parsed, and the summary has to say so without keeping the logs
        // from being exported.
        QVERIFY(desk.app->diagnostics.logSummary().contains("structure check: not possible"));
        const QString reports = desk.studio.places.library() + "/Logs/DiagnosticReports/";
        desk.studio.put(reports + "Pro Tools-1.ips", "a crash");
        desk.studio.put(reports + "Taxes-1.ips", "another program's");
        desk.studio.dialogs.saveAnswers = {zip};
        desk.studio.await(desk.app->diagnostics.exportLogs());
        // QuaZip opens files on the real disk, so it needs the real path behind the studio's.
        QuaZip packed(desk.studio.files.real(zip));
        QVERIFY(packed.open(QuaZip::mdUnzip));
        const QStringList names = packed.getFileNameList();
        // Entries lie in a folder named after the archive. Two profile files of the same name are
        // told apart by a number in front.
        for (const char *name :
             {"Summary.txt", "Pro Tools Prefs Folder/Pro Tools Prefs",
              "Pro Tools Prefs Folder/Old Prefs", "Profiles/Profiles/Anna.kestovan",
              "Profiles/Profiles/2 Anna.kestovan", "Crash Reports/Pro Tools-1.ips"})
            QVERIFY2(names.contains("For You/" + QString(name)), name);
        // Covers both the text file beside the chosen preferences and the other program's crash
        // report.
        QVERIFY(names.filter("Taxes").isEmpty());
        // Whatever was gathered for packing has to be cleared away again.
        QCOMPARE(desk.studio.files.list(desk.studio.places.temporary()).size(), 0);
    }
};

// Runs without QGuiApplication, so the test needs no display.
QTEST_GUILESS_MAIN(AutomationRunsTest)
#include "AutomationRunsTest.moc"
