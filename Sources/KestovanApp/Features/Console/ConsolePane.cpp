/*
 * Builds the pane around the console picture: a bar on top, a rule, then the scrolling faders. The
 * constructor follows a snapshot of the document and console state and answers with a new
 * description from describe(), which set() gives to the pane. A preview in the console state
 * chooses previewBar(), otherwise editBar() is shown; the same ConsoleView widget goes into each
 * description. Controls read their labels while being built but act through references to the
 * editor or its document, so those must outlive the pane.
 */
#include "KestovanApp/Features/Console/ConsolePane.h"

#include "KestovanApp/Layout/Menus.h"
#include "KestovanApp/Layout/Pieces.h"
#include "KestovanKit/Base/Follow.h"

using namespace S6Editor;

namespace {

// Compared field by field through the defaulted equality, so a change in either half makes two
// snapshots differ.
struct Shown {
    Document document;
    Console console;
    bool operator==(const Shown &) const = default;
};

Line title(const QString &text)
{
    return {.text = text, .size = Theme::Text::Title, .wraps = false, .keeps = 120};
}

Line note(const QString &text)
{
    return {.text = text, .tone = Tone::Secondary, .size = Theme::Text::Secondary, .wraps = false};
}

// Gives way to the title.
Line summary(const QString &text)
{
    Line line = note(text);
    line.keeps = 0;
    return line;
}

QString number(qsizetype value)
{
    return QString::number(value);
}

// The track count always stands here; the other two counts appear only when they are not zero.
QString summaryOf(const S6::Layout &layout, const S6EditorModel &document)
{
    const int faders = document.console().faderCount;
    QString summary = number(layout.strips.size()) + " tracks";
    if (const int off = document.offSurface())
        summary += " · " + number(off) + " past fader " + number(faders);
    // Strip keys count from 0 and are sorted, so lowerBound(faders) is the first strip without a
    // fader. With 32 faders and strips at 31, 32 and 40 it stops at 32, and the distance to the
    // end is 2.
    const auto beyond = std::distance(layout.strips.lowerBound(faders), layout.strips.end());
    if (beyond)
        summary +=
            " · " + number(beyond) + " on strips past this console's " + number(faders) + " (kept)";
    return summary;
}

QList<Part> heading(const S6EditorModel &document)
{
    const auto layout = document.layout();
    // The lock heading also serves Layouts mode when there is no layout. Past this test the layout
    // can be dereferenced.
    if (document.console().mode != Mode::Layouts || !layout)
        return {Part(title("Locked Faders"), "title"),
                Part(summary(number(document.document().surface.locks.size()) + " of " +
                             number(document.console().faderCount) + " locked"),
                     "summary")};
    // A numbered layout shows its position first, as in "3  Drums"; position 0 shows the name
    // alone and gets the aside below.
    QList<Part> parts{Part(
        title(layout->pos ? number(layout->pos) + "  " + layout->name : layout->name), "title")};
    if (!layout->pos) {
        Line aside = note("not a slot on the S6");
        aside.help =
            "The Title Layout (position 0) is what was on the surface when the session was "
            "last saved - not one of the S6's numbered layouts; layout 1 on the console is "
            "the next one";
        parts << Part(aside, "aside");
    }
    Line holds = summary(summaryOf(*layout, document));
    // The empty test has to come first, as lastKey() needs a map with entries. Keys start at 0, so
    // on 32 faders key 31 still fits and key 32 brings up the help.
    if (!layout->strips.isEmpty() && layout->strips.lastKey() >= document.console().faderCount)
        holds.help = "Layouts can hold more strips than a console has faders. These are kept when "
                     "you edit the layout; on the console, raise Number of Strips in Layout "
                     "(Tracks › Local Options) to reach them.";
    return parts << Part(holds, "summary");
}

// Offers 8 to 64 faders in steps of 8. The loop and the handler share one rule, index i stands for
// 8 * (i + 1) faders, so they must be changed together.
Action faderCounts(S6EditorModel &document)
{
    QStringList titles;
    // Stays -1 when the present count is not in the list.
    int chosen = -1;
    for (int count = 8; count <= 64; count += 8) {
        if (count == document.console().faderCount) chosen = int(titles.size());
        titles << number(count) + (count <= 24 ? " faders (S4 / S6)" : " faders (S6)");
    }
    // Turns the index back into a count: choice 2 is the third entry, 8 * 3 = 24 faders.
    Action counts = popUp("Console", titles, chosen,
                          [&document](int choice) { document.setFaderCount(8 * (choice + 1)); });
    counts.help = "How many faders your console has. S4: 8, 16 or 24. S6 M10: 8-24. S6 M40: "
                  "up to 64 or more. Layouts are the same on both - only the number of "
                  "faders differs.";
    // A count outside the list, such as 72, has no entry to mark, so the button itself names it.
    if (chosen < 0) counts.title = number(document.console().faderCount) + " faders";
    return counts;
}

// Index 0 is Insert and index 1 is Replace, both in the titles and in the handler; the help
// explains whichever is in force.
Segments placement(S6EditorModel &document)
{
    const bool insert = document.console().insert;
    return {.titles = {"Insert", "Replace"},
            .chosen = insert ? 0 : 1,
            .choose = [&document](int choice) { document.setInsert(choice == 0); },
            .name = "Onto faders in use",
            .help = insert ? "Insert: faders from there on move along into the next empty faders"
                           : "Replace: overwrites; moved faders swap with the ones they land on"};
}

Action showLocked(S6EditorModel &document)
{
    const Console &console = document.console();
    // Shared start of the two help texts for hidden locks. The stored layout track is mentioned
    // only without banking around, since only then does a lock cover one.
    const QString hidden = "Locked faders are hidden: each shows only its number and a lock";
    // The handler negates the state it finds when it runs, not the one read for the label, so an
    // older description still toggles correctly.
    return {.title = "Show Locked",
            .run = [&document] { document.setShowLocked(!document.console().showLocked); },
            .help = console.showLocked
                        ? "Locked faders show the tracks locked to them. Turn off to "
                          "see only the layout."
                    : console.bankAround ? hidden
                                         : hidden + ", with the layout track stored under it",
            .look = Action::Switch,
            .checked = console.showLocked};
}

Action bankAround(S6EditorModel &document)
{
    const bool on = document.console().bankAround;
    return {.title = "Bank Around Locked Strips",
            .run = [&document] { document.setBankAround(!document.console().bankAround); },
            .help = on ? "On (as your S6): locked faders stay put and the layout fills the other "
                         "faders around them"
                       : "Off (Avid's default): locked faders stay put and cover the layout track "
                         "stored on them",
            .look = Action::Switch,
            .checked = on};
}

// Two rows: heading, fader count and placement first, then the switches. The second row exists
// only in Layouts mode, because both switches are about how locks and a layout share the faders.
Group editBar(S6EditorModel &document)
{
    Group first = row(heading(document), Theme::gap);
    first.parts << Space{} << Line{.text = "Console", .wraps = false}
                << Part(faderCounts(document), "faders") << Part(placement(document), "placement");
    Group bar{.parts = {Part(first, "first")}, .spacing = 2 * Theme::step};
    if (document.console().mode == Mode::Layouts) {
        QList<Part> switches{Space{}};
        // Without locks there is nothing to show or hide, so this switch is left out.
        if (!document.document().surface.locks.isEmpty()) switches << showLocked(document);
        switches << bankAround(document);
        bar.parts << Part(row(switches, Theme::margin), "switches");
    }
    return bar;
}

Group previewBar(ConsoleEditor &editor, const PortableLayout &layout)
{
    // May be null; the note then has an empty source name.
    const auto &source = editor.import.source();
    const qsizetype missing = editor.import.missing(layout).count();
    Line name = title("“" + layout.name + "”");
    name.symbol = "eye.fill";
    name.tint = Tone::Star;
    // The Import handler copies the layout, because the parameter only refers to the preview
    // describe() was reading and need not live until the button is pressed. Close passes an empty
    // value, which ends the preview.
    return row({name,
                note("from " + (source ? source->name : QString()) + " · read only · " +
                     (missing ? number(missing) + " not in this session" : "all tracks found")),
                Space{},
                Action{.title = "Close", .run = [&editor] { editor.document.preview({}); }},
                Action{.title = "Import",
                       .run = [&editor, layout] { editor.start(editor.requestImport(layout)); },
                       .look = Action::Main}},
               Theme::gap);
}

// Takes the view as a plain widget and only places it. The view follows the document by itself, so
// nothing about the faders is handed over here.
Group describe(ConsoleEditor &editor, QWidget *view)
{
    const auto &preview = editor.document.console().preview;
    Group bar = preview ? previewBar(editor, *preview) : editBar(editor.document);
    bar.margins = {Theme::margin, 10, Theme::margin, 10};
    Group faders{.parts = {view},
                 .spacing = Theme::gap,
                 .margins = {Theme::margin, Theme::margin, Theme::margin, Theme::margin},
                 .scrolls = true};
    // The hints are left out for a preview, where the view ignores these clicks and drags.
    if (!preview)
        faders.parts << Line{.text = "Click a fader · ⇧-click a range · ⌘-click to add · "
                                     "drag to move · right-click to clear (or unlock).",
                             .tone = Tone::Secondary,
                             .size = Theme::Text::Secondary};
    faders.parts << Space{};
    return column({Part(bar, preview ? "preview" : "edit"), Rule{}, Part(faders, "faders")});
}

} // namespace

ConsolePane::ConsolePane(ConsoleEditor &editor) : m_view(editor)
{
    // Capturing this reference by reference binds the lambda to the model inside the editor, not
    // to the local name, so it stays valid after the constructor returns.
    const S6EditorModel &document = editor.document;
    follow(
        this, [&document] { return Shown{document.document(), document.console()}; },
        [this, &editor](const Shown &) { set(describe(editor, &m_view)); });
}
