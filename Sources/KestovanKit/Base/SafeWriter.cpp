/*
 * Copies files to backup folders and replaces them in two phases. replaceAll first has copyFor
 * check and back up each existing file, and only then lets swapInFor write them; when one write
 * fails, takeBack undoes those before it. Each backup folder has a JSON record that ties a copy's
 * name to its source path and a rising number, and a copy without an entry goes by its name.
 * Copies of one SafeWriter share a lock, the trimming rule and the list of needed backups.
 * copyInto and moved hold that lock while they change a record, so nothing they call may take it
 * again.
 */
#include "KestovanKit/Base/SafeWriter.h"

#include "KestovanKit/Base/AppName.h"
#include "KestovanKit/Base/Readable.h"
#include "KestovanKit/Base/SwapIn.h"
#include "KestovanKit/Base/TextRules.h"

namespace {

const QString originsName = QStringLiteral(".origins.json");
constexpr qint64 longestRecord = 16 << 20;
const QString separator = QStringLiteral(" · ");

// The prefix promises an untouched file, so it is left out once `asBefore` is false. A Write step
// with “The disk is full.” reads “Nothing was changed: The disk is full.”
QString explain(ReplaceError::Step step, const QString &reason, bool asBefore)
{
    using Step = ReplaceError::Step;
    if (!asBefore || step == Step::Changed) return reason; // it names the files itself
    return (step == Step::Backup ? "Nothing was changed, because no backup could be made: "
                                 : "Nothing was changed: ") +
           reason;
}

// The last date in the name: a label may hold anything, the file's own name may hold a date.
QRegularExpressionMatch dateMatch(const QString &name)
{
    // The match includes the space before the date, while group 1 is the date alone. originalName
    // can therefore cut at the start of the match and leave no trailing space.
    static const QRegularExpression form(
        QStringLiteral(" ([0-9]{4}-[0-9]{2}-[0-9]{2} [0-9]{2}\\.[0-9]{2}\\.[0-9]{2})"));
    QRegularExpressionMatch last;
    // For “Mix 2023-05-01 09.00.00.ptx 2024-01-31 10.00.00” this ends at the second date, so the
    // original name keeps the first.
    for (auto all = form.globalMatch(name); all.hasNext();)
        last = all.next();
    return last;
}

QString originalName(const QString &backupName)
{
    const auto match = dateMatch(backupName);
    return match.hasMatch() ? backupName.left(match.capturedStart()) : backupName;
}

} // namespace

// The base class is initialised before the members, so `explain` still sees the whole reason
// before it is moved away.
ReplaceError::ReplaceError(Step step, QString reason, bool asBefore, std::optional<QString> backup)
    : Failure(explain(step, reason, asBefore)), step(step), reason(std::move(reason)),
      asBefore(asBefore), backup(std::move(backup))
{
}

QString causeOf(const Failure &failure)
{
    const auto *error = dynamic_cast<const ReplaceError *>(&failure);
    // A ReplaceError's bare reason has no “Nothing was changed” prefix, so only the endings below
    // remain to be cut. “It is locked, so nothing was changed.” becomes “It is locked.”
    QString cause = error ? error->reason : failure.text();
    for (const char *ending : {", so nothing was changed.", ", so it wasn't changed."})
        if (cause.endsWith(ending))
            cause.replace(cause.size() - qstrlen(ending), qstrlen(ending), ".");
    return cause;
}

SafeWriter::SafeWriter(const AnyThread &mac, QString supportFolder)
    : m_mac(mac), m_support(std::move(supportFolder))
{
}

SafeWriter::SafeWriter(const AnyThread &mac) : SafeWriter(mac, AppName(mac).supportFolder()) {}

void SafeWriter::swapIn(const QString &path, const QByteArray &bytes) const
{
    ::swapIn(m_mac, path, bytes);
}

std::optional<QByteArray> SafeWriter::contents(const QString &path) const
{
    // An empty file gives an empty array, not nothing. The difference matters in Request::before,
    // where nothing means a new file.
    return m_mac.files.exists(path) ? std::optional(m_mac.files.read(path)) : std::nullopt;
}

bool SafeWriter::isLink(const QString &path) const
{
    const auto info = m_mac.files.info(path);
    return info && info->type == FileInfo::Type::Link;
}

