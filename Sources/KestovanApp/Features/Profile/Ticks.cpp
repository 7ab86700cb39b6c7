/*
 * Reads and changes the ticks on preferences. The set shown comes from the page's stored choice
 * together with the model's suggestions, and a change stores a whole new set. With no selected
 * profile nothing is ticked and changes are dropped.
 */
#include "KestovanApp/Features/Profile/Ticks.h"

QSet<QString> tickedPreferences(const AppModel &model)
{
    const auto selected = model.library.selectedProfile();
    if (!selected) return {};
    return model.showing.page().included.now(selected->file,
                                             model.prefs.suggestedTicks(selected->profile));
}

void tickPreferences(AppModel &model, const QSet<QString> &labels)
{
    const auto selected = model.library.selectedProfile();
    if (!selected) return;
    // The file and the suggestions of this moment are stored with the labels; tickedPreferences
    // asks with the same two.
    const Ticks ticks{selected->file, model.prefs.suggestedTicks(selected->profile), labels};
    model.showing.change([&](Page &page) { page.included = ticks; });
}

void tickPreference(AppModel &model, const QString &label, bool on)
{
    QSet<QString> ticked = tickedPreferences(model);
    if (on)
        ticked.insert(label);
    else
        ticked.remove(label);
    tickPreferences(model, ticked);
}

bool bannerOwnsSelection(const AppModel &model)
{
    const auto watched = model.current.watched();
    // True only for the watched profile while the open preferences are unsettled; SettingRows
    // allows no ticks meanwhile.
    return watched && !model.current.openPrefs().isSettled() &&
           model.library.selectedFile() == watched->profile.file;
}
