#include "KestovanApp/Features/Main/MainWindow.h"

#include "KestovanApp/Features/Main/Banners.h"
#include "KestovanApp/Features/Main/EmptyStates.h"
#include "KestovanApp/Features/Main/NewProfileSheet.h"
#include "KestovanApp/Features/Main/Sidebar.h"
#include "KestovanApp/Features/Main/StatusBar.h"
#include "KestovanApp/Features/Main/Toolbar.h"
#include "KestovanApp/Features/Profile/ProfileInfo.h"
#include "KestovanApp/Features/Profile/ProfilePage.h"
#include "KestovanApp/Features/Profile/ProfileSheets.h"
#include "KestovanApp/Layout/Follow.h"
#include "KestovanApp/Layout/SheetView.h"
#include "KestovanKit/Base/AppName.h"

namespace {

// Each follows what it shows: a change of one leaves the others alone.
template <class Describe>
Pane *pane(Describe describe)
{
    auto *pane = new Pane;
    followAll(pane, std::move(describe), [pane](const Group &group) { pane->set(group); });
    return pane;
}

Group detail(AppModel &model)
{
    if (const auto empty = emptyState(model)) return emptyPage(*empty);
    return profilePage(model);
}

} // namespace

MainWindow::MainWindow(AppModel &model) : m_model(model), m_sheet(new SheetView(this))
{
    resize(1160, 760);
    const auto sidebarButton = [this] {
        const bool shows = m_showsSidebar;
        return Action{.title = shows ? "Hide Sidebar" : "Show Sidebar",
                      .run = [this, shows] { m_showsSidebar = !shows; },
                      .symbol = "sidebar.left",
                      .look = Action::Symbol};
    };
    Pane *const side = new Pane;
    follow(
        side, [&model] { return sidebarState(model); },
        [side, &model](const SidebarState &now) { side->set(sidebar(model, now)); });
    Pane *const toolbar =
        pane([&model, sidebarButton] { return mainToolbar(model, sidebarButton()); });
    Pane *const banners = pane([&model] { return column(mainBanners(model)); });
    Pane *const page = pane([&model] { return detail(model); });
    page->setSizePolicy(QSizePolicy::Expanding, QSizePolicy::Expanding);
    Pane *const info = pane([&model] {
        Group beside = row({Rule{}, profileInfo(model)}, 0);
        beside.width = 261;
        return beside;
    });
    follow(
        this, [&model] { return model.settings.showsProfileInfo.value() && !emptyState(model); },
        [info](bool shows) { info->setVisible(shows); });
    Pane *const status = pane([&model] { return statusBar(model); });

    Group right = column({toolbar, Rule{}, banners, row({page, info}, 0), Rule{}, status});
    right.ground = Group::Page;
    follow(
        this, [this] { return m_showsSidebar.value(); },
        [this, side, right](bool shows) {
            side->setVisible(shows);
            set(row({side, Rule{}, Part(right, "detail")}, 0));
        });
    follow(
        this,
        [&model] {
            const auto selected = model.library.selectedProfile();
            return selected ? selected->profile.name : AppName(model.mac).display();
        },
        [this](const QString &title) { setWindowTitle(title); });
    followAll(
        this, [this] { return sheet(); },
        [this](const std::optional<Sheet> &sheet) { m_sheet->set(sheet); });
}

MainWindow::~MainWindow() = default;

std::optional<Sheet> MainWindow::alert()
{
    const auto alert = m_model.messages.alert();
    if (!alert) return {};
    const auto close = [this] { m_model.messages.dismissAlert(); };
    Sheet sheet{.title = alert->title, .text = alert->message, .cancel = close};
    if (alert->undo)
        sheet.buttons << Action{.title = "Undo", .run = [this, close] {
                                    close();
                                    m_model.undo();
                                }};
    sheet.buttons << Action{.title = "OK", .run = close, .isDefault = true};
    return sheet;
}

std::optional<Sheet> MainWindow::sheet()
{
    if (const auto told = alert()) return told;
    const auto wanted = m_model.showing.sheet();
    if (!wanted || !std::holds_alternative<NewProfileSheet>(*wanted)) m_newProfile.reset();
    if (!wanted) return {};
    if (std::holds_alternative<NewProfileSheet>(*wanted)) {
        if (!m_newProfile) m_newProfile = std::make_unique<NewProfileForm>(m_model);
        return newProfileSheet(*m_newProfile, m_newProfile->state());
    }
    return profileSheet(m_model, *wanted);
}
