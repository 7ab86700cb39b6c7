#include "Studio/StudioFiles.h"

#include <QFileInfo>
#include <QFileSystemWatcher>

namespace {

struct Watch {
    // What took the place of a watched file has to be watched anew.
    void look()
    {
        const QStringList watched = watcher.files() + watcher.directories();
        for (const QString &path : paths)
            if (!watched.contains(path) && QFileInfo::exists(path)) watcher.addPath(path);
    }

    QStringList paths; // on the real disk
    QFileSystemWatcher watcher;
    Subscription timer;
};

} // namespace

Subscription StudioFiles::watch(const QStringList &paths, std::chrono::milliseconds quiet,
                                std::function<void()> changed)
{
    const auto watch = std::make_shared<Watch>();
    for (const QString &path : paths)
        watch->paths << real(path);
    watch->look();
    const std::weak_ptr weak = watch;
    const auto report = [weak, changed = std::move(changed)] {
        if (const auto alive = weak.lock()) alive->look();
        changed();
    };
    const auto noticed = [this, weak, quiet, report] {
        const auto alive = weak.lock();
        if (!alive) return;
        alive->look();
        alive->timer = m_clock.after(quiet, report);
    };
    QObject::connect(&watch->watcher, &QFileSystemWatcher::directoryChanged, noticed);
    QObject::connect(&watch->watcher, &QFileSystemWatcher::fileChanged, noticed);
    return Subscription([watch] {});
}
