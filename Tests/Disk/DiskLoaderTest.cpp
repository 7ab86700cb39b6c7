/*
 * Runs the loader on a test studio whose files, clock, input devices and running programs can be
 * steered, and checks what it lists, plans, loads and reverts. Each test builds its own Desk,
 * which holds a Mac with preferences and a drive with two profiles. Most follow one path: note the
 * state, load one or more profiles, perhaps with a fault planted, then revert and compare with the
 * noted state. The loader's record and its backups link a load to a later revert, so several tests
 * damage or remove these in between.
 */
#include "KestovanKit/Disk/DiskLoader.h"
#include "Fixtures/TestStudio.h"
#include "KestovanKit/Preferences/ProTools.h"
#include "KestovanKit/Profiles/MacSettings.h"
#include "Studio/Samples/PrefsSample.h"

using Call = StudioFiles::Call;
using Kind = FileError::Kind;

namespace {

const QString drive = "/Volumes/Drive";
const QString grids = "Display / Basics / Draw Grids in Edit Window";
const QString waveforms = "Display / Basics / Draw Waveforms Rectified";
const QString hotkeys = "Keyboard Shortcuts / Custom Shortcuts";
const QString tags = "Tags / Custom Tags";
const QString cache = "Playback Engine / Settings / Disk Cache Size"; // the map holds it back

// A studio Mac with Pro Tools' preferences, and a drive with two people's profiles.
struct Desk {
    // The order matters: captured() reads the preferences file, so that has to be in place first.
    // Each profile starts as a copy of this Mac and is then changed in a few places, so a plan
    // finds just those differences.
    Desk()
    {
        studio.put(prefs, PrefsSample().bytes(studio.mac));
        studio.put(folder + "PTCustomTags.txt", PrefsTexts::tags({"House"}).toUtf8());
        studio.workspace.mount("Drive");

        Profile anna = captured("Anna");
        anna.settings[grids].spans = flipped(anna.settings[grids].spans);
        anna.files = {{hotkeys, PrefsTexts::hotkeys({{"Mute", "M"}})},
                      {tags, PrefsTexts::tags({"Anna"})}};
        // mac.devices is not a change in itself: the plan for Anna lists only the other two mac
        // keys.
        anna.live = {{"loopPlayback", "on"},
                     {"mac.devices", "trackpad"},
                     {"mac.tp.tapToClick", "on"},
                     {"mac.naturalScrolling", "off"}};
        store(anna);

        Profile ben = captured("Ben");
        ben.settings[waveforms].spans = flipped(ben.settings[waveforms].spans);
        ben.files = {{tags, PrefsTexts::tags({"Ben"})}};
        ben.live = {{"mac.devices", "trackpad"},
                    {"mac.tp.tapToClick", "off"},
                    {"mac.corner.tl", "Desktop"}};
        store(ben);
    }

    // Looks at the first span only, so the list must not be empty. "00" becomes "01" and anything
    // else becomes "00", which gives a value that surely differs from the one captured.
    static QStringList flipped(const QStringList &spans)
    {
        return {spans[0] == u"00" ? "01" : "00"};
    }
    PrefsFile file() const { return PrefsFile::read(studio.files, prefs, maps.schema); }
    Profile captured(const QString &name) const
    {
        const MergeEngine engine(maps.settings, {});
        return Profile::of(engine.capture(file()).preferences, name, studio.clock.now());
    }
    void store(const Profile &profile) { studio.put(path(profile.name), encode(profile)); }
    QString path(const QString &name) const { return drive + "/Profiles/" + name + ".kestovan"; }

    // Asks the loader for the entry on each call, so a profile stored again in the middle of a
    // test is seen by the next plan() or load().
    DiskLoader::Entry entry(const QString &name) const { return loader.entry(path(name)); }
    DiskLoader::Plan plan(const QString &name, bool mac = true) const
    {
        return loader.plan(entry(name), maps, {}, mac);
    }
    // Waits until the load has ended. A failure comes out as an exception, which the tests catch
    // as LoaderError or read through failureOf().
    DiskLoader::Report load(const QString &name, bool mac = true)
    {
        return studio.await(loader.load(scope, entry(name), maps, {}, mac));
    }
    DiskLoader::Reverted revert() { return studio.await(loader.revert(scope)); }

