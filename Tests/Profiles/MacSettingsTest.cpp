/*
 * Checks the Mac settings against a simulated Mac, a TestStudio holding defaults, devices, files
 * and processes. Settings are written through MacSettings and read back, or stored straight in the
 * defaults to see how foreign values are read. Other tests change the attached devices, which
 * decide what settings exist and what a saved profile may load. The last ones follow a change
 * further, into the tools that are run and the speeds handed to the running system. Each test
 * builds its own studio, so no state passes between them.
 */
#include "KestovanKit/Profiles/MacSettings.h"
#include "Fixtures/TestStudio.h"
#include "KestovanKit/Profiles/MacDevices.h"
#include "KestovanKit/Profiles/MacInput.h"

class MacSettingsTest : public QObject {
    Q_OBJECT

    using Values = MacSettings::Values;
    using Host = Defaults::Host;

    // Without a mouse the settings that need one are missing from read() and have no settings
    // page, so tests that cover every setting call this first.
    static void plugInMouse(TestStudio &studio)
    {
        studio.devices.hid->append({1, 2, false, "Optical Mouse"});
    }
    // Goes past MacSettings, as another program would. The global domain and any host are the
    // defaults, so callers name a domain only for the trackpad and the Dock.
    static void store(TestStudio &studio, const char *key, const Value &value,
                      const QString &domain = Defaults::global, Host host = Host::Any)
    {
        studio.defaults.set(key, value, domain, host);
    }

private Q_SLOTS:
    void takesEveryOptionOfEverySetting()
    {
        TestStudio studio;
        plugInMouse(studio);
        MacSettings mac(studio.mac);
        // A fixed count, so adding or removing a setting has to be matched here.
        QCOMPARE(MacSettings::settings().size(), 39);
        QStringList groups;
        for (const LiveSetting &setting : MacSettings::settings()) {
            // Collects the groups in the order in which they first appear; groups() must list them
            // in that same order.
            if (!groups.contains(setting.group)) groups << setting.group;
            QStringList options{"on", "off"};
            // A setting without a list of its own is a plain switch with the options "on" and
            // "off".
            if (setting.options) {
                options.clear();
                for (const LiveOption &option : *setting.options)
                    options << option.name;
            }
            // Before anything is set, the value read must already be one of the options.
            QVERIFY2(options.contains(mac.read().value(setting.id)), qPrintable(setting.id));
            for (const QString &option : options) {
                const QByteArray what = (setting.id + ": " + option).toUtf8();
                QVERIFY2(mac.set(setting.id, option), what);
                // Both sides carry the id, so a mismatch names the setting as well as the two
                // options.
                QCOMPARE(what, (setting.id + ": " + mac.read().value(setting.id)).toUtf8());
            }
            QVERIFY2(mac.settingsPage(setting.id), qPrintable(setting.id));
            // Option names are matched exactly: "On" is refused even where "on" exists.
            QVERIFY(!mac.set(setting.id, "On"));
        }
        QCOMPARE(groups, MacSettings::groups());
    }

    void writesWhatTheSystemReads()
    {
        TestStudio studio;
        // Turns the writes of one option into a line of text. Only the last part of the domain is
        // kept, "@" marks a write for this host alone, and then come key and value.
        // com.apple.dock, for instance, becomes "dock". An id or option that doesn't match gives
        // an empty string or no setting at all, so the names must be exact.
        const auto written = [&](const char *id, const char *option) {
            QStringList all;
            for (const auto &row : MacInput::setting(id)->options) {
                if (row.name != option) continue;
                for (const auto &write : row.writes) {
                    const auto number = write.value.number();
                    all << write.domain.section('.', -1) + (write.host == Host::This ? "@" : "") +
                               " " + write.key + "=" +
                               (number ? QString::number(*number)
                                : write.value.as<bool>()
                                    ? (*write.value.as<bool>() ? "true" : "false")
                                    : *write.value.as<QString>());
                }
            }
            return all.join("; ");
        };
        QCOMPARE(written("mac.tp.tapToClick", "off"),
                 "AppleMultitouchTrackpad Clicking=0; trackpad Clicking=0; "
                 "NSGlobalDomain com.apple.mouse.tapBehavior=0; NSGlobalDomain@ "
                 "com.apple.mouse.tapBehavior=0");
        // One option may need several keys: choosing a corner makes five writes, and the last
        // three set the ordinary secondary click to 0.
        QCOMPARE(written("mac.tp.secondaryClick", "Click in bottom right corner"),
                 "AppleMultitouchTrackpad TrackpadCornerSecondaryClick=2; trackpad "
                 "TrackpadCornerSecondaryClick=2; "
                 "AppleMultitouchTrackpad TrackpadRightClick=0; trackpad TrackpadRightClick=0; "
                 "NSGlobalDomain@ com.apple.trackpad.enableSecondaryClick=0");
        QCOMPARE(written("mac.tp.forceClick", "off"),
                 "AppleMultitouchTrackpad ForceSuppressed=true; trackpad ForceSuppressed=true; "
                 "NSGlobalDomain com.apple.trackpad.forceClick=0");
        QCOMPARE(written("mac.mouse.secondaryClick", "Off"),
                 "mouse MouseButtonMode=OneButton; AppleMultitouchMouse MouseButtonMode=OneButton");
        // QString::number() prints a double with six significant digits, hence the rounded
        // exponent form. The number that is stored isn't rounded by this.
        QCOMPARE(written("mac.corner.br.key", "⌘ Command"), "dock wvous-br-modifier=1.04858e+06");
    }

