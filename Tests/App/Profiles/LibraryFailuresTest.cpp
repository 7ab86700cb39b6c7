/*
 * Makes file operations fail one call at a time to see what is left behind. An operation is
 * repeated with the fault one call later each time, until a run ends without having reached it.
 * Each run starts on a fresh FurnishedDesk, because the one before has changed files, messages and
 * dialogs. The first test compares the profile folders with those of an undisturbed run, while the
 * other two look for lost contents when the rig folder moves or earlier profiles are taken over.
 */
#include "App/AppDesk.h"
#include "KestovanApp/Features/Main/ProfileMenu.h"
#include "KestovanKit/Profiles/ProfileFile.h"

#include <QDirIterator>

using Call = StudioFiles::Call;
using Kind = FileError::Kind;

namespace {

// The kinds of call that are made to fail in turn. One that an operation doesn't use costs a
// single run, as its fault is never met.
const QList<Call> calls{Call::Read,    Call::List, Call::MakePath, Call::Create, Call::Append,
                        Call::Replace, Call::Copy, Call::Move,     Call::Remove, Call::Trash};

using Files = QMap<QString, QByteArray>;

// Anna and Ben on this Mac, another Ben and Chloe on a drive, Dora in Downloads.
struct FurnishedDesk : AppDesk {
    const QString drive = "/Volumes/STAGE/Mine", inbox = "/Users/anna/Downloads";
    QString earlier; // a state of Anna's
    QString failed;  // how the message about a failure begins

    FurnishedDesk()
    {
        // Files from different desks are compared byte by byte, so every desk has to start at the
        // same moment.
        studio.clock.setNow(QDateTime({2026, 4, 1}, {12, 0}, Qt::UTC));
        studio.workspace.mount("STAGE");
        put(rig, named("Ben"));
        Profile ben = named("Ben");
        // The only difference between the two Bens. Without it there would be nothing to ask or to
        // update when one is copied over the other.
        ben.knobMaps = QStringList{"His own"};
        put(drive, ben);
        put(drive, named("Chloe"));
        put(inbox, named("Dora"));
        Profile anna = named("Anna");
        earlier = model.writer.backupFolder() + "/Anna.json 2026-03-02 12.00.00";
        // Saved before the version is set below, so restoring this state really changes Anna's
        // file.
        studio.put(earlier, encode(anna));
        anna.proToolsVersion = "2026.3";
        // Anna has the other extension, so the operations are tried on a .json file too.
        put(rig, anna, "json");
        model.library.addLocation(drive, false);
        settle();
        // Anna Maria is the name that the rename gives to Anna.
        for (const char *name : {"Anna", "Ben", "Anna Maria"})
            model.signedIn.made(name);
    }

    StoredProfile anna() const { return *model.library.storedProfile("Anna"); }
    // Found by path, because the name Ben is on this Mac and on the drive.
    StoredProfile ben() const { return *model.library.at(rig + "/Ben.kestovan"); }
    Files profiles() const
    {
        Files found;
        for (const QString &folder : {rig, drive, room, inbox}) {
            // A folder may not exist in some runs, and listing it would be a failure of its own.
            if (!studio.files.exists(folder)) continue;
            // Hidden files count as well, so a half-written one left behind by a broken step makes
            // the comparison fail.
            for (const QString &name : studio.files.list(folder, FileOps::Hidden::Show))
                if (const QString path = folder + u'/' + name; studio.files.info(path)->isFile())
                    found.insert(path, studio.get(path)); // else it is a loader
        }
        return found;
    }
    // All that lies anywhere on this Mac, its Trash and its drives.
    QSet<QByteArray> everything() const
    {
        QSet<QByteArray> found;
        // Walks the real directory that stands behind the desk's root. Only contents are
        // collected, not paths, so a file that was moved, backed up or put in the Trash still
        // counts as there.
        for (QDirIterator all(studio.files.real("/"), QDir::Files | QDir::Hidden,
                              QDirIterator::Subdirectories);
             all.hasNext();) {
            QFile file(all.next());
            if (file.open(QIODevice::ReadOnly)) found << file.readAll();
        }
        return found;
    }
    QStringList names() const
    {
        QStringList names;
        for (const StoredProfile &profile : model.library.profiles())
            names << profile.profile.name;
        return names;
    }
    // A failure is told by an alert or by a dialog with a single button, as one with more is a
    // question. While failed is empty every title would match, so callers look at that first.
    bool toldFailure() const
    {
        const auto alert = model.messages.alert();
        return (alert && alert->title.startsWith(failed)) ||
               std::ranges::any_of(studio.dialogs.asked, [this](const Question &question) {
                   return question.title.startsWith(failed) && question.buttons.size() == 1;
               });
    }
    // Whether the program says that it is done; otherwise it has to say that it isn't.
    bool said(const QString &done, const QString &failure)
    {
        failed = failure;
        return model.messages.sessionStatus().startsWith(done);
    }
    bool chosen(const QString &menu, const QString &item)
    {
        // If no entry has these titles nothing is run and this still returns true. The undisturbed
        // run catches that, as its files don't change.
        for (const Action &action : profileMenu(model, anna().file))
            for (const Action &place : action.submenu)
                if (action.title == menu && place.title == item) place.run();
        // The chosen entry may only start the work, so it has to end before messages are looked
        // at.
        studio.finishWork();
        failed = "Couldn't move “Anna”";
        return !toldFailure();
    }
};

using Operation = std::function<bool(FurnishedDesk &)>;

// A new name may leave the file its old one.
bool isRenamedInside(const Files &now, const Files &wanted)
{
    return now.size() == wanted.size() &&
           QSet(now.begin(), now.end()) == QSet(wanted.begin(), wanted.end());
}

} // namespace

