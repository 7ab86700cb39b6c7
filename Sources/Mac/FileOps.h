#pragma once

#include "Mac/Failure.h"
#include "Mac/Subscription.h"

#include <QByteArray>
#include <QDateTime>
#include <QStringList>
#include <chrono>
#include <memory>
#include <optional>

class FileError : public Failure {
public:
    enum class Kind {
        NotFound,
        NoPermission,
        Exists,
        NotRegular, // a folder, pipe or device where a file was asked for, or the reverse
        TooLarge,
        OtherVolume,
        NoSpace,
        Damaged, // it isn't there as it was written
        Other,
    };
    FileError(Kind kind, QString reason) : Failure(std::move(reason)), kind(kind) {}
    Kind kind;
};

struct FileInfo {
    enum class Type {
        File,
        Folder,
        Link,
        Other,
        Unknown, // something may be there, but this account can't look
    };
    Type type = Type::File;
    qint64 size = 0;
    QDateTime modified; // UTC
    bool operator==(const FileInfo &) const = default;
    bool isFile() const { return type == Type::File; }
    bool isFolder() const { return type == Type::Folder; }
};

// Watches files and folders for as long as it lives. Main thread.
class FileWatcher {
public:
    virtual ~FileWatcher() = default;
    // These from now on, and no others. A change seen before is still told.
    virtual void watch(const QStringList &paths) = 0;
};

// Files by the paths that a person on this Mac sees. Every call works on any thread and throws
// FileError unless it says otherwise; a call that throws has changed nothing. No write follows a
// link at its path: others can put one into a shared folder. Who means what a person's own link
// points at asks for `resolved` first.
class FileOps {
public:
    static constexpr qint64 anySize = qint64(4) << 30;
    enum class Hidden { Skip, Show };

    virtual ~FileOps() = default;

    // Regular files only (through links); one larger than `limit` is TooLarge, unread.
    virtual QByteArray read(const QString &path, qint64 limit = anySize) const = 0;
    // Whether it holds exactly these, read anew but never taken into memory whole.
    virtual bool holds(const QString &path, const QByteArray &bytes) const = 0;
    // The bytes from there on, fewer where the file ends.
    virtual QByteArray readPart(const QString &path, qint64 from, qint64 length) const = 0;
    QByteArray readHead(const QString &path, qint64 length) const
    {
        return readPart(path, 0, length);
    }
    // Of the path itself, not what a link points at; nothing when it surely isn't there. Never
    // throws.
    virtual std::optional<FileInfo> info(const QString &path) const = 0;
    // The same of what a link points at.
    virtual std::optional<FileInfo> target(const QString &path) const = 0;
    bool exists(const QString &path) const { return info(path).has_value(); }
    // The path with all links followed.
    virtual QString resolved(const QString &path) const = 0;
    // Names in one folder, in plain order, so that two looks at one disk agree.
    virtual QStringList list(const QString &folder, Hidden hidden = Hidden::Skip) const = 0;

    // With parents; does nothing when it is there. Never makes a missing drive under /Volumes.
    virtual void makePath(const QString &folder) = 0;
    // A new file, on disk when this returns; refuses (Exists) to write over anything.
    virtual void create(const QString &path, const QByteArray &bytes) = 0;
    // At the end of the file, made when missing, in one write.
    virtual void append(const QString &path, const QByteArray &bytes) = 0;
    // `with` takes the place of whatever file is there in one step, and keeps its permissions and
    // attributes.
    virtual void replaceItem(const QString &path, const QString &with) = 0;
    // The same for a file that holds exactly `before`; nothing: only where there is none. False:
    // it's another by now, and stays. On a server, too, only one of those who ask at the same
    // moment gets it: the disk needs renaming and locks, and nothing else.
    virtual bool replaceExactly(const QString &path, const std::optional<QByteArray> &before,
                                const QString &with) = 0;
    // Files and whole folders, with their dates and permissions; refuses an existing target.
    virtual void copy(const QString &from, const QString &to) = 0;
    // A rename and nothing else: never overwrites, never copies (OtherVolume).
    virtual void move(const QString &from, const QString &to) = 0;
    // A file, link or folder with all it holds, for good.
    virtual void remove(const QString &path) = 0;
    // Into this Mac's Trash; the place it now has there.
    virtual QString trash(const QString &path) = 0;

    // `changed` on the main thread, once all has been quiet for that long: folders when entries
    // come, go or are renamed, files when they are written, replaced or removed. What can't be
    // watched is passed over.
    [[nodiscard]] virtual std::unique_ptr<FileWatcher> watcher(std::chrono::milliseconds quiet,
                                                               std::function<void()> changed) = 0;
};
