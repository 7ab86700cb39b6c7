#include "KestovanApp/Layout/Style.h"
#include "KestovanKit/Preferences/SettingsMap.h"
#include "KestovanLoader/LoaderModel.h"
#include "KestovanLoader/LoaderView.h"
#include "Studio/FurnishedStudio.h"
#include "Studio/Samples/MainAppSample.h"
#include "StudioPanel/StudioPanel.h"

#include <QApplication>
#include <QCommandLineParser>
#include <QFileInfo>
#include <QTimer>
#include <filesystem>

namespace {

// Puts this program's bundle where it is to lie on the studio Mac, as a person copies it there.
void place(Studio &studio, const QString &folder)
{
    const QString bundle = folder + "/Ostrelle.app";
    if (studio.files.exists(bundle)) studio.files.remove(bundle);
    studio.files.makePath(folder);
    std::filesystem::copy(QFileInfo(QCoreApplication::applicationDirPath() + "/../..")
                              .canonicalFilePath()
                              .toStdString(),
                          studio.files.real(bundle).toStdString(),
                          std::filesystem::copy_options::recursive);
    studio.application.path = bundle;
}

void savePicture(QWidget &window, const QString &file)
{
    if (!window.grab().save(file)) qFatal("can't write %s", qPrintable(file));
    qInfo("The window is in %s", qPrintable(file));
    QCoreApplication::quit();
}

} // namespace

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
    application.setStyle(new Style);

    Studio studio(options.value("studio"), StudioClock::Time::Real);
    studio.workspace.mount("TRAVEL");
    place(studio, options.value("place"));
    furnish(studio);
    if (studio.files.exists("/Applications/Kestovan.app")) installMainApp(studio);
    studio.application.onTerminate = [] { QCoreApplication::quit(); };
    QObject::connect(&application, &QGuiApplication::applicationStateChanged, &application,
                     [&studio](Qt::ApplicationState state) {
                         if (state == Qt::ApplicationActive)
                             studio.application.becameActive.notify();
                     });

    LoaderModel model(studio.mac);
    LoaderView window(model.screen(), [&model](const QString &path) { model.select(path); });
    window.setGeometry(80, 60, 720, 500);
    window.show();
    if (options.isSet("picture")) {
        QTimer::singleShot(1500, &window, [&] { savePicture(window, options.value("picture")); });
        return application.exec();
    }
    StudioPanel panel(studio);
    panel.setAttribute(Qt::WA_QuitOnClose, false); // the program ends with its own window
    panel.setGeometry(80, 620, 720, 240);
    panel.show();
    window.activateWindow();
    return application.exec();
}
