#include "KestovanKit/Disk/DiskLoader.h"

#include "KestovanKit/Base/AppName.h"
#include "KestovanKit/Base/Bytes.h"
#include "KestovanKit/Base/TextRules.h"
#include "KestovanKit/Preferences/FileSettings.h"
#include "KestovanKit/Preferences/ProTools.h"
#include "KestovanKit/Profiles/MacSettings.h"
#include "KestovanKit/Profiles/ProfileFile.h"

// What puts this Mac back as it was before the first load since the last revert.
struct DiskLoader::State {
    QDateTime date; // of that first load
    QStringList profiles;
    QString prefsBackup;
    QMap<QString, std::optional<QString>> files; // path: backup; nothing when there was no file
    QMap<QString, QString> mac;

    template <class Members>
    static void members(Members &m)
    {
        m("date", &State::date);
        m("profiles", &State::profiles);
        m("prefsBackup", &State::prefsBackup);
        m("files", &State::files);
        m("mac", &State::mac);
    }

    QStringList backups() const
    {
        QStringList paths{prefsBackup};
        for (const auto &backup : files)
            if (backup) paths << *backup;
        return paths;
    }
};

namespace {

const QString damagedState = QStringLiteral("last-load damaged ");

// A choice of the profile's can't release what the map holds back.
QSet<QString> heldBack(const Profile &profile, const SettingsMap &map)
{
    QSet<QString> labels;
    for (const Setting &setting : map.settings)
        if (setting.room == Recall::Stored ||
            (profile.recall && profile.recall->value(setting.label) == Recall::Stored))
            labels.insert(setting.label);
    return labels;
}

// The bytes that give the setting this value, nothing when they aren't known.
std::optional<QStringList> bytesFor(const LiveSetting &setting, const QString &value)
{
    if (!setting.prefs) return {};
    const auto found = setting.prefs->values.constFind(value);
    if (found == setting.prefs->values.constEnd() || found->size() != setting.prefs->spans.size())
        return {};
    return *found;
}

bool holds(const PrefsFile &file, const SpanRef &span, const QString &hex)
{
    try {
        return file.hex(span).compare(hex, Qt::CaseInsensitive) == 0;
    } catch (const PrefsError &) {
        return false; // the load tells why
    }
}

bool holds(const PrefsFile &file, const LiveSetting &setting, const QStringList &bytes)
{
    for (qsizetype i = 0; i < bytes.size(); ++i)
        if (!holds(file, setting.prefs->spans[i], bytes[i])) return false;
    return true;
}

LoaderError loaderError(const Failure &failure, bool unchanged)
{
    if (!unchanged) return {failure.text() + " Revert can still put this Mac back.", false};
    const auto *error = dynamic_cast<const ReplaceError *>(&failure);
    return {error ? error->reason : failure.text(), true};
}

QString quoted(const QStringList &paths)
{
    QStringList names;
    for (const QString &path : paths)
        names << "“" + lastComponent(path) + "”";
    return names.join(", ");
}

} // namespace

DiskLoader::Maps DiskLoader::Maps::bundled(Mac &mac)
{
    return {SettingsMap::bundled(mac), LiveMap::bundled(mac), BlockSchema::bundled(mac)};
}

DiskLoader::DiskLoader(Mac &mac)
    : m_mac(mac), m_writer(mac, mac.places.applicationSupport() + u'/' + AppName::loaderName)
{
}

QString DiskLoader::folder() const
{
    return parentFolder(m_writer.backupFolder());
}

QList<DiskLoader::Entry> DiskLoader::entries(const QString &folder) const
{
    QList<Entry> entries;
    for (const QString &place : {folder, folder + "/Profiles"}) {
        try {
            for (const QString &name : m_mac.files.list(place))
                if (Profile::isProfileFile(name)) entries << entry(place + u'/' + name);
        } catch (const FileError &) {
            // Not there, or not for us: nothing to load from it.
        }
    }
    const FinderOrder order;
    std::stable_sort(entries.begin(), entries.end(),
                     [&](const Entry &a, const Entry &b) { return order(a.name, b.name); });
    return entries;
}

DiskLoader::Entry DiskLoader::entry(const QString &path) const
{
    Entry entry{path, withoutExtension(lastComponent(path)), {}, {}};
    const QString damaged = "It can't be read - it may be damaged.";
    try {
        entry.profile = ProfileFile::read(m_mac.files, path);
    } catch (const JsonError &) {
        entry.problem = damaged;
    } catch (const FileError &error) {
        entry.problem = error.kind == FileError::Kind::TooLarge
                            ? damaged
                            : "It can't be read - it may be damaged, or still copying.";
    }
    return entry;
}

DiskLoader::Plan DiskLoader::plan(const Entry &entry, const Maps &maps,
                                  const QSet<QString> &installed, bool includeMac) const
{
    if (!entry.profile) return {};
    const auto target =
        PrefsFile::read(m_mac.files, ProTools::defaultPrefs(m_mac.places), maps.schema);
    Plan plan = planFor(entry, target, maps, installed);
    if (includeMac) plan.mac = macChanges(entry);
    return plan;
}

