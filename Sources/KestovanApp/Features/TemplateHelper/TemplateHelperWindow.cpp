/*
 * Describes the window as a tree of records and hands it to the pane. The state drives it: follow
 * watches the helper, and on a change describe builds everything anew from the current values.
 * Buttons call back into the helper, whose changed state then leads to the next description.
 * Opening, saving, reverting and restoring go through helper.start. Without bounce settings to
 * show, an invitation takes the place of the form.
 */
#include "KestovanApp/Features/TemplateHelper/TemplateHelperWindow.h"

#include "KestovanApp/Features/TemplateHelper/BounceForm.h"
#include "KestovanApp/Layout/Pieces.h"
#include "KestovanKit/Base/Follow.h"
#include "KestovanKit/Base/TextRules.h"

namespace {

Action templatesMenu(TemplateHelperState &helper, const TemplateHelperState::Now &now)
{
    // A function rather than a list, so the templates are looked up when the menu opens and not
    // when the window is described.
    const auto entries = [&helper] {
        QList<Action> entries;
        for (const QString &file : helper.templates())
            entries << Action{.title = helper.templateTitle(file),
                              .run = [&helper, file] { helper.start(helper.open(file)); }};
        // The blank entry sets the templates apart from the file chooser, so it is left out when
        // there are none.
        if (!entries.isEmpty()) entries << Action{};
        return entries << Action{.title = "Other Template or Session…",
                                 .run = [&helper] { helper.start(helper.chooseFile()); }};
    };
    return {.title = now.file ? "Other Template" : "Choose a Template",
            .help = "Choose a template or session",
            .menu = entries};
}

QList<Action> backupEntries(TemplateHelperState &helper)
{
    constexpr qsizetype most = 20;
    const QList<SafeWriter::Backup> backups = helper.backups();
    const auto note = [](const QString &text) {
        return Action{.title = text, .look = Action::Heading};
    };
    QList<Action> entries;
    if (backups.isEmpty()) entries << note("No backups of this file yet");
    // first() must not be asked for more than the list holds, hence the min. With 23 backups 20
    // are listed and the note says 3 older, which is right as long as backups() puts the newest
    // first.
    for (const SafeWriter::Backup &backup : backups.first(std::min(most, backups.size())))
        entries << Action{.title = helper.backupTitle(backup),
                          .run = [&helper, backup] { helper.start(helper.restore(backup)); }};
    if (backups.size() > most)
        entries << note(QString::number(backups.size() - most) + " older - Show Backups in Finder");
    return entries << Action{} << Action{.title = "Show Backups in Finder", .run = [&helper] {
                                             helper.showBackups();
                                         }};
}

QList<Part> formTools(TemplateHelperState &helper)
{
    const QString cleanUp = "Session Folder, \"" + BounceMix::defaultSubfolder +
                            "\" inside it, no saved folder or file name" +
                            (helper.hasHouseFormat() ? ", and the house format" : "");
    // Save can be pressed only while there is an edit to write, and Revert only while the helper
    // can go back. Both are handed to helper.start, whereas the house format and Clean Up are
    // plain calls.
    return {Action{.title = "Revert",
                   .run = [&helper] { helper.start(helper.revert()); },
                   .enabled = helper.canRevert(),
                   .help = "Revert: put the file back as it was before you saved",
                   .symbol = "arrow.counterclockwise",
                   .look = Action::Symbol},
            Action{.title = "Use as House Format",
                   .run = [&helper] { helper.saveHouseFormat(); },
                   .help = "Clean Up will set Export Type, File Format, Sample Rate and Pad To "
                           "Frame to these",
                   .symbol = "star",
                   .look = Action::Symbol},
            Action{.title = "Clean Up",
                   .run = [&helper] { helper.cleanUp(); },
                   .help = cleanUp,
                   .symbol = "wand.and.stars",
                   .look = Action::Symbol},
            Action{.title = "Save",
                   .run = [&helper] { helper.start(helper.save()); },
                   .enabled = helper.pendingEdit().has_value(),
                   .isDefault = true,
                   .help = "Back up the file, then save these settings into it",
                   .symbol = "square.and.arrow.down"}};
}

Group toolbar(TemplateHelperState &helper, const TemplateHelperState::Now &now)
{
    QList<Part> parts;
    // Without bounce settings the invitation below holds this menu, so that it isn't shown twice.
    if (now.bounce) parts << Part(templatesMenu(helper, now), "templates");
    const auto underway = helper.underway();
    // Asks for a file and not for bounce settings, so backups can still be reached when a file is
    // chosen but has no settings to show.
    if (now.file)
        parts << Action{.title = "Backups",
                        .help = "Put this file back as it was before an earlier change - " +
                                helper.programName() + " backs it up before every save",
                        .symbol = "clock.arrow.circlepath",
                        .look = Action::Symbol,
                        .menu = [&helper] { return backupEntries(helper); }};
    const QString name = now.file ? fileTitle(*now.file) : "No template chosen";
    // What is under way takes the place of the file name, in the quieter tone, and asks to be read
    // aloud; the name itself doesn't.
    parts << Part(Line{.text = underway.value_or(name),
                       .tone = now.file && !underway ? Tone::Normal : Tone::Secondary,
                       .size = now.file ? Theme::Text::Strong : Theme::Text::Body,
                       .aloud = underway ? Aloud::Always : Aloud::Never},
                  "file")
          << Space{};
    if (now.bounce) parts << formTools(helper);
    return bar(parts);
}

// One banner at a time: a problem hides a message, which has its turn when the problem is empty.
// The pointer to member tells the helper which of the two texts OK is about.
std::optional<Group> notice(TemplateHelperState &helper, const TemplateHelperState::Now &now)
{
    const auto dismiss = [&](const QString &text, const char *symbol, Tone tone,
                             QString TemplateHelperState::Now::*which) {
        return banner({text, symbol, tone, {{"OK", [&helper, which] { helper.dismiss(which); }}}});
    };
    if (!now.problem.isEmpty())
        return dismiss(now.problem, "exclamationmark.triangle.fill", Tone::Attention,
                       &TemplateHelperState::Now::problem);
    if (!now.message.isEmpty())
        return dismiss(now.message, "checkmark.circle.fill", Tone::Good,
                       &TemplateHelperState::Now::message);
    return {};
}

Group invitation(TemplateHelperState &helper, const TemplateHelperState::Now &now)
{
    const Group panel = emptyPanel(
        {"Choose a template",
         "doc.badge.gearshape",
         "Change settings saved in a template or session without opening it in Pro Tools - choose "
         "one or drop it here from the Finder. The file is backed up first, and Revert puts it "
         "back.",
         {templatesMenu(helper, now)}});
    return {.parts = {panel, Space{}}, .margins = {Theme::gap, Theme::gap, Theme::gap, Theme::gap}};
}

} // namespace

