/*
 * Takes a command from its URL to the reply. Each URL starts its own runScriptCommand(), which
 * parses it, waits for its turn if it changes something, runs it and writes the result. perform()
 * picks the method for each kind, while handOver() takes a whole profile file to be loaded.
 * writeScriptInfo() puts out facts for scripts, such as the URL scheme and the profile folders.
 */
#include "KestovanApp/Model/Automation/Automation.h"

#include "KestovanKit/Base/AppName.h"
#include "KestovanKit/Base/TextRules.h"
#include "KestovanKit/Sessions/SessionFile.h"

#include <QJsonArray>
#include <QUrlQuery>

using Kind = ScriptCommand::Kind;

namespace {

// What changes something in Pro Tools or on the Mac waits for the transport to stop.
std::optional<QString> waitFor(const ScriptCommand &command)
{
    // The text does two jobs: having one sends the command through the transport wait and the
    // gate, and its words say what is waiting. Without a default, the compiler can warn about a
    // kind that is left out.
    switch (command.kind) {
    case Kind::Load:
        return "loading “" + command.name() + "” for SoundFlow";
    case Kind::Save:
        return "saving “" + command.name() + "” for SoundFlow";
    case Kind::Undo:
        return "Undo Last Load for SoundFlow";
    case Kind::Room:
        return "resetting the room for SoundFlow";
    case Kind::Ping:
    case Kind::Plugins:
    case Kind::Profiles:
    case Kind::Help:
    case Kind::Finder:
    case Kind::Status:
        break;
    }
    return {};
}

// All but the name of its reply.
QString askedBy(QUrl url)
{
    // Two URLs that differ only in id=1 and id=2 give the same text, so a repeated request can be
    // recognised while the first still waits.
    QUrlQuery query(url);
    query.removeAllQueryItems("id");
    url.setQuery(query);
    return url.toString();
}

} // namespace

Automation::Automation(Common &common, SignedIn &signedIn, Library &library, Drives &drives,
                       ProToolsPrefs &prefs, LiveSettings &live, FinderWindows &finder, Rigs &rigs,
                       Capture &capture, Loading &loading, CurrentProfile &current,
                       RoomDefault &room)
    : m_common(common), m_signedIn(signedIn), m_library(library), m_drives(drives), m_prefs(prefs),
      m_live(live), m_finder(finder), m_rigs(rigs), m_capture(capture), m_loading(loading),
      m_current(current), m_room(room), m_replies(common.mac)
{
}

void Automation::startScriptCommands()
{
    // Commands can overlap, since each URL starts a task of its own; only those that pass the gate
    // are put in order.
    m_urls = m_common.mac.application.onUrl([this](const QString &url) {
        m_common.messages.start(m_scope, runScriptCommand(QUrl(url)), "SoundFlow");
    });
    writeScriptInfo();
}

QCoro::Task<> Automation::runScriptCommand(QUrl url)
{
    auto command =
        ScriptCommand::parse(url, AppName(m_common.mac).urlScheme(), m_common.mac.system.uuid());
    // A URL that doesn't parse ends here, with neither a reply nor a message.
    if (!command) co_return;
    // The loader hands a profile over by its file's full path; loading asks, and waits by itself.
    const bool isFile = command->kind == Kind::Load && isProfilePath(command->profile);
    const bool handsOver = isFile && !command->only; // who asks for some parts gets those
    // A load of some parts from a file goes through perform(), which finds the profile by path. A
    // path that the command brought itself is kept.
    if (isFile && !handsOver && !command->path) command->path = command->profile;
    const auto wait = waitFor(*command);
    // Any turn but Go ends the command without a reply. The captures by reference hold, because
    // each call is awaited while this coroutine's frame exists.
    const auto stopped = [&]() -> QCoro::Task<bool> {
        if (!wait || handsOver) co_return true;
        co_return co_await m_common.proTools.whenTransportStopped(m_scope, *wait, askedBy(url)) ==
            Turn::Go;
    };
    // It takes its place among the others as it comes, whoever sees Pro Tools stop first.
    const auto place = wait ? m_changes.enter(m_scope) : QCoro::Task<Subscription>();
    if (!co_await stopped()) co_return;
    // Declared out here so that the place in the gate is held until the function ends, reply
    // included. Commands without a wait leave it empty.
    Subscription turn;
    if (wait) turn = co_await place;
    if (!co_await stopped()) co_return; // it may play again by now
    ScriptResult result;
    try {
        result = co_await (handsOver ? handOver(*command->profile) : perform(*command));
    } catch (const Cancelled &) {
        throw; // the program ends
    } catch (const std::exception &error) {
        // The error becomes a failed result instead of leaving the function, so the script still
        // gets its reply below.
        result = {false, QString::fromUtf8(error.what())};
    }
    m_replies.write(*command, result);
    if (!result.ok) m_common.messages.say((handsOver ? "" : "SoundFlow: ") + result.message);
}

QCoro::Task<ScriptResult> Automation::perform(ScriptCommand command)
{
    // The library is read afresh, so a profile that was put on disk a moment ago can be found.
    // Ping and Help don't need it.
    if (command.kind != Kind::Ping && command.kind != Kind::Help) { // whoever asks won't wait long
        m_library.refresh();
        co_await m_library.settled(m_scope);
    }
    switch (command.kind) {
    case Kind::Load:
        co_return co_await scriptLoad(command);
    case Kind::Save:
        co_return co_await scriptSave(command);
    case Kind::Ping:
        co_return {true, AppName(m_common.mac).display() + " is running"};
    case Kind::Plugins:
        co_return co_await scriptPlugins(command);
    case Kind::Profiles:
        co_return scriptProfiles();
    case Kind::Help:
        co_return scriptHelp(command);
    case Kind::Finder:
        co_return scriptFinder(command);
    case Kind::Undo:
        co_return co_await scriptUndo();
    case Kind::Room:
        co_return co_await scriptRoom();
    case Kind::Status:
        co_return scriptStatus();
    }
    // Each case above returns, so this serves only a value outside the enum.
    co_return {};
}

void Automation::writeScriptInfo()
{
    Mac &mac = m_common.mac;
    const auto bundle = mac.application.info("CFBundleIdentifier");
    QStringList folders;
    // Only added folders that can be reached now are listed. One that is away is missing until a
    // later call finds it, and AppModel calls this on each change of the library.
    for (const ProfileLocation &location : m_library.locations())
        if (location.kind == ProfileLocation::Added && location.reachable)
            folders << location.folder;
    // The current profile extension stands before the earlier ones. A negative keepBackups goes
    // out as 0; both mean that all backups are kept.
    m_replies.writeInfo(
        {{"bundleID", bundle ? bundle->as<QString>().value_or(QString()) : QString()},
         {"urlScheme", AppName(mac).urlScheme()},
         {"marker", SessionFile::markerPrefix},
         {"markerTags", QJsonArray::fromStringList(SessionFile::markerTags)},
         {"profileFormat", Profile::currentFormat},
         {"mapVersion", m_common.maps.settings.version},
         {"profileFolders", QJsonArray::fromStringList(folders)},
         {"defaultProfileFolder", m_library.rigFolder()},
         {"profileExtensions", QJsonArray::fromStringList(QStringList{AppName::profileExtension} +
                                                          AppName::previousProfileExtensions)},
         {"backupFolder", m_common.writer.backupFolder()},
         {"rigID", m_common.settings.rigID()},
         {"keepBackups", std::max(0, m_common.settings.backupKeepCount.value())}});
}
