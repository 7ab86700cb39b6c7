#include "KestovanApp/Settings/SettingsPieces.h"
#include "KestovanApp/Settings/SettingsWindow.h"

using namespace SettingsPieces;

static void choose(AppModel &model, const Setting &setting, Recall recall)
{
    auto choices = model.settings.recallDefaults.value();
    if (recall == setting.room)
        choices.remove(setting.label);
    else
        choices.insert(setting.label, recall);
    model.settings.recallDefaults.set(choices);
}

Group roomSettings(AppModel &model)
{
    const auto compared = model.prefs.compare();
    QStringList tabs;
    QMap<QString, QList<Part>> rows;
    for (const Setting &setting : compared->map().settings) {
        if (!setting.room || !setting.isMergeable()) continue;
        if (!tabs.contains(setting.tab)) tabs << setting.tab;
        rows[setting.tab] << Part(
            row({Line{compared->displayTitle(setting)}, Space{},
                 Segments{{"Load", "Store Only"},
                          int(compared->appRecall(setting)),
                          [&model, setting](int chosen) { choose(model, setting, Recall(chosen)); },
                          compared->displayTitle(setting)}}),
            setting.label);
    }
    Group page{
        .parts = {section(
            {},
            {Line{.text = "Every profile keeps all of these. Load loads with the profile like any "
                          "setting. Store Only keeps it in the profile but leaves the room's own "
                          "value alone; tick it by hand to load it. The Room Default always loads "
                          "all of its own.",
                  .tone = Tone::Secondary,
                  .size = Theme::Text::Callout,
                  .strong = {"Load", "Store Only"}},
             row({Space{}, Action{.title = "Back to Suggested",
                                  .run = [&model] { model.settings.recallDefaults.set({}); },
                                  .enabled = !model.settings.recallDefaults.value().isEmpty()}})},
            "A profile can make its own choice on its Preferences tab (Load / Store Only on each "
            "row).")}};
    for (const QString &tab : tabs)
        page.parts << section(tab, rows[tab]);
    return page;
}