// False: it couldn't be, or others have saved since.
bool SafeWriter::takeBack(const Request &request) const
{
    try {
        // The roles are reversed: what was just written is now the expected content, and the
        // earlier content goes back in. If somebody has saved since, swapInFor throws and the
        // result is false.
        if (request.before)
            swapInFor(request.bytes, request.path, *request.before);
        else if (m_mac.files.holds(request.path, request.bytes))
            m_mac.files.trash(request.path); // others may save in this very moment
        else
            return false;
        return true;
    } catch (const Failure &) {
        return false;
    }
}

static ReplaceError hasChanged(const QString &path, const std::optional<QString> &backup)
{
    return {ReplaceError::Step::Changed,
            "“" + lastComponent(path) + "” has changed since it was read, so it wasn't written.",
            true, backup};
}

// Needs `before` to be set. A file that is gone counts as changed.
void SafeWriter::refuseChanged(const Request &request) const
{
    using Step = ReplaceError::Step;
    try {
        if (m_mac.files.exists(request.path) && m_mac.files.holds(request.path, *request.before))
            return;
    } catch (const FileError &error) {
        // The step is Backup, not Changed, because it isn't known whether the file changed.
        // `merging` therefore passes it on instead of trying again.
        throw ReplaceError(Step::Backup, error.text(), true, {});
    }
    throw hasChanged(request.path, {});
}

SafeWriter::Receipt SafeWriter::replace(const Request &request) const
{
    return replaceAll({request}).first();
}

void SafeWriter::swapInFor(const std::optional<QByteArray> &before, const QString &path,
                           const QByteArray &bytes, const std::optional<QString> &backup) const
{
    using Step = ReplaceError::Step;
    try {
        // Only a new file may lack its folder; an existing one has it already.
        if (!before) m_mac.files.makePath(parentFolder(path));
        // A person's own link stays.
        const QString file = before ? m_mac.files.resolved(path) : path;
        // False is reported as Changed, which is the one step that makes `merging` start over with
        // a fresh read.
        if (::swapInFor(m_mac, file, before, bytes)) return;
    } catch (const FileError &error) {
        const bool damaged = error.kind == FileError::Kind::Damaged;
        throw ReplaceError(damaged ? Step::ReadBack : Step::Write, error.text(), true, backup);
    }
    throw hasChanged(path, backup);
}

std::optional<QString> SafeWriter::copyFor(const Request &request) const
{
    using Step = ReplaceError::Step;
    refuseChanged(request);
    std::optional<QString> copy;
    // Stands for a copy that was made but doesn't hold what was read. A FileError below puts its
    // own text in place of it.
    QString problem = "The copy differs from “" + lastComponent(request.path) + "”.";
    try {
        // A caller's own function replaces the dated backup, but its copy is compared in the same
        // way.
        copy = request.backUp ? request.backUp(request.path, request.label)
                              : backup(request.path, request.label);
        if (m_mac.files.holds(*copy, *request.before)) return copy;
    } catch (const FileError &error) {
        problem = error.text();
    }
    // Tells a bad copy from a file saved meanwhile. The second is thrown as Changed, even with
    // `evenWithoutBackup`, so newer contents aren't written over.
    refuseChanged(request); // another may have saved while the copy was made
    if (request.evenWithoutBackup) return {};
    throw ReplaceError(Step::Backup, problem, true, copy);
}

SafeWriter::Receipts SafeWriter::replaceAll(const QList<Request> &requests,
                                            const Ready &beforeReplacing) const
{
    Receipts receipts;
    // Protects the copies already made from the trimming that later backups in this batch set off.
    // The protection ends with this call, so who wants to undo later must take `keep` on the
    // receipts.
    std::vector<Subscription> needed;
    for (const Request &request : requests) {
        receipts.append(
            {request.path, request.before ? copyFor(request) : std::nullopt, request.bytes});
        if (const auto &copy = receipts.last().backup) needed.push_back(keep(*copy));
    }
    // Nothing has been written yet, so an exception here leaves the files as they were. The copies
    // are still protected at this point.
    if (beforeReplacing) beforeReplacing(receipts);

    // Declared outside the try block so that the handler knows how many files were written. If the
    // third fails, `done` is 2, and the loop takes back index 1, then 0; the failed one needs no
    // undoing.
    qsizetype done = 0;
    try {
        for (; done < requests.size(); ++done) {
            const Request &request = requests[done];
            swapInFor(request.before, request.path, request.bytes, receipts[done].backup);
        }
        return receipts;
    } catch (const ReplaceError &error) {
        Receipts left;
        while (done-- > 0)
            if (!takeBack(requests[done])) left << receipts[done];
        // With everything put back, the first error is still true and goes on unchanged. Otherwise
        // a new one says that some files stay changed.
        if (left.isEmpty()) throw;
        throw notPutBack(error, left);
    }
}

