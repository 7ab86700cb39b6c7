/*
 * Runs the profile library through whole user stories and checks the outcome in the list, in the
 * returned result and on disk. A test usually puts files, calls refresh or settle so that the
 * library reads them, signs somebody in, then awaits an operation and compares. Files written
 * through the studio after a refresh play the part of another Mac or the Finder, since the library
 * hasn't heard of them yet. Saved::how tells Done, Same, Taken, Locked and Failed apart, and why
 * carries the text for the user. Hooks on file calls and dialogs put events between the steps of
 * one operation.
 */
#include "App/Profiles/LibraryDesk.h"
#include "KestovanApp/Model/Profiles/ProfileNames.h"
#include "KestovanKit/Profiles/ProfileSync.h"

#include <future>

using Call = StudioFiles::Call;
using Kind = FileError::Kind;

// Serves as the edit in many tests. It sets a fixed value, so a second run on the same profile
// changes nothing, which changesOnlyWhatIsUnlocked relies on to get Saved::Same.
static void newVersion(Profile &profile)
{
    profile.proToolsVersion = "2026.3";
}

// Qt Test runs the private slots as tests, and the slot ending in _data supplies the rows for the
// one of the same name. There are no fields: a test builds its own desk or studio, so none depends
// on what ran before it.
class LibraryTest : public QObject {
    Q_OBJECT

private Q_SLOTS:
    // At whatever step of the one the other comes, or right at the same time.
    void twoMacsMakeOneProfileOfAName()
    {
        const QString folder = "/Volumes/SERVER/Profiles";
        // Goes to ProfileFolder directly, with a SafeWriter of its own for each call. The two
        // callers thus have no library in common that could settle who was first; they meet in the
        // files alone. The differing day makes the two profiles unequal, so it is the name that
        // must decide.
        const auto add = [&](const TestStudio &studio, int day) {
            return ProfileFolder::add(studio.mac.files, SafeWriter(studio.mac), folder,
                                      ProfileDesk::named("Anna", day), studio.clock.zone(), {});
        };
        const auto made = [&](const TestStudio &studio) {
            return ProfileFolder::read(studio.files, folder, {}).profiles.size();
        };
        // Tries each file call of the first add as the moment at which the second one comes in. If
        // an undisturbed add made 7 calls, moments 0 to 6 would be tested and moment 7 would end
        // the loop.
        for (int moment = 0;; ++moment) {
            TestStudio studio;
            studio.workspace.mount("SERVER");
            std::optional<ProfileFolder::Added> other;
            // Atomic because the hook may be called from whichever thread does the file work.
            std::atomic<int> calls = 0;
            studio.files.onCall = [&](StudioFiles::Call, const QString &) {
                // The count goes up before the inner add starts, and that add's own calls come
                // through this hook as well. They find the count already past the moment, so the
                // second add doesn't start a third.
                if (calls++ == moment) other = add(studio, 2);
            };
            const auto own = add(studio, 1);
            // The hook never fired in this round, so every step has been tried. This has to come
            // before the checks, because other is still empty here.
            if (calls <= moment) break;
            QCOMPARE(made(studio), 1);
            // Exactly one of the two may claim to have made the profile: both true would mean a
            // duplicate, both false that each left it to the other.
            QCOMPARE(own.isNew, !other->isNew);
        }
        // The loop above interleaves the calls in a fixed way on nested calls. These rounds use
        // real threads instead, where the order differs from run to run, hence the repetition.
        for (int round = 0; round < 20; ++round) {
            TestStudio studio;
            studio.workspace.mount("SERVER");
            // Without launch::async the library may put the work off until get(), and the two adds
            // would simply run one after the other.
            auto other = std::async(std::launch::async, [&] { return add(studio, 2).isNew; });
            const bool own = add(studio, 1).isNew;
            // get() also waits for the other thread, so the folder is counted, and the studio
            // destroyed, after both are through.
            QCOMPARE(own, !other.get());
            QCOMPARE(made(studio), 1);
        }
    }

    void aMoveToAnotherDriveLosesNoSaveOfTheLastMoment()
    {
        // A move across drives can't be a plain rename: the profile is written at the new place
        // and then removed at the old one. Somebody may save to the old file between the two.
        LibraryDesk desk;
        desk.studio.workspace.mount("STAGE");
        const QString file = desk.put(desk.rig, desk.named("Anna"));
        desk.refresh();
        desk.signedIn.made("Anna");
        const QByteArray newer = encode(desk.named("Anna", 2));
        // Writes the newer content just as the removal of the source is asked for, the last chance
        // for another's save. The check for the rig's path leaves removals in the target folder
        // alone.
        desk.studio.files.onCall = [&](StudioFiles::Call call, const QString &path) {
            if (call == StudioFiles::Call::Remove && path.contains("Anna") &&
                path.startsWith(desk.rig))
                desk.studio.put(file, newer);
        };
        desk.studio.await(desk.library.move(desk.stored("Anna"), "/Volumes/STAGE/Mine"));
        // The hook refers to file and newer, which are destroyed before the desk, so it mustn't
        // stay behind.
        desk.studio.files.onCall = {};
        QCOMPARE(desk.studio.get(file), newer);
    }

