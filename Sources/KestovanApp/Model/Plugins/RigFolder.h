#pragma once

#include "KestovanKit/Base/SafeWriter.h"

// What goes along when this rig's files get another folder. Away from the main thread: both
// folders may lie on servers.
namespace RigFolder {

struct Contents {
    int profiles = 0;
    bool hasRigs = false;
    bool shared = false; // other rigs keep their plug-in lists there
    bool isEmpty() const { return !profiles && !hasRigs; }
};
// Throws FileError when the folder is there but can't be listed.
Contents contents(const AnyThread &mac, const QString &folder, const QString &thisRig);

// Whether the new folder lies in that which would be moved into it.
bool isInside(const AnyThread &mac, const QString &to, const QString &from);

struct Left {
    QStringList already;                      // names that the new folder has, too
    QStringList failed;                       // "name - reason"
    QList<std::pair<QString, QString>> taken; // profiles: from, to
    bool othersCame = false;                  // what was to be moved was copied, for other rigs
    QString text() const;
};
// Moves this rig's files or, from a folder that others share, copies them, with all that others do
// there meanwhile. Nothing is ever overwritten. Throws FileError, with the old folder as it was,
// when the new one can't be written or its drive goes meanwhile.
enum class Originals { Move, Stay };
Left carryOver(const AnyThread &mac, const SafeWriter &writer, const QString &from,
               const QString &to, const QString &thisRig, Originals originals);

} // namespace RigFolder
