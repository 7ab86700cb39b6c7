#pragma once

#include "Mac/Mac.h"

#include <QMutex>

// Why a file wasn't replaced, and how it is now.
class ReplaceError : public Failure {
public:
    enum class Step {
        Changed,  // it isn't what was read before; nothing was touched
        Backup,   // no good copy could be made; nothing was touched
        Write,    // the new contents couldn't be put in place; the file is as it was
        ReadBack, // they didn't read back as written; the file is as it was
    };
    ReplaceError(Step step, QString reason, bool asBefore, std::optional<QString> backup);

    Step step;
    QString reason;
    bool asBefore;                 // else some of several files couldn't be put back
    std::optional<QString> backup; // where its earlier contents lie
};

// Why it failed, for who tells by themselves that nothing was changed.
QString causeOf(const Failure &failure);

// The one place that copies the user's files away and replaces them. The program makes one and
// hands it on: a cheap value whose copies know together which backups are needed. Any thread.
class SafeWriter {
public:
    // Copies the file somewhere safe and tells where.
    using BackUp = std::function<QString(const QString &path, const QString &label)>;

    struct Request {
        QString path;
        std::optional<QByteArray> before; // what was read; nothing: the file isn't there yet
        QByteArray bytes;
        QString label;                  // of the backup
        BackUp backUp = {};             // empty: `backup`
        bool evenWithoutBackup = false; // a failed backup doesn't stop it
    };
    // What undoes a replacement.
    struct Receipt {
        QString path;
        std::optional<QString> backup; // nothing: the file was new
        QByteArray written = {};
        bool operator==(const Receipt &) const = default;
    };
    using Receipts = QList<Receipt>;
    struct Backup {
        QString path;
        std::optional<QDateTime> date;
        bool originKnown = false; // else only the file's name speaks for it
        bool operator==(const Backup &) const = default;
    };

    SafeWriter(const AnyThread &mac, QString supportFolder);
    explicit SafeWriter(const AnyThread &mac); // in the program's own support folder

    QString backupFolder() const { return m_support + "/Backups"; }
    QString lastLoadFolder() const { return m_support + "/Last Load"; }

    enum class Beyond { ToTrash, Deleted };
    // How many dated backups of each file stay, at first all of them, and where others go.
    void setKeepCount(std::optional<int> count, Beyond beyond = Beyond::ToTrash) const;

    // Unchanged since it was read? Back up, compare the copy, write the new contents beside it,
    // read them back, and let them take the place of exactly what was read. Throws ReplaceError.
    Receipt replace(const Request &request) const;
    // What `work` gives, which reads, merges and replaces: again while others save in that very
    // moment.
    template <class Work>
    static std::invoke_result_t<Work> merging(Work work)
    {
        for (int tries = 1;; ++tries) {
            try {
                return work();
            } catch (const ReplaceError &error) {
                if (error.step != ReplaceError::Step::Changed || tries == 100) throw;
            }
        }
    }
    // All or none: when one fails, those before it are put back, but for any that others have
    // saved since. All backups come first: `beforeReplacing` is told what will undo it, and stops
    // it by throwing.
    using Ready = std::function<void(const Receipts &)>;
    Receipts replaceAll(const QList<Request> &requests, const Ready &beforeReplacing = {}) const;
    // A failure that left these changed, each with where its earlier contents lie.
    static ReplaceError notPutBack(const Failure &failure, const Receipts &left);
    // Brings back what a replacement replaced, itself backed up first with the label; a file
    // that was new goes to the Trash. Throws with the file as it was.
    void putBack(const Receipt &receipt, const QString &label, const BackUp &backUp = {}) const;

    // Into the Trash; where there is none, to the backups. Returns where it is now.
    QString putAside(const QString &path, const QString &label) const;

    // Only the atomic step, without a look at what was there.
    void swapIn(const QString &path, const QByteArray &bytes) const;
    // That step for exactly what was read. Throws ReplaceError.
    void swapInFor(const std::optional<QByteArray> &before, const QString &path,
                   const QByteArray &bytes, const std::optional<QString> &backup = {}) const;

    // Dated copies, with the reason in their name. Throws FileError.
    QString backup(const QString &path, const QString &label = {}, const QString &into = {}) const;
    // In "Last Load", where only the newest copy of each file stays.
    QString backupForLoad(const QString &path, const QString &label) const;

    // Newest first. Never throws.
    QList<Backup> backups(const QString &path) const;
    static std::optional<QDateTime> backupDate(const QString &backup, const QTimeZone &zone);
    static std::optional<QString> backupReason(const QString &backup);
    // The user's file, or a folder with all in it, has another place or name now, and its backups
    // go with it. False when that couldn't be noted: they still lie where they were.
    [[nodiscard]] bool moved(const QString &from, const QString &to) const;
    // Names of the backups beyond `keepCount` that had to go.
    QStringList trashOldBackups(const QString &folder = {}) const;
    // While the subscription lives, no trimming touches this backup: an undo needs it.
    [[nodiscard]] Subscription keep(const QString &backup) const;
    [[nodiscard]] std::vector<Subscription> keep(const Receipts &receipts) const;

    // Nothing when the file isn't there. Throws FileError.
    std::optional<QByteArray> contents(const QString &path) const;
    bool isLink(const QString &path) const;

private:
    bool takeBack(const Request &request) const;
    void refuseChanged(const Request &request) const;
    std::optional<QString> copyFor(const Request &request) const;
    QString copyInto(const QString &path, const QString &label, const QString &folder) const;
    struct Origin {
        QString path;
        int made = 0; // counts up, whatever the clock says

        template <class Members>
        static void members(Members &m)
        {
            m("path", &Origin::path);
            m("made", &Origin::made);
        }
    };
    using Origins = QMap<QString, Origin>; // by the backups' names
    std::optional<Origins> readOrigins(const QString &folder) const;
    Origins origins(const QString &folder) const { return readOrigins(folder).value_or(Origins()); }
    void noteOrigin(const QString &folder, const QString &copy, const QString &path) const;
    void noteMove(const QString &folder, const QString &from, const QString &to) const;
    QStringList sameFile(const QString &folder, const QString &path) const;
    bool isKept(const QString &backup) const;

    const AnyThread m_mac;
    const QString m_support;
    struct Shared {
        QMutex lock;
        std::optional<int> keepCount;
        Beyond beyond = Beyond::ToTrash;
        QStringList needed; // backups that no trimming touches
    };
    std::shared_ptr<Shared> m_shared = std::make_shared<Shared>();
};
