#include "KestovanKit/Base/SwapIn.h"

#include "KestovanKit/Base/TextRules.h"

static const QString mark = QStringLiteral(".kestovan-");

// What a crash left. Another program may be in the middle of its own save: only old ones go.
static void removeLeftovers(const AnyThread &mac, const QString &folder)
{
    try {
        for (const QString &name : mac.files.list(folder, FileOps::Hidden::Show)) {
            if (!name.startsWith(u'.') || !name.contains(mark)) continue;
            const auto left = mac.files.info(folder + u'/' + name);
            if (left && left->isFile() && left->modified.secsTo(mac.clock.now()) > 24 * 60 * 60)
                mac.files.remove(folder + u'/' + name);
        }
    } catch (const FileError &) {
        // They do no harm, and the next write tries again.
    }
}

void swapIn(const AnyThread &mac, const QString &path, const QByteArray &bytes)
{
    const QString ending = mark + mac.system.uuid();
    const QString name = fittingUtf8(lastComponent(path), longestFileName - 1 - ending.size());
    // What a link points at may lie on another drive.
    const bool isThere = mac.files.exists(path);
    const QString folder = parentFolder(isThere ? mac.files.resolved(path) : path);
    const QString beside = folder + "/." + name + ending;
    try {
        mac.files.create(beside, bytes);
    } catch (const FileError &error) { // a person knows nothing of that file
        QString reason = error.text();
        throw FileError(error.kind, reason.replace(lastComponent(beside), lastComponent(path)));
    }
    try {
        if (isThere)
            mac.files.replaceItem(path, beside);
        else
            mac.files.move(beside, path);
    } catch (...) {
        try {
            mac.files.remove(beside);
        } catch (const FileError &) {
            // A hidden leftover is the lesser evil; the first failure is the one to tell.
        }
        throw;
    }
    removeLeftovers(mac, folder);
}
