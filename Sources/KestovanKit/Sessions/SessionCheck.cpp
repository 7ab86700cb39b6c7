/*
 * Compares a session's descrambled bytes before and after a change and throws unless the change
 * stayed where it belongs. It asks first whether the file has become less healthy, then whether
 * the block index still matches, and last whether the contents of the other blocks are the same.
 * The last step pairs blocks by number, so it relies on the second having found the same keys in
 * the same order.
 */
#include "KestovanKit/Sessions/SessionCheck.h"

#include "KestovanKit/Base/Bytes.h"
#include "KestovanKit/Preferences/PrefsHealth.h"

namespace {

QStringList keysAfterFirst(const PrefsFile &file)
{
    QStringList keys;
    for (const PrefsBlock &block : file.blocks().sliced(1))
        keys << block.key();
    return keys;
}

QByteArrayView contentsOf(const PrefsFile &file, const PrefsBlock &block)
{
    return Bytes(file.bytes())
        .slice(block.position, block.end() - block.position)
        .value_or(QByteArrayView());
}

// Empty when all points where it did.
QString indexProblem(const PrefsFile &before, const PrefsFile &after)
{
    // Equal lists also mean equally many blocks, so a block's number in one file is good for the
    // other.
    if (keysAfterFirst(before) != keysAfterFirst(after)) return "the blocks differ";
    const PrefsFile::Index old = before.indexEntries(), now = after.indexEntries();
    if (old.entries.size() != now.entries.size())
        return QStringLiteral("index %1 -> %2 entries")
            .arg(old.entries.size())
            .arg(now.entries.size());
    // Only the first range has an end here, so the sizes must have been found equal before.
    const auto differing =
        std::mismatch(old.entries.begin(), old.entries.end(), now.entries.begin());
    if (differing.first != old.entries.end())
        return QStringLiteral("index entry %1 points elsewhere")
            .arg(differing.first - old.entries.begin());
    // A header that didn't check out before the change is no reason to refuse it.
    return old.headerOK && !now.headerOK ? "the index no longer checks out" : QString();
}

} // namespace

void SessionCheck::operator()(const PrefsFile &before, const PrefsFile &after) const
{
    const auto refuse = [&](const QString &what, const QString &detail) {
        throw PrefsError::damaged(name + what + " after the change" +
                                  (tellDetails ? " (" + detail + ")" : QString()) +
                                  ", so it wasn't changed.");
    };
    const auto problems = [](const PrefsFile &file) {
        return PrefsHealth::check(file.bytes(), PrefsHealth::sessionStart);
    };
    const auto old = problems(before), now = problems(after);
    // Faults that the file already had are let pass: a problem is new only if its part had none
    // before. A second problem in a part that had one is caught by the count instead.
    const auto isNew = [&](const PrefsHealth::Problem &problem) {
        return std::none_of(old.begin(), old.end(),
                            [&](const auto &known) { return known.part == problem.part; });
    };
    if (now.size() > old.size() || std::any_of(now.begin(), now.end(), isNew))
        refuse(" wouldn't be a healthy file", PrefsHealth::summary(now));
    if (const QString problem = indexProblem(before, after); !problem.isEmpty())
        refuse("'s block index wouldn't match", problem);

    for (qsizetype i = 1; i < before.blocks().size(); ++i) {
        const PrefsBlock &block = before.blocks()[i];
        // The block that was to change may differ, and the contents of 0002#0 aren't compared here
        // either.
        if (block.key() == u"0002#0" || block.key() == changedBlock) continue;
        if (contentsOf(after, after.blocks()[i]) != contentsOf(before, block))
            throw PrefsError::damaged("the change to " + name + " would have touched " +
                                      block.key() + ", so it wasn't changed.");
    }
}
