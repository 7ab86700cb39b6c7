/*
 * Describes the plug-ins page from two inputs: the state of the rigs, and a small view state with
 * the filter, search, sorting, selection and whether the list of lacks is open. describe() puts
 * the sections together. Their handlers either change the view state or call the rigs model; work
 * that runs as a task goes through start(), which ties it to this page's scope and gives it a
 * title for failures. The handlers capture `this`, so the page must outlive the parts it
 * describes.
 */
#include "KestovanApp/Features/Plugins/PluginsPage.h"

#include "KestovanApp/Layout/Menus.h"
#include "KestovanApp/Layout/Pieces.h"
#include "KestovanApp/Model/Profiles/ProfilePlaces.h"
#include "KestovanKit/Base/AppName.h"
#include "KestovanKit/Base/DateText.h"
#include "KestovanKit/Base/TextRules.h"

// Only the sorting is restored from the defaults; with nothing stored it is by name, ascending.
PluginsPage::PluginsPage(Common &common, Rigs &rigs) : m_common(common), m_rigs(rigs)
{
    const Defaults &defaults = common.mac.defaults;
    change(m_view, [&](PluginsView &view) {
        view.sortStored = defaults.get<QString>("pluginsSort").value_or("name");
        view.sortAscending = defaults.get<bool>("pluginsSortAscending").value_or(true);
    });
}

// controls() offers four filters instead of five when UAD is off, so the view mustn't stay on the
// UAD one. Any other filter is left as chosen.
void PluginsPage::dropUADFilter()
{
    change(m_view, [](PluginsView &view) {
        if (view.filter == PluginFilter::UADUnlicensed) view.filter = PluginFilter::Differences;
    });
}

void PluginsPage::beginAnew()
{
    change(m_view, [](PluginsView &view) {
        // Replaces the whole view state, so the filter, search, selection and open list return to
        // their initial values. A field added to PluginsView is reset here too unless it is
        // carried over like the sorting.
        view = {.sortStored = view.sortStored, .sortAscending = view.sortAscending};
    });
}

// The task is moved on because a QCoro task can't be copied; the caller's object is spent
// afterwards.
void PluginsPage::start(QCoro::Task<> task, const QString &title)
{
    m_common.messages.start(m_scope, std::move(task), title);
}

// Copies the moves into the handler, so a click carries out just the ones worked out when the
// button was described, even if the selection has changed since.
Handler<void()> PluginsPage::move(const QList<PluginMover::Move> &moves, bool asked)
{
    return [this, moves, asked] {
        start(m_rigs.movePlugins(moves, asked), "The plug-ins couldn't be moved");
    };
}

Group PluginsPage::describe(const RigsState &rigs, const PluginsView &view)
{
    QList<Part> parts{Part(header(rigs), "header"), Rule{}};
    // As long as any rig is listed the table stays up, even during a new reading, which the
    // footer's hourglass shows. The two notices below are for an empty table only. uadBar() and
    // lacks() may return no parts and then take no place.
    if (!rigs.table->rigs().isEmpty()) {
        const Group content{
            .parts = {table(rigs, view)}, .margins = {8, 0, 8, 0}, .ground = Group::Page};
        parts << Part(controls(rigs, view), "controls") << uadBar(rigs) << Part(content, "table")
              << lacks(rigs, view);
    } else if (rigs.reading) {
        parts << Part(emptyPage({"Reading this Mac's plug-ins…", "hourglass"}), "reading");
    } else {
        parts << Part(emptyPage({"No rigs yet", "puzzlepiece.extension",
                                 "Choose Refresh to read this Mac's plug-ins."}),
                      "none");
    }
    parts << Rule{} << Part(footer(rigs), "footer");
    Group page = column(parts);
    page.ground = Group::Page;
    return page;
}

// Plug-ins in Unused are left out of the AAX count and given at the end: ten AAX plug-ins, two of
// them in Unused, and five Waves ones read "8 AAX, 5 Waves, 2 in Unused".
static QString thisRigLine(const RigsState &rigs)
{
    if (!rigs.thisRig) return rigs.reading ? "Reading plug-ins…" : "";
    int aax = 0, waves = 0, unused = 0;
    for (const RigPlugin &plugin : rigs.thisRig->plugins) {
        if (plugin.kind == RigPlugin::Kind::Waves)
            ++waves;
        else if (!plugin.unused)
            ++aax;
        if (plugin.unused) ++unused;
    }
    QString line = "This Mac · Pro Tools " + rigs.thisRig->proTools.value_or("?") + " · " +
                   QString::number(aax) + " AAX, " + QString::number(waves) + " Waves";
    if (unused) line += ", " + QString::number(unused) + " in Unused";
    return line;
}

