/*
 * Builds and checks the new contents in memory, and replaces files only after that. write() gets
 * the preferences bytes from planned(), adds the plain-text files that would differ and hands the
 * requests to replace(), which undo() and restore() also use for putting backups back. Each of
 * these three looks for Pro Tools at its start, and replace() looks again in the callback that it
 * gives to the writer.
 */
#include "KestovanKit/Preferences/PrefsWriter.h"

#include "KestovanKit/Base/Bytes.h"
#include "KestovanKit/Preferences/FileSettings.h"
#include "KestovanKit/Preferences/PrefsHealth.h"
#include "KestovanKit/Preferences/ProTools.h"

namespace {

// A span of fixed length must get exactly that many bytes. One that runs to its field's end may
// get more or fewer, which withChanges() then splices in.
QByteArray bytesOf(const MergeEngine::Change &change, qsizetype span)
{
    const auto bytes = bytesFromHex(change.toHex.value(span));
    const int length = change.setting.spans[span].length;
    if (!bytes || (length != SpanRef::toFieldEnd && bytes->size() != length))
        throw PrefsError::verifyFailed(change.setting.label);
    return *bytes;
}

QByteArray withChanges(const QList<MergeEngine::Change> &changes, const PrefsFile &target)
{
    QByteArray bytes = target.bytes();
    // The map sorts by start, which the loop at the end relies on. Values of unchanged length
    // don't go in here, as overwriting them moves nothing.
    QMap<qint64, std::pair<PrefsFile::Range, QByteArray>> resized; // by position
    for (const MergeEngine::Change &change : changes) {
        for (qsizetype i = 0; i < change.setting.spans.size(); ++i) {
            const PrefsFile::Range range = target.range(change.setting.spans[i]);
            const QByteArray wanted = bytesOf(change, i);
            if (wanted.size() == range.length())
                std::copy(wanted.begin(), wanted.end(), bytes.begin() + range.start);
            else
                resized.insert(range.start, {range, wanted});
        }
    }
    // From the end, so that the places before it stay true.
    for (auto place = resized.end(); place != resized.begin();) {
        // end() holds no entry, so the step back comes before the reading. If ranges at 100 and
        // 500 both grow, 500 is spliced first; the other way round, 3 more bytes at 100 would put
        // the second at 503.
        --place;
        bytes = PrefsFile::splice(bytes, place->first, place->second);
    }
    return bytes;
}

bool sameStructure(const PrefsFile &a, const PrefsFile &b)
{
    // Positions and sizes stay out of the comparison, since a resized value changes them rightly.
    // With both ends given, std::equal also refuses lists of different length.
    return std::equal(a.blocks().begin(), a.blocks().end(), b.blocks().begin(), b.blocks().end(),
                      [](const PrefsBlock &x, const PrefsBlock &y) {
                          return x.isPointer == y.isPointer && x.blockType == y.blockType &&
                                 (x.isPointer || x.contentId == y.contentId);
                      });
}

} // namespace

PrefsWriter::PrefsWriter(const AnyThread &mac, SafeWriter writer, const MergeEngine &engine,
                         std::shared_ptr<const BlockSchema> schema, QString prefs,
                         SafeWriter::BackUp backUp)
    : m_mac(mac), m_writer(std::move(writer)), m_engine(engine), m_schema(std::move(schema)),
      m_prefs(std::move(prefs)), m_backUp(std::move(backUp))
{
}

QByteArray PrefsWriter::planned(const MergeEngine::Plan &plan, const PrefsFile &target,
                                const Adjust &adjust) const
{
    // The old file is checked before the change, because a check of the result alone couldn't tell
    // damage that was there already from damage that the change did.
    const auto problems = PrefsHealth::check(target.bytes());
    if (!problems.isEmpty())
        throw PrefsError::damaged("the Prefs file isn't healthy (" +
                                  PrefsHealth::summary(problems) + "), so nothing was changed.");
    QByteArray bytes = withChanges(plan.changes, target);
    const PrefsFile changed(bytes, m_schema);
    if (!sameStructure(target, changed) || !PrefsHealth::check(bytes).isEmpty())
        throw PrefsError::structureChanged();
    // Reads each changed setting back from the newly parsed bytes, so a value that landed in the
    // wrong place is noticed before the file is replaced.
    if (const QStringList labels = notAsWritten(plan, changed); !labels.isEmpty())
        throw PrefsError::verifyFailed(labels.join(", "));
    if (!adjust) return bytes;

    // The adjustment comes last and works on bytes that have passed the checks above. It may
    // overwrite but not resize: a different size is refused even if the blocks still chain up.
    const QByteArray adjusted = adjust(bytes);
    const auto misfits = PrefsHealth::check(adjusted);
    if (!misfits.isEmpty() || adjusted.size() != bytes.size())
        throw PrefsError::damaged("the Options-menu settings didn't fit (" +
                                  PrefsHealth::summary(misfits) + "), so nothing was changed.");
    return adjusted;
}

