/*
 * Builds the rows of the preferences list, leading from Pro Tools' current value to the profile's
 * saved one, with a note, a tick and a choice for loading. One shared snapshot of the selection,
 * draft and comparison serves a whole list, so its rows agree. A row starts as a light frame with
 * its texts and column widths; the full cell, with help, editor and picker, is made on demand. The
 * snapshot doesn't follow later changes, so handlers go back to the model.
 */
#include "KestovanApp/Features/Profile/SettingRow.h"

#include "KestovanApp/Features/Profile/SettingEditor.h"
#include "KestovanApp/Features/Profile/Ticks.h"
#include "KestovanApp/Layout/Menus.h"
#include "KestovanApp/Layout/Pieces.h"
#include "KestovanApp/Model/Base/Questions.h"
#include "KestovanApp/Model/Profiles/SaveReport.h"
#include "KestovanKit/Base/AppName.h"

// Indexed by the Recall value, so the order of the titles has to match that enum.
static const QStringList recallTitles{"Load", "Store Only"};
static constexpr int savedWidth = 96, recallWidth = 82;

// Members are set up in the order of their declaration, which counts here: inRoom and locked read
// selected, and differing reads shown. With no profile to show, shown is an empty Profile, so rows
// can still be described.
SettingRows::SettingRows(AppModel &model)
    : model(model), compare(model.prefs.compare()), selected(model.library.selectedProfile()),
      shown(model.draft.shownProfile().value_or(Profile())),
      editing(model.draft.editing().has_value()), bannerAsks(bannerOwnsSelection(model)),
      inRoom(selected && model.library.isRoom(selected->file)),
      overridesSession(model.settings.profileOverridesSession.value()),
      locked(selected ? model.signedIn.locked(selected->ref()) : std::nullopt),
      differing(model.prefs.differing(shown)), ticked(tickedPreferences(model))
{
}

std::shared_ptr<const SettingRows> SettingRows::of(AppModel &model)
{
    // The constructor is private, which rules out make_shared. Shared ownership is required,
    // because row calls shared_from_this.
    return std::shared_ptr<const SettingRows>(new SettingRows(model));
}

bool SettingRows::wouldChange(const Setting &setting) const
{
    // A setting can differ and still not change, since a profile doesn't set what follows the
    // session.
    return differing.contains(setting.label) && scopeOf(setting) != SettingScope::FollowsSession;
}

Handler<void(QString, bool)> SettingRows::tick() const
{
    return Handler<void(QString, bool)>(
        [&model = model](const QString &label, bool on) { tickPreference(model, label, on); });
}

Line SettingRows::note(const Setting &setting) const
{
    const auto quiet = [](const QString &text, const QString &symbol = {}) {
        return Line{.text = text, .tone = Tone::Secondary, .symbol = symbol};
    };
    // Only one note is returned, so the order of the checks ranks them: a missing plug-in, for
    // instance, hides the note about the session.
    if (compare->prefs().doubtful.contains(setting.label))
        return quiet("Loads through Pro Tools' Preferences window");
    if (compare->unreadableReason(setting))
        return {.text = "Can't be read reliably here - left alone",
                .tone = Tone::Attention,
                .symbol = "exclamationmark.triangle"};
    const QStringList missing = compare->missingPlugins(setting, shown);
    if (!missing.isEmpty())
        return quiet("Not installed on this Mac, left out when loading: " + missing.join(", "),
                     "puzzlepiece.extension");
    const auto scope = scopeOf(setting);
    if (scope == SettingScope::FollowsSession)
        return quiet("Follows the last session opened - each session keeps its own, so a profile "
                     "doesn't set it");
    if (scope == SettingScope::PerSession)
        return quiet(overridesSession
                         ? "Saved in each session - set back to your profile when a session with "
                           "your marker opens"
                         : "Saved in each session - the open session's setting wins");
    // May be empty; frame then leaves the second line out.
    return quiet(setting.warning.value_or(QString()));
}

