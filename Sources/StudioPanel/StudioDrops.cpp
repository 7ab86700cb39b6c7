/*
 * Catches a drop of files on a widget, has the studio receive them, and sends the widget a second
 * drop with the studio's own paths. Files that receive() gives no path for are left out.
 */
#include "StudioPanel/StudioDrops.h"

#include "Studio/Studio.h"

#include <QCoreApplication>
#include <QDropEvent>
#include <QMimeData>
#include <QUrl>

bool StudioDrops::eventFilter(QObject *target, QEvent *event)
{
    if (event->type() != QEvent::Drop || m_passing || !target->isWidgetType()) return false;
    auto *drop = static_cast<QDropEvent *>(event);
    if (!drop->mimeData()->hasUrls()) return false;
    QList<QUrl> urls;
    for (const QUrl &url : drop->mimeData()->urls())
        if (const auto path = m_studio.files.receive(url.toLocalFile()))
            urls << QUrl::fromLocalFile(*path);
    QMimeData files;
    files.setUrls(urls);
    QDropEvent here(drop->position(), drop->possibleActions(), &files, drop->buttons(),
                    drop->modifiers());
    // sendEvent() comes through this same filter; the flag lets the second drop pass instead of
    // starting over.
    m_passing = true;
    QCoreApplication::sendEvent(target, &here);
    m_passing = false;
    // The source of the real drop learns what the widget decided.
    drop->setAccepted(here.isAccepted());
    return true;
}
