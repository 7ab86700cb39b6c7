/*
 * Joins the file work of LoaderFiles with the Mac's own settings and keeps the two in order. A
 * load notes what the settings are now, hands that note to the file work on a background queue,
 * and applies the new settings only after the files are written. A revert goes the same way: files
 * first, then the settings that the record held, and the record itself last, so that a failure
 * before that leaves it for another try.
 */
#include "KestovanKit/Disk/DiskLoader.h"

#include "KestovanKit/Profiles/MacSettings.h"

DiskLoader::Plan DiskLoader::plan(const Entry &entry, const Maps &maps,
                                  const QSet<QString> &installed, bool includeMac) const
{
    Plan plan = LoaderFiles::plan(entry, maps, installed);
    if (includeMac) plan.mac = macChanges(entry);
    return plan;
}

QMap<QString, QString> DiskLoader::macChanges(const Entry &entry) const
{
    if (!entry.profile || !entry.profile->live) return {};
    QMap<QString, QString> changes;
    for (const QString &key : MacSettings(m_mac).differences(*entry.profile->live, false))
        changes.insert(key, entry.profile->live->value(key));
    return changes;
}

QCoro::Task<DiskLoader::Report> DiskLoader::load(Scope &scope, Entry entry, Maps maps,
                                                 QSet<QString> installed, bool includeMac)
{
    const auto wanted = includeMac ? macChanges(entry) : QMap<QString, QString>();
    MacSettings settings(m_mac);
    const MacSettings::Values now = settings.read();
    // Read before anything changes, because loadFiles puts these values on record. A wanted key
    // that `now` doesn't contain gets no entry in `mac`.
    LoadRecord::MacState before{.held = settings.held(wanted.keys())};
    for (const QString &key : wanted.keys())
        if (now.contains(key)) before.mac.insert(key, now[key]);
    // The lambda owns copies of all it uses. When loadFiles throws, the co_await passes that on,
    // and apply below is never reached.
    Report report = co_await m_mac.background.off(
        scope, Background::Queue::General,
        [files = LoaderFiles(*this), entry, maps, installed, before]() mutable {
            return files.loadFiles(entry, maps, installed, before);
        });
    // What the devices here don't have is left out already.
    const auto mac = co_await settings.apply(scope, wanted, {}, true);
    report.macApplied = mac.applied;
    report.macFailed = mac.failed;
    co_return report;
}

QCoro::Task<DiskLoader::Reverted> DiskLoader::revert(Scope &scope)
{
    const LoadRecord::MacState before = co_await m_mac.background.off(
        scope, Background::Queue::General,
        [files = LoaderFiles(*this)]() mutable { return files.revertFiles(); });
    MacSettings settings(m_mac);
    QStringList left;
    // Without `held` only the options themselves are known, so they are applied as in a load and
    // then read again to find those that didn't take.
    if (before.held.isEmpty()) {
        co_await settings.apply(scope, before.mac, {}, true);
        const MacSettings::Values now = settings.read(); // without devices that aren't there
        for (const auto &[key, was] : before.mac.asKeyValueRange())
            if (now.value(key) != was) left << key;
    } else {
        left = co_await settings.putBack(scope, before.held);
    }
    Reverted reverted;
    for (const LiveSetting &setting : MacSettings::settings())
        if (left.contains(setting.id))
            reverted.left.append({setting.id, setting.name, before.mac.value(setting.id)});
    try {
        m_record.remove();
    } catch (const FileError &) {
        reverted.forgotten = false;
    }
    co_return reverted;
}
