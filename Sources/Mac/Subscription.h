#pragma once

#include <functional>
#include <map>
#include <memory>

// Holds something that goes on (a timer, a handler) for as long as it lives.
class Subscription {
public:
    Subscription() = default;
    explicit Subscription(std::function<void()> end)
        : m_end(new std::function<void()>(std::move(end)), [](std::function<void()> *f) {
              (*f)();
              delete f;
          })
    {
    }
    void reset() { m_end.reset(); }
    explicit operator bool() const { return bool(m_end); }

private:
    std::unique_ptr<std::function<void()>, void (*)(std::function<void()> *)> m_end{nullptr,
                                                                                    nullptr};
};

// Handlers of one event, called in the order in which they came. Main thread only.
template <class... Args>
class Event {
public:
    using Handler = std::function<void(Args...)>;

    [[nodiscard]] Subscription subscribe(Handler handler)
    {
        const int key = m_next++;
        m_handlers->emplace(key, std::move(handler));
        return Subscription([handlers = std::weak_ptr(m_handlers), key] {
            if (const auto alive = handlers.lock()) alive->erase(key);
        });
    }

    void notify(Args... args) const
    {
        const auto now = *m_handlers; // a handler may end its own subscription or another's
        const auto handlers = m_handlers;
        for (const auto &[key, handler] : now)
            if (handlers->contains(key)) handler(args...);
    }

private:
    std::shared_ptr<std::map<int, Handler>> m_handlers = std::make_shared<std::map<int, Handler>>();
    int m_next = 0;
};
