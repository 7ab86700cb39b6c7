#include "KestovanApp/Model/Preferences/PrefsWindow.h"

#include "KestovanApp/Model/Base/Questions.h"
#include "KestovanApp/Model/Preferences/PrefsCheckText.h"
#include "KestovanKit/Base/AppName.h"
#include "KestovanKit/Base/TextRules.h"
#include "KestovanKit/Preferences/PositionLearner.h"
#include "KestovanKit/Preferences/ProTools.h"

using namespace std::chrono_literals;
using Questions::counted, Questions::quoted, Questions::shortList;

static const QString handsOff = " in Pro Tools' Preferences window - hands off for a moment…";

PrefsWindow::PrefsWindow(Common &common, ProToolsPrefs &prefs) : m_common(common), m_prefs(prefs) {}

QCoro::Task<bool> PrefsWindow::sessionIsOpen()
{
    co_return co_await m_common.mac.background.off(
        m_scope, Background::Queue::Accessibility,
        [menus = m_common.menus] { return menus.openSession().has_value(); });
}

std::optional<QByteArray> PrefsWindow::fileBytes() const
{
    try {
        return PrefsFile::readBytes(m_common.mac.files, m_prefs.path());
    } catch (const Failure &) {
        return {};
    }
}

QString PrefsWindow::shown(const Setting &setting, const QStringList &hex) const
{
    return m_prefs.compare()->display(setting, hex);
}

QString PrefsWindow::lineOf(const Entry &entry) const
{
    return "• " + m_prefs.compare()->displayTitle(entry.setting) + ": " +
           shown(entry.setting, entry.hex);
}

QCoro::Task<> PrefsWindow::afterProToolsStarted()
{
    m_prefs.reload();
    co_await offerCheck();
    co_await runWindowQueue();
}

// The settings that earlier loads left to the window. They wait for as long as it takes.
QCoro::Task<> PrefsWindow::runWindowQueue()
{
    const auto queue = m_prefs.windowQueue();
    if (!queue || !m_common.proTools.now().running || m_runsQueue) co_return;
    if (!m_common.proTools.accessibilityOK()) {
        m_common.messages.say(counted(queue->settings.size(), "preference") + " from " +
                              quoted(queue->profile) + " wait for Accessibility access");
        co_return;
    }
    m_runsQueue = true;
    const auto done = qScopeGuard([this] { m_runsQueue = false; });
    const Turn turn = co_await m_common.proTools.whenProToolsReady(
        m_scope, "finishing loading " + quoted(queue->profile));
    const auto now = m_prefs.windowQueue();
    if (turn == Turn::Go && now && m_common.proTools.now().running) co_await offerQueue(*now);
}

// What the window can't be given any more leaves the queue.
PrefsWindow::Offer PrefsWindow::offer(const WindowQueue &queue, bool sessionOpen)
{
    Offer offer;
    WindowQueue rest = queue;
    QStringList labels = queue.settings.keys();
    std::sort(labels.begin(), labels.end(), plainLess);
    for (const QString &label : labels) {
        const Setting *setting = m_prefs.compare()->map().setting(label);
        const QStringList hex = queue.settings[label];
        const auto control = setting ? PrefsControl::of(*setting, hex) : std::nullopt;
        if (!control)
            rest.settings.remove(label);
        else if (sessionOpen && sessionStoredLabels().contains(label))
            offer.othersWait = true;
        else
            offer.entries << Entry{*setting, hex, *control};
    }
    if (rest != queue)
        m_prefs.setWindowQueue(rest.settings.isEmpty() ? std::nullopt : std::optional(rest));
    return offer;
}

