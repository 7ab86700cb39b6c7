/*
 * Runs a whole AppModel against a simulated Pro Tools and checks what becomes of preferences that
 * are set through the Preferences window. Each test builds its own Desk, arranges what Pro Tools
 * holds and how its window behaves, then runs a check or a queue. Dialog answers have to be in
 * place before the step that asks for them. Results are read back from the app's reading, its
 * queue and messages, and from the bytes Pro Tools holds.
 */
#include "App/GroupParts.h"
#include "Fixtures/ProToolsStudio.h"
#include "KestovanApp/Settings/SettingsWindow.h"
#include "Studio/Samples/SessionSample.h"

// What is done through Pro Tools' Preferences window.
class PrefsWindowTest : public QObject {
    Q_OBJECT

    inline static const QString grids = "Display / Basics / Draw Grids in Edit Window";
    inline static const QString overviews = "Display / Basics / Recompute Invalid Overviews";

    struct Desk {
        // Must stay above app: members are built in the order they are declared, and app is built
        // from studio.mac. They are destroyed in reverse, so app goes while the studio is still
        // there.
        ProToolsStudio studio{""};
        AppModel app{studio.mac, Maps::bundled(studio.mac)};

        Desk()
        {
            app.prefs.reload();
            app.proTools.startWatching();
            // The watch notices Pro Tools only as the studio runs, so tests start from a state in
            // which the app knows that it is running.
            studio.runUntil([&] { return app.proTools.now().running; });
        }
        // The lookup is dereferenced unchecked, so the label has to be one the map knows.
        Setting shipped(const QString &label) const { return *app.maps.settings.setting(label); }
        // On the settings' last page.
        void press(const QString &title)
        {
            // The page's actions are built anew for each press, so whether one is enabled follows
            // from the app's state at that time. A title that is missing or disabled does nothing
            // here, so a test has to check the effect.
            SettingsState state;
            for (const Action &action : all<Action>(advancedSettings(app, state)))
                if (action.title == title && action.enabled) action.run();
            // run() gives nothing to wait for here, so time passes in the studio for what it
            // started to finish.
            studio.pass(std::chrono::minutes(1));
        }
        // This Pro Tools keeps each of them where the other one was.
        void swapPlaces()
        {
            // With grids on and overviews off, the window then reads grids from the place that
            // says off, while the file's shipped place for grids still says on.
            studio.screen.keepElsewhere(
                {{grids, shipped(overviews).spans}, {overviews, shipped(grids).spans}});
        }
        void hold(const QString &label, const QString &value)
        {
            // Only the first span is written, so this suits settings kept in a single one. The
            // value must be one of the setting's names, as its first hex text is taken unchecked.
            const Setting setting = shipped(label);
            studio.proTools.hold(setting.spans[0],
                                 QByteArray::fromHex(setting.values[value][0].toLatin1()));
            // Pro Tools has to write before the app reloads, or the app would read the file as it
            // was.
            studio.await(studio.proTools.writePreferences());
            app.prefs.reload();
        }
    };

private Q_SLOTS:
    // Checked, found to lie elsewhere, set through the window, learned, read rightly from then on.
    void learnsWhereASettingLies()
    {
        Desk desk;
        // The two are held at opposite values because a swap of places couldn't be noticed if both
        // read the same.
        desk.hold(grids, "on");
        desk.hold(overviews, "off");
        desk.swapPlaces();
        desk.press("Check");
        QCOMPARE(desk.app.window.checkNote().value_or(""), "");
        QStringList wrong;
        for (const auto &item : desk.app.prefs.prefsCheck()->differing())
            wrong << item.label;
        QCOMPARE(wrong, (QStringList{grids, overviews}));
        QVERIFY(desk.app.prefs.prefsCheck()->unreadable().isEmpty());
        QVERIFY(desk.app.prefs.now()->doubtful.contains(grids));

        // The shipped place already says on, but the window shows off. Queuing on therefore makes
        // the window really change something, and that change is what gives the place away.
        const QStringList on = desk.shipped(grids).values["on"];
        desk.app.prefs.setWindowQueue(WindowQueue{"Anna", {{grids, on}}});
        desk.studio.dialogs.answers = {{.button = 0}};
        desk.press("Set Now…");
        // value(0) gives an empty entry if nothing was asked, so a missing dialog fails the
        // comparison instead of reading past the end.
        QCOMPARE(desk.studio.dialogs.asked.value(0).title, "Finish loading “Anna”?");
        QVERIFY(!desk.app.prefs.windowQueue());
        QCOMPARE(desk.app.messages.sessionStatus(),
                 "Set 1 preference from “Anna” in Pro Tools' Preferences window");
        // Only grids was queued and the byte that changed lies where overviews ships, so that
        // place is now learned for grids and its doubt is gone.
        QCOMPARE(desk.app.prefs.learned().value(grids), desk.shipped(overviews).spans);
        QVERIFY(!desk.app.prefs.now()->doubtful.contains(grids));
        QCOMPARE(desk.app.prefs.now()->current.settings.value(grids).spans, on);
    }

