#include "KestovanApp/Features/Profile/LiveTab.h"
#include "App/GroupParts.h"
#include "App/Loading/LoadingDesk.h"
#include "KestovanApp/Features/Profile/SearchResults.h"

class LiveTabTest : public QObject {
    Q_OBJECT

    struct Desk : LoadingDesk {
        Desk()
        {
            StoredProfile stored = anna();
            stored.profile.live = {{"loopPlayback", "on"}, {"mac.naturalScrolling", "off"}};
            ProfileFile::write(model.writer, stored.file, stored.profile);
            refresh();
            model.library.select(stored.file);
            studio.devices.setNaturalScrolling(true);
            studio.await(model.live.refreshLive());
        }
        Group tab() { return liveTab(model, LiveTabState::of(model)); }
        Action action(const QString &title)
        {
            for (const Action &action : all<Action>(tab()))
                if (action.title == title) return action;
            return {.title = "not there", .enabled = false};
        }
        QStringList rows()
        {
            QStringList ids;
            for (const List &list : all<List>(tab()))
                for (const Row &row : list.rows)
                    if (row.heading.isEmpty()) ids << row.id;
            return ids;
        }
    };

private Q_SLOTS:
    void withoutProToolsTheMacsSettingsLoad()
    {
        Desk desk;
        desk.model.showing.change([](Page &page) { page.search = "  "; }); // looks for nothing
        QCOMPARE(desk.rows(), QStringList{"mac.naturalScrolling"});
        QVERIFY(!desk.action("Refresh").enabled);
        QVERIFY(!desk.action("Update Profile…").enabled);
        const Action load = desk.action("Load 1");
        QVERIFY(load.enabled);
        load.run();
        desk.studio.runUntil([&] { return desk.rows().isEmpty(); });
        QCOMPARE(desk.studio.devices.naturalScrolling(), std::optional(false));
        QCOMPARE(all<Line>(desk.tab()).last().text, "The Mac's settings already match “Anna”.");
    }

    void whatIsUntickedIsNotSaved()
    {
        Desk desk;
        desk.start();
        desk.studio.await(desk.model.proTools.whenProToolsReady(desk.scope, "a test"));
        desk.studio.await(desk.model.live.refreshLive());
        all<List>(desk.tab()).first().tick("loopPlayback", false);
        desk.model.signedIn.setKey("Anna");
        desk.answer(1);
        desk.action("Update Profile…").run();
        desk.studio.pass(5s);
        QCOMPARE(*desk.anna().profile.live,
                 (QMap<QString, QString>{{"loopPlayback", "on"}, {"mac.naturalScrolling", "on"}}));
    }

    void whatComesIntoViewIsReadAnew()
    {
        Desk desk;
        const auto shows = [&](const Page &page, bool scrolling) {
            desk.studio.devices.setNaturalScrolling(scrolling);
            desk.model.showing.change([&](Page &shown) { shown = page; });
            QCoreApplication::processEvents();
            desk.studio.finishWork();
            return desk.model.live.now().current("mac.naturalScrolling") ==
                   (scrolling ? "on" : "off");
        };
        QVERIFY(shows({.search = "natural"}, false));
        QVERIFY(shows({.tab = DetailTab::Live}, true));
    }

    void whatThisMacCantTellStays()
    {
        Desk desk;
        StoredProfile stored = desk.anna();
        stored.profile.live->insert("mac.pointerSize", "2×");
        desk.studio.devices.scale.reset();
        ProfileFile::write(desk.model.writer, stored.file, stored.profile);
        desk.refresh();
        desk.model.signedIn.setKey("Anna");
        desk.studio.await(desk.model.live.saveLive(desk.anna()));
        QCOMPARE(desk.anna().profile.live->value("mac.pointerSize"), "2×");
        QCOMPARE(desk.anna().profile.live->value("mac.naturalScrolling"), "on");
    }

    void theOptionsMenuMatchesOnceItWasRead()
    {
        Desk desk;
        desk.studio.devices.setNaturalScrolling(false); // as Anna has it
        desk.studio.await(desk.model.live.refreshLive());
        desk.start();
        desk.studio.await(desk.model.proTools.whenProToolsReady(desk.scope, "a test"));
        QCOMPARE(all<Line>(desk.tab()).last().text, "The Mac's settings already match “Anna”.");
    }