Action PluginsPage::referencePicker(const RigsState &rigs)
{
    // Both lists run in parallel, with "None" at index 0, so the chosen index leads straight to a
    // rig's id. Whatever is added to one before the picker is made must be added to the other.
    QStringList titles{"None"}, ids{{}};
    for (const RigInventory &rig : rigs.table->rigs()) {
        titles << rig.name;
        ids << rig.id;
    }
    // indexOf() gives -1 when the reference isn't among the listed rigs. It then gets an entry of
    // its own at the end: with two rigs the titles have indexes 0 to 2 and "Unknown rig" becomes
    // 3. It shows as chosen but is disabled below, as there is no id to go with it.
    int chosen = rigs.reference ? int(ids.indexOf(*rigs.reference)) : 0;
    const bool unknown = chosen < 0;
    if (unknown) {
        chosen = int(titles.size());
        titles << "Unknown rig";
    }
    Action picker = popUp("Reference rig", titles, chosen, [this, ids](int index) {
        m_rigs.setReferenceRig(index ? std::optional(ids.value(index)) : std::nullopt);
    });
    if (unknown) picker.submenu.last().enabled = false;
    picker.help = "The other rigs are compared with this one. With none, differences show but "
                  "nothing counts as older.";
    return picker;
}

Group PluginsPage::header(const RigsState &rigs)
{
    const auto rename = [this](const QString &name) { m_rigs.renameRig(name); };
    // The Rename button has an empty handler on purpose of the field: the new name reaches
    // renameRig() only through the field's `done`.
    const Action button{
        .title = "Rename…",
        .look = Action::Bare,
        .popover = {Field{.label = "Rig name", .text = rigs.name, .done = rename, .width = 220},
                    row({Space{}, Action{.title = "Rename", .run = [] {}, .isDefault = true}})}};
    const Group name{
        .parts = {row({Line{.text = rigs.name, .size = Theme::Text::Title}, button, Space{}}),
                  Part(Line{.text = thisRigLine(rigs),
                            .tone = Tone::Secondary,
                            .size = Theme::Text::Secondary,
                            .aloud = Aloud::Once},
                       rigs.thisRig ? "this rig" : "reading")},
        .spacing = 0};
    // Matching needs a reference that is in the table, that isn't this Mac itself, and a finished
    // reading of this Mac. A reference that is merely remembered but no longer listed leaves the
    // button off.
    const bool isListed = rigs.reference && rigs.table->rig(*rigs.reference);
    return bar(
        {name, Space{}, Line{"Reference rig"}, referencePicker(rigs),
         Action{.title = "Match This Rig…",
                .run = [this] { m_rigs.planMatchToReference(); },
                .enabled = isListed && rigs.reference != thisRig() && rigs.thisRig,
                .help = "Moves this Mac's plug-ins to and from Unused to match the reference rig, "
                        "and lists what to install or update",
                .symbol = "arrow.left.arrow.right"}},
        60);
}

// Gives the moves for one direction, leaving out plug-ins that are already there. With two active
// AAX plug-ins and one in Unused selected, toUnused gives two moves and the opposite gives one.
// Waves plug-ins are left out, and so are selected rows that this Mac doesn't have.
static QList<PluginMover::Move> selectedMoves(const RigsState &rigs, const QStringList &selected,
                                              bool toUnused)
{
    // Both sides go through textKey(), so that the selected row and this Mac's plug-in match in
    // spite of the different writing.
    QSet<QString> keys; // a row may have another rig's way to write it
    for (const QString &key : selected)
        keys << textKey(key);
    QList<PluginMover::Move> moves;
    for (const RigPlugin &plugin : rigs.thisRig ? rigs.thisRig->plugins : QList<RigPlugin>())
        if (plugin.kind == RigPlugin::Kind::Aax && plugin.unused != toUnused &&
            keys.contains(textKey(plugin.key)))
            moves << PluginMover::Move{plugin.file, toUnused};
    return moves;
}