    // All of this Mac that a load may change.
    QMap<QString, QByteArray> contents(const QString &folder) const
    {
        QMap<QString, QByteArray> found;
        for (const QString &name : studio.files.list(folder, FileOps::Hidden::Show)) {
            const QString path = folder + u'/' + name;
            if (studio.files.info(path)->isFolder())
                found.insert(contents(path));
            else
                found.insert(path, studio.get(path));
        }
        return found;
    }
    // What a revert has to restore: the preferences folder byte for byte, and the Mac settings as
    // options. Raw values that no option stands for don't show here, so
    // putsBackWhatNoOptionStandsFor() checks those by key.
    std::pair<QMap<QString, QByteArray>, MacSettings::Values> state()
    {
        return {contents(ProTools::prefsFolder(studio.places)), MacSettings(studio.mac).read()};
    }
    QString home() const { return studio.places.applicationSupport() + u'/' + AppName::loaderName; }
    QString record() const { return home() + "/last-load.json"; }
    // Takes "held" out of the record on disk and returns what is left, so a revert has to manage
    // with the rest, such as the option values under "mac".
    QJsonObject asAnEarlierLoaderLeftIt()
    {
        QJsonObject left = parseJson(studio.get(record())).toObject();
        left.remove("held");
        studio.put(record(), writeJson(left, JsonStyle::Pretty));
        return left;
    }
    // Gives names, not paths, of the backups that contain this text. An empty text matches all of
    // them.
    QStringList backups(const QString &of) const
    {
        return studio.files.list(home() + "/Backups").filter(of);
    }

    // Stands first because the members below are initialised from it, in the order of declaration.
    // It is mutable so that const helpers can use it too.
    mutable TestStudio studio;
    const QString prefs = ProTools::defaultPrefs(studio.places);
    const QString folder = ProTools::prefsFolder(studio.places) + u'/';
    const DiskLoader::Maps maps = DiskLoader::Maps::bundled(studio.mac);
    DiskLoader loader{studio.mac};
    // Declared last and so destroyed first, while the loader and the studio that its work may use
    // still exist.
    Scope scope;
};

} // namespace

class DiskLoaderTest : public QObject {
    Q_OBJECT

private Q_SLOTS:
    void loadsOverADamagedTextFile()
    {
        Desk desk;
        const QString file = desk.folder + "PTCustomTags.txt";
        // These two bytes are not valid UTF-8. The load must replace them without needing to read
        // them as text, and the revert must return the bytes themselves, not a decoded form.
        desk.studio.put(file, "\xff\xfe");
        desk.load("Anna");
        QCOMPARE(desk.studio.get(file), PrefsTexts::tags({"Anna"}).toUtf8());
        desk.revert();
        QCOMPARE(desk.studio.get(file), "\xff\xfe");
    }