// Everything that changes profile files, with a fault at every single step it takes: afterwards all
// is as before or as wanted, the program says which, and nothing is lost.
class LibraryFailuresTest : public QObject {
    Q_OBJECT

private Q_SLOTS:
    // Each operation returns whether it was done. Those that return the library's own result leave
    // failed empty, which skips the checks on messages for them.
    void leaveTheOldStateOrTheNew_data()
    {
        QTest::addColumn<Operation>("operation");
        const auto add = [](const char *name, Operation operation) {
            QTest::newRow(name) << std::move(operation);
        };
        add("edit", [](FurnishedDesk &desk) {
            return bool(desk.studio.await(desk.model.library.edit(
                desk.anna(), [](Profile &p) { p.knobMaps = QStringList{"EQ"}; })));
        });
        add("rename", [](FurnishedDesk &desk) {
            return bool(desk.studio.await(
                desk.model.library.edit(desk.anna(), [](Profile &p) { p.name = "Anna Maria"; })));
        });
        add("new", [](FurnishedDesk &desk) {
            return bool(desk.studio.await(desk.model.library.add(desk.named("Eva"))));
        });
        add("move to a drive",
            [](FurnishedDesk &desk) { return desk.chosen("Move to", "Mine (on STAGE)"); });
        add("delete", [](FurnishedDesk &desk) {
            desk.studio.await(desk.model.current.deleteProfile(desk.anna()));
            return desk.said("“Anna” moved to the Trash", "Couldn't move “Anna” to the Trash");
        });
        add("restore", [](FurnishedDesk &desk) {
            desk.studio.dialogs.answers = {{0}};
            desk.studio.await(desk.model.library.restoreProfile(desk.anna(), desk.earlier));
            return desk.said("Restored ", "Couldn't restore “Anna”");
        });
        add("import", [](FurnishedDesk &desk) {
            desk.studio.dialogs.openAnswers = {{desk.inbox + "/Dora.kestovan"}};
            desk.studio.await(desk.model.drives.importProfiles());
            // The fault may hit the reading of Dora's file or a later step, and the two are told
            // in different words.
            const bool unread =
                desk.studio.dialogs.asked.value(0).title.contains("isn't a profile");
            return desk.said("Copied 1 ", unread ? "“Dora.kestovan”" : "Nothing copied");
        });
        add("copy to a drive", [](FurnishedDesk &desk) {
            desk.studio.await(desk.model.drives.copy(desk.anna(), desk.drive));
            return desk.said("Copied “Anna” to “STAGE”", "Couldn't copy “Anna”");
        });
        add("update this Mac's copy", [](FurnishedDesk &desk) {
            // Button 1 keeps the drive's copy, so this Mac's Ben is the one updated, although the
            // copying was asked for in the other direction.
            desk.studio.dialogs.answers = {{1}};
            desk.studio.await(desk.model.drives.copy(desk.ben(), desk.drive));
            return desk.said("Updated this Mac's “Ben”", "Couldn't ");
        });
        add("update the drive's copy", [](FurnishedDesk &desk) {
            desk.studio.dialogs.answers = {{0}};
            desk.studio.await(desk.model.drives.copy(desk.ben(), desk.drive));
            return desk.said("Updated the copy of “Ben”", "Couldn't ");
        });
    }

