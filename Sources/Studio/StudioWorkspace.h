#pragma once

#include "Mac/Workspace.h"
#include "Studio/StudioFiles.h"

#include <QMutex>
#include <atomic>

// The studio's running applications and drives. A stand-in program registers how it starts;
// it tells when it is up and when it has ended.
class StudioWorkspace : public Workspace {
public:
    using Start = std::function<void(const QString &document)>;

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
    qint64 begin(const QString &bundleId, const QString &name, std::function<bool()> terminate);
    void end(qint64 pid);
    void mount(const QString &name);
    void eject(const QString &name); // what is on it comes back with the next mount

    QList<QStringList> revealed;
    QStringList openedFolders, openedUrls;
    std::function<void(const QString &folder)> showFolder; // the Finder's
    // Takes a URL of its scheme; others than the web's and the settings' need one.
    QMap<QString, std::function<void(QString)>> urlHandlers;

private:
    struct Running {
        RunningApp app;
        std::function<bool()> terminate;
    };
    StudioFiles &m_files;
    mutable QMutex m_lock;
    QList<Running> m_running;
    QMap<QString, Start> m_starts;
    QStringList m_behind; // start without coming forward
    qint64 m_nextPid = 501;
    std::atomic<qint64> m_front = 0;
};
