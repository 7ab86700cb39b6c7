/*
 * Checks that a planned load is written into Pro Tools' Prefs file and the text files beside it,
 * and that it can be undone. Desk joins a test studio with the engine, the backups and the writer.
 * A load reads the file, plans against it and writes, which yields the receipts that undo takes.
 * Most of the trouble here is staged between those steps, to see that a load which fails leaves
 * the old bytes in place.
 */
#include "KestovanKit/Preferences/PrefsWriter.h"
#include "Fixtures/TestStudio.h"
#include "KestovanKit/Preferences/FileSettings.h"
#include "KestovanKit/Preferences/PrefsHealth.h"
#include "KestovanKit/Preferences/ProTools.h"
#include "KestovanKit/ProTools/LiveMap.h"
#include "Studio/Samples/PrefsSample.h"

using Call = StudioFiles::Call;
using Kind = FileError::Kind;

namespace {

const QString favorites = "Plug-in Favorites / Insert Favorites";
const QString hotkeys = "Keyboard Shortcuts / Custom Shortcuts";
const QString fades = "Quick Presets / Fades";
const QString grids = "Display / Basics / Draw Grids in Edit Window";

// A studio with Pro Tools' preferences, and all that a load needs.
struct Desk {
    // The members further down are all built before this body runs, so prefs is known here. The
    // writer, on the other hand, is made before there is a Prefs file.
    explicit Desk(const PrefsSample &sample = {}) { studio.put(prefs, sample.bytes(studio.mac)); }

    PrefsFile file() const { return PrefsFile::read(studio.files, prefs, schema); }
    MergeEngine::Plan plan(const SavedPreferences &profile)
    {
        // File and texts are read anew on each call, so a plan made after a write is measured
        // against what was written.
        return engine.plan(profile, file(), FileSettings::read(studio.mac, map).texts);
    }
    SafeWriter::Receipts load(const SavedPreferences &profile)
    {
        // The file is read once for the plan and once as what the writer should expect. Both have
        // to be the same, as a file that has changed since it was read is refused.
        return writer.write(plan(profile), file(), "before loading Anna");
    }
    SavedPreferences captured() { return engine.capture(file()).preferences; }
    QString folder() const { return ProTools::prefsFolder(studio.places) + u'/'; }
    QByteArray bytes() const { return studio.get(prefs); }

    // Mutable, so that file() and bytes() can be const and still use its file system. It comes
    // first because the members below are built from it, and writer comes last because it needs
    // nearly all of them.
    mutable TestStudio studio;
    const QString prefs = ProTools::defaultPrefs(studio.places);
    const SettingsMap map = SettingsMap::bundled(studio.mac);
    const std::shared_ptr<const BlockSchema> schema = BlockSchema::bundled(studio.mac);
    const MergeEngine engine{map, "2024.10"};
    SafeWriter backups{studio.mac};
    PrefsWriter writer{studio.mac, backups, engine, schema, prefs};
};

// A value that the setting can take and hasn't in a fresh Pro Tools.
QStringList another(const Setting &setting)
{
    // The two characters repeated 32 times make a name of 64 characters, which is 192 bytes in
    // UTF-8, so a mix-up of characters and bytes would show.
    const QString entry =
        *PluginEntry::insert(QString::fromUtf8("録音").repeated(32), "DigiEQ3 7bst", 1, 1);
    if (setting.control == Setting::Control::Plugin) return {entry};
    if (setting.control == Setting::Control::PluginList)
        return {Setting::favoritesHex({entry, entry})};
    if (setting.control == Setting::Control::WorkspacePresets)
        return {"0100000001000000410300000000ff5a"};
    // The first named value that isn't the factory one will do.
    for (const QStringList &value : setting.values)
        if (value != setting.factory) return value;
    // A copy, because the control is changed for the conversion: numberHex is asked as for a
    // single number even where the setting has several.
    Setting number = setting;
    if (number.control == Setting::Control::Numbers) number.control = Setting::Control::Number;
    // The upper limit is tried first, then the lower if the upper is the factory value or can't be
    // expressed. A missing limit is tried as 0.
    for (const auto limit : {setting.maxValue, setting.minValue})
        if (const auto hex = number.numberHex(limit.value_or(0)); hex && *hex != setting.factory)
            return *hex;
    QStringList value = setting.factory;
    // As a last resort the first byte is replaced: 01 becomes 02 and anything else becomes 01, so
    // the result always differs. The factory value must have at least one span for this.
    value[0].replace(0, 2, value[0].startsWith("01") ? "02" : "01");
    return value;
}

SavedPreferences changed(const Desk &desk, SavedPreferences profile)
{
    for (const Setting &setting : desk.map.settings)
        if (setting.isMergeable()) profile.settings[setting.label].spans = another(setting);
    return profile;
}

} // namespace

