/*
 * Writes the plain text that describes the program, Pro Tools and the preferences for the exported
 * logs. A function for each section turns LogFacts into lines, and logSummary puts these in order
 * and joins them. Time zone and locale come from the facts, too, so the text depends on what the
 * caller collected and not on the moment of writing. The sections for the window queue and the
 * learned positions appear only when there is something in them.
 */
#include "KestovanApp/Model/LogSummary.h"

#include "KestovanApp/Model/Preferences/PrefsCheckText.h"
#include "KestovanKit/Base/DateText.h"

namespace {

QString yesNo(bool yes)
{
    return yes ? "yes" : "no";
}

// Missing facts still give a line: without version and build it reads "? (?)", and without Pro
// Tools "not found". That keeps the number of lines the same.
QStringList program(const LogFacts &facts)
{
    const QString now = completeDateText(facts.now.toTimeZone(facts.zone), facts.locale);
    return {facts.display + " logs - " + now,
            "",
            facts.display + ": " + facts.version.value_or("?") + " (" + facts.build.value_or("?") +
                ")",
            "Settings map: version " + QString::number(facts.mapVersion) +
                ", checked on Pro Tools " + facts.checkedVersions.join(", "),
            "Pro Tools: " + facts.proTools.value_or("not found") + " - " +
                (facts.running ? "running" : "not running"),
            "macOS: " + facts.macOS,
            "Accessibility access: " + yesNo(facts.accessibility),
            QString("Following sessions: ") + (facts.following ? "yes" : "no (Passive)")};
}

QStringList preferences(const LogFacts &facts)
{
    const PrefsSnapshot &prefs = facts.prefs;
    QStringList lines{"Prefs file: " + prefs.path};
    if (prefs.error) lines << "  can't be read: " + *prefs.error;
    // Problems found come first, even when there is an error as well. An error without problems
    // means that nothing could be checked, and "passes" needs both to be absent.
    lines << QString("  structure check: ") + (!prefs.health.isEmpty() ? "FAILS"
                                               : prefs.error           ? "not possible"
                                                                       : "passes");
    for (const PrefsHealth::Problem &problem : prefs.health)
        lines << "    " + problem.description();
    lines << "  settings this Pro Tools version doesn't have: " +
                 QString::number(prefs.notInThisVersion.size())
          << "  settings " + facts.display +
                 " can't read here: " + QString::number(prefs.unreadable.size());
    // The reasons come from the same map as the count above, so there are as many lines as it
    // says.
    for (const auto &[label, reason] : prefs.unreadable.asKeyValueRange())
        lines << "    " + label + ": " + reason;
    return lines;
}

QStringList profiles(const LogFacts &facts)
{
    return {"Current profile: " + facts.currentProfile.value_or("none"),
            "Last loaded: " + facts.lastLoaded.value_or("none"),
            "Profiles: " + QString::number(facts.profiles)};
}

QStringList check(const LogFacts &facts)
{
    // Without a report there is one line and an early return, as everything below reads from it.
    if (!facts.check) return {"Last Check: never run"};
    const PrefsCheck::Report &report = *facts.check;
    const auto line = [&](const PrefsCheck::Item &item) {
        // A label without a title stands for itself.
        return prefsCheckLine(item, facts.titles.value(item.label, item.label));
    };
    // Converted to the same zone as the date at the top, so that the times in the text can be
    // compared.
    const QDateTime date = report.date.toTimeZone(facts.zone);
    QStringList lines{"Last Check: " + facts.locale.toString(date.date(), QLocale::ShortFormat) +
                      ", " + timeText(date, facts.locale) + " on Pro Tools " +
                      report.proToolsVersion.value_or("?") + " - " + prefsCheckSummary(report)};
    for (const PrefsCheck::Item &item : report.differing())
        lines << "  differs: " + line(item);
    for (const PrefsCheck::Item &item : report.unreadable())
        lines << "  couldn't read: " + line(item);
    return lines;
}

QStringList waiting(const WindowQueue &queue)
{
    QStringList lines{"Waiting for Pro Tools' Preferences window: " +
                      QString::number(queue.settings.size()) + " from “" + queue.profile + "”"};
    // Lists the labels only; the values waiting to be set are left out.
    for (const QString &label : queue.settings.keys())
        lines << "  " + label;
    return lines;
}

QStringList learned(const LogFacts &facts)
{
    QStringList lines{"Learned positions:"};
    for (const auto &[version, settings] : facts.learned.asKeyValueRange()) {
        for (const auto &[label, spans] : settings.asKeyValueRange()) {
            QStringList places;
            // Block, position and length: a span in block 2 at 16 with length 4 gives "2+16/4".
            // Several spans of a setting are joined with commas.
            for (const SpanRef &span : spans)
                places << QStringLiteral("%1+%2/%3").arg(span.block).arg(span.at).arg(span.length);
            lines << "  Pro Tools " + version + ": " + label + " -> " + places.join(", ");
        }
    }
    return lines;
}

QStringList recent(const LogFacts &facts)
{
    QStringList lines{"Recent messages:"};
    // first() must not be asked for more than there are, hence the smaller number: 12 messages
    // give 12 lines, 50 give the newest 30.
    for (const Messages::Said &said :
         facts.messages.first(std::min<qsizetype>(30, facts.messages.size())))
        lines << "  " + dateAndSecondsText(said.date.toTimeZone(facts.zone), facts.locale) + "  " +
                     said.text;
    lines << ""
          << "Recent backups:";
    // The same limit as for messages, but with 15.
    for (const QString &label : facts.backups.first(std::min<qsizetype>(15, facts.backups.size())))
        lines << "  " + label;
    return lines;
}

} // namespace

QString logSummary(const LogFacts &facts)
{
    QStringList lines = program(facts) << "";
    lines << preferences(facts) << "" << profiles(facts) << "" << check(facts);
    // No empty line goes before this section or the next, so they follow the last check directly.
    if (facts.queue) lines << waiting(*facts.queue);
    if (!facts.learned.isEmpty()) lines << learned(facts);
    // The empty entry at the end makes the joined text end with a line break.
    lines << "" << recent(facts) << "";
    return lines.join(u'\n');
}
