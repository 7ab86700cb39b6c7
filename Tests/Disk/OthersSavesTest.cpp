/*
 * Lets somebody else save a file in the middle of our own write and checks that their version
 * isn't lost. A Shared describes one kind of file: its bytes at the start, the bytes of the other
 * side, and our write. The data function pairs the kinds with a folder on the Mac and one on a
 * mounted volume. The test repeats the write on a fresh studio, with their save one file-system
 * call later each time, until our write ends before their turn comes. Our write may fail, but
 * their version must then still be somewhere on the disk.
 */
#include "Fixtures/S6Fixture.h"
#include "Fixtures/TestStudio.h"
#include "KestovanKit/Plugins/RigsPackage.h"
#include "KestovanKit/Preferences/PrefsWriter.h"
#include "KestovanKit/Profiles/ProfileFile.h"
#include "KestovanKit/Surfaces/EuControlWriter.h"
#include "KestovanKit/Surfaces/S6Session.h"
#include "Studio/Samples/PrefsSample.h"

#include <QDirIterator>

// One kind of file that several may write.
struct Shared {
    QString file; // below the folder
    // Functions of the studio rather than plain bytes, because the preferences sample needs the
    // studio's mac to be written.
    std::function<QByteArray(TestStudio &)> before, theirs;
    std::function<void(TestStudio &, SafeWriter &, const QString &folder)> write; // ours
    // Set where our write may merge: a merged file equals neither side's bytes, so this looks for
    // something that only their version holds.
    std::function<bool(const QByteArray &)> hasTheirs = {};                       // else: all of it
};

class OthersSavesTest : public QObject {
    Q_OBJECT

    inline static const QDateTime day{{2026, 3, 1}, {14, 5, 9}, Qt::UTC};

    // Where a person finds it: in its place, in a backup, in the Trash.
    static bool isSomewhere(const TestStudio &studio,
                            const std::function<bool(const QByteArray &)> &is)
    {
        // Hidden is needed to enter folders such as .Trash, which would otherwise be passed over.
        QDirIterator all(studio.files.real("/"), QDir::Files | QDir::Hidden,
                         QDirIterator::Subdirectories);
        while (all.hasNext()) {
            QFile file(all.next());
            // Tests the file's own name, not its folder's: a copy in .Trash counts, while a dot
            // file that a write left behind doesn't, since a person wouldn't see it.
            if (all.fileName().startsWith(u'.')) continue;
            if (file.open(QIODevice::ReadOnly) && is(file.readAll())) return true;
        }
        return false;
    }

