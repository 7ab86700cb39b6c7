/*
 * Makes the items that a widget draws itself known to screen readers, as though they were child
 * widgets. The factory gives such a widget a WidgetAccess, which hands out an ItemAccess for an
 * item or one of its parts. These hold just numbers and look the item up in the DrawnItems when
 * asked, so they tell what is there now and become invalid when the number runs past the end.
 */
#include "KestovanApp/Layout/DrawnItems.h"

#include <QAccessibleWidget>
#include <QHash>
#include <QPointer>
#include <QRegularExpression>
#include <QWidget>

namespace {

// An item, or one of its parts.
class ItemAccess : public QAccessibleInterface, public QAccessibleActionInterface {
public:
    ItemAccess(QWidget *widget, int number, int part)
        : m_widget(widget), m_number(number), m_part(part)
    {
    }

    bool isValid() const override { return found().has_value(); }
    QObject *object() const override { return nullptr; }
    QAccessibleInterface *parent() const override
    {
        QAccessibleInterface *widget = QAccessible::queryAccessibleInterface(m_widget);
        // An item belongs to the widget, a part to its item, which is fetched by way of the widget
        // so that the registered interface comes back.
        return m_part < 0 || !widget ? widget : widget->child(m_number);
    }
    QAccessibleInterface *child(int part) const override;
    QAccessibleInterface *childAt(int x, int y) const override
    {
        for (int part = 0; part < childCount(); ++part)
            if (child(part)->rect().contains(x, y)) return child(part);
        return nullptr;
    }
    int childCount() const override
    {
        // Nesting ends here: parts have no children.
        return m_part < 0 ? int(found().value_or(DrawnItem()).parts.size()) : 0;
    }
    int indexOfChild(const QAccessibleInterface *child) const override
    {
        const auto *part = dynamic_cast<const ItemAccess *>(child);
        return part && part->m_number == m_number ? part->m_part : -1;
    }
    QAccessible::Role role() const override { return found().value_or(DrawnItem()).role; }
    QRect rect() const override
    {
        const auto item = found();
        // The place is in the widget's coordinates, while screen readers expect those of the
        // screen.
        return item ? QRect(m_widget->mapToGlobal(item->place.topLeft()), item->place.size())
                    : QRect();
    }
    QString text(QAccessible::Text kind) const override
    {
        const DrawnItem item = found().value_or(DrawnItem());
        return kind == QAccessible::Name          ? item.name
               : kind == QAccessible::Description ? item.help
               : kind == QAccessible::Value       ? item.value
                                                  : QString();
    }
    void setText(QAccessible::Text, const QString &) override {}
    QAccessible::State state() const override
    {
        const auto item = found();
        QAccessible::State state = item ? item->state : QAccessible::State();
        state.invalid = !item;
        return state;
    }
    void *interface_cast(QAccessible::InterfaceType type) override
    {
        return type == QAccessible::ActionInterface
                   ? static_cast<QAccessibleActionInterface *>(this)
                   : nullptr;
    }
    QStringList actionNames() const override
    {
        QStringList names;
        for (const auto &[name, run] : found().value_or(DrawnItem()).actions)
            names << name;
        return names;
    }
    QStringList keyBindingsForAction(const QString &) const override { return {}; }
    void doAction(const QString &wanted) override
    {
        // Kept here while one runs, as the action may change the items or delete this object.
        const QList<std::pair<QString, std::function<void()>>> actions =
            found().value_or(DrawnItem()).actions;
        for (const auto &[name, run] : actions)
            if (name == wanted) return run();
    }
    int number() const { return m_number; }

private:
    std::optional<DrawnItem> found() const
    {
        // Null once the widget is gone or its drawing class has been destroyed; that counts as not
        // found, like a number beyond the items or parts.
        auto *items = dynamic_cast<DrawnItems *>(m_widget.data());
        if (!items || m_number >= items->itemCount()) return {};
        DrawnItem item = items->item(m_number);
        if (m_part < 0) return item;
        return m_part < item.parts.size() ? std::optional(item.parts[m_part]) : std::nullopt;
    }

