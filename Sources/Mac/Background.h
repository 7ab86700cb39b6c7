#pragma once

#include "Mac/Scope.h"

#include <QCoroTask>
#include <exception>
#include <optional>
#include <type_traits>

// What work gave or threw, taken from one thread to another.
template <class T>
class Handover {
public:
    template <class Work>
    void take(Work &work)
    {
        try {
            if constexpr (std::is_void_v<T>)
                work();
            else
                m_value = work();
        } catch (...) {
            m_error = std::current_exception();
        }
    }
    T give()
    {
        if (m_error) std::rethrow_exception(m_error);
        if constexpr (!std::is_void_v<T>) return std::move(*m_value);
    }

private:
    std::optional<std::conditional_t<std::is_void_v<T>, bool, T>> m_value;
    std::exception_ptr m_error;
};

// Blocking work away from the main thread.
class Background {
public:
    enum class Queue {
        Accessibility, // one at a time, in order
        General,       // several at once
    };

    virtual ~Background() = default;

    // Runs `work` on the queue, then `done` on the main thread. Dropping the subscription drops
    // `done`; the work itself always runs to its end, so it must own all that it touches.
    [[nodiscard]] virtual Subscription run(Queue queue, std::function<void()> work,
                                           std::function<void()> done) = 0;

    // The value of `work`, or its exception, on the main thread.
    template <class Work, class T = std::invoke_result_t<Work>>
    QCoro::Task<T> off(Scope &scope, Queue queue, Work work)
    {
        const auto result = std::make_shared<Handover<T>>();
        co_await scope.wait([&](std::function<void()> resume) {
            return run(
                queue, [result, work = std::move(work)]() mutable { result->take(work); },
                std::move(resume));
        });
        co_return result->give();
    }
};
