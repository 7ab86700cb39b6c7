/*
 * Carries out file operations on Mac paths inside one folder of the real disk, m_root, and lets
 * trouble be arranged for them. Calls such as read, create and move first pass through check,
 * which waits out a stall, runs onCall, applies the states that hold and then the planned faults;
 * after that they work on real(path) with POSIX or std::filesystem calls. info and target go
 * through look, which answers Unknown for a closed place instead of throwing. Errors name the path
 * the caller gave, not the real one.
 */
#include "Studio/StudioFiles.h"

#include "Mac/Places.h"

#include <QCoreApplication>
#include <QDebug>
#include <QDir>
#include <QFile>
#include <QThread>
#include <QUuid>
#include <cerrno>
#include <cstring>
#include <fcntl.h>
#include <filesystem>
#include <sys/file.h>
#include <sys/stat.h>
#include <sys/xattr.h>
#include <unistd.h>

using Kind = FileError::Kind;

namespace {

// The reasons as the Mac words them.
FileError failure(Kind kind, const QString &path)
{
    const QString name = "“" + path.mid(path.lastIndexOf(u'/') + 1) + "”";
    switch (kind) {
    case Kind::NotFound:
        return {kind, "The file " + name + " doesn't exist."};
    case Kind::NoPermission:
        return {kind, "You don't have permission to use " + name + "."};
    case Kind::Exists:
        return {kind, "An item named " + name + " already exists there."};
    case Kind::NotRegular:
        return {kind, "The item " + name + " isn't of the right kind."};
    case Kind::TooLarge:
        return {kind, "The file " + name + " is too large."};
    case Kind::OtherVolume:
        return {kind, "The item " + name + " can't be moved to another disk."};
    case Kind::NoSpace:
        return {kind, "There isn't enough space on the disk for " + name + "."};
    case Kind::Damaged:
    case Kind::Other:
        break;
    }
    return {kind, "The item " + name + " couldn't be used."};
}

[[noreturn]] void failWith(int error, const QString &path)
{
    switch (error) {
    case ENOENT:
    case ENOTDIR:
        throw failure(Kind::NotFound, path);
    case EACCES:
    case EPERM:
    case EROFS:
        throw failure(Kind::NoPermission, path);
    case EEXIST:
    case ENOTEMPTY:
        throw failure(Kind::Exists, path);
    case EISDIR:
        throw failure(Kind::NotRegular, path);
    case EXDEV:
        throw failure(Kind::OtherVolume, path);
    case ENOSPC:
    case EDQUOT:
        throw failure(Kind::NoSpace, path);
    default:
        throw FileError(Kind::Other, "The item “" + path.mid(path.lastIndexOf(u'/') + 1) +
                                         "” couldn't be used (" +
                                         QString::fromLocal8Bit(strerror(error)) + ").");
    }
}

// Owns an open file and closes it once, at the end of its scope; it can't be copied, as two owners
// would close the same number twice. O_NONBLOCK keeps the opening of a pipe from hanging until
// somebody writes.
class Descriptor {
public:
    Descriptor(const QString &real, int flags, const QString &path)
        : fd(::open(real.toUtf8().constData(), flags | O_CLOEXEC | O_NONBLOCK, 0644))
    {
        if (fd < 0) failWith(errno, path);
    }
    Descriptor(const Descriptor &) = delete;
    ~Descriptor() { ::close(fd); }
    const int fd;
};

void writeAll(const Descriptor &file, const QByteArray &bytes, const QString &path)
{
    // write may take fewer bytes than it is given, and a signal may interrupt it before the first,
    // so the loop goes on from done.
    for (qsizetype done = 0; done < bytes.size();) {
        const ssize_t wrote = ::write(file.fd, bytes.constData() + done, bytes.size() - done);
        if (wrote < 0) {
            if (errno == EINTR) continue;
            failWith(errno, path);
        }
        done += wrote;
    }
    // Success means that the bytes have been flushed to the disk, not just handed to the cache.
    if (::fsync(file.fd) != 0) failWith(errno, path);
}

struct stat statusOf(const Descriptor &file, const QString &path)
{
    struct stat about;
    if (::fstat(file.fd, &about) != 0) failWith(errno, path);
    return about;
}

// Device and inode tell which file it is, size and modification time whether its content was
// touched. The change time is left out, as a rename or chmod may move it with the content
// unchanged.
bool isSame(const struct stat &a, const struct stat &b)
{
    return a.st_dev == b.st_dev && a.st_ino == b.st_ino && a.st_size == b.st_size &&
           a.st_mtim.tv_sec == b.st_mtim.tv_sec && a.st_mtim.tv_nsec == b.st_mtim.tv_nsec;
}

qint64 sizeOfRegular(const Descriptor &file, const QString &path)
{
    const struct stat about = statusOf(file, path);
    // A folder can be opened for reading, too, so the kind has to be checked on the open file.
    if (!S_ISREG(about.st_mode)) throw failure(Kind::NotRegular, path);
    return about.st_size;
}

// Fewer bytes only where the file ends.
QByteArray readNext(const Descriptor &file, qint64 length, const QString &path)
{
    QByteArray bytes(length, Qt::Uninitialized);
    qsizetype done = 0;
    while (done < bytes.size()) {
        const ssize_t got = ::read(file.fd, bytes.data() + done, bytes.size() - done);
        if (got < 0 && errno == EINTR) continue;
        if (got < 0) failWith(errno, path);
        if (got == 0) break;
        done += got;
    }
    // A file that shrank since it was measured leaves the tail uninitialized; it is cut off here.
    bytes.truncate(done);
    return bytes;
}

bool holdsExactly(const Descriptor &file, const QByteArray &bytes, const QString &path)
{
    // A different size settles it without reading. Then 70000 bytes are compared as 65536 and
    // 4464; an empty piece means that the file shrank meanwhile.
    if (sizeOfRegular(file, path) != bytes.size()) return false;
    for (qsizetype at = 0; at < bytes.size();) {
        const QByteArray next = readNext(file, 1 << 16, path);
        if (next.isEmpty() || !QByteArrayView(bytes).sliced(at).startsWith(next)) return false;
        at += next.size();
    }
    return true;
}

std::optional<FileInfo> infoOf(const QString &real, int flags)
{
    struct stat about;
    using Type = FileInfo::Type;
    if (::fstatat(AT_FDCWD, real.toUtf8().constData(), &about, flags) != 0) {
        // With these errors the item may well exist, so the answer is Unknown rather than nothing,
        // which renameToFree would take for a free place.
        const bool mayBe = errno == EACCES || errno == EIO || errno == ETIMEDOUT;
        return mayBe ? std::optional(FileInfo{.type = Type::Unknown}) : std::nullopt;
    }
    const Type type = S_ISREG(about.st_mode)   ? Type::File
                      : S_ISDIR(about.st_mode) ? Type::Folder
                      : S_ISLNK(about.st_mode) ? Type::Link
                                               : Type::Other;
    return FileInfo{type, about.st_size,
                    QDateTime::fromMSecsSinceEpoch(
                        about.st_mtim.tv_sec * 1000LL + about.st_mtim.tv_nsec / 1000000, Qt::UTC)};
}

QString volumeOf(const QString &path)
{
    return Places::volume(QDir::cleanPath(path));
}

QString folderOf(const QString &path)
{
    // /a/b gives /a, and /a gives / because at least one character is kept.
    return path.left(std::max<qsizetype>(path.lastIndexOf(u'/'), 1));
}

std::filesystem::path native(const QString &real)
{
    return real.toStdString();
}

// What a replaced file keeps: its mode, its owner and its attributes.
void takeOver(const QString &from, const QString &to)
{
    const QByteArray source = from.toUtf8(), target = to.toUtf8();
    struct stat about;
    // Best effort throughout: what can't be taken over is passed by, and the replacement goes
    // ahead.
    if (::stat(source.constData(), &about) != 0) return;
    ::chmod(target.constData(), about.st_mode & 07777);
    [[maybe_unused]] const int owner = ::chown(target.constData(), about.st_uid, about.st_gid);
    // The first call, with size 0, just asks how long the list is, and the second fills it. A
    // failure gives -1, which max turns into an empty list.
    QByteArray names(std::max<ssize_t>(::listxattr(source.constData(), nullptr, 0), 0), 0);
    names.resize(std::max<ssize_t>(::listxattr(source.constData(), names.data(), names.size()), 0));
    for (const QByteArray &name : names.split('\0')) {
        if (name.isEmpty()) continue;
        QByteArray value(
            std::max<ssize_t>(::getxattr(source.constData(), name.constData(), nullptr, 0), 0), 0);
        // Also false when the value grew, shrank or vanished since it was measured, so that no
        // half value is set.
        if (::getxattr(source.constData(), name.constData(), value.data(), value.size()) ==
            value.size())
            ::setxattr(target.constData(), name.constData(), value.constData(), value.size(), 0);
    }
}

// A copy's dates and attributes, those of everything in a folder too.
void takeOverAll(const std::filesystem::path &from, const std::filesystem::path &to)
{
    const auto one = [](const std::filesystem::path &source, const std::filesystem::path &target) {
        takeOver(QString::fromStdString(source.string()), QString::fromStdString(target.string()));
        std::filesystem::last_write_time(target, std::filesystem::last_write_time(source));
    };
    // Links are left alone, as these calls would follow them and change what they point at. With
    // from at /a, the entry /a/b/c is matched with b/c below the copy.
    if (std::filesystem::is_directory(from))
        for (const auto &entry : std::filesystem::recursive_directory_iterator(from))
            if (!entry.is_symlink()) one(entry.path(), to / entry.path().lexically_relative(from));
    one(from, to);
}

void syncFolder(const QString &real)
{
    // A rename is sure to outlast a power cut just when its folder has been flushed as well.
    // Failures are ignored, since the rename itself has been done.
    const int fd = ::open(real.toUtf8().constData(), O_RDONLY | O_DIRECTORY | O_CLOEXEC);
    if (fd < 0) return;
    ::fsync(fd);
    ::close(fd);
}

void renameOver(const QString &from, const QString &to, const QString &path)
{
    if (::rename(from.toUtf8().constData(), to.toUtf8().constData()) != 0) failWith(errno, path);
    syncFolder(folderOf(to));
}

struct stat statusAt(const QString &real, const QString &path)
{
    struct stat about;
    if (::lstat(real.toUtf8().constData(), &about) != 0) failWith(errno, path);
    return about;
}

// What gives way tells whether somebody saved in this very moment: that goes back, and so does what
// is saved on top meanwhile.
bool exchangeFor(const struct stat &before, const QString &with, const QString &at,
                 const QString &path)
{
    const struct stat ours = statusAt(with, path);
    struct stat expected = before, placed = ours;
    // Say ours goes in and B comes out instead of the file that was checked. Then B is placed
    // again and ours is expected back. If C comes out instead, it was saved on top meanwhile, so C
    // is placed and B expected. The loop ends once what comes out is what was expected there.
    for (;;) {
        if (::renameat2(AT_FDCWD, with.toUtf8().constData(), AT_FDCWD, at.toUtf8().constData(),
                        RENAME_EXCHANGE) != 0) {
            if (errno != EINVAL) failWith(errno, path);
            renameOver(with, at, path); // this disk can't exchange
            return true;
        }
        const struct stat gaveWay = statusAt(with, path);
        if (isSame(gaveWay, expected)) break;
        expected = std::exchange(placed, gaveWay);
    }
    syncFolder(folderOf(at));
    // False when the file left in place is somebody else's.
    return isSame(placed, ours);
}

// False: something is there.
bool renameToFree(const QString &from, const QString &to, const QString &path)
{
    if (::renameat2(AT_FDCWD, from.toUtf8().constData(), AT_FDCWD, to.toUtf8().constData(),
                    RENAME_NOREPLACE) == 0)
        return true;
    if (errno != EEXIST && errno != EINVAL) failWith(errno, path);
    // After EINVAL it has to be looked up instead. A broken link or an item that can't be examined
    // counts as something there, too.
    if (errno == EEXIST || infoOf(to, AT_SYMLINK_NOFOLLOW)) return false;
    renameOver(from, to, path); // this disk can't refuse
    return true;
}

} // namespace