class PrefsWriterTest : public QObject {
    Q_OBJECT

private Q_SLOTS:
    void findsEverySettingInItsOwnPlace()
    {
        Desk desk;
        const PrefsFile fresh = desk.file();
        QVERIFY(PrefsHealth::check(fresh.bytes()).isEmpty());
        QVERIFY(desk.engine.untrusted(fresh).isEmpty());
        QVERIFY(desk.engine.absent(fresh).isEmpty());

        PrefsSample sample;
        // Maps the start of each span in the file to its end, sorted by start, so that overlaps
        // show up between neighbours.
        QMap<qint64, qint64> places;
        const auto take = [&](const QList<SpanRef> &spans) {
            for (const SpanRef &span : spans) {
                const auto range = fresh.range(span);
                // QVERIFY returns from the lambda only: the test is marked as failed, but the loop
                // that called it goes on.
                QVERIFY(!places.contains(range.start));
                places.insert(range.start, range.end);
            }
        };
        for (const Setting &setting : desk.map.settings) {
            if (!setting.isMergeable()) continue;
            // In a fresh file each setting must read as its factory value; a wrong place in the
            // map would show here unless it happened to hold the same bytes.
            QCOMPARE(desk.engine.currentHex(setting, fresh), setting.factory);
            sample.settings.insert(setting.label, another(setting));
            take(setting.spans);
        }
        // Live settings with a place in the Prefs file go into the same collection, so they may
        // not overlap the others either.
        for (const LiveSetting &setting : LiveMap::bundled(desk.studio.mac).settings)
            if (setting.prefs) take(setting.prefs->spans);
        // Each span has to end at or before the start of the next. With 10 to 12 and 11 to 13, the
        // 12 would exceed the 11 and fail.
        for (auto place = std::next(places.begin()); place != places.end(); ++place)
            QVERIFY(std::prev(place).value() <= place.key());

        const PrefsFile used(sample.bytes(desk.studio.mac), desk.schema);
        for (const Setting &setting : desk.map.settings)
            if (setting.isMergeable())
                QCOMPARE(desk.engine.currentHex(setting, used), another(setting));
    }

