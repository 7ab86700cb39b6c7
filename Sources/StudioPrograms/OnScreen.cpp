/*
 * Ties one program's seat in the studio to real windows. Focus changes in the whole process are
 * filtered down to this program's windows, and the last one focused is remembered; sheets and
 * raising both start from it. The window list comes from the program through a callback and is
 * empty until that is set.
 */
#include "StudioPrograms/OnScreen.h"

#include <QClipboard>
#include <QWindow>

OnScreen::OnScreen(Studio &studio, const QString &bundle)
    : m_sheets(studio.files, studio.places, studio.workspace, studio.background, studio.clock),
      m_seat(studio, bundle, m_sheets)
{
    m_sheets.window = [this] { return front(); };
    m_seat.application.onCopy = [](const QString &text) {
        QGuiApplication::clipboard()->setText(text);
    };
    m_seat.application.onRaise = [this] { raise(); };
    QObject::connect(qApp, &QGuiApplication::focusWindowChanged, &m_context,
                     [this](const QWindow *window) { focused(window); });
}

// A sheet's window is one of its program's.
void OnScreen::focused(const QWindow *window)
{
    // Null, when no window has the focus, ends the loop at once and leaves the remembered window
    // as it was.
    for (; window; window = window->transientParent())
        for (QWidget *own : windows())
            if (own->windowHandle() == window) {
                m_last = own;
                return m_seat.windowFocused();
            }
}

QWidget *OnScreen::front() const
{
    QWidget *front = m_last && m_last->isVisible() ? m_last.data() : nullptr;
    for (QWidget *own : windows())
        if (!front && own->isVisible()) front = own;
    // Climbs from a window to a visible dialog on it, then to one on that, until there is none;
    // among several on one window the last found wins.
    for (QWidget *above = front; above;) {
        front = above;
        above = nullptr;
        for (auto *sheet : front->findChildren<QDialog *>(QString(), Qt::FindDirectChildrenOnly))
            if (sheet->isVisible()) above = sheet;
    }
    return front;
}

void OnScreen::raise()
{
    for (QWidget *own : windows())
        if (own->isVisible()) own->raise();
    if (QWidget *first = front()) {
        // Only this window is brought back from being minimized. It is raised last, to stand above
        // the others.
        first->setWindowState(first->windowState() & ~Qt::WindowMinimized);
        first->raise();
        first->activateWindow();
    }
}
