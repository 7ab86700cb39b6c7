#pragma once

#include "Studio/Studio.h"

#include <QWidget>

// The studio Mac's screens in small, with the Finder's windows on them. They can be moved by hand,
// resized at their lower right corner, and closed with a double click; a click shows a tab. The
// list beside it is for the keyboard.
class FinderDesk : public QWidget {
public:
    FinderDesk(Studio &studio, QWidget *parent);
    QSize sizeHint() const override { return {350, 170}; }
    QList<QRectF> screens() const; // in the Finder's points

protected:
    void paintEvent(QPaintEvent *event) override;
    void mousePressEvent(QMouseEvent *event) override;
    void mouseMoveEvent(QMouseEvent *event) override;
    void mouseDoubleClickEvent(QMouseEvent *event) override;

private:
    QTransform toWidget() const;
    QList<std::pair<StudioFinder::Tab, QRectF>> tabs(const StudioFinder::Window &window) const;
    std::optional<StudioFinder::Window> windowAt(const QPointF &place) const;

    Studio &m_studio;
    struct Drag {
        int tab = 0;
        QRect bounds;
        QPointF from;
        bool resizes = false;
    };
    std::optional<Drag> m_drag;
    Subscription m_changes;
};
