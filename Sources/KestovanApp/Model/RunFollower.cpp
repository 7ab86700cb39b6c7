#include "KestovanApp/Model/RunFollower.h"

using Questions::counted, Questions::quoted;

RunFollower::RunFollower(Common &common, SignedIn &signedIn, Library &library, ProToolsPrefs &prefs,
                         PrefsWindow &window, LiveSettings &live, Surfaces &surfaces, Rigs &rigs,
                         Capture &capture, Loading &loading, CurrentProfile &current,
                         SessionFollower &sessions, RoomDefault &room)
    : m_common(common), m_signedIn(signedIn), m_library(library), m_prefs(prefs), m_window(window),
      m_live(live), m_surfaces(surfaces), m_rigs(rigs), m_capture(capture), m_loading(loading),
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
    m_prefs.reload();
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
    co_await offerFavorites(m_loading.waiting(), quit);
    if (isOver()) co_return;
    if (co_await continueLoad(m_loading.take(), quit)) co_return;
    const auto watched = m_current.watched();
    if (m_common.settings.watchSessions.value() && watched && watched->askAtQuit)
        co_await offerChanges(quit);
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

// Another profile may have been loaded since the person was asked.
bool RunFollower::holds(const std::shared_ptr<const PrefsSnapshot> &asked, const QString &profile)
{
    m_prefs.reload();
    if (m_prefs.now() == asked) return true;
    m_common.messages.showError("Couldn't update " + quoted(profile),
                                "Pro Tools' preferences have changed since you were asked. Nothing "
                                "was saved.");
    return false;
}

// Favourites, shortcuts and presets are written at the quit: whose session was open first in this
// run made them.
QCoro::Task<> RunFollower::offerFavorites(Waiting waiting, Run quit)
{
    const auto owner = m_signedIn.takeFirstKey();
    const auto profile = owner ? m_library.storedProfile(*owner) : std::nullopt;
    if (!profile) co_return;
    const auto *queued =
        waiting.load ? std::get_if<ProfileRef>(&waiting.load->load.source) : nullptr;
    if (queued && queued->file == profile->file) co_return;
    const auto watched = m_current.watched();
    if (!waiting.load && watched && watched->profile.file == profile->file && m_current.hasKey())
        co_return; // all its changes are asked about together
    m_prefs.reload();
    const auto asked = m_prefs.now();
    const auto compared = m_prefs.compare();
    const auto plan = compared->profilePlan(profile->profile, quitOnlyLabels());
    QStringList labels, titles;
    for (const MergeEngine::Change &change : plan.changes)
        labels << change.setting.label;
    labels += plan.fileChanges.keys();
    if (labels.isEmpty()) co_return;
    for (const QString &label : labels) {
        const Setting *setting = compared->map().setting(label);
        titles << (setting ? compared->displayTitle(*setting) : label);
    }
    const QString name = profile->profile.name;
    const Answer answer =
        co_await m_common.messages.ask(m_scope, Questions::saveFavorites(name, titles));
    if (!Questions::yes(answer) || !m_common.proTools.still(quit) || !holds(asked, name)) co_return;
    co_await m_capture.savePrefs(*profile, QSet<QString>(labels.begin(), labels.end()),
                                 Capture::Note{"Saved favorites and shortcuts to " + quoted(name),
                                               "Changed: " + titles.join(", ") + "."});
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

QCoro::Task<> RunFollower::offerChanges(Run quit)
{
    const auto watched = m_current.watched();
    const auto profile = m_library.at(watched->profile.file);
    if (!profile) co_return;
    if (watched->created) { // it began as Pro Tools was: so it goes on
        co_await m_current.answer(PrefsAnswer::Update);
        co_return;
    }
    m_prefs.reload();
    const auto asked = m_prefs.now();
    if (!asked->file) co_return;
    const QString name = profile->profile.name;
    const int prefs = m_current.differences().count;
    const qsizetype eucon = m_surfaces.changes(profile->profile).size();
    const int both = prefs + int(eucon);
    const QStringList live = m_live.liveChangesAtQuit(profile->profile);
    if (!both && live.isEmpty()) {
        m_common.messages.say("Pro Tools matches " + quoted(name));
        m_current.clearWatchedProfile();
        co_return;
    }
    m_current.expect(both);
    QStringList parts;
    if (both) parts << counted(both, "preference");
    if (!live.isEmpty()) parts << counted(live.size(), "live setting");
    m_common.messages.say(parts.join(" and ") +
                          (both + live.size() == 1 ? " differs from " : " differ from ") +
                          quoted(name));
    if (!m_current.hasKey()) co_return;

    const auto room =
        m_common.settings.loadRoomAtQuit.value() ? m_library.roomDefault() : std::nullopt;
    const Questions::QuitFacts facts{.profile = name,
                                     .prefs = both,
                                     .live = int(live.size()),
                                     .what = changesText(prefs, eucon, live.size()),
                                     .room =
                                         room ? std::optional(room->profile.name) : std::nullopt,
                                     .manualChangesDone = watched->manualChangesDone};
    const auto answer = Questions::quitChangesAnswer(
        co_await m_common.messages.ask(m_scope, Questions::quitChanges(facts)), facts);
    if (!m_common.proTools.still(quit)) co_return;
    if (answer.what == Questions::AtQuitAnswer::Update && !holds(asked, name)) co_return;
    co_await keepChanges(*profile, answer, both, live);
}

QCoro::Task<> RunFollower::keepChanges(StoredProfile profile, Questions::AtQuitAnswer answer,
                                       int prefs, QStringList live)
{
    const QString name = quoted(profile.profile.name);
    if (answer.what == Questions::AtQuitAnswer::Ignore) {
        m_current.keepWatching();
        co_return;
    }
    if (answer.what == Questions::AtQuitAnswer::Revert) {
        if (prefs)
            co_await m_current.answer(PrefsAnswer::Load);
        else
            m_current.clearWatchedProfile();
        co_return;
    }
    const bool takesLive = answer.live && !live.isEmpty(), takesPrefs = answer.prefs && prefs;
    if (takesLive) {
        const Saved saved = m_live.saveLiveValues(profile, live);
        if (!saved)
            m_common.messages.showError("Couldn't update " + name, saved.why);
        else
            profile = saved.profile;
        if (saved && !takesPrefs)
            m_common.messages.notify("Updated " + name,
                                     "Saved " + counted(live.size(), "live setting") + ".");
    }
    if (takesPrefs) co_await m_capture.savePrefs(profile);
    m_current.clearWatchedProfile();
}
