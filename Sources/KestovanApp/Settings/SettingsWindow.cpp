/*
 * Shows the settings as one window whose page, sheet and height follow m_state and the model. Two
 * followers set up in the constructor describe the page and pick the sheet again after a property
 * they read has changed, so the other methods change m_state and leave the drawing to them. Each
 * new page is followed by fitPage, which measures what was just set. Showing the window or
 * choosing the first tab starts lookAtPermissions, which puts the system's answers into the same
 * state.
 */
#include "KestovanApp/Settings/SettingsWindow.h"

#include "KestovanApp/Layout/Pieces.h"
#include "KestovanKit/Base/AppName.h"
#include "KestovanKit/Base/Follow.h"

#include <QApplication>
#include <QLayout>
#include <QScreen>
#include <QScrollArea>
#include <QScrollBar>
#include <QShowEvent>

SettingsWindow::SettingsWindow(AppModel &model) : m_model(model), m_sheet(new SheetView(this))
{
    setWindowTitle(AppName(model.mac).display() + " Settings");
    setFixedWidth(580);
    const QWidget *front = QApplication::activeWindow();
    const QRect free = (front ? front : this)->screen()->availableGeometry();
    setGeometry(free.center().x() - width() / 2, free.top() + 70, width(), 0); // it grows downwards
    followAll(
        this, [this] { return describe(); },
        [this](const Group &group) {
            set(group);
            fitPage();
        });
    followAll(
        this,
        [this]() -> std::optional<Sheet> {
            const SettingsView now = m_state;
            // Tested first, so this sheet wins when both are set; trashSheet takes the request out
            // of the optional and needs it there.
            if (now.trash) return trashSheet(m_model, m_state);
            if (now.showsSessionStored) return sessionStoredSheet(m_model, m_state);
            return {};
        },
        [this](const std::optional<Sheet> &sheet) { m_sheet->set(sheet); });
}

Group SettingsWindow::describe()
{
    const int tab = m_state.value().tab;
    const auto choose = [this](int chosen) {
        change(m_state, [chosen](SettingsView &now) { now.tab = chosen; });
        if (chosen == 0) m_model.messages.start(m_scope, lookAtPermissions(), "Settings");
    };
    Group page = [&] {
        switch (tab) {
        case 1:
            return profileSettings(m_model);
        case 2:
            return roomSettings(m_model);
        case 3:
            return pluginSettings(m_model, m_state);
        case 4:
            return advancedSettings(m_model, m_state);
        default:
            return generalSettings(m_model, m_state);
        }
    }();
    page.spacing = 18;
    page.margins = {20, 16, 20, 20};
    page.scrolls = true;
    Group window =
        column({bar({Space{},
                     Segments{{"General", "Profiles", "Room Settings", "Plug-ins", "Advanced"},
                              tab,
                              choose,
                              "Settings"},
                     Space{}}),
                Rule{}, Part(page, settingsTabs[tab])});
    window.ground = Group::Window;
    return window;
}

// As high as its page, as far as the screen reaches: the window's top stays where it is.
void SettingsWindow::fitPage()
{
    constexpr int longList = 520;
    // Item 2 is the page as long as describe puts it third in the column, after the bar and the
    // rule.
    const auto *page = static_cast<QScrollArea *>(layout()->itemAt(2)->widget());
    // As beside a scroll bar: one that shows for a moment would stay where texts then wrap more.
    const int across = width() - page->verticalScrollBar()->sizeHint().width();
    int needs = static_cast<Pane *>(page->widget())->fitting(across).height();
    if (settingsTabs[m_state.value().tab] == "room") needs = std::min(needs, longList);
    // The window's height with the page's own share exchanged for what its content needs: 500 with
    // a page hint of 400 and needs of 600 gives 700.
    const int wanted = fitting(width()).height() - page->sizeHint().height() + needs;
    const int room = screen()->availableGeometry().bottom() + 1 - geometry().top();
    // A window dragged low may have less room below its top than it is high; the larger of both
    // keeps the screen's edge from squeezing it, while a shorter page still can.
    setFixedHeight(std::min(wanted, std::max(room, height())));
}

void SettingsWindow::showTab(const QString &tab)
{
    // An empty or unknown name gives -1 and leaves the open tab.
    const qsizetype chosen = settingsTabs.indexOf(tab);
    if (chosen >= 0) change(m_state, [&](SettingsView &now) { now.tab = int(chosen); });
}

void SettingsWindow::showEvent(QShowEvent *event)
{
    Pane::showEvent(event);
    if (event->spontaneous()) return; // back from the Dock, with all that was open
    m_model.messages.start(m_scope, lookAtPermissions(), "Settings");
}

QCoro::Task<> SettingsWindow::lookAtPermissions()
{
    // Starts the state afresh but for the tab, so an open sheet closes; the last answer on
    // notifications stands until the new one arrives.
    change(m_state, [this](SettingsView &now) {
        now = {.tab = now.tab,
               .loginOn = m_model.mac.loginItem.enabled(),
               .notificationsAllowed = now.notificationsAllowed};
    });
    const auto permission = co_await m_model.mac.notifications.permission();
    // Changes just this field, as the state may have moved on while the answer was awaited.
    change(m_state, [&](SettingsView &now) {
        now.notificationsAllowed = permission == Notifications::Permission::Granted ||
                                   permission == Notifications::Permission::Provisional;
    });
}
