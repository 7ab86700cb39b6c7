/*
 * Checks LiveEngine from reading the menus to verifying its presses, against a simulated Pro
 * Tools. The work goes in a fixed order: read() takes the present values, plan() compares them
 * with the saved ones and sorts out what can't be set, and applyAndVerify() presses and looks
 * again. Tests change the simulated screen through greyedOut, refused, alterMenus and manner, then
 * check which list of the plan or outcome a setting ends up in.
 */
#include "KestovanKit/ProTools/LiveEngine.h"
#include "Fixtures/ProToolsStudio.h"

using namespace std::chrono_literals;
using Values = LiveEngine::Values;
using Skip = LiveEngine::Skip;

struct LiveStudio : ProToolsStudio {
    using ProToolsStudio::ProToolsStudio;
    // Built from the base's mac and menus, which exist by then because a base is constructed
    // before the members.
    LiveEngine engine{mac, menus, LiveMap::bundled(mac)};

    // Plans from a fresh reading, so settings that already have their saved value aren't pressed.
    // What was skipped is dropped here; tests that care about it call plan() themselves.
    LiveEngine::Outcome load(const Values &saved, int passes = 3)
    {
        const auto plan = engine.plan(saved, engine.read());
        return await(engine.applyAndVerify(scope, plan.changes, saved, passes));
    }
};

// The Options menu's settings, read and set in a Pro Tools that may get in the way.
class LiveEngineTest : public QObject {
    Q_OBJECT

    const Values wanted{
        {"click", "off"}, {"countOff", "on"}, {"soloMode", "AFL (After Fader Listen)"}};

private Q_SLOTS:
    void setsEverySetting()
    {
        LiveStudio studio;
        const auto fresh = studio.engine.read();
        QVERIFY(fresh.unavailable.isEmpty());
        QCOMPARE(fresh.values.size(), studio.engine.map.settings.size());
        // Gets a value for each setting that differs from the present one, so that all of them
        // have to be pressed.
        Values others;
        for (const LiveSetting &setting : studio.engine.map.settings) {
            const QString now = fresh.values[setting.id];
            QCOMPARE(now, *setting.factory);
            // A setting without options is a switch and is flipped. A list takes its first option,
            // or its second if the first is chosen now, so a list in the map needs at least two.
            const auto options = setting.options.value_or(QList<LiveOption>());
            others[setting.id] = options.isEmpty()        ? (now == u"on" ? "off" : "on")
                                 : options[0].name == now ? options[1].name
                                                          : options[0].name;
        }
        const auto outcome = studio.load(others);
        QCOMPARE(outcome.applied.size(), others.size());
        QVERIFY(outcome.failed.isEmpty() && outcome.stillDifferent.isEmpty());
        QCOMPARE(studio.engine.read().values, others);
        // Planning the same values again must find nothing left to do.
        QVERIFY(studio.engine.plan(others, studio.engine.read()).changes.isEmpty());
    }

    void readsWhatAPersonChose()
    {
        LiveStudio studio;
        const auto click = [&] { return studio.engine.read().values["click"]; };
        QCOMPARE(click(), "on");
        // The item is pressed in the menu itself, past the engine, so the next read() has to look
        // at the menu again to see it.
        for (const StudioMenuItem &item : studio.screen.optionsMenu())
            if (item.path.last() == u"Click") item.pressed();
        QCOMPARE(click(), "off");
    }

    void plansWhatCanBeSet()
    {
        LiveStudio studio;
        // Loop Playback is greyed out as well, but it already has the saved value "off". It
        // therefore appears neither among the changes nor among the skipped.
        studio.screen.greyedOut = {"Options › Count Off", "Options › Loop Playback"};
        studio.screen.alterMenus = [](QList<StudioMenuItem> &items) {
            // value(1) gives an empty text for a path with one part, where an index would be out
            // of range.
            items.removeIf(
                [](const auto &item) { return item.path.value(1) == u"Dynamic Transport"; });
        };
        const Values saved{{"click", "off"},         {"countOff", "on"},
                           {"loopPlayback", "off"},  {"soloMode", "Tape"},
                           {"midiThru", "maybe"},    {"dynamicTransport", "on"},
                           {"transportOnline", "on"}};
        auto reading = studio.engine.read();
        QSet<QString> selection(saved.keyBegin(), saved.keyEnd());
        // Saved but not selected, so the plan doesn't mention it at all, not even as skipped.
        selection.remove("transportOnline");
        const auto plan = studio.engine.plan(saved, reading, selection);
        QCOMPARE(plan.changes.size(), 1);
        QCOMPARE(plan.changes.first().setting.id, "click");
        // Lists are compared with their order, so the order of the reasons is checked too.
        QCOMPARE(plan.skipped,
                 (QList<Skip>{{"dynamicTransport", "not in this Pro Tools version's menus"},
                              {"countOff", "greyed out in Pro Tools right now"},
                              {"soloMode", "'Tape' isn't one of its options"},
                              {"midiThru", "'maybe' isn't one of its options"}}));

        studio.proTools.closeSession();
        reading = studio.engine.read();
        // An optional, because "no session" is something else than not knowing.
        QCOMPARE(reading.sessionOpen, std::optional(false));
        const auto closed = studio.engine.plan({{"click", "off"}}, reading);
        QVERIFY(closed.changes.isEmpty());
        QCOMPARE(closed.skipped, (QList<Skip>{{"click", "no session open in Pro Tools"}}));
    }

