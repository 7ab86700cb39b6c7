/*
 * Passes accessibility calls on to the AccessibleApp attached under a process id, and answers
 * invalidElement when none is. The lookup takes the lock, but the call itself runs without it on a
 * shared_ptr of its own, so a detach on another thread can't destroy the app halfway through.
 * Observers are kept apart from the apps, by process id and notification name, and outlast a
 * detach.
 */
#include "Studio/StudioAccessibility.h"

bool StudioAccessibility::trusted(bool prompt)
{
    if (prompt && !trust) ++prompts;
    return trust;
}

std::shared_ptr<AccessibleApp> StudioAccessibility::app(qint64 pid)
{
    const QMutexLocker locked(&m_lock);
    return m_apps.value(pid);
}

Accessibility::Answer StudioAccessibility::attribute(const Element &element, const QString &name)
{
    const auto target = app(element.pid);
    return target ? target->attribute(element.id, name) : Answer{invalidElement, {}};
}

int StudioAccessibility::set(const Element &element, const QString &name, const Held &value)
{
    const auto target = app(element.pid);
    return target ? target->set(element.id, name, value) : invalidElement;
}

int StudioAccessibility::perform(const Element &element, const QString &action)
{
    const auto target = app(element.pid);
    return target ? target->perform(element.id, action) : invalidElement;
}

std::optional<Subscription> StudioAccessibility::observe(qint64 pid, const QString &notification,
                                                         std::function<void()> notified)
{
    // An empty offers refuses nothing; without an attached app, nobody can subscribe.
    if (!app(pid) || (offers && !offers(pid, notification))) return {};
    return m_observers[{pid, notification}].subscribe(std::move(notified));
}

void StudioAccessibility::attach(qint64 pid, std::shared_ptr<AccessibleApp> app)
{
    const QMutexLocker locked(&m_lock);
    m_apps.insert(pid, std::move(app));
}

void StudioAccessibility::detach(qint64 pid)
{
    const QMutexLocker locked(&m_lock);
    m_apps.remove(pid);
}

void StudioAccessibility::notify(qint64 pid, const QString &notification)
{
    m_observers[{pid, notification}].notify();
}
