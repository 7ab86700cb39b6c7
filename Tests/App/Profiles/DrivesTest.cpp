/*
 * Checks how profiles on removable drives are listed, opened, imported, copied and compared, and
 * how the loader application beside them is kept up to date. A test builds a DrivesDesk, lays
 * files into folders, mounts or ejects volumes and queues dialog answers before the step that will
 * ask. Much of the work goes on in the background and by the desk's clock, so finish() has to run
 * before results are read. These are then taken from the files themselves, the library's list, the
 * session status and the dialogs recorded in asked.
 */
#include "KestovanApp/Model/Profiles/Drives.h"
#include "App/Profiles/LibraryDesk.h"
#include "KestovanKit/Base/AppName.h"
#include "Mac/Plist.h"

using Call = StudioFiles::Call;
using Kind = FileError::Kind;

namespace {

struct DrivesDesk : LibraryDesk {
    // Both paths lie on the volume that plugIn() mounts as TRAVEL; a test that mounts another name
    // doesn't reach them.
    const QString onDrive = "/Volumes/TRAVEL/Profiles";
    const QString loader = "/Volumes/TRAVEL/Ostrelle.app";

    // The base class is complete before this is built, so the three objects handed over exist
    // already, and they outlive drives when the desk is torn down.
    Drives drives{common, signedIn, library};

    // The loader inside the application's bundle has version 2 and the program "new". A test that
    // finds "new" on the drive has therefore found a copy of this one.
    DrivesDesk()
    {
        putLoader(studio.application.bundle() + "/Contents/Resources/Ostrelle.app", "2", "new");
        refresh();
    }
    // The program is written as Ostrelle whatever executable the property list names, so a test
    // can make a loader whose list points somewhere else.
    void putLoader(const QString &bundle, const QString &version, const QByteArray &program,
                   const QString &executable = "Ostrelle")
    {
        studio.put(bundle + "/Contents/Info.plist",
                   writePlist(Value::Dictionary{{"CFBundleVersion", version},
                                                {"CFBundleExecutable", executable}}));
        studio.put(bundle + "/Contents/MacOS/Ostrelle", program);
    }
    // Without a loader this gives an empty string rather than reading a missing file, so tests can
    // compare the result directly.
    QString loaderProgram() const
    {
        const QString program = loader + "/Contents/MacOS/Ostrelle";
        return studio.files.exists(program) ? studio.get(program) : QString();
    }
    // Everything that was begun comes to its end.
    void finish(int milliseconds = 2000)
    {
        // The clock moves in steps of 100 ms, 20 of them by default, with the work of each step
        // done before the next. One big jump would give work that sets a new timer no later step
        // to run in.
        for (int passed = 0; passed < milliseconds; passed += 100) {
            // Events are handled at least once, even when nothing is busy, because a job that is
            // over may still have its result waiting in the queue.
            do
                QCoreApplication::processEvents(QEventLoop::AllEvents, 5);
            while (studio.background.busy());
            wait(100);
        }
    }
    // What was laid on TRAVEL before an eject is there again after this, which lets tests unplug a
    // drive and plug it back in.
    void plugIn()
    {
        studio.workspace.mount("TRAVEL");
        finish();
    }
    // A copy of a listed profile with one more state behind it.
    Profile changed(const QString &file, const QString &version)
    {
        // Read from the disk and not from the library's list, so the new state follows on whatever
        // was saved last. Nothing is written until the result goes to save().
        Profile profile = onDisk(file);
        profile.proToolsVersion = version;
        return profile;
    }
    // Goes through the program's own writer, unlike put(), which lays encoded bytes straight into
    // the folder. To give two copies a common past, tests save one, clone its bytes with
    // studio.put() and then save further states.
    void save(const QString &file, const Profile &profile)
    {
        ProfileFile::write(writer, file, profile);
    }
};

} // namespace

