#include "KestovanApp/Model/Profiles/FileMove.h"

#include "KestovanKit/Base/TextRules.h"

bool isSameFile(const FileOps &files, const QString &a, const QString &b)
{
    const auto info = files.info(a);
    if (!info || !info->isFolder()) return files.holds(b, files.read(a));
    const QStringList names = files.list(a, FileOps::Hidden::Show);
    return names == files.list(b, FileOps::Hidden::Show) &&
           std::ranges::all_of(names, [&](const QString &name) {
               return isSameFile(files, a + u'/' + name, b + u'/' + name);
           });
}

void removeCopied(FileOps &files, const QString &from, const QString &to)
{
    if (!isSameFile(files, from, to))
        throw FileError(FileError::Kind::Other,
                        "“" + lastComponent(to) + "” did not read back as written.");
    files.remove(from);
}

static void moveToOtherDrive(FileOps &files, const QString &from, const QString &to)
{
    files.copy(from, to);
    try {
        removeCopied(files, from, to);
    } catch (const FileError &) {
        try {
            files.remove(to);
        } catch (const FileError &) {
            // One copy too many does no harm; the first failure is the one to tell.
        }
        throw;
    }
}

void moveFile(FileOps &files, const QString &from, const QString &to)
{
    try {
        files.move(from, to);
    } catch (const FileError &error) {
        if (error.kind != FileError::Kind::OtherVolume) throw;
        moveToOtherDrive(files, from, to);
    }
}
