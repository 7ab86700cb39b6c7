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

    // How long all that follows may take.
    void limit(Clock::Duration time) { m_menus.giveUpAfter(time); }
    // Brings Pro Tools forward, presses the menu item and takes the window that comes up. `name`
    // begins the sentences.
    QCoro::Task<> openPreferences(QStringList menu, QString name);
    // The same for any window. An alert in its place is put away with "OK", and its text thrown.
    QCoro::Task<> openAny(QStringList menu, QString name);
    bool isOpen() const { return m_window.has_value(); }

    // As it was after the last step.
    const WindowPage &page() const { return m_page; }
    QCoro::Task<> refresh(Clock::Duration after);
    QCoro::Task<> selectTab(QString title);
    // On the selected tab; done when the control shows the value. What it showed before.
    QCoro::Task<QString> set(PrefsControl change);

    // What to say of a failure: that Pro Tools quit, somebody closed the window or an alert is in
    // the way tells more than the step that failed of it.
    QCoro::Task<QString> explained(QString failure);

    // Takes over what was set, with "OK".
    QCoro::Task<> accept();
    // With "Cancel", or as Escape does; also when the scope has ended. False when it stays.
    QCoro::Task<bool> cancel();

private:
    using Accepts = bool (*)(const ProToolsMenus &menus, const Element &window);
    QCoro::Task<> open(QStringList menu, QString name, Accepts accepts);
    QCoro::Task<QList<Element>> windows();
    QCoro::Task<WindowPage> read(Element window) const;
    QCoro::Task<> press(ShownControl control) const;
    QCoro::Task<ShownControl> lookAt(PrefsReading wanted, Clock::Duration after);
    QCoro::Task<> choose(PrefsControl change);
    QCoro::Task<> throwAlert();
    QCoro::Task<bool> gone();

    ProToolsMenus m_menus;
    Clock &m_clock;
    Scope &m_scope;
    std::shared_ptr<void> m_claim;
    QString m_name;
    Element m_app;
    std::optional<Element> m_window;
    WindowPage m_page;
};
