/*
 * Builds the window from which somebody works the studio Mac by hand: programs, Finder windows,
 * drives, devices and permissions. describe() reads the studio's state and lays out the whole
 * panel from it. A button changes the studio directly and then asks for a redraw through
 * drawSoon(); events from programs, drives, the Finder and the seats lead there as well. Because
 * the content is replaced again and again, buttons must stand on their own: they capture copies,
 * pids or paths, and check what may have gone since they were drawn.
 */
#include "StudioPanel/StudioPanel.h"

#include "KestovanApp/Layout/Pieces.h"
#include "KestovanKit/Base/TextRules.h"
#include "KestovanKit/Profiles/FinderLayout.h"
#include "KestovanKit/Updates/UpdateCheck.h"
#include "Studio/Samples/MainAppSample.h"
#include "Studio/StudioSeat.h"

#include <QAbstractButton>
#include <QApplication>
#include <QCloseEvent>

using State = StudioProgram::State;

// Both the place where the main application is installed and the way to tell it from the loaders.
static const QString kestovan = QStringLiteral("/Applications/Kestovan.app");

StudioPanel::StudioPanel(Studio &studio)
    : install([&studio] { installMainApp(studio); }), m_studio(studio),
      m_map(studio.proToolsScreen->maps().settings), m_desk(new FinderDesk(studio, this))
{
    setWindowTitle("The studio Mac (a stand-in)");
    // The events carry different arguments, a path for drives and none for others; this takes them
    // all and ignores them.
    const auto draw = [this](const auto &...) { drawSoon(); };
    for (StudioProgram *program :
         std::initializer_list<StudioProgram *>{&studio.proTools, &studio.euControl})
        m_following.push_back(program->changed.subscribe(draw));
    for (auto *drives : {&studio.workspace.mounted, &studio.workspace.unmounted})
        m_following.push_back(drives->subscribe(draw));
    m_following.push_back(studio.finder.changed.subscribe(draw));
    m_following.push_back(studio.seatsChanged.subscribe(draw));
    m_following.push_back(studio.workspace.showsUrl.subscribe(draw));
    set({.parts = {Part(describe(), "panel")}});
    setMinimumWidth(510);
    // Installed on the application, because double clicks go straight to the buttons and not to
    // the panel around them.
    qApp->installEventFilter(this);
}

// After the first click of a double click there may be another button under the pointer.
bool StudioPanel::eventFilter(QObject *target, QEvent *event)
{
    // Qt sends a double click in place of the second press, and a button takes it as another
    // press. A quick second click on Install could so land on the Start that replaces it. The
    // plain cast holds because the check before it has found the target to be a button.
    return event->type() == QEvent::MouseButtonDblClick &&
           qobject_cast<QAbstractButton *>(target) && isAncestorOf(static_cast<QWidget *>(target));
}

// As long as a program runs somebody may want it back. It goes with the last one.
void StudioPanel::closeEvent(QCloseEvent *event)
{
    // With no seats left the event stays accepted and the window closes.
    if (m_studio.seats.isEmpty()) return;
    event->ignore();
    showMinimized();
    // Each attempt to close replaces the subscription of the one before. When the last seat goes,
    // the panel closes only if it is still minimized: whoever has brought it back in the meantime
    // keeps it.
    m_closing = m_studio.seatsChanged.subscribe([this] {
        if (m_studio.seats.isEmpty() && isMinimized()) close();
    });
}

// Once for all that happens in one turn.
void StudioPanel::drawSoon()
{
    // The first call sets the flag and queues one redraw; further calls before it runs find the
    // flag set and return. Being queued, the redraw also doesn't replace a button while its own
    // click is still being handled.
    if (std::exchange(m_drawing, true)) return;
    QMetaObject::invokeMethod(
        this,
        [this] {
            // Cleared before describing, so a change that comes up meanwhile queues another redraw
            // instead of getting lost.
            m_drawing = false;
            set({.parts = {Part(describe(), "panel")}});
        },
        Qt::QueuedConnection);
}

// The redraw after the action is what shows changes to plain values that send no event, such as
// the trust for accessibility or the published page.
Action StudioPanel::act(const QString &title, std::function<void()> run, bool enabled)
{
    return {.title = title,
            .run =
                [this, run = std::move(run)] {
                    run();
                    drawSoon();
                },
            .enabled = enabled};
}

