/*
 * Checks how EuControl's options, soft keys and knob maps are read, compared, edited and written
 * in a made-up studio. The path is the one a load takes: read gives the settings, changes lists
 * how the wanted ones differ, and write carries that list out through a SafeWriter, whose receipts
 * can be put back. The edits of the configuration text are also tried alone, from a table of texts
 * before and after. Several tests compare all files by path and bytes, so a stray or half-written
 * file shows as well as a wrong one.
 */
#include "Fixtures/TestStudio.h"
#include "KestovanKit/Base/PrefsError.h"
#include "KestovanKit/Surfaces/EuControlConfiguration.h"
#include "KestovanKit/Surfaces/EuControlWriter.h"
#include "Studio/Samples/EuControlSample.h"

using namespace EuControl;
using Call = StudioFiles::Call;
using Values = QMap<QString, QString>;

class EuControlTest : public QObject {
    Q_OBJECT

    // Every file of EuControl's, by path.
    static QMap<QString, QByteArray> filesOf(TestStudio &studio, const Paths &paths)
    {
        QMap<QString, QByteArray> found;
        if (studio.files.exists(paths.configuration))
            found[paths.configuration] = studio.get(paths.configuration);
        // Hidden names are asked for too, so that a leftover under a dotted name makes two
        // pictures differ. A folder that isn't there adds nothing.
        for (const QString &folder : {paths.softKeys, paths.knobMaps})
            if (studio.files.exists(folder))
                for (const QString &name : studio.files.list(folder, FileOps::Hidden::Show))
                    found[folder + u'/' + name] = studio.get(folder + u'/' + name);
        return found;
    }

private Q_SLOTS:
    void readsWhatIsThere()
    {
        TestStudio studio;
        const Paths paths = Paths::standard(studio.places);
        // Before the installation there is nothing to read, which gives an empty result and not a
        // failure.
        QVERIFY(!read(studio.files, paths));
        QVERIFY(!isInstalled(studio.workspace));
        installEuControl(studio);
        QVERIFY(isInstalled(studio.workspace));
        studio.put(paths.knobMaps + "/.Hidden.xml", "<KnobMap>");
        studio.put(paths.knobMaps + "/Notes.txt", "Ask Ben");
        studio.put(paths.knobMaps + "/Latin.xml", "\xff\xfe");
        studio.put(paths.knobMaps + "/OLD.XML", "<KnobMap></KnobMap>");

        const EuControlSettings settings = *read(studio.files, paths);
        QCOMPARE(settings.options["General/MeterBallistics"], "Peak");
        // Keys with these words are kept out of the options; what belongs to linked surfaces is
        // found in the separate map checked below.
        for (const QString &key : settings.options.keys())
            QVERIFY2(!key.contains("Visible") && !key.contains("Page-"), qPrintable(key));
        QVERIFY(settings.surfaces->contains("LinkedSurfaces/Surface1"));
        QCOMPARE(settings.version, "2024.10.0.12");
        QCOMPARE(settings.knobMaps["OLD.XML"], "<KnobMap></KnobMap>");
        QVERIFY(settings.knobMaps.contains("Bus Glue.xml"));
        // The two left out are Notes.txt, which isn't XML by its name, and Latin.xml, whose bytes
        // aren't UTF-8. The capital ending of OLD.XML is accepted, and the hidden file isn't in
        // the plain list to begin with.
        QCOMPARE(settings.knobMaps.size(), studio.files.list(paths.knobMaps).size() - 2);

        for (const QString &part : {"EuControl.cfg", "Pro Tools.xml", "KnobMaps"}) {
            // A part with a dot is a file, so reading it is refused; KnobMaps is a folder, so
            // listing it is. Either has to fail the whole read: taken for absent, it would make a
            // later comparison wrong.
            const Call call = part.contains('.') ? Call::Read : Call::List;
            studio.files.fail(call, part, FileError::Kind::NoPermission);
            QVERIFY2(!failureOf([&] { read(studio.files, paths); }).isEmpty(), qPrintable(part));
        }
        // The same bytes that merely left out a knob map above fail the whole read when they stand
        // in the configuration.
        studio.put(paths.configuration, "\xff\xfe");
        QCOMPARE(failureOf([&] { read(studio.files, paths); }), "EuControl.cfg is damaged.");

        const auto keys = softKeys(settings.softKeys["Pro Tools.xml"]);
        // The label is compared after decoding, with a plain ampersand. The sample must contain
        // this key, since the result is used without a look at the end.
        const auto cut = std::find_if(keys.begin(), keys.end(),
                                      [](const SoftKey &key) { return key.label == "Tab & Cut"; });
        QCOMPARE(*cut,
                 (SoftKey{"Edit", 1, "SoftKey3", "Tab & Cut", {"Tab to Transient", "Separate"}}));
        QCOMPARE(knobMapSummary(settings.knobMaps["Bus Glue.xml"]),
                 (KnobMapSummary{"Bus Glue", 16}));
        // Text of another kind gets a placeholder name and no knobs instead of a failure.
        QCOMPARE(knobMapSummary("<Other/>"), (KnobMapSummary{"?", 0}));
    }

