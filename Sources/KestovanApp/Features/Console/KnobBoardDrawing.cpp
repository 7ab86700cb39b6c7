/*
 * Paints the knob board from the cells, texts and rules that arrange() has already placed, so
 * nothing is laid out here. paintEvent() draws captions and rules, then the cells through
 * drawCell(), which picks a knob or a fader shape and puts the words beneath it. The carried cell
 * is held back so that it can be drawn last, over the others.
 */
#include "KestovanApp/Features/Console/KnobBoard.h"

#include <QPainter>

// A null knob stands for an empty place and gets only a pale circle. The small dot at the lower
// right appears when the knob has a pmValue.
static void drawKnob(QPainter &painter, QPointF centre, const KnobMap::Knob *knob)
{
    const Theme &theme = Theme::of();
    painter.setBrush(knob ? washed(theme.accent, 0.18) : washed(theme.secondary, 0.08));
    painter.setPen(QPen(knob ? washed(theme.link, 0.8) : washed(theme.secondary, 0.25), 1.5));
    painter.drawEllipse(centre, 13.2, 13.2);
    if (!knob) return;
    painter.setPen(QPen(theme.link, 2, Qt::SolidLine, Qt::RoundCap));
    painter.drawLine(centre - QPointF(0, 9.5), centre - QPointF(0, 2.5));
    if (!knob->pmValue) return;
    painter.setPen(Qt::NoPen);
    painter.setBrush(theme.secondary);
    painter.drawEllipse(centre + QPointF(11, 11), 2, 2);
}

// The cap sits at a fixed spot just below the middle of the groove; only its colour tells whether
// the fader is set.
static void drawFader(QPainter &painter, QPointF centre, bool isSet)
{
    const Theme &theme = Theme::of();
    painter.setPen(Qt::NoPen);
    painter.setBrush(washed(theme.secondary, 0.25));
    painter.drawRoundedRect(QRectF(centre.x() - 2, centre.y() - 32, 4, 64), 2, 2);
    painter.setBrush(isSet ? theme.accent : washed(theme.secondary, 0.3));
    painter.drawRoundedRect(QRectF(centre.x() - 11, centre.y() + 2, 22, 12), 3, 3);
}

// A text that fits, or has one line to fill, is elided at the right. Otherwise it wraps and may
// run past its lines, so the caller has to clip it.
static void drawWords(QPainter &painter, const QRect &where, const QString &text, int lines)
{
    const int height = painter.fontMetrics().height();
    const bool fits = painter.fontMetrics().horizontalAdvance(text) <= where.width();
    if (lines == 1 || fits) {
        painter.drawText(where, Qt::AlignHCenter | Qt::AlignTop,
                         painter.fontMetrics().elidedText(text, Qt::ElideRight, where.width()));
        return;
    }
    painter.drawText(QRect(where.topLeft(), QSize(where.width(), lines * height)),
                     Qt::AlignHCenter | Qt::AlignTop | Qt::TextWordWrap | Qt::TextDontClip, text);
}

void KnobBoard::drawCell(QPainter &painter, int index) const
{
    const Cell &cell = m_cells[index];
    const Theme &theme = Theme::of();
    const QRect where = cell.where;
    const bool ring = showsCurrent(index);
    // The target is filled and the current cell ringed; a cell that is both gets both.
    if (index == m_target || ring) {
        painter.setBrush(index == m_target ? washed(theme.accent, 0.25) : QColor(Qt::transparent));
        painter.setPen(ring ? QPen(washed(theme.link, 0.6), 2) : QPen(Qt::NoPen));
        painter.drawRoundedRect(where.adjusted(1, 1, -1, -1), 6, 6);
    }
    // The height kept for the shape: a knob's centre lies 17 below the cell's top and a fader's
    // 37, and the words start 6 below the shape's height.
    const int shape = cell.isFader() ? 68 : 28;
    const QPointF centre(where.center().x() + 0.5, where.top() + 3 + shape / 2.0);
    if (cell.isFader())
        drawFader(painter, centre, cell.knob.has_value());
    else
        drawKnob(painter, centre, cell.knob ? &*cell.knob : nullptr);

    QFont font = Theme::font(Theme::Text::Small);
    painter.setFont(font);
    painter.setPen(cell.knob ? theme.text : theme.faint);
    QRect words(where.left() + 2, where.top() + 6 + shape, where.width() - 4,
                2 * painter.fontMetrics().lineSpacing() + 3);
    painter.save();
    // Cuts off a third wrapped line. The restore afterwards lifts the clip, or the "Sel:" line
    // below this rectangle would not show.
    painter.setClipRect(words, Qt::IntersectClip);
    drawWords(painter, words, cell.knob ? cell.knob->shownName() : "–", 2);
    painter.restore();
    const auto peer = cell.knob ? cell.knob->shownPeer() : std::nullopt;
    if (!peer) return;
    painter.setPen(theme.secondary);
    words.moveTop(words.bottom() + 1);
    drawWords(painter, words, "Sel: " + *peer, 1);
}

void KnobBoard::paintEvent(QPaintEvent *)
{
    const Theme &theme = Theme::of();
    QPainter painter(this);
    painter.setRenderHint(QPainter::Antialiasing);
    for (const Text &text : m_texts) {
        painter.setFont(Theme::font(text.size));
        painter.setPen(theme.secondary);
        painter.drawText(text.where, Qt::AlignVCenter | Qt::TextSingleLine, text.text);
    }
    for (const int rule : m_rules)
        painter.fillRect(0, rule, width(), 1, theme.line);
    // With the mouse, the place the knob was taken from stays blank while it is carried.
    for (int i = 0; i < count(); ++i)
        if (i != m_carried) drawCell(painter, i);
    // What is carried by keys lies over its target; the mouse has a picture of it.
    if (m_carried < 0 || !isByKeys()) return;
    painter.setOpacity(0.7);
    // Moves the painter by the distance between the two centres, so the cell is drawn as if at
    // home yet lands on the target. Without a target it stays in its own place.
    if (m_target >= 0)
        painter.translate(m_cells[m_target].where.center() - m_cells[m_carried].where.center());
    drawCell(painter, m_carried);
}
