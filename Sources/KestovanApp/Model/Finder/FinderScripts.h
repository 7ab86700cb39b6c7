#pragma once

#include <QRect>
#include <QStringList>
#include <optional>

// What the Finder is told and asked. Each tab of its windows is a window of its own here.
namespace FinderScripts {

// One line for each window, the front one first; see FinderTabs::parse.
QString listWindows();
QString countWindows();
QString frontWindow(); // its id

struct WindowScript {
    std::optional<int> open; // the id of one to be used again, in front; nothing: a new one
    QString folder;
    QRect bounds;
    std::optional<QString> view; // as profiles name it
};
QString arrange(const WindowScript &window);
QString bringToFront(int id);
QString setFolder(int id, const QString &folder);
QString openWindow(const QString &folder);
QString close(const QList<int> &ids);

// As profiles name it, of the Finder's text; nothing for one that it doesn't know.
std::optional<QString> viewKey(const QString &view);

} // namespace FinderScripts
