/*
 * Reads the bounce settings of a session and writes changed ones, or a whole backup, back to disk.
 * An edit works on descrambled bytes, which are scrambled again and checked in memory before the
 * writer replaces the file. The bytes read at the start go along to the writer as what it must
 * still find on disk, so a change made by another program in between isn't overwritten. Errors of
 * the writer become PrefsError with a text for the person.
 */
#include "KestovanKit/Sessions/SessionEditor.h"

#include "KestovanKit/Base/TextRules.h"
#include "KestovanKit/Preferences/PrefsHealth.h"
#include "KestovanKit/Sessions/SessionFile.h"

namespace {

using Step = ReplaceError::Step;

QByteArray existing(const SafeWriter &writer, const QString &path)
{
    const auto bytes = writer.contents(path);
    if (!bytes) throw PrefsError::io("“" + path + "” isn't there any more.");
    return *bytes;
}

} // namespace

SessionEditor::SessionEditor(const FileOps &files, SafeWriter writer,
                             std::shared_ptr<const BlockSchema> schema)
    : m_files(files), m_writer(std::move(writer)), m_schema(std::move(schema))
{
}

BounceMix SessionEditor::bounceMix(const QString &path) const
{
    return bounceMix(m_files.read(path));
}

BounceMix SessionEditor::bounceMix(const QByteArray &file) const
{
    return BounceMix(PrefsFile(SessionFile::decode(file).bytes, m_schema));
}

SessionEditor::Written SessionEditor::apply(const BounceEdit &edit, const QString &path) const
{
    const QByteArray file = m_files.read(path);
    const auto plain = edit.edited(SessionFile::decode(file).bytes, m_schema, lastComponent(path));
    // With nothing to change, the file isn't written and no backup is made, so both states are the
    // same bytes.
    if (!plain) return {{}, file, file};
    return write(m_writer, {path, file, *plain, "before Template Helper"});
}

SessionEditor::Written SessionEditor::write(const SafeWriter &writer, const Change &change)
{
    const QString name = lastComponent(change.path);
    const QByteArray scrambled = SessionFile::encode(change.plain);
    constexpr qint64 header = PrefsHealth::sessionStart;
    // Checked before the disk is touched: the new bytes must descramble to just what was asked,
    // and the header must be the one the file had, as it holds the scrambling's type and key.
    if (!SessionFile::decodesTo(scrambled, change.plain) ||
        scrambled.first(header) != change.before.first(header))
        throw PrefsError::damaged("the change to " + name +
                                  " didn't check out, so it wasn't changed.");
    try {
        const auto done = writer.replace({change.path, change.before, scrambled, change.label});
        return {done.backup, change.before, scrambled};
    } catch (const ReplaceError &error) {
        if (error.step == Step::Changed) {
            // This throws its own message when the file is gone, which would otherwise be reported
            // as changed.
            existing(writer, change.path);
            throw PrefsError::io(
                name +
                " changed on disk since it was opened here. Open it again, then make the changes.");
        }
        if (error.step != Step::ReadBack) throw PrefsError::io(error.text());
        throw PrefsError::damaged(name +
                                  " didn't read back as written, so the backup was put back.");
    }
}

SessionEditor::Written SessionEditor::revert(const SafeWriter &writer, const QString &path,
                                             const QString &backup)
{
    try {
        const QByteArray earlier = existing(writer, backup);
        // Called only for what it throws: a backup that isn't a session or template must not
        // replace one.
        SessionFile::decode(earlier);
        // Held until the function returns, so it spans the replacement, which makes a backup of
        // its own.
        const Subscription needed = writer.keep(backup);
        // Read only now, so that the writer compares with, and backs up, the present contents
        // rather than those of an earlier look.
        const QByteArray now = existing(writer, path);
        return {writer.replace({path, now, earlier, "before Revert"}).backup, now, earlier};
    } catch (const FileError &error) {
        throw PrefsError::io(error.text());
    } catch (const ReplaceError &error) {
        if (error.step != Step::ReadBack) throw PrefsError::io(error.text());
        throw PrefsError::io(
            lastComponent(path) +
            " didn't read back as the backup, so the file as it was before was put back.");
    }
}
