#pragma once

#include <QCoroTask>

// Work that follows once more when it is asked for while it runs.
class OnceMore {
public:
    explicit OnceMore(std::function<QCoro::Task<>()> work) : m_work(std::move(work)) {}

    bool isRunning() const { return !m_running.expired(); }
    bool isWanted() const { return m_wanted; }
    QCoro::Task<> run()
    {
        m_wanted = true;
        if (isRunning()) co_return;
        const auto running = std::make_shared<char>(); // the owner may go first
        m_running = running;
        while (std::exchange(m_wanted, false))
            co_await m_work();
    }

private:
    const std::function<QCoro::Task<>()> m_work;
    bool m_wanted = false;
    std::weak_ptr<void> m_running;
};
