#pragma once

#include <QApplication>
#include <QColor>
#include <QFont>
#include <QPalette>

// Every colour, radius, spacing and size of both programs.
struct Theme {
    QColor window, panel, text, secondary, line, accent, accentText, unfocused, attention, danger,
        button;

    static constexpr int step = 4;
    static constexpr int margin = 4 * step;
    static constexpr int gap = 3 * step;
    static constexpr int radius = 6;
    static constexpr int row = 30;

    enum class Text { Body, Secondary, Title, Large };

    static Theme light();
    static Theme dark();
    // The one that a widget's palette belongs to, so that views follow the system.
    static const Theme &of(const QPalette &palette);
    static QFont font(Text text);

    QPalette palette() const;
    QString styleSheet() const;
    void apply(QApplication &application) const;
};
