#include "KestovanApp/Features/Profile/SettingRow.h"

#include "KestovanApp/Features/Profile/SettingEditor.h"
#include "KestovanApp/Features/Profile/Ticks.h"
#include "KestovanApp/Layout/Menus.h"
#include "KestovanApp/Layout/Pieces.h"
#include "KestovanApp/Model/Questions.h"
#include "KestovanKit/Base/AppName.h"

static const QStringList recallTitles{"Load", "Store Only"};

SettingRows::SettingRows(AppModel &model)
    : model(model), compare(model.prefs.compare()), selected(model.library.selectedProfile()),
      shown(model.draft.shownProfile().value_or(Profile())),
      editing(model.draft.editing().has_value()), bannerAsks(bannerOwnsSelection(model)),
      locked(selected ? model.signedIn.locked(selected->ref()) : std::nullopt),
      ticked(tickedPreferences(model))
{
}

bool SettingRows::wouldChange(const Setting &setting) const
{
    return scopeOf(setting) != SettingScope::FollowsSession && compare->differs(setting, shown);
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
        return quiet(model.settings.profileOverridesSession.value()
                         ? "Saved in each session - set back to your profile when a session with "
                           "your marker opens"
                         : "Saved in each session - the open session's setting wins");
    return quiet(setting.warning.value_or(QString()));
}

// What the row has no room for.
QString SettingRows::help(const Setting &setting, bool differs) const
{
    QStringList texts{compare->displayTitle(setting)};
    if (const auto reason = compare->unreadableReason(setting))
        texts << AppName(model.mac).possessive() + " self-check: " + *reason +
                     ". It won't be saved into a profile or written to Pro Tools from this file.";
    else if (!compare->missingPlugins(setting, shown).isEmpty())
        texts << "Left out when this list loads here - the rest of the list still loads. Install "
                 "it on this Mac to include it.";
    else if (setting.warning)
        texts << *setting.warning;
    if (const auto scope = scopeOf(setting)) texts << helpOf(*scope);
    if (differs && compare->recall(setting, shown) == Recall::Stored)
        texts << "Store Only: tick to load it this time anyway";
    return texts.join('\n');
}

Trailing SettingRows::recallPicker(const Setting &setting) const
{
    const bool own = selected->profile.recall && selected->profile.recall->contains(setting.label);
    const Recall room = compare->appRecall(setting);
    const int now = int(own ? (*selected->profile.recall)[setting.label] : room);
    const auto choose = [&model = model, file = selected->file, setting](int chosen) {
        const auto profile = model.library.at(file);
        if (!profile) return;
        const QString name = Questions::quoted(profile->profile.name);
        const Saved saved = model.draft.setProfileRecall(*profile, setting, Recall(chosen));
        if (!saved)
            model.messages.showError(saved.how == Saved::Locked ? name + " is locked"
                                                                : "Couldn't save " + name,
                                     saved.why);
    };
    QString help = "Load: set in Pro Tools with this profile. Store Only: kept in the profile, the "
                   "room's value stays.";
    if (own) help = "This profile's own choice. Room Settings default: " + recallTitles[int(room)];
    return {.text = recallTitles[now],
            .width = 92,
            .menu = Handler<QList<Action>()>([=] { return choices(recallTitles, now, choose); }),
            .name = "When Loading",
            .help = locked.value_or(help),
            .enabled = !locked && !editing};
}

Row SettingRows::row(const Setting &setting) const
{
    const bool differs = compare->differs(setting, shown);
    const auto scope = scopeOf(setting);
    const bool changes = differs && scope != SettingScope::FollowsSession;
    Cell cell{.lines = {{compare->displayTitle(setting)}},
              .ticked = ticked.contains(setting.label),
              .canTick = differs && !editing && !bannerAsks};
    if (const Line below = note(setting); !below.text.isEmpty()) cell.lines << below;
    if (scope) cell.capsules << labelOf(*scope);
    cell.trailing << Trailing{compare->currentValue(setting), Tone::Secondary, 96, Qt::AlignRight}
                  << Trailing{.tone = changes ? Tone::Accent : Tone::Faint,
                              .symbol = "arrow.right"};
    if (editing)
        cell.trailing << settingEditor(model, *compare, setting, shown);
    else
        cell.trailing << Trailing{compare->savedValue(setting, shown), Tone::Normal, 110,
                                  Qt::AlignLeft, changes ? Theme::Text::Strong : Theme::Text::Body};
    if (selected && !model.library.isRoom(selected->file)) cell.trailing << recallPicker(setting);
    return {.id = setting.label, .cells = {cell}, .help = help(setting, differs)};
}

QList<Row> SettingRows::section(const QString &title, const QList<Setting> &settings) const
{
    QList<Row> rows;
    for (const Setting &setting : settings)
        rows << row(setting);
    if (!rows.isEmpty()) rows.prepend(::section(title));
    return rows;
}
