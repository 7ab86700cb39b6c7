#pragma once

#include "KestovanKit/Base/Record.h"
#include "KestovanKit/ProTools/ProToolsMenus.h"

// Surveys Pro Tools' windows: opens each from its menu, notes every control and closes it again.
namespace WindowDump {

struct Job {
    QStringList menu;
    std::optional<QString> tab;               // to select first
    std::optional<QList<QStringList>> popups; // to set first: group (or ""), label, option
    QString name;

    template <class Members>
    static void members(Members &m)
    {
        m("menu", &Job::menu);
        m("tab", &Job::tab);
        m("popups", &Job::popups);
        m("name", &Job::name);
    }
};

struct Control {
    QString role;
    std::optional<QString> title, value, description;
    std::optional<bool> enabled;
    double x = 0, y = 0, w = 0, h = 0;

    template <class Members>
    static void members(Members &m)
    {
        m("role", &Control::role);
        m("title", &Control::title);
        m("value", &Control::value);
        m("description", &Control::description);
        m("enabled", &Control::enabled);
        m("x", &Control::x);
        m("y", &Control::y);
        m("w", &Control::w);
        m("h", &Control::h);
    }
    bool operator==(const Control &) const = default;
};

// By the jobs' names. The first failure ends it all: PrefsError, or `Cancelled`.
using Result = QMap<QString, QList<Control>>;
QCoro::Task<Result> run(ProToolsMenus menus, Clock &clock, Scope &scope, QList<Job> jobs);

} // namespace WindowDump
