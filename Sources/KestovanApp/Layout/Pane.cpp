/*
 * Turns a Group record into a tree of widgets and brings that tree up to date in place. Pane::set
 * gives each part an id, takes over the widget that had the same id last time, lets Draw make or
 * fill it, sizes it with fit, and removes what nobody claimed. Inner groups reach the set of their
 * own panes through Draw, so one call runs down the whole tree. Meanwhile m_setting holds back the
 * tab order, which the outermost pane works out once at the end. Painting, Return and file drops
 * read the record that set left in m_now.
 */
#include "KestovanApp/Layout/Pane.h"

#include "KestovanApp/Layout/Aloud.h"
#include "KestovanApp/Layout/Button.h"
#include "KestovanApp/Layout/FieldView.h"
#include "KestovanApp/Layout/Layouts.h"
#include "KestovanApp/Layout/LineView.h"
#include "KestovanApp/Layout/RowList.h"
#include "KestovanApp/Layout/RuleView.h"

#include <QKeyEvent>
#include <QMimeData>
#include <QPainter>
#include <QPointer>
#include <QPushButton>
#include <QScrollArea>
#include <QScrollBar>
#include <QTabBar>

namespace {

// Shows Segments as tabs, where the record and not the click has the last word on which one is
// chosen.
class SegmentsView : public QTabBar {
public:
    SegmentsView()
    {
        setExpanding(false);
        setElideMode(Qt::ElideRight);
        setUsesScrollButtons(false);
        setSizePolicy(QSizePolicy::Maximum, QSizePolicy::Fixed);
        // Adding, removing and choosing tabs in set() emits this signal too, hence the m_setting
        // test. The handler is copied because it may lead to a new set(), which replaces m_now
        // while the handler still runs; it may also delete this bar, hence the QPointer. The
        // queued set() puts the tab back if the handler left the record as it was, and takes a
        // copy since set() assigns to m_now.
        connect(this, &QTabBar::currentChanged, this, [this](int chosen) {
            if (m_setting) return;
            const auto choose = m_now.choose;
            const QPointer<SegmentsView> here = this;
            if (choose) choose(chosen);
            if (!here) return;
            // The state decides, not the press; it tells in this turn.
            QMetaObject::invokeMethod(this, [this] { set(Segments(m_now)); }, Qt::QueuedConnection);
        });
    }
    // Tabs are matched by place: surplus ones go from the end, missing ones are added, and the
    // others get new texts where these differ.
    void set(const Segments &segments)
    {
        m_setting = true;
        m_now = segments;
        while (count() > segments.titles.size())
            removeTab(count() - 1);
        for (int i = 0; i < segments.titles.size(); ++i) {
            // Qt takes a single & for the mark of a shortcut letter, so "Cut & Paste" is given as
            // "Cut && Paste". The spoken name below keeps the text as it is: "Day" in segments
            // named "Range" is told as "Day, Range".
            const QString title = QString(segments.titles[i]).replace(u'&', "&&");
            if (i == count()) addTab(title);
            if (tabText(i) != title) setTabText(i, title);
            // Of the bar Qt says neither name nor help.
            const QString told =
                segments.titles[i] + (segments.name.isEmpty() ? "" : ", ") + segments.name;
            if (accessibleTabName(i) != told) setAccessibleTabName(i, told);
        }
        setCurrentIndex(segments.chosen);
        tellName(this, segments.name);
        m_setting = false;
    }
    // Where a bar lacks room, names come closer; they are cut off when nothing else can give way.
    QSize minimumSizeHint() const override { return sizeHint() - QSize(18 * count(), 0); }

protected:
    // Help comes first; once showHelp has dealt with an event, the tab bar doesn't get it.
    bool event(QEvent *event) override
    {
        return showHelp(event, this, m_now.help) || QTabBar::event(event);
    }

private:
    Segments m_now;
    // True while set() changes the tabs, so that its own signals don't pass for a person's choice.
    bool m_setting = false;
};

// An empty widget. Its size comes from fit(), and its set() is there because Draw calls one on
// whatever it makes.
class SpaceView : public QWidget {
public:
    void set(const Space &) {}
};

class ScrollingPane : public QScrollArea {
public:
    ScrollingPane()
    {
        setWidgetResizable(true);
        setFrameShape(NoFrame);
        setHorizontalScrollBarPolicy(Qt::ScrollBarAlwaysOff);
        setWidget(&m_pane);
        viewport()->setAutoFillBackground(false);
        m_pane.setAutoFillBackground(false);
        setFocusPolicy(Qt::NoFocus);
        // Whether there is anything to scroll changes with the window's size as well as with the
        // content, so the focus policy is worked out again here.
        connect(verticalScrollBar(), &QScrollBar::rangeChanged, this, &ScrollingPane::takeKeys);
    }
    // setWidget() made the area the owner of the pane, which is a member of this class; taking it
    // back leaves it with one owner.
    ~ScrollingPane() override { takeWidget(); }
    void set(Group group)
    {
        // The width belongs to the area. The pane inside gets none, so it can follow the viewport,
        // which is narrower when a scroll bar takes room. That is why the group comes by value.
        if (group.width) setFixedWidth(group.width);
        group.width = 0;
        m_pane.set(group);
        takeKeys();
    }

private:
    // Where there is nothing but text; else it scrolls with what has the keyboard.
    void takeKeys()
    {
        const bool scrolls = verticalScrollBar()->maximum() > 0;
        setFocusPolicy(scrolls && m_pane.inOrder().isEmpty() ? Qt::TabFocus : Qt::NoFocus);
    }