    void listsWhatLiesBesideIt()
    {
        Desk desk;
        const QByteArray anna = desk.studio.get(desk.path("Anna"));
        // Covers what counts as a profile: the extension in any case, beside or directly inside
        // Profiles. A text file, a hidden file and one a folder deeper, in Profiles/Old, must not
        // be listed.
        for (const char *name :
             {"Anna.JSON", "Bass 10.kestovan", "alto.kestovan", "Bass 2.kestovan", "notes.txt",
              ".hidden.kestovan", "Profiles/Old/Carl.kestovan"})
            desk.studio.put(drive + '/' + name, anna);
        desk.studio.put(drive + "/Cut.kestovan", anna.chopped(20));
        // Writing a file below this path makes Folder.kestovan a folder, which gets a problem text
        // of its own.
        desk.studio.put(drive + "/Folder.kestovan/x", "");
        desk.studio.files.fail(Call::Read, "Bass 2", Kind::TooLarge);

        QStringList seen;
        for (const auto &entry : desk.loader.entries(drive)) {
            QCOMPARE(entry.profile.has_value(), !entry.problem);
            seen << entry.path.mid(drive.size() + 1) + ": " + entry.problem.value_or("fine");
        }
        // Sorted by file name without regard to the folder, so Profiles/Anna stands between
        // Anna.JSON and Bass 2, and 2 comes before 10. Unreadable files keep their place in the
        // list and carry a problem instead of a profile.
        QCOMPARE(seen,
                 QStringList(
                     {"alto.kestovan: fine", "Anna.JSON: fine", "Profiles/Anna.kestovan: fine",
                      "Bass 2.kestovan: It can't be read - it may be damaged.",
                      "Bass 10.kestovan: fine", "Profiles/Ben.kestovan: fine",
                      "Cut.kestovan: It can't be read - it may be damaged.",
                      "Folder.kestovan: It can't be read - it may be damaged, or still copying."}));
        QVERIFY(desk.loader.entries("/Volumes/Gone").isEmpty());
    }

    void namesPeopleAndTellsThoseApartWhoAreCalledAlike()
    {
        Desk desk;
        desk.studio.files.move(desk.path("Ben"), desk.path("Ben 2026-12-25 10.37.07"));
        desk.studio.files.copy(desk.path("Anna"), desk.path("Anna 2026-12-24 09.00.00"));
        QStringList names;
        for (const auto &entry : desk.loader.entries(drive))
            names << entry.name;
        // The date is shown only where it is needed: Ben's is dropped because no one else has that
        // name, while the second Anna keeps hers.
        QCOMPARE(names, QStringList({"Anna", "Anna 2026-12-24 09.00.00", "Ben"}));
    }

    void plansOnlyWhatDiffersAndMayBeLoaded()
    {
        Desk desk;
        const auto plan = desk.plan("Anna");
        QCOMPARE(plan.prefs.changes.size(), 1);
        QCOMPARE(plan.prefs.changes[0].setting.label, grids);
        QCOMPARE(plan.prefs.fileChanges.keys(), QStringList({hotkeys, tags}));
        QCOMPARE(plan.options,
                 (QList<DiskLoader::Choice>{{"loopPlayback", "Loop Playback", "on"}}));
        QCOMPARE(plan.mac.keys(), QStringList({"mac.naturalScrolling", "mac.tp.tapToClick"}));
        // One setting, two text files, one option and two Mac settings make 6.
        QCOMPARE(plan.count(), 6);
        QVERIFY(desk.plan("Anna", false).mac.isEmpty());

        Profile profile = *desk.entry("Anna").profile;
        // Three ways for an option not to be planned: loop playback set to off leaves nothing to
        // change, Click needs an open session and is reported as such, and "perhaps" is no known
        // value.
        profile.live = {{"loopPlayback", "off"}, {"click", "on"}, {"prePostRoll", "perhaps"}};
        // Both end up in storedOnly: the grids because the profile marks them so, the cache size
        // although the profile asks for its recall.
        profile.recall = {{grids, Recall::Stored}, {cache, Recall::Recall}};
        const Setting &size = *desk.maps.settings.setting(cache);
        profile.settings[cache].spans = *size.numberHex(*size.maxValue);
        profile.settings["Plug-in Favorites / Insert Favorites"].spans = {
            Setting::favoritesHex({*PluginEntry::insert("EQ", "DigiEQ3 7bst", 1, 1)})};
        desk.store(profile);
        const auto other = desk.loader.plan(desk.entry("Anna"), desk.maps, {"another"}, true);
        QVERIFY(other.prefs.changes.isEmpty() && other.options.isEmpty());
        QCOMPARE(other.prefs.storedOnly.size(), 2);
        QCOMPARE(other.optionsNeedSession, QStringList{"Click"});
        QCOMPARE(other.leftOut.value("Plug-in Favorites / Insert Favorites"), QStringList{"EQ"});
        QCOMPARE(DiskLoader::Plan().count(), 0);
        // An entry with a problem has no profile. Planning it must give an empty plan, not fail.
        QCOMPARE(desk.loader.plan({.problem = "damaged"}, desk.maps, {}, true).count(), 0);
    }

