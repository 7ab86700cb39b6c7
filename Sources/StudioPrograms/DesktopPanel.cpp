/*
 * Turns a top-level widget into an X11 dock that reserves its own strip of the screen. The bar is
 * moved to where the desktop's work area begins, and the strip is worked out from where it ended
 * up, so the move has to come first. Without xcb, or off X11, the bar is left as it was.
 */
#include "StudioPrograms/DesktopPanel.h"

#include <QGuiApplication>
#include <QWidget>

#if QT_CONFIG(xcb)
#include <xcb/xcb.h>

namespace {

// xcb allocates replies with malloc, so free has to release them; a null reply stays null.
template <class Reply>
std::unique_ptr<Reply, decltype(&free)> owned(Reply *reply)
{
    return {reply, &free};
}

xcb_atom_t atom(xcb_connection_t *server, const QByteArray &name)
{
    const auto asked = xcb_intern_atom(server, false, name.size(), name);
    const auto reply = owned(xcb_intern_atom_reply(server, asked, nullptr));
    return reply ? reply->atom : xcb_atom_t(XCB_ATOM_NONE);
}

// Where windows may begin. With several screens, Qt doesn't tell.
std::optional<QPoint> desktop(xcb_connection_t *server)
{
    const xcb_window_t root = xcb_setup_roots_iterator(xcb_get_setup(server)).data->root;
    // The four values are x, y, width and height of the first desktop's work area; a shorter or
    // missing answer gives no place.
    const auto asked = xcb_get_property(server, false, root, atom(server, "_NET_WORKAREA"),
                                        XCB_ATOM_CARDINAL, 0, 4);
    const auto reply = owned(xcb_get_property_reply(server, asked, nullptr));
    if (!reply || reply->value_len != 4) return {};
    const auto *area = static_cast<const int *>(xcb_get_property_value(reply.get()));
    return QPoint(area[0], area[1]);
}

} // namespace

void makePanel(QWidget &bar)
{
    const auto *x11 = qApp->nativeInterface<QNativeInterface::QX11Application>();
    xcb_connection_t *server = x11 ? x11->connection() : nullptr; // none when offscreen
    if (!server) return;
    bar.setWindowFlag(Qt::WindowDoesNotAcceptFocus); // a click leaves the keyboard where it is
    const double scale = bar.devicePixelRatioF();
    if (const auto begins = desktop(server)) bar.move(*begins / scale);
    const WId window = bar.winId(); // Qt 6.4 sets no type before it is there
    bar.setAttribute(Qt::WA_X11NetWmWindowTypeDock);
    // Qt counts in scaled units, X11 in pixels. At scale 2, a bar at (0, 27) sized 960 by 30 gives
    // top 114, left 0 and right 1919, the last column it covers.
    const int top = qRound((bar.y() + bar.height()) * scale), left = qRound(bar.x() * scale),
              right = qRound((bar.x() + bar.width()) * scale) - 1;
    // Slot 2 is the height kept at the top, slots 8 and 9 its first and last column; the rest are
    // zero.
    const int kept[12] = {0, 0, top, 0, 0, 0, 0, 0, left, right};
    xcb_change_property(server, XCB_PROP_MODE_REPLACE, window,
                        atom(server, "_NET_WM_STRUT_PARTIAL"), XCB_ATOM_CARDINAL, 32, 12, kept);
}
#else
void makePanel(QWidget &) {}
#endif
