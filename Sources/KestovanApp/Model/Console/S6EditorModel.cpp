/*
 * Holds the edited session and the state around it: the surface with its undo and redo steps, the
 * console's selection and settings, and the notes for the user. A session comes in through `read`,
 * then `open`, `show` or `saved` makes it the document. From there, edits replace the surface
 * through `change`, while `undo` and `redo` move it between the two lists through `step`. The
 * session itself is shared and constant in use here; its `original` is what the surface is
 * measured against and reverted to.
 */
#include "KestovanApp/Model/Console/S6EditorModel.h"

#include "KestovanApp/Model/Console/S6History.h"
#include "KestovanKit/Base/Large.h"
#include "KestovanKit/Base/TextRules.h"
#include "KestovanKit/Surfaces/S6Blank.h"

using namespace S6Editor;

namespace {

// The settings are stored under these keys, so a changed key would lose what users have set.
const QString bankAroundKey = "s6BankAround", showLockedKey = "s6ShowLocked",
              fadersKey = "s6Faders";

// Takes the wide type so that a stored number too large for an `int` is limited before it is
// narrowed.
int possibleCount(qint64 faders)
{
    return int(std::clamp<qint64>(faders, 0, S6::maxLayoutStrips));
}

int openingLayout(const S6Session &session)
{
    // Gives an index, not a number. With numbers 0, 4, 1 and layout 4 open in the session it is 1;
    // with none open, layout 1 is looked for and gives 2. With only 0 and 4 it falls back to the
    // second, index 1. An empty list gives 0, for which `layout()` returns nothing.
    const auto &layouts = session.original.layouts;
    const auto numbered = [&](std::optional<int> number) {
        const auto found = std::find_if(layouts.begin(), layouts.end(),
                                        [&](const auto &layout) { return layout.pos == number; });
        return found == layouts.end() ? std::nullopt : std::optional(int(found - layouts.begin()));
    };
    if (const auto open = session.openLayout ? numbered(session.openLayout) : std::nullopt)
        return *open;
    return numbered(1).value_or(layouts.size() > 1 ? 1 : 0);
}

SessionPointer learned(Mac &mac, S6Session session)
{
    // Learns only from sessions that have S6 data of their own and filled lookup tables. It has to
    // come before the session is moved away.
    if (!session.isNew && !session.hasBlankLookupTables()) S6Blank::learn(mac, session);
    return makeLarge<S6Session>(std::move(session));
}

std::optional<QString> welcome(const S6Session &session)
{
    if (!session.isNew || session.hasBlankLookupTables()) return {};
    return session.name() +
           " hasn't been on the S6 yet. Add layouts, locked faders or knob maps, then Save to "
           "Session gives it S6 data - set up like " +
           session.templateFrom.value_or("your console") + ".";
}

} // namespace

S6EditorModel::S6EditorModel(Mac &mac) : m_mac(mac)
{
    Console console;
    console.bankAround = mac.defaults.get<bool>(bankAroundKey).value_or(false);
    console.showLocked = mac.defaults.get<bool>(showLockedKey).value_or(true);
    // Without a stored count the one that `Console` starts with stays.
    if (const auto faders = mac.defaults.get<qint64>(fadersKey))
        console.faderCount = possibleCount(*faders);
    m_console = console;
}

SessionPointer S6EditorModel::read(Mac &mac, const QString &path)
{
    return learned(mac, S6Session::open(mac, path));
}

SessionPointer S6EditorModel::read(Mac &mac, const S6Session &before, const QByteArray &file)
{
    return learned(mac, before.afterwards(mac, file));
}

bool S6EditorModel::isOpen(const QString &path) const
{
    // A session is known by two paths, and either one counts as open.
    return session() && (path == session()->path || path == session()->file);
}

