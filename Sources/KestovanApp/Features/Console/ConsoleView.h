/*
 * Declares the board that pictures the console's faders. Board asks it for places, labels and
 * notes and hands it clicks and drags, by positions that count from 0. Label, note and selection
 * are read from the stored descriptions without a bounds check, so a position must lie below
 * count().
 */
#pragma once

#include "KestovanApp/Features/Console/Board.h"
#include "KestovanApp/Features/Console/ConsoleStrips.h"

// The faders of the console in modules of eight, as many side by side as fit.
class ConsoleView : public Board {
public:
    explicit ConsoleView(ConsoleEditor &editor);
    // Ends a drag still under way, so the document is not left with one when its view goes. The
    // editor must therefore outlive the view.
    ~ConsoleView() override { m_editor.document.endDrag(); }

    int count() const override { return int(m_faders.size()); }
    const ConsoleFader &fader(int position) const { return m_faders[position]; }
    QRect placeOf(int position) const override;
    QString label(int position) const override { return m_faders[position].label; }
    QString note(int position) const override { return m_faders[position].strip.note; }
    bool isSelected(int position) const override { return m_faders[position].strip.selected; }
    bool isCarrying() const override;
    void carry(int position) override;

    bool hasHeightForWidth() const override { return true; }
    int heightForWidth(int width) const override;
    QSize minimumSizeHint() const override;
    QSize sizeHint() const override { return minimumSizeHint(); }

protected:
    QString helpAt(QPoint at) const override; // names are cut off
    QString textOf(int position) const override;
    void aim(int position) override;
    void putDown(int position) override { m_editor.document.drop(position); }
    void letGo() override { m_editor.document.endDrag(); }
    void click(int position, Qt::KeyboardModifiers modifiers) override;
    void reach(int position, Qt::KeyboardModifiers modifiers) override;
    Action clearing(int position) override;
    void refresh() override;
    void resizeEvent(QResizeEvent *) override { arrange(); }

private:
    // Hides QWidget::show() within this class, so that one needs a qualified call.
    void show(const QList<ConsoleFader> &faders);
    void arrange();
    int columns(int width) const;
    bool isPreview() const { return m_editor.document.console().preview.has_value(); }

    ConsoleEditor &m_editor;
    // Holds whole modules only, so count() can be lower than the console's fader count.
    QList<ConsoleFader> m_faders;
    // The view is their Qt parent and deletes them with itself; refresh() deletes surplus ones
    // earlier.
    QList<ConsoleModule *> m_modules;
};
