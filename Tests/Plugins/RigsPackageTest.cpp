/*
 * Checks the shared folder in which each rig has its own JSON file, named after its id, beside a
 * settings file with the reference rig. Writing goes through a comparison with the file already
 * there, and reading gives both the usable rigs and a reason for the files left out. The tests run
 * in a TestStudio, whose files can be changed behind the package's back or told to fail.
 * RigsPackage::in adds the package's name to a folder, while the constructor takes the package's
 * own path.
 */
#include "KestovanKit/Plugins/RigsPackage.h"
#include "Fixtures/TestStudio.h"
#include "KestovanKit/Base/AppName.h"
#include "KestovanKit/Base/TextRules.h"
#include "KestovanKit/Plugins/PluginMover.h"
#include "Studio/Samples/RigSamples.h"

using Call = StudioFiles::Call;

class RigsPackageTest : public QObject {
    Q_OBJECT

    const QString folder = "/Volumes/Server/Rigs";

    static RigInventory rig(const QString &id, const QString &name)
    {
        return {.id = id,
                .name = name,
                .updated = QDateTime::fromSecsSinceEpoch(1741946813, Qt::UTC),
                .macOS = "14.5.0",
                .plugins = {{.key = "aax:x", .name = "X", .file = "X.aaxplugin"}}};
    }

private Q_SLOTS:
    void readsEveryRigAndTellsWhatItLeftOut()
    {
        TestStudio studio;
        RigsPackage package = RigsPackage::in(studio.mac, folder);
        // The package doesn't exist yet. That reads as no rigs, not as a failure.
        QVERIFY(package.rigs().rigs.isEmpty());
        studio.put("/Volumes/Server/readme.txt", "");
        for (const auto &[id, name] :
             {std::pair("a", "Studio 10"), {"b", "studio 2"}, {"c", "Studio 1"}})
            QVERIFY(package.write(rig(id, name)));
        const QString rigs = package.rigsFolder() + u'/';
        QCOMPARE(rigs, "/Volumes/Server/Rigs/Rigs.kestovan-rigs/rigs/");
        RigInventory newer = rig("newer", "D");
        // Format 2 is refused as newer, while the 0 of the next rig is still read.
        newer.format = 2;
        RigInventory first = rig("first", "Studio 3");
        first.format = 0;
        studio.put(rigs + "first.json", encode(first));
        studio.put(rigs + "newer.json", encode(newer));
        // The content has the id a but the file has another name, so it is taken for a copy and
        // a.json stays the one in use.
        studio.put(rigs + "a (conflict).json", studio.get(rigs + "a.json"));
        studio.put(rigs + "half.json", studio.get(rigs + "a.json").left(200));
        studio.put(rigs + "list.json", "[]");
        // None of these names counts as a rig's file, so they appear neither among the rigs nor
        // among the problems.
        for (const char *name : {"notes.txt", "A.JSON", ".hidden.json", ".json"})
            studio.put(rigs + name, "?");

        const auto found = package.rigs();
        QStringList names, problems;
        for (const auto &rig : found.rigs)
            names << rig.name;
        for (const auto &problem : found.problems)
            problems << problem.file + ": " + problem.reason;
        // Sorted as people read: case is ignored and numbers go by value, so 2 comes before 10.
        QCOMPARE(names, QStringList({"Studio 1", "studio 2", "Studio 3", "Studio 10"}));
        QCOMPARE(problems,
                 QStringList(
                     {"a (conflict).json: a copy of Studio 10's file (a sync conflict?) - not used",
                      "half.json: can't be read (damaged, still syncing or from a newer version)",
                      "list.json: can't be read (damaged, still syncing or from a newer version)",
                      "newer.json: written by a newer version of Kestovan"}));
    }

