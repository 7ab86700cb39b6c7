#pragma once

#include "KestovanKit/ProTools/PrefsControl.h"
#include "KestovanKit/ProTools/ProToolsAccess.h"

// One control of a window as it was read.
struct ShownControl {
    Element element;
    int depth = 0; // 1: in the window itself
    QString role;
    std::optional<QString> title, value, description; // a number's value as text
    std::optional<bool> enabled;
    std::optional<QRectF> frame;
};

// What a window showed at one moment, each control before those inside it.
class WindowPage {
public:
    // Down to 12 levels. These throw PrefsError when Pro Tools stops answering.
    static WindowPage read(const AppAccess &access, const Element &window);
    // Only the buttons and tabs, which takes few questions.
    static WindowPage outline(const AppAccess &access, const Element &window);
    bool isOutline() const { return m_isOutline; }
    // The same page with this control, and what lies in it, as they are now.
    WindowPage withFresh(const AppAccess &access, const Element &control) const;

    const QList<ShownControl> &controls() const { return m_controls; }

    // Nothing when there is none.
    const ShownControl *button(const QString &title) const;
    const ShownControl *tab(const QString &title) const; // its title may go on

    // For a radio setting its group of buttons. Throws PrefsError.
    const ShownControl &find(const PrefsReading &wanted) const;
    // The options of a radio group, or the items of an open pop-up menu.
    QList<ShownControl> choices(const ShownControl &of) const;
    QString shown(const ShownControl &control) const;

private:
    using Range = std::pair<qsizetype, qsizetype>;
    Range inside(qsizetype container) const;
    Range section(const std::optional<QString> &title) const;
    const ShownControl *after(const ShownControl &label) const;
    bool isOnLine(const ShownControl &control, const std::optional<QString> &text) const;

    qsizetype indexOf(const Element &control) const; // -1: not on the page

    QList<ShownControl> m_controls;
    bool m_isOutline = false;
};