    Pane m_pane;
};

// A frame laid over a pane while files are held over it. It lets the mouse through, so that it
// doesn't come between the pointer and the pane, and needs show() because a child added to a
// visible parent starts hidden.
class Outline : public QWidget {
public:
    explicit Outline(QWidget *on) : QWidget(on)
    {
        setAttribute(Qt::WA_TransparentForMouseEvents);
        setGeometry(on->rect());
        show();
    }

protected:
    void paintEvent(QPaintEvent *) override
    {
        QPainter painter(this);
        painter.setRenderHint(QPainter::Antialiasing);
        painter.setPen(QPen(Theme::of().accent, 3));
        painter.drawRoundedRect(QRectF(rect()).adjusted(2, 2, -2, -2), 12, 12);
    }
};

// Makes the widget of a part when there is none yet, and brings it up to date.
struct Draw {
    // Refers to the caller's pointer: null asks for a new widget, and the new one is handed back
    // through it.
    QWidget *&view;
    void operator()(const Line &line) const { draw<LineView>(line); }
    void operator()(const Field &field) const { draw<FieldView>(field); }
    void operator()(const Action &action) const { setButton(view, action); }
    void operator()(const Segments &segments) const { draw<SegmentsView>(segments); }
    void operator()(const List &list) const { draw<RowList>(list); }
    void operator()(const Space &space) const { draw<SpaceView>(space); }
    void operator()(const Rule &rule) const { draw<RuleView>(rule); }
    void operator()(QWidget *own) const { view = own; }
    void operator()(const Group &group) const
    {
        group.scrolls ? draw<ScrollingPane>(group) : draw<Pane>(group);
    }

