/*
 * Moves plug-ins in and out on this Mac, takes the last move back and carries the rig's files
 * along when another rig folder is chosen. Undo reads its moves from the log and hands them to
 * movePlugins, so it meets the same refusals, question and logging as a fresh move. Writes into
 * the rig folder take turns through m_writing. That folder may be slow to answer, so each access
 * goes through the reachability helper with a way on when it fails.
 */
#include "KestovanApp/Model/Base/Running.h"
#include "KestovanApp/Model/Plugins/RigFolder.h"
#include "KestovanApp/Model/Plugins/RigTexts.h"
#include "KestovanApp/Model/Plugins/Rigs.h"
#include "KestovanApp/Model/Profiles/ProfilePlaces.h"
#include "KestovanKit/Base/AppName.h"
#include "KestovanKit/Base/TextRules.h"
#include "KestovanKit/Preferences/ProTools.h"

// Compares two inventories that are already in memory. Nothing happens while no reference is set,
// when the reference isn't in the table, or before this rig's own inventory was read.
void Rigs::planMatchToReference()
{
    // The copy shares ownership of the table, which keeps it alive while `reference` is in use,
    // even if the state gets a new table.
    const RigsState now = this->now();
    const RigInventory *reference = now.reference ? now.table->rig(*now.reference) : nullptr;
    if (!reference || !now.thisRig) return;
    const auto plan = std::make_shared<const PluginMover::MatchPlan>(
        PluginMover::matchPlan(*now.thisRig, *reference));
    change(m_now, [&](RigsState &now) { now.matchPlan = plan; });
}

void Rigs::closePlans()
{
    change(m_now, [](RigsState &now) {
        now.matchPlan.reset();
        now.uadPlan.reset();
    });
}

// Either source is enough to refuse: the tracked state is asked first, then the workspace itself.
// The message is shown here, so callers just return.
bool Rigs::refusedWhileOpen()
{
    if (!m_common.proTools.now().running && !ProTools::isRunning(m_common.mac.workspace))
        return false;
    m_common.messages.showError(
        "Quit Pro Tools first",
        "Pro Tools has its plug-ins open and looks for them only when it starts. Quit Pro Tools, "
        "then move the plug-ins - they're in or out the next time it opens.");
    return true;
}

// Logs the batch, moves the files, then corrects the log. `asked` means that the person has
// already agreed; Pro Tools is checked in either case.
QCoro::Task<> Rigs::movePlugins(QList<PluginMover::Move> moves, bool asked)
{
    if (moves.isEmpty() || refusedWhileOpen()) co_return;
    if (!asked) {
        const Answer answer =
            co_await m_common.messages.ask(m_scope, RigTexts::askMove(moves, now().thisRig.get()));
        // Pro Tools may have been started while the question stood open, so it is checked a second
        // time. Button 0 is the one that goes ahead.
        if (answer.button != 0 || refusedWhileOpen()) co_return;
    }
    // Taken before the plans are closed, so that they can be put back below if nothing moved.
    const RigsState planned = now();
    closePlans();
    Mac &mac = m_common.mac;
    auto batch = PluginMover(mac).batch(moves);
    // Written before the first file moves. A log that can't be written doesn't stop the move, it
    // only costs the undo.
    const bool isNoted = co_await noted(batch);
    const auto result = co_await mac.background.off(
        m_scope, Background::Queue::General, [mac = AnyThread(mac), moves] {
            return PluginMover(mac).move(moves, PluginInventory::Paths::standard());
        });
    // What was moved before this can't be taken back any more, as far as the log knows.
    if (!isNoted && !result.moved.isEmpty()) {
        // The batch's date goes into the defaults because the log in the rig folder has just
        // failed to take it.
        mac.defaults.set("pluginMovesNotLogged", batch.date);
        change(m_now, [](RigsState &now) { now.undoCount = 0; });
    }
    if (result.moved.isEmpty()) // what is ticked can be tried again
        change(m_now, [&](RigsState &now) {
            now.matchPlan = planned.matchPlan;
            now.uadPlan = planned.uadPlan;
        });
    tellMoved(result, isNoted);
    // The second note goes out under the same batch, now with only the moves in `takenBack`. When
    // there are none, noted returns at once without touching the folder.
    batch.moves = result.takenBack;
    if (isNoted) co_await noted(batch);
    refreshRig(false);
    reloadCatalog();
}

// The plug-ins lie on this Mac: they don't wait long for the server with the log.
QCoro::Task<bool> Rigs::noted(PluginMover::Batch batch)
{
    if (batch.moves.isEmpty()) co_return true;
    // The limit applies twice, once to the wait for a turn and once to the write, so one call can
    // take about ten seconds.
    constexpr std::chrono::seconds patience(5);
    const Subscription turn = co_await m_writing.enter(m_scope, patience);
    if (!turn) co_return false;
    // The path is asked for only once the turn is held. If the rig folder was changed during the
    // wait, the log is written in the new one.
    const QString log = package().movesPath(m_common.settings.rigID());
    try {
        co_await m_common.reachability.on(
            m_scope, folder(),
            [mac = AnyThread(m_common.mac), batch, log] { PluginMover(mac).note(batch, log); },
            patience);
        co_return true;
    } catch (const Failure &) {
        co_return false;
    }
}

