/*
 * Lays out, paints and hit-tests the cells of a row. Places turns a cell and its rectangle into
 * positions for the tick, number, swatch, icon, title, notes and trailing parts; painting, clicks,
 * tooltips and the editor's geometry go through it, so what is pressed is what was drawn. Storeys,
 * found from the row's first cell and the list's `width`, say whether trailing parts move below
 * the title. height() reads the same answer, so `width` has to be right before heights are asked
 * for. Ticks and presses leave through the functions `tick` and `press`, which the owner has to
 * set.
 */
#include "KestovanApp/Layout/RowDelegate.h"

#include "KestovanApp/Layout/RowModel.h"
#include "KestovanApp/Layout/Symbol.h"

#include <QAbstractItemView>
#include <QCache>
#include <QKeyEvent>
#include <QPainter>
#include <QToolTip>

namespace {

constexpr int side = 16, between = 10; // of a symbol or tick; of what stands in a row
constexpr int markSide = 14, afterMark = 5;

// The cast is unchecked, so an index has to be valid and belong directly to a RowModel: an invalid
// one has a null model, and one from a proxy would be read as the wrong type.
const RowModel &modelOf(const QModelIndex &index)
{
    return *static_cast<const RowModel *>(index.model());
}

// Shaping takes long, and the same words are measured whenever anything changes.
int advance(const QString &text, Theme::Text size)
{
    // Each entry costs 1, so at most 8000 widths are kept, and the least recently used go first.
    // The cache owns the ints and may delete one on a later insert, hence the return by value.
    static QCache<std::pair<int, QString>, int> known(8000);
    const std::pair key(int(size), text);
    if (!known.contains(key))
        known.insert(key, new int(QFontMetrics(Theme::font(size)).horizontalAdvance(text)));
    return *known.object(key);
}

// Only such parts are narrowed by widthsOf; controls and symbols keep their width.
bool isWords(const Trailing &part)
{
    return !part.isControl() && part.symbol.isEmpty();
}

// The first rule that fits wins, so a width given outright overrides the rest: words 100 wide with
// a width of 60 answer 60. For words this is the least they may be narrowed to, while widthsOf
// works out what they would like.
int widthOf(const Trailing &part)
{
    if (part.width) return part.width;
    if (part.checked) return side;
    if (part.run) return 24;
    if (!part.symbol.isEmpty()) return 14;
    // The 32 holds a menu's arrows and the space around them: text 100 wide gives 132, of which
    // drawTrailing leaves 112 to the text.
    return advance(part.text, part.size) + (part.menu ? 32 : 1);
}

// Six on either side of the text, which drawCapsule centres.
int capsuleWidth(const QString &text)
{
    return advance(text, Theme::Text::Small) + 12;
}

// Has to keep step with drawLines: the 15 for a symbol is its 11 and a gap of 4, and a mark takes
// 14 and 5. A title 100 wide with one mark wants 100 + 1 + 19 = 120. If this came out too small,
// the trailing parts would take room that the title needs.
int titleWidth(const Cell &cell)
{
    if (cell.lines.isEmpty()) return 0;
    const Line &title = cell.lines[0];
    int width =
        advance(title.text, title.size) + 1 + int(cell.marks.size()) * (markSide + afterMark);
    if (!title.symbol.isEmpty()) width += 15;
    for (const QString &capsule : cell.capsules)
        width += capsuleWidth(capsule) + 8;
    return width;
}

int lineHeight(qsizetype line)
{
    return line ? 15 : 18;
}

// QRect::center() rounds down, which the + 1 makes up for: in a row from 0 to 31 the centre is 15,
// and a size of 16 starts at 15 - 8 + 1 = 8, with 8 free on both sides.
QRectF middle(const QRect &in, double x, int size)
{
    const int top = in.center().y() - size / 2 + 1;
    return {x, double(top), double(size), double(size)};
}

// The widest note decides, since they stand under one another. Without notes this is 0, which
// never asks for a storey.
int notesWidth(const Cell &cell)
{
    int width = 0;
    for (const Line &line : cell.lines.mid(1))
        width = qMax(width, advance(line.text, Theme::Text::Secondary) + 1 +
                                (line.symbol.isEmpty() ? 0 : 15));
    return width;
}

// What stands at the trailing edge goes below a title, and above notes, that need its room.
struct Storeys {
    // With belowTitle alone the notes share the lower storey with the trailing parts; with both,
    // the order is title, parts, notes. With aboveNotes alone the parts stay beside the title and
    // the notes get the full width below.
    bool belowTitle = false, aboveNotes = false;
};

// Where the parts of a cell lie. Its title comes first: words at the trailing edge take what it
// leaves, down to their least.
struct Places {
    QRect inside, tick, number, title, notes;
    // Only where they start from the left; paint centres them in the height of `inside`.
    double swatch = 0, icon = 0;
    // In the order of the cell's trailing parts, so that one index fits both.
    QList<QRect> trailing;
    // What the cell calls for at this width, whatever storeys were passed in.
    Storeys needed;

