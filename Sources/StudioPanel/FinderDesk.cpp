/*
 * Draws the studio's screens and Finder windows scaled down into a small widget and turns the
 * mouse back into Finder calls. Both directions go through toWidget(), which is worked out anew
 * from the screens and the widget's size, so painting and hit testing agree. A press notes a drag,
 * moves place the window from what was noted, and the Finder's change event brings the repaint.
 */
#include "StudioPanel/FinderDesk.h"

#include <QMouseEvent>
#include <QPainter>

FinderDesk::FinderDesk(Studio &studio, QWidget *parent) : QWidget(parent), m_studio(studio)
{
    // With the size hint as the maximum, the height is fixed at 170 and the width lies between 280
    // and 350.
    setMinimumSize(280, sizeHint().height());
    setMaximumSize(sizeHint());
    m_changes = studio.finder.changed.subscribe([this] { update(); });
}

// Screen frames count upwards from the bottom, the Finder's points downwards from the top of the
// first screen. If that one is 1440 high, a frame at y 0 that is 1080 high starts at 1440 - 0 -
// 1080 = 360.
QList<QRectF> FinderDesk::screens() const
{
    QList<QRectF> all;
    for (const Screen &screen : m_studio.screens.screens) {
        const double height = m_studio.screens.screens.first().frame.height();
        all << QRectF(screen.frame.x(), height - screen.frame.y() - screen.frame.height(),
                      screen.frame.width(), screen.frame.height());
    }
    return all;
}

QTransform FinderDesk::toWidget() const
{
    QRectF all;
    for (const QRectF &screen : screens())
        all |= screen;
    // Without screens there is nothing to divide by; the transform then changes nothing.
    if (all.isEmpty()) return {};
    // The smaller of the two scales, so that both directions fit.
    const double scale = std::min(width() / all.width(), height() / all.height());
    // A point is moved first and scaled afterwards, which puts the upper left corner of all
    // screens at 0, 0.
    return QTransform::fromScale(scale, scale).translate(-all.x(), -all.y());
}

// Where each tab's name stands, in the widget.
QList<std::pair<StudioFinder::Tab, QRectF>>
FinderDesk::tabs(const StudioFinder::Window &window) const
{
    QRectF bar = toWidget().mapRect(QRectF(window.bounds));
    // Set after mapping, so tabs stay 16 high in the widget whatever the scale. The width is
    // shared equally: three tabs on a bar 120 wide get 40 each.
    bar.setHeight(16);
    bar.setWidth(bar.width() / double(window.tabs.size()));
    QList<std::pair<StudioFinder::Tab, QRectF>> all;
    for (const StudioFinder::Tab &tab : window.tabs) {
        all.append({tab, bar});
        bar.moveLeft(bar.right());
    }
    return all;
}

void FinderDesk::paintEvent(QPaintEvent *)
{
    QPainter painter(this);
    for (const QRectF &screen : screens())
        painter.fillRect(toWidget().mapRect(screen).adjusted(1, 1, -1, -1), QColor("#8fa3b5"));
    QList<StudioFinder::Window> windows = m_studio.finder.windows();
    // The list has the front window first; painted last, it covers the others.
    std::reverse(windows.begin(), windows.end());
    const QString disk = m_studio.places.startupVolume();
    for (const StudioFinder::Window &window : windows) {
        painter.setPen(QColor("#5a6570"));
        painter.setBrush(Qt::white);
        painter.drawRect(toWidget().mapRect(QRectF(window.bounds)));
        for (const auto &[tab, place] : tabs(window)) {
            const bool shown = tab == window.tabs[window.shown];
            painter.fillRect(place.adjusted(1, 1, 0, 0), QColor(shown ? "#dfe6da" : "#b9c2b4"));
            painter.setPen(Qt::black);
            const QRectF words = place.adjusted(3, 0, -2, 0);
            painter.drawText(words, Qt::AlignVCenter,
                             painter.fontMetrics().elidedText(tab.name(disk), Qt::ElideRight,
                                                              int(words.width())));
        }
    }
}

// The first hit is the frontmost window there, by the same order.
std::optional<StudioFinder::Window> FinderDesk::windowAt(const QPointF &place) const
{
    for (const StudioFinder::Window &window : m_studio.finder.windows())
        if (toWidget().mapRect(QRectF(window.bounds)).contains(place)) return window;
    return {};
}

void FinderDesk::mousePressEvent(QMouseEvent *event)
{
    m_drag.reset();
    const auto window = windowAt(event->position());
    if (!window) return;
    // A press below the tabs keeps the tab that is shown; one on a tab picks that.
    int shown = window->tabs[window->shown].id;
    for (const auto &[tab, place] : tabs(*window))
        if (place.contains(event->position())) shown = tab.id;
    const QPointF corner = toWidget().map(QRectF(window->bounds).bottomRight());
    // The distance is the sum of both directions: 6 across and 7 up make 13 and resize, 7 and 7
    // make 14 and move.
    const bool resizes = (corner - event->position()).manhattanLength() < 14;
    m_drag = Drag{shown, window->bounds, event->position(), resizes};
    m_studio.finder.show(shown);
}

void FinderDesk::mouseMoveEvent(QMouseEvent *event)
{
    if (!m_drag) return;
    // Measured from the press, not from the last move, so rounding doesn't add up. At a scale of
    // 0.1, 12 pixels are 120 points.
    const QPointF by = (event->position() - m_drag->from) / toWidget().m11();
    QRect bounds = m_drag->bounds;
    if (m_drag->resizes)
        bounds.setSize(
            (bounds.size() + QSize(int(by.x()), int(by.y()))).expandedTo(QSize(300, 200)));
    else
        bounds.translate(by.toPoint());
    m_studio.finder.place(m_drag->tab, bounds);
}

// Qt sends this in place of the second press, so the first one has already shown the tab under the
// pointer, and that is the one closed. The drag is dropped so that a move before the release
// doesn't place a closed tab.
void FinderDesk::mouseDoubleClickEvent(QMouseEvent *event)
{
    m_drag.reset();
    if (const auto window = windowAt(event->position()))
        m_studio.finder.close(window->tabs[window->shown].id);
}