StudioFiles::StudioFiles(QString root, QString home, Clock &clock)
    : m_root(std::move(root)), m_home(std::move(home)), m_clock(clock)
{
}

StudioFiles::~StudioFiles()
{
    // Each thread ends its event loop and is waited for while the members its work may use still
    // exist.
    for (auto &[volume, thread] : m_drives) {
        thread.quit();
        thread.wait();
    }
}

QString StudioFiles::real(const QString &path) const
{
    // The name ends at a zero byte for the disk, but not for who checked it.
    if (path.contains(QChar(0))) throw failure(Kind::NotFound, path);
    // Made absolute and cleaned before the root goes in front: /a/../../b becomes /b, so the dots
    // don't climb above m_root.
    QString clean = QDir::cleanPath(u'/' + path);
    while (clean == u"/.." || clean.startsWith(u"/../"))
        clean.remove(0, 3); // nothing lies above "/"
    return m_root + clean;
}

std::optional<QString> StudioFiles::receive(const QString &outside) const
{
    const QString from = QFileInfo(outside).canonicalFilePath();
    if (from.isEmpty()) return {};
    // Both sides are canonical, or a link on the way would hide that the file is already inside.
    // The slash at the end keeps /tmp/r2 from matching /tmp/r, and size - 1 keeps it in the
    // answer: /tmp/r/Users/x gives /Users/x.
    const QString root = QFileInfo(m_root).canonicalFilePath() + u'/';
    if (from.startsWith(root)) return from.mid(root.size() - 1);
    const QString folder = m_home + "/Downloads/", name = QFileInfo(from).fileName();
    QString place = folder + name;
    // The number goes in front, which leaves the extension alone: a.txt, then 2 a.txt, then 3
    // a.txt.
    for (int number = 2; QFileInfo::exists(real(place)); ++number)
        place = folder + QString::number(number) + u' ' + name;
    std::error_code failed;
    std::filesystem::copy(from.toStdString(), real(place).toStdString(),
                          std::filesystem::copy_options::recursive |
                              std::filesystem::copy_options::copy_symlinks,
                          failed);
    return failed ? std::nullopt : std::optional(place);
}

