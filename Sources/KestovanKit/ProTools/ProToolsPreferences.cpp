#include "KestovanKit/ProTools/DrivenWindow.h"

static QCoro::Task<> openPreferences(ProToolsMenus menus, Scope &scope, DrivenWindow &window)
{
    const QStringList item = co_await menus.off(scope, [menus] {
        for (const ProToolsMenus::WindowInfo &open : menus.windows())
            if (open.title && open.title->endsWith(u"Preferences") && !open.document)
                // It may hold changes that its user hasn't taken over yet.
                throw PrefsError::io(
                    "Pro Tools' Preferences window is already open. Close it first.");
        return menus.preferencesItem().path;
    });
    co_await window.open(item, "Preferences");
}

static QCoro::Task<> change(ProToolsMenus menus, Scope &scope, DrivenWindow &window,
                            QList<PrefsControl> changes)
{
    co_await openPreferences(menus, scope, window);
    for (const PrefsControl &change : changes) {
        co_await window.selectTab(change.control.tab);
        co_await window.set(change);
    }
    co_await window.accept();
}

static PrefsShown shown(const WindowPage &page, const PrefsReading &reading)
{
    try {
        const ShownControl &control = page.find(reading);
        if (control.enabled == false) return {{}, ProToolsMenus::greyedOut};
        return {page.shown(control), {}};
    } catch (const PrefsError &) {
        return {{}, "Couldn't find “" + reading.label + "” in Preferences."};
    }
}

static QCoro::Task<> look(ProToolsMenus menus, Scope &scope, DrivenWindow &window,
                          QList<PrefsReading> readings, QList<PrefsShown> &into)
{
    co_await openPreferences(menus, scope, window);
    for (const PrefsReading &reading : readings) {
        const bool there = window.page().tab(reading.tab);
        if (there) co_await window.selectTab(reading.tab);
        into << shown(there ? window.page() : WindowPage(), reading);
    }
}

// Whatever became of the work, no window stays behind in which somebody could press "OK".
static QCoro::Task<> thenCancel(DrivenWindow &window, QCoro::Task<> work)
{
    QString failure;
    std::exception_ptr error;
    try {
        co_await work;
    } catch (const Failure &thrown) {
        failure = thrown.text();
        error = std::current_exception();
    } catch (const Cancelled &) {
        error = std::current_exception();
    }
    for (int tries = 0; tries < 2 && window.isOpen(); ++tries) {
        try {
            co_await window.cancel();
        } catch (const Cancelled &) {
            throw;
        } catch (const Failure &) {
            // An alert was in the way and is gone now; the first failure tells more.
        }
    }
    if (error && window.isOpen())
        throw PrefsError::io(failure +
                             " The Preferences window is still open: close it with “Cancel”.");
    if (error) std::rethrow_exception(error);
}

QCoro::Task<> ProToolsMenus::setPreferences(Scope &scope, QList<PrefsControl> changes) const
{
    DrivenWindow window(*this, m_mac.clock, scope);
    co_await thenCancel(window, change(*this, scope, window, changes));
}

QCoro::Task<QList<PrefsShown>> ProToolsMenus::readPreferences(Scope &scope,
                                                              QList<PrefsReading> readings) const
{
    DrivenWindow window(*this, m_mac.clock, scope);
    QList<PrefsShown> found;
    co_await thenCancel(window, look(*this, scope, window, readings, found));
    co_return found;
}
