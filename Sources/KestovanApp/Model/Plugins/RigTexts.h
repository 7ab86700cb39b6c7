#pragma once

#include "KestovanApp/Model/Plugins/RigTable.h"
#include "KestovanKit/Plugins/PluginMover.h"
#include "Mac/Dialogs.h"

// What is said and asked about rigs and their plug-ins.
namespace RigTexts {

// "• a", a line each; beyond `most`, how many more there are.
QString bulletList(const QStringList &items, int most);
// The names of the plug-ins' files; the file itself for one that the rig doesn't list.
QStringList names(const QList<PluginMover::Move> &moves, const RigInventory *rig);

Question askMove(const QList<PluginMover::Move> &moves, const RigInventory *rig);
Question askRemove(const QString &rig, const QString &program);

struct FolderChange {
    QString from, to; // as texts name them
    int profiles = 0;
    bool shared = false; // other rigs use the old folder: everything there stays
};
Question askFolderChange(const FolderChange &change, const QString &program);

} // namespace RigTexts
