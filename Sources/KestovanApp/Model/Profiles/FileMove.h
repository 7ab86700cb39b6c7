#pragma once

#include "Mac/FileOps.h"

// A file, or a folder with all it holds. Never writes over anything. To another drive, the copy is
// there whole before the original goes. Throws FileError with the file where it was.
void moveFile(FileOps &files, const QString &from, const QString &to);

// The end of a move by copying: the original goes once the copy holds all of it. Throws FileError
// with both left.
void removeCopied(FileOps &files, const QString &from, const QString &to);
// Reads all of both.
bool isSameFile(const FileOps &files, const QString &a, const QString &b);
