/*
 * Checks how settings travel between profiles and EuControl: saving them into a profile, loading
 * them back, undoing a load, and keeping knob maps and S6 layouts. Most tests start from a Desk
 * with EuControl installed and Anna signed in, take a snapshot with files(), let wanted() make a
 * profile that differs in three known places, and compare files, changes and messages after the
 * load. Faults in the file system and a EuControl that won't quit show that a load either goes
 * through or leaves the files as they were. Calls return tasks, which studio.await or runUntil
 * drives to their end.
 */
#include "KestovanApp/Model/Surfaces/Surfaces.h"
#include "App/Profiles/LibraryDesk.h"
#include "KestovanApp/Model/Surfaces/EuControlText.h"
#include "Studio/Samples/EuControlSample.h"
#include "Studio/Samples/KnobMapSample.h"

using namespace std::chrono_literals;
using Files = QMap<QString, QByteArray>;

class SurfacesTest : public QObject {
    Q_OBJECT

    struct Desk : LibraryDesk {
        Surfaces surfaces{common, library};
        StudioEuControl &euControl = studio.euControl;

        // The profile has to be stored and the library refreshed before anna() can find it. The
        // key signs her in; without it her profile is locked and saving into it is refused.
        Desk()
        {
            installEuControl(studio);
            put(rig, named("Anna"));
            refresh();
            signedIn.setKey("Anna");
        }
        // Looked up on each call, since saves and edits change the stored profile between calls.
        StoredProfile anna() const { return stored("Anna"); }
        // Waits until it really runs, so that a load started afterwards has to close it first.
        void startEuControl()
        {
            euControl.start();
            studio.runUntil([&] { return euControl.isRunning(); });
        }
        // Takes the configuration and the files in both folders, as path and bytes. Comparing two
        // such maps finds files that were added, removed or altered.
        Files files() const
        {
            Files found{{euControl.configuration(), studio.get(euControl.configuration())}};
            for (const QString &folder : {euControl.softKeys(), euControl.knobMaps()})
                for (const QString &name : studio.files.list(folder))
                    found[folder + u'/' + name] = studio.get(folder + u'/' + name);
            return found;
        }
        // Anna's settings: an option, a soft key and a knob map differ from EuControl's.
        Profile wanted()
        {
            // The save fills eucon, which the lines below dereference. It also makes the profile
            // equal to EuControl's settings, so the three edits are the only differences. They are
            // made in a copy: the stored profile keeps EuControl's own values.
            studio.await(surfaces.saveEuControl(anna()));
            Profile profile = anna().profile;
            profile.eucon->options["General/MeterBallistics"] = "VU";
            // Depends on the sample's soft keys containing “Online”; without it nothing would be
            // replaced and the soft keys would not differ.
            profile.eucon->softKeys["Video.xml"].replace("Online", "Offline");
            profile.eucon->knobMaps["Mine.xml"] = "<KnobMap></KnobMap>";
            return profile;
        }
        QString load(const Profile &profile)
        {
            return studio.await(surfaces.loadEuControl(profile)).text;
        }
        // Titles add up over a test and are not cleared, so a later check lists the earlier errors
        // too.
        QStringList errors() const
        {
            QStringList titles;
            for (const Question &asked : studio.dialogs.asked)
                titles << asked.title;
            return titles;
        }
    };

    // The result of parse is dereferenced unchecked, so a sample must be a valid knob map.
    static KnobMap map(const KnobMapSample::Map &sample)
    {
        return *KnobMap::parse(KnobMapSample::file(sample));
    }

private Q_SLOTS:
    void whatEuControlHasIsKnownBesideAProfilesPreferences()
    {
        Desk desk;
        desk.studio.await(desk.surfaces.saveEuControl(desk.anna()));
        const QString file = desk.euControl.configuration();
        // EuControl's file changes after the first save. The second save has to bring “High” into
        // the profile, or the comparison at the end finds a difference.
        desk.studio.put(file, desk.studio.get(file).replace("Medium", "High"));
        desk.studio.await(desk.surfaces.saveEuControl(desk.anna()));
        // A second Surfaces, which took no part in the saves. It has to find EuControl's settings
        // although the page shows the Preferences tab.
        Surfaces surfaces(desk.common, desk.library);
        QCOMPARE(desk.showing.page().tab, DetailTab::Preferences);
        desk.library.select(desk.anna().file);
        QVERIFY(surfaces.euControl());
        QVERIFY(EuControl::changes(*desk.anna().profile.eucon, surfaces.euControl()).isEmpty());
    }

