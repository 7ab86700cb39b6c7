#pragma once

#include <QMutex>
#include <functional>

// How tests and people want a stand-in to be. They may change it at any moment, also while others
// read it: these go on with what they have got.
template <class T>
class OnRequest {
public:
    // `told` comes after each change.
    explicit OnRequest(T value, std::function<void()> told = {})
        : m_value(std::move(value)), m_told(std::move(told))
    {
    }

    T now() const
    {
        const QMutexLocker locked(&m_lock);
        return m_value;
    }
    void operator=(T value)
    {
        change([&](T &held) { held = std::move(value); });
    }
    template <class Item>
    void operator<<(const Item &item)
    {
        change([&](T &held) { held << item; });
    }

private:
    template <class Change>
    void change(Change change)
    {
        {
            const QMutexLocker locked(&m_lock);
            change(m_value);
        }
        if (m_told) m_told();
    }

    mutable QMutex m_lock;
    T m_value;
    const std::function<void()> m_told;
};
