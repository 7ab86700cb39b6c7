/*
 * Turns an Action into a Qt button and keeps the two in step. setButton picks the kind, set copies
 * the action into the widget, and a press opens a menu or popover or calls run. The stored action
 * is what counts: a tick goes back to it after a press, and the button looks and acts enabled by
 * it even where the widget itself stays enabled to hold the keyboard.
 */
#include "KestovanApp/Layout/Button.h"

#include "KestovanApp/Layout/Aloud.h"
#include "KestovanApp/Layout/DrawnItems.h"
#include "KestovanApp/Layout/LineView.h"
#include "KestovanApp/Layout/Menus.h"
#include "KestovanApp/Layout/Popover.h"
#include "KestovanApp/Layout/Symbol.h"

#include <QApplication>
#include <QCheckBox>
#include <QMenu>
#include <QMouseEvent>
#include <QPointer>
#include <QPushButton>
#include <QStyleOptionButton>

namespace {

template <class Base>
class Button : public Base {
    static constexpr bool isTick = std::is_same_v<Base, QCheckBox>;

public:
    Button()
    {
        this->setFocusPolicy(Qt::TabFocus);
        // A press on an unticked box sends toggled(true). That differs from the state, so the tick
        // is set back, which sends toggled(false) and returns at the first check; then press runs
        // once. The new tick shows when set brings it.
        if constexpr (isTick)
            QObject::connect(this, &Base::toggled, this, [this](bool on) { // by whatever hand
                if (on == *now.checked) return;
                this->setChecked(*now.checked); // the state decides, not the press
                press();
            });
        else
            QObject::connect(this, &Base::clicked, this, [this] { press(); });
    }

    void set(const Action &action)
    {
        // Stored before the setChecked below: the toggled handler then finds its value in the new
        // state and doesn't take the update for a press.
        const Action before = std::exchange(now, action);
        if (before == action && action.submenu.isEmpty() && action.popover.isEmpty()) return;
        // Nobody means to press what a button became under the pointer.
        if (before.title != action.title) this->setDown(false);
        const bool symbolOnly = action.look == Action::Symbol;
        this->setProperty("look", action.look);
        this->setFont(Theme::font(action.look == Action::Bare   ? Theme::Text::Callout
                                  : action.look == Action::Note ? Theme::Text::Secondary
                                                                : Theme::Text::Body));
        // Qt would read a single & as the mark of a shortcut key, so Save & Close is passed as
        // Save && Close.
        this->setText(symbolOnly ? QString() : QString(action.title).replace(u'&', "&&"));
        tellName(this, (action.name + ' ' + action.title).trimmed(),
                 action.look == Action::Note ? Aloud::Always : Aloud::Never);
        this->setAccessibleDescription(helpBeside(action.title, action.help));
        this->setIcon(symbol(action.symbol, action.tint                   ? *action.tint
                                            : action.look == Action::Main ? Tone::Accent
                                            : symbolOnly                  ? Tone::Secondary
                                                                          : Tone::Normal));
        this->setChecked(action.checked.value_or(false));
        if constexpr (!isTick) {
            this->setFlat(symbolOnly || action.look == Action::Bare || action.look == Action::Note);
            this->setAutoDefault(false);
            this->setDefault(action.isDefault && action.enabled);
        }
        enable();
        if (!m_menu && !action.submenu.isEmpty()) m_menu = new QMenu(this);
        if (m_menu) setMenu(m_menu, action.submenu);
        if (!m_popover && !action.popover.isEmpty()) m_popover = new Popover(this);
        if (m_popover) m_popover->set(action.popover);
        this->updateGeometry();
        this->update();
    }

    QSize minimumSizeHint() const override
    {
        const QSize all = this->sizeHint();
        // A note may shrink: one that would be 200 wide goes down to 80, one of 60 stays at 60.
        // The others keep their full width.
        return {now.look == Action::Note ? std::min(80, all.width()) : all.width(), all.height()};
    }

protected:
    bool event(QEvent *event) override
    {
        const QString &shown = now.look == Action::Symbol ? now.title : now.name;
        return showHelp(event, this, now.help.isEmpty() ? shown : now.help) || Base::event(event);
    }
    void initStyleOption(QStyleOptionButton *option) const override
    {
        Base::initStyleOption(option);
        if (!now.submenu.isEmpty() || now.menu) option->features |= QStyleOptionButton::HasMenu;
        // Drawn by the action, since the widget can be enabled while the action isn't.
        option->state.setFlag(QStyle::State_Enabled, now.enabled);
        if (!now.enabled) option->palette.setCurrentColorGroup(QPalette::Disabled);
    }
    void mousePressEvent(QMouseEvent *event) override
    {
        // A list or a board gets the keyboard back: one goes on there, but with nothing in hand.
        const QPointer<QWidget> before = QApplication::focusWidget();
        // The focus policy is Tab alone, so a click has to take the keyboard by hand. The old
        // widget is held in a QPointer because it may be deleted when it loses the focus.
        this->setFocus(Qt::MouseFocusReason);
        if (dynamic_cast<DrawnItems *>(before.data())) before->setFocus(Qt::MouseFocusReason);
        Base::mousePressEvent(event);
    }
    void focusOutEvent(QFocusEvent *event) override
    {
        Base::focusOutEvent(event);
        // The keyboard may have moved on by now, and then a button kept enabled for its sake can
        // be disabled.
        enable();
    }

private:
    void press()
    {
        // Needed although Qt ignores presses on disabled widgets, as enable() can leave this one
        // enabled.
        if (!now.enabled) return;
        // QPushButton::setMenu would wait in an event loop of its own.
        if (!now.submenu.isEmpty()) {
            // popup returns at once, so run is called while the menu is open.
            m_menu->popup(this->mapToGlobal(QPoint(0, this->height())));
            for (QAction *entry : m_menu->actions()) // the arrow keys go on from what it shows
                if (entry->isChecked() && entry->text() == this->text())
                    m_menu->setActiveAction(entry);
            if (const auto run = now.run) run();
            return;
        }
        if (now.menu)
            return openMenu(this, this->mapToGlobal(QPoint(0, this->height())), now.menu());
        if (!now.popover.isEmpty()) return m_popover->open();
        const auto run = now.run; // this may go with what it does
        // A button in a popover finishes it before running, a tick doesn't. Nothing of this object
        // may be used after run.
        if (auto *popover = dynamic_cast<Popover *>(this->window()); popover && !isTick)
            popover->finish();
        if (run) run();
    }

    // Qt would move the keyboard on from a button that is disabled, if only for a moment, to one
    // that the next key isn't meant for.
    void enable() { this->setEnabled(now.enabled || this->window()->focusWidget() == this); }

    Action now;
    QMenu *m_menu = nullptr;
    Popover *m_popover = nullptr;
};

template <class Base>
void draw(QWidget *&button, const Action &action)
{
    if (!button) button = new Button<Base>;
    // The cast holds only if the button was made with the same Base, so a control must not switch
    // between having a tick and having none.
    static_cast<Button<Base> *>(button)->set(action);
}

} // namespace

void setButton(QWidget *&button, const Action &action)
{
    action.checked ? draw<QCheckBox>(button, action) : draw<QPushButton>(button, action);
}

Action::Look lookOf(const QWidget *control)
{
    return control ? Action::Look(control->property("look").toInt()) : Action::Plain;
}
