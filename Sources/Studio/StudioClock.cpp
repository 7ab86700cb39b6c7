/*
 * Tells the time as a steady count plus an offset for the wall clock. The real kind reads the
 * machine's time since boot and waits with Qt timers. By hand, m_steady moves just through step,
 * advance and pass, and callbacks wait in a multimap by due time; step and advance run them, pass
 * doesn't. m_lock covers the times and the zone but not that map, so after, step and advance
 * belong on one thread.
 */
#include "Studio/StudioClock.h"

#include <QThread>
#include <QTimer>
#include <ctime>

using std::chrono::milliseconds;

static milliseconds machineTime()
{
    timespec now;
    ::clock_gettime(CLOCK_BOOTTIME, &now);
    return milliseconds(now.tv_sec * 1000LL + now.tv_nsec / 1000000);
}

StudioClock::StudioClock(Time time) : m_time(time), m_zone(QTimeZone::systemTimeZone())
{
    if (byHand()) {
        m_offset = milliseconds(
            QDateTime(QDate(2025, 3, 14), QTime(9, 26, 53), Qt::UTC).toMSecsSinceEpoch());
        m_zone = QTimeZone("Europe/Berlin");
    } else {
        m_offset = milliseconds(QDateTime::currentMSecsSinceEpoch()) - machineTime();
    }
}

StudioClock::Duration StudioClock::steady() const
{
    if (!byHand()) return machineTime();
    const QMutexLocker locked(&m_lock);
    return m_steady;
}

QDateTime StudioClock::now() const
{
    // Read before locking: by hand, steady takes the same mutex, which isn't recursive.
    const Duration steady = this->steady();
    const QMutexLocker locked(&m_lock);
    return QDateTime::fromMSecsSinceEpoch((steady + m_offset).count(), Qt::UTC);
}

void StudioClock::setNow(const QDateTime &now)
{
    const Duration steady = this->steady();
    const QMutexLocker locked(&m_lock);
    m_offset = Duration(now.toMSecsSinceEpoch()) - steady;
}

QTimeZone StudioClock::zone() const
{
    const QMutexLocker locked(&m_lock);
    return m_zone;
}

Subscription StudioClock::after(Duration wait, std::function<void()> then)
{
    if (!byHand()) {
        const auto timer = std::make_shared<QTimer>();
        timer->setSingleShot(true);
        timer->setTimerType(Qt::PreciseTimer);
        // The handler may drop the subscription, and with it the timer that is calling it.
        QObject::connect(timer.get(), &QTimer::timeout, [then = std::move(then)] {
            const auto run = then;
            run();
        });
        timer->start(wait);
        return Subscription([timer]() mutable {
            timer->stop();
            QObject::disconnect(timer.get(), nullptr, nullptr, nullptr);
            // The last reference goes in a later turn of the event loop, as the timer may be in
            // the middle of its own timeout.
            auto *last = new std::shared_ptr<QTimer>(std::move(timer));
            QTimer::singleShot(0, [last] { delete last; });
        });
    }
    const auto run = std::make_shared<std::function<void()>>(std::move(then));
    m_waits->byTime.emplace(steady() + std::max(wait, Duration(0)), run);
    return Subscription([waits = std::weak_ptr(m_waits), run] {
        if (const auto alive = waits.lock())
            std::erase_if(alive->byTime, [&](const auto &item) { return item.second == run; });
    });
}

bool StudioClock::step()
{
    if (m_waits->byTime.empty()) return false;
    const auto next = m_waits->byTime.begin();
    const auto run = next->second;
    {
        const QMutexLocker locked(&m_lock);
        // After pass the clock may be beyond the due time: due at 5 s, clock at 8 s, it stays 8 s.
        m_steady = std::max(m_steady, next->first);
    }
    // Gone before it runs, so the callback can add waits or drop its own subscription.
    m_waits->byTime.erase(next);
    (*run)();
    return true;
}

void StudioClock::advance(Duration by)
{
    const Duration end = steady() + by;
    // Waits added on the way count too: with 10 s to go, one that renews itself after 4 s runs at
    // 4 and 8.
    while (!m_waits->byTime.empty() && m_waits->byTime.begin()->first <= end)
        step();
    const QMutexLocker locked(&m_lock);
    m_steady = std::max(m_steady, end);
}

void StudioClock::pass(Duration by)
{
    if (!byHand()) return QThread::msleep(by.count());
    const QMutexLocker locked(&m_lock);
    m_steady += by;
}
