/*
 * Drives one window of Pro Tools from the menu item that opens it to the button that closes it.
 * `open` has to come first: it sets `m_app` and `m_window`, which the later steps rely on.
 * `m_page` is a snapshot, so whatever follows a press has to read the page again before trusting
 * it. Listing windows and reading whole pages go through `patiently` and may be repeated; presses
 * and typing go through `off` once, since a repeat could act twice. The work handed to either
 * takes copies of what it needs, as it runs on another queue.
 */
#include "KestovanKit/ProTools/DrivenWindow.h"

#include "KestovanKit/Base/TextRules.h"

using namespace std::chrono_literals;

// Throws when Pro Tools doesn't tell: a window missed now would count as new later.
QCoro::Task<QList<Element>> DrivenWindow::windows()
{
    // Checked before asking, so that a program that quit is named as the reason rather than one
    // that doesn't answer. With `m_window` reset, `isOpen` is false from here on.
    if (!m_menus.runs(m_app)) {
        m_window.reset();
        throw PrefsError::io(m_name + ": Pro Tools quit before this was done.");
    }
    co_return co_await m_menus.patiently(m_scope, [menus = m_menus, app = m_app] {
        return menus.sure<QList<Element>>(app, "AXWindows").value_or(QList<Element>());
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
    // The new page replaces the old one, so pointers got from `m_page` before are no longer valid.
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

QCoro::Task<> DrivenWindow::throwAlert()
{
    const ShownControl *ok = m_page.button("OK");
    // A lone "OK" marks an alert; a window that also has "Cancel" is taken for the one wanted and
    // left open.
    if (!ok || m_page.button("Cancel")) co_return;
    // The text has to be read before the press, which takes the alert away.
    const auto text =
        co_await m_menus.off(m_scope, [menus = m_menus] { return menus.modalDialog(); });
    co_await press(*ok);
    m_window.reset();
    co_await m_clock.sleep(m_scope, 400ms);
    throw PrefsError::io(m_name + ": Pro Tools showed “" +
                         text.value_or("an alert").replace(u'\n', u' ') + "” (pressed OK)");
}

QCoro::Task<> DrivenWindow::open(QStringList menu, QString name, Accepts accepts)
{
    m_claim = m_menus.claimWindows();
    m_name = name;
    co_await m_menus.bringToFront(m_scope);
    m_app = m_menus.appElement();
    // Listed before the menu item is pressed, since only the comparison with this list tells which
    // window is new.
    const QList<Element> before = co_await windows();
    co_await m_menus.off(m_scope, [=, menus = m_menus] { menus.press(menu); });
    // 25 looks with 200 ms before each give the window at least 5 seconds to come up.
    for (int look = 0; look < 25 && !m_window; ++look) {
        co_await m_clock.sleep(m_scope, 200ms);
        QList<Element> added = co_await windows();
        added.removeIf([&](const Element &window) { return before.contains(window); });
        // A new window that `accepts` turns down is not added to `before`, so the next look tries
        // it again.
        m_window = co_await m_menus.patiently(m_scope, [=, menus = m_menus] {
            const auto found = std::find_if(added.begin(), added.end(), [&](const Element &window) {
                return accepts(menus, window);
            });
            return found == added.end() ? std::nullopt : std::optional(*found);
        });
    }
    if (m_window) co_return;
    const QString failure = name + ": no window opened from " + menu.join(QStringLiteral(" › "));
    throw PrefsError::io(co_await explained(failure));
}

QCoro::Task<> DrivenWindow::openPreferences(QStringList menu, QString name)
{
    // `Accepts` is a plain function pointer, so this lambda can't capture anything.
    co_await open(menu, name, [](const ProToolsMenus &menus, const Element &window) {
        return menus.isPreferences(window);
    });
    // Reads an outline instead of the whole page; `selectTab` reads the rest once the tab is
    // known.
    m_page = co_await m_menus.patiently(m_scope, [menus = m_menus, window = *m_window] {
        return WindowPage::outline(menus, window);
    });
}

QCoro::Task<> DrivenWindow::openAny(QStringList menu, QString name)
{
    co_await open(menu, name, [](const ProToolsMenus &, const Element &) { return true; });
    m_page = co_await read(*m_window);
    co_await throwAlert();
}

QCoro::Task<QString> DrivenWindow::explained(QString failure)
{
    // Sets a new deadline in place of the old one. If that had passed, every read here would count
    // as silence and nothing could be found out.
    m_menus.giveUpAfter(20s);
    try {
        const QList<Element> open = co_await windows();
        // Comes before the search for a dialog, as a closed window explains the failure by itself.
        if (m_window && !open.contains(*m_window)) {
            m_window.reset();
            co_return m_name + ": the window was closed before this was done.";
        }
        const auto dialog = co_await m_menus.off(
            m_scope, [menus = m_menus, window = m_window] { return menus.modalDialog(window); });
        if (dialog)
            co_return m_name + ": Pro Tools shows “" + QString(*dialog).replace(u'\n', u' ') + "”.";
    } catch (const Failure &error) {
        // The error caught is passed on only if the program has quit; otherwise the failure of the
        // step itself says more.
        if (!m_menus.runs(m_app)) co_return error.text();
    }
    co_return failure;
}

QCoro::Task<> DrivenWindow::selectTab(QString title)
{
    const ShownControl *tab = m_page.tab(title);
    if (!tab) throw ControlsRefused("No “" + title + "” tab in Preferences.");
    // No press is needed on a tab that is already selected, but an outline still has to be
    // replaced by the whole page.
    if (tab->value == u"1") {
        if (m_page.isOutline()) co_await refresh(0ms);
        co_return;
    }
    co_await press(*tab);
    for (int look = 0; look < 10; ++look) {
        co_await refresh(500ms);
        // Looked up anew, as `refresh` has replaced the page that `tab` pointed into. A tab that
        // shows no value at all passes too; just "0" means not selected yet. Ten looks take at
        // least 5 seconds.
        tab = m_page.tab(title);
        if (tab && tab->value != u"0") co_return;
    }
    throw PrefsError::io("Pro Tools didn't show the “" + title + "” tab in Preferences.");
}

static bool shows(const QString &shown, const QString &wanted)
{
    // Two numbers are compared by value, anything else as labels. The tolerance is 0.01 up to a
    // wanted 10 and a thousandth above: for 5, 5.004 passes and 5.02 doesn't; for 120, up to 0.12
    // either way passes.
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

// As it is after the last step, which may also have put others in its place.
QCoro::Task<ShownControl> DrivenWindow::lookAt(PrefsReading wanted, Clock::Duration after)
{
    co_await m_clock.sleep(m_scope, after);
    try {
        // Tries the cheaper way first, renewing the part of the page around this control. If that
        // throws, the whole window is read below, and a control missing there is the caller's to
        // hear of.
        m_page = co_await m_menus.off(
            m_scope, [menus = m_menus, page = m_page, control = m_page.find(wanted).element] {
                return page.withFresh(menus, control);
            });
        co_return m_page.find(wanted);
    } catch (const PrefsError &) {
        // Then the whole page tells.
    }
    m_page = co_await read(*m_window);
    co_return m_page.find(wanted);
}

QCoro::Task<> DrivenWindow::choose(PrefsControl change)
{
    // Kept as a copy, since `lookAt` replaces `m_page` while the popup is still needed for
    // "AXCancel" below.
    const ShownControl popup = m_page.find(change.control);
    co_await press(popup);
    QList<ShownControl> items;
    // The menu may take a moment to fill, so up to five looks are taken, 100 ms apart.
    for (int look = 0; look < 5 && items.isEmpty(); ++look) {
        const ShownControl open = co_await lookAt(change.control, 100ms);
        items = m_page.choices(open);
    }
    const QString menu = "“" + change.control.label + "” menu in Preferences ";
    if (items.isEmpty())
        throw ControlsRefused("The " + menu + "didn't open (no menu items found).");
    if (const ShownControl *item = titled(items, change.value)) co_return co_await press(*item);
    QStringList titles;
    // At most 15 titles are named, to keep the sentence short.
    for (const ShownControl &item : items.first(std::min(items.size(), qsizetype(15))))
        titles << item.title.value_or(QString());
    // Closes the open menu before the error is thrown, so that it doesn't stand in the way of the
    // next step.
    co_await m_menus.off(m_scope, [=, menus = m_menus] { menus.click(popup.element, "AXCancel"); });
    throw ControlsRefused("“" + change.value + "” isn't in the " + menu +
                          "(it has: " + titles.join(", ") + ").");
}

QCoro::Task<QString> DrivenWindow::set(PrefsControl change)
{
    using Kind = PrefsReading::Kind;
    const QString label = "“" + change.control.label + "”";
    const ShownControl control = co_await lookAt(change.control, 0ms);
    const QString before = m_page.shown(control);
    // Matters beyond saving time: the last branch below just presses the control, and a press on
    // one that already shows the value could switch it away.
    if (shows(before, change.value)) co_return before;
    if (control.enabled == false) throw ControlsRefused(label + " is greyed out in Preferences.");

    if (change.control.kind == Kind::Radio) {
        const QList<ShownControl> options = m_page.choices(control);
        const ShownControl *option = titled(options, change.value);
        if (!option)
            throw ControlsRefused(label + " has no “" + change.value + "” in Preferences.");
        co_await press(*option);
    } else if (change.control.kind == Kind::Popup) {
        co_await choose(change);
    } else if (change.control.kind == Kind::TextField) {
        co_await m_menus.off(m_scope,
                             [=, menus = m_menus] { menus.enter(control.element, change.value); });
    } else {
        co_await press(control);
    }

    // A press or typed text that raised no error proves nothing, so the control is read again and
    // has to show the value.
    const ShownControl after = co_await lookAt(change.control, 200ms);
    const QString shown = m_page.shown(after);
    if (!shows(shown, change.value))
        throw ControlsRefused("Pro Tools didn't take “" + change.value + "” for " + label +
                              " (it shows “" + shown + "”).");
    co_return before;
}

QCoro::Task<bool> DrivenWindow::gone()
{
    // 15 looks with 200 ms before each: at least 3 seconds before the window counts as staying.
    for (int look = 0; look < 15; ++look) {
        co_await m_clock.sleep(m_scope, 200ms);
        const QList<Element> open = co_await windows();
        if (open.contains(*m_window)) continue;
        // From here `isOpen` is false, and steps that use `*m_window` may not be called until
        // another window is opened.
        m_window.reset();
        co_return true;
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
    // Without a "Cancel" button the window itself is sent "AXCancel". The code of the click is
    // ignored, as `gone` tells whether it worked.
    const Element target = button ? button->element : *m_window;
    const char *action = button ? "AXPress" : "AXCancel";
    co_await m_menus.off(m_scope, [=, menus = m_menus] { menus.click(target, action); });
    co_return co_await gone();
}