    void loadsAroundEuControlsOwnWriting()
    {
        Desk desk;
        const Files before = desk.files();
        const Profile wanted = desk.wanted();
        desk.startEuControl();
        desk.studio.proTools.install("2024.10");
        desk.studio.proTools.start();
        desk.studio.runUntil([&] { return desk.studio.proTools.isRunning(); });

        // One option, one soft key file and one knob map differ, as wanted() made them. Soft keys
        // are named without a number.
        QCOMPARE(desk.load(wanted), "Loaded 1 EuControl option, soft keys and 1 knob map from "
                                    "“Anna” into EuControl");
        QVERIFY(desk.surfaces.changes(wanted).isEmpty());
        QCOMPARE(desk.surfaces.euControl()->options["General/MeterBallistics"], "VU");
        // The load closed EuControl to write its files and starts it again, but Pro Tools must
        // stay in front.
        desk.studio.runUntil([&] { return desk.euControl.isRunning(); });
        QCOMPARE(desk.studio.workspace.frontmost()->pid, desk.studio.proTools.pid());

        // A load that finds nothing to do must not replace the undo of the load before it;
        // otherwise the original files could no longer be brought back.
        desk.studio.await(desk.surfaces.loadEuControlNow(wanted)); // nothing is left to load
        QVERIFY(desk.surfaces.canUndo());
        desk.studio.await(desk.surfaces.undoEuControlLoad());
        QCOMPARE(desk.messages.sessionStatus(), "EuControl settings restored");
        QCOMPARE(desk.files(), before);
        // With the old files back, the three differences count again, and the undo is used up.
        QVERIFY(!desk.surfaces.changesAsRead(wanted).isEmpty());
        QVERIFY(!desk.surfaces.canUndo());
    }

    // Each session would else begin with an alert about a program that isn't there.
    void leavesAMacWithoutEuControlAlone()
    {
        // A plain LibraryDesk, because Desk would install EuControl.
        LibraryDesk desk;
        Surfaces surfaces(desk.common, desk.library);
        Profile anna = desk.named("Anna");
        anna.eucon = EuControlSettings{.options = {{"Meters/PeakHold", "3 s"}},
                                       .softKeys = {{"Video.xml", "<ControlBindings/>"}}};
        QVERIFY(surfaces.changes(anna).isEmpty());
        // Having nothing to load into counts as done, not as a failure, and no folder is created
        // on the way.
        QVERIFY(desk.studio.await(surfaces.loadEuControl(anna)).done);
        QVERIFY(desk.studio.dialogs.asked.isEmpty());
        QVERIFY(!desk.studio.files.exists(desk.studio.euControl.softKeys()));

        installEuControl(desk.studio);
        // The same Surfaces notices that EuControl has been installed meanwhile; it need not be
        // built again.
        QVERIFY(!surfaces.changes(anna).isEmpty());
    }

    void leavesAllAloneWhileEuControlStays()
    {
        Desk desk;
        const Files before = desk.files();
        const Profile wanted = desk.wanted();
        desk.startEuControl();
        // EuControl now answers a request to quit with a question of its own, and stays open until
        // somebody answers.
        desk.euControl.asksBeforeEnd = {"Save the soft keys?", {"Cancel", "Save"}};
        const auto start = desk.studio.clock.steady();
        QVERIFY(!desk.studio.await(desk.surfaces.loadEuControl(wanted)).done);
        // The load gives up after exactly two minutes of the studio's steady clock, before it has
        // written anything.
        QCOMPARE(desk.studio.clock.steady() - start, 120s);
        QCOMPARE(desk.errors(), QStringList{"EuControl didn't quit"});
        QCOMPARE(desk.files(), before);

        // Answered during the next try.
        const auto task = desk.surfaces.loadEuControl(wanted);
        // The task is deliberately not awaited: the answer has to come while it is still waiting
        // for EuControl to quit, three seconds in.
        desk.studio.clock.advance(3s);
        desk.euControl.answer("Save");
        desk.studio.runUntil([&] { return task.isReady(); });
        QVERIFY(desk.surfaces.changes(wanted).isEmpty());
    }

