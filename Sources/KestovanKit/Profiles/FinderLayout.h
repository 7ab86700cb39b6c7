#pragma once

#include "KestovanKit/Base/Record.h"

#include <QUuid>

// One Finder window: where it is on its screen and what it shows.
struct FinderWindowSpec {
    QUuid id = QUuid::createUuid(); // tells rows of a list apart; never written
    QString path;                   // may begin with "~"
    int screen = 0;
    double x = 0, y = 0, width = 1, height = 1; // fractions of the screen's usable area
    std::optional<QString> view;
    std::optional<QStringList> tabs; // the further ones
    std::optional<int> selectedTab;

    template <class Members>
    static void members(Members &m)
    {
        m("path", &FinderWindowSpec::path);
        m("screen", &FinderWindowSpec::screen);
        m("x", &FinderWindowSpec::x);
        m("y", &FinderWindowSpec::y);
        m("width", &FinderWindowSpec::width);
        m("height", &FinderWindowSpec::height);
        m("view", &FinderWindowSpec::view);
        m("tabs", &FinderWindowSpec::tabs);
        m("selected", &FinderWindowSpec::selectedTab);
    }
    bool operator==(const FinderWindowSpec &) const = default;
};

struct FinderLayout {
    QList<FinderWindowSpec> windows;
    bool closeOthers = false;
    bool openOnLoad = true;

    template <class Members>
    static void members(Members &m)
    {
        m.orElse("windows", &FinderLayout::windows, {});
        m.orElse("closeOthers", &FinderLayout::closeOthers, false);
        m.orElse("openOnLoad", &FinderLayout::openOnLoad, true);
    }
    bool operator==(const FinderLayout &) const = default;
};