// Successes and failures are told apart: the status line has the number moved, and a message lists
// each failed file with its reason. A partly failed move therefore shows both.
void Rigs::tellMoved(const PluginMover::Result &result, bool isNoted)
{
    const auto count = [](const auto &list) { return counted(list.size(), "plug-in"); };
    say(result.moved.isEmpty() ? "No plug-ins moved" : "Moved " + count(result.moved));
    if (!result.failed.isEmpty()) {
        QStringList lines;
        for (const PluginMover::Failed &failed : result.failed)
            lines << failed.file + ": " + failed.reason;
        m_common.messages.showError(
            count(result.failed) + (result.failed.size() == 1 ? " wasn't" : " weren't") + " moved",
            lines.join('\n'));
    }
    if (!isNoted && !result.moved.isEmpty())
        m_common.messages.showError(
            "Undo Move can't put back " + count(result.moved),
            "The list of moves in the rig folder couldn't be written. To take them back, move them "
            "by hand:\n" +
                RigTexts::bulletList(RigTexts::names(result.moved, now().thisRig.get()),
                                     int(result.moved.size())));
}

// m_undoing stays set through the reading of the log, the question and the move itself, so a
// second call in that time returns at once.
QCoro::Task<> Rigs::undoLastPluginMove()
{
    if (!now().undoCount || m_undoing) co_return;
    const Running undoing(m_undoing);
    Mac &mac = m_common.mac;
    const auto moves = co_await m_common.reachability.on(
        m_scope, folder(),
        [mac = AnyThread(mac), package = package(), rig = m_common.settings.rigID()]() mutable {
            package.makeRigsFolder(); // throws when the log is out of reach, not empty
            return PluginMover(mac).undoMoves(package.movesPath(rig),
                                              PluginInventory::Paths::standard());
        });
    // With `asked` false the person still has to confirm, and movePlugins checks Pro Tools.
    if (moves) co_await movePlugins(*moves, false);
}

QCoro::Task<> Rigs::chooseRigFolder()
{
    if (m_choosingFolder) co_return;
    const Running choosing(m_choosingFolder);
    Mac &mac = m_common.mac;
    mac.application.activate();
    const QStringList chosen = co_await mac.dialogs.open(
        m_scope,
        {.message =
             "Choose where this rig keeps its profiles and plug-in lists. Profiles you carry "
             "on a drive don't need to be here - " +
             AppName(mac).display() + " reads them from the drive.",
         .prompt = "Use Folder",
         .folder = folder(),
         .files = false,
         .folders = true,
         .mayCreate = true});
    // Both paths are brought into standard form before they are compared, so the same folder
    // written in another way isn't taken for a change.
    const QString from = standardPath(folder());
    if (chosen.isEmpty() || standardPath(chosen.first()) == from) co_return;
    const QString to = standardPath(chosen.first());
    if (RigFolder::isInside(mac, to, from))
        m_common.messages.showError("Choose another folder",
                                    "The rig folder can't be inside the rigs' own files.");
    else
        co_await changeFolder(from, to);
}

// Looks at what the old folder holds, asks, carries it over, and only then switches the setting.
// An old folder that can't be read doesn't prevent the change: `held` stays empty, no question is
// asked, and the reason is shown at the end.
QCoro::Task<> Rigs::changeFolder(QString from, QString to)
{
    Mac &mac = m_common.mac;
    const QString rig = m_common.settings.rigID(), home = mac.places.home();
    RigFolder::Contents held;
    QString left;
    QList<std::pair<QString, QString>> taken;
    try {
        held = co_await m_common.reachability.on(m_scope, from, [mac = AnyThread(mac), from, rig] {
            return RigFolder::contents(mac, from, rig);
        });
    } catch (const Failure &failure) {
        left = "Nothing could be taken along: " + failure.text();
    }
    // Declared out here because they must outlast the block below: the turn is given back only
    // after the setting names the new folder.
    Subscription turn, told;
    QList<StoredProfile> listed;
    if (!held.isEmpty()) {
        const Answer answer = co_await m_common.messages.ask(
            m_scope, RigTexts::askFolderChange(
                         {shortPath(from, home), shortPath(to, home), held.profiles, held.shared},
                         AppName(mac).display()));
        if (answer.button != 0) co_return;
        told = m_common.writing.tell(held.shared ? "Copying this rig's files…"
                                                 : "Moving this rig's files…");
        turn = co_await m_writing.enter(m_scope);
        // The library's list is taken before any file moves, since tookAlong needs it as it was,
        // together with the files carried over.
        listed = m_library.profiles();
        const auto stayed = co_await m_common.reachability.atLength(
            m_scope, to,
            [mac = AnyThread(mac), writer = m_common.writer, from, to, rig,
             originals = held.shared ? RigFolder::Originals::Stay : RigFolder::Originals::Move] {
                return RigFolder::carryOver(mac, writer, from, to, rig, originals);
            });
        left = stayed.text();
        taken = stayed.taken;
    }
    m_common.settings.rigFolder.set(to);
    turn.reset();
    // What was read from the old folder mustn't be mixed with the new one, so it is dropped before
    // the rigs are read again.
    m_inFolder = {};
    change(m_now, [&](RigsState &now) { now.folder = to; });
    if (!left.isEmpty()) m_common.messages.showError("Some files stayed in the old folder", left);
    reloadRigs();
    refreshRig(true);
    m_library.tookAlong(listed, taken);
}
