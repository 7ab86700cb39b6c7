/*
 * Paints a titled panel with a row of strips. ConsoleModule::show() stores the strips and asks for
 * a repaint of those that changed, and paintEvent() hands the ones in the damaged region to
 * drawStrip(). Two caches save work between paints: lines() keeps shaped text, and stamp() keeps
 * rounded shapes as pixmaps. Whatever alters how a text or shape looks has to be part of its key,
 * or a stale one is drawn.
 */
#include "KestovanApp/Layout/Strips.h"

#include "KestovanApp/Layout/Symbol.h"

#include <QCache>
#include <QPaintEvent>
#include <QPainter>
#include <QPixmapCache>
#include <QStaticText>
#include <QTextLayout>

namespace {

bool breaksNoWord(const QString &text, const QFont &font, double width)
{
    QTextLayout layout(text, font); // a word that is too long sticks out
    bool fits = true;
    layout.beginLayout();
    for (QTextLine line = layout.createLine(); line.isValid(); line = layout.createLine()) {
        // The width settles where this line ends, and so where the next one starts.
        line.setLineWidth(width);
        fits = fits && line.naturalTextWidth() <= width;
    }
    layout.endLayout();
    return fits;
}

// A long word is narrowed to fit. One that can't breaks as wide as it is: so more than its last
// letter goes to the next line.
QFont fitted(const QFont &font, const QString &text, double width)
{
    QFont narrowed = font;
    // Seven tries, from 100 down to 70; the first that fits is the least narrowed.
    for (int stretch = 100; stretch >= 70; stretch -= 5) {
        narrowed.setStretch(stretch);
        if (breaksNoWord(text, narrowed, width)) return narrowed;
    }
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
        // Does the shaping now, with the font that lines() sets before it draws; another font
        // there would mean shaping again.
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
        // All that is left, not just this line, so that the last line is filled up to its
        // ellipsis. If a text needs five lines and three are allowed, the third is cut from the
        // words of lines three to five.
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
    // Each entry costs 1, so this holds up to 2000 texts and owns them; those unused the longest
    // go first.
    static QCache<QString, Shaped> cache(2000);
    const QFont font = painter->font();
    // The height of the place is left out, since shape() doesn't depend on it.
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

// Qt hands tall rounded shapes to other threads and waits for them, each time: these are drawn
// once.
template <class Draw>
void stamp(QPainter *painter, const QRect &where, const QString &look, Draw draw)
{
    const double ratio = painter->device()->devicePixelRatioF();
    const QString key =
        QString("strips %1 %2 %3 %4").arg(look).arg(where.width()).arg(where.height()).arg(ratio);
    QPixmap picture;
    if (!QPixmapCache::find(key, &picture)) {
        // Sized in device pixels: at a ratio of 2, a shape of 40 by 100 gets a picture of 80 by
        // 200. With the ratio set on it, the drawing goes on in the widget's units.
        picture = QPixmap(where.size() * ratio);
        picture.setDevicePixelRatio(ratio);
        picture.fill(Qt::transparent);
        QPainter inside(&picture);
        inside.setRenderHint(QPainter::Antialiasing);
        draw(inside, QRectF({}, where.size()));
        // Painting has to end before the picture is shared with the cache.
        inside.end();
        QPixmapCache::insert(key, picture);
    }
    painter->drawPixmap(where.topLeft(), picture);
}

void fill(QPainter *painter, const QRect &where, double radius, const QColor &colour)
{
    // The name includes the alpha, which keeps washes of one colour in different strengths apart.
    const QString look = colour.name(QColor::HexArgb) + " in " + QString::number(radius);
    stamp(painter, where, look, [&](QPainter &inside, const QRectF &all) {
        inside.setPen(Qt::NoPen);
        inside.setBrush(colour);
        inside.drawRoundedRect(all, radius, radius);
    });
}

void outline(QPainter *painter, const QRect &where, const QColor &colour, int width, bool dashed)
{
    const QString look =
        colour.name(QColor::HexArgb) + QString::number(width) + (dashed ? "-" : "");
    stamp(painter, where, look, [&](QPainter &inside, const QRectF &all) {
        QPen pen(colour, width);
        // Qt counts dashes in pen widths. Dividing keeps them 4 long and 3 apart at any width: for
        // a pen of 2 the pattern is 2 and 1.5.
        if (dashed) pen.setDashPattern({4.0 / width, 3.0 / width});
        inside.setPen(pen);
        // A stroke lies half on each side of its path, so the path moves in by half the width, or
        // the picture's edge would cut it. For a pen of 2 the inset is 1 and the radius 6, which
        // leaves the outer corner at 7.
        const double inset = width / 2.0;
        inside.drawRoundedRect(all.adjusted(inset, inset, -inset, -inset), 7 - inset, 7 - inset);
    });
}

} // namespace

void drawStrip(QPainter *painter, const QRect &where, const Strip &strip, const Theme &theme)
{
    // The layers go from back to front: panel, washes, colour bar, words, outline, focus ring.
    // Most set a pen, brush or clip, which restore() undoes at the end.
    painter->save();
    painter->setRenderHint(QPainter::Antialiasing);
    fill(painter, where, 7, theme.panel);
    if (strip.washed) fill(painter, where, 7, washed(theme.attention, 0.14));
    if (strip.preview)
        fill(painter, where, 7, washed(theme.star, strip.name.isEmpty() ? 0.04 : 0.12));
    const double opacity = strip.dimmed ? 0.4 : 1;
    QColor bar = strip.colour.isValid() ? strip.colour : QColor(128, 128, 128, 76);
    // Scales the alpha that is there instead of replacing it: the grey's 76 becomes about 30 when
    // dimmed.
    bar.setAlphaF(bar.alphaF() * float(opacity));
    // Shows only the last five rows of a taller rounded shape, so that the bar follows the strip's
    // lower corners. bottom() is the last row itself: for a top of 30 and a height of 102 it is
    // 131, and the clip covers 127 to 131.
    painter->setClipRect(QRect(where.left(), where.bottom() - 4, where.width(), 5));
    painter->setPen(Qt::NoPen);
    painter->setBrush(bar);
    painter->drawRoundedRect(where.adjusted(0, where.height() - 14, 0, 0), 7, 7);
    // Takes the place of the bar's clip and keeps long words within the strip.
    painter->setClipRect(where);

    QRectF inside = QRectF(where).adjusted(5, 5, -4, -6);
    painter->setFont(Theme::font(Theme::Text::Small));
    painter->setPen(theme.secondary);
    lines(painter, inside, QString::number(strip.number), 1);
    if (strip.locked)
        drawSymbol(painter, "lock.fill", {inside.right() - 9, inside.top() + 1, 9, 9},
                   strip.dimmed || strip.washed ? theme.attention : theme.secondary);
    // A fixed step, so names start level in all strips; from here on each text moves the next one
    // down by the height it used.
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

    // The focus ring lies outside the strip and would be clipped away.
    painter->setClipping(false);
    const bool strong = strip.selected || strip.landing;
    // The first that holds wins: landing, then selected, then preview.
    const QColor edge = strip.landing    ? theme.link
                        : strip.selected ? theme.text
                        : strip.preview  ? washed(theme.star, 0.7)
                                         : washed(theme.secondary, strip.dimmed ? 0.6 : 0.35);
    outline(painter, where, edge, strong ? 2 : 1, strip.landing || strip.dimmed);
    if (strip.focused) {
        painter->setPen(QPen(washed(theme.link, 0.6), 3));
        painter->setBrush(Qt::NoBrush);
        painter->drawRoundedRect(QRectF(where).adjusted(-2, -2, 2, 2), 8, 8);
    }
    painter->restore();
}

void ConsoleModule::show(const QString &title, const QList<Strip> &strips, bool preview)
{
    // With another count the strips can't be compared one by one below, and a new title or preview
    // shows outside them, so any of these repaints everything.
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

QRect ConsoleModule::placeOf(int strip) const
{
    // Eight strips with gaps of 5 between margins of 10; the added 5 stands for the gap that the
    // last one doesn't need. Both edges are rounded, so the gaps stay exact and the widths differ
    // by a pixel: at a width of 400 the step is 48.125, strip 0 is 43 wide, and strip 3 runs from
    // 154 for 44.
    const double step = (width() - 20 + 5) / 8.0;
    const int left = qRound(10 + strip * step), next = qRound(10 + (strip + 1) * step);
    return {left, 30, next - left - 5, height() - 40};
}

QRect ConsoleModule::around(int strip) const
{
    // The ring's path lies 2 outside and its pen is 3 wide, so it reaches 3.5. With less than 4,
    // traces of it would stay behind when the focus leaves.
    return placeOf(strip).adjusted(-4, -4, 4, 4); // the focus ring
}

void ConsoleModule::paintEvent(QPaintEvent *event)
{
    const Theme &theme = Theme::of(palette());
    QPainter painter(this);
    fill(&painter, rect(), 14, m_preview ? washed(theme.star, 0.12) : washed(theme.fill, 0.6));
    QFont font = Theme::font(Theme::Text::Secondary);
    font.setWeight(QFont::DemiBold);
    painter.setFont(font);
    painter.setPen(theme.secondary);
    painter.drawText(QRect(12, 8, width() - 24, 16), Qt::AlignVCenter, m_title);
    // Tests the same area that show() asks to repaint, so a ring that reaches beyond its strip is
    // drawn too.
    for (int i = 0; i < m_strips.size(); ++i)
        if (event->region().intersects(around(i)))
            drawStrip(&painter, placeOf(i), m_strips[i], theme);
}