    // At whatever step it is pulled.
    void aMoveFromADriveThatGoesKeepsTheProfile()
    {
        // Same scheme as in twoMacsMakeOneProfileOfAName: each round pulls the drive one call
        // later, until a round gets through without reaching its moment.
        for (int moment = 0;; ++moment) {
            LibraryDesk desk;
            const QString drive = "/Volumes/STAGE";
            desk.studio.workspace.mount("STAGE");
            const QString file = desk.put(drive, desk.named("Anna"));
            desk.library.addLocation(drive, false);
            desk.refresh();
            desk.signedIn.made("Anna");
            // These are the real directories behind the simulated paths. Renaming one makes the
            // whole drive vanish at once, as pulling it does.
            const QString here = desk.studio.files.real(drive),
                          away = desk.studio.files.real("/Pulled");
            std::atomic<int> calls = 0;
            desk.studio.files.onCall = [&](Call, const QString &path) {
                // Counts just the calls whose path has Anna in it, since && skips the increment
                // for others. The count passes the moment once, so the drive is pulled at most
                // once in a round.
                if (path.contains("Anna") && calls++ == moment) QDir().rename(here, away);
            };
            desk.studio.await(desk.library.move(desk.stored("Anna"), desk.rig));
            // Done while the hook is still set, so that work left over from the move can be hit by
            // the pull as well.
            desk.studio.finishWork();
            desk.studio.files.onCall = {};
            // Plugs the drive in again so that both places can be looked at. If there is nothing
            // to rename back, the drive was never pulled, the moment lay beyond the last call, and
            // the test is complete.
            if (!QDir().rename(away, here)) break;
            // Either place will do, and so will both: a move that breaks off may leave two copies
            // but not none. On failure the message gives the moment at which it happened.
            QVERIFY2(desk.studio.files.exists(file) ||
                         desk.studio.files.exists(desk.rig + "/Anna.kestovan"),
                     QByteArray::number(moment));
        }
    }

    void theProgramMakesOneProfileOfAName()
    {
        LibraryDesk desk;
        // Both are started before either is awaited, so the second can't learn of the first from a
        // finished save. They also go to different folders: a name is unique in the whole library,
        // not just within a folder.
        auto first = desk.library.add(desk.named("Anna")),
             second = desk.library.add(desk.named("Anna", 2), "/Users/anna/Elsewhere");
        QCOMPARE(desk.studio.await(std::move(first)).how, Saved::Done);
        QCOMPARE(desk.studio.await(std::move(second)).how, Saved::Taken);
    }

    void listsProfilesOfEveryPlaceNewestFirst()
    {
        LibraryDesk desk;
        const QString shared = "/Users/anna/Shared";
        desk.put(desk.rig, desk.named("Monday", 1));
        // The extension counts in capitals, too, and so does json further down.
        desk.put(shared, desk.named("Wednesday", 3), "KESTOVAN");
        desk.put(desk.room, desk.named("Room Default", 2));
        desk.put(shared, desk.named("Also Monday", 1), "json");
        desk.studio.put(shared + "/notes.json", "{}");
        // A file with a foreign extension is ignored altogether. It doesn't even show up among the
        // unreadable ones, unlike notes.json, whose extension fits but whose content is no
        // profile.
        desk.studio.put(shared + "/Booth.txt", "{}");
        desk.library.addLocation(shared, false);
        desk.settle();
        // Days 3, 2, 1, 1: newest first across all places. The two of day 1 are told apart by
        // place, the rig's coming before the shared folder's.
        QCOMPARE(desk.names(), QStringList({"Wednesday", "Room Default", "Monday", "Also Monday"}));
        // The rig comes first, then what was added, then the room's folder for this Mac.
        const auto places = desk.library.locations();
        QCOMPARE(places.size(), 3);
        QCOMPARE(places[0].displayName(), "This Rig");
        QCOMPARE(places[1].displayName(), "Shared");
        QCOMPARE(places[1].unreadable.size(), 1);
        QCOMPARE(places[1].unreadable[0].file, shared + "/notes.json");
        QCOMPARE(places[2].displayName(), "This Mac");
        QCOMPARE(desk.library.roomDefault()->profile.name, "Room Default");

        // Takes the folder off the list at once, without a refresh, and leaves the files in it
        // untouched.
        desk.library.removeLocation(shared);
        QCOMPARE(desk.names(), QStringList({"Room Default", "Monday"}));
        QVERIFY(desk.studio.files.exists(shared + "/notes.json"));
    }

    void startsWithAnEmptyFolder()
    {
        // On the local disk a refresh makes the rig's missing folder, so that a new installation
        // starts with a place that is reachable.
        LibraryDesk desk;
        desk.refresh();
        QVERIFY(desk.studio.files.exists(desk.rig));
        QVERIFY(desk.library.locations()[0].reachable);
        // On a drive, nothing is made until there is something to put there.
        desk.settings.rigFolder.set("/Volumes/SHARE/Studio");
        QCOMPARE(desk.studio.await(desk.library.add(desk.named("Anna"))).why,
                 "The folder “SHARE” can't be reached right now.");
        // A folder made here while the share is away would lie on the startup disk under the
        // share's mount point, and profiles saved to it would seem lost once the real share is
        // mounted.
        QVERIFY(!desk.studio.files.exists("/Volumes/SHARE"));
        desk.studio.workspace.mount("SHARE");
        desk.settle();
        QCOMPARE(desk.studio.await(desk.library.add(desk.named("Anna"))).how, Saved::Done);
        desk.settle();
        QCOMPARE(desk.names(), QStringList("Anna"));
    }

    void readsOnlyWhatChanged()
    {
        LibraryDesk desk;
        const QString anna = desk.put(desk.rig, desk.named("Anna"));
        const QString ben = desk.put(desk.rig, desk.named("Ben"));
        desk.refresh();
        Profile longer = desk.named("Ben");
        longer.proToolsVersion = "2026.3";
        desk.studio.put(ben, encode(longer));
        // With reads of Anna failing, she can stay in the list only if the refresh keeps what it
        // knew of an unchanged file. Ben's file did change and has to be read again, so his new
        // version must show up.
        desk.studio.files.fail(Call::Read, "Anna", Kind::NoPermission, 100);
        desk.refresh();
        QCOMPARE(desk.names(), QStringList({"Anna", "Ben"}));
        QCOMPARE(desk.stored("ben").profile.proToolsVersion, "2026.3");
    }

