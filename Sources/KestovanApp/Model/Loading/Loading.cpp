/*
 * Decides when a load may happen and keeps the one load that waits. `accept` checks a request and
 * asks about it, then `carryOut` runs it at once or stores it in `m_waiting` in place of an
 * earlier one. For a restart, `restartOnceStopped` and `restart` make Pro Tools quit. From
 * `proToolsQuit` on, accepted loads wait until `take` hands out the stored one and empties the
 * slot. While a coroutine waits, a load may be cancelled, replaced or renamed, so the state is
 * looked at again afterwards.
 */
#include "KestovanApp/Model/Loading/Loading.h"

#include "KestovanApp/Model/Base/Questions.h"
#include "KestovanApp/Model/Profiles/BackupLabel.h"
#include "KestovanKit/Base/AppName.h"
#include "KestovanKit/Base/TextRules.h"
#include "KestovanKit/Preferences/PrefsHealth.h"
#include "KestovanKit/Preferences/ProTools.h"
#include "KestovanKit/Profiles/ProfileFile.h"

Backup Backup::at(Mac &mac, const QString &file)
{
    return {file, "the backup from " + backupLabel(mac, file)};
}

QString loadLabel(const LoadRequest &load)
{
    if (const auto *profile = std::get_if<ProfileRef>(&load.source)) return quoted(profile->name);
    if (const auto *backup = std::get_if<Backup>(&load.source)) return backup->name;
    return "the previous preferences";
}

// Gives nothing for a waiting undo or once a quit has been asked for. A load meant for a restart
// still counts while the transport runs, because `restart` is filled in only when the quitting
// begins.
std::optional<LoadRequest> loadWaitingForQuit(const Waiting &waiting)
{
    if (!waiting.load || waiting.restart) return {};
    const LoadRequest &load = *waiting.load;
    return std::holds_alternative<Undo>(load.source) ? std::nullopt : std::optional(load);
}

Loading::Loading(Common &common, SignedIn &signedIn, Library &library, Drives &drives,
                 ProToolsPrefs &prefs, LiveSettings &live, Surfaces &surfaces)
    : m_common(common), m_signedIn(signedIn), m_library(library), m_drives(drives), m_prefs(prefs),
      m_live(live), m_surfaces(surfaces)
{
}

Waiting Loading::waiting() const
{
    return m_waiting;
}

// These have to match what `undoLastApply` can act on, which tries the waiting load first, then
// the written one, then the surfaces.
bool Loading::canUndo() const
{
    return m_last.value() || loadWaitingForQuit(m_waiting) || m_surfaces.canUndo();
}

bool Loading::isRunning() const
{
    return ProTools::isRunning(m_common.mac.workspace);
}

// The second half covers the gap in which the process is gone but the last known state still says
// that it runs, before `proToolsQuit` has been called.
bool Loading::isEnding() const
{
    return !isRunning() && (m_ended || m_common.proTools.now().running);
}

bool Loading::isForRestart() const
{
    const auto load = m_waiting.value().load;
    return load && load->how == How::Restart;
}

void Loading::changeWaiting(const std::function<void(Waiting &)> &change)
{
    ::change(m_waiting, change);
}

QCoro::Task<Profile> Loading::asStored(QString file)
{
    co_return co_await m_common.reachability.on(
        m_scope, parentFolder(file),
        [&files = m_common.mac.files, file] { return ProfileFile::read(files, file); });
}

// Only a file known to be changed leads to a question; any other integrity state passes at once.
// Anything but the second button counts as a no.
QCoro::Task<bool> Loading::isSound(ProfileRef profile)
{
    const Profile read = co_await asStored(profile.file);
    if (read.integrityState() != Profile::Integrity::Changed) co_return true;
    const QString display = AppName(m_common.mac).display();
    const Answer answer = co_await m_common.messages.ask(
        m_scope, {.title = quoted(read.name) + " may be damaged",
                  .message = "Its Pro Tools settings were changed outside " + display +
                             ", or the file is damaged. Check them in the window before loading. "
                             "(Saving the profile in " +
                             display + " again clears this.)",
                  .buttons = {"Cancel", "Load Anyway"},
                  .cancel = 0});
    co_return answer.button == 1;
}

