#pragma once

#include "Mac/Mac.h"

// Runs work on a folder that may lie on a server in the background, and stops waiting for it after
// a while: then it throws a Failure, and the work may still come to its end. It must own all that
// it touches.
template <class Work, class T = std::invoke_result_t<Work>>
QCoro::Task<T> onServer(Mac &mac, Scope &scope, QString folder, Work work)
{
    struct Job {
        std::optional<std::conditional_t<std::is_void_v<T>, bool, T>> value;
        std::exception_ptr error;
        bool ended = false; // on the main thread
        Subscription running, limit;
    };
    const auto job = std::make_shared<Job>();
    co_await scope.wait([&](std::function<void()> resume) {
        job->running = mac.background.run(
            Background::Queue::General,
            [job, work = std::move(work)]() mutable {
                try {
                    if constexpr (std::is_void_v<T>) {
                        work();
                        job->value = true;
                    } else {
                        job->value = work();
                    }
                } catch (...) {
                    job->error = std::current_exception();
                }
            },
            [job, resume] {
                job->ended = true;
                resume();
            });
        job->limit = mac.clock.after(std::chrono::seconds(20), resume);
        return Subscription([job] {
            job->running.reset();
            job->limit.reset();
        });
    });
    if (!job->ended) throw Failure("“" + folder + "” doesn't answer.");
    if (job->error) std::rethrow_exception(job->error);
    if constexpr (!std::is_void_v<T>) co_return std::move(*job->value);
}