    void ticksSayWhatLoadsIntoProTools()
    {
        Desk desk;
        desk.start();
        desk.studio.await(desk.model.proTools.whenProToolsReady(desk.scope, "a test"));
        desk.studio.await(desk.model.live.refreshLive());
        QCOMPARE(desk.rows(), (QStringList{"loopPlayback", "mac.naturalScrolling"}));
        QVERIFY(desk.action("Load 2 into Pro Tools").enabled);
        const auto tick = [](const Group &page, bool on) {
            all<List>(page).first().tick("loopPlayback", on);
        };
        tick(desk.tab(), false);
        QVERIFY(desk.action("Load 1").enabled);
        tick(searchResults(desk.model, "loop"), true);
        QVERIFY(desk.action("Load 2 into Pro Tools").enabled);
        tick(desk.tab(), false);
        desk.action("Load 1").run();
        desk.studio.pass(20s);
        QCOMPARE(desk.rows(), QStringList{"loopPlayback"});
        desk.action("Load 1 into Pro Tools").run();
        desk.studio.pass(20s);
        QCOMPARE(desk.model.messages.sessionStatus(), "Loaded 1 live setting - checked");
        QVERIFY(desk.rows().isEmpty());
        QVERIFY(!desk.action("Load 0 into Pro Tools").enabled);
    }

    void aLoadOfPreferencesLeavesTheirTicks()
    {
        Desk desk;
        all<List>(desk.tab()).first().tick("mac.naturalScrolling", false);
        desk.studio.await(desk.model.current.loadTicked(desk.anna(), {desk.toggle.label}));
        QCOMPARE(desk.inPrefs(), desk.wanted);
        QVERIFY(LiveTabState::of(desk.model).ticked.isEmpty());
    }

    void tellsWhyNothingWasLoaded()
    {
        Desk desk;
        desk.start();
        desk.studio.await(desk.model.proTools.whenProToolsReady(desk.scope, "a test"));
        desk.studio.proTools.play();
        auto loading = desk.model.live.loadTicked(desk.anna().profile, {"loopPlayback"});
        desk.studio.pass(5s);
        desk.studio.proTools.stop();
        desk.studio.proTools.closeSession();
        desk.studio.await(std::move(loading));
        QCOMPARE(desk.model.messages.alert()->message,
                 "Pro Tools' Options menu needs a session open.");
    }

    void comingBackReadsAgainBesideProTools_data()
    {
        QTest::addColumn<bool>("trusted");
        QTest::newRow("a setting of the Mac") << true;
        QTest::newRow("access given") << false;
    }
    void comingBackReadsAgainBesideProTools()
    {
        QFETCH(bool, trusted);
        Desk desk;
        desk.model.showing.change([](Page &page) { page.tab = DetailTab::Live; });
        desk.studio.accessibility.trust = trusted;
        desk.studio.proTools.start();
        desk.studio.pass(20s);
        desk.studio.await(desk.model.live.refreshLive());
        desk.studio.accessibility.trust = true;
        desk.studio.devices.setNaturalScrolling(false); // as Anna has it
        desk.model.refreshFromDisk();
        desk.studio.pass(40s);
        QCOMPARE(desk.model.live.now().error.value_or(""), "");
        QCOMPARE(desk.model.live.liveDifferences(desk.anna().profile), QStringList());
    }

    void aRowShowsBothValuesAndIsEditedByHand()
    {
        Desk desk;
        const auto beside = [&] {
            const LiveSetting setting = *desk.model.live.setting("mac.naturalScrolling");
            return liveRow(desk.model, LiveTabState::of(desk.model), setting).cells[0].trailing;
        };
        QCOMPARE(beside().last(3).first().text, "On");
        QCOMPARE(beside().last().text, "Off");
        desk.model.signedIn.setKey("Anna");
        desk.model.draft.beginEditing(desk.anna());
        beside().last().menu().first().run();
        QCOMPARE(desk.model.draft.editing()->draft.live->value("mac.naturalScrolling"), "on");
    }

    void checkingAgainSeesTheAccessThatWasGiven()
    {
        Desk desk;
        desk.start();
        desk.studio.await(desk.model.proTools.whenProToolsReady(desk.scope, "a test"));
        desk.studio.accessibility.trust = false;
        desk.model.proTools.requestAccessibility();
        QVERIFY(desk.rows().isEmpty());
        desk.studio.accessibility.trust = true;
        desk.action("Check Again").run();
        QVERIFY(!desk.action("Open Accessibility Settings…").enabled);
        desk.studio.runUntil([&] { return desk.rows().contains("loopPlayback"); });
    }
};

QTEST_GUILESS_MAIN(LiveTabTest)
#include "LiveTabTest.moc"