// `left` must not be empty, because the error carries the first one's backup. The step is Write
// even when the cause was Changed, so `merging` doesn't run again over files that are half
// replaced.
ReplaceError SafeWriter::notPutBack(const Failure &failure, const Receipts &left)
{
    QStringList names;
    for (const Receipt &file : left)
        names << "“" + lastComponent(file.path) + "”" +
                     (file.backup ? " (its copy is “" + *file.backup + "”)" : "");
    return {ReplaceError::Step::Write,
            causeOf(failure) + " These couldn't be put back: " + names.join(", ") + ".", false,
            left.first().backup};
}

void SafeWriter::putBack(const Receipt &receipt, const QString &label, const BackUp &backUp) const
{
    if (!receipt.backup) {
        if (m_mac.files.exists(receipt.path)) putAside(receipt.path, label);
        return;
    }
    const QByteArray bytes = m_mac.files.read(*receipt.backup);
    // The replacement below makes a backup of its own, and its trimming could otherwise remove the
    // very copy being restored.
    const Subscription needed = keep(*receipt.backup);
    // The contents of this moment serve as `before`. If the file is gone, that is nothing, and it
    // is made anew without a backup.
    replace({receipt.path, contents(receipt.path), bytes, label, backUp});
}

QString SafeWriter::putAside(const QString &path, const QString &label) const
{
    try {
        return m_mac.files.trash(path);
    } catch (const FileError &) {
        // The copy comes first: if it fails, the exception leaves before the file is removed.
        const QString copy = backup(path, label);
        m_mac.files.remove(path);
        return copy;
    }
}

QString SafeWriter::copyInto(const QString &path, const QString &label, const QString &folder) const
{
    m_mac.files.makePath(folder);
    QString reason = label;
    // These signs separate folders or are reserved in names, so “A/B: new” becomes “A-B- new”.
    for (const QChar sign : {u'/', u':', u'\\'})
        reason.replace(sign, u'-');
    const QString time = ' ' + m_mac.clock.local().toString("yyyy-MM-dd HH.mm.ss");

    // Held until the origin is noted. The record is read, changed and rewritten as a whole, and
    // two threads doing so at once would lose an entry.
    const QMutexLocker locked(&m_shared->lock);
    for (int count = 1;; ++count) {
        const QString number = count == 1 ? QString() : ' ' + QString::number(count);
        // Time and number are ASCII, so characters equal bytes: 20 for the time, 22 with “ 2”. The
        // file's name is shortened to fit beside them, and the label gets only what is left.
        const qsizetype fixed = time.size() + number.size();
        const QString name = fittingUtf8(lastComponent(path), longestFileName - fixed);
        // Measured in UTF-8 bytes, since the separator's dot takes two: three characters, four
        // bytes. With no room left, the label and its separator are both dropped.
        const qsizetype room =
            longestFileName - fixed - name.toUtf8().size() - separator.toUtf8().size();
        const QString fitting = room > 0 ? fittingUtf8(reason, room) : QString();
        const QString copy =
            name + time + (fitting.isEmpty() ? QString() : separator + fitting) + number;
        const QString target = folder + u'/' + copy;
        try {
            m_mac.files.copy(path, target);
        } catch (const FileError &error) {
            // The copying itself finds out whether the name is taken, and the next round adds a
            // number, from 2 upwards.
            if (error.kind == FileError::Kind::Exists) continue;
            throw;
        }
        // Must come after the copying, because noteOrigin drops entries whose files don't exist
        // and would drop this one too.
        noteOrigin(folder, copy, path);
        return target;
    }
}

// Two songs may both be called "Mix.ptx": the record tells whose copy this is. Where it can't be
// written, the copy goes by its name.
void SafeWriter::noteOrigin(const QString &folder, const QString &copy, const QString &path) const
{
    auto known = readOrigins(folder);
    if (!known) return;
    int made = 0;
    // One more than the highest number known: 3 and 7 give 8. Entries about to be dropped still
    // count.
    for (const Origin &other : std::as_const(*known))
        made = std::max(made, other.made);
    known->insert(copy, {path, made + 1});
    for (const QString &name : known->keys())
        if (!m_mac.files.exists(folder + u'/' + name)) known->remove(name);
    try {
        swapIn(folder + u'/' + originsName, encode(*known));
    } catch (const FileError &) {
        // The copy itself is good.
    }
}

