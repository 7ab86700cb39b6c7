#pragma once

#include "KestovanKit/Base/Start.h"
#include "Mac/Mac.h"

#include <QProperty>

// What became of an operation: a finished sentence; the caller decides where it is shown.
struct Outcome {
    bool done = true;
    QString text;
};

struct Alert {
    QString title, message;
    bool undo = false; // offers to undo the last load
    bool operator==(const Alert &) const = default;
};

// All that the program tells and asks the person.
class Messages {
public:
    explicit Messages(Mac &mac);

    struct Said {
        QDateTime date;
        QString text;
        bool operator==(const Said &) const = default;
    };
    using Line = std::shared_ptr<const std::function<QString()>>;
    Line status() const { return m_status; }
    QString sessionStatus() const;
    QList<Said> recentMessages() const { return m_recent; } // newest first, at most 50
    std::optional<QString> pendingQuestion() const;         // the one that is up
    bool asks(const QString &title) const;                  // or will, when its turn comes
    std::optional<Alert> alert() const; // the first of those that wait for the main window
    void dismissAlert();
    void withdrawUndo(); // of a load that isn't the last one any more

    void say(const QString &status);
    // How things are: made anew whenever it is read; empty once that has ended.
    void keepSaying(Line status);
    void keepSaying(std::function<QString()> status);
    // An alert in the main window when it can't be posted.
    void notify(const QString &title, const QString &body, const QString &category = {});
    void showError(const QString &title, const QString &message);
    void show(const Alert &alert);
    // At the start. `what`: "EuControl's settings"; else they can be put back by an undo.
    void showCutShort(const QString &what, bool isPutBack);

    // Once nothing else is asked. Throws Cancelled when the scope ends.
    QCoro::Task<Answer> ask(Scope &scope, Question question);
    // Until nothing is asked, other than aside, and no sheet or panel is up.
    QCoro::Task<> quiet(Scope &scope);
    bool isQuiet() const;
    // While somebody holds this, a load goes on that people wait for.
    std::shared_ptr<void> loading();
    // For questions that can wait: until there is quiet and no such load.
    QCoro::Task<> idle(Scope &scope);

    // Runs what a person, a timer or an event began; a failure nobody caught is told under the
    // title.
    template <class T>
    void start(Scope &scope, QCoro::Task<T> task, const QString &title)
    {
        ::start(scope, std::move(task),
                [this, alive = m_scope.alive(), title](const QString &text) {
                    if (!alive.expired()) showError(title, text);
                });
    }

    // An alert came while there may be no window to show it.
    Event<> needsMainWindow;

private:
    Mac &m_mac;
    QProperty<Line> m_status;
    QProperty<QList<Said>> m_recent;
    struct Asked {
        QString title;
        bool aside = false;
        bool operator==(const Asked &) const = default;
    };
    QProperty<QMap<int, Asked>> m_asked; // in order
    int m_nextAsked = 0;
    QProperty<QList<Alert>> m_alerts;
    std::weak_ptr<void> m_loading;
    Scope m_scope;
};
