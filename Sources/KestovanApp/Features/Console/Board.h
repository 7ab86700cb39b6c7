#pragma once

#include <QWidget>

// Cells that a person chooses, carries along and puts down: with the mouse, the keyboard and a
// screen reader, to which each is an element of its own.
class Board : public QWidget {
public:
    Board();

    virtual int count() const = 0;
    virtual QRect placeOf(int cell) const = 0;
    virtual int cellAt(QPoint at) const = 0; // -1: none
    virtual QString label(int cell) const = 0;
    virtual QString note(int) const { return {}; }
    virtual bool isSelected(int cell) const = 0;
    virtual void press(int cell) = 0;
    int current() const { return m_cursor; }

protected:
    void setCurrent(int cell) { m_cursor = cell; }
    // Tells a screen reader, and scrolls there.
    void showCurrent();

private:
    int m_cursor = 0; // where the keyboard is
};
