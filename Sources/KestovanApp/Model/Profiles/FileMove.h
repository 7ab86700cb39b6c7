#pragma once

#include "Mac/AnyThread.h"

// A file, or a folder with all it holds. Never writes over anything. To another drive, the copy is
// there whole before the original goes. Throws FileError with the file where it was; the copy stays
// if that is out of reach by then.
void moveFile(const AnyThread &mac, const QString &from, const QString &to);

// The end of a move by copying: the original goes if the copy holds all of it. False, or a
// FileError: both are left.
bool removeCopied(const AnyThread &mac, const QString &from, const QString &to);
// Reads all of both.
bool isSameFile(const FileOps &files, const QString &a, const QString &b);
