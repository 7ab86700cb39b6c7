/*
 * Runs the model of rigs and plug-ins against a simulated Mac, whose files, clock, dialogs and
 * drives a test steers through a RigsDesk. Answers, failures and file hooks have to be in place
 * before the call that meets them. An operation on desk.rigs is then awaited, and settle() lets
 * the background work that follows it finish before results are read. Outcomes are judged from
 * three sides: the state in rigs->now(), the files on the simulated disk, and the titles of the
 * dialogs, which asked() hands out once and then forgets.
 */
#include "App/Plugins/RigsDesk.h"
#include "KestovanApp/Model/Plugins/RigTexts.h"
#include "KestovanKit/Preferences/ProTools.h"
#include "Studio/Samples/UniversalAudioSamples.h"

#include <QSemaphore>

using Call = StudioFiles::Call;
using Move = PluginMover::Move;

using namespace std::chrono_literals;

// Holds constants only. What a test changes lives in the desk or studio it makes for itself, so no
// test leans on another's leftovers here.
class RigsTest : public QObject {
    Q_OBJECT

    const QString peak = "Northlight Peak.aaxplugin", click = "Click II.aaxplugin";
    // The log of moves lies inside the shared package, one file per rig, named by the ID that
    // RigsDesk puts into the settings. Undo depends on it, so a test makes appending to it fail.
    const QString log = "/Users/anna/Documents/Kestovan/Rigs.kestovan-rigs/moves/THIS.log";

    // Decodes the file on disk instead of asking the model, so comparing it with now().thisRig
    // proves the record was really written. It reads the ID "THIS" only, so it doesn't follow a
    // rig that has taken a new one.
    static RigInventory stored(RigsDesk &desk, const QString &in = {})
    {
        return decode<RigInventory>(desk.studio.get(desk.package(in).rigPath("THIS")));
    }
    // With asked set, the question counts as answered and the move starts at once. With false the
    // question comes first, and a test has to queue an answer or the move is cancelled.
    static void move(RigsDesk &desk, const QList<Move> &moves, bool asked = true)
    {
        desk.studio.await(desk.rigs->movePlugins(moves, asked));
        desk.settle();
    }
    // The disk tells in its own time, and the watchers wait for quiet after that.
    static void noticed(RigsDesk &desk, const std::function<bool()> &done)
    {
        // qWaitFor gives the real disk time to report, while the watchers' quiet time runs on the
        // simulated clock, so each round pushes that on by a second. A failure here ends only this
        // helper; the calling test runs on.
        QVERIFY(QTest::qWaitFor([&] {
            desk.wait(1s);
            return done();
        }));
    }

private Q_SLOTS:
    void writesThisRigAndSeesTheOthers()
    {
        RigsDesk desk;
        desk.refresh();
        const RigsState now = desk.rigs->now();
        QVERIFY(now.thisRig && !now.reading);
        QStringList names;
        for (const RigInventory &rig : now.table->rigs())
            names << rig.name;
        // This rig is sorted in among the others instead of leading the list. Later tests count on
        // that when they take last() for a rig other than "THIS".
        QCOMPARE(names, QStringList({"Edit Room", "Mix Stage", "Studio A", "Studio B"}));
        QCOMPARE(stored(desk), *now.thisRig);

        // Nothing new: neither the shared file nor what windows show is touched.
        desk.studio.clock.advance(std::chrono::hours(1));
        // Details of the file are compared, not its text, so that writing the same record again
        // could show as well.
        const auto before = desk.studio.files.info(desk.package().rigPath("THIS"));
        desk.refresh();
        QCOMPARE(desk.studio.files.info(desk.package().rigPath("THIS")), before);
        QCOMPARE(desk.rigs->now().table, now.table);

        // What is installed shows by itself.
        desk.rigs->startRigTracking();
        // Tracking must be under way before the new plug-in appears, or the first reading would
        // find it and prove nothing about watching.
        desk.settle();
        desk.studio.put(desk.active("New.aaxplugin") + "/x", "");
        noticed(desk, [&] { return stored(desk).plugins.size() > now.thisRig->plugins.size(); });
    }

    void losesNoRefreshAskedForMeanwhile()
    {
        RigsDesk desk;
        // Not settled on purpose: the rename below arrives while this refresh is still under way,
        // and the new name must reach the file all the same.
        desk.rigs->refreshRig(false);
        desk.rigs->renameRig("  Studio Z ");
        desk.settle();
        QCOMPARE(stored(desk).name, "Studio Z");
        // Names are trimmed, so "  Studio Z " became "Studio Z". Nothing is left of a single
        // space, and the name before it stays.
        desk.rigs->renameRig(" ");
        desk.settle();
        QCOMPARE(stored(desk).name, "Studio Z");
    }

