#pragma once

#include <QAccessible>
#include <QList>
#include <QRect>
#include <functional>

// A tool tip, without the name that it begins with: a screen reader has said that already.
QString helpBeside(QString name, const QString &help);

// One thing that a widget draws itself, as a screen reader is told of it.
struct DrawnItem {
    QString name, help = {}, value = {};
    QAccessible::Role role = QAccessible::ListItem;
    QAccessible::State state = {};
    QRect place = {};                                              // in the widget
    QList<std::pair<QString, std::function<void()>>> actions = {}; // under Qt's names
    QList<DrawnItem> parts = {};                                   // its controls
};

// A widget that draws what a person works with. Each item is an element of its own to a screen
// reader, which does with it what a click does.
class DrawnItems {
public:
    virtual ~DrawnItems() = default;
    virtual int itemCount() const = 0;
    virtual DrawnItem item(int number) = 0;
    virtual int itemAt(QPoint at) const = 0; // -1: none
    virtual int currentItem() const = 0;     // where the keyboard is when the widget has it

protected:
    DrawnItems();                              // in an application only
    void tellCurrent(QAccessible::Event what); // a screen reader, about that item
};
