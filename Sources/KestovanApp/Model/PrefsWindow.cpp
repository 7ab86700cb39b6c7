/*
 * Holds on to the shared Common and ProToolsPrefs by reference, so both must outlive this object,
 * and answers its two queries with empty values.
 */
#include "KestovanApp/Model/PrefsWindow.h"

#include "KestovanApp/Model/NotBuilt.h"

PrefsWindow::PrefsWindow(Common &common, ProToolsPrefs &prefs) : m_common(common), m_prefs(prefs) {}

bool PrefsWindow::checking() const
{
    return {};
}

std::optional<QString> PrefsWindow::checkNote() const
{
    return {};
}

QCoro::Task<> PrefsWindow::afterProToolsStarted()
{
    notBuilt();
    // co_return makes this body a coroutine, so the caller gets a task to await.
    co_return;
}

QCoro::Task<> PrefsWindow::checkAgainstProTools()
{
    notBuilt();
    co_return;
}

QCoro::Task<> PrefsWindow::runWindowQueue()
{
    notBuilt();
    co_return;
}

QCoro::Task<std::optional<QString>> PrefsWindow::applySessionStoredPrefs(Profile)
{
    notBuilt();
    co_return {};
}