    // Each row gives a setting, the option that must be read, and a function that prepares the
    // studio before MacSettings looks at it.
    void readsWhatOthersStored_data()
    {
        QTest::addColumn<QString>("id");
        QTest::addColumn<QString>("read");
        QTest::addColumn<std::function<void(TestStudio &)>>("stored");
        const auto row = [](const char *id, const char *read,
                            std::function<void(TestStudio &)> stored) {
            QTest::addRow("%s %s", id, read) << QString(id) << QString(read) << stored;
        };
        const QString trackpad = "com.apple.AppleMultitouchTrackpad", dock = "com.apple.dock";
        const char *swipe = "TrackpadThreeFingerHorizSwipeGesture";
        // The trackpad's own Clicking decides. The global tapBehavior neither turns tapping on by
        // itself nor turns it off while Clicking is 1.
        row("mac.tp.tapToClick", "off",
            [](auto &s) { store(s, "com.apple.mouse.tapBehavior", 1); });
        row("mac.tp.tapToClick", "on", [=](auto &s) {
            store(s, "Clicking", 1, trackpad);
            store(s, "com.apple.mouse.tapBehavior", 0);
        });
        row("mac.tp.rotate", "off", [=](auto &s) { store(s, "TrackpadRotate", false, trackpad); });
        // Stored values may have another type or be unknown: the text "1" counts as the number 1,
        // while 7 matches no option and reads as "Off".
        row("mac.tp.threeHoriz", "Between pages", [=](auto &s) { store(s, swipe, "1", trackpad); });
        row("mac.tp.threeHoriz", "Off", [=](auto &s) { store(s, swipe, 7, trackpad); });
        // Bytes are no number at all, and still an option of the setting is read, not an empty
        // value.
        row("mac.tp.threeVert", "Mission Control and App Exposé", [=](auto &s) {
            store(s, "TrackpadThreeFingerVertSwipeGesture", QByteArray("?"), trackpad);
        });
        row("mac.corner.tl", "—", [=](auto &s) { store(s, "wvous-tl-corner", 7, dock); });
        row("mac.corner.tl", "Desktop", [=](auto &s) { store(s, "wvous-tl-corner", 4, dock); });
        // Steps are matched with some tolerance, so a rounding error in the stored number still
        // finds step 7.
        row("mac.mouse.doubleClick", "7",
            [](auto &s) { store(s, "com.apple.mouse.doubleClickThreshold", 0.5000001); });
        // With nothing stored the speed reads as step 5.
        row("mac.mouseTrackingSpeed", "5", [](auto &) {});
        row("mac.mouseScrollingSpeed", "3",
            [](auto &s) { store(s, "com.apple.scrollwheel.scaling", "fast"); });
        // Numbers between the steps go to a step nearby: 0.6 reads as 5, whose own value is
        // 0.6875. Anything above the scale, such as 7, reads as the fastest step.
        row("mac.trackpadTrackingSpeed", "5",
            [](auto &s) { store(s, "com.apple.trackpad.scaling", 0.6); });
        row("mac.trackpadTrackingSpeed", "7",
            [](auto &s) { store(s, "com.apple.trackpad.scaling", 1.25); });
        row("mac.trackpadTrackingSpeed", "11 - Fast",
            [](auto &s) { store(s, "com.apple.trackpad.scaling", 7); });
        row("mac.pointerSize", "Normal", [](auto &s) { s.devices.scale = 1.25f; });
        // When the system gives no usable answer, the value is empty and no option is guessed.
        row("mac.pointerSize", "", [](auto &s) { s.devices.scale = 0; });
        row("mac.naturalScrolling", "", [](auto &s) { s.devices.natural.reset(); });
    }
    void readsWhatOthersStored()
    {
        QFETCH(QString, id);
        QFETCH(QString, read);
        QFETCH(std::function<void(TestStudio &)>, stored);
        TestStudio studio;
        plugInMouse(studio);
        stored(studio);
        QCOMPARE(MacSettings(studio.mac).read().value(id), read);
    }