void StudioFiles::fail(Call call, const QString &part, Kind kind, int times, int passes)
{
    const QMutexLocker locked(&m_lock);
    m_faults.append({call, part, kind, times, passes});
}

void StudioFiles::damage(const QString &part)
{
    const QMutexLocker locked(&m_lock);
    m_damaged << part;
}

void StudioFiles::put(const QString &path, const QByteArray &bytes) const
{
    // Goes past check, so neither states nor faults apply, and missing folders are made.
    const QString at = real(path);
    QDir().mkpath(folderOf(at));
    QFile file(at);
    if (!file.open(QIODevice::WriteOnly) || file.write(bytes) != bytes.size() || !file.flush())
        throw failure(Kind::Other, path);
}

void StudioFiles::keep(const QString &path, const QByteArray &bytes)
{
    check(Call::Replace, path);
    // Written beside and then renamed, so that a reader finds either the old content or the new,
    // not a part of it.
    const QString beside = path + ".new";
    put(beside, bytes);
    if (::rename(real(beside).toUtf8().constData(), real(path).toUtf8().constData()) != 0)
        failWith(errno, path);
}

bool StudioFiles::forgetFaults()
{
    const QMutexLocker locked(&m_lock);
    const bool any = !m_faults.isEmpty() || !m_damaged.isEmpty();
    m_faults.clear();
    m_damaged.clear();
    return any;
}

