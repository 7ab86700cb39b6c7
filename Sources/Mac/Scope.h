#pragma once

#include "Mac/Failure.h"
#include "Mac/Subscription.h"

#include <coroutine>
#include <list>

// The waits of one owner. When the owner goes, every coroutine that waits here ends with
// `Cancelled`, while the owner is still whole: declare the scope as its last member.
class Scope {
public:
    // Starts something that will call `resume` once on the main thread; dropping the returned
    // subscription must keep it from doing so.
    using Start = std::function<Subscription(std::function<void()> resume)>;

    class Wait {
    public:
        Wait(Scope &scope, Start start) : m_scope(&scope), m_start(std::move(start)) {}
        Wait(const Wait &) = delete;

        bool await_ready() const noexcept { return false; }
        void await_suspend(std::coroutine_handle<> coroutine)
        {
            m_coroutine = coroutine;
            m_scope->m_waits.push_back(this);
            m_running = m_start([this] { end(false); });
        }
        void await_resume() const
        {
            if (m_cancelled) throw Cancelled();
        }

    private:
        friend class Scope;
        void end(bool cancelled)
        {
            m_cancelled = cancelled;
            m_scope->m_waits.remove(this);
            m_running.reset();
            m_coroutine.resume(); // this object may be gone afterwards
        }

        Scope *m_scope;
        Start m_start;
        std::coroutine_handle<> m_coroutine;
        Subscription m_running;
        bool m_cancelled = false;
    };

    Scope() = default;
    Scope(const Scope &) = delete;
    ~Scope() { cancel(); }

    void cancel()
    {
        while (!m_waits.empty())
            m_waits.front()->end(true);
    }
    Wait wait(Start start) { return {*this, std::move(start)}; }
    // Expires when the owner has gone.
    std::weak_ptr<void> alive() const { return m_alive; }

private:
    std::list<Wait *> m_waits;
    std::shared_ptr<void> m_alive = std::make_shared<char>();
};
