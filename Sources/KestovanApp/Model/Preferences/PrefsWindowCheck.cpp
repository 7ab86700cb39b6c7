/*
 * Compares what the app reads from the Prefs file with what Pro Tools' Preferences window shows,
 * and keeps the outcome as a report for the installed version. The offer after a start leads into
 * the same check that can be called directly; that one makes sure that Pro Tools can be read and
 * that no second check runs. The settings are then split into those that can be compared and those
 * told with a reason, and the window is asked about the first kind. Differences make settings
 * doubtful for later loads, and learned places that proved wrong are dropped. When a check gives
 * no report, m_note can hold the reason.
 */
#include "KestovanApp/Model/Base/Questions.h"
#include "KestovanApp/Model/Preferences/PrefsCheckText.h"
#include "KestovanApp/Model/Preferences/PrefsWindow.h"
#include "KestovanKit/Base/AppName.h"
#include "KestovanKit/Preferences/ProTools.h"

using PrefsCheck::Item;
using Questions::shortList;

namespace {

// What the file holds for a setting that the window can show.
struct Read {
    Setting setting;
    QStringList hex;
    PrefsReading reading;
};

// Carries no value from either side. The empty window text is what lets check() put an earlier
// finding in the item's place.
Item without(const QString &label, PrefsCheck::Outcome outcome, const QString &note)
{
    return {.label = label, .outcome = outcome, .file = {}, .window = {}, .note = note};
}

// Settings that can be compared; the others are told in `items`.
QList<Read> comparable(const PrefsSnapshot &prefs, bool sessionOpen, QList<Item> &items)
{
    QList<Read> found;
    for (const Setting &setting : prefs.engine->map().settings) {
        const QString &label = setting.label;
        // These are left out of both lists, so the counts in the report don't cover them.
        if (!setting.isMergeable() || prefs.notInThisVersion.contains(label)) continue;
        QStringList hex;
        try {
            // The file is read before the question of a control comes up, so a setting that isn't
            // found in the file is told as unreadable even if the window has no control for it.
            hex = prefs.engine->currentHex(setting, *prefs.file);
        } catch (const Failure &) {
            items << without(label, PrefsCheck::Outcome::Unreadable, "not found in the Prefs file");
            continue;
        }
        const auto reading = hasWindowOfItsOwn(setting) ? std::nullopt : PrefsReading::of(setting);
        if (!reading)
            items << without(label, PrefsCheck::Outcome::Skipped,
                             "no control in the Preferences window");
        else if (sessionOpen && sessionStoredLabels().contains(label))
            items << without(label, PrefsCheck::Outcome::Skipped, keptInSession);
        else
            found << Read{setting, hex, *reading};
    }
    return found;
}

} // namespace

// Once for each version that nobody has checked yet.
QCoro::Task<> PrefsWindow::offerCheck()
{
    const auto version = ProTools::installedVersion(m_common.mac);
    if (!version) co_return;
    Defaults &defaults = m_common.mac.defaults;
    const auto lastSeen = defaults.get<QString>("lastSeenProToolsVersion");
    // Written after the former value was fetched and on each start with a known version, even if
    // no check is offered. The next start can then tell an update from a version it has met
    // before.
    defaults.set("lastSeenProToolsVersion", Value(*version));
    const auto report = m_prefs.prefsCheck();
    // No offer if the settings map lists this version as checked, if the last report is about it,
    // or if it has been offered already.
    if (m_common.maps.settings.wasChecked(version) ||
        (report && report->proToolsVersion == version) ||
        defaults.get<QString>("checkOfferedVersion") == version)
        co_return;
    // Noted before the question is asked, so that "Later" isn't followed by the same question at
    // the next start. reportOfferedCheck() takes it back if no report came of it.
    defaults.set("checkOfferedVersion", Value(*version));
    // With nothing seen before, or the same version as last time, the title says that the version
    // hasn't been checked. Just a different version on record counts as an update.
    const QString title = lastSeen && lastSeen != version
                              ? QString("Pro Tools has been updated")
                              : "Pro Tools " + *version + " hasn't been checked yet";
    co_await m_common.messages.quiet(m_scope);
    const Answer answer = co_await m_common.messages.ask(
        m_scope, {title,
                  "Run Check to test that " + AppName(m_common.mac).display() +
                      " reads and writes Pro Tools " + *version +
                      "'s preferences correctly.\n\nThe check opens Pro Tools' Preferences window "
                      "for a few seconds and changes nothing - don't use the mouse or keyboard "
                      "meanwhile. Close any session first for a full check.\n\nYou can run it any "
                      "time from Settings › Advanced › Troubleshooting.",
                  {"Check Now", "Later"}});
    if (!Questions::yes(answer)) co_return;
    co_await checkAgainstProTools();
    co_await reportOfferedCheck();
}