QCoro::Task<> PrefsWindow::offerQueue(WindowQueue queue)
{
    const QString name = quoted(queue.profile);
    const bool sessionOpen = co_await sessionIsOpen();
    const Offer now = offer(queue, sessionOpen);
    if (now.entries.isEmpty()) {
        if (now.othersWait)
            m_common.messages.say("Close the session to finish loading " + name +
                                  " - its preferences wait for the next time Pro Tools starts");
        co_return;
    }
    QStringList lines;
    for (const Entry &entry : now.entries)
        lines << lineOf(entry);
    co_await m_common.messages.quiet(m_scope);
    const Answer answer = co_await m_common.messages.ask(
        m_scope, {"Finish loading " + name + "?",
                  AppName(m_common.mac).display() +
                      " couldn't safely write these into the Prefs file for this Pro Tools "
                      "version, so it sets them in Pro Tools' Preferences window:\n" +
                      shortList(lines, 10) +
                      "\n\nThe window opens for a few seconds - don't use the mouse or keyboard "
                      "meanwhile.",
                  {"Set Now", "Later"}});
    if (!Questions::yes(answer)) {
        m_common.messages.say(counted(now.entries.size(), "preference") + " from " + name +
                              " wait for the next time Pro Tools starts");
        co_return;
    }
    const Turn turn = co_await m_common.proTools.whenTransportStopped(
        m_scope, "setting preferences from " + name);
    if (turn == Turn::Go) co_await setNow(now.entries, queue.profile);
}

// Pro Tools writes its file a moment after the window has closed, or not at all.
QCoro::Task<std::optional<QByteArray>> PrefsWindow::changedFile(std::optional<QByteArray> before)
{
    std::optional<QByteArray> changed;
    for (int look = 0; look < 15 && !changed; ++look) {
        co_await m_common.mac.clock.sleep(m_scope, 200ms);
        const auto now = fileBytes();
        if (now && now != before) changed = now;
    }
    co_await m_common.mac.clock.sleep(m_scope, 500ms);
    // It may have been half written when it was seen first.
    co_return changed ? fileBytes() : std::nullopt;
}

QCoro::Task<PrefsWindow::Result> PrefsWindow::readBack(QList<Entry> entries)
{
    QList<PrefsReading> readings;
    for (const Entry &entry : entries)
        readings << entry.control.control;
    const QList<PrefsShown> found = co_await m_common.menus.readPreferences(m_scope, readings);
    Result result;
    const QString display = AppName(m_common.mac).display();
    for (qsizetype i = 0; i < entries.size(); ++i) {
        const Setting &setting = entries[i].setting;
        const QString title = "• " + m_prefs.compare()->displayTitle(setting);
        const auto text = found.value(i).text;
        if (!text) {
            result.refused << title;
            continue;
        }
        result.shown.insert(setting.label, *text);
        const auto item = PrefsCheck::compare(setting, entries[i].hex, *text, display);
        if (item.outcome != PrefsCheck::Outcome::Matches)
            result.refused << title + " (shows " + *text + ")";
    }
    co_return result;
}

QCoro::Task<> PrefsWindow::setNow(QList<Entry> entries, QString profile)
{
    const QString name = quoted(profile);
    m_common.messages.say("Setting " + counted(entries.size(), "preference") + handsOff);
    const auto doubtful = m_prefs.now()->doubtful;
    const auto before = fileBytes();
    std::optional<QByteArray> after;
    Result result;
    try {
        QList<PrefsControl> controls;
        for (const Entry &entry : entries)
            controls << entry.control;
        co_await m_common.menus.setPreferences(m_scope, controls);
        after = co_await changedFile(before);
        result = co_await readBack(entries);
    } catch (const Failure &failure) {
        m_common.messages.say({});
        m_common.messages.showError("Couldn't finish loading " + name,
                                    "Pro Tools' Preferences window couldn't be used: " +
                                        failure.text() + "\n\n" + AppName(m_common.mac).display() +
                                        " will ask again the next time Pro Tools starts.");
        co_return;
    }
    QList<Entry> toLearn;
    for (const Entry &entry : entries)
        if (doubtful.contains(entry.setting.label) && entry.setting.isKnown(entry.hex))
            toLearn << entry;
    if (before && after) learn(toLearn, *before, *after, result.shown);
    forget(entries, profile);
    // Where its place stays unknown, the file never shows that it was set.
    m_prefs.shownInWindow(result.shown);
    m_prefs.reload();

    const qsizetype refused = result.refused.size();
    m_common.messages.say("Set " + counted(entries.size() - refused, "preference") + " from " +
                          name + " in Pro Tools' Preferences window");
    if (refused)
        m_common.messages.showError(
            counted(refused, "preference") + " from " + name + " didn't take",
            result.refused.join('\n') + "\n\nSet them by hand in Pro Tools' Preferences window.");
}