    // Works from both ends: the leading parts take their room from the left, the trailing ones
    // from the right, and the title gets what lies between. `needed` doesn't depend on `storeys`,
    // so storeysOf can find it in a first pass and hand it to the second.
    Places(const QStyleOptionViewItem &option, const Cell &cell, Storeys storeys = {})
    {
        // A table's columns are closer than a list's edges.
        const bool alone = option.viewItemPosition == QStyleOptionViewItem::Invalid ||
                           option.viewItemPosition == QStyleOptionViewItem::OnlyOne;
        const int margin = alone ? Theme::margin : 2 * Theme::step;
        inside = option.rect.adjusted(margin, 0, -margin, 0);
        int left = inside.left();
        // Gives the place where a part begins and moves `left` past it; a part that isn't there
        // takes nothing. With `left` at 20 a tick starts at 20 and what follows it at 46.
        const auto take = [&left](bool there, int width) {
            return there ? std::exchange(left, left + width) : left;
        };
        tick = {take(cell.ticked.has_value(), side + between), inside.center().y() - side / 2 + 1,
                side, side};
        number = {take(!cell.number.isEmpty(), 26), inside.top(), 18, inside.height()};
        swatch = take(cell.swatch.isValid(), 17);
        icon = take(!cell.icon.symbol.isEmpty(), side + between);

        // QRect::right() is the last pixel inside, hence the + 1.
        const int room = inside.right() + 1 - left, wanted = titleWidth(cell);
        // So much room that no words are narrowed: these are the widths everything would like.
        const QList<int> whole = widthsOf(cell, QWIDGETSIZE_MAX);
        const int rest = room - std::accumulate(whole.begin(), whole.end(), 0);
        // With 300 of room and 120 of trailing parts, 180 are left: a title of 200 sends the parts
        // below it, and a note of 190 goes under them. A cell without trailing parts has nothing
        // to move.
        needed = {wanted > rest && !whole.isEmpty(),
                  notesWidth(cell) > qMax(0, rest) && !whole.isEmpty()};
        const auto [below, above] = storeys;
        // Now with the real room. Beside the title, words get what it leaves; if that is less than
        // nothing they go down to their least, and the title is cut instead.
        const QList<int> widths = widthsOf(cell, below ? room : room - wanted);
        QRect band = inside;
        int notesHeight = 0;
        for (qsizetype i = 1; i < cell.lines.size(); ++i)
            notesHeight += lineHeight(i);
        const int height = notesHeight + lineHeight(0);
        // The lines are centred as one block, so a single line in a row of 32 starts at 7. With a
        // lower storey they start at a fixed 5, and height() allows for what follows.
        const int top = below ? inside.top() + 5 : inside.top() + (inside.height() - height) / 2;
        // Trailing parts are centred in the band. It is the whole row at first, then what lies
        // under the title, or one storey of its own when the notes go beneath it.
        if (below) band.setTop(top + lineHeight(0));
        if (above)
            band = {band.left(), below ? band.top() : top, band.width(),
                    below ? 24 : lineHeight(0)};
        int right = inside.right() + 1;
        trailing.resize(widths.size());
        // From the far edge inwards. A width includes the gap before its part, which is taken off
        // again here. After the loop `right` is where the title has to end; without trailing parts
        // it stays at the edge.
        for (qsizetype i = widths.size() - 1; i >= 0; --i) {
            const int gap = i ? between : Theme::gap;
            right -= widths[i];
            trailing[i] = {right + gap, band.top(), widths[i] - gap, band.height()};
        }
        title = {left, top, (below ? inside.right() + 1 : right) - left, lineHeight(0)};
        // Under the band, centred beside the parts in it, or right under the title.
        notes = {left,
                 above   ? band.bottom() + 1
                 : below ? band.center().y() - notesHeight / 2
                         : title.bottom() + 1,
                 (above ? inside.right() + 1 : right) - left, notesHeight};
    }
    // Nothing where there is none; a little beside it counts.
    const Cell::Mark *mark(const Cell &cell, const QPoint &at) const
    {
        // Steps of 19, as drawLines draws the marks from the title's left. The result points into
        // `cell`, which has to outlive it.
        QRect place(title.topLeft(), QSize(markSide + afterMark, lineHeight(0)));
        for (const Cell::Mark &mark : cell.marks) {
            if (place.contains(at)) return &mark;
            place.translate(place.width(), 0);
        }
        return nullptr;
    }

private:
    // With the gap before each. Words have their whole width, or share what there is down to what
    // they are given at least.
    static QList<int> widthsOf(const Cell &cell, int room)
    {
        QList<int> widths;
        // Starts at minus the room and grows by each width. Whatever is above zero after the loop
        // is too much and has to be given up.
        int lack = -room;
        for (const Trailing &part : cell.trailing) {
            const int least = widthOf(part),
                      all = isWords(part) ? advance(part.text, part.size) + 1 : 0;
            // What is to its left may use what words at the far edge leave.
            const bool shrinks = widths.isEmpty() && isWords(part) && part.align & Qt::AlignRight;
            widths << (widths.isEmpty() ? Theme::gap : between) +
                          (shrinks ? all : qMax(least, all));
            lack += widths.last();
        }
        for (qsizetype i = 0; i < widths.size() && lack > 0; ++i) {
            if (!isWords(cell.trailing[i])) continue;
            const int least = widthOf(cell.trailing[i]) + (i ? between : Theme::gap);
            // Words 100 wide with a least of 60 start at 101 and their gap: a lack of 30 brings
            // them to 71, while one of 50 stops at 60 and leaves 9 for later words to give. The
            // lower bound of 0 is for words that already have less than their least.
            const int given = qBound(0, widths[i] - least, lack);
            widths[i] -= given;
            lack -= given;
        }
        return widths;
    }
};

// Leaves its own pen, brush and font in the painter; drawLines sets font and pen anew for each
// line.
void drawCapsule(QPainter *painter, QPoint at, const QString &text, bool bright)
{
    const Theme &theme = Theme::of();
    const QRect shape(at, QSize(capsuleWidth(text), 16));
    painter->setRenderHint(QPainter::Antialiasing);
    painter->setPen(Qt::NoPen);
    painter->setBrush(bright ? QColor(0, 0, 0, 50) : theme.fill);
    painter->drawRoundedRect(shape, 8, 8);
    painter->setFont(Theme::font(Theme::Text::Small));
    painter->setPen(bright ? theme.accentText : theme.secondary);
    painter->drawText(shape, Qt::AlignCenter, text);
}

void drawHeading(QPainter *painter, const QRect &where, const Row &row)
{
    QFont font = Theme::font(Theme::Text::Secondary);
    font.setWeight(QFont::DemiBold);
    painter->setFont(font);
    painter->setPen(Theme::of().secondary);
    const QRect place = where.adjusted(0, 0, 0, -6);
    const QString text =
        painter->fontMetrics().elidedText(row.heading, Qt::ElideMiddle, where.width());
    painter->drawText(place, Qt::AlignBottom, text);
    if (row.note.isEmpty()) return;
    painter->setPen(Theme::of().attention);
    // Measured from the heading as it was drawn, which may be the shortened text.
    painter->drawText(
        place.adjusted(painter->fontMetrics().horizontalAdvance(text) + Theme::gap, 0, 0, 0),
        Qt::AlignBottom, row.note);
}

QRectF fieldIn(const QRect &place)
{
    return {double(place.left()), place.center().y() - 11.0, double(place.width()), 23};
}

// A field is tried first, then a symbol, then words. `place` is a copy because fields and menus
// narrow it.
void drawTrailing(QPainter *painter, const Trailing &part, QRect place,
                  const std::function<QColor(Tone)> &ink)
{
    const QColor colour = part.enabled ? ink(part.tone) : Theme::of().faint;
    if (part.edit) {
        painter->setRenderHint(QPainter::Antialiasing);
        painter->setPen(Theme::of().edge);
        painter->setBrush(Theme::of().panel);
        // Half a pixel inwards, so that a line one pixel wide covers whole pixels and stays sharp.
        painter->drawRoundedRect(fieldIn(place).adjusted(0.5, 0.5, -0.5, -0.5), 4, 4);
        place.adjust(6, 0, -6, 0);
        painter->setPen(Theme::of().text);
        painter->setFont(Theme::font(part.size));
        painter->drawText(place, int(part.align) | Qt::AlignVCenter, part.text);
        return;
    }
    if (!part.symbol.isEmpty()) {
        const int size = part.run ? 16 : 12;
        const int left = place.center().x() - size / 2 + 1;
        drawSymbol(painter, part.symbol, middle(place, left, size), colour);
        return;
    }
    painter->setFont(Theme::font(part.menu ? Theme::Text::Callout : part.size));
    if (part.menu) {
        int arrows = place.right() - 14;
        // In a place 132 wide the arrows start 117 from its left. Text of 60 that is aligned left
        // pulls them to 66, next to its end, and keeps a width of 61.
        if (part.align == Qt::AlignLeft)
            arrows = qMin(arrows,
                          place.left() + painter->fontMetrics().horizontalAdvance(part.text) + 6);
        drawSymbol(painter, "chevron.up.chevron.down", middle(place, arrows, 10),
                   part.enabled ? ink(Tone::Secondary) : colour);
        place.setRight(arrows - 6);
    }
    painter->setPen(colour);
    painter->drawText(place, int(part.align) | Qt::AlignVCenter,
                      painter->fontMetrics().elidedText(part.text, Qt::ElideRight, place.width()));
}

// Only there: elsewhere words are cut off instead.
Storeys storeysOf(const RowDelegate &list, const Row &row)
{
    // A row without cells has to stop here, as cells[0] is read below. The height of 0 does no
    // harm, since `needed` comes from widths alone.
    if (list.look != List::Lined || row.cells.isEmpty()) return {};
    QStyleOptionViewItem option;
    option.rect = {0, 0, list.width, 0};
    return Places(option, row.cells[0]).needed;
}

Storeys storeysOf(const RowDelegate &list, const QModelIndex &index)
{
    return storeysOf(list, modelOf(index).row(index));
}

} // namespace

