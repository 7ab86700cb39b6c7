#pragma once

#include "Mac/Clock.h"

#include <QCoroTask>

// Lets one piece of work in; the next has its turn once what `turn` gave has gone.
class OneAtATime {
public:
    QCoro::Task<std::shared_ptr<void>> turn(Clock &clock, Scope &scope)
    {
        while (!m_taken.expired())
            co_await clock.sleep(scope, std::chrono::milliseconds(200));
        const std::shared_ptr<void> taken = std::make_shared<char>();
        m_taken = taken;
        co_return taken;
    }

private:
    std::weak_ptr<void> m_taken;
};