Subscription StudioFiles::set(State state, const QString &part)
{
    const QMutexLocker locked(&m_lock);
    const auto added = m_states.insert(m_states.end(), {state, part});
    // Erases the very entry it added, so two equal states end separately.
    return Subscription([this, added] {
        const QMutexLocker locked(&m_lock);
        m_states.erase(added);
    });
}

void StudioFiles::require(Need need, const QString &path) const
{
    const QMutexLocker locked(&m_lock);
    // Closed refuses everything, ReadOnly all but Look, and Full just Space, so that a full disk
    // can still be read and tidied.
    for (const auto &[state, part] : m_states) {
        if (!path.contains(part)) continue;
        if (state == State::Closed || (state == State::ReadOnly && need != Need::Look))
            throw failure(Kind::NoPermission, path);
        if (state == State::Full && need == Need::Space) throw failure(Kind::NoSpace, path);
    }
}

Subscription StudioFiles::stall(const QString &part)
{
    const QMutexLocker locked(&m_lock);
    m_stalled << part;
    return Subscription([this, part] {
        const QMutexLocker locked(&m_lock);
        // One entry goes per subscription, so a part stalled twice stays stalled until both have
        // ended. All waiters wake, as each has a path of its own to check again.
        m_stalled.removeOne(part);
        m_answers.wakeAll();
    });
}

