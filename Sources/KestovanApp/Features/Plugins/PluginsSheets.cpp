/*
 * Builds the two sheets that propose plug-ins to move: one to match this rig to the reference, one
 * for UAD plug-ins without a licence. sheet() picks the plan and settles which files are ticked,
 * then the sheet's own method turns plan and ticks into rows and, in step with them, into moves. A
 * tick goes through setTicks() into the view, and the next description starts from there. Plans
 * are never altered here: a person's choice lives beside them, bound to the plan by its address.
 */
#include "KestovanApp/Features/Plugins/PluginsPage.h"
#include "KestovanApp/Layout/Pieces.h"
#include "KestovanApp/Model/Plugins/RigTexts.h"
#include "KestovanKit/Base/TextRules.h"

using Move = PluginMover::Move;
using MatchPlan = PluginMover::MatchPlan;

static QSet<QString> filesOf(const QList<RigPlugin> &plugins)
{
    QSet<QString> files;
    for (const RigPlugin &plugin : plugins)
        files << plugin.file;
    return files;
}

// The row's id is the plug-in's file, the same key that the set of ticks and the moves use, so the
// handler for a tick can put the id it gets straight into the set.
static Row tickRow(const RigPlugin &plugin, const QString &text, const QSet<QString> &ticked,
                   const QString &note = {})
{
    Cell cell{.lines = {{text}}, .ticked = ticked.contains(plugin.file)};
    if (!note.isEmpty())
        cell.trailing << Trailing{
            .text = note, .tone = Tone::Secondary, .size = Theme::Text::Secondary};
    return {plugin.file, {cell}};
}

// A match plan goes before a UAD plan if both are there. The UAD sheet also needs this rig and its
// UAD state, which uadSheet() reads without asking again; with any of them absent there is no
// sheet.
std::optional<Sheet> PluginsPage::sheet(const RigsState &rigs, const PluginsView &view)
{
    // Stored ticks count only if they were made for this very plan, by address. Otherwise the
    // suggestion is worked out, so a new plan starts from its own suggestion and not from ticks
    // left by the last one.
    const auto ticked = [&](const std::shared_ptr<const void> &plan, const auto &suggested) {
        return view.ticks.plan == plan ? view.ticks.files : suggested();
    };
    // The suggestion leaves out plan->notOnReference: those plug-ins are listed, but the reference
    // says nothing of where they belong, so they start without a tick.
    if (const auto &plan = rigs.matchPlan)
        return matchSheet(rigs,
                          ticked(plan, [&] { return filesOf(plan->toUnused + plan->toActive); }));
    if (!rigs.uadPlan || !rigs.thisRig || !rigs.thisRig->uad) return {};
    const UADState &uad = *rigs.thisRig->uad;
    // Only plug-ins known to be not authorized start ticked. Those with no licence found are
    // listed too, but an old activation may not show, so a person has to tick them.
    return uadSheet(rigs, ticked(rigs.uadPlan, [&] {
                        QList<RigPlugin> sure = *rigs.uadPlan;
                        sure.removeIf([&](const RigPlugin &plugin) {
                            return uad.bundles.value(plugin.file).licence !=
                                   UADLicence::NotAuthorized;
                        });
                        return filesOf(sure);
                    }));
}

// Replaces the whole set and names its plan anew, so callers pass every file that is to stay
// ticked, not just the one that changed.
void PluginsPage::setTicks(const std::shared_ptr<const void> &plan, const QSet<QString> &files)
{
    change(m_view, [&](PluginsView &view) { view.ticks = {plan, files}; });
}

static const QString quitFirst =
    QStringLiteral("Quit Pro Tools to move plug-ins - what is ticked here stays ticked.");