void S6EditorModel::open(SessionPointer session)
{
    // The copy and the question both come before `show`, which replaces the document: afterwards
    // the session would always count as open and the changes would be gone.
    const Document before = document();
    const bool again = isOpen(session->file);
    show(session);
    if (!again || !before.changed()) return;
    // The unsaved edits are joined with what the file holds now. The file's state is shown, and
    // the joined surface waits as the only undo step.
    const S6::Surface both = S6History::together(*before.session, before.surface, *session);
    if (both == session->original) return; // all of it is in the file already
    edit(m_document, [&](Document &now) { now.undo << Step{both}; });
    const bool othersEdited = session->original != before.session->original;
    // Comes after `show`, which sets the notes anew.
    say(session->name() + " was read afresh. Undo brings your changes back." +
        (othersEdited ? " Where others changed the same, yours then stand, and Redo brings theirs."
                      : ""));
}

void S6EditorModel::cannotOpen(const QString &path, const QString &why)
{
    // Whatever was open goes, with its unsaved changes and undo steps.
    edit(m_document, [](Document &now) { now = {}; });
    pickTracks({});
    m_notes = Notes{{}, "Couldn't read " + lastComponent(path) + ": " + why};
}

void S6EditorModel::show(SessionPointer session)
{
    // Surface and original start out equal, and both step lists are empty.
    edit(m_document, [&](Document &now) { now = {session, session->original, {}, {}}; });
    edit(m_console, [&](Console &now) {
        now.layoutIndex = openingLayout(*session);
        now.selection = {0};
        now.anchor = 0;
    });
    pickTracks({});
    m_notes = Notes{welcome(*session), {}};
}

void S6EditorModel::saved(SessionPointer session, const S6::Surface &written)
{
    const S6::Surface edited = S6History::afterSaving(document().surface, written);
    // True when nothing was edited while the file was being written. Then the surface becomes
    // exactly what was read back; otherwise the newer edits stay and still count as unsaved.
    const bool isWhole = edited == written;
    const auto place = S6History::placeAfter(edited, console().layoutIndex, session->original);
    if (isWhole && place) edit(m_console, [&](Console &now) { now.layoutIndex = *place; });
    edit(m_document, [&](Document &now) {
        now.surface = isWhole ? session->original : edited;
        // Earlier steps go through the same adjustment as the surface, so that Undo still works
        // across the save. The redo steps are dropped.
        for (Step &earlier : now.undo)
            earlier.surface = S6History::afterSaving(earlier.surface, written);
        now.redo.clear();
        now.session = session;
    });
    m_notes = Notes{};
}

void S6EditorModel::change(S6::Surface surface, std::optional<QString> message)
{
    const S6::Surface before = document().surface;
    // An edit without effect leaves no undo step, keeps the redo steps and doesn't touch the
    // notes.
    if (surface == before) return;
    // `last` is needed before the surface is moved away. If the selected layout is gone, the index
    // is held within the list: with the last of three deleted, index 2 becomes 1.
    const int index = console().layoutIndex, last = int(surface.layouts.size()) - 1;
    const int place =
        S6History::placeAfter(before, index, surface).value_or(std::min(index, std::max(0, last)));
    edit(m_document, [&](Document &now) {
        now.undo << Step{before, index};
        // Past the limit the oldest step goes: the 101st change can be undone, the first no
        // longer.
        if (now.undo.size() > steps) now.undo.removeFirst();
        now.redo.clear();
        now.surface = std::move(surface);
    });
    edit(m_console, [&](Console &now) { now.layoutIndex = place; });
    m_notes = Notes{std::move(message), {}};
}

// The layout that is edited stays, unless the one of that time goes or comes back with the step.
void S6EditorModel::step(QList<Step> Document::*from, QList<Step> Document::*to)
{
    // The list must not be empty; `undo` and `redo` check that. Both records are copies, since the
    // edit below removes one and overwrites the other.
    const Step then = (document().*from).last(), now{document().surface, console().layoutIndex};
    edit(m_document, [&](Document &document) {
        (document.*from).removeLast();
        document.*to << now;
        document.surface = then.surface;
    });
    // Two questions: does the layout selected at that time exist now, and does the one selected
    // now exist then? If both do, the current one stays selected. Undoing the deletion of the
    // selected layout fails the first, and undoing a new layout fails the second; in both cases
    // the selection of that time returns.
    const bool wasThere =
        S6History::placeAfter(then.surface, then.layoutIndex, now.surface).has_value();
    const auto place = S6History::placeAfter(now.surface, now.layoutIndex, then.surface);
    edit(m_console, [&](Console &console) {
        console.layoutIndex = wasThere && place ? *place : then.layoutIndex;
        console.preview.reset();
    });
}

