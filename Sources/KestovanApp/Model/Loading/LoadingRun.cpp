/*
 * Does the reading and writing behind a load. `run` lets one in at a time through `m_file` and
 * picks the overload for a profile, a backup or an undo. A profile is planned against the current
 * preferences and split into changes for the file and settings queued for Pro Tools' window; the
 * receipts of the write are kept in `m_last` for an undo. `putRight` uses the same gate to settle
 * a write that was cut short. Each overload catches failures of its reading and writing, shows
 * them and passes them on in `error`.
 */
#include "KestovanApp/Model/Base/Questions.h"
#include "KestovanApp/Model/Loading/Loading.h"
#include "KestovanApp/Model/Loading/WindowDivert.h"
#include "KestovanKit/Base/PrefsError.h"
#include "KestovanKit/Base/TextRules.h"
#include "KestovanKit/Profiles/ProfileFile.h"

// What became of the files, as the writer found them afterwards.
static QString whyNot(const Failure &failure)
{
    // Without `asBefore` the files aren't as they were, so the error speaks for itself and the
    // words "Nothing was changed" are left out.
    const auto *error = dynamic_cast<const ReplaceError *>(&failure);
    if (error && !error->asBefore) return error->text();
    return "Nothing was changed. " + causeOf(failure);
}

static Alert withUndo(const LoadOutcome &outcome, const LoadReport &report)
{
    // Even one value that didn't read back takes precedence over the success text, however many
    // were written.
    if (const qsizetype odd = outcome.notReadBack.size())
        return {"Check needed", QString::number(odd) + " didn't save correctly.", true};
    return {"Loaded " + counted(outcome.written, "preference"), report.body, true};
}

QCoro::Task<LoadOutcome> Loading::run(LoadRequest load, bool reopening)
{
    // The profile is followed before the gate is entered, so a rename is still noticed while
    // another load holds it up. Both subscriptions last until the coroutine ends, which keeps the
    // gate closed for the whole load.
    const Subscription follows = follow(load), turn = co_await m_file.enter(m_scope);
    const Subscription told = m_common.writing.tell("Loading " + loadLabel(load) + "…");
    // Pro Tools has quit, but its own preferences may still be on their way to the disk; a plan
    // made earlier would be measured against old values.
    if (isEnding()) co_await m_common.proTools.prefsWritten(m_scope);
    // `this->` is needed because the parameter `load` hides the member functions of that name.
    if (const auto *profile = std::get_if<ProfileRef>(&load.source))
        co_return co_await this->load(*profile, load, reopening);
    if (const auto *backup = std::get_if<Backup>(&load.source))
        co_return co_await this->load(*backup);
    co_return co_await this->load(Undo());
}

QCoro::Task<LoadOutcome> Loading::load(ProfileRef ref, LoadRequest load, bool reopening)
{
    Messages &messages = m_common.messages;
    LoadOutcome outcome;
    Profile profile;
    try {
        profile = co_await asStored(ref.file);
        // Looked at after the read, since Pro Tools may have started during it. The throw ends in
        // the handler below, before anything is written.
        if (isRunning()) throw PrefsError::proToolsRunning();
        outcome = co_await write(profile, load);
        if (load.only) m_common.showing.change([](Page &page) { page.included = {}; });
    } catch (const Failure &failure) {
        outcome.error = whyNot(failure);
        messages.showError("Couldn't load " + quoted(ref.name), *outcome.error);
        co_return outcome;
    }
    // The Mac's own settings belong to a whole profile, so a load of chosen settings leaves them
    // alone. Those that fail join the skipped ones and show up in `problems()`.
    if (!load.only) {
        const LiveOutcome mac = co_await m_live.applyLive(profile, LiveSettings::OnlyMac);
        for (const LiveEngine::Skip &failed : mac.failed)
            outcome.skipped << MergeEngine::Skip{m_live.nameOf(failed.id), failed.reason};
    }

    const LoadReport report = LoadReport::of(outcome, profile.name, reopening);
    messages.say(report.status);
    // When the person previewed the changes and loaded at once, the result appears as an alert;
    // otherwise it goes out as a notification. An empty title means that nothing was written, and
    // then neither appears.
    if (load.previewed && load.how == How::Now && !report.title.isEmpty())
        messages.show(withUndo(outcome, report));
    else if (!report.title.isEmpty())
        messages.notify(report.title, report.body);
    // The room's load at a quit, which nobody chose, comes with each of them.
    const QStringList problems = outcome.problems();
    if (!problems.isEmpty() && (outcome.written || load.how))
        messages.start(m_scope, offerToShow(ref.file, problems), report.status);
    // What could be undone until now belongs to an earlier load. It is forgotten before the new
    // EuControl load starts, so that nothing which that one leaves behind is lost.
    m_surfaces.forgetUndo();
    messages.start(m_scope, m_surfaces.loadEuControl(profile, load.only),
                   "Couldn't load " + quoted(profile.name) + "'s EuControl settings");
    co_return outcome;
}

