/*
 * Describes Finder windows in words and matches their positions with a fixed set of named places.
 * Places are given as fractions, 1 being the full width or height. `put` copies a place into a
 * window, `place` recognises it again, and the summary builds on that.
 */
#include "KestovanKit/Profiles/FinderLayout.h"

#include "KestovanKit/Base/TextRules.h"

const std::array<FinderWindowSpec::Place, 10> FinderWindowSpec::places{{
    {"Top Left", 0, 0, 0.5, 0.5},
    {"Top Right", 0.5, 0, 0.5, 0.5},
    {"Bottom Right", 0.5, 0.5, 0.5, 0.5},
    {"Bottom Left", 0, 0.5, 0.5, 0.5},
    {"Left Half", 0, 0, 0.5, 1},
    {"Right Half", 0.5, 0, 0.5, 1},
    {"Top Half", 0, 0, 1, 0.5},
    {"Bottom Half", 0, 0.5, 1, 0.5},
    {"Full Screen", 0, 0, 1, 1},
    {"Center", 0.2, 0.15, 0.6, 0.7},
}};

QString FinderWindowSpec::name() const
{
    return lastComponent(path);
}

QString FinderWindowSpec::title() const
{
    // Counts only the additional tabs: a window on "Music" with two of them is "Music + 2 tabs".
    const qsizetype count = tabs ? tabs->size() : 0;
    if (count == 0) return name();
    return name() + " + " + QString::number(count) + (count == 1 ? " tab" : " tabs");
}

QString FinderWindowSpec::expandedPath(const QString &home) const
{
    return ::expandedPath(path, home);
}

QStringList FinderWindowSpec::allPaths() const
{
    return QStringList(path) + tabs.value_or(QStringList());
}

const FinderWindowSpec::Place *FinderWindowSpec::place() const
{
    // All four numbers must be within 0.02, so a width of 0.49 still passes for 0.5 but 0.47
    // doesn't. The places lie further apart than that, so no two can match.
    const auto near = [](double a, double b) { return std::abs(a - b) < 0.02; };
    for (const Place &place : places)
        if (near(x, place.x) && near(y, place.y) && near(width, place.width) &&
            near(height, place.height))
            return &place;
    return nullptr;
}

void FinderWindowSpec::put(const Place &place)
{
    x = place.x;
    y = place.y;
    width = place.width;
    height = place.height;
}

QString FinderLayout::summary() const
{
    QStringList texts;
    for (const FinderWindowSpec &window : windows) {
        const auto *place = window.place();
        QString text = window.title() + ' ' +
                       (place ? QString(place->name).toLower() : QString("placed by hand"));
        // Screens count from 0 but are shown from 1: 1 gives "(screen 2)", and the first goes
        // unmentioned.
        if (window.screen >= 1)
            text += " (screen " + QString::number(qint64(window.screen) + 1) + ")";
        texts << text;
    }
    return texts.join(", ");
}
