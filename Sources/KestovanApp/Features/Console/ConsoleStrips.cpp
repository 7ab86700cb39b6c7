/*
 * Turns the console's state into one ConsoleFader per fader, and supplies the clear command and
 * the meaning of a click. describeFaders() takes one of two ways: Describer reads locks, layout,
 * selection and drag target from the document, while previewed() has only track names from a
 * layout to import and matches them with the session. Positions count from 0 inside and are shown
 * from 1.
 */
#include "KestovanApp/Features/Console/ConsoleStrips.h"

using S6Editor::StripInfo, S6Editor::Mode;

QColor colourOf(const S6::Track &track, const PTPalette &palette)
{
    // The components are expected between 0 and 1, as fromRgbF() demands. Without a colour the
    // grey is part transparent, with alpha 115 of 255.
    const auto colour = palette.trackList(track.color);
    return colour ? QColor::fromRgbF(float(colour->red), float(colour->green), float(colour->blue))
                  : QColor(128, 128, 128, 115);
}

namespace {

QString told(const Strip &strip)
{
    return "Fader " + QString::number(strip.number) + ": " +
           (strip.name.isEmpty() ? "empty" : strip.name);
}

// What a fader shows while the locks are hidden: the layout below.
StripInfo withoutLock(const StripInfo &info)
{
    // The values go in by position, so this line depends on the field order of StripInfo. What the
    // lock covered becomes the assignment, and with nothing covered any more fader() adds no
    // "Covers" note.
    return {info.covers, true, false, {}};
}

// Holds references into the editor and asks for the landing positions once for all faders, so it
// is meant to live for a single description.
class Describer {
public:
    explicit Describer(const ConsoleEditor &editor)
        : m_editor(editor), m_document(editor.document), m_console(m_document.console()),
          m_landing(m_document.landing())
    {
    }

    ConsoleFader fader(int position) const
    {
        const StripInfo told = m_document.info(position);
        // Locks are hidden only in Layouts mode; in Locks mode they show whatever the switch says.
        const bool hidden = m_console.mode == Mode::Layouts && !m_console.showLocked && told.locked;
        const StripInfo info = hidden ? withoutLock(told) : told;
        Strip strip{.number = position + 1,
                    .locked = info.locked,
                    .dimmed = info.dimmed,
                    .selected = m_console.selection.contains(position),
                    .landing = m_landing.contains(position),
                    .washed = info.locked && m_console.mode == Mode::Locks};
        if (hidden) strip.placeholder.clear();
        if (info.assignment) showAssignment(strip, *info.assignment);
        if (info.covers) strip.note = "Covers " + m_document.nameOf(*info.covers);
        // The leading :: is needed because the local variable told hides the function of that
        // name.
        return {strip, ::told(strip) + (strip.locked ? ", locked" : "")};
    }

private:
    // The name is set before the track is looked up, so an assignment whose track is not in the
    // session keeps its name and only lacks colour and kind.
    void showAssignment(Strip &strip, const S6::Assignment &assignment) const
    {
        strip.name = m_document.nameOf(assignment);
        const S6::Track *track =
            m_document.session() ? m_document.session()->track(assignment.guid) : nullptr;
        if (!track) return;
        strip.colour = colourOf(*track, m_editor.palette);
        if (m_document.trackList().showType) strip.kind = track->kind.label();
    }

    // Members are initialised in this order, and the last two are read through m_document, so it
    // must stay above them.
    const ConsoleEditor &m_editor;
    const S6EditorModel &m_document;
    const S6Editor::Console &m_console;
    const QList<int> m_landing;
};

ConsoleFader previewed(int position, const QString &name, const S6TrackNames &tracks,
                       const PTPalette &palette)
{
    Strip strip{.number = position + 1, .name = name, .preview = true};
    // Only a named strip can be missing from the session; an empty fader gets no note.
    if (const auto track = tracks.find(name))
        strip.colour = colourOf(*track, palette);
    else if (!name.isEmpty())
        strip.note = "Not in this session";
    return {strip, told(strip) + ", from the layout being imported"};
}

} // namespace

QList<ConsoleFader> describeFaders(const ConsoleEditor &editor)
{
    const S6Editor::Console &console = editor.document.console();
    QList<ConsoleFader> faders;
    if (!console.preview) {
        const Describer describer(editor);
        for (int position = 0; position < console.faderCount; ++position)
            faders << describer.fader(position);
        return faders;
    }
    QHash<int, QString> names; // the first strip of a fader counts
    for (const PortableStrip &strip : console.preview->strips)
        if (!names.contains(strip.fader)) names.insert(strip.fader, strip.track);
    const S6TrackNames tracks = editor.import.tracks();
    // Imported strips number faders from 1, hence position + 1. A fader without a strip yields an
    // empty name, and strips past faderCount are not shown.
    for (int position = 0; position < console.faderCount; ++position)
        faders << previewed(position, names.value(position + 1), tracks, editor.palette);
    return faders;
}

// The target is settled here and copied into the handler, so the command acts on the faders it was
// offered for even if the selection changes. Title and enabling go by clearCount(), not by the
// size of the target: five faders with a count of 2 read "Clear 2 Faders".
Action clearAction(ConsoleEditor &editor, std::optional<int> fader)
{
    const QList<int> target = editor.document.target(fader);
    const int count = editor.document.clearCount(target);
    if (!count)
        return {.title = target.size() == 1 ? "Nothing on this fader" : "Nothing on these faders",
                .enabled = false};
    const QString verb = editor.document.console().mode == Mode::Locks ? "Unlock " : "Clear ";
    return {.title = verb + (count == 1 ? "Fader" : QString::number(count) + " Faders"),
            .run = [&editor, target] { editor.document.clear(target); }};
}

S6Editor::Click clickOf(Qt::KeyboardModifiers modifiers)
{
    using S6Editor::Click;
    // Shift is tested first, so Shift together with Control selects a range. Qt reports the
    // Command key as ControlModifier on macOS.
    if (modifiers & Qt::ShiftModifier) return Click::Range;
    return modifiers & Qt::ControlModifier ? Click::Add : Click::Plain;
}