    void leaveTheOldStateOrTheNew()
    {
        QFETCH(Operation, operation);
        FurnishedDesk untouched;
        const Files before = untouched.profiles();
        QVERIFY(operation(untouched));
        const Files after = untouched.profiles();
        // An operation that changes nothing would pass all the checks below without proving
        // anything.
        QVERIFY(before != after);

        int faults = 0;
        for (const Call call : calls) {
            // No upper limit is needed: once step is past the last call of this kind, the fault
            // stays unused and the loop ends.
            for (int step = 0;; ++step) {
                FurnishedDesk desk;
                // Lets as many calls of this kind pass as step says and fails the next one, once
                // and on whatever path. With step 2 the third call fails.
                desk.studio.files.fail(call, {}, Kind::NoSpace, 1, step);
                const bool done = operation(desk);
                // Has to come before profiles(), whose own file calls could otherwise run into a
                // fault that is still waiting.
                if (desk.studio.files.forgetFaults()) break; // it takes no more of these
                ++faults;
                const Files now = desk.profiles();
                const QByteArray where = "call " + QByteArray::number(int(call)) + ", step " +
                                         QByteArray::number(step) +
                                         (done ? ", done" : ", not done") + ": " +
                                         desk.model.messages.sessionStatus().toUtf8();
                QVERIFY2(done ? now == after || isRenamedInside(now, after) : now == before,
                         where + ": " + now.keys().join(", ").toUtf8());
                // The two checks go together: what wasn't done has to be told as a failure, and
                // what was done mustn't be.
                QVERIFY2(done || desk.failed.isEmpty() || desk.toldFailure(), where);
                QVERIFY2(!done || desk.failed.isEmpty() || !desk.toldFailure(), where);
                // What the library lists is what lies there.
                const QStringList names = desk.names();
                // The names were taken before this, so after a failure the list must have been
                // right already and not only after reading anew.
                desk.refresh();
                desk.settle();
                QVERIFY2(done || names == desk.names(), where);
            }
        }
        QVERIFY(faults > 0);
    }

    // All of it, or what is missing by name; and no profile is gone.
    void anotherRigFolderTakesAlongWhatItCan()
    {
        const auto change = [](FurnishedDesk &desk) {
            // Anna is selected first so that the last run can check that the selection follows her
            // file into the new folder.
            desk.model.library.select(desk.anna().file);
            desk.studio.dialogs.openAnswers = {{"/Users/anna/Studio"}};
            desk.studio.dialogs.answers = {{0}};
            desk.model.run(desk.model.rigs.chooseRigFolder(), "Rig folder");
            desk.studio.runUntil([&] { return !desk.studio.background.busy(); });
        };
        for (const Call call : calls) {
            for (int step = 0;; ++step) {
                FurnishedDesk desk;
                // Taken before the fault is set, so that these file calls don't use it up.
                const QSet<QByteArray> before = [&] {
                    const Files files = desk.profiles();
                    return QSet(files.begin(), files.end());
                }();
                // Only paths in this home folder count, so calls on the drive alone are neither
                // failed nor counted as steps.
                desk.studio.files.fail(call, "/Users/anna/", Kind::NoSpace, 1, step);
                change(desk);
                if (desk.studio.files.forgetFaults()) {
                    QCOMPARE(desk.model.library.selectedFile(),
                             "/Users/anna/Studio/Profiles/Anna.json");
                    break;
                }
                // True if every content from before is still somewhere; where it lies doesn't
                // matter.
                QVERIFY(desk.everything().contains(before));
                const QString rig = desk.model.library.rigFolder();
                // Whichever rig folder is in force after the fault has to hold both profiles, or
                // else a dialog with one button must have told what is missing.
                const bool whole = desk.studio.files.exists(rig + "/Anna.json") &&
                                   desk.studio.files.exists(rig + "/Ben.kestovan");
                QVERIFY2(whole || desk.studio.dialogs.asked.last().buttons.size() == 1,
                         "call " + QByteArray::number(int(call)) + ", step " +
                             QByteArray::number(step));
            }
        }
    }

    void profilesOfEarlierVersionsSurviveAFault()
    {
        const QString old = "/Users/anna/Library/Application Support/Kestovan/Profiles";
        for (const Call call : calls) {
            for (int step = 0;; ++step) {
                FurnishedDesk desk;
                desk.put(old, desk.named("Eva"), "json");
                // Eva lies in none of the folders that profiles() looks through, so it is the
                // check for her file at the end that speaks for her.
                const Files files = desk.profiles();
                desk.studio.files.fail(call, {}, Kind::NoSpace, 1, step);
                desk.model.library.takeOverEarlier();
                desk.settle();
                if (desk.studio.files.forgetFaults()) break;
                QVERIFY(desk.everything().contains(QSet(files.begin(), files.end())));
                // The fault is used up, so further goes have to finish what was broken off. By the
                // end Anna's .json has become a .kestovan, and Eva is in the rig folder.
                desk.model.library.takeOverEarlier();
                desk.settle();
                desk.model.library.takeOverEarlier();
                desk.settle();
                QVERIFY(desk.studio.files.exists(desk.rig + "/Anna.kestovan"));
                QVERIFY(desk.studio.files.exists(desk.rig + "/Eva.kestovan"));
            }
        }
    }
};

// The dialogs come from the desk, so no graphical interface is needed.
QTEST_GUILESS_MAIN(LibraryFailuresTest)
#include "LibraryFailuresTest.moc"