    // The session's own value is showing then.
    void aCheckWithASessionOpenKeepsWhatAnotherFound()
    {
        Desk desk;
        const QString latch = "Operation / Transport / Latch Forward/Rewind";
        const SpanRef moved{"204b#0", "204B/options", 6, 1};
        desk.studio.screen.keepElsewhere({{latch, {moved}}});
        desk.studio.proTools.hold(moved, QByteArray::fromHex("01"));
        desk.studio.await(desk.app.window.checkAgainstProTools());
        QVERIFY(desk.app.prefs.now()->doubtful.contains(latch));

        desk.studio.proTools.openSession(ProToolsStudio::song);
        // Waits until the app itself has noticed the session. Otherwise the second check could run
        // as if none were open and prove nothing.
        desk.studio.runUntil([&] { return desk.app.proTools.now().session.has_value(); });
        desk.studio.await(desk.app.window.checkAgainstProTools());
        QVERIFY(desk.app.prefs.now()->doubtful.contains(latch));
    }

    // Two ways for a queue to stay: the person puts it off with button 1, or agrees with button 0
    // and the setting is greyed out. Both times the queue must be equal to what was put in.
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
        // Two questions and then the failure make three dialogs. The last may come after
        // runWindowQueue() has finished, so it is waited for; asked is a reference and sees the
        // list grow.
        desk.studio.runUntil([&] { return asked.size() > 2; });
        QCOMPARE(asked.last().title, "Couldn't finish loading “Anna”");
        QCOMPARE(desk.app.prefs.windowQueue(), std::optional(queue));
    }

    // Of three queued settings grids can be set, overviews is greyed out and rectified is refused.
    // The first must reach Pro Tools and leave the queue, while the other two stay in it and are
    // reported.
    void oneThatCantBeSetKeepsNoneOfTheOthers()
    {
        Desk desk;
        const auto value = [&](const QString &label, const char *name) {
            return desk.shipped(label).values[name];
        };
        const QString rectified = "Display / Basics / Draw Waveforms Rectified";
        desk.hold(grids, "on");
        desk.hold(overviews, "off");
        desk.studio.screen.greyedOut << overviews;
        desk.studio.screen.refused << rectified;
        desk.app.prefs.setWindowQueue(WindowQueue{"Anna",
                                                  {{grids, value(grids, "off")},
                                                   {overviews, value(overviews, "on")},
                                                   {rectified, value(rectified, "on")}}});
        desk.studio.dialogs.answers = {{.button = 0}};
        desk.studio.await(desk.app.window.runWindowQueue());
        QCOMPARE(desk.studio.proTools.held(desk.shipped(grids).spans[0]),
                 QByteArray::fromHex(value(grids, "off")[0].toLatin1()));
        // The keys come back ordered by label, not in the order they were queued.
        QCOMPARE(desk.app.prefs.windowQueue()->settings.keys(),
                 (QStringList{rectified, overviews}));
        QCOMPARE(desk.app.messages.sessionStatus(),
                 "Set 1 preference from “Anna” in Pro Tools' Preferences window");
        const auto &asked = desk.studio.dialogs.asked;
        // The first dialog is the question, the second the report on the two that are left.
        desk.studio.runUntil([&] { return asked.size() > 1; });
        QCOMPARE(asked.last().title, "2 preferences from “Anna” didn't take");
        QVERIFY2(asked.last().message.contains("“Recompute Invalid Overviews” is greyed out"),
                 qPrintable(asked.last().message));
    }

    // What the window has shown already teaches nothing, whatever else changes in the file.
    void learnsOnlyFromWhatItChanged()
    {
        Desk desk;
        desk.hold(grids, "on");
        desk.hold(overviews, "off");
        const SpanRef moved{"204b#0", "204B/options", 6, 1};
        desk.studio.screen.keepElsewhere({{grids, {moved}}});
        desk.studio.proTools.hold(moved, QByteArray::fromHex("00"));
        desk.studio.await(desk.app.window.checkAgainstProTools());
        QVERIFY(desk.app.prefs.now()->doubtful.contains(grids));

        const SpanRef nobodys{"204b#0", "204B/options", 8, 1};
        // The file gets 01 and Pro Tools then holds 00 without writing it. Its next write thus
        // changes a byte that belongs to neither queued setting, just when the window is used, and
        // this must not be taken for the place of grids.
        desk.studio.proTools.hold(nobodys, QByteArray::fromHex("01"));
        desk.studio.await(desk.studio.proTools.writePreferences());
        desk.studio.proTools.hold(nobodys, QByteArray::fromHex("00"));
        // The window shows grids at the queued value already, so nothing is changed for it.
        // Overviews does change, which makes Pro Tools write during the run.
        desk.app.prefs.setWindowQueue(
            WindowQueue{"Anna",
                        {{grids, desk.shipped(grids).values["off"]},
                         {overviews, desk.shipped(overviews).values["on"]}}});
        desk.studio.dialogs.answers = {{.button = 0}};
        desk.studio.await(desk.app.window.runWindowQueue());
        QVERIFY(!desk.app.prefs.windowQueue());
        QVERIFY(desk.app.prefs.learned().isEmpty());
    }

    // The session keeps its own; the profile's comes into force only where the person wants that.
    void asksBeforeTheProfileWinsOverTheSession()
    {
        Desk desk;
        const QString latch = "Operation / Transport / Latch Forward/Rewind";
        const Setting setting = desk.shipped(latch);
        Profile anna = Profile::of(desk.app.prefs.now()->current, "Anna", desk.studio.clock.now());
        QCOMPARE(anna.settings[latch].spans, setting.values["off"]);
        // No result and an empty one both come out as "", which here means that there was nothing
        // to tell.
        const auto apply = [&](int answer) {
            desk.studio.dialogs.answers = {{.button = answer}};
            return desk.studio.await(desk.app.window.applySessionStoredPrefs(anna)).value_or("");
        };
        // Reads Pro Tools' memory rather than the file, which doesn't have the session's value
        // yet. The bytes must match one of the setting's named values.
        const auto held = [&] {
            return *setting.valueName({desk.studio.proTools.memory().hex(setting.spans[0])});
        };
        const auto &asked = desk.studio.dialogs.asked;
        const auto open = [&] {
            desk.studio.proTools.openSession(ProToolsStudio::song);
            desk.studio.runUntil([&] { return desk.app.proTools.now().session.has_value(); });
        };
        // Only Pro Tools knows it until it quits.
        desk.studio.put(ProToolsStudio::song,
                        SessionSample::make({.settings = {{latch, setting.values["on"]}}}));

        desk.app.settings.profileOverridesSession.set(true);
        QCOMPARE(apply(0), ""); // no session is open
        open();
        // With a session open but the override off, the session's value stands and no question may
        // appear.
        desk.app.settings.profileOverridesSession.set(false);
        QCOMPARE(apply(0), "");
        QVERIFY(asked.isEmpty());

        desk.app.settings.profileOverridesSession.set(true);
        QCOMPARE(apply(1), "kept this session's 1 session preference");
        QVERIFY2(asked.last().message.contains("Latch Forward/Rewind: On → Off\n"),
                 qPrintable(asked.last().message));
        // The session closes while the question is up. A yes then has no session to apply to, so
        // nothing is set and the value stays on.
        desk.studio.dialogs.meanwhile = [&] {
            desk.studio.proTools.closeSession();
            desk.studio.runUntil([&] { return !desk.app.proTools.now().session; });
        };
        QCOMPARE(apply(0), "");
        QCOMPARE(held(), "on");

        open();
        QCOMPARE(apply(0), "set 1 session preference from your profile");
        QCOMPARE(held(), "off");
        // Asked when the session's value was kept, when the session closed meanwhile and when the
        // value was set. The calls without a session, without the override or without a difference
        // ask nothing.
        QCOMPARE(asked.size(), 3);
        QCOMPARE(apply(0), ""); // it is the profile's by now
        QCOMPARE(asked.size(), 3);
    }

    // Declining counts as having been asked. A second answer is ready so that a repeated question
    // would be answered and show up in the count.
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

// Runs the tests with a QCoreApplication, so no display is needed. The moc file is included below
// because the Q_OBJECT class is defined in this source file.
QTEST_GUILESS_MAIN(PrefsWindowTest)
#include "PrefsWindowTest.moc"