// The switch asks for the opposite of what it was drawn with. It doesn't change itself: the redraw
// makes a new one from the actual state.
Action StudioPanel::toggle(const QString &title, bool on, std::function<void(bool)> set)
{
    Action action = act(title, [set = std::move(set), on] { set(!on); });
    action.look = Action::Switch;
    action.checked = on;
    return action;
}

static Group section(const QString &title, const QList<Part> &parts)
{
    const int margin = 3 * Theme::step;
    return {.parts = QList<Part>{Line{.text = title, .size = Theme::Text::Strong}} + parts,
            .margins = {margin, margin, margin, margin},
            .ground = Group::Panel};
}

// Questions come first, above the fixed sections, so a waiting alert is at the top of the panel.
Group StudioPanel::describe()
{
    return {.parts =
                questions() + QList<Part>{Part(programs(), "programs"),
                                          Part(proTools(), "Pro Tools"), Part(finder(), "Finder"),
                                          Part(thisMac(), "this Mac"), Part(shown(), "shown")},
            .spacing = Theme::gap,
            .margins = {Theme::gap, Theme::gap, Theme::gap, Theme::gap},
            .ground = Group::Window,
            .scrolls = true};
}

// An alert becomes a banner with one button for each answer, and the button's title is itself what
// is passed to answer().
QList<Part> StudioPanel::questions()
{
    QList<Part> asked;
    for (StudioProgram *program :
         std::initializer_list<StudioProgram *>{&m_studio.proTools, &m_studio.euControl}) {
        const auto alert = program->alert();
        if (!alert) continue;
        Notice notice{alert->text, "exclamationmark.triangle", Tone::Attention};
        for (const QString &button : alert->buttons)
            notice.actions << act(button, [program, button] { program->answer(button); });
        asked << Part(banner(notice), alert->text);
    }
    return asked;
}

// As a column of its own, in line with the buttons beside it.
static Group named(const QString &name, Tone tone = Tone::Normal)
{
    Group column = row({Line{.text = name, .tone = tone, .wraps = false}, Space{}}, 0);
    column.width = 78;
    return column;
}

// What comes by itself never moves the buttons that somebody is about to press.
Group StudioPanel::shown()
{
    // An empty text reads "nothing yet". The line doesn't wrap, so a long title or address can't
    // make the row taller.
    const auto line = [](const QString &text) {
        Line line{.text = text.isEmpty() ? "nothing yet" : text, .tone = Tone::Secondary};
        line.wraps = false;
        return line;
    };
    QString note;
    // Stands in, disabled, until there is a notification to click, so the row keeps its shape.
    Action click{.title = "Click", .enabled = false};
    for (StudioSeat *seat : m_studio.seats) {
        const auto &posted = seat->notifications.posted;
        if (posted.isEmpty()) continue;
        note = posted.last().title;
        if (!posted.last().body.isEmpty()) note += " - " + posted.last().body;
        // The position is fixed when drawn, so the click goes to the notification that is shown
        // even if another has been posted since.
        click = act("Click", [this, seat, last = posted.size() - 1] {
            // The seat may have ended since the drawing. Only the pointer is compared here; it is
            // followed once it is known to be in the list.
            if (m_studio.seats.contains(seat)) seat->clickNotification(last);
        });
    }
    const QStringList &urls = m_studio.workspace.openedUrls;
    return section(
        "Shown Last",
        {Part(row({named("Notification"), line(note), Space{}, click}), "note"),
         Part(row({named("Address"), line(urls.isEmpty() ? QString() : urls.last()), Space{}}),
              "address")});
}

static Group programRow(const QString &name, const QString &state, const QList<Action> &actions)
{
    Group line =
        row({named(name), Line{.text = state, .tone = Tone::Secondary, .wraps = false}, Space{}});
    for (Action action : actions) {
        // Several rows have a Start or Quit, so the action also gets the name of the program it
        // belongs to.
        action.name = name;
        line.parts << action;
    }
    return line;
}

