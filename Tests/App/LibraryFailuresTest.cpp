/*
 * Runs a table of library operations on fresh desks, with one file call made to fail, and moves
 * that fault on by one call until the operation no longer reaches it. A run without faults first
 * gives the two states to compare with, before and after. The operation's own answer then decides
 * which of them the files must match.
 */
#include "App/LibraryDesk.h"

using Call = StudioFiles::Call;
using Kind = FileError::Kind;

// The start that the runs share. Clock and files are set alike each time, because files from
// different desks are compared with each other.
struct FurnishedDesk : LibraryDesk {
    QString earlier; // a state of Anna's

    FurnishedDesk()
    {
        studio.clock.setNow(QDateTime({2026, 4, 1}, {12, 0}, Qt::UTC));
        studio.workspace.mount("STAGE");
        put(rig, named("Ben"));
        Profile anna = named("Anna");
        earlier = writer.backupFolder() + "/Anna.json 2026-03-02 12.00.00";
        // Saved before the version changes below, so that restoring it really changes Anna's file.
        studio.put(earlier, encode(anna));
        anna.proToolsVersion = "2026.3";
        put(rig, anna, "json");
        library.refresh();
        signedIn.made("Anna");
        signedIn.made("Anna Maria");
    }
};

// Everything that changes profile files, with a fault at every single step it takes: afterwards all
// is as before or as wanted, and the operation says which.
class LibraryFailuresTest : public QObject {
    Q_OBJECT

    const QString drive = "/Volumes/STAGE/Mine";
    using Files = QMap<QString, QByteArray>;
    using Operation = std::function<bool(FurnishedDesk &)>;

    // Contents by path. A missing folder is passed over, and hidden files count too, so a leftover
    // temporary file shows up as a difference.
    Files profiles(const FurnishedDesk &desk) const
    {
        Files found;
        for (const QString &folder : {desk.rig, drive, desk.room}) {
            if (!desk.studio.files.exists(folder)) continue;
            for (const QString &name : desk.studio.files.list(folder, FileOps::Hidden::Show))
                found.insert(folder + u'/' + name, desk.studio.get(folder + u'/' + name));
        }
        return found;
    }

private Q_SLOTS:
    void leaveTheOldStateOrTheNew_data()
    {
        QTest::addColumn<Operation>("operation");
        const auto add = [](const char *name, Operation operation) {
            QTest::newRow(name) << std::move(operation);
        };
        add("edit", [](FurnishedDesk &desk) {
            return bool(desk.library.edit(desk.stored("Anna"),
                                          [](Profile &p) { p.knobMaps = QStringList{"EQ"}; }));
        });
        add("rename", [](FurnishedDesk &desk) {
            return bool(
                desk.library.edit(desk.stored("Anna"), [](Profile &p) { p.name = "Anna Maria"; }));
        });
        add("add", [](FurnishedDesk &desk) { return bool(desk.library.add(desk.named("Chloe"))); });
        add("move to a drive", [this](FurnishedDesk &desk) {
            return bool(desk.library.move(desk.stored("Anna"), drive));
        });
        add("trash",
            [](FurnishedDesk &desk) { return bool(desk.library.trash(desk.stored("Anna"))); });
        // Success is read from the status text here, not from the call's result.
        add("restore", [](FurnishedDesk &desk) {
            desk.studio.dialogs.answers = {{0}};
            desk.studio.await(desk.library.restoreProfile(desk.stored("Anna"), desk.earlier));
            return desk.messages.sessionStatus().startsWith("Restored ");
        });
    }

    void leaveTheOldStateOrTheNew()
    {
        QFETCH(Operation, operation);
        FurnishedDesk untouched;
        const Files before = profiles(untouched);
        QVERIFY(operation(untouched));
        const Files after = profiles(untouched);
        // An operation that changes nothing would prove nothing in the loops below.
        QVERIFY(before != after);

        int faults = 0;
        for (const Call call : {Call::Read, Call::List, Call::MakePath, Call::Create, Call::Replace,
                                Call::Copy, Call::Move, Call::Remove, Call::Trash}) {
            for (int step = 0;; ++step) {
                FurnishedDesk desk;
                // Lets as many calls of this kind through as step says and fails the next one. If
                // an operation copies twice, steps 0 and 1 each hit a copy; at step 2 the fault is
                // still unused, forgetFaults() says so and the loop ends.
                desk.studio.files.fail(call, {}, Kind::NoSpace, 1, step);
                const bool done = operation(desk);
                if (desk.studio.files.forgetFaults()) break; // it takes no more of these
                ++faults;
                const Files now = profiles(desk);
                const QByteArray where = "call " + QByteArray::number(int(call)) + ", step " +
                                         QByteArray::number(step) +
                                         (done ? ", done" : ", not done");
                QVERIFY2(done ? now == after || isRenamedInside(now, after) : now == before,
                         where + ": " + now.keys().join(", ").toUtf8());
                // What the library lists is what lies there.
                const QStringList names = desk.names();
                // The names were taken before this refresh: after a failure, a new look at the
                // disk mustn't change the list.
                desk.library.refresh();
                desk.settle();
                QVERIFY2(done || names == desk.names(), where);
            }
        }
        QVERIFY(faults > 0);
    }

    // A new name may leave the file its old one.
    static bool isRenamedInside(const Files &now, const Files &wanted)
    {
        // Paths are left out; the contents and their number count. The sets drop doubles, so the
        // sizes catch an extra copy: A, A, B and A, B are equal as sets, but 3 and 2 in number.
        return now.values().size() == wanted.size() &&
               QSet(now.begin(), now.end()) == QSet(wanted.begin(), wanted.end());
    }
};

QTEST_GUILESS_MAIN(LibraryFailuresTest)
#include "LibraryFailuresTest.moc"
