/*
 * Moves chosen preference files to the Trash, which has to happen while Pro Tools is closed.
 * startTrash() does it at once if Pro Tools is closed and no load is ending; otherwise it leaves
 * the request in m_trash, to be carried out after the quit. performTrash() then trashes, loads a
 * profile if one was asked for, reports, and reopens Pro Tools if wanted. pendingTrash() shows the
 * request for as long as it waits.
 */
#include "KestovanApp/Model/Following/RunFollower.h"

#include "KestovanApp/Model/Preferences/TrashService.h"
#include "KestovanKit/Base/TextRules.h"
#include "KestovanKit/Preferences/ProTools.h"

bool RunFollower::isClosed() const
{
    return !ProTools::isRunning(m_common.mac.workspace);
}

QList<StoredProfile> RunFollower::trashStartChoices() const
{
    QList<StoredProfile> choices;
    // The Room Default is left out here and put in front after the sort, so its name doesn't
    // decide its place.
    for (const StoredProfile &profile : m_library.profiles())
        if (!m_library.isRoom(profile.file)) choices << profile;
    const FinderOrder order;
    std::stable_sort(choices.begin(), choices.end(),
                     [&](const StoredProfile &a, const StoredProfile &b) {
                         return order(a.profile.name, b.profile.name);
                     });
    if (const auto room = m_library.roomDefault()) choices.prepend(*room);
    return choices;
}

QCoro::Task<> RunFollower::startTrash(TrashRequest request)
{
    if (request.items.isEmpty()) co_return;
    const Turn turn =
        co_await m_common.proTools.whenTransportStopped(m_scope, "trashing preferences");
    if (turn != Turn::Go) co_return;
    if (isClosed() && !m_loading.isEnding()) {
        co_await performTrash(request);
        co_return;
    }
    if (isClosed()) { // what it writes at its end would come back
        m_trash = request;
        co_return;
    }
    // Noted before the quit, as there is no open session to ask about afterwards.
    const auto session = m_common.proTools.now().session;
    request.session = session ? std::optional(session->file) : std::nullopt;
    // Set before quit() is awaited, so the request is already there when Pro Tools ends.
    m_trash = request;
    m_common.messages.say("Quitting Pro Tools to trash its preferences…");
    // If m_trash no longer equals this request, it was taken or replaced meanwhile, and clearing
    // it or reporting a failure would hit the wrong one.
    if (co_await m_common.proTools.quit(m_scope) || m_trash.value() != request) co_return;
    m_trash = std::nullopt;
    m_common.messages.say("Pro Tools didn't quit - preferences not trashed");
    m_common.messages.notify("Preferences not trashed",
                             "Pro Tools didn't quit. Nothing was changed.");
}

// What the report says about the profile that follows.
QCoro::Task<QString> RunFollower::startAfterTrash(LoadRequest load)
{
    const QString label = loadLabel(load);
    // With the preferences gone there is nothing to load into, so the load is queued. The texts
    // start with a space because they are appended to the report.
    if (!m_prefs.now()->isThere) {
        m_loading.queueAfterTrash(load);
        co_return " " + label + " loads when you next quit Pro Tools.";
    }
    const LoadOutcome loaded = co_await m_loading.run(load);
    co_return loaded.error ? " " + label + " wasn't loaded." : " Loaded " + label + ".";
}

QCoro::Task<> RunFollower::performTrash(TrashRequest request, Waiting waiting)
{
    // Pro Tools may have started again since the request was made; nothing is trashed then, and
    // what waited is handed to keepOrTell().
    if (!isClosed()) {
        keepOrTell(waiting);
        co_return;
    }
    std::optional<LoadRequest> load;
    // A profile chosen in the request wins over a load that was waiting, which is reported as
    // cancelled.
    if (request.start)
        load = LoadRequest{.source = *request.start, .how = How::Now};
    else if (waiting.load)
        load = waiting.load;
    if (request.start && waiting.load)
        m_common.messages.say("Load of " + loadLabel(*waiting.load) +
                              " cancelled - nothing was changed");
    if (waiting.restart) {
        request.reopen = true;
        request.session = waiting.restart->session;
    }
    // Read before trashing, since it is cleared below once the preferences are gone.
    const auto last = m_common.settings.lastLoadedProfile.value();
    const auto [trashed, failed] =
        TrashService::trash(m_common.mac, m_common.writer, request.items,
                            (last ? *last + " · " : QString()) + "before trashing");
    m_prefs.reload();
    // Being in the trashed list isn't enough: the preferences must also be missing after the
    // reload.
    const bool gone = trashed.contains(lastComponent(m_prefs.path())) && !m_prefs.now()->isThere;
    if (gone) m_common.settings.lastLoadedProfile.set({});
    // Lets the next quit leave out the Room Default once, unless a profile follows now anyway.
    m_skipRoomOnce = gone && !load && m_common.settings.loadRoomAtQuit.value();
    QString follows;
    if (load) follows = co_await startAfterTrash(*load);
    m_common.messages.say(
        "Trashed " +
        (trashed.size() == 1 ? trashed.first() : QString::number(trashed.size()) + " items") + "." +
        follows);
    // A failure takes the place of the success notification: with 2 items trashed and 1 failed,
    // the message above says 2 and the error lists the third.
    if (!failed.isEmpty())
        m_common.messages.showError("Some items couldn't be trashed",
                                    failed.join(u'\n') + "\n\nThey were left as they were.");
    else if (!trashed.isEmpty())
        m_common.messages.notify("Pro Tools' preferences trashed",
                                 "Backed up first; they're in the Trash." + follows);
    // Asked again because the load above may have taken a while and Pro Tools may be running by
    // now.
    if (request.reopen && isClosed()) m_common.proTools.launch(request.session);
}
