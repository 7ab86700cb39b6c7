/*
 * Sets and reads preferences by way of Pro Tools' own Preferences window, for values that can't go
 * through its file. After a start, the queue left by earlier loads is filtered, offered to the
 * person, set in the window and checked against what the window then shows. The file's bytes from
 * before and after go to the position learner, and what was set leaves the queue. A second path
 * compares an open session's values with a profile's and sets the differing ones if the person
 * agrees. Both suspend for long stretches, so they look again at the queue, the run and the
 * transport after waiting.
 */
#include "KestovanApp/Model/Preferences/PrefsWindow.h"

#include "KestovanApp/Model/Base/Questions.h"
#include "KestovanApp/Model/Preferences/PrefsCheckText.h"
#include "KestovanKit/Base/AppName.h"
#include "KestovanKit/Base/TextRules.h"
#include "KestovanKit/Preferences/PositionLearner.h"
#include "KestovanKit/Preferences/ProTools.h"

using namespace std::chrono_literals;
using Questions::shortList;

static const QString handsOff = " in Pro Tools' Preferences window - hands off for a moment…";

PrefsWindow::PrefsWindow(Common &common, ProToolsPrefs &prefs) : m_common(common), m_prefs(prefs) {}

QCoro::Task<bool> PrefsWindow::sessionIsOpen()
{
    try {
        const auto session = co_await m_common.menus.patiently(
            m_scope, [menus = m_common.menus] { return menus.openSession(); });
        co_return session.has_value();
    } catch (const Failure &) {
        co_return false; // its Preferences won't answer either, which is told
    }
}

// Gives nothing instead of throwing: the bytes serve to notice a change and to learn from it, and
// setting values in the window goes on without them.
QCoro::Task<std::optional<QByteArray>> PrefsWindow::fileBytes()
{
    try {
        co_return co_await m_prefs.on([&files = m_common.mac.files, path = m_prefs.path()] {
            return PrefsFile::readBytes(files, path);
        });
    } catch (const Failure &) {
        co_return std::nullopt;
    }
}

// Uses the same comparison as the check against Pro Tools, so a value counts as set under the same
// rule by which the check counts it as matching.
static bool shows(const Setting &setting, const QStringList &hex, const QString &text)
{
    return PrefsCheck::compare(setting, hex, text, {}).outcome == PrefsCheck::Outcome::Matches;
}

QString PrefsWindow::lineOf(const Entry &entry) const
{
    return "• " + m_prefs.compare()->displayTitle(entry.setting) + ": " +
           m_prefs.compare()->display(entry.setting, entry.hex);
}

QCoro::Task<bool> PrefsWindow::settled(Scope &scope)
{
    bool waits = false;
    // Both flags are looked at again every 300 ms, because a queue can begin right after a check
    // has ended. A false result tells the caller that time has passed and that what it knew before
    // may be out of date.
    for (; m_checking.value() || m_runsQueue; waits = true)
        co_await m_common.mac.clock.sleep(scope, 300ms);
    co_return !waits;
}

// The offered check goes before the queue: setNow() learns places just for settings that are
// doubtful, and it is the last check that makes them so.
QCoro::Task<> PrefsWindow::afterProToolsStarted()
{
    m_prefs.reload();
    co_await offerCheck();
    co_await runWindowQueue();
}