DiskLoader::MacValues DiskLoader::macChanges(const Entry &entry) const
{
    if (!entry.profile || !entry.profile->live) return {};
    MacValues changes;
    for (const QString &key : MacSettings(m_mac).differences(*entry.profile->live, false))
        changes.insert(key, entry.profile->live->value(key));
    return changes;
}

DiskLoader::Plan DiskLoader::planFor(const Entry &entry, const PrefsFile &target, const Maps &maps,
                                     const QSet<QString> &installed) const
{
    Plan plan;
    const Profile &profile = *entry.profile;
    const auto [preferences, leftOut] = MergeEngine::withInstalledPlugins(
        profile, maps.settings, installed,
        [](const FavoritePlugin &plugin) { return plugin.name.value_or(plugin.id); });
    plan.leftOut = leftOut;
    plan.prefs = MergeEngine(maps.settings, ProTools::installedVersion(m_mac))
                     .plan(preferences, target, FileSettings::read(m_mac, maps.settings).texts, {},
                           heldBack(profile, maps.settings));

    const QMap<QString, QString> live = profile.live.value_or(QMap<QString, QString>());
    for (const LiveSetting &setting : maps.live.settings) {
        if (!Profile::isLive(setting.id) || !live.contains(setting.id)) continue;
        const QString wanted = live[setting.id];
        const auto bytes = bytesFor(setting, wanted);
        if (!setting.prefs)
            plan.optionsNeedSession << setting.name;
        else if (bytes && !holds(target, setting, *bytes))
            plan.options.append({setting.id, setting.name, wanted});
    }
    return plan;
}

QByteArray DiskLoader::withOptions(const QByteArray &prefs, const QList<Choice> &options,
                                   const Maps &maps)
{
    if (options.isEmpty()) return prefs;
    const PrefsFile file(prefs, maps.schema);
    QByteArray changed = prefs;
    for (const Choice &option : options) {
        const auto setting = std::find_if(maps.live.settings.begin(), maps.live.settings.end(),
                                          [&](const LiveSetting &s) { return s.id == option.id; });
        if (setting == maps.live.settings.end()) continue;
        const auto hex = bytesFor(*setting, option.value);
        if (!hex) continue;
        for (qsizetype i = 0; i < hex->size(); ++i) {
            const auto range = file.range(setting->prefs->spans[i]);
            const auto bytes = bytesFromHex(hex->at(i));
            if (!bytes || bytes->size() != range.length())
                throw PrefsError::verifyFailed(option.name);
            changed.replace(range.start, range.length(), *bytes);
        }
    }
    return changed;
}

PrefsWriter DiskLoader::writer(const Maps &maps)
{
    return {m_mac,
            m_writer,
            MergeEngine(maps.settings, ProTools::installedVersion(m_mac)),
            maps.schema,
            ProTools::defaultPrefs(m_mac.places),
            [this](const QString &path, const QString &label) { return backup(path, label); }};
}

QCoro::Task<DiskLoader::Report> DiskLoader::load(Scope &scope, Entry entry, Maps maps,
                                                 QSet<QString> installed, bool includeMac)
{
    const MacValues wanted = includeMac ? macChanges(entry) : MacValues();
    MacSettings settings(m_mac);
    MacValues before = settings.read();
    before.removeIf([&](const auto &setting) { return !wanted.contains(setting.key()); });
    Report report = co_await m_mac.background.off(
        scope, Background::Queue::General, [&mac = m_mac, entry, maps, installed, before] {
            return DiskLoader(mac).loadFiles(entry, maps, installed, before);
        });
    // What the devices here don't have is left out already.
    const auto mac = co_await settings.apply(scope, wanted, {}, true);
    report.macApplied = mac.applied;
    report.macFailed = mac.failed;
    co_return report;
}

// What is replaced, and what the Mac's settings are, is remembered before anything changes.
DiskLoader::Report DiskLoader::loadFiles(const Entry &entry, const Maps &maps,
                                         const QSet<QString> &installed, const MacValues &mac)
{
    std::optional<QByteArray> earlier; // the record of the loads before this one
    std::optional<UndoInfo> undo;
    Plan plan;
    try {
        if (entry.problem) throw Failure(*entry.problem);
        if (ProTools::isRunning(m_mac.workspace)) throw PrefsError::proToolsRunning();
        earlier = m_writer.contents(statePath());
        const auto target =
            PrefsFile::read(m_mac.files, ProTools::defaultPrefs(m_mac.places), maps.schema);
        plan = planFor(entry, target, maps, installed);
        writer(maps).write(
            plan.prefs, target, "before loading " + entry.name,
            [&](const QByteArray &bytes) { return withOptions(bytes, plan.options, maps); },
            [&](const UndoInfo &info) {
                undo = info;
                remember(info, mac, entry.name);
            });
    } catch (const Failure &failure) {
        const bool unchanged = !undo || isAsBefore(*undo);
        if (undo && unchanged) forget(earlier);
        throw loaderError(failure, unchanged);
    }

    Report report{.loaded = plan.prefsCount()};
    try {
        const auto written =
            PrefsFile::read(m_mac.files, ProTools::defaultPrefs(m_mac.places), maps.schema);
        report.notAsWritten = writer(maps).notAsWritten(plan.prefs, written);
    } catch (const PrefsError &) {
        // The write has compared the whole file already.
    }
    return report;
}