    void knowsTheNamesOnAnAbsentDrive()
    {
        // The names on a drive are remembered when it goes. Otherwise a profile of the same name
        // could be made meanwhile, and there would be two once the drive is back.
        LibraryDesk desk;
        desk.studio.workspace.mount("STAGE");
        desk.put("/Volumes/STAGE/Profiles", desk.named("Vocal Booth"));
        desk.library.addLocation("/Volumes/STAGE/Profiles", false);
        desk.settle();
        QCOMPARE(desk.names(), QStringList("Vocal Booth"));
        QVERIFY(!desk.library.unavailableLocation("Vocal Booth"));

        desk.studio.workspace.eject("STAGE");
        desk.refresh();
        // An absent profile isn't listed, as it can't be opened, but its name still leads to the
        // location it is in. Case doesn't matter in that lookup.
        QCOMPARE(desk.names(), QStringList());
        QCOMPARE(desk.library.unavailableLocation("vocal booth")->displayName(),
                 "Profiles (on STAGE)");
        const Saved saved = desk.studio.await(desk.library.add(desk.named("VOCAL BOOTH")));
        QCOMPARE(saved.how, Saved::Taken);
        QVERIFY(saved.why.contains("Profiles (on STAGE), which isn't connected right now"));
        QVERIFY(!desk.studio.files.exists("/Volumes/STAGE"));
    }

    void whoNeedsARigFolderThatIsAwayIsToldItsServer()
    {
        LibraryDesk desk;
        desk.studio.workspace.mount("SERVER");
        desk.settings.rigFolder.set("/Volumes/SERVER/Studio");
        desk.put("/Volumes/SERVER/Studio/Profiles", desk.named("Anna"));
        desk.refresh();
        desk.studio.workspace.eject("SERVER");
        desk.refresh();
        // In the list the folder keeps its role as its name. The message has to name the server
        // instead, because that is what the user must connect.
        QCOMPARE(desk.library.locations()[0].displayName(), "This Rig");
        QVERIFY(desk.studio.await(desk.library.add(desk.named("Anna")))
                    .why.contains(" is in Profiles (on SERVER), which isn't connected"));
    }

    void whatCantBeReadNowStillExists()
    {
        LibraryDesk desk;
        const QString anna = desk.put(desk.rig, desk.named("Anna"));
        // This one was never readable, so its name can come from the file alone: the date and time
        // at the end are dropped and Ben is left. Anna's file breaks after it was read once, the
        // other way to get here.
        desk.studio.put(desk.rig + "/Ben 2026-03-01 14.05.09.kestovan", "half");
        desk.refresh();
        desk.studio.put(anna, "half");
        desk.refresh();
        for (const char *name : {"Anna", "Ben"}) {
            // A damaged file still holds its name. If it counted as unknown, a new profile could
            // take the name while the old one might yet be recovered.
            QVERIFY(!desk.library.isUnknown(name));
            QCOMPARE(desk.studio.await(desk.library.add(desk.named(name))).how, Saved::Taken);
        }
        QVERIFY(desk.library.isUnknown("Chloe"));
        // The state lasts as long as closed is in scope. The reason given must now be the missing
        // permission and no longer the damaged content.
        const auto closed = desk.studio.files.set(StudioFiles::State::Closed, "Ben");
        desk.refresh();
        QVERIFY(desk.library.whyUnreadable("Ben")->startsWith("You don't have permission"));

        // A folder that was never seen keeps nobody from a new profile.
        desk.library.addLocation("/Volumes/SERVER/Profiles", false);
        QVERIFY(desk.library.isUnknown("Chloe"));
    }

    void anEndlessNameIsNeitherReadNorSaved()
    {
        LibraryDesk desk;
        desk.put(desk.rig, desk.named("Anna"));
        // The file's own name is short and its content valid; only the name inside is 2,000,000
        // characters long. The file is therefore reported under its title, Endless, and the long
        // name stays out of the list.
        Profile endless = desk.named(QString(2'000'000, u'a'));
        desk.studio.put(desk.rig + "/Endless.kestovan", encode(endless));
        desk.refresh();
        QCOMPARE(desk.names(), QStringList("Anna"));
        const auto unreadable = desk.library.locations()[0].unreadable;
        QCOMPARE(unreadable.size(), 1);
        QCOMPARE(unreadable[0].name, "Endless");
        QCOMPARE(unreadable[0].why, "The profile's name is longer than a file's can be.");
        // One more than the 255 bytes a file name may have. Saving is refused with the same words
        // as reading, so nothing can be saved that the library wouldn't read back.
        const Profile pasted = desk.named(QString(256, u'b'));
        QCOMPARE(desk.studio.await(desk.library.add(pasted)).why, unreadable[0].why);
    }

    void theRoomsOwnDefaultCountsBesideAnotherStudios()
    {
        LibraryDesk desk;
        const QString room = desk.put(desk.room, desk.named("Room Default", 1));
        // Day 9 against day 1: by date alone the other studio's profile would win. For the room's
        // default the place decides, so the one in the room's folder is in use.
        Profile theirs = desk.named("Room Default", 9);
        theirs.knobMaps = QStringList{"Theirs"};
        desk.put("/Users/anna/Shared", theirs);
        desk.library.addLocation("/Users/anna/Shared", false);
        desk.settle();
        QCOMPARE(desk.stored("room default").file, room);
    }