Part StudioPanel::program(const QString &name, StudioProgram &program)
{
    static const QMap<State, QString> states{{State::Stopped, "closed"},
                                             {State::Starting, "starting…"},
                                             {State::Running, "open"},
                                             {State::Quitting, "quitting…"}};
    // A closed program offers Start, otherwise the same place holds Quit, which can be pressed
    // only while the program is open. Force Quit also works while it is starting or quitting.
    const State state = program.state();
    const Action main = state == State::Stopped
                            ? act("Start", [&program] { program.start(); })
                            : act(
                                  "Quit", [&program] { program.quit(); }, state == State::Running);
    const Action force = act(
        "Force Quit", [&program] { program.forceQuit(); }, state != State::Stopped);
    return Part(programRow(name, states[state], {force, main}), name);
}

Part StudioPanel::program(StudioSeat &seat)
{
    // The button holds the pid, not the seat, which may be gone by the time of the click;
    // terminate() merely gives false for a pid it doesn't know.
    const qint64 pid = seat.pid();
    QList<Action> actions{act("Quit", [this, pid] { m_studio.workspace.terminate(pid); })};
    if (seat.application.path == kestovan) // the loader opens no files
        actions.prepend(act("Open File…", [this] { openFile(); }));
    return Part(
        programRow(seat.name, seat.application.attention > 0 ? "wants attention" : "open", actions),
        seat.name);
}

// What lies here and doesn't run.
Part StudioPanel::closed(const QString &bundle, const QString &where, QList<Action> actions)
{
    // Start is added after the actions passed in, so it stands at the end of the row, where Quit
    // is while the program runs.
    const QString name = fileTitle(bundle);
    actions << act("Start", [this, bundle] { m_studio.workspace.open(bundle); });
    return Part(programRow(name, where, actions), bundle);
}

QList<Part> StudioPanel::mainApp()
{
    // Without the bundle there is nothing to start, so the row offers only to install it.
    if (!m_studio.files.exists(kestovan))
        return {Part(programRow("Kestovan", "not installed", {act("Install", install)}), kestovan)};
    return {closed(kestovan, "closed",
                   {act("Remove", [this] { m_studio.files.remove(kestovan); }),
                    act("Open File…", [this] { openFile(); })})};
}

// The loaders that people bring along.
QStringList StudioPanel::onDrives() const
{
    const StudioFiles &files = m_studio.files;
    QStringList found;
    for (const QString &volume : m_studio.workspace.volumes()) {
        // The empty entry stands for the drive itself. With a folder Tools on TRAVEL the search
        // covers /Volumes/TRAVEL/Ostrelle.app and /Volumes/TRAVEL/Tools/Ostrelle.app, but nothing
        // deeper.
        QStringList places{""};
        for (const QString &folder : files.list(volume))
            places << '/' + folder;
        for (const QString &place : places)
            if (const QString loader = volume + place + "/Ostrelle.app"; files.exists(loader))
                found << loader;
    }
    return found;
}

// In an order that stays when one starts.
Group StudioPanel::programs()
{
    // The main application comes first, then the loaders found on drives, then whatever runs from
    // elsewhere, such as a loader whose drive has been ejected. The row keeps its place because
    // the order doesn't depend on what is running.
    QStringList bundles = QStringList{kestovan} + onDrives();
    QMap<QString, StudioSeat *> running;
    for (StudioSeat *seat : m_studio.seats) {
        const QString bundle = seat->application.path;
        running.insert(bundle, seat);
        if (!bundles.contains(bundle)) bundles << bundle;
    }
    QList<Part> rows{program("Pro Tools", m_studio.proTools),
                     program("EuControl", m_studio.euControl)};
    // A bundle that runs gets the row of its seat. The others get one to start them, and the main
    // application may have to be installed first. For /Volumes/TRAVEL/Ostrelle.app the third
    // section between the slashes, counted from the empty one at the front, is TRAVEL.
    for (const QString &bundle : bundles)
        if (StudioSeat *seat = running.value(bundle))
            rows << program(*seat);
        else if (bundle == kestovan)
            rows << mainApp();
        else
            rows << closed(bundle, "on “" + bundle.section(u'/', 2, 2) + "”");
    if (bundles.size() == 1) // what lies below stays in its place when a drive goes
        rows << Part(programRow("Ostrelle", "on no drive", {{.title = "Start", .enabled = false}}),
                     "no loader");
    return section("Programs", rows);
}