Group describe(TemplateHelperState &helper, const TemplateHelperState::Now &now)
{
    QList<Part> parts{Part(toolbar(helper, now), "toolbar"), Rule{}};
    if (const auto words = notice(helper, now)) parts << Part(*words, "notice");
    // Takes for granted that a file is set whenever bounce is, since now.file is dereferenced
    // here.
    if (now.bounce)
        // What was typed stays with its file.
        parts << Part(bounceForm(helper, *now.bounce, now.chosen), *now.file);
    else
        parts << Part(invitation(helper, now), "invitation");
    Group window = column(parts);
    window.ground = Group::Page;
    // Set on the whole window, so that a drop is taken over the form as well as over the
    // invitation.
    window.dropped = [&helper](const QStringList &files) { helper.dropped(files); };
    return window;
}

TemplateHelperWindow::TemplateHelperWindow(TemplateHelperState &helper) : m_helper(helper)
{
    setWindowTitle("Template Helper");
    setMinimumWidth(600);
    resize(640, 660);
    follow(
        this,
        [&helper] {
            // describe gets just the first of these and asks the helper for the others itself.
            // They are in the tuple so that a change in one of them, such as work that ends, also
            // redraws the window.
            return std::tuple(helper.now(), helper.hasHouseFormat(), helper.canRevert(),
                              helper.underway());
        },
        [this, &helper](const auto &now) {
            set(describe(helper, std::get<0>(now)));
            setMinimumHeight(580);
        });
}

// What was told has been read. What is still under way tells whoever opens the window next.
void TemplateHelperWindow::closeEvent(QCloseEvent *event)
{
    m_helper.clearReports();
    Pane::closeEvent(event);
}