Group PluginsPage::controls(const RigsState &rigs, const PluginsView &view)
{
    // The segment's index is cast to PluginFilter, so the titles must keep the order of the
    // enumerators, and a filter that can be hidden has to come after the others.
    const auto choose = [this](int index) {
        change(m_view, [&](PluginsView &view) { view.filter = PluginFilter(index); });
    };
    const auto search = [this](const QString &text) {
        change(m_view, [&](PluginsView &view) { view.search = text; });
    };
    // Worked out anew with each description, so the buttons' enabled states and their moves come
    // from the same selection.
    const auto away = selectedMoves(rigs, view.selected, true);
    const auto back = selectedMoves(rigs, view.selected, false);
    return {
        .parts = {row({Segments{pluginFilterTitles.mid(0, rigs.uadEnabled ? 5 : 4),
                                int(view.filter), choose, "Show"},
                       Field{.label = {},
                             .text = view.search,
                             .typed = search,
                             .hint = "Filter plug-ins or manufacturers",
                             .width = 240,
                             .search = true}}),
                  row({Action{.title = "Move to Unused",
                              .run = move(away, false),
                              .enabled = !away.isEmpty(),
                              .help = "Moves the selected plug-ins on this Mac to Plug-Ins "
                                      "(Unused): Pro Tools won't load them (Pro Tools must be "
                                      "closed)"},
                       Action{.title = "Move Back",
                              .run = move(back, false),
                              .enabled = !back.isEmpty(),
                              .help = "Moves the selected plug-ins on this Mac back to Plug-Ins"},
                       Action{.title = "Undo Move",
                              .run =
                                  [this] {
                                      start(m_rigs.undoLastPluginMove(),
                                            "The plug-ins couldn't be moved back");
                                  },
                              .enabled = rigs.undoCount > 0,
                              .help = rigs.undoCount ? "Puts back the latest move on this Mac: " +
                                                           rigs.undoWhat
                                                     : "Nothing to undo"}})},
        .flow = Group::Beside,
        .margins = {Theme::margin, Theme::gap, Theme::margin, Theme::gap},
        .ground = Group::Page};
}

QList<Part> PluginsPage::uadBar(const RigsState &rigs)
{
    // Without UAD turned on, a reading of this Mac and UAD data in it there is nothing to tell,
    // and no part is added.
    if (!rigs.uadEnabled || !rigs.thisRig || !rigs.thisRig->uad) return {};
    const UADState &uad = *rigs.thisRig->uad;
    // Counts this Mac's plug-ins outside Unused whose licence counts as licensed. Those with no
    // licence entry add nothing to it, so the two numbers in the text needn't add up to all
    // plug-ins.
    int allowed = 0;
    for (const RigPlugin &plugin : rigs.thisRig->plugins) {
        const UADBundle *licence = plugin.unused ? nullptr : licenceOf(*rigs.thisRig, plugin);
        if (licence && licensed(licence->licence)) ++allowed;
    }
    const qsizetype without = uad.unlicensed(*rigs.thisRig).size();
    const QString has = QString::number(allowed), lacks = QString::number(without);
    // Both a profile and its date are needed for the first text, which dereferences the date.
    // Otherwise the text asks for a System Profile to be saved and imported.
    const bool known = uad.profileDate && uad.hasProfile();
    const QString text =
        known
            ? "UAD: System Profile of " + dateAndTimeText(*uad.profileDate, m_common.mac) + " · " +
                  has + " licensed · " + lacks + " without a licence"
            : "UAD: no System Profile yet - " + has + " licensed from UA Connect's log, " + lacks +
                  " without a licence. For UAD-2 authorizations, save one in UAD Meter & "
                  "Control Panel › System Info and import it.";
    Group words{.parts = {Line{.text = text,
                               .tone = Tone::Secondary,
                               .symbol = "waveform.badge.magnifyingglass",
                               .size = Theme::Text::Secondary,
                               .symbolSize = 16}},
                .spacing = 2};
    // An unset value means it isn't known whether the profile is out of date, and no warning is
    // shown then.
    if (uad.profileOutOfDate.value_or(false))
        words.parts << Line{"UAD got new authorizations after this profile was saved - save a new "
                            "one (UAD Meter & Control Panel › System Info › Save).",
                            Tone::Attention,
                            {},
                            Theme::Text::Secondary};
    const Action import{
        .title = "Import UAD Profile…",
        .run = [this] { start(m_rigs.chooseUADProfile(), "The UAD profile couldn't be imported"); },
        .help = "A UAD System Profile lists your UAD-2 authorizations. After the first import, "
                "newer ones saved to the Desktop, Downloads or Documents are picked up by "
                "themselves."};
    // Uses the same count as the text, so the button is on exactly when the line names at least
    // one plug-in without a licence. The click only asks for a plan; the list comes before any
    // move.
    const Action away{.title = "Move Unlicensed UAD…",
                      .run = [this] { m_rigs.planUADMove(); },
                      .enabled = without > 0,
                      .help = "Moves UAD plug-ins with no licence on this Mac to Plug-Ins "
                              "(Unused), after listing them"};
    Group line = row({words, import, away});
    line.margins = {Theme::margin, 0, Theme::margin, 2 * Theme::step};
    line.ground = Group::Page;
    return {Part(line, "uad")};
}