class DrivesTest : public QObject {
    Q_OBJECT

private Q_SLOTS:
    // Ben lies at the top of the drive and Chloe in its Profiles folder, and both places become
    // locations: one on this Mac and two on the drive make 3, and after the eject it is 1 again.
    void listsADrivesProfilesWhileItIsThere()
    {
        DrivesDesk desk;
        desk.drives.startDriveWatching();
        desk.studio.workspace.mount("TRAVEL");
        desk.put("/Volumes/TRAVEL", desk.named("Ben", 2));
        desk.put(desk.onDrive, desk.named("Chloe", 1));
        // The drive leaves before finish() has handled the mounting, so a look that was begun and
        // cut short mustn't keep the next plugging in from finding the profiles.
        desk.studio.workspace.eject("TRAVEL");
        desk.finish();
        desk.plugIn();
        QCOMPARE(desk.names(), QStringList({"Ben", "Chloe"}));
        QCOMPARE(desk.messages.sessionStatus(),
                 "“TRAVEL” connected: 2 profiles listed while it's connected");
        QCOMPARE(desk.library.locations().size(), 3);
        desk.studio.workspace.eject("TRAVEL");
        desk.finish();
        QCOMPARE(desk.names(), QStringList());
        // The message holds only while the drive is connected, so it has to go with it.
        QCOMPARE(desk.messages.sessionStatus(), "");
        QCOMPARE(desk.library.locations().size(), 1);
        desk.plugIn();
        QCOMPARE(desk.names(), QStringList({"Ben", "Chloe"}));
    }

    // A marker that comes with it must find its profile, however slowly the drive wakes up.
    void aDriveThatIsLookedThroughIsWaitedFor()
    {
        DrivesDesk desk;
        desk.studio.workspace.mount("TRAVEL");
        desk.put(desk.onDrive, desk.named("Ben"));
        // File calls on paths with /TRAVEL in them hang from here until the subscription is reset.
        // It is set up before the watching starts, so that the very first look is caught.
        Subscription sleeps = desk.studio.files.stall("/TRAVEL");
        desk.drives.startDriveWatching();
        Scope scope;
        auto settled = desk.library.settled(scope);
        // Five seconds pass on the desk's clock without an answer. A library that gave up on a
        // slow drive after a shorter time would count as settled here.
        desk.wait(5000);
        QVERIFY(!settled.isReady());
        // The drive has to wake before the await below, which would otherwise wait for something
        // that can't come.
        sleeps.reset();
        desk.studio.await(std::move(settled));
        QCOMPARE(desk.names(), QStringList("Ben"));
    }

    void offersOnceToRememberAFolder()
    {
        DrivesDesk desk;
        desk.studio.workspace.mount("TRAVEL");
        const QString ben = desk.put(desk.onDrive, desk.named("Ben"));
        desk.drives.startDriveWatching();
        desk.finish();
        // While another modal dialog is open the offer is held back, and the second offer for the
        // same folder mustn't queue another.
        desk.studio.dialogs.modal = true;
        desk.drives.offerToRemember(ben);
        desk.drives.offerToRemember(ben);
        desk.finish();
        QCOMPARE(desk.studio.dialogs.asked.size(), 0);
        desk.studio.dialogs.modal = false;
        // The answer is queued before finish() lets the held question through. 0 is the index of
        // the first button.
        desk.studio.dialogs.answers = {{0}};
        desk.finish();
        QCOMPARE(desk.studio.dialogs.asked.size(), 1);
        QCOMPARE(desk.studio.dialogs.asked[0].title, "Remember the removable device “TRAVEL”?");
        QCOMPARE(desk.library.locations()[1].kind, ProfileLocation::Added);
        desk.studio.workspace.eject("TRAVEL");
        desk.finish();
        // A remembered folder isn't dropped with its drive: it is kept as unavailable and can be
        // found by the name of a profile that was in it.
        QCOMPARE(desk.library.unavailableLocation("Ben")->displayName(), "Profiles (on TRAVEL)");
    }

