#pragma once

#include "Mac/Scope.h"

#include <QCoroTask>
#include <exception>
#include <optional>
#include <type_traits>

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
        struct Outcome {
            std::optional<std::conditional_t<std::is_void_v<T>, bool, T>> value;
            std::exception_ptr error;
        };
        const auto outcome = std::make_shared<Outcome>();
        co_await scope.wait([&](std::function<void()> resume) {
            return run(
                queue,
                [outcome, work = std::move(work)]() mutable {
                    try {
                        if constexpr (std::is_void_v<T>) {
                            work();
                            outcome->value = true;
                        } else {
                            outcome->value = work();
                        }
                    } catch (...) {
                        outcome->error = std::current_exception();
                    }
                },
                std::move(resume));
        });
        if (outcome->error) std::rethrow_exception(outcome->error);
        if constexpr (!std::is_void_v<T>) co_return std::move(*outcome->value);
    }
};