    // A safety copy that was made in the Finder.
    void aDuplicateIsInUseOnlyOnceItIsNewer_data()
    {
        // The titles of the two files vary, while the profile in both is the same. In the row
        // named renamed, the duplicate's title has nothing in common with the profile's name, so
        // the title can't be what links them.
        QTest::addColumn<QString>("name");
        QTest::addColumn<QString>("original");
        QTest::addColumn<QString>("duplicate");
        const QString dated = "Anna 2026-03-01 14.05.09", room = "Room Default";
        QTest::newRow("plain") << "Anna"
                               << "Anna"
                               << "Anna copy";
        QTest::newRow("dated") << "Anna" << dated << dated + " copy";
        QTest::newRow("renamed") << "Anna" << dated << "Old";
        QTest::newRow("the room's") << room << room << room + " copy";
    }
    void aDuplicateIsInUseOnlyOnceItIsNewer()
    {
        QFETCH(QString, name);
        QFETCH(QString, original);
        QFETCH(QString, duplicate);
        LibraryDesk desk;
        const bool isRoom = name != "Anna";
        const auto put = [&](const QString &title, const Profile &profile) {
            desk.studio.put((isRoom ? desk.room : desk.rig) + u'/' + title + ".kestovan",
                            encode(profile));
        };
        // For the room's profile the title is returned only if roomDefault() and stored() agree on
        // the file; the two lookups mustn't pick different copies.
        const auto inUse = [&] {
            desk.refresh();
            const QString file = desk.stored(name).file;
            return !isRoom || desk.library.roomDefault()->file == file ? fileTitle(file) : "";
        };
        Profile profile = desk.named(name);
        put(original, profile);
        put(duplicate, profile);
        // Both files hold equal content here, so no date can decide, and the original has to be
        // preferred over the copy.
        QCOMPARE(inUse(), original);
        // One day later than its creation, the duplicate has been worked on since, and the choice
        // turns to it.
        profile.updated = profile.created.addDays(1);
        put(duplicate, profile);
        QCOMPARE(inUse(), duplicate);
    }

    void whatIsWorkedOnIsFollowedToAnotherName()
    {
        LibraryDesk desk;
        const QString anna = desk.put(desk.rig, desk.named("Anna"));
        desk.refresh();
        desk.signedIn.made("Anna");
        const StoredProfile base = desk.stored("Anna");
        // Marks the profile as being worked on for as long as held lives.
        const Subscription held = desk.library.hold(anna);
        ProfileRef now;
        const auto following = desk.library.renamed.subscribe(
            [&](const ProfileRef &, const ProfileRef &to) { now = to; });
        // Goes past the library, which can find out about the new name only by looking at the
        // folder in the next refresh. It then has to recognise the file rather than report one
        // gone and one new.
        desk.studio.files.move(anna, desk.rig + "/Anna, old.kestovan"); // in the Finder
        desk.refresh();
        QCOMPARE(now.file, desk.rig + "/Anna, old.kestovan");
        Profile changed = base.profile;
        newVersion(changed);
        // Merges from the state read before the rename, but into the new file. The list below
        // shows that no second file came up under the old name.
        QVERIFY(desk.studio.await(desk.library.merge({now.file, base.profile}, changed)));
        QCOMPARE(desk.studio.files.list(desk.rig), QStringList("Anna, old.kestovan"));
    }

    void aFirstProfileOnAServerMayBeAnothers()
    {
        LibraryDesk desk;
        const QString server = "/Volumes/SERVER/Studio";
        desk.studio.workspace.mount("SERVER");
        desk.settings.rigFolder.set(server);
        desk.refresh(); // its folder isn't there yet
        const QString file = desk.put(server + "/Profiles", desk.named("Anna"));
        // The last refresh saw no folder at all, so the library's own list would allow the name.
        // The add must look at the server again, and it returns the file it found there, so that
        // the caller can go on with that one.
        const Saved saved = desk.studio.await(desk.library.add(desk.named("Anna")));
        QCOMPARE(saved.how, Saved::Taken);
        QCOMPARE(saved.profile.file, file);
    }

    void anEarlierNameThatIsTakenStaysWithItsOwner()
    {
        LibraryDesk desk;
        desk.put(desk.rig, desk.named("Anna"));
        desk.refresh();
        desk.signedIn.made("Anna");
        desk.signedIn.made("Zoe");
        const Saved zoe = desk.studio.await(
            desk.library.edit(desk.stored("Anna"), [](Profile &p) { p.name = "Zoe"; }));
        // The backups are asked for under the file the profile has now. The newest comes first,
        // here the state before the rename, in which the name was still Anna.
        const QString earlier = desk.writer.backups(zoe.profile.file).first().path;
        // Somebody else takes the name that the backup still carries.
        QVERIFY(desk.studio.await(desk.library.add(desk.named("Anna", 2))));
        desk.studio.dialogs.answers = {{0}};
        // Restoring must bring back the content but not the name, or there would be two Annas. If
        // the name is free, it does come back, as earlierVersionsFollowTheirProfile shows.
        desk.studio.await(desk.library.restoreProfile(zoe.profile, earlier));
        QStringList names = desk.names();
        names.sort();
        QCOMPARE(names, QStringList({"Anna", "Zoe"}));
    }

    void theOlderCopyDoesntCountWhateverTheClocksSay()
    {
        LibraryDesk desk;
        const QString other = "/Users/anna/Shared";
        const QString file = desk.put(desk.rig, desk.named("Anna"));
        desk.library.addLocation(other, false);
        desk.settle();
        desk.signedIn.made("Anna");
        QVERIFY(desk.studio.await(
            desk.library.edit(desk.stored("Anna"), [](Profile &p) { p.proToolsVersion = "1"; })));
        desk.studio.files.makePath(other);
        // The copy is taken after the first edit, so it has version 1 and that edit's time.
        desk.studio.files.copy(file, other + "/Anna.kestovan");
        // An hour back, so the next edit gets an earlier time than the copy carries. A comparison
        // by time alone would pick the copy with version 1 over the file with version 2.
        desk.studio.clock.setNow(desk.studio.clock.now().addSecs(-3600));
        QVERIFY(desk.studio.await(desk.library.edit(*desk.library.at(file),
                                                    [](Profile &p) { p.proToolsVersion = "2"; })));
        desk.refresh();
        QCOMPARE(desk.stored("Anna").file, file);
    }

