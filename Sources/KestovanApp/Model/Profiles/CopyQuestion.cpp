/*
 * Words the question about two differing copies of a profile and turns the button pressed into the
 * copy to replace. question and meaning branch on the same relation but share nothing else, so the
 * order of the buttons in one must match the indexes in the other. "Not Now" comes last each time
 * and replaces nothing.
 */
#include "KestovanApp/Model/Profiles/CopyQuestion.h"

#include "KestovanKit/Base/DateText.h"

using Relation = ProfileSync::Relation;

Question CopyQuestion::question(const QLocale &locale) const
{
    const QString profile = "“" + name + "”";
    const QString oursChanged = "changed " + dateAndTimeText(ours, locale);
    const QString theirsChanged = "changed " + dateAndTimeText(theirs, locale);
    const QString backup = "The one that's replaced is backed up first (Restore Earlier Version).";
    if (relation == Relation::OtherNewer)
        return {profile + " on " + place + " is newer",
                "It was " + theirsChanged + ", after this Mac's copy (" + oursChanged +
                    "). Update the copy stored on this Mac from it? " + backup,
                {"Update This Mac's Copy", "Not Now"}};
    if (relation == Relation::StoredNewer)
        return {"This Mac's " + profile + " is newer than the copy on " + place,
                "This Mac's was " + oursChanged + "; the copy on " + place + ' ' + theirsChanged +
                    ". Update the copy on " + place + "? " + backup,
                {"Update the Copy on " + place, "Not Now"}};
    // What is left are copies that both changed. Equal times count as this Mac's being newer,
    // because only a later theirs names the other place.
    const QString newer = theirs > ours ? "The copy on " + place + " is the newer one."
                                        : "This Mac's is the newer one.";
    return {.title = profile + " was changed in both places",
            .message = "This Mac: " + oursChanged + ". " + place + ": " + theirsChanged + ". " +
                       newer +
                       " Choose which one to keep - the other is replaced, so there's only one " +
                       profile + ". " + backup,
            .buttons = {"Keep This Mac's", "Keep the Copy on " + place, "Not Now"},
            .isRisky = true};
}

CopyQuestion::Replace CopyQuestion::meaning(const Answer &answer) const
{
    // The result names the copy that is overwritten, not the one kept: "Update This Mac's Copy" is
    // Replace::Ours.
    if (relation == Relation::OtherNewer) return answer.button == 0 ? Replace::Ours : Replace::None;
    if (relation == Relation::StoredNewer)
        return answer.button == 0 ? Replace::Theirs : Replace::None;
    // Button 0 keeps this Mac's and so replaces Theirs, 1 replaces Ours, and 2 leaves both alone.
    if (answer.button == 0) return Replace::Theirs;
    return answer.button == 1 ? Replace::Ours : Replace::None;
}