    void writesALargeFile()
    {
        Desk desk(PrefsSample::large());
        const PrefsFile before = desk.file();
        // Guards the sample itself: were it to shrink, the test would pass without trying a large
        // file.
        QVERIFY(before.blocks().size() > 20'000 && before.bytes().size() > 5'000'000);
        const SavedPreferences wanted = changed(desk, desk.captured());
        const auto plan = desk.plan(wanted);
        // As many changes as settings in the profile, so none was skipped or found unchanged and
        // the write below covers them all.
        QCOMPARE(plan.changes.size(), wanted.settings.size());
        desk.writer.write(plan, before, "");

        const PrefsFile after = desk.file();
        QVERIFY(desk.writer.notAsWritten(plan, after).isEmpty());
        QVERIFY(PrefsHealth::check(after.bytes()).isEmpty());
        QVERIFY(after.indexEntries().headerOK);
        // The new plug-in names change the lengths of blocks, so the index has to be adjusted, but
        // it neither gains nor loses entries.
        QCOMPARE(after.indexEntries().entries.size(), before.indexEntries().entries.size());
        // All else stays byte for byte: with the old values back, nothing differs at all.
        desk.writer.write(desk.plan(desk.engine.capture(before).preferences), after, "");
        QVERIFY(desk.bytes() == before.bytes());
    }

    void leavesTheFileAsItWas_data()
    {
        QTest::addColumn<std::function<void(Desk &)>>("trouble");
        QTest::addColumn<QString>("sentence");
        const auto row = [](const char *name, std::function<void(Desk &)> trouble,
                            const char *sentence) {
            QTest::newRow(name) << std::move(trouble) << QString::fromUtf8(sentence);
        };
        row(
            "Pro Tools runs",
            [](Desk &d) {
                d.studio.workspace.begin(ProTools::bundleId, "Pro Tools", [] { return true; });
            },
            "Quit Pro Tools first - it writes its preferences when it quits.");
        row(
            "no room for a backup",
            [](Desk &d) { d.studio.files.fail(Call::Copy, "Prefs", Kind::NoSpace); },
            "Nothing was changed, because no backup could be made: ");
        row(
            "no room for the file",
            [](Desk &d) { d.studio.files.fail(Call::Create, ".Pro Tools Prefs", Kind::NoSpace); },
            "Nothing was changed: ");
        // The write itself reports no error here. Only reading the file back reveals that it isn't
        // what was written.
        row(
            "lands damaged", [](Desk &d) { d.studio.files.damage("Tools/Pro Tools Prefs"); },
            "Nothing was changed: “Pro Tools Prefs” did not read back as written.");
        row(
            "a later file fails",
            [](Desk &d) {
                // This load covers two files, and the failure comes at the second kind. The Prefs
                // file must have its old bytes afterwards all the same.
                d.studio.files.fail(Call::Replace, "PTCustomHotkeys", Kind::NoPermission);
            },
            "Nothing was changed: ");
    }
    void leavesTheFileAsItWas()
    {
        QFETCH(std::function<void(Desk &)>, trouble);
        QFETCH(QString, sentence);
        Desk desk;
        SavedPreferences wanted = changed(desk, desk.captured());
        // A setting with a text file of its own is needed for the row in which a later file fails.
        wanted.files.insert(hotkeys, PrefsTexts::hotkeys({{"Mute", "M"}}));
        const QByteArray before = desk.bytes();
        // Comes after the capture, so that the trouble strikes the load and not its preparation.
        trouble(desk);
        const QString text = failureOf([&] { desk.load(wanted); });
        // Only the beginning is compared, since the reason for the failure may follow it.
        QVERIFY2(text.startsWith(sentence), qPrintable(text));
        QVERIFY(desk.bytes() == before);
        // There was no such file before, so a failed load mustn't leave one behind.
        QVERIFY(!desk.studio.files.exists(desk.folder() + "PTCustomHotkeys.txt"));
    }

    void noticesProToolsStartingMeanwhile()
    {
        Desk desk;
        const QByteArray before = desk.bytes();
        // The writer calls this with the receipts before the Prefs file is replaced. Pro Tools
        // wasn't running when the write began, so one check at the start isn't enough; it takes
        // another after this call.
        const auto start = [&](const SafeWriter::Receipts &) {
            desk.studio.workspace.begin(ProTools::bundleId, "Pro Tools", [] { return true; });
        };
        const auto plan = desk.plan(changed(desk, desk.captured()));
        QCOMPARE(failureOf([&] { desk.writer.write(plan, desk.file(), "", {}, start); }),
                 "Quit Pro Tools first - it writes its preferences when it quits.");
        QVERIFY(desk.bytes() == before);
    }

    void refusesWhatItCantTrust()
    {
        Desk desk;
        const SavedPreferences wanted = changed(desk, desk.captured());
        const PrefsFile read = desk.file();
        const auto plan = desk.plan(wanted);
        PrefsSample theirs;
        theirs.otherBlocks = 3;
        // Another file, with three more blocks, takes the place of the one that was planned
        // against. Writing the old plan's result would lose those blocks.
        desk.studio.put(desk.prefs, theirs.bytes(desk.studio.mac));
        QCOMPARE(failureOf([&] { desk.writer.write(plan, read, ""); }),
                 "“Pro Tools Prefs” has changed since it was read, so it wasn't written.");

        // Cutting off 5 bytes damages the index at the end. The file on disk is also no longer the
        // one that was read, but the complaint about health comes first.
        const PrefsFile damaged(read.bytes().chopped(5), desk.schema);
        QVERIFY(failureOf([&] {
                    desk.writer.write(plan, damaged, "");
                }).startsWith("Safety check failed: the Prefs file isn't healthy ("));
        QVERIFY(failureOf([&] {
                    desk.writer.write(plan, desk.file(), "",
                                      [](const QByteArray &bytes) { return bytes + "x"; });
                }).startsWith("Safety check failed: the Options-menu settings didn't fit ("));
        QVERIFY(desk.bytes() == theirs.bytes(desk.studio.mac));
    }

    void undoesALoad()
    {
        Desk desk;
        const QString slot = desk.folder() + "Quick Presets/Fades 2.txt";
        desk.studio.put(slot, "a fade");
        const QByteArray before = desk.bytes();
        SavedPreferences wanted = changed(desk, desk.captured());
        // Slot 1 gets a text and slot 2 isn't mentioned, which means that it has to be emptied.
        // The shortcuts file doesn't exist yet, so undo will have to remove it.
        wanted.files = {{hotkeys, PrefsTexts::hotkeys({{"Mute", "M"}})},
                        {fades, "{\"1\":\"another\"}"}};

        SafeWriter::Receipts told;
        const auto undo = desk.writer.write(desk.plan(wanted), desk.file(), "before loading Anna",
                                            {}, [&](const SafeWriter::Receipts &info) {
                                                // The receipts arrive while the Prefs file still has
                                                // its old bytes, and are the same as those returned
                                                // at the end. A caller can thus note how to undo
                                                // before the change happens.
                                                told = info;
                                                QVERIFY(desk.bytes() == before);
                                            });
        QVERIFY(told == undo);
        // A slot that is no longer used keeps its file with nothing in it, while slot 3, which
        // never had a file, doesn't get one.
        QCOMPARE(desk.studio.get(slot), "");
        QCOMPARE(desk.studio.get(desk.folder() + "Quick Presets/Fades 1.txt"), "another");
        QVERIFY(!desk.studio.files.exists(desk.folder() + "Quick Presets/Fades 3.txt"));
        // Planning the same profile again finds no work, so the emptied file of slot 2 counts as
        // an unused slot.
        QCOMPARE(desk.plan(wanted).fileChanges, (QMap<QString, QString>()));
        const QByteArray loaded = desk.bytes();

        // When it can't be undone whole, nothing is.
        desk.studio.files.fail(Call::Replace, "Fades 2", Kind::NoSpace);
        QVERIFY(!failureOf([&] { desk.writer.undo(undo); }).isEmpty());
        QVERIFY(desk.bytes() == loaded);
        QVERIFY(desk.studio.files.exists(desk.folder() + "PTCustomHotkeys.txt"));
        // Or it says what isn't as it was.
        desk.studio.files.fail(Call::Replace, "Fades 2", Kind::NoSpace);
        // By the time slot 2 fails, undo has put the shortcuts file in the Trash. Getting it back
        // from there fails too, so the message has to name the file and where its copy is.
        desk.studio.files.fail(Call::Move, ".Trash", Kind::NoPermission);
        const QString truth = failureOf([&] { desk.writer.undo(undo); });
        QVERIFY2(truth.startsWith("There isn't enough space") &&
                     truth.contains("“PTCustomHotkeys.txt” (its copy is “/Users/anna/.Trash/"),
                 qPrintable(truth));
        // Puts back by hand what the failed undo couldn't, so that the next undo starts from the
        // loaded state.
        desk.studio.files.move("/Users/anna/.Trash/PTCustomHotkeys.txt",
                               desk.folder() + "PTCustomHotkeys.txt");

        // Even when just one backup is to be kept, undo must still find all that it restores from.
        desk.backups.setKeepCount(1);
        desk.writer.undo(undo);
        QVERIFY(desk.bytes() == before);
        QCOMPARE(desk.studio.get(slot), "a fade");
        QVERIFY(!desk.studio.files.exists(desk.folder() + "PTCustomHotkeys.txt"));
        // What the load made is moved to the Trash, not deleted.
        QVERIFY(desk.studio.files.exists("/Users/anna/.Trash/PTCustomHotkeys.txt"));

        // Where there is no Trash, what a load made is kept with the backups.
        const auto again = desk.writer.write(desk.plan(wanted), desk.file(), "before loading Anna");
        // Raised from the 1 set above, so that the limit doesn't remove the copy counted below.
        desk.backups.setKeepCount(50);
        desk.studio.files.fail(Call::Trash, "PTCustomHotkeys", Kind::NoPermission);
        desk.writer.undo(again);
        QVERIFY(desk.bytes() == before);
        QVERIFY(!desk.studio.files.exists(desk.folder() + "PTCustomHotkeys.txt"));
        const QStringList kept = desk.studio.files.list(desk.backups.backupFolder());
        QCOMPARE(kept.filter("PTCustomHotkeys").size(), 1);

        desk.studio.put("/Users/anna/old", "not one");
        // A backup is checked before it replaces anything, so a file that isn't a Prefs file
        // leaves the current one as it is.
        QVERIFY(failureOf([&] { desk.writer.restore("/Users/anna/old", ""); })
                    .startsWith(
                        "Safety check failed: that backup doesn't look like a healthy Prefs file"));
        QVERIFY(desk.bytes() == before);
    }
};

QTEST_GUILESS_MAIN(PrefsWriterTest)
#include "PrefsWriterTest.moc"