QString SafeWriter::backup(const QString &path, const QString &label, const QString &into) const
{
    const QString copy = copyInto(path, label, into.isEmpty() ? backupFolder() : into);
    if (into.isEmpty()) {
        // Should the copy's origin not be noted and the clock be set back, the newest copy could
        // sort last; this keeps it from being trimmed at once.
        const Subscription fresh = keep(copy);
        trashOldBackups();
    }
    return copy;
}

QString SafeWriter::backupForLoad(const QString &path, const QString &label) const
{
    const QString copy = copyInto(path, label, lastLoadFolder());
    const auto known = origins(lastLoadFolder());
    // The older copies go only after the new one exists. Those without an entry stay, since they
    // may belong to another file of the same name.
    for (const QString &older : sameFile(lastLoadFolder(), path)) {
        if (older == copy || isKept(older) || !known.contains(lastComponent(older))) continue;
        try {
            m_mac.files.trash(older);
        } catch (const FileError &) {
            // One copy too many does no harm.
        }
    }
    return copy;
}

bool SafeWriter::moved(const QString &from, const QString &to) const
{
    const QMutexLocker locked(&m_shared->lock);
    try {
        for (const QString &folder : {backupFolder(), lastLoadFolder()})
            noteMove(folder, standardPath(from), standardPath(to));
        return true;
    } catch (const Failure &) {
        return false;
    }
}

void SafeWriter::noteMove(const QString &folder, const QString &from, const QString &to) const
{
    const QString record = folder + u'/' + originsName;
    // Read directly, not through readOrigins: a damaged record must throw here and not pass for an
    // empty one, which would then be written over it.
    auto known = m_mac.files.exists(record)
                     ? decode<Origins>(m_mac.files.read(record, longestRecord))
                     : Origins();
    bool changed = false;
    // A copy without a record goes by the file's name, and would be lost with it.
    if (!sameText(lastComponent(from), lastComponent(to)))
        for (const QString &copy : sameFile(folder, from)) {
            if (known.contains(lastComponent(copy))) continue;
            known.insert(lastComponent(copy), {to});
            changed = true;
        }
    for (Origin &origin : known) {
        const QString path = standardPath(origin.path);
        // The slash keeps “/Songs/AB” out when “/Songs/A” moves. When the folder “/Songs/Old”
        // becomes “/Songs/New”, “/Songs/Old/Mix.ptx” keeps its tail and becomes
        // “/Songs/New/Mix.ptx”.
        if (!sameText(path, from) && !path.startsWith(from + u'/')) continue;
        origin.path = to + path.mid(from.size());
        changed = true;
    }
    if (changed) swapIn(record, encode(known));
}

// Nothing when the record is there but can't be read now: it isn't written over then.
std::optional<SafeWriter::Origins> SafeWriter::readOrigins(const QString &folder) const
{
    try {
        return Readable::record<Origins>(m_mac.files, folder + u'/' + originsName)
            .value_or(Origins()); // damaged: their origins are unknown, which is shown
    } catch (const FileError &) {
        return {};
    }
}

QStringList SafeWriter::sameFile(const QString &folder, const QString &path) const
{
    QStringList names;
    try {
        names = m_mac.files.list(folder);
    } catch (const FileError &) {
        return {};
    }
    const auto known = origins(folder);
    QStringList found;
    for (const QString &name : names) {
        const auto origin = known.constFind(name);
        // An entry decides alone, even against an equal name. Without one, the name must hold a
        // date, which leaves out the record itself and other undated files.
        if (origin != known.constEnd()
                ? sameText(standardPath(origin->path), standardPath(path))
                : dateMatch(name).hasMatch() && sameText(originalName(name), lastComponent(path)))
            found << folder + u'/' + name;
    }
    return found;
}

QList<SafeWriter::Backup> SafeWriter::backups(const QString &path) const
{
    QList<Backup> found;
    for (const QString &folder : {backupFolder(), lastLoadFolder()}) {
        const auto known = origins(folder);
        for (const QString &copy : sameFile(folder, path))
            found << Backup{copy, backupDate(copy, m_mac.clock.zone()),
                            known.contains(lastComponent(copy))};
    }
    std::stable_sort(found.begin(), found.end(), [](const Backup &a, const Backup &b) {
        // An empty date is less than any other, so undated copies come last. Equal dates go by
        // name in descending order.
        if (a.date != b.date) return a.date > b.date;
        return plainLess(lastComponent(b.path), lastComponent(a.path));
    });
    return found;
}

