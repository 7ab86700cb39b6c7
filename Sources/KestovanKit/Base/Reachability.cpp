#include "KestovanKit/Base/Reachability.h"

#include "KestovanKit/Base/TextRules.h"

using namespace std::chrono_literals;

static bool isFolder(const FileOps &files, const QString &path)
{
    const auto found = files.target(path);
    return found && found->isFolder();
}

Reachability::Reachability(Mac &mac)
    : m_mac(mac),
      m_mounted(mac.workspace.mounted.subscribe([this](const QString &path) { forget(path); })),
      m_unmounted(mac.workspace.unmounted.subscribe([this](const QString &path) { forget(path); }))
{
}

bool Reachability::isMounted(const QString &path) const
{
    const QString volume = Places::volume(path);
    return volume.isEmpty() || m_mac.workspace.volumes().contains("/Volumes/" + volume);
}

bool Reachability::folderIsThere(const QString &folder)
{
    const QString path = standardPath(folder);
    if (!mayTakeLong(path)) return isFolder(m_mac.files, path);
    if (!isMounted(path)) return false;

    const Known &known = m_known[path];
    const auto fresh = known.there ? 10s : 30s;
    if (!known.look && (!known.at || m_mac.clock.steady() - *known.at >= fresh)) look(path);
    return known.there;
}

bool Reachability::mayTakeLong(const QString &folder)
{
    const QString path = standardPath(folder);
    return !Places::volume(path).isEmpty() || path.startsWith(u"/Network/");
}

void Reachability::wasMade(const QString &folder)
{
    const auto known = m_known.find(standardPath(folder));
    if (known != m_known.end() && !known->second.there) known->second.at.reset();
}

bool Reachability::isLooking(const QString &folder) const
{
    const auto known = m_known.find(standardPath(folder));
    return known != m_known.end() && known->second.patience;
}

bool Reachability::isOutOfReach(const QString &folder) const
{
    if (!isMounted(standardPath(folder))) return true;
    const auto host = [](const QString &path) { return path.section(u'/', 0, 2) + u'/'; };
    const QString own = host(standardPath(folder));
    return mayTakeLong(folder) && std::ranges::any_of(m_known, [&](const auto &known) {
               return known.second.look && !known.second.patience && host(known.first) == own;
           });
}

// One look at a time: a drive that doesn't answer holds one worker, not all.
void Reachability::look(const QString &folder)
{
    Known &known = m_known[folder];
    const auto found = std::make_shared<bool>(false);
    known.look = m_mac.background.run(
        Background::Queue::General,
        [&files = m_mac.files, folder, found] { *found = isFolder(files, folder); },
        [this, folder, found] {
            m_known[folder].look.reset();
            m_known[folder].patience.reset();
            learn(folder, *found);
        });
    known.patience = m_mac.clock.after(1s, [this, folder] {
        m_known[folder].patience.reset();
        learn(folder, false);
    });
}

void Reachability::learn(const QString &folder, bool there)
{
    Known &known = m_known[folder];
    known.at = m_mac.clock.steady();
    if (std::exchange(known.there, there) != there) changed.notify();
}

// Another drive of that name may lie there now.
void Reachability::forget(const QString &volume)
{
    std::erase_if(m_known, [&](const auto &known) {
        return known.first == volume || known.first.startsWith(volume + u'/');
    });
    changed.notify();
}
