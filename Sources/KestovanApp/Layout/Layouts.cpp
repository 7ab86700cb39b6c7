/*
 * Places items by their size hints: one layout leaves spare room empty at the end, the other
 * chooses between one row and two.
 */
#include "KestovanApp/Layout/Layouts.h"

void Stack::setGeometry(const QRect &rect)
{
    QRect used = rect;
    const Qt::Orientations grow = expandingDirections();
    const bool across = direction() == LeftToRight;
    // With a hint of 200 in a width of 500, the parts share 200 and the other 300 stay empty,
    // unless a part wants to expand.
    if (across && !(grow & Qt::Horizontal)) used.setWidth(qMin(rect.width(), sizeHint().width()));
    if (!across && !(grow & Qt::Vertical))
        used.setHeight(qMin(rect.height(), hasHeightForWidth() ? heightForWidth(rect.width())
                                                               : sizeHint().height()));
    QBoxLayout::setGeometry(used);
}

static int heightOf(QLayoutItem *item, int width)
{
    return item->hasHeightForWidth() ? item->heightForWidth(width) : item->sizeHint().height();
}

// Measures with the same place() that setGeometry() moves with, so the height asked for and the
// arrangement agree.
int BesideLayout::heightForWidth(int width) const
{
    const QMargins margins = contentsMargins();
    return place({0, 0, width - margins.left() - margins.right(), 0}, false) + margins.top() +
           margins.bottom();
}

QSize BesideLayout::minimumSize() const
{
    QSize size;
    for (QLayoutItem *item : m_items)
        size = size.expandedTo(item->minimumSize());
    return size.grownBy(contentsMargins());
}

QSize BesideLayout::sizeHint() const
{
    // Begins one gap below zero, as two items have one gap: widths 100 and 50 with a spacing of 10
    // give 160.
    int width = -spacing(), height = 0;
    for (QLayoutItem *item : m_items) {
        width += item->sizeHint().width() + spacing();
        height = qMax(height, item->sizeHint().height());
    }
    return QSize(width, height).grownBy(contentsMargins());
}

void BesideLayout::setGeometry(const QRect &rect)
{
    QLayout::setGeometry(rect);
    place(rect.marginsRemoved(contentsMargins()), true);
}

int BesideLayout::place(const QRect &rect, bool move) const
{
    if (m_items.size() < 2) return 0;
    QLayoutItem *first = m_items[0], *second = m_items[1];
    const int wanted = first->sizeHint().width(), trailing = second->sizeHint().width();
    // In a width of 500 with a trailing 80 and a spacing of 10, the room is 400. A first item that
    // wraps may want up to 720 and still stand beside; one that doesn't wrap goes above from 401
    // on.
    const int room = rect.width() - trailing - 2 * spacing();
    // Words in two lines beside it are as good as one.
    const bool beside =
        wanted <= room || (first->hasHeightForWidth() && room >= 320 && wanted <= 1.8 * room);
    const int width = beside ? room : rect.width();
    const int leading = heightOf(first, width), row = second->sizeHint().height();
    const int height = beside ? qMax(leading, row) : leading + spacing() + row;
    if (!move) return height;
    first->setGeometry({rect.x(), rect.y(), width, beside ? height : leading});
    const int end = qMin(trailing, rect.width());
    // QRect::right() is the last pixel inside, hence the 1.
    second->setGeometry({rect.right() + 1 - end,
                         beside ? rect.y() + (height - row) / 2 : rect.y() + leading + spacing(),
                         end, row});
    return height;
}
