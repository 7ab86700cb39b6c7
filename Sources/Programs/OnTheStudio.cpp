/*
 * Puts real bundles into the studio's folder and saves a window's picture.
 */
#include "OnTheStudio.h"

#include <QCoreApplication>
#include <QFileInfo>
#include <filesystem>

void putBundle(Studio &studio, const QString &real, const QString &folder)
{
    const QString bundle = folder + u'/' + QFileInfo(real).fileName();
    // The copy fails on files that exist already, so an earlier bundle goes first, with whatever
    // the new one no longer has.
    if (studio.files.exists(bundle)) studio.files.remove(bundle);
    studio.files.makePath(folder);
    std::filesystem::copy(real.toStdString(), studio.files.real(bundle).toStdString(),
                          std::filesystem::copy_options::recursive);
}

QString ownBundle()
{
    // The executable lies in Contents/MacOS, two folders below the bundle.
    return QFileInfo(QCoreApplication::applicationDirPath() + "/../..").canonicalFilePath();
}

void savePicture(QWidget &window, const QString &file)
{
    if (!window.grab().save(file)) qFatal("can't write %s", qPrintable(file));
    qInfo("The window is in %s", qPrintable(file));
    QCoreApplication::exit();
}
