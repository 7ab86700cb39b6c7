#pragma once

#include <QObject>
#include <QProperty>
#include <functional>
#include <optional>
#include <utility>

template <class Slice>
class Following : public QObject {
public:
    Following(QObject *view, std::function<Slice()> read, std::function<void(const Slice &)> show)
        : QObject(view), m_read(std::move(read)), m_show(std::move(show))
    {
        look();
    }

private:
    void look()
    {
        std::optional<Slice> now;
        // Its first run notes which properties are read; the second, after a change, only asks for
        // a new look, so that any number of changes costs one.
        m_pass.setBinding([this, &now, first = true]() mutable {
            if (std::exchange(first, false))
                now = m_read();
            else
                QMetaObject::invokeMethod(this, [this] { look(); }, Qt::QueuedConnection);
            return ++m_count;
        });
        // Outside the binding: what a view reads or sets while it draws isn't noted.
        if (now == m_shown) return;
        m_shown = std::move(now);
        m_show(*m_shown);
    }

    std::function<Slice()> m_read;
    std::function<void(const Slice &)> m_show;
    std::optional<Slice> m_shown;
    int m_count = 0;
    QProperty<int> m_pass;
};

// Shows a slice of the state now, and once per turn of the event loop after it has changed, for as
// long as the view lives. `read` takes plain state from QProperty values. Make descriptions in
// `show`: two that look alike may hold actions on different things.
template <class Read, class Show>
void follow(QObject *view, Read read, Show show)
{
    new Following<std::decay_t<std::invoke_result_t<Read>>>(view, std::move(read), std::move(show));
}

// For a view whose description is made whole: once per turn after any property that it read has
// changed. The view itself compares what it shows.
template <class Describe, class Show>
void followAll(QObject *view, Describe describe, Show show)
{
    struct Described {
        std::invoke_result_t<Describe> now;
        bool operator==(const Described &) const { return false; }
    };
    follow(
        view, [describe] { return Described{describe()}; },
        [show](const Described &described) { show(described.now); });
}
