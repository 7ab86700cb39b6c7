/*
 * A popup that shows parts in a Pane beside its anchor, with an arrow pointing to it. While it is
 * hidden, set() merely keeps the parts; open() makes the pane, fills it, places the window, shows
 * it and finds a place for the keyboard. place() decides between above and below, and paintEvent()
 * draws the arrow to match.
 */
#include "KestovanApp/Layout/Popover.h"

#include "KestovanApp/Layout/FieldView.h"
#include "KestovanApp/Layout/Pane.h"

#include <QPainter>
#include <QPainterPath>
#include <QPointer>
#include <QScreen>

static constexpr int arrow = 8, inset = 14;

Popover::Popover(QWidget *anchor)
    : QWidget(anchor, Qt::Popup | Qt::FramelessWindowHint | Qt::NoDropShadowWindowHint),
      m_anchor(anchor)
{
    setAttribute(Qt::WA_TranslucentBackground);
}

void Popover::set(const QList<Part> &parts)
{
    m_parts = parts;
    if (!isVisible()) return;
    if (parts.isEmpty()) {
        close();
    } else {
        m_pane->set({.parts = parts});
        place();
    }
}

void Popover::open()
{
    if (!m_pane) m_pane = new Pane(this);
    m_pane->set({.parts = m_parts});
    place();
    show();
    m_pane->focusFirst();
    if (!focusWidget()) focusNextChild(); // somebody has asked for it
}

void Popover::finish()
{
    // What a field's end sets off may delete this popover, hence the check before close().
    const QPointer<Popover> here = this;
    for (auto *child : findChildren<QWidget *>())
        if (auto *field = dynamic_cast<FieldView *>(child)) field->finish();
    if (here) close();
}

void Popover::place()
{
    // Comes before measuring, as it fixes the heights of scrolling parts.
    m_pane->fitScrolling(m_pane->sizeHint().width(), 320);
    const QSize content = m_pane->fitting(m_pane->sizeHint().width());
    const QSize all = content + QSize(2 * inset, 2 * inset + arrow);
    const QRect screen = m_anchor->screen()->availableGeometry();
    const QRect anchor(m_anchor->mapToGlobal(QPoint()), m_anchor->size());
    // Above only when it doesn't fit below and does fit above. With the anchor from 820 to 850 on
    // a screen from 0 to 900, a height of 136 goes above.
    m_above = anchor.bottom() + all.height() > screen.bottom() &&
              anchor.top() - all.height() >= screen.top();
    // qBound() needs an upper end no less than the lower one, even when the popover is wider than
    // the screen.
    const int left = qBound(screen.left(), anchor.center().x() - all.width() / 2,
                            qMax(screen.left(), screen.right() - all.width()));
    setGeometry({{left, m_above ? anchor.top() - all.height() : anchor.bottom() + 1}, all});
    m_pane->setGeometry({{inset, inset + (m_above ? 0 : arrow)}, content});
}

void Popover::paintEvent(QPaintEvent *)
{
    const Theme &theme = Theme::of();
    const QRectF body =
        QRectF(rect()).adjusted(0.5, m_above ? 0.5 : arrow, -0.5, m_above ? -arrow : -0.5);
    const double tip = m_above ? height() - 0.5 : 0.5,
                 foot = m_above ? body.bottom() - 1 : body.top() + 1;
    // Taken from the anchor, so the tip still points there when the screen's edge has pushed the
    // window aside.
    const double x = m_anchor->mapToGlobal(QPoint(m_anchor->width() / 2, 0)).x() - this->x();
    QPainterPath shape, point;
    shape.addRoundedRect(body, Theme::panelRadius, Theme::panelRadius);
    point.addPolygon(QPolygonF{{x - arrow, foot}, {x, tip}, {x + arrow, foot}});
    QPainter painter(this);
    painter.setRenderHint(QPainter::Antialiasing);
    painter.setPen(theme.edge);
    painter.setBrush(theme.popup);
    painter.drawPath(shape.united(point));
}
