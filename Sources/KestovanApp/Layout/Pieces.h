#pragma once

#include "KestovanApp/Layout/Records.h"

// What windows have in common, made of parts.

Group row(const QList<Part> &parts, int spacing = 2 * Theme::step);
Group column(const QList<Part> &parts); // without gaps, as the columns of a window

// Toolbars, filter rows, status bars. Their words stay in one line.
Group bar(const QList<Part> &parts, int height = Theme::bar, Group::Ground ground = Group::Window,
          int spacing = 2 * Theme::step);

// A banner. Its buttons go below the words when they don't fit beside them.
struct Notice {
    QString text;
    QString symbol;
    Tone tone = Tone::Normal;
    QList<Action> actions = {};
    Aloud aloud = Aloud::Always;
    bool operator==(const Notice &) const = default;
};
Group banner(const Notice &notice);

// The frame of every tab: its commands at the trailing edge, the status below, then the content.
Group tabPage(const QList<Part> &controls, const Line &status, const QList<Part> &content,
              const QList<Part> &besideStatus = {});

// What is missing and what to do: for a whole page, or as a panel in one.
struct EmptyState {
    QString title;
    QString symbol;
    QString text;
    QList<Action> actions = {};
    bool operator==(const EmptyState &) const = default;
};
Group emptyPage(const EmptyState &state);
Group emptyPanel(const EmptyState &state);

// "Name: value" under headings (facts without a value), as in an information column.
struct Fact {
    QString name, value = {};
    bool operator==(const Fact &) const = default;
};
Group facts(const QList<Fact> &facts);

// A heading within a list.
Row section(const QString &title);
// What a row's value is now, and what it is to be.
QList<Trailing> fromTo(const QString &now, const QString &next);
