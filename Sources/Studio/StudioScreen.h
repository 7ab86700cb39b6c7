#pragma once

#include "Mac/Clock.h"
#include "Studio/OnRequest.h"
#include "Studio/StudioAccessibility.h"

#include <QHash>
#include <QObject>
#include <atomic>

class Studio;
class StudioProgram;

// One control that a stand-in program shows.
struct StudioControl {
    using Held = Accessibility::Held;
    using Act = std::function<void()>; // main thread

    QString role;
    QString title;
    QMap<QString, Held> attributes = {}; // besides role, title and children
    QList<StudioControl> children = {};
    QMap<QString, Act> actions = {};
    std::function<void(const QString &)> typed = {}; // main thread

    StudioControl with(const QString &attribute, Held value) const
    {
        StudioControl control = *this;
        control.attributes.insert(attribute, std::move(value));
        return control;
    }
};

// What a stand-in program shows of itself, drawn anew when somebody looks after a change. A control
// stays the same element for as long as it keeps its place, role and title.
class StudioScreen : public AccessibleApp {
public:
    StudioScreen(Studio &studio, StudioProgram &program);

    Accessibility::Answer attribute(quint64 element, const QString &name) override;
    int set(quint64 element, const QString &name, const Accessibility::Held &value) override;
    int perform(quint64 element, const QString &action) override;

    // Something else is to be seen now. Any thread.
    void changed() { m_stale = true; }

    // On request: how a question about a control is answered. Any thread.
    struct Manner {
        Clock::Duration takes{0}; // the studio's time; beyond a second nobody waits
        bool lost = false;        // no answer comes
    };
    OnRequest<std::function<Manner(const QString &title, const QString &attribute)>> manner{{}};
    std::atomic<int> questions = 0;
    OnRequest<QMap<QString, int>> refusals{{}}; // title: the code that a press gets
    std::atomic<bool> staysBehind = false;      // can't be brought to the front

protected:
    // The menu bar, and the windows from front to back. Any thread.
    virtual QList<StudioControl> draw() = 0;

    Studio &m_studio;
    const std::function<void()> m_redraw = [this] { changed(); };

private:
    struct Shown {
        StudioControl control;
        QList<Element> children;
    };
    using Answer = Accessibility::Answer;
    Shown shown(quint64 element); // no role: it has gone
    Element place(StudioControl control, const QString &path);
    Answer ofApplication(const Shown &application, const QString &name);
    bool answers(const QString &title, const QString &attribute);
    void onMainThread(std::function<void()> act);

    StudioProgram &m_program;
    std::atomic<bool> m_stale = true;
    QMutex m_lock;
    QHash<quint64, Shown> m_shown;
    QHash<QString, quint64> m_ids; // by place
    QObject m_mainThread;
    Subscription m_changes;
};
