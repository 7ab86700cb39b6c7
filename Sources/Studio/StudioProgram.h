#pragma once

#include "Mac/Clock.h"
#include "Studio/StudioAccessibility.h"

#include <QCoroTask>

class Studio;

// A program installed on the studio Mac. It starts when the workspace opens it, takes its time,
// and reads and writes its files as the real one does. Main thread, but `state`, `pid`, `alert`
// and `hangs` answer on any.
class StudioProgram {
public:
    enum class State { Stopped, Starting, Running, Quitting };

    // A question that it shows and waits for.
    struct Alert {
        QString text;
        QStringList buttons; // the last is the default
        bool operator==(const Alert &) const = default;
    };

    virtual ~StudioProgram() = default;

    // Puts its bundle into /Applications, in place of one that is there, or takes it away.
    void install(const QString &version);
    void uninstall();

    State state() const { return m_state; }
    bool isRunning() const { return state() == State::Running; }
    qint64 pid() const { return m_pid; } // 0 while there is no process

    // As from the Dock, its own menu and the system's "Force Quit".
    void start(const QString &document = {});
    bool quit(); // false: it refuses
    void forceQuit() { end(); }

    std::optional<Alert> alert() const;
    void answer(const QString &button);
    void interrupt(Alert alert) { ask(std::move(alert)); } // with one that nobody expects

    // On request.
    bool refusesToQuit = false;
    std::atomic<bool> hangs = false;   // stays up and answers nothing
    Clock::Duration startingTime;      // until it can be used
    Clock::Duration writesAfterEnd{0}; // its process has gone while its files still grow

    // What it shows to Accessibility while it has a process.
    std::shared_ptr<AccessibleApp> screen;

    // Something that one can see of it is different now. Main thread.
    Event<> changed;

protected:
    StudioProgram(Studio &studio, QString bundleId, QString name, Clock::Duration startingTime);

    // One that runs from the studio's first moment.
    void startAtOnce();

    virtual void readFiles() = 0;
    virtual void openDocument(const QString &document) = 0;
    // Asks what must be asked first; false: it stays.
    virtual QCoro::Task<bool> mayQuit() = 0;
    virtual QCoro::Task<> writeFiles() = 0;
    virtual void ended() {}

    QCoro::Task<QString> ask(Alert alert); // the button pressed
    // In place, as a program that knows of no others: who reads meanwhile sees a part of the file.
    QCoro::Task<> writeInSteps(QString path, QByteArray bytes, Clock::Duration pause);
    void tellChanged(); // from any thread

    Studio &m_studio;
    Scope m_scope; // each heir ends it first of all in its destructor

private:
    QString bundle() const { return "/Applications/" + m_name + ".app"; }
    void setState(State state);
    QCoro::Task<> run(QString document);
    void appear();
    QCoro::Task<> runToEnd();
    void end();

    const QString m_bundleId, m_name;
    std::atomic<State> m_state = State::Stopped;
    std::atomic<qint64> m_pid = 0;
    bool m_quitWanted = false;
    QStringList m_documents; // to open once it has started
    mutable QMutex m_alertLock;
    std::optional<Alert> m_alert;
    Event<QString> m_answered;
    QObject m_mainThread;
};