    // The cast is right only because the kind is part of each id, so a widget found under an id
    // was made for the same sort of record. A new kind of part that needs another widget class
    // must also differ in kindOf().
    template <class View, class Record>
    void draw(const Record &record) const
    {
        if (!view) view = new View;
        static_cast<View *>(view)->set(record);
    }
};

// A key wins and is marked with #, which keepRenamed() looks for. A group takes the first name
// found in it, depth first: a row of a space and the button "Add" is called "Add". A window's own
// widget goes by its address. Lines, segments, spaces and rules have no name and are told apart by
// their order in idsOf().
QString nameOf(const Part &part)
{
    if (!part.key.isEmpty()) return '#' + part.key;
    if (const auto *action = std::get_if<Action>(&part.what))
        return action->name.isEmpty() ? action->title : action->name;
    if (const auto *field = std::get_if<Field>(&part.what)) return field->label + field->hint;
    if (const auto *list = std::get_if<List>(&part.what)) return list->name;
    if (const auto *own = std::get_if<QWidget *>(&part.what))
        return QString::number(quintptr(*own));
    if (const auto *group = std::get_if<Group>(&part.what))
        for (const Part &inner : group->parts)
            if (const QString found = nameOf(inner); !found.isEmpty()) return found;
    return {};
}

// Says the kind as well, so a widget is only ever given what it can show.
QString kindOf(const Part &part)
{
    // Begins with the place in the variant, so reordering its types changes the ids. A plain
    // button gives "2b:", a scrolling group that flows down "70s:". An action whose `checked`
    // holds false still counts as a tick box, "2t:".
    QString kind = QString::number(part.what.index());
    if (const auto *action = std::get_if<Action>(&part.what)) kind += action->checked ? "t" : "b";
    if (const auto *group = std::get_if<Group>(&part.what))
        kind += QString::number(group->flow) + (group->scrolls ? "s" : "g");
    return kind + ':';
}

// Ids are unique within one group: a repeated one gets a + until it is new. Three lines without
// keys become "0:", "0:+" and "0:++", so they are matched by order, while two buttons "Add" become
// "2b:Add" and "2b:Add+".
QStringList idsOf(const QList<Part> &parts)
{
    QStringList ids;
    for (const Part &part : parts) {
        QString id = kindOf(part) + nameOf(part);
        while (ids.contains(id))
            id += u'+';
        ids << id;
    }
    return ids;
}

// A button or group whose title changed, when it is the only one of its kind, stays what it is.
void keepRenamed(QMap<QString, QWidget *> &views, const QStringList &ids, const QList<Part> &parts)
{
    for (qsizetype i = 0; i < ids.size(); ++i) {
        const bool mayStay = std::holds_alternative<Action>(parts[i].what) ||
                             std::holds_alternative<Group>(parts[i].what);
        const QString kind = kindOf(parts[i]);
        // A part with a key is left alone, since its key already says which widget it is.
        if (!mayStay || ids[i].startsWith(kind + '#') || views.contains(ids[i])) continue;
        const auto same = [&](const QString &id) { return id.startsWith(kind); };
        QStringList gone, fresh;
        for (const QString &id : views.keys())
            if (same(id) && !id.startsWith(kind + '#') && !ids.contains(id)) gone << id;
        for (const QString &id : ids)
            if (same(id) && !views.contains(id)) fresh << id;
        // When "2b:Start" is gone and "2b:Stop" is new, the widget moves to the new id and keeps
        // its focus. With two gone or two new there is no telling which became which, so they are
        // made afresh.
        if (gone.size() == 1 && fresh.size() == 1) views[ids[i]] = views.take(gone[0]);
    }
}

// Who grows, and in which direction.
void fit(QWidget *view, const Part &part, const Group &around)
{
    // Beside counts as across, even when its two parts end up below each other.
    const bool across = around.flow != Group::Down;
    if (const auto *line = std::get_if<Line>(&part.what)) {
        const bool wraps = line->wraps && !line->text.isEmpty();
        QSizePolicy policy(wraps && !line->width ? QSizePolicy::Expanding : QSizePolicy::Preferred,
                           QSizePolicy::Preferred);
        // Lets the layout ask how high the wrapped text is at the width it gets, instead of
        // relying on one fixed hint. A line with a symbol and no text has nothing to wrap.
        policy.setHeightForWidth(wraps);
        view->setSizePolicy(policy);
    } else if (const auto *field = std::get_if<Field>(&part.what)) {
        // Without a width a field takes what there is; with one, a search field may still shrink
        // when room lacks, and others may not.
        view->setSizePolicy(!field->width   ? QSizePolicy::Expanding
                            : field->search ? QSizePolicy::Maximum
                                            : QSizePolicy::Fixed,
                            QSizePolicy::Fixed);
    } else if (std::holds_alternative<Group>(part.what) && around.height) {
        view->setSizePolicy(QSizePolicy::Preferred, QSizePolicy::Fixed); // stands in the middle
    } else if (const auto *action = std::get_if<Action>(&part.what)) {
        // A note may be squeezed below its full width. Other buttons keep theirs in a row, and in
        // a column may grow as wide as the column.
        view->setSizePolicy(action->look == Action::Note ? QSizePolicy::Maximum
                            : across                     ? QSizePolicy::Fixed
                                                         : QSizePolicy::Minimum,
                            QSizePolicy::Fixed);
    } else if (const auto *space = std::get_if<Space>(&part.what)) {
        // Size 0 grows along the flow. Otherwise the minimum gives the size, as an empty widget
        // has no hint of its own: Space{8} in a row is 8 wide. The minimum is set in both cases,
        // so a space that is used again loses its old size.
        const auto grow = space->size ? QSizePolicy::Fixed : QSizePolicy::Expanding;
        view->setSizePolicy(across ? grow : QSizePolicy::Fixed, across ? QSizePolicy::Fixed : grow);
        across ? view->setMinimumWidth(space->size) : view->setMinimumHeight(space->size);
    } else if (std::holds_alternative<Rule>(part.what)) {
        if (!across)
            view->setFixedHeight(1);
        else if (around.height) // of a bar
            view->setFixedSize(1, 12);
        else
            view->setFixedWidth(1);
    }
}

} // namespace

