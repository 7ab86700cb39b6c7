#include "KestovanApp/Layout/Strips.h"

#include "KestovanApp/Layout/Symbol.h"

#include <QCache>
#include <QPaintEvent>
#include <QPainter>
#include <QPainterPath>
#include <QStaticText>
#include <QTextLayout>

namespace {

// A long word is narrowed a little before it breaks.
QFont fitted(QFont font, const QString &name, double width)
{
    const QFontMetricsF metrics(font);
    if (metrics.horizontalAdvance(name) + 1 <= width) return font;
    double longest = 0;
    for (const QString &word : name.split(' '))
        longest = qMax(longest, metrics.horizontalAdvance(word) + 1);
    if (longest > width) font.setStretch(qMax(75, int(100 * width / longest)));
    return font;
}

// Shaping takes most of the time that a strip takes, and names come back with every layout.
struct Shaped {
    QFont font;
    QList<QStaticText> lines;
    double height = 0; // of one
};

// At most so many lines, the last one cut.
Shaped *shape(const QFont &wanted, const QString &text, double width, int most)
{
    const QFont font = fitted(wanted, text, width);
    const QFontMetricsF metrics(font);
    auto *shaped = new Shaped{font, {}, metrics.height()};
    const auto add = [&](const QString &line) {
        shaped->lines << QStaticText(line);
        shaped->lines.last().setTextFormat(Qt::PlainText);
        shaped->lines.last().prepare({}, font);
    };
    QTextLayout layout(text, font);
    QTextOption option;
    option.setWrapMode(QTextOption::WrapAtWordBoundaryOrAnywhere);
    layout.setTextOption(option);
    layout.beginLayout();
    for (int i = 0; i < most; ++i) {
        QTextLine line = layout.createLine();
        if (!line.isValid()) break;
        line.setLineWidth(width);
        const QString rest = text.mid(line.textStart());
        const bool cut = i == most - 1 && line.textLength() < rest.size();
        add(cut ? metrics.elidedText(rest, Qt::ElideRight, width) : rest.left(line.textLength()));
    }
    layout.endLayout();
    return shaped;
}

// Gives the height used.
double lines(QPainter *painter, const QRectF &where, const QString &text, int most)
{
    static QCache<QString, Shaped> cache(2000);
    const QFont font = painter->font();
    const QString key =
        font.key() + QString::number(where.width()) + ' ' + QString::number(most) + text;
    if (!cache.contains(key)) cache.insert(key, shape(font, text, where.width(), most));
    const Shaped *shaped = cache.object(key);
    painter->setFont(shaped->font);
    double top = where.top();
    for (const QStaticText &line : shaped->lines) {
        painter->drawStaticText(QPointF(where.left(), top), line);
        top += shaped->height;
    }
    return top - where.top();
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
    const double opacity = strip.dimmed ? 0.4 : 1;
    QColor bar = strip.colour.isValid() ? strip.colour : QColor(128, 128, 128, 76);
    bar.setAlphaF(bar.alphaF() * float(opacity));
    painter->setClipRect(QRectF(where.left(), where.bottom() - 5, where.width(), 5));
    painter->fillPath(shape, bar);
    painter->setClipRect(where);

    QRectF inside = where.adjusted(5, 5, -4, -6);
    painter->setFont(Theme::font(Theme::Text::Small));
    painter->setPen(theme.secondary);
    lines(painter, inside, QString::number(strip.number), 1);
    if (strip.locked)
        drawSymbol(painter, "lock.fill", {inside.right() - 9, inside.top() + 1, 9, 9},
                   strip.dimmed || strip.washed ? theme.attention : theme.secondary);
    inside.setTop(inside.top() + 16);
    QFont name = Theme::font(Theme::Text::Small);
    name.setWeight(QFont::DemiBold);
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
    const bool anew = title != m_title || preview != m_preview || strips.size() != m_strips.size();
    m_title = title;
    m_preview = preview;
    const QList<Strip> before = std::exchange(m_strips, strips);
    if (anew) {
        setMinimumSize(400, 142);
        return update();
    }
    for (int i = 0; i < strips.size(); ++i)
        if (strips[i] != before[i]) update(around(i));
}

QRectF ConsoleModule::place(int strip) const
{
    const double width = (QWidget::width() - 20 - 7 * 5) / 8.0;
    return {10 + strip * (width + 5), 30, width, height() - 40.0};
}

QRect ConsoleModule::around(int strip) const
{
    return place(strip).toAlignedRect().adjusted(-4, -4, 4, 4); // the focus ring
}

void ConsoleModule::paintEvent(QPaintEvent *event)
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
        if (event->region().intersects(around(i)))
            drawStrip(&painter, place(i), m_strips[i], theme);
}