    void editsTheConfigurationInPlace_data()
    {
        QTest::addColumn<QByteArray>("before");
        QTest::addColumn<Values>("values");
        QTest::addColumn<QByteArray>("after"); // empty: refused
        const auto row = [](const char *name, const QByteArray &before, const Values &values,
                            const QByteArray &after) {
            QTest::newRow(name) << before << values << after;
        };
        // A byte order mark, CRLF, mixed tabs and blanks, a comment and trailing blanks. All of it
        // must come out byte for byte, except the value being set.
        const QByteArray odd = "\xEF\xBB\xBF<Config>\r\n\t <Section NAME=\"A\">\r\n"
                               "   <Option NAME=\"x\">\r\n 1 &amp; 2</Option>\r\n\r\n\t</Section>"
                               "\r\n<!-- ours --></Config>  ";
        // The new value replaces everything between the tags, the line break included. It is put
        // in as it stands, so it must already be escaped.
        row("value", odd, {{"A/x", "3 &lt; 4"}},
            QByteArray(odd).replace("\r\n 1 &amp; 2", "3 &lt; 4"));
        row("nothing", odd, {}, odd);
        // The first slash parts section from option: "A/y/z" is option "y/z" in section A. New
        // options come in the order of their keys, so x precedes y/z, each four blanks deeper than
        // the section.
        row("option", "<Config>\n    <Section NAME=\"A\">\n    </Section>\n</Config>",
            {{"A/y/z", "1"}, {"A/x", "2"}},
            "<Config>\n    <Section NAME=\"A\">\n        <Option NAME=\"x\">2</Option>\n"
            "        <Option NAME=\"y/z\">1</Option>\n    </Section>\n</Config>");
        // The closed tag is opened into a pair to make room. With the section at two blanks, the
        // option lands at six.
        row("empty section", "<Config>\n  <Section NAME=\"A\" />\n</Config>", {{"A/x", "1"}},
            "<Config>\n  <Section NAME=\"A\">\n      <Option NAME=\"x\">1</Option>\n"
            "  </Section>\n</Config>");
        row("empty option", "<Config><Section NAME=\"A\"><Option NAME=\"x\" /></Section></Config>",
            {{"A/x", "1"}},
            "<Config><Section NAME=\"A\"><Option NAME=\"x\">1</Option></Section></Config>");
        // The indent follows Config where it stands: at two blanks here, so the section goes to
        // six and its options to ten. Both options share the one new section.
        row("new section", "<All>\n  <Config>\n  </Config>\n</All>", {{"B/x", "1"}, {"B/y", "2"}},
            "<All>\n  <Config>\n      <Section NAME=\"B\">\n          <Option NAME=\"x\">1</Option>"
            "\n          <Option NAME=\"y\">2</Option>\n      </Section>\n  </Config>\n</All>");
        row("new section, all on one line", "<Config></Config>", {{"B/x", "1"}},
            "<Config>    <Section NAME=\"B\">\n        <Option NAME=\"x\">1</Option>\n"
            "    </Section>\n</Config>");
        // With the same option present twice, only the last is changed; the earlier 1 stays as it
        // was.
        const QByteArray twice = "<Config><Section NAME=\"A\"><Option NAME=\"x\">1</Option>"
                                 "</Section><Section NAME=\"A\"><Option NAME=\"x\">2</Option>"
                                 "</Section></Config>";
        row("the later one holds", twice, {{"A/x", "3"}}, QByteArray(twice).replace(">2<", ">3<"));
        row("no place", "<Config />", {{"A/x", "1"}}, "");
        // This value would leave well-formed XML behind, but with one more option than asked for.
        // So the check has to compare structure, and not merely whether the result parses.
        row("a value that ends its option", odd, {{"A/x", "1</Option><Option NAME=\"y\">2"}}, "");
        row("a value that opens another element", odd, {{"A/x", "<Section>"}}, "");
        row("a name that ends its tag", odd, {{"A/x\"><Evil/><a b=\"", "1"}}, "");
    }
    void editsTheConfigurationInPlace()
    {
        QFETCH(QByteArray, before);
        QFETCH(Values, values);
        QFETCH(QByteArray, after);
        // Stays empty when with() fails, which is what a refused row expects. The last comparison
        // works both ways: the message appears exactly when the row expects a refusal.
        QByteArray result;
        const QString failure =
            failureOf([&] { result = EuControlConfiguration(before).with(values); });
        QCOMPARE(result, after);
        QCOMPARE(failure.startsWith("Safety check failed: EuControl.cfg"), after.isEmpty());
    }

