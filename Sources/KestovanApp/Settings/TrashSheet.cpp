/*
 * Describes the sheet for trashing Pro Tools preferences as a value made from the state and the
 * model. Its controls don't alter the sheet: they change the TrashRequest in the state, and the
 * window that follows that state has the sheet described again. Closing means clearing the
 * request, and the confirming button hands a copy of it to the run follower.
 */
#include "KestovanApp/Settings/SettingsPieces.h"
#include "KestovanApp/Settings/SettingsWindow.h"

#include "KestovanApp/Layout/Menus.h"
#include "KestovanApp/Model/Profiles/ProfilePlaces.h"
#include "KestovanKit/Base/TextRules.h"

using namespace SettingsPieces;

// An action that arrives after the request was cleared changes nothing.
static void edit(SettingsState &state, const std::function<void(TrashRequest &)> &edit)
{
    change(state, [&](SettingsView &now) {
        if (now.trash) edit(*now.trash);
    });
}

static Action startChoice(const QList<StoredProfile> &profiles, SettingsState &state,
                          const TrashRequest &now, const QString &home)
{
    QStringList titles{"Nothing - Pro Tools' own defaults"};
    int chosen = 0;
    for (const StoredProfile &profile : profiles) {
        titles << nameAmong(profiles, profile, home);
        // Title 0 stands for no profile, so the profile at index i has title i + 1: for the
        // second, three titles are there by now and chosen is 2, which the action turns back into
        // profiles[1].
        if (now.start && now.start->file == profile.file) chosen = int(titles.size()) - 1;
    }
    // The action holds its own copy of the profiles, so its index fits the titles shown even if
    // the list has changed since.
    return popUp("Then load", titles, chosen, [&state, profiles](int chosen) {
        edit(state, [&](TrashRequest &now) {
            now.start = chosen ? std::optional(profiles[chosen - 1].ref()) : std::nullopt;
        });
    });
}

Sheet trashSheet(AppModel &model, SettingsState &state)
{
    // A copy, so that clearing its start below leaves the state alone; the request must be there
    // when this is called.
    TrashRequest now = *state.value().trash;
    const QList<StoredProfile> profiles = model.runFollower.trashStartChoices();
    const bool isThere = std::any_of(profiles.begin(), profiles.end(), [&](const auto &profile) {
        return now.start && profile.file == now.start->file;
    });
    if (!isThere) now.start.reset(); // the sheet shows that nothing loads then
    const bool running = model.proTools.now().running;
    QList<Row> rows;
    for (const QString &item : state.value().trashable)
        rows << Row{item, {{.lines = {{lastComponent(item)}}, .ticked = now.items.contains(item)}}};
    const auto tick = [&state](const QString &item, bool on) {
        change(state, [&](SettingsView &now) {
            if (!now.trash) return;
            // Rebuilt in the order of trashable, whatever the order of ticking: with A, B and C
            // listed and C ticked, ticking A gives A, C. What is no longer listed drops out.
            const QStringList before = std::exchange(now.trash->items, {});
            for (const QString &one : now.trashable)
                if (one == item ? on : before.contains(one)) now.trash->items << one;
        });
    };
    QList<Part> content{
        caption("In ~/Library/Preferences/Avid/Pro Tools"),
        List{.name = "Items",
             .rows = rows,
             .look = List::Dense,
             .framed = true,
             .height = 170,
             .tick = tick},
        row({Line{"Then load"},
             Part(startChoice(profiles, state, now, model.mac.places.home()), "start"), Space{}})};
    // The slash makes the whole file name count, so one that merely ends in these words doesn't
    // match.
    const bool trashesPrefs =
        std::any_of(now.items.begin(), now.items.end(),
                    [](const QString &item) { return item.endsWith("/Pro Tools Prefs"); });
    if (now.start && trashesPrefs)
        content << caption("Loaded into the fresh preferences when you next quit Pro Tools.");
    content << Action{
        .title = running ? "Reopen Pro Tools afterwards" : "Open Pro Tools afterwards",
        .run = [&state] { edit(state, [](TrashRequest &now) { now.reopen = !now.reopen; }); },
        .checked = now.reopen};
    if (running)
        content << Line{.text = QString("Pro Tools quits first - it asks to save your session as "
                                        "usual") +
                                (now.reopen ? ", then reopens it." : "."),
                        .tone = Tone::Attention,
                        .symbol = "exclamationmark.triangle",
                        .size = Theme::Text::Callout};
    const auto close = [&state] { change(state, [](SettingsView &now) { now.trash.reset(); }); };
    // Holds the request by value, so it outlives close, which clears the one in the state. Its
    // start is the one shown, already cleared if that profile is gone.
    const auto trash = [&model, close, now] {
        close();
        model.run(model.runFollower.startTrash(now), "Couldn't trash the preferences");
    };
    return {.title = "Trash Pro Tools Preferences",
            .text = "Pro Tools starts fresh without them. Everything ticked is backed up first and "
                    "moved to the Trash.",
            .content = content,
            .buttons = {{.title = "Cancel", .run = close},
                        {.title = running ? "Quit Pro Tools & Trash" : "Trash",
                         .run = trash,
                         .enabled = !now.items.isEmpty(),
                         .isDefault = true}},
            .cancel = close,
            .width = 460};
}