SafeWriter::Receipts PrefsWriter::write(const MergeEngine::Plan &plan, const PrefsFile &target,
                                        const QString &backupLabel, const Adjust &adjust,
                                        const SafeWriter::Ready &beforeReplacing)
{
    refuseWhileRunning();
    // The former contents are target's, which the plan was made against, not a fresh reading. This
    // request has to stay first, as callers expect its receipt at the front. planned() throws
    // here, before a file is replaced.
    QList<SafeWriter::Request> requests{
        {m_prefs, target.bytes(), planned(plan, target, adjust), backupLabel}};
    for (auto change = plan.fileChanges.begin(); change != plan.fileChanges.end(); ++change) {
        const Setting *setting = m_engine.map().setting(change.key());
        if (!setting) throw PrefsError::io("“" + change.key() + "” isn't a known setting.");
        const auto files = FileSettings::contents(m_mac.places, *setting, *change);
        for (auto file = files.begin(); file != files.end(); ++file) {
            // An absent file counts as empty in the comparison, so empty text doesn't create one.
            // The request itself still carries the difference between absent and empty.
            const auto before = m_writer.contents(file.key());
            if (before.value_or(QByteArray()) != *file)
                requests << SafeWriter::Request{file.key(), before, *file, backupLabel};
        }
    }
    return replace(std::move(requests), beforeReplacing);
}

SafeWriter::Receipts PrefsWriter::replace(QList<SafeWriter::Request> requests,
                                          const SafeWriter::Ready &beforeReplacing)
{
    for (SafeWriter::Request &request : requests)
        request.backUp = m_backUp;
    return m_writer.replaceAll(requests, [&](const SafeWriter::Receipts &receipts) {
        // The caller's callback runs before the check, so that a start of Pro Tools during the
        // callback is noticed too. An exception from either leaves through replaceAll().
        if (beforeReplacing) beforeReplacing(receipts);
        refuseWhileRunning(); // it may have started meanwhile
    });
}

QStringList PrefsWriter::notAsWritten(const MergeEngine::Plan &plan, const PrefsFile &file) const
{
    QStringList labels;
    for (const MergeEngine::Change &change : plan.changes) {
        try {
            // A match goes on to the next change. A different value and one that throws both end
            // up at the line that adds the label.
            if (m_engine.currentHex(change.setting, file) == change.toHex) continue;
        } catch (const PrefsError &) {
            // What can't be read wasn't written.
        }
        labels << change.setting.label;
    }
    return labels;
}

void PrefsWriter::undo(const SafeWriter::Receipts &replaced)
{
    refuseWhileRunning();
    const QString label = QStringLiteral("before undo");
    // Held until the function returns, since the backups are read below and the replacing makes
    // new ones.
    const auto needed = m_writer.keep(replaced);
    QList<SafeWriter::Request> requests;
    QStringList made;
    for (const auto &[path, backup, written] : replaced) {
        const auto now = m_writer.contents(path);
        // A receipt without a backup stands for a file that the load made, which is put aside if
        // it still exists. The preferences file's backup must pass the health check; the
        // plain-text files have no blocks to check. Backups are read in this loop, so one that
        // can't be read throws before a file is moved.
        if (backup)
            requests.append({path, now,
                             path == m_prefs ? healthyBackup(*backup) : m_mac.files.read(*backup),
                             label});
        else if (now)
            made << path;
    }

    // Maps each file's own path to the place it was moved to, for the way back.
    QMap<QString, QString> aside;
    try {
        // Moving comes before replacing, so a failure in either step leaves just these moves to be
        // reversed here.
        for (const QString &path : made)
            aside.insert(path, m_writer.putAside(path, label));
        replace(std::move(requests));
    } catch (const Failure &failure) {
        SafeWriter::Receipts left;
        for (auto file = aside.begin(); file != aside.end(); ++file) {
            try {
                m_mac.files.move(*file, file.key());
            } catch (const FileError &) {
                // The receipt names the place where the file lies now, and the loop goes on to the
                // others.
                left << SafeWriter::Receipt{file.key(), *file};
            }
        }
        // With each file back in its place, the first failure is passed on as it was. Otherwise
        // the error also names the files that are still elsewhere.
        if (left.isEmpty()) throw;
        throw SafeWriter::notPutBack(failure, left);
    }
}

void PrefsWriter::restore(const QString &backup, const QString &backupLabel)
{
    refuseWhileRunning();
    const Subscription needed = m_writer.keep(backup);
    // The arguments are worked out before replace() is entered, so a damaged backup throws while
    // the present file is untouched.
    replace({{m_prefs, m_writer.contents(m_prefs), healthyBackup(backup), backupLabel}});
}

QByteArray PrefsWriter::healthyBackup(const QString &path) const
{
    const QByteArray bytes = m_mac.files.read(path);
    // Uses check()'s default start, byte 19, which is the one for preferences and not for
    // sessions.
    const auto problems = PrefsHealth::check(bytes);
    if (!problems.isEmpty())
        throw PrefsError::damaged(
            "that backup doesn't look like a healthy Prefs file, so it wasn't "
            "put back (" +
            PrefsHealth::summary(problems) + ").");
    return bytes;
}

void PrefsWriter::refuseWhileRunning() const
{
    if (ProTools::isRunning(m_mac.workspace)) throw PrefsError::proToolsRunning();
}