// What can't be loaded is told before anything is asked, and before Pro Tools quits for it.
QCoro::Task<bool> Loading::isSound(LoadRequest load)
{
    // A profile that can't be read and a backup that fails its check both end in the handler
    // below, which shows the cause, and the answer is then false.
    try {
        if (const auto *profile = std::get_if<ProfileRef>(&load.source))
            co_return co_await isSound(*profile);
        if (const auto *backup = std::get_if<Backup>(&load.source)) {
            const auto problems = PrefsHealth::check(m_common.mac.files.read(backup->file));
            if (!problems.isEmpty())
                throw Failure("That backup doesn't look like a healthy preferences file (" +
                              PrefsHealth::summary(problems) + ").");
        }
        co_return true;
    } catch (const Failure &failure) {
        m_common.messages.showError("Couldn't load " + loadLabel(load),
                                    "Nothing was changed. " + failure.text());
    }
    co_return false;
}

// The library is given the reference inside `load`, not a copy, so the subscription should end
// before that object does. A backup or an undo has no name to follow and gets an empty
// subscription.
Subscription Loading::follow(LoadRequest &load)
{
    auto *profile = std::get_if<ProfileRef>(&load.source);
    return profile ? m_library.follow(*profile) : Subscription();
}

QCoro::Task<How> Loading::accept(LoadRequest load)
{
    if (!co_await isSound(load)) co_return How::No;
    // A way chosen beforehand is taken without a question, except `Now` while Pro Tools runs:
    // nothing can be loaded then, so the person is asked about a restart instead.
    if (load.how && !(load.how == How::Now && isRunning())) co_return *load.how;
    Messages &messages = m_common.messages;
    const QString label = loadLabel(load);
    const auto what = load.count ? std::optional(counted(*load.count, "preference")) : std::nullopt;
    if (!isRunning() && load.askFirst &&
        !Questions::yes(co_await messages.ask(m_scope, Questions::load(label, what))))
        co_return How::No;
    // Looked at once more, because Pro Tools may have started while the question stood; in that
    // case the question about the restart follows.
    if (!isRunning()) co_return How::Now;

    const auto open = m_common.proTools.now().session;
    const auto session = open && load.reopenSession ? std::optional(open->name()) : std::nullopt;
    const Answer answer =
        co_await messages.ask(m_scope, Questions::restartToLoad(label, what, session));
    co_return Questions::restartToLoadAnswer(answer);
}

QCoro::Task<How> Loading::requestApply(LoadRequest load)
{
    const Subscription follows = follow(load);
    const How how = co_await accept(load);
    co_await carryOut(load, how);
    co_return how;
}

// Runs the load at once when Pro Tools is neither running nor ending, and otherwise makes it the
// one that waits. Whatever waited before is overwritten, so its label and its `before` are read
// first.
QCoro::Task<> Loading::carryOut(LoadRequest load, How how)
{
    if (how == How::No) co_return;
    const auto loading = m_common.messages.loading();
    if (const auto *profile = std::get_if<ProfileRef>(&load.source))
        m_drives.offerToRemember(profile->file);
    load.how = how;
    if (!isRunning() && !isEnding()) {
        co_await run(load);
        co_return;
    }
    const QString label = loadLabel(load);
    const auto earlier = m_waiting.value().load;
    const QString instead = earlier ? loadLabel(*earlier) : label;
    // The labels decide, ignoring case, so accepting the same profile a second time isn't
    // announced as a replacement.
    const bool replaces = !sameIgnoringCase(instead, label);
    // Example: Anna is current, a load of Ben waits, and then one of Carl is accepted without a
    // `before` of its own. Carl's takes over Ben's, so a cancel leads back to Anna.
    if (earlier && !load.before) load.before = earlier->before; // who was there still may go back
    changeWaiting([&](Waiting &waiting) { waiting.load = load; });
    // If Pro Tools is ending already, nobody has to make it quit: the load stays in `m_waiting`
    // until `take` is called.
    if (how == How::Restart && !isEnding()) {
        if (replaces)
            m_common.messages.say("Load of " + instead + " cancelled - nothing was changed");
        co_await restartOnceStopped(load.reopenSession);
    } else {
        sayItWaits(replaces ? " (instead of " + instead + ")" : QString());
    }
}

// Needs a waiting load, since the optional is read without a check. The line holds only as long as
// exactly this load waits: once it is taken, dropped or altered, the comparison fails and the text
// becomes empty.
void Loading::sayItWaits(const QString &note)
{
    const QString status =
        loadLabel(*m_waiting.value().load) + " will be loaded when Pro Tools quits" + note;
    m_common.messages.keepSaying([this, load = m_waiting.value().load, status] {
        return m_waiting.value().load == load ? status : QString();
    });
}

