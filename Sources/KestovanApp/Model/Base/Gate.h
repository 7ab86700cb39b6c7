#pragma once

#include "Mac/Clock.h"

#include <QCoroTask>

// Lets one through at a time, in the order in which they came.
class Gate {
public:
    explicit Gate(Clock &clock) : m_clock(clock) {}

    bool isClosed() const { return m_state->closed; }
    // Closed to others for as long as the subscription lives; an empty one when it didn't open for
    // that long. Throws Cancelled when the scope ends.
    QCoro::Task<Subscription> enter(Scope &scope, std::optional<Clock::Duration> patience = {})
    {
        const auto state = m_state;
        const bool waits = state->closed;
        while (state->closed) {
            struct Wait {
                Subscription opened, limit;
                bool over = false;
            };
            const auto wait = std::make_shared<Wait>();
            co_await scope.wait([&](std::function<void()> resume) {
                wait->opened = state->opened.subscribe(resume);
                if (patience)
                    wait->limit = m_clock.after(*patience, [wait = std::weak_ptr(wait), resume] {
                        wait.lock()->over = true;
                        resume();
                    });
                return Subscription([wait] {
                    wait->opened.reset();
                    wait->limit.reset();
                });
            });
            if (wait->over) co_return Subscription();
        }
        state->closed = true;
        Subscription pass([state] {
            state->closed = false;
            state->opened.notify();
        });
        // Whoever left may have been cancelled with its owner: then this wait is, too.
        if (waits) co_await m_clock.sleep(scope, Clock::Duration(0));
        co_return pass;
    }

private:
    struct State {
        bool closed = false;
        Event<> opened;
    };
    Clock &m_clock;
    std::shared_ptr<State> m_state = std::make_shared<State>();
};
