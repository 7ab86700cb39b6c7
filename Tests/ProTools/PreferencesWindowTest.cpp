/*
 * Drives the menus' reading and setting of preferences against a simulated Pro Tools and checks
 * the result twice: in what the window shows or says, and in the bytes of the simulated program's
 * memory. A test looks up a setting in the map by label, turns it into a PrefsReading or
 * PrefsControl, passes that to readPreferences or setPreferences, and waits for the end. Trouble
 * is made through the studio's screen, for example with greyed controls, late answers or windows
 * that stay, or by events set on its clock. The sentence a failure gives is compared by way of
 * failureOf.
 */
#include "Fixtures/ProToolsStudio.h"
#include "KestovanKit/Base/TextRules.h"
#include "KestovanKit/Preferences/PositionLearner.h"
#include "KestovanKit/Preferences/PrefsCheck.h"

using namespace std::chrono_literals;
using Kind = PrefsReading::Kind;

struct PreferencesStudio : ProToolsStudio {
    PreferencesStudio() : ProToolsStudio("") {}

    // The label has to be one the map knows, since the result of the lookup is dereferenced
    // unchecked.
    const Setting &setting(const QString &label) { return *screen.maps().settings.setting(label); }
    // The setting must also have a control in the window, or there is no reading to dereference.
    // Some tests pass an empty value, just to get at the control inside.
    PrefsControl to(const QString &label, const QString &value)
    {
        return {*PrefsReading::of(setting(label)), value};
    }
    // Gives one hex string per span, in the order of the spans, so that the list can be compared
    // directly with an entry of setting.values or with what numberHex returns.
    static QStringList held(const Setting &setting, const PrefsFile &memory)
    {
        QStringList value;
        for (const SpanRef &span : setting.spans)
            value << memory.hex(span);
        return value;
    }
    // Reads memory, not the window: the bytes at the setting's spans are turned back into a value
    // name, and "?" stands for bytes that match no name.
    QString shown(const QString &label)
    {
        return setting(label).valueName(held(setting(label), proTools.memory())).value_or("?");
    }
    bool windowOpen() { return !menus.windows().isEmpty(); }
    // Waits until the work has ended, so a failure comes out of this call, where failureOf can
    // catch it.
    void set(const QList<PrefsControl> &changes) { await(menus.setPreferences(scope, changes)); }
};

// Pro Tools' Preferences window, read and filled in.
class PreferencesWindowTest : public QObject {
    Q_OBJECT

    const QString grids = "Display / Basics / Draw Grids in Edit Window"; // on
    const QString keypad = "Operation / Transport / Numeric Keypad Mode"; // Transport

    // Picks the settings these tests can expect in the Preferences window. Those under the four
    // names are left out even if a reading can be made for them; Playback Engine, for one, opens
    // from its own item in the Setup menu.
    static bool inWindow(const Setting &setting)
    {
        static const QStringList own{"Peripherals", "Playback Engine", "MIDI Input Filter",
                                     "Bounce Mix"};
        return setting.isMergeable() && !own.contains(setting.tab) && PrefsReading::of(setting);
    }

private Q_SLOTS:
    void readsEverySetting()
    {
        PreferencesStudio studio;
        // Taken before the window opens, because reading must not change a single byte.
        const QByteArray before = studio.proTools.memoryBytes();
        QList<PrefsReading> readings;
        QList<Setting> settings;
        for (const Setting &setting : studio.screen.maps().settings.settings) {
            // Both lists grow together, so that index i means the same setting in settings,
            // readings and the answers.
            if (!inWindow(setting)) continue;
            settings << setting;
            readings << *PrefsReading::of(setting);
        }
        // Without a minimum, a filter that lets nothing through would leave the loop below with
        // nothing to check, and the test would pass.
        QVERIFY(settings.size() > 100);
        const auto shown = studio.await(studio.menus.readPreferences(studio.scope, readings));
        QCOMPARE(shown.size(), settings.size());
        const PrefsFile memory = studio.proTools.memory();
        for (qsizetype i = 0; i < shown.size(); ++i) {
            QVERIFY2(shown[i].text, qPrintable(shown[i].error));
            // The map turns the bytes in memory into a value, and that has to agree with the text
            // in the window. A wrong span in the map or a misread control would show up here.
            const auto item = PrefsCheck::compare(settings[i], studio.held(settings[i], memory),
                                                  *shown[i].text, "");
            QVERIFY2(item.outcome == PrefsCheck::Outcome::Matches,
                     qPrintable(item.label + ": " + *item.window));
        }
        QVERIFY(!studio.windowOpen());
        QCOMPARE(studio.proTools.memoryBytes(), before);
    }