    void loadsAnnaThenBenAndPutsTheMacBack()
    {
        Desk desk;
        const auto before = desk.state();
        const QDateTime since = desk.studio.clock.now();
        const auto report = desk.load("Anna");
        // Counts the setting, the two files and the option; the two Mac settings are reported
        // apart in macApplied. So 4 here and 2 there match the plan's count of 6.
        QCOMPARE(report.loaded, 4);
        QCOMPARE(report.macApplied, QStringList({"mac.naturalScrolling", "mac.tp.tapToClick"}));
        QVERIFY(report.macFailed.isEmpty() && report.notAsWritten.isEmpty());
        // Planning again right after the load is the proof that all of it arrived: nothing differs
        // any more.
        QCOMPARE(desk.plan("Anna").count(), 0);

        desk.studio.clock.advance(std::chrono::hours(1));
        desk.load("Ben");
        QCOMPARE(desk.plan("Ben").count(), 0);
        // Loads add up until a revert. The time stays that of Anna's load although Ben came an
        // hour later, and the record holds it in whole seconds only.
        QCOMPARE(desk.loader.loadedSinceRevert()->profiles, QStringList({"Anna", "Ben"}));
        QCOMPARE(desk.loader.loadedSinceRevert()->since, wholeSeconds(since));

        QVERIFY(desk.revert().left.isEmpty());
        QVERIFY(desk.state() == before);
        QVERIFY(!desk.loader.canRevert());
        QCOMPARE(failureOf([&] { desk.revert(); }),
                 "Nothing to revert - no profile has been loaded here.");
    }

    void putsBackWhatAnEarlierLoaderLoaded()
    {
        Desk desk;
        const auto before = desk.state();
        desk.load("Anna");
        // The record names the values from before the load, the opposite of what Anna sets. Ben's
        // load on top must keep them, or the revert would stop at Anna's settings.
        QCOMPARE(desk.asAnEarlierLoaderLeftIt()["mac"],
                 QJsonObject({{"mac.naturalScrolling", "on"}, {"mac.tp.tapToClick", "off"}}));
        desk.load("Ben");
        QVERIFY(desk.revert().left.isEmpty());
        QVERIFY(desk.state() == before);
    }

    void tellsWhatTheMacDoesntTake()
    {
        Desk desk;
        desk.studio.devices.refusesNatural = true;
        // A setting that the Mac refuses doesn't fail the load; it is only reported.
        QCOMPARE(desk.load("Anna").macFailed, QStringList{"mac.naturalScrolling"});
        desk.asAnEarlierLoaderLeftIt();
        // With no trackpad left, tap to click can't be set back. Natural scrolling was never
        // changed, so it isn't counted as left.
        desk.studio.devices.multitouch.clear();
        QCOMPARE(desk.revert().left.size(), 1); // Tap to click is still Anna's
    }

