#pragma once

#include "KestovanKit/Base/Record.h"
#include "Mac/FileOps.h"

// For scans, where what can't be read is simply missing.
namespace Readable {

// Nothing for what isn't a regular file, or is larger than `limit`.
std::optional<QByteArray> file(const FileOps &files, const QString &path, qint64 limit);
std::optional<QByteArray> head(const FileOps &files, const QString &path, qint64 length);
QStringList names(const FileOps &files, const QString &folder,
                  FileOps::Hidden hidden = FileOps::Hidden::Skip);

// Only what isn't there has no names: anything else that can't be listed throws FileError.
QStringList namesUnlessMissing(const FileOps &files, const QString &folder,
                               FileOps::Hidden hidden = FileOps::Hidden::Skip);

// Only what isn't there, or is no regular file, has no bytes: anything else throws FileError.
std::optional<QByteArray> fileUnlessMissing(const FileOps &files, const QString &path,
                                            qint64 limit);

// One of the program's own. Only what is missing or damaged is none, and is found out anew: what
// can't be read now throws FileError, and must not be written over.
template <class Record>
std::optional<Record> record(const FileOps &files, const QString &path)
{
    try {
        const auto bytes = fileUnlessMissing(files, path, 16 << 20);
        return bytes ? std::optional(decode<Record>(*bytes)) : std::nullopt;
    } catch (const JsonError &) {
        return {};
    } catch (const FileError &error) {
        if (error.kind != FileError::Kind::TooLarge) throw;
        return {};
    }
}

} // namespace Readable