    // Three ways lead to an open question about the drive: the offer to remember a folder, opening
    // a file, and two differing copies. Each is tried on a fresh desk, and the eject has to
    // withdraw the question.
    void whatIsAskedAboutADriveGoesWithIt()
    {
        enum What { Remember, Open, Copies };
        for (const What what : {Remember, Open, Copies}) {
            DrivesDesk desk;
            desk.studio.workspace.mount("TRAVEL");
            // Ben's folder is one that gets listed, while Chloe lies in an Inbox folder and is
            // handed over as a file to open.
            const QString ben = desk.put(desk.onDrive, desk.named("Ben", 1)),
                          chloe = desk.put("/Volumes/TRAVEL/Inbox", desk.named("Chloe"));
            // A second Ben with another date makes two differing copies. The other two rounds go
            // without it, so that their question can't be mistaken for this one.
            if (what == Copies) desk.put(desk.rig, desk.named("Ben", 2));
            // Differing copies are asked about only once their profile is signed in; until then
            // there is just a message.
            desk.signedIn.setKey("Ben");
            // The dialogs leave their question unanswered, so it is still open when the drive
            // goes.
            desk.studio.dialogs.hesitates = true;
            desk.drives.startDriveWatching();
            desk.finish();
            if (what == Remember) desk.drives.offerToRemember(ben);
            // Declared out here because the task is still waiting for its answer when the if below
            // is over.
            QCoro::Task<> opening;
            if (what == Open) opening = desk.drives.openProfileFiles({chloe});
            desk.finish();
            QVERIFY(desk.messages.pendingQuestion());
            desk.studio.workspace.eject("TRAVEL");
            desk.finish();
            // No question and an empty one both pass.
            QCOMPARE(desk.messages.pendingQuestion().value_or(QString()), "");
            if (what != Copies) continue;
            desk.plugIn(); // it was never answered
            QVERIFY(desk.messages.pendingQuestion());
        }
    }

    // The cases build on each other: asked is never cleared, so its size after each step shows
    // whether that step brought up a new dialog.
    void opensFiles()
    {
        DrivesDesk desk;
        const QString anna = desk.put(desk.rig, desk.named("Anna", 1));
        desk.refresh();
        const QString inbox = "/Users/anna/Downloads";
        const QString ben = desk.put(inbox, desk.named("Ben", 2));
        desk.studio.put(inbox + "/Broken.kestovan", "{");
        const auto open = [&](const QString &file) {
            desk.studio.await(desk.drives.openProfileFiles({file}));
            desk.finish();
        };
        // A file with another extension is passed over without a word, so the one dialog counted
        // after both calls belongs to Broken.kestovan, whose single brace can't be parsed.
        open(inbox + "/notes.txt");
        open(inbox + "/Broken.kestovan");
        QCOMPARE(desk.studio.dialogs.asked.size(), 1);
        QCOMPARE(desk.studio.dialogs.asked[0].title,
                 "“Broken.kestovan” isn't a profile Kestovan can read");
        // The detour leads back into the rig folder. The file has to be recognised as the listed
        // Anna and selected by its plain path, without the question that a file from elsewhere
        // brings.
        open(desk.rig + "/../Profiles/Anna.kestovan");
        QCOMPARE(desk.library.selectedFile(), anna);
        QCOMPARE(desk.studio.dialogs.asked.size(), 1);

        desk.studio.dialogs.answers = {{0}};
        // This runs while the question about Ben is open. The second request has to come back
        // without a dialog of its own; the count of 2 further down would be 3 otherwise.
        desk.studio.dialogs.meanwhile = [&] { // once more: that is asked already
            desk.studio.await(desk.drives.openProfileFiles({ben}));
        };
        open(ben);
        QCOMPARE(desk.studio.dialogs.asked[1].title, "Open “Ben”?");
        QVERIFY(desk.studio.dialogs.asked[1].message.startsWith("It's in “~/Downloads”, which"));
        // Answer 0 copies the file into the rig folder and selects the copy, byte for byte the
        // same as the one in Downloads.
        QCOMPARE(desk.library.selectedFile(), desk.rig + "/Ben.kestovan");
        QCOMPARE(desk.studio.get(desk.rig + "/Ben.kestovan"), desk.studio.get(ben));
        QCOMPARE(desk.messages.sessionStatus(), "Copied 1 profile from Downloads");
        // Its name is here now: used where it lies.
        open(ben);
        // Ben's name is taken on this Mac by now, so the file in Downloads is selected where it
        // is, and the count shows that nothing was asked.
        QCOMPARE(desk.library.selectedFile(), ben);
        QCOMPARE(desk.studio.dialogs.asked.size(), 2);

        // Chloe isn't on this Mac yet, so the question comes again, and answer 1 selects the file
        // on the Desktop itself.
        const QString chloe = desk.put("/Users/anna/Desktop", desk.named("Chloe"));
        desk.studio.dialogs.answers = {{1}}; // from where it is
        open(chloe);
        QCOMPARE(desk.library.selectedFile(), chloe);
    }

