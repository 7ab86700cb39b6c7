/*
 * Lets the user look through layouts kept in another session, template, layouts file or profile
 * and bring one in. A choice in the pop-up menu loads a source into the editor; the snapshot of
 * source and preview then drives describe(), which shows either a hint or the list of layouts.
 * Clicking a row changes the preview in the document, and that same preview is what the Import
 * button takes. Dragging a row hands its layout to the document directly.
 */
#include "KestovanApp/Features/Console/ImportPanel.h"

#include "KestovanApp/Layout/Pieces.h"
#include "KestovanKit/Base/Follow.h"
#include "KestovanKit/Base/TextRules.h"

namespace {

struct Shown {
    std::optional<S6LayoutImport::Source> source;
    std::optional<PortableLayout> preview;
    bool operator==(const Shown &) const = default;
};

// The file name is captured by value because the action runs long after this call has returned.
Action loads(ConsoleEditor &editor, const QString &title, const QString &file)
{
    return {.title = title, .run = [&editor, file] { editor.start(editor.loadSource(file)); }};
}

// An empty Action separates the groups. The separators for templates and profiles are added only
// when their group has entries, so an empty group leaves no stray divider.
QList<Action> sources(ConsoleEditor &editor)
{
    QList<Action> entries;
    if (const auto playing = editor.common.proTools.now().session)
        entries << loads(editor, "Session Open in Pro Tools", playing->file) << Action();
    const QStringList templates = editor.templates.files();
    for (const QString &file : templates)
        entries << loads(editor, editor.templates.title(file), file);
    if (!templates.isEmpty()) entries << Action();
    const QList<StoredProfile> profiles = editor.surfaces.profilesWithS6Layouts();
    if (!profiles.isEmpty()) entries << Action{.title = "Profiles", .look = Action::Heading};
    // The count reads s6Layouts without a check, which relies on profilesWithS6Layouts() returning
    // only profiles that have them.
    for (const StoredProfile &profile : profiles)
        entries << Action{.title = nameAmong(profiles, profile, editor.common.mac.places.home()) +
                                   " (" + QString::number(profile.profile.s6Layouts->size()) + ")",
                          .run = [&editor, file = profile.file] {
                              // The profile is looked up again by file when the entry is chosen,
                              // so its present contents are loaded; if it has gone from the
                              // library, nothing happens.
                              if (const auto now = editor.library.at(file)) editor.loadSource(*now);
                          }};
    if (!profiles.isEmpty()) entries << Action();
    return entries << Action{.title = "Choose a Session or Template…",
                             .run = [&editor] { editor.start(editor.chooseSource(false)); }}
                   << Action{.title = "Layouts File…",
                             .run = [&editor] { editor.start(editor.chooseSource(true)); }};
}

// Only a source that is a profile still in the library gets a menu; for other sources it is empty.
// The caller must have checked that now.source is set.
QList<Action> rowMenu(ConsoleEditor &editor, const Shown &now, const PortableLayout &layout)
{
    const auto profile =
        now.source->profile ? editor.library.at(*now.source->profile) : std::nullopt;
    if (!profile) return {};
    return {
        {.title = "Remove from “" + profile->profile.name + "”", .run = [&editor, profile, layout] {
             editor.start(editor.removeFrom(*profile, layout.name));
         }}};
}

// The selection starts as an empty list rather than unset, because the loop appends to it through
// the optional.
List layoutList(ConsoleEditor &editor, const Shown &now)
{
    List list{.name = "Layouts to import", .look = List::Dense, .selected = QStringList()};
    const QList<PortableLayout> layouts = now.source->layouts;
    for (const PortableLayout &layout : layouts) {
        const bool previewed = now.preview && now.preview->id == layout.id;
        Cell cell{.lines = {{layout.name}},
                  .trailing = {{.text = QString::number(layout.strips.size()),
                                .tone = Tone::Secondary,
                                .size = Theme::Text::Secondary,
                                .name = "strips:"}}};
        if (previewed) cell.marks << Cell::Mark{"eye", Tone::Star};
        list.rows << Row{
            .id = layout.id.toString(),
            .cells = {cell},
            .help = (layout.from ? "From " + *layout.from + ". " : QString()) +
                    "Click to see it on the faders; drag it onto Layouts above to import it"};
        if (previewed) list.selected->append(list.rows.last().id);
    }
    // Holds its own copy of the layouts, so the row callbacks work after this function returns. An
    // id that isn't found gives a default layout.
    const auto at = [layouts](const QString &id) {
        const auto found = std::find_if(layouts.begin(), layouts.end(), [&](const auto &layout) {
            return layout.id.toString() == id;
        });
        return found == layouts.end() ? PortableLayout() : *found;
    };
    list.click = [&editor, at](const QString &id, Qt::KeyboardModifiers) {
        const PortableLayout layout = at(id);
        const auto &preview = editor.document.console().preview;
        // A click on the layout already previewed turns the preview off. This is decided before
        // pickTracks() and preview() are called, so it reflects the state at the moment of the
        // click.
        const bool again = preview && preview->id == layout.id;
        editor.document.pickTracks({});
        editor.document.preview(again ? std::nullopt : std::optional(layout));
    };
    list.drag = [&editor, at](const QString &id) { editor.document.dragLayout(at(id)); };
    list.dragEnd = [&editor] { editor.document.endDrag(); };
    list.menu = [&editor, now, at](const QStringList &ids) {
        return rowMenu(editor, now, at(ids.first()));
    };
    return list;
}

Line hint(const QString &text)
{
    return {.text = text, .tone = Tone::Secondary, .size = Theme::Text::Secondary};
}

Group describe(ConsoleEditor &editor, const Shown &now)
{
    const Action close{.title = "Close",
                       .run = [&editor] { editor.showImport(false); },
                       .symbol = "xmark.circle.fill",
                       .look = Action::Symbol};
    // The entries come from a callback, so sources() runs when the menu is asked for, not when the
    // panel is built.
    const Action menu{.title = now.source ? now.source->name : QString("Choose…"),
                      .help =
                          "Show the layouts saved in another session, template, layouts file or "
                          "profile",
                      .name = "Layouts from",
                      .look = Action::PopUp,
                      .menu = [&editor] { return sources(editor); }};
    Group panel{
        .parts = {row({Line{.text = "Import Layouts", .size = Theme::Text::Strong, .wraps = false},
                       Space{}, close}),
                  Part(menu, "source")},
        .margins = {Theme::gap, Theme::gap, Theme::gap, Theme::gap},
        .ground = Group::Panel};
    // Everything after this return dereferences now.source, so the case without one must leave
    // here.
    if (!now.source) {
        panel.parts << hint("See the layouts in another session, template, layouts file or profile "
                            "and bring them into this one. Tracks are matched by name.")
                    << Space{};
        return panel;
    }
    // The preview is captured as it was when the panel was built. The run callback dereferences
    // it, so the button must stay disabled while there is none.
    const Action import{
        .title = "Import",
        .run = [&editor, layout = now.preview] { editor.start(editor.requestImport(*layout)); },
        .enabled = now.preview.has_value()};
    panel.parts << layoutList(editor, now)
                << Part(row({Part(hint(now.preview ? "Drag it up, or"
                                                   : "Click one to see it, then drag it up or"),
                                  "hint"),
                             import}),
                        "foot");
    return panel;
}

} // namespace

ImportPanel::ImportPanel(ConsoleEditor &editor)
{
    // describe() gets the snapshot itself, so the rows, the marked row and the Import button all
    // agree on one source and preview.
    follow(
        this,
        [&editor] { return Shown{editor.import.source(), editor.document.console().preview}; },
        [this, &editor](const Shown &now) { set(describe(editor, now)); });
}
