#pragma once

#include "Mac/Scope.h"

#include <QCoroTask>
#include <QStringList>
#include <optional>

struct CheckBox {
    QString title;
    bool ticked = false; // at first
};

struct Question {
    QString title;
    QString message;
    QStringList buttons;
    int cancel = -1; // what Escape and closing mean; -1: the last button
    QList<CheckBox> checkBoxes = {};
    std::optional<QString> field = {}; // a line of text to edit
    bool aside = false;                // nothing waits for the answer; others go first
    bool isRisky = false;              // Return cancels; else it presses the first button
};

struct Answer {
    int button = 0;
    QList<bool> checked = {};
    QString text = {};
};

struct OpenPanel {
    QString message;
    QString prompt;
    QString folder;
    bool files = true;
    bool folders = false;
    bool several = false;
    bool mayCreate = false;
    QStringList extensions = {}; // empty: any
};

struct SavePanel {
    QString message;
    QString name;
    QString folder;
    QString extension;
};

// Every question to the person. Main thread; nothing blocks. A question goes away with the scope
// that asked it, which then throws Cancelled.
class Dialogs {
public:
    virtual ~Dialogs() = default;
    virtual QCoro::Task<Answer> askFully(Scope &scope, Question question) = 0;
    virtual QCoro::Task<QStringList> open(Scope &scope, OpenPanel panel) = 0; // empty: cancelled
    virtual QCoro::Task<std::optional<QString>> save(Scope &scope, SavePanel panel) = 0;
    virtual bool modalUp() const = 0; // other than what was asked aside

    // const int answer = co_await dialogs.ask(m_scope, {title, text, {"OK", "Cancel"}});
    QCoro::Task<int> ask(Scope &scope, Question question)
    {
        const Answer answer = co_await askFully(scope, std::move(question));
        co_return answer.button;
    }
};