void S6EditorModel::undo()
{
    if (document().undo.isEmpty()) return;
    step(&Document::undo, &Document::redo);
    say("Undone.");
}

void S6EditorModel::redo()
{
    if (document().redo.isEmpty()) return;
    step(&Document::redo, &Document::undo);
    say("Redone.");
}

void S6EditorModel::revertInMemory()
{
    if (!session()) return;
    preview({});
    // An ordinary change, so it can be undone and does nothing when the surface already equals the
    // original.
    change(session()->original, "Back to the session as it was (Undo brings your changes back).");
}

void S6EditorModel::say(std::optional<QString> message)
{
    edit(m_notes, [&](Notes &now) {
        if (message) now.problem.reset(); // what went well hides behind no earlier failure
        now.message = std::move(message);
    });
}

void S6EditorModel::tellProblem(std::optional<QString> problem)
{
    // Leaves the message in place, unlike `say`, which removes an earlier problem.
    edit(m_notes, [&](Notes &now) { now.problem = std::move(problem); });
}

void S6EditorModel::setMode(Mode mode)
{
    // Choosing the same mode again keeps an open preview.
    if (mode == console().mode) return;
    edit(m_console, [&](Console &now) {
        now.mode = mode;
        now.preview.reset();
    });
}

void S6EditorModel::setInsert(bool on)
{
    edit(m_console, [&](Console &now) { now.insert = on; });
}

void S6EditorModel::setBankAround(bool on)
{
    edit(m_console, [&](Console &now) { now.bankAround = on; });
    m_mac.defaults.set(bankAroundKey, on);
}

void S6EditorModel::setShowLocked(bool on)
{
    edit(m_console, [&](Console &now) { now.showLocked = on; });
    m_mac.defaults.set(showLockedKey, on);
}

void S6EditorModel::setFaderCount(int count)
{
    // Limited first, so that the stored count is the one in use.
    count = possibleCount(count);
    edit(m_console, [&](Console &now) {
        now.faderCount = count;
        // Faders count from 0, so a count of 8 ends at fader 7: a selection of 6, 7, 8 becomes 6,
        // 7, and an anchor at 8 moves to 6. The selection is refilled before `first()` is called
        // on it.
        now.selection.removeIf([&](int fader) { return fader >= count; });
        if (now.selection.isEmpty()) now.selection = {0};
        if (now.anchor >= count) now.anchor = now.selection.first();
    });
    m_mac.defaults.set(fadersKey, count);
}

void S6EditorModel::preview(std::optional<PortableLayout> layout)
{
    // An empty value closes the preview.
    edit(m_console, [&](Console &now) { now.preview = std::move(layout); });
}

std::optional<S6::Layout> S6EditorModel::layout() const
{
    const auto &layouts = document().surface.layouts;
    const int index = console().layoutIndex;
    // The index may lie outside the list, as when no session is open, so callers must expect
    // nothing. The result is a copy; changing it doesn't change the document.
    return index >= 0 && index < layouts.size() ? std::optional(layouts[index]) : std::nullopt;
}

S6::Strips S6EditorModel::current() const
{
    if (console().mode == Mode::Locks) return document().surface.locks;
    const auto shown = layout();
    // No layout gives empty strips, so the fader methods need no case of their own for it.
    return shown ? shown->strips : S6::Strips();
}

QString S6EditorModel::sessionName() const
{
    return session() ? session()->name() : QString();
}

QString S6EditorModel::nameOf(const S6::Assignment &assignment) const
{
    return session() ? session()->nameOf(assignment) : QStringLiteral("?");
}
