/*
 * Checks how settings are captured from a Prefs file into a profile, and how a profile is compared
 * with a target file to plan a load. A profile keeps hex spans by setting label, with the layouts
 * of the blocks they came from. The plan sorts settings into changes, unchanged, stored only,
 * skipped and not in this version, so a value that doesn't fit ends up with a reason instead of in
 * the file. Profile and target mostly start from the same sample, so what a test edits is what
 * differs.
 */
#include "KestovanKit/Preferences/MergeEngine.h"
#include "Fixtures/TestStudio.h"
#include "Studio/Samples/PrefsSample.h"

namespace {

const QString grids = "Display / Basics / Draw Grids in Edit Window";
const QString rectified = "Display / Basics / Draw Waveforms Rectified";
const QString favorites = "Plug-in Favorites / Insert Favorites";
const QString shuttle = "Operation / Transport / number field 1";
const QString eqSlot = "Mixing / Setup / Default EQ";
const QString tags = "Tags / Custom Tags";

// insert returns an optional that is dereferenced before main runs, so the arguments have to be
// ones it accepts. The result is hex text, which serves both as the value of a single slot and as
// a piece of a favorites list.
const QString eq = *PluginEntry::insert("EQ III", "DigiEQ3 7bst", 1, 1);
const QString verb = *PluginEntry::insert("Verb", "VWskRvrb0123", 1, 1);

} // namespace

class MergeEngineTest : public QObject {
    Q_OBJECT

    TestStudio studio;
    // The order matters: map and schema are made from studio, and engine from map.
    const SettingsMap map = SettingsMap::bundled(studio.mac);
    const std::shared_ptr<const BlockSchema> schema = BlockSchema::bundled(studio.mac);
    const MergeEngine engine{map, "2024.10"};

    PrefsFile file(const PrefsSample &sample = {})
    {
        return PrefsFile(sample.bytes(studio.mac), schema);
    }
    SavedPreferences captured(const PrefsSample &sample = {})
    {
        return engine.capture(file(sample)).preferences;
    }

private Q_SLOTS:
    void capturesStrictly()
    {
        PrefsSample sample;
        // The map has no name for 07. It is still captured as raw hex, just without a value, while
        // a known byte also gets its name, such as "off".
        sample.settings.insert(grids, {"07"});
        const auto all = engine.capture(file(sample), "Dark");
        QVERIFY(all.warnings.isEmpty());
        QCOMPARE(all.preferences.settings[grids].spans, QStringList{"07"});
        QVERIFY(!all.preferences.settings[grids].value);
        QCOMPARE(*all.preferences.settings[rectified].value, "off");
        // The layout is noted per block, here layout 3 for 2110#0, so that a later load can tell
        // whether the target stores the block in the same way.
        QCOMPARE(*all.preferences.settings[rectified].layouts, (QMap<QString, int>{{"2110#0", 3}}));
        QCOMPARE(all.preferences.files["Display / Basics / UI Theme"], "Dark");
        QVERIFY(decode<SavedPreferences>(encode(all.preferences)) == all.preferences);

        // Its neighbours read well, but perhaps by chance.
        const auto sure = engine.capture(file(sample), {}, {}, true);
        // With the last argument true, one unnamed value costs three settings, rectified among
        // them, and there are as many warnings as settings left out.
        QCOMPARE(sure.warnings.size(), 3);
        QVERIFY(!sure.preferences.settings.contains(rectified));
        QCOMPARE(sure.preferences.settings.size(), all.preferences.settings.size() - 3);
    }

    void plans()
    {
        SavedPreferences profile = captured();
        profile.settings[grids].spans = {"00"};
        profile.settings[rectified].spans = {"01"};
        // The target holds the same two plug-ins the other way round. That has to count as
        // unchanged, so the order of favorites is no difference.
        profile.settings[favorites].spans = {Setting::favoritesHex({eq, verb})};
        profile.files.insert(tags, PrefsTexts::tags({"Kick"}));
        PrefsSample sample;
        sample.settings.insert(favorites, {Setting::favoritesHex({verb, eq})});
        const PrefsFile target = file(sample);

        // The last argument holds settings back. Rectified and tags both differ from the target
        // but go to storedOnly, which leaves grids, 01 in the file and 00 in the profile, as the
        // one change.
        const auto plan = engine.plan(profile, target, {}, {}, {rectified, tags});
        QCOMPARE(plan.changes.size(), 1);
        QCOMPARE(plan.changes[0].setting.label, grids);
        QCOMPARE(plan.changes[0].fromHex, QStringList{"01"});
        QCOMPARE(plan.storedOnly.size(), 2);
        QVERIFY(plan.fileChanges.isEmpty());
        QVERIFY(plan.unchanged.contains(favorites));
        QVERIFY(plan.skipped.isEmpty() && plan.notInThisVersion.isEmpty());

        // What a person picked is loaded, held back or not; nothing else is looked at.
        const auto picked =
            engine.plan(profile, target, {}, QSet<QString>{rectified, tags}, {rectified, tags});
        // Being picked outweighs being held back: rectified is now the change and tags the file
        // change, though both are still in the last argument. Grids differs as before but wasn't
        // picked.
        QCOMPARE(picked.changes.size(), 1);
        QCOMPARE(picked.fileChanges.keys(), QStringList{tags});
        QVERIFY(picked.unchanged.isEmpty());
    }

