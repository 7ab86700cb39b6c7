/*
 * Builds the sheet that shows what loading a plan would change, with the buttons that start the
 * load. planSheet makes a short-lived Plan, whose describe() gathers rows, notes and actions into
 * one Sheet value. The handlers run after that object is gone, so they capture the model by
 * reference and copies of what else they need. Whether the stored-only titles are open is kept in
 * the PlanSheet value, and a click replaces that value.
 */
#include "KestovanApp/Features/Profile/ProfileSheets.h"
#include "KestovanApp/Layout/Pieces.h"
#include "KestovanApp/Model/Base/Questions.h"
#include "KestovanKit/Preferences/FileSettings.h"

namespace {

class Plan {
public:
    Plan(AppModel &model, const PlanSheet &now)
        : m_model(model), m_now(now), m_plan(now.plan), m_compare(model.prefs.compare())
    {
    }
    Sheet describe() const;

private:
    // What would really be loaded. Skipped and stored-only settings don't count: 3 changes, 1 file
    // change and 2 skips give 4, which the title shows.
    qsizetype count() const { return m_plan.changes.size() + m_plan.fileChanges.size(); }
    // A skip carries a label only, so the title is looked up; a label that the map doesn't know is
    // shown as it is.
    QString titleOf(const QString &label) const
    {
        const Setting *setting = m_compare->map().setting(label);
        return setting ? m_compare->displayTitle(*setting) : label;
    }
    static Line note(const QString &text, const QString &symbol, Tone tone = Tone::Secondary)
    {
        return {.text = text, .tone = tone, .symbol = symbol, .size = Theme::Text::Callout};
    }
    static Row change(const QString &label, const QString &title, const QString &from,
                      const QString &to);
    QList<Row> rows() const;
    QList<Part> storedOnly() const;
    Action load(const QString &title, How how, bool isDefault) const;