    void importsSeveralAndSaysWhatItLeft()
    {
        DrivesDesk desk;
        desk.put(desk.rig, desk.named("Anna"));
        const QString inbox = "/Users/anna/Downloads";
        const QString ben = desk.put(inbox, desk.named("Ben")),
                      chloe = desk.put(inbox, desk.named("Chloe"));
        // The name is occupied by something that isn't a readable profile. The import mustn't
        // write over it, and the last check on this file looks for the same bytes.
        desk.studio.put(desk.rig + "/Chloe.kestovan", "taken");
        // Three files are picked with three outcomes: Ben is copied, Chloe is reported as not
        // copied, and notes.txt appears in neither message.
        desk.studio.dialogs.openAnswers = {{ben, chloe, inbox + "/notes.txt"}};
        desk.studio.await(desk.drives.importProfiles());
        desk.finish();
        QCOMPARE(desk.names(), QStringList({"Anna", "Ben"}));
        QCOMPARE(desk.messages.sessionStatus(), "Copied 1 profile from “~/Downloads”");
        QCOMPARE(desk.studio.dialogs.asked.last().message, "Couldn't copy: Chloe.");
        QCOMPARE(desk.studio.get(desk.rig + "/Chloe.kestovan"), "taken");

        // Anna is on this Mac with the date of day 1, so this one of day 2 is a differing copy
        // under the same name and leads to the message about two copies instead of a plain copy.
        desk.studio.dialogs.openAnswers = {{desk.put(inbox, desk.named("Anna", 2))}};
        desk.studio.await(desk.drives.importProfiles());
        desk.finish();
        QVERIFY(desk.messages.sessionStatus().startsWith("Another copy of “Anna” differs - "));
        // No finish() follows, so the status has to drop its second half as soon as the setting
        // changes.
        desk.settings.watchSessions.set(false); // nothing unlocks it then
        QCOMPARE(desk.messages.sessionStatus(), "Another copy of “Anna” differs");
    }

    // Goes through the outcomes of copying to a folder one after the other: a new copy, one that
    // is already the same, a refused folder, and a profile that arrives without the loader.
    void copiesToADriveWithTheLoaderBeside()
    {
        DrivesDesk desk;
        const QString anna = desk.put(desk.rig, desk.named("Anna"));
        desk.refresh();
        desk.studio.workspace.mount("TRAVEL");
        // The folder picked doesn't exist on the drive yet, so the copying has to make it.
        desk.studio.dialogs.openAnswers = {{desk.onDrive}};
        desk.studio.await(desk.drives.copyToOtherFolder(desk.stored("Anna")));
        desk.finish();
        QCOMPARE(desk.studio.get(desk.onDrive + "/Anna.kestovan"), desk.studio.get(anna));
        // Drive watching was never started here, so it is the copying itself that makes the
        // library list the new place.
        QVERIFY(desk.library.at(desk.onDrive + "/Anna.kestovan"));
        QCOMPARE(desk.loaderProgram(), "new");
        QCOMPARE(desk.messages.sessionStatus(),
                 "Copied “Anna” to “TRAVEL” - it's still on this Mac too");
        // Nothing changed since the first copy, and the message has to say so instead of claiming
        // another one.
        desk.studio.await(desk.drives.copy(desk.stored("Anna"), desk.onDrive));
        QCOMPARE(desk.messages.sessionStatus(),
                 "“Anna” on “TRAVEL” is already the same as this Mac's");

        // The room folder is no place to copy to: the request ends in a dialog and leaves no file
        // behind.
        desk.studio.await(desk.drives.copy(desk.stored("Anna"), desk.room));
        desk.finish();
        QCOMPARE(desk.studio.dialogs.asked.last().title, "Couldn't copy “Anna”");
        QVERIFY(!desk.studio.files.exists(desk.room + "/Anna.kestovan"));

        // A nearly full drive takes the profile alone, which helps nobody where it is carried to.
        desk.put(desk.rig, desk.named("Ben"));
        desk.refresh();
        // With the loader from the first copy still in place there would be no reason to put one,
        // and the fault set next would never be met.
        desk.studio.files.remove(desk.loader);
        // The fault fits only paths with this part in them, the loader inside the application, so
        // Ben's own file still gets through.
        desk.studio.files.fail(Call::Copy, "Resources/Ostrelle.app", Kind::NoSpace);
        desk.studio.await(desk.drives.copy(desk.stored("Ben"), desk.onDrive));
        desk.finish();
        QCOMPARE(desk.messages.sessionStatus(),
                 "Copied “Ben” to “TRAVEL” - Ostrelle couldn't be put there");
    }

