/*
 * Turns FileError into an empty result in two strengths. The plain functions swallow each kind of
 * FileError, while the two UnlessMissing functions swallow only the kinds that mean nothing is
 * there to read and let the rest reach the caller.
 */
#include "KestovanKit/Base/Readable.h"

// What `read` gives, or nothing when it fails.
template <class Read>
static auto unlessItFails(Read read) -> std::optional<decltype(read())>
{
    try {
        // Only FileError is caught, so a failure of another type still reaches the caller.
        return read();
    } catch (const FileError &) {
        return {};
    }
}

std::optional<QByteArray> Readable::file(const FileOps &files, const QString &path, qint64 limit)
{
    return unlessItFails([&] { return files.read(path, limit); });
}

std::optional<QByteArray> Readable::head(const FileOps &files, const QString &path, qint64 length)
{
    return unlessItFails([&] { return files.readHead(path, length); });
}

QStringList Readable::names(const FileOps &files, const QString &folder, FileOps::Hidden hidden)
{
    // An empty list can mean an empty folder as well as one that couldn't be listed.
    return unlessItFails([&] { return files.list(folder, hidden); }).value_or(QStringList());
}

QStringList Readable::namesUnlessMissing(const FileOps &files, const QString &folder,
                                         FileOps::Hidden hidden)
{
    try {
        return files.list(folder, hidden);
    } catch (const FileError &error) {
        if (error.kind != FileError::Kind::NotFound) throw;
        return {};
    }
}

std::optional<QByteArray> Readable::fileUnlessMissing(const FileOps &files, const QString &path,
                                                      qint64 limit)
{
    try {
        return files.read(path, limit);
    } catch (const FileError &error) {
        // A folder at this path counts as missing too. TooLarge passes through, and `record`
        // handles it.
        if (error.kind != FileError::Kind::NotFound && error.kind != FileError::Kind::NotRegular)
            throw;
        return {};
    }
}
