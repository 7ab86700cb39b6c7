/*
 * Builds the tab that shows and edits the Finder windows a profile opens. FinderTabState::of takes
 * a snapshot of the model, and Tab lays it out; edits never touch that snapshot. An edit is a
 * function on a FinderLayout, which `changing` passes to the model together with the profile,
 * looked up anew by its file. Edits to one window go through `changingAt`, which first finds the
 * window again by its Key. Capturing windows, adding folders and updating positions look the
 * profile up in the same way but leave the layout to the model.
 */
#include "KestovanApp/Features/Profile/FinderTab.h"

#include "KestovanApp/Layout/Menus.h"
#include "KestovanApp/Layout/Pieces.h"
#include "KestovanApp/Model/Profiles/SaveReport.h"
#include "KestovanKit/Base/TextRules.h"

FinderTabState FinderTabState::of(AppModel &model)
{
    FinderTabState now;
    now.profile = model.library.selectedProfile();
    now.locked = model.signedIn.locked(now.profile ? now.profile->ref() : ProfileRef());
    now.screens = model.finder.screenCount();
    // The loop reads a member of the temporary that layout() returns, which keeps the whole
    // temporary alive until the loop ends. Two windows on the same absent folder add its path
    // twice; lines() only asks whether the path is contained.
    for (const FinderWindowSpec &window : now.layout().windows)
        if (!model.finder.isFolder(window.path)) now.missing << window.path;
    return now;
}

namespace {

// A window is known by its folder, and by which of those with that folder it is: profiles are read
// again after each change.
struct Key {
    QString path;
    // 0 for the first window with this path, 1 for the second, and so on. It is a place among
    // equals, not a lasting identity: when two windows of the same folder trade places, each takes
    // over the other's key.
    int number = 0;
    // Used as the row id. It is never taken apart again: menu() builds the ids of all keys and
    // compares.
    QString id() const { return path + u'\n' + QString::number(number); }
};

// Counts down over the windows that share the path. For folders A, B, A and the key {A, 1}: index
// 0 matches and lowers the number to 0, index 1 fails on the path and leaves it alone, index 2 is
// returned. The path must be tested first, or other folders would use up the count. Gives -1 when
// there are too few such windows.
int find(const FinderLayout &layout, const Key &key)
{
    int number = key.number;
    for (int i = 0; i < layout.windows.size(); ++i)
        if (layout.windows[i].path == key.path && number-- == 0) return i;
    return -1;
}

// The keys come in the order of the windows, so all[i] belongs to windows[i]; windowList() and
// menu() rely on that. A path not seen before starts at 0, so folders A, B, A give {A, 0}, {B, 0},
// {A, 1}, which find() leads back to the same windows.
QList<Key> keys(const FinderLayout &layout)
{
    QList<Key> all;
    QMap<QString, int> seen;
    for (const FinderWindowSpec &window : layout.windows)
        all << Key{window.path, seen[window.path]++};
    return all;
}

class Tab {
public:
    Tab(AppModel &model, const FinderTabState &now)
        : m_model(model), m_now(now), m_layout(now.layout())
    {
    }
    Group describe() const;

private:
    using Change = std::function<void(FinderLayout &)>;
    // Of the layout as it is when that is carried out.
    Handler<void()> changing(const Change &change) const;
    Handler<void()> changingAt(const Key &key,
                               const std::function<void(FinderLayout &, int)> &change) const;
    Handler<void()> moving(const Key &key, int by) const;
    Handler<void()> removing(const Key &key) const;

    QList<Part> commands() const;
    QString status() const;
    QList<Part> windowList() const;
    Action flag(const QString &title, bool FinderLayout::*member, const QString &help = {}) const;
    Row row(const Key &key, const FinderWindowSpec &window) const;
    QList<Line> lines(const FinderWindowSpec &window) const;
    Trailing picker(const QString &name, int width, const QStringList &titles, int chosen,
                    const Key &key,
                    const std::function<void(FinderWindowSpec &, int)> &choose) const;
    Trailing placePicker(const Key &key, const FinderWindowSpec &window) const;
    Trailing screenPicker(const Key &key, const FinderWindowSpec &window) const;
    Trailing viewPicker(const Key &key, const FinderWindowSpec &window) const;
    bool showsScreens() const;
    QList<Action> menu(const QString &id) const;

