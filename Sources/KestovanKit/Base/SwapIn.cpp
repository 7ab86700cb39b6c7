#include "KestovanKit/Base/SwapIn.h"

#include "KestovanKit/Base/TextRules.h"

static const QString mark = QStringLiteral(".kestovan-");

static QString nameBeside(const AnyThread &mac, const QString &path)
{
    const QString ending =
        mark + QString::number(mac.clock.now().toSecsSinceEpoch()) + u'-' + mac.system.uuid();
    return parentFolder(path) + "/." +
           fittingUtf8(lastComponent(path), longestFileName - 1 - ending.size()) + ending;
}

// Its own, and what a crash left. Others may be in the middle of a save: only old ones go.
static void removeLeftovers(const AnyThread &mac, const QString &own)
{
    try {
        if (mac.files.exists(own)) mac.files.remove(own);
    } catch (const FileError &) {
        // Once more below.
    }
    try {
        const QString folder = parentFolder(own);
        for (const QString &name : mac.files.list(folder, FileOps::Hidden::Show)) {
            if (!name.startsWith(u'.') || !name.contains(mark)) continue;
            const QString path = folder + u'/' + name;
            // By its name: what gave way keeps its own, old date.
            const qint64 made = name.section(mark, -1).section(u'-', 0, 0).toLongLong();
            if (path == own)
                mac.files.remove(path);
            else if (made < mac.clock.now().toSecsSinceEpoch() - 24 * 60 * 60)
                mac.files.trash(path); // it may be somebody's work
        }
    } catch (const FileError &) {
        // They do no harm, and the next write tries again.
    }
}

// What `place` gives, once the new contents surely lie beside the file.
template <class Place>
static auto withBeside(const AnyThread &mac, const QString &path, const QByteArray &bytes,
                       Place place)
{
    const QString beside = nameBeside(mac, path), name = lastComponent(path);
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