    // The copy has been in the restored state, too.
    void aRestoredProfileIsNewerThanItsCopies()
    {
        LibraryDesk desk;
        const QString copy = "/Users/anna/Shared/Anna.kestovan";
        const QString file = desk.put(desk.rig, desk.named("Anna"));
        desk.refresh();
        desk.signedIn.made("Anna");
        // Two saves, 60 seconds apart. The second leaves the state with good as the newest backup,
        // which is what gets restored below.
        for (const QString &version : {"good", "bad"}) {
            QVERIFY(desk.studio.await(desk.library.edit(
                desk.stored("Anna"), [&](Profile &p) { p.proToolsVersion = version; })));
            desk.studio.clock.setNow(desk.studio.clock.now().addSecs(60));
        }
        // The copy holds bad. After the restore the file holds good, a state the copy has already
        // left behind, so it could be mistaken for the older of the two.
        desk.studio.put(copy, desk.studio.get(file));
        desk.library.addLocation("/Users/anna/Shared", false);
        desk.studio.dialogs.answers = {{0}};
        desk.studio.await(desk.library.restoreProfile(*desk.library.at(file),
                                                      desk.writer.backups(file).first().path));
        desk.refresh();
        QCOMPARE(desk.stored("Anna").profile.proToolsVersion, "good");
        // A restore counts as a new change on top of bad, not as a step back. A sync that saw it
        // otherwise would put bad in its place again.
        QCOMPARE(ProfileSync::compare(desk.onDisk(file), desk.onDisk(copy)),
                 ProfileSync::Relation::StoredNewer);
    }

    void selectionFollowsWhatIsListed()
    {
        LibraryDesk desk;
        const QString anna = desk.put(desk.rig, desk.named("Anna", 1));
        const QString ben = desk.put(desk.rig, desk.named("Ben", 2));
        const QString chloe = desk.put(desk.rig, desk.named("Chloe", 3));
        desk.refresh();
        desk.put(desk.room, desk.named("Room Default", 9)); // newer than everybody's
        desk.refresh();
        // Nobody has chosen or signed in yet, so the newest profile is selected. The room's
        // default is left out of this, though its day 9 beats Chloe's 3.
        QCOMPARE(desk.library.selectedFile(), chloe);
        // Who is signed in goes before the newest, and an explicit choice goes before both.
        desk.signedIn.become("ANNA");
        QCOMPARE(desk.library.selectedFile(), anna);
        desk.library.select(ben);
        QCOMPARE(desk.library.selectedFile(), ben);

        const QByteArray bytes = desk.studio.get(ben);
        desk.studio.files.remove(ben);
        desk.refresh();
        // With the chosen file gone, the selection falls back to the person signed in. The choice
        // itself is kept, so it applies again as soon as the file returns.
        QCOMPARE(desk.library.selectedFile(), anna);
        desk.studio.put(ben, bytes);
        desk.refresh();
        QCOMPARE(desk.library.selectedFile(), ben);
        {
            // A held profile stays selected with its last known content although its file is gone.
            // Once held goes out of scope, the selection falls back without another refresh.
            const Subscription held = desk.library.hold(ben);
            desk.studio.files.remove(ben);
            desk.refresh();
            QCOMPARE(desk.library.selectedProfile()->profile.name, "Ben");
        }
        QCOMPARE(desk.library.selectedFile(), anna);
    }

    void changesOnlyWhatIsUnlocked()
    {
        LibraryDesk desk;
        desk.put(desk.rig, desk.named("Anna"));
        desk.put(desk.room, desk.named("Room Default"));
        desk.refresh();
        const auto how = [&](const QString &name, Allowed allowed = Allowed::ByLock) {
            return desk.studio.await(desk.library.edit(desk.stored(name), newVersion, allowed)).how;
        };
        QCOMPARE(how("Anna"), Saved::Locked);
        // Permission for the room's default opens nothing else: a personal profile still needs its
        // person.
        QCOMPARE(how("Anna", Allowed::RoomDefault), Saved::Locked);
        desk.signedIn.setKeySession("anna");
        QCOMPARE(how("Anna"), Saved::Done);
        // newVersion sets the value that is already there, so nothing has to be saved.
        QCOMPARE(how("Anna"), Saved::Same);
        // The unlocking by a key session depends on this setting. It is looked up at each edit, so
        // switching it off locks Anna at once.
        desk.settings.watchSessions.set(false);
        QCOMPARE(how("Anna"), Saved::Locked);
        desk.settings.watchSessions.set(true);
        desk.signedIn.become("Ben");
        QCOMPARE(how("Anna"), Saved::Locked);

        // The key alone isn't enough for the room's default. The caller must also state that it
        // means to change it, which keeps an ordinary edit from altering what everybody in the
        // room gets.
        desk.signedIn.setKey("Room Default");
        QCOMPARE(how("Room Default"), Saved::Locked);
        QCOMPARE(how("Room Default", Allowed::RoomDefault), Saved::Done);
        // The lock covers removal as well as edits, and the refusal names the key that would be
        // needed.
        const Saved refused = desk.studio.await(desk.library.trash(desk.stored("Anna")));
        QVERIFY(refused.why.contains("“kestovan: Anna”"));
        QVERIFY(desk.studio.files.exists(desk.stored("Anna").file));
    }