// Needs m_now to be the new record already. The layout is made only where there is none, since
// set() deletes it when the flow changes; margins, spacing and the taking of drops are renewed
// each time.
void Pane::prepareLayout()
{
    if (!layout()) {
        if (m_now.flow == Group::Beside)
            new BesideLayout(this);
        else
            new Stack(m_now.flow == Group::Down ? Stack::TopToBottom : Stack::LeftToRight, this);
    }
    layout()->setContentsMargins(m_now.margins);
    layout()->setSpacing(m_now.spacing);
    setAcceptDrops(bool(m_now.dropped));
}

void Pane::set(const Group &group)
{
    // While this is true, panes further in that finish their own set() leave the tab order to this
    // one.
    m_setting = true;
    const Group before = std::exchange(m_now, group);
    if (before.ground != group.ground || before.tone != group.tone) update();
    if (before.height != group.height) setMinimumHeight(group.height); // else a window's own stays
    // Width 0 gives up an earlier fixed width: the minimum goes back to 0 and the maximum to Qt's
    // largest.
    if (before.width != group.width) {
        setMinimumWidth(group.width);
        setMaximumWidth(group.width ? group.width : QWIDGETSIZE_MAX);
    }
    if (before.flow != group.flow) delete layout(); // the views stay, and are laid out anew
    prepareLayout();
    const QStringList ids = idsOf(group.parts);
    // Holds the widgets that no part has claimed yet; whatever is still in it after the loop goes.
    QMap<QString, QWidget *> old = std::exchange(m_views, {});
    keepRenamed(old, ids, group.parts);
    QWidgetList views;
    for (qsizetype i = 0; i < ids.size(); ++i) {
        // Gives null for an id that wasn't there before, which tells Draw to make the widget.
        QWidget *view = old.take(ids[i]);
        std::visit(Draw{view}, group.parts[i].what);
        fit(view, group.parts[i], group);
        m_views.insert(ids[i], view);
        views << view;
    }
    // Any QWidget pointer has the same kind, so the test tells whether the part was a window's own
    // widget.
    for (const auto &[id, view] : old.asKeyValueRange())
        remove(view, id.startsWith(kindOf(Part(view))));
    // What stands in its place already isn't touched. From the first difference on, items are
    // taken out and all widgets added again: A, C becoming A, B, C leaves A alone and adds B and
    // C. Deleting an item doesn't delete its widget. The inner loop counts with the same i, so the
    // outer one ends after it.
    for (int i = 0; i < views.size(); ++i) {
        if (layout()->itemAt(i) && layout()->itemAt(i)->widget() == views[i]) continue;
        while (QLayoutItem *item = layout()->takeAt(i))
            delete item;
        for (; i < views.size(); ++i) {
            layout()->addWidget(views[i]);
            views[i]->show();  // else a turn later
            views[i]->raise(); // a screen reader goes by age
        }
        m_moved = true;
    }
    m_setting = false;
    // Comes after m_setting is cleared, else orderTabs() would put it off again. m_moved may also
    // have been set by a pane further in.
    if (m_moved) orderTabs();
}