int RowDelegate::height(const Row &row) const
{
    if (!row.heading.isEmpty()) return 36;
    qsizetype lines = qMax(1, row.lines);
    for (const Cell &cell : row.cells)
        lines = qMax(lines, cell.lines.size());
    // 48 hold the title and the parts below it, notes under those add 20, and each line beyond the
    // second adds 16: a title with two notes in three storeys gets 48 + 20 + 16 = 84.
    if (const auto [below, above] = storeysOf(*this, row); below)
        return 48 + (above ? 20 : 0) + 16 * int(qMax(lines, 2) - 2);
    if (lines == 1) return look == List::Dense ? 28 : 32;
    // Two lines give 48, three 64.
    return 16 * int(lines + 1);
}

QSize RowDelegate::sizeHint(const QStyleOptionViewItem &, const QModelIndex &index) const
{
    return {0, height(modelOf(index).row(index))};
}

void RowDelegate::paint(QPainter *painter, const QStyleOptionViewItem &given,
                        const QModelIndex &index) const
{
    const Row &row = modelOf(index).row(index);
    const Cell cell = modelOf(index).cell(index);
    const Theme &theme = Theme::of();
    QStyleOptionViewItem option = given;
    const auto *view = qobject_cast<const QAbstractItemView *>(option.widget);
    // Worked out before option.rect is drawn in below, so that the parts lie where editorEvent
    // finds them from the whole rectangle.
    const Places places(option, cell, storeysOf(*this, index));
    painter->save();
    if (!row.heading.isEmpty()) {
        drawHeading(painter, places.inside, row);
        painter->restore();
        return;
    }

    const bool chosen = option.state & QStyle::State_Selected;
    // The option's widget has to be the item view. A selection is bright only with the keyboard in
    // an active window; otherwise its words take the plain text colour.
    const bool bright = chosen && view->hasFocus() && view->isActiveWindow();
    const auto ink = [&](Tone tone) {
        if (bright) return theme.accentText;
        return chosen ? theme.text : theme.tone(tone);
    };
    const QList<Row> &rows = modelOf(index).rows();
    // A line parts two rows, so the last one before a heading or the end has none. Comparing with
    // the size first keeps the next row's index in range.
    const bool last = index.row() + 1 == rows.size() || !rows[index.row() + 1].heading.isEmpty();
    if (look == List::Lined && !chosen && !last)
        painter->fillRect(places.inside.left(), option.rect.bottom(), places.inside.width(), 1,
                          washed(theme.line, 0.7));
    if (option.viewItemPosition == QStyleOptionViewItem::OnlyOne)
        option.rect.adjust(Theme::step + 2, 1, -Theme::step - 2, -1);
    view->style()->drawPrimitive(QStyle::PE_PanelItemViewItem, &option, painter, view);
    // Elsewhere the selection shows where the keyboard is.
    const bool hasKeyboard = view->hasFocus() && view->currentIndex().row() == index.row();
    const bool isAsked = asked.isValid() && asked.row() == index.row();
    if (!chosen && (hasKeyboard || isAsked)) {
        painter->setRenderHint(QPainter::Antialiasing);
        painter->setPen(QPen(washed(theme.link, 0.6), 2));
        painter->setBrush(Qt::NoBrush);
        // One for the whole row of a table.
        const auto place = option.viewItemPosition;
        const bool goesOn = place == QStyleOptionViewItem::Beginning,
                   isEnd = place == QStyleOptionViewItem::End;
        const bool isMiddle = place == QStyleOptionViewItem::Middle;
        painter->setClipRect(option.rect);
        // On a side where the row goes on, the ring reaches 20 too far and the clip cuts it off:
        // the first cell shows a left end, a middle one two lines, the last a right end.
        painter->drawRoundedRect(
            option.rect.adjusted(isEnd || isMiddle ? -20 : 1, 1, goesOn || isMiddle ? 20 : -1, -1),
            Theme::radius, Theme::radius);
        painter->setClipping(false);
    }

    const auto drawTick = [&](const QRect &where, bool on, bool enabled) {
        QStyleOptionViewItem box = option;
        // The state is made afresh, so the box isn't drawn as selected along with its row.
        box.rect = where;
        box.state = (enabled ? QStyle::State_Enabled : QStyle::State_None) |
                    (on ? QStyle::State_On : QStyle::State_Off);
        view->style()->drawPrimitive(QStyle::PE_IndicatorItemViewItemCheck, &box, painter, view);
    };
    // `ticked` is optional: empty means no box, false an open one.
    if (cell.ticked) drawTick(places.tick, *cell.ticked, cell.canTick);
    if (!cell.number.isEmpty()) {
        painter->setFont(Theme::font(Theme::Text::Secondary));
        painter->setPen(ink(Tone::Secondary));
        painter->drawText(places.number, Qt::AlignRight | Qt::AlignVCenter, cell.number);
    }
    if (cell.swatch.isValid()) {
        painter->setRenderHint(QPainter::Antialiasing);
        painter->setPen(Qt::NoPen);
        painter->setBrush(cell.swatch);
        painter->drawRoundedRect(middle(places.inside, places.swatch, 10), 2, 2);
    }
    if (!cell.icon.symbol.isEmpty())
        drawSymbol(painter, cell.icon.symbol, middle(places.inside, places.icon, side),
                   ink(cell.icon.tone));
    for (qsizetype i = 0; i < cell.trailing.size(); ++i) {
        if (const Trailing &part = cell.trailing[i]; part.checked)
            drawTick(middle(places.trailing[i], places.trailing[i].left(), side).toRect(),
                     *part.checked, part.enabled);
        else
            drawTrailing(painter, part, places.trailing[i], ink);
    }
    drawLines(painter, cell, {places.title, places.notes}, bright, ink);
    painter->restore();
}

