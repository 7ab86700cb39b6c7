/*
 * Builds the panel about the selected faders. The constructor gives follow() a function that
 * snapshots the document and console, and a second one that rebuilds the whole panel through
 * describe(). The helpers turn fader indices into names, positions and labelled rows, and no state
 * is kept here: the panel is read afresh from the editor on each rebuild.
 */
#include "KestovanApp/Features/Console/FaderPanel.h"

#include "KestovanApp/Features/Console/ConsoleStrips.h"
#include "KestovanApp/Layout/Pieces.h"
#include "KestovanKit/Base/Follow.h"

using S6Editor::Mode;

namespace {

struct Shown {
    S6Editor::Document document;
    S6Editor::Console console;
    bool operator==(const Shown &) const = default;
};

// Places with no strip are skipped, so an empty result means that nothing is there; describe()
// relies on this to show "Empty" or "Not locked".
QString namesAt(const S6::Strips &strips, const QList<int> &places, const S6EditorModel &document)
{
    QStringList names;
    for (const int place : places)
        if (strips.contains(place)) names << document.nameOf(strips[place]);
    return names.join(", ");
}

// Fader indices count from 0, eight strips to a module: index 10 alone gives "Module 2, strip 3",
// while 0 and 9 together give "1, 10".
QString whereabouts(const QList<int> &selection)
{
    if (selection.size() == 1)
        return "Module " + QString::number(selection[0] / 8 + 1) + ", strip " +
               QString::number(selection[0] % 8 + 1);
    QStringList numbers;
    for (const int fader : selection)
        numbers << QString::number(fader + 1);
    return numbers.join(", ");
}

Part fact(const QString &name, const QString &value)
{
    const Line label{
        .text = name, .tone = Tone::Secondary, .size = Theme::Text::Callout, .width = 64};
    return Part(row({label, Line{.text = value, .size = Theme::Text::Callout}}), name);
}

Group describe(ConsoleEditor &editor)
{
    const S6EditorModel &document = editor.document;
    const S6::Strips &locks = document.document().surface.locks;
    const QList<int> &selection = document.console().selection;
    const bool inLocks = document.console().mode == Mode::Locks;
    const QString title = selection.size() == 1 ? "Fader " + QString::number(selection[0] + 1)
                                                : QString::number(selection.size()) + " faders";
    // The current strips are looked up by slot, so the selected faders go through slotsOf() first;
    // the locks below are looked up by fader index directly.
    const QString held = namesAt(document.current(), document.slots().slotsOf(selection), document);
    Group panel{
        .parts = {Part(row({Line{.text = title, .size = Theme::Text::Strong, .wraps = false},
                            Space{},
                            Line{.text = whereabouts(selection),
                                 .tone = Tone::Secondary,
                                 .size = Theme::Text::Secondary,
                                 .wraps = false}}),
                       "title"),
                  fact(inLocks ? "Locked to" : "In layout", !held.isEmpty() ? held
                                                            : inLocks       ? "Not locked"
                                                                            : "Empty")},
        .margins = {Theme::gap, Theme::gap, Theme::gap, Theme::gap},
        .ground = Group::Panel};
    // In Locks mode the row above already says what the faders are locked to, so this one is added
    // only in the other modes.
    if (const QString locked = namesAt(locks, selection, document); !inLocks && !locked.isEmpty())
        panel.parts << fact("Locked", locked);
    const Action clear = clearAction(editor, {});
    // When there is nothing to run, the action's title becomes a plain line in place of the
    // button.
    if (clear.enabled)
        panel.parts << Part(clear, "clear");
    else
        panel.parts << Part(
            Line{.text = clear.title, .tone = Tone::Secondary, .size = Theme::Text::Callout},
            "nothing");
    if (inLocks)
        panel.parts << Space{}
                    << Line{.text =
                                "Recalling a layout, the S6 finds each track by its ID, then by "
                                "name, then by track number.",
                            .tone = Tone::Secondary,
                            .size = Theme::Text::Secondary};
    return panel;
}

} // namespace

FaderPanel::FaderPanel(ConsoleEditor &editor)
{
    const S6EditorModel &document = editor.document;
    follow(
        this, [&document] { return Shown{document.document(), document.console()}; },
        [this, &editor](const Shown &) { set(describe(editor)); });
}
