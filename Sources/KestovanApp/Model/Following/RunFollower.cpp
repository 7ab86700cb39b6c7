#include "KestovanApp/Model/Following/RunFollower.h"

using Questions::counted, Questions::quoted;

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
        m_loading.queueAfterTrash(lost.load->load);
    else
        m_common.messages.showError(
            loadLabel(lost.load->load) + " wasn't loaded",
            "Pro Tools was reopened before its preferences could be written, so nothing was "
            "changed. Load it again - it will go in the next time Pro Tools quits.");
}

QCoro::Task<> RunFollower::becomeReady()
{
    const Run then = m_common.proTools.now();
    const QString before = m_common.messages.sessionStatus();
    co_await m_common.proTools.whenProToolsReady(m_scope, "reading its menus");
    if (m_common.proTools.now().number != then.number) co_return;
    if (m_common.messages.sessionStatus().startsWith("Waiting for Pro Tools to finish starting"))
        m_common.messages.say(before);
    co_await m_live.refreshLive();
}

QCoro::Task<> RunFollower::proToolsLaunched()
{
    const bool follows = m_common.settings.watchSessions.value();
    m_common.messages.say("Pro Tools is open - no session yet");
    if (m_trash.value()) {
        m_trash = std::nullopt;
        m_common.messages.showError("Preferences not trashed",
                                    "Pro Tools was started again first. Nothing was changed.");
    }
    m_signedIn.setKey({});
    m_signedIn.forgetRun();
    m_capture.forgetAtQuit();
    m_sessions.forgetRun();
    m_ending = false;
    keepOrTell(m_loading.take());
    m_current.clearWatchedProfile();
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
    const auto current = m_signedIn.now().current;
    const auto profile = current ? m_library.storedProfile(*current) : std::nullopt;
    if (!profile || !m_common.settings.watchSessions.value()) return;
    const int count = m_current.watchProfile(*profile, Because::Loaded);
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
        m_sessions.forget();
        m_signedIn.setKey({});
        m_current.clearWatchedProfile();
        m_common.messages.say(running ? "Passive - Pro Tools is open" : "Pro Tools is closed");
    }
    m_common.proTools.observeSessions(follow);
}

QCoro::Task<> RunFollower::proToolsQuit()
{
    const auto loading = m_common.messages.loading();
    const Run quit = m_common.proTools.now();
    m_ending = true;
    m_loading.proToolsQuit();
    m_sessions.forgetRun();
    m_common.messages.say("Pro Tools is closed");
    m_rigs.refreshRig(false);
    m_common.messages.start(m_scope, m_live.refreshLive(), "Live settings");
    m_common.messages.start(m_scope, m_prefs.reloadPluginCatalog(), "Plug-ins");
    if (!co_await m_common.proTools.prefsWritten(m_scope)) co_return; // its start took over
    co_await m_common.messages.quiet(m_scope);
    if (!m_common.proTools.still(quit)) co_return;
    co_await quitWork(quit);
    m_prefs.reload();
}

QCoro::Task<> RunFollower::quitWork(Run quit)
{
    const auto isOver = [&] { return !m_common.proTools.still(quit); };
    m_changes.proToolsEnded();
    co_await m_capture.updateAtQuit();
    if (isOver()) co_return;
    m_ending = false;
    if (const auto trash = m_trash.value()) {
        m_trash = std::nullopt;
        co_await performTrash(*trash, m_loading.take());
        co_return;
    }
    m_prefs.keepVersionSample();
    if (co_await m_capture.offerUpdateForNewVersion()) m_current.clearWatchedProfile();
    if (isOver()) co_return;
    co_await offerToLeavers(m_loading.waiting(), quit);
    if (isOver()) co_return;
    if (co_await continueLoad(m_loading.take(), quit)) co_return;
    const auto watched = m_current.watched();
    if (m_common.settings.watchSessions.value() && watched &&
        !co_await offerChanges(*watched, quit))
        co_return; // the room would lose them
    if (isOver()) co_return;
    const bool skip = std::exchange(m_skipRoomOnce, false);
    if (skip || !m_common.settings.loadRoomAtQuit.value()) co_return;
    co_await m_room.resetRoomAtQuit();
}

QCoro::Task<bool> RunFollower::continueLoad(Waiting waiting, Run quit)
{
    if (!waiting.load && !waiting.restart) co_return false;
    if (waiting.load) {
        const LoadRequest &load = waiting.load->load;
        const auto *profile = std::get_if<ProfileRef>(&load.source);
        const auto watched = m_current.watched();
        if (profile && watched && watched->profile.file == profile->file)
            m_current.clearWatchedProfile();
        co_await m_loading.run(load, waiting.restart.has_value());
    }
    if (waiting.restart && m_common.proTools.still(quit))
        m_common.proTools.launch(waiting.restart->session);
    co_return true;
}

