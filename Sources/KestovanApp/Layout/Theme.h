#pragma once

#include <QColor>
#include <QFont>
#include <QGuiApplication>
#include <QPalette>

// What a text or symbol tells by its colour.
enum class Tone {
    Normal,
    Secondary,
    Faint,
    Accent,
    Good,
    Attention,
    Danger,
    Waiting,
    Star,
    OnAccent
};

// Every colour, size and space of both programs. Style draws the standard controls from it.
struct Theme {
    QColor window, panel, sidebar; // dialogs and bars, lists and pages, the leading column
    QColor text, secondary, faint; // faint: only for what is disabled or mere decoration
    QColor line, fill, stripe;     // hairlines, capsules and tracks, every other row
    QColor accent, accentText, unfocused, link;
    QColor good, attention, danger, waiting, star;
    QColor button, edge, popup; // a control's face and outline, menus and popovers

    static constexpr int step = 4;
    static constexpr int margin = 4 * step;
    static constexpr int gap = 3 * step;
    static constexpr int radius = 6;
    static constexpr int panelRadius = 10;
    static constexpr int control = 28, menuItem = 24; // heights
    static constexpr int bar = 52, statusBar = 28;

    enum class Text { Small, Secondary, Callout, Body, Strong, Title, Large };

    static Theme light();
    static Theme dark();
    // The one that a palette belongs to; by itself the program's, which follows the system.
    static const Theme &of(const QPalette &palette = QGuiApplication::palette());
    static QFont font(Text text);

    QColor tone(Tone tone) const;
    QPalette palette() const;
};

// A colour over whatever lies below.
QColor washed(QColor colour, double opacity);