// The settings that earlier loads left to the window. They wait for as long as it takes.
QCoro::Task<> PrefsWindow::runWindowQueue()
{
    // recalled() holds out until its ten-second limit has passed and from then on answers at once.
    // The loop therefore goes on asking about once a second until the stored queue has been read
    // or Pro Tools has quit.
    while (m_common.proTools.now().running && !co_await m_prefs.recalled())
        co_await m_common.mac.clock.sleep(m_scope, 1s);
    const auto queue = m_prefs.windowQueue();
    if (!queue || !m_common.proTools.now().running || m_runsQueue) co_return;
    if (!m_common.proTools.accessibilityOK()) {
        m_common.messages.say(counted(queue->settings.size(), "preference") + " from " +
                              quoted(queue->profile) + " wait for Accessibility access");
        co_return;
    }
    // No co_await lies between the test of this flag and this line, so a second call can't slip in
    // between. The guard clears it on each way out, which settled() waits for.
    m_runsQueue = true;
    const auto done = qScopeGuard([this] { m_runsQueue = false; });
    const Turn turn = co_await m_common.proTools.whenProToolsReady(
        m_scope, "finishing loading " + quoted(queue->profile));
    // Waiting for Pro Tools may take long, and another load may have replaced or emptied the queue
    // by then. So it is fetched again instead of using the one from above.
    const auto now = m_prefs.windowQueue();
    if (turn == Turn::Go && now && m_common.proTools.now().running) co_await offerQueue(*now);
}

// What the window can't be given any more leaves the queue.
PrefsWindow::Offer PrefsWindow::offer(const WindowQueue &queue, bool sessionOpen)
{
    Offer offer;
    // Just labels without a setting or a control are taken out of this copy. What is offered stays
    // queued until forget() removes it, and so does what waits for the session. With A unknown to
    // the map, B kept in the open session and C settable, C is offered, othersWait is set, and the
    // queue keeps B and C.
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
    // Stored again just when something was dropped, which spares writing the file on each offer.
    if (rest != queue)
        m_prefs.setWindowQueue(rest.settings.isEmpty() ? std::nullopt : std::optional(rest));
    return offer;
}

QCoro::Task<> PrefsWindow::offerQueue(WindowQueue queue)
{
    const QString name = quoted(queue.profile);
    const bool sessionOpen = co_await sessionIsOpen();
    const Offer now = offer(queue, sessionOpen);
    // An empty offer is told to the person just when closing the session would help. If everything
    // was dropped from the queue, there is nothing left to wait for.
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
    // The queue hasn't been touched by the question, so declining needs no more than the message:
    // the next start finds the same values.
    if (!Questions::yes(answer)) {
        m_common.messages.say(counted(now.entries.size(), "preference") + " from " + name +
                              " wait for the next time Pro Tools starts");
        co_return;
    }
    // The window is left alone until the transport has stopped. Any turn but Go ends here with the
    // queue as it was, and the entries are offered again at a later start.
    const Turn turn = co_await m_common.proTools.whenTransportStopped(
        m_scope, "setting preferences from " + name);
    if (turn == Turn::Go) co_await setNow(now.entries, queue.profile);
}

// Pro Tools writes its file a moment after the window has closed, or not at all.
QCoro::Task<std::optional<QByteArray>> PrefsWindow::changedFile(std::optional<QByteArray> before)
{
    std::optional<QByteArray> changed;
    // Up to 15 looks, 200 ms apart, make about three seconds. A look that can't read the file
    // counts as no change, and the first bytes that differ from `before` end the loop.
    for (int look = 0; look < 15 && !changed; ++look) {
        co_await m_common.mac.clock.sleep(m_scope, 200ms);
        const auto now = co_await fileBytes();
        if (now && now != before) changed = now;
    }
    // A change seen after 600 ms is thus read for good no earlier than 1.1 s after the start.
    // Without a change the result is empty after about 3.5 s.
    co_await m_common.mac.clock.sleep(m_scope, 500ms);
    // It may have been half written when it was seen first.
    co_return changed ? co_await fileBytes() : std::nullopt;
}

// Gives one Shown for each entry in the same order, so that callers can pair the two lists by
// index.
QCoro::Task<QList<PrefsWindow::Shown>> PrefsWindow::look(QList<Entry> entries)
{
    QList<PrefsReading> readings;
    for (const Entry &entry : entries)
        readings << entry.control.control;
    const QList<PrefsShown> found = co_await m_common.menus.readPreferences(m_scope, readings);
    QList<Shown> shown;
    for (qsizetype i = 0; i < entries.size(); ++i) {
        // value() gives an empty reading when fewer answers than entries came back. Such an entry
        // counts as not told, and isWanted stays false for it.
        const auto text = found.value(i).text;
        shown << Shown{text, text && shows(entries[i].setting, entries[i].hex, *text)};
    }
    co_return shown;
}

