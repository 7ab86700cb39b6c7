#pragma once

#include "KestovanKit/Base/Reachability.h"
#include "KestovanKit/Base/TextRules.h"

#include <atomic>

// Work on one file, in the background and in turn with all else on its volume. Only the wait for
// its turn has a limit: what has begun takes its time, so that nobody is told of a failure and then
// finds it done.
template <class Work, class T = std::invoke_result_t<Work>>
QCoro::Task<T> inTurn(Reachability &reachability, Scope &scope, QString file, Work work)
{
    struct Job {
        std::atomic_flag taken;
        Handover<T> result;
    };
    const auto job = std::make_shared<Job>();
    auto once = [job, work = std::move(work)]() mutable {
        if (!job->taken.test_and_set()) job->result.take(work);
    };
    const QString folder = parentFolder(file);
    bool hasBegun = false;
    try {
        co_await reachability.on(scope, folder, std::move(once));
    } catch (const NoAnswer &) {
        hasBegun = job->taken.test_and_set();
        if (!hasBegun) throw;
    }
    if (hasBegun) co_await reachability.on(scope, folder, [] {}, {}); // whose turn comes after it
    co_return job->result.give();
}
