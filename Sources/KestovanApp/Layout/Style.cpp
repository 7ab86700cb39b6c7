/*
 * Sets the application's palette, font, sizes and places, and leaves what it doesn't decide to
 * QProxyStyle. The polish() overloads prepare the palette, the application and each widget; Qt
 * then asks the other methods for numbers and rectangles as it lays out and paints. Buttons of the
 * same Qt class are told apart by lookOf() and isLink(). The style also keeps the focus ring,
 * which event() takes down and puts up as the focus moves.
 */
#include "KestovanApp/Layout/Style.h"

#include "KestovanApp/Layout/Button.h"

#include <QAbstractButton>
#include <QAbstractItemView>
#include <QApplication>
#include <QFocusFrame>
#include <QLineEdit>
#include <QMenu>
#include <QScrollArea>
#include <QScrollBar>
#include <QStyleOption>
#include <QTabBar>

// Sizes and places; StyleDrawing.cpp draws.

// Qt hands over the system's colours, at first and whenever they change.
void Style::polish(QPalette &palette)
{
    palette = Theme::of(palette).palette();
}

void Style::polish(QApplication *application)
{
    QProxyStyle::polish(application);
    application->setFont(Theme::font(Theme::Text::Body));
}

void Style::polish(QWidget *widget)
{
    QProxyStyle::polish(widget);
    // Qt keeps the tooltip's class private, so only its name can tell it. Without the attribute,
    // whatever the drawing leaves blank in these windows would be filled.
    if (qobject_cast<QMenu *>(widget) || widget->inherits("QTipLabel"))
        widget->setAttribute(Qt::WA_TranslucentBackground);
    // Makes Qt repaint them when the pointer enters or leaves.
    if (qobject_cast<QAbstractButton *>(widget) || qobject_cast<QTabBar *>(widget) ||
        qobject_cast<QScrollBar *>(widget))
        widget->setAttribute(Qt::WA_Hover);
}

int Style::pixelMetric(PixelMetric metric, const QStyleOption *option, const QWidget *widget) const
{
    switch (metric) {
    case PM_IndicatorWidth:
        // Qt asks for switches and check boxes with the same metric; a switch is 32 by 20, a box
        // 16 by 16.
        return lookOf(widget) == Action::Switch ? 32 : 16;
    case PM_IndicatorHeight:
        return lookOf(widget) == Action::Switch ? 20 : 16;
    case PM_SmallIconSize:
    case PM_ButtonIconSize:
        return 16;
    case PM_CheckBoxLabelSpacing:
        return 2 * Theme::step;
    case PM_LineEditIconSize:
        return 14;
    case PM_ScrollBarExtent:
        return 12;
    case PM_ScrollBarSliderMin:
        // The slider's least length in subControlRect() is the same number; change both together.
        return 32;
    case PM_MenuVMargin:
    case PM_MenuHMargin:
        return 5;
    case PM_FocusFrameHMargin: // in a view it also insets the text
        return qobject_cast<const QAbstractItemView *>(widget) ? 7 : 3;
    case PM_FocusFrameVMargin:
        return 3;
    case PM_MenuPanelWidth:
    case PM_TabBarTabOverlap:
    case PM_TabBarBaseOverlap:
    case PM_TabBarTabShiftHorizontal:
    case PM_TabBarTabShiftVertical:
    case PM_ButtonShiftHorizontal:
    case PM_ButtonShiftVertical:
    case PM_ButtonDefaultIndicator:
    case PM_ScrollView_ScrollBarSpacing:
        return 0;
    case PM_DefaultFrameWidth:
        // Scroll areas, and callers that name no widget, get a frame of 1, all others 2.
        return qobject_cast<const QAbstractScrollArea *>(widget) || !widget ? 1 : 2;
    case PM_HeaderMargin:
        return 2 * Theme::step;
    case PM_ToolTipLabelFrameWidth:
        return 6;
    default:
        return QProxyStyle::pixelMetric(metric, option, widget);
    }
}