    void looksForNoNumberThatTheMapKnowsElsewhere()
    {
        PreferencesStudio studio;
        Setting offset = studio.setting("Operation / Video / Video Sync Offset");
        // The flag goes on a copy, as setting() hands out the map's own entry. With it set,
        // PrefsReading::of must give nothing, so the window is never searched for this setting.
        offset.noWindow = true;
        QVERIFY(!PrefsReading::of(offset));
    }

    void setsAllAndWritesThem()
    {
        PreferencesStudio studio;
        QList<PrefsControl> changes;
        QMap<QString, QStringList> wanted;
        // One setting for each pair of tab and control type is enough to go through every way of
        // setting a control on every tab, without changing every setting.
        QSet<std::pair<QString, int>> seen;
        for (const Setting &setting : studio.screen.maps().settings.settings) {
            const std::pair kind(setting.tab, int(setting.control));
            if (!inWindow(setting) || seen.contains(kind)) continue;
            seen << kind;
            // A number field gets its largest value, or 0 if the map gives no limit. This is only
            // the starting point: the loop over the names replaces it where there is a name to
            // choose.
            QString value = numberText(setting.maxValue.value_or(0));
            QStringList hex =
                setting.numberHex(setting.maxValue.value_or(0)).value_or(QStringList());
            // Name and bytes are replaced together, and the last name whose bytes differ from the
            // factory value wins. With "off" and "on" and a factory value of "on", value becomes
            // "off" and hex the bytes for "off". Choosing the factory value could leave nothing to
            // change, and the test would prove little.
            for (const QString &name : setting.values.keys())
                if (setting.values[name] != setting.factory) hex = setting.values[value = name];
            wanted.insert(setting.label, hex);
            changes << PrefsControl{*PrefsReading::of(setting), value};
        }
        QVERIFY(changes.size() > 20);
        studio.set(changes);
        QVERIFY(!studio.windowOpen());
        const PrefsFile memory = studio.proTools.memory();
        // The values are looked for in memory first, at the places the map gives, before the clock
        // moves on.
        for (auto change = wanted.begin(); change != wanted.end(); ++change)
            QCOMPARE(studio.held(studio.setting(change.key()), memory), *change);
        // One second later on the simulated clock, the stored preferences must hold the same bytes
        // as memory.
        studio.clock.advance(1s);
        QCOMPARE(studio.get(studio.prefs), studio.proTools.memoryBytes());
    }

    void takesAFaderAllTheWayDown()
    {
        PreferencesStudio studio;
        const QString fader = "Mixing / Setup / Default Fader Level";
        // The lowest position is given as text, not as a number, and must arrive as four zero
        // bytes.
        studio.set({studio.to(fader, "-inf")});
        QCOMPARE(studio.held(studio.setting(fader), studio.proTools.memory()),
                 QStringList{"00000000"});
    }

