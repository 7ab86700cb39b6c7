/*
 * Brings older profile files under the current extension and moves .json files from the support
 * folder's Profiles into the rig folder. renameAll() reads a file as a profile before handing it
 * to renamed(), which itself checks only the extension and that the new name is free. A FileError
 * in backing up or moving ends the step for that file alone, so the loops go on with the next.
 */
#include "KestovanApp/Model/Profiles/EarlierProfiles.h"

#include "KestovanApp/Model/Profiles/FileMove.h"
#include "KestovanKit/Base/AppName.h"
#include "KestovanKit/Base/Readable.h"
#include "KestovanKit/Base/TextRules.h"
#include "KestovanKit/Profiles/ProfileFile.h"

static bool isEarlier(const QString &file)
{
    return AppName::previousProfileExtensions.contains(pathExtension(file).toLower());
}

std::optional<QString> EarlierProfiles::renamed(const AnyThread &mac, const SafeWriter &writer,
                                                const QString &file)
{
    const QString extension = u'.' + AppName::profileExtension;
    const QString now = parentFolder(file) + u'/' + fileTitle(file) + extension;
    // A file that already has the new name wins: the earlier one keeps its own and isn't backed up
    // either.
    if (!isEarlier(file) || mac.files.exists(now)) return {};
    try {
        // In the same try as the move and before it: when the backup throws a FileError, the file
        // isn't renamed.
        writer.backup(file, "before renaming to " + extension);
        mac.files.move(file, now);
    } catch (const FileError &) {
        return {};
    }
    [[maybe_unused]] const bool backupsFollow = writer.moved(file, now);
    return now;
}

int EarlierProfiles::renameAll(const AnyThread &mac, const SafeWriter &writer,
                               const QStringList &folders)
{
    int count = 0;
    for (const QString &folder : folders)
        for (const QString &name : Readable::names(mac.files, folder)) {
            const QString file = folder + u'/' + name;
            if (!isEarlier(file)) continue;
            try {
                ProfileFile::read(mac.files, file);
            } catch (const Failure &) {
                continue; // no profile of ours
            }
            // Adds 1 for a rename, 0 where renamed() gave nothing.
            count += renamed(mac, writer, file).has_value();
        }
    return count;
}

void EarlierProfiles::moveOld(const AnyThread &mac, const SafeWriter &writer,
                              const QString &rigFolder)
{
    const QString old = AppName(mac).supportFolder() + "/Profiles";
    for (const QString &name : Readable::names(mac.files, old)) {
        if (!name.endsWith(".json")) continue;
        try {
            // Inside the loop, so the folder is made only when there is a file to put in it.
            mac.files.makePath(rigFolder);
            moveFile(mac, old + u'/' + name, rigFolder + u'/' + name);
            [[maybe_unused]] const bool backupsFollow =
                writer.moved(old + u'/' + name, rigFolder + u'/' + name);
        } catch (const FileError &) {
            // A file of that name is there already, or the folder can't be reached.
        }
    }
}
