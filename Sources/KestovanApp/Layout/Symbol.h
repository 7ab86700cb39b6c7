#pragma once

#include <QColor>
#include <QIcon>
#include <QMap>

// The drawing of a symbol that the texts name, tinted: symbol("person.crop.circle", colour).
QIcon symbol(const QString &name, const QColor &tint);
// Every known name, and the drawing that stands for it.
const QMap<QString, QString> &symbolDrawings();