    void setsAllOrNothing_data()
    {
        QTest::addColumn<QString>("label");
        QTest::addColumn<QString>("value");
        QTest::addColumn<QString>("sentence");
        const auto row = [](const char *name, const char *label, const char *value,
                            const char *sentence) {
            QTest::newRow(name) << label << value << sentence;
        };
        // This row and the next depend on the greyedOut and refused lists that the test fills
        // before it makes the change.
        row("greyed out", "Display / Basics / Recompute Invalid Overviews", "on",
            "“Recompute Invalid Overviews” is greyed out in Preferences.");
        row("refused", "Display / Basics / Draw Waveforms Rectified", "on",
            "Pro Tools didn't take “on” for “Draw Waveforms Rectified” (it shows “off”).");
        // The map calls this setting "number field 1", but the sentence uses the title in the
        // window. The field takes 9000 without complaint and falls back to 800, so only reading it
        // again shows that the value wasn't taken.
        row("beyond the limit", "Operation / Transport / number field 1", "9000",
            "Pro Tools didn't take “9000” for “Custom Shuttle Lock Speed” (it shows “800”).");
        // For a menu the sentence lists the items there are; the next row shows that a group of
        // options gets a shorter sentence without a list.
        row("no such item", "Operation / Transport / Numeric Keypad Mode", "Piano",
            "“Piano” isn't in the “Numeric Keypad Mode” menu in Preferences (it has: Classic, "
            "Shuttle, Transport).");
        row("no such option", "MIDI / Note Display / Note Display", "Solfège",
            "“Note Display” has no “Solfège” in Preferences.");
    }
    void setsAllOrNothing()
    {
        QFETCH(QString, label);
        QFETCH(QString, value);
        QFETCH(QString, sentence);
        PreferencesStudio studio;
        studio.screen.greyedOut = {"Display / Basics / Recompute Invalid Overviews"};
        studio.screen.refused = {"Display / Basics / Draw Waveforms Rectified"};
        const QByteArray before = studio.proTools.memoryBytes();
        // The change to the grids comes first and would work by itself. Memory that is still the
        // same afterwards therefore shows that a failure in the second change also drops the
        // first.
        const QList<PrefsControl> changes{studio.to(grids, "off"), studio.to(label, value)};
        QCOMPARE(failureOf([&] { studio.set(changes); }), sentence);
        QVERIFY(!studio.windowOpen());
        QCOMPARE(studio.proTools.memoryBytes(), before);
    }

    void tellsWhereItCantFindAControl()
    {
        PreferencesStudio studio;
        // The lambda holds this control by reference, and the mistakes add up from the inside out:
        // label, then group, then tab. The sentence names the outermost part that is missing, so
        // with "Draw", "Basic" and "Displays" all wrong only the tab is mentioned. "Draw" and
        // "Basic" are also beginnings of real names, which must not count as a match.
        PrefsControl change = studio.to(grids, "off");
        const auto failure = [&] { return failureOf([&] { studio.set({change}); }); };
        change.control.label = "Draw";
        QCOMPARE(failure(), "No “Draw” in Preferences.");
        change.control.group = "Basic";
        QCOMPARE(failure(), "No “Basic” section in Preferences.");
        change.control.tab = "Displays";
        QCOMPARE(failure(), "No “Displays” tab in Preferences.");
        QVERIFY(!studio.windowOpen());
    }

    void readsAroundWhatItCant()
    {
        PreferencesStudio studio;
        studio.screen.greyedOut = {keypad};
        const auto at = [&](const QString &label) { return studio.to(label, "").control; };
        // One reading has a wrong tab, the other a wrong label. Both get the same kind of error,
        // which names the label and not the tab.
        PrefsReading elsewhere = at(grids), renamed = at(grids);
        elsewhere.tab = "Network";
        renamed.label = "Draw Lines";
        const auto shown = studio.await(studio.menus.readPreferences(
            studio.scope, {at(keypad), elsewhere, renamed, at(grids)}));
        // Answers come in the order of the questions, each with a text or an error. The good
        // control is asked for last, to show that three failures before it don't stop the reading.
        QCOMPARE(shown, (QList<PrefsShown>{
                            {{}, "greyed out in Preferences"},
                            {{}, "Couldn't find “Draw Grids in Edit Window” in Preferences."},
                            {{}, "Couldn't find “Draw Lines” in Preferences."},
                            {"on", ""}}));
    }

    void showsWhereAnotherVersionKeepsASetting()
    {
        PreferencesStudio studio;
        const QString other = "Display / Basics / Recompute Invalid Overviews";
        const Setting wanted = studio.setting(grids);
        const QList<SpanRef> elsewhere = studio.setting(other).spans;
        // The two settings trade places in the simulated program, while the map still describes
        // the old places.
        studio.screen.keepElsewhere({{grids, elsewhere}, {other, wanted.spans}});
        const PrefsFile before = studio.proTools.memory();
        // The value chosen is the one that the map's old place already seems to hold. Looking
        // there after the change would suggest success, though the bytes that changed are
        // somewhere else.
        const QString value =
            *wanted.valueName(PreferencesStudio::held(wanted, before)) == u"on" ? "on" : "off";
        studio.set({studio.to(grids, value)});
        const PrefsFile after = studio.proTools.memory();
        QCOMPARE(PreferencesStudio::held(wanted, after), PreferencesStudio::held(wanted, before));
        // From the two snapshots and the value that was set, the learner has to find the place
        // where the grids are really kept, which is the other setting's first span.
        QCOMPARE(PositionLearner::learn({{wanted, wanted.values[value]}}, before, after, {}),
                 (QMap<QString, SpanRef>{{grids, elsewhere.first()}}));
    }