// What goes with the keyboard leaves it to a list or the like before it. Qt would go on to a button
// or field that the next key isn't meant for.
static void leave(QWidget *view)
{
    QWidget *from = view->window()->focusWidget(), *to = from;
    // Nothing to do unless the keyboard is at this widget or within it.
    if (!from || (from != view && !view->isAncestorOf(from))) return;
    const auto isMeant = [view](QWidget *one) {
        return one->isVisible() && one->isEnabled() && one->focusPolicy() & Qt::TabFocus &&
               !view->isAncestorOf(one) && !qobject_cast<QAbstractButton *>(one) &&
               !qobject_cast<QLineEdit *>(one);
    };
    do
        to = to->previousInFocusChain();
    while (!to->isWindow() && !isMeant(to)); // the window itself begins the chain
    if (!to->isWindow()) to->setFocus();
}

// A window's own widget may come back, so it outlives the panes that it lay in.
void Pane::remove(QWidget *view, bool own)
{
    // Has to come before hide(), on which Qt would pass the focus on by itself.
    leave(view);
    layout()->removeWidget(view);
    view->hide();
    if (own) return view->setParent(window());
    auto *scrolling = dynamic_cast<ScrollingPane *>(view);
    // Emptying an inner pane sends its parts through remove() too, so a window's own widget deep
    // inside moves to the window instead of being deleted with the pane.
    if (auto *pane = dynamic_cast<Pane *>(scrolling ? scrolling->widget() : view)) pane->set({});
    view->deleteLater(); // it may be the button that is being pressed
}

// Qt's Tab key goes by age, people by place. The outermost pane of a window knows all places.
void Pane::orderTabs()
{
    // Ends at the window, so a popover's pane doesn't reach the window behind it. A pane that was
    // just made has no parent yet and orders itself; the pane that takes it in orders again.
    Pane *outermost = this;
    for (QWidget *around = this; around;
         around = around->isWindow() ? nullptr : around->parentWidget())
        if (auto *pane = dynamic_cast<Pane *>(around)) outermost = pane;
    m_moved = false;
    outermost->m_moved = true;
    // The outermost pane is in the midst of set() and finds the mark when it is done, so many
    // changes inside cost one ordering.
    if (outermost->m_setting) return;
    outermost->m_moved = false;
    const QWidgetList order = outermost->inOrder();
    for (qsizetype i = 1; i < order.size(); ++i)
        setTabOrder(order[i - 1], order[i]);
}

// Walks the layouts, not the children, and goes into inner panes where they stand. A view that
// hands its focus to a proxy counts as well. Empty before the first set().
QWidgetList Pane::inOrder() const
{
    QWidgetList order;
    for (int i = 0; layout() && i < layout()->count(); ++i) {
        QWidget *view = layout()->itemAt(i)->widget();
        if (auto *scrolling = dynamic_cast<ScrollingPane *>(view)) {
            if (view->focusPolicy() != Qt::NoFocus) order << view; // else Qt breaks the order here
            view = scrolling->widget();
        }
        if (const auto *pane = dynamic_cast<Pane *>(view))
            order << pane->inOrder();
        else if (view->focusPolicy() != Qt::NoFocus || view->focusProxy())
            order << view;
    }
    return order;
}

// Needs a layout, so set() must have run before.
QSize Pane::fitting(int width) const
{
    return {width, layout()->hasHeightForWidth() ? layout()->totalHeightForWidth(width)
                                                 : layout()->totalSizeHint().height()};
}

// Counts on each QScrollArea below to hold a Pane. One with a fixed width is measured at that
// width, others at the given one. With `most` at 320, content 500 high gets 320 and scrolls, and
// content 200 high gets 200.
void Pane::fitScrolling(int width, int most)
{
    for (auto *scrolling : findChildren<QScrollArea *>()) {
        const bool isFixed = scrolling->minimumWidth() == scrolling->maximumWidth();
        const int wide = isFixed ? scrolling->minimumWidth() : width;
        scrolling->setFixedHeight(
            qMin(static_cast<Pane *>(scrolling->widget())->fitting(wide).height(), most));
    }
}

