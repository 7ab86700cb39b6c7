#include "Fixtures/ProToolsStudio.h"
#include "KestovanApp/Model/AppModel.h"

// What is done through Pro Tools' Preferences window.
class PrefsWindowTest : public QObject {
    Q_OBJECT

    inline static const QString grids = "Display / Basics / Draw Grids in Edit Window";
    inline static const QString overviews = "Display / Basics / Recompute Invalid Overviews";

    struct Desk {
        ProToolsStudio studio{""};
        AppModel app{studio.mac, Maps::bundled(studio.mac)};

        Desk()
        {
            app.prefs.reload();
            app.proTools.startWatching();
            studio.runUntil([&] { return app.proTools.now().running; });
        }
        Setting shipped(const QString &label) const { return *app.maps.settings.setting(label); }
        // This Pro Tools keeps each of them where the other one was.
        void swapPlaces()
        {
            SettingsMap &map = studio.screen.settings();
            map = map.overriding(
                {{grids, shipped(overviews).spans}, {overviews, shipped(grids).spans}});
        }
        void hold(const QString &label, const QString &value)
        {
            const Setting setting = shipped(label);
            studio.proTools.hold(setting.spans[0],
                                 QByteArray::fromHex(setting.values[value][0].toLatin1()));
            studio.await(studio.proTools.writePreferences());
            app.prefs.reload();
        }
    };

private Q_SLOTS:
    // Checked, found to lie elsewhere, set through the window, learned, read rightly from then on.
    void learnsWhereASettingLies()
    {
        Desk desk;
        desk.hold(grids, "on");
        desk.hold(overviews, "off");
        desk.swapPlaces();
        desk.studio.await(desk.app.window.checkAgainstProTools());
        QCOMPARE(desk.app.window.checkNote().value_or(""), "");
        QStringList wrong;
        for (const auto &item : desk.app.prefs.prefsCheck()->differing())
            wrong << item.label;
        QCOMPARE(wrong, (QStringList{grids, overviews}));
        QVERIFY(desk.app.prefs.now()->doubtful.contains(grids));

        const QStringList on = desk.shipped(grids).values["on"];
        desk.app.prefs.setWindowQueue(WindowQueue{"Anna", {{grids, on}}});
        desk.studio.dialogs.answers = {{.button = 0}};
        desk.studio.await(desk.app.window.runWindowQueue());
        QCOMPARE(desk.studio.dialogs.asked.last().title, "Finish loading “Anna”?");
        QVERIFY(!desk.app.prefs.windowQueue());
        QCOMPARE(desk.app.messages.sessionStatus(),
                 "Set 1 preference from “Anna” in Pro Tools' Preferences window");
        QCOMPARE(desk.app.prefs.learned().value(grids), desk.shipped(overviews).spans);
        QVERIFY(!desk.app.prefs.now()->doubtful.contains(grids));
        QCOMPARE(desk.app.prefs.now()->current.settings.value(grids).spans, on);
    }

    void whatCantBeSetWaitsOrIsTold()
    {
        Desk desk;
        const WindowQueue queue{"Anna", {{grids, desk.shipped(grids).values["off"]}}};
        desk.app.prefs.setWindowQueue(queue);
        desk.studio.dialogs.answers = {{.button = 1}};
        desk.studio.await(desk.app.window.runWindowQueue());
        QCOMPARE(desk.app.prefs.windowQueue(), std::optional(queue));

        desk.studio.screen.greyedOut << grids;
        desk.studio.dialogs.answers = {{.button = 0}};
        desk.studio.await(desk.app.window.runWindowQueue());
        const auto &asked = desk.studio.dialogs.asked;
        desk.studio.runUntil([&] { return asked.size() > 2; });
        QCOMPARE(asked.last().title, "Couldn't finish loading “Anna”");
        QCOMPARE(desk.app.prefs.windowQueue(), std::optional(queue));
    }

    // The session keeps its own; the profile's comes into force only where the person wants that.
    void asksBeforeTheProfileWinsOverTheSession()
    {
        Desk desk;
        const QString latch = "Operation / Transport / Latch Forward/Rewind";
        Profile anna = Profile::of(desk.app.prefs.now()->current, "Anna", desk.studio.clock.now());
        const QStringList now = anna.settings[latch].spans;
        for (const QStringList &value : desk.shipped(latch).values)
            if (value != now) anna.settings[latch].spans = value;
        const auto apply = [&](int answer) {
            desk.studio.dialogs.answers = {{.button = answer}};
            return desk.studio.await(desk.app.window.applySessionStoredPrefs(anna)).value_or("");
        };
        const auto held = [&] { return desk.studio.proTools.held(desk.shipped(latch).spans[0]); };
        const QByteArray before = held();
        const auto &asked = desk.studio.dialogs.asked;

        desk.app.settings.profileOverridesSession.set(true);
        QCOMPARE(apply(0), ""); // no session is open
        desk.studio.proTools.openSession(ProToolsStudio::song);
        desk.studio.runUntil([&] { return desk.app.proTools.now().session.has_value(); });
        desk.app.settings.profileOverridesSession.set(false);
        QCOMPARE(apply(0), "");
        QVERIFY(asked.isEmpty());

        desk.app.settings.profileOverridesSession.set(true);
        QCOMPARE(apply(1), "kept this session's 1 session preference");
        desk.studio.dialogs.meanwhile = [&] {
            desk.studio.proTools.closeSession();
            desk.studio.runUntil([&] { return !desk.app.proTools.now().session; });
        };
        QCOMPARE(apply(0), "");
        QCOMPARE(held(), before);

        desk.studio.proTools.openSession(ProToolsStudio::song);
        desk.studio.runUntil([&] { return desk.app.proTools.now().session.has_value(); });
        QCOMPARE(apply(0), "set 1 session preference from your profile");
        QVERIFY(held() != before);
        QCOMPARE(asked.size(), 3);
    }

    void offersTheCheckOnceForAVersion()
    {
        Desk desk;
        desk.studio.proTools.install("2031.6.0");
        desk.studio.dialogs.answers = {{.button = 1}, {.button = 1}};
        desk.studio.await(desk.app.window.afterProToolsStarted());
        desk.studio.await(desk.app.window.afterProToolsStarted());
        QCOMPARE(desk.studio.dialogs.asked.size(), 1);
        QCOMPARE(desk.studio.dialogs.asked[0].title, "Pro Tools 2031.6.0 hasn't been checked yet");
    }
};

QTEST_GUILESS_MAIN(PrefsWindowTest)
#include "PrefsWindowTest.moc"