    void leavesAPersonsWindowAlone()
    {
        PreferencesStudio studio;
        QVERIFY(studio.menus.preferencesAvailable());
        // Opens the window through the menu, as a person would, so setPreferences finds one that
        // it didn't open itself. It must refuse and leave that window open.
        studio.menus.press(studio.menus.preferencesItem().path);
        QCOMPARE(failureOf([&] { studio.set({studio.to(grids, "off")}); }),
                 "Pro Tools' Preferences window is already open. Close it first.");
        QVERIFY(studio.windowOpen());
    }

    void neverLeavesAHalfFilledWindow()
    {
        PreferencesStudio studio;
        const QByteArray before = studio.proTools.memoryBytes();
        // Atomic, so that it can be set on whatever thread puts the question to the screen.
        std::atomic<bool> pressed = false;
        studio.screen.manner = [&](const QString &title, const QString &attribute) {
            if (title == u"Draw Grids in Edit Window" && attribute == u"AXPress") pressed = true;
            return StudioScreen::Manner();
        };
        // Held in an optional so that the scope can be ended at a chosen moment, in the middle of
        // the work.
        std::optional<Scope> scope(std::in_place);
        const auto task = studio.menus.setPreferences(
            *scope, {studio.to(grids, "off"), studio.to(keypad, "Classic")});
        // By now the first box has been pressed and the keypad's menu is still to come, so the
        // window is half filled.
        studio.runUntil([&] { return pressed.load(); });
        scope.reset();
        // The abandoned work still has to close its window, and without keeping the change already
        // made in it.
        studio.runUntil([&] { return !studio.windowOpen(); });
        QCOMPARE(studio.proTools.memoryBytes(), before);
        // The same change must work right afterwards: work that was cut short may not keep the
        // windows reserved.
        studio.set({studio.to(grids, "off")});
        QCOMPARE(studio.shown(grids), "off");
    }

    void saysThatTheWindowStayed()
    {
        PreferencesStudio studio;
        // "OK" is pressed but the window doesn't go away. The failure has to tell the user what is
        // left open, and memory keeps the old value.
        studio.screen.dialogsStay = true;
        QCOMPARE(failureOf([&] { studio.set({studio.to(grids, "off")}); }),
                 "Preferences: the window didn't close with “OK”. The Preferences window is still "
                 "open: close it with “Cancel”.");
        QCOMPARE(studio.shown(grids), "on");
    }

    void answersNobodysQuestions_data()
    {
        QTest::addColumn<int>("after");
        // The milliseconds decide where the alert comes: at 100 it appears where the Preferences
        // window was expected, at 900 between the two changes.
        QTest::addRow("in its place") << 100;
        QTest::addRow("in between") << 900;
    }
    void answersNobodysQuestions()
    {
        QFETCH(int, after);
        PreferencesStudio studio;
        const QByteArray before = studio.proTools.memoryBytes();
        const auto alert = studio.clock.after(std::chrono::milliseconds(after),
                                              [&] { studio.proTools.openSession("/lost.ptx"); });
        const QString failure =
            failureOf([&] { studio.set({studio.to(grids, "off"), studio.to(keypad, "Classic")}); });
        QVERIFY2(failure.startsWith("Preferences: Pro Tools shows ““lost.ptx” could not be found"),
                 qPrintable(failure));
        // The alert must still be there, because its question is for the user to answer. The
        // changes are dropped all the same.
        QVERIFY(studio.proTools.alert());
        QCOMPARE(studio.proTools.memoryBytes(), before);
    }

    // A session that opens just then has windows of its own.
    void takesOnlyThePreferencesWindow()
    {
        PreferencesStudio studio;
        std::atomic<int> cancelled = 0;
        studio.screen.alterWindows = [&](QList<StudioControl> &windows) {
            // This studio has no session, so the list is empty until Preferences opens. The extra
            // window therefore appears just then, in front of it, with "Preferences" in its title
            // and a document of its own. A cancel sent to it would be counted.
            if (windows.isEmpty()) return;
            StudioControl edit{"AXWindow", "Edit: Preferences", {{"AXDocument", "/a.ptx"}}};
            edit.actions.insert("AXCancel", [&] { ++cancelled; });
            windows.prepend(edit);
        };
        studio.set({studio.to(grids, "off")});
        QCOMPARE(studio.shown(grids), "off");
        QCOMPARE(cancelled.load(), 0);
    }

