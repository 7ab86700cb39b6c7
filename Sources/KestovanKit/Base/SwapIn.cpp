#include "KestovanKit/Base/SwapIn.h"

#include "KestovanKit/Base/TextRules.h"

void swapIn(const AnyThread &mac, const QString &path, const QByteArray &bytes)
{
    const QString mark = ".kestovan-" + mac.system.uuid();
    const QString name = fittingUtf8(lastComponent(path), longestFileName - 1 - mark.size());
    // What a link points at may lie on another drive.
    const bool isThere = mac.files.exists(path);
    const QString folder = parentFolder(isThere ? mac.files.resolved(path) : path);
    const QString beside = folder + "/." + name + mark;
    mac.files.create(beside, bytes);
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
}
