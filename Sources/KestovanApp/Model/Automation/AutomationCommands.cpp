/*
 * Answers the script commands about profiles, help, status and plug-ins, and those that undo a
 * load or reset the room. The simple ones read the present state and return at once; the others
 * wait for another part and turn its outcome into a text. A reset first passes saveBeforeReset(),
 * which returns a result only if the reset must not go on. runScriptCommand() writes what comes
 * back as the reply.
 */
#include "KestovanApp/Model/Automation/Automation.h"

#include "KestovanApp/Model/Base/Questions.h"
#include "KestovanKit/Base/AppName.h"
#include "KestovanKit/Base/TextRules.h"

#include <QJsonArray>

std::optional<StoredProfile> Automation::currentProfile() const
{
    return m_library.storedProfile(m_signedIn.now().current);
}

// Of several profiles with the same key only the first in library order is listed. The room's
// profile is skipped before its key is noted, so another one of that name still appears.
QStringList Automation::scriptProfileNames() const
{
    QStringList names;
    QSet<QString> taken;
    for (const StoredProfile &profile : m_library.profiles()) {
        const QString key = nameKey(profile.profile.name);
        if (m_library.isRoom(profile.file) || taken.contains(key)) continue;
        taken << key;
        names << profile.profile.name;
    }
    std::stable_sort(names.begin(), names.end(), FinderOrder());
    return names;
}

// Null unless there is a key, Pro Tools is running and the library has the profile. The name comes
// from the stored profile, not from the key.
QJsonValue Automation::scriptSessionProfile() const
{
    const auto key = m_signedIn.now().key;
    const auto found =
        key && m_common.proTools.now().running ? m_library.storedProfile(*key) : std::nullopt;
    return found ? QJsonValue(found->profile.name) : QJsonValue();
}

ScriptResult Automation::scriptProfiles() const
{
    const QStringList names = scriptProfileNames();
    return {true,
            counted(names.size(), "profile"),
            {{"profiles", QJsonArray::fromStringList(names)}, {"session", scriptSessionProfile()}}};
}

ScriptResult Automation::scriptHelp(const ScriptCommand &command)
{
    // Any page other than guide opens start. With a section the two are joined: guide and keys
    // give guide#keys.
    const QString page = command.page == u"guide" ? "guide" : "start";
    m_common.showing.open(Window::Help, command.section ? page + u'#' + *command.section : page);
    m_common.mac.application.activate();
    return {true, "Opened " + AppName(m_common.mac).display() + " Help"};
}

ScriptResult Automation::scriptStatus() const
{
    const Standing standing = m_signedIn.now();
    const auto stored = currentProfile();
    // If the library doesn't have the current profile, the remembered name is told instead.
    const auto name = stored ? std::optional(stored->profile.name) : standing.current;
    const auto key = m_library.storedProfile(standing.key);
    const bool running = m_common.proTools.now().running;

    QString message = "No profile loaded";
    if (name)
        message = quoted(*name) +
                  (standing.key && sameIgnoringCase(*standing.key, *name) ? " (unlocked)" : "") +
                  (running ? "" : " - Pro Tools closed");
    // An absent value goes out as null, so the fields are the same in each reply.
    const auto orNull = [](const auto &text) { return text ? QJsonValue(*text) : QJsonValue(); };
    const bool isRoom = standing.current && sameIgnoringCase(*standing.current, "Room Default");
    // Both key and session come from the signed-in key, but session is null while Pro Tools is
    // closed.
    return {true,
            message,
            {{"current", orNull(name)},
             {"roomDefault", isRoom},
             {"key", key ? QJsonValue(key->profile.name) : QJsonValue()},
             {"session", scriptSessionProfile()},
             {"proTools", running},
             {"canUndo", m_loading.canUndo()}}};
}

QCoro::Task<ScriptResult> Automation::scriptUndo()
{
    if (!m_loading.canUndo()) co_return {false, "Nothing to undo"};
    // Shared, because the undo can outlive this coroutine: while the person is being asked, the
    // script already gets its reply and the undo goes on.
    const auto outcome = std::make_shared<std::optional<Outcome>>();
    m_common.messages.start(m_scope, undo(outcome), "Couldn't undo the last load");
    // Looks ten times a second for either an outcome or the question, so the script doesn't have
    // to wait for a person's answer.
    while (!*outcome) {
        if (m_common.messages.asks(Questions::quitToUndo().title))
            co_return {true, AppName(m_common.mac).display() + " is asking about Undo Last Load"};
        co_await m_common.mac.clock.sleep(m_scope, std::chrono::milliseconds(100));
    }
    const Outcome undone = **outcome;
    if (!undone.text.isEmpty()) co_return {undone.done, undone.text};
    if (!undone.done) co_return {false, "Couldn't undo the last load"}; // the person knows why
    // A done outcome doesn't tell how far the undo has come. What loading still holds decides
    // between a restart to come, a partial undo and a complete one.
    if (m_loading.waiting().load)
        co_return {true, "Pro Tools restarts to load the previous preferences"};
    if (m_loading.canUndo())
        co_return {false, "Not everything that the last load replaced is back"};
    co_return {true, "Previous preferences restored"};
}

