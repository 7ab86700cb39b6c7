/*
 * Follows Pro Tools through its starts and quits and does the work that belongs to each. A start
 * drops what was kept for the last run and begins a new watch. A quit waits until the preferences
 * are written and readable, then saves what is due, and after that trashes, loads or resets the
 * room. Each wait may outlast the run it was for, so the run is noted first and checked
 * afterwards; a newer start takes over.
 */
#include "KestovanApp/Model/Following/RunFollower.h"
#include "KestovanKit/Base/Readable.h"
#include "KestovanKit/Base/TextRules.h"
#include "KestovanKit/Preferences/ProTools.h"

RunFollower::RunFollower(Common &common, SignedIn &signedIn, Library &library, ProToolsPrefs &prefs,
                         PrefsWindow &window, LiveSettings &live, Rigs &rigs, Changes &changes,
                         Capture &capture, Loading &loading, CurrentProfile &current,
                         SessionFollower &sessions, RoomDefault &room)
    : m_common(common), m_signedIn(signedIn), m_library(library), m_prefs(prefs), m_window(window),
      m_live(live), m_rigs(rigs), m_changes(changes), m_capture(capture), m_loading(loading),
      m_current(current), m_sessions(sessions), m_room(room)
{
}

// Pro Tools started again before a load could be written. A load that follows a trash waits for
// the preferences that this run will make.
void RunFollower::keepOrTell(const Waiting &lost)
{
    if (!lost.load) return;
    if (lost.load->followsTrash)
        m_loading.queueAfterTrash(*lost.load);
    else
        m_common.messages.showError(
            loadLabel(*lost.load) + " wasn't loaded",
            "Pro Tools was reopened before its preferences could be written, so nothing was "
            "changed. Load it again - it will go in the next time Pro Tools quits.");
}

QCoro::Task<> RunFollower::becomeReady()
{
    const Run then = m_common.proTools.now();
    co_await m_common.proTools.whenProToolsReady(m_scope, "reading its menus");
    // If another run has begun meanwhile, its own becomeReady reads the menus.
    if (m_common.proTools.now().number == then.number) co_await m_live.refreshLive();
}

QCoro::Task<> RunFollower::proToolsLaunched()
{
    const auto loading = m_common.messages.loading(); // its session may come with it
    const bool follows = m_common.settings.watchSessions.value();
    m_common.messages.say("Pro Tools is open - no session yet");
    // A trash needs Pro Tools closed, so this start cancels it.
    if (m_trash.value()) {
        m_trash = std::nullopt;
        m_common.messages.showError("Preferences not trashed",
                                    "Pro Tools was started again first. Nothing was changed.");
    }
    m_signedIn.setKey({});
    m_capture.forgetAtQuit();
    m_sessions.forgetRun();
    // take hands over the load that waited, so it is told or queued again just once.
    keepOrTell(m_loading.take());
    // Comes before checkPrefsAtLaunch, which may set a new watch for this run.
    m_current.clearWatchedProfile();
    m_changes.surfacesAreOf({}); // until they are loaded in this run
    m_changes.proToolsStarted();
    if (follows)
        checkPrefsAtLaunch();
    else
        m_common.messages.say("Passive - Pro Tools is open");
    co_await becomeReady();
    co_await m_window.afterProToolsStarted();
}

void RunFollower::checkPrefsAtLaunch()
{
    const auto profile = m_library.storedProfile(m_signedIn.now().current);
    // Asked here as well, because applyWatchMode calls this too.
    if (!profile || !m_common.settings.watchSessions.value()) return;
    const int count = m_current.watch(*profile);
    if (count)
        m_common.messages.say(counted(count, "preference") +
                              (count == 1 ? " differs from " : " differ from ") +
                              quoted(profile->profile.name));
}

void RunFollower::applyWatchMode(bool follow)
{
    m_common.settings.watchSessions.set(follow);
    const bool running = m_common.proTools.now().running;
    if (follow) {
        m_common.messages.say(running ? QString() : QString("Pro Tools is closed"));
        if (running) checkPrefsAtLaunch();
    } else {
        // Passive mode ends everything tied to a person: the session's state, the key and the
        // watch.
        m_sessions.forget();
        m_signedIn.setKey({});
        m_current.clearWatchedProfile();
        m_common.messages.say(running ? "Passive - Pro Tools is open" : "Pro Tools is closed");
    }
    m_common.proTools.observeSessions(follow);
}