// One that can't be set doesn't keep the others from it.
QCoro::Task<PrefsWindow::Taken> PrefsWindow::set(QList<Entry> entries)
{
    // Works in rounds: the refused places are taken out and the rest is given to the window again.
    // Of five entries with places 1 and 3 refused, entries 0, 2 and 4 go into the next round.
    Taken taken{entries};
    for (;;) {
        QList<PrefsControl> controls;
        for (const Entry &entry : std::as_const(taken.entries))
            controls << entry.control;
        try {
            // Filled by the round that succeeds, after the refused entries have gone, so before[i]
            // belongs to entries[i]. setNow() relies on that.
            taken.before = co_await m_common.menus.setPreferences(m_scope, controls);
            co_return taken;
        } catch (const ControlsRefused &error) {
            // With each control of this round refused there is nothing left to try, so the
            // exception goes on to the caller as a Failure would.
            if (error.reasons.size() == controls.size()) throw;
            taken.refused << error.reasons.values();
            // Goes from the last place to the first, since removeAt() moves up whatever stands
            // behind it: with 1 removed first, place 3 would already be another entry.
            for (const qsizetype place : error.reasons.keys() | std::views::reverse)
                taken.entries.removeAt(place);
        }
    }
}

// The order matters. The file is read before the window is touched, the window is set, the file is
// given time to change, and the window is read once more to confirm. Learning, clearing the queue
// and reloading come after that, when it is known what really took.
QCoro::Task<> PrefsWindow::setNow(QList<Entry> entries, QString profile)
{
    const QString name = quoted(profile);
    m_common.messages.say("Setting " + counted(entries.size(), "preference") + handsOff);
    // A copy from before anything is set. Later readings may change which settings are doubtful,
    // while learning has to go by how they stood at the start.
    const auto doubtful = m_prefs.now()->doubtful;
    const auto before = co_await fileBytes();
    std::optional<QByteArray> after;
    Taken taken;
    QList<Shown> shown;
    try {
        taken = co_await set(entries);
        // From here on just what the window accepted counts. This keeps `entries`, `shown` and
        // `taken.before` on one index, and it leaves the refused ones in the queue.
        entries = taken.entries;
        after = co_await changedFile(before);
        shown = co_await look(entries);
    } catch (const Failure &failure) {
        m_common.messages.say({});
        m_common.messages.showError("Couldn't finish loading " + name,
                                    "Pro Tools' Preferences window couldn't be used: " +
                                        failure.text() + "\n\n" + AppName(m_common.mac).display() +
                                        " will ask again the next time Pro Tools starts.");
        // forget() isn't reached, so the queue still holds everything for the next start, as the
        // message promises.
        co_return;
    }
    // Holds the doubtful settings that show the wanted value now and didn't before. One that
    // already had its value caused no change in the file, so there is nothing to learn its place
    // from.
    QList<Entry> changed;
    QStringList refused;
    QMap<QString, QString> texts;
    for (qsizetype i = 0; i < entries.size(); ++i) {
        const auto &[setting, hex, control] = entries[i];
        if (const auto &text = shown[i].text) texts.insert(setting.label, *text);
        if (!shown[i].isWanted)
            refused << m_prefs.compare()->displayTitle(setting) +
                           (shown[i].text ? " (shows " + *shown[i].text + ")" : QString());
        else if (doubtful.contains(setting.label) && !shows(setting, hex, taken.before[i]))
            changed << entries[i];
    }
    // Learning needs both states of the file. `after` is empty when no change was seen in time,
    // and then nothing is learned.
    if (before && after) learn(changed, *before, *after);
    // This also removes entries that showed another value after being set; those are reported for
    // setting by hand. The ones in taken.refused aren't in `entries`, stay queued and are asked
    // about again.
    forget(entries, profile);
    // Where its place stays unknown, the file never shows that it was set.
    m_prefs.shownInWindow(texts);
    // Comes last, so that the new reading goes through the places just learned and takes the
    // doubtful values from the updated report.
    m_prefs.reload();

    // Of five entries, with one refused and one showing another value, four were accepted and "Set
    // 3" is told here; the error below then counts 2.
    m_common.messages.say("Set " + counted(entries.size() - refused.size(), "preference") +
                          " from " + name + " in Pro Tools' Preferences window");
    QStringList problems;
    if (!refused.isEmpty())
        problems << "• " + refused.join("\n• ") +
                        "\n\nSet them by hand in Pro Tools' Preferences window.";
    if (!taken.refused.isEmpty())
        problems << "• " + taken.refused.join("\n• ") + "\n\n" + AppName(m_common.mac).display() +
                        " will ask again the next time Pro Tools starts.";
    if (const qsizetype count = refused.size() + taken.refused.size())
        m_common.messages.showError(counted(count, "preference") + " from " + name + " didn't take",
                                    problems.join("\n\n"));
}

