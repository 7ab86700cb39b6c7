/*
 * Turns the loader's plain state into all that its window shows, and words the messages after a
 * load or a revert. describe() reads nothing but the state it is given, so the same state gives
 * the same texts. It fills in the parts that belong to every situation first: title, banner, rows,
 * alert and busy. Then it goes through the situations from the most basic obstacle to the normal
 * case, and returns at the first that applies. Buttons carry a LoaderCommand back through the
 * function passed in, and the model carries it out.
 */
#include "KestovanLoader/LoaderScreen.h"

#include "KestovanKit/Base/TextRules.h"

namespace {

// The first line is there even when its counts are zero; files and Mac settings join it only when
// there are some. The lines after it tell what a load would not bring over, each only if it has
// something to name.
QList<Line> summary(const DiskLoader::Plan &plan)
{
    QString first = counted(plan.prefs.changes.size(), "preference") + ", " +
                    counted(plan.options.size(), "Options menu setting");
    if (!plan.prefs.fileChanges.isEmpty())
        first += ", " + counted(plan.prefs.fileChanges.size(), "file");
    if (!plan.mac.isEmpty())
        first += ", " + counted(plan.mac.size(), "Mac setting") + " with Load All";
    QList<Line> lines{{first + " differ from this Mac."}};
    if (!plan.prefs.storedOnly.isEmpty())
        lines << Line{counted(plan.prefs.storedOnly.size(), "room setting") +
                          " (Peripherals, Playback Engine...) stay this Mac's.",
                      Tone::Secondary};
    if (!plan.optionsNeedSession.isEmpty())
        lines << Line{"Not loaded here (each session keeps its own): " +
                          plan.optionsNeedSession.join(", ") + ".",
                      Tone::Secondary};
    if (!plan.leftOut.isEmpty()) {
        QStringList names;
        for (const QStringList &list : plan.leftOut)
            names << list;
        names.removeDuplicates(); // favorites of inserts and sends, say
        lines << Line{"Left out - not installed on this Mac: " + names.join(", ") + ".",
                      Tone::Secondary};
    }
    return lines;
}

} // namespace

const DiskLoader::Entry *LoaderState::entry() const
{
    // The pointer leads into entries and is good only until that list is changed. It is null when
    // nothing is selected or the selected path is no longer listed.
    for (const DiskLoader::Entry &entry : entries)
        if (entry.path == selected) return &entry;
    return nullptr;
}

LoaderScreen describe(const LoaderState &state, std::function<void(LoaderCommand)> perform)
{
    // Each button holds its own copy of perform, because it is pressed long after describe() has
    // returned.
    const auto action = [&](const QString &title, LoaderCommand command, bool enabled = true,
                            bool isDefault = false, const QString &help = {}) {
        return Action{.title = title,
                      .run = [perform, command] { perform(command); },
                      .enabled = enabled,
                      .isDefault = isDefault,
                      .help = help};
    };
    // Loading and reverting both need Pro Tools closed and nothing else under way.
    const bool free = !state.proToolsOpen && state.busy.isEmpty();

    LoaderScreen screen;
    screen.title = state.display;
    screen.subtitle = "Loads " + state.mainApp + " profiles into this Mac's Pro Tools";
    if (state.canRevert && state.loaded) {
        // A profile loaded twice is named once, at its first place: A, B, A becomes "A, B".
        QStringList names = state.loaded->profiles;
        names.removeDuplicates();
        // A revert also takes back what the room's own people have changed since that day.
        screen.banner =
            Notice{"Loaded here" + (state.since.isEmpty() ? QString() : " since " + state.since) +
                       ": " + names.join(", ") + ". Revert puts this Mac back as it was before.",
                   "arrow.uturn.backward.circle",
                   Tone::Attention,
                   {action("Revert", LoaderCommand::Revert, free)}};
    }
    // Damaged profiles stay in the list and can be selected, which is how their problem gets to be
    // read.
    for (const DiskLoader::Entry &entry : state.entries)
        screen.rows << Row{
            entry.path,
            {{.lines = {{entry.name, entry.problem ? Tone::Secondary : Tone::Normal}},
              .icon = entry.problem
                          ? Cell::Mark{"exclamationmark.triangle", Tone::Attention, "Damaged"}
                          : Cell::Mark{"person.crop.circle", Tone::Accent}}}};
    screen.selected = state.selected;
    if (state.message) {
        QList<Action> buttons;
        // Offered only if this run has loaded something that hasn't been reverted since; a revert
        // resets lastLoaded.
        if (state.lastLoaded && !state.proToolsOpen)
            buttons << action("Open Pro Tools", LoaderCommand::OpenProTools);
        buttons << action("OK", LoaderCommand::Dismiss, true, true);
        // OK is always added last, so cancelling the sheet does the same as OK and the message is
        // dismissed.
        screen.alert = Sheet{.title = asTitle(state.message->title),
                             .text = asMessage(state.message->body),
                             .buttons = buttons,
                             .cancel = buttons.last().run};
    }

    screen.busy = !state.busy.isEmpty();
    if (screen.busy)
        screen.footer << Line{.text = state.busy, .tone = Tone::Secondary, .aloud = Aloud::Always};

    // Comes before the check of the list: without the maps nothing can be loaded, whatever
    // profiles there are.
    if (!state.loadError.isEmpty()) {
        screen.lines << Line{"The loader's settings maps are missing: " + state.loadError,
                             Tone::Danger};
        return screen;
    }
    // Has to precede the check for an empty list, or the window would say that there are no
    // profiles while they are still being read.
    if (!state.listed) {
        screen.lines << Line{"Looking for profiles…", Tone::Secondary};
        return screen;
    }
    if (state.entries.isEmpty()) {
        screen.empty = EmptyState{"No profiles here", "folder",
                                  "Profiles saved to this drive with " + state.mainApp +
                                      " appear here (" + state.folder + ")."};
        return screen;
    }
    const DiskLoader::Entry *entry = state.entry();
    if (!entry) return screen;
    screen.heading = entry->name;
    if (entry->problem) {
        screen.lines << Line{*entry->problem, Tone::Attention, "exclamationmark.triangle"};
    } else if (state.mainInstalled) {
        screen.lines << Line{state.mainApp +
                             " is installed on this Mac, so profiles load through it."};
        // Only busy matters here, not an open Pro Tools, since this button loads nothing itself
        // and just passes the profile on.
        screen.buttons << action("Load with " + state.mainApp, LoaderCommand::HandOff,
                                 state.busy.isEmpty(), true);
    } else {
        screen.lines << Line{
            "Loads Pro Tools' preferences, Options menu, keyboard shortcuts and plug-in favorites.",
            Tone::Secondary};
        // There may be no plan yet, or none could be made; the buttons below don't depend on it.
        if (state.plan) screen.summary = summary(*state.plan);
        if (state.proToolsOpen)
            screen.footer << Line{
                "Quit Pro Tools to load - it writes its preferences when it quits.", Tone::Normal,
                "info.circle"};
        screen.buttons << action("Only Pro Tools", LoaderCommand::LoadOnlyProTools, free)
                       << action(
                              "Load All", LoaderCommand::LoadAll, free, true,
                              "Pro Tools, plus this Mac's trackpad, mouse and other Mac settings");
    }
    return screen;
}

