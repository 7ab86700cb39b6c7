#pragma once

#include "Mac/Subscription.h"

#include <QHash>
#include <QList>
#include <QPointF>
#include <QSizeF>
#include <QString>
#include <variant>

// A control, window or menu of another program: a handle that stays valid when its target is
// gone; reads then give an error code.
struct Element {
    qint64 pid = 0;
    quint64 id = 0;
    bool operator==(const Element &) const = default;
};
inline size_t qHash(const Element &element, size_t seed = 0)
{
    return qHashMulti(seed, element.pid, element.id);
}

// Any thread; a read blocks while the other program answers, at most 1 s.
class Accessibility {
public:
    static constexpr int cannotComplete = -25204; // busy, or not answering
    static constexpr int noSuchAttribute = -25205;
    static constexpr int noSuchAction = -25206;
    static constexpr int invalidElement = -25202;

    using Held =
        std::variant<std::monostate, QString, double, Element, QList<Element>, QPointF, QSizeF>;
    struct Answer {
        int code = 0;
        Held value; // a flag is the number 0 or 1
    };

    virtual ~Accessibility() = default;

    // Whether this program may look into others; may show the system's own request.
    virtual bool trusted(bool prompt) = 0;
    virtual Element application(qint64 pid) = 0;
    virtual Answer attribute(const Element &element, const QString &name) = 0;
    // 0, or the code of the refusal.
    virtual int set(const Element &element, const QString &name, const Held &value) = 0;
    virtual int perform(const Element &element, const QString &action) = 0;

    // Nothing when the program doesn't offer that notification. Main thread.
    virtual std::optional<Subscription> observe(qint64 pid, const QString &notification,
                                                std::function<void()> notified) = 0;
};