int Style::styleHint(StyleHint hint, const QStyleOption *option, const QWidget *widget,
                     QStyleHintReturn *result) const
{
    switch (hint) {
    case SH_ScrollBar_ContextMenu: // would run an event loop of its own
    case SH_FocusFrame_Mask:
    case SH_EtchDisabledText:
    case SH_DitherDisabledText:
    case SH_UnderlineShortcut:
        return 0;
    case SH_FocusFrame_AboveWidget: // else its parent would clip it
    case SH_Menu_Scrollable:
    case SH_ItemView_ShowDecorationSelected:
    case SH_Menu_MouseTracking:
    case SH_ScrollBar_MiddleClickAbsolutePosition:
        return 1;
    case SH_TabBar_Alignment:
        return Qt::AlignCenter;
    case SH_Header_ArrowAlignment:
        return Qt::AlignRight | Qt::AlignVCenter;
    default:
        return QProxyStyle::styleHint(hint, option, widget, result);
    }
}

// Words alone, in line with what stands above them.
bool Style::isLink(const QWidget *widget, const QStyleOptionButton &button)
{
    // With an icon, a bare button is no link and gets the padding of a flat one.
    return lookOf(widget) == Action::Bare && button.icon.isNull();
}

QSize Style::sizeFromContents(ContentsType type, const QStyleOption *option, const QSize &size,
                              const QWidget *widget) const
{
    switch (type) {
    case CT_PushButton: {
        const auto *button = qstyleoption_cast<const QStyleOptionButton *>(option);
        if (!button) break;
        // An icon alone gets a fixed width, whatever its own size.
        if (button->text.isEmpty()) return {32, Theme::control};
        const bool flat = button->features & QStyleOptionButton::Flat;
        QFont font = widget ? widget->font() : QFont();
        if (!flat) font.setWeight(QFont::Medium);
        // The width leaves out the mark of the shortcut letter. Words 50 wide make a link of 50, a
        // flat button of 66 and a full one of 78.
        int width = QFontMetrics(font).size(Qt::TextShowMnemonic, button->text).width() +
                    2 * (isLink(widget, *button) ? 0
                         : flat                  ? 8
                                                 : 14);
        // The icon's 16 and a gap of 6.
        if (!button->icon.isNull()) width += 16 + 6;
        if (button->features & QStyleOptionButton::HasMenu)
            width += isLink(widget, *button) ? 24 : flat ? 18 : 14;
        // Only full buttons have a least width: words 30 wide come to 58 and are raised to 64.
        return {flat ? width : qMax(width, 64), Theme::control};
    }
    case CT_LineEdit:
        return {size.width() + 16, Theme::control};
    case CT_TabBarTab:
        return {size.width() + 4, Theme::control};
    case CT_HeaderSection: {
        const auto *header = qstyleoption_cast<const QStyleOptionHeader *>(option);
        const QSize words = QFontMetrics(Theme::font(Theme::Text::Secondary)).size(0, header->text);
        // Each line break adds 15 to the height of a single line.
        return {words.width() + 36, int(header->text.count('\n')) * 15 + Theme::control};
    }
    case CT_MenuBarItem:
        return {size.width() + 16, Theme::menuItem};
    case CT_MenuItem: {
        const auto *item = qstyleoption_cast<const QStyleOptionMenuItem *>(option);
        if (!item) break;
        // A separator without words is a thin line, one with words a heading as high as an item.
        if (item->menuItemType == QStyleOptionMenuItem::Separator) {
            if (item->text.isEmpty()) return {10, 11};
            const QFontMetrics metrics(
                Theme::font(Theme::Text::Secondary)); // drawn a little heavier
            // A tenth more for the weight, in whole numbers: words 100 wide give 110, and 138 with
            // the margins.
            return {metrics.horizontalAdvance(item->text) * 11 / 10 + 28, Theme::menuItem};
        }
        return {size.width() + 60, Theme::menuItem};
    }
    default:
        break;
    }
    return QProxyStyle::sizeFromContents(type, option, size, widget);
}

