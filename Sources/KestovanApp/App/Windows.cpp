/*
 * Makes the program's windows on demand and brings them to the front. Requests arrive through two
 * subscriptions on the model and end in open(), which gets the widget from at(); at() builds it
 * through make() the first time and keeps it in m_windows. Later requests reuse that widget, so a
 * window that was closed comes back as the same object.
 */
#include "KestovanApp/App/Windows.h"

#include "KestovanApp/Features/Console/ConsoleWindow.h"
#include "KestovanApp/Features/Help/HelpWindow.h"
#include "KestovanApp/Features/Help/ScriptsWindow.h"
#include "KestovanApp/Features/Main/MainWindow.h"
#include "KestovanApp/Features/Plugins/PluginsWindow.h"
#include "KestovanApp/Features/TemplateHelper/TemplateHelperWindow.h"
#include "KestovanApp/Settings/SettingsWindow.h"

#include <QScreen>
#include <QShortcut>

Windows::Windows(AppModel &model) : m_model(model)
{
    m_opened = model.showing.opened.subscribe(
        [this](Window window, const QString &tab) { open(window, tab); });
    m_needed = model.messages.needsMainWindow.subscribe([this] { open(Window::Main); });
}

Windows::~Windows() = default;

std::unique_ptr<QWidget> Windows::make(Window window)
{
    // at() uses the result unchecked, so a new Window value needs its case here.
    switch (window) {
    case Window::Main:
        return std::make_unique<MainWindow>(m_model);
    case Window::TemplateHelper:
        return std::make_unique<TemplateHelperWindow>(m_model.templateHelper);
    case Window::Console:
        return std::make_unique<ConsoleWindow>(m_model.console);
    case Window::Help:
        return std::make_unique<HelpWindow>(m_model);
    case Window::Scripts:
        return std::make_unique<ScriptsWindow>(m_model);
    case Window::Settings:
        return std::make_unique<SettingsWindow>(m_model);
    case Window::Plugins:
        return std::make_unique<PluginsWindow>(m_model, m_model.rigs);
    }
    return {};
}

// Those of the menu bar work in every window of the program.
void Windows::addShortcuts(QWidget *window)
{
    // The window is parent and context of each shortcut, so both the shortcut and its connection
    // go when the window does.
    const auto on = [window](QKeySequence keys, std::function<void()> run) {
        QObject::connect(new QShortcut(keys, window), &QShortcut::activated, window, run);
    };
    on(Qt::CTRL | Qt::Key_W, [window] { window->close(); });
    on(Qt::CTRL | Qt::Key_Comma, [this] { open(Window::Settings); });
    on(Qt::CTRL | Qt::Key_Q, [this] { m_model.run(m_model.quit(), "Couldn't quit"); });
}

QWidget *Windows::at(Window window)
{
    // A reference into a std::map stays valid even if make() leads to another window being added.
    std::unique_ptr<QWidget> &made = m_windows[window];
    if (!made) {
        made = make(window);
        const QSize title(0, 40);
        // Leaves 40 pixels for the title bar, which size() doesn't count: 1200 × 900 on an
        // available 1440 × 875 becomes 1200 × 835.
        made->resize(made->size().boundedTo(made->screen()->availableSize() - title));
        addShortcuts(made.get());
    }
    return made.get();
}

QWidgetList Windows::all() const
{
    QWidgetList all;
    for (const auto &[window, made] : m_windows)
        all << made.get();
    return all;
}

void Windows::open(Window window, const QString &tab)
{
    QWidget *view = at(window);
    if (auto *help = dynamic_cast<HelpWindow *>(view)) help->showPage(tab);
    if (auto *settings = dynamic_cast<SettingsWindow *>(view)) settings->showTab(tab);
    // Clears the minimized bit alone, so that a maximized window stays maximized.
    view->setWindowState(view->windowState() & ~Qt::WindowMinimized);
    view->show();
    view->raise();
    view->activateWindow();
}