    AppModel &m_model;
    const PlanSheet m_now;
    const MergeEngine::Plan &m_plan = m_now.plan;
    const std::shared_ptr<const Comparison> m_compare;
};

Row Plan::change(const QString &label, const QString &title, const QString &from, const QString &to)
{
    Cell cell{.lines = {{title}}, .trailing = fromTo(from, to)};
    return {.id = label, .cells = {cell}};
}

QList<Row> Plan::rows() const
{
    QList<Row> rows;
    if (count()) rows << section("Changes");
    for (const MergeEngine::Change &one : m_plan.changes)
        rows << change(one.setting.label, m_compare->displayTitle(one.setting),
                       m_compare->currentValue(one.setting),
                       m_compare->display(one.setting, one.toHex));
    // File changes hold just a label and the new text. Without a setting in the map there is
    // nothing to compare or describe, so the row shows the bare label, but it still counts as a
    // change.
    for (const auto &[label, text] : m_plan.fileChanges.asKeyValueRange()) {
        const Setting *setting = m_compare->map().setting(label);
        rows << (setting ? change(label, m_compare->displayTitle(*setting),
                                  m_compare->currentValue(*setting),
                                  FileSettings::describe(*setting, text))
                         : Row{.id = label, .cells = {{.lines = {{label}}}}});
    }
    if (!m_plan.skipped.isEmpty()) rows << section("Can't be loaded");
    // The prefix keeps the id apart from that of a change row with the same label.
    for (const MergeEngine::Skip &skip : m_plan.skipped)
        rows << Row{.id = "skipped " + skip.label,
                    .cells = {{.lines = {{titleOf(skip.label)}, {skip.reason, Tone::Secondary}}}}};
    return rows;
}

// The note, the button that opens or closes the titles and, when open, the titles themselves.
// Returns nothing for an empty list, so describe() can append the result unchecked.
QList<Part> Plan::storedOnly() const
{
    const qsizetype count = m_plan.storedOnly.size();
    if (!count) return {};
    const bool one = count == 1;
    const bool open = m_now.showsStored;
    // A copy of the sheet's state with one flag turned over. The plan travels inside it, so
    // opening the titles doesn't plan anything again.
    PlanSheet other = m_now;
    other.showsStored = !open;
    QList<Part> parts{
        note("Room settings (not loaded): " + counted(count, "setting") + " in the profile " +
                 (one ? "differs" : "differ") + " but " + (one ? "is" : "are") +
                 " stored only - the room's own values stay.",
             "building.2"),
        row({Action{.title = open ? "Hide Them" : "Show Them",
                    .run = [&model = m_model, other] { model.showing.setSheet(other); },
                    .look = Action::Bare},
             Space{}})};
    QStringList titles;
    for (const MergeEngine::Change &change : m_plan.storedOnly)
        titles << m_compare->displayTitle(change.setting);
    if (open)
        parts << Group{.parts = {Line{.text = titles.join('\n'), .size = Theme::Text::Secondary}},
                       .scrolls = true};
    return parts;
}

// By the road that every load takes: it is planned anew when it is carried out.
Action Plan::load(const QString &title, How how, bool isDefault) const
{
    // Labels go to the load, not the values shown in the rows. Being a set, it holds a label once
    // even if two lists name it. Stored-only labels are left out.
    QSet<QString> labels;
    for (const MergeEngine::Change &change : m_plan.changes)
        labels.insert(change.setting.label);
    for (const QString &label : m_plan.fileChanges.keys())
        labels.insert(label);
    for (const MergeEngine::Skip &skip : m_plan.skipped)
        labels.insert(skip.label); // Pro Tools' own window may take it
    // The profile is looked up by its file at the click. If the library no longer has it, the
    // click just closes the sheet.
    const auto run = [&model = m_model, file = m_now.profile, labels, how] {
        model.showing.setSheet({});
        if (const auto profile = model.library.at(file))
            model.run(model.current.loadTicked(*profile, labels, how),
                      "Couldn't load the preferences");
    };
    // Depends on the changes and not on the labels: a plan with nothing but skipped settings has
    // labels, yet its button stays off.
    return {.title = title, .run = run, .enabled = count() > 0, .isDefault = isDefault};
}

Sheet Plan::describe() const
{
    const auto close = [&model = m_model] { model.showing.setSheet({}); };
    const bool running = m_model.proTools.now().running;
    QList<Part> content{
        note("Only these settings change; everything else stays as it is. Pro Tools' preferences "
             "are backed up first.",
             {}),
        List{
            .name = "Changes", .rows = rows(), .look = List::Lined, .framed = true, .height = 280}};
    content << storedOnly();
    // Zero is false here, so the note appears from one missing setting up.
    if (const qsizetype missing = m_plan.notInThisVersion.size())
        content << note(counted(missing, "setting") + " in the profile " +
                            (missing == 1 ? "isn't" : "aren't") +
                            " in this version of Pro Tools - kept in the profile, not loaded here.",
                        "info.circle");
    Sheet sheet{.title = "Load " + counted(count(), "preference") + " into Pro Tools?",
                .buttons = {{.title = "Cancel", .run = close}},
                .cancel = close,
                .width = 640};
    // Tells which ways of loading are offered: How::Now only while Pro Tools is closed, otherwise
    // at quit or by a restart, the restart being the default. The state is read when the sheet is
    // described.
    if (running) {
        content << note("Pro Tools only reads its preferences when it starts. Restart it now (it "
                        "asks to save as usual and reopens the session), or load them the next "
                        "time you quit Pro Tools.",
                        "arrow.clockwise.circle", Tone::Normal);
        sheet.buttons << load("Load When Pro Tools Quits", How::AtQuit, false)
                      << load("Restart Pro Tools & Load", How::Restart, true);
    } else {
        sheet.buttons << load("Load", How::Now, true);
    }
    sheet.content = content;
    return sheet;
}

} // namespace

Sheet planSheet(AppModel &model, const PlanSheet &now)
{
    return Plan(model, now).describe();
}
