#pragma once

#include "Mac/Mac.h"

// The atomic step of every save: the new contents lie beside the file and are read back before they
// take its place. Both throw FileError, with the file as it was.

// In the place of whatever is there.
void swapIn(const AnyThread &mac, const QString &path, const QByteArray &bytes);
// In the place of these; nothing: only where there is no file. False: others had saved, and theirs
// stays.
bool swapInFor(const AnyThread &mac, const QString &path, const std::optional<QByteArray> &before,
               const QByteArray &bytes);

// Removes a file, or a folder with all it holds, for good: if `mayGo` says so of it once nobody can
// save into it any more. False: it stays. Throws FileError, with it where it was.
bool removeIf(const AnyThread &mac, const QString &path,
              const std::function<bool(const QString &aside)> &mayGo);

// What programs that ended in the middle of it left in the folder before that time may be
// somebody's work: it goes to the Trash, where it can be seen.
void clearUp(const AnyThread &mac, const QString &folder, const QDateTime &before);