    // Its disk was copied from this one's, with the settings that say which rig it is.
    void keepsCopiedMacsApart_data()
    {
        QTest::addColumn<bool>("keptByHost");
        QTest::newRow("copied since rigs know their Mac") << true;
        QTest::newRow("copied before") << false;
    }
    void keepsCopiedMacsApart()
    {
        QFETCH(bool, keptByHost);
        RigsDesk desk;
        desk.refresh();
        const QByteArray first = desk.studio.get(desk.package().rigPath("THIS"));
        // macOS keeps by-host settings for each machine separately. A copied disk therefore still
        // has the plain rigID but lacks the by-host one, and removing that one alone imitates the
        // copy.
        desk.studio.defaults.set("rigID", std::nullopt, Defaults::own, Defaults::Host::This);
        if (!keptByHost) {
            // Older settings have no mark that the ID was kept by host, so its absence alone can't
            // give a copy away. Here the machine is changed as well.
            desk.studio.defaults.set("rigIDKeptByHost", std::nullopt);
            desk.studio.system.machine = "Mac16,9";
        }
        desk.settings.setRigName("Studio C");
        desk.refresh(true);
        const QString second = desk.settings.rigID();
        QVERIFY(second != "THIS");
        // The copy has to take a new ID and leave the first rig's file alone, byte for byte. If it
        // kept "THIS", two Macs would overwrite each other's record.
        QCOMPARE(desk.studio.get(desk.package().rigPath("THIS")), first);
        QCOMPARE(desk.rigs->thisRig()->id, second);
        QCOMPARE(desk.rigs->now().table->rig(second)->name, "Studio C");
    }

    void keepsTheRecordWhenPluginsCantBeRead()
    {
        RigsDesk desk;
        desk.refresh();
        const auto before = desk.studio.get(desk.package().rigPath("THIS"));
        // A folder that can't be listed must not pass for an empty one, or the record would lose
        // every plug-in in it.
        desk.studio.files.fail(Call::List, desk.paths.plugIns, FileError::Kind::Other);
        desk.refresh(true);
        QCOMPARE(desk.studio.get(desk.package().rigPath("THIS")), before);
        QVERIFY(desk.rigs->now().status.startsWith("Couldn't read this Mac's plug-ins: "));
        // The last known rig stays on show after the failure, and reading is over, so windows
        // don't wait for a result that won't come.
        QVERIFY(desk.rigs->now().thisRig && !desk.rigs->now().reading);
    }

    void passesOverWhatItMayNotOpen()
    {
        RigsDesk desk;
        desk.studio.put(desk.active("Closed/Secret.aaxplugin/x"), "");
        desk.refresh();
        // Counted while "Closed" can still be opened, so the plug-in inside is included.
        const qsizetype count = desk.rigs->thisRig()->plugins.size();
        desk.studio.files.fail(Call::List, "/Closed", FileError::Kind::NoPermission, 9);
        desk.refresh();
        // Only what lies in the closed folder drops out. Unlike a failure of the whole plug-ins
        // folder, this still updates the record, and the status names what was left out.
        QCOMPARE(desk.rigs->thisRig()->plugins.size(), count - 1);
        QCOMPARE(desk.rigs->now().status,
                 "Left out, as this account may not open it: " + desk.active("Closed"));
    }

    void knowsRigsFromProfiles()
    {
        const auto day = [](int day) { return QDateTime({2025, 3, day}, {8, 0}, Qt::UTC); };
        const auto profile = [&](const QString &name, const QString &rig, int saved) {
            Profile profile{.name = name};
            profile.rig.emplace();
            profile.rig->id = rig;
            profile.rig->name = "Rig " + rig;
            profile.rig->saved = day(saved);
            return profile;
        };
        // Rig 10 has profiles of days 2, 4 and 4: the latest wins, and of two equal ones the
        // first, so "late". "THIS" is this rig itself. The record of "folder" is as new as its
        // profile, day 3, so it stands, while that of "old folder" is from day 2 and gives way.
        // "quiet" has a newer profile too, but one that says nothing new: its name is the same.
        const auto found = RigReading::profileRigs(
            {profile("early", "10", 2), profile("late", "10", 4), profile("as late", "10", 4),
             profile("second", "9", 1), profile("own", "THIS", 9), profile("same", "folder", 3),
             profile("newer", "old folder", 3), profile("as before", "quiet", 3),
             Profile{.name = "none"}},
            "THIS",
            {{.id = "folder", .updated = day(3)},
             {.id = "old folder", .updated = day(2)},
             {.id = "quiet", .name = "Rig quiet", .updated = day(2)}});
        QStringList lines;
        for (const auto &one : found)
            lines << one.rig.name + ": " + one.profile;
        // Rig 9 comes before Rig 10, so numbers in names are compared as numbers; as plain text
        // "10" would come first.
        QCOMPARE(lines, QStringList({"Rig 9: second", "Rig 10: late", "Rig old folder: newer"}));
    }

    void asksBeforeItMoves()
    {
        QList<Move> moves;
        // Thirteen is one more than the list shows for each direction, which brings out "… and 1
        // more". With the two going back the title counts 15.
        for (int i = 1; i <= 13; ++i)
            moves << Move{"F" + QString::number(i), true};
        moves << Move{"back", false} << Move{"listed", false};
        // Only "listed" is known to the rig, so it appears under its name "Listed". The others
        // fall back to their file names.
        const RigInventory rig{.plugins = {{.name = "Listed", .file = "listed"}}};
        const Question question = RigTexts::askMove(moves, &rig);
        QCOMPARE(question.title, "Move 15 plug-ins?");
        QCOMPARE(question.message,
                 "To Plug-Ins (Unused) - Pro Tools won't load them:\n• F1\n• F2\n• F3\n• F4\n• F5\n"
                 "• F6\n• F7\n• F8\n• F9\n• F10\n• F11\n• F12\n… and 1 more\n\n"
                 "Back to Plug-Ins:\n• back\n• Listed\n\n"
                 "Nothing is deleted, and Undo Move puts them back.");

        RigsDesk desk;
        desk.refresh();
        move(desk, {{peak, true}}, false); // nobody answers: cancelled
        QCOMPARE(desk.asked(), QStringList{"Move 1 plug-in?"});
        QVERIFY(desk.studio.files.exists(desk.active(peak)));
    }