QList<Part> PluginsPage::tickList(const QList<Row> &rows, const std::shared_ptr<const void> &plan,
                                  const QSet<QString> &ticked)
{
    // Starts from the set this description was made with, which may still be the mere suggestion.
    // With a and b suggested, unticking a stores {b}, and from then on the stored set counts
    // instead of the suggestion.
    const auto tick = [this, plan, ticked](const QString &file, bool on) {
        QSet<QString> now = ticked;
        // insert() and remove() return different types; the casts to void give both branches the
        // same one, which the conditional needs.
        on ? void(now.insert(file)) : void(now.remove(file));
        setTicks(plan, now);
    };
    QList<Part> parts{List{.name = "Plug-ins to move",
                           .rows = rows,
                           .look = List::Dense,
                           .framed = true,
                           .height = 320,
                           .tick = tick}};
    // Only a hint: the list keeps its tick handler while Pro Tools runs, and moveButton() is what
    // holds back the move.
    if (proToolsRuns())
        parts << Line{.text = quitFirst,
                      .tone = Tone::Attention,
                      .symbol = "exclamationmark.triangle",
                      .size = Theme::Text::Callout};
    return parts;
}

// move() is called at once, but only to get the handler for the button. Title, moves and enabled
// state all belong to one description, so a change of ticks or of Pro Tools running needs a new
// one to show.
Action PluginsPage::moveButton(const QList<Move> &moves)
{
    return {.title = moves.isEmpty() ? "Move" : "Move " + counted(moves.size(), "Plug-in"),
            .run = move(moves, true),
            .enabled = !moves.isEmpty() && !proToolsRuns(),
            .isDefault = true,
            .help = proToolsRuns() ? quitFirst : QString()};
}

Sheet PluginsPage::matchSheet(const RigsState &rigs, const QSet<QString> &ticked)
{
    const MatchPlan &plan = *rigs.matchPlan;
    QList<Row> rows;
    QList<Move> moves;
    // Fills rows and moves in one pass, so the moves follow the order of the list. A ticked file
    // that is in none of the parts yields no move, and an empty part gets no heading.
    const auto part = [&](const QString &title, const QList<RigPlugin> &plugins, bool toUnused) {
        if (!plugins.isEmpty()) rows << section(title);
        for (const RigPlugin &plugin : plugins) {
            rows << tickRow(plugin, plugin.name + ' ' + plugin.versionLabel(), ticked);
            if (ticked.contains(plugin.file)) moves << Move{plugin.file, toUnused};
        }
    };
    part("To Unused - in Unused on the reference", plan.toUnused, true);
    part("To Unused - not on the reference at all", plan.notOnReference, true);
    part("Back to Plug-Ins - active on the reference", plan.toActive, false);
    if (!plan.toInstall.isEmpty())
        rows << section("To install or update (with the maker's installer)");
    // These rows are for reading only: they get no tick and add no move. The prefix "install "
    // keeps their ids apart from the files that identify the rows above. If have is 2.0, the text
    // ends in " - this Mac has 2.0"; without a value it says that the plug-in isn't on this Mac.
    for (const MatchPlan::Install &install : plan.toInstall)
        rows << Row{"install " + install.plugin.key,
                    {{{{install.plugin.name + ' ' + install.plugin.versionLabel() +
                            (install.have ? " - this Mac has " + *install.have
                                          : QString(" - not on this Mac")),
                        Tone::Secondary}}}}};

    const auto close = [this] { m_rigs.closePlans(); };
    const Line about{"Plug-ins are only moved between Plug-Ins and Plug-Ins (Unused) - nothing is "
                     "deleted, installed or updated, and Undo Move puts them back. Pro Tools must "
                     "be closed.",
                     Tone::Secondary,
                     {},
                     Theme::Text::Secondary};
    QList<Part> content{about};
    // Without a list there are no ticks to show, and a plan with nothing to move leaves the Move
    // button disabled.
    if (plan.isEmpty())
        content << Line{"This rig already matches."};
    else
        content << tickList(rows, rigs.matchPlan, ticked);
    return {.title = "Match " + rigs.name + " to " +
                     (rigs.reference ? m_rigs.nameOf(*rigs.reference) : QString()),
            .content = content,
            .buttons = {{.title = "Cancel", .run = close}, moveButton(moves)},
            .cancel = close,
            .width = 560};
}

