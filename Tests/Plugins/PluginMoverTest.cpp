/*
 * Checks moving plug-in bundles between Plug-Ins and Plug-Ins (Unused), and taking those moves
 * back with the help of a log. The helper move() goes through the full sequence: note the planned
 * batch, move, then note what was taken back. Later calls read the log together with the folders
 * to find the last batch that really took place, and an undo feeds the reversed moves through the
 * same sequence. Other tests cover refusals, interrupted runs, a damaged log and the plan that
 * matches one rig to another.
 */
#include "KestovanKit/Plugins/PluginMover.h"
#include "Fixtures/TestStudio.h"
#include "KestovanKit/Preferences/ProTools.h"

#include <QDir>

using Call = StudioFiles::Call;
using Kind = FileError::Kind;
using Move = PluginMover::Move;

class PluginMoverTest : public QObject {
    Q_OBJECT

    const PluginInventory::Paths paths;
    const QString log = "/Users/anna/Rigs/moves/a.log";

    QString active(const QString &file) const { return paths.plugIns + u'/' + file; }
    QString unused(const QString &file) const { return paths.unused + u'/' + file; }

    // The order matters: the batch is in the log before the first file moves, so an interruption
    // at any point leaves a record of whatever was moved.
    PluginMover::Result move(const TestStudio &studio, const QList<Move> &moves) const
    {
        PluginMover mover(studio.mac);
        auto batch = mover.batch(moves);
        mover.note(batch, log);
        const auto result = mover.move(moves, paths);
        // The same batch is noted again with the moves that were taken back, so that the log stops
        // counting them.
        batch.moves = result.takenBack;
        mover.note(batch, log);
        return result;
    }
    static QStringList texts(const PluginMover::Result &result)
    {
        QStringList texts;
        for (const auto &failed : result.failed)
            texts << failed.file + ": " + failed.reason;
        return texts;
    }

private Q_SLOTS:
    void movesAndTakesBack()
    {
        TestStudio studio;
        PluginMover mover(studio.mac);
        for (const char *file :
             {"A.aaxplugin", "B.aaxplugin", "Sub/C.aaxplugin", "Twice.aaxplugin"})
            studio.put(active(file) + "/Contents/Info.plist", file);
        // Gives Unused a different bundle of the same name. Its contents are checked later to
        // prove that neither copy was overwritten.
        studio.put(unused("Twice.aaxplugin") + "/Contents/Info.plist", "other");
        // With no log yet there is nothing to undo, and the result is empty.
        QVERIFY(!mover.undoMoves(log, paths));

        // Two of the five can't be moved. A failure must not end the batch: B comes after both and
        // still has to move.
        const auto result = move(studio, {{"A.aaxplugin", true},
                                          {"Gone.aaxplugin", true},
                                          {"Sub/C.aaxplugin", true},
                                          {"Twice.aaxplugin", true},
                                          {"B.aaxplugin", true}});
        const QList<Move> moved{
            {"A.aaxplugin", true}, {"Sub/C.aaxplugin", true}, {"B.aaxplugin", true}};
        QCOMPARE(result.moved, moved);
        QCOMPARE(texts(result),
                 QStringList({"Gone.aaxplugin: not in Plug-Ins",
                              "Twice.aaxplugin: Plug-Ins (Unused) already has a copy - "
                              "check both folders in Finder"}));
        // The subfolder is recreated on the other side, and the bundle goes over with its
        // contents.
        QCOMPARE(studio.get(unused("Sub/C.aaxplugin/Contents/Info.plist")), "Sub/C.aaxplugin");
        QVERIFY(!studio.files.exists(active("Sub/C.aaxplugin")));
        QCOMPARE(studio.get(active("Twice.aaxplugin/Contents/Info.plist")), "Twice.aaxplugin");
        QCOMPARE(studio.get(unused("Twice.aaxplugin/Contents/Info.plist")), "other");

        // The name of a batch is its time in UTC and eight hex digits, which can tell apart
        // batches begun within the same second.
        const QString batch = mover.lastBatch(log, paths)->date;
        QVERIFY(
            QRegularExpression("\\A2025-03-14T09:26:53Z [0-9A-F]{8}\\z").match(batch).hasMatch());
        // Five moves were noted but three were made, and just those may be offered for undoing.
        QCOMPARE(mover.lastBatch(log, paths)->moves, moved);
        // Index 2 is the third planned move, since Gone was noted too. The slash is escaped in the
        // JSON; the raw string keeps that backslash.
        QCOMPARE(studio.get(log).split('\n')[2],
                 R"({"batch":")" + batch.toUtf8() +
                     R"(","file":"Sub\/C.aaxplugin","toUnused":true})");

        // There and back again: an undo is a batch like any other.
        for (const bool back : {true, false}) {
            // The first round undoes the original batch and brings the files back to Plug-Ins. The
            // second undoes that undo, so they end up in Unused again.
            QCOMPARE(move(studio, *mover.undoMoves(log, paths)).moved.size(), 3);
            QCOMPARE(studio.files.exists(active("A.aaxplugin")), back);
            QCOMPARE(studio.files.exists(unused("A.aaxplugin")), !back);
        }
    }

    void refusesWhatCouldLoseSomething_data()
    {
        QTest::addColumn<QString>("file");
        QTest::addColumn<QString>("reason");
        QTest::addColumn<std::function<void(TestStudio &)>>("given");
        // The last argument prepares the studio for a row and does nothing by default. Lambdas
        // that capture this stay valid, because the same test object runs the rows.
        const auto row = [](
                             const char *name, const QString &file, const char *reason,
                             std::function<void(TestStudio &)> given = [](auto &) {}) {
            QTest::newRow(name) << file << reason << given;
        };
        const char *shape = "not a plug-in bundle";
        // This path does lead to the real A.aaxplugin. It is refused for its form: no dot parts,
        // no leading or trailing slash, no empty part, and the exact suffix.
        row("up", "../Plug-Ins/A.aaxplugin", shape);
        row("here", "./A.aaxplugin", shape);
        row("from the top", "/A.aaxplugin", shape);
        row("empty part", "Sub//C.aaxplugin", shape);
        row("at its end", "A.aaxplugin/", shape);
        row("capitals", "A.AAXPLUGIN", shape);
        // Joined from pieces because a zero inside a plain C string would end it at "A".
        row("zero", QString("A") + QChar(0) + "B.aaxplugin", shape);
        // Unused/Sub points to a folder elsewhere. Moving through the link would put the bundle
        // outside Unused, so the path is refused.
        row("through a link", "Sub/C.aaxplugin", shape, [this](TestStudio &s) {
            QDir().mkpath(s.files.real(paths.unused));
            QFile::link(s.files.real("/Users/anna"), s.files.real(unused("Sub")));
        });
        // A check that follows links would find nothing at the target, though the name is taken.
        // The link itself has to count as a copy.
        row("link to nowhere", "A.aaxplugin",
            "Plug-Ins (Unused) already has a copy - check both folders in Finder",
            [this](TestStudio &s) {
                QDir().mkpath(s.files.real(paths.unused));
                QFile::link("/nowhere", s.files.real(unused("A.aaxplugin")));
            });
        row("not allowed", "A.aaxplugin",
            "no permission to change Plug-Ins (an administrator account is needed)",
            [](TestStudio &s) { s.files.fail(Call::Move, "A.aax", Kind::NoPermission); });
        row("no folder allowed", "A.aaxplugin",
            "no permission to change Plug-Ins (an administrator account is needed)",
            [](TestStudio &s) { s.files.fail(Call::MakePath, "Unused", Kind::NoPermission); });
        // Sub has to become a folder in Unused, but a file of that name is already there, so
        // making the folder fails.
        row("a file in the way", "Sub/C.aaxplugin", "The item “Sub” isn't of the right kind.",
            [this](TestStudio &s) { s.put(unused("Sub"), ""); });
        row("other disk", "A.aaxplugin", "The item “A.aaxplugin” can't be moved to another disk.",
            [](TestStudio &s) { s.files.fail(Call::Move, "A.aax", Kind::OtherVolume); });
    }
    void refusesWhatCouldLoseSomething()
    {
        QFETCH(QString, file);
        QFETCH(QString, reason);
        QFETCH(std::function<void(TestStudio &)>, given);
        TestStudio studio;
        studio.put(active("A.aaxplugin"), "a");
        studio.put(active("Sub/C.aaxplugin"), "c");
        given(studio);
        // The bundles are plain files here, which is enough to see from their contents that both
        // stayed where they were.
        const auto result = move(studio, {{file, true}});
        QCOMPARE(texts(result), QStringList{file + ": " + reason});
        QCOMPARE(studio.get(active("A.aaxplugin")), "a");
        QCOMPARE(studio.get(active("Sub/C.aaxplugin")), "c");
        // The refused move was noted beforehand, yet it must not show up as a batch to undo.
        QVERIFY(!PluginMover(studio.mac).lastBatch(log, paths));
    }

    void movesCutShortCanBeTakenBack()
    {
        TestStudio studio;
        const QList<Move> moves{{"A.aaxplugin", true}, {"B.aaxplugin", true}};
        for (const Move &move : moves)
            studio.put(active(move.file), "");
        // What the log tells when the Mac goes down right before each move: only what was made.
        QList<QList<Move>> known;
        // Called before each file operation. Reading the log in here makes calls too, but they are
        // not moves, so they return at once and don't recurse further.
        studio.files.onCall = [&](Call call, const QString &) {
            if (call != Call::Move) return;
            const auto batch = PluginMover(studio.mac).lastBatch(log, paths);
            known << (batch ? batch->moves : QList<Move>());
        };
        move(studio, moves);
        // The whole batch is in the log by the first move, so the log alone would list both files.
        // Just the moves visible in the folders are reported: none at first, then A.
        QCOMPARE(known, (QList<QList<Move>>{{}, {moves[0]}}));
    }

    void leavesAllAloneWhileProToolsIsOpen()
    {
        TestStudio studio;
        studio.put(active("A.aaxplugin"), "a");
        studio.workspace.begin(ProTools::bundleId, "Pro Tools", [] { return true; });
        // The second name is no bundle at all, yet gets the same reason: whether Pro Tools is open
        // is checked before any name is looked at.
        const auto result = move(studio, {{"A.aaxplugin", true}, {"?", false}});
        QCOMPARE(texts(result),
                 QStringList({"A.aaxplugin: Pro Tools is open", "?: Pro Tools is open"}));
        QVERIFY(studio.files.exists(active("A.aaxplugin")));
    }

    void survivesADamagedLog()
    {
        TestStudio studio;
        PluginMover mover(studio.mac);
        for (const char *file : {"A.aaxplugin", "B.aaxplugin"})
            studio.put(active(file), file);
        studio.put(unused("Old.aaxplugin"), "");
        const QByteArray old = R"({"batch":"1","file":"Old.aaxplugin","toUnused":true})";
        // The first line is whole and its file lies in Unused, so it counts as one move. The torn
        // line has no line break at its end.
        studio.put(log, old + "\n" + old.left(25) + "\xc3"); // cut within a letter
        QCOMPARE(mover.lastBatch(log, paths)->moves.size(), 1);
        const QList<Move> moves{{"A.aaxplugin", true}, {"B.aaxplugin", true}};
        move(studio, moves);
        // If the new batch were appended straight to the torn line, its first entry would be
        // unreadable and A would be missing here.
        QCOMPARE(mover.lastBatch(log, paths)->moves, moves);

        // Lines of another batch in between don't part a batch.
        studio.put(log,
                   old + "\n{}\n" + QByteArray(old).replace("\"1\"", "\"2\"") + "\n" + old + "\n");
        // The last line decides which batch is meant, here batch 1. Its two lines count although
        // {} and a line of batch 2 lie between them.
        QCOMPARE(mover.lastBatch(log, paths)->moves.size(), 2);
    }

    void plansTheMatch()
    {
        const auto plugin = [](const QString &key, std::optional<QString> version,
                               bool unused = false) {
            return RigPlugin{
                .key = key, .name = key, .version = version, .file = key, .unused = unused};
        };
        RigInventory here, there;
        // Each key says what sets the two rigs apart. "gone there" is already in Unused and absent
        // on the reference, so it needs no step at all.
        here.plugins = {plugin("both", "1"),
                        plugin("set aside there", "1"),
                        plugin("only here", "1"),
                        plugin("set aside here", "1", true),
                        plugin("gone there", "1", true),
                        plugin("older", "1.9"),
                        plugin("no version", {}),
                        plugin("waves", "1")};
        // This one is missing on the reference too, but as a Waves plug-in it appears in no part
        // of the plan.
        here.plugins.last().kind = RigPlugin::Kind::Waves;
        there.plugins = {plugin("both", "1"),           plugin("set aside there", "2", true),
                         plugin("set aside here", "2"), plugin("older", "1.10"),
                         plugin("only there", {}),      plugin("no version", "3")};
        // The second argument is the reference; the plan lists the changes for the first.
        const auto plan = PluginMover::matchPlan(here, there);
        const auto keys = [](const QList<RigPlugin> &plugins) {
            QStringList keys;
            for (const auto &plugin : plugins)
                keys << plugin.key;
            return keys.join(", ");
        };
        // Versions differ here as well, 1 against 2, but a plug-in that goes to Unused is not also
        // listed for installing.
        QCOMPARE(keys(plan.toUnused), "set aside there");
        QCOMPARE(keys(plan.notOnReference), "only here");
        QCOMPARE(keys(plan.toActive), "set aside here");
        QStringList install;
        for (const auto &entry : plan.toInstall)
            install << entry.plugin.key + ' ' + entry.have.value_or("-");
        // A plug-in can need two steps: "set aside here" is made active and also updated from 1 to
        // 2. 1.9 is older than 1.10 because the parts compare as numbers. An unknown version here
        // asks for no install, while a plug-in that is missing here does, even with no version on
        // the reference.
        QCOMPARE(install, QStringList({"set aside here 1", "older 1.9", "only there -"}));
        QVERIFY(PluginMover::matchPlan(there, there).isEmpty());
    }
};

QTEST_GUILESS_MAIN(PluginMoverTest)
#include "PluginMoverTest.moc"