    void movesAndTakesBack()
    {
        RigsDesk desk;
        desk.refresh();
        // A file of the same name already lies in the unused folder. It must not be overwritten,
        // so this plug-in stays where it is while the other one moves.
        desk.studio.put(desk.unused(click), "in the way");
        // One queued answer for one question, and 0 is the choice that goes ahead. The message
        // about the plug-in that wasn't moved needs none.
        desk.studio.dialogs.answers = {{0}};
        move(desk, {{peak, true}, {click, true}}, false);
        QCOMPARE(desk.asked(), QStringList({"Move 2 plug-ins?", "1 plug-in wasn't moved"}));
        RigsState now = desk.rigs->now();
        QCOMPARE(now.status, "Moved 1 plug-in");
        // Undo covers what really moved, not what was asked for: one of the two.
        QCOMPARE(now.undoWhat, "“Northlight Peak”");
        QCOMPARE(now.undoCount, 1);
        QVERIFY(std::any_of(now.thisRig->plugins.begin(), now.thisRig->plugins.end(),
                            [&](const auto &one) { return one.file == peak && one.unused; }));

        // An undo is itself a move that can be undone. The first round brings the plug-in back to
        // Plug-Ins, the second sends it out again.
        for (const bool back : {true, false}) {
            desk.studio.dialogs.answers = {{0}};
            desk.asked();
            // Started without waiting, so the next call meets an undo already in progress.
            // Together they may ask once and move once; a second undo going through would reverse
            // the first.
            const auto twice = desk.rigs->undoLastPluginMove();
            desk.studio.await(desk.rigs->undoLastPluginMove());
            desk.settle();
            QCOMPARE(desk.asked(), QStringList{"Move 1 plug-in?"});
            QCOMPARE(desk.studio.files.exists(desk.active(peak)), back);
        }
    }

    void offersNoOlderMovesForUndo()
    {
        RigsDesk desk;
        move(desk, {{peak, true}});
        QCOMPARE(desk.rigs->now().undoCount, 1);
        desk.studio.clock.advance(std::chrono::minutes(1));
        // The plug-in still moves, but the move can't be logged. Offering Undo now would take back
        // the older move of the other plug-in, which nobody means by "undo the last".
        desk.studio.files.fail(Call::Append, log, FileError::Kind::NoSpace);
        // Awaited without settling, so the count below is the one set by the move itself, before
        // any later reading of the log could correct it.
        desk.studio.await(desk.rigs->movePlugins({{click, true}}, true));
        QCOMPARE(desk.rigs->now().undoCount, 0); // the rig folder may not even answer any more
        desk.settle();
        QCOMPARE(desk.asked(), QStringList{"Undo Move can't put back 1 plug-in"});
        QCOMPARE(desk.rigs->now().undoCount, 0);
        desk.studio.clock.advance(std::chrono::minutes(1));
        // Once a move is logged again, Undo is offered again, and for that one alone.
        move(desk, {{click, false}});
        QCOMPARE(desk.rigs->now().undoCount, 1);
    }

    void takesMovesBackOnAFullDisk()
    {
        RigsDesk desk;
        move(desk, {{peak, true}});
        // The log lies in this folder, so the undo can't be written down. Putting the plug-in back
        // matters more and has to happen anyway.
        const auto full = desk.studio.files.set(StudioFiles::State::Full, desk.folder);
        desk.studio.dialogs.answers = {{0}};
        desk.studio.await(desk.rigs->undoLastPluginMove());
        QVERIFY(desk.studio.files.exists(desk.active(peak)));
    }

    void leavesPluginsAloneWhileProToolsRuns()
    {
        RigsDesk desk;
        // It starts while the question is on the screen.
        const Subscription starts = desk.studio.application.becameActive.subscribe([&] {
            // The signal may come repeatedly, but Pro Tools is to be started once.
            if (desk.studio.workspace.running(ProTools::bundleId).isEmpty())
                desk.studio.workspace.begin(ProTools::bundleId, "Pro Tools", [] { return true; });
        });
        desk.studio.dialogs.answers = {{0}};
        move(desk, {{peak, true}}, false);
        // The check for Pro Tools is made again after the answer, since minutes can pass while a
        // question is open. Agreeing to the move isn't enough.
        QCOMPARE(desk.asked(), QStringList({"Move 1 plug-in?", "Quit Pro Tools first"}));
        move(desk, {{peak, true}});
        // When it already runs at the start, the message comes first.
        QCOMPARE(desk.asked(), QStringList{"Quit Pro Tools first"});
        QVERIFY(desk.studio.files.exists(desk.active(peak)));
    }

    void choosesTheReferenceForAll()
    {
        RigsDesk desk;
        desk.refresh();
        const QString other = desk.rigs->now().table->rigs().last().id;
        desk.rigs->setReferenceRig(other);
        desk.settle();
        // The choice is kept in the shared package, not in this Mac's settings, so every rig in
        // the folder compares with the same reference.
        QCOMPARE(desk.package().settings().referenceRig, other);
        QCOMPARE(desk.rigs->now().table->comparison.reference(), other);
        desk.rigs->planMatchToReference();
        QVERIFY(!desk.rigs->now().matchPlan->isEmpty());

        desk.studio.dialogs.answers = {{0}};
        desk.studio.await(desk.rigs->removeRig(other));
        desk.settle();
        QCOMPARE(desk.asked(), QStringList{"Remove “Studio B” from the rigs?"});
        // Removing the rig takes the reference with it; otherwise the settings would point to a
        // rig that the table no longer has.
        QVERIFY(!desk.package().settings().referenceRig);
        QVERIFY(!desk.rigs->now().table->rig(other));
    }