    // Whatever fails, a drive that had a loader has one.
    void aLoaderIsReplacedWholeOrNotAtAll()
    {
        // A kind of file call, and the part of a path that picks out which of those calls fails.
        struct Failing {
            Call call;
            QString part;
        };
        // The faults hit the copying out of the application, the moving of the loader that is on
        // the drive, and the moving of the new one that lies ready under a hidden name. After each
        // the old program has to be at its usual path, even if it had been moved aside already.
        const QList<Failing> steps{{Call::Copy, "Resources/Ostrelle.app"},
                                   {Call::Move, "/TRAVEL/Ostrelle.app"},
                                   {Call::Move, ".Ostrelle.app.new"}};
        for (const Failing &step : steps) {
            DrivesDesk desk;
            desk.studio.workspace.mount("TRAVEL");
            desk.putLoader(desk.loader, "1", "old");
            desk.put(desk.onDrive, desk.named("Ben"));
            desk.studio.files.fail(step.call, step.part, Kind::NoSpace);
            desk.drives.startDriveWatching();
            desk.finish();
            // forgetFaults() tells whether a fault is still waiting to happen. False proves that
            // this step was really reached; without the check a mistyped path would go unnoticed.
            QVERIFY(!desk.studio.files.forgetFaults());
            QCOMPARE(desk.loaderProgram(), "old");
            // The whole list is searched, since a later message may have taken the place of this
            // one in the status.
            QVERIFY(std::ranges::any_of(desk.messages.recentMessages(), [](const auto &said) {
                return said.text.startsWith("Couldn't put Ostrelle on “Profiles”: ");
            }));
            // The fault is used up, so plugging in again has to bring what failed the first time.
            desk.studio.workspace.eject("TRAVEL");
            desk.plugIn();
            QCOMPARE(desk.loaderProgram(), "new");
        }
    }

    // Each round changes the loader on the drive and plugs it in again, and the program found
    // afterwards shows whether it was replaced.
    void refreshesOnlyALoaderThatDiffers()
    {
        DrivesDesk desk;
        desk.studio.workspace.mount("TRAVEL");
        desk.put(desk.onDrive, desk.named("Ben"));
        desk.drives.startDriveWatching();
        const auto replug = [&] {
            desk.studio.workspace.eject("TRAVEL");
            desk.plugIn();
            return desk.loaderProgram();
        };
        // Profiles on a drive are no reason to put a loader there: only one that exists is
        // refreshed.
        QCOMPARE(replug(), ""); // none was there
        // The version is the same as the application's, so the differing program alone has to be
        // enough for a replacement.
        desk.putLoader(desk.loader, "2", "changed");
        QCOMPARE(replug(), "new");
        // Its own words mustn't lead out of it.
        desk.putLoader(desk.loader, "2", "bad", "../../../Other");
        // From Contents/MacOS the three steps up lead to the top of the drive, to this very file.
        // A comparison that followed them would read "new" with the matching version 2 and leave
        // the bad loader in place.
        desk.studio.put("/Volumes/TRAVEL/Other", "new");
        QCOMPARE(replug(), "new");
        desk.studio.files.remove(desk.loader);
        // A loader under this other name counts as one that was there: Ostrelle.app takes its
        // place and the other bundle goes.
        desk.putLoader("/Volumes/TRAVEL/Kestovan Loader.app", "1", "old");
        QCOMPARE(replug(), "new");
        QVERIFY(!desk.studio.files.exists("/Volumes/TRAVEL/Kestovan Loader.app"));
    }