    void twoAtOnceCloseItOnce()
    {
        Desk desk;
        const Profile wanted = desk.wanted();
        Profile other = wanted;
        // The second load wants everything the first does, plus another PeakHold, so the end state
        // tells which of them came last.
        other.eucon->options["Meters/PeakHold"] = "9 s";
        desk.startEuControl();
        int starts = 0;
        // Subscribed after EuControl's first start, so only starts that follow a load are counted.
        const auto counting =
            desk.studio.workspace.launched.subscribe([&](const RunningApp &) { ++starts; });
        const auto first = desk.surfaces.loadEuControl(wanted);
        const auto second = desk.surfaces.loadEuControl(other);
        desk.studio.runUntil([&] { return first.isReady() && second.isReady(); });
        desk.studio.runUntil([&] { return desk.euControl.isRunning(); });
        // Leaves time for a second start to show itself. One start for two loads means that both
        // used the same pause.
        desk.studio.clock.advance(1min);
        QCOMPARE(starts, 1);
        // The later request holds at the end, including its “9 s”.
        QVERIFY(desk.surfaces.changes(other).isEmpty());
    }

    void aFailureLeavesNothingHalfLoaded()
    {
        Desk desk;
        const Files before = desk.files();
        const Profile wanted = desk.wanted();
        // Only the soft keys can't be replaced. Whatever the load has written besides them must be
        // taken back, and no undo may be offered for it.
        desk.studio.files.fail(StudioFiles::Call::Replace, "Video.xml", FileError::Kind::NoSpace);
        desk.load(wanted);
        QCOMPARE(desk.errors(), QStringList{"Couldn't load “Anna”'s EuControl settings"});
        QCOMPARE(desk.files(), before);
        QVERIFY(!desk.surfaces.canUndo());
        // EuControl wasn't running before the load, so it isn't started after it either.
        QVERIFY(!desk.euControl.pid());

        // The set limits a load to the named parts. “Other” matches none of the differences, so
        // nothing is written and there is nothing to report.
        QCOMPARE(
            desk.studio.await(desk.surfaces.loadEuControl(wanted, QSet<QString>{"Other"})).text,
            "");
        QCOMPARE(desk.files(), before);
        desk.studio.await(
            desk.surfaces.loadEuControl(wanted, QSet<QString>{"EUCON Options", "Other"}));
        // Of the three differences only the option was loaded; the soft keys and the knob map were
        // not named and still differ.
        QCOMPARE(euconSummary(desk.surfaces.changes(wanted)), "soft keys and 1 knob map");
    }

    void savesWhatEuControlHolds()
    {
        Desk desk;
        desk.studio.await(desk.surfaces.saveEuControl(desk.anna()));
        QCOMPARE(desk.messages.sessionStatus(), "Saved EuControl's settings into “Anna”");
        QCOMPARE(desk.onDisk(desk.anna().file).eucon->options["General/MeterBallistics"], "Peak");
        const auto kept = desk.anna().profile.eucon;

        // The loop runs over a snapshot, so removing the files doesn't disturb it.
        for (const auto &[path, bytes] : desk.files().asKeyValueRange())
            desk.studio.files.remove(path);
        desk.studio.await(desk.surfaces.saveEuControl(desk.anna()));
        // An empty key signs Anna out. The save before this one failed for lack of files, this one
        // fails because of the lock, and neither may touch the settings kept in her profile.
        desk.signedIn.setKey({});
        desk.studio.await(desk.surfaces.saveEuControl(desk.anna()));
        QCOMPARE(desk.errors(),
                 (QStringList{"EuControl has saved nothing yet", "“Anna” is locked"}));
        QCOMPARE(desk.onDisk(desk.anna().file).eucon, kept);
    }

    // What can't be read now isn't gone.
    void keepsAProfilesSettingsWhileEuControlsCantBeRead()
    {
        Desk desk;
        // Made before the fault is set, because wanted() itself has to read EuControl's settings.
        const Profile wanted = desk.wanted();
        const Files before = desk.files();
        const auto kept = desk.anna().profile.eucon;
        desk.studio.files.fail(StudioFiles::Call::Read, "EuControl.cfg",
                               FileError::Kind::NoPermission, 9);
        desk.studio.await(desk.surfaces.saveEuControl(desk.anna()));
        QVERIFY(!desk.studio.await(desk.surfaces.loadEuControl(wanted)).done);
        QCOMPARE(desk.errors(), (QStringList{"Couldn't read EuControl's settings",
                                             "Couldn't load “Anna”'s EuControl settings"}));
        QCOMPARE(desk.onDisk(desk.anna().file).eucon, kept);
        // The settings read earlier are still known, although reading fails now.
        QVERIFY(desk.surfaces.euControl());
        // files() asks for the configuration too, so the faults are lifted before comparing.
        desk.studio.files.forgetFaults();
        QCOMPARE(desk.files(), before);
    }

