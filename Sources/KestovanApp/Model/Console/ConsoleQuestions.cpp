/*
 * Words the console editor's questions and returns them as records; asking them and acting on the
 * answer is left to the callers. An answer gives the place of its button in `.buttons`, so the
 * order of buttons here is a contract: moving one changes what callers do. Where going ahead loses
 * something, Cancel stands first and going ahead is 1; in the import, rename and renumber
 * questions going ahead is 0.
 */
#include "KestovanApp/Model/Console/ConsoleQuestions.h"

namespace ConsoleQuestions {

// `saving` means that a write of the open session is still under way. The title then says it isn't
// saved yet, and the message also covers changes made since that write began.
Question discardChanges(const QString &open, const QString &next, bool saving)
{
    return {.title =
                "“" + open + (saving ? "” isn't saved yet" : "” has changes that aren't saved"),
            .message = "Opening “" + next + "” here discards " +
                       (saving ? "what can't be saved, and what was changed since." : "them."),
            .buttons = {"Cancel", "Discard Changes"},
            .cancel = 0};
}

// Of a layout that comes from elsewhere.
static QString lostNames(int faders)
{
    // Empty when no names were lost, so callers can append it without a check. The text starts
    // with a blank because it follows another sentence.
    if (!faders) return {};
    return " The S6 lost the track " +
           (faders == 1 ? QString("name of 1 fader, which")
                        : "names of " + QString::number(faders) + " faders, which") +
           " will be left empty: repair the names first, in the session that it comes from.";
}

Question nameTaken(const PortableLayout &layout, const S6TrackNames::Missing &missing)
{
    QString message = "Import it under another name, or replace the layout that has this name.";
    const QStringList &names = missing.names;
    // Up to 8 names are listed in full. With 10 missing, the number says 10, the first 8 are named
    // and “….” marks the rest.
    if (!names.isEmpty())
        message += " Layouts match tracks by name; " + QString::number(names.size()) +
                   " of its tracks aren't in this session and will be left empty: " +
                   names.mid(0, 8).join(", ") + (names.size() > 8 ? "…." : ".");
    return {.title = "“" + layout.name + "” is already in this session",
            .message = message + lostNames(missing.unnamed),
            .buttons = {"Rename…", "Replace", "Cancel"}};
}

Question importAs(const QString &name)
{
    // The name is what the text field starts with; the edited text comes back in the answer.
    return {.title = "Import As", .message = {}, .buttons = {"Import", "Cancel"}, .field = name};
}

Question tracksMissing(const S6TrackNames::Missing &missing, const QString &session)
{
    // Can be 0, when the layout's only trouble is names that the S6 lost. The title then says so,
    // and the sentence about missing tracks is left out.
    const qsizetype count = missing.names.size();
    const bool one = count == 1;
    QString message = "Layouts are matched to tracks by name.";
    if (count)
        message +=
            (one ? " This track isn't" : " These " + QString::number(count) + " tracks aren't") +
            " in " + session + ", so " + (one ? "its fader" : "their faders") +
            " will be left empty: " + missing.names.mid(0, 12).join(", ") +
            (count > 12 ? " and " + QString::number(count - 12) + " more" : QString()) + ".";
    return {.title = count ? "Some tracks aren't in this session" : "Some track names are lost",
            .message = message + lostNames(missing.unnamed),
            .buttons = {"Import Anyway", "Cancel"}};
}

// Expects at least 1; mayLack() goes on without asking when there are none.
Question namesLost(int faders)
{
    return {.title = "Some track names are lost",
            .message = "Layouts are kept by track name, and the S6 lost the " +
                       (faders == 1 ? QString("name of 1 fader")
                                    : "names of " + QString::number(faders) + " faders") +
                       ". Repair the names first, or these faders will be empty wherever the "
                       "layouts are imported.",
            .buttons = {"Cancel", "Continue Anyway"},
            .cancel = 0};
}

Question rename(const QString &name)
{
    return {
        .title = "Rename Layout", .message = {}, .buttons = {"Rename", "Cancel"}, .field = name};
}

Question renumber(int number)
{
    // The field takes any text, so renumberLayout() checks that it is a number in range.
    return {
        .title = "Renumber Layout",
        .message =
            "The number the S6 recalls it by. A layout already on that number takes this one's.",
        .buttons = {"Renumber", "Cancel"},
        .field = QString::number(number)};
}

Question inProfile(const QStringList &taken, const QString &profile)
{
    // A single layout is called by its name, several are just counted. addToProfile() depends on
    // the order of the buttons below: 0 replaces, 1 keeps both, and above that nothing is saved.
    const QString subject = taken.size() == 1
                                ? "“" + taken.first() + "” is"
                                : QString::number(taken.size()) + " of these layouts are";
    return {.title = subject + " already in “" + profile + "”",
            .message = "Replace the profile's layouts with these, or keep both (the new ones get a "
                       "number after the name).",
            .buttons = {"Replace", "Keep Both", "Cancel"}};
}

// `session` and `map` arrive with their quotes already on, unlike the names in the other
// questions, which get them here.
Question knobMapTaken(const QString &session, const QString &map, const QString &has,
                      const QString &brings, bool canAdd)
{
    Question question{.title = session + " already has a " + map + " knob map",
                      .message = "The session's map has " + has + "; this one has " + brings + ".",
                      .buttons = {"Replace", "Cancel"}};
    if (!canAdd) return question;
    question.message += " Add Missing Layouts keeps the session's knobs and adds the layouts it "
                        "doesn't have, so each surface uses its own.";
    // Going in front moves Replace from 0 to 1 and Cancel from 1 to 2. ConsoleKnobMaps::request()
    // evens this out for the case without this button.
    question.buttons.prepend("Add Missing Layouts");
    return question;
}

Question discardUnsaved(const QString &session, const QString &by)
{
    // `by` opens the message and is its subject, as in “Reverting to the file as it was before you
    // saved discards them.”
    return {.title = "“" + session + "” has changes that aren't saved",
            .message = by + " discards them.",
            .buttons = {"Cancel", "Discard Changes"},
            .cancel = 0};
}

Question repair(const S6RepairReport &report)
{
    // The label warns when some names will be left empty, but the button is 0 either way.
    return {.title = "Repair the track names?",
            .message = report.summary() + " The session is backed up first.",
            .buttons = {report.cleared.isEmpty() ? "Repair" : "Repair, Leaving Those Empty",
                        "Choose a Session…", "Cancel"}};
}

} // namespace ConsoleQuestions
