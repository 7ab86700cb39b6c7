/*
 * Arranges, reads and stores the Finder windows of profiles, and reports through the app's
 * messages. Work on the Finder passes through m_gate, whose pass is held until the FinderControl
 * call is done, as that class can't do two things at once. Arranging and opening first wait for
 * the transport to stop, before they ask for the gate, so that reading windows isn't held up by
 * that wait. Changes to a stored layout go through changeFinderLayout, which edits the library's
 * profile instead of writing back a copy.
 */
#include "KestovanApp/Model/Finder/FinderWindows.h"

#include "KestovanApp/Model/Profiles/SaveReport.h"
#include "KestovanKit/Base/TextRules.h"

static const QString unreadable = QStringLiteral("Couldn't read Finder's windows");

// m_looks is declared before m_reachable, so it exists by the time the callback can run and
// outlives the subscription. Keep that order in the header.
FinderWindows::FinderWindows(Common &common, Library &library)
    : m_common(common), m_library(library), m_finder(common.mac, common.reachability),
      m_gate(common.mac.clock), m_reachability(common.mac),
      m_reachable(m_reachability.changed.subscribe([this] { lookAgain(); }))
{
}

int FinderWindows::screenCount() const
{
    return int(m_common.mac.screens.all().size());
}

bool FinderWindows::isFolder(const QString &path)
{
    // The value isn't used, but reading it makes a binding that calls this depend on m_looks,
    // which lookAgain changes; without it a view would keep its old answer.
    m_looks.value();
    return m_reachability.folderIsThere(expandedPath(path, m_common.mac.places.home()));
}

// A layout without windows can still have work, namely closing what is open. The closed ones are
// then the main count and aren't told a second time as "other".
static QString report(const FinderControl::Result &result, bool hasWindows, const QString &name)
{
    const auto windows = [](qsizetype count) { return counted(count, "Finder window"); };
    const QString person = " for “" + name + "”";
    QString text = hasWindows ? "Arranged " + windows(result.arranged.size()) + person
                              : "Closed " + windows(result.closed) + person;
    if (hasWindows && result.closed) text += ", closed " + counted(result.closed, "other");
    if (!result.missing.isEmpty()) text += " - not found: " + result.missing.join(", ");
    if (result.leftOut)
        text += " - left out " + windows(result.leftOut) + ", as at most " +
                QString::number(FinderControl::mostFolders) + " folders open at once";
    return text;
}

// Taking the entry out and reading its `quiet` go together, as a later request may have changed it
// while this one waited. False when the entry is already gone, which makes a second call harmless.
bool FinderWindows::stopWaiting(int number)
{
    for (qsizetype i = 0; i < m_waiting.size(); ++i)
        if (m_waiting[i].number == number) return m_waiting.takeAt(i).quiet;
    return false;
}

QCoro::Task<Outcome> FinderWindows::arrangeFinder(Profile profile, bool quiet, bool onLoad)
{
    // Only the last one counts. With A, B waiting, another A must run as well, or B's windows
    // would be what remains.
    Waiting *last = m_waiting.isEmpty() ? nullptr : &m_waiting.last();
    if (last && last->name == profile.name &&
        last->layout == encode(profile.finder.value_or(FinderLayout()))) {
        // One request that wants the notification is enough for it to be shown. The pointer into
        // m_waiting is used before anything is awaited, while the list can't change.
        last->quiet = last->quiet && quiet;
        co_return Outcome{};
    }
    const auto result = co_await arrange(profile, quiet, onLoad);
    // Nothing to do, or the turn didn't come: neither is a failure.
    if (!result) co_return Outcome{};
    if (result->error) co_return Outcome{false, *result->error};
    co_return Outcome{true, report(*result, !profile.finder->isEmpty(), profile.name)};
}

