#include "KestovanKit/Base/Readable.h"

std::optional<QByteArray> Readable::file(const FileOps &files, const QString &path, qint64 limit)
{
    try {
        return files.read(path, limit);
    } catch (const FileError &) {
        return {};
    }
}

QStringList Readable::names(const FileOps &files, const QString &folder, FileOps::Hidden hidden)
{
    try {
        return files.list(folder, hidden);
    } catch (const FileError &) {
        return {};
    }
}
