#include "App/DayDesk.h"
#include "Fixtures/S6Fixture.h"
#include "KestovanApp/Features/Main/MainWindow.h"
#include "Layout/InStyle.h"
#include "Studio/Samples/PluginSamples.h"

// The server that holds the rigs, a profile and some sessions stops answering. What lies elsewhere
// can be used as always.
class SlowServerTest : public QObject {
    Q_OBJECT

    static constexpr const char *server = "/Volumes/SERVER";
    const QString rigs = "/Volumes/SERVER/Kestovan", chris = rigs + "/Profiles/Chris.kestovan",
                  song = "/Volumes/SERVER/Sessions/Chris's Song.ptx",
                  console = "/Users/anna/Music/Night Train.ptx";

    struct Desk : DayDesk {
        // Whoever is asked agrees.
        static Person::Reply agrees(const Question &question)
        {
            for (const char *wish : {"Restart", "Switch", "Update", "Move"})
                for (const QString &button : question.buttons)
                    if (button.startsWith(wish)) return {button};
            return {};
        }
        void start(const QString &session)
        {
            studio.proTools.start(session);
            pass(2min);
        }
        void quit()
        {
            studio.proTools.quit();
            pass(1min);
        }
        void run(QCoro::Task<> task)
        {
            model->run(std::move(task), "Test");
            pass(1min);
        }
    };

    void furnish(Desk &desk)
    {
        QTest::failOnWarning(QRegularExpression("stand still"));
        installPlugins(desk.studio);
        desk.studio.workspace.mount("SERVER");
        desk.putSession(song, {"kestovan: Chris"});
        desk.studio.put(console,
                        sessionFile(S6Sample::document(S6Sample::song()), S6Sample::song().tracks));
        for (const auto &[name, toggle] : {std::pair("Anna", 0), {"Ben", 4}}) {
            const QString own = "/Users/anna/Music/" + QString(name);
            desk.studio.files.makePath(own);
            Profile profile = desk.profileWith(name, {toggle}, {});
            profile.finder.emplace();
            for (const QString &folder : {rigs, own})
                profile.finder->windows << FinderWindowSpec{.path = folder};
            desk.studio.put(desk.file(name), encode(profile));
        }
        Profile his = desk.profileWith("Chris", {5}, {});
        desk.studio.put(chris, encode(his));
        desk.studio.defaults.set("rigFolder", rigs);
        desk.studio.defaults.set("profileLocations", Value::List{desk.rig});
        desk.person.replies = Desk::agrees;
    }

private Q_SLOTS:
    void theDayGoesOnForAnHour()
    {
        Desk desk;
        furnish(desk);
        desk.startProgram();
        AppModel &model = *desk.model;
        MainWindow window(model);
        window.show();
        desk.start(song);
        QCOMPARE(model.signedIn.now().current, "Chris");
        desk.flip(3);

        Subscription hangs = desk.studio.files.stall(server);
        const auto since = desk.studio.clock.steady();
        desk.pass(1min);
        QCOMPARE(desk.takeNotes().last(), "“SERVER” doesn't answer");
        model.refreshFromDisk(); // as when the program comes forward
        desk.quit();             // what Chris changed is for the server

        // Others load their own, change and keep it.
        for (const auto &[name, session] :
             {std::pair("Anna", desk.annasSong), {"Ben", desk.bensSong}}) {
            desk.start(session);
            QCOMPARE(model.signedIn.now().current, name);
            QVERIFY(desk.takeNotes().contains("Loaded “" + QString(name) + "”"));
            QCOMPARE(window.windowTitle(), name);
            const auto arranged = desk.studio.finder.windows();
            QVERIFY(!arranged.isEmpty());
            QCOMPARE(arranged.first().tabs.first().name({}), name);
            desk.flip(2);
            desk.studio.proTools.saveSession();
            desk.quit();
            QVERIFY(desk.flippedIn(desk.profile(name)).contains(2));
        }
        desk.run(model.sessions.selectCurrentProfile("Chris"));
        QVERIFY(desk.takeAsked().contains("“Chris” isn't there"));
        desk.run(model.sessions.selectCurrentProfile("Anna"));
        QCOMPARE(desk.flippedInPrefs(), (QSet<int>{0, 2}));

        // The rigs' window.
        model.rigs.windowShown();
        const QString plugin = "Northlight Peak.aaxplugin";
        desk.run(model.rigs.movePlugins({{plugin, true}}, false));
        QVERIFY(desk.studio.files.exists(PluginInventory::Paths().unused + u'/' + plugin));
        model.rigs.renameRig("Studio Z");

        // Sessions there are waited for, and hold up no others.
        desk.run(model.templateHelper.open(song));
        desk.run(model.console.open(song));
        desk.run(model.console.open(console));
        QVERIFY(model.console.document.isOpen(console));
        model.console.document.rename(0, "New");
        desk.run(model.console.saving.save());
        QVERIFY(!model.console.document.changed());
        desk.run(model.diagnostics.writeLogs("/Users/anna/Desktop/Logs.zip"));
        QVERIFY(desk.studio.files.exists("/Users/anna/Desktop/Logs.zip"));

        desk.pass(since + 1h - desk.studio.clock.steady());
        QVERIFY(desk.studio.files.heldUp() < 5);
        desk.takeNotes();
        hangs.reset();
        desk.pass(1min);
        QVERIFY(desk.takeNotes().contains("Updated “Chris”"));
        QCOMPARE(desk.flippedIn(ProfileFile::read(desk.studio.files, chris)), (QSet<int>{3, 5}));
        QCOMPARE(model.templateHelper.now().file, song);
        QCOMPARE(model.rigs.now().table->rig(model.settings.rigID())->name, "Studio Z");
        const auto stored = RigsPackage::in(desk.mac, rigs).rigs().rigs;
        QCOMPARE(stored.first().name, "Studio Z");
        desk.start(song);
        QCOMPARE(desk.flippedInPrefs(), (QSet<int>{3, 5}));
    }

    void theProgramStartsMeanwhile()
    {
        Desk desk;
        furnish(desk);
        Subscription hangs = desk.studio.files.stall(server);
        desk.startProgram();
        desk.start(desk.annasSong);
        QCOMPARE(desk.flippedInPrefs(), QSet<int>{0});
        desk.quit();
        hangs.reset();
        desk.pass(1min);
        desk.start(song);
        QCOMPARE(desk.flippedInPrefs(), QSet<int>{5});
    }
};

int main(int argc, char **argv)
{
    return runInStyle<SlowServerTest>(argc, argv);
}
#include "SlowServerTest.moc"
