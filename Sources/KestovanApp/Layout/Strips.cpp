#include "KestovanApp/Layout/Strips.h"

#include "KestovanApp/Layout/Symbol.h"

#include <QPainter>
#include <QPainterPath>
#include <QTextLayout>

namespace {

// Draws at most so many lines, the last one cut; gives the height used.
double lines(QPainter *painter, const QRectF &where, const QString &text, int most)
{
    const QFontMetricsF metrics(painter->font());
    QTextLayout layout(text, painter->font());
    QTextOption option;
    option.setWrapMode(QTextOption::WrapAtWordBoundaryOrAnywhere);
    layout.setTextOption(option);
    layout.beginLayout();
    double top = 0;
    for (int i = 0; i < most; ++i, top += metrics.height()) {
        QTextLine line = layout.createLine();
        if (!line.isValid()) break;
        line.setLineWidth(where.width());
        const QString rest = text.mid(line.textStart());
        const bool cut = i == most - 1 && line.textLength() < rest.size();
        const QString shown = cut ? metrics.elidedText(rest, Qt::ElideRight, where.width())
                                  : rest.left(line.textLength());
        painter->drawText(QPointF(where.left(), where.top() + top + metrics.ascent()), shown);
    }
    layout.endLayout();
    return top;
}

} // namespace

void drawStrip(QPainter *painter, const QRectF &where, const Strip &strip, const Theme &theme)
{
    painter->save();
    painter->setRenderHint(QPainter::Antialiasing);
    QPainterPath shape;
    shape.addRoundedRect(where, 7, 7);
    painter->fillPath(shape, theme.panel);
    if (strip.washed) painter->fillPath(shape, washed(theme.attention, 0.14));
    if (strip.preview)
        painter->fillPath(shape, washed(theme.star, strip.name.isEmpty() ? 0.04 : 0.12));
    painter->setClipPath(shape);
    const double opacity = strip.dimmed ? 0.4 : 1;
    QColor bar = strip.colour.isValid() ? strip.colour : QColor(128, 128, 128, 76);
    bar.setAlphaF(bar.alphaF() * float(opacity));
    painter->fillRect(QRectF(where.left(), where.bottom() - 5, where.width(), 5), bar);

    QRectF inside = where.adjusted(5, 5, -4, -6);
    painter->setFont(Theme::font(Theme::Text::Small));
    painter->setPen(theme.secondary);
    painter->drawText(inside, QString::number(strip.number));
    if (strip.locked)
        drawSymbol(painter, "lock.fill", {inside.right() - 9, inside.top() + 1, 9, 9},
                   strip.dimmed || strip.washed ? theme.attention : theme.secondary);
    inside.setTop(inside.top() + 16);
    QFont name = Theme::font(Theme::Text::Small);
    name.setWeight(QFont::DemiBold);
    // A long word is narrowed a little before it breaks.
    double longest = 0;
    for (const QString &word : strip.name.split(' '))
        longest = qMax(longest, QFontMetricsF(name).horizontalAdvance(word) + 1);
    if (longest > inside.width()) name.setStretch(qMax(82, int(100 * inside.width() / longest)));
    painter->setFont(name);
    painter->setPen(strip.name.isEmpty() ? theme.faint
                    : strip.dimmed       ? theme.secondary
                                         : theme.text);
    inside.setTop(inside.top() +
                  lines(painter, inside, strip.name.isEmpty() ? strip.placeholder : strip.name, 3) +
                  2);
    painter->setFont(Theme::font(Theme::Text::Small));
    painter->setPen(theme.secondary);
    if (!strip.kind.isEmpty())
        inside.setTop(inside.top() + lines(painter, inside, strip.kind, 1) + 2);
    painter->setPen(theme.attention);
    if (!strip.note.isEmpty()) lines(painter, inside, strip.note, 2);

    painter->setClipping(false);
    const bool strong = strip.selected || strip.landing;
    QPen pen(strip.landing    ? theme.link
             : strip.selected ? theme.text
             : strip.preview  ? washed(theme.star, 0.7)
                              : washed(theme.secondary, strip.dimmed ? 0.6 : 0.35),
             strong ? 2 : 1);
    if (strip.landing || strip.dimmed) pen.setDashPattern({4.0 / pen.widthF(), 3.0 / pen.widthF()});
    painter->setPen(pen);
    painter->setBrush(Qt::NoBrush);
    const double inset = pen.widthF() / 2;
    painter->drawRoundedRect(where.adjusted(inset, inset, -inset, -inset), 7 - inset, 7 - inset);
    if (strip.focused) {
        painter->setPen(QPen(washed(theme.link, 0.6), 3));
        painter->drawRoundedRect(where.adjusted(-2, -2, 2, 2), 8, 8);
    }
    painter->restore();
}

void ConsoleModule::show(const QString &title, const QList<Strip> &strips, bool preview)
{
    if (title == m_title && strips == m_strips && preview == m_preview) return;
    m_title = title;
    m_strips = strips;
    m_preview = preview;
    setMinimumSize(400, 142);
    update();
}

QRectF ConsoleModule::place(int strip) const
{
    const double width = (QWidget::width() - 20 - 7 * 5) / 8.0;
    return {10 + strip * (width + 5), 30, width, height() - 40.0};
}

int ConsoleModule::stripAt(QPoint at) const
{
    for (int i = 0; i < m_strips.size(); ++i)
        if (place(i).contains(at)) return i;
    return -1;
}

void ConsoleModule::paintEvent(QPaintEvent *)
{
    const Theme &theme = Theme::of(palette());
    QPainter painter(this);
    painter.setRenderHint(QPainter::Antialiasing);
    painter.setPen(Qt::NoPen);
    painter.setBrush(m_preview ? washed(theme.star, 0.12) : washed(theme.fill, 0.6));
    painter.drawRoundedRect(rect(), 14, 14);
    QFont font = Theme::font(Theme::Text::Secondary);
    font.setWeight(QFont::DemiBold);
    painter.setFont(font);
    painter.setPen(theme.secondary);
    painter.drawText(QRect(12, 8, width() - 24, 16), Qt::AlignVCenter, m_title);
    for (int i = 0; i < m_strips.size(); ++i)
        drawStrip(&painter, place(i), m_strips[i], theme);
}
