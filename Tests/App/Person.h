#pragma once

#include "KestovanApp/Model/Base/Gate.h"
#include "Mac/Dialogs.h"

// Somebody before the program, who takes the time that a person takes. A question stays up until
// it is answered, or goes with who asked it.
class Person : public Dialogs {
public:
    struct Reply {
        QString button; // how its title begins; none: cancels
        std::optional<Clock::Duration> after = std::chrono::seconds(2); // none: once back
        QString text = {};                                              // typed into the field
        QList<bool> checked = {};
    };
    explicit Person(Clock &clock) : m_clock(clock) {}

    std::function<Reply(const Question &)> replies = [](const Question &) { return Reply(); };
    std::function<void(const Question &, const QString &button)> answered;
    QStringList asked;
    void comesBack() { m_back.notify(); }

    QCoro::Task<Answer> askFully(Scope &scope, Question question) override
    {
        const Subscription turn = co_await m_turns[question.aside].enter(scope);
        asked << question.title;
        const Reply reply = replies(question);
        co_await scope.wait([&](std::function<void()> resume) {
            if (reply.after) return m_clock.after(*reply.after, std::move(resume));
            return m_back.subscribe([resume = std::move(resume)] { resume(); });
        });
        Answer answer{question.cancel >= 0 ? question.cancel : int(question.buttons.size()) - 1};
        answer.text = reply.text;
        answer.checked = reply.checked;
        for (int i = 0; i < question.buttons.size(); ++i)
            if (!reply.button.isEmpty() && question.buttons[i].startsWith(reply.button))
                answer.button = i;
        if (answered) answered(question, question.buttons.value(answer.button));
        co_return answer;
    }
    QCoro::Task<QStringList> open(Scope &, OpenPanel) override { co_return {}; }
    QCoro::Task<std::optional<QString>> save(Scope &, SavePanel) override { co_return {}; }
    bool modalUp() const override { return false; }

private:
    Clock &m_clock;
    Gate m_turns[2]{Gate(m_clock), Gate(m_clock)}; // what is asked aside lets others go first
    Event<> m_back;
};
