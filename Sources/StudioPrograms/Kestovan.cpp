/*
 * Brings up the main application on its place: the model starts, the menu bar becomes a panel, and
 * the main window opens. The place asks for the windows through a callback into this object, set
 * at the start and replaced at the end, so the place has to outlive it. A separate check reads the
 * bundled maps one by one to explain why a start failed.
 */
#include "StudioPrograms/Kestovan.h"

#include "KestovanKit/Base/AppName.h"
#include "StudioPrograms/DesktopPanel.h"

#include <QMenuBar>
#include <QPushButton>
#include <QScreen>
#include <QShortcut>

Kestovan::Kestovan(OnScreen &place)
    : m_place(place), m_model(place.mac(), Maps::bundled(place.mac())), m_windows(m_model),
      m_menuBar(m_model)
{
    place.windows = [this] { return m_windows.all(); };
    m_model.start();
    m_menuBar.setAttribute(Qt::WA_QuitOnClose, false);
    // The size has to be set before makePanel, which works out the reserved strip from it.
    m_menuBar.setGeometry(0, 0, QGuiApplication::primaryScreen()->availableSize().width(),
                          m_menuBar.sizeHint().height());
    makePanel(m_menuBar);
    m_menuBar.show();
    // No Alt+Tab leads to a panel.
    const auto opens = [this](const QKeySequence &keys, const std::function<void()> &open) {
        auto *shortcut = new QShortcut(keys, &m_menuBar);
        // The bar takes no focus, so the keys have to work from whichever window of the
        // application has it.
        shortcut->setContext(Qt::ApplicationShortcut);
        QObject::connect(shortcut, &QShortcut::activated, &m_menuBar, open);
    };
    opens(Qt::Key_F10, [menus = m_menuBar.findChild<QMenuBar *>()] {
        menus->setActiveAction(menus->actions().value(0));
    });
    opens(Qt::CTRL | Qt::Key_F8, [this] { m_menuBar.findChild<QPushButton *>()->click(); });
    m_windows.open(Window::Main);
}

Kestovan::~Kestovan()
{
    m_place.windows = [] { return QWidgetList(); };
}

std::optional<QString> damagedInstall(Mac &mac)
{
    // The first file that throws Failure is the one named; those after it aren't read.
    for (const auto &[file, read] :
         std::initializer_list<std::pair<const char *, std::function<void()>>>{
             {"settings-map.json", [&] { SettingsMap::bundled(mac); }},
             {"live-map.json", [&] { LiveMap::bundled(mac); }},
             {"block-schema.json", [&] { BlockSchema::bundled(mac); }}}) {
        try {
            read();
        } catch (const Failure &failure) {
            return QString(file) + " inside the app couldn't be read. Install " +
                   AppName(mac).display() + " again from its disk image.\n\n" + failure.text();
        }
    }
    return {};
}
