/*
 * Boils a LiveOutcome down to two counts and puts them into words.
 */
#include "KestovanApp/Model/Preferences/LiveNote.h"

#include "KestovanApp/Model/Base/Questions.h"

LiveCounts LiveCounts::of(const LiveOutcome &outcome)
{
    // A set, so an id that both failed and is still different counts once. With A, B and C applied
    // and B still different, 2 are loaded and 1 is not set.
    QSet<QString> notSet(outcome.stillDifferent.begin(), outcome.stillDifferent.end());
    for (const LiveEngine::Skip &failed : outcome.failed)
        notSet.insert(failed.id);
    const auto isSet = [&](const QString &id) { return !notSet.contains(id); };
    return {int(std::count_if(outcome.applied.begin(), outcome.applied.end(), isSet)),
            int(notSet.size())};
}

std::optional<QString> liveNote(const LiveCounts &counts)
{
    if (!counts.loaded && !counts.notSet) return {};
    QString note = "loaded " + counted(counts.loaded, "live setting");
    if (counts.notSet) note += " (" + QString::number(counts.notSet) + " couldn't be set)";
    return note;
}