// The queue may hold another load by now.
void PrefsWindow::forget(const QList<Entry> &entries, const QString &profile)
{
    auto queue = m_prefs.windowQueue();
    if (!queue || queue->profile != profile) return;
    // An entry goes just when the queue still holds the same value for its label. A later load of
    // the same profile may have queued another value, which hasn't been set yet and must stay.
    for (const Entry &entry : entries)
        if (queue->settings.value(entry.setting.label) == entry.hex)
            queue->settings.remove(entry.setting.label);
    m_prefs.setWindowQueue(queue->settings.isEmpty() ? std::nullopt : queue);
}

// What this version is known to keep there.
QList<SpanRef> PrefsWindow::knownPlaces() const
{
    // Doubtful settings are left out along with the unreadable ones, because reading the file
    // lists them as unreadable too. A place that is in question is thus not handed to the learner
    // as a known one.
    const auto prefs = m_prefs.now();
    QList<SpanRef> places;
    for (const Setting &setting : prefs->engine->map().settings)
        if (!prefs->unreadable.contains(setting.label)) places << setting.spans;
    for (const LiveSetting &setting : m_common.maps.live.settings)
        if (setting.prefs && setting.prefs->proven) places << setting.prefs->spans;
    return places;
}

// Of settings that the window has just changed.
void PrefsWindow::learn(const QList<Entry> &entries, const QByteArray &before,
                        const QByteArray &after)
{
    QList<PositionLearner::Wanted> wanted;
    for (const Entry &entry : entries)
        wanted << PositionLearner::Wanted{entry.setting, entry.hex};
    QMap<QString, QList<SpanRef>> learned;
    try {
        // Both states are parsed inside the try, with the same schema, so a failure in either
        // leaves `learned` empty and addLearned() then does nothing.
        const PrefsFile was(before, m_common.maps.schema), is(after, m_common.maps.schema);
        const auto found = PositionLearner::learn(wanted, was, is, knownPlaces());
        for (const auto &[label, place] : found.asKeyValueRange())
            learned.insert(label, {place});
    } catch (const Failure &) {
        // A file that can't be read teaches nothing.
    }
    m_prefs.addLearned(learned);
}

// The profile's values for what every session brings along.
QList<PrefsWindow::Entry> PrefsWindow::keptInSessions(const Profile &profile) const
{
    const auto engine = m_prefs.now()->engine;
    QList<Entry> entries;
    for (const Setting &setting : engine->map().settings) {
        if (!sessionStoredLabels().contains(setting.label)) continue;
        const auto hex = engine->savedSpans(setting, profile);
        // The profile may have no value for the setting, one that the map doesn't know, or one
        // beyond the limits. Such values are passed over and not offered to the window.
        if (!hex || !setting.isKnown(*hex) || !setting.isWithinLimits(*hex)) continue;
        if (const auto control = PrefsControl::of(setting, *hex))
            entries << Entry{setting, *hex, *control};
    }
    return entries;
}

