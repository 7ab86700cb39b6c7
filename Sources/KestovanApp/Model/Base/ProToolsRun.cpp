/*
 * Follows Pro Tools from start to end and keeps one record, m_now, of whether it runs and which
 * session is open. Window notifications and a look every 30 s lead to windowsChanged, which starts
 * lookAtWindows; sessionIs compares the file found with the record and sends the session events. A
 * newly found session is polled by opening until it is ready. Run and session numbers let work
 * that was suspended see that its answer is out of date. Actions that need a stopped transport
 * queue in whenTransportStopped.
 */
#include "KestovanApp/Model/Base/ProToolsRun.h"

#include "KestovanApp/Model/Base/Change.h"
#include "KestovanKit/Base/TextRules.h"
#include "KestovanKit/Preferences/ProTools.h"
#include "KestovanKit/Sessions/SessionFile.h"

using namespace std::chrono_literals;

QString OpenSession::name() const
{
    return fileTitle(file);
}

ProToolsRun::ProToolsRun(Mac &mac, Reachability &reachability, ProToolsMenus &menus, PTSL &ptsl,
                         AppSettings &settings, Messages &messages)
    : m_mac(mac), m_reachability(reachability), m_menus(menus), m_ptsl(ptsl), m_settings(settings),
      m_messages(messages), m_accessibility(menus.isTrusted(false))
{
    // Set without `launched`: a Pro Tools that is already there is run 0 and had no start to tell
    // of.
    change(m_now, [&](Run &run) { run.running = ProTools::isRunning(mac.workspace); });
}

// Neither `starting` nor the session's `opened` is compared, so a session that merely finishes
// opening is still the same.
bool ProToolsRun::still(const Run &then) const
{
    const Run now = m_now;
    return now.number == then.number && now.running == then.running &&
           now.session.has_value() == then.session.has_value() &&
           (!now.session || now.session->number == then.session->number);
}

bool ProToolsRun::checkAccessibility()
{
    m_accessibility = m_menus.isTrusted(false);
    return m_accessibility;
}

void ProToolsRun::requestAccessibility()
{
    m_accessibility = m_menus.isTrusted(true);
    m_mac.workspace.openUrl(
        "x-apple.systempreferences:com.apple.preference.security?Privacy_Accessibility");
}

void ProToolsRun::startWatching()
{
    m_observes = m_settings.watchSessions.value();
    m_launch = m_mac.workspace.launched.subscribe([this](const RunningApp &app) {
        if (app.bundleId != ProTools::bundleId) return;
        began(true);
        m_messages.start(m_scope, attachAfterLaunch(), "Pro Tools");
    });
    m_end = m_mac.workspace.terminated.subscribe([this](const RunningApp &app) {
        if (app.bundleId == ProTools::bundleId) end();
    });
    observeWindows();
    m_messages.start(m_scope, lookRegularly(), "Pro Tools");
    if (m_now.value().running) windowsChanged();
}

void ProToolsRun::observeSessions(bool on)
{
    if (std::exchange(m_observes, on) == on) return;
    if (on) {
        observeWindows();
        windowsChanged();
        return;
    }
    // Forgetting the process as well lets observeWindows attach again when watching is turned back
    // on. Dropping m_opening ends the wait for a session that is still coming up.
    m_windows.clear();
    m_observed = 0;
    m_opening.reset();
    change(m_now, [](Run &run) { run.session.reset(); });
}

void ProToolsRun::observeWindows()
{
    if (!m_observes || !m_menus.isTrusted(false)) return;
    const auto running = m_mac.workspace.running(ProTools::bundleId);
    // Already attached to this process: nothing to do. Another process id means a new run, whose
    // subscriptions replace the old ones below.
    if (running.isEmpty() || running.first().pid == m_observed) return;
    const qint64 pid = running.first().pid;
    Windows windows;
    for (const char *name : {"AXWindowCreated", "AXUIElementDestroyed", "AXMainWindowChanged",
                             "AXFocusedWindowChanged", "AXTitleChanged"})
        if (auto observed = m_mac.accessibility.observe(pid, name, [this] {
                // Each notification replaces the timer of the one before, so a burst ends in one
                // look. Notifications at 0, 0.4 and 0.9 s give a single look at 1.9 s.
                m_debounce = m_mac.clock.after(1s, [this] { windowsChanged(); });
            }))
            windows.push_back(std::move(*observed));
    // Stays 0 when no notification could be had, which makes the next call try again.
    m_observed = windows.empty() ? 0 : pid;
    m_windows = std::move(windows);
}

