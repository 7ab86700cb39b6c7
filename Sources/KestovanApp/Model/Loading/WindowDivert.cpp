/*
 * Splits a merge plan into what stays in it, what Pro Tools' own window is to set, and what
 * neither takes. divertToWindow first goes through the plan's changes and then through its skipped
 * settings, and hands over the plan when both are done. PrefsControl::of decides in both passes
 * whether a value can go into the queue.
 */
#include "KestovanApp/Model/Loading/WindowDivert.h"

#include "KestovanKit/ProTools/PrefsControl.h"

namespace {

// The value of a setting that was saved by a Pro Tools which lays out its file differently.
std::optional<QStringList> savedElsewhere(const Setting &setting, const Profile &profile,
                                          const PrefsSnapshot &prefs)
{
    // Uses prefs.file without a check, so divertToWindow has to return first when there is none.
    if (!prefs.engine->layoutMismatch(setting, profile, *prefs.file)) return {};
    const auto saved = prefs.engine->savedSpans(setting, profile);
    return saved && setting.isKnown(*saved) ? saved : std::nullopt;
}

bool holdsAlready(const PrefsSnapshot &prefs, const Setting &setting, const QStringList &value)
{
    // A setting that couldn't be read never counts as holding the value.
    return !prefs.unreadable.contains(setting.label) &&
           prefs.current.settings.value(setting.label).spans == value;
}

} // namespace

DivertedPlan divertToWindow(MergeEngine::Plan plan, const Profile &profile,
                            const Comparison &comparison, bool whole)
{
    const PrefsSnapshot &prefs = comparison.prefs();
    DivertedPlan result{.queue = {profile.name, {}}};
    if (!prefs.file) return result;

    plan.changes.removeIf([&](const MergeEngine::Change &change) {
        const QString &label = change.setting.label;
        // A doubtful change leaves the plan in either case; the label goes to the queue or to
        // notLoaded.
        if (!prefs.doubtful.contains(label)) return false;
        if (PrefsControl::of(change.setting, change.toHex))
            result.queue.settings.insert(label, change.toHex);
        else
            result.notLoaded << label;
        return true;
    });
    plan.skipped.removeIf([&](const MergeEngine::Skip &skip) {
        const Setting *setting = comparison.map().setting(skip.label);
        if (!setting) return false;
        // Returning true drops the skip without queueing anything.
        if (whole && comparison.recall(*setting, profile) == Recall::Stored) return true;
        const auto saved = savedElsewhere(*setting, profile, prefs);
        if (!saved) return false;
        // Comes before the question for a control: a value that is already there needs neither the
        // window nor a mention as skipped.
        if (holdsAlready(prefs, *setting, *saved)) return true;
        if (!PrefsControl::of(*setting, *saved)) return false;
        result.queue.settings.insert(skip.label, *saved);
        return true;
    });
    result.plan = std::move(plan);
    return result;
}