bool StudioFiles::isStalled(const QString &path) const
{
    // To be called with m_lock held.
    return std::ranges::any_of(m_stalled, [&](const QString &part) { return path.contains(part); });
}

int StudioFiles::heldUp() const
{
    const QMutexLocker locked(&m_lock);
    // A thread whose stall has ended stays in m_heldUp until it wakes, so it is filtered out here.
    return int(
        std::ranges::count_if(m_heldUp, [this](const QString &path) { return isStalled(path); }));
}

void StudioFiles::waitFor(const QString &path) const
{
    const QMutexLocker locked(&m_lock);
    if (!isStalled(path)) return;
    const auto *program = QCoreApplication::instance();
    // The main thread isn't made to wait, since whoever is to end the stall may need it; it warns
    // and goes on.
    if (program && QThread::currentThread() == program->thread()) {
        qWarning().noquote() << "The program would stand still, waiting for" << path;
        return;
    }
    const bool watches = QThread::currentThread()->loopLevel() > 0; // a drive's own thread
    if (!watches) m_heldUp << path;
    // wait gives up m_lock while it sleeps, which lets the stall be ended, and the loop is needed
    // because the wake-up may have been for another path.
    while (isStalled(path))
        m_answers.wait(&m_lock);
    if (!watches) m_heldUp.removeOne(path);
}

void StudioFiles::check(Call call, const QString &path) const
{
    waitFor(path);
    // Runs while m_lock is free, so the hook may itself call fail or set, and that counts for this
    // very call.
    if (const auto happens = onCall.now()) happens(call, path);
    // A folder that is already there just needs Look, so makePath gets through for it even where
    // the disk is full or read-only.
    const bool isMade = call == Call::MakePath && QFileInfo(real(path)).isDir(); // nothing to do
    const bool looks = call == Call::Read || call == Call::List || call == Call::Copy || isMade;
    const bool grows = call == Call::Create || call == Call::Append || call == Call::MakePath;
    require(looks ? Need::Look : grows ? Need::Space : Need::Change, path);
    const QMutexLocker locked(&m_lock);
    for (qsizetype i = 0; i < m_faults.size(); ++i) {
        Fault &fault = m_faults[i];
        if (fault.call != call || !path.contains(fault.part)) continue;
        // passes lets that many matching calls through first. With passes 1 and times 2, the first
        // call works, the next two throw and then the fault is gone. With times 0 the count goes
        // to -1 and the fault stays until forgetFaults.
        if (fault.passes > 0) {
            --fault.passes;
            continue;
        }
        const Kind kind = fault.kind;
        if (--fault.times == 0) m_faults.removeAt(i);
        throw failure(kind, path);
    }
}

QByteArray StudioFiles::held(const QString &path) const
{
    QFile file(real(path));
    return file.open(QIODevice::ReadOnly) ? file.readAll() : QByteArray();
}

QByteArray StudioFiles::read(const QString &path, qint64 limit) const
{
    check(Call::Read, path);
    const Descriptor file(real(path), O_RDONLY, path);
    const qint64 size = sizeOfRegular(file, path);
    if (size > limit) throw failure(Kind::TooLarge, path);
    return readNext(file, size, path);
}

bool StudioFiles::holds(const QString &path, const QByteArray &bytes) const
{
    check(Call::Read, path);
    return holdsExactly(Descriptor(real(path), O_RDONLY, path), bytes, path);
}

QByteArray StudioFiles::readPart(const QString &path, qint64 from, qint64 length) const
{
    check(Call::Read, path);
    const Descriptor file(real(path), O_RDONLY, path);
    const qint64 rest = sizeOfRegular(file, path) - from;
    // Of 100 bytes, 50 from 90 on give the last 10, and from 100 on nothing, which isn't an error.
    if (rest <= 0) return {};
    if (::lseek(file.fd, from, SEEK_SET) < 0) failWith(errno, path);
    return readNext(file, std::min(rest, length), path);
}

