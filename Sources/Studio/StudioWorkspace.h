#pragma once

#include "Mac/Workspace.h"
#include "Studio/StudioFiles.h"

#include <QMutex>
#include <atomic>

// The studio's running applications and drives. A stand-in program registers how it starts;
// it tells when it is up and when it has ended.
class StudioWorkspace : public Workspace {
public:
    using Start = std::function<void(const QString &application, const QString &document)>;
    // What the system tells a running program.
    struct Program {
        std::function<bool()> terminate;
        std::function<void()> activated = {};
        // Without these, what is opened goes to its start once more.
        std::function<void(const QString &)> openUrl = {};
        std::function<void(const QStringList &)> openFiles = {};
    };

    explicit StudioWorkspace(StudioFiles &files) : m_files(files) {}

    QList<RunningApp> running() const override;
    using Workspace::running;
    std::optional<RunningApp> frontmost() const override;
    bool terminate(qint64 pid) override;
    void activate(qint64 pid) override;
    std::optional<QString> application(const QString &bundleId) const override;
    bool open(const QString &application, const QString &document = {}) override;
    bool openBehind(const QString &application) override;
    bool openUrl(const QString &url) override;
    void reveal(const QStringList &paths) override;
    void openFolder(const QString &folder) override;
    QStringList volumes() const override;

    // For the stand-ins.
    void install(const QString &bundleId, Start start)
    {
        m_starts.insert(bundleId, std::move(start));
    }
    void uninstall(const QString &bundleId) { m_starts.remove(bundleId); }
    qint64 begin(const QString &bundleId, const QString &name, Program program);
    qint64 begin(const QString &bundleId, const QString &name, std::function<bool()> terminate)
    {
        return begin(bundleId, name, Program{std::move(terminate)});
    }
    void end(qint64 pid);
    // Given to the program as soon as it runs.
    void keepFiles(const QString &bundleId, const QStringList &files)
    {
        m_kept[bundleId].files << files;
    }
    static std::optional<QString> bundleId(const FileOps &files, const QString &bundle);
    void mount(const QString &name);
    void eject(const QString &name); // what is on it comes back with the next mount

    QList<QStringList> revealed;
    QStringList openedFolders, openedUrls;
    Event<> showsUrl;                                      // in the browser or System Settings
    std::function<void(const QString &folder)> showFolder; // the Finder's

private:
    struct Running {
        RunningApp app;
        Program program;
    };
    struct Kept {
        QStringList urls, files;
    };
    std::optional<Running> find(const std::function<bool(const RunningApp &)> &wanted) const;
    std::optional<QString> takerOf(const QString &scheme) const; // a bundle identifier
    StudioFiles &m_files;
    mutable QMutex m_lock;
    QList<Running> m_running;
    QMap<QString, Start> m_starts;
    QMap<QString, Kept> m_kept; // by bundle identifier
    QStringList m_behind;       // start without coming forward
    qint64 m_nextPid = 501;
    std::atomic<qint64> m_front = 0;
};
