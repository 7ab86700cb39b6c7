#include "KestovanApp/Layout/SheetView.h"

#include "KestovanApp/Layout/Pane.h"
#include "KestovanApp/Layout/Pieces.h"

#include <QCloseEvent>
#include <QScreen>

static Group described(const Sheet &sheet)
{
    QList<Part> parts{Line{.text = sheet.title, .size = Theme::Text::Title}};
    if (!sheet.text.isEmpty()) parts << Group{.parts = {Line{sheet.text}}, .scrolls = true};
    if (!sheet.content.isEmpty()) parts << Space{1} << sheet.content;
    QList<Part> buttons(sheet.leading.begin(), sheet.leading.end());
    buttons << Space{};
    for (const Action &action : sheet.buttons)
        buttons << action;
    parts << Space{Theme::step} << Part(row(buttons), "buttons");
    return {.parts = parts, .margins = {20, 20, 20, Theme::margin}};
}

SheetView::SheetView(QWidget *window) : QDialog(window), m_pane(new Pane(this))
{
    setWindowModality(window ? Qt::WindowModal : Qt::ApplicationModal);
    setWindowFlag(Qt::Sheet, window);
    setWindowFlag(Qt::WindowStaysOnTopHint, !window);
    setFocusPolicy(Qt::ClickFocus);
}

void SheetView::set(const std::optional<Sheet> &sheet)
{
    if (!sheet) {
        hide();
        return m_pane->set({}); // the next one begins anew, not where a list was left
    }
    m_now = *sheet;
    setWindowTitle(sheet->title);
    setAccessibleDescription(sheet->text);
    m_pane->set(described(*sheet));
    const int width = qMax(sheet->width, m_pane->minimumSizeHint().width());
    // The text alone gives way, so that the buttons stay on the screen.
    m_pane->fitScrolling(width - 40, screen()->availableGeometry().height() / 2);
    m_pane->setFixedSize(m_pane->fitting(width));
    setFixedSize(m_pane->size());
    if (isVisible()) return;
    open();
    setFocus(); // on no button: it may come while somebody types a space elsewhere
    m_pane->focusFirst();
}

// The state decides whether it goes.
void SheetView::reject()
{
    const auto cancel = m_now.cancel;
    if (cancel) cancel();
}

void SheetView::closeEvent(QCloseEvent *event)
{
    event->ignore();
    reject();
}

// A click on the window behind it would leave the keyboard dead.
void SheetView::changeEvent(QEvent *event)
{
    QDialog::changeEvent(event);
    if (event->type() != QEvent::ActivationChange || !parentWidget()) return;
    if (isVisible() && parentWidget()->isActiveWindow()) activateWindow();
}
