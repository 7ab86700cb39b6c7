#include "KestovanApp/Settings/SettingsPieces.h"
#include "KestovanApp/Settings/SettingsWindow.h"

#include "KestovanKit/Base/AppName.h"

using namespace SettingsPieces;

Group pluginSettings(AppModel &model, SettingsState &state)
{
    QSet<QString> names;
    for (const PluginCatalog::Variant &variant : model.prefs.pluginCatalog()->variants)
        names.insert(variant.name);
    const auto rescan = [&model, &state] {
        model.run(model.prefs.rescanPlugins(), "Couldn't read the plug-ins");
        change(state, [](SettingsView &now) { now.rescanned = true; });
    };
    const Part found = item(QString::number(names.size()) + " plug-ins found on this Mac" +
                                (state.value().rescanned ? " · rescanned just now" : ""),
                            "Used to show plug-in names and to choose favorites and default EQ / "
                            "Dynamics plug-ins. Read from Pro Tools' plug-in list and the Waves "
                            "folder.",
                            {Action{.title = "Rescan", .run = rescan}});
    return {
        .parts = {
            section({}, {Part(std::get<Group>(found.what), "found")},
                    AppName(model.mac).display() +
                        " rescans by itself each time Pro Tools quits. Rescan after installing "
                        "or removing plug-ins while Pro Tools is closed."),
            section({}, {explained(
                            "uad",
                            {toggle("UAD licenses", model.rigs.now().uadEnabled,
                                    [&model](bool on) { model.rigs.setUADEnabled(on); }),
                             caption("Shows which Universal Audio plug-ins are licensed in "
                                     "Plug-ins & Rigs, from a saved UAD System Profile and UA "
                                     "Connect's log, and offers to move unlicensed ones to Unused. "
                                     "Turn off if you don't use UAD.")})})}};
}
