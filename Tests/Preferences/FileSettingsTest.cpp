/*
 * Checks how settings that Pro Tools keeps in text files of their own are read from its
 * preferences folder, described in a line and compared by content. Texts are keyed by setting
 * label, and a setting spread over numbered files is held as one JSON object from slot number to
 * text. A file that can't be read is listed apart from one that isn't there.
 */
#include "KestovanKit/Preferences/FileSettings.h"
#include "Fixtures/TestStudio.h"
#include "KestovanKit/Preferences/ProTools.h"
#include "Studio/Samples/PrefsSample.h"

class FileSettingsTest : public QObject {
    Q_OBJECT

    TestStudio studio;
    // Members are built in the order they are declared, and both map and folder need studio, so it
    // has to stay first. Qt Test runs the slots on one object, so files put by one slot are still
    // there for the next.
    const SettingsMap map = SettingsMap::bundled(studio.mac);
    const QString folder = ProTools::prefsFolder(studio.places) + u'/';

    QString shown(const QString &label, const std::optional<QString> &text)
    {
        return FileSettings::describe(*map.setting(label), text);
    }

private Q_SLOTS:
    void readsWhatIsThere()
    {
        QVERIFY(FileSettings::read(studio.mac, map).texts.isEmpty());
        studio.put(folder + "UITheme.txt", "Dark");
        studio.put(folder + "Quick Presets/Fades 1.txt", "one");
        // An empty file counts as an empty slot: 2 is missing from the JSON expected below.
        studio.put(folder + "Quick Presets/Fades 2.txt", "");
        studio.put(folder + "Quick Presets/Fades 5.txt", "five");
        const auto texts = FileSettings::read(studio.mac, map).texts;
        QCOMPARE(texts, (QMap<QString, QString>{
                            {"Display / Basics / UI Theme", "Dark"},
                            {"Quick Presets / Fades", "{\"1\":\"one\",\"5\":\"five\"}"}}));
        // The way back gives an entry for each of the five slots, though only 1 and 5 hold text.
        // Slots 3 and 4 have no file yet, so the loop compares just those that exist.
        const auto files = FileSettings::contents(
            studio.places, *map.setting("Quick Presets / Fades"), texts["Quick Presets / Fades"]);
        QCOMPARE(files.size(), 5);
        for (auto file = files.begin(); file != files.end(); ++file)
            if (studio.files.exists(file.key())) QCOMPARE(*file, studio.get(file.key()));

        // "Can't be read" is never taken for "isn't there".
        studio.files.fail(StudioFiles::Call::Read, "UITheme", FileError::Kind::NoPermission);
        // The bytes ff and fe never occur in UTF-8, so here it is the content that can't be read,
        // while UITheme fails on access.
        studio.put(folder + "PTCustomTags.txt", "\xff\xfe");
        const auto current = FileSettings::read(studio.mac, map);
        QCOMPARE(current.texts.keys(), QStringList{"Quick Presets / Fades"});
        QCOMPARE(current.unreadable.keys(),
                 QStringList({"Display / Basics / UI Theme", "Tags / Custom Tags"}));
        QCOMPARE(current.unreadable.last(), "“PTCustomTags.txt” isn't plain text.");
    }

    void describes()
    {
        const QString keys = "Keyboard Shortcuts / Custom Shortcuts", tags = "Tags / Custom Tags",
                      fades = "Quick Presets / Fades", theme = "Display / Basics / UI Theme";
        QCOMPARE(shown(keys, {}), "Defaults");
        QCOMPARE(shown(keys, "?"), "custom (unreadable)");
        QCOMPARE(shown(keys, PrefsTexts::hotkeys({{"Bounce", "B"}, {"Cut", "C"}, {"Dim", "D"}})),
                 "3 custom: Bounce (B), Cut (C), …");
        QCOMPARE(shown(tags, {}), "None");
        QCOMPARE(shown(tags, PrefsTexts::tags({"Kick"})), "1 tag: Kick");
        QCOMPARE(shown(tags, PrefsTexts::tags({"a", "b", "c", "d", "e"})), "5 tags: a, b, c, d, …");
        QCOMPARE(shown(fades, {}), "—");
        // There are five slots, so a 9 makes the whole text unreadable instead of being shown as a
        // slot.
        QCOMPARE(shown(fades, "{\"9\":\"x\"}"), "unreadable");
        QCOMPARE(shown(fades, "{\"1\":\"x\",\"3\":\"y\"}"), "Slots 1, 3");
        QCOMPARE(shown(theme, "Dark"), "Dark");
        QCOMPARE(shown(theme, "Neon"), "Neon");
    }

    void comparesByContent()
    {
        // Asked both ways round, so that the order of the arguments can't matter.
        const auto same = [](const std::optional<QString> &a, const std::optional<QString> &b) {
            return FileSettings::same(a, b) && FileSettings::same(b, a);
        };
        const QString keys = PrefsTexts::hotkeys({{"Bounce", "B"}, {"Cut", "C"}});
        // Neither the order of the shortcuts nor the line ends count.
        QVERIFY(same(keys, "Pro Tools Custom Hotkeys\r\nCut\tC\r\nBounce\tB"));
        // No file at all equals a list with no shortcuts in it, but not a text that says
        // something.
        QVERIFY(same({}, PrefsTexts::hotkeys({})));
        QVERIFY(!same({}, keys));
        QVERIFY(same("{\"1\":\"x\",\"2\":\"y\"}", "{ \"2\": \"y\", \"1\": \"x\" }"));
        // Tags are an ordered list, so the same ones in another order are a difference.
        QVERIFY(!same(PrefsTexts::tags({"a", "b"}), PrefsTexts::tags({"b", "a"})));
        QVERIFY(!same({}, "Dark"));
    }
};

QTEST_GUILESS_MAIN(FileSettingsTest)
#include "FileSettingsTest.moc"