    static Shared profile()
    {
        // The two sides change different fields, so a merge can keep both. The write is given the
        // common start as well, to tell what ours changed.
        const Profile before{.name = "Anna", .created = day, .updated = day};
        Profile ours = before, theirs = before;
        ours.mapVersion = 7;
        theirs.proToolsVersion = "2024.6";
        return {"Anna.kestovan", [=](auto &) { return encode(before); },
                [=](auto &) { return encode(theirs); },
                [=](auto &, SafeWriter &writer, const QString &folder) {
                    ProfileFile::write(writer, folder + "/Anna.kestovan", ours, before);
                },
                [](const QByteArray &bytes) { return bytes.contains("2024.6"); }};
    }
    // Of a Mac whose disk was copied.
    static Shared rig()
    {
        // Both sides have the id "a" and so share one file, but theirs comes from another model.
        // Without a hasTheirs, their bytes must be found whole.
        const RigInventory before{.id = "a", .name = "A", .updated = day, .model = "Mac1"},
            ours{.id = "a", .name = "Ours", .updated = day, .model = "Mac1"},
            theirs{.id = "a", .name = "Theirs", .updated = day, .model = "Mac2"};
        return {"rigs/a.json", [=](auto &) { return encode(before); },
                [=](auto &) { return encode(theirs); },
                [=](TestStudio &studio, SafeWriter &, const QString &folder) {
                    RigsPackage(studio.mac, folder).write(ours, true);
                }};
    }
    static Shared rigSettings()
    {
        // Both sides change referenceRig, where "b" may give way to our "c". The key "later",
        // which our write doesn't name, has to survive.
        return {"settings.json", [](auto &) { return R"({"referenceRig":"a"})"; },
                [](auto &) { return R"({"referenceRig":"b","later":"theirs"})"; },
                [](TestStudio &studio, SafeWriter &writer, const QString &folder) {
                    RigsPackage(studio.mac, folder).setReference(writer, "c");
                },
                [](const QByteArray &bytes) { return bytes.contains("theirs"); }};
    }
    static Shared session()
    {
        // The song is captured by value, because the function is called long after the song passed
        // in here is gone.
        const auto make = [](const S6Sample::Song &song) {
            return [song](auto &) { return sessionFile(S6Sample::document(song), song.tracks); };
        };
        return {"Song.ptx", make(S6Sample::song()), make(S6Sample::otherSong()),
                [](TestStudio &studio, SafeWriter &writer, const QString &folder) {
                    // Opened within the write, so their save can also come before or during the
                    // reading. Ours is then an edit of their song, and their unedited bytes must
                    // still be found.
                    const auto session = S6Session::open(studio.mac, folder + "/Song.ptx");
                    S6::Surface surface = session.original;
                    surface.layouts[0].name = "Ours";
                    session.write(studio.mac, writer, surface);
                }};
    }
    static Shared preferences()
    {
        const auto with = [](const char *grids) {
            // Keeps a bare pointer, which holds because "00" and "01" are literals and last as
            // long as the program.
            return [grids](TestStudio &studio) {
                PrefsSample sample;
                sample.settings.insert("Display / Basics / Draw Grids in Edit Window", {grids});
                return sample.bytes(studio.mac);
            };
        };
        return {"Pro Tools Prefs", with("00"), with("01"),
                [](TestStudio &studio, SafeWriter &writer, const QString &folder) {
                    const QString path = folder + "/Pro Tools Prefs";
                    const auto schema = BlockSchema::bundled(studio.mac);
                    const MergeEngine engine(SettingsMap::bundled(studio.mac), "2024.10");
                    const PrefsFile file = PrefsFile::read(studio.files, path, schema);
                    // Starts from what the file holds and sets the mergeable checkboxes to the
                    // last of their values, so there is something to write wherever a box had
                    // another value.
                    SavedPreferences wanted = engine.capture(file).preferences;
                    for (const Setting &setting : engine.map().settings)
                        if (setting.isMergeable() && setting.control == Setting::Control::Checkbox)
                            wanted.settings[setting.label].spans = setting.values.last();
                    PrefsWriter(studio.mac, writer, engine, schema, path)
                        .write(engine.plan(wanted, file, {}), file, "before loading");
                }};
    }
    static Shared knobMap()
    {
        return {"EQ.xml", [](auto &) { return "before"; }, [](auto &) { return "theirs"; },
                [](TestStudio &studio, SafeWriter &writer, const QString &folder) {
                    // The change carries the text from the start beside the new one. With their
                    // save in between, the file no longer holds the first.
                    EuControl::write(studio.mac, writer,
                                     {{EuControl::Part::KnobMaps, "EQ.xml", "before", "ours"}},
                                     {folder + "/EuControl.cfg", folder, folder}, "before loading",
                                     {});
                }};
    }

private Q_SLOTS:
    void areMergedKeptOrBackedUp_data()
    {
        QTest::addColumn<Shared>("kind");
        QTest::addColumn<QString>("folder");
        // The first pair spells out its type, from which the braces after it take theirs. Six
        // kinds in two folders make twelve rows.
        for (const auto &[name, kind] : {std::pair("profile", profile()),
                                         {"rig", rig()},
                                         {"rigs' settings", rigSettings()},
                                         {"session", session()},
                                         {"preferences", preferences()},
                                         {"knob map", knobMap()}})
            for (const char *folder : {"/Users/anna/Shared", "/Volumes/SERVER/Shared"})
                QTest::addRow("%s in %s", name, folder) << kind << QString(folder);
    }
    // Whichever step of ours they come at.
    void areMergedKeptOrBackedUp()
    {
        QFETCH(Shared, kind);
        QFETCH(QString, folder);
        const QString path = folder + u'/' + kind.file;
        int wrote = 0;
        // If a write makes 12 calls, moments 0 to 11 put their save before or within it, and at
        // moment 12 it runs undisturbed, which ends the loop.
        for (int moment = 0;; ++moment) {
            TestStudio studio;
            SafeWriter writer(studio.mac);
            studio.put(path, kind.before(studio));
            const QByteArray theirs = kind.theirs(studio);
            int calls = 0;
            // Set after both versions are made, so that calls made for the samples don't count.
            // The count goes up before the put, so their save comes once at most.
            studio.files.onCall = [&](StudioFiles::Call, const QString &) {
                if (calls++ == moment) studio.put(path, theirs);
            };
            // A refusal is a fair answer to a file that changed underneath. It is kept for the
            // message and isn't an error by itself.
            const QString failure = failureOf([&] { kind.write(studio, writer, folder); });
            // The hook refers to calls and theirs, which are destroyed before the studio, so it
            // mustn't outlive this round.
            studio.files.onCall = {};
            wrote += failure.isEmpty();
            // Their save never came in this round, so nothing can excuse a failure.
            if (calls <= moment) {
                QCOMPARE(failure, "");
                break;
            }
            const auto all = [&](const QByteArray &bytes) { return bytes == theirs; };
            QVERIFY2(isSomewhere(studio, kind.hasTheirs ? kind.hasTheirs : all),
                     qPrintable("lost at step " + QString::number(moment) + ": " + failure));
        }
        QVERIFY(wrote > 0);
    }
};

QTEST_GUILESS_MAIN(OthersSavesTest)
#include "OthersSavesTest.moc"