// Somebody else's preferences come next, or somebody else works here now.
QCoro::Task<> RunFollower::offerToLeavers(Waiting waiting, Run quit)
{
    m_prefs.reload();
    const auto watched = m_current.watched();
    const QStringList worked = m_signedIn.now().worked;
    for (const QString &name : worked) {
        const auto profile = m_library.storedProfile(name);
        const bool isCurrent = profile && watched && watched->profile.file == profile->file;
        // All that their profile lacks is asked about together; or they only came to load it.
        if (!profile || (isCurrent && (!waiting.load || name != worked.first()))) continue;
        const Unkept changed = m_changes.unkept(*profile, true);
        if (changed.prefs.isEmpty()) continue;
        const QSet<QString> labels(changed.prefs.begin(), changed.prefs.end());
        const QString what =
            quitOnlyLabels().contains(labels) ? "favorites and shortcuts" : "preferences";
        const Answer answer = co_await m_common.messages.ask(
            m_scope, Questions::saveChanged(what.left(1).toUpper() + what.mid(1),
                                            profile->profile.name, changed.titles));
        if (!m_common.proTools.still(quit)) co_return;
        if (!Questions::yes(answer))
            m_changes.leave(*profile, changed);
        else
            co_await m_capture.savePrefs(
                *profile, labels,
                Capture::Note{"Saved " + what + " to " + quoted(profile->profile.name),
                              "Changed: " + changed.titles.join(", ") + "."},
                changed.from);
    }
}

// "3 changed preferences and 1 changed live setting"
static QString changesText(int prefs, qsizetype eucon, qsizetype live)
{
    QStringList what;
    if (prefs) what << counted(prefs, "changed preference");
    if (eucon) what << counted(eucon, "changed EuControl setting");
    if (live) what << counted(live, "changed live setting");
    return what.join(" and ");
}

QCoro::Task<bool> RunFollower::offerChanges(Watched watched, Run quit)
{
    const auto profile = m_library.at(watched.profile.file);
    if (!profile) co_return true;
    m_prefs.reload();
    if (!m_prefs.now()->file) co_return true;
    const QString name = profile->profile.name;
    const Unkept changed = m_changes.unkept(*profile, !watched.askAtQuit);
    if (watched.created) // it began as Pro Tools was: so it goes on
        co_return co_await keepChanges(*profile, {Questions::AtQuitAnswer::Update}, changed);
    const auto tell = [&](const QString &what, qsizetype count) {
        m_common.messages.say(what + (count == 1 ? " differs from " : " differ from ") +
                              quoted(name));
    };
    const int prefs = int(changed.prefs.size() + changed.eucon), live = int(changed.live.size());
    if (!prefs && !live) {
        if (const int left = m_prefs.compare()->differences(profile->profile).count)
            tell(counted(left, "preference"), left);
        else
            m_common.messages.say("Pro Tools matches " + quoted(name));
        m_current.clearWatchedProfile();
        co_return true;
    }
    m_current.expect(prefs);
    QStringList parts;
    if (prefs) parts << counted(prefs, "preference");
    if (live) parts << counted(live, "live setting");
    tell(parts.join(" and "), prefs + live);
    if (!m_current.hasKey()) co_return true;

    const auto room =
        m_common.settings.loadRoomAtQuit.value() ? m_library.roomDefault() : std::nullopt;
    const Questions::QuitFacts facts{
        .profile = name,
        .prefs = prefs,
        .live = live,
        .what = changesText(int(changed.prefs.size()), changed.eucon, live),
        .room = room ? std::optional(room->profile.name) : std::nullopt,
        .manualChangesDone = watched.manualChangesDone};
    const auto answer = Questions::quitChangesAnswer(
        co_await m_common.messages.ask(m_scope, Questions::quitChanges(facts)), facts);
    if (!m_common.proTools.still(quit)) co_return true;
    co_return co_await keepChanges(*profile, answer, changed);
}

QCoro::Task<bool> RunFollower::keepChanges(StoredProfile profile, Questions::AtQuitAnswer answer,
                                           Unkept changed)
{
    const QString name = quoted(profile.profile.name);
    const bool prefs = !changed.prefs.isEmpty() || changed.eucon;
    if (answer.what == Questions::AtQuitAnswer::Ignore) {
        m_changes.leave(profile, changed);
        m_current.keepWatching();
        co_return true;
    }
    if (answer.what == Questions::AtQuitAnswer::Revert) {
        if (prefs)
            co_await m_current.answer(PrefsAnswer::Load);
        else
            m_current.clearWatchedProfile();
        co_return true;
    }
    const bool takesLive = answer.live && !changed.live.isEmpty(),
               takesPrefs = answer.prefs && prefs;
    if (takesLive) {
        const Saved saved = co_await m_live.saveLiveValues(profile, changed.live);
        if (!saved) {
            m_common.messages.showError("Couldn't update " + name, saved.why);
            co_return false;
        }
        profile = saved.profile;
        if (!takesPrefs)
            m_common.messages.notify("Updated " + name,
                                     "Saved " + counted(changed.live.size(), "live setting") + ".");
    }
    if (takesPrefs && !co_await m_capture.savePrefs(profile, changed.only, {}, changed.from))
        co_return false;
    m_current.clearWatchedProfile();
    co_return true;
}