    AppModel &m_model;
    // State and layout are held as copies because picker() and windowList() copy the whole Tab
    // into handlers that run after finderTab has returned. Only the model is a reference and has
    // to outlive them.
    const FinderTabState m_now;
    const FinderLayout m_layout;
};

// Returns a handler and changes nothing itself. If the profile is no longer in the library when
// the handler runs, the change is dropped.
Handler<void()> Tab::changing(const Change &change) const
{
    const QString file = m_now.profile ? m_now.profile->file : QString();
    // Binding the model by name, with the file as a copy, avoids capturing `this`, so the handler
    // doesn't depend on the Tab that made it.
    return Handler<void()>([&model = m_model, file, change] {
        const auto profile = model.library.at(file);
        if (!profile) return;
        model.run(savedOrTold(model.messages, model.finder.changeFinderLayout(*profile, change)),
                  "Couldn't save");
    });
}

// The index is worked out inside the change, from the layout being edited, because the one on
// screen may be out of date by then. If the window has gone, the layout passes through untouched.
Handler<void()> Tab::changingAt(const Key &key,
                                const std::function<void(FinderLayout &, int)> &change) const
{
    return changing([key, change](FinderLayout &layout) {
        if (const int window = find(layout, key); window >= 0) change(layout, window);
    });
}

// Swaps the window with its neighbour, -1 for up and 1 for down. The bounds are checked here
// although the menu disables the entries at the ends, since the list may have changed after the
// menu was built. With three windows, moving index 2 by 1 gives 3, which is out of range, and the
// order stays.
Handler<void()> Tab::moving(const Key &key, int by) const
{
    return changingAt(key, [by](FinderLayout &layout, int window) {
        const int other = window + by;
        if (other >= 0 && other < layout.windows.size()) layout.windows.swapItemsAt(window, other);
    });
}

// Taking out the first of two windows with the same folder turns the second one's key from number
// 1 into number 0, so a key shouldn't be kept across edits.
Handler<void()> Tab::removing(const Key &key) const
{
    return changingAt(key,
                      [](FinderLayout &layout, int window) { layout.windows.removeAt(window); });
}

QList<Part> Tab::commands() const
{
    // Carried out with the profile as it is listed then.
    const auto with = [&](const QString &title, auto operation) {
        const QString file = m_now.profile ? m_now.profile->file : QString();
        // `title` is the message passed to model.run beside the operation, not the title of the
        // button. `operation` may be any callable, since the lambdas below return different types.
        return Handler<void()>([&model = m_model, file, title, operation] {
            if (const auto profile = model.library.at(file))
                model.run(operation(model, *profile), title);
        });
    };
    // The three commands that change the profile need it to be present and unlocked. Open Now
    // depends only on the layout having work to do, so it can be used with a locked profile.
    const bool may = m_now.profile && !m_now.locked;
    const bool any = !m_layout.isEmpty();
    const QString capture = "Use Current Finder Windows";
    return {
        Action{.title = capture,
               .run = with("Couldn't read Finder's windows",
                           [](AppModel &model, StoredProfile profile) {
                               return model.finder.captureFinderLayout(profile);
                           }),
               .enabled = may,
               .help = may ? "Save the Finder windows open now - folders, positions and views - "
                             "into this profile"
                           : capture + " - " + m_now.locked.value_or(QString()),
               .symbol = "macwindow.on.rectangle"},
        Action{.title = "Add Folder…",
               .run = with("Couldn't add the folders",
                           [](AppModel &model, StoredProfile profile) {
                               return model.finder.chooseFinderFolders(profile);
                           }),
               .enabled = may,
               .symbol = "folder.badge.plus"},
        Action{.title = "Update Positions",
               .run = with("Couldn't read Finder's windows",
                           [](AppModel &model, StoredProfile profile) {
                               return model.finder.updateFinderPositions(profile);
                           }),
               .enabled = may && any,
               .help = "Save where this profile's folders are in Finder now - for the folders "
                       "already listed",
               .symbol = "arrow.down.right.and.arrow.up.left"},
        Action{.title = "Open Now",
               .run = with("Couldn't arrange Finder windows",
                           [](AppModel &model, StoredProfile profile) -> QCoro::Task<> {
                               // The profile is a by-value parameter because a coroutine keeps
                               // those in its own frame. A reference to the profile looked up in
                               // the handler would dangle once the coroutine had been suspended
                               // and the handler had returned.
                               co_await model.finder.arrangeFinder(profile.profile, false, false);
                           }),
               .enabled = m_layout.hasWork(),
               .help = any ? "Open these folders and put them in place"
                           : "Close the other Finder windows now",
               .symbol = "rectangle.3.group",
               .look = Action::Main},
    };
}

QString Tab::status() const
{
    // An empty layout may still have an effect, as closeOthers works without any windows, so it
    // gets its own wording.
    if (m_layout.isEmpty())
        return m_layout.closeOthers
                   ? "Finder windows close when this profile loads."
                   : "Finder windows open and arrange themselves when this profile loads.";
    return counted(m_layout.windows.size(), "Finder window") + ": " + m_layout.summary() +
           (m_layout.openOnLoad ? "" : " - opened with Open Now only");
}

// Sets the opposite of the value shown when the switch was built, instead of flipping whatever is
// stored at that time. Running the same handler twice therefore gives the same result as running
// it once.
Action Tab::flag(const QString &title, bool FinderLayout::*member, const QString &help) const
{
    const bool on = m_layout.*member;
    return {.title = title,
            .run = changing([member, on](FinderLayout &layout) { layout.*member = !on; }),
            .enabled = m_now.profile && !m_now.locked,
            .help = help,
            .look = Action::Switch,
            .checked = on};
}

// Gives the title, then the path, and a third line only for a window with tabs. row() counts on
// this: more than two lines means there are tabs. A missing folder stops at two, so its tabs
// aren't listed.
QList<Line> Tab::lines(const FinderWindowSpec &window) const
{
    const auto small = [](const QString &text, Tone tone) {
        return Line{.text = text, .tone = tone, .size = Theme::Text::Secondary};
    };
    QList<Line> lines{{window.title()}};
    if (m_now.missing.contains(window.path)) {
        lines << small("Not found - skipped until it's there: " + window.path, Tone::Attention);
        return lines;
    }
    lines << small(window.path, Tone::Secondary);
    if (window.tabs.value_or(QStringList()).isEmpty()) return lines;
    QStringList names;
    // names.size() is read before the name is appended, so it is the index of the path at hand.
    // With selectedTab 1, the second path is reached when one name is in the list and gets "
    // (front)". Without a selected tab the first one is marked.
    for (const QString &path : window.allPaths())
        names << lastComponent(path) +
                     (names.size() == window.selectedTab.value_or(0) ? " (front)" : "");
    lines << small("Tabs: " + names.join(", "), Tone::Secondary);
    return lines;
}

// `choose` gets the index of the title picked and edits the window in the layout being saved, not
// the one on screen. `titles` and whatever `choose` looks up must therefore be in the same order.
Trailing Tab::picker(const QString &name, int width, const QStringList &titles, int chosen,
                     const Key &key,
                     const std::function<void(FinderWindowSpec &, int)> &choose) const
{
    const auto menu = [tab = *this, titles, chosen, key, choose] {
        return choices(titles, chosen, Handler<void(int)>([=](int title) {
                           // changingAt only makes a handler; the parentheses at the end of the
                           // call run it at once.
                           tab.changingAt(key, [=](FinderLayout &layout, int window) {
                               choose(layout.windows[window], title);
                           })();
                       }));
    };
    return {.text = titles.value(chosen),
            .width = width,
            .align = Qt::AlignRight,
            .menu = Handler<QList<Action>()>(menu),
            .name = name,
            .enabled = !m_now.locked};
}

Trailing Tab::placePicker(const Key &key, const FinderWindowSpec &window) const
{
    const auto &places = FinderWindowSpec::places;
    QStringList titles;
    for (const auto &place : places)
        titles << place.name;
    // Starts at the index just past the last place. If the window is in a known place, the index
    // is replaced by that place's own; if not, "As Arranged" is added at exactly this index.
    int chosen = int(places.size());
    if (const auto *place = window.place())
        chosen = int(place - places.data());
    else
        titles << "As Arranged";
    return picker("Place", 112, titles, chosen, key, [](FinderWindowSpec &window, int place) {
        // "As Arranged" has the index places.size(), which names no entry, so picking it leaves
        // the window where it is.
        if (place < int(FinderWindowSpec::places.size()))
            window.put(FinderWindowSpec::places[place]);
    });
}

// Profiles come from other people: a number that no Mac has is listed alone.
QList<int> screensFor(int present, int stored)
{
    // Below this limit the list runs up to the stored screen even if fewer are present: 2 present
    // and 3 stored gives 0, 1, 2, 3. From the limit on, the stored number is added by itself: 2
    // present and 40 stored gives 0, 1, 40. This keeps the loop short, and `stored + 1` is never
    // computed for a number large enough to overflow.
    constexpr int most = 16;
    QList<int> screens;
    for (int i = 0; i < std::max(present, stored < most ? stored + 1 : 0); ++i)
        screens << i;
    if (stored >= most) screens << stored;
    return screens;
}

// One window with a choice of screens is enough to give each row the column, so that the columns
// line up.
bool Tab::showsScreens() const
{
    return std::ranges::any_of(m_layout.windows, [&](const FinderWindowSpec &window) {
        return screensFor(m_now.screens, window.screen).size() > 1;
    });
}

Trailing Tab::screenPicker(const Key &key, const FinderWindowSpec &window) const
{
    const QList<int> screens = screensFor(m_now.screens, window.screen);
    // A row without a choice still takes the picker's width of 108, which keeps it in line with
    // rows that have one.
    if (screens.size() < 2) return {.width = 108};
    QStringList titles;
    // Screens are stored from 0 and shown from 1: 0 is "Main Screen", 1 is "Screen 2". The number
    // is widened before 1 is added because a stored value may be the largest int.
    for (const int screen : screens)
        titles << (screen ? "Screen " + QString::number(qint64(screen) + 1) : "Main Screen");
    // The picked index is turned back into a screen number through the same list, as the two can
    // differ: with 0, 1, 40 the index 2 stands for screen 40.
    return picker(
        "Screen", 108, titles, int(screens.indexOf(window.screen)), key,
        [screens](FinderWindowSpec &window, int screen) { window.screen = screens[screen]; });
}

Trailing Tab::viewPicker(const Key &key, const FinderWindowSpec &window) const
{
    // These pair by index with the titles below, so an entry added to one list needs its partner
    // at the same place in the other. Index 0, "Any View", is saved as no view at all. Being
    // static, the list can be used in the handler without a capture.
    static const QStringList views{"", "icon", "list", "column", "gallery"};
    return picker("View", 86, {"Any View", "Icons", "List", "Columns", "Gallery"},
                  int(views.indexOf(window.view.value_or(QString()))), key,
                  [](FinderWindowSpec &window, int view) {
                      window.view = view ? std::optional(views[view]) : std::nullopt;
                  });
}

Row Tab::row(const Key &key, const FinderWindowSpec &window) const
{
    Cell cell{.lines = lines(window), .icon = {"folder"}};
    cell.trailing << placePicker(key, window);
    if (showsScreens()) cell.trailing << screenPicker(key, window);
    cell.trailing << viewPicker(key, window)
                  << Trailing{.symbol = "minus.circle",
                              .run = removing(key),
                              .name = "Remove this folder from the profile",
                              .enabled = !m_now.locked};
    Row row{key.id(), {cell}};
    // The tabs line shows only the last component of each path, so the help gives the paths in
    // full.
    if (cell.lines.size() > 2) row.help = window.allPaths().join('\n');
    return row;
}

QList<Action> Tab::menu(const QString &id) const
{
    const QList<Key> all = keys(m_layout);
    const auto at = std::ranges::find_if(all, [&](const Key &key) { return key.id() == id; });
    // An id that matches no window in this layout gets an empty menu.
    if (at == all.end()) return {};
    const Key key = *at;
    // Expanded only for opening in Finder. The key keeps the path as it is stored, which is what
    // find() compares.
    const QString folder = expandedPath(key.path, m_model.mac.places.home());
    QList<Action> actions{
        {.title = "Move Up", .run = moving(key, -1), .enabled = at != all.begin()},
        {.title = "Move Down", .run = moving(key, 1), .enabled = at + 1 != all.end()},
        {.title = "Show in Finder", .run = Handler<void()>([&model = m_model, folder] {
                                        model.mac.workspace.openFolder(folder);
                                    })}};
    // The position among the keys is also the position among the windows, as both come from
    // m_layout.
    const FinderWindowSpec window = m_layout.windows[at - all.begin()];
    if (!window.tabs.value_or(QStringList()).isEmpty())
        actions << Action{.title = "Remove Other Tabs",
                          .run = changingAt(key, [](FinderLayout &layout, int window) {
                              // Both go together: selectedTab is an index into the window's paths,
                              // and with the tabs gone it could point past the one that is left.
                              layout.windows[window].tabs.reset();
                              layout.windows[window].selectedTab.reset();
                          })};
    actions << Action{} << Action{.title = "Remove", .run = removing(key)};
    return actions;
}

QList<Part> Tab::windowList() const
{
    QList<Row> rows{section("Opened in this order; the last one ends up in front.")};
    const QList<Key> all = keys(m_layout);
    for (qsizetype i = 0; i < all.size(); ++i)
        rows << row(all[i], m_layout.windows[i]);
    const Group below{
        .parts = {flag("Open these windows when the profile loads", &FinderLayout::openOnLoad,
                       "Off: they open only with Open Now, or Arrange Finder Windows in the menu "
                       "bar"),
                  flag("Close other Finder windows", &FinderLayout::closeOthers),
                  Line{"Folders on a drive that isn't connected are skipped. Positions are kept as "
                       "parts of the screen, so they fit other displays.",
                       Tone::Secondary,
                       {},
                       Theme::Text::Secondary}},
        .margins = {Theme::margin, Theme::gap, Theme::margin, Theme::gap}};
    // The menu acts on the first id alone. Without any ids it looks for an empty string, which no
    // key produces because each id holds a line break, so the menu is empty.
    return {List{.name = "Finder windows",
                 .rows = rows,
                 .look = List::Lined,
                 .menu = Handler<QList<Action>(QStringList)>(
                     [tab = *this](const QStringList &ids) { return tab.menu(ids.value(0)); })},
            Rule{}, below};
}

// With no windows listed, the switch for closing Finder windows is still offered. It sets the same
// closeOthers as the switch under the list, worded for a profile that opens nothing.
Group Tab::describe() const
{
    const bool any = !m_layout.isEmpty();
    const Line state{.text = status(),
                     .tone = Tone::Secondary,
                     .symbol = any ? "checkmark.circle" : "info.circle"};
    if (any) return tabPage(commands(), state, windowList());
    const Group empty{
        .parts = {emptyPanel(
                      {.title = "No Finder windows in this profile",
                       .symbol = "macwindow.on.rectangle",
                       .text = "Open the folders you use in Finder and arrange them, then choose "
                               "Use Current Finder Windows. Or add folders one at a time: each "
                               "opens in an empty spot to move and resize, then Update Positions "
                               "saves where they are. They open when this profile loads."}),
                  flag("Close all Finder windows when this profile loads",
                       &FinderLayout::closeOthers),
                  Space{}},
        .spacing = 14,
        .margins = {Theme::margin, Theme::margin, Theme::margin, Theme::margin}};
    return tabPage(commands(), state, {empty});
}

} // namespace

Group finderTab(AppModel &model, const FinderTabState &now)
{
    return Tab(model, now).describe();
}