// The button drops the task it gets back; a QCoro task runs on without it. The try block around
// the whole body catches the cancelling that ends the wait for the sheet. If several files are
// chosen they are opened one after another.
QCoro::Task<> StudioPanel::openFile()
try {
    const QString folder = m_studio.places.documents() + "/Kestovan/Profiles";
    for (const QString &file : co_await m_sheets.open(
             m_scope, {.message = "Open with Kestovan", .prompt = "Open", .folder = folder}))
        m_studio.workspace.open(kestovan, file);
} catch (const Cancelled &) {
    // The panel is going.
}

Part StudioPanel::drive(const QString &name)
{
    // The folder in /Volumes is the state itself: mount() makes it appear and eject() takes it
    // away, so nothing else has to be remembered here.
    return toggle(name, m_studio.files.exists("/Volumes/" + name), [this, name](bool in) {
        in ? m_studio.workspace.mount(name) : m_studio.workspace.eject(name);
    });
}

// In an order that stays when one comes to the front.
List StudioPanel::finderTabs()
{
    // Sorted by the tab's id, which stays the same when the order of the windows changes.
    QMap<int, QString> tabs;
    QStringList front;
    for (const StudioFinder::Window &window : m_studio.finder.windows()) {
        for (const StudioFinder::Tab &tab : window.tabs)
            tabs[tab.id] = tab.name(m_studio.places.startupVolume());
        // Windows come front first, so only the first one passed gives the selection.
        if (front.isEmpty()) front << QString::number(window.tabs[window.shown].id);
    }
    List list{.name = "Finder windows",
              .look = List::Dense,
              .selected = front,
              .framed = true,
              .height = 170,
              .whenEmpty = "No windows",
              .select =
                  [this](const QStringList &ids) {
                      // An empty selection is ignored, as there is no tab to show for it.
                      if (!ids.isEmpty()) m_studio.finder.show(ids[0].toInt());
                  },
              .menu = [this](const QStringList &ids) { return finderMenu(ids[0].toInt()); }};
    // The id serves as the row's name in text form and is turned back into a number when a row is
    // selected or its menu is opened.
    for (const auto &[id, name] : tabs.asKeyValueRange())
        list.rows << Row{QString::number(id), {{.lines = {{name}}}}};
    return list;
}

QList<Action> StudioPanel::finderMenu(int tab)
{
    QList<Action> menu;
    for (const QRectF &screen : m_desk->screens()) {
        // The first screen's submenu finds the menu still empty and is called "Move to"; a later
        // one names the other screen.
        Action move{.title = menu.isEmpty() ? "Move to" : "Move to the Other Screen"};
        for (const auto &place : FinderWindowSpec::places) {
            // A place is given in fractions of the screen. One with x 0.5 and width 0.5, on a
            // screen 2560 wide that starts at 0, begins at 1280 and is 1280 wide. The screens come
            // from the desk because it gives them in the Finder's points, which place() takes.
            const QRectF bounds(screen.x() + place.x * screen.width(),
                                screen.y() + place.y * screen.height(),
                                place.width * screen.width(), place.height * screen.height());
            move.submenu << act(
                place.name, [this, tab, bounds] { m_studio.finder.place(tab, bounds.toRect()); });
        }
        menu << move;
    }
    return menu << act("Close", [this, tab] { m_studio.finder.close(tab); });
}

Group StudioPanel::finder()
{
    m_desk->update(); // a screen may have come or gone
    return section("Finder",
                   {row({m_desk, finderTabs()}),
                    row({act("New Window…", [this] { openFolder(false); }),
                         act("New Tab…", [this] { openFolder(true); }), Space{}, secondScreen()})});
}