    void keepsWhatOthersChanged()
    {
        LibraryDesk desk;
        const QString file = desk.put(desk.rig, desk.named("Anna"));
        desk.refresh();
        desk.signedIn.made("Anna");
        Profile theirs = desk.named("Anna");
        theirs.knobMaps = QStringList{"EQ"};
        // Written after the refresh, so the edit below starts from a state without the knob maps.
        // It has to read the file again and join both changes instead of writing back its own
        // older state.
        desk.studio.put(file, encode(theirs));
        const Saved saved = desk.studio.await(desk.library.edit(desk.stored("Anna"), newVersion));
        QCOMPARE(saved.profile.profile.knobMaps, QStringList{"EQ"});
        QCOMPARE(saved.profile.profile.proToolsVersion, "2026.3");
        // The disk, the returned profile and the list must agree, or the next edit would start
        // from something that isn't there.
        QCOMPARE(desk.onDisk(file), saved.profile.profile);
        QCOMPARE(desk.stored("Anna").profile, saved.profile.profile);

        desk.studio.files.remove(file);
        // An edit of a deleted profile fails and doesn't make the file anew, since deleting it was
        // somebody's decision.
        QCOMPARE(
            desk.studio.await(desk.library.edit(saved.profile, [](Profile &p) { p.knobMaps = {}; }))
                .how,
            Saved::Failed);
        QVERIFY(!desk.studio.files.exists(file));
    }

    void newFilesReplaceNone()
    {
        LibraryDesk desk;
        // Neither a slash nor a colon goes into the file name; both become a hyphen. The two names
        // differ, yet they lead to the same title at the same second, so the second file gets a 2
        // at the end.
        const Saved first = desk.studio.await(desk.library.add(desk.named("FOH / Booth")));
        QCOMPARE(first.profile.file, desk.rig + "/FOH - Booth 2026-03-01 15.05.09.kestovan");
        const Saved second = desk.studio.await(desk.library.add(desk.named("FOH : Booth")));
        QCOMPARE(second.profile.file, desk.rig + "/FOH - Booth 2026-03-01 15.05.09 2.kestovan");
        // Differs from the first name in case alone, so here the name itself is taken, whatever
        // the file would be called.
        QCOMPARE(desk.studio.await(desk.library.add(desk.named("foh / booth"))).how, Saved::Taken);
        QCOMPARE(desk.names().size(), 2);

        // The character takes 3 bytes in UTF-8, so 200 of them make 600. The date and the
        // extension need 29 of the 255 bytes, which leaves 226, or at most 75 whole characters.
        // The title is what gets cut, not the end.
        const QString name = profileFileName(desk.named(QString(200, u'録')), QTimeZone::utc());
        QVERIFY(name.toUtf8().size() <= 255);
        QVERIFY(name.endsWith(" 2026-03-01 14.05.09.kestovan"));
    }

    void aMovedFileTakesItsReferencesAlong()
    {
        LibraryDesk desk;
        const QString file = desk.put(desk.rig, desk.named("Anna"));
        desk.refresh();
        desk.signedIn.made("Anna");
        desk.library.select(file);
        QList<std::pair<ProfileRef, ProfileRef>> told;
        const auto listening = desk.library.renamed.subscribe(
            [&](const auto &from, const auto &to) { told.append({from, to}); });

        desk.studio.workspace.mount("STAGE");
        const Saved moved =
            desk.studio.await(desk.library.move(desk.stored("Anna"), "/Volumes/STAGE/Mine"));
        QCOMPARE(moved.how, Saved::Done);
        desk.settle();
        const QString now = "/Volumes/STAGE/Mine/Anna.kestovan";
        QCOMPARE(desk.library.selectedFile(), now);
        // The settle above read the folders again. It mustn't take the move for a second rename
        // and tell the listeners twice.
        QCOMPARE(told.size(), 1);
        QCOMPARE(told[0].first.file, file);
        QCOMPARE(told[0].second.file, now);
        QVERIFY(!desk.studio.files.exists(file));
        // The target was no known location before; the move adds it, or the profile would drop out
        // of the list.
        QCOMPARE(desk.library.locations().last().kind, ProfileLocation::Added);

        // A move to the folder it is already in meets its own file and is refused, as with any
        // other file of that name.
        QCOMPARE(
            desk.studio.await(desk.library.move(desk.stored("Anna"), "/Volumes/STAGE/Mine")).why,
            "A file named Anna.kestovan is already in that folder.");
        // A personal profile can't be moved into the room's folder, even by its owner.
        QCOMPARE(desk.studio.await(desk.library.move(desk.stored("Anna"), desk.room)).how,
                 Saved::Locked);
        QVERIFY(desk.studio.files.exists(now));
    }

    void twoMacsShareAServer()
    {
        LibraryDesk desk;
        const QString server = "/Volumes/SERVER/Profiles";
        desk.studio.workspace.mount("SERVER");
        desk.put(server, desk.named("Anna"));
        // Has its own list and its own idea of the files, but shares the settings: the location
        // added through the desk's library shows up here, too.
        Library theirs(desk.common, desk.signedIn); // on the other Mac
        desk.library.addLocation(server, false);
        desk.signedIn.made("Anna");
        const auto look = [&] {
            for (Library *library : {&desk.library, &theirs})
                readAnew(desk.studio, *library);
        };
        look();
        const StoredProfile asRead = desk.stored("Anna");
        const auto useEQ = [](Profile &p) { p.knobMaps = QStringList{"EQ"}; };
        QVERIFY(desk.studio.await(theirs.edit(asRead, useEQ)));
        // Starts from the same state as the edit before it and knows nothing of the knob maps.
        // Both changes have to be in the file afterwards.
        QVERIFY(desk.studio.await(desk.library.edit(asRead, newVersion)));
        look();
        for (const Library *library : {&desk.library, &theirs}) {
            const Profile anna = library->storedProfile("Anna")->profile;
            QCOMPARE(anna.knobMaps, QStringList{"EQ"});
            QCOMPARE(anna.proToolsVersion, "2026.3");
        }

        // What the other changed just before is listed once the file lies elsewhere, too.
        QVERIFY(desk.studio.await(
            theirs.edit(*theirs.storedProfile("Anna"), [](Profile &p) { p.knobMaps = {}; })));
        QVERIFY(desk.studio.await(desk.library.move(desk.stored("Anna"), server + "/Anna")));
        look();
        // The desk's library still had the knob maps in its list when it made the move. Had it
        // written that state at the new place, the other Mac's removal would be undone.
        QCOMPARE(desk.stored("Anna").profile.knobMaps, std::nullopt);
        // It isn't brought back by whoever still knew it there.
        QCOMPARE(desk.studio.await(theirs.edit(asRead, useEQ)).how, Saved::Failed);
        QVERIFY(!desk.studio.files.exists(asRead.file));
    }