    void changesTheRigFolder_data()
    {
        QTest::addColumn<bool>("others");
        QTest::addColumn<bool>("moves");
        QTest::addColumn<bool>("clash");
        QTest::newRow("alone") << false << false << false;
        QTest::newRow("shared with other rigs") << true << false << false;
        QTest::newRow("a removed rig can still undo there") << false << true << false;
        QTest::newRow("both folders have the file") << false << false << true;
    }
    void changesTheRigFolder()
    {
        QFETCH(bool, others);
        QFETCH(bool, moves);
        QFETCH(bool, clash);
        // Whether someone else still needs the old folder decides between copying and moving.
        // Another rig's log of moves is enough for that, even if its record is gone, because its
        // undo reads the log.
        const bool shared = others || moves;
        RigsDesk desk(others);
        const QString othersMoves = desk.package().movesPath("OTHER");
        if (moves) desk.studio.put(othersMoves, "{}\n");
        const QString to = "/Volumes/SERVER/Rigs", anna = "/Profiles/Anna.kestovan";
        desk.studio.workspace.mount("SERVER");
        desk.studio.files.makePath(to);
        desk.studio.put(desk.folder + anna, "anna");
        if (clash) desk.studio.put(to + anna, "other");
        // Gives the log one entry, so that undoCount can show afterwards that the log went to the
        // new folder too.
        move(desk, {{peak, true}});
        // Empties the list, so that the first dialog found below is the question about the folder.
        desk.asked();
        const QStringList rigsBefore = desk.studio.files.list(desk.package().rigsFolder());

        desk.studio.dialogs.openAnswers = {{to}};
        desk.studio.dialogs.answers = {{0}};
        // The text of a failure is dropped here, as the checks below judge the outcome by files,
        // settings and dialogs.
        failureOf([&] { desk.studio.await(desk.rigs->chooseRigFolder()); });
        desk.settle();
        const Question question = desk.studio.dialogs.asked.first();
        QCOMPARE(question.title,
                 QString(shared ? "Copy" : "Move") + " this rig's files to “SERVER › Rigs”?");
        QVERIFY(question.message.startsWith("1 profile and this rig's plug-in lists are in "
                                            "“~/Documents/Kestovan”. "));
        QCOMPARE(desk.settings.rigFolder.value(), to);
        // In a clash neither side is overwritten: the new folder keeps "other", and "anna" stays
        // behind in the old one.
        QCOMPARE(desk.studio.get(to + anna), clash ? "other" : "anna");
        QCOMPARE(desk.studio.files.exists(desk.folder + anna), shared || clash);
        QCOMPARE(stored(desk, to).name, "Studio A");
        QCOMPARE(desk.rigs->now().undoCount, 1); // the moves came along
        if (shared)
            QCOMPARE(desk.studio.files.list(desk.package().rigsFolder()), rigsBefore);
        else
            QVERIFY(!desk.studio.files.exists(desk.package().path()));
        QCOMPARE(desk.studio.files.exists(othersMoves), moves);
        QCOMPARE(desk.asked().contains("Some files stayed in the old folder"), clash);
    }