// Needs rigs.thisRig, its uad and rigs.uadPlan to be set; sheet() checks all three before it
// calls.
Sheet PluginsPage::uadSheet(const RigsState &rigs, const QSet<QString> &ticked)
{
    const UADState &uad = *rigs.thisRig->uad;
    // A licence may have come since: what isn't listed any more isn't moved either.
    QList<RigPlugin> plan = *rigs.uadPlan;
    // Works on a copy. The shared plan keeps its address, by which the ticks are matched, so they
    // outlast a change of licences; that is also why tickList() below gets rigs.uadPlan and not
    // this shorter list.
    plan.removeIf(
        [&](const RigPlugin &plugin) { return !movable(uad.bundles.value(plugin.file).licence); });
    QList<Row> rows;
    const auto part = [&](const QString &title, UADLicence licence) {
        QList<RigPlugin> plugins = plan;
        plugins.removeIf([&](const RigPlugin &plugin) {
            return uad.bundles.value(plugin.file).licence != licence;
        });
        // Stable, so plug-ins whose names compare as equal keep the order of the plan and don't
        // swap places between two descriptions.
        std::stable_sort(plugins.begin(), plugins.end(),
                         [](const auto &a, const auto &b) { return plainLess(a.name, b.name); });
        // Counted after the filter by licence, so the number in the heading is that of the rows
        // under it.
        if (!plugins.isEmpty())
            rows << section(title + " (" + QString::number(plugins.size()) + ')');
        for (const RigPlugin &plugin : plugins)
            rows << tickRow(plugin, plugin.name, ticked,
                            uad.bundles.value(plugin.file).detail.value_or(QString()));
    };
    part("UAD-2 - not authorized in the System Profile", UADLicence::NotAuthorized);
    part("Native (UADx) - no licence found (an activation from before UA Connect's log began can't "
         "be seen)",
         UADLicence::NoLicenceFound);
    // Taken from the shortened plan and not from the ticks: a file that was ticked before its
    // licence came is passed over. Every move here goes to Unused.
    QList<Move> moves;
    for (const RigPlugin &plugin : plan)
        if (ticked.contains(plugin.file)) moves << Move{plugin.file, true};

    QList<Part> content{Line{
        "Pro Tools won't load them from Plug-Ins (Unused). Nothing is deleted, Undo Move puts them "
        "back, and Pro Tools must be closed. To keep one for good, right-click it in the list and "
        "choose Keep.",
        Tone::Secondary,
        {},
        Theme::Text::Secondary}};
    // An unknown answer counts as up to date, so the warning shows only when the profile is known
    // to be old.
    if (uad.profileOutOfDate.value_or(false))
        content << Line{"UAD got new authorizations after this profile was saved - save a new one "
                        "(UAD Meter & Control Panel › System Info › Save).",
                        Tone::Attention,
                        {},
                        Theme::Text::Secondary};
    content << tickList(rows, rigs.uadPlan, ticked);
    const auto close = [this] { m_rigs.closePlans(); };
    // In the capture of Tick All, filesOf(plan) means the local list of what may still be moved,
    // not the captured pointer of the same name. Both buttons store their set under rigs.uadPlan;
    // Untick All stores an empty one, which still counts as a choice and so keeps the suggestion
    // from coming back.
    return {.title = "Move Unlicensed UAD Plug-ins to Unused",
            .content = content,
            .buttons = {{.title = "Cancel", .run = close}, moveButton(moves)},
            .leading = {{.title = "Tick All",
                         .run = [this, plan = rigs.uadPlan,
                                 all = filesOf(plan)] { setTicks(plan, all); }},
                        {.title = "Untick All",
                         .run = [this, plan = rigs.uadPlan] { setTicks(plan, {}); }}},
            .cancel = close,
            .width = 680};
}
