/*
 * Checks WindowDump, which opens windows from menu items, records their controls under each job's
 * name, and closes them again. DumpStudio runs a list of jobs to the end and can swap what a menu
 * item does, so that an alert or nothing at all comes instead of the window. The tests then look
 * at the recorded controls, or at the sentence that says why there are none.
 */
#include "KestovanKit/ProTools/WindowDump.h"
#include "Fixtures/ProToolsStudio.h"

using namespace std::chrono_literals;
using WindowDump::Control;
using WindowDump::Job;

struct DumpStudio : ProToolsStudio {
    WindowDump::Result dump(const QList<Job> &jobs)
    {
        return await(WindowDump::run(menus, clock, scope, jobs));
    }
    QString failure(const QList<Job> &jobs)
    {
        return failureOf([&] { dump(jobs); });
    }
    // What happens in place of the item's own doing.
    void press(const QStringList &path, const StudioControl::Act &act)
    {
        // The path and the action are copied, as the menus are altered later, when they are read.
        // A new call replaces the one before, so only the last path given is changed.
        screen.alterMenus = [=](QList<StudioMenuItem> &items) {
            for (StudioMenuItem &item : items)
                if (item.path == path) item.pressed = act;
        };
    }
};

class WindowDumpTest : public QObject {
    Q_OBJECT

    const QStringList preferences{"Setup", "Preferences…"}, engine{"Setup", "Playback Engine"};

    // Gives the first control with the title, or null. It points into the list, which therefore
    // has to outlive the result.
    static const Control *titled(const QList<Control> &controls, const QString &title)
    {
        for (const Control &control : controls)
            if (control.title == title) return &control;
        return nullptr;
    }

private Q_SLOTS:
    void recordsWindows()
    {
        DumpStudio studio;
        // The jobs come from JSON to test their decoding too: "other" is unknown and ignored,
        // "Oper" is enough to find the "Operation" tab, and a popup entry that leads nowhere
        // doesn't stop the job. Both jobs share a name, so the result has a single key.
        const auto jobs = decode<QList<Job>>(R"([
            {"menu": ["Setup", "Playback Engine"], "name": "same"},
            {"menu": ["Setup", "Preferences…"], "tab": "Oper", "name": "same", "other": 1,
             "popups": [["Transport", "Numeric Keypad Mode", "Classic"], ["", "Nothing"]]}])");
        const auto dumped = studio.dump(jobs);
        QCOMPARE(dumped.keys(), QStringList{"same"});
        const QList<Control> controls = dumped["same"];
        QCOMPARE(*titled(controls, "Operation"),
                 (Control{"AXRadioButton", "Operation", "1", {}, {}, 0, 0, 0, 0}));
        const Control box = *titled(controls, "Audio During Fast Forward/Rewind");
        QCOMPARE(box.value, std::optional<QString>("1"));
        QVERIFY(box.enabled == true && box.w > 0 && box.h > 0);
        QVERIFY(std::any_of(controls.begin(), controls.end(), [](const Control &control) {
            return control.role == u"AXPopUpButton" && control.value == u"Classic";
        }));
        QVERIFY(!titled(controls, "OK"));
        QCOMPARE(studio.menus.windows().size(), 2);
        QCOMPARE(decode<WindowDump::Result>(encode(dumped)), dumped);
    }

    void saysWhyThereIsNoWindow()
    {
        DumpStudio studio;
        // The alert's line break becomes a space in the sentence. Unlike setting preferences, a
        // dump presses OK on the alert itself, so it must be gone afterwards.
        studio.press(engine, [&] { studio.proTools.openSession("/lost\nsong.ptx"); });
        QCOMPARE(studio.failure({{engine, {}, {}, "Engine"}}),
                 "Engine: Pro Tools showed ““lost song.ptx” could not be found.” (pressed OK)");
        QVERIFY(!studio.proTools.alert());

        studio.press(engine, [] {});
        const auto start = studio.clock.steady();
        QCOMPARE(studio.failure({{engine, {}, {}, "Engine"}}),
                 "Engine: no window opened from Setup › Playback Engine");
        // With no window and no alert, the wait ends after exactly five seconds of simulated time.
        QCOMPARE(studio.clock.steady() - start, 5000ms);

        studio.proTools.forceQuit();
        // Even an empty list of jobs fails if Pro Tools isn't running.
        QCOMPARE(studio.failure({}), "Pro Tools isn't running.");
    }

    void goesOnWhenAWindowStays()
    {
        DumpStudio studio;
        studio.screen.dialogsStay = true;
        const auto dumped = studio.dump({{engine, {}, {}, "a"}, {preferences, {}, {}, "b"}});
        // The first window is still open while the second is recorded. Its checkbox must not turn
        // up under "b", or the wrong window was read.
        QVERIFY(titled(dumped["a"], "Enable Video Engine") &&
                !titled(dumped["b"], "Enable Video Engine"));
        QVERIFY(titled(dumped["b"], "Draw Grids in Edit Window"));
    }

    void neverTakesASessionsWindowForANewOne()
    {
        DumpStudio studio;
        studio.press(engine, [] {});
        // The session's windows are open from the start, but the question for them gets no answer.
        // Taken for an empty list, that silence would make them look new later on.
        studio.screen.manner = [](auto &, const QString &attribute) {
            return StudioScreen::Manner{0ms, attribute == u"AXWindows"};
        };
        QCOMPARE(studio.failure({{engine, {}, {}, "Engine"}}),
                 "Pro Tools isn't answering right now.");
        int silences = 2;
        studio.screen.manner = [&](auto &, const QString &attribute) {
            // The counter only falls on questions for the windows. After two silences the answers
            // come back, and the session's windows must still be recognised as old, so that the
            // job ends without a window.
            const bool silent = attribute == u"AXWindows" && silences-- > 0;
            return StudioScreen::Manner{silent ? 900ms : 0ms, silent};
        };
        QVERIFY(studio.failure({{engine, {}, {}, "Engine"}}).contains("no window opened"));
    }

    void needsProToolsInFront()
    {
        DumpStudio studio;
        // Puts another program in front; the dump has to bring Pro Tools forward before it can
        // work. Once the screen keeps it behind, the job fails.
        studio.workspace.activate(1);
        studio.dump({{engine, {}, {}, "a"}});
        QCOMPARE(studio.workspace.frontmost()->pid, studio.proTools.pid());
        studio.screen.staysBehind = true;
        studio.workspace.activate(1);
        QCOMPARE(studio.failure({{engine, {}, {}, "a"}}),
                 "Couldn't bring Pro Tools to the front, so its Preferences weren't changed.");
    }
};

QTEST_GUILESS_MAIN(WindowDumpTest)
#include "WindowDumpTest.moc"
