#pragma once

#include "Mac/FileOps.h"

// Never writes over anything. To another drive, the copy is there whole before the original goes.
// Throws FileError with the file where it was.
void moveFile(FileOps &files, const QString &from, const QString &to);