QCoro::Task<> ProToolsRun::attachAfterLaunch()
{
    // A fresh process may not accept observers yet: ten tries, 2 s apart, then lookRegularly
    // carries on every 30 s.
    for (int tries = 0; tries < 10 && !m_observed; ++tries) {
        co_await m_mac.clock.sleep(m_scope, 2s);
        if (!m_observes) co_return;
        observeWindows();
    }
}

// What no notification told is noticed half a minute later.
QCoro::Task<> ProToolsRun::lookRegularly()
{
    for (;;) {
        co_await m_mac.clock.sleep(m_scope, 30s);
        observeWindows();
        windowsChanged();
    }
}

void ProToolsRun::began(bool starting)
{
    // Both the launch notification and windowsChanged come here; the second finds the run under
    // way and must not count it again.
    if (m_now.value().running) return;
    change(m_now, [&](Run &run) { run = {run.number + 1, true, starting, {}}; });
    launched.notify();
}

void ProToolsRun::end()
{
    m_windows.clear();
    m_observed = 0;
    m_opening.reset();
    m_quietUntil.reset();
    m_sessionModified.reset();
    if (!m_now.value().running) return;
    // The number rises at the end as well as at the start: from run 0, an end gives 1 and the next
    // start 2. Whoever kept an earlier Run can tell even when Pro Tools is back by the time they
    // look.
    change(m_now, [](Run &run) { run = {run.number + 1, false, false, {}}; });
    ended.notify();
}

void ProToolsRun::windowsChanged()
{
    // The order matters: start and end are noticed even without access to the windows or with
    // watching off; the session is looked for after both are granted.
    checkAccessibility();
    const bool running = ProTools::isRunning(m_mac.workspace);
    if (!running) return end();
    began(false);
    if (!m_accessibility || !m_observes) return;
    // With a question up the look is left out but remembered, and catchUp makes up for it.
    m_missed = !m_messages.isQuiet();
    if (m_missed || m_looking) return;
    if (m_quietUntil && m_mac.clock.steady() < *m_quietUntil) return;
    m_quietUntil.reset();
    m_messages.start(m_scope, lookAtWindows(m_scope), "Pro Tools");
}

QCoro::Task<> ProToolsRun::catchUp(Scope &scope)
{
    // A look that is under way may already bring the answer, and two at once would compete over
    // m_looking.
    while (m_looking)
        co_await m_mac.clock.sleep(scope, 200ms);
    if (std::exchange(m_missed, false) && m_observes && m_now.value().running)
        co_await lookAtWindows(scope);
}

QCoro::Task<> ProToolsRun::lookAtWindows(Scope &scope)
{
    const Run then = m_now;
    m_looking = true;
    // Clears the flag however this ends, by failure or cancellation too; a flag left set would
    // stop every later look.
    Subscription looking([this] { m_looking = false; });
    std::optional<QString> file;
    try {
        file = co_await m_menus.patiently(scope, [menus = m_menus] { return menus.openSession(); });
    } catch (const Failure &) {
        co_return; // silence is no closed session
    }
    // The date is needed just to notice a save, so it is asked for when the same file was open
    // before. That may take a while on a server.
    const bool mayBeSaved = file && then.session && then.session->file == *file;
    const auto changed = mayBeSaved ? co_await modified(scope, *file) : std::nullopt;
    // Released before the events go out, so that a listener which calls catchUp doesn't wait for
    // this very look.
    looking.reset();
    // Pro Tools may have quit or been started anew during the waits above; what was seen then says
    // nothing about the present run.
    if (!m_observes || !m_now.value().running || m_now.value().number != then.number) co_return;
    sessionIs(file, changed);
}