QCoro::Task<std::optional<FinderControl::Result>> FinderWindows::arrange(Profile profile,
                                                                         bool quiet, bool onLoad)
{
    const FinderLayout layout = profile.finder.value_or(FinderLayout());
    if (!layout.hasWork() || (onLoad && !layout.openOnLoad)) co_return std::nullopt;
    const Waiting wanted{++m_lastNumber, profile.name, encode(layout), quiet};
    m_waiting << wanted;
    // Covers the ways out before the gate. An entry left behind would make later equal requests
    // join one that never runs.
    const auto gone = qScopeGuard([&] { stopWaiting(wanted.number); });
    const Turn turn = co_await m_common.proTools.whenTransportStopped(
        m_scope, QStringLiteral("arranging Finder windows"));
    if (turn != Turn::Go) co_return std::nullopt;
    const Subscription pass = co_await m_gate.enter(m_scope);
    // Taken off the list before the work starts: an equal request that arrives from now on gets a
    // run of its own, since the person may have moved windows that this run has already dealt
    // with.
    const bool silent = stopWaiting(wanted.number);
    const auto result = co_await m_finder.apply(m_scope, layout);
    if (result.error) {
        m_common.messages.showError("Couldn't arrange Finder windows", *result.error);
        co_return result;
    }
    m_common.messages.say(report(result, !layout.isEmpty(), profile.name));
    // The notification is for missing folders alone; the message above is shown even when the
    // request is quiet.
    if (!result.missing.isEmpty() && !silent)
        m_common.messages.notify("Some folders weren't found",
                                 result.missing.join(", ") + " - is the drive connected?");
    co_return result;
}

QCoro::Task<FinderLayout> FinderWindows::capture()
{
    const Subscription pass = co_await m_gate.enter(m_scope);
    // Awaited here instead of handing the task on, so that the pass is kept until the windows are
    // read.
    co_return co_await m_finder.capture(m_scope);
}

// `change` gets the layout of the profile that the library is editing, or an empty one. A layout
// left without work is stored as none at all.
QCoro::Task<Saved> FinderWindows::changeFinderLayout(StoredProfile profile,
                                                     std::function<void(FinderLayout &)> change)
{
    co_return co_await m_library.edit(profile, [&](Profile &changed) {
        FinderLayout layout = changed.finder.value_or(FinderLayout());
        change(layout);
        if (layout.isEmpty()) layout.openOnLoad = true; // that was about the windows
        changed.finder = layout.hasWork() ? std::optional(layout) : std::nullopt;
    });
}

QCoro::Task<> FinderWindows::captureFinderLayout(StoredProfile profile)
{
    QList<FinderWindowSpec> windows;
    try {
        windows = (co_await capture()).windows;
    } catch (const Failure &failure) {
        m_common.messages.showError(unreadable, failure.text());
        co_return;
    }
    // Stops here so that an empty desktop doesn't wipe the windows already saved.
    if (windows.isEmpty()) {
        m_common.messages.show({"No Finder windows are open",
                                "Open and arrange the Finder windows you want, then choose Use "
                                "Current Finder Windows again."});
        co_return;
    }
    // Replaces the windows only; the layout's other settings stay as they are in the library.
    const auto change = [&](FinderLayout &layout) { layout.windows = windows; };
    if (savedOrTold(m_common.messages, co_await changeFinderLayout(profile, change)))
        m_common.messages.say("Saved " + counted(windows.size(), "Finder window") +
                              " into the profile");
}

