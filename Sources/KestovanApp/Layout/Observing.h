#pragma once

#include <QObject>
#include <QProperty>
#include <functional>
#include <utility>

// Runs a view's drawing now, and again, once per turn of the event loop, after any QProperty
// that it read has changed.
class Observing {
public:
    explicit Observing(std::function<void()> draw) : m_draw(std::move(draw)) { follow(); }

private:
    void follow()
    {
        m_pass.setBinding([this, first = true]() mutable {
            if (std::exchange(first, false))
                m_draw();
            else
                QMetaObject::invokeMethod(&m_context, [this] { follow(); }, Qt::QueuedConnection);
            return ++m_count;
        });
    }

    std::function<void()> m_draw;
    int m_count = 0;
    QObject m_context;
    QProperty<int> m_pass;
};
