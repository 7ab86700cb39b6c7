#pragma once

#include "KestovanApp/Model/Automation/ScriptReplies.h"
#include "KestovanApp/Model/Base/Gate.h"
#include "KestovanApp/Model/Following/RoomDefault.h"

// Commands that other programs send as URLs.
class Automation {
public:
    Automation(Common &common, SignedIn &signedIn, Library &library, Drives &drives,
               ProToolsPrefs &prefs, LiveSettings &live, FinderWindows &finder, Rigs &rigs,
               Capture &capture, Loading &loading, CurrentProfile &current, RoomDefault &room);

    // Those that came while the program started are run, too.
    void startScriptCommands();
    void writeScriptInfo();
    // Those that change something run one after the other, each once Pro Tools can take it; the
    // others at once. One that the person cancels, or that waits already, gets no reply.
    QCoro::Task<> runScriptCommand(QUrl url);

private:
    using Result = QCoro::Task<ScriptResult>;
    Result perform(ScriptCommand command);

    static bool isProfilePath(const std::optional<QString> &text);   // a full one
    QCoro::Task<std::optional<QString>> whyUnreadable(QString file); // nothing: it can be read
    Result handOver(QString file);
    QCoro::Task<bool> setOptionsNow(StoredProfile profile);

    std::optional<StoredProfile> scriptPicked(const ScriptCommand &command) const; // by its path
    std::optional<StoredProfile> wanted(const ScriptCommand &command) const;
    Result scriptLoad(ScriptCommand command);
    QCoro::Task<Outcome> loadLive(ScriptCommand command, Profile profile); // its text is a note
    QCoro::Task<Outcome> loadFinder(Profile profile);                      // the same
    void arrangeFinder(const Profile &profile);
    QCoro::Task<std::optional<FinderLayout>> openWindows(); // throws Failure
    Result scriptSave(ScriptCommand command);
    QCoro::Task<bool> askScriptSave(QString name, QStringList changed, qsizetype windows);
    Result scriptCreate(QString name);
    ScriptResult scriptFinder(const ScriptCommand &command);

    Result scriptPlugins(ScriptCommand command);
    ScriptResult scriptProfiles() const;
    ScriptResult scriptHelp(const ScriptCommand &command);
    ScriptResult scriptStatus() const;
    Result scriptUndo();
    QCoro::Task<> undo(std::shared_ptr<std::optional<Outcome>> outcome);
    Result scriptRoom();
    // Of the current profile, when it may be. Nothing: go on with the reset.
    QCoro::Task<std::optional<ScriptResult>> saveBeforeReset();
    std::optional<StoredProfile> currentProfile() const;
    QStringList scriptProfileNames() const;
    QJsonValue scriptSessionProfile() const;

    Common &m_common;
    SignedIn &m_signedIn;
    Library &m_library;
    Drives &m_drives;
    ProToolsPrefs &m_prefs;
    LiveSettings &m_live;
    FinderWindows &m_finder;
    Rigs &m_rigs;
    Capture &m_capture;
    Loading &m_loading;
    CurrentProfile &m_current;
    RoomDefault &m_room;

    const ScriptReplies m_replies;
    Gate m_changes{m_common.mac.clock};
    Subscription m_urls;
    Scope m_scope;
};
