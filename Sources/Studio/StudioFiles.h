#pragma once

#include "Mac/Clock.h"
#include "Mac/FileOps.h"
#include "Studio/OnRequest.h"

#include <QMutex>
#include <QThread>
#include <QWaitCondition>

// The studio Mac's disk: everything lies below one real folder, which nobody gets to see.
class StudioFiles : public FileOps {
public:
    enum class Call { Read, List, MakePath, Create, Append, Replace, Copy, Move, Remove, Trash };

    StudioFiles(QString root, QString home, Clock &clock);
    ~StudioFiles() override;

    // Where a path of the Mac lies on the real disk.
    QString real(const QString &path) const;
    // The Mac's path of something that a person brings from the real disk. From outside this one
    // it is copied into Downloads first; nothing when that fails.
    std::optional<QString> receive(const QString &real) const;

    // The next calls of that kind on a path that contains `part` fail, after `passes` good ones.
    void fail(Call call, const QString &part, FileError::Kind kind, int times = 1, int passes = 0);
    // The next file made for such a path lands on the disk damaged.
    void damage(const QString &part);
    // Whether there were any that haven't come about.
    bool forgetFaults();

    // What others do at that very moment.
    OnRequest<std::function<void(Call, const QString &path)>> onCall{{}};
    // How all is whose path contains `part`, until the end of the subscription.
    enum class State {
        Full,     // nothing more can be written there
        ReadOnly, // nothing can be changed
        Closed,   // this account may not even look
    };
    [[nodiscard]] Subscription set(State state, const QString &part);
    // A drive or server that doesn't answer: calls on a path that contains `part` wait for the end
    // of the subscription. On the main thread they only warn, as it is the one that could end it.
    [[nodiscard]] Subscription stall(const QString &part);
    int heldUp() const; // work in the background that waits so just now

    // A file that was there all along: with the folders above it, in place of any that is there.
    void put(const QString &path, const QByteArray &bytes) const;
    // For the studio's own programs, which no fault is meant for.
    QByteArray held(const QString &path) const;

    // In place of what is there, whole; on disk once that finds time, as the Mac keeps settings.
    void keep(const QString &path, const QByteArray &bytes);

    QByteArray read(const QString &path, qint64 limit = anySize) const override;
    bool holds(const QString &path, const QByteArray &bytes) const override;
    QByteArray readPart(const QString &path, qint64 from, qint64 length) const override;
    std::optional<FileInfo> info(const QString &path) const override;
    std::optional<FileInfo> target(const QString &path) const override;
    QString resolved(const QString &path) const override;
    QStringList list(const QString &folder, Hidden hidden = Hidden::Skip) const override;
    void makePath(const QString &folder) override;
    void create(const QString &path, const QByteArray &bytes) override;
    void append(const QString &path, const QByteArray &bytes) override;
    void replaceItem(const QString &path, const QString &with) override;
    bool replaceExactly(const QString &path, const std::optional<QByteArray> &before,
                        const QString &with) override;
    void copy(const QString &from, const QString &to) override;
    void move(const QString &from, const QString &to) override;
    void remove(const QString &path) override;
    QString trash(const QString &path) override;
    [[nodiscard]] std::unique_ptr<FileWatcher> watcher(std::chrono::milliseconds quiet,
                                                       std::function<void()> changed) override;

    // For watchers: what they watch on a drive or server lives in its own thread, which it may hold
    // up.
    template <class Object>
    Object *onDrive(const QString &volume, Object *object)
    {
        QThread &thread = m_drives[volume];
        thread.start();
        object->moveToThread(&thread);
        return object;
    }
    void onMainThread(std::function<void()> work)
    {
        QMetaObject::invokeMethod(&m_mainThread, std::move(work), Qt::QueuedConnection);
    }

private:
    struct Fault {
        Call call;
        QString part;
        FileError::Kind kind;
        int times, passes;
    };
    enum class Need { Look, Change, Space };
    void require(Need need, const QString &path) const;
    std::optional<FileInfo> look(const QString &path, int flags) const;
    bool isStalled(const QString &path) const; // locked
    void waitFor(const QString &path) const;
    void check(Call call, const QString &path) const;
    QByteArray asItLands(const QString &path, QByteArray bytes);

    const QString m_root, m_home;
    Clock &m_clock;
    mutable QMutex m_lock;
    mutable QList<Fault> m_faults;
    std::list<std::pair<State, QString>> m_states;
    QStringList m_damaged, m_stalled;
    mutable QStringList m_heldUp; // the paths that it waits for
    mutable QWaitCondition m_answers;
    QObject m_mainThread;
    std::map<QString, QThread> m_drives; // by volume
};