QRect Style::subElementRect(SubElement element, const QStyleOption *option,
                            const QWidget *widget) const
{
    if (element == SE_LineEditContents) return option->rect.adjusted(6, 0, -6, 0);
    if (element == SE_TabBarTabText) return option->rect.adjusted(5, 0, -5, 0);
    return QProxyStyle::subElementRect(element, option, widget);
}

QRect Style::subControlRect(ComplexControl control, const QStyleOptionComplex *option,
                            SubControl part, const QWidget *widget) const
{
    const auto *bar = qstyleoption_cast<const QStyleOptionSlider *>(option);
    // The cast gives null for an option of another kind, which the base style then handles.
    if (control != CC_ScrollBar || !bar)
        return QProxyStyle::subControlRect(control, option, part, widget);
    // Without arrows.
    const QRect all = option->rect;
    const bool flat = bar->orientation == Qt::Horizontal;
    const int length = flat ? all.width() : all.height();
    const int range = bar->maximum - bar->minimum;
    int size = length;
    // The slider takes the share of the bar that a page has of the whole: for a length of 300, a
    // range of 900 and a page of 300 that is 300 * 300 / 1200 = 75. It is at least 32, or the
    // whole bar if that is shorter, which keeps the bounds in order. The product is taken in 64
    // bits, as long contents could overflow an int. Without a range the slider fills the bar.
    if (range > 0)
        size =
            qBound(qMin(32, length),
                   int(qint64(length) * bar->pageStep / (qint64(range) + bar->pageStep)), length);
    // Spreads the values over the room that the slider leaves free: in the same example that is
    // 225, so position 300 of 900 starts at 75.
    const int start = sliderPositionFromValue(bar->minimum, bar->maximum, bar->sliderPosition,
                                              length - size, bar->upsideDown);
    // Counts along the bar, whichever way it lies. The parts below meet without gap or overlap: in
    // the example the page before is 0 to 75, the slider 75 to 150 and the page after 150 to 300.
    const auto span = [&](int from, int count) {
        return flat ? QRect(all.x() + from, all.y(), count, all.height())
                    : QRect(all.x(), all.y() + from, all.width(), count);
    };
    switch (part) {
    case SC_ScrollBarGroove:
        return all;
    case SC_ScrollBarSlider:
        return span(start, size);
    case SC_ScrollBarSubPage:
        return span(0, start);
    case SC_ScrollBarAddPage:
        return span(start + size, length - start - size);
    default:
        return {};
    }
}

// The application tells its style of every focus, after the widget.
bool Style::event(QEvent *event)
{
    if (event->type() == QEvent::FocusIn || event->type() == QEvent::FocusOut) {
        // Goes at either event, so a focus that leaves without a successor leaves no ring behind.
        delete m_ring;
        QWidget *widget = QApplication::focusWidget();
        const bool control = qobject_cast<QAbstractButton *>(widget) ||
                             qobject_cast<QTabBar *>(widget) || qobject_cast<QScrollArea *>(widget);
        // A line edit gets its ring however the focus came. Buttons, tab bars and scroll areas get
        // one only if the window notes that the keyboard moved the focus, so a click on them shows
        // none.
        if (event->type() == QEvent::FocusIn && widget &&
            (qobject_cast<QLineEdit *>(widget) ||
             (control && widget->window()->testAttribute(Qt::WA_KeyboardFocusChange)))) {
            // A child of the widget, so it goes along if the widget is destroyed before the queued
            // call. The ring is also that call's receiver: once it is deleted, the call is dropped
            // and can't reach a dead widget.
            m_ring = new QFocusFrame(widget);
            // Once what scrolls has brought it into view: before, there'd be no ring.
            QMetaObject::invokeMethod(
                m_ring, [ring = m_ring.data(), widget] { ring->setWidget(widget); },
                Qt::QueuedConnection);
        }
    }
    return QProxyStyle::event(event);
}
