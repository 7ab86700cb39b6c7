#include "Studio/StudioSeat.h"

#include "KestovanKit/Base/TextRules.h"

StudioSeat::StudioSeat(Studio &studio, const QString &bundle, Dialogs &dialogs)
    : bundleId(StudioWorkspace::bundleId(studio.files, bundle).value_or(QString())),
      name(fileTitle(bundle)), application(studio.files, bundle),
      defaults(studio.defaults, bundleId.isEmpty() ? name : bundleId),
      mac{application,   studio.places,  studio.system,    studio.clock,     studio.background,
          studio.files,  defaults,       studio.workspace, studio.processes, studio.accessibility,
          studio.events, studio.scripts, studio.screens,   studio.devices,   notifications,
          dialogs,       loginItem,      studio.web},
      m_studio(studio),
      m_pid(studio.workspace.begin(
          bundleId, name,
          {.terminate =
               [this] {
                   application.askToQuit();
                   return true;
               },
           .activated = [this] { application.comeForward(); },
           .openUrl = [this](const QString &url) { application.deliverUrl(url); },
           .openFiles = [this](const QStringList &paths) { application.deliverFiles(paths); }}))
{
    application.onActivate = [this] { m_studio.workspace.activate(m_pid); };
    loginItem.on = studio.login.opens(bundle);
    loginItem.changed = [this](bool on) { m_studio.login.setOpens(application.path, on); };
    notifications.changed = [this] { m_studio.seatsChanged.notify(); };
    studio.seats << this;
    studio.seatsChanged.notify();
}

void StudioSeat::leave()
{
    if (!m_studio.seats.removeOne(this)) return;
    m_studio.workspace.end(m_pid);
    m_studio.seatsChanged.notify();
}

void StudioSeat::install(Studio &studio, const QString &bundleId, Start start)
{
    studio.workspace.install(
        bundleId, [&studio, bundleId, start](const QString &application, const QString &document) {
            if (!document.isEmpty()) studio.workspace.keepFiles(bundleId, {document});
            start(application);
        });
}

void StudioSeat::clickNotification(qsizetype which)
{
    if (which < notifications.posted.size()) notifications.posted.removeAt(which);
    notifications.clicked.notify();
}

void StudioSeat::windowFocused()
{
    const auto front = m_studio.workspace.frontmost();
    if (front && front->pid == m_pid) return;
    const auto raise = std::exchange(application.onRaise, {}); // that window is in front already
    m_studio.workspace.activate(m_pid);
    application.onRaise = raise;
}
