/*
 * Moves a file or folder by a plain move where that works, else by copying, comparing and only
 * then removing the original. moveFile() turns to copying only on an OtherVolume error;
 * moveToOtherDrive() then leaves it to removeCopied(), and so to isSameFile(), whether the
 * original may go.
 */
#include "KestovanApp/Model/Profiles/FileMove.h"

#include "KestovanKit/Base/SwapIn.h"
#include "KestovanKit/Base/TextRules.h"

bool isSameFile(const FileOps &files, const QString &a, const QString &b)
{
    const auto info = files.info(a);
    if (!info || !info->isFolder()) return files.holds(b, files.read(a));
    const QStringList names = files.list(a, FileOps::Hidden::Show);
    // Names first, hidden ones included: a missing or extra entry ends it before any contents at
    // this level are read.
    return names == files.list(b, FileOps::Hidden::Show) &&
           std::ranges::all_of(names, [&](const QString &name) {
               return isSameFile(files, a + u'/' + name, b + u'/' + name);
           });
}

bool removeCopied(const AnyThread &mac, const QString &from, const QString &to)
{
    return removeIf(mac, from,
                    [&](const QString &aside) { return isSameFile(mac.files, aside, to); });
}

static void moveToOtherDrive(const AnyThread &mac, const QString &from, const QString &to)
{
    // Outside the try: if the copying itself throws, nothing at `to` is removed here.
    mac.files.copy(from, to);
    try {
        // A false becomes an error here, so that the handler below clears up after it as well.
        if (!removeCopied(mac, from, to))
            throw FileError(FileError::Kind::Other,
                            "“" + lastComponent(to) + "” did not read back as written.");
    } catch (const FileError &error) {
        // A drive that was pulled may hold it under a hidden name only.
        if (!mac.files.exists(from))
            throw FileError(error.kind, "“" + lastComponent(to) +
                                            "” was copied, but the original can't be reached.");
        try {
            mac.files.remove(to);
        } catch (const FileError &) {
            // One copy too many does no harm; the first failure is the one to tell.
        }
        // Rethrows the first error, not one from remove(), whose handler has ended by now.
        throw;
    }
}

void moveFile(const AnyThread &mac, const QString &from, const QString &to)
{
    try {
        mac.files.move(from, to);
    } catch (const FileError &error) {
        if (error.kind != FileError::Kind::OtherVolume) throw;
        moveToOtherDrive(mac, from, to);
    }
}
