#pragma once

#include "Mac/Clock.h"

#include <QMutex>
#include <map>

// The real time, or one that stands still until it is moved by hand.
class StudioClock : public Clock {
public:
    enum class Time { Real, ByHand };

    explicit StudioClock(Time time);

    QDateTime now() const override;
    QTimeZone zone() const override;
    Duration steady() const override;
    [[nodiscard]] Subscription after(Duration wait, std::function<void()> then) override;

    bool byHand() const { return m_time == Time::ByHand; }
    // By hand: on to the next thing that waits, which then runs. False when nothing does.
    bool step();
    void advance(Duration by); // everything due on the way runs at its own time
    // Time that goes by while something blocks; what was due meanwhile runs later. Any thread.
    void pass(Duration by);
    // The wall clock alone, as when a person sets it. Also for a real one.
    void setNow(const QDateTime &now);

private:
    struct Waits {
        std::multimap<Duration, std::shared_ptr<std::function<void()>>> byTime;
    };
    const Time m_time;
    mutable QMutex m_lock;
    Duration m_steady{0};
    Duration m_offset{0}; // of the wall clock from the steady one
    QTimeZone m_zone;
    std::shared_ptr<Waits> m_waits = std::make_shared<Waits>();
};