// Something may hold on to it. Until then changes would count as none, and be replaced.
QCoro::Task<> RunFollower::readable(Run quit)
{
    const Mac &mac = m_common.mac;
    // One look a second for as long as this quit lasts. Looks 1 to 9 need EuControl's settings to
    // be readable too; from look 10 on the preferences alone are enough. If even they can't be
    // read at look 10, that is told once and the looking goes on.
    for (int looks = 1; m_common.proTools.still(quit); ++looks) {
        try {
            Readable::fileUnlessMissing(mac.files, ProTools::defaultPrefs(mac.places),
                                        FileOps::anySize);
            // Pro Tools may have to start again, whatever holds on to EuControl's.
            if (looks < 10) EuControl::read(mac.files, EuControl::Paths::standard(mac.places));
            co_return;
        } catch (const FileError &error) {
            if (looks == 10)
                m_common.messages.showError(
                    "What was changed can't be read",
                    error.text() + " Nothing is saved or loaded until it can be read.");
        } catch (const Failure &) {
            co_return; // it is damaged, and stays so
        }
        co_await mac.clock.sleep(m_scope, std::chrono::seconds(1));
    }
}

QCoro::Task<> RunFollower::proToolsQuit()
{
    const auto loading = m_common.messages.loading();
    const Run quit = m_common.proTools.now();
    // Comes before the first wait, so that the loads know of the quit before anything else can
    // run.
    m_loading.proToolsQuit();
    m_sessions.forgetRun();
    m_common.messages.say("Pro Tools is closed");
    m_rigs.refreshRig(false);
    m_common.messages.start(m_scope, m_live.refreshLive(), "Live settings");
    m_common.messages.start(m_scope, m_prefs.reloadPluginCatalog(), "Plug-ins");
    if (!co_await m_common.proTools.prefsWritten(m_scope)) co_return; // its start took over
    co_await m_common.messages.quiet(m_scope);
    co_await readable(quit);
    // readable also returns when Pro Tools has started again, so the run must be checked once
    // more.
    if (!m_common.proTools.still(quit)) co_return;
    co_await quitWork(quit);
    m_prefs.reload();
}

// Favorites and shortcuts that follow an update may be somebody else's, who has worked since: then
// it is asked, as about all that several may have changed.
void RunFollower::askForThoseAtQuit()
{
    const auto due = m_capture.atQuit();
    const auto isOther = [&](const StoredProfile &one) {
        return !sameIgnoringCase(one.profile.name, due->profile.name);
    };
    // due is tested first, since isOther dereferences it. If nobody else has worked, the update at
    // the quit stays as planned.
    if (!due || std::ranges::none_of(m_changes.worked(), isOther)) return;
    m_changes.works(due->profile.name);
    m_capture.forgetAtQuit();
}

// Updates are saved before anything is loaded or trashed, as both replace the preferences they are
// read from.
QCoro::Task<> RunFollower::quitWork(Run quit)
{
    const auto isOver = [&] { return !m_common.proTools.still(quit); };
    m_changes.proToolsEnded();
    askForThoseAtQuit();
    co_await m_capture.updateAtQuit();
    if (isOver()) co_return;
    const Waiting waiting = m_loading.take();
    // A trash takes over the waiting load and restart, and neither the offers nor the room reset
    // follow.
    if (const auto trash = m_trash.value()) {
        m_trash = std::nullopt;
        m_changes.asked();
        co_await performTrash(*trash, waiting);
        co_return;
    }
    m_prefs.keepVersionSample();
    // Not waited for, so an open question doesn't hold up the load or the reset below.
    m_common.messages.start(m_scope, offerAll(offers(waiting), quit, bool(waiting.load)),
                            "Couldn't save what was changed");
    if (co_await continueLoad(waiting, quit) || isOver()) co_return;
    // The skip is used up by the first quit that gets this far, even if the setting is off.
    const bool skip = std::exchange(m_skipRoomOnce, false);
    if (skip || !m_common.settings.loadRoomAtQuit.value()) co_return;
    co_await m_room.resetRoomAtQuit();
}

QCoro::Task<bool> RunFollower::continueLoad(Waiting waiting, Run quit)
{
    if (!waiting.load && !waiting.restart) co_return false;
    if (waiting.load) {
        const auto *profile = std::get_if<ProfileRef>(&waiting.load->source);
        // The question about this profile is answered by loading it, so its watch ends first.
        if (profile && m_current.isWatched(*profile)) m_current.clearWatchedProfile();
        const LoadOutcome loaded =
            co_await m_loading.run(*waiting.load, waiting.restart.has_value());
        if (!loaded.error) m_skipRoomOnce = false; // no fresh preferences are left to keep
    }
    // The restart doesn't depend on how the load went, but it is left out if Pro Tools has been
    // started meanwhile.
    if (waiting.restart && m_common.proTools.still(quit))
        m_common.proTools.launch(waiting.restart->session);
    // True even after a failed load: the person's own request keeps the room reset from following.
    co_return true;
}