    void asksWhichCopyToKeep()
    {
        using How = ProfileSync::Relation;
        // ours is the file in this Mac's rig folder and theirs the one on the drive. The relation
        // says which of them got a further state after both were the same.
        struct Case {
            How relation;
            int answer;
            QString ours, theirs; // afterwards
            QString button;
        };
        // In the second case only the drive's copy moves on and the answer is button 1, Not Now,
        // so this Mac's stays at "start" and the drive's at "theirs". In the fifth both moved on
        // and button 1 keeps the drive's, so both end as "theirs".
        const QList<Case> cases{
            {How::OtherNewer, 0, "theirs", "theirs", "Update This Mac's Copy"},
            {How::OtherNewer, 1, "start", "theirs", "Not Now"},
            {How::StoredNewer, 0, "ours", "ours", "Update the Copy on “TRAVEL”"},
            {How::BothChanged, 0, "ours", "ours", "Keep This Mac's"},
            {How::BothChanged, 1, "theirs", "theirs", "Keep the Copy on “TRAVEL”"},
            {How::BothChanged, 2, "ours", "theirs", "Not Now"}};
        for (const Case &one : cases) {
            DrivesDesk desk;
            desk.studio.workspace.mount("TRAVEL");
            const QString ours = desk.rig + "/Anna.kestovan",
                          theirs = desk.onDrive + "/Anna.kestovan";
            Profile start = desk.named("Anna");
            start.proToolsVersion = "start";
            // These get other ids each time they are read.
            start.finder = FinderLayout{.windows = {{.path = "~/Music"}}};
            // With these in the profile, a comparison that counted such ids would take two equal
            // copies for changed ones.
            start.s6Layouts = {{{.name = "Drums"}}};
            desk.save(ours, start);
            // Cloned byte for byte, so both files share one past. Two separate saves wouldn't show
            // that one copy follows from the other.
            desk.studio.put(theirs, desk.studio.get(ours));
            // Each condition leaves out one relation, so BothChanged passes both and the two
            // copies part from the same start.
            if (one.relation != How::OtherNewer) desk.save(ours, desk.changed(ours, "ours"));
            if (one.relation != How::StoredNewer) desk.save(theirs, desk.changed(theirs, "theirs"));
            desk.library.addLocation(desk.onDrive, false);
            desk.finish();
            desk.drives.checkCopies();
            desk.finish();
            QCOMPARE(desk.studio.dialogs.asked.size(), 0); // locked: only told
            QVERIFY(desk.messages.sessionStatus().startsWith("Another copy of “Anna” differs - "));

            // The bytes of the file about to be replaced, read before the answer can change it:
            // this Mac's if "theirs" wins, else the drive's. Where the answer is Not Now they
            // aren't used.
            const QByteArray before = desk.studio.get(one.ours == u"theirs" ? ours : theirs);
            desk.studio.dialogs.answers = {{one.answer}};
            // Signing in is enough to bring the question up: checkCopies() isn't called again
            // before it is counted.
            desk.signedIn.setKey("anna");
            desk.finish();
            QCOMPARE(desk.studio.dialogs.asked.size(), 1);
            QCOMPARE(desk.studio.dialogs.asked[0].buttons.value(one.answer), one.button);
            QCOMPARE(desk.onDisk(ours).proToolsVersion, one.ours);
            QCOMPARE(desk.onDisk(theirs).proToolsVersion, one.theirs);
            if (one.ours == one.theirs) {
                // Where both ended the same, one file was overwritten, and the first backup listed
                // for it has to hold its earlier bytes.
                const auto kept = desk.writer.backups(one.ours == u"theirs" ? ours : theirs);
                QCOMPARE(desk.studio.get(kept.first().path), before);
            }
            desk.drives.checkCopies();
            desk.finish();
            QCOMPARE(desk.studio.dialogs.asked.size(), 1); // settled, or not now
        }
    }

