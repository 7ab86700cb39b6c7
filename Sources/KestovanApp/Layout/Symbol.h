#pragma once

#include "KestovanApp/Layout/Theme.h"

#include <QIcon>
#include <QMap>

class QPainter;

// The drawing of a symbol that the texts name, sharp at every size. It takes its colour when it is
// drawn, so it is right in light and dark. Empty when there is none.
QIcon symbol(const QString &name, Tone tone = Tone::Normal);
void drawSymbol(QPainter *painter, const QString &name, const QRectF &where, const QColor &tint);
// Every known name, and the drawing that stands for it.
const QMap<QString, QString> &symbolDrawings();
