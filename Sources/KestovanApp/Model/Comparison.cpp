/*
 * Answers each question about a profile and its settings with a default value, whatever setting or
 * profile is passed: empty lists and texts, an empty plan, false for differs, and no reason for
 * being unreadable. No method here reads the facts given to the constructor, or changes anything.
 */
#include "KestovanApp/Model/Comparison.h"

#include "KestovanApp/Model/NotBuilt.h"

QList<Setting> Comparison::listedSettings() const
{
    return {};
}

QString Comparison::displayTitle(const Setting &) const
{
    return {};
}

QString Comparison::currentValue(const Setting &) const
{
    return {};
}

QString Comparison::savedValue(const Setting &, const Profile &) const
{
    return {};
}

bool Comparison::differs(const Setting &, const Profile &) const
{
    return {};
}

std::optional<QString> Comparison::unreadableReason(const Setting &) const
{
    return {};
}

QStringList Comparison::missingPlugins(const Setting &, const Profile &) const
{
    return {};
}

Recall Comparison::recall(const Setting &, const Profile &) const
{
    return {};
}

MergeEngine::Plan Comparison::profilePlan(const Profile &,
                                          const std::optional<QSet<QString>> &) const
{
    return {};
}

QList<MergeEngine::Change> Comparison::countedChanges(const MergeEngine::Plan &) const
{
    return {};
}

// The default value is a count of 0 with no names.
Differences Comparison::differences(const Profile &) const
{
    return {};
}

QSet<QString> Comparison::suggestedTicks(const Profile &) const
{
    return {};
}