void ProToolsRun::sessionIs(const std::optional<QString> &file,
                            const std::optional<QDateTime> &changed)
{
    const auto before = m_now.value().session;
    if (file && before && before->file == *file) {
        // An unreadable date leaves the stored one alone, as the exchange isn't reached. After
        // 10:00, a failed reading and 10:00 again tell of no save; 10:05 does.
        if (before->opened && changed && changed != std::exchange(m_sessionModified, changed))
            sessionSaved.notify(*before);
        return;
    }
    if (!file && !before) return;
    // Ends the wait for the former session before anything is told about the next.
    m_opening.reset();
    m_sessionModified.reset();
    if (!file) return sessionGone();
    const OpenSession session{++m_sessions, *file};
    change(m_now, [&](Run &run) { run.session = session; });
    // The record already holds the new session here, so listeners to the closing of the old one
    // read the new one in now().
    if (before) sessionClosed.notify();
    m_messages.say("Opening " + session.name() + "…");
    m_opening = std::make_unique<Scope>();
    m_messages.start(*m_opening, opening(session), session.name());
}

void ProToolsRun::sessionGone()
{
    change(m_now, [](Run &run) { run.session.reset(); });
    m_messages.say("No session open");
    // Pro Tools' windows flicker while it closes one.
    m_quietUntil = m_mac.clock.steady() + 5s;
    // One second past the quiet time, or windowsChanged would turn this look away as well. It
    // finds a session that was opened in between.
    m_lookAgain = m_mac.clock.after(6s, [this] {
        if (m_now.value().running) windowsChanged();
    });
    sessionClosed.notify();
}

// Whether the session has come up, and no dialog asks for something first.
QCoro::Task<bool> ProToolsRun::isReady()
{
    Scope &scope = *m_opening;
    auto open = co_await m_menus.off(scope, [menus = m_menus] { return menus.isSessionOpen(); });
    if (!open.value_or(false)) {
        // In front, Pro Tools' menus are taken at their word. Behind another program, a "no" or
        // silence from them is checked with PTSL first.
        const auto front = m_mac.workspace.frontmost();
        if (front && front->bundleId == ProTools::bundleId) co_return false;
        open = co_await m_ptsl.isSessionOpen(scope);
        if (!open.value_or(false)) co_return false;
    }
    const auto dialog =
        co_await m_menus.off(scope, [menus = m_menus] { return menus.modalDialog(); });
    co_return !dialog;
}

QCoro::Task<> ProToolsRun::opening(OpenSession session)
{
    // Held to the end of the opening, so questions that use idle stay back meanwhile.
    const auto loading = m_messages.loading();
    Scope &scope = *m_opening;
    for (int looks = 1;; ++looks) {
        co_await m_mac.clock.sleep(scope, 1s);
        if (looks == 61) m_messages.say(session.name() + " is still opening - waiting…");
        if (co_await isReady()) break;
        // Up to 900 looks, at least a second apart: a quarter of an hour or more. Clearing the
        // session afterwards makes the next look take the same file for a new one and begin again.
        if (looks < 900) continue;
        m_messages.say(session.name() + ": still opening - will look again");
        change(m_now, [](Run &run) { run.session.reset(); });
        co_return;
    }
    co_await m_mac.clock.sleep(scope, 1s);
    session.opened = true;
    // The date from which sessionIs tells later saves; read before `opened` is set, because saves
    // count from then on.
    m_sessionModified = co_await modified(scope, session.file);
    change(m_now, [&](Run &run) { run.session = session; });
    sessionOpened.notify(session);
}

// Nothing: it isn't there, or its server doesn't answer.
QCoro::Task<std::optional<QDateTime>> ProToolsRun::modified(Scope &scope, QString file)
{
    try {
        const auto info = co_await m_reachability.on(
            scope, parentFolder(file), [&files = m_mac.files, file] { return files.target(file); });
        co_return info ? std::optional(info->modified) : std::nullopt;
    } catch (const Failure &) {
        co_return std::nullopt;
    }
}