    // Changes the devices of one studio step by step, so each check builds on the lines before it.
    // The same MacSettings sees each change, which means the devices are looked up again at every
    // read.
    void knowsItsDevices()
    {
        TestStudio studio;
        MacSettings mac(studio.mac);
        QCOMPARE(mac.read()["mac.devices"], "trackpad");
        QVERIFY(!mac.read().contains("mac.mouseScrollingSpeed"));
        // Double click stays although no mouse is attached; it doesn't depend on the devices.
        QVERIFY(mac.read().contains("mac.mouse.doubleClick"));
        QVERIFY(!mac.settingsPage("mac.mouseScrollingSpeed"));

        // Neither a trackpad that also appears among the pointing devices nor a keyboard whose
        // name contains "mouse" counts as a mouse.
        studio.devices.hid->append({1, 2, false, "Magic Trackpad"});
        studio.devices.hid->append({1, 6, false, "Keyboard with mouse keys"});
        QCOMPARE(mac.read()["mac.devices"], "trackpad");
        // Replaces the whole list, so the built-in trackpad goes too and the trackpad settings
        // disappear.
        studio.devices.multitouch = {"Magic Mouse"};
        QCOMPARE(mac.read()["mac.devices"], "mouse");
        QVERIFY(!mac.read().contains("mac.tp.rotate"));
        studio.devices.multitouch.clear();
        QCOMPARE(mac.read()["mac.devices"], "");
        // An empty list means that there is no mouse, a missing one that nobody knows. In doubt a
        // mouse is assumed, so its settings stay within reach.
        studio.devices.hid.reset();
        QCOMPARE(mac.read()["mac.devices"], "mouse");

        // Empty parts are skipped, and the order written is fixed, whatever order was read.
        QCOMPARE(MacDevices::encode(MacDevices::decode(",trackpad,,mouse,")), "mouse,trackpad");
    }

    // Each row is asked twice, as a profile from elsewhere and as one from this Mac. A setting
    // tied to a device needs it both in the profile's record and here. Without a record, only a
    // profile from this Mac may load it. Settings tied to no device load in either case.
    void loadsOnlyWhatItsDevicesMean_data()
    {
        QTest::addColumn<QString>("key");
        QTest::addColumn<QString>("recorded"); // null: the profile doesn't tell
        QTest::addColumn<QString>("here");
        QTest::addColumn<bool>("elsewhere");
        QTest::addColumn<bool>("onThisMac");
        const auto row = [](const char *key, const char *recorded, const char *here, bool elsewhere,
                            bool onThisMac) {
            QTest::addRow("%s, %s, %s", key, recorded, here)
                << QString(key) << QString(recorded) << QString(here) << elsewhere << onThisMac;
        };
        row("mac.tp.rotate", "trackpad", "mouse", false, false);
        row("mac.tp.rotate", "mouse", "trackpad", false, false);
        row("mac.tp.rotate", "mouse,trackpad", "trackpad", true, true);
        row("mac.tp.rotate", nullptr, "trackpad", false, true);
        row("mac.mouse.swipeApps", "mouse", "mouse", true, true);
        row("mac.mouse.doubleClick", "", "", true, true);
        row("mac.corner.tl", nullptr, "", true, true);
    }
    void loadsOnlyWhatItsDevicesMean()
    {
        QFETCH(QString, key);
        QFETCH(QString, recorded);
        QFETCH(QString, here);
        QFETCH(bool, elsewhere);
        QFETCH(bool, onThisMac);
        Values saved;
        // A null string leaves the member out, while an empty one is saved and says that there
        // were no devices.
        if (!recorded.isNull()) saved["mac.devices"] = recorded;
        const auto devices = MacDevices::decode(here);
        QCOMPARE(MacDevices::shouldLoad(key, saved, devices, false), elsewhere);
        QCOMPARE(MacDevices::shouldLoad(key, saved, devices, true), onThisMac);
    }