    void anUndoCutShortSaysWhatIsBack()
    {
        Desk desk;
        const Files before = desk.files();
        desk.load(desk.wanted());
        desk.studio.files.fail(StudioFiles::Call::Replace, "Video.xml", FileError::Kind::NoSpace);
        const Outcome undone = desk.studio.await(desk.surfaces.undoEuControlLoad());
        // Part of the undo was done when the soft keys failed, so the message must say so and not
        // claim that nothing happened.
        QVERIFY(!undone.done && !undone.text.contains("Nothing was changed"));
        QVERIFY2(undone.text.contains("put back already"), qPrintable(undone.text));
        // The undo survives its own failure: calling it again puts back the rest.
        QVERIFY(desk.studio.await(desk.surfaces.undoEuControlLoad()).done);
        QCOMPARE(desk.files(), before);
    }

    void keepsKnobMapsByWhatTheyDrive()
    {
        Desk desk;
        const KnobMap equalizer = map(KnobMapSample::equalizer());
        // The same map under another name. It must take the first one's place instead of being
        // added beside it.
        auto renamed = KnobMapSample::equalizer();
        renamed.name = "Mine";
        QVERIFY(desk.studio.await(desk.surfaces.addKnobMaps(desk.anna(), {equalizer})));
        // This entry can't be read as a knob map. knobMaps() passes over it, but edits have to
        // carry it along, as the last check shows.
        QVERIFY(desk.studio.await(desk.library.edit(desk.anna(), [](Profile &profile) {
            profile.knobMaps->prepend("from a later version");
        })));
        QVERIFY(desk.studio.await(
            desk.surfaces.addKnobMaps(desk.anna(), {map(KnobMapSample::reverb()), map(renamed)})));
        const auto names = [&] {
            QStringList names;
            for (const KnobMap &map : Surfaces::knobMaps(desk.anna().profile))
                names << map.name;
            return names;
        };
        // “Mine” comes first although the reverb was passed first: it took over the equalizer's
        // position.
        QCOMPARE(names(), (QStringList{"Mine", "Plate 1962"}));
        desk.studio.await(desk.surfaces.saveEuControl(desk.anna()));
        // Saving adds the map that Anna lacks. EuControl has the equalizer as well, but under her
        // own name “Mine” it stays as it is.
        QCOMPARE(names(), (QStringList{"Mine", "Plate 1962", "Bus Glue"}));
        QVERIFY(desk.studio.await(desk.surfaces.removeKnobMap(desk.anna(), map(renamed))));
        QVERIFY(desk.studio.await(
            desk.surfaces.removeKnobMap(desk.anna(), map(KnobMapSample::reverb()))));
        QCOMPARE(desk.anna().profile.knobMaps, QStringList{"from a later version"});
    }

    void keepsLayoutsByName()
    {
        Desk desk;
        const PortableLayout mix{.name = "Mix", .strips = {{1, "Kick"}}};
        // Without replacing, the second “Mix” gets a free name and becomes “Mix 2”.
        QVERIFY(desk.studio.await(desk.surfaces.addS6Layouts(desk.anna(), {mix, mix}, false)));
        const PortableLayout other{.name = "Mix", .strips = {{2, "Snare"}}};
        // With replacing, the layout of that name is overwritten in place, so there are still two
        // and “Mix 2” is untouched.
        QVERIFY(desk.studio.await(desk.surfaces.addS6Layouts(desk.anna(), {other}, true)));
        const auto layouts = *desk.anna().profile.s6Layouts;
        QCOMPARE(layouts.size(), 2);
        QCOMPARE(layouts[0].strips, other.strips);
        QCOMPARE(layouts[1].name, "Mix 2");
        QCOMPARE(desk.surfaces.profilesWithS6Layouts().size(), 1);
        QVERIFY(desk.studio.await(desk.surfaces.removeS6Layout(desk.anna(), "Mix")));
        QVERIFY(desk.studio.await(desk.surfaces.removeS6Layout(desk.anna(), "Mix 2")));
        // Removing the last layout clears the whole optional value and doesn't leave an empty list
        // on disk.
        QVERIFY(!desk.onDisk(desk.anna().file).s6Layouts);
    }