QCoro::Task<> PrefsWindow::reportOfferedCheck()
{
    const auto report = m_prefs.prefsCheck();
    // A check that stopped early leaves the former report standing, so the version in it tells
    // whether this check came through.
    if (!report || report->proToolsVersion != ProTools::installedVersion(m_common.mac)) {
        m_common.mac.defaults.set("checkOfferedVersion", {}); // the next start offers it again
        if (const auto note = m_note.value())
            m_common.messages.showError("Couldn't check Pro Tools", *note);
        co_return;
    }
    const QList<Item> differing = report->differing();
    if (differing.isEmpty()) co_return;
    const auto compare = m_prefs.compare();
    QStringList lines;
    for (const Item &item : differing) {
        // A label that the current map doesn't hold is shown as it is, for want of a title.
        const Setting *setting = compare->map().setting(item.label);
        lines << "• " +
                     prefsCheckLine(item, setting ? compare->displayTitle(*setting) : item.label);
    }
    const bool one = differing.size() == 1;
    co_await m_common.messages.quiet(m_scope);
    co_await m_common.messages.ask(
        m_scope, {counted(differing.size(), "preference") + (one ? " reads" : " read") +
                      " differently in this Pro Tools version",
                  shortList(lines, 10) + "\n\n" + AppName(m_common.mac).display() +
                      " won't write these into the Prefs file on this version. Loading a profile "
                      "sets them through Pro Tools' Preferences window instead (it asks first).",
                  {"OK"}});
}

QCoro::Task<> PrefsWindow::checkAgainstProTools()
{
    // A second call returns at once, without waiting for the check under way; settled() is there
    // for waiting.
    if (m_checking.value()) co_return;
    if (!m_common.proTools.now().running) {
        m_note = "Open Pro Tools first - the check reads its Preferences window.";
        co_return;
    }
    if (!m_common.proTools.accessibilityOK()) {
        m_note = AppName(m_common.mac).display() +
                 " needs Accessibility access to read Pro Tools' Preferences window.";
        co_return;
    }
    m_checking = true;
    const auto done = qScopeGuard([this] { m_checking = false; });
    const Turn turn =
        co_await m_common.proTools.whenProToolsReady(m_scope, "checking against Pro Tools");
    // Any other turn ends the check without a report, and m_note keeps what it said before.
    if (turn == Turn::Go && m_common.proTools.now().running) co_await check();
}

QCoro::Task<> PrefsWindow::check()
{
    const bool sessionOpen = co_await sessionIsOpen();
    m_prefs.reload();
    // This snapshot is held through the whole check. A later reading puts a new one in place and
    // leaves this one as it is, so the compared values all stem from one reading of the file.
    const auto prefs = m_prefs.now();
    if (!prefs->file) {
        m_note = prefs->error.value_or("Pro Tools' Prefs file couldn't be read.");
        co_return;
    }
    QList<Item> items;
    const QList<Read> reads = comparable(*prefs, sessionOpen, items);
    m_note = std::nullopt;
    m_common.messages.say("Checking Pro Tools' Preferences window - hands off for a moment…");
    QList<PrefsReading> readings;
    for (const Read &read : reads)
        readings << read.reading;
    QList<PrefsShown> shown;
    try {
        shown = co_await m_common.menus.readPreferences(m_scope, readings);
    } catch (const Failure &failure) {
        m_note = "Couldn't check: " + failure.text();
        m_common.messages.say({});
        co_return;
    }

    const auto version = ProTools::installedVersion(m_common.mac);
    const bool older =
        version &&
        ProTools::isOlder(*version, m_common.maps.settings.checkedVersions.value_or(QStringList()));
    const QString display = AppName(m_common.mac).display();
    // reads[i] and shown[i] belong together. If fewer answers came back, the settings beyond them
    // get no item.
    for (qsizetype i = 0; i < std::min(reads.size(), shown.size()); ++i) {
        const QString &label = reads[i].setting.label, error = shown[i].error;
        if (shown[i].text)
            items << PrefsCheck::compare(reads[i].setting, reads[i].hex, *shown[i].text, display);
        else if (error == ProToolsMenus::greyedOut)
            items << without(label, PrefsCheck::Outcome::Skipped, error);
        else if (older && error.startsWith("Couldn't find"))
            items << without(label, PrefsCheck::Outcome::Skipped,
                             "not in this version's Preferences window (Pro Tools " + *version +
                                 ")");
        else
            items << without(label, PrefsCheck::Outcome::Unreadable, error);
    }
    // What can't be seen now is still as an earlier check found it.
    for (const Item &earlier : m_prefs.prefsCheck().value_or(PrefsCheck::Report()).differing())
        for (Item &item : items)
            if (item.label == earlier.label && !item.window && prefs->doubtful.contains(item.label))
                item = earlier;
    // Built after the earlier findings were put back. If two settings differed before and an open
    // session now hides one of them, the report still tells both as differing, and the hidden one
    // doesn't lose its doubt.
    const PrefsCheck::Report report{m_common.mac.clock.now(), version, items};
    QSet<QString> wrong;
    for (const Item &item : report.differing())
        if (m_prefs.learned().contains(item.label)) wrong.insert(item.label);
    // Has to come before the reload: a setting with a learned place isn't counted as doubtful, so
    // a wrong place left in would hide the difference that was just found.
    m_prefs.dropLearned(wrong);
    m_prefs.setPrefsCheck(report);
    m_prefs.reload();
    m_common.messages.say("Checked against Pro Tools: " + prefsCheckSummary(report));
}
