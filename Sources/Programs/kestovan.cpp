/*
 * Starts the main program on a studio Mac kept in a folder, with the studio's panel beside it. The
 * bundles are put in place, the Mac is furnished and the handler for a failed start is subscribed
 * before the workspace opens the program. With the picture option the event loop runs until the
 * picture is saved; otherwise it ends once no seat is left and the panel is closed.
 */
#include "KestovanApp/Layout/Style.h"
#include "OnTheStudio.h"
#include "Studio/FurnishedStudio.h"
#include "Studio/StudioUrls.h"
#include "StudioPanel/StudioDrops.h"
#include "StudioPanel/StudioPanel.h"
#include "StudioPrograms/StudioPrograms.h"

#include <QApplication>
#include <QCommandLineParser>
#include <QFileInfo>
#include <QScreen>
#include <QTimer>

using namespace std::chrono_literals;

static const QString kestovan = QStringLiteral("/Applications/Kestovan.app");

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
    options.addPositionalArgument("files", "Profiles to open.", "[files…]");
    options.process(application);
    QCoreApplication::sendPostedEvents(); // some desktop themes set their fonts late
    application.setStyle(new Style);

    Studio studio(options.value("studio"), StudioClock::Time::Real);
    studio.workspace.mount("TRAVEL");
    putBundle(studio, ownBundle(), "/Applications");
    const QString loader = "/Volumes/TRAVEL/Ostrelle.app";
    // The main bundle is replaced at each start, while this one stays once it is there.
    if (!studio.files.exists(loader))
        putBundle(studio, ownBundle() + "/Contents/Resources/Ostrelle.app", "/Volumes/TRAVEL");
    furnish(studio);
    StudioDrops drops(studio);
    application.installEventFilter(&drops);

    StudioPrograms programs(studio);
    SheetView damaged(nullptr);
    const auto stopping = programs.kestovan.failed.subscribe([&](const QString &why) {
        // A Mac that can't read the program's own files must not be changed by it.
        const auto quit = [] { QCoreApplication::exit(1); };
        // Nobody is there to press Quit while a picture is made, so the process ends at once with
        // the reason.
        if (options.isSet("picture")) qFatal("%s", qPrintable(why));
        damaged.set(Sheet{.title = "Kestovan is damaged and can't start",
                          .text = why,
                          .buttons = {{.title = "Quit", .run = quit, .isDefault = true}},
                          .cancel = quit});
    });
    for (const QString &file : options.positionalArguments())
        if (const auto path = studio.files.receive(QFileInfo(file).absoluteFilePath()))
            studio.workspace.keepFiles("com.kestovan.Kestovan", {*path});
    studio.workspace.open(kestovan);
    // Without a running program there are no windows to place. The event loop still runs so that
    // the sheet can be read, and Quit ends it with 1.
    if (!programs.kestovan) return application.exec();

    QWidget &window = *programs.kestovan->windows().at(Window::Main);
    const StudioUrls urls(studio.files, studio.workspace);
    if (options.isSet("picture")) {
        QTimer::singleShot(4s, [&] { savePicture(window, options.value("picture")); });
        return application.exec();
    }
    StudioPanel panel(studio);
    panel.install = [&] { putBundle(studio, ownBundle(), "/Applications"); };
    // Side by side, as far as the screen allows, after each start.
    const auto place = [&] {
        // The window is looked up again, since after another start the one found earlier may be
        // gone.
        QWidget &window = *programs.kestovan->windows().at(Window::Main);
        const QRect screen = window.screen()->availableGeometry();
        const int bar = programs.kestovan->menuBar().geometry().bottom();
        const int top = std::max(screen.top(), bar) + 40; // the screen may begin lower
        // The panel's least width and a gap of 10 are kept free. On a screen 1440 wide with a
        // panel of at least 400, a window of 1200 shrinks to 1030 and one of 900 stays.
        const QSize room(screen.width() - panel.minimumWidth() - 10, screen.bottom() - top - 30);
        window.setGeometry({{screen.left(), top}, window.size().boundedTo(room)});
    };
    place();
    const auto placing = programs.kestovan.started.subscribe(place);
    const QRect screen = window.screen()->availableGeometry(), taken = window.geometry();
    // right() is the last pixel inside, so 9 more leaves a gap of 8. If the window takes too much
    // room, the panel overlaps it rather than leaving the screen.
    const int left = std::min(taken.right() + 9, screen.right() - panel.minimumWidth());
    panel.setGeometry(left, taken.top(), std::min(screen.right() - left, 620),
                      std::min(930, screen.bottom() - taken.top() - 30));
    panel.show();
    window.activateWindow();

    // The menu bar stays while the program runs, whatever windows are open.
    application.setQuitOnLastWindowClosed(false);
    // Either a seat or the panel can be the last to go, so both events ask.
    const auto endOnceAlone = [&] {
        if (studio.seats.isEmpty() && !panel.isVisible()) QCoreApplication::exit();
    };
    const auto leaving = studio.seatsChanged.subscribe(endOnceAlone);
    QObject::connect(&application, &QGuiApplication::lastWindowClosed, &panel, endOnceAlone);
    return application.exec();
}
