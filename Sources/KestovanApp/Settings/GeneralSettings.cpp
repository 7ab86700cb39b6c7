#include "KestovanApp/Settings/SettingsPieces.h"
#include "KestovanApp/Settings/SettingsWindow.h"

#include "KestovanApp/Layout/Menus.h"
#include "KestovanKit/Base/AppName.h"
#include "KestovanKit/Profiles/MacSettings.h"
#include "KestovanKit/Sessions/SessionFile.h"

using namespace SettingsPieces;

namespace {

Part mode(AppModel &model, bool follows, const QString &display)
{
    const QString text =
        follows ? "A session with the marker “" + SessionFile::markerPrefix +
                      ": NAME” makes NAME the current profile and loads its settings. A profile "
                      "can only be changed from a session with its marker."
                : display + " leaves Pro Tools alone and never changes a profile. Load profiles "
                            "from the menu bar. “Load Room Default when Pro Tools quits” still "
                            "works if it's on, and each login still loads the Room Default.";
    return explained(
        "mode",
        {row({Segments{{"Follow session markers", "Passive"},
                       follows ? 0 : 1,
                       [&model](int chosen) { model.runFollower.applyWatchMode(chosen == 0); },
                       "Mode"},
              Space{}}),
         caption(text)});
}

QList<Part> markers(AppModel &model, SettingsState &state, bool follows)
{
    AppSettings &settings = model.settings;
    const auto flag = [](Stored<bool> &setting) {
        return [&setting](bool on) { setting.set(on); };
    };
    return {
        explained("live",
                  {toggle("Load live settings automatically", settings.autoApplyLive.value(),
                          flag(settings.autoApplyLive), follows),
                   caption("Options-menu settings are set when the session opens. "
                           "Preferences always ask first - they need a restart.")}),
        explained("create",
                  {toggle("Create profiles for new markers", settings.autoCreateProfiles.value(),
                          flag(settings.autoCreateProfiles), follows),
                   caption("A marker for a profile that doesn't exist yet creates it from Pro "
                           "Tools' current settings - while you work as somebody else, it asks "
                           "first. Off: it always asks.")}),
        explained("wins",
                  {row({Line{"When a session's preferences differ from your profile"},
                        [&] {
                            Action choice = popUp(
                                "When they differ", {"Use the session's", "Use my profile's"},
                                settings.profileOverridesSession.value(), [&settings](int chosen) {
                                    settings.profileOverridesSession.set(chosen == 1);
                                });
                            choice.enabled = follows;
                            return Part(choice, "choice");
                        }()}),
                   caption("Pro Tools keeps some preferences and Options-menu settings inside each "
                           "session and puts them back when it opens. “Use my profile's” asks "
                           "first, then sets them in Pro Tools' Preferences window."),
                   row({Action{.title = "Which settings?",
                               .run =
                                   [&state] {
                                       change(state, [](SettingsView &now) {
                                           now.showsSessionStored = true;
                                       });
                                   },
                               .look = Action::Bare},
                        Space{}})})};
}

Part permission(const QString &title, bool granted, const QString &detail,
                std::function<void()> open)
{
    QList<Part> controls;
    if (!granted) controls << Action{.title = "Open Settings…", .run = std::move(open)};
    return item(granted ? title : title + " - not allowed", detail, controls,
                granted
                    ? Cell::Mark{"checkmark.circle.fill", Tone::Good, "Allowed"}
                    : Cell::Mark{"exclamationmark.triangle.fill", Tone::Attention, "Not allowed"});
}

} // namespace

Group generalSettings(AppModel &model, SettingsState &state)
{
    const QString display = AppName(model.mac).display();
    const bool follows = model.settings.watchSessions.value();
    const bool onlyCurrent = model.settings.keyOnlyWhileCurrent.value();
    const SettingsView now = state;
    const auto login = [&model, &state](bool on) {
        model.setLaunchAtLogin(on);
        change(state, [&](SettingsView &now) { now.loginOn = model.mac.loginItem.enabled(); });
    };
    const auto notifications = [&model] {
        model.mac.workspace.openUrl(
            "x-apple.systempreferences:com.apple.Notifications-Settings.extension");
    };
    return {
        .parts = {
            section("Mode", {mode(model, follows, display)}),
            section("Load Key Session",
                    {explained(
                        "key",
                        {toggle("Unlock only while that profile is loaded", onlyCurrent,
                                [&model](bool on) { model.settings.keyOnlyWhileCurrent.set(on); }),
                         caption(onlyCurrent
                                     ? "A key session's profile can be changed only while it's the "
                                       "current profile. Loading another locks it; loading it "
                                       "again unlocks it, until " +
                                           display + " quits."
                                     : "A key session's profile stays unlocked until a different "
                                       "profile is loaded, you lock it, or " +
                                           display + " quits.")})}),
            section("Session markers", markers(model, state, follows)),
            section("Startup",
                    {explained("login",
                               {toggle("Open " + display + " at login", now.loginOn, login),
                                caption("At each login " + display +
                                        " loads the Room Default (Settings › Profiles), or sets "
                                        "the current profile's Mac settings again if there's no "
                                        "Room Default.")})}),
            section("Permissions",
                    {permission("Accessibility", model.proTools.accessibilityOK(),
                                "Needed to see which session is open and to set Options-menu "
                                "settings. (Not needed for Mac settings.)",
                                [&model] { model.proTools.requestAccessibility(); }),
                     permission("Notifications", now.notificationsAllowed,
                                display + " uses notifications to tell you what it did. Questions "
                                          "always come as dialogs.",
                                notifications)})}};
}

Sheet sessionStoredSheet(AppModel &model, SettingsState &state)
{
    const auto compared = model.prefs.compare();
    QList<Row> prefs, options;
    const auto row = [](const QString &id, const QString &title, const QString &place) {
        return Row{
            id,
            {{.lines = {
                  {title},
                  {.text = place, .tone = Tone::Secondary, .size = Theme::Text::Secondary}}}}};
    };
    for (const Setting &setting : compared->map().settings)
        if (sessionStoredLabels().contains(setting.label))
            prefs << row(setting.label, compared->displayTitle(setting), setting.tab);
    for (const LiveSetting &setting : model.maps.live.settings + MacSettings::settings())
        if (setting.scope == "session") options << row(setting.id, setting.name, setting.group);
    const QList<Row> rows =
        QList<Row>{::section("Preferences (" + QString::number(prefs.size()) + ")")} + prefs +
        QList<Row>{::section("Options menu (" + QString::number(options.size()) + ")")} + options;
    const auto done = [&state] {
        change(state, [](SettingsView &now) { now.showsSessionStored = false; });
    };
    return {.title = "Settings saved in each session",
            .text = "Pro Tools stores these inside every session and template and puts them back "
                    "when the session opens, so the session's values win over Pro Tools' own "
                    "preferences.",
            .content = {List{.name = "Settings", .rows = rows, .framed = true, .height = 340},
                        caption("These are the ones " + AppName(model.mac).display() +
                                " has confirmed by testing. Pro Tools may keep a few more in "
                                "sessions that haven't turned up yet - the list grows as they're "
                                "found.")},
            .buttons = {{.title = "Done", .run = done, .isDefault = true}},
            .cancel = done,
            .width = 520};
}
