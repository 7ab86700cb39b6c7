#pragma once

#include "KestovanKit/Base/PrefsError.h"
#include "Mac/Mac.h"

#include <QMutex>
#include <QRectF>

// The running Pro Tools as Accessibility shows it. A cheap value: its copies know together when
// Pro Tools has stopped answering, and spare it for a moment. Any thread; reads block.
class ProToolsAccess {
public:
    // What Pro Tools says of one attribute of a control.
    template <class T>
    struct Reading {
        std::optional<T> value; // nothing: the control has none of this kind
        bool answered = true;   // false: nothing is known
    };

    explicit ProToolsAccess(Mac &mac) : m_mac(mac), m_shared(std::make_shared<Shared>()) {}

    // Whether this program may look into others; may show the system's own request.
    bool isTrusted(bool prompt) const { return m_mac.accessibility.trusted(prompt); }
    // Pro Tools stopped answering a moment ago: what reads as absent may well be there.
    bool isBusy() const;
    // Throws PrefsError without Accessibility access, or when Pro Tools isn't running.
    Element appElement() const;

    template <class T>
    Reading<T> read(const Element &element, const char *attribute) const
    {
        Reading<Accessibility::Held> reading = readAny(element, attribute);
        if constexpr (std::is_same_v<T, Accessibility::Held>) {
            return reading;
        } else {
            if (!reading.value || !std::holds_alternative<T>(*reading.value))
                return {{}, reading.answered};
            return {std::get<T>(std::move(*reading.value)), true};
        }
    }
    // The same for those to whom silence is absence.
    template <class T>
    std::optional<T> copy(const Element &element, const char *attribute) const
    {
        return read<T>(element, attribute).value;
    }
    // For those to whom it is a failure: throws PrefsError with that sentence.
    template <class T>
    std::optional<T> sure(const Element &element, const char *attribute,
                          const char *silence = "Pro Tools isn't answering right now.") const
    {
        Reading<T> reading = read<T>(element, attribute);
        if (!reading.answered) throw PrefsError::io(silence);
        return std::move(reading.value);
    }

    QList<Element> children(const Element &element) const
    {
        return copy<QList<Element>>(element, "AXChildren").value_or(QList<Element>());
    }
    // 0, or the code of the refusal.
    int click(const Element &element, const char *action = "AXPress") const
    {
        return m_mac.accessibility.perform(element, QLatin1StringView(action));
    }
    // Types a text into a field.
    void enter(const Element &field, const QString &text) const;

    // Blocking work on the queue that all work with Pro Tools' controls shares, one at a time.
    template <class Work>
    auto off(Scope &scope, Work work) const
    {
        return m_mac.background.off(scope, Background::Queue::Accessibility, std::move(work));
    }
    // The same for work that only reads: tried again, as Pro Tools may be busy for a moment, or
    // was just changing what it shows.
    template <class Work, class T = std::invoke_result_t<Work>>
    QCoro::Task<T> patiently(Scope &scope, Work work) const
    {
        for (int tries = 3; tries > 1; --tries) {
            try {
                co_return co_await off(scope, work);
            } catch (const Cancelled &) {
                throw;
            } catch (const Failure &) {
                // The last try tells.
            }
            co_await m_mac.clock.sleep(scope, isBusy() ? spare : Clock::Duration(200));
        }
        co_return co_await off(scope, work);
    }

    // Throws PrefsError when Pro Tools stays in the background.
    QCoro::Task<> bringToFront(Scope &scope) const;

    // The right to work in Pro Tools' windows, for as long as it is held. Throws PrefsError while
    // another holds it. Main thread.
    std::shared_ptr<void> claimWindows() const;

protected:
    Mac &m_mac;

private:
    static constexpr Clock::Duration slow{800}, spare{2000};
    struct Shared {
        QMutex lock;
        std::optional<Clock::Duration> busyUntil; // of the steady clock
        std::weak_ptr<void> claim;
    };
    Reading<Accessibility::Held> readAny(const Element &element, const char *attribute) const;
    std::shared_ptr<Shared> m_shared;
};
