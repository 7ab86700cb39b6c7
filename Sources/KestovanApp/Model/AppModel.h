#pragma once

#include "KestovanApp/Model/Automation/Automation.h"
#include "KestovanApp/Model/Console/ConsoleEditor.h"
#include "KestovanApp/Model/Diagnostics.h"
#include "KestovanApp/Model/Following/RunFollower.h"
#include "KestovanApp/Model/Loading/Draft.h"
#include "KestovanApp/Model/Plugins/OtherRig.h"
#include "KestovanApp/Model/Sessions/TemplateHelperState.h"
#include "KestovanApp/Model/Updates.h"

// Makes the owners of the program's state, connects their events and starts the program. Each
// knows only those above it.
class AppModel : public Common {
public:
    AppModel(Mac &mac, Maps maps);

    // Once, before the windows: what is there is read, and everybody follows what happens.
    void start();
    // Asks about changes that aren't saved, then ends the program.
    QCoro::Task<> quit();
    void undo(); // the last load
    bool canUndo() const { return loading.canUndo(); }
    QCoro::Task<> arrangeFinder(Profile profile);
    QCoro::Task<> signOut();
    QCoro::Task<> showOtherRig(OtherRig other);
    void keepBackups(int count); // below 1: all
    void setLaunchAtLogin(bool on);
    // For the menus and windows that show what can change on disk meanwhile.
    void refreshFromDisk();

    // What a person began in a window. A failure nobody caught is told under the title.
    template <class T>
    void run(QCoro::Task<T> task, const QString &title)
    {
        messages.start(m_scope, std::move(task), title);
    }

    SignedIn signedIn;
    Library library;
    Drives drives;
    ProToolsPrefs prefs;
    PrefsWindow window;
    LiveSettings live;
    Surfaces surfaces;
    FinderWindows finder;
    Rigs rigs;
    Capture capture;
    Changes changes;
    Loading loading;
    CurrentProfile current;
    Draft draft;
    SessionFollower sessions;
    RoomDefault room;
    RunFollower runFollower;
    Automation automation;
    Updates updates;
    Diagnostics diagnostics;
    TemplateHelperState templateHelper;
    ConsoleEditor console;

private:
    void connect();
    void profilesChanged();
    void profileRenamed(const ProfileRef &from, const ProfileRef &to);
    void profileTrashed(const QString &file);
    QCoro::Task<> startUp();
    // One that fails stops no other.
    QCoro::Task<> attempt(QCoro::Task<> task, QString title);
    void attempt(const std::function<void()> &work, const QString &title);
    QCoro::Task<> tell(QCoro::Task<Outcome> task, QString title);
    QCoro::Task<> askOpenAtLoginOnce();
    QList<Alert> unsaved() const;
    QCoro::Task<bool> allWritten();

    std::vector<Subscription> m_events;
    Scope m_scope, m_quitting;
};