// Puts them in force, if the person wants that. Pro Tools' file doesn't hold the session's yet:
// only its own window tells them.
QCoro::Task<std::optional<QString>> PrefsWindow::applySessionStoredPrefs(Profile profile)
{
    // Marks the present run of Pro Tools. still(run) compares against it after each wait, so
    // values meant for this session aren't set in a later one.
    const Run run = m_common.proTools.now();
    QList<Entry> entries = keptInSessions(profile);
    // sessionIsOpen() has to ask Pro Tools, so it stands last and is reached just when all the
    // other conditions hold. If one fails, the report gets no note at all.
    if (!m_common.settings.profileOverridesSession.value() || entries.isEmpty() ||
        !m_common.proTools.accessibilityOK() || !run.running ||
        !ProTools::isRunning(m_common.mac.workspace) || !co_await sessionIsOpen())
        co_return std::nullopt;
    // The captures of this coroutine live in the lambda object itself, so each task has to be
    // awaited while `mayGoOn` is in scope, as both calls do. `what` is taken by value to outlast
    // the caller's temporary.
    const auto mayGoOn = [this, run](QString what) -> QCoro::Task<bool> {
        const Turn turn = co_await m_common.proTools.whenTransportStopped(m_scope, what);
        co_return turn == Turn::Go &&m_common.proTools.still(run); // else it is another session's
    };
    if (!co_await mayGoOn("reading the session's preferences")) co_return std::nullopt;
    m_common.messages.say("Reading the session's own values" + handsOff);
    QStringList lines, titles;
    try {
        const QList<Shown> shown = co_await look(entries);
        QList<Entry> differing;
        for (qsizetype i = 0; i < entries.size(); ++i) {
            const Entry &entry = entries[i];
            // An entry that the window doesn't tell, or that already shows the profile's value,
            // isn't asked about. Of six entries with one untold and three matching, two are left.
            if (!shown[i].text || shown[i].isWanted) continue;
            differing << entry;
            titles << m_prefs.compare()->displayTitle(entry.setting);
            lines << "• " + titles.last() + ": " +
                         m_prefs.compare()->displayShown(entry.setting, *shown[i].text) + " → " +
                         m_prefs.compare()->display(entry.setting, entry.hex);
        }
        entries = differing;
    } catch (const Failure &failure) {
        // Failures here come back as a note for the report of the load, not as an error box of
        // their own.
        co_return "couldn't read this session's preferences - " + failure.text();
    }
    const int count = int(entries.size());
    if (!count) co_return std::nullopt;

    const QString all = counted(count, "session preference");
    const Answer answer = co_await m_common.messages.ask(
        m_scope, Questions::setSessionPrefs(profile.name, lines, AppName(m_common.mac).display()));
    if (!Questions::yes(answer)) co_return "kept this session's " + all;
    // The answer may have taken any length of time, so the transport is waited for again. If the
    // same run is still there, the note says that the session kept its values; if not, there is no
    // session left to report on.
    if (!co_await mayGoOn("setting preferences from " + quoted(profile.name)))
        co_return m_common.proTools.still(run) ? std::optional("kept this session's " + all)
                                               : std::nullopt;
    m_common.messages.say("Setting " + counted(count, "preference") + handsOff);
    try {
        // set() throws when the window takes none, which ends in the catch below. Here at least
        // one was set, and the refused ones are counted in the note.
        const Taken taken = co_await set(entries);
        // Half written, the file counts as damaged, and not all that differs is asked about.
        co_await m_common.mac.clock.sleep(m_scope, 1s);
        m_prefs.reload();
        QString note =
            "set " + counted(taken.entries.size(), "session preference") + " from your profile";
        if (const qsizetype left = taken.refused.size())
            note += " (" + QString::number(left) + " didn't take - set by hand)";
        co_return note;
    } catch (const Failure &failure) {
        co_return "couldn't set " + titles.join(", ") + " from your profile - " + failure.text();
    }
}