// Each line runs from left to right: a mark moves `x` on and takes the same from `room`, and the
// words are cut to what remains.
void RowDelegate::drawLines(QPainter *painter, const Cell &cell,
                            const std::pair<QRect, QRect> &where, bool bright,
                            const std::function<QColor(Tone)> &ink) const
{
    const auto &[title, notes] = where;
    for (qsizetype i = 0; i < cell.lines.size(); ++i) {
        const Line &line = cell.lines[i];
        const int top = i ? notes.top() + int(i - 1) * lineHeight(i) : title.top();
        int x = title.left(), room = (i ? notes : title).width();
        const auto mark = [&](const QString &symbol, Tone tone, int size, int gap) {
            drawSymbol(painter, symbol, QRectF(x, top + 2, size, size), ink(tone));
            x += size + gap;
            room -= size + gap;
        };
        if (!i) {
            for (const Cell::Mark &one : cell.marks)
                mark(one.symbol, one.tone, markSide, afterMark);
            // Taken off before the words are cut, though capsules stand after them: the words give
            // way first.
            for (const QString &capsule : cell.capsules)
                room -= capsuleWidth(capsule) + 6;
        }
        if (!line.symbol.isEmpty()) mark(line.symbol, line.tint.value_or(line.tone), 11, 4);
        QFont font = Theme::font(i ? Theme::Text::Secondary : line.size);
        font.setStrikeOut(cell.struck && !i);
        const QFontMetrics metrics(font);
        // A note that starts with ~ loses its middle, so that its end can still be read.
        const QString words = metrics.elidedText(
            line.text, i && line.text.startsWith('~') ? Qt::ElideMiddle : Qt::ElideRight, room);
        painter->setFont(font);
        painter->setPen(ink(cell.struck && !i ? Tone::Secondary : line.tone));
        painter->drawText(QRect(x, top, room + 1, lineHeight(i)), Qt::AlignVCenter, words);
        x += metrics.horizontalAdvance(words) + 8;
        for (qsizetype c = 0; !i && c < cell.capsules.size(); ++c) {
            drawCapsule(painter, {x, top + 1}, cell.capsules[c], bright);
            x += capsuleWidth(cell.capsules[c]) + 4;
        }
    }
}

