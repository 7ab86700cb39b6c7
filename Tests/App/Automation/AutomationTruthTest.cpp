/*
 * Checks that what a save or load says, in its question or its reply, agrees with what it does to
 * the disk, the Finder windows and the sign-in. The studio or the profile file is changed between
 * commands where the text has to follow. Answers are queued before the command that asks.
 */
#include "App/Automation/AutomationDesk.h"

using Desk = AutomationDesk;

class AutomationTruthTest : public QObject {
    Q_OBJECT

private Q_SLOTS:
    void tellsOfOpenWindowsOnly()
    {
        Desk desk;
        desk.studio.finder.open("/Users/anna/Music");
        desk.run("save?profile=Gina&create=1");
        QCOMPARE(desk.onDisk("Gina").finder->windows.size(), 1);
        for (const auto &window : desk.studio.finder.windows())
            desk.studio.finder.close(window.tabs.first().id);
        desk.answer(1);
        // Gina has one window saved and none is open now, so the question mustn't speak of Finder
        // windows.
        desk.run("save?profile=Gina&preview=1");
        QCOMPARE(desk.studio.dialogs.asked.last().message,
                 "The Options menu and Mac settings already match “Gina”.");
    }

    void countsTheSettingsOfANewMouse()
    {
        Desk desk;
        desk.run("save?profile=Gina&create=1");
        desk.studio.devices.hid->append({1, 2, false, "USB Mouse"});
        // Reads the file again at each call. The growth from before to after the save is what the
        // new mouse really added, and the question, asked before the write, must have named that
        // number.
        const auto saved = [&] { return desk.onDisk("Gina").live->size(); };
        const auto before = saved();
        desk.answer(0);
        desk.run("save?profile=Gina&preview=1");
        QCOMPARE(desk.studio.dialogs.asked.last().message,
                 QString::number(saved() - before) + " Mac settings");
    }

    void countsTheFinderWindowsThatItArranged()
    {
        Desk desk;
        desk.run("save?profile=Gina&create=1");
        Profile gina = desk.onDisk("Gina");
        const auto load = [&](const QStringList &folders) {
            // Starts from an empty layout, so the folders of an earlier call don't add up.
            gina.finder = FinderLayout();
            for (const QString &folder : folders) {
                FinderWindowSpec window;
                window.path = folder;
                gina.finder->windows << window;
            }
            desk.studio.put(desk.stored("Gina").file, encode(gina));
            return desk.run("load?profile=Gina&only=finder");
        };
        QCOMPARE(load({"~", "/Volumes/GONE/Drums", "~/Documents"}),
                 "“Gina”: 2 Finder windows arranged (1 wasn't opened)");
        QCOMPARE(desk.studio.finder.windows().size(), 2);
        QStringList many;
        // Makes 120 folders that exist, so nothing but the limit keeps 20 of them shut; the reply
        // below spells out that limit as 100.
        for (int i = 0; i < FinderControl::mostFolders + 20; ++i) {
            many << "/Users/anna/Takes/" + QString::number(i);
            desk.studio.files.makePath(many.last());
        }
        QCOMPARE(load(many), "“Gina”: 100 Finder windows arranged (20 weren't opened)");
        desk.studio.finder.refusesScripts = Scripts::refused;
        QVERIFY(load({"~"}).startsWith("FAILED “Gina”: Finder windows not arranged: "));
    }

    void loadsOnlyWhatIsAskedForFromAFileToo()
    {
        Desk desk;
        // Were a question asked, this would accept it and sign Ben in; the checks below show that
        // only=mac doesn't get that far.
        desk.answer(0);
        const QString reply =
            desk.run("load?profile=/Volumes/TRAVEL/Profiles/Ben.kestovan&only=mac");
        QCOMPARE(desk.asked(), QString());
        QCOMPARE(reply, "“Ben”: nothing to load");
        QVERIFY(!desk.app->signedIn.now().current);
    }
};

QTEST_GUILESS_MAIN(AutomationTruthTest)
#include "AutomationTruthTest.moc"