QString DiskLoader::backup(const QString &path, const QString &label)
{
    const auto state = this->state();
    std::vector<Subscription> needed;
    if (state)
        for (const QString &backup : state->backups())
            needed.push_back(m_writer.keep(backup));
    // A damaged record may name any of the backups.
    bool damaged = !state && canRevert();
    if (m_mac.files.exists(folder()))
        for (const QString &name : m_mac.files.list(folder()))
            damaged |= name.startsWith(damagedState);
    // A guest leaves nothing in the host's Trash.
    m_writer.setKeepCount(damaged ? std::nullopt : std::optional(backupsKept),
                          SafeWriter::Beyond::Deleted);
    return m_writer.backup(path, label);
}

bool DiskLoader::canRevert() const
{
    return m_mac.files.exists(statePath());
}

// Nothing when no load is remembered, or the record is damaged. Throws FileError.
std::optional<DiskLoader::State> DiskLoader::state() const
{
    if (!canRevert()) return {};
    const QByteArray bytes = m_mac.files.read(statePath());
    try {
        return decode<State>(bytes);
    } catch (const JsonError &) {
        return {};
    }
}

std::optional<DiskLoader::Loaded> DiskLoader::loadedSinceRevert() const
{
    try {
        const auto state = this->state();
        return state ? std::optional(Loaded{state->profiles, state->date}) : std::nullopt;
    } catch (const FileError &) {
        return {};
    }
}

void DiskLoader::remember(const UndoInfo &undo, const MacValues &mac, const QString &name)
{
    auto state = this->state();
    if (!state) {
        if (canRevert())
            m_mac.files.move(statePath(),
                             folder() + u'/' + damagedState + m_mac.system.uuid() + ".json");
        state = State{.date = m_mac.clock.now(), .prefsBackup = undo.prefs};
    }
    state->profiles << name;
    // What the first load replaced is what a revert brings back.
    for (auto it = undo.files.begin(); it != undo.files.end(); ++it)
        if (!state->files.contains(it.key())) state->files.insert(it.key(), *it);
    for (auto it = mac.begin(); it != mac.end(); ++it)
        if (!state->mac.contains(it.key())) state->mac.insert(it.key(), *it);
    m_mac.files.makePath(folder());
    m_writer.swapIn(statePath(), encode(*state));
}

// A load that came to nothing leaves the record as it found it.
void DiskLoader::forget(const std::optional<QByteArray> &earlier)
{
    try {
        if (earlier)
            m_writer.swapIn(statePath(), *earlier);
        else if (canRevert())
            m_mac.files.remove(statePath());
    } catch (const FileError &) {
        // A revert then brings back what is there now.
    }
}

bool DiskLoader::isAsBefore(const UndoInfo &undo) const
{
    auto files = undo.files;
    files.insert(ProTools::defaultPrefs(m_mac.places), undo.prefs);
    try {
        for (auto file = files.begin(); file != files.end(); ++file)
            if (*file ? m_mac.files.read(file.key()) != m_mac.files.read(**file)
                      : m_mac.files.exists(file.key()))
                return false;
        return true;
    } catch (const FileError &) {
        return false;
    }
}

QCoro::Task<DiskLoader::Reverted> DiskLoader::revert(Scope &scope)
{
    const MacValues before =
        co_await m_mac.background.off(scope, Background::Queue::General,
                                      [&mac = m_mac] { return DiskLoader(mac).revertFiles(); });
    MacSettings settings(m_mac);
    co_await settings.apply(scope, before, {}, true);
    Reverted reverted;
    const MacValues now = settings.read();
    for (const LiveSetting &setting : MacSettings::settings())
        if (before.contains(setting.id) && now.value(setting.id) != before[setting.id])
            reverted.left.append({setting.id, setting.name, before[setting.id]});
    try {
        m_mac.files.remove(statePath());
    } catch (const FileError &) {
        reverted.forgotten = false;
    }
    co_return reverted;
}

DiskLoader::MacValues DiskLoader::revertFiles()
{
    const auto state = this->state();
    if (!state) throw Failure("Nothing to revert - no profile has been loaded here.");
    if (ProTools::isRunning(m_mac.workspace)) throw PrefsError::proToolsRunning();
    QStringList missing;
    for (const QString &backup : state->backups())
        if (!m_mac.files.exists(backup)) missing << backup;
    if (!missing.isEmpty())
        throw Failure(
            "Nothing was put back, because these backups are missing: " + quoted(missing) + ".");
    writer({}).undo({state->prefsBackup, state->files});
    return state->mac;
}
