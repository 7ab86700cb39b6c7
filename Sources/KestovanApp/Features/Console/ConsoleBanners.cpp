/*
 * Builds the list of banners from the state of the editor at the time of the call. Each condition
 * adds its own banner, in a fixed order: lost names, waiting, problem or message, picked tracks.
 * The buttons call back into the editor or its document, which change the state; a banner goes
 * when the list is built again without its condition. Their handlers hold references, so the
 * editor must outlive the parts.
 */
#include "KestovanApp/Features/Console/ConsoleBanners.h"

#include "KestovanApp/Layout/Pieces.h"
#include "KestovanKit/Base/AppName.h"

static Group lostNames(ConsoleEditor &editor)
{
    // While the search runs the button stays but is disabled, so that a second one can't be
    // started from here.
    const bool looking = editor.saving.isLooking();
    const Action repair{.title = looking ? "Looking…" : "Repair…",
                        .run = [&editor] { editor.start(editor.saving.repair()); },
                        .enabled = !looking};
    return banner({"The S6 saved this session's track names blank (it does this after Import "
                   "Session Data), so its faders show “?”. " +
                       AppName(editor.common.mac).display() +
                       " can look for them in your other sessions.",
                   "questionmark.square.dashed",
                   Tone::Attention,
                   {repair}});
}

QList<Part> consoleBanners(ConsoleEditor &editor)
{
    S6EditorModel &document = editor.document;
    const S6Editor::Notes &notes = document.notes();
    QList<Part> banners;
    // A problem takes precedence: the offer to repair waits until that has been dismissed.
    if (document.session() && document.session()->hasBlankLookupTables() && !notes.problem)
        banners << Part(lostNames(editor), "names");
    // The handler's reference leads to editor.saving.files itself, so it stays good after this
    // block.
    if (SessionSaving &files = editor.saving.files; files.isWaiting())
        banners << Part(banner({"Waiting for Pro Tools to stop before " + files.waitsFor() + "…",
                                "hourglass",
                                Tone::Accent,
                                {{"Cancel", [&files] { files.stopWaiting(); }}}}),
                        "waiting");
    // Either a problem or a message, never both; a message left behind a problem shows once the
    // problem is gone.
    if (notes.problem)
        banners << Part(banner({*notes.problem,
                                "exclamationmark.triangle.fill",
                                Tone::Attention,
                                {{"OK", [&document] { document.tellProblem({}); }}}}),
                        "problem");
    else if (notes.message)
        banners << Part(banner({*notes.message,
                                "checkmark.circle.fill",
                                Tone::Good,
                                {{"OK", [&document] { document.say({}); }}}}),
                        "message");
    // None picked gives 0 and no banner; 1 reads “1 track selected”, 3 reads “3 tracks selected”.
    if (const qsizetype picked = document.trackList().picked.size())
        banners << Part(banner({QString::number(picked) + (picked == 1 ? " track" : " tracks") +
                                    " selected · click the fader to start from, or drag them onto "
                                    "one",
                                "hand.point.up.left.fill",
                                Tone::Accent,
                                {{"Cancel", [&document] { document.pickTracks({}); }}},
                                Aloud::Once}),
                        "picked");
    return banners;
}