    // Each at the first such call for the file: "Anna" and "Ben" move, or are copied.
    void losesNothingThatOthersSaveWhileTheRigFolderChanges_data()
    {
        QTest::addColumn<Call>("call");
        QTest::addColumn<QString>("file");
        // Entries are separated by spaces. "Anna=newer" writes that text, "Anna=" with nothing
        // after it deletes the profile, and "Rig" alone writes another rig's record.
        QTest::addColumn<QString>("others"); // do that in the old folder: "Name=contents"
        QTest::addColumn<QString>("there");  // afterwards
        QTest::addColumn<QString>("stayed");
        QTest::newRow("another is added") << Call::Copy << "Ben"
                                          << "Cleo=cleo"
                                          << "Anna=anna Ben=ben Cleo=cleo"
                                          << "";
        QTest::newRow("one is saved") << Call::Copy << "Ben"
                                      << "Anna=newer"
                                      << "Anna=newer Ben=ben"
                                      << "";
        // Anna has already been copied when she is saved again, just before the old file is
        // removed. Removing it without another look would lose "newer".
        QTest::newRow("saved at the last moment") << Call::Remove << "Anna"
                                                  << "Anna=newer"
                                                  << "Anna=newer Ben=ben"
                                                  << "";
        // Here Anna goes as her copy is about to be made. In the next row the copy already exists
        // and must be taken away again, or a deleted profile would come back.
        QTest::newRow("trashed before") << Call::Copy << "Anna"
                                        << "Anna="
                                        << "Ben=ben"
                                        << "";
        QTest::newRow("trashed after") << Call::Copy << "Ben"
                                       << "Anna="
                                       << "Ben=ben"
                                       << "";
        QTest::newRow("renamed") << Call::Copy << "Ben"
                                 << "Anna= Eva=anna"
                                 << "Ben=ben Eva=anna"
                                 << "";
        // With another rig in the old folder it is shared again, so the move has to end as a copy:
        // both folders hold both profiles, and a second dialog tells what stayed.
        QTest::newRow("a removed rig comes back") << Call::Copy << "Ben"
                                                  << "Rig"
                                                  << "Anna=anna Ben=ben"
                                                  << "Anna=anna Ben=ben";
    }
    void losesNothingThatOthersSaveWhileTheRigFolderChanges()
    {
        QFETCH(Call, call);
        QFETCH(QString, file);
        QFETCH(QString, others);
        QFETCH(QString, there);
        QFETCH(QString, stayed);
        // Without other rigs the change starts out as a move, which is the case where files are
        // removed from the old folder.
        RigsDesk desk(false);
        const QString to = "/Volumes/SERVER/Rigs", rig = desk.package().rigPath("OTHER");
        desk.studio.workspace.mount("SERVER");
        desk.refresh();
        const auto pathOf = [](const QString &folder, const QString &name) {
            return folder + "/Profiles/" + name + ".kestovan";
        };
        // Puts a folder's profiles into one line in the order they are listed, such as "Anna=anna
        // Ben=ben", to be compared directly with the columns.
        const auto held = [&](const QString &folder) {
            QStringList all;
            for (const QString &name : desk.studio.files.list(folder + "/Profiles"))
                all << withoutExtension(name) + '=' + desk.studio.get(folder + "/Profiles/" + name);
            return all.join(' ');
        };
        desk.studio.put(pathOf(desk.folder, "Anna"), "anna");
        desk.studio.put(pathOf(desk.folder, "Ben"), "ben");
        const auto work = [&] {
            if (others == "Rig") return desk.studio.put(rig, "{}");
            for (const QString &one : others.split(' ')) {
                const QString path = pathOf(desk.folder, one.section('=', 0, 0));
                if (one.endsWith('='))
                    QFile::remove(desk.studio.files.real(path));
                else
                    desk.studio.put(path, one.section('=', 1).toUtf8());
            }
        };
        // Atomic because file calls can come from background threads. It is set before work()
        // starts, so work() runs once even if its own file calls lead back to the hook.
        std::atomic<bool> done = false;
        desk.studio.files.onCall = [&](Call now, const QString &path) {
            if (now == call && path.startsWith(desk.folder) && path.contains(file) &&
                !done.exchange(true))
                work();
        };
        desk.studio.dialogs.openAnswers = {{to}};
        desk.studio.dialogs.answers = {{0}};
        desk.studio.await(desk.rigs->chooseRigFolder());
        desk.settle();
        // Without this a row could pass although the call it waits for never came and nothing was
        // changed meanwhile.
        QVERIFY(done);
        // Taken off before the checks, which go through the same files.
        desk.studio.files.onCall = {};
        QCOMPARE(held(to), there);
        QCOMPARE(held(desk.folder), stayed);
        QCOMPARE(desk.studio.files.exists(rig), others == "Rig");
        // The question itself is one dialog; the second appears only if files stayed.
        QCOMPARE(desk.asked().size(), stayed.isEmpty() ? 1 : 2);
    }

    void aProfileStaysWhereNoCopyReadsBackAsWritten()
    {
        RigsDesk desk(false);
        const QString to = "/Volumes/SERVER/Rigs", anna = "/Profiles/Anna.kestovan";
        desk.studio.workspace.mount("SERVER");
        desk.studio.put(desk.folder + anna, "anna");
        std::atomic<int> copies = 0;
        desk.studio.files.onCall = [&](Call call, const QString &path) {
            // Strikes each time the original is about to be moved, when its copy already exists.
            // The limit of 50 keeps endless retries from hanging the test: the next copy would
            // stay whole and the checks below would fail.
            if (call != Call::Move || path != desk.folder + anna || ++copies > 50) return;
            QFile copy(desk.studio.files.real(to + anna));
            const QDateTime made = copy.fileTime(QFile::FileModificationTime);
            // Opening with ReadWrite keeps the contents, so one byte changes and "anna" becomes
            // "Anna" at the same size. The date is set back after the flush, as writing would
            // change it. Only reading the copy back can reveal the difference.
            QVERIFY(copy.open(QFile::ReadWrite) && copy.write("A") && copy.flush());
            copy.setFileTime(made, QFile::FileModificationTime);
        };
        desk.studio.dialogs.openAnswers = {{to}};
        desk.studio.dialogs.answers = {{0}};
        desk.studio.await(desk.rigs->chooseRigFolder());
        desk.settle();
        QVERIFY(desk.asked().contains("Some files stayed in the old folder"));
        QCOMPARE(desk.studio.get(desk.folder + anna), "anna");
        // The bad copy is removed as well, so nobody takes it for the profile.
        QVERIFY(!desk.studio.files.exists(to + anna));
    }

