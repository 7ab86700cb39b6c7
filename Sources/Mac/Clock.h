#pragma once

#include "Mac/Scope.h"

#include <QDateTime>
#include <QTimeZone>
#include <chrono>

class Clock {
public:
    using Duration = std::chrono::milliseconds;

    virtual ~Clock() = default;

    // UTC. Any thread.
    virtual QDateTime now() const = 0;
    virtual QTimeZone zone() const = 0;
    // Never set back, counts on while the Mac sleeps. Any thread.
    virtual Duration steady() const = 0;
    // Main thread, once, never before this call has returned.
    [[nodiscard]] virtual Subscription after(Duration wait, std::function<void()> then) = 0;

    QDateTime local() const { return now().toTimeZone(zone()); }

    // co_await clock.sleep(scope, 300ms); throws Cancelled when the scope ends.
    Scope::Wait sleep(Scope &scope, Duration wait)
    {
        return scope.wait([this, wait](auto resume) { return after(wait, std::move(resume)); });
    }
};