// The queue may hold another load by now.
void PrefsWindow::forget(const QList<Entry> &entries, const QString &profile)
{
    auto queue = m_prefs.windowQueue();
    if (!queue || queue->profile != profile) return;
    for (const Entry &entry : entries)
        if (queue->settings.value(entry.setting.label) == entry.hex)
            queue->settings.remove(entry.setting.label);
    m_prefs.setWindowQueue(queue->settings.isEmpty() ? std::nullopt : queue);
}

// Only places that read back as what the window showed.
void PrefsWindow::learn(const QList<Entry> &entries, const QByteArray &before,
                        const QByteArray &after, const QMap<QString, QString> &shown)
{
    if (entries.isEmpty()) return;
    const auto version = ProTools::installedVersion(m_common.mac);
    const QString display = AppName(m_common.mac).display();
    QMap<QString, QList<SpanRef>> confirmed;
    try {
        const PrefsFile now(after, m_common.maps.schema);
        QList<PositionLearner::Wanted> wanted;
        for (const Entry &entry : entries)
            wanted << PositionLearner::Wanted{entry.setting, entry.hex};
        const auto found =
            PositionLearner::learn(wanted, PrefsFile(before, m_common.maps.schema), now);
        for (const auto &[label, span] : found.asKeyValueRange()) {
            const SettingsMap map = m_common.maps.settings.overriding({{label, {span}}});
            const Setting *setting = map.setting(label);
            if (!setting || !shown.contains(label)) continue;
            const QStringList hex = MergeEngine(map, version).currentHex(*setting, now);
            if (PrefsCheck::compare(*setting, hex, shown[label], display).outcome ==
                PrefsCheck::Outcome::Matches)
                confirmed.insert(label, {span});
        }
    } catch (const Failure &) {
        // A file that can't be read teaches nothing more.
    }
    m_prefs.addLearned(confirmed);
}

// The profile's values for what the open session keeps, if the person wants them.
QCoro::Task<std::optional<QString>> PrefsWindow::applySessionStoredPrefs(Profile profile)
{
    const Run run = m_common.proTools.now();
    if (!m_common.settings.profileOverridesSession.value() ||
        !m_common.proTools.accessibilityOK() || !run.running ||
        !ProTools::isRunning(m_common.mac.workspace) || !co_await sessionIsOpen())
        co_return std::nullopt;
    m_prefs.reload();
    QList<PrefsControl> controls;
    QStringList lines, titles;
    QSet<QString> labels;
    const auto plan = m_prefs.compare()->profilePlan(profile, sessionStoredLabels());
    for (const MergeEngine::Change &change : plan.changes) {
        const auto control = PrefsControl::of(change.setting, change.toHex);
        if (!control) continue;
        controls << *control;
        labels.insert(change.setting.label);
        titles << m_prefs.compare()->displayTitle(change.setting);
        lines << "• " + titles.last() + ": " + shown(change.setting, change.fromHex) + " → " +
                     shown(change.setting, change.toHex);
    }
    const int count = int(controls.size());
    if (!count) co_return std::nullopt;

    const QString all = counted(count, "session preference");
    const Answer answer = co_await m_common.messages.ask(
        m_scope, Questions::setSessionPrefs(count, profile.name, lines.mid(0, 10), count,
                                            AppName(m_common.mac).display()));
    if (!Questions::yes(answer)) co_return "kept this session's " + all;
    const Turn turn = co_await m_common.proTools.whenTransportStopped(
        m_scope, "setting preferences from " + quoted(profile.name));
    if (turn != Turn::Go) co_return "kept this session's " + all;
    if (!m_common.proTools.still(run)) co_return std::nullopt; // these are another session's now
    m_common.messages.say("Setting " + counted(count, "preference") + handsOff);
    try {
        co_await m_common.menus.setPreferences(m_scope, controls);
    } catch (const Failure &failure) {
        co_return "couldn't set " + titles.join(", ") + " from your profile - " + failure.text();
    }
    co_await m_common.mac.clock.sleep(m_scope, 1s);
    m_prefs.reload();
    if (!m_prefs.now()->file) co_return std::nullopt;
    const int rest = int(m_prefs.compare()->profilePlan(profile, labels).changes.size());
    if (rest >= count) co_return "couldn't set " + all + " from your profile";
    co_return "set " + counted(count - rest, "session preference") + " from your profile" +
        (rest ? " (" + QString::number(rest) + " didn't take - set by hand)" : QString());
}