    // Whatever fails, and wherever: the Mac is as before, or a revert brings it back.
    void survivesAFailureAtEachStep_data()
    {
        QTest::addColumn<int>("call");
        QTest::addColumn<QString>("where");
        const std::pair<const char *, Call> calls[] = {
            {"read", Call::Read},       {"make path", Call::MakePath}, {"create", Call::Create},
            {"replace", Call::Replace}, {"copy", Call::Copy},          {"remove", Call::Remove},
            {"trash", Call::Trash}};
        // Seven calls in two places make 14 rows. The text is matched against paths: one is where
        // Pro Tools keeps its files, the other the loader's own folder.
        for (const auto &[name, call] : calls)
            for (const char *where : {"/Avid/Pro Tools/", "/Ostrelle"})
                QTest::addRow("%s in %s", name, where) << int(call) << QString(where);
    }
    void survivesAFailureAtEachStep()
    {
        QFETCH(int, call);
        QFETCH(QString, where);
        Desk desk;
        const auto before = desk.state();
        bool more = true;
        // The step is how many matching calls succeed before one fails, so each pass moves the
        // fault one call further. forgetFaults() tells whether a fault was still waiting; when
        // neither the load nor the revert has reached theirs, each such call has had its turn and
        // the loop ends. Each pass ends with the Mac as before, ready for the next.
        for (int step = 0; more; ++step) {
            desk.load("Anna");
            const auto annas = desk.state();

            desk.studio.files.fail(Call(call), where, Kind::Other, 1, step);
            try {
                desk.load("Ben");
            } catch (const LoaderError &error) {
                // Cleared first, so that reading the state below can't run into the planted fault.
                desk.studio.files.forgetFaults();
                QVERIFY2(error.unchanged && desk.state() == annas, error.what());
                QCOMPARE(desk.loader.loadedSinceRevert()->profiles, QStringList{"Anna"});
            }
            more = !desk.studio.files.forgetFaults();

            desk.studio.files.fail(Call(call), where, Kind::Other, 1, step);
            const QString failure = failureOf([&] { desk.revert(); });
            more |= !desk.studio.files.forgetFaults();
            // A revert that failed halfway must leave its record usable, so that a second one, now
            // without faults, completes the work.
            if (!failure.isEmpty()) desk.revert();
            QVERIFY2(desk.state() == before, qPrintable(failure));
        }
    }

    void remembersALoadThatCouldNotBeTakenBack()
    {
        Desk desk;
        const auto before = desk.state();
        desk.studio.files.fail(Call::Replace, "PTCustomTags", Kind::NoSpace);
        // The last 1 lets the first replacement of the preferences through and fails the second.
        // So the load writes them, fails on the tags and then can't put the preferences back,
        // which is why unchanged is false.
        desk.studio.files.fail(Call::Replace, "Tools/Pro Tools Prefs", Kind::NoSpace, 1, 1);
        try {
            desk.load("Anna");
            QFAIL("it loaded");
        } catch (const LoaderError &error) {
            QVERIFY(!error.unchanged);
            QVERIFY(error.text().endsWith("Revert can still put this Mac back."));
        }
        desk.revert();
        QVERIFY(desk.state() == before);
    }

    void touchesNothingWhileProToolsRuns()
    {
        Desk desk;
        desk.load("Anna");
        // Takes the whole Library rather than the preferences folder alone, so a stray write
        // elsewhere in it would show as well.
        const auto before = desk.contents("/Users/anna/Library");
        const QString quit = "Quit Pro Tools first - it writes its preferences when it quits.";
        desk.studio.workspace.begin(ProTools::bundleId, "Pro Tools", [] { return true; });
        QCOMPARE(failureOf([&] { desk.load("Ben"); }), quit);
        QCOMPARE(failureOf([&] { desk.revert(); }), quit);
        QVERIFY(desk.contents("/Users/anna/Library") == before);
    }

    void keepsTheBackupsThatItNeeds()
    {
        Desk desk;
        const auto before = desk.state();
        desk.load("Anna", false);
        // With Anna's this makes twelve loads, enough for old backups to be weeded out. The oldest
        // copy must survive that, since it alone holds the preferences from before Anna.
        for (int i = 0; i < 11; ++i) {
            desk.studio.clock.advance(std::chrono::minutes(1));
            desk.load("Ben", false);
        }
        QCOMPARE(desk.backups("Pro Tools Prefs").size(), 11); // ten, and the first one
        desk.revert();
        QVERIFY(desk.state() == before);

        // The clock is set back: the copy just made looks like the oldest.
        desk.studio.clock.setNow(desk.studio.clock.now().addDays(-1));
        desk.load("Anna", false);
        desk.revert();
        QVERIFY(desk.state() == before);
        QVERIFY(!desk.studio.files.exists("/Users/anna/.Trash/" + desk.backups("Prefs")[0]));
    }

