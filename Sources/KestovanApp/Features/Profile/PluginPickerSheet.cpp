/*
 * Builds the sheet that puts a plug-in into a slot or adds one to a list of favorites. The search
 * text is kept in the PluginPicker value: typing sets a new one with the same label, and the rows
 * are filtered again from all options. Choosing changes the draft and closes the sheet.
 */
#include "KestovanApp/Features/Profile/PluginOptions.h"
#include "KestovanApp/Features/Profile/ProfileSheets.h"
#include "KestovanApp/Layout/Pieces.h"
#include "KestovanKit/Plugins/PluginCategory.h"

namespace {

// An empty search matches every title. A group comes into being with its first matching row, so no
// heading stands alone.
QList<Row> optionRows(const QList<PluginOption> &options, const QString &search)
{
    // Sorted by place, then by name. Used ones get -1, ahead of any place from 0 up.
    QMap<std::pair<int, QString>, QList<Row>> groups; // in the order that they are shown
    for (const PluginOption &option : options) {
        if (!option.title.contains(search, Qt::CaseInsensitive)) continue;
        const int place = option.group == "Used Before" ? -1 : PluginCategory::order(option.group);
        Cell cell{.lines = {{option.title}}};
        cell.trailing << Trailing{
            .text = option.detail, .tone = Tone::Secondary, .size = Theme::Text::Secondary};
        // The value serves as the row's id, so what the list hands to its handlers can be stored
        // directly.
        groups[{place, option.group}] << Row{.id = option.hex, .cells = {cell}};
    }
    QList<Row> rows;
    for (const auto &[group, options] : groups.asKeyValueRange())
        rows << section(group.second) << options;
    return rows;
}

Line small(const QString &text)
{
    return {.text = text, .tone = Tone::Secondary, .size = Theme::Text::Secondary};
}

} // namespace

std::optional<Sheet> pluginPickerSheet(AppModel &model, const PluginPicker &now)
{
    const auto compare = model.prefs.compare();
    const Setting *found = compare->map().setting(now.label);
    // No sheet if the map doesn't know the label or the draft isn't being edited, since a choice
    // has to go into the draft.
    if (!found || !model.draft.editing()) return {};
    // A copy, because the handler below outlives this function's hold on the comparison that the
    // pointer leads into.
    const Setting setting = *found;
    const bool isSlot = setting.control == Setting::Control::Plugin;
    const auto close = [&model] { model.showing.setSheet({}); };
    const auto choose = [&model, setting, isSlot, close](const QString &hex) {
        // Fetched again at the click, so that the edit works with the preferences as they are by
        // then.
        const auto compare = model.prefs.compare();
        model.draft.change([&](Profile &draft) {
            if (isSlot)
                ProfileEdits::setPlugin(draft, *compare, setting, hex);
            else
                ProfileEdits::addFavorite(draft, *compare, setting, hex);
        });
        close();
    };
    const Field search{.label = {},
                       .text = now.search,
                       .typed = Handler<void(QString)>([&model, now](const QString &text) {
                           model.showing.setSheet(PluginPicker{now.label, text});
                       }),
                       .hint = "Search plug-ins"};
    const List list{.name = "Plug-ins",
                    .rows = optionRows(PluginOptions(model).all(setting), now.search),
                    .framed = true,
                    .height = 320,
                    // A click chooses; the arrow keys only move, then Return does.
                    .select = Handler<void(QStringList)>([choose](const QStringList &ids) {
                        // The list may report an empty selection, which has no first id. With no
                        // mouse button down the selection merely moves, and the draft stays
                        // untouched.
                        if (!ids.isEmpty() && QGuiApplication::mouseButtons()) choose(ids.first());
                    }),
                    .open = Handler<void(QString)>(choose)};
    QList<Part> content{Part(search, "search"), list};
    if (const auto category = ProfileEdits::requiredCategory(setting))
        content << small("Showing " + PluginCategory::names(*category).join(QString()) +
                         " plug-ins only, as Pro Tools does for this slot.");
    content << small("Plug-ins installed on this Mac, including Waves. Missing one? Rescan in "
                     "Settings › Plug-ins.");
    return Sheet{.title = (isSlot ? "Choose " : "Add to ") + compare->displayTitle(setting),
                 .content = content,
                 .buttons = {{.title = "Cancel", .run = close}},
                 .cancel = close,
                 .width = 520};
}