// A number beyond the cell's parts gives an empty rectangle.
QRect RowDelegate::placeOf(qsizetype trailing, const QModelIndex &index, const QRect &row) const
{
    QStyleOptionViewItem option;
    option.rect = row;
    return Places(option, modelOf(index).cell(index), storeysOf(*this, index))
        .trailing.value(trailing);
}

// True means that the event is used up; false leaves it to the view. The mouse acts on release,
// and in the order tick, mark, trailing part.
bool RowDelegate::editorEvent(QEvent *event, QAbstractItemModel *,
                              const QStyleOptionViewItem &option, const QModelIndex &index)
{
    const Cell cell = modelOf(index).cell(index); // what is pressed may change it
    const bool canTick = cell.ticked && cell.canTick;
    if (event->type() == QEvent::KeyPress) {
        if (static_cast<QKeyEvent *>(event)->key() != Qt::Key_Space || !canTick) return false;
        tick(index);
        return true;
    }
    if (event->type() != QEvent::MouseButtonRelease) return false;
    const auto *mouse = static_cast<QMouseEvent *>(event);
    if (mouse->button() != Qt::LeftButton) return false;
    const QPoint at = mouse->position().toPoint();
    const Places places(option, cell, storeysOf(*this, index));
    // The box can be hit 6 beyond its edges, but only 4 on the right, where the next part begins
    // 10 away.
    if (canTick && places.tick.adjusted(-6, -6, 4, 6).contains(at)) {
        tick(index);
        return true;
    }
    // A mark without `run` only has help to show. The part made here has neither menu nor edit, so
    // RowList simply runs it.
    if (const Cell::Mark *mark = places.mark(cell, at); mark && mark->run) {
        press({.run = mark->run}, places.title);
        return true;
    }
    for (qsizetype i = 0; i < cell.trailing.size(); ++i) {
        const Trailing &part = cell.trailing[i];
        if (!part.enabled || !part.isControl() || !places.trailing[i].contains(at)) continue;
        press(part, places.trailing[i]);
        return true;
    }
    return false;
}

