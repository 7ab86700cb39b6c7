/*
 * Runs the loader from a bundle put on the studio Mac, by default on the TRAVEL drive. The drive
 * is mounted before the bundle is copied, and the application's path is set before furnish() runs.
 * A picture run saves the window after 1.5 seconds and ends; otherwise the panel is shown too.
 */
#include "StudioPrograms/Ostrelle.h"
#include "KestovanApp/Layout/Style.h"
#include "OnTheStudio.h"
#include "Studio/FurnishedStudio.h"
#include "Studio/Samples/MainAppSample.h"
#include "StudioPanel/StudioPanel.h"

#include <QApplication>
#include <QCommandLineParser>
#include <QTimer>

using namespace std::chrono_literals;

int main(int argc, char **argv)
{
    QApplication application(argc, argv);
    application.setApplicationName("Ostrelle");
    application.setWindowIcon(QIcon(":/Icons/Ostrelle.svg"));
    QCommandLineParser options;
    options.addHelpOption();
    options.addOptions(
        {{"studio", "The folder of the studio Mac; made when it is new.", "folder", ".studio"},
         {"place", "Where the program lies on that Mac.", "folder", "/Volumes/TRAVEL"},
         {"picture", "Saves a picture of the window and ends.", "file"}});
    options.process(application);
    QCoreApplication::sendPostedEvents(); // some desktop themes set their fonts late
    application.setStyle(new Style);

    Studio studio(options.value("studio"), StudioClock::Time::Real);
    studio.workspace.mount("TRAVEL");
    putBundle(studio, ownBundle(), options.value("place"));
    // putBundle() keeps the name of the real bundle, so the build's own has to be called
    // Ostrelle.app for this path to lead there.
    const QString bundle = options.value("place") + "/Ostrelle.app";
    studio.application.path = bundle; // Kestovan, with the maps, may never have been here
    furnish(studio);
    if (studio.files.exists("/Applications/Kestovan.app")) installMainApp(studio);

    OnScreen place(studio, bundle);
    // When the program on the studio Mac terminates, the event loop of this process ends with it.
    place.application().onTerminate = [] { QCoreApplication::exit(); };
    Ostrelle ostrelle(place);
    if (options.isSet("picture")) {
        QTimer::singleShot(1500ms,
                           [&] { savePicture(ostrelle.window(), options.value("picture")); });
        return application.exec();
    }
    StudioPanel panel(studio);
    panel.setAttribute(Qt::WA_QuitOnClose, false); // the program ends with its own window
    panel.setGeometry(80, 620, 720, 240);
    panel.show();
    ostrelle.window().activateWindow();
    return application.exec();
}
