#pragma once

#include "Mac/Mac.h"

// The atomic step of every save: the new contents are written beside the file, then take its
// place. Throws FileError with the file as it was.
void swapIn(const AnyThread &mac, const QString &path, const QByteArray &bytes);
