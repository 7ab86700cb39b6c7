/*
 * Builds the toolbar in one of two shapes. When there is an empty state instead of a page, it
 * holds the sidebar button and, during an edit, Discard and Save; otherwise it adds the tabs, the
 * profile's commands or the editing ones, the filter and the info button. Titles, help and enabled
 * states are fixed when it is built, so it must be built again after the model changes. The
 * handlers hold the model by reference and act on it when clicked.
 */
#include "KestovanApp/Features/Main/Toolbar.h"

#include "KestovanApp/Features/Main/EmptyStates.h"
#include "KestovanApp/Features/Profile/Ticks.h"
#include "KestovanApp/Layout/Pieces.h"

namespace {

Action tool(const QString &title, const QString &symbol, const QString &help,
            std::function<void()> run, bool enabled = true)
{
    return {.title = title,
            .run = std::move(run),
            .enabled = enabled,
            .help = help,
            .symbol = symbol,
            .look = Action::Symbol};
}

// Needs an edit in progress, because editing() is dereferenced; mainToolbar() checks that first.
// Save is off with no changes, and also while a save runs, so a second one can't be started from
// here.
QList<Part> whileEditing(AppModel &model)
{
    const qsizetype changes = model.draft.draftChanges().size();
    return {Action{.title = "Discard", .run = [&model] { model.draft.cancelEditing(); }},
            Part(Action{.title = "Save Changes (" + QString::number(changes) + ")",
                        .run = [&model] { model.run(model.draft.saveDraft(), "Couldn't save"); },
                        .enabled = changes > 0 && !model.draft.editing()->isSaving,
                        .symbol = "checkmark",
                        .look = Action::Main},
                 "save")};
}

QList<Part> commands(AppModel &model)
{
    const auto selected = model.library.selectedProfile();
    const bool free = !bannerOwnsSelection(model);
    // An empty optional means the verb is allowed; otherwise it holds the reason. With nothing
    // selected the optional is filled too, so both commands count as locked and the selection
    // isn't dereferenced.
    const auto lock = [&](const char *verb) {
        return selected ? model.signedIn.locked(selected->ref(), verb) : std::optional(QString());
    };
    const auto updateLock = lock("updated"), editLock = lock("edited");
    const bool changeable = selected && !updateLock;
    const auto read = [&model] {
        model.showing.tickDifferences();
        model.prefs.reload();
        model.run(model.live.refreshLive(), "Couldn't read the settings");
    };
    // The profile is the selection found when the toolbar was built, while the ticked preferences
    // are read at the click, so ticks changed in between count.
    const auto update = [&model, selected] {
        if (selected)
            model.run(model.capture.updateProfile(*selected, tickedPreferences(model)),
                      "Couldn't update the profile");
    };
    const auto edit = [&model, selected] {
        if (selected) model.draft.beginEditing(*selected);
    };
    return {tool("Read Settings Again", "arrow.clockwise",
                 "Read Settings Again: read all preferences, system, and Options menu settings "
                 "again",
                 read),
            tool("Update Profile…", "arrow.triangle.2.circlepath",
                 changeable || !updateLock
                     ? QString("Update Profile: save all current preferences and settings into "
                               "this profile")
                     : "Update Profile - " + *updateLock,
                 update, changeable && free && model.prefs.now()->file),
            tool("Edit Profile", "pencil",
                 editLock ? "Edit Profile - " + *editLock
                          : QString("Edit Profile: change this profile's saved settings by hand"),
                 edit, changeable && free)};
}

} // namespace

Group mainToolbar(AppModel &model, const Action &sidebar)
{
    const bool editing = model.draft.editing().has_value();
    QList<Part> parts{Part(sidebar, "sidebar"), Space{}};
    if (emptyState(model)) {
        // An edit can still be open when there is no page to show; without this it could be
        // neither saved nor discarded from the toolbar.
        if (editing) parts << whileEditing(model);
        return bar(parts, Theme::bar, Group::Window, 4);
    }
    const Page page = model.showing.page();
    // The position of the segment is cast straight to DetailTab, so the titles must stand in the
    // order of the enumerators.
    const auto tab = [&model](int chosen) {
        model.showing.change([chosen](Page &page) {
            page.tab = DetailTab(chosen);
            page.search.clear(); // else its results hide the tab
        });
    };
    // The inner function refers to `text` by reference, which relies on change() calling it before
    // it returns.
    const auto filter = [&model](const QString &text) {
        model.showing.change([&](Page &page) { page.search = text; });
    };
    const bool shows = model.settings.showsProfileInfo.value();
    parts << Segments{detailTabTitles, int(page.tab), tab, "View"} << Space{}
          << (editing ? whileEditing(model) : commands(model));
    parts << Field{.label = {},
                   .text = page.search,
                   .typed = filter,
                   .hint = "Filter settings",
                   .width = 168,
                   .search = true}
          << Part(tool("Profile Info", "sidebar.right",
                       shows ? "Hide Profile Info (⌥⌘I)" : "Show Profile Info (⌥⌘I)",
                       [&model, shows] { model.settings.showsProfileInfo.set(!shows); }),
                  "info");
    return bar(parts, Theme::bar, Group::Window, 4);
}
