/*
 * Moves a file, and where the target is on another volume copies it, compares the two and then
 * removes the original.
 */
#include "KestovanApp/Services/FileMove.h"

#include "KestovanKit/Base/TextRules.h"

static void moveToOtherDrive(FileOps &files, const QString &from, const QString &to)
{
    // Stays outside the try: if copying fails, the cleanup below must not remove a file that was
    // at `to` before.
    files.copy(from, to);
    try {
        if (!files.holds(to, files.read(from)))
            throw FileError(FileError::Kind::Other,
                            "“" + lastComponent(to) + "” did not read back as written.");
        files.remove(from);
    } catch (const FileError &) {
        // Also runs when only removing the original failed.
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
