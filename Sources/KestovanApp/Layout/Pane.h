#pragma once

#include "KestovanApp/Layout/Records.h"

#include <QMap>
#include <QWidget>

// Shows a group of parts; a whole window is one. What was there before is kept and brought up to
// date, so focus, caret, half-typed text, scroll positions and open menus outlive every change.
class Pane : public QWidget {
public:
    explicit Pane(QWidget *parent = nullptr) : QWidget(parent) {}
    void set(const Group &group);

    // What its content needs at this width.
    QSize fitting(int width) const;
    // Parts that scroll are as high as what is in them, up to so much.
    void fitScrolling(int width, int most);
    // The first field, else the last list or text that scrolls: others lead to it.
    void focusFirst();
    // What can take the keyboard, as one reads.
    QWidgetList inOrder() const;

protected:
    void keyPressEvent(QKeyEvent *event) override;
    void paintEvent(QPaintEvent *event) override;
    void dragEnterEvent(QDragEnterEvent *event) override;
    void dragLeaveEvent(QDragLeaveEvent *event) override;
    void dropEvent(QDropEvent *event) override;

private:
    static const Pane *panelAround(const QWidget *widget);
    void prepareLayout();
    void remove(QWidget *view, bool own);
    void orderTabs();

    Group m_now;
    QMap<QString, QWidget *> m_views;
    bool m_setting = false, m_moved = false;
    QWidget *m_outline = nullptr; // while files are held over it
};
