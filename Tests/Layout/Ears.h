#pragma once

#include <QAccessible>
#include <QStringList>

// What a screen reader says by itself: alerts, and whatever changes where the keyboard is.
namespace ears {

inline QStringList heard;

inline QString changeTold(const QAccessibleEvent &event, const QAccessible::State &now)
{
    switch (event.type()) {
    case QAccessible::SelectionAdd:
        return ": selected";
    case QAccessible::SelectionRemove:
        return ": not selected";
    case QAccessible::StateChanged:
        return now.checked ? ": ticked" : ": not ticked";
    default:
        return {};
    }
}

inline void listen(const QAccessibleEvent &event)
{
    const QList<QAccessible::Event> told{QAccessible::Alert,           QAccessible::Focus,
                                         QAccessible::NameChanged,     QAccessible::SelectionAdd,
                                         QAccessible::SelectionRemove, QAccessible::StateChanged};
    if (!told.contains(event.type())) return;
    const QAccessibleInterface *item = event.accessibleInterface();
    if (!item) return;
    const QString name = item->text(QAccessible::Name);
    const QAccessible::State state = item->state();
    if (event.type() == QAccessible::Alert)
        heard << "Alert: " + name;
    else if (event.type() == QAccessible::Focus || state.focused)
        heard << name + changeTold(event, state);
}

// Since it was last asked.
inline QStringList take()
{
    return std::exchange(heard, {});
}

} // namespace ears

// Qt tells nobody where the platform has no screen reader. These stand before its own.
bool QAccessible::isActive()
{
    return true;
}

void QAccessible::updateAccessibility(QAccessibleEvent *event)
{
    ears::listen(*event);
}
