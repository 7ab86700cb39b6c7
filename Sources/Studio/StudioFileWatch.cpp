#include "Studio/StudioFiles.h"

#include <QFileInfo>
#include <QFileSystemWatcher>

namespace {

class Watcher : public FileWatcher {
public:
    Watcher(const StudioFiles &files, Clock &clock, std::chrono::milliseconds quiet,
            std::function<void()> changed)
        : m_files(files), m_clock(clock), m_quiet(quiet), m_changed(std::move(changed))
    {
        const auto noticed = [this] {
            look();
            m_report = m_clock.after(m_quiet, [this] {
                look();
                const auto changed = m_changed; // this object may be gone afterwards
                changed();
            });
        };
        QObject::connect(&m_watcher, &QFileSystemWatcher::directoryChanged, noticed);
        QObject::connect(&m_watcher, &QFileSystemWatcher::fileChanged, noticed);
    }

    void watch(const QStringList &paths) override
    {
        m_paths.clear();
        for (const QString &path : paths)
            m_paths.insert(m_files.real(path));
        for (const QString &path : watched())
            if (!m_paths.contains(path)) m_watcher.removePath(path);
        look();
    }

private:
    QSet<QString> watched() const
    {
        const QStringList paths = m_watcher.files() + m_watcher.directories();
        return {paths.begin(), paths.end()};
    }

    // What took the place of a watched file has to be watched anew.
    void look()
    {
        const QSet<QString> already = watched();
        for (const QString &path : m_paths)
            if (!already.contains(path) && QFileInfo::exists(path)) m_watcher.addPath(path);
    }

    const StudioFiles &m_files;
    Clock &m_clock;
    const std::chrono::milliseconds m_quiet;
    const std::function<void()> m_changed;
    QSet<QString> m_paths; // on the real disk
    QFileSystemWatcher m_watcher;
    Subscription m_report;
};

} // namespace

std::unique_ptr<FileWatcher> StudioFiles::watcher(std::chrono::milliseconds quiet,
                                                  std::function<void()> changed)
{
    return std::make_unique<Watcher>(*this, m_clock, quiet, std::move(changed));
}
