#pragma once

#include "KestovanKit/Base/SafeWriter.h"
#include "Mac/Mac.h"

// Pro Tools' preferences, backed up and moved to the Trash.
namespace TrashService {

// Paths of what the folder holds, "Pro Tools Prefs" first. Never throws.
QStringList candidates(const FileOps &files, const QString &folder);

struct Result {
    QStringList trashed; // names
    QStringList failed;  // a line each: the name and why; these stay where they were
};
Result trash(Mac &mac, SafeWriter &writer, const QStringList &items, const QString &backupLabel);

} // namespace TrashService
