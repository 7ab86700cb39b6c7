/*
 * Checks how ProfileBuilder merges a saved profile with what can be read now. Fresh values win
 * where there are any, and saved ones stay where a value couldn't be read, wasn't chosen or
 * belongs to a device that isn't connected.
 */
#include "KestovanApp/Model/Preferences/ProfileBuilder.h"
#include "App/Preferences/PrefsDesk.h"

using Texts = QMap<QString, QString>;

// What becomes of a profile when it takes over what Pro Tools and the Mac hold.
class ProfileBuilderTest : public QObject {
    Q_OBJECT

private Q_SLOTS:
    void anUpdateKeepsWhatCantBeReadNow()
    {
        PrefsDesk desk;
        desk.prefs.reload();
        // Only the preferences and the time are passed in, so the capture has no files or Finder
        // layout to offer.
        Profile fresh = ProfileBuilder::capture(
            "Anna", {.prefs = desk.prefs.now(), .now = desk.studio.clock.now()});
        fresh.rig.emplace().id = "here";
        QVERIFY(fresh.settings.size() > 100);
        Profile anna = fresh;
        anna.settings["Gone"].spans = {"01"};
        anna.files = {{"Hotkeys", "mine"}, {"Tags", "old"}};
        anna.finder = FinderLayout();
        anna.rig.emplace().id = "elsewhere";
        const QString label = desk.toggle().label;
        anna.settings[label].spans = {"ff"};

        // The empty third argument sets no limit, so the fresh setting wins over "ff". Hotkeys is
        // reported as locked and keeps its saved text, while Tags is neither fresh nor reported
        // and is dropped.
        const Profile whole = ProfileBuilder::updating(anna, fresh, {}, {{"Hotkeys", "locked"}});
        QCOMPARE(whole.files, (Texts{{"Hotkeys", "mine"}}));
        QCOMPARE(whole.settings[label], fresh.settings[label]);
        QVERIFY(whole.settings.contains("Gone") && whole.finder);
        QCOMPARE(whole.rig, fresh.rig);

        // Only "Other" is chosen, so the saved "ff" and both files stay, even Tags.
        const Profile part = ProfileBuilder::updating(anna, fresh, QSet<QString>{"Other"}, {});
        QCOMPARE(part.settings[label], anna.settings[label]);
        QCOMPARE(part.files, anna.files);

        const Profile room = ProfileBuilder::replacing(anna, fresh, {{"Hotkeys", "locked"}});
        QCOMPARE(room.files, whole.files);
        QVERIFY(room.settings.contains("Gone") && room.finder);
        QCOMPARE(room.settings[label], fresh.settings[label]);
        QCOMPARE(room.created, anna.created);
    }

    void liveSettingsOfAbsentDevicesAreCarriedOver_data()
    {
        QTest::addColumn<Texts>("saved");
        QTest::addColumn<Texts>("mac");
        QTest::addColumn<Texts>("now");
        const QString mouse = "mac.mouse.tracking", pad = "mac.tp.tapToClick";
        QTest::newRow("the mouse is unplugged")
            << Texts{{"click", "on"}, {mouse, "3"}, {"mac.devices", "mouse,trackpad"}}
            << Texts{{pad, "on"}, {"mac.devices", "trackpad"}}
            << Texts{{"click", "on"}, {mouse, "3"}, {pad, "on"}, {"mac.devices", "mouse,trackpad"}};
        // The saved device list names no mouse, so its tracking value isn't carried over. In the
        // row above it does, so 3 is kept and the mouse stays in the list.
        QTest::newRow("there never was one") << Texts{{mouse, "3"}, {"mac.devices", "trackpad"}}
                                             << Texts{{pad, "on"}, {"mac.devices", "trackpad"}}
                                             << Texts{{pad, "on"}, {"mac.devices", "trackpad"}};
        // The key begins like a mouse setting but isn't treated as one, so it isn't carried over.
        QTest::newRow("not a device's") << Texts{{"mac.mouse.doubleClick", "2"}}
                                        << Texts{{"mac.devices", ""}} << Texts{{"mac.devices", ""}};
    }
    void liveSettingsOfAbsentDevicesAreCarriedOver()
    {
        QFETCH(Texts, saved);
        QFETCH(Texts, mac);
        // Compares the result with the row's "now" column.
        QTEST(ProfileBuilder::liveValues(saved, {}, mac), "now");
    }
};

QTEST_GUILESS_MAIN(ProfileBuilderTest)
#include "ProfileBuilderTest.moc"