    void skipsWhatDoesntFit()
    {
        SavedPreferences profile = captured();
        // Four ways not to fit: two bytes for a field of one, a byte without a known meaning, a
        // number beyond its limit (ffffff00 has its low byte first, so it is 16,777,215) and a
        // sixth slot where there are five.
        profile.settings[grids].spans = {"0000"};
        profile.settings[rectified].spans = {"09"};
        profile.settings[shuttle].spans = {"ffffff00"};
        profile.files.insert("Quick Presets / Fades", "{\"6\":\"no such slot\"}");
        const auto plan = engine.plan(profile, file(), {});
        QCOMPARE(plan.skipped.size(), 4);
        QVERIFY(plan.fileChanges.isEmpty());
        QVERIFY(plan.skipped[0].reason.contains("doesn't fit this Pro Tools version"));
        QVERIFY(plan.skipped[1].reason.contains("isn't known"));
        QVERIFY(std::any_of(plan.skipped.begin(), plan.skipped.end(), [](const auto &skip) {
            return skip.label == shuttle && skip.reason.contains("beyond what Pro Tools allows");
        }));
        // hasSaved only says that the profile holds something for the setting. savedSpans also
        // wants it to fit, so the two bytes above give nothing.
        QVERIFY(engine.hasSaved(*map.setting(grids), profile) &&
                !engine.savedSpans(*map.setting(grids), profile));
    }

    void knowsOtherLayouts()
    {
        PrefsSample newer;
        newer.layout = 4;
        const PrefsFile target = file(newer);
        const Setting &setting = *map.setting(grids);
        QVERIFY(engine.unknownLayout(setting, target));
        QVERIFY(!engine.unknownLayout(setting, file()));
        QVERIFY(engine.absent(target).isEmpty());
        // The block is there, so nothing is absent, but its layout 4 is unknown to the map and
        // what is read from it can't be relied on.
        QVERIFY(engine.untrusted(target).contains(grids));

        const SavedPreferences profile = captured();
        QCOMPARE(*engine.layoutMismatch(setting, profile, target),
                 "saved from a Pro Tools version that stores this part of the file differently "
                 "(block 2110#0, "
                 "layout 3 there and 4 here) - update the profile on this Mac to load it");
        // What counts is whether both sides agree: a profile captured from layout 4 fits a target
        // with layout 4, even though the map doesn't know that layout.
        QVERIFY(!engine.layoutMismatch(setting, captured(newer), target));
        QVERIFY(engine.plan(profile, target, {}).changes.isEmpty());

        SettingsMap wider = map;
        // With 4 added to each list of compatible layouts, a value saved from layout 3 may go into
        // layout 4.
        for (QList<int> &layouts : wider.compatibleLayouts)
            layouts << 4;
        QVERIFY(!MergeEngine(wider, {}).layoutMismatch(setting, profile, target));
    }

    void findsAbsentAndLegacySettings()
    {
        SettingsMap other = map;
        Setting &gone = other.settings[0], &renamed = other.settings[1];
        // No block 2999 exists in the sample, which makes this setting absent from the file.
        gone.spans = {{"2999#0", "2999/value", 0, 1}};
        renamed.label = "New / Name";
        // The value is looked up under its old label, taking the span at index 1: from {"05",
        // "00"} it gets "00".
        renamed.legacy = Setting::Legacy{grids, {1}};
        const MergeEngine newer(other, {});
        SavedPreferences profile = captured();
        profile.settings[grids].spans = {"05", "00"};
        QCOMPARE(newer.absent(file()), QSet<QString>{gone.label});
        QCOMPARE(*newer.savedSpans(renamed, profile), QStringList{"00"});
        const auto plan = newer.plan(profile, file(), {});
        QCOMPARE(plan.notInThisVersion, QStringList{gone.label});
        QCOMPARE(plan.changes.size(), 1);
        QCOMPARE(plan.changes[0].setting.label, "New / Name");
        // Now there is no span at index 1, so nothing counts as saved; the span at index 0 isn't
        // taken in its place.
        profile.settings[grids].spans = {"00"};
        QVERIFY(!newer.savedSpans(renamed, profile));
    }

    void leavesOutPluginsThatArentInstalled()
    {
        SavedPreferences profile = captured();
        profile.settings[eqSlot].spans = {eq};
        profile.settings[favorites].spans = {Setting::favoritesHex({eq, verb})};
        const auto name = [](const FavoritePlugin &plugin) { return *plugin.name; };
        const auto without = [&](const QSet<QString> &installed) {
            return MergeEngine::withInstalledPlugins(profile, map, installed, name);
        };
        // An empty set filters nothing. Taken literally it would remove each plug-in from the
        // profile.
        QVERIFY(without({}).first == profile);
        const auto [fitting, leftOut] = without({"VWskRvrb0123"});
        QCOMPARE(leftOut,
                 (QMap<QString, QStringList>{{eqSlot, {"EQ III"}}, {favorites, {"EQ III"}}}));
        // A slot for one plug-in goes altogether when that plug-in is missing, while a list is
        // rebuilt from those that remain.
        QVERIFY(!fitting.settings.contains(eqSlot));
        QCOMPARE(fitting.settings[favorites].spans, QStringList{Setting::favoritesHex({verb})});
        // A list with nothing left is dropped too. Kept as an empty list, it would clear the
        // favorites on load.
        QVERIFY(!without({"Else"}).first.settings.contains(favorites));
    }
};

QTEST_GUILESS_MAIN(MergeEngineTest)
#include "MergeEngineTest.moc"