// The load isn't passed in but read from `m_waiting` after the wait, so one that has replaced it
// meanwhile is the one that gets loaded.
QCoro::Task<> Loading::restartOnceStopped(bool reopenSession)
{
    const Turn turn = co_await m_common.proTools.whenTransportStopped(
        m_scope, QStringLiteral("restarting Pro Tools"), QStringLiteral("load"));
    // Meanwhile it may have been taken along, cancelled, or replaced by one for the next quit.
    if (turn == Turn::AlreadyWaiting || !isForRestart() || isEnding()) co_return;
    if (turn == Turn::Cancelled) {
        cancel(false);
        co_return;
    }
    // Pro Tools quit during the wait and its end has been dealt with, so there is nothing to
    // restart: the load is taken and written here.
    if (!isRunning()) {
        const Waiting waiting = take();
        if (waiting.load) co_await run(*waiting.load);
        co_return;
    }
    const auto open = m_common.proTools.now().session;
    const auto session = open && reopenSession ? std::optional(open->file) : std::nullopt;
    // Started on its own, so that `carryOut` can return without waiting for Pro Tools to quit.
    m_common.messages.start(m_scope, restart(session), "Couldn't restart Pro Tools");
}

QCoro::Task<> Loading::restart(std::optional<QString> session)
{
    const auto loading = m_common.messages.loading();
    // Tells overlapping restarts apart. If number 3 begins while number 2 still waits for the
    // quit, 2 finds `m_restart` at 3 afterwards and leaves the state to it.
    const int number = ++m_restart;
    Messages &messages = m_common.messages;
    changeWaiting([&](Waiting &waiting) { waiting.restart = Restart{session}; });
    messages.say("Quitting Pro Tools to load " + loadLabel(*m_waiting.value().load) + "…");
    // After a successful quit, load and restart both stay in `m_waiting`, for whoever calls
    // `take`.
    const bool quit = co_await m_common.proTools.quit(m_scope);
    // Another restart may have begun since, or Pro Tools have quit and come back.
    if (quit || number != m_restart || !m_waiting.value().restart) co_return;

    // Pro Tools stayed open. The load is kept for the next quit, and without `restart` it counts
    // again as one that Undo can cancel.
    changeWaiting([](Waiting &waiting) {
        waiting.restart.reset();
        if (waiting.load) waiting.load->how = How::AtQuit;
    });
    const auto load = m_waiting.value().load;
    if (!load) co_return;
    sayItWaits();
    messages.notify("Pro Tools didn't quit",
                    loadLabel(*load) + " will be loaded the next time you quit Pro Tools.");
}

// A restart under way still brings Pro Tools back.
std::optional<LoadRequest> Loading::drop()
{
    // Unlike `cancel`, this doesn't notify `cancelled`, so nobody is sent back to an earlier
    // profile.
    const auto load = m_waiting.value().load;
    changeWaiting([](Waiting &waiting) { waiting.load.reset(); });
    if (load)
        m_common.messages.say("Load of " + loadLabel(*load) + " cancelled - nothing was changed");
    return load;
}

void Loading::cancel(bool byUndo)
{
    const auto load = drop();
    if (!load) return;
    // `m_undone` was noted before the undo was carried out. If the undo is cancelled while it
    // waits, nothing has been undone, so the note goes too.
    if (std::holds_alternative<Undo>(load->source)) m_undone.reset();
    cancelled.notify(load->before, byUndo);
}

// The load goes on waiting and loses only its way back; a later cancel then passes on an empty
// `before`.
void Loading::stay()
{
    changeWaiting([](Waiting &waiting) {
        if (waiting.load) waiting.load->before.reset();
    });
}

void Loading::cancelQueuedApply()
{
    cancel(false);
}

// Backups, undos and loads queued after a trash stay untouched, and `which` is asked about
// profiles only.
void Loading::dropLoads(const std::function<bool(const ProfileRef &)> &which)
{
    const auto load = m_waiting.value().load;
    if (!load || load->followsTrash) return;
    const auto *profile = std::get_if<ProfileRef>(&load->source);
    if (profile && which(*profile)) drop();
}

void Loading::dropLoadOf(const ProfileRef &profile)
{
    dropLoads([&](const ProfileRef &other) {
        // The name counts as well as the file: dropping “Anna” also drops a waiting load of “anna”
        // from another folder. `dropLoadsBut` goes by the file alone.
        return other.file == profile.file || sameIgnoringCase(other.name, profile.name);
    });
}

