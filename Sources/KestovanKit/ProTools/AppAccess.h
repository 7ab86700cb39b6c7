#pragma once

#include "KestovanKit/Base/PrefsError.h"
#include "Mac/Mac.h"

#include <QMutex>
#include <QRectF>

// Another program as Accessibility shows it. A cheap value: its copies know together when that one
// has stopped answering, and spare it for a moment. Any thread; reads block.
class AppAccess {
public:
    // What the program says of one attribute of a control.
    template <class T>
    struct Reading {
        std::optional<T> value; // nothing: the control has none of this kind
        bool answered = true;   // false: nothing is known
    };

    // `name` stands in the sentences about it.
    AppAccess(Mac &mac, QString bundleId, QString name)
        : m_mac(mac), m_bundleId(std::move(bundleId)), m_name(std::move(name)),
          m_busy(std::make_shared<Busy>())
    {
    }

    // Whether this program may look into others; may show the system's own request.
    bool isTrusted(bool prompt) const { return m_mac.accessibility.trusted(prompt); }
    // It stopped answering a moment ago: what reads as absent may well be there.
    bool isBusy() const;
    // Throws PrefsError without Accessibility access, or when the program isn't running.
    Element appElement() const;
    // Whether the program that the element belongs to hasn't quit.
    bool runs(const Element &element) const;
    // From then on this copy and those made of it ask no more: all reads as silence.
    void giveUpAfter(Clock::Duration time) { m_end = m_mac.clock.steady() + time; }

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
    // For those to whom it is a failure: throws PrefsError.
    template <class T>
    std::optional<T> sure(const Element &element, const char *attribute) const
    {
        Reading<T> reading = read<T>(element, attribute);
        if (!reading.answered) throw PrefsError::io(m_name + " isn't answering right now.");
        return std::move(reading.value);
    }

    QList<Element> children(const Element &element) const
    {
        return copy<QList<Element>>(element, "AXChildren").value_or(QList<Element>());
    }
    QList<Element> sureChildren(const Element &element) const
    {
        return sure<QList<Element>>(element, "AXChildren").value_or(QList<Element>());
    }

    // Both throw PrefsError. A menu path is the title in the menu bar, then that of each item down
    // to the one meant.
    Element menuBar() const;
    Element find(const QStringList &path) const;

    // 0, or the code of the refusal.
    int click(const Element &element, const char *action = "AXPress") const
    {
        return m_mac.accessibility.perform(element, QLatin1StringView(action));
    }
    // Types a text into a field.
    void enter(const Element &field, const QString &text) const;

    // Blocking work on the queue that all work with other programs' controls shares, one at a time.
    template <class Work>
    auto off(Scope &scope, Work work) const
    {
        return m_mac.background.off(scope, Background::Queue::Accessibility, std::move(work));
    }
    // The same for work that only reads: tried again, as the program may be busy for a moment, or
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

protected:
    Mac &m_mac;

private:
    static constexpr Clock::Duration slow{800}, spare{2000};
    struct Busy {
        QMutex lock;
        std::optional<Clock::Duration> until; // of the steady clock
    };
    Reading<Accessibility::Held> readAny(const Element &element, const char *attribute) const;
    QString m_bundleId, m_name;
    std::shared_ptr<Busy> m_busy;
    std::optional<Clock::Duration> m_end; // of the steady clock
};