    // Two rigs had a profile of Anna, each of its own. Ben's two come along, one of them since an
    // earlier move that was cut short.
    void aProfileStaysBehindWhereOthersHaveOneOfItsName()
    {
        RigsDesk desk(false);
        const QString to = "/Volumes/SERVER/Rigs";
        desk.studio.workspace.mount("SERVER");
        const auto put = [&](const QString &folder, const QString &name, int day) {
            const QDateTime created({2025, 3, day}, {10, 27}, Qt::UTC);
            desk.studio.put(folder + "/Profiles/" + name + ' ' + QString::number(day) + ".kestovan",
                            encode(Profile{.name = name, .created = created}));
        };
        // "Anna 14" and "ANNA 19" are different files, but the profiles inside have the same name
        // apart from case and were created on different days. Comparing file names alone would
        // miss that.
        put(to, "Anna", 14);
        put(to, "Ben", 15);
        put(desk.folder, "ANNA", 19);
        // The same profile as the one already in the new folder, so nothing is copied twice and
        // the old file goes. Since that one is this rig's own, it doesn't keep "Ben 16" from
        // following either.
        put(desk.folder, "Ben", 15);
        put(desk.folder, "Ben", 16);
        desk.studio.dialogs.openAnswers = {{to}};
        desk.studio.dialogs.answers = {{0}};
        desk.studio.await(desk.rigs->chooseRigFolder());
        desk.settle();
        QCOMPARE(desk.studio.files.list(to + "/Profiles"),
                 QStringList({"Anna 14.kestovan", "Ben 15.kestovan", "Ben 16.kestovan"}));
        QCOMPARE(desk.studio.files.list(desk.folder + "/Profiles"),
                 QStringList("ANNA 19.kestovan"));
        QVERIFY(desk.studio.dialogs.asked.last().message.startsWith(
            "Already in the new folder, so not moved: ANNA 19.kestovan."));
    }

    void undoKnowsAMoveMadeWhileTheRigFolderChanges()
    {
        RigsDesk desk(false);
        desk.refresh();
        move(desk, {{peak, true}});
        desk.studio.clock.advance(1min);
        std::atomic<bool> reached = false;
        QSemaphore goesOn;
        desk.studio.files.onCall = [&](Call call, const QString &path) {
            // Stops the change late, when it removes something of the old package other than the
            // rigs' records. Each matching call takes a permit and only one is released below, so
            // the condition must fit a single call.
            if (call != Call::Remove || !path.contains("Rigs.kestovan-rigs") ||
                path.contains("/rigs/"))
                return;
            reached = true;
            goesOn.acquire();
        };
        desk.studio.dialogs.openAnswers = {{"/Users/anna/Studio"}};
        desk.studio.dialogs.answers = {{0}};
        const auto changing = desk.rigs->chooseRigFolder();
        // The comma lets each try push the clock on by a millisecond before looking at the flag;
        // the extra parentheses keep the macro from reading two arguments.
        QTRY_VERIFY((desk.wait(1ms), reached));
        // Kept for the end instead of checked here: a failing check would leave the test while the
        // background thread still waits for its permit.
        const bool isTold = desk.common.writing.isAnything(); // else the program could quit
        auto moving = desk.rigs->movePlugins({{click, true}}, true);
        // Real time for the move to get as far as it can while the folder change is held up.
        QTest::qWait(200);
        goesOn.release();
        desk.studio.await(std::move(moving));
        desk.settle();
        desk.studio.files.onCall = {};
        desk.wait(1ms);
        desk.settle();
        // The move made in between must be in the log that is read from now on. If it had gone to
        // the old folder's log, Undo would still name the earlier plug-in.
        QCOMPARE(desk.rigs->now().undoWhat, "“Click II”");
        QVERIFY(isTold);
    }

    void whatWasToStayStaysThoughOthersLeaveMeanwhile()
    {
        RigsDesk desk;
        const QString anna = desk.folder + "/Profiles/Anna.kestovan";
        desk.studio.put(anna, "anna");
        desk.refresh();
        // Runs while the question is open and removes the other rigs' records, so by the time of
        // the answer the folder is no longer shared.
        desk.studio.dialogs.meanwhile = [&] {
            for (const QString &name : desk.studio.files.list(desk.package().rigsFolder()))
                if (name != "THIS.json")
                    desk.studio.files.remove(desk.package().rigsFolder() + '/' + name);
        };
        desk.studio.dialogs.openAnswers = {{"/Users/anna/Studio"}};
        desk.studio.dialogs.answers = {{0}};
        desk.studio.await(desk.rigs->chooseRigFolder());
        desk.settle();
        // The user agreed to a copy. Deciding again after the answer would make it a move and take
        // the profile out of the old folder.
        QCOMPARE(desk.asked(), QStringList{"Copy this rig's files to “~/Studio”?"});
        QCOMPARE(desk.studio.get(anna), "anna");
    }

    // From the settings and from the rigs' own window.
    void twoChangesOfTheRigFolderFollowEachOther()
    {
        RigsDesk desk(false);
        desk.studio.put(desk.folder + "/Profiles/Anna.kestovan", "anna");
        desk.studio.dialogs.openAnswers = {{"/Users/anna/One"}, {"/Users/anna/Two"}};
        desk.studio.dialogs.answers = {{0}, {0}};
        // Keeps the dialogs open until decide(), so the second change is asked for before the
        // first has been answered.
        desk.studio.dialogs.hesitates = true;
        const auto first = desk.rigs->chooseRigFolder(), second = desk.rigs->chooseRigFolder();
        desk.settle();
        desk.studio.dialogs.decide();
        desk.settle();
        // Which folder wins isn't laid down. What counts is that the profile is in the one the
        // settings name.
        const QString now = *desk.settings.rigFolder.value();
        QCOMPARE(desk.studio.get(now + "/Profiles/Anna.kestovan"), "anna");
    }

    void comesBackWhenOthersRemovedItWhileItRuns()
    {
        RigsDesk desk;
        desk.refresh();
        // Goes around the model, as another rig would do it on the shared folder.
        desk.package().remove("THIS");
        desk.rigs->reloadRigs();
        desk.settle();
        // This rig stays in the table though its file is gone, and the plain refresh below writes
        // the file again without being forced.
        QVERIFY(desk.rigs->now().table->rig("THIS"));
        desk.refresh();
        QCOMPARE(stored(desk), *desk.rigs->now().thisRig);
    }

