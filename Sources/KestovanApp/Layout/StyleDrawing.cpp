/*
 * Paints the controls that have a look of their own here and hands the others to QProxyStyle. Qt
 * passes an option with the rectangle and the state; a switch picks the element, Theme::of() gives
 * the colours and the helpers in the unnamed namespace paint. Rounded shapes go through box,
 * arrows and check marks through chevron to drawSymbol. Parts are painted from back to front, so
 * the order of calls within a case matters. A case that only breaks leaves its element bare;
 * without the case, the base style would draw it.
 */
#include "KestovanApp/Layout/Button.h"
#include "KestovanApp/Layout/Style.h"
#include "KestovanApp/Layout/Symbol.h"

#include <QAbstractScrollArea>
#include <QCheckBox>
#include <QFocusFrame>
#include <QPainter>
#include <QPainterPath>
#include <QStyleOption>

namespace {

using Text = Theme::Text;

// Fills a rounded rectangle and, if edge has any alpha, strokes it one pixel wide. A stroke is
// centred on its path, so the shape moves in by half a pixel to keep the line within rect: a left
// side at x = 10 is stroked along 10.5 and covers 10 to 11. Without an edge the fill reaches the
// whole rect. The painter's state is restored, so callers can go on with their own pen and brush.
void box(QPainter *painter, const QRectF &rect, double radius, const QColor &fill,
         const QColor &edge = Qt::transparent)
{
    painter->save();
    painter->setRenderHint(QPainter::Antialiasing);
    painter->setBrush(fill);
    painter->setPen(edge.alpha() ? QPen(edge, 1) : QPen(Qt::NoPen));
    const double inset = edge.alpha() ? 0.5 : 0;
    painter->drawRoundedRect(rect.adjusted(inset, inset, -inset, -inset), radius, radius);
    painter->restore();
}

// The face of a button, a pop-up or a segment: raised by a faint lower edge.
void face(QPainter *painter, const Theme &theme, const QRectF &rect, const QStyleOption *option,
          bool prominent = false)
{
    const bool enabled = option->state & QStyle::State_Enabled;
    const bool pressed = option->state & (QStyle::State_Sunken | QStyle::State_On);
    QColor fill = prominent && enabled ? theme.accent : theme.button;
    // The order counts: disabled replaces the fill first, then pressed works on the result. A
    // prominent face darkens whatever fill it has by then, another one takes theme.fill.
    if (!enabled) fill = washed(theme.button, 0.45);
    if (pressed) fill = prominent ? fill.darker(118) : theme.fill;
    const QColor edge =
        prominent && enabled ? fill.darker(108) : washed(theme.edge, enabled ? 1 : 0.6);
    // In a rect 24 high the shadow spans 1 to 24 and the body 0 to 23, so the shadow shows as one
    // row at the bottom. It has to be painted before the body. Pressed and disabled faces lose the
    // shadow but keep the body in the same place, so nothing jumps.
    if (enabled && !pressed)
        box(painter, rect.adjusted(0, 1, 0, 0), Theme::radius + 0.5, QColor(0, 0, 0, 18));
    box(painter, rect.adjusted(0, 0, 0, -1), Theme::radius, fill, edge);
}

// One shape for a whole row of a table: only its ends are round.
void rowShape(QPainter *painter, const QStyleOptionViewItem &item, const QColor &fill)
{
    using Item = QStyleOptionViewItem;
    QRectF shape = item.rect;
    const auto place = item.viewItemPosition;
    painter->save();
    // Intersecting keeps the clip that the view has already set; replacing it could let a row
    // paint outside the area being updated.
    painter->setClipRect(item.rect, Qt::IntersectClip);
    // Each cell is painted on its own, so corners on an inner side are pushed 20 pixels out of the
    // cell, where the clip cuts them off. A middle cell from 50 to 150 is drawn from 30 to 170 and
    // shows as a plain block, while a first cell keeps its round left corners. A cell that is
    // alone in its row is not widened and keeps all four.
    if (place == Item::Beginning || place == Item::Middle) shape.setRight(shape.right() + 20);
    if (place == Item::End || place == Item::Middle) shape.setLeft(shape.left() - 20);
    box(painter, shape, Theme::radius, fill);
    painter->restore();
}

// Centres a square symbol of the given size in rect, so callers pass a column and the full height
// of the row. Any symbol name will do; menus use it for the check mark too. The centre is taken
// from a QRectF because QRect rounds to whole pixels: for a height of 24 from 0 it gives 11, not
// 12.
void chevron(QPainter *painter, const QRect &rect, const QColor &tint,
             const char *name = "chevron.down", int size = 10)
{
    QRectF square(0, 0, size, size);
    square.moveCenter(QRectF(rect).center());
    drawSymbol(painter, name, square, tint);
}

void tick(QPainter *painter, const QRectF &rect, const Theme &theme, const QStyleOption *option)
{
    const bool enabled = option->state & QStyle::State_Enabled;
    if (!(option->state & QStyle::State_On)) {
        box(painter, rect, 4, enabled ? theme.button : washed(theme.fill, 0.5),
            enabled ? (option->state & QStyle::State_Sunken ? theme.text : theme.faint)
                    : theme.edge);
        return;
    }
    box(painter, rect, 4, enabled ? theme.accent : theme.fill,
        enabled ? QColor(Qt::transparent) : theme.edge);
    painter->save();
    painter->setRenderHint(QPainter::Antialiasing);
    // The mark is laid out around 0, 0 for a box 16 wide. In a box 32 wide the factor is 2, which
    // also makes the pen 4 wide. The translation has to come before the scale, or the distance to
    // the centre would be scaled as well.
    painter->translate(rect.center());
    painter->scale(rect.width() / 16, rect.width() / 16);
    painter->setPen(QPen(enabled ? theme.accentText : theme.faint, 2, Qt::SolidLine, Qt::RoundCap,
                         Qt::RoundJoin));
    painter->drawPolyline(QPolygonF{{-3.6, 0.4}, {-1.1, 3.2}, {3.8, -3.2}});
    painter->restore();
}

void knob(QPainter *painter, const QRectF &rect, const Theme &theme, const QStyleOption *option)
{
    const bool enabled = option->state & QStyle::State_Enabled;
    const bool on = option->state & QStyle::State_On;
    const double opacity = enabled ? 1 : 0.45;
    box(painter, rect, rect.height() / 2, washed(on ? theme.accent : theme.faint, opacity));
    // The disc keeps 2 pixels clear of the track and is as wide as it is high. In a rect of 26 by
    // 16 it is 12 wide and lies from 2 to 14 when off; moveRight takes it to 12 to 24 when on.
    QRectF disc = rect.adjusted(2, 2, -2, -2);
    disc.setWidth(disc.height());
    if (on) disc.moveRight(rect.right() - 2);
    box(painter, disc, disc.height() / 2, washed(Qt::white, enabled ? 1 : 0.7));
}

QFont withWeight(QFont font, QFont::Weight weight)
{
    font.setWeight(weight);
    return font;
}

// Lays out arrow, icon and text by narrowing place step by step, so each step depends on those
// before it. The first colour that applies wins: disabled comes before everything, and the default
// button before the link colour, since its text stands on the accent fill.
void drawButtonLabel(QPainter *painter, const QStyleOptionButton &button, const Theme &theme,
                     Action::Look look)
{
    const bool enabled = button.state & QStyle::State_Enabled;
    const bool main = button.features & QStyleOptionButton::DefaultButton;
    const bool flat = button.features & QStyleOptionButton::Flat;
    const bool link = look == Action::Main || (look == Action::Bare && button.icon.isNull());
    const QColor colour = !enabled               ? theme.faint
                          : main                 ? theme.accentText
                          : link                 ? theme.link
                          : look == Action::Note ? theme.secondary
                                                 : theme.text;
    painter->save();
    if (!flat) painter->setFont(withWeight(painter->font(), QFont::Medium));
    painter->setPen(colour);
    // A raised face leaves its lowest row to the shadow, so the label is centred in one row less.
    // A flat button has no such row.
    QRect place = button.rect.adjusted(0, 0, 0, flat ? 0 : -1);
    // The right end moves in before the text is placed and elided, so both steps take account of
    // the arrow. A button that shows an icon alone gets no arrow.
    if (button.features & QStyleOptionButton::HasMenu && !button.text.isEmpty()) {
        const bool popUp = look == Action::PopUp;
        chevron(painter, {place.right() - 20, place.top(), 12, place.height()},
                popUp ? theme.secondary : colour,
                popUp ? "chevron.up.chevron.down" : "chevron.down", popUp ? 12 : 10);
        place.setRight(place.right() - 14);
    }
    // Measured with the mnemonic flag, so the & takes no width: "&Save" counts as "Save".
    const int words = painter->fontMetrics().size(Qt::TextShowMnemonic, button.text).width();
    // The icon is 16 wide, and 6 more separate it from a text that follows.
    const int icon = button.icon.isNull() ? 0 : button.text.isEmpty() ? 16 : 22;
    const bool leading = look == Action::Bare || look == Action::Note || look == Action::PopUp;
    // Leading looks start at a fixed indent, the others are centred. With a place 100 wide, 40 of
    // text and 22 for the icon and its gap, the offset is (100 - 62 + 1) / 2 = 19 and the text
    // starts at 41. When the content is wider than the place, max holds it at the left edge
    // instead of letting it run out on both sides.
    const int left = leading ? place.left() + (flat && (link || look == Action::Note) ? 0
                                               : flat                                 ? 8
                                                                                      : 12)
                             : place.left() + std::max((place.width() - words - icon + 1) / 2, 0);
    // The mode decides the colour in Engine::paint: Disabled gives faint and Selected gives
    // accentText. An icon made by symbol() therefore matches the text next to it on a disabled or
    // a default button.
    if (icon)
        button.icon.paint(painter, {left, place.center().y() - 7, 16, 16}, Qt::AlignCenter,
                          !enabled ? QIcon::Disabled
                          : main   ? QIcon::Selected
                                   : QIcon::Normal);
    place.setLeft(left + icon);
    const QString shown = painter->fontMetrics().elidedText(
        button.text, Qt::ElideRight, std::max(place.width(), 0), Qt::TextShowMnemonic);
    painter->drawText(place, Qt::AlignVCenter | Qt::TextHideMnemonic,
                      words > place.width() ? shown : button.text);
    painter->restore();
}

// The keys of a command, as the Mac writes them in menus.
QString asOnAMac(QString keys)
{
    QString signs;
    // The list sets the order of the signs, whatever order the keys come in: "Ctrl+Shift+S" loses
    // "Shift+" first, then "Ctrl+", and becomes "⇧⌘S". Qt's Ctrl stands for the Command key on the
    // Mac and its Meta for Control.
    for (const auto &[name, sign] :
         {std::pair("Meta+", u'⌃'), {"Alt+", u'⌥'}, {"Shift+", u'⇧'}, {"Ctrl+", u'⌘'}})
        if (keys.contains(name)) {
            keys.remove(name);
            signs += sign;
        }
    return signs + keys;
}

} // namespace

