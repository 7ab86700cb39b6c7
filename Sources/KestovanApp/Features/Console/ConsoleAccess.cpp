/*
 * Lets screen readers read and click the faders of a ConsoleView, which is one widget to Qt. The
 * installed factory answers for such a view with a ConsoleAccess, a list whose children are
 * FaderAccess elements, made on first request and then kept by position. Names, notes and
 * selection are fetched from the view at each question, so an element needs no update when the
 * faders change. A press goes back to the view as a click.
 */
#include "KestovanApp/Features/Console/ConsoleAccess.h"

#include "KestovanApp/Features/Console/ConsoleView.h"

#include <QAccessibleWidget>

namespace {

// Tied to a position for its whole life: when other faders come to stand there, the same element
// describes them. The QPointer turns null when the view is deleted, which makes isValid() false
// before anything asks the view for its count.
class FaderAccess : public QAccessibleInterface, public QAccessibleActionInterface {
public:
    FaderAccess(ConsoleView *view, int position) : m_view(view), m_position(position) {}

    bool isValid() const override { return m_view && m_position < m_view->count(); }
    QObject *object() const override { return nullptr; }
    QAccessibleInterface *parent() const override
    {
        return QAccessible::queryAccessibleInterface(m_view);
    }
    QAccessibleInterface *child(int) const override { return nullptr; }
    QAccessibleInterface *childAt(int, int) const override { return nullptr; }
    int childCount() const override { return 0; }
    int indexOfChild(const QAccessibleInterface *) const override { return -1; }
    QAccessible::Role role() const override { return QAccessible::ListItem; }
    QRect rect() const override
    {
        const QRect place = m_view->placeOf(m_position);
        return {m_view->mapToGlobal(place.topLeft()), place.size()};
    }
    QString text(QAccessible::Text kind) const override
    {
        // fader() is asked only for a position that exists; an element whose fader has gone has
        // empty texts.
        if (!isValid()) return {};
        const ConsoleFader &fader = m_view->fader(m_position);
        if (kind == QAccessible::Name) return fader.label;
        return kind == QAccessible::Description ? fader.strip.note : QString();
    }
    void setText(QAccessible::Text, const QString &) override {}
    QAccessible::State state() const override
    {
        QAccessible::State state;
        if (!isValid()) {
            // Returned at once, as the other flags would need a fader to read from.
            state.invalid = true;
            return state;
        }
        state.selectable = state.multiSelectable = state.focusable = true;
        state.selected = m_view->fader(m_position).strip.selected;
        // The focus belongs to the whole view, so the fader at its cursor passes for the focused
        // one.
        state.focused = m_view->hasFocus() && m_view->cursor() == m_position;
        return state;
    }
    void *interface_cast(QAccessible::InterfaceType type) override
    {
        // Qt uses the returned address as an action interface, and with two base classes that
        // address differs from the start of the object.
        return type == QAccessible::ActionInterface
                   ? static_cast<QAccessibleActionInterface *>(this)
                   : nullptr;
    }
    QStringList actionNames() const override { return {pressAction()}; }
    QStringList keyBindingsForAction(const QString &) const override { return {}; }
    void doAction(const QString &name) override
    {
        // Without modifiers, so it acts as a plain click.
        if (isValid() && name == pressAction()) m_view->click(m_position);
    }

private:
    const QPointer<ConsoleView> m_view;
    const int m_position;
};

class ConsoleAccess : public QAccessibleWidget {
public:
    explicit ConsoleAccess(ConsoleView *view)
        : QAccessibleWidget(view, QAccessible::List), m_view(view)
    {
    }
    ~ConsoleAccess() override
    {
        // Registering handed the elements to Qt's cache; deleting them by id frees them together
        // with the list.
        for (const QAccessible::Id id : m_faders)
            QAccessible::deleteAccessibleInterface(id);
    }

    int childCount() const override { return m_view->count(); }
    QAccessibleInterface *child(int position) const override
    {
        if (position < 0 || position >= m_view->count()) return nullptr;
        // Positions are registered in order up to the one asked for, because m_faders is read by
        // position: with 2 elements there, asking for position 4 adds 2, 3 and 4. The list never
        // gets shorter, and the check above keeps positions past the end from being handed out.
        while (m_faders.size() <= position)
            m_faders << QAccessible::registerAccessibleInterface(
                new FaderAccess(m_view, int(m_faders.size())));
        return QAccessible::accessibleInterface(m_faders[position]);
    }
    int indexOfChild(const QAccessibleInterface *child) const override
    {
        return int(
            m_faders.indexOf(QAccessible::uniqueId(const_cast<QAccessibleInterface *>(child))));
    }
    QAccessibleInterface *childAt(int x, int y) const override
    {
        // The point comes in screen coordinates and is converted to the view's own before the
        // fader is looked up.
        return child(m_view->faderAt(m_view->mapFromGlobal(QPoint(x, y))));
    }
    QAccessibleInterface *focusChild() const override
    {
        // Null without focus, so that the cursor's fader isn't reported while the keyboard is
        // elsewhere.
        return m_view->hasFocus() ? child(m_view->cursor()) : nullptr;
    }

private:
    ConsoleView *const m_view;
    mutable QList<QAccessible::Id> m_faders;
};

QAccessibleInterface *make(const QString &, QObject *object)
{
    auto *view = dynamic_cast<ConsoleView *>(object);
    // Factories are asked about other objects as well; null says that this one doesn't know the
    // object.
    return view ? new ConsoleAccess(view) : nullptr;
}

} // namespace

void describeToScreenReaders()
{
    // The lambda runs during the first call only, so this may be called for every view.
    static const bool once = [] {
        QAccessible::installFactory(make);
        return true;
    }();
    Q_UNUSED(once);
}