std::optional<FileInfo> StudioFiles::look(const QString &path, int flags) const
{
    waitFor(path);
    if (path.contains(QChar(0))) return {};
    try {
        require(Need::Look, path);
    } catch (const FileError &) {
        return FileInfo{.type = FileInfo::Type::Unknown};
    }
    return infoOf(real(path), flags);
}

std::optional<FileInfo> StudioFiles::info(const QString &path) const
{
    return look(path, AT_SYMLINK_NOFOLLOW);
}

// Follows links, so a broken one gives nothing here, while info still finds the link itself.
std::optional<FileInfo> StudioFiles::target(const QString &path) const
{
    return look(path, 0);
}

QString StudioFiles::resolved(const QString &path) const
{
    waitFor(path);
    std::error_code error;
    const auto found = std::filesystem::canonical(native(real(path)), error);
    if (error) failWith(error.value(), path);
    const QString target = QString::fromStdString(found.string());
    // The root is resolved as well, since it may itself lie behind a link. A target outside the
    // root comes back unchanged.
    const QString root =
        QString::fromStdString(std::filesystem::canonical(native(m_root)).string());
    return target.startsWith(root + u'/') ? target.mid(root.size()) : target;
}

QStringList StudioFiles::list(const QString &folder, Hidden hidden) const
{
    check(Call::List, folder);
    QStringList names;
    std::error_code error;
    for (std::filesystem::directory_iterator it(native(real(folder)), error), end;
         !error && it != end; it.increment(error)) {
        const QString name = QString::fromStdString(it->path().filename().string());
        if (hidden == Hidden::Show || !name.startsWith(u'.')) names << name;
    }
    if (error) failWith(error.value(), folder);
    std::sort(names.begin(), names.end());
    return names;
}

void StudioFiles::makePath(const QString &folder)
{
    check(Call::MakePath, folder);
    const QString volume = volumeOf(folder);
    // create_directories would otherwise make a plain folder where a missing disk belongs.
    if (!volume.isEmpty() && !exists("/Volumes/" + volume)) throw failure(Kind::NotFound, folder);
    std::error_code error;
    std::filesystem::create_directories(native(real(folder)), error);
    if (error == std::errc::not_a_directory) throw failure(Kind::NotRegular, folder);
    if (error) failWith(error.value(), folder);
    if (!target(folder)->isFolder()) throw failure(Kind::Exists, folder);
}

QByteArray StudioFiles::asItLands(const QString &path, QByteArray bytes)
{
    const QMutexLocker locked(&m_lock);
    const QString shown = QString(path).replace("/.", "/"); // it may be hidden at first
    for (const QString &part : m_damaged) {
        if (!shown.contains(part) || bytes.isEmpty()) continue;
        // Flips the bits of one byte in the middle, byte 5 of 10, so the size still fits. Each
        // entry is used up by one write.
        bytes[bytes.size() / 2] = char(~bytes[bytes.size() / 2]);
        m_damaged.removeOne(part);
        break;
    }
    return bytes;
}

void StudioFiles::create(const QString &path, const QByteArray &bytes)
{
    check(Call::Create, path);
    const QString at = real(path);
    // With O_EXCL an existing item fails here, before the try, so the unlink below is for a file
    // that this call has made.
    const Descriptor file(at, O_WRONLY | O_CREAT | O_EXCL, path);
    try {
        writeAll(file, asItLands(path, bytes), path);
    } catch (...) {
        ::unlink(at.toUtf8().constData());
        throw;
    }
}

void StudioFiles::append(const QString &path, const QByteArray &bytes)
{
    check(Call::Append, path);
    const Descriptor file(real(path), O_WRONLY | O_CREAT | O_APPEND | O_NOFOLLOW, path);
    const struct stat before = statusOf(file, path);
    try {
        writeAll(file, bytes, path);
    } catch (...) {
        // Back to the length before, so that a failed append leaves no partial bytes behind.
        [[maybe_unused]] const int cut = ::ftruncate(file.fd, before.st_size);
        throw;
    }
}

void StudioFiles::replaceItem(const QString &path, const QString &with)
{
    check(Call::Replace, path);
    const auto there = infoOf(real(path), AT_SYMLINK_NOFOLLOW);
    // Taken over while the old file is still there, as the rename does away with it.
    if (there && there->isFile()) takeOver(real(path), real(with));
    renameOver(real(with), real(path), path);
}

