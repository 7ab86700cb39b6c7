#pragma once

#include "KestovanApp/Model/Base/AppSettings.h"
#include "KestovanApp/Model/Base/Gate.h"
#include "KestovanApp/Model/Base/Messages.h"
#include "KestovanKit/Base/Reachability.h"
#include "KestovanKit/ProTools/PTSL.h"
#include "KestovanKit/ProTools/ProToolsMenus.h"

struct OpenSession {
    int number = 0; // a new one each time that one opens
    QString file;
    bool opened = false; // it has finished opening
    bool operator==(const OpenSession &) const = default;
    QString name() const;
};
// One run of Pro Tools, from its start to its end.
struct Run {
    int number = 0;
    bool running = false, starting = false;
    std::optional<OpenSession> session;
    bool operator==(const Run &) const = default;
};
// AlreadyWaiting: what is to be done once was asked for before and still waits.
enum class Turn { Go, Cancelled, AlreadyWaiting };

// Is Pro Tools there, what is open, does it play; starts and quits it.
class ProToolsRun {
public:
    ProToolsRun(Mac &mac, Reachability &reachability, ProToolsMenus &menus, PTSL &ptsl,
                AppSettings &settings, Messages &messages);

    Run now() const { return m_now; }
    // Whether run and session are the same as then.
    bool still(const Run &then) const;
    bool accessibilityOK() const { return m_accessibility; }
    bool checkAccessibility(); // the system doesn't tell when it is given
    // With the system's own request, and its settings page.
    void requestAccessibility();
    QStringList transportWaits() const { return m_listed; }
    bool transportUnknown() const { return m_transportUnknown; }

    void startWatching();
    void observeSessions(bool on);

    // Go at once when Pro Tools is closed, stopped, or can't tell; else in the order of asking.
    // What has `once` is done once, however often it is asked for with that label.
    QCoro::Task<Turn> whenTransportStopped(Scope &scope, QString label, QString once = {});
    // Started so far that its menus answer, and stopped.
    QCoro::Task<Turn> whenProToolsReady(Scope &scope, QString label);
    void cancelTransportWaits();
    // While something is asked nobody looks at Pro Tools' windows: makes up for that.
    QCoro::Task<> catchUp(Scope &scope);

    void launch(std::optional<QString> session = {});
    // Asks it to quit. False: still there after 180 s.
    QCoro::Task<bool> quit(Scope &scope);
    // Closed, and its preferences file has settled. False: it runs again.
    QCoro::Task<bool> prefsWritten(Scope &scope);
    // The profile names that the session's markers carry, the file's first. Nothing: unreadable.
    QCoro::Task<std::optional<QStringList>> markers(Scope &scope, OpenSession session);
    // Why this session file can't be written now; "": the person declined; nothing: it can. Throws
    // NoAnswer when its server doesn't tell.
    QCoro::Task<std::optional<QString>> blockedByProTools(Scope &scope, QString file);

    Event<> launched, ended;                        // to RunFollower; `now` is already reset
    Event<OpenSession> sessionOpened, sessionSaved; // to SessionFollower
    Event<> sessionClosed;

private:
    struct Waiting {
        QString label, once;
        bool listed = false, cancelled = false;
    };
    using Windows = std::vector<Subscription>;

    void observeWindows();
    QCoro::Task<> attachAfterLaunch();
    QCoro::Task<> lookRegularly();
    void began(bool starting);
    void end();
    void windowsChanged();
    QCoro::Task<> lookAtWindows(Scope &scope);
    void sessionIs(const std::optional<QString> &file, const std::optional<QDateTime> &changed);
    void sessionGone();
    QCoro::Task<> opening(OpenSession session);
    QCoro::Task<bool> isReady();
    QCoro::Task<std::optional<QDateTime>> modified(Scope &scope, QString file);
    QCoro::Task<> launching(QString session);
    QCoro::Task<QStringList> markersInProTools(Scope &scope);
    QCoro::Task<bool> stopped(Scope &scope, Waiting &waiting);
    void list();
    enum class Holding { No, Yes, Unseen /* no access to its windows */, Unanswered };
    QCoro::Task<QString> resolved(Scope &scope, QString path);
    QCoro::Task<Holding> openInProTools(Scope &scope, QString file);

    Mac &m_mac;
    Reachability &m_reachability;
    ProToolsMenus &m_menus;
    PTSL &m_ptsl;
    AppSettings &m_settings;
    Messages &m_messages;

    QProperty<Run> m_now;
    QProperty<bool> m_accessibility, m_transportUnknown;
    QProperty<QStringList> m_listed;
    std::list<Waiting *> m_waits;
    Gate m_turns{m_mac.clock};

    bool m_observes = false, m_looking = false, m_missed = false;
    int m_sessions = 0; // opened so far
    std::optional<Clock::Duration> m_quietUntil;
    std::optional<QDateTime> m_sessionModified;
    qint64 m_observed = 0; // the process
    Windows m_windows;
    Subscription m_launch, m_end, m_debounce, m_lookAgain;
    std::unique_ptr<Scope> m_opening; // of the session that is opening now
    Scope m_scope;
};