    void aReferenceThatOthersChoseOutlivesTheRigBefore()
    {
        RigsDesk desk;
        desk.refresh();
        const auto rigs = desk.rigs->now().table->rigs();
        const QString old = rigs.last().id, chosen = rigs.first().id;
        desk.rigs->setReferenceRig(old);
        desk.settle();
        // Another rig picks a new reference while the question is open. The removal may clear the
        // reference only if it still names the removed rig, so it has to read it after the answer.
        desk.studio.dialogs.meanwhile = [&] { desk.package().setReference(desk.writer, chosen); };
        desk.studio.dialogs.answers = {{0}};
        desk.studio.await(desk.rigs->removeRig(old));
        desk.settle();
        QCOMPARE(desk.package().settings().referenceRig, chosen);
    }

    void keepsTheRigFolderWhenTheNewOneCantBeWritten()
    {
        RigsDesk desk;
        desk.refresh();
        desk.studio.dialogs.openAnswers = {{"/Volumes/GONE/Rigs"}};
        desk.studio.dialogs.answers = {{0}};
        QVERIFY(!failureOf([&] { desk.studio.await(desk.rigs->chooseRigFolder()); }).isEmpty());
        QVERIFY(!desk.settings.rigFolder.value());
        // Creating the path would leave an ordinary folder under /Volumes that looks like the
        // missing drive.
        QVERIFY(!desk.studio.files.exists("/Volumes/GONE"));
    }

    void keepsTheRigFolderWhenTheNewOnesDriveGoes()
    {
        RigsDesk desk(false);
        desk.studio.workspace.mount("SERVER");
        const QString anna = desk.folder + "/Profiles/Anna.kestovan";
        desk.studio.put(anna, "anna");
        desk.studio.put(desk.folder + "/Profiles/Ben.kestovan", "ben");
        desk.studio.files.onCall = [&](Call call, const QString &path) {
            // The drive goes as Ben is copied, when Anna is already across. Her original must
            // still be there, so nothing may be removed until the new folder is complete.
            if (call == Call::Copy && path.endsWith("Ben.kestovan"))
                QFile::rename(desk.studio.files.real("/Volumes/SERVER"),
                              desk.studio.files.real("/private/gone"));
        };
        desk.studio.dialogs.openAnswers = {{"/Volumes/SERVER"}};
        desk.studio.dialogs.answers = {{0}};
        QVERIFY(failureOf([&] {
                    desk.studio.await(desk.rigs->chooseRigFolder());
                }).startsWith("“/Volumes/SERVER” is gone"));
        QVERIFY(!desk.settings.rigFolder.value());
        QCOMPARE(desk.studio.get(anna), "anna");
    }

    void survivesALostServer()
    {
        RigsDesk desk;
        desk.studio.workspace.mount("SERVER");
        // Sets the folder directly instead of choosing it, so no files come along and the table
        // shows this rig alone.
        desk.settings.rigFolder.set("/Volumes/SERVER/Rigs");
        desk.refresh();
        QCOMPARE(desk.rigs->now().table->rigs().size(), 1);
        // Made while the server is there, so that there is something to undo once it is gone.
        move(desk, {{peak, true}});
        desk.studio.workspace.eject("SERVER");
        desk.refresh(true);
        const QString away = "“/Volumes/SERVER/Rigs” isn't connected right now.";
        QCOMPARE(desk.rigs->now().status, "Couldn't write this rig's file: " + away);
        QCOMPARE(failureOf([&] { desk.studio.await(desk.rigs->undoLastPluginMove()); }), away);
        desk.studio.dialogs.answers = {{0}};
        desk.studio.await(desk.rigs->removeRig("THIS"));
        QCOMPARE(desk.studio.dialogs.asked.last().message, away);
        desk.rigs->setReferenceRig("THIS");
        desk.settle();
        QCOMPARE(desk.studio.dialogs.asked.last().title, "Couldn't set the reference rig");
        QCOMPARE(desk.studio.dialogs.asked.last().message, away);
        QVERIFY(desk.rigs->now().thisRig);
        // None of the failed attempts may create the folder on the local disk in the server's
        // place.
        QVERIFY(!desk.studio.files.exists("/Volumes/SERVER"));
        desk.studio.workspace.mount("SERVER");
        desk.refresh();
        QCOMPARE(desk.rigs->now().status, "");
        // Nothing special is needed once the server is back: the next refresh clears the status
        // and writes the record.
        QCOMPARE(stored(desk, "/Volumes/SERVER/Rigs"), *desk.rigs->now().thisRig);
    }

    void aServerThatHangsHoldsNobodyUp()
    {
        RigsDesk desk;
        desk.studio.workspace.mount("SERVER");
        desk.settings.rigFolder.set("/Volumes/SERVER/Rigs");
        desk.rigs->startRigTracking();
        desk.settle();
        QTest::qWait(100);
        const RigsPackage package = desk.package("/Volumes/SERVER/Rigs");
        // The watched folder itself disappears before the server hangs, so watching has to recover
        // from both.
        desk.studio.files.remove(package.rigsFolder());
        QTest::qWait(100); // until the disk has told
        {
            // The stall ends with this block, so everything that must work during the hang is
            // inside it.
            const Subscription hangs = desk.studio.files.stall("/Volumes/SERVER");
            // From here to the end of the test a warning counts as a failure.
            QTest::failOnWarning(QRegularExpression(".*"));
            desk.rigs->windowShown();
            desk.rigs->refreshRig(true);
            desk.wait(25s); // nobody waits longer for it
            QVERIFY(desk.rigs->now().status.endsWith("doesn't answer."));
        }
        desk.settle();
        QTest::qWait(100);
        // A record without contents shows up as a problem. That it does so without a refresh being
        // asked for proves that the folder is watched again.
        desk.studio.put(package.rigPath("OTHER"), "{}");
        QTest::qWait(100);
        desk.wait(1s);
        desk.settle();
        QCOMPARE(desk.rigs->now().problems.size(), 1);
    }

