/*
 * Puts the main window together from panes that each follow their own part of the model, so a
 * change redraws only the panes that read it. The panes are made once, hidden, and placed by a
 * separate follower that runs when the sidebar or the info column comes or goes. Sheets are
 * followed in the same way: sheet() works out from the model which one belongs on screen, and an
 * alert goes before the others.
 */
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
#include "KestovanApp/Layout/SheetView.h"
#include "KestovanKit/Base/AppName.h"
#include "KestovanKit/Base/Follow.h"

#include <QKeyEvent>
#include <QShortcut>

namespace {

// Until it has a place.
Pane *hidden(QWidget *window)
{
    // Being a child of the window, the pane would appear together with it, outside any
    // arrangement. Hiding it explicitly keeps it away until it is placed.
    auto *pane = new Pane(window);
    pane->hide();
    return pane;
}

// Each follows what it shows: a change of one leaves the others alone.
template <class Describe>
Pane *pane(QWidget *window, Describe describe)
{
    Pane *pane = hidden(window);
    followAll(pane, std::move(describe), [pane](const Group &group) { pane->set(group); });
    return pane;
}

// Reads the empty state first, so the same pane changes between the empty page and the profile's
// page as the model changes.
Group detail(AppModel &model)
{
    if (const auto empty = emptyState(model)) return emptyPage(*empty);
    return profilePage(model);
}

} // namespace

MainWindow::MainWindow(AppModel &model) : m_model(model), m_sheet(new SheetView(this))
{
    setMinimumSize(1080, 560);
    resize(1200, 760);
    // Called inside the toolbar's description, which makes the toolbar follow m_showsSidebar. The
    // button keeps the value it was drawn with, so a press gives the opposite of what its title
    // was based on.
    const auto sidebarButton = [this] {
        const bool shows = m_showsSidebar;
        return Action{.title = shows ? "Hide Sidebar" : "Show Sidebar",
                      .run = [this, shows] { m_showsSidebar = !shows; },
                      .symbol = "sidebar.left",
                      .look = Action::Symbol};
    };
    // Not made with pane(), because the sidebar is followed by its state: the first function only
    // reads, and the second builds the list from the result.
    Pane *const side = hidden(this);
    follow(
        side, [&model] { return sidebarState(model); },
        [side, &model](const SidebarState &now) { side->set(sidebar(model, now)); });
    Pane *const toolbar =
        pane(this, [&model, sidebarButton] { return mainToolbar(model, sidebarButton()); });
    Pane *const banners = pane(this, [&model] { return column(mainBanners(model)); });
    Pane *const page = pane(this, [&model] { return detail(model); });
    page->setSizePolicy(QSizePolicy::Expanding, QSizePolicy::Expanding);
    Pane *const info = pane(this, [&model] { return column({profileInfo(model)}); });
    Pane *const status = pane(this, [&model] { return statusBar(model); });
    // Widths are followed apart from the arrangement, so dragging an edge sets a pane's width
    // without composing the whole row again.
    follow(
        this, [this] { return m_sidebarWidth.value(); },
        [side](int width) { side->setFixedWidth(width); });
    follow(
        this, [this] { return m_infoWidth.value(); },
        [info](int width) { info->setFixedWidth(width); });

    const Rule sidebarEdge{210, 400, [this](int width) { m_sidebarWidth = width; }};
    // The edge reports a width for the page on its left, but the info column's width is what is
    // stored. Their sum stays the same: with 700 and 260, dragging the page to 720 leaves 240,
    // while dragging it to 500 would leave 460 and is held at 360. The limits apply to that
    // result, hence the open range of the rule itself.
    const Rule infoEdge{0, QWIDGETSIZE_MAX, [this, page, info](int width) {
                            m_infoWidth =
                                std::clamp(page->width() + info->width() - width, 220, 360);
                        }};
    struct Shown {
        bool sidebar, info;
        bool operator==(const Shown &) const = default;
    };
    const auto shown = [this, &model] {
        return Shown{m_showsSidebar, model.settings.showsProfileInfo.value() && !emptyState(model)};
    };
    // The pane pointers are locals of the constructor, so they are captured by value. Info goes
    // after the page and the sidebar before everything else, each together with the edge that
    // resizes it.
    follow(this, shown, [=, this](const Shown &now) {
        QList<Part> middle{page};
        if (now.info) middle << Part(infoEdge, "edge") << info;
        Group right =
            column({toolbar, Rule{}, banners, Part(row(middle, 0), "middle"), Rule{}, status});
        right.ground = Group::Page;
        QList<Part> parts{Part(right, "detail")};
        if (now.sidebar) parts = QList<Part>{side, Part(sidebarEdge, "edge")} + parts;
        set(row(parts, 0));
    });
    const auto *infoKeys = new QShortcut(Qt::CTRL | Qt::ALT | Qt::Key_I, this);
    connect(infoKeys, &QShortcut::activated, this, [&model] {
        auto &shows = model.settings.showsProfileInfo;
        // With an empty state the info column is hidden whatever the setting says, so the keys do
        // nothing then instead of changing the setting unseen.
        if (!emptyState(model)) shows.set(!shows.value());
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

// Defined here, where NewProfileForm is a complete type; the header only declares it, and the
// unique_ptr needs the full type to delete it.
MainWindow::~MainWindow() = default;

void MainWindow::keyPressEvent(QKeyEvent *event)
{
    if (event->key() != Qt::Key_Escape) return Pane::keyPressEvent(event);
    m_model.showing.change([](Page &page) { page.search.clear(); });
}

void MainWindow::showEvent(QShowEvent *event)
{
    Pane::showEvent(event);
    // Spontaneous show events come from the window system, for example when the window is restored
    // from the Dock. Live settings are read again only when the program itself shows the window,
    // and only if the page shows them.
    if (!event->spontaneous() && m_model.showing.page().showsLive())
        m_model.run(m_model.live.refreshLive(), "Couldn't read live settings");
}

std::optional<Sheet> MainWindow::alert()
{
    const auto alert = m_model.messages.alert();
    if (!alert) return {};
    const auto close = [this] { m_model.messages.dismissAlert(); };
    Sheet sheet{.title = alert->title, .text = alert->message, .cancel = close};
    // The alert is dismissed before the undo starts; in the other order, close would also dismiss
    // an alert raised by the undo.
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
    // Returns before the form is looked at, so an alert that covers the new profile sheet doesn't
    // discard the name typed so far.
    if (const auto told = alert()) return told;
    const auto wanted = m_model.showing.sheet();
    if (!wanted || !std::holds_alternative<NewProfileSheet>(*wanted)) m_newProfile.reset();
    if (!wanted) return {};
    if (std::holds_alternative<NewProfileSheet>(*wanted)) {
        // This function runs again whenever something it has read changes, including the form's
        // own state. The form is therefore made once and kept until another sheet, or none, is
        // wanted.
        if (!m_newProfile) m_newProfile = std::make_unique<NewProfileForm>(m_model);
        return newProfileSheet(*m_newProfile, m_newProfile->state());
    }
    return profileSheet(m_model, *wanted);
}
