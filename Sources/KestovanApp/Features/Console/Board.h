#pragma once

#include "KestovanApp/Layout/DrawnItems.h"
#include "KestovanApp/Layout/Records.h"

#include <QWidget>

// Cells that a person chooses, carries along and puts down, with the mouse, the keyboard or a
// screen reader, to which each is an element of its own. Arrows go from cell to cell, with Option
// they carry it along; Return puts down what is carried, Escape lets go, Delete clears.
class Board : public QWidget, public DrawnItems {
public:
    Board();

    virtual int count() const = 0;
    virtual QRect placeOf(int cell) const = 0;
    int cellAt(QPoint at) const; // -1: none
    virtual QString label(int cell) const = 0;
    virtual QString note(int) const { return {}; }
    virtual bool isSelected(int cell) const = 0;
    int current() const { return m_cursor; } // where the keyboard is

    // Return, or a screen reader: puts down what is carried.
    virtual void press(int cell, Qt::KeyboardModifiers modifiers = {});
    virtual bool isCarrying() const = 0;
    virtual void carry(int cell) = 0; // begins, where that is allowed

    int itemCount() const override { return count(); }
    DrawnItem item(int cell) override;
    int itemAt(QPoint at) const override { return cellAt(at); }
    int currentItem() const override { return current(); }

protected:
    virtual QString helpAt(QPoint at) const = 0;
    virtual QString textOf(int cell) const = 0; // for other programs that it is dragged to
    virtual void aim(int cell) = 0;             // with what is carried; -1: at none
    virtual void putDown(int cell) = 0;
    virtual void letGo() = 0;
    virtual void click(int, Qt::KeyboardModifiers) {}
    virtual void reach(int, Qt::KeyboardModifiers) {} // by an arrow
    virtual Action clearing(int cell) = 0;            // without a title: nothing can be cleared
    virtual void refresh() { update(); }              // the cursor has moved

    void setCurrent(int cell) { m_cursor = cell; }
    bool isByKeys() const { return m_byKeys; }
    bool showsCurrent(int cell) const { return m_byKeys && hasFocus() && cell == m_cursor; }

    bool event(QEvent *event) override;
    void mousePressEvent(QMouseEvent *event) override;
    void mouseMoveEvent(QMouseEvent *event) override;
    void mouseReleaseEvent(QMouseEvent *event) override;
    void contextMenuEvent(QContextMenuEvent *event) override;
    void keyPressEvent(QKeyEvent *event) override;
    void focusInEvent(QFocusEvent *event) override;
    QVariant inputMethodQuery(Qt::InputMethodQuery query) const override;
    void focusOutEvent(QFocusEvent *event) override;
    void dragEnterEvent(QDragEnterEvent *event) override;
    void dragMoveEvent(QDragMoveEvent *event) override;
    void dragLeaveEvent(QDragLeaveEvent *event) override;
    void dropEvent(QDropEvent *event) override;

private:
    void tellChange();
    void openMenuOn(int cell, QPoint at);
    void drag(int cell);
    void go(int cell, Qt::KeyboardModifiers modifiers);
    int neighbour(int key) const;
    void scrollTo(int cell);

    int m_cursor = 0, m_pressed = -1;
    QPoint m_pressedAt;
    bool m_byKeys = false; // the cursor shows
};