QCoro::Task<LoadOutcome> Loading::write(Profile profile, LoadRequest load)
{
    const auto &only = load.only;
    // A load of chosen settings keeps the rest of the earlier queue, which `queueForWindow` merges
    // in, so that queue must be readable. A whole load replaces it and can go on without.
    if (!co_await m_prefs.recalled() && only)
        throw Failure("What earlier loads left for Pro Tools' Preferences window can't be read "
                      "now, and would be lost.");
    // The plan has to be measured against the file as it is now. If the file isn't whole, the load
    // stops here, before any write.
    co_await m_prefs.reload();
    if (const auto why = m_prefs.now()->whyNotWhole()) throw Failure(*why);
    const auto comparison = m_prefs.compare();
    const DivertedPlan diverted =
        divertToWindow(comparison->profilePlan(profile, only), profile, *comparison, !only);
    const MergeEngine::Plan &plan = diverted.plan;

    // Example: 4 changed preferences, 1 changed file and 2 settings for the window give `written`
    // 5 and `queued` 2.
    LoadOutcome outcome{.written = int(plan.changes.size() + plan.fileChanges.size()),
                        .queued = int(diverted.queue.settings.size()),
                        .notLoaded = diverted.notLoaded};
    for (const MergeEngine::Skip &skip : plan.skipped)
        if (skip.reason.contains("not installed on this Mac"))
            outcome.leftOut << skip.label;
        else
            outcome.skipped << skip;
    // The order matters: `writePlan` still needs the old `lastLoadedProfile` for the backup's
    // label and the undo. If it throws, the queue and that setting stay as they were.
    if (outcome.written) outcome.notReadBack = co_await writePlan(plan, profile.name, load.before);
    queueForWindow(diverted.queue, only);
    if (outcome.written || outcome.queued) m_common.settings.lastLoadedProfile.set(profile.name);
    co_return outcome;
}

PrefsWriter Loading::prefsWriter() const
{
    const auto prefs = m_prefs.now();
    return {m_common.mac, m_common.writer, *prefs->engine, m_common.maps.schema, prefs->path};
}

// With the profile that the backup holds.
QString Loading::backupLabel(const QString &reason) const
{
    // With Anna loaded last, "before loading Ben" becomes "Anna · before loading Ben"; with none,
    // the reason stands alone.
    const auto last = m_common.settings.lastLoadedProfile.value();
    return (last ? *last + " · " : QString()) + reason;
}

// Labels of what didn't read back.
QCoro::Task<QStringList> Loading::writePlan(MergeEngine::Plan plan, QString profile,
                                            std::optional<Before> before)
{
    // Shared with the lambda, which fills it in as soon as the writer has receipts, so they are at
    // hand here even if the write fails afterwards.
    const auto undo = std::make_shared<SafeWriter::Receipts>();
    const auto remember = [&, path = m_prefs.path()] {
        setLast(Last{path, *undo, before, m_common.settings.lastLoadedProfile.value()});
    };
    try {
        co_await m_prefs.write([writer = prefsWriter(), plan, file = m_prefs.now()->file,
                                label = backupLabel("before loading " + profile), undo,
                                unfinished = m_unfinished]() mutable {
            // Ends the unfinished note however the lambda is left, by return or by throw. If the
            // program itself ends before that, the note remains for `putRight` to find.
            const Subscription over([&] { unfinished.end(); });
            writer.write(plan, *file, label, {}, [&](const SafeWriter::Receipts &receipts) {
                *undo = receipts;
                unfinished.begin(receipts);
            });
        });
    } catch (const ReplaceError &error) {
        if (!error.asBefore) remember(); // an undo can still put it right
        throw;
    }
    remember();
    try {
        co_await m_prefs.reload();
    } catch (const NoAnswer &) {
        co_return QStringList(); // the writer has read it back
    }
    // Compares the plan with what the reload has just found; without a file there is nothing to
    // compare, and the list is empty.
    const auto file = m_prefs.now()->file;
    co_return file ? prefsWriter().notAsWritten(plan, *file) : QStringList();
}

// A load of some settings leaves the profile's others waiting.
void Loading::queueForWindow(const WindowQueue &more, const std::optional<QSet<QString>> &only)
{
    WindowQueue queue = more;
    const auto before = m_prefs.windowQueue();
    // Example: volume and colour of Anna wait, and a load of only colour from Anna follows. Volume
    // is carried over, while colour is left to the new queue, even if that has no entry for it. A
    // queue from another profile is not carried over.
    if (only && before && sameIgnoringCase(before->profile, more.profile))
        for (const auto &[label, value] : before->settings.asKeyValueRange())
            if (!only->contains(label)) queue.settings.insert(label, value);
    m_prefs.setWindowQueue(queue.settings.isEmpty() ? std::nullopt : std::optional(queue));
}