QCoro::Task<QStringList> ProToolsRun::markersInProTools(Scope &scope)
{
    QStringList names;
    try {
        const PTSL::Connection connection = co_await m_ptsl.connect(scope);
        for (const QJsonObject &location : co_await connection.memoryLocations())
            if (const auto name = SessionFile::profileName(location["name"].toString()))
                names << *name;
    } catch (const Failure &) {
        // The session file tells by itself.
    }
    co_return names;
}

QCoro::Task<std::optional<QStringList>> ProToolsRun::markers(Scope &scope, OpenSession session)
{
    const QStringList inProTools = co_await markersInProTools(scope);
    QStringList names;
    try {
        names = co_await m_reachability.atLength(
            scope, parentFolder(session.file), [&files = m_mac.files, file = session.file] {
                return SessionFile::markedProfiles(files, file);
            });
    } catch (const Failure &) {
        co_return std::nullopt;
    }
    // Names are compared by their key but returned as written. One that Pro Tools gives is added
    // when the file has none with the same key.
    QSet<QString> known;
    for (const QString &name : names)
        known << nameKey(name);
    for (const QString &name : inProTools)
        if (const QString key = nameKey(name); !known.contains(key)) {
            known << key;
            names << name;
        }
    co_return names;
}

void ProToolsRun::list()
{
    QStringList labels;
    for (const Waiting *waiting : m_waits)
        if (waiting->listed && !waiting->cancelled) labels << waiting->label;
    m_listed = labels;
}

// False: given up by the person.
QCoro::Task<bool> ProToolsRun::stopped(Scope &scope, Waiting &waiting)
{
    const auto runs = [this] { return ProTools::isRunning(m_mac.workspace); };
    m_transportUnknown = false;
    if (!runs()) co_return true;
    auto busy = co_await m_ptsl.isTransportBusy(scope);
    m_transportUnknown = !busy;
    // No answer at the first question counts as stopped, so that a Pro Tools that can't tell holds
    // nobody up; m_transportUnknown records it.
    if (!busy.value_or(false)) co_return !waiting.cancelled;
    for (int silent = 0; runs();) {
        busy = co_await m_ptsl.isTransportBusy(scope);
        // Once it was known to be busy, silence is borne longer: the fifth unanswered question in
        // a row ends the wait, and any answer starts the count anew.
        if (busy == false || (!busy && ++silent > 4)) break;
        if (busy) silent = 0;
        if (waiting.cancelled) co_return false;
        if (!waiting.listed) {
            waiting.listed = true;
            list();
            m_messages.say("Waiting for Pro Tools to stop before " + waiting.label + "…");
        }
        co_await m_mac.clock.sleep(scope, 1s);
    }
    co_return !waiting.cancelled;
}

QCoro::Task<Turn> ProToolsRun::whenTransportStopped(Scope &scope, QString label, QString once)
{
    for (const Waiting *other : m_waits)
        if (!once.isEmpty() && other->once == once && other->label == label && !other->cancelled)
            co_return Turn::AlreadyWaiting;
    // Lives in this coroutine while m_waits points to it. `listed` is declared later and so
    // destroyed earlier, which takes the pointer out in time.
    Waiting waiting{label, once};
    m_waits.push_back(&waiting);
    const Subscription listed([this, &waiting] {
        m_waits.remove(&waiting);
        if (!waiting.listed || waiting.cancelled) return;
        list();
        if (m_messages.sessionStatus().startsWith("Waiting for Pro Tools to stop"))
            m_messages.say({});
    });
    // What was asked for last has the last word, whoever sees first that it has stopped.
    const auto place = m_turns.enter(scope);
    // The place in the queue is already taken, as a QCoro task starts when it is called. Each
    // caller then polls for itself, and the order stays that of asking.
    if (!co_await stopped(scope, waiting)) co_return Turn::Cancelled;
    const Subscription turn = co_await place;
    // Asked again, since the person may have cancelled while this one stood in the queue behind
    // others.
    if (waiting.cancelled) co_return Turn::Cancelled;
    if (waiting.listed) m_missed = true; // it may have stopped because its session was closed
    co_await catchUp(scope);
    co_return Turn::Go;
}

