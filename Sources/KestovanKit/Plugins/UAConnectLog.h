#pragma once

#include "Mac/FileOps.h"
#include "Mac/Places.h"

#include <QMap>

// What UA Connect's log tells of Universal Audio's native plug-ins on this Mac.
namespace UAConnectLog {

struct Events {
    // By plug-in identifier: the software's name.
    QMap<QString, QString> activated;      // still in force at the end of the log
    QMap<QString, QString> ownedDownloads; // from the user's own plug-ins
    bool logFound = false;                 // without a log a missing licence means little
    bool operator==(const Events &) const = default;
};

inline QString path(const Places &places)
{
    return places.library() + "/Logs/Universal Audio/UA Connect.log";
}
// However long it has grown: read in pieces.
Events read(const FileOps &files, const QString &path);

} // namespace UAConnectLog
