/*
 * Lays out the tab: the commands, a status line, and the settings under their tabs or a message
 * that nothing differs. preferencesTab takes one SettingRows and hands it to all the helpers, so
 * they agree on ticks, banner and profile. Handlers run later, so they copy what they need from
 * it, and loading and previewing look the profile up again by its file.
 */
#include "KestovanApp/Features/Profile/PreferencesTab.h"

#include "KestovanApp/Features/Profile/SettingRow.h"
#include "KestovanApp/Features/Profile/Ticks.h"
#include "KestovanApp/Layout/Pieces.h"
#include "KestovanApp/Model/Base/Questions.h"
#include "KestovanApp/Model/Surfaces/EuControlText.h"

namespace {

// The order of the cases is their priority: a banner that asks comes before Pro Tools being open,
// because loading waits for it either way. What is waiting only picks the wording of the banner
// case.
Line status(const SettingRows &rows)
{
    QString text = "Pro Tools is closed. Ready to load preferences.", symbol = "checkmark.circle";
    const Waiting waiting = rows.model.loading.waiting();
    if (rows.bannerAsks && (waiting.load || waiting.restart)) {
        text = "What the banner above tells comes first - it's about this profile, so loading "
               "waits for it.";
        symbol = "arrow.up.circle";
    } else if (rows.bannerAsks) {
        text = "Answer the question in the banner above first - it's about this profile, so "
               "loading waits for it.";
        symbol = "arrow.up.circle";
    } else if (rows.model.proTools.now().running) {
        text = "Pro Tools is open. It only reads its preferences when it starts, so loading needs "
               "a restart - or happens when you quit it.";
        symbol = "arrow.clockwise.circle";
    }
    // Added to whichever text was chosen above, and left out when the count is zero.
    if (const int hidden = rows.compare->notInThisVersion(rows.shown)) {
        const bool one = hidden == 1;
        text += ' ' + counted(hidden, "setting") + " in this profile " +
                (one ? "isn't" : "aren't") + " in this Pro Tools version, so " +
                (one ? "it's" : "they're") + " hidden here; the profile keeps " +
                (one ? "it." : "them.");
    }
    return {.text = text, .tone = Tone::Secondary, .symbol = symbol};
}

QList<Part> commands(const SettingRows &rows)
{
    AppModel &model = rows.model;
    // While the banner asks, ticking, previewing and loading are off. The switch for differences
    // stays on, as it changes only the view.
    const bool free = !rows.bannerAsks;
    // The two handlers below read the selected profile without a check, so they count on their
    // buttons being off when there is none.
    const bool canLoad = free && rows.selected && !rows.ticked.isEmpty();
    const auto load = [&model, selected = rows.selected, ticked = rows.ticked] {
        if (const auto now = model.library.at(selected->file))
            model.run(model.current.loadTicked(*now, ticked), "Couldn't load the preferences");
    };
    // Opens the plan sheet without loading anything. A profile that has left the library by then
    // makes the click do nothing.
    const auto preview = [&model, selected = rows.selected, ticked = rows.ticked] {
        const auto now = model.library.at(selected->file);
        if (!now) return;
        const auto compare = model.prefs.compare();
        MergeEngine::Plan plan = compare->profilePlan(now->profile, ticked);
        // A plan for the ticked settings alone can't tell about the unticked ones, so a second
        // plan covers the whole profile.
        const MergeEngine::Plan whole = compare->profilePlan(now->profile); // tells what stays out
        plan.notInThisVersion = whole.notInThisVersion;
        // Only unticked ones are added, since the first plan answers for the ticked. With A ticked
        // and A and B stored only in the whole plan, B is added here and A isn't listed twice.
        for (const MergeEngine::Change &change : whole.storedOnly)
            if (!ticked.contains(change.setting.label)) plan.storedOnly << change;
        model.showing.setSheet(PlanSheet{now->file, plan});
    };
    const bool only = model.showing.page().onlyDifferences;
    return {
        Action{.title = "Only differences",
               .run =
                   [&model] {
                       // Turns over the value that the page has at the click, not the one read
                       // when the button was made.
                       model.showing.change(
                           [](Page &page) { page.onlyDifferences = !page.onlyDifferences; });
                   },
               .look = Action::Switch,
               .checked = only},
        Action{.title = "Tick All",
               .run =
                   [&model, profile = rows.shown] {
                       tickPreferences(model, model.prefs.suggestedTicks(profile));
                   },
               .enabled = free,
               .help = "Tick every setting that differs"},
        Action{.title = "Untick All",
               .run = [&model] { tickPreferences(model, {}); },
               .enabled = free},
        Action{.title = "Preview…",
               .run = preview,
               .enabled = canLoad,
               .help = "See what loading the ticked settings would change"},
        Part(Action{.title = "Load " + QString::number(rows.ticked.size()) + " into Pro Tools…",
                    .run = load,
                    .enabled = canLoad,
                    .help = "Load the ticked settings into Pro Tools",
                    .symbol = "arrow.up.document",
                    .look = Action::Main},
             "load"),
    };
}

// Rows grouped by tab, with the tabs in the order in which they first appear. Settings of tabs A,
// B, A give A with two rows, then B with one.
QList<Row> listed(const SettingRows &rows)
{
    // Editing shows every listed setting whatever the switch says, so that those which match can
    // be changed too.
    const bool all = rows.editing || !rows.model.showing.page().onlyDifferences;
    // The hash has no order of its own; this list keeps it.
    QStringList tabs;
    QHash<QString, QList<Row>> byTab;
    for (const Setting &setting : rows.compare->listedSettings()) {
        if (!all && !rows.wouldChange(setting)) continue;
        QList<Row> &tab = byTab[setting.tab];
        // The heading comes with a tab's first row, so a tab whose settings were all passed over
        // doesn't appear.
        if (tab.isEmpty()) {
            tabs << setting.tab;
            tab << section(setting.tab);
        }
        tab << rows.row(setting);
    }
    QList<Row> list;
    for (const QString &tab : tabs)
        list << byTab[tab];
    return list;
}

// Nothing would change; EuControl's part of the profile may still differ.
EmptyState allMatches(const SettingRows &rows)
{
    const QString sentence = "Pro Tools is already using " + rows.shown.name;
    // Without a selected profile there is nothing to compare for EuControl, and the plain message
    // is used.
    const auto changes = rows.selected ? rows.model.surfaces.changesAsRead(rows.selected->profile)
                                       : QList<EuControl::Change>();
    if (changes.isEmpty())
        return {"Everything matches", "checkmark.circle", sentence + "'s settings."};
    const auto show = [&model = rows.model] {
        model.showing.change([](Page &page) { page.tab = DetailTab::Eucon; });
    };
    return {"Preferences match",
            "checkmark.circle",
            sentence + "'s preferences. EuControl differs: " + euconSummary(changes) + ".",
            {{.title = "Show EUCON", .run = show}}};
}

} // namespace

Group preferencesTab(AppModel &model)
{
    // Held in a local so that the reference below stays valid until the page is built.
    const auto shown = SettingRows::of(model);
    const SettingRows &rows = *shown;
    const QList<Row> list = listed(rows);
    // The message claims a match, so it appears only when the switch is what narrowed the list.
    // With the switch off, an empty list is shown as a list.
    if (list.isEmpty() && model.showing.page().onlyDifferences)
        return tabPage(commands(rows), status(rows), {emptyPage(allMatches(rows))});
    return tabPage(
        commands(rows), status(rows),
        {List{.name = "Preferences", .rows = list, .look = List::Lined, .tick = rows.tick()}});
}
