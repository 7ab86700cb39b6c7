/*
 * Gives widgets their accessible names and sends an alert for those to be spoken: when they are
 * shown in an open window or, with Aloud::Always, when the name changes.
 */
#include "KestovanApp/Layout/Aloud.h"

#include <QAccessible>
#include <QEvent>
#include <QWindow>

namespace {

void say(QWidget *widget)
{
    if (!QAccessible::isActive() || widget->accessibleName().isEmpty()) return;
    QAccessibleEvent told(widget, QAccessible::Alert);
    QAccessible::updateAccessibility(&told);
}

// What comes into a window that is open. One that opens is read anyway.
struct Coming : QObject {
    bool eventFilter(QObject *widget, QEvent *event) override
    {
        // Spontaneous shows come from the window system, as when a minimized window returns, and
        // aren't news.
        if (event->type() != QEvent::Show || event->spontaneous()) return false;
        auto *shown = static_cast<QWidget *>(widget);
        const QWindow *window = shown->window()->windowHandle();
        if (window && window->isVisible()) say(shown);
        return false;
    }
};

} // namespace

void tellName(QWidget *widget, const QString &name, Aloud aloud)
{
    static Coming coming;
    // Taken off first, so that the filter follows the latest aloud and sits on the widget at most
    // once.
    widget->removeEventFilter(&coming);
    if (aloud != Aloud::Never) widget->installEventFilter(&coming);
    if (widget->accessibleName() == name) return; // Qt would tell it again
    widget->setAccessibleName(name);
    if (aloud == Aloud::Always && widget->isVisible()) say(widget);
}
