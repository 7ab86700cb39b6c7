#include "KestovanKit/ProTools/DrivenWindow.h"

#include "KestovanKit/Base/TextRules.h"

using namespace std::chrono_literals;

// Throws when Pro Tools doesn't tell: a window missed now would count as new later.
QCoro::Task<QList<Element>> DrivenWindow::windows() const
{
    return m_menus.patiently(m_scope, [menus = m_menus] {
        return menus.sure<QList<Element>>(menus.appElement(), "AXWindows")
            .value_or(QList<Element>());
    });
}

QCoro::Task<WindowPage> DrivenWindow::read(Element window) const
{
    return m_menus.patiently(m_scope,
                             [=, menus = m_menus] { return WindowPage::read(menus, window); });
}

QCoro::Task<> DrivenWindow::refresh(Clock::Duration after)
{
    co_await m_clock.sleep(m_scope, after);
    m_page = co_await read(*m_window);
}

QCoro::Task<> DrivenWindow::press(ShownControl control) const
{
    const int code = co_await m_menus.off(
        m_scope, [=, menus = m_menus] { return menus.click(control.element); });
    // What a press leads to may keep Pro Tools from answering it.
    if (code != 0 && code != Accessibility::cannotComplete)
        throw PrefsError::io("Couldn't click “" + control.title.value_or(control.role) +
                             "” (AX error " + QString::number(code) + ").");
}

QCoro::Task<> DrivenWindow::throwAlert(Element window)
{
    const WindowPage page = co_await read(window);
    const ShownControl *ok = page.button("OK");
    if (!ok || page.button("Cancel")) co_return;
    const auto text =
        co_await m_menus.off(m_scope, [menus = m_menus] { return menus.modalDialog(); });
    co_await press(*ok);
    if (m_window == window) m_window.reset();
    co_await m_clock.sleep(m_scope, 400ms);
    throw PrefsError::io(m_name + ": Pro Tools showed “" +
                         text.value_or("an alert").replace(u'\n', u' ') + "” (pressed OK)");
}

QCoro::Task<> DrivenWindow::open(QStringList menu, QString name)
{
    m_claim = m_menus.claimWindows();
    m_name = name;
    co_await m_menus.bringToFront(m_scope);
    m_others = co_await windows();
    co_await m_menus.off(m_scope, [=, menus = m_menus] { menus.press(menu); });
    for (int look = 0; look < 25 && !m_window; ++look) {
        co_await m_clock.sleep(m_scope, 200ms);
        for (const Element &window : co_await windows())
            if (!m_window && !m_others.contains(window)) m_window = window;
    }
    if (!m_window)
        throw PrefsError::io(name + ": no window opened from " + menu.join(QStringLiteral(" › ")));
    co_await throwAlert(*m_window);
    m_page = co_await read(*m_window);
}

QCoro::Task<> DrivenWindow::selectTab(QString title)
{
    const ShownControl *tab = m_page.tab(title);
    if (!tab) throw PrefsError::io("No “" + title + "” tab in Preferences.");
    if (tab->value == u"1") co_return;
    co_await press(*tab);
    for (int look = 0; look < 10; ++look) {
        co_await refresh(500ms);
        tab = m_page.tab(title);
        if (tab && tab->value != u"0") co_return;
    }
    throw PrefsError::io("Pro Tools didn't show the “" + title + "” tab in Preferences.");
}

static bool shows(const QString &shown, const QString &wanted)
{
    const auto a = parseNumber(trimWhite(shown)), b = parseNumber(trimWhite(wanted));
    if (!a || !b) return sameLabel(shown, wanted);
    return std::abs(*a - *b) <= std::max(0.01, 0.001 * std::abs(*b)); // as far as fields round
}

static const ShownControl *titled(const QList<ShownControl> &choices, const QString &title)
{
    for (const ShownControl &choice : choices)
        if (sameLabel(choice.title.value_or(QString()), title)) return &choice;
    return nullptr;
}

QCoro::Task<> DrivenWindow::choose(PrefsControl change)
{
    const ShownControl popup = m_page.find(change.control);
    co_await press(popup);
    QList<ShownControl> items;
    for (int look = 0; look < 5 && items.isEmpty(); ++look) {
        co_await refresh(100ms);
        items = m_page.choices(m_page.find(change.control));
    }
    const QString menu = "“" + change.control.label + "” menu in Preferences ";
    if (items.isEmpty()) throw PrefsError::io("The " + menu + "didn't open (no menu items found).");
    if (const ShownControl *item = titled(items, change.value)) co_return co_await press(*item);
    QStringList titles;
    for (const ShownControl &item : items.first(std::min(items.size(), qsizetype(15))))
        titles << item.title.value_or(QString());
    co_await m_menus.off(m_scope, [=, menus = m_menus] { menus.click(popup.element, "AXCancel"); });
    throw PrefsError::io("“" + change.value + "” isn't in the " + menu +
                         "(it has: " + titles.join(", ") + ").");
}

QCoro::Task<> DrivenWindow::set(PrefsControl change)
{
    using Kind = PrefsReading::Kind;
    const QString label = "“" + change.control.label + "”";
    const ShownControl control = m_page.find(change.control);
    if (shows(m_page.shown(control), change.value)) co_return;
    if (control.enabled == false) throw PrefsError::io(label + " is greyed out in Preferences.");

    if (change.control.kind == Kind::Radio) {
        const QList<ShownControl> options = m_page.choices(control);
        const ShownControl *option = titled(options, change.value);
        if (!option) throw PrefsError::io(label + " has no “" + change.value + "” in Preferences.");
        co_await press(*option);
    } else if (change.control.kind == Kind::Popup) {
        co_await choose(change);
    } else if (change.control.kind == Kind::TextField) {
        co_await m_menus.off(m_scope,
                             [=, menus = m_menus] { menus.enter(control.element, change.value); });
    } else {
        co_await press(control);
    }

    co_await refresh(200ms);
    const QString shown = m_page.shown(m_page.find(change.control));
    if (!shows(shown, change.value))
        throw PrefsError::io("Pro Tools didn't take “" + change.value + "” for " + label +
                             " (it shows “" + shown + "”).");
}

QCoro::Task<bool> DrivenWindow::gone()
{
    for (int look = 0; look < 15; ++look) {
        co_await m_clock.sleep(m_scope, 200ms);
        const QList<Element> open = co_await windows();
        if (!open.contains(*m_window)) {
            m_window.reset();
            co_return true;
        }
        for (const Element &window : open)
            if (window != *m_window && !m_others.contains(window)) co_await throwAlert(window);
    }
    co_return false;
}

QCoro::Task<> DrivenWindow::accept()
{
    const ShownControl *ok = m_page.button("OK");
    if (!ok) throw PrefsError::io(m_name + ": the window has no “OK” button.");
    co_await press(*ok);
    if (!co_await gone()) throw PrefsError::io(m_name + ": the window didn't close with “OK”.");
}

QCoro::Task<bool> DrivenWindow::cancel()
{
    const ShownControl *button = m_page.button("Cancel");
    const Element target = button ? button->element : *m_window;
    const char *action = button ? "AXPress" : "AXCancel";
    co_await m_menus.off(m_scope, [=, menus = m_menus] { menus.click(target, action); });
    co_return co_await gone();
}