bool StudioFiles::replaceExactly(const QString &path, const std::optional<QByteArray> &before,
                                 const QString &with)
{
    check(Call::Replace, path);
    const QString at = real(path);
    if (!before) return renameToFree(real(with), at, path);
    for (;;) {
        if (const auto now = infoOf(at, AT_SYMLINK_NOFOLLOW); !now || !now->isFile()) return false;
        const Descriptor there(at, O_RDONLY | O_NOFOLLOW, path);
        // A home on a server locks only what is open for writing, and goes without.
        if (::flock(there.fd, LOCK_EX) != 0 && errno != EBADF) failWith(errno, path);
        // Together with the look after the comparison this shows whether the locked file is still
        // the one at the path. If not, the lock was on a file already replaced, and the round
        // starts again with the new one.
        const struct stat asLocked = statusOf(there, path);
        const bool isAsBefore = holdsExactly(there, *before, path);
        if (isAsBefore) takeOver(at, real(with));
        // Whoever had the lock before has put another file here.
        if (const auto now = statusAt(at, path); !isSame(now, asLocked)) continue;
        // Said just now, once the compared file is known to be the current one.
        if (!isAsBefore) return false;
        // Programs that ask for no lock are caught, too, but servers and sticks can't exchange.
        if (volumeOf(path).isEmpty()) return exchangeFor(asLocked, real(with), at, path);
        renameOver(real(with), at, path);
        return true;
    }
}

void StudioFiles::copy(const QString &from, const QString &to)
{
    check(Call::Copy, from);
    require(Need::Space, to);
    if (!exists(from)) throw failure(Kind::NotFound, from);
    // An early answer that saves the work; renameToFree below catches what appears during the
    // copying.
    if (exists(to)) throw failure(Kind::Exists, to);
    // Beside the target first, so that half a copy never carries its name.
    const QString part = folderOf(to) + "/.copy-" + QUuid::createUuid().toString(QUuid::Id128);
    using Options = std::filesystem::copy_options;
    std::error_code error;
    const bool folder = info(from)->isFolder();
    std::filesystem::copy(native(real(from)), native(real(part)),
                          folder ? Options::recursive | Options::copy_symlinks : Options::none,
                          error);
    try {
        if (error) failWith(error.value(), to);
        takeOverAll(native(real(from)), native(real(part)));
        if (!folder) ::fsync(Descriptor(real(part), O_RDONLY, to).fd);
        if (!renameToFree(real(part), real(to), to)) throw failure(Kind::Exists, to);
    } catch (const std::filesystem::filesystem_error &problem) {
        std::filesystem::remove_all(native(real(part)), error);
        failWith(problem.code().value(), from);
    } catch (...) {
        std::filesystem::remove_all(native(real(part)), error);
        throw;
    }
}

void StudioFiles::move(const QString &from, const QString &to)
{
    check(Call::Move, from);
    require(Need::Change, to);
    // Below m_root the volumes may share one real disk, where the rename would succeed, so they
    // are compared by name.
    if (volumeOf(from) != volumeOf(to)) throw failure(Kind::OtherVolume, from);
    if (!renameToFree(real(from), real(to), from)) throw failure(Kind::Exists, to);
}

void StudioFiles::remove(const QString &path)
{
    check(Call::Remove, path);
    std::error_code error;
    // A missing item isn't an error to remove_all, which then counts 0.
    if (std::filesystem::remove_all(native(real(path)), error) == 0 && !error)
        throw failure(Kind::NotFound, path);
    if (error) failWith(error.value(), path);
}

QString StudioFiles::trash(const QString &path)
{
    check(Call::Trash, path);
    if (!exists(path)) throw failure(Kind::NotFound, path);
    const QString volume = volumeOf(path);
    const QString bin = volume.isEmpty() ? m_home + "/.Trash" : "/Volumes/" + volume + "/.Trashes";
    std::filesystem::create_directories(native(real(bin)));
    const QString name = path.mid(path.lastIndexOf(u'/') + 1);
    // renameToFree answers false for a taken name, which leads to the next: Show, Show 2, Show 3.
    for (int count = 1;; ++count) {
        const QString target =
            bin + u'/' + name + (count == 1 ? QString() : ' ' + QString::number(count));
        if (renameToFree(real(path), real(target), path)) return target;
    }
}
