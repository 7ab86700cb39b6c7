/*
 * Keeps the Mac, the menus, PTSL, the settings and the messages by reference, so all five must
 * outlive this object. The methods that wait take the caller's Scope and give back a task to
 * await.
 */
#include "KestovanApp/Model/ProToolsRun.h"

#include "KestovanApp/Model/NotBuilt.h"

ProToolsRun::ProToolsRun(Mac &mac, ProToolsMenus &menus, PTSL &ptsl, AppSettings &settings,
                         Messages &messages)
    : m_mac(mac), m_menus(menus), m_ptsl(ptsl), m_settings(settings), m_messages(messages)
{
}

bool ProToolsRun::still(const Run &) const
{
    // Empty braces are false for a bool.
    return {};
}

void ProToolsRun::requestAccessibility()
{
    notBuilt();
}

void ProToolsRun::startWatching()
{
    notBuilt();
}

void ProToolsRun::observeSessions(bool)
{
    notBuilt();
}

QCoro::Task<Turn> ProToolsRun::whenTransportStopped(Scope &, QString, QString)
{
    notBuilt();
    co_return {};
}

QCoro::Task<Turn> ProToolsRun::whenProToolsReady(Scope &, QString)
{
    notBuilt();
    co_return {};
}

void ProToolsRun::cancelTransportWaits()
{
    notBuilt();
}

void ProToolsRun::launch(std::optional<QString>)
{
    notBuilt();
}

QCoro::Task<bool> ProToolsRun::quit(Scope &)
{
    notBuilt();
    co_return {};
}

QCoro::Task<bool> ProToolsRun::prefsWritten(Scope &)
{
    notBuilt();
    co_return {};
}

QCoro::Task<std::optional<QStringList>> ProToolsRun::markers(Scope &, OpenSession)
{
    notBuilt();
    // Braces make an empty optional here, not an empty list, so a caller can tell "no answer" from
    // "no markers".
    co_return {};
}