    void importsSystemProfiles()
    {
        RigsDesk desk;
        installUniversalAudio(desk.studio);
        desk.rigs->setUADEnabled(true);
        desk.settle();
        const QString file =
            UADProfile::newest(desk.studio.files, UADProfile::searchFolders(desk.studio.places))
                ->path;
        desk.studio.dialogs.openAnswers = {{file}};
        desk.studio.await(desk.rigs->chooseUADProfile());
        QVERIFY(desk.rigs->now().status.startsWith("UAD profile imported ("));
        desk.settle();
        QVERIFY(desk.rigs->now().thisRig->uad->hasProfile());

        // Once each, though the file's date has fractions of a second.
        desk.rigs->copyRigReport();
        desk.rigs->windowShown();
        desk.settle();
        // Showing the window looks for a newer profile. Importing the same one again would replace
        // this status with the one about the import.
        QCOMPARE(desk.rigs->now().status, "Report copied");
        QVERIFY(desk.studio.application.pasteboard.contains("Mix Stage"));

        const QString tape = "UAD Tape Deck.aaxplugin";
        desk.rigs->toggleUADKeep(tape);
        desk.settle();
        QVERIFY(desk.rigs->uadKept(tape));
        desk.rigs->planUADMove();
        for (const RigPlugin &plugin : *desk.rigs->now().uadPlan)
            QVERIFY(plugin.file != tape);

        // Something holds on to the record for a moment.
        desk.asked();
        // If a failed reading passed for an empty record, changing Keep would write a list without
        // the plug-in kept before. The change has to be refused instead.
        desk.studio.files.fail(StudioFiles::Call::Read, "UAD.json", FileError::Kind::Other);
        desk.rigs->toggleUADKeep("Another.aaxplugin");
        desk.settle();
        QCOMPARE(desk.asked(), QStringList{"Couldn't change Keep"});
        desk.refresh();
        QVERIFY(desk.rigs->uadKept(tape));

        // A newer one is picked up by itself.
        const QString newer = desk.studio.places.desktop() + "/UADSystemProfile.txt";
        desk.studio.put(newer, UniversalAudioSamples::systemProfile(
                                   "14 Mar 2025 9:12:05AM", {{"UAD Plate Room", "Demo expired"}}));
        QFile saved(desk.studio.files.real(newer));
        // Dated a minute after the first profile on the real disk, so it is the newest whatever
        // moment the test runs at.
        QVERIFY(saved.open(QFile::ReadWrite) &&
                saved.setFileTime(desk.studio.files.info(file)->modified.addSecs(60),
                                  QFile::FileModificationTime));
        // The new profile lists a single product, which tells it from the one imported before.
        noticed(desk, [&] { return desk.rigs->now().thisRig->uad->products.size() == 1; });
    }

    void readsWhatItKeepsOfUAD_data()
    {
        QTest::addColumn<QByteArray>("text");
        QTest::addColumn<QStringList>("keep");
        QTest::newRow("whole") << QByteArray(R"({"keep":["a"],"source":"/x"})") << QStringList{"a"};
        QTest::newRow("damaged") << QByteArray(R"({"keep":["a")") << QStringList();
        QTest::newRow("no list") << QByteArray(R"({"source":"/x"})") << QStringList();
        // The list itself is fine, but the date can't be read, and one unreadable value makes the
        // whole record count as damaged.
        QTest::newRow("no date") << QByteArray(R"({"keep":["a"],"sourceModified":"2025-01-01"})")
                                 << QStringList();
    }
    void readsWhatItKeepsOfUAD()
    {
        QFETCH(QByteArray, text);
        QFETCH(QStringList, keep);
        TestStudio studio;
        SafeWriter writer(studio.mac);
        const QString path = "/Users/anna/Library/Application Support/Kestovan/UAD.json";
        studio.put(path, text);
        UADSaved saved = UADSaved::read(studio.mac);
        QCOMPARE(saved.keep, keep);
        saved.keep << "b";
        // Applies the change to what is on disk, not to the copy above. For "whole" that gives "a"
        // and "b"; for the other rows it starts from an empty record and gives "b" alone.
        UADSaved::change(studio.mac, writer, [](UADSaved &now) { now.keep << "b"; });
        QCOMPARE(UADSaved::read(studio.mac), saved);
        // What couldn't be read isn't lost.
        const auto backups = writer.backups(path);
        // A backup is made only when the old text couldn't be used, a record without its list
        // included, and it holds that text unchanged.
        QCOMPARE(backups.size(), keep.isEmpty() ? 1 : 0);
        if (keep.isEmpty()) QCOMPARE(studio.get(backups.first().path), text);
    }
};

// Runs without a window system, but with the event loop that timers and background work need.
QTEST_GUILESS_MAIN(RigsTest)
#include "RigsTest.moc"
