#include "KestovanApp/App/MenuBar.h"
#include "KestovanApp/App/Windows.h"
#include "KestovanApp/Layout/Sheets.h"
#include "KestovanApp/Layout/Style.h"
#include "KestovanLoader/LoaderModel.h"
#include "KestovanLoader/LoaderView.h"
#include "OnTheStudio.h"
#include "Studio/FurnishedStudio.h"
#include "Studio/StudioUrls.h"
#include "StudioPanel/StudioDrops.h"
#include "StudioPanel/StudioPanel.h"

#include <QApplication>
#include <QClipboard>
#include <QCommandLineParser>
#include <QScreen>
#include <QTimer>

using namespace std::chrono_literals;

namespace {

const QString kestovanId = QStringLiteral("com.kestovan.Kestovan");
const QString ostrelleId = QStringLiteral("com.kestovan.Ostrelle");

// A program's place on the studio Mac and on the real screen.
struct Place {
    Place(Studio &studio, const QString &bundle)
        : sheets(studio.files, studio.places, studio.workspace, studio.background),
          seat(studio, bundle, sheets)
    {
        seat.application.onCopy = [](const QString &text) {
            QGuiApplication::clipboard()->setText(text);
        };
    }
    Sheets sheets;
    StudioSeat seat;
};

// The main application, from its start to its end.
class Kestovan {
public:
    Kestovan(Studio &studio, std::function<void()> ended)
        : m_place(studio, "/Applications/Kestovan.app"),
          m_model(m_place.seat.mac, Maps::bundled(m_place.seat.mac)), m_windows(m_model),
          m_menuBar(m_model)
    {
        m_place.seat.application.onTerminate = std::move(ended);
        m_place.seat.application.onRaise = [this] { raise(); };
        m_model.start();
        m_menuBar.setAttribute(Qt::WA_QuitOnClose, false);
        m_menuBar.setGeometry(0, 0, QGuiApplication::primaryScreen()->availableSize().width(),
                              m_menuBar.sizeHint().height());
        m_menuBar.show();
        m_windows.open(Window::Main);
    }
    QWidget &mainWindow() { return *m_windows.at(Window::Main); }

private:
    void raise()
    {
        if (QApplication::activeModalWidget()) return;
        if (QWidget *front = QApplication::activeWindow()) front->raise();
    }

    Place m_place;
    AppModel m_model;
    Windows m_windows;
    MenuBar m_menuBar;
};

// The portable loader, started from the drive that it lies on.
class Ostrelle {
public:
    Ostrelle(Studio &studio, const QString &bundle, std::function<void()> ended)
        : m_place(studio, bundle), m_model(m_place.seat.mac),
          m_window(m_model.screen(), [this](const QString &path) { m_model.select(path); })
    {
        m_place.seat.application.onTerminate = std::move(ended);
        m_window.resize(720, 500);
        m_window.show();
    }

private:
    Place m_place;
    LoaderModel m_model;
    LoaderView m_window;
};

// Programs start and end as people, URLs and other programs ask for it.
template <class Program>
class Running {
public:
    template <class... Args>
    void start(Args &&...args)
    {
        if (m_program) return;
        m_program = std::make_unique<Program>(std::forward<Args>(args)..., [this] {
            QTimer::singleShot(0, qApp, [this] { m_program.reset(); });
        });
    }
    Program *operator->() const { return m_program.get(); }

private:
    std::unique_ptr<Program> m_program;
};

// A Mac that can't read the program's own files must not be changed by it.
int stopForDamagedInstall(const QString &why)
{
    SheetView alert(nullptr);
    const auto quit = [] { QCoreApplication::exit(1); };
    alert.set(Sheet{.title = "Kestovan is damaged and can't start",
                    .text = why,
                    .buttons = {{.title = "Quit", .run = quit, .isDefault = true}},
                    .cancel = quit});
    return QApplication::exec();
}

std::optional<QString> damage(Mac &mac)
{
    for (const auto &[file, read] :
         std::initializer_list<std::pair<const char *, std::function<void()>>>{
             {"settings-map.json", [&] { SettingsMap::bundled(mac); }},
             {"live-map.json", [&] { LiveMap::bundled(mac); }},
             {"block-schema.json", [&] { BlockSchema::bundled(mac); }}}) {
        try {
            read();
        } catch (const Failure &failure) {
            return QString(file) +
                   " inside the app couldn't be read. Install Kestovan again from " +
                   "its disk image.\n\n" + failure.text();
        }
    }
    return {};
}

} // namespace

int main(int argc, char **argv)
{
    QApplication application(argc, argv);
    application.setApplicationName("Kestovan");
    application.setWindowIcon(QIcon(":/Icons/Ostrelle.svg"));
    QCommandLineParser options;
    options.addHelpOption();
    options.addOptions(
        {{"studio", "The folder of the studio Mac; made when it is new.", "folder", ".studio"},
         {"picture", "Saves a picture of the main window and ends.", "file"}});
    options.process(application);
    application.setStyle(new Style);

    Studio studio(options.value("studio"), StudioClock::Time::Real);
    studio.workspace.mount("TRAVEL");
    putBundle(studio, ownBundle(), "/Applications");
    furnish(studio);
    StudioDrops drops(studio);
    application.installEventFilter(&drops);
    if (const auto why = damage(studio.mac)) return stopForDamagedInstall(*why);

    Running<Kestovan> kestovan;
    Running<Ostrelle> ostrelle;
    StudioSeat::install(studio, kestovanId, [&] { kestovan.start(studio); });
    StudioSeat::install(studio, ostrelleId,
                        [&] { ostrelle.start(studio, "/Volumes/TRAVEL/Ostrelle.app"); });
    kestovan.start(studio);
    const StudioUrls urls(studio.files, studio.workspace);
    if (options.isSet("picture")) {
        QTimer::singleShot(4s,
                           [&] { savePicture(kestovan->mainWindow(), options.value("picture")); });
        return application.exec();
    }
    StudioPanel panel(studio);
    panel.setGeometry(1220, 60, 520, 760);
    panel.show();
    kestovan->mainWindow().activateWindow();
    return application.exec();
}