void Loading::dropLoadsBut(const ProfileRef &profile)
{
    dropLoads([&](const ProfileRef &other) { return other.file != profile.file; });
}

// Replaces whatever waits, a restart included, without a message. `followsTrash` keeps `dropLoads`
// from removing the load again.
void Loading::queueAfterTrash(LoadRequest load)
{
    load.how = How::AtQuit;
    load.followsTrash = true;
    m_waiting = Waiting{std::move(load), {}};
}

void Loading::proToolsQuit()
{
    m_ended = true;
    // The note is about a session that comes back after a restart. When Pro Tools quits without
    // one under way, it no longer applies.
    if (!m_waiting.value().restart) m_undone.reset();
}

// Load and restart are emptied together, so the same load can't be taken twice. With `m_ended`
// cleared, a load accepted later no longer has to wait on its account.
Waiting Loading::take()
{
    m_ended = false;
    const Waiting waiting = m_waiting;
    m_waiting = Waiting();
    return waiting;
}

QCoro::Task<Outcome> Loading::undoLastApply()
{
    // Nothing has been written for this load yet, so cancelling is enough. `load` is a copy and
    // still gives the label after the slot has been emptied.
    if (const auto load = loadWaitingForQuit(m_waiting)) {
        cancel(true);
        co_return Outcome{true, "Load of " + loadLabel(*load) + " cancelled - nothing was changed"};
    }
    if (!m_last.value()) {
        if (m_surfaces.canUndo()) co_return co_await m_surfaces.undoEuControlLoad();
        co_return Outcome{false, "There is no load to undo."};
    }
    const LoadRequest undo{.source = Undo()};
    if (isRunning()) {
        const Answer answer = co_await m_common.messages.ask(m_scope, Questions::quitToUndo());
        // The last load is looked at again, because it may have gone while the question stood.
        if (!Questions::yes(answer) || !m_last.value()) co_return Outcome{false, {}};
        // Both are noted while Pro Tools still has the session open; `undoneIn` compares against
        // them later. Without a current profile or an open session the earlier note stays as it
        // is.
        const auto profile = m_signedIn.now().current;
        const auto session = m_common.proTools.now().session;
        if (profile && session) m_undone = Undone{*profile, session->file};
    }
    if (isRunning() || isEnding()) { // what was changed is looked at first
        co_await carryOut(undo, How::Restart);
        co_return Outcome();
    }
    const LoadOutcome outcome = co_await run(undo);
    co_return Outcome{!outcome.error, {}};
}

bool Loading::undoneIn(const OpenSession &session, const QString &profile) const
{
    return m_undone && m_undone->session == session.file &&
           sameIgnoringCase(m_undone->profile, profile);
}

// Carries a new name into the waiting load, the last written one, the note of an undone one and
// the stored setting. Some of these hold a file and others just a name, so files are compared
// exactly and names ignoring case.
void Loading::renamed(const ProfileRef &from, const ProfileRef &to)
{
    const auto follow = [&](std::optional<QString> &name) {
        if (name && sameIgnoringCase(*name, from.name)) name = to.name;
    };
    const auto followBefore = [&](std::optional<Before> &before) {
        if (!before) return;
        follow(before->current);
        if (before->selected == from.file) before->selected = to.file;
        if (before->watched && before->watched->profile.file == from.file)
            before->watched->profile = to;
    };
    changeWaiting([&](Waiting &waiting) {
        if (!waiting.load) return;
        auto *profile = std::get_if<ProfileRef>(&waiting.load->source);
        if (profile && profile->file == from.file) *profile = to;
        followBefore(waiting.load->before);
    });
    // Changed in a copy and assigned directly. `setLast` would also withdraw the offer to undo,
    // and a new name is no reason for that.
    if (auto replaced = m_last.value()) {
        follow(replaced->loaded);
        followBefore(replaced->before);
        m_last = std::move(replaced);
    }
    if (m_undone && sameIgnoringCase(m_undone->profile, from.name)) m_undone->profile = to.name;
    std::optional<QString> last = m_common.settings.lastLoadedProfile.value();
    follow(last);
    // Set only if it differs, so renaming some other profile leaves the stored setting alone.
    if (last != m_common.settings.lastLoadedProfile.value())
        m_common.settings.lastLoadedProfile.set(last);
}
