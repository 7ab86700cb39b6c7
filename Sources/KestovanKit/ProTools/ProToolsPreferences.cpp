/*
 * Carries out one job in the Preferences window, changing controls or reading them, and then tries
 * to cancel a window that is still open. Each public method creates the window driver, starts a
 * job on it and awaits that job through `thenCancel`, which deals with failures and the closing.
 * Both jobs open the window by way of `openPreferences` and take their requests in the given
 * order. Results go by reference into a list in the public method's own frame and are returned
 * only when nothing was thrown.
 */
#include "KestovanKit/ProTools/DrivenWindow.h"

#include <QSet>

using namespace std::chrono_literals;

static QCoro::Task<> openPreferences(ProToolsMenus menus, Scope &scope, DrivenWindow &window,
                                     QSet<QString> tabs)
{
    // Repeated tabs count once: changes on tabs A, A and B give (1 + 2) minutes.
    window.limit((1 + tabs.size()) * 1min);
    // These calls block, so they go through `off` instead of running directly in this main-thread
    // coroutine. An open Preferences window ends the job here, before `window.openPreferences` is
    // called.
    const QStringList item = co_await menus.off(scope, [menus] {
        const auto windows = menus.sure<QList<Element>>(menus.appElement(), "AXWindows");
        for (const Element &window : windows.value_or(QList<Element>()))
            if (menus.isPreferences(window))
                // It may hold changes that its user hasn't taken over yet.
                throw PrefsError::io(
                    "Pro Tools' Preferences window is already open. Close it first.");
        return menus.preferencesItem().path;
    });
    co_await window.openPreferences(item, "Preferences");
}

static QCoro::Task<> change(ProToolsMenus menus, Scope &scope, DrivenWindow &window,
                            QList<PrefsControl> changes, QStringList &before)
{
    QSet<QString> tabs;
    for (const PrefsControl &change : changes)
        tabs << change.control.tab;
    co_await openPreferences(menus, scope, window, tabs);
    QMap<qsizetype, QString> refused;
    for (qsizetype i = 0; i < changes.size(); ++i) {
        // Only a refusal is caught, so that the remaining changes are still tried and all refusals
        // are told together, each under its change's index. Any other failure ends the loop at
        // once.
        try {
            co_await window.selectTab(changes[i].control.tab);
            before << co_await window.set(changes[i]);
        } catch (const ControlsRefused &one) {
            refused.insert(i, one.text());
        }
    }
    // This must come before `accept`: one refusal is enough for nothing to be taken over. A
    // refused change adds nothing to `before`, whose indexes therefore match those of `changes`
    // only once this line is passed.
    if (!refused.isEmpty()) throw ControlsRefused(refused);
    co_await window.accept();
}

static PrefsShown shown(const WindowPage &page, const PrefsReading &reading)
{
    try {
        const ShownControl &control = page.find(reading);
        // `enabled` may also be unknown, which isn't equal to false, and then the value is still
        // shown.
        if (control.enabled == false) return {{}, ProToolsMenus::greyedOut};
        return {page.shown(control), {}};
    } catch (const PrefsError &) {
        // The failure becomes an entry, so one missing control doesn't end the whole reading.
        return {{}, "Couldn't find “" + reading.label + "” in Preferences."};
    }
}

static QCoro::Task<> look(ProToolsMenus menus, Scope &scope, DrivenWindow &window,
                          QList<PrefsReading> readings, QList<PrefsShown> &into)
{
    QSet<QString> tabs;
    for (const PrefsReading &reading : readings)
        tabs << reading.tab;
    co_await openPreferences(menus, scope, window, tabs);
    for (const PrefsReading &reading : readings) {
        const bool there = window.page().tab(reading.tab);
        if (there) co_await window.selectTab(reading.tab);
        // Without the tab an empty page is searched, which can't hold a match. The reading then
        // gets its "Couldn't find" entry instead of a namesake from whichever tab is showing.
        into << shown(there ? window.page() : WindowPage(), reading);
    }
}

// Whatever became of the work, no window stays behind in which somebody could press "OK".
static QCoro::Task<> thenCancel(DrivenWindow &window, QCoro::Task<> work)
{
    QString reason, told;
    // The exceptions are kept for later because a catch block can't contain `co_await`.
    std::exception_ptr failed, cancelled;
    try {
        co_await work;
    } catch (const Failure &failure) {
        told = reason = failure.text();
        failed = std::current_exception();
    } catch (const Cancelled &) {
        cancelled = std::current_exception();
    }
    if (failed && window.isOpen()) {
        try {
            told = co_await window.explained(reason);
        } catch (const Cancelled &) {
            cancelled = std::current_exception();
        }
    }
    for (int tries = 0; tries < 2 && window.isOpen(); ++tries) {
        try {
            co_await window.cancel();
        } catch (const Failure &) {
            // The first failure tells more.
        }
    }
    // Cancellation goes before failure, even when it only came while the failure was being
    // explained.
    if (cancelled) std::rethrow_exception(cancelled);
    if (!failed) co_return;
    if (window.isOpen()) told += " The Preferences window is still open: close it with “Cancel”.";
    // With nothing to add, the original exception goes on with its type and details, such as the
    // indexes in `ControlsRefused`. A changed text travels as a plain PrefsError.
    if (told == reason) std::rethrow_exception(failed);
    throw PrefsError::io(told);
}

QCoro::Task<QStringList> ProToolsMenus::setPreferences(Scope &scope,
                                                       QList<PrefsControl> changes) const
{
    DrivenWindow window(*this, m_mac.clock, scope);
    QStringList before;
    co_await thenCancel(window, change(*this, scope, window, changes, before));
    co_return before;
}

QCoro::Task<QList<PrefsShown>> ProToolsMenus::readPreferences(Scope &scope,
                                                              QList<PrefsReading> readings) const
{
    DrivenWindow window(*this, m_mac.clock, scope);
    QList<PrefsShown> found;
    co_await thenCancel(window, look(*this, scope, window, readings, found));
    co_return found;
}