bool RowDelegate::helpEvent(QHelpEvent *event, QAbstractItemView *view,
                            const QStyleOptionViewItem &option, const QModelIndex &index)
{
    if (event->type() == QEvent::ToolTip && index.isValid()) {
        const Cell cell = modelOf(index).cell(index);
        const Places places(option, cell, storeysOf(*this, index));
        const Cell::Mark *mark = places.mark(cell, event->pos());
        QString help = mark ? mark->help : QString();
        for (qsizetype i = 0; i < cell.trailing.size(); ++i) {
            const Trailing &part = cell.trailing[i];
            if (!places.trailing[i].contains(event->pos())) continue;
            const bool isCut = advance(part.text, part.size) > places.trailing[i].width();
            // A part under the pointer replaces the mark's help. Its own help comes first; without
            // one the whole text is shown if it was cut off, and nothing if it fits.
            help = part.help.isEmpty() && isCut ? part.text : part.help;
        }
        if (!help.isEmpty()) {
            // The tag makes Qt take this for rich text, which it wraps; escaping keeps a < in the
            // text as it is.
            QToolTip::showText(event->globalPos(), "<span>" + help.toHtmlEscaped() + "</span>",
                               view);
            return true;
        }
    }
    return QStyledItemDelegate::helpEvent(event, view, option, index);
}

// Once, when the editor opens: a change of its row would replace what is being typed.
void RowDelegate::setEditorData(QWidget *editor, const QModelIndex &index) const
{
    // The property is kept on the editor itself, so a new editor, where it was never set, reads
    // false and is filled.
    if (editor->property("filled").toBool()) return;
    editor->setProperty("filled", true);
    QStyledItemDelegate::setEditorData(editor, index);
}

void RowDelegate::updateEditorGeometry(QWidget *editor, const QStyleOptionViewItem &option,
                                       const QModelIndex &index) const
{
    const QRect lines = Places(option, modelOf(index).cell(index), storeysOf(*this, index)).title;
    // The left edge moves out by as much as the width grows, so the right edge stays at the
    // title's.
    editor->setGeometry(lines.left() - 2 * Theme::step, option.rect.center().y() - 13,
                        lines.width() + 2 * Theme::step, Theme::control);
}
