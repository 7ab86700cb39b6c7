#pragma once

#include "KestovanKit/ProTools/ProToolsMenus.h"
#include "KestovanKit/ProTools/WindowPage.h"

// A window of Pro Tools that is opened, worked in and closed again. Main thread; what goes wrong
// throws PrefsError, the end of the scope `Cancelled`.
class DrivenWindow {
public:
    DrivenWindow(ProToolsMenus menus, Clock &clock, Scope &scope)
        : m_menus(std::move(menus)), m_clock(clock), m_scope(scope)
    {
    }

    // Brings Pro Tools forward, presses the menu item and takes the window that comes up. An
    // alert in its place is put away with "OK", and its text thrown. `name` begins the sentences.
    QCoro::Task<> open(QStringList menu, QString name);
    bool isOpen() const { return m_window.has_value(); }

    // As it was after the last step.
    const WindowPage &page() const { return m_page; }
    QCoro::Task<> refresh(Clock::Duration after);
    QCoro::Task<> selectTab(QString title);
    // On the selected tab; done when the control shows the value.
    QCoro::Task<> set(PrefsControl change);

    // Takes over what was set, with "OK".
    QCoro::Task<> accept();
    // With "Cancel", or as Escape does; also when the scope has ended. False when it stays.
    QCoro::Task<bool> cancel();

private:
    QCoro::Task<QList<Element>> windows() const;
    QCoro::Task<WindowPage> read(Element window) const;
    QCoro::Task<> press(ShownControl control) const;
    QCoro::Task<> choose(PrefsControl change);
    QCoro::Task<> throwAlert(Element window);
    QCoro::Task<bool> gone();

    const ProToolsMenus m_menus;
    Clock &m_clock;
    Scope &m_scope;
    std::shared_ptr<void> m_claim;
    QString m_name;
    QList<Element> m_others; // the windows from before
    std::optional<Element> m_window;
    WindowPage m_page;
};
