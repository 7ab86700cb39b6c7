/*
 * Saves the gallery's windows as PNG files, once in light and once in dark colours. main() sets
 * the palette before each round, and take() shows a window, grabs it and writes it.
 */
#include "Programs/Gallery/Gallery.h"
#include "KestovanApp/Layout/Style.h"
#include "KestovanApp/Layout/Theme.h"

#include <QApplication>
#include <QDialog>
#include <QDir>
#include <QPainter>

// Saves them as pictures.
class Pictures : public Gallery {
public:
    Pictures(QDir folder, QString suffix) : m_folder(std::move(folder)), m_suffix(std::move(suffix))
    {
    }
    void take(const QString &name, QWidget &window) override
    {
        window.show();
        // One turn may queue further events, such as layout requests, so several are run before
        // the grab.
        for (int turn = 0; turn < 5; ++turn)
            QCoreApplication::processEvents();
        QPixmap picture = window.grab();
        for (auto *sheet : window.findChildren<QDialog *>()) {
            if (!sheet->isVisible()) continue; // answered
            // A dialog is a window of its own and isn't in the grab. It is drawn over the darkened
            // picture, centred: in a width of 1000, a sheet of 400 starts at 300.
            QPainter painter(&picture);
            painter.fillRect(picture.rect(), QColor(0, 0, 0, 90));
            const QPixmap above = sheet->grab();
            painter.drawPixmap((picture.width() - above.width()) / 2, 90, above);
        }
        const QString path = m_folder.filePath(name + m_suffix);
        if (!picture.save(path)) qFatal("%s can't be written", qPrintable(path));
        qInfo("%s", qPrintable(path));
    }

private:
    const QDir m_folder;
    const QString m_suffix;
};

int main(int argc, char **argv)
{
    // QApplication picks its platform when it is made, so this must come before it. A value from
    // outside is kept.
    if (!qEnvironmentVariableIsSet("QT_QPA_PLATFORM")) qputenv("QT_QPA_PLATFORM", "offscreen");
    QApplication application(argc, argv);
    application.setWindowIcon(QIcon(":/Icons/Ostrelle.svg"));
    application.setStyle(new Style);
    const QDir folder(argc > 1 ? argv[1] : "gallery");
    folder.mkpath(".");
    for (const bool dark : {false, true}) {
        application.setPalette((dark ? Theme::dark() : Theme::light()).palette());
        Pictures(folder, dark ? "-dark.png" : "-light.png").visit();
    }
}
