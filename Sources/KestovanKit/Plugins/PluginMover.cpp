/*
 * Moves bundles between the active and the unused folder and keeps a log, one JSON line a move,
 * from which the last batch can be undone. `move` treats each bundle on its own: `refusal` checks
 * first, `failure` then does the work. It doesn't write the log; that is left to `batch` and
 * `note`. `lastBatch` reads the log, compares it with the disk, and `undoMoves` turns the moves
 * round.
 */
#include "KestovanKit/Plugins/PluginMover.h"

#include "KestovanKit/Base/Readable.h"
#include "KestovanKit/Base/TextRules.h"
#include "KestovanKit/Preferences/ProTools.h"

static constexpr qint64 largestLog = 64 << 20;

namespace {

struct LogLine {
    QString batch;
    QString file;
    bool toUnused = false;

    // That move couldn't be made.
    bool takesBack(const LogLine &other) const
    {
        // The batch must be the same: a later batch that moves the bundle back is a move of its
        // own and cancels nothing.
        return batch == other.batch && file == other.file && toUnused != other.toUnused;
    }

    template <class Members>
    static void members(Members &m)
    {
        m("batch", &LogLine::batch);
        m("file", &LogLine::file);
        m("toUnused", &LogLine::toUnused);
    }
};

// The log is shared and can be edited: its paths must not lead out of the two folders.
bool isBundlePath(const QString &file)
{
    // A slash at the beginning or two in a row leave an empty part, so "/Comp.aaxplugin" is
    // refused just as "../Comp.aaxplugin" is.
    const QStringList parts = file.split(u'/');
    return file.endsWith(u".aaxplugin") && !file.contains(QChar(0)) &&
           std::none_of(parts.begin(), parts.end(), [](const QString &part) {
               return part.isEmpty() || part == u"." || part == u"..";
           });
}

bool passesLink(const FileOps &files, const QString &folder, const QString &file)
{
    // Looks at the folders above the bundle, not at the bundle itself: for "A/B/Comp.aaxplugin"
    // these are "A" and "A/B". A part that doesn't exist is no link, so a subfolder still to be
    // made passes.
    for (qsizetype slash = file.indexOf(u'/'); slash >= 0; slash = file.indexOf(u'/', slash + 1)) {
        const auto part = files.info(folder + u'/' + file.left(slash));
        if (part && part->type == FileInfo::Type::Link) return true;
    }
    return false;
}

} // namespace

std::optional<QString> PluginMover::refusal(const Move &move, const Ends &ends) const
{
    const FileOps &files = m_mac.files;
    // The path is checked before anything else because the later checks build on it. Both ends are
    // searched for links, since a link on either side could lead the move elsewhere.
    if (!isBundlePath(move.file) || passesLink(files, ends.from, move.file) ||
        passesLink(files, ends.to, move.file))
        return "not a plug-in bundle";
    if (!files.exists(ends.from + u'/' + move.file)) return "not in " + lastComponent(ends.from);
    if (files.exists(ends.to + u'/' + move.file))
        return lastComponent(ends.to) + " already has a copy - check both folders in Finder";
    return {};
}

// Does the move itself and returns nothing on success. Call it only after `refusal` has found no
// objection.
std::optional<QString> PluginMover::failure(const Move &move, const Ends &ends)
{
    const QString target = ends.to + u'/' + move.file;
    try {
        // The bundle's subfolder may not exist on the other side yet, and the move needs it.
        m_mac.files.makePath(parentFolder(target));
        m_mac.files.move(ends.from + u'/' + move.file, target);
    } catch (const FileError &error) {
        if (error.kind != FileError::Kind::NoPermission) return error.text();
        return "no permission to change " + lastComponent(ends.from) +
               " (an administrator account is needed)";
    }
    return {};
}

PluginMover::Batch PluginMover::batch(const QList<Move> &moves) const
{
    // The piece of the identifier keeps batches apart that begin at the same time.
    return {jsonDate(m_mac.clock.now()) + ' ' + m_mac.system.uuid().left(8), moves};
}

PluginMover::Result PluginMover::move(const QList<Move> &moves, const PluginInventory::Paths &paths)
{
    Result result;
    for (const Move &move : moves) {
        const Ends ends =
            move.toUnused ? Ends{paths.plugIns, paths.unused} : Ends{paths.unused, paths.plugIns};
        // Asked again for each bundle, as Pro Tools may be opened while a long batch runs. A
        // failed move doesn't stop those after it.
        auto reason = ProTools::isRunning(m_mac.workspace)
                          ? std::optional<QString>("Pro Tools is open")
                          : refusal(move, ends);
        if (!reason) reason = failure(move, ends);
        if (reason) {
            result.failed << Failed{move.file, *reason};
            // The reverse of a failed move. Noted under the same batch, it makes `lastBatch` drop
            // the line of the move that didn't happen.
            result.takenBack << move.back();
        } else {
            result.moved << move;
        }
    }
    return result;
}

void PluginMover::note(const Batch &batch, const QString &log)
{
    QByteArray lines;
    // Every line carries the batch's label, which is how `lastBatch` finds the moves that belong
    // together.
    for (const Move &move : batch.moves)
        lines += encode(LogLine{batch.date, move.file, move.toUnused}, JsonStyle::Compact) + '\n';
    m_mac.files.makePath(parentFolder(log));
    // A last line that was cut short must not swallow these.
    const auto info = m_mac.files.target(log);
    // Reads just the last byte of the log. An empty or missing log needs no newline in front.
    if (info && info->size > 0 && m_mac.files.readPart(log, info->size - 1, 1) != "\n")
        lines.prepend('\n');
    m_mac.files.append(log, lines);
}

std::optional<PluginMover::Batch> PluginMover::lastBatch(const QString &log,
                                                         const PluginInventory::Paths &paths) const
{
    QList<LogLine> lines;
    const auto bytes = Readable::file(m_mac.files, log, largestLog);
    for (const QByteArray &line : bytes.value_or(QByteArray()).split('\n')) {
        try {
            const auto next = decode<LogLine>(line);
            // `removeIf` returns how many lines it removed. If the new line cancels an earlier
            // one, neither is kept: "to unused" followed by "back" in one batch leaves nothing.
            if (!lines.removeIf([&](const LogLine &other) { return next.takesBack(other); }))
                lines << next;
        } catch (const JsonError &) {
            // Cut short or edited by hand: the others still count.
        }
    }
    // A move counts only while its bundle is still where the move put it. This drops moves that
    // were undone or changed by hand since.
    lines.removeIf([&](const LogLine &line) {
        const QString &folder = line.toUnused ? paths.unused : paths.plugIns;
        return !isBundlePath(line.file) || !m_mac.files.exists(folder + u'/' + line.file);
    });
    if (lines.isEmpty()) return {};
    // The last line left decides the batch, so when all moves of the newest batch have dropped
    // out, an earlier one takes its place.
    Batch last{lines.last().batch, {}};
    for (const LogLine &line : lines)
        if (line.batch == last.date) last.moves << Move{line.file, line.toUnused};
    return last;
}

std::optional<QList<PluginMover::Move>>
PluginMover::undoMoves(const QString &log, const PluginInventory::Paths &paths) const
{
    auto last = lastBatch(log, paths);
    if (!last) return {};
    // Each move is turned round, ready to be given to `move`. When no batch is left the result is
    // nothing rather than an empty list.
    for (Move &move : last->moves)
        move = move.back();
    return last->moves;
}