    void sendsKnobMaps()
    {
        Desk desk;
        const Files before = desk.files();
        const auto send = [&](const QList<KnobMap> &maps) {
            return desk.studio.await(desk.surfaces.sendKnobMapsToEuControl(maps)).text;
        };
        const KnobMap equalizer = map(KnobMapSample::equalizer());
        QCOMPARE(send({equalizer}), "EuControl already has this knob map.");
        QCOMPARE(send({}), "EuControl already has these knob maps.");

        // The same plug-in, another layout; and another plug-in whose map has that file's name.
        auto changed = KnobMapSample::compressor();
        changed.layouts = {{"Map_4x8", 8, {{{"Threshold"}}}}};
        auto sameFile = KnobMapSample::reverb();
        sameFile.name = "Bus Glue";
        sameFile.pids = {"4E657757-4E657757-4E657757"};
        // The new name doesn't matter for the file: the map still goes into the one its plug-in
        // has, “Bus Glue.xml”.
        changed.name = "My Glue";
        QCOMPARE(send({map(changed), map(sameFile)}),
                 "Sent 2 knob maps to EuControl. Undo Last Load takes them back out.");
        Files now = desk.files();
        const QString folder = desk.euControl.knobMaps();
        const QByteArray glue = now.take(folder + "/Bus Glue.xml");
        // One layout was sent and three are in the file, so it was merged with those already
        // there.
        QCOMPARE(KnobMap::parse(glue)->layouts.size(), 3);
        // A different plug-in may not overwrite a file of the same name, so its map gets the next
        // free one, with an XML declaration and a final line break.
        QCOMPARE(now.take(folder + "/Bus Glue 2.xml"),
                 "<?xml version=\"1.0\" encoding=\"UTF-8\" ?>\n" + map(sameFile).xml + '\n');
        // Two for one file are merged, not lost.
        auto again = changed;
        again.layouts = {{"Map_Fader", 8, {{{"Ratio"}}}}};
        // Both maps go into one file and count as one. “Map_4x8” is there already, so only
        // “Map_Fader” is new, and three layouts become four.
        QCOMPARE(send({map(again), map(changed)}),
                 "Sent 1 knob map to EuControl. Undo Last Load takes it back out.");
        QCOMPARE(KnobMap::parse(desk.studio.get(folder + "/Bus Glue.xml"))->layouts.size(), 4);
        desk.studio.await(desk.surfaces.undoEuControlLoad());
        // Undo goes back one sending only: the file is as the first one left it, and “Bus Glue
        // 2.xml” remains as the one additional file.
        QCOMPARE(desk.studio.get(folder + "/Bus Glue.xml"), glue);
        QCOMPARE(desk.files().size(), before.size() + 1);
    }

    void texts()
    {
        const EuControl::Change option{EuControl::Part::Options, "a", {}, ""},
            keys{EuControl::Part::SoftKeys, "b", {}, ""},
            map{EuControl::Part::KnobMaps, "c", {}, ""};
        QCOMPARE(euconSummary({}), "nothing");
        QCOMPARE(euconSummary({keys, keys, keys}), "soft keys");
        // The order is fixed whatever the order of the changes: options, soft keys, knob maps.
        // Options and maps are counted, two of each here.
        QCOMPARE(euconSummary({map, option, option, keys, map}),
                 "2 EuControl options, soft keys and 2 knob maps");
        // Decides between “it” and “them”. Soft keys are plural even for a single change.
        QVERIFY(euconIsOne({map}) && !euconIsOne({keys}) && !euconIsOne({map, option}));
        // A key is split at its first slash, so “Gen/A/B” keeps the second one. Without a slash,
        // or with nothing after it, the key is shown as it is. Words are separated in
        // “ShowMeterClip”, but names with a run of capitals or with digits stay whole.
        const QMap<QString, QString> titles{
            {"Gen/ShowMeterClip", "General · Show Meter Clip"},
            {"Gen/A/B", "General · A/B"},
            {"Gen/", "Gen/"},
            {"Standalone", "Standalone"},
            {"Own/MIDIInput", "Own · MIDIInput"},
            {"TabletApp/Fader16Mode", "Avid Control · Fader16Mode"}};
        for (const auto &[key, title] : titles.asKeyValueRange())
            QCOMPARE(euconOptionTitle(key), title);
    }
};

QTEST_GUILESS_MAIN(SurfacesTest)
#include "SurfacesTest.moc"
