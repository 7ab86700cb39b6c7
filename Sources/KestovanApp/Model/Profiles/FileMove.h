#pragma once

#include "Mac/FileOps.h"

// A file, or a folder with all it holds. Never writes over anything. To another drive, the copy is
// there whole before the original goes. Throws FileError with the file where it was.
void moveFile(FileOps &files, const QString &from, const QString &to);
