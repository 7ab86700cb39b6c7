/*
 * Draws the program's menu bar as a window of its own, with the program's menus on the left and
 * the status item on the right. The constructor lays out the two widgets and ties each to the
 * model with followAll, whose first function builds actions from the model and whose second puts
 * them into the widget. The actions hold the model by reference, so it must outlive the bar.
 */
#include "KestovanApp/App/MenuBar.h"

#include "KestovanApp/App/StatusMenu.h"
#include "KestovanApp/Layout/Menus.h"
#include "KestovanApp/Layout/Pieces.h"
#include "KestovanKit/Base/AppName.h"
#include "KestovanKit/Base/Follow.h"

#include <QCloseEvent>
#include <QHBoxLayout>
#include <QMenuBar>
#include <QPainter>

QList<Action> programMenus(AppModel &model)
{
    const QString display = AppName(model.mac).display();
    const Action import{.title = "Import Profile…",
                        .run = [&model] { model.run(model.drives.importProfiles(), "Import"); }};
    const Action settings{.title = "Settings…",
                          .run = [&model] { model.showing.open(Window::Settings); },
                          .shortcut = QKeySequence(Qt::CTRL | Qt::Key_Comma)};
    const Action quit{.title = "Quit " + display,
                      .run = [&model] { model.run(model.quit(), "Couldn't quit"); },
                      .shortcut = QKeySequence(Qt::CTRL | Qt::Key_Q)};
    const auto window = [&model](const QString &title, Window window) {
        return Action{.title = title, .run = [&model, window] { model.showing.open(window); }};
    };
    // An empty Action between two others stands for a divider.
    return {{.title = display, .submenu = {settings, {}, quit}},
            {.title = "File",
             .submenu = {{.title = "New Profile from Pro Tools…",
                          .run =
                              [&model] {
                                  model.showing.open(Window::Main);
                                  model.showing.setSheet(NewProfileSheet{});
                              },
                          .enabled = bool(model.prefs.now()->file)},
                         import}},
            {.title = "Window",
             .submenu = {window(display, Window::Main), window("Plug-ins & Rigs", Window::Plugins),
                         window("S4/S6 Layouts & Locked Faders", Window::Console),
                         window("Template Helper", Window::TemplateHelper)}},
            {.title = "Help", .submenu = helpMenu(model)}};
}

// A single part whose texts, symbol, tint and submenu are all worked out from the model here, so a
// change of state gives a whole new Group rather than an edit of the old one.
static Group statusItem(AppModel &model)
{
    const MenuBarState state = menuBarState(model);
    return row({Part(Action{.title = menuBarTitle(model),
                            .run = [&model] { model.refreshFromDisk(); },
                            .help = statusLine(model),
                            .symbol = menuBarSymbol(state),
                            .tint = menuBarTone(state),
                            .look = Action::Bare,
                            .submenu = statusMenu(model)},
                     "status")});
}

MenuBar::MenuBar(AppModel &model) : m_model(model)
{
    setWindowTitle("Menu Bar");
    setWindowFlags(Qt::Window | Qt::FramelessWindowHint);
    auto *menus = new QMenuBar;
    // On macOS a native menu bar would leave this window and go to the top of the screen.
    menus->setNativeMenuBar(false);
    auto *status = new Pane;
    auto *layout = new QHBoxLayout(this);
    layout->setContentsMargins(2 * Theme::step, 0, 2 * Theme::step, 1); // above the line
    layout->addWidget(menus, 1, Qt::AlignVCenter);
    layout->addWidget(status, 0, Qt::AlignBottom);
    followAll(
        menus, [&model] { return programMenus(model); },
        [menus](const QList<Action> &actions) { setMenu(menus, actions); });
    followAll(
        status, [&model] { return statusItem(model); },
        [status](const Group &group) { status->set(group); });
}

// Without it the program would be out of reach.
void MenuBar::closeEvent(QCloseEvent *event)
{
    // Closing asks the model to quit instead; the window stays, so it is still there if quitting
    // fails.
    event->ignore();
    m_model.run(m_model.quit(), "Couldn't quit");
}

void MenuBar::paintEvent(QPaintEvent *)
{
    QPainter painter(this);
    painter.fillRect(rect(), Theme::of().window);
    // The lowest row of pixels, which the bottom margin of 1 keeps free of widgets: y is 29 at a
    // height of 30.
    painter.fillRect(0, height() - 1, width(), 1, Theme::of().line);
}
