#include "KestovanApp/Layout/Symbol.h"

#include <QFile>
#include <QPainter>
#include <QSvgRenderer>

const QMap<QString, QString> &symbolDrawings()
{
    static const QMap<QString, QString> drawings{
        {"arrow.uturn.backward.circle", "arrow-counterclockwise"},
        {"exclamationmark.triangle", "exclamation-triangle"},
        {"folder", "folder"},
        {"info.circle", "info-circle"},
        {"person.crop.circle", "person-circle"},
    };
    return drawings;
}

QIcon symbol(const QString &name, const QColor &tint)
{
    QFile file(":/Symbols/" + symbolDrawings().value(name) + ".svg");
    if (!file.open(QIODevice::ReadOnly)) return {};
    const QByteArray drawing = file.readAll();
    QIcon icon;
    // In a selected row it lies on the accent colour.
    for (const auto &[mode, colour] :
         {std::pair(QIcon::Normal, tint), std::pair(QIcon::Selected, QColor(Qt::white))}) {
        QSvgRenderer renderer(
            QByteArray(drawing).replace("currentColor", colour.name().toLatin1()));
        for (const int size : {16, 20, 32, 40, 64, 96}) {
            QPixmap pixmap(size, size);
            pixmap.fill(Qt::transparent);
            QPainter painter(&pixmap);
            renderer.render(&painter);
            painter.end();
            icon.addPixmap(pixmap, mode);
        }
    }
    return icon;
}