void Style::drawPrimitive(PrimitiveElement element, const QStyleOption *option, QPainter *painter,
                          const QWidget *widget) const
{
    const Theme &theme = Theme::of();
    const QRectF rect = option->rect;
    const bool enabled = option->state & State_Enabled;
    switch (element) {
    case PE_FrameFocusRect: // the ring shows it
    case PE_FrameMenu:
    case PE_IndicatorHeaderArrow: // drawn with its section
    case PE_PanelScrollAreaCorner:
        break;
    case PE_PanelLineEdit: {
        const auto *frame = qstyleoption_cast<const QStyleOptionFrame *>(option);
        // A line width of 0 means a line edit without a frame. Nothing is painted then, not even
        // the panel, and what lies behind shows through.
        if (frame && frame->lineWidth > 0)
            box(painter, rect, Theme::radius, enabled ? theme.panel : washed(theme.fill, 0.4),
                enabled ? theme.edge : theme.line);
        break;
    }
    case PE_FrameLineEdit:
    case PE_Frame: // views have none unless they ask for a QFrame::Box
        break;
    case PE_FrameTabBarBase:
        // Uses the widget's rect instead of the option's, so the trough lies behind all the
        // segments.
        if (widget) box(painter, widget->rect(), Theme::radius + 1, theme.fill);
        break;
    case PE_IndicatorCheckBox:
        lookOf(widget) == Action::Switch ? knob(painter, rect, theme, option)
                                         : tick(painter, rect, theme, option);
        break;
    case PE_IndicatorItemViewItemCheck:
        tick(painter, rect, theme, option);
        break;
    case PE_IndicatorBranch:
        break;
    case PE_PanelItemViewRow: {
        const auto *row = qstyleoption_cast<const QStyleOptionViewItem *>(option);
        if (row && row->features & QStyleOptionViewItem::Alternate)
            rowShape(painter, *row, theme.stripe);
        break;
    }
    case PE_PanelItemViewItem: {
        const auto *item = qstyleoption_cast<const QStyleOptionViewItem *>(option);
        if (!item) break;
        // A brush from the model is painted before the selection, which then lies over it.
        if (item->backgroundBrush.style() != Qt::NoBrush)
            painter->fillRect(rect, item->backgroundBrush);
        if (!(item->state & State_Selected)) break;
        const bool active = item->state & State_Active && item->state & State_HasFocus;
        // Views set State_HasFocus for the current cell alone, so going by it would give the
        // accent to one cell and grey to the rest of a selected row. The widget's own focus
        // colours them all alike; the state is used just when no widget is passed.
        const bool focused = widget ? widget->hasFocus() && widget->isActiveWindow() : active;
        rowShape(painter, *item, focused ? theme.accent : theme.unfocused);
        break;
    }
    case PE_PanelMenu:
    case PE_PanelTipLabel:
        box(painter, rect, element == PE_PanelMenu ? 8 : 5, theme.popup, theme.edge);
        break;
    default:
        QProxyStyle::drawPrimitive(element, option, painter, widget);
    }
}