    void appliesWhatDiffersAndTellsWhatFailed()
    {
        TestStudio studio;
        const QString activate =
            "/System/Library/PrivateFrameworks/SystemAdministration.framework/Resources/"
            "activateSettings";
        studio.processes.tools = {{activate, [](auto &) { return 0; }},
                                  {"/usr/bin/killall", [](auto &) { return 0; }}};
        // Makes one of the chosen settings fail, to show that the others are still applied.
        studio.devices.refusesScale = true;
        MacSettings mac(studio.mac);
        // Not all of these count as differences: the trackpad speed is already 5, the mouse speed
        // has no mouse here, and options.loopPlayback is no setting of the Mac.
        const Values saved{{"mac.devices", "mouse,trackpad"}, {"mac.naturalScrolling", "off"},
                           {"mac.pointerSize", "2×"},         {"mac.trackpadTrackingSpeed", "5"},
                           {"mac.mouseTrackingSpeed", "9"},   {"mac.tp.tapToClick", "on"},
                           {"mac.corner.tl", "Desktop"},      {"mac.corner.tr", "Desktop"},
                           {"options.loopPlayback", "on"}};
        QCOMPARE(mac.differences(saved, false),
                 QStringList({"mac.naturalScrolling", "mac.pointerSize", "mac.tp.tapToClick",
                              "mac.corner.tl", "mac.corner.tr"}));
        Scope scope;
        // An empty choice applies nothing and starts no tool, although five settings differ.
        QVERIFY(studio.await(mac.apply(scope, saved, QSet<QString>(), false)).applied.isEmpty());
        QVERIFY(studio.processes.runs.isEmpty());

        const auto result =
            studio.await(mac.apply(scope, saved,
                                   QSet<QString>{"mac.naturalScrolling", "mac.pointerSize",
                                                 "mac.corner.tl", "mac.tp.tapToClick"},
                                   false));
        // The chosen settings come as a set without order, yet the result lists them in the order
        // of differences().
        QCOMPARE(result.applied,
                 QStringList({"mac.naturalScrolling", "mac.tp.tapToClick", "mac.corner.tl"}));
        QCOMPARE(result.failed, QStringList{"mac.pointerSize"});
        // Each tool runs once for the whole batch, not once for each setting.
        const QList<StudioProcesses::Run> runs{{activate, {"-u"}}, {"/usr/bin/killall", {"Dock"}}};
        QCOMPARE(studio.processes.runs, runs);
        // What was refused and what wasn't chosen both still differ afterwards.
        QCOMPARE(mac.differences(saved, false), QStringList({"mac.pointerSize", "mac.corner.tr"}));

        // Two runs came before, so this setting alone leads to exactly one more.
        MacInput::finish(studio.processes, {"mac.tp.appExpose"});
        QCOMPARE(studio.processes.runs.size(), 3);
    }

    // A speed goes to three places: the defaults, the older interface as a fraction, and the newer
    // one as a fixed-point number with 16 binary places. For step 5 that is 0.6875 × 65536 =
    // 45056.
    void pushesSpeedsIntoTheRunningSystem()
    {
        TestStudio studio;
        MacSettings mac(studio.mac);
        QVERIFY(mac.set("mac.trackpadTrackingSpeed", "5"));
        QCOMPARE(studio.devices.acceleration["HIDTrackpadAcceleration"], 45056);
        QCOMPARE(studio.devices.legacyAcceleration["HIDTrackpadAcceleration"], 0.6875);
        QCOMPARE(studio.defaults.search("com.apple.trackpad.scaling"), Value(0.6875));
        // Once the preferences can't be saved, set() must report it and the running system must
        // keep the speed of step 5, so that the two don't drift apart.
        studio.files.fail(StudioFiles::Call::Replace, ".GlobalPreferences",
                          FileError::Kind::NoSpace, 9);
        QVERIFY(!mac.set("mac.trackpadTrackingSpeed", "7"));
        QCOMPARE(studio.devices.acceleration["HIDTrackpadAcceleration"], 45056);
    }
};

QTEST_GUILESS_MAIN(MacSettingsTest)
#include "MacSettingsTest.moc"
