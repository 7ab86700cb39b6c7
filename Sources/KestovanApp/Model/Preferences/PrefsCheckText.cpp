/*
 * Puts a Preferences check into words: one summary that counts a report's outcomes, and one line
 * for a single setting. Skipped items are told apart by comparing their note with fixed texts, so
 * a check has to note the reason with those same constants.
 */
#include "KestovanApp/Model/Preferences/PrefsCheckText.h"

#include "KestovanKit/ProTools/ProToolsMenus.h"

using PrefsCheck::Item;
using PrefsCheck::Outcome;

QString prefsCheckSummary(const PrefsCheck::Report &report)
{
    const auto skipped = [&](const auto &counts) {
        return std::count_if(report.items.begin(), report.items.end(), [&](const Item &item) {
            return item.outcome == Outcome::Skipped && counts(item.note);
        });
    };
    const auto inSession = [](const auto &note) { return note == keptInSession; };
    const auto greyed = [](const auto &note) { return note == ProToolsMenus::greyedOut; };

    QStringList parts;
    // Leaves out a count of zero unless `always` is set: 1 match and nothing else gives "1
    // matches, 0 differ".
    const auto add = [&](qsizetype count, const char *one, const char *several,
                         bool always = false) {
        if (count || always) parts << QString::number(count) + ' ' + (count == 1 ? one : several);
    };
    add(report.count(Outcome::Matches), "matches", "match", true);
    add(report.count(Outcome::Differs), "differs", "differ", true);
    add(report.count(Outcome::Unreadable), "couldn't be read", "couldn't be read");
    add(skipped(inSession), "skipped while a session is open", "skipped while a session is open");
    add(skipped(greyed), "greyed out", "greyed out");
    // Takes in each skipped item whose note is neither of the two texts above, so a new reason for
    // skipping is counted here until it gets a line of its own.
    add(skipped([&](const auto &note) { return !inSession(note) && !greyed(note); }),
        "has no control in the window", "have no control in the window");
    return parts.join(", ");
}

QString prefsCheckLine(const Item &item, const QString &title)
{
    if (item.outcome == Outcome::Differs)
        return title + ": Prefs file " + item.file.value_or("?") + ", Pro Tools " +
               item.window.value_or("?");
    return item.note ? title + " - " + *item.note : title;
}
