/*
 * Follows the chain of blocks through the bytes and notes where signature, first block, chain end,
 * index and pointer disagree. check() goes on after a problem as long as there is something left
 * to compare, so one damaged file can yield several entries. summary() shortens that list for a
 * message, and an empty list means a healthy file.
 */
#include "KestovanKit/Preferences/PrefsHealth.h"

#include "KestovanKit/Base/Bytes.h"
#include "KestovanKit/Preferences/PrefsFile.h"

QList<PrefsHealth::Problem> PrefsHealth::check(const QByteArray &bytes, qint64 blocksStart)
{
    QList<Problem> problems;
    if (!bytes.startsWith(signature))
        problems.append(Problem{"header", "the file doesn't begin as Pro Tools' files do"});

    const QList<PrefsBlock> blocks = PrefsFile::chain(bytes, blocksStart);
    if (blocks.isEmpty() || !blocks.first().isPointer) {
        problems.append(
            Problem{"start", QStringLiteral("no first block at byte %1").arg(blocksStart)});
        // Without blocks there is no first or last one to look at. A first block of the wrong kind
        // still lets the chain and index be checked.
        if (blocks.isEmpty()) return problems;
    }
    const PrefsBlock &last = blocks.last();
    if (last.end() != bytes.size())
        problems.append(
            {"chain",
             QStringLiteral("the blocks end at byte %1 of %2").arg(last.end()).arg(bytes.size())});

    const auto isIndex = [](const PrefsBlock &block) {
        return block.contentId == 2 && !block.isPointer;
    };
    if (!isIndex(last)) problems.append(Problem{"last block", "it isn't the index"});
    const auto indexes = std::count_if(blocks.begin(), blocks.end(), isIndex);
    if (indexes != 1)
        problems.append(Problem{"index", QStringLiteral("there are %1 of them").arg(indexes)});

    const auto index = std::find_if(blocks.begin(), blocks.end(), isIndex);
    if (!blocks.first().isPointer || index == blocks.end()) return problems;
    // For a first block at byte 19, the pointer is the little-endian number in bytes 26 to 29.
    const qint64 pointer = *Bytes(bytes).u32le(blocks.first().position + 7);
    if (pointer != index->position)
        problems.append(
            {"pointer",
             QStringLiteral("it says %1, the index is at %2").arg(pointer).arg(index->position)});
    return problems;
}

QString PrefsHealth::summary(const QList<Problem> &problems)
{
    if (problems.isEmpty()) return QStringLiteral("no problems");
    const QString first = problems.first().description();
    return problems.size() == 1
               ? first
               : QStringLiteral("%1, and %2 more").arg(first).arg(problems.size() - 1);
}
