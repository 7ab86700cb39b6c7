#pragma once

#include <QRectF>
#include <QStringList>
#include <optional>

// The Finder's open windows, put together from what its scripts tell (tabs, each as a window) and
// what its controls show (which tabs belong together).
namespace FinderTabs {

struct Tab {
    int id = 0;
    QString name;
    QString path; // ends in "/"
    QRectF bounds;
    std::optional<QString> view; // as profiles name it
    bool operator==(const Tab &) const = default;
};
struct Window {
    QList<Tab> tabs; // never empty
    int selected = 0;
    const Tab &shown() const { return tabs[std::min<qsizetype>(selected, tabs.size() - 1)]; }
    bool operator==(const Window &) const = default;
};

struct Listing {
    QList<Tab> tabs;
    QStringList failures; // of windows that show no folder, for one
};
Listing parse(const QString &text);

struct Titles {
    QStringList tabs;
    int selected = 0;
};
// Without titles each tab counts as a window.
QList<Window> group(QList<Tab> tabs, const std::optional<QList<Titles>> &windows);

} // namespace FinderTabs
