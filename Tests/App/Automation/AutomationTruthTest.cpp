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
        desk.run("save?profile=Gina&preview=1");
        QCOMPARE(desk.studio.dialogs.asked.last().message,
                 "The Options menu and Mac settings already match “Gina”.");
    }

    void loadsOnlyWhatIsAskedForFromAFileToo()
    {
        Desk desk;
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