// The sheet offers folders only, and each chosen one gets a window or a tab of its own. As in
// openFile(), the body's try block ends it quietly when the wait is cancelled.
QCoro::Task<> StudioPanel::openFolder(bool asTab)
try {
    for (const QString &folder :
         co_await m_sheets.open(m_scope, {.message = "Show a folder in the Finder",
                                         .prompt = "Show",
                                         .folder = m_studio.places.documents(),
                                         .files = false,
                                         .folders = true}))
        asTab ? m_studio.finder.openTab(folder) : m_studio.finder.open(folder);
} catch (const Cancelled &) {
    // The panel is going.
}

Action StudioPanel::newerVersion()
{
    auto &pages = m_studio.web.pages;
    // Whether the page exists is the switch's state. While it doesn't, the studio's web gives no
    // answer at that address.
    Action published =
        toggle("Newer Kestovan Published", pages.contains(UpdateCheck::url), [&pages](bool on) {
            pages.remove(UpdateCheck::url);
            if (on)
                pages[UpdateCheck::url] = {200, R"({"version": "9.0", "build": 900000000,
                                                   "notes": "https://kestovan.invalid/notes"})"};
        });
    published.help = "Kestovan looks for it soon after its start, then once a day";
    return published;
}

// Without it the Finder's windows there come to the first one, as on a Mac.
Action StudioPanel::secondScreen()
{
    // Lies to the right of a first screen 2560 wide. It is found again by its value, so it must be
    // the same here whenever the panel is drawn.
    const Screen second{QRectF(2560, 0, 1920, 1080), QRectF(2560, 0, 1920, 1080)};
    auto &screens = m_studio.screens.screens;
    return toggle("Second Screen", screens.contains(second), [this, &screens, second](bool in) {
        if (in) return screens.append(second);
        screens.removeAll(second);
        // A window belongs to the screen its centre is on. One centred at x 3000 moves left by
        // 2560 to 440, at the same height; one that merely reaches over the edge stays where it
        // is. The first tab's id stands for the whole window.
        const int left = int(second.frame.x());
        for (const StudioFinder::Window &window : m_studio.finder.windows())
            if (window.bounds.center().x() >= left)
                m_studio.finder.place(window.tabs[0].id, window.bounds.translated(-left, 0));
    });
}

Group StudioPanel::thisMac()
{
    StudioDevices &devices = m_studio.devices;
    // Recognised by its value too, so plugging out removes the entry that plugging in has added.
    const HidDevice mouse{1, 2, false, "USB Mouse"};
    // The list of devices may not exist at all, and then no mouse is plugged in.
    const bool hasMouse = devices.hid && devices.hid->contains(mouse);
    // Zero lets scripts through; otherwise it holds the error they are refused with. A reference,
    // so the switch changes the Finder's own value.
    auto &refusal = m_studio.finder.refusesScripts;
    // On unless a seat has been denied: a single denial turns the switch off, and with no seats it
    // stands on.
    bool notes = true;
    for (const StudioSeat *seat : m_studio.seats)
        notes = notes && seat->notifications.granted != Notifications::Permission::Denied;
    return section(
        "This Mac",
        {Part(row({named("Plugged in", Tone::Secondary), drive("TRAVEL"), drive("SESSIONS"),
                   toggle("Mouse", hasMouse,
                          [&devices, mouse](bool in) {
                              // Made here if need be, as both adding and removing go through the
                              // list.
                              if (!devices.hid) devices.hid.emplace();
                              in ? devices.hid->append(mouse) : void(devices.hid->removeAll(mouse));
                          }),
                   Space{}},
                  Theme::step),
              "plugged in"),
         Part(row({named("Allowed", Tone::Secondary),
                   toggle("Accessibility", m_studio.accessibility.trust,
                          [this](bool on) { m_studio.accessibility.trust = on; }),
                   toggle("Automation", refusal == 0,
                          [&refusal](bool on) { refusal = on ? 0 : Scripts::refused; }),
                   toggle("Notifications", notes,
                          [this](bool on) {
                              // Reaches the seats that are there at the moment of the click and
                              // gives them all the same answer.
                              for (StudioSeat *seat : m_studio.seats)
                                  seat->notifications.granted =
                                      on ? Notifications::Permission::Granted
                                         : Notifications::Permission::Denied;
                          }),
                   Space{}},
                  Theme::step),
              "allowed"),
         row({newerVersion(), Space{}, act("Log In Again", [this] { m_studio.login.again(); })})});
}