QList<Part> PluginsPage::lacks(const RigsState &rigs, const PluginsView &view)
{
    const auto &lacks = rigs.table->lacks;
    if (lacks.isEmpty()) return {};
    const Action title{
        .title =
            "Profiles that use plug-ins a rig doesn't have (" + QString::number(lacks.size()) + ')',
        .run =
            [this] {
                change(m_view, [](PluginsView &view) { view.showsLacks = !view.showsLacks; });
            },
        .help = "Loading one of these profiles on that rig leaves those plug-ins out of its "
                "favorites and default slots",
        .symbol = view.showsLacks ? "chevron.down" : "chevron.right",
        .look = Action::Bare};
    QList<Part> parts{Rule{}, Part(bar({title, Space{}}, 40, Group::Page), "lacks")};
    // Closed, the section is just its title with the count, and the rows aren't built.
    if (!view.showsLacks) return parts;
    QList<Row> rows;
    QString rig;
    for (const RigTable::Lack &lack : lacks) {
        // A heading starts wherever the rig differs from the entry before, so the entries must
        // come grouped by rig. The order A, A, B gives two headings, but A, B, A would give three,
        // with A's id used twice.
        if (lack.rig != rig) {
            Row heading = section(m_rigs.nameOf(lack.rig));
            // The rig's id is added because two rigs may bear the same name, and their headings
            // would otherwise share an id.
            heading.id += lack.rig;
            rows << heading;
        }
        rig = lack.rig;
        // The number is the count of rows so far, headings included. Two entries for A and one for
        // B get the ids "A|1", "A|2" and "B|4", so profiles with the same text stay apart.
        rows << Row{lack.rig + '|' + QString::number(rows.size()),
                    {{{{lack.profile + ": " + lack.plugins.join(", "), Tone::Secondary}}}}};
    }
    return parts << List{.name = "Profiles and what rigs lack",
                         .rows = rows,
                         .look = List::Dense,
                         .height = 120};
}

Group PluginsPage::footer(const RigsState &rigs)
{
    // The status and the problems of the rigs' files take the place of the usual text; the count
    // of rigs and the folder show only when there are none.
    QStringList texts;
    if (!rigs.status.isEmpty()) texts << rigs.status;
    for (const RigsPackage::Problem &problem : rigs.problems)
        texts << problem.file + ' ' + problem.reason;
    const QString home = m_common.mac.places.home();
    const qsizetype count = rigs.table->rigs().size();
    // Has to be decided before the usual text is added, while an empty list still means no news.
    // Set later, it would have the plain count and folder read aloud as well.
    const Aloud aloud = texts.isEmpty() ? Aloud::Never : Aloud::Always;
    if (texts.isEmpty())
        texts << QString::number(count) + (count == 1 ? " rig" : " rigs")
              << abbreviatedPath(RigsPackage::in(m_common.mac, rigs.folder).path(), home);
    Line line{.text = texts.join(" · "),
              .tone = Tone::Secondary,
              .size = Theme::Text::Secondary,
              .aloud = aloud};
    if (rigs.reading) line.symbol = "hourglass";
    const Action folder{
        .title = "Rig Folder…",
        .run = [this] { start(m_rigs.chooseRigFolder(), "The rig folder couldn't be changed"); },
        .help = "This rig keeps its plug-in lists in " + shortPath(rigs.folder, home) +
                ", with its profiles. Rigs that share a folder (a server) see each other; others "
                "come from the plug-in lists saved in profiles."};
    // Refresh is off during a reading, so a second one can't be started from here, and Copy Report
    // needs at least one rig to report on.
    return bar({line, Space{}, folder,
                Action{.title = "Copy Report",
                       .run = [this] { m_rigs.copyRigReport(); },
                       .enabled = count > 0},
                Action{.title = "Refresh",
                       .run = [this] { m_rigs.refreshRig(true); },
                       .enabled = !rigs.reading,
                       .help = "Read this Mac's plug-ins again",
                       .symbol = "arrow.clockwise",
                       .look = Action::Symbol}},
               44);
}
