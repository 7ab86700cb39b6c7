/*
 * Reports changes to watched paths once things have been quiet for a while. A Watcher keeps one
 * Lookout for paths that answer fast and one per slow volume, each of those in its drive's thread.
 * Their notices meet in noticed on the main thread, which starts the wait afresh; when it runs
 * out, the lookouts look for replaced files and changed is called.
 */
#include "KestovanKit/Base/Reachability.h"
#include "Studio/StudioFiles.h"

#include <QFileSystemWatcher>

namespace {

// Watches paths from the thread that it lives in, where each look may take its time.
class Lookout : public QObject {
public:
    Lookout(const StudioFiles &files, std::function<void()> noticed)
        : m_files(files), m_noticed(std::move(noticed))
    {
        const auto notice = [this] {
            look();
            m_noticed();
        };
        connect(&m_watcher, &QFileSystemWatcher::directoryChanged, this, notice);
        connect(&m_watcher, &QFileSystemWatcher::fileChanged, this, notice);
    }

    void watch(const QStringList &paths)
    {
        m_paths.clear();
        for (const QString &path : paths)
            m_paths.insert(m_files.real(path), path);
        // Drops what is no longer asked for before look adds what is new.
        for (const QString &real : watched())
            if (!m_paths.contains(real)) m_watcher.removePath(real);
        look();
    }

    // What took the place of a watched file has to be watched anew.
    void look()
    {
        // A path that doesn't exist yet is passed over here and gets its turn at a later look.
        const QSet<QString> already = watched();
        for (const auto &[real, path] : m_paths.asKeyValueRange())
            if (!already.contains(real) && m_files.target(path)) m_watcher.addPath(real);
    }

private:
    QSet<QString> watched() const
    {
        const QStringList paths = m_watcher.files() + m_watcher.directories();
        return {paths.begin(), paths.end()};
    }

    const StudioFiles &m_files;
    const std::function<void()> m_noticed;
    QMap<QString, QString> m_paths; // by their place on the real disk
    QFileSystemWatcher m_watcher{this};
};

class Watcher : public FileWatcher {
public:
    Watcher(StudioFiles &files, Clock &clock, std::chrono::milliseconds quiet,
            std::function<void()> changed)
        : m_files(files), m_clock(clock), m_quiet(quiet), m_changed(std::move(changed)),
          m_near(files, [this] { noticed(); })
    {
    }
    ~Watcher() override
    {
        // These live in other threads, so each is deleted by its own event loop.
        for (const auto &[volume, lookout] : m_far)
            lookout->deleteLater();
    }

    void watch(const QStringList &paths) override
    {
        QStringList near;
        std::map<QString, QStringList> far;
        // Volumes that no longer come up get an empty list, or their lookouts would go on watching
        // the old paths.
        for (const auto &[volume, lookout] : m_far)
            far[volume] = {};
        for (const QString &path : paths)
            (Reachability::mayTakeLong(path) ? far[Reachability::volumeOf(path)] : near) << path;
        m_near.watch(near);
        for (const auto &[volume, there] : far) {
            Lookout *&lookout = m_far[volume];
            if (!lookout) lookout = m_files.onDrive(volume, new Lookout(m_files, farNoticed()));
            onItsThread(lookout, [there = there](Lookout &lookout) { lookout.watch(there); });
        }
    }

private:
    static void onItsThread(Lookout *lookout, std::function<void(Lookout &)> work)
    {
        QMetaObject::invokeMethod(lookout, [lookout, work] { work(*lookout); });
    }
    std::function<void()> farNoticed()
    {
        // The notice starts in a drive's thread and may reach the main thread after this object is
        // gone. So alive is tested there, before this is used, and files is captured by itself.
        return [this, alive = std::weak_ptr(m_alive), &files = m_files] {
            files.onMainThread([this, alive] {
                if (!alive.expired()) noticed();
            });
        };
    }
    void noticed()
    {
        // Taking the place of the earlier subscription ends its wait: with 100 ms of quiet,
        // changes at 0, 50 and 90 ms give one report at 190 ms.
        m_report = m_clock.after(m_quiet, [this] {
            m_near.look();
            for (const auto &[volume, lookout] : m_far)
                onItsThread(lookout, [](Lookout &lookout) { lookout.look(); });
            const auto changed = m_changed; // this object may be gone afterwards
            changed();
        });
    }

    StudioFiles &m_files;
    Clock &m_clock;
    const std::chrono::milliseconds m_quiet;
    const std::function<void()> m_changed;
    Lookout m_near;
    std::map<QString, Lookout *> m_far; // by volume, each in its thread
    Subscription m_report;
    const std::shared_ptr<char> m_alive = std::make_shared<char>();
};

} // namespace

std::unique_ptr<FileWatcher> StudioFiles::watcher(std::chrono::milliseconds quiet,
                                                  std::function<void()> changed)
{
    return std::make_unique<Watcher>(*this, m_clock, quiet, std::move(changed));
}