    void earlierVersionsFollowTheirProfile()
    {
        LibraryDesk desk;
        const QString file = desk.put(desk.rig, desk.named("Anna 14.05"), "json");
        // From before it was noted whose copies these are.
        const QString oldest = desk.writer.backupFolder() + "/Anna 14.05.json 2025-03-02 12.00.00";
        desk.studio.put(oldest, encode(desk.named("Anna")));
        desk.library.takeOverEarlier();
        desk.refresh();
        // An edit is allowed by name, and the profile goes through three of them here. All are
        // signed in up front so that no step is locked.
        for (const char *name : {"Anna", "Zoë", "Anna 14.05"})
            desk.signedIn.made(name);
        QVERIFY(desk.studio.await(desk.library.edit(desk.stored("Anna 14.05"), newVersion)));
        QVERIFY(desk.studio.await(
            desk.library.edit(desk.stored("Anna 14.05"), [](Profile &p) { p.name = "Zoë"; })));
        QVERIFY(desk.studio.await(desk.library.move(desk.stored("Zoë"), "/Users/anna/Shared")));
        const QString now = desk.stored("Zoë").file;
        const auto backups = desk.writer.backups(now);
        // The oldest one and three from the steps since. They come newest first, so the oldest is
        // the last.
        QCOMPARE(backups.size(), 4);
        QCOMPARE(backups.last().path, oldest);
        // Another profile of the old name doesn't get them.
        desk.put(desk.rig, desk.named("Anna 14.05"), "json");
        QCOMPARE(desk.writer.backups(file).size(), 0);

        desk.studio.dialogs.answers = {{0}};
        desk.studio.await(desk.library.restoreProfile(desk.stored("Zoë"), oldest));
        // The oldest copy is of a profile named Anna with no version, and as that name is free,
        // both come back.
        QCOMPARE(desk.stored("Anna").profile.proToolsVersion, std::nullopt);
        // One more than before: the state that the restore replaced was itself kept, so a restore
        // can be undone.
        QCOMPARE(desk.writer.backups(desk.stored("Anna").file).size(), 5);
    }

    void nothingIsRestoredWhereNoProfileIsAnyMore()
    {
        LibraryDesk desk;
        const QString file = desk.put(desk.rig, desk.named("Anna"));
        desk.refresh();
        desk.signedIn.made("Anna");
        const StoredProfile anna = desk.stored("Anna");
        QVERIFY(desk.studio.await(desk.library.edit(anna, newVersion)));
        desk.studio.dialogs.answers = {{0}};
        // Runs while the question is open. The file was there when the restore began, so it has to
        // be checked again after the answer.
        desk.studio.dialogs.meanwhile = [&] { desk.studio.files.remove(file); };
        desk.studio.await(
            desk.library.restoreProfile(anna, desk.writer.backups(file).first().path));
        QVERIFY(!desk.studio.files.exists(file));
        // The failure is told in another dialog, since the user has just agreed to the restore and
        // would think it done.
        QCOMPARE(desk.studio.dialogs.asked.last().title, "Couldn't restore “Anna”");
    }

    void namesAreTheSameHoweverTheyAreWritten()
    {
        LibraryDesk desk;
        // The same letters in two encodings: ë as one character, or as e followed by a combining
        // diaeresis. A plain comparison of the strings would call them different.
        const QString composed = "Zoë",
                      decomposed = composed.normalized(QString::NormalizationForm_D);
        const QString file = desk.put(desk.rig, desk.named(decomposed));
        desk.refresh();
        QCOMPARE(desk.stored("ZOË").file, file);
        QCOMPARE(desk.studio.await(desk.library.add(desk.named(composed))).how, Saved::Taken);
        desk.library.select(desk.rig + u'/' + composed + ".kestovan");
        // The path was given in the composed form, but the selection returns the file as it is
        // listed, so it can be compared with other listed paths.
        QCOMPARE(desk.library.selectedFile(), file);
        desk.signedIn.setKeySession(composed);
        QVERIFY(desk.studio.await(desk.library.edit(desk.stored(composed), newVersion)));
        // The same profile, though the letters differ in case.
        QVERIFY(desk.studio.await(
            desk.library.edit(desk.stored(composed), [](Profile &p) { p.name = "ZOË"; })));
        QCOMPARE(desk.names(), QStringList("ZOË"));
    }