    void listsWhatALoadWouldChange()
    {
        EuControlSettings wanted, now;
        // A/x differs and B/x is missing now, so both are listed. A/same is equal, and A/more
        // exists only now: a load doesn't remove what the wanted settings don't mention.
        wanted.options = {{"B/x", "1"}, {"A/x", "1"}, {"A/same", "1"}};
        now.options = {{"A/x", "2"}, {"A/same", "1"}, {"A/more", "1"}};
        // The texts of Edit.xml differ in a comment alone, which is no change. Mix.xml differs in
        // its bindings and is one.
        wanted.softKeys = {{"Edit.xml", "<!-- 1 --><ControlBindings>a</ControlBindings>"},
                           {"Mix.xml", "<ControlBindings>a</ControlBindings>"}};
        now.softKeys = {{"Edit.xml", "<!-- 2 --><ControlBindings>a</ControlBindings>"},
                        {"Mix.xml", "<ControlBindings>b</ControlBindings>"}};
        // One name has Ü as a single character, the other as U with a combining mark. They must
        // count as the same file, or every load would add a second copy.
        wanted.knobMaps = {{QString::fromUtf8("Übung.xml"), "1"}};
        now.knobMaps = {{QString::fromUtf8("U\u0308bung.xml"), "1"}}; // as some disks spell it
        // Surfaces differ too, yet don't appear in the list below.
        now.surfaces = Values{{"ORDR/1", "S1"}};

        const Change mix{Part::SoftKeys, "Mix.xml", now.softKeys["Mix.xml"],
                         wanted.softKeys["Mix.xml"]};
        QCOMPARE(changes(wanted, now),
                 (QList<Change>{
                     {Part::Options, "A/x", "2", "1"}, {Part::Options, "B/x", {}, "1"}, mix}));
        QCOMPARE(changes(wanted, now, {Part::SoftKeys}), QList<Change>{mix});
        // Against empty settings everything wanted is a change: three options, two soft key files
        // and one knob map.
        QCOMPARE(changes(wanted, {}).size(), 6);
    }