    const QPointer<QWidget> m_widget;
    const int m_number, m_part; // -1: the item itself
};

class WidgetAccess : public QAccessibleWidget {
public:
    explicit WidgetAccess(QWidget *widget) : QAccessibleWidget(widget, QAccessible::List) {}
    ~WidgetAccess() override
    {
        // The interfaces were registered with Qt, which keeps them until they are deleted by their
        // id.
        for (const QAccessible::Id id : m_made)
            QAccessible::deleteAccessibleInterface(id);
    }

    int childCount() const override { return items() ? items()->itemCount() : 0; }
    QAccessibleInterface *child(int number) const override { return made(number, -1); }
    int indexOfChild(const QAccessibleInterface *child) const override
    {
        const auto *item = dynamic_cast<const ItemAccess *>(child);
        return item ? item->number() : -1;
    }
    QAccessibleInterface *childAt(int x, int y) const override
    {
        // A negative number from itemAt is answered with null, by the range check in made.
        return items() ? child(items()->itemAt(widget()->mapFromGlobal(QPoint(x, y)))) : nullptr;
    }
    QAccessibleInterface *focusChild() const override
    {
        return items() && widget()->hasFocus() ? child(items()->currentItem()) : nullptr;
    }
    QAccessibleInterface *made(int number, int part) const
    {
        if (number < 0 || number >= childCount()) return nullptr;
        // An id not yet asked for starts at 0 and gets registered; later calls give the same
        // interface. {2, -1} is the third item, {2, 0} its first part.
        QAccessible::Id &id = m_made[{number, part}];
        if (!id)
            id = QAccessible::registerAccessibleInterface(new ItemAccess(widget(), number, part));
        return QAccessible::accessibleInterface(id);
    }

private:
    DrawnItems *items() const { return dynamic_cast<DrawnItems *>(widget()); } // none at its end
    mutable QHash<std::pair<int, int>, QAccessible::Id> m_made;
};

QAccessibleInterface *ItemAccess::child(int part) const
{
    // The cast rests on make, which gives a DrawnItems widget its WidgetAccess.
    const auto *widget =
        static_cast<WidgetAccess *>(QAccessible::queryAccessibleInterface(m_widget));
    return widget && m_part < 0 ? widget->made(m_number, part) : nullptr;
}

QAccessibleInterface *make(const QString &, QObject *object)
{
    // Null leaves the object to Qt's other factories.
    return dynamic_cast<DrawnItems *>(object) ? new WidgetAccess(static_cast<QWidget *>(object))
                                              : nullptr;
}

} // namespace

QString helpBeside(QString name, const QString &help)
{
    if (name.endsWith(u'…')) name.chop(1);
    if (name.isEmpty() || !help.startsWith(name)) return help;
    static const QRegularExpression joint("^($|: | - |\\n| (?=\\())");
    const auto found = joint.match(help.sliced(name.size()));
    // With the name Revert and the help "Revert: put the file back", the joint ": " is matched and
    // "put the file back" remains. With Save and "Saves the file" there is no joint, as the name
    // merely begins a longer word, and the help stays whole. Help equal to the name leaves
    // nothing.
    return found.hasMatch() ? help.sliced(name.size() + found.capturedLength()) : help;
}

DrawnItems::DrawnItems()
{
    // The static runs the install with the first DrawnItems made and not again.
    static const bool once = (QAccessible::installFactory(make), true);
    Q_UNUSED(once);
}

void DrawnItems::tellCurrent(QAccessible::Event what)
{
    // The class that derives from this must also be a QWidget. The cast needs the whole object, so
    // this can't be called from the DrawnItems constructor.
    QAccessibleEvent told(dynamic_cast<QWidget *>(this), what);
    told.setChild(currentItem());
    QAccessible::updateAccessibility(&told);
}
