/*
 * Turns the source of a load into the words that messages use for it, with a fixed text for an
 * undo, which carries no name of its own.
 */
#include "KestovanApp/Model/Base/Questions.h"
#include "KestovanApp/Model/Loading/Loading.h"
#include "KestovanApp/Model/Profiles/BackupLabel.h"

Backup Backup::at(Mac &mac, const QString &file)
{
    return {file, "the backup from " + backupLabel(mac, file)};
}

QString loadLabel(const LoadRequest &load)
{
    if (const auto *profile = std::get_if<ProfileRef>(&load.source))
        return Questions::quoted(profile->name);
    if (const auto *backup = std::get_if<Backup>(&load.source)) return backup->name;
    return "the previous preferences";
}