// Reads where the layout's windows are now, then carries the new places over to whatever the
// library holds when saving. Two steps guard against edits made meanwhile: the loop repeats the
// reading until the layout is the one it started from, and the change then matches window by
// window.
QCoro::Task<> FinderWindows::updateFinderPositions(StoredProfile profile)
{
    const auto layoutOf = [](const StoredProfile &one) {
        return one.profile.finder.value_or(FinderLayout());
    };
    if (layoutOf(profile).isEmpty()) co_return;
    FinderControl::Updated updated;
    StoredProfile now;
    try {
        // Held through all repeats and given back at the end of the try block, before anything is
        // saved.
        const Subscription pass = co_await m_gate.enter(m_scope);
        do { // edited meanwhile: read again
            now = m_library.latest(profile);
            updated = co_await m_finder.updatePositions(m_scope, layoutOf(now));
        } while (layoutOf(m_library.latest(profile)) != layoutOf(now));
    } catch (const Failure &failure) {
        m_common.messages.showError(unreadable, failure.text());
        co_return;
    }
    if (updated.count == 0) {
        m_common.messages.show({"None of these folders are open in Finder",
                                "Open them (Open Now), move and resize them in Finder, then choose "
                                "Update Positions."});
        co_return;
    }
    // `before` is the layout that was read, and its windows have the same positions in the list as
    // those in `updated`, so an index found in one is good for the other. A window edited or added
    // since then equals none of them and keeps its place.
    const auto change = [&, before = layoutOf(now).windows](FinderLayout &layout) mutable {
        for (FinderWindowSpec &window : layout.windows) {
            const auto isIt = [&](FinderWindowSpec one) {
                one.id = window.id; // each reading gives another
                return one == window;
            };
            if (const auto one = std::ranges::find_if(before, isIt); one != before.end()) {
                // With two equal windows for one folder, the first takes entry 0; its path is then
                // cleared, so the second finds entry 1 and gets its own position.
                window = updated.layout.windows[one - before.begin()];
                one->path.clear(); // another may be the same
            }
        }
    };
    if (savedOrTold(m_common.messages, co_await changeFinderLayout(now, change)))
        m_common.messages.say("Updated the positions of " +
                              counted(updated.count, "Finder window"));
}

QCoro::Task<> FinderWindows::chooseFinderFolders(StoredProfile profile)
{
    const QStringList folders = co_await m_common.mac.dialogs.open(
        m_scope, {.message = "Choose folders to open when this profile loads. Each opens in an "
                             "empty spot - move and resize it in Finder, then choose Update "
                             "Positions.",
                  .files = false,
                  .folders = true,
                  .several = true});
    // The profile is fetched again after the dialog, which may have been open for long while the
    // profile was edited.
    co_await addFinderFolders(m_library.latest(profile), folders);
}

QCoro::Task<> FinderWindows::addFinderFolders(StoredProfile profile, QStringList folders)
{
    if (folders.isEmpty()) co_return;
    // `layout` holds the old windows and the new ones, so that each free spot also avoids the
    // folders placed just before it. `added` holds the new ones alone: they are what is appended
    // to the profile and opened.
    FinderLayout layout = profile.profile.finder.value_or(FinderLayout());
    FinderLayout added;
    for (const QString &folder : std::as_const(folders)) {
        FinderWindowSpec window;
        window.path = abbreviatedPath(folder, m_common.mac.places.home());
        window.put(FinderPlaces::freeSpot(layout.windows));
        layout.windows << window;
        added.windows << window;
    }
    const Saved saved = co_await changeFinderLayout(
        profile, [&](FinderLayout &now) { now.windows << added.windows; });
    // A locked profile ends it here. After another failure to save the folders are still opened,
    // but without the hint at the end, since the profile has no windows whose positions could be
    // updated.
    if (!savedOrTold(m_common.messages, saved) && saved.how == Saved::Locked) co_return;

    const Turn turn = co_await m_common.proTools.whenTransportStopped(
        m_scope, QStringLiteral("opening Finder windows"));
    if (turn != Turn::Go) co_return;
    const Subscription pass = co_await m_gate.enter(m_scope);
    const auto result = co_await m_finder.apply(m_scope, added);
    if (result.error)
        m_common.messages.showError("Couldn't open the folder in Finder", *result.error);
    else if (saved)
        m_common.messages.say(QString("Move and resize ") + (folders.size() == 1 ? "it" : "them") +
                              " in Finder, then choose Update Positions");
}
