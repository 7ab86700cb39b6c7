#include "Studio/StudioScreen.h"

#include "Studio/Studio.h"

using namespace std::chrono_literals;

StudioScreen::StudioScreen(Studio &studio, StudioProgram &program)
    : m_studio(studio), m_program(program),
      m_changes(program.changed.subscribe([this] { changed(); }))
{
}

Element StudioScreen::place(StudioControl control, const QString &path)
{
    if (!m_ids.contains(path)) m_ids.insert(path, quint64(m_ids.size()));
    const Element element{m_program.pid(), m_ids.value(path)};
    Shown shown;
    QMap<QString, int> seen;
    for (StudioControl &child : control.children) {
        const QString name = child.role + u' ' + child.title;
        const QString place = path + u'\n' + name + u' ' + QString::number(seen[name]++);
        shown.children << this->place(std::move(child), place);
    }
    control.children.clear();
    shown.control = std::move(control);
    m_shown.insert(element.id, std::move(shown));
    return element;
}

StudioScreen::Shown StudioScreen::shown(quint64 element)
{
    const QMutexLocker locked(&m_lock);
    if (m_stale.exchange(false)) {
        m_shown.clear();
        place({"AXApplication", "", {}, draw()}, {}); // the first place ever: number 0
    }
    return m_shown.value(element);
}

bool StudioScreen::answers(const QString &title, const QString &attribute)
{
    ++questions;
    const auto manner = this->manner.now();
    Manner how = manner ? manner(title, attribute) : Manner();
    if (m_program.hangs) how = {1s, true};
    m_studio.clock.pass(std::min<Clock::Duration>(how.takes, 1s));
    return !how.lost && how.takes < 1s;
}

Accessibility::Answer StudioScreen::ofApplication(const Shown &application, const QString &name)
{
    if (name == u"AXFrontmost") {
        const auto front = m_studio.workspace.frontmost();
        return {0, double(!staysBehind && front && front->pid == m_program.pid())};
    }
    QList<Element> windows;
    for (const Element &child : application.children) {
        const bool menuBar = m_shown.value(child.id).control.role == u"AXMenuBar";
        if (menuBar && name == u"AXMenuBar") return {0, child};
        if (!menuBar) windows << child;
    }
    if (name == u"AXWindows") return {0, windows};
    return {Accessibility::noSuchAttribute, {}};
}

Accessibility::Answer StudioScreen::attribute(quint64 element, const QString &name)
{
    const Shown shown = this->shown(element);
    const StudioControl &control = shown.control;
    if (!answers(control.title, name)) return {Accessibility::cannotComplete, {}};
    if (control.role.isEmpty()) return {Accessibility::invalidElement, {}};
    if (name == u"AXRole") return {0, control.role};
    if (name == u"AXTitle") return {0, control.title};
    if (name == u"AXChildren") return {0, shown.children};
    if (element == StudioAccessibility::applicationElement) {
        const QMutexLocker locked(&m_lock);
        return ofApplication(shown, name);
    }
    const auto held = control.attributes.constFind(name);
    if (held == control.attributes.constEnd()) return {Accessibility::noSuchAttribute, {}};
    return {0, *held};
}

void StudioScreen::onMainThread(std::function<void()> act)
{
    QMetaObject::invokeMethod(&m_mainThread, [this, act = std::move(act)] {
        act();
        changed();
    });
}

int StudioScreen::set(quint64 element, const QString &name, const Accessibility::Held &value)
{
    const StudioControl control = shown(element).control;
    if (!answers(control.title, name)) return Accessibility::cannotComplete;
    if (control.role.isEmpty()) return Accessibility::invalidElement;
    if (name == u"AXFrontmost")
        onMainThread([this] { m_studio.workspace.activate(m_program.pid()); });
    if (name == u"AXValue" && control.typed && std::holds_alternative<QString>(value))
        onMainThread([control, text = std::get<QString>(value)] { control.typed(text); });
    return 0;
}

int StudioScreen::perform(quint64 element, const QString &action)
{
    const StudioControl control = shown(element).control;
    if (!answers(control.title, action)) return Accessibility::cannotComplete;
    if (control.role.isEmpty()) return Accessibility::invalidElement;
    if (const int code = refusals.now().value(control.title)) return code;
    const auto act = control.actions.value(action);
    if (!act) return Accessibility::noSuchAction;
    onMainThread(act);
    return 0;
}
