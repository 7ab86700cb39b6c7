#pragma once

#include "Mac/Dialogs.h"
#include "Mac/LoginItem.h"
#include "Mac/Notifications.h"

#include <QList>

// Answers that are laid out beforehand, in order; what was asked is kept. A question without an
// answer is cancelled.
class StudioDialogs : public Dialogs {
public:
    QCoro::Task<Answer> askFully(Scope &, Question question) override;
    QCoro::Task<QStringList> open(Scope &, OpenPanel panel) override;
    QCoro::Task<std::optional<QString>> save(Scope &, SavePanel panel) override;
    bool modalUp() const override { return modal; }

    QList<Answer> answers;
    bool hesitates = false; // questions stay up until `decide`
    void decide()
    {
        hesitates = false;
        m_decided.notify();
    }
    std::function<void()> meanwhile; // happens while the next question is up
    QList<QStringList> openAnswers;
    QList<std::optional<QString>> saveAnswers;
    QList<Question> asked;
    QList<OpenPanel> opened;
    QList<SavePanel> saved;
    bool modal = false;

private:
    Event<> m_decided;
};

class StudioNotifications : public Notifications {
public:
    struct Note {
        QString title, body, category;
        bool operator==(const Note &) const = default;
    };
    QCoro::Task<Permission> permission() override { co_return granted; }
    QCoro::Task<Permission> request() override;
    bool post(const QString &title, const QString &body, const QString &category = {}) override;

    Permission granted = Permission::Granted;
    Permission answer = Permission::Granted; // what the person says when asked
    QList<Note> posted;
    std::function<void()> changed;
};

class StudioLoginItem : public LoginItem {
public:
    bool enabled() const override { return on; }
    void set(bool enabled) override;

    bool on = false;
    QString refusal; // a text: the system refuses with it
    std::function<void(bool)> changed;
};
