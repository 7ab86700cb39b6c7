#pragma once

#include "KestovanApp/Features/Console/Board.h"
#include "KestovanApp/Features/Console/ConsoleStrips.h"

// The faders of the console in modules of eight, as many side by side as fit. Mouse and keyboard do
// the same: arrows choose, with Option they carry the chosen faders along, Return puts down what is
// carried or clicks, Escape lets go, Delete clears.
class ConsoleView : public Board {
public:
    explicit ConsoleView(ConsoleEditor &editor);

    int count() const override { return int(m_faders.size()); }
    const ConsoleFader &fader(int position) const { return m_faders[position]; }
    QRect placeOf(int position) const override;
    int cellAt(QPoint at) const override;
    QString label(int position) const override { return m_faders[position].label; }
    QString note(int position) const override { return m_faders[position].strip.note; }
    bool isSelected(int position) const override { return m_faders[position].strip.selected; }
    void press(int position) override { click(position); }
    void click(int position, Qt::KeyboardModifiers modifiers = {});

    bool hasHeightForWidth() const override { return true; }
    int heightForWidth(int width) const override;
    QSize minimumSizeHint() const override;
    QSize sizeHint() const override { return minimumSizeHint(); }

protected:
    void resizeEvent(QResizeEvent *event) override;
    void mousePressEvent(QMouseEvent *event) override;
    void mouseMoveEvent(QMouseEvent *event) override;
    void mouseReleaseEvent(QMouseEvent *event) override;
    void contextMenuEvent(QContextMenuEvent *event) override;
    void keyPressEvent(QKeyEvent *event) override;
    void focusInEvent(QFocusEvent *event) override;
    void focusOutEvent(QFocusEvent *event) override;
    void dragEnterEvent(QDragEnterEvent *event) override;
    void dragMoveEvent(QDragMoveEvent *event) override;
    void dragLeaveEvent(QDragLeaveEvent *event) override;
    void dropEvent(QDropEvent *event) override;

private:
    void show(const QList<ConsoleFader> &faders);
    void draw();
    void arrange();
    int columns(int width) const;
    bool isPreview() const;
    void drag(int position);
    void moveCursor(int by, Qt::KeyboardModifiers modifiers);
    void carryTo(int position);
    void pressReturn(Qt::KeyboardModifiers modifiers);

    ConsoleEditor &m_editor;
    QList<ConsoleFader> m_faders;
    QList<ConsoleModule *> m_modules;
    bool m_byKeys = false; // the cursor shows
    bool m_carrying = false;
    int m_pressed = -1;
    QPoint m_pressedAt;
};
