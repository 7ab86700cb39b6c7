#pragma once

#include "KestovanApp/Layout/Records.h"

#include <QWidget>

// What a screen reader calls a widget, and whether it says that by itself, wherever the keyboard
// is.
void tellName(QWidget *widget, const QString &name, Aloud aloud = Aloud::Never);
