/*
 * Builds one row of the live settings list, running from the setting's name and scope to its value
 * now and its value in the shown profile. While a profile is edited, the saved value becomes a
 * menu that writes to the draft and the row can't be ticked; otherwise it is plain text. Settings
 * that Profile::isLive rejects are treated as the Mac's own.
 */
#include "KestovanApp/Features/Profile/LiveTab.h"
#include "KestovanApp/Model/Preferences/DraftChanges.h"
#include "KestovanApp/Model/Preferences/ProfileEdits.h"

namespace {

// The Mac's settings are sorted out first, so a scope of their own would be ignored. Of the rest,
// "session" means per session, any other text means global, and no scope at all gives no capsule.
std::optional<SettingScope> scopeOf(const LiveSetting &setting)
{
    if (!Profile::isLive(setting.id)) return SettingScope::ThisMac;
    if (!setting.scope) return {};
    return *setting.scope == u"session" ? SettingScope::PerSession : SettingScope::Global;
}

Trailing note(const QString &text, const QString &help = {})
{
    return {.text = text, .tone = Tone::Secondary, .size = Theme::Text::Secondary, .help = help};
}

Trailing picker(AppModel &model, const LiveSetting &setting, const std::optional<QString> &saved)
{
    // Setting and saved value are captured as copies, since the menu is asked for after liveRow
    // has returned. With nothing saved, no entry is checked.
    const auto menu = [&model, setting, saved] {
        QList<Action> entries;
        for (const QString &value : ProfileEdits::choices(setting))
            entries << Action{.title = shownLive(value),
                              .run = Handler<void()>([&model, id = setting.id, value] {
                                  model.draft.change([&](Profile &draft) {
                                      ProfileEdits::setLive(draft, id, value);
                                  });
                              }),
                              .checked = value == saved};
        return entries;
    };
    return {.text = shownLive(saved),
            .width = 200,
            .menu = Handler<QList<Action>()>(menu),
            .name = setting.name};
}

// Where the Mac itself shows the setting, or why it doesn't load here.
std::optional<Trailing> place(AppModel &model, const LiveTabState &now, const LiveSetting &setting,
                              bool isSaved)
{
    // `isSaved` guards the dereference: a value can only have been found in a shown profile, so
    // `now.shown` is set whenever the second half is evaluated.
    if (isSaved && !model.live.loadsHere(setting.id, *now.shown))
        return note("not loaded on this Mac",
                    "Trackpad and mouse settings load only on a Mac with that device connected, "
                    "from a profile saved with one");
    const auto page = MacSettings(model.mac).settingsPage(setting.id);
    if (!page) return {};
    return Trailing{
        .tone = Tone::Secondary,
        .symbol = "arrow.up.forward.app",
        .run = Handler<void()>([&model, url = *page] { model.mac.workspace.openUrl(url); }),
        .name = "Open " + setting.note.value_or("System Settings")};
}

} // namespace

Row liveRow(AppModel &model, const LiveTabState &now, const LiveSetting &setting)
{
    // No shown profile and a profile without live settings both end up as an empty map, so the row
    // then counts as not saved.
    const auto live =
        now.shown ? now.shown->live.value_or(QMap<QString, QString>()) : QMap<QString, QString>();
    // Asks with contains() so that a setting missing from the profile stays distinct from one that
    // is saved with an empty value.
    const auto saved = live.contains(setting.id) ? std::optional(live[setting.id]) : std::nullopt;
    const bool differs = now.differing.contains(setting.id);
    const bool isMacs = !Profile::isLive(setting.id);

    Cell cell{.lines = {{setting.name}}};
    const auto scope = scopeOf(setting);
    if (scope) cell.capsules << labelOf(*scope);
    if (!isMacs) cell.ticked = now.ticked.contains(setting.id);
    // Only a setting that differs can be picked for loading, and not during editing, when the row
    // is for choosing the value.
    cell.canTick = differs && !now.editing;
    if (const auto where = place(model, now, setting, saved.has_value())) cell.trailing << *where;
    if (now.live.reading && now.live.reading->unavailable.contains(setting.id))
        cell.trailing << note("not in this version");
    cell.trailing << Trailing{.text = shownLive(now.live.current(setting.id)),
                              .tone = Tone::Secondary,
                              .width = 110,
                              .align = Qt::AlignRight,
                              .name = "now"}
                  << Trailing{.tone = differs ? Tone::Accent : Tone::Faint,
                              .width = 20,
                              .symbol = "arrow.right"};
    if (now.editing)
        cell.trailing << picker(model, setting, saved);
    else
        cell.trailing << Trailing{.text = shownLive(saved),
                                  .width = 110,
                                  .size = differs ? Theme::Text::Strong : Theme::Text::Body,
                                  .name = "saved"};
    // The setting's id serves as the row id; the list's tick handler gets it back and passes it to
    // tickLive.
    return {setting.id, {cell}, {}, scope ? helpOf(*scope) : QString()};
}