// The outcome is set on failure as well, or the loop in scriptUndo() would go on waiting.
QCoro::Task<> Automation::undo(std::shared_ptr<std::optional<Outcome>> outcome)
{
    try {
        *outcome = co_await m_loading.undoLastApply();
    } catch (const Failure &failure) {
        *outcome = Outcome{false, failure.text()};
        // The script learns of the failure from the outcome, the person from messages.start(),
        // which needs the exception.
        throw;
    }
}

QCoro::Task<ScriptResult> Automation::scriptRoom()
{
    if (!m_library.roomDefault())
        co_return {false, "This Mac has no Room Default (Settings › Profiles makes one)"};
    if (const auto stopped = co_await saveBeforeReset()) co_return *stopped;
    // Looked up again, since the Room Default may have changed while the question was open. The
    // copy also keeps its name for the replies after the reset.
    const auto room = m_library.roomDefault();
    const Outcome outcome = co_await m_room.signOut();
    if (!outcome.done || !room) co_return {false, outcome.text};
    const QString name = quoted(room->profile.name);
    const Waiting waiting = m_loading.waiting();
    if (waiting.restart) co_return {true, "Pro Tools restarts to reset the room to " + name};
    if (waiting.load) co_return {true, "The room is reset to " + name + " when Pro Tools quits"};
    // An accepted load would wait for Pro Tools, or be done.
    if (m_common.proTools.now().running || !m_prefs.compare()->isLoaded(room->profile))
        co_return {false, name + " is the current profile, but its preferences aren't loaded"};
    co_return {true, "Room reset to " + name};
}

QCoro::Task<std::optional<ScriptResult>> Automation::saveBeforeReset()
{
    const auto current = currentProfile();
    // Without a current profile, or with one that isn't unlocked, there is nothing to offer and
    // the reset goes on.
    if (!current || !m_signedIn.isUnlocked(current->ref())) co_return {};
    const QString name = current->profile.name;
    const auto live = co_await m_live.liveValues(current->profile.live);
    const qsizetype changed = changedKeys(current->profile.live, live).size();
    if (!changed) co_return {};

    const Answer answer = co_await m_common.messages.ask(
        m_scope, {"Save “" + name + "” before resetting the room?",
                  counted(changed, "Options menu or Mac setting") + " changed since it was saved.",
                  {"Save and Reset Room", "Reset Room", "Cancel"}});
    // Buttons count from 0: 1 resets without saving, 2 stops, and 0 falls through to the save.
    if (answer.button == 1) co_return {};
    if (answer.button == 2)
        co_return ScriptResult{false, "Reset Room cancelled - nothing was changed"};
    // Called directly and not as a command of its own: the reset already holds the gate, and a
    // save that entered it would wait for its own caller.
    const ScriptResult saved =
        co_await scriptSave({.kind = ScriptCommand::Kind::Save, .profile = name});
    if (saved.ok) co_return {};
    // A failed save stops the reset, so the changes the person wanted to keep aren't replaced.
    co_return ScriptResult{false, saved.message + " - the room wasn't reset"};
}

QCoro::Task<ScriptResult> Automation::scriptPlugins(ScriptCommand command)
{
    const Outcome read = co_await m_rigs.reloaded();
    // The window opens even if the reading failed; the failure is reported afterwards.
    if (command.open) {
        m_common.showing.open(Window::Plugins);
        m_common.mac.application.activate();
    }
    if (!read.done) co_return {false, read.text};
    // The table is used only after a successful read, as it is dereferenced without a check.
    const auto table = m_rigs.now().table;
    const qsizetype differences = table->comparison.differences().size();
    const QString rigs = counted(table->rigs().size(), "rig");
    if (!differences) co_return {true, "No plug-in differences between " + rigs};
    co_return {true, counted(differences, "plug-in") + " differ between " + rigs};
}
