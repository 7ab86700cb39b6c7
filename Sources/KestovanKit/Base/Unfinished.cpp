/*
 * Keeps a record on disk while several files are being replaced, so that the next start can tell
 * whether that was cut off halfway. begin notes each path, its backup and the hash of its new
 * contents before the files change, and end removes the record. putRight takes up a record that is
 * still there, compares the files with it and, if only some have changed, puts those back or
 * reports them.
 */
#include "KestovanKit/Base/Unfinished.h"

#include "KestovanKit/Base/Reachability.h"
#include "KestovanKit/Base/Record.h"
#include "KestovanKit/Base/SwapIn.h"
#include "KestovanKit/Base/TextRules.h"

#include <QCryptographicHash>

namespace {

struct File {
    QString path;
    // None when there was no file before; putting back then means the Trash.
    std::optional<QString> backup;
    QString written; // hash

    template <class Members>
    static void members(Members &m)
    {
        m("path", &File::path);
        m("backup", &File::backup);
        m("written", &File::written);
    }
};

QString hashOf(const QByteArray &bytes)
{
    return QString::fromLatin1(QCryptographicHash::hash(bytes, QCryptographicHash::Sha256).toHex());
}

struct Left {
    QString path;
    std::optional<QByteArray> before, now;
    // Holds exactly what the record announced. A later change by somebody else makes this false.
    bool isWritten = false;
    bool isAsBefore() const { return now == before; }
};

// The files that were to change, as the end of the program left them.
QList<Left> leftFiles(const AnyThread &mac, const SafeWriter &writer, const QList<File> &files)
{
    QList<Left> left;
    for (const auto &[path, backup, written] : files) {
        const auto before = backup ? std::optional(mac.files.read(*backup)) : std::nullopt;
        // Old and new contents are the same, so this file would look unchanged even after a
        // finished write and make that seem cut off.
        if (before && hashOf(*before) == written) continue;
        const auto now = writer.contents(path);
        left << Left{path, before, now, now && hashOf(*now) == written};
    }
    return left;
}

void putBack(const AnyThread &mac, const SafeWriter &writer, const Left &file)
{
    if (file.before)
        writer.replace({file.path, file.now, *file.before, "before undo"});
    else
        mac.files.trash(file.path);
}

void removeTraces(const AnyThread &mac, const QList<File> &files)
{
    for (const File &file : files) {
        try {
            // Up to now, not up to a day ago as after a write: these are from a program that has
            // ended.
            clearUp(mac, parentFolder(file.path), mac.clock.now());
        } catch (const FileError &) {
            // The next write into that folder tries again.
        }
    }
}

} // namespace

Unfinished::Unfinished(const AnyThread &mac, SafeWriter writer, const QString &name)
    : m_mac(mac), m_writer(std::move(writer)),
      m_path(parentFolder(m_writer.backupFolder()) + "/Unfinished " + name + ".json")
{
}

void Unfinished::begin(const SafeWriter::Receipts &replaced) const
{
    QList<File> files;
    // A single slow path leaves the whole write without a record.
    for (const auto &[path, backup, written] : replaced) {
        // The next start must not wait for a server.
        if (Reachability::mayTakeLong(path)) return;
        files << File{path, backup, hashOf(written)};
    }
    m_mac.files.makePath(parentFolder(m_path));
    m_writer.swapIn(m_path, encode(files));
}

void Unfinished::beginUndo(SafeWriter::Receipts replaced) const
{
    // Notes what the files hold before the undo. If that is cut off, those still holding it are
    // the changed ones, and putRight finishes the undo.
    for (SafeWriter::Receipt &file : replaced)
        file.written = m_writer.contents(file.path).value_or(QByteArray());
    begin(replaced);
}

void Unfinished::end() const
{
    try {
        if (exists()) m_mac.files.remove(m_path);
    } catch (const FileError &) {
        // What has been written whole isn't taken back.
    }
}

std::optional<Unfinished::Found> Unfinished::putRight(bool mayWrite) const
{
    if (!exists()) return {};
    const QByteArray record = m_mac.files.read(m_path); // else the next start tries again
    // Set up once the record has been read: from here on it goes even if decoding fails, and
    // doesn't return at every start.
    const Subscription over([this] { end(); });
    const auto files = decode<QList<File>>(record);
    Found found;
    for (const File &file : files)
        found.replaced << SafeWriter::Receipt{file.path, file.backup};
    const auto needed = m_writer.keep(found.replaced);
    try {
        removeTraces(m_mac, files);

        QList<Left> changed = leftFiles(m_mac, m_writer, files);
        const qsizetype count = changed.size();
        changed.removeIf([](const Left &file) { return file.isAsBefore(); });
        // Of three files, none changed means that the write hadn't begun, three that it was
        // complete; one or two mean that it was cut off.
        if (changed.isEmpty() || changed.size() == count) return {};
        // One file that somebody has changed since is enough to leave them all alone.
        if (!mayWrite || !std::ranges::all_of(changed, &Left::isWritten)) return found;
        for (const Left &file : changed)
            putBack(m_mac, m_writer, file);
        found.isPutBack = true;
    } catch (const Failure &) {
        // An undo can still put it right, or says what keeps it from that.
    }
    return found;
}
