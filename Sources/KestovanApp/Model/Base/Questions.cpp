/*
 * Builds the texts and buttons of the program's questions from plain facts, and turns the button
 * that was pressed back into a decision. Nothing is shown or kept here: a question goes out as a
 * value and its Answer comes back to the matching function. The two are tied only by the position
 * of the buttons, so reordering a list of buttons means changing the function that reads the
 * answer too. Where the buttons depend on the facts, that function has to be given the same facts
 * as the question.
 */
#include "KestovanApp/Model/Base/Questions.h"

namespace Questions {

// With 8 lines and `most` 6 this gives six lines and "…and 2 more"; with 6 or fewer it gives them
// all and no last line.
QString shortList(const QStringList &lines, qsizetype most)
{
    QString text = lines.mid(0, most).join(u'\n');
    const qsizetype rest = lines.size() - most;
    if (rest > 0) text += "\n…and " + QString::number(rest) + " more";
    return text;
}

Question saveRoomDefault(const QString &verb, bool proToolsRunning, bool loadsAtQuit)
{
    QString message = "Pro Tools' current preferences, keyboard shortcuts and theme, and the Mac's "
                      "settings, become the Room Default. Sign Out / Reset Room and every login to "
                      "this Mac load it.";
    if (proToolsRunning)
        message += "\n\nPro Tools is open: plug-in favorites changed since it opened aren't "
                   "included - Pro Tools only writes them when it quits.";
    // Goes on from the paragraph added just above, as "before that" means the quit named there;
    // hence it needs proToolsRunning as well.
    if (proToolsRunning && loadsAtQuit)
        message += " Turn off “Load Room Default when Pro Tools quits” before that, or they're "
                   "replaced at once.";
    return {
        verb + " the Room Default from Pro Tools?", message, {verb + " Room Default", "Cancel"}};
}

Question quitToUndo()
{
    return {"Quit Pro Tools first",
            "The previous preferences can only be put back while Pro Tools is closed.",
            {"Quit & Relaunch", "Cancel"}};
}

// Ends in a blank, since saveChanged and quitChanges put it straight before their own first
// sentence.
static const QString whoseChange = QStringLiteral(
    "Several people worked, and Pro Tools doesn't tell who changed its preferences. ");

// `others` changes three things together: the title no longer says that the changes were made
// while working as this profile, the message starts with whoseChange, and the question is marked
// risky.
Question saveChanged(const QString &what, const QString &profile, const QStringList &changed,
                     bool others)
{
    const QString name = quoted(profile);
    return {.title = what + " changed while " +
                     (others ? "several people worked" : "working as " + name) + ". Save them to " +
                     name + "?",
            .message = (others ? whoseChange : QString()) + "Changed: " + changed.join(", ") + ".",
            .buttons = {"Save to " + name, "Don't Save"},
            .isRisky = others};
}

Question switchWithSessionOpen(const QString &profile, const QString &session, bool restart,
                               bool loadsLive)
{
    // Half a sentence, used only when nothing restarts: the session's name and "stays open"
    // complete it. When it is empty, the sentence simply starts with the session.
    const QString live = loadsLive ? quoted(profile) + "'s live settings load now and " : QString();
    const QString message =
        restart ? quoted(session) +
                      " is open. Switching closes it: Pro Tools asks to save as "
                      "usual, quits, loads " +
                      quoted(profile) + "'s preferences and reopens without a session."
                : "Pro Tools' preferences already match " + quoted(profile) +
                      ", so nothing restarts. " + live + quoted(session) + " stays open.";
    return {"Switch to " + quoted(profile) + "?", message, {"Switch", "Cancel"}};
}

Question createProfile(const QString &marker, const QString &display)
{
    return {"No profile named " + quoted(marker),
            "To create profiles automatically, turn on “Create profiles for new markers” in " +
                display + " Settings.",
            {"Create New Profile", "Ignore"}};
}

Question showSkipped(const QStringList &lines)
{
    // Chooses between "Show It" and "Show Them"; the title leaves its own plural to counted.
    const bool one = lines.size() == 1;
    return {counted(lines.size(), "setting") + " couldn't be loaded",
            shortList(lines, 6),
            {one ? "Show It" : "Show Them", "OK"}};
}

Question setSessionPrefs(const QString &profile, const QStringList &lines, const QString &display)
{
    return {"Change " + counted(lines.size(), "session preference") + " to match " +
                quoted(profile) + " profile?",
            "This session has its own values for:\n" + shortList(lines, 10) + "\n\n" + display +
                " will open Pro Tools' Preferences window and change these to match your profile.",
            {"Change Them", "Keep Session's"}};
}

// Three cases, decided in this order: the profile doesn't exist, it exists and nothing needs a
// restart, or it exists and Pro Tools must restart. In the first, createsByItself chooses between
// offering to create and switch at once and the question of createProfile, whose second button is
// "Ignore" instead of staying as the current profile.
Question switchProfile(const SwitchFacts &facts, const QString &display)
{
    const QString stay = "Stay as " + facts.current;
    if (!facts.exists) {
        if (!facts.createsByItself) return createProfile(facts.marker, display);
        return {"New marker " + quoted(facts.marker) + ". Create new profile and switch?",
                {},
                {"Create & Switch to " + quoted(facts.marker), stay}};
    }
    const QString title = "This session is tagged " + quoted(facts.marker) + ". Switch to " +
                          quoted(facts.marker) + "?";
    if (facts.restartFor <= 0)
        return {title,
                "Pro Tools' preferences already match, so nothing restarts.",
                {"Switch to " + facts.marker, stay}};
    return {title,
            counted(facts.restartFor, "preference") +
                (facts.restartFor == 1 ? " differs" : " differ") +
                ", so Pro Tools restarts to load them: it asks to save " + quoted(facts.session) +
                " as usual, then reopens it.",
            {"Switch & Restart Pro Tools", stay}};
}

// The notes follow the fixed sentence in the same paragraph, joined by blanks, so each should be a
// whole sentence. The order of the buttons is what prefsChangedAnswer reads.
Question prefsChanged(int count, const QString &profile, const QStringList &notes)
{
    return {counted(count, "preference") + (count == 1 ? " has changed" : " have changed"),
            (QStringList{"Pro Tools' preferences don't match " + quoted(profile) +
                         ", and Pro Tools only reads them when it starts."} +
             notes)
                .join(u' '),
            {"Restart Pro Tools & Load", "View Changes", "Load When Pro Tools Quits", "Not Now"}};
}

PrefsAnswer prefsChangedAnswer(const Answer &answer)
{
    // The position in this list is the number of the button in prefsChanged: 1 is "View Changes",
    // for example. "Not Now" is button 3, past the end, and so gets the default, like any number
    // that isn't in the list.
    return QList{PrefsAnswer::Restart, PrefsAnswer::ViewChanges, PrefsAnswer::AtQuit}.value(
        answer.button, PrefsAnswer::NotNow);
}

Question updateProfile(const QString &profile, int ticked, bool proToolsRunning)
{
    QString message = "Pro Tools' current preferences, live settings and Mac settings are saved "
                      "into " +
                      quoted(profile) + ".";
    if (proToolsRunning)
        message += " Favorites and shortcuts will be added to " + quoted(profile) +
                   " when Pro Tools quits.";
    QStringList buttons{"Update All", "Cancel"};
    // Goes between the other two and moves "Cancel" from 1 to 2. Button 1 thus has two meanings,
    // and updateProfileAnswer needs the same `ticked` to tell them apart.
    if (ticked > 0) buttons.insert(1, "Update " + counted(ticked, "Ticked Preference"));
    return {"Update " + quoted(profile) + " from Pro Tools?", message, buttons};
}

Update updateProfileAnswer(const Answer &answer, int ticked)
{
    if (answer.button == 0) return Update::All;
    // With nothing ticked, button 1 is "Cancel"; with 3 ticked it is "Update 3 Ticked
    // Preferences", and "Cancel" is 2.
    return answer.button == 1 && ticked > 0 ? Update::Ticked : Update::Cancel;
}

Question quitChanges(const QuitFacts &facts)
{
    const QString profile = quoted(facts.profile), update = "Update " + profile;
    Question question;
    // Once the changes by hand are done, only what is left over counts, as in "2 preferences still
    // differ from" the profile. Live changes bring back the general title, because that count
    // covers preferences alone.
    question.title = facts.manualChangesDone && !facts.live
                         ? counted(facts.prefs, "preference") +
                               (facts.prefs == 1 ? " still differs from " : " still differ from ") +
                               profile
                         : "Pro Tools quit with " + facts.what;
    // With a room to go back to, reverting isn't offered, as that happens anyway. "Update" is then
    // button 0 instead of 1, which quitChangesAnswer allows for.
    if (facts.room) {
        // Also true once it has gone back: the question may stay open for long.
        question.message = "The room goes back to " + quoted(*facts.room) +
                           " when Pro Tools quits. " + update + " to keep these changes.";
        question.buttons = {update, "Don't Update"};
    } else {
        question.message = update + " to keep them, or revert Pro Tools to " + profile + ".";
        if (facts.live)
            question.message += " Live settings go back the next time " + profile + " loads.";
        question.buttons = {"Revert to " + profile, update, "Ignore"};
    }
    if (facts.others) question.message.prepend(whoseChange);
    question.isRisky = facts.others;
    // Boxes appear only when there are both kinds to choose between. Their order, preferences and
    // then live settings, is the order in which quitChangesAnswer reads them.
    if (facts.prefs >= 1 && facts.live >= 1)
        question.checkBoxes = {{"Preferences (" + QString::number(facts.prefs) + ")", true},
                               {"Live settings (" + QString::number(facts.live) + ")", true}};
    return question;
}

AtQuitAnswer quitChangesAnswer(const Answer &answer, const QuitFacts &facts)
{
    // The place of "Update" in quitChanges: first with a room, second after "Revert" without one.
    const int update = facts.room ? 0 : 1;
    // Without check boxes `checked` has no entries, and the defaults then select both kinds. With
    // boxes, unticking the second gives prefs true and live false.
    if (answer.button == update)
        return {AtQuitAnswer::Update, answer.checked.value(0, true), answer.checked.value(1, true)};
    // Button 0 means "Revert" only without a room. What remains, "Don't Update" and "Ignore"
    // included, changes nothing.
    return {!facts.room && answer.button == 0 ? AtQuitAnswer::Revert : AtQuitAnswer::Ignore};
}

// Without `what` the message is just the sentence about the backup.
Question load(const QString &label, const std::optional<QString> &what)
{
    return {"Load " + label + " into Pro Tools?",
            (what ? *what + " will change. " : QString()) +
                "A backup of Pro Tools' preferences is made first.",
            {"Load", "Not Now"}};
}

Question restartToLoad(const QString &label, const std::optional<QString> &what,
                       const std::optional<QString> &session)
{
    // Only the promise about the restart depends on the session: with one, Pro Tools asks to save
    // it and reopens it.
    const QString now =
        session ? "Restart now: Pro Tools asks to save " + quoted(*session) +
                      " as usual, quits, and reopens it with the new preferences."
                : QString("Restart now: Pro Tools quits and reopens with the new preferences.");
    return {"Restart Pro Tools to load " + label + "?",
            "Pro Tools only reads its preferences when it starts" +
                (what ? " (" + *what + " to change)" : QString()) + ".\n\n" + now +
                "\n\nOr keep working - they're loaded the next time you quit Pro Tools.",
            {"Restart Pro Tools", "Load When Pro Tools Quits", "Cancel"}};
}

How restartToLoadAnswer(const Answer &answer)
{
    // Follows the buttons of restartToLoad. "Cancel" is button 2, past the end, and becomes No;
    // How::Now never comes from this question.
    return QList{How::Restart, How::AtQuit}.value(answer.button, How::No);
}

} // namespace Questions