    void saysWhatEndedTheWork_data()
    {
        QTest::addColumn<bool>("quits");
        QTest::addColumn<QString>("sentence");
        QTest::addRow("Pro Tools quit")
            << true << "Preferences: Pro Tools quit before this was done.";
        QTest::addRow("closed by its user")
            << false << "Preferences: the window was closed before this was done.";
    }
    void saysWhatEndedTheWork()
    {
        QFETCH(bool, quits);
        QFETCH(QString, sentence);
        PreferencesStudio studio;
        // After 900 ms the work is under way but not done. Either the program goes away, or its
        // windows are cancelled as a user would do it; the two endings must be told apart in the
        // sentence.
        const auto end = studio.clock.after(900ms, [&] {
            if (quits) return studio.proTools.forceQuit();
            const Element app = studio.menus.appElement();
            const auto windows = studio.menus.copy<QList<Element>>(app, "AXWindows");
            for (const Element &window : *windows)
                studio.menus.click(window, "AXCancel");
        });
        QCOMPARE(
            failureOf([&] { studio.set({studio.to(grids, "off"), studio.to(keypad, "Classic")}); }),
            sentence);
    }

    void asksLittleOfASlowProTools()
    {
        PreferencesStudio studio;
        studio.screen.questions = 0;
        studio.set({studio.to(grids, "off")});
        // Each question costs time in a slow program, so a single change has to manage with fewer
        // than 800.
        QVERIFY2(studio.screen.questions < 800,
                 qPrintable(QString::number(studio.screen.questions)));

        const auto start = studio.clock.steady();
        // Every answer now comes, but takes 700 ms. Asked one after another, about 342 questions
        // fit into four minutes, so the work has to give up in time rather than go on to the end.
        // The grids stay "off", as the first change left them.
        studio.screen.manner = [](auto &, auto &) { return StudioScreen::Manner{700ms, false}; };
        QVERIFY(!failureOf([&] { studio.set({studio.to(grids, "on")}); }).isEmpty());
        QVERIFY(studio.clock.steady() - start < 4min);
        QCOMPARE(studio.shown(grids), "off");
    }

    void oneAtATime()
    {
        PreferencesStudio studio;
        // This work has started but not finished when the second is asked for. The second is
        // refused at once instead of waiting, and the first must still reach its end.
        const auto first = studio.menus.setPreferences(studio.scope, {studio.to(grids, "off")});
        QCOMPARE(failureOf([&] { studio.set({studio.to(keypad, "Classic")}); }),
                 "Pro Tools' windows are still in use for something else.");
        studio.runUntil([&] { return first.isReady(); });
        QCOMPARE(studio.shown(grids), "off");
    }

    void worksThroughAShortSilence()
    {
        PreferencesStudio studio;
        const auto start = studio.clock.steady();
        studio.screen.manner = [&, start](auto &, const QString &attribute) {
            const auto since = studio.clock.steady() - start;
            // Silence lasts from 500 to 2500 ms after the start, and each lost question takes a
            // full second. One asked at 600 ms is given up at 1600, and one asked then at 2600,
            // when answers come again. Presses are left out, so only reading has to be repeated.
            const bool silent = since > 500ms && since < 2500ms && attribute != u"AXPress";
            return StudioScreen::Manner{silent ? 1000ms : 0ms, silent};
        };
        studio.set({studio.to(grids, "off")});
        QCOMPARE(studio.shown(grids), "off");
    }

    void looksAgainWhenOneAnswerIsLost()
    {
        PreferencesStudio studio;
        int asked = 0;
        studio.screen.manner = [&](const QString &title, const QString &attribute) {
            // Only questions for this box's value move the counter, since ++asked isn't reached
            // for others. The second of them gets no answer, and the third does.
            const bool ofBox = title == u"Draw Grids in Edit Window" && attribute == u"AXValue";
            return StudioScreen::Manner{0ms, ofBox && ++asked == 2};
        };
        studio.set({studio.to(grids, "off")});
        QCOMPARE(studio.shown(grids), "off");
    }
};

QTEST_GUILESS_MAIN(PreferencesWindowTest)
#include "PreferencesWindowTest.moc"