// What the row has no room for.
QString SettingRows::help(const Setting &setting) const
{
    QStringList texts{compare->displayTitle(setting)};
    // At most one of these three reasons is added, while the scope and the Store Only hint below
    // can join it.
    if (const auto reason = compare->unreadableReason(setting))
        texts << AppName(model.mac).possessive() + " self-check: " + *reason +
                     ". It won't be saved into a profile or written to Pro Tools from this file.";
    else if (!compare->missingPlugins(setting, shown).isEmpty())
        texts << "Left out when this list loads here - the rest of the list still loads. Install "
                 "it on this Mac to include it.";
    else if (setting.warning)
        texts << *setting.warning;
    if (const auto scope = scopeOf(setting)) texts << helpOf(*scope);
    if (differing.contains(setting.label) && compare->recall(setting, shown) == Recall::Stored)
        texts << "Store Only: tick to load it this time anyway";
    return texts.join('\n');
}

Trailing SettingRows::recallPicker(const Setting &setting) const
{
    // Needs a selected profile, which row and cell check before they add this column. The
    // profile's own choice comes before the room's default.
    const bool own = selected->profile.recall && selected->profile.recall->contains(setting.label);
    const Recall room = compare->appRecall(setting);
    const int now = int(own ? (*selected->profile.recall)[setting.label] : room);
    const auto choose = [&model = model, file = selected->file, setting](int chosen) {
        // Looks the profile up again by its file, so the choice applies to its present state and
        // does nothing once it is gone.
        const auto profile = model.library.at(file);
        if (!profile) return;
        model.run(savedOrTold(model.messages,
                              model.draft.setProfileRecall(*profile, setting, Recall(chosen))),
                  "Couldn't save");
    };
    QString help = "Load: set in Pro Tools with this profile. Store Only: kept in the profile, the "
                   "room's value stays.";
    if (own) help = "This profile's own choice. Room Settings default: " + recallTitles[int(room)];
    return {.text = recallTitles[now],
            .width = recallWidth,
            .align = Qt::AlignRight,
            .menu = Handler<QList<Action>()>([=] { return choices(recallTitles, now, choose); }),
            .name = "When Loading",
            .help = locked.value_or(help),
            .enabled = !locked && !editing};
}

Row SettingRows::row(const Setting &setting) const
{
    // Editor and picker are only empty columns of the right width here, enough to lay the row out:
    // 220 while editing or 96 for the saved value, then 82 for the picker.
    Cell frame = this->frame(setting);
    frame.trailing << (editing ? Trailing{.width = settingEditorWidth} : saved(setting));
    if (selected && !inRoom) frame.trailing << Trailing{.width = recallWidth};
    // Holding the snapshot keeps its comparison alive, and with it the setting captured by
    // reference. That is why the setting must come from compare's own list.
    return {.id = setting.label,
            .cells = {frame},
            .make = Handler<Cell(int)>(
                [rows = shared_from_this(), &setting](int) { return rows->cell(setting); })};
}

Trailing SettingRows::saved(const Setting &setting) const
{
    return {.text = compare->savedValue(setting, shown),
            .width = savedWidth,
            .size = wouldChange(setting) ? Theme::Text::Strong : Theme::Text::Body,
            .name = "saved"};
}

// What decides how much room it needs.
Cell SettingRows::frame(const Setting &setting) const
{
    Cell cell{.lines = {{compare->displayTitle(setting)}},
              .ticked = ticked.contains(setting.label)};
    if (const Line below = note(setting); !below.text.isEmpty()) cell.lines << below;
    if (const auto scope = scopeOf(setting)) cell.capsules << labelOf(*scope);
    cell.trailing << Trailing{.text = compare->currentValue(setting),
                              .tone = Tone::Secondary,
                              .width = 90,
                              .align = Qt::AlignRight,
                              .name = "now"}
                  << Trailing{.tone = wouldChange(setting) ? Tone::Accent : Tone::Faint,
                              .symbol = "arrow.right"};
    return cell;
}

Cell SettingRows::cell(const Setting &setting) const
{
    Cell cell = frame(setting);
    // A tick is possible only where the profile differs, and neither during editing nor while the
    // banner has the selection.
    cell.canTick = differing.contains(setting.label) && !editing && !bannerAsks;
    cell.help = help(setting);
    // Has to add the same columns as row does, or the cell no longer fits the widths given there.
    if (editing)
        cell.trailing << settingEditor(model, *compare, setting, shown);
    else
        cell.trailing << saved(setting);
    if (selected && !inRoom) cell.trailing << recallPicker(setting);
    return cell;
}