LoaderState::Message loadedMessage(const QString &name, const DiskLoader::Report &report)
{
    QString body = "Pro Tools will use " + counted(report.loaded, "setting") + " from “" + name +
                   "” the next time it opens.";
    // A count of zero adds no sentence. One gives "1 Mac setting was set.", three give "3 Mac
    // settings were set."
    if (const auto count = report.macApplied.size())
        body += ' ' + QString::number(count) + " Mac setting" + (count == 1 ? " was" : "s were") +
                " set.";
    if (const auto count = report.macFailed.size())
        body += ' ' + counted(count, "Mac setting") + " couldn't be set.";
    if (!report.notAsWritten.isEmpty())
        body += " Didn't read back as written: " + report.notAsWritten.join(", ") + ".";
    body += " To put this Mac back, open this loader again and choose Revert.";
    // Without this the sentence before it would promise too much: a revert then undoes this load
    // but not the earlier ones.
    if (!report.revertsAll)
        body += " That goes back to just before “" + name +
                "”: what was here before the earlier loads can't be brought back, because backups "
                "are missing or their record is damaged.";
    return {"Loaded “" + name + "”", body};
}

LoaderState::Message notLoadedMessage(const QString &name, const LoaderError &error)
{
    // That nothing was changed is said only when the error itself reports it.
    return {"Couldn't load “" + name + "”",
            error.text() + (error.unchanged ? " Nothing was changed." : "")};
}

LoaderState::Message revertedMessage(const QStringList &profiles,
                                     const DiskLoader::Reverted &reverted)
{
    // The first profile in the list marks the point that the revert went back to: after loads of A
    // and then B it reads "(before “A”)".
    const QString prefs = "Pro Tools' preferences" +
                          (profiles.isEmpty() ? QString() : " (before “" + profiles.first() + "”)");
    // Added to both outcomes below, because the banner with Revert remains as long as the loads
    // are on record.
    const QString record =
        reverted.forgotten ? "" : " The loads couldn't be taken off the record, so Revert stays.";
    if (reverted.left.isEmpty())
        return {"This Mac is back as it was",
                prefs + " and the Mac settings the loader changed are put back." + record};
    // Each setting is named with its old value, so that the user can set it by hand.
    QStringList names;
    for (const DiskLoader::Choice &choice : reverted.left)
        names << choice.name + " (was “" + choice.value + "”)";
    return {"This Mac is almost back as it was",
            prefs + " are put back. These Mac settings couldn't be set back: " + names.join(", ") +
                "." + record};
}
