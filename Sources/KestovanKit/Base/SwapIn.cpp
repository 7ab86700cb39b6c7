/*
 * Replaces and removes files by way of a hidden neighbour in the same folder. Both writers go
 * through withBeside, which creates the neighbour, reads it back, lets a callback put it in place
 * and then clears up, whether or not that worked. Removal runs the other way: the file moves
 * aside, is judged there, and is deleted or moved back. The neighbour's name carries a mark and
 * the second of its making, by which clearUp finds what was left behind.
 */
#include "KestovanKit/Base/SwapIn.h"

#include "KestovanKit/Base/TextRules.h"

static const QString mark = QStringLiteral(".kestovan-");

static QString nameBeside(const AnyThread &mac, const QString &path)
{
    const QString ending =
        mark + QString::number(mac.clock.now().toSecsSinceEpoch()) + u'-' + mac.system.uuid();
    // Only the original name is shortened to fit 255 bytes, so that the mark and the time stay
    // readable for clearUp.
    return parentFolder(path) + "/." +
           fittingUtf8(lastComponent(path), longestFileName - 1 - ending.size()) + ending;
}

static void showInTrash(const AnyThread &mac, const QString &hidden)
{
    const QString visible = parentFolder(hidden) + u'/' + lastComponent(hidden).mid(1);
    mac.files.move(hidden, visible);
    mac.files.trash(visible);
}

void clearUp(const AnyThread &mac, const QString &folder, const QDateTime &before)
{
    for (const QString &name : mac.files.list(folder, FileOps::Hidden::Show)) {
        // By its name: what gave way keeps its own, old date. A service that syncs folders has
        // hidden files, too (".Rigs.kestovan-rigs.icloud").
        const qint64 made = name.section(mark, -1).section(u'-', 0, 0).toLongLong();
        // Without the mark, section gives the whole name, and ".123-x" would read as 123. The
        // ".icloud" name above has "rigs.icloud" after its mark, which reads as 0.
        if (!name.startsWith(u'.') || !name.contains(mark) || made == 0 ||
            made >= before.toSecsSinceEpoch())
            continue;
        showInTrash(mac, folder + u'/' + name);
    }
}

static void removeLeftovers(const AnyThread &mac, const QString &own)
{
    for (int tries = 0; tries < 2; ++tries) {
        try {
            // After a successful swap the neighbour may be gone already; after a refused one it
            // still lies there.
            if (mac.files.exists(own)) mac.files.remove(own);
            return clearUp(mac, parentFolder(own), mac.clock.now().addDays(-1));
        } catch (const FileError &) {
            // Once more. What stays then does no harm, and the next write tries again.
        }
    }
}

// What `place` gives, once the new contents surely lie beside the file.
template <class Place>
static auto withBeside(const AnyThread &mac, const QString &path, const QByteArray &bytes,
                       Place place)
{
    const QString beside = nameBeside(mac, path), name = lastComponent(path);
    // Stands before create, so that a neighbour written only in part goes too.
    const Subscription over([&] { removeLeftovers(mac, beside); });
    try {
        mac.files.create(beside, bytes);
        if (!mac.files.holds(beside, bytes))
            throw FileError(FileError::Kind::Damaged,
                            "“" + name + "” did not read back as written.");
        return place(beside);
    } catch (const FileError &error) { // a person knows nothing of the file beside it
        QString reason = error.text();
        throw FileError(error.kind, reason.replace(lastComponent(beside), name));
    }
}

void swapIn(const AnyThread &mac, const QString &path, const QByteArray &bytes)
{
    withBeside(mac, path, bytes,
               [&](const QString &beside) { mac.files.replaceItem(path, beside); });
}

bool swapInFor(const AnyThread &mac, const QString &path, const std::optional<QByteArray> &before,
               const QByteArray &bytes)
{
    return withBeside(mac, path, bytes, [&](const QString &beside) {
        return mac.files.replaceExactly(path, before, beside);
    });
}

bool removeIf(const AnyThread &mac, const QString &path,
              const std::function<bool(const QString &aside)> &mayGo)
{
    const QString aside = nameBeside(mac, path);
    const auto putBack = [&] {
        try {
            mac.files.move(aside, path);
        } catch (const FileError &error) {
            if (error.kind != FileError::Kind::Exists) throw;
            showInTrash(mac, aside); // others have saved a new one in its place
        }
    };
    // Outside the try: if this move fails, there is nothing to put back.
    mac.files.move(path, aside);
    try {
        if (mayGo(aside)) {
            mac.files.remove(aside);
            return true;
        }
    } catch (const FileError &) {
        putBack();
        throw;
    }
    // Also outside it, so that a failure here doesn't put back twice.
    putBack();
    return false;
}
