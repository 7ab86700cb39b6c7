/*
 * Turns the counts and lists of a finished load into text: a line for each problem, a status
 * sentence and, when something was written, a notification.
 */
#include "KestovanApp/Model/Loading/LoadReport.h"

#include "KestovanApp/Model/Base/Questions.h"
#include "KestovanKit/Base/TextRules.h"

QStringList LoadOutcome::problems() const
{
    QStringList lines;
    for (const MergeEngine::Skip &skip : skipped)
        lines << skip.label + " - " + skip.reason;
    for (const QString &label : notReadBack)
        lines << label + " - didn't read back as written";
    for (const QString &label : notLoaded)
        lines << label + " - not loaded on this Pro Tools version";
    return lines;
}

static QString statusOf(const LoadOutcome &outcome, const QString &name)
{
    // Begins with a space because a verb comes before it: with 5 written and 1 queued the status
    // ends in "1 more goes in through …".
    const QString inWindow = " in through Pro Tools' Preferences window when it starts";
    if (outcome.written) {
        const QString loaded = "Loaded " + counted(outcome.written, "preference") + " from " + name;
        if (!outcome.queued) return loaded;
        return loaded + " - " + QString::number(outcome.queued) + " more " +
               (outcome.queued == 1 ? "goes" : "go") + inWindow;
    }
    if (outcome.queued)
        return counted(outcome.queued, "preference") + " from " + name +
               " will be set in Pro Tools' Preferences window when it starts";
    // Zero changes mean a match only if nothing was left out or reported as a problem either;
    // otherwise the text below says that nothing was loaded.
    if (outcome.leftOut.isEmpty() && outcome.problems().isEmpty())
        return "Pro Tools' preferences already match " + name;
    return "No preferences were loaded from " + name;
}

LoadReport LoadReport::of(const LoadOutcome &outcome, const QString &profile, bool reopening)
{
    const QString name = quoted(profile);
    LoadReport report{.status = statusOf(outcome, name)};
    if (!outcome.leftOut.isEmpty())
        report.status += " - left out (not installed on this Mac): " + outcome.leftOut.join(", ");
    // Title and body stay empty unless something reached the file, so a load that was only queued
    // for the window gets a status and no notification.
    if (!outcome.written) return report;
    report.title = "Loaded " + name;
    report.body = reopening ? "Pro Tools is reopening with " + name + "'s settings."
                            : "Pro Tools will use these settings the next time it starts.";
    return report;
}
