#include "KestovanApp/Settings/SettingsPieces.h"
#include "KestovanApp/Settings/SettingsWindow.h"

#include "KestovanApp/Layout/Menus.h"
#include "KestovanApp/Model/Base/Questions.h"
#include "KestovanApp/Model/Preferences/PrefsCheckText.h"
#include "KestovanApp/Model/Preferences/TrashService.h"
#include "KestovanKit/Base/AppName.h"
#include "KestovanKit/Base/DateText.h"
#include "KestovanKit/Preferences/ProTools.h"

using namespace SettingsPieces;

namespace {

Part prefsFile(AppModel &model)
{
    return explained(
        "file",
        {Line{"Pro Tools Prefs file"}, caption(model.prefs.path()),
         row({Action{
                  .title = "Choose…",
                  .run =
                      [&model] { model.run(model.prefs.choosePrefsFile(), "Preferences file"); }},
              Action{.title = "Use Default",
                     .run = [&model] { model.prefs.useDefaultFile(); },
                     .enabled = model.prefs.path() != ProTools::defaultPrefs(model.mac.places)},
              Space{}})});
}

Part health(AppModel &model, const QString &display)
{
    const auto prefs = model.prefs.now();
    Line state = caption("The file's structure is as Pro Tools writes it. " + display +
                         " checks it again before and after every change.");
    if (!prefs->file)
        state = caption("Pro Tools' Prefs file hasn't been read.");
    else if (!prefs->health.isEmpty())
        state = caption(display +
                            " won't change this file because its structure isn't as Pro "
                            "Tools writes it (" +
                            PrefsHealth::summary(prefs->health) +
                            "). Revert to a backup, or Trash Preferences so Pro Tools makes new "
                            "ones.",
                        Tone::Danger);
    return explained("health", {Line{"Prefs file check"}, state});
}

QList<Part> lastCheck(AppModel &model, SettingsState &state)
{
    const auto report = model.prefs.prefsCheck();
    if (!report) return {};
    const auto compared = model.prefs.compare();
    const auto line = [&](const PrefsCheck::Item &item) {
        const Setting *setting = compared->map().setting(item.label);
        return prefsCheckLine(item, setting ? compared->displayTitle(*setting) : item.label);
    };
    QList<Part> parts{
        caption(dateAndTimeText(report->date, model.mac) +
                (report->proToolsVersion ? " · Pro Tools " + *report->proToolsVersion : QString()) +
                ": " + prefsCheckSummary(*report) + ".")};
    for (const PrefsCheck::Item &item : report->differing())
        parts << caption(line(item), Tone::Danger);
    const auto unreadable = report->unreadable();
    if (unreadable.isEmpty()) return parts;
    const bool shows = state.value().showsUnreadable;
    parts << Part(row({Action{.title = QString::number(unreadable.size()) + " couldn't be read",
                              .run =
                                  [&state] {
                                      change(state, [](SettingsView &now) {
                                          now.showsUnreadable = !now.showsUnreadable;
                                      });
                                  },
                              .symbol = shows ? "chevron.down" : "chevron.right",
                              .look = Action::Bare},
                       Space{}}),
                  "unreadable");
    if (shows)
        for (const PrefsCheck::Item &item : unreadable)
            parts << caption(line(item));
    return parts;
}

Part check(AppModel &model, SettingsState &state, const QString &display)
{
    const bool checking = model.window.checking();
    const Action run{
        .title = checking ? "Checking…" : "Check",
        .run = [&model] { model.run(model.window.checkAgainstProTools(), "Couldn't check"); },
        .enabled = !checking && model.proTools.now().running};
    QList<Part> parts{item("Check Against Pro Tools",
                           "Opens Pro Tools' Preferences window for a few seconds - don't use the "
                           "mouse - reads every setting " +
                               display +
                               " knows, and compares it with the Prefs file. Nothing is changed. "
                               "Best done just after Pro Tools starts.",
                           {Part(run, "check")})};
    if (const auto note = model.window.checkNote()) parts << caption(*note);
    return explained("check", parts + lastCheck(model, state));
}

QList<Part> windowQueue(AppModel &model, const QString &display)
{
    const auto queue = model.prefs.windowQueue();
    if (!queue) return {};
    const qsizetype count = queue->settings.size();
    return {item(
        "Waiting for Pro Tools' Preferences window",
        counted(count, "preference") + " from " + quoted(queue->profile) +
            " this Pro Tools version can't take through the Prefs file. " + display +
            " asks before setting " + (count == 1 ? "it" : "them") + " when Pro Tools is open.",
        {Action{.title = "Set Now…",
                .run =
                    [&model] {
                        model.run(model.window.runWindowQueue(), "Couldn't set the preferences");
                    },
                .enabled = model.proTools.now().running && !model.window.checking()}})};
}

void openTrash(AppModel &model, SettingsState &state)
{
    const QStringList items =
        TrashService::candidates(model.mac.files, ProTools::prefsFolder(model.mac.places));
    change(state, [&](SettingsView &now) {
        now.trashable = items;
        now.trash = TrashRequest{.reopen = true};
        for (const QString &item : items)
            if (item.endsWith("/Pro Tools Prefs")) now.trash->items << item;
    });
}

Action backups(AppModel &model)
{
    QList<Action> entries;
    for (const SafeWriter::Backup &backup : model.writer.backups(model.prefs.path()).mid(0, 15)) {
        const LoadRequest load{.source = Backup::at(model.mac, backup.path), .askFirst = true};
        QString title = loadLabel(load);
        title.remove("the backup from ");
        entries << Action{.title = title, .run = [&model, load] {
                              model.run(model.loading.requestApply(load),
                                        "Couldn't revert to the backup");
                          }};
    }
    return {.title = "Revert to a Backup…", .enabled = !entries.isEmpty(), .submenu = entries};
}

QList<Part> keptBackups(AppModel &model)
{
    const QList<int> counts{10, 50, 100, 0};
    const int now = std::max(0, model.settings.backupKeepCount.value());
    const QStringList titles{"The last 10 backups of each file", "The last 50 backups of each file",
                             "The last 100 backups of each file", "Every backup"};
    Action keep = popUp("Keep", titles, int(counts.indexOf(now)),
                        [&model, counts](int chosen) { model.keepBackups(counts[chosen]); });
    keep.help = "Counted for each file on its own - the Prefs file, each profile, each session or "
                "template. Older ones go to the Trash.";
    if (!counts.contains(now))
        keep.title = "The last " + QString::number(now) + " backups of each file";
    return {
        row({Line{"Keep"}, Space{}, Part(keep, "keep")}),
        row({Part(backups(model), "revert"),
             Action{.title = "Show Backups in Finder",
                    .run = [&model] { model.mac.workspace.reveal({model.writer.backupFolder()}); }},
             Space{}})};
}

} // namespace