void Loading::setLast(std::optional<Last> last)
{
    // Keeps the files that an undo of this load needs. Assigning also lets go of those held for
    // the load before, and without a `last` none are held.
    m_keptBackups = m_common.writer.keep(last ? last->replaced : SafeWriter::Receipts());
    m_last = std::move(last);
    m_common.messages.withdrawUndo();
}

// What the last load left to the window isn't wanted any more.
void Loading::forgetQueue()
{
    m_prefs.setWindowQueue(std::nullopt);
    m_prefs.reload();
}

QCoro::Task<LoadOutcome> Loading::load(Backup backup)
{
    LoadOutcome outcome;
    try {
        co_await m_prefs.write([writer = prefsWriter(), file = backup.file,
                                label = backupLabel("before reverting to a backup")]() mutable {
            writer.restore(file, label);
        });
    } catch (const Failure &failure) {
        outcome.error = whyNot(failure);
        m_common.messages.showError("Couldn't revert to the backup", *outcome.error);
        co_return outcome;
    }
    // A backup stands for no profile. This comes after the write, whose own backup label still
    // names the one that was there.
    m_common.settings.lastLoadedProfile.set(std::nullopt);
    forgetQueue();
    m_common.messages.say("Reverted to " + backup.name);
    m_common.messages.notify("Reverted to " + backup.name,
                             "Pro Tools will use these settings the next time it starts.");
    co_return outcome;
}

QCoro::Task<LoadOutcome> Loading::load(Undo)
{
    LoadOutcome outcome;
    // A copy, because `setLast` empties `m_last` below while `loaded` and `before` are still
    // needed.
    const auto last = m_last.value();
    try {
        if (!last) throw Failure("There is no load to undo.");
        if (last->file != m_prefs.path())
            throw Failure("It was made in “" + last->file + "”, and another file is in use now.");
        co_await m_prefs.write([writer = prefsWriter(), replaced = last->replaced,
                                unfinished = m_unfinished]() mutable {
            const Subscription over([&] { unfinished.end(); });
            unfinished.beginUndo(replaced);
            writer.undo(replaced);
        });
    } catch (const Failure &failure) {
        outcome.error = failure.text();
        m_common.messages.showError("Couldn't restore the previous preferences", *outcome.error);
        co_return outcome;
    }
    // `loaded` is read before the setting goes back. With Anna loaded over Ben, it holds Anna
    // while the setting returns to Ben, and `cancelled` is notified only if Anna is still the
    // current one.
    const auto loaded = m_common.settings.lastLoadedProfile.value(), now = m_signedIn.now().current;
    m_common.settings.lastLoadedProfile.set(last->loaded);
    setLast({});
    forgetQueue();
    if (last->before && now && loaded && sameIgnoringCase(*now, *loaded)) // nobody else since
        cancelled.notify(last->before, true);
    m_common.messages.say("Previous preferences restored");
    m_common.messages.notify(
        "Previous preferences restored",
        "Pro Tools' preferences are back to how they were before the last load.");
    co_await m_surfaces.undoEuControlLoad();
    co_return outcome;
}

QCoro::Task<> Loading::putRight()
{
    if (!m_unfinished.exists()) co_return;
    const Subscription turn = co_await m_file.enter(m_scope);
    // Whether Pro Tools runs is asked after the gate, because it may have started during the wait.
    const auto found = co_await m_prefs.write([unfinished = m_unfinished, mayWrite = !isRunning()] {
        return unfinished.putRight(mayWrite);
    });
    if (!found) co_return;
    // What couldn't be put back becomes the last load, so the person can still undo it. `before`
    // stays empty: the receipts don't tell who was current.
    if (!found->isPutBack)
        setLast(
            Last{m_prefs.path(), found->replaced, {}, m_common.settings.lastLoadedProfile.value()});
    m_common.messages.showCutShort("Pro Tools' preferences", found->isPutBack);
    co_await m_prefs.reload();
}

// Takes its arguments by value, because it is started on its own and may still wait for the answer
// after the load has returned.
QCoro::Task<> Loading::offerToShow(QString file, QStringList notLoaded)
{
    const Answer answer =
        co_await m_common.messages.ask(m_scope, Questions::showSkipped(notLoaded));
    if (!Questions::yes(answer)) co_return;
    // The profile is selected first, so that the differences shown are those of the profile just
    // loaded.
    m_library.select(file);
    m_common.showing.showDifferences();
    m_prefs.reload();
    m_common.showing.open(Window::Main);
}