std::optional<QDateTime> SafeWriter::backupDate(const QString &backup, const QTimeZone &zone)
{
    const auto match = dateMatch(lastComponent(backup));
    if (!match.hasMatch()) return {};
    QDateTime date = QDateTime::fromString(match.captured(1), "yyyy-MM-dd HH.mm.ss");
    // The name holds local time without a zone. This sets the zone and leaves the clock time as it
    // is, where a conversion would shift it.
    date.setTimeZone(zone);
    // The pattern checks digits only, so a month 13 gets this far and gives nothing.
    return date.isValid() ? std::optional(date) : std::nullopt;
}

std::optional<QString> SafeWriter::backupReason(const QString &backup)
{
    const QString name = lastComponent(backup);
    const auto match = dateMatch(name);
    const QString after = name.mid(match.hasMatch() ? match.capturedEnd() : 0);
    // The first separator after the date ends the search, so a label that holds one itself comes
    // back whole. A number added by copyInto stays at its end.
    const qsizetype at = after.indexOf(separator);
    return at < 0 ? std::nullopt : std::optional(after.mid(at + separator.size()));
}

QStringList SafeWriter::trashOldBackups(const QString &folder) const
{
    // The settings are copied and the lock let go at once, because isKept takes the same lock
    // further down and would wait forever.
    const auto [keepCount, beyond] = [&] {
        const QMutexLocker locked(&m_shared->lock);
        return std::pair(m_shared->keepCount, m_shared->beyond);
    }();
    // Without a count, or with one below 1, nothing is trimmed, so 0 doesn't delete all backups.
    if (!keepCount || *keepCount < 1) return {};
    const QString where = folder.isEmpty() ? backupFolder() : folder;
    QStringList names;
    try {
        names = m_mac.files.list(where);
    } catch (const FileError &) {
        return {};
    }
    const auto known = readOrigins(where);
    if (!known) return {}; // files of one name would count as one
    // By the order in which they were made: the clock may have been set back since.
    QMap<QString, QList<std::tuple<int, QDateTime, QString>>> groups;
    for (const QString &name : names)
        if (const auto date = backupDate(name, m_mac.clock.zone())) {
            // A copy without an entry is grouped by its bare name, apart from those known by full
            // path, and each group has its own count.
            const Origin origin = known->value(name, {originalName(name), 0});
            groups[textKey(origin.path)].append({origin.made, *date, name});
        }

    QStringList moved;
    for (auto &group : groups) {
        // Highest number first, then the later date, then the name. With a count of 2, the numbers
        // 5, 4, 3 and 0 lose 3 and 0.
        std::sort(group.begin(), group.end(), std::greater());
        for (qsizetype i = *keepCount; i < group.size(); ++i) {
            const QString &name = std::get<QString>(group[i]);
            if (isKept(where + u'/' + name)) continue;
            try {
                if (beyond == Beyond::ToTrash)
                    m_mac.files.trash(where + u'/' + name);
                else
                    m_mac.files.remove(where + u'/' + name);
                moved << name;
            } catch (const FileError &) {
                // It stays; the next backup tries again.
            }
        }
    }
    return moved;
}

Subscription SafeWriter::keep(const QString &backup) const
{
    const QMutexLocker locked(&m_shared->lock);
    // Entries may repeat, and each subscription removes just one, so a backup kept twice stays
    // protected until both are gone. The subscription shares ownership of the list and may outlive
    // the writer.
    m_shared->needed.append(backup);
    return Subscription([shared = m_shared, backup] {
        const QMutexLocker locked(&shared->lock);
        shared->needed.removeOne(backup);
    });
}

std::vector<Subscription> SafeWriter::keep(const Receipts &receipts) const
{
    std::vector<Subscription> kept;
    for (const Receipt &receipt : receipts)
        if (receipt.backup) kept.push_back(keep(*receipt.backup));
    return kept;
}

bool SafeWriter::isKept(const QString &backup) const
{
    const QMutexLocker locked(&m_shared->lock);
    // Compares the paths as text, so a backup must be kept under the very path that copyInto
    // returned.
    return m_shared->needed.contains(backup);
}

void SafeWriter::setKeepCount(std::optional<int> count, Beyond beyond) const
{
    // Applies to all copies of this writer, since they share the settings. Nothing is trimmed
    // until the next backup or a call to trashOldBackups.
    const QMutexLocker locked(&m_shared->lock);
    m_shared->keepCount = count;
    m_shared->beyond = beyond;
}