    void writesOnlyWhatChanged()
    {
        TestStudio studio;
        RigsPackage package(studio.mac, "/Users/anna/Rigs");
        RigInventory mine = rig("a", "A");
        QVERIFY(package.write(mine));
        const QByteArray first = studio.get(package.rigPath("a"));
        mine.updated = mine.updated.addDays(1);
        mine.model = "Mac99,1";
        // Only the time and the model differ, so nothing is written and the file keeps its old
        // bytes.
        QVERIFY(!package.write(mine));
        QCOMPARE(studio.get(package.rigPath("a")), first);
        // The second argument writes the file even when the plug-ins are the same.
        QVERIFY(package.write(mine, true));
        mine.macOS = "15.0.0";
        QVERIFY(package.write(mine));

        // Files that no Mac would use, though they list the same plug-ins.
        RigInventory other = mine;
        other.format = 2;
        // In turn a newer format, another rig's id and broken JSON. If write compared the plug-ins
        // alone, the first would look up to date and stay unusable.
        for (const QByteArray &unusable : {encode(other), encode(rig("b", "A")), QByteArray("{")}) {
            studio.put(package.rigPath("a"), unusable);
            QVERIFY(package.write(mine));
            QCOMPARE(package.rigs().rigs, QList{mine});
        }
    }

    // Everybody in the studio can write to this folder.
    void aLinkLeadsToNoFileOfYours()
    {
        TestStudio studio;
        const SafeWriter writer(studio.mac);
        RigsPackage package(studio.mac, "/Users/anna/Rigs");
        const QString mine = "/Users/anna/.zshrc", file = "A.aaxplugin";
        studio.put(mine, "mine");
        // The three files that get written in the package, each replaced beforehand by a symbolic
        // link to a file outside it.
        for (const QString &path :
             {package.path() + "/settings.json", package.rigPath("a"), package.movesPath("a")}) {
            // A link can't be made in a folder that doesn't exist.
            studio.files.makePath(parentFolder(path));
            QVERIFY(QFile::link(studio.files.real(mine), studio.files.real(path)));
        }
        package.write(rig("a", "A"));
        package.setReference(writer, "a");
        PluginMover mover(studio.mac);
        // Noting a move refuses the link with a failure. The rig and the settings are written all
        // the same, as the reads below show, so there the link gives way to a real file.
        QVERIFY(!failureOf([&] {
                     mover.note(mover.batch({{file, true}}), package.movesPath("a"));
                 }).isEmpty());
        // Whichever way each writer took, the file behind the links is unchanged.
        QCOMPARE(studio.get(mine), "mine");
        QCOMPARE(package.rigs().rigs, QList{rig("a", "A")});
        QCOMPARE(package.settings().referenceRig, "a");
    }

    void keepsTheOldFileWhenWritingFails()
    {
        TestStudio studio;
        RigsPackage package(studio.mac, "/Users/anna/Rigs");
        package.write(rig("a", "A"));
        // Fails at the step that puts the new file in the old one's place, so the old content must
        // still be complete.
        studio.files.fail(Call::Replace, "a.json", FileError::Kind::NoSpace);
        QVERIFY(!failureOf([&] { package.write(rig("a", "B")); }).isEmpty());
        QCOMPARE(package.rigs().rigs, QList{rig("a", "A")});
        package.remove("a");
        QVERIFY(package.rigs().rigs.isEmpty());
        // Removing a rig that isn't there is a failure, not a silent success.
        QVERIFY(!failureOf([&] { package.remove("a"); }).isEmpty());

        RigsPackage closed(studio.mac, "/Users/anna/Closed");
        // The failure is set for Closed, but the message names rigs, the folder that was to be
        // made for the file.
        studio.files.fail(Call::MakePath, "Closed", FileError::Kind::NoPermission);
        QCOMPARE(failureOf([&] { closed.write(rig("a", "A")); }),
                 "You don't have permission to use “rigs”.");
    }

    void readsTheStudiosRigs()
    {
        TestStudio studio;
        installRigs(studio);
        const auto found =
            RigsPackage::in(studio.mac, AppName(studio.mac).documentsFolder()).rigs();
        QCOMPARE(found.rigs.size(), 3);
        QVERIFY(found.problems.isEmpty());
    }

    void remembersTheReference()
    {
        TestStudio studio;
        const SafeWriter writer(studio.mac);
        RigsPackage package(studio.mac, "/Users/anna/Rigs");
        QVERIFY(!package.settings().referenceRig);
        package.setReference(writer, "a");
        QCOMPARE(package.settings().referenceRig, "a");
        package.setReference(writer, {});
        // Clearing the reference drops the key instead of writing null.
        QCOMPARE(studio.get("/Users/anna/Rigs/settings.json"), "{}");
        studio.put("/Users/anna/Rigs/settings.json", "");
        QVERIFY(!package.settings().referenceRig);
    }
};

QTEST_GUILESS_MAIN(RigsPackageTest)
#include "RigsPackageTest.moc"