    void keepsADamagedRecordAndAllItMayName()
    {
        Desk desk;
        desk.load("Anna");
        desk.studio.put(desk.record(), "{\"date\":");
        // A record that can't be parsed still counts for canRevert(), but it names no profiles,
        // and the revert itself fails.
        QVERIFY(desk.loader.canRevert());
        QVERIFY(!desk.loader.loadedSinceRevert());
        QCOMPARE(failureOf([&] { desk.revert(); }),
                 "Nothing to revert - no profile has been loaded here.");
        const QString annas = desk.backups("Pro Tools Prefs")[0];
        for (int i = 0; i < 20; ++i) {
            desk.studio.clock.advance(std::chrono::minutes(1));
            desk.load("Ben", false);
        }
        const QStringList kept = desk.backups("Pro Tools Prefs");
        // The damaged record may refer to Anna's backup, so that one must outlast twenty more
        // loads. Staying below 14 shows that the others are still being weeded out; without that
        // there would be 21.
        QVERIFY(kept.contains(annas) && kept.size() < 14);
        const QString aside = desk.backups("damaged").value(0);
        // The damaged record is moved in among the backups with its bytes unchanged, so a new
        // record can't overwrite it.
        QCOMPARE(desk.studio.get(desk.home() + "/Backups/" + aside), "{\"date\":");
    }

    void revertsAllOrNothing()
    {
        Desk desk;
        desk.load("Anna");
        const auto loaded = desk.state();
        const QString tagsCopy = desk.backups("PTCustomTags")[0];
        // Only the copy of the tags is missing; the one of the preferences is still there. The
        // revert must look for all of its backups before it writes the first file, or the Mac
        // would end up half reverted.
        desk.studio.files.move(desk.home() + "/Backups/" + tagsCopy, "/Users/anna/x");
        QCOMPARE(failureOf([&] { desk.revert(); }),
                 "Nothing was put back, because these backups are missing: “" + tagsCopy + "”.");
        QVERIFY(desk.state() == loaded);
        // The record stays, so the revert can be tried again once the missing backup is back.
        QVERIFY(desk.loader.canRevert());
    }

    void backsUpWhatARevertReplaces()
    {
        Desk desk;
        desk.load("Anna");
        // Gives the copy made by the revert a later time than the one made by the load, so that it
        // is the last in the list.
        desk.studio.clock.advance(std::chrono::minutes(1));
        desk.studio.put(desk.folder + "PTCustomTags.txt", "changed since");
        desk.revert();
        const QString copy = desk.backups("PTCustomTags").last();
        QCOMPARE(desk.studio.get(desk.home() + "/Backups/" + copy), "changed since");
    }

    void tellsWhatOfTheMacCouldNotBeSetBack()
    {
        Desk desk;
        desk.load("Anna");
        desk.studio.devices.multitouch.clear();
        desk.studio.devices.refusesNatural = true;
        // The value is the one that should have been restored. Tap to click is missing from the
        // list even without a trackpad, unlike after asAnEarlierLoaderLeftIt(), where the record
        // lacks "held".
        QCOMPARE(desk.revert().left,
                 (QList<DiskLoader::Choice>{{"mac.naturalScrolling", "Natural scrolling", "on"}}));
    }

