/*
 * Fills menus from lists of actions and, when a list comes again, reuses the entries whose titles
 * match. Each Entry keeps its Action, which its handlers read when they run, so an update needs no
 * new connections. Submenus are filled by the same setMenu(), either at once or each time they are
 * about to show.
 */
#include "KestovanApp/Layout/Menus.h"

#include "KestovanApp/Layout/Symbol.h"

#include <QAction>
#include <QMenu>

namespace {

class Entry : public QAction {
public:
    explicit Entry(QWidget *menu) : QAction(menu)
    {
        connect(this, &QAction::triggered, this, [this] {
            // Qt has already flipped the tick by now, so it is put back until set() brings a new
            // state.
            if (now.checked) setChecked(*now.checked); // the state decides, not the press
            const auto run = now.run;                  // this may go with what it does
            if (run) run();
        });
    }
    // QAction doesn't own its menu, and this one has no parent that would delete it.
    ~Entry() override { delete menu(); }

    void set(const Action &action)
    {
        now = action;
        setSeparator(action.title.isEmpty() || action.look == Action::Heading);
        setText(QString(action.title).replace(u'&', "&&")); // else a shortcut's underline
        setEnabled(action.enabled);
        setCheckable(action.checked.has_value());
        setChecked(action.checked.value_or(false));
        setIcon(symbol(action.symbol, action.destructive ? Tone::Danger : Tone::Normal));
        setShortcut(action.shortcut);
        setToolTip(action.help.isEmpty() ? QString()
                                         : "<span>" + action.help.toHtmlEscaped() + "</span>");
        const bool opens = action.menu || !action.submenu.isEmpty();
        if (menu() && !opens) {
            menu()->deleteLater();
            setMenu<QMenu *>(nullptr);
        } else if (!menu() && opens) {
            setMenu(new QMenu);
            // Asks for the actions at each opening, so they are those of that moment; a fixed
            // submenu is filled by set() instead.
            connect(menu(), &QMenu::aboutToShow, this, [this] {
                if (now.menu) ::setMenu(menu(), now.menu());
            });
        }
        if (menu() && !action.menu) ::setMenu(menu(), action.submenu);
    }

    Action now;
};

} // namespace

// The menu may hold only entries made here, since its actions are cast to Entry unchecked. Entries
// with equal titles, such as separators, are matched in their order.
void setMenu(QWidget *menu, const QList<Action> &actions)
{
    if (auto *popUp = qobject_cast<QMenu *>(menu)) {
        popUp->setToolTipsVisible(true);
        popUp->setSeparatorsCollapsible(false); // else a note at the end is missing
    }
    QMultiHash<QString, Entry *> before; // gives back the youngest first, so they go in backwards
    const QList<QAction *> entries = menu->actions();
    for (auto entry = entries.rbegin(); entry != entries.rend(); ++entry)
        before.insert(static_cast<Entry *>(*entry)->now.title, static_cast<Entry *>(*entry));
    QList<Entry *> kept;
    for (const Action &action : actions)
        kept << before.take(action.title);
    // First, so that the others stay where they are: an open menu is laid out anew at each step.
    for (Entry *entry : before) {
        menu->removeAction(entry);
        entry->deleteLater(); // it may be the one that is running
    }
    for (qsizetype i = 0; i < actions.size(); ++i) {
        Entry *entry = kept[i] ? kept[i] : new Entry(menu);
        entry->set(actions[i]);
        // From A, C to A, B, C, the new B goes in before C, which is then already in place. Past
        // the end there is no action here, and the entry is appended.
        QAction *here = menu->actions().value(i);
        if (here != entry) menu->insertAction(here, entry);
    }
}

void openMenu(QWidget *owner, const QPoint &where, const QList<Action> &actions,
              const Handler<void()> &closes)
{
    // Without actions nothing opens, so the closing handler isn't called either.
    if (actions.isEmpty()) return;
    auto *menu = new QMenu(owner);
    menu->setAttribute(Qt::WA_DeleteOnClose);
    if (closes) QObject::connect(menu, &QMenu::aboutToHide, owner, [closes] { closes(); });
    setMenu(menu, actions);
    menu->popup(where);
}

QList<Action> choices(const QStringList &titles, int chosen, const Handler<void(int)> &choose)
{
    QList<Action> actions;
    for (int i = 0; i < titles.size(); ++i)
        actions << Action{
            .title = titles[i], .run = [choose, i] { choose(i); }, .checked = i == chosen};
    return actions;
}

Action popUp(const QString &name, const QStringList &titles, int chosen,
             const Handler<void(int)> &choose)
{
    // A choice out of range, such as -1, gives an empty title and no tick.
    return {.title = titles.value(chosen),
            .name = name,
            .look = Action::PopUp,
            .submenu = choices(titles, chosen, choose)};
}