Group advancedSettings(AppModel &model, SettingsState &state)
{
    const AppName name(model.mac);
    const QString display = name.display();
    const bool waits = model.runFollower.pendingTrash().has_value();
    const bool mayTrash =
        !waits && !model.proTools.transportWaits().contains("trashing preferences");
    QList<Part> tools{health(model, display), check(model, state, display)};
    tools += windowQueue(model, display);
    tools << item("Export Logs",
                  "Saves a zip of Pro Tools' preferences, your profiles, " + name.possessive() +
                      " checks and recent crash reports, to send to us when something isn't "
                      "working. Nothing is uploaded.",
                  {Action{.title = "Export Logs…",
                          .run =
                              [&model] {
                                  model.run(model.diagnostics.exportLogs(),
                                            "Couldn't export the logs");
                              }}})
          << item(
                 "Trash Preferences",
                 "Backs up Pro Tools' preferences and moves them to the Trash, so Pro Tools starts "
                 "fresh. Then loads the Room Default or a profile into the new ones when you next "
                 "quit Pro Tools.",
                 {Action{.title = "Trash Preferences…",
                         .run = [&model, &state] { openTrash(model, state); },
                         .enabled = mayTrash}});
    return {
        .parts = {section({}, {prefsFile(model)},
                          "Only change this if Pro Tools keeps its preferences somewhere "
                          "unusual."),
                  section("Troubleshooting", tools, waits ? "Waiting for Pro Tools to quit…" : ""),
                  section("Backups", keptBackups(model),
                          "Pro Tools' preferences - and sessions the S6 editor or Template "
                          "Helper change - are backed up every time " +
                              display +
                              " changes them. Each backup says what was set and why it was "
                              "made. Older backups go to the Trash; the newest of each file is "
                              "always kept.")}};
}