void Style::drawControl(ControlElement element, const QStyleOption *option, QPainter *painter,
                        const QWidget *widget) const
{
    const Theme &theme = Theme::of();
    const bool enabled = option->state & State_Enabled;
    const QRect rect = option->rect;
    const QColor text = enabled ? theme.text : theme.faint;
    switch (element) {
    case CE_FocusFrame: {
        const auto *frame = qobject_cast<const QFocusFrame *>(widget);
        // The frame is 3 pixels larger than the control on each side, and the ring fills that
        // margin. inner is the shape that stays open.
        QRectF inner = QRectF(rect).adjusted(3, 3, -3, -3);
        double radius = Theme::radius;
        if (frame && qobject_cast<QCheckBox *>(frame->widget())) {
            QStyleOptionButton button;
            button.initFrom(frame->widget());
            // For a check box the ring goes round the indicator and leaves out the text. The rect
            // comes in the check box's coordinates, and the control begins at 3, 3 within the
            // frame, hence the shift.
            inner = subElementRect(SE_CheckBoxIndicator, &button, frame->widget()).translated(3, 3);
            radius = lookOf(frame->widget()) == Action::Switch ? inner.height() / 2 : 4;
        }
        QPainterPath ring;
        // The outer radius grows by the same 3 pixels as the outer rect, so the band keeps its
        // width round the corners.
        ring.addRoundedRect(inner.adjusted(-3, -3, 3, 3), radius + 3, radius + 3);
        QPainterPath hole;
        hole.addRoundedRect(inner, radius, radius);
        painter->setRenderHint(QPainter::Antialiasing);
        painter->fillPath(ring - hole, washed(theme.link, 0.6));
        break;
    }
    case CE_ShapedFrame: {
        const auto *frame = qstyleoption_cast<const QStyleOptionFrame *>(option);
        if (frame->frameShape != QFrame::Box) {
            QProxyStyle::drawControl(element, option, painter, widget);
            break;
        }
        painter->setPen(theme.line);
        // A pen one pixel wide makes drawRect cover one pixel more than the rect's width and
        // height, so both shrink by one to keep the lower and right lines inside.
        painter->drawRect(rect.adjusted(0, 0, -1, -1));
        break;
    }
    case CE_PushButtonBevel: {
        const auto *button = qstyleoption_cast<const QStyleOptionButton *>(option);
        const bool main = button->features & QStyleOptionButton::DefaultButton;
        const bool down = option->state & (State_Sunken | State_On);
        // The first match wins: a link gets at most an underline, a flat button a wash, an enabled
        // button with the Main look a tint, and the others a face. A default button skips the tint
        // and gets the accent face, on which drawButtonLabel writes in accentText.
        if (isLink(widget, *button)) {
            // In a rect 20 high from 0 the centre is row 9, so the line is drawn in row 18, still
            // inside the rect.
            if (enabled && option->state & State_MouseOver)
                painter->fillRect(rect.left(), rect.center().y() + 9, rect.width(), 1,
                                  washed(theme.link, 0.6));
        } else if (button->features & QStyleOptionButton::Flat) {
            // A flat button that is switched on keeps its wash even when disabled; the lighter
            // wash for the mouse needs an enabled one.
            if (down || (enabled && option->state & State_MouseOver))
                box(painter, rect, Theme::radius, washed(theme.text, down ? 0.12 : 0.06));
        } else if (lookOf(widget) == Action::Main && !main && enabled) {
            box(painter, QRectF(rect).adjusted(0, 0, 0, -1), Theme::radius,
                washed(theme.link, down ? 0.3 : 0.15));
        } else {
            face(painter, theme, rect, option, main);
        }
        break;
    }
    case CE_PushButtonLabel: {
        // The option is const, so a copy takes the changed rect. A link's label gets the whole
        // widget instead of the contents rect that Qt passes.
        QStyleOptionButton button = *qstyleoption_cast<const QStyleOptionButton *>(option);
        if (isLink(widget, button)) button.rect = widget->rect();
        drawButtonLabel(painter, button, theme, lookOf(widget));
        break;
    }
    case CE_TabBarTabShape: {
        if (!(option->state & State_Selected)) {
            // A hairline between two segments of which neither is chosen.
            const auto *tab = qstyleoption_cast<const QStyleOptionTab *>(option);
            const bool last = tab->position == QStyleOptionTab::End ||
                              tab->position == QStyleOptionTab::OnlyOneTab;
            // Neither side of the chosen segment gets a line: the segment before it is stopped
            // here, and the chosen one never reaches this branch. In a rect 28 high the line is 14
            // long, with 7 free above and below.
            if (!last && tab->selectedPosition != QStyleOptionTab::NextIsSelected)
                painter->fillRect(rect.right(), rect.top() + 7, 1, rect.height() - 14, theme.edge);
            break;
        }
        const QRectF shape = QRectF(rect).adjusted(2, 2, -2, -2);
        box(painter, shape.adjusted(0, 1, 0, 1), 5, QColor(0, 0, 0, 30));
        // The dark theme's button colour, #404046, is nearly that of the trough, #3a3a40, so the
        // chosen segment would hardly stand out. Its lightness of 67 is below 128 and selects the
        // paler faint instead; the light theme keeps its white button.
        box(painter, shape, 5, theme.button.lightness() < 128 ? theme.faint : theme.button);
        break;
    }
    case CE_TabBarTabLabel: {
        const auto *tab = qstyleoption_cast<const QStyleOptionTab *>(option);
        painter->setPen(text);
        painter->setFont(withWeight(
            painter->font(), option->state & State_Selected ? QFont::Medium : QFont::Normal));
        painter->drawText(rect, Qt::AlignCenter | Qt::TextHideMnemonic, tab->text);
        break;
    }
    case CE_Header: { // Qt would leave an arrow half the heading's height
        QStyleOptionHeader label = *qstyleoption_cast<const QStyleOptionHeader *>(option);
        // The section fills its whole rect, so it has to come before the label.
        drawControl(CE_HeaderSection, option, painter, widget);
        label.rect.adjust(2 * Theme::step, 0, -2 * Theme::step, 0);
        drawControl(CE_HeaderLabel, &label, painter, widget);
        break;
    }
    case CE_HeaderEmptyArea:
    case CE_HeaderSection: {
        painter->fillRect(rect, theme.panel);
        painter->fillRect(rect.left(), rect.bottom(), rect.width(), 1, theme.line);
        const auto *header = qstyleoption_cast<const QStyleOptionHeader *>(option);
        // The empty area beyond the last section shares this case, but its option is no header
        // option: the cast gives null and the drawing ends with the fill and the line.
        if (!header || header->sortIndicator == QStyleOptionHeader::None) break;
        // QHeaderView reports an ascending column as SortDown, so ascending order shows the arrow
        // that points up.
        const bool up = header->sortIndicator == QStyleOptionHeader::SortDown; // Qt's names
        chevron(painter, {rect.right() - 17, rect.top(), 10, rect.height()}, theme.secondary,
                up ? "chevron.up" : "chevron.down", 9);
        break;
    }
    case CE_HeaderLabel: {
        // The first line names the column, the others tell about it.
        const auto *header = qstyleoption_cast<const QStyleOptionHeader *>(option);
        const QRect place = header->rect;
        const QStringList lines = header->text.split('\n');
        // Centres the block of lines, each 15 high. With two lines in a rect 40 high from 0, the
        // centre is 19 and top is 19 - 15 + 1 = 5, so they fill rows 5 to 19 and 20 to 34.
        int top = place.center().y() - (lines.size() * 15) / 2 + 1;
        for (qsizetype i = 0; i < lines.size(); ++i, top += 15) {
            painter->setFont(
                withWeight(Theme::font(Text::Secondary), i ? QFont::Normal : QFont::DemiBold));
            painter->setPen(i ? header->palette.buttonText().color() : theme.text);
            int left = place.left();
            // Just the first line makes room for the icon, 12 wide with a gap of 4. A heading
            // without text still splits into one empty line, so its icon is drawn as well.
            if (!i && !header->icon.isNull()) {
                header->icon.paint(painter, left, top + 1, 12, 12);
                left += 16;
            }
            // The 12 pixels left free on the right keep the words away from the sort arrow that
            // the section has drawn.
            const QRect line(left, top, place.right() - left - 12, 15);
            const QString words =
                painter->fontMetrics().elidedText(lines[i], Qt::ElideRight, line.width());
            painter->drawText(line, Qt::AlignVCenter, words);
        }
        break;
    }
    case CE_MenuBarEmptyArea:
        painter->fillRect(rect, theme.window);
        break;
    case CE_MenuBarItem: {
        const auto *item = qstyleoption_cast<const QStyleOptionMenuItem *>(option);
        painter->fillRect(rect, theme.window);
        if (option->state & State_Selected)
            box(painter, QRectF(rect).adjusted(0, 1, 0, -1), 5, washed(theme.text, 0.12));
        painter->setPen(text);
        painter->drawText(rect, Qt::AlignCenter | Qt::TextHideMnemonic, item->text);
        break;
    }
    case CE_MenuItem: {
        const auto *item = qstyleoption_cast<const QStyleOptionMenuItem *>(option);
        if (item->menuItemType == QStyleOptionMenuItem::Separator) {
            if (item->text.isEmpty()) {
                painter->fillRect(rect.left() + 12, rect.center().y(), rect.width() - 24, 1,
                                  theme.line);
            } else { // a section's heading
                painter->setFont(withWeight(Theme::font(Text::Secondary), QFont::DemiBold));
                painter->setPen(theme.secondary);
                painter->drawText(rect.adjusted(12, 2, -8, 0), Qt::AlignVCenter, item->text);
            }
            break;
        }
        // A disabled entry can be selected with the mouse or the keys, but isn't highlighted.
        const bool chosen = option->state & State_Selected && enabled;
        if (chosen) box(painter, rect, 5, theme.accent);
        const QColor colour = chosen ? theme.accentText : text;
        const QColor quiet = chosen ? theme.accentText : enabled ? theme.secondary : theme.faint;
        if (item->checked)
            chevron(painter, {rect.left() + 6, rect.top(), 14, rect.height()}, colour, "checkmark",
                    12);
        // The first 24 pixels belong to the check mark whether there is one or not, so the texts
        // of a menu line up. An icon takes 22 more, and the text next to it then starts at 46.
        QRect place = rect.adjusted(24, 0, -12, 0);
        if (!item->icon.isNull()) {
            item->icon.paint(painter, {place.left(), place.center().y() - 7, 16, 16},
                             Qt::AlignCenter, chosen ? QIcon::Selected : QIcon::Normal);
            place.setLeft(place.left() + 22);
        }
        // Qt joins the text and the keys with a tab: "Save\tCtrl+S" is drawn as "Save" on the left
        // and "⌘S" on the right. Without a tab the list has one element, so words[0] is there in
        // either case.
        const QStringList words = item->text.split('\t');
        painter->setPen(colour);
        painter->setFont(item->font);
        painter->drawText(place, Qt::AlignVCenter | Qt::TextHideMnemonic | Qt::TextSingleLine,
                          words[0]);
        painter->setPen(quiet);
        if (words.size() > 1)
            painter->drawText(place, Qt::AlignVCenter | Qt::AlignRight, asOnAMac(words[1]));
        if (item->menuItemType == QStyleOptionMenuItem::SubMenu)
            chevron(painter, {place.right() - 6, place.top(), 10, place.height()}, quiet,
                    "chevron.right");
        break;
    }
    case CE_MenuEmptyArea:
        break;
    default:
        QProxyStyle::drawControl(element, option, painter, widget);
    }
}

// Draws a scroll bar as its handle alone, without a groove or buttons; other controls go to the
// base class. The handle is taken from subControlRect, the method Qt also uses to find what the
// mouse hits, so both follow one geometry.
void Style::drawComplexControl(ComplexControl control, const QStyleOptionComplex *option,
                               QPainter *painter, const QWidget *widget) const
{
    const auto *bar = qstyleoption_cast<const QStyleOptionSlider *>(option);
    if (control != CC_ScrollBar || !bar)
        return QProxyStyle::drawComplexControl(control, option, painter, widget);
    // With an empty range there is nothing to scroll, and the bar stays blank.
    if (bar->maximum <= bar->minimum) return;
    const bool used = option->state & State_MouseOver || option->activeSubControls;
    QRectF handle = subControlRect(control, option, SC_ScrollBarSlider, widget);
    // Only the picture shrinks; the area that reacts to the mouse stays larger. A handle 12 wide
    // is drawn 6 wide, and the radius of 3 makes its ends half circles.
    handle.adjust(3, 3, -3, -3);
    box(painter, handle, 3, washed(Theme::of().secondary, used ? 0.7 : 0.3));
}
