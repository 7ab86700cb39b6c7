/*
 * Gathers session files that lie near a given session and puts them behind the ones the caller
 * names as recent. Two walks, from the session's own folder and from the one above it, fill one
 * shared list, which is sorted by date before duplicates and missing files drop out.
 */
#include "KestovanKit/Base/TextRules.h"
#include "KestovanKit/Surfaces/S6Session.h"

#include <QSet>

namespace {

constexpr int deepest = 3; // 1: in the folder itself

struct Found {
    QString path;
    QDateTime modified;
};

bool isSession(const QString &name)
{
    const QString extension = pathExtension(name).toLower();
    return extension == u"ptx" || extension == u"ptxt";
}

// Folders that the Finder shows as one file.
bool isPackage(const QString &name)
{
    static const QSet<QString> extensions{"app",       "bundle", "framework", "plugin", "aaxplugin",
                                          "component", "vst",    "vst3",      "logicx", "band"};
    return extensions.contains(pathExtension(name).toLower());
}

// Depth counts from 1 at the start folder, so files are found up to two folders below it. A folder
// that can't be listed adds nothing, and the walk goes on with its siblings.
void collect(const FileOps &files, const QString &folder, int depth, qsizetype most,
             QList<Found> &found)
{
    QStringList names;
    try {
        names = files.list(folder);
    } catch (const FileError &) {
        return;
    }
    for (const QString &name : names) {
        // The list is shared by both walks: with a limit of 10, most is 20 and everything stops
        // once 21 files are found.
        if (found.size() > most) return;
        const QString path = (folder == u"/" ? folder : folder + u'/') + name;
        const auto info = files.info(path);
        if (!info) continue;
        if (info->isFolder() && depth < deepest && !isPackage(name))
            collect(files, path, depth + 1, most, found);
        else if (info->isFile() && isSession(name))
            found << Found{path, info->modified};
    }
}

} // namespace

QStringList S6Session::repairCandidates(const AnyThread &mac, const QString &session,
                                        const QStringList &recent, int limit)
{
    QStringList paths = recent;
    QList<Found> nearby;
    const QString folder = parentFolder(session);
    for (const QString &start : {folder, parentFolder(folder)})
        collect(mac.files, start, 1, 2 * qsizetype(limit), nearby);
    std::stable_sort(nearby.begin(), nearby.end(),
                     [](const Found &a, const Found &b) { return a.modified > b.modified; });
    for (const Found &file : nearby)
        paths << file.path;

    // Starting with the session itself keeps it out of its own candidates. The second walk covers
    // the first folder again, so repeats are normal here.
    QSet<QString> seen{textKey(standardPath(session))};
    QStringList candidates;
    for (const QString &path : paths) {
        if (candidates.size() >= limit) break;
        const QString key = textKey(standardPath(path));
        if (seen.contains(key) || !mac.files.exists(path)) continue;
        seen.insert(key);
        candidates << path;
    }
    return candidates;
}