    void putsBackWhatNoOptionStandsFor()
    {
        Desk desk;
        auto &defaults = desk.studio.defaults;
        // Adds a mouse beside the trackpad, so that the mouse settings of the profile apply too.
        desk.studio.devices.hid->append({1, 2, false, "Mouse"});
        // Raw values between or outside the choices a profile can name; the last sets two modifier
        // bits at once, while the profile picks a single key. If the revert went by options, it
        // would bring back only a nearby choice.
        const QList<MacInput::Write> odd{
            {Defaults::global, "com.apple.mouse.scaling", -1.0}, // acceleration off
            {Defaults::global, "com.apple.trackpad.scaling", 1.2},
            {Defaults::global, "com.apple.mouse.doubleClickThreshold", 0.9},
            {"com.apple.dock", "wvous-tl-modifier", (1 << 17) + (1 << 20)}};
        for (const auto &[domain, key, value, host] : odd)
            defaults.set(key, value, domain, host);
        Profile profile = *desk.entry("Anna").profile;
        profile.live = {{"mac.devices", "mouse,trackpad"},  {"mac.mouseTrackingSpeed", "5"},
                        {"mac.trackpadTrackingSpeed", "5"}, {"mac.mouse.doubleClick", "5"},
                        {"mac.corner.tl.key", "⌘ Command"}, {"mac.corner.br", "Desktop"}};
        desk.store(profile);
        // Six entries, less mac.devices, which only names the devices.
        QCOMPARE(desk.load("Anna").macApplied.size(), 5);
        QVERIFY(desk.revert().left.isEmpty());
        for (const auto &[domain, key, value, host] : odd)
            QCOMPARE(defaults.value(key, domain, host), value);
        // This corner had no value before the load, so the revert has to remove the key rather
        // than write a default.
        QVERIFY(!defaults.value("wvous-br-corner", "com.apple.dock"));
    }

    void aLoadAfterTheBackupsAreGoneCanStillBeReverted()
    {
        Desk desk;
        const auto before = desk.state();
        QVERIFY(desk.load("Anna").revertsAll);
        const auto annas = desk.state();
        for (const QString &name : desk.backups(""))
            desk.studio.files.remove(desk.home() + "/Backups/" + name);
        // The way back to the state before Anna is gone with the backups, so the record starts
        // anew with Ben. A revert now leads to the files as Anna left them, while the Mac settings
        // still go back to the very start.
        QVERIFY(!desk.load("Ben").revertsAll);
        QCOMPARE(desk.loader.loadedSinceRevert()->profiles, QStringList{"Ben"});
        desk.revert();
        QCOMPARE(desk.state().first, annas.first);
        QCOMPARE(desk.state().second, before.second); // that needs no backups
    }

    void loadsTheRestWhereProToolsHasOtherOptions()
    {
        Desk desk;
        const PrefsFile file = desk.file();
        const qint64 end = file.block("2140#0")->end();
        // Cuts the last byte off one block. One of Anna's four changes no longer fits there, and
        // the other three must still be loaded.
        desk.studio.put(desk.prefs, PrefsFile::splice(file.bytes(), {end - 1, end}, {}));
        QCOMPARE(desk.load("Anna").loaded, 3);

        // A later one may store all of it in another way.
        desk.studio.put(desk.prefs, PrefsSample{.layout = 4}.bytes(desk.studio.mac));
        QVERIFY(desk.plan("Anna").prefs.changes.isEmpty() && desk.plan("Anna").options.isEmpty());
    }

    void writesOptionsOnlyWhereTheyFit()
    {
        Desk desk;
        const QByteArray bytes = desk.studio.get(desk.prefs);
        // Bytes that can't be read as preferences come back as they were, without an error.
        QCOMPARE(DiskLoader::withOptions("not a file", {}, desk.maps), "not a file");
        const auto on = [&](const DiskLoader::Maps &maps) {
            return DiskLoader::withOptions(bytes, {{"loopPlayback", "Loop Playback", "on"}}, maps);
        };
        QVERIFY(on(desk.maps) != bytes);
        // Options are written over existing bytes, so the size must not change.
        QCOMPARE(on(desk.maps).size(), bytes.size());
        auto maps = desk.maps;
        // Changes a copy of the map so that "on" stands for two bytes. The result then fails its
        // check, and withOptions() must throw with the option's label instead of returning the
        // bytes.
        maps.live.settings[0].prefs->values["on"] = {"0101"};
        QCOMPARE(failureOf([&] { on(maps); }), PrefsError::verifyFailed("Loop Playback").text());
    }
};

// Provides an application object with an event loop but no GUI.
QTEST_GUILESS_MAIN(DiskLoaderTest)
#include "DiskLoaderTest.moc"