    void loadsAndTakesItBack()
    {
        TestStudio studio;
        SafeWriter writer(studio.mac);
        installEuControl(studio);
        const Paths paths = Paths::standard(studio.places);
        const auto before = filesOf(studio, paths);
        EuControlSettings wanted = *read(studio.files, paths);
        wanted.options["General/MeterBallistics"] = "VU";
        wanted.options["AppAssignments/ProTools"] = "1";
        wanted.softKeys["Pro Tools.xml"].replace("Nudge", "Shift");
        wanted.knobMaps["New.xml"] = "<KnobMap></KnobMap>";

        // Reads the files anew at each call, so the changes always start from what is on disk at
        // that moment.
        const auto load = [&] {
            return write(studio.mac, writer, changes(wanted, read(studio.files, paths)), paths,
                         "EuControl · before loading Anna");
        };
        studio.euControl.start();
        studio.runUntil([&] { return studio.euControl.isRunning(); });
        QCOMPARE(failureOf(load), "EuControl is running - quit it first.");
        QCOMPARE(filesOf(studio, paths), before);
        // A copy isn't EuControl's.
        const Paths copy{{}, {}, "/Volumes/TRAVEL/Anna/KnobMaps"};
        // EuControl is still running here, and the write must go through all the same: being
        // refused is for its own files. The two empty paths aren't needed, as the only change is a
        // knob map.
        studio.workspace.mount("TRAVEL");
        write(studio.mac, writer, {{Part::KnobMaps, "A.xml", {}, "1"}}, copy, "");
        QCOMPARE(studio.get("/Volumes/TRAVEL/Anna/KnobMaps/A.xml"), "1");

        studio.workspace.terminate(studio.euControl.pid());
        // Waits until the studio no longer sees EuControl; asking it to end is not yet enough for
        // a load to be allowed.
        studio.runUntil([&] { return !isRunning(studio.workspace); });
        const auto receipts = load();
        // One receipt per file, not per change: the two options share EuControl.cfg, then come Pro
        // Tools.xml and New.xml.
        QCOMPARE(receipts.size(), 3);
        QCOMPARE(*read(studio.files, paths), wanted);
        // New.xml wasn't there before, so putting its receipt back has to remove it for the
        // pictures to match.
        for (const auto &receipt : receipts)
            writer.putBack(receipt, "before undo");
        QCOMPARE(filesOf(studio, paths), before);
    }

    void writesAllOrNothing()
    {
        TestStudio studio;
        SafeWriter writer(studio.mac);
        installEuControl(studio);
        const Paths paths = Paths::standard(studio.places);
        const auto before = filesOf(studio, paths);
        // The third field is the text before, which changes() would fill in. It is left empty
        // here, and the last load of this test still succeeds without it.
        const Change option{Part::Options, "General/MeterBallistics", {}, "VU"},
            keys{Part::SoftKeys, "Pro Tools.xml", {}, "new"},
            map{Part::KnobMaps, "Bus Glue.xml", {}, "new"};
        const auto load = [&](const QList<Change> &changes) {
            return failureOf([&] { write(studio.mac, writer, changes, paths, ""); });
        };

        // Names that climb out of the folder, start at the root, lie in a subfolder, have no base
        // name or have the wrong ending. Each stands beside good changes, so writing one by one
        // and stopping at the bad name would leave a trace.
        for (const QString &name : {"../../../LaunchAgents/x.xml", "..", ".xml", "/tmp/x.xml",
                                    "a/b.xml", "x.plist", ""}) {
            QVERIFY(load({option, {Part::SoftKeys, name, {}, "evil"}, map}).contains(name));
            QVERIFY(!load({keys, {Part::KnobMaps, name, {}, "evil"}}).isEmpty());
        }
        QVERIFY(load({keys, {Part::Options, "A/x", {}, "</Option>"}}).contains("EuControl.cfg"));
        // Without a backup folder, it is certain that all the refusals above came before the
        // writer had begun its work.
        QVERIFY(!studio.files.exists(writer.backupFolder()));
        QCOMPARE(filesOf(studio, paths), before);

        // Each of the three files has its turn at failing, so wherever it stands in the order of
        // writing, the files replaced before it must be restored. First the replacement itself
        // fails for lack of space; then the file is written but reads back differently.
        for (const QString &last : {"Pro Tools.xml", "Bus Glue.xml", "EuControl.cfg"}) {
            studio.files.fail(Call::Replace, last, FileError::Kind::NoSpace);
            QVERIFY(load({option, keys, map}).startsWith("Nothing was changed: "));
            studio.files.damage(last);
            QVERIFY(load({option, keys, map}).contains("did not read back"));
            QCOMPARE(filesOf(studio, paths), before);
        }
        // Options are edited into an existing text and can't be loaded without one. Soft keys are
        // whole files, so they still load alone.
        studio.files.remove(paths.configuration);
        QCOMPARE(load({option, keys}),
                 "EuControl.cfg isn't there - open EuControl once, then load again.");
        QCOMPARE(load({keys}), "");
    }
};

QTEST_GUILESS_MAIN(EuControlTest)
#include "EuControlTest.moc"
