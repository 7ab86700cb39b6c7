#pragma once

#include "KestovanKit/Base/Record.h"

#include <QUuid>

// One Finder window: where it is on its screen and what it shows.
struct FinderWindowSpec {
    // A usual place on a screen, in the same fractions.
    struct Place {
        const char *name;
        double x, y, width, height;
    };
    static const std::array<Place, 10> places;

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
        m.alsoNamed("selectedTab", &FinderWindowSpec::selectedTab);
    }
    bool operator==(const FinderWindowSpec &) const = default;

    QString name() const;
    QString title() const; // with the number of further tabs
    QString expandedPath(const QString &home) const;
    QStringList allPaths() const; // the window's own, then the further tabs'
    const Place *place() const;   // nothing when it was placed by hand
    void put(const Place &place);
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

    bool isEmpty() const { return windows.isEmpty(); }
    bool hasWork() const { return !isEmpty() || closeOthers; }
    QString summary() const;
};