// Text in the field is selected, so typing replaces it. With neither field nor list the focus
// stays as it was.
void Pane::focusFirst()
{
    QWidget *field = nullptr, *list = nullptr;
    for (QWidget *view : inOrder()) {
        QWidget *widget = view->focusProxy() ? view->focusProxy() : view;
        if (!field) field = qobject_cast<QLineEdit *>(widget);
        if (qobject_cast<QAbstractScrollArea *>(widget) && widget->focusPolicy() & Qt::TabFocus)
            list = widget;
    }
    if (field) static_cast<QLineEdit *>(field)->selectAll();
    if (QWidget *first = field ? field : list) first->setFocus();
}

// The panel that a widget lies in, else all that stands in its window.
const Pane *Pane::panelAround(const QWidget *widget)
{
    // Each pane on the way up replaces the one before, until one is a panel or the window is
    // reached. Null gives null.
    const Pane *found = nullptr;
    for (; widget && !(found && found->m_now.ground == Group::Panel);
         widget = widget->isWindow() ? nullptr : widget->parentWidget())
        if (const auto *pane = dynamic_cast<const Pane *>(widget)) found = pane;
    return found;
}

// Windows lack what dialogs have: Return presses the default button. That of a panel, such as a
// banner, isn't meant by a key that is pressed elsewhere.
void Pane::keyPressEvent(QKeyEvent *event)
{
    const bool enter = event->key() == Qt::Key_Return || event->key() == Qt::Key_Enter;
    const bool anywhere = !window()->focusWidget();
    // A key that nobody takes climbs from widget to parent and so passes several panes. Only a
    // panel, or the outermost pane when no panel is around it, is its own panelAround(); the
    // others let it climb on. With no focus in the window, any visible default button below will
    // do.
    if (enter && panelAround(this) == this)
        for (auto *button : findChildren<QPushButton *>())
            if (button->isDefault() && button->isVisible() && button->window() == window() &&
                (anywhere || panelAround(button) == this))
                return button->click();
    QWidget::keyPressEvent(event);
}

void Pane::paintEvent(QPaintEvent *)
{
    if (m_now.ground == Group::Clear) return;
    const Theme &theme = Theme::of();
    QPainter painter(this);
    if (m_now.ground != Group::Panel) {
        painter.fillRect(rect(), m_now.ground == Group::Window ? theme.window
                                 : m_now.ground == Group::Page ? theme.panel
                                                               : theme.sidebar);
        return;
    }
    // A panel of normal tone is grey with the usual line; any other is a faint wash of its tone
    // with a stronger edge.
    const bool plain = m_now.tone == Tone::Normal;
    painter.setRenderHint(QPainter::Antialiasing);
    painter.setBrush(plain ? washed(theme.fill, 0.4) : washed(theme.tone(m_now.tone), 0.12));
    painter.setPen(plain ? theme.line : washed(theme.tone(m_now.tone), 0.3));
    // Half a pixel inwards puts the thin pen on whole pixels, which keeps the straight edges
    // sharp.
    painter.drawRoundedRect(QRectF(rect()).adjusted(0.5, 0.5, -0.5, -0.5), Theme::panelRadius,
                            Theme::panelRadius);
}

static QStringList filesIn(const QMimeData *data)
{
    QStringList files;
    for (const QUrl &url : data->urls())
        if (url.isLocalFile()) files << url.toLocalFile();
    return files;
}

void Pane::dragEnterEvent(QDragEnterEvent *event)
{
    // A drag without local files, such as a web link, is left unaccepted and gets no outline.
    if (filesIn(event->mimeData()).isEmpty()) return;
    event->acceptProposedAction();
    if (!m_outline) m_outline = new Outline(this);
}

void Pane::dragLeaveEvent(QDragLeaveEvent *)
{
    delete std::exchange(m_outline, nullptr);
}

void Pane::dropEvent(QDropEvent *event)
{
    delete std::exchange(m_outline, nullptr);
    event->acceptProposedAction();
    // Copied, since the handler may lead to set(), which replaces m_now while it runs.
    const auto dropped = m_now.dropped;
    if (dropped) dropped(filesIn(event->mimeData()));
}