    void aDriveThatHangsHoldsNobodyUp()
    {
        LibraryDesk desk;
        desk.put(desk.rig, desk.named("Anna"));
        desk.studio.workspace.mount("STAGE");
        desk.put("/Volumes/STAGE/Profiles", desk.named("Ben"));
        desk.library.addLocation("/Volumes/STAGE/Profiles", false);
        desk.settle();
        QCOMPARE(desk.names(), QStringList({"Anna", "Ben"}));
        {
            const Subscription hangs = desk.studio.files.stall("/Volumes/STAGE");
            // From here on any warning fails the test, not only a wrong result.
            QTest::failOnWarning(QRegularExpression(".*"));
            desk.wait(11000); // what is known of it has grown old
            desk.library.refresh();
            desk.wait(1000);
            QCOMPARE(desk.names(), QStringList("Anna"));
            QCOMPARE(desk.library.unavailableLocation("Ben")->folder, "/Volumes/STAGE/Profiles");
            desk.signedIn.made("Ben");
            // Ben isn't listed any more, so stored() can't supply him and the reference is put
            // together by hand, as an editor still open would have it.
            QCOMPARE(
                desk.studio
                    .await(desk.library.edit(
                        {"/Volumes/STAGE/Profiles/Ben.kestovan", desk.named("Ben")}, newVersion))
                    .how,
                Saved::Failed);
            // The lock is checked before the drive is needed: without Anna signed in the answer is
            // Locked, and only afterwards does the hanging drive make it Failed.
            QCOMPARE(
                desk.studio.await(desk.library.move(desk.stored("Anna"), "/Volumes/STAGE/Profiles"))
                    .how,
                Saved::Locked);
            desk.signedIn.made("Anna");
            QCOMPARE(
                desk.studio.await(desk.library.move(desk.stored("Anna"), "/Volumes/STAGE/Profiles"))
                    .how,
                Saved::Failed);
            // Now the rig's own folder lies on the hanging drive. Taking over, refreshing and
            // adding must all come back regardless.
            desk.settings.rigFolder.set("/Volumes/STAGE/Studio");
            desk.library.takeOverEarlier();
            desk.library.refresh();
            desk.wait(1000);
            QCOMPARE(desk.studio.await(desk.library.add(desk.named("Chloe"))).why,
                     "The folder “STAGE” can't be reached right now.");
            // Back to the default folder, where Anna is, before the drive is let go.
            desk.settings.rigFolder.set({});
        }
        desk.settle();
        // Keeps trying for a while, because calls that hung may come back late.
        QTRY_COMPARE(desk.names(), QStringList({"Anna", "Ben"}));
    }

    void followsWhatOthersDoInTheFolders()
    {
        LibraryDesk desk;
        desk.put(desk.rig, desk.named("Anna"));
        desk.refresh();
        int lists = 0;
        const auto counting = desk.library.changed.subscribe([&] { ++lists; });
        // Lets the event loop run for a moment of real time, so that notices about changed files
        // can arrive before the test goes on.
        const auto happens = [&] {
            for (int turn = 0; turn < 5; ++turn)
                QTest::qWait(10);
        };
        for (int i = 0; i < 10; ++i) {
            desk.put(desk.rig, desk.named("Ben " + QString::number(i)));
            happens();
            desk.wait(100);
        }
        // Ten changes, each 100 after the one before, and no new list yet: every change puts the
        // reading off again. Only the quiet of 400 below brings it, once for all ten.
        QCOMPARE(lists, 0);
        desk.wait(400);
        desk.settle();
        QCOMPARE(lists, 1);
        QCOMPARE(desk.names().size(), 11);

        // Changes a file that wasn't there at the first refresh. New files have to be watched as
        // well, not just those known at the start.
        Profile changed = desk.named("Ben 3");
        changed.proToolsVersion = "2026.3"; // in a file that came later
        desk.put(desk.rig, changed);
        happens();
        desk.wait(400);
        desk.settle();
        QCOMPARE(desk.stored("Ben 3").profile.proToolsVersion, "2026.3");
    }

    void takesOverProfilesOfEarlierVersions()
    {
        LibraryDesk desk;
        const QString old = "/Users/anna/Library/Application Support/Kestovan/Profiles";
        desk.put(desk.rig, desk.named("Booth 14.05"), "json");
        // A json and a current file of the same title: taking over must not write over the current
        // one, so the json stays where it is.
        desk.put(desk.rig, desk.named("Twin"), "json");
        desk.put(desk.rig, desk.named("Twin"));
        desk.studio.put(desk.rig + "/notes.json", "{}");
        desk.put(old, desk.named("Vocals"), "json");
        // The rig has a notes.json of its own, so this one can't be brought over and remains in
        // the old folder.
        desk.studio.put(old + "/notes.json", "another");
        desk.library.takeOverEarlier();
        desk.settle();
        // Booth has its new extension, and the dot in its title was left alone. Vocals has come
        // over from the old folder but is still a json; the second run below gives it the new
        // extension.
        QCOMPARE(desk.studio.files.list(desk.rig),
                 QStringList({"Booth 14.05.kestovan", "Twin.json", "Twin.kestovan", "Vocals.json",
                              "notes.json"}));
        QCOMPARE(desk.studio.files.list(old), QStringList("notes.json"));
        // The change of extension left a backup, filed under the new name.
        QCOMPARE(desk.writer.backups(desk.rig + "/Booth 14.05.kestovan").size(), 1);
        desk.library.takeOverEarlier();
        desk.settle();
        QVERIFY(desk.studio.files.exists(desk.rig + "/Vocals.kestovan"));
    }

    void anEarlierExtensionGoesAfterASave()
    {
        LibraryDesk desk;
        const QString file = desk.put(desk.rig, desk.named("Anna 14.05"), "json");
        desk.refresh();
        desk.signedIn.made("Anna 14.05");
        desk.library.select(file);
        QVERIFY(desk.studio.await(desk.library.edit(desk.stored("Anna 14.05"), newVersion)));
        // The save goes to a file with the current extension, and the earlier one is still there
        // right after it. It is removed a little later, so the test has to wait before checking
        // that it is gone.
        QVERIFY(desk.studio.files.exists(file));
        desk.wait(300);
        desk.studio.finishWork();
        // The selection was made by the json's path and has to move to the new file, or it would
        // point at nothing once the json is removed.
        QCOMPARE(desk.library.selectedFile(), desk.rig + "/Anna 14.05.kestovan");
        QVERIFY(!desk.studio.files.exists(file));
    }
};

// Starts the tests without a graphical interface, though still with an event loop. As the class
// with Q_OBJECT is declared in a .cpp, the moc output has to be included here, after the class.
QTEST_GUILESS_MAIN(LibraryTest)
#include "LibraryTest.moc"