void ProToolsRun::cancelTransportWaits()
{
    const qsizetype count = m_listed.value().size();
    if (!count) return;
    // Marks the unlisted waits, too, though the count in the message is of the listed ones. Each
    // coroutine sees the mark at its next check.
    for (Waiting *waiting : m_waits)
        waiting->cancelled = true;
    list();
    m_messages.say(count == 1 ? QString("Cancelled - nothing was changed")
                              : "Cancelled " + QString::number(count) +
                                    " waiting actions - nothing was changed");
}

QCoro::Task<Turn> ProToolsRun::whenProToolsReady(Scope &scope, QString label)
{
    const Run then = m_now;
    // Whom the system keeps from its menus would wait for nothing.
    const auto available = [this, &scope] {
        return m_menus.off(scope, [menus = m_menus] {
            return !menus.isTrusted(false) || menus.preferencesAvailable();
        });
    };
    // Compares the number as well: a quit and restart between two looks would otherwise pass for
    // the same run.
    const auto gone = [this, then] {
        return !ProTools::isRunning(m_mac.workspace) || m_now.value().number != then.number;
    };
    if (gone()) co_return Turn::Cancelled;
    bool ready = co_await available();
    if (!ready) {
        const QString waiting = "Waiting for Pro Tools to finish starting";
        // Keeps the line itself, not its text, so that a status made anew at each reading goes on
        // doing so once restored.
        const Messages::Line before = m_messages.status();
        const Subscription over([this, waiting, before] {
            if (m_messages.sessionStatus().startsWith(waiting)) m_messages.keepSaying(before);
        });
        m_messages.say(waiting + " before " + label + "…");
        for (int looks = 1; !ready; ++looks) {
            co_await m_mac.clock.sleep(scope, 1s);
            if (gone()) co_return Turn::Cancelled;
            // After 180 looks it counts as ready without being asked, so a menu that stays
            // unavailable can't hold the action for good.
            ready = looks == 180 || co_await available();
        }
        co_await m_mac.clock.sleep(scope, 3s);
    }
    if (gone()) co_return Turn::Cancelled;
    change(m_now, [](Run &run) { run.starting = false; });
    co_return co_await whenTransportStopped(scope, label);
}

void ProToolsRun::launch(std::optional<QString> session)
{
    m_messages.start(m_scope, launching(session.value_or(QString())), "Pro Tools");
}

QCoro::Task<> ProToolsRun::launching(QString session)
{
    const auto loading = m_messages.loading(); // until those who follow its start see to it
    // A date means that the file is there. Otherwise Pro Tools is opened without a session.
    const bool there = !session.isEmpty() && co_await modified(m_scope, session);
    const auto application = m_mac.workspace.application(ProTools::bundleId);
    if (!application || !m_mac.workspace.open(*application, there ? session : QString())) co_return;
    // Bounds how long the loading token is held if Pro Tools never shows up as running.
    const auto giveUp = m_mac.clock.steady() + 180s;
    while (!m_now.value().running && m_mac.clock.steady() < giveUp)
        co_await m_mac.clock.sleep(m_scope, 300ms);
}

static QCoro::Task<> quitByItsMenu(ProToolsMenus menus, Scope &scope)
{
    try {
        co_await menus.off(scope, [menus] { menus.press({"Pro Tools", "Quit Pro Tools"}); });
    } catch (const Failure &) {
        // Whoever waits for the quit tells that it stays.
    }
}

QCoro::Task<bool> ProToolsRun::quit(Scope &scope)
{
    // Where the system's request to quit can't be made, its menu is tried. Neither shows whether
    // it really quits, hence the polling below.
    for (const RunningApp &app : m_mac.workspace.running(ProTools::bundleId))
        if (!m_mac.workspace.terminate(app.pid))
            m_messages.start(scope, quitByItsMenu(m_menus, scope), "Pro Tools");
    const auto giveUp = m_mac.clock.steady() + 180s;
    while (ProTools::isRunning(m_mac.workspace)) {
        if (m_mac.clock.steady() >= giveUp) co_return false;
        co_await m_mac.clock.sleep(scope, 500ms);
    }
    co_return true;
}

QCoro::Task<bool> ProToolsRun::prefsWritten(Scope &scope)
{
    return ProTools::prefsWritten(m_mac, scope);
}