    // What was changed before can be put here later.
    void tellsWhichCopyWasChangedLast()
    {
        DrivesDesk desk;
        desk.studio.workspace.mount("TRAVEL");
        // This copy is laid down first but dated 2 March, while this Mac's is laid down after it
        // and dated 1 March. Going by the order of writing would name the wrong one as newer.
        desk.put(desk.onDrive, desk.named("Anna", 2));
        desk.put(desk.rig, desk.named("Anna", 1));
        desk.library.addLocation(desk.onDrive, false);
        desk.signedIn.made("Anna");
        desk.common.showing.setSheet(ChecklistSheet{});
        desk.drives.checkCopies();
        desk.finish();
        QCOMPARE(desk.studio.dialogs.asked.size(), 0); // it would cover what somebody reads
        // Closing the sheet has to let the held question through by itself, as checkCopies() isn't
        // called again.
        desk.common.showing.setSheet({});
        desk.finish();
        // value(0) gives an empty question if none was asked, so the check fails instead of
        // reading past the end of the list.
        QVERIFY(desk.studio.dialogs.asked.value(0).message.contains(
            " The copy on “TRAVEL” is the newer one. "));
    }

    // "Keep This Mac's" keeps it, too, when the copying began on the drive.
    void copyingHereAsksAboutTheSameSides()
    {
        DrivesDesk desk;
        desk.studio.workspace.mount("TRAVEL");
        const QString ours = desk.rig + "/Anna.kestovan", theirs = desk.onDrive + "/Anna.kestovan";
        desk.save(ours, desk.named("Anna"));
        desk.studio.put(theirs, desk.studio.get(ours));
        desk.save(ours, desk.changed(ours, "ours"));
        desk.save(theirs, desk.changed(theirs, "theirs"));
        desk.put(desk.onDrive, desk.named("Ben"));
        desk.library.addLocation(desk.onDrive, false);
        desk.finish();
        desk.signedIn.setKey("Anna");
        desk.finish(); // the question by itself: not now
        desk.studio.dialogs.answers = {{0}};
        // The copying runs from the drive to this Mac, yet button 0 still means this Mac's copy.
        // The file that was to be the source is the one overwritten, and it ends as "ours".
        desk.studio.await(desk.drives.copy(*desk.library.at(theirs), desk.rig));
        QCOMPARE(desk.studio.dialogs.asked.last().buttons.first(), "Keep This Mac's");
        QCOMPARE(desk.onDisk(theirs).proToolsVersion, "ours");

        // Ben is only on the drive, so this is a plain copy the other way, and the message names
        // the drive as the place where he still is.
        desk.studio.await(desk.drives.copy(desk.stored("Ben"), desk.rig));
        QVERIFY(desk.messages.sessionStatus().endsWith(" - it's still on “TRAVEL” too"));
    }

    // The rig folder lies on a server, and a profile from before that is here.
    void whatLiesHereIsThisMacsCopy()
    {
        DrivesDesk desk;
        desk.studio.workspace.mount("SERVER");
        // The rig folder is now Profiles on the server, so desk.rig is no longer the rig folder
        // and has to be added as a location further down.
        desk.settings.rigFolder.set("/Volumes/SERVER");
        const QString ours = desk.rig + "/Anna.kestovan",
                      theirs = "/Volumes/SERVER/Profiles/Anna.kestovan";
        desk.save(ours, desk.named("Anna"));
        // Made from this Mac's file before that gets its next state, so both copies go back to the
        // same save. Swapping the two saves would make the server's copy follow from "ours", and
        // there would be no conflict.
        desk.save(theirs, desk.changed(ours, "theirs"));
        desk.save(ours, desk.changed(ours, "ours"));
        desk.library.addLocation(desk.rig, true);
        desk.finish();
        desk.studio.dialogs.answers = {{0}};
        desk.signedIn.setKey("Anna");
        desk.finish();
        // The sides go by where a file lies: the one on the server is the other copy, although its
        // folder is the rig folder.
        QCOMPARE(desk.studio.dialogs.asked.last().buttons,
                 QStringList({"Keep This Mac's", "Keep the Copy on “SERVER”", "Not Now"}));
        QCOMPARE(desk.onDisk(theirs).proToolsVersion, "ours");
    }