    void reportsWhatProToolsRefuses()
    {
        LiveStudio studio;
        // The press happens but the value stays. Count Off thus counts as applied and as still
        // different, so being applied alone doesn't mean that the value took.
        studio.screen.refused = {"countOff"};
        const auto outcome = studio.load(wanted);
        QCOMPARE(outcome.applied, (QStringList{"click", "countOff", "soloMode"}));
        QCOMPARE(outcome.stillDifferent, QStringList{"countOff"});
    }

    void stopsAtADialog()
    {
        LiveStudio studio;
        studio.screen.alterMenus = [&](QList<StudioMenuItem> &items) {
            // Pressing Count Off now opens a session that doesn't exist, which brings up Pro
            // Tools' dialog.
            for (StudioMenuItem &item : items)
                if (item.path.last() == u"Count Off")
                    item.pressed = [&] { studio.proTools.openSession("/lost.ptx"); };
        };
        const auto outcome = studio.load(wanted);
        QCOMPARE(outcome.applied, QStringList{"click"});
        QVERIFY(outcome.dialog);
        // Click was done before the dialog came. Count Off, which caused it, and the solo mode
        // behind it both count as failed, and the solo mode keeps its old value.
        QCOMPARE(outcome.failed.size(), 2);
        QVERIFY(outcome.failed.first().reason.contains("dialog: ““lost.ptx” could not be found.”"));
        QCOMPARE(studio.engine.read().values["soloMode"], "SIP (Solo In Place)");
    }

    void pressesNothingTwice()
    {
        LiveStudio studio;
        const auto plan = studio.engine.plan(wanted, studio.engine.read());
        studio.await(studio.engine.applyAndVerify(studio.scope, plan.changes, wanted, 1));
        // Click is a switch, so pressing it again from the same old plan would turn it back on.
        // The second run must look at the present value first and leave it alone.
        const auto again =
            studio.await(studio.engine.applyAndVerify(studio.scope, plan.changes, wanted, 1));
        QVERIFY(again.stillDifferent.isEmpty());
        QCOMPARE(studio.engine.read().values["click"], "off");
    }

    void claimsNothingThatItDidNotSee()
    {
        LiveStudio studio;
        // Planned while the menus still answer, as the silence set up below would make the reading
        // fail.
        const auto plan = studio.engine.plan(wanted, studio.engine.read());
        // Silent from the first look after the presses on.
        const auto start = studio.clock.steady();
        // The start is captured as a value and the studio by reference, so the function sees the
        // clock move on from a fixed point.
        studio.screen.manner = [&, start](auto &, auto &) {
            const bool silent = studio.clock.steady() > start + 800ms;
            return StudioScreen::Manner{silent ? 1000ms : 0ms, silent};
        };
        const auto outcome =
            studio.await(studio.engine.applyAndVerify(studio.scope, plan.changes, wanted, 3));
        // The items were pressed, but their new values couldn't be read, so the outcome lists them
        // as failed and not as applied.
        QVERIFY(outcome.applied.isEmpty());
        QCOMPARE(outcome.failed.size(), 3);
        QVERIFY(outcome.failed.first().reason.startsWith("couldn't be checked afterwards: "));
    }

    void waitsOutAShortSilence()
    {
        LiveStudio studio;
        const auto start = studio.clock.steady();
        studio.screen.manner = [&, start](auto &, auto &) {
            const auto since = studio.clock.steady() - start;
            // Here the silence ends again after 2000 ms. Unlike in the test above, the check must
            // outlast it and then confirm all three settings.
            const bool silent = since > 800ms && since < 2000ms;
            return StudioScreen::Manner{silent ? 1000ms : 0ms, silent};
        };
        const auto outcome = studio.load(wanted);
        QCOMPARE(outcome.applied.size(), 3);
        QVERIFY(outcome.failed.isEmpty() && outcome.stillDifferent.isEmpty());
        // With silence that doesn't end, read() has to fail, since an empty reading would look
        // like a Pro Tools without these settings.
        studio.screen.manner = [](auto &, auto &) { return StudioScreen::Manner{0ms, true}; };
        QCOMPARE(failureOf([&] { studio.engine.read(); }), "Couldn't read Pro Tools' menu bar.");
    }
};

QTEST_GUILESS_MAIN(LiveEngineTest)
#include "LiveEngineTest.moc"