    void copyingLeavesADuplicateOnTheDriveAlone()
    {
        DrivesDesk desk;
        desk.studio.workspace.mount("TRAVEL");
        const QString ours = desk.rig + "/Anna.kestovan", theirs = desk.onDrive + "/Anna.kestovan",
                      duplicate = desk.onDrive + "/Anna copy.kestovan";
        desk.save(ours, desk.named("Anna"));
        const QByteArray before = desk.studio.get(ours);
        // Both files on the drive hold the same profile in the same state, so only the file name
        // tells the one to update from the one to leave alone.
        for (const QString &file : {theirs, duplicate})
            desk.studio.put(file, before);
        desk.save(ours, desk.changed(ours, "ours"));
        desk.library.addLocation(desk.onDrive, false);
        desk.finish();
        desk.signedIn.made("Anna");
        desk.studio.dialogs.answers = {{0}};
        desk.studio.await(desk.drives.copy(desk.stored("Anna"), desk.onDrive));
        QCOMPARE(desk.onDisk(theirs).proToolsVersion, "ours");
        QCOMPARE(desk.studio.get(duplicate), before);
    }

    // Only the drive's copy moved on, so answer 0 would put it over this Mac's file. That file's
    // backup is made first, and if it fails the replacement mustn't go ahead.
    void replacesNoCopyThatCouldNotBeBackedUp()
    {
        DrivesDesk desk;
        desk.studio.workspace.mount("TRAVEL");
        const QString ours = desk.rig + "/Anna.kestovan", theirs = desk.onDrive + "/Anna.kestovan";
        desk.save(ours, desk.named("Anna"));
        desk.studio.put(theirs, desk.studio.get(ours));
        desk.save(theirs, desk.changed(theirs, "theirs"));
        const QByteArray before = desk.studio.get(ours);
        desk.library.addLocation(desk.onDrive, false);
        desk.signedIn.made("Anna");
        // Copying from this Mac's file is the step that backs it up.
        desk.studio.files.fail(Call::Copy, ours, Kind::NoSpace);
        desk.studio.dialogs.answers = {{0}};
        desk.drives.checkCopies();
        desk.finish();
        // Dialog 0 was the question about the copies, so the failure is the second one.
        QCOMPARE(desk.studio.dialogs.asked.value(1).title, "Couldn't update “Anna”");
        QCOMPARE(desk.studio.get(ours), before);
    }

    void theNewestOfThreeCopiesWins()
    {
        DrivesDesk desk;
        desk.studio.workspace.mount("TRAVEL");
        const QString ours = desk.rig + "/Anna.kestovan", newest = "/Users/anna/B/Anna.kestovan",
                      older = desk.onDrive + "/Anna.kestovan";
        desk.save(ours, desk.named("Anna"));
        // The three copies form a line: the drive's adds a state to this Mac's, and the one in B
        // adds another to the drive's.
        desk.studio.put(older, desk.studio.get(ours));
        desk.save(older, desk.changed(older, "older"));
        desk.studio.put(newest, desk.studio.get(older));
        desk.save(newest, desk.changed(newest, "newest"));
        desk.library.addLocation("/Users/anna/B", false);
        desk.library.addLocation(desk.onDrive, false);
        desk.signedIn.made("Anna");
        // Two answers have to do: the first brings "newest" to this Mac, the second carries it to
        // the drive. Taking the drive's copy first would need three, since this Mac's would be
        // updated twice.
        desk.studio.dialogs.answers = {{0}, {0}};
        desk.drives.checkCopies();
        desk.finish();
        QCOMPARE(desk.studio.dialogs.asked.size(), 2);
        QCOMPARE(desk.studio.dialogs.asked[1].buttons.first(), "Update the Copy on “TRAVEL”");
        for (const QString &file : {ours, newest, older})
            QCOMPARE(desk.onDisk(file).proToolsVersion, "newest");
    }
};

// Runs without a graphical interface, but with the QCoreApplication whose events finish() handles.
QTEST_GUILESS_MAIN(DrivesTest)
#include "DrivesTest.moc"
