/*
 * Reads profiles, works out what they would change in Pro Tools' preferences, writes that, and
 * undoes it. The list and the plan only read; loadFiles plans anew from the file as it is at that
 * moment and has LoadRecord remember the replaced files within the write. If the write fails, the
 * files are compared with their backups to decide whether the record goes back to its earlier
 * state or stays for a revert. revertFiles puts the files back but leaves the record, which its
 * caller removes.
 */
#include "KestovanKit/Disk/LoaderFiles.h"

#include "KestovanKit/Base/Bytes.h"
#include "KestovanKit/Base/TextRules.h"
#include "KestovanKit/Preferences/FileSettings.h"
#include "KestovanKit/Preferences/ProTools.h"
#include "KestovanKit/Profiles/ProfileFile.h"

namespace {

// A choice of the profile's can't release what the map holds back.
QSet<QString> heldBack(const Profile &profile, const SettingsMap &map)
{
    // Either side can hold a setting back, the map or the profile, and neither can undo the
    // other's choice.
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
    // Values and spans are matched by index in differs and withOptions, so a list of another
    // length would pair bytes with the wrong place or run past the end.
    if (found == setting.prefs->values.constEnd() || found->size() != setting.prefs->spans.size())
        return {};
    return *found;
}

bool differs(const PrefsFile &file, const LiveSetting &setting, const QStringList &bytes)
{
    // Stops at the first span that differs. A span that can't be found before that makes the
    // option count as not different, so planFor leaves it out.
    try {
        for (qsizetype i = 0; i < bytes.size(); ++i)
            if (file.hex(setting.prefs->spans[i]).compare(bytes[i], Qt::CaseInsensitive) != 0)
                return true;
    } catch (const PrefsError &) {
        // This Pro Tools keeps it elsewhere, or doesn't have it: the rest still loads.
    }
    return false;
}

LoaderError loaderError(const Failure &failure, bool unchanged)
{
    // The promise of a revert is made only where loadFiles has left the record in place; when
    // nothing changed, the cause alone is told.
    if (!unchanged) return {failure.text() + " Revert can still put this Mac back.", false};
    return {causeOf(failure), true};
}

// Profiles that are called alike keep their files' names.
void giveShortNames(QList<LoaderFiles::Entry> &entries)
{
    // Counted in full before any name is given, as the first of two equal names can't know of the
    // second. If two files both give "Mix", each keeps its file title; a single "Mix" gets the
    // short name.
    QHash<QString, int> alike;
    for (const auto &entry : entries)
        ++alike[textKey(ProfileFile::nameIn(entry.path))];
    for (auto &entry : entries)
        if (const QString name = ProfileFile::nameIn(entry.path); alike[textKey(name)] == 1)
            entry.name = name;
}

QString quoted(const QStringList &paths)
{
    QStringList names;
    for (const QString &path : paths)
        names << "“" + lastComponent(path) + "”";
    return names.join(", ");
}

} // namespace

LoaderFiles::Maps LoaderFiles::Maps::bundled(const AnyThread &mac)
{
    return {SettingsMap::bundled(mac), LiveMap::bundled(mac), BlockSchema::bundled(mac)};
}

QList<LoaderFiles::Entry> LoaderFiles::entries(const QString &folder) const
{
    QList<Entry> entries;
    for (const QString &place : {folder, folder + "/Profiles"}) {
        // One try for each place, so that a folder without "Profiles" still shows its own files.
        try {
            for (const QString &name : m_mac.files.list(place))
                if (Profile::isProfileFile(name)) entries << entry(place + u'/' + name);
        } catch (const FileError &) {
            // Not there, or not for us: nothing to load from it.
        }
    }
    giveShortNames(entries);
    const FinderOrder order;
    // Stable, so entries that the order holds equal stay as found: those of the folder before
    // those of "Profiles".
    std::stable_sort(entries.begin(), entries.end(),
                     [&](const Entry &a, const Entry &b) { return order(a.name, b.name); });
    return entries;
}

LoaderFiles::Entry LoaderFiles::entry(const QString &path) const
{
    // Starts with the file's title as its name; only giveShortNames, which sees the whole list,
    // can shorten it. A file that can't be read still gives an entry, with a problem in place of a
    // profile.
    Entry entry{path, fileTitle(path), {}, {}};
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

LoaderFiles::Plan LoaderFiles::plan(const Entry &entry, const Maps &maps,
                                    const QSet<QString> &installed) const
{
    // An entry with a problem has nothing to plan, so the preferences aren't even read.
    if (!entry.profile) return {};
    return planFor(entry,
                   PrefsFile::read(m_mac.files, ProTools::defaultPrefs(m_mac.places), maps.schema),
                   maps, installed);
}

LoaderFiles::Plan LoaderFiles::planFor(const Entry &entry, const PrefsFile &target,
                                       const Maps &maps, const QSet<QString> &installed) const
{
    Plan plan;
    const Profile &profile = *entry.profile;
    // Plug-ins that aren't installed are taken out before the engine plans, so it never sees them;
    // what was dropped is reported by label in `leftOut`.
    const auto [preferences, leftOut] = MergeEngine::withInstalledPlugins(
        profile, maps.settings, installed,
        [](const FavoritePlugin &plugin) { return plugin.name.value_or(plugin.id); });
    plan.leftOut = leftOut;
    const MergeEngine engine(maps.settings, ProTools::installedVersion(m_mac));
    plan.prefs = engine.plan(preferences, target, FileSettings::read(m_mac, maps.settings).texts,
                             {}, heldBack(profile, maps.settings));

    const QMap<QString, QString> live = profile.live.value_or(QMap<QString, QString>());
    for (const LiveSetting &setting : maps.live.settings) {
        // An option that the profile doesn't name is left as it is on this Mac.
        if (!Profile::isLive(setting.id) || !live.contains(setting.id)) continue;
        const QString wanted = live[setting.id];
        const auto bytes = bytesFor(setting, wanted);
        // Three outcomes: an option with no place in the preferences is listed for an open
        // session, without a look at its present value; one with known bytes, a known layout and a
        // different value is planned; any other is dropped without a word.
        if (!setting.prefs)
            plan.optionsNeedSession << setting.name;
        else if (bytes && !engine.unknownLayout({.spans = setting.prefs->spans}, target) &&
                 differs(target, setting, *bytes))
            plan.options.append({setting.id, setting.name, wanted});
    }
    return plan;
}

QByteArray LoaderFiles::withOptions(const QByteArray &prefs, const QList<Choice> &options,
                                    const Maps &maps)
{
    if (options.isEmpty()) return prefs;
    // The ranges come from the file as it was parsed, not from `changed`. They stay right because
    // each replacement has exactly the length of its range: for a range of two bytes, four hex
    // digits fit and six throw. Other lengths would shift all that follows.
    const PrefsFile file(prefs, maps.schema);
    QByteArray changed = prefs;
    for (const Choice &option : options) {
        const auto setting = std::find_if(maps.live.settings.begin(), maps.live.settings.end(),
                                          [&](const LiveSetting &s) { return s.id == option.id; });
        if (setting == maps.live.settings.end()) continue;
        const auto hex = bytesFor(*setting, option.value);
        // An option without known bytes is skipped here; planFor doesn't plan any such option.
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

PrefsWriter LoaderFiles::writer(const Maps &maps)
{
    return {m_mac,
            m_record.writer,
            MergeEngine(maps.settings, ProTools::installedVersion(m_mac)),
            maps.schema,
            ProTools::defaultPrefs(m_mac.places),
            [record = m_record](const QString &path, const QString &label) {
                return record.backup(path, label);
            }};
}

// What is replaced, and what the Mac's settings are, is remembered before anything changes.
LoaderFiles::Report LoaderFiles::loadFiles(const Entry &entry, const Maps &maps,
                                           const QSet<QString> &installed,
                                           const LoadRecord::MacState &mac)
{
    // Stays empty when there was no record; restore then removes the one that this load began.
    std::optional<QByteArray> earlier; // the record of the loads before this one
    SafeWriter::Receipts replaced;
    Plan plan;
    Report report;
    try {
        if (entry.problem) throw Failure(*entry.problem);
        // Checked before the preferences are read, so that a load refused here has written nothing
        // and is reported as unchanged.
        if (ProTools::isRunning(m_mac.workspace)) throw PrefsError::proToolsRunning();
        earlier = m_record.bytes();
        const auto target =
            PrefsFile::read(m_mac.files, ProTools::defaultPrefs(m_mac.places), maps.schema);
        // Planned against the file just read, since it may have changed after the plan that a
        // person saw.
        plan = planFor(entry, target, maps, installed);
        writer(maps).write(
            plan.prefs, target, "before loading " + entry.name,
            [&](const QByteArray &bytes) { return withOptions(bytes, plan.options, maps); },
            [&](const SafeWriter::Receipts &receipts) {
                // Stored before remember is called, because that can throw too, and the catch
                // below needs the receipts to compare the files and restore the record.
                replaced = receipts;
                report.revertsAll = m_record.remember(replaced, mac, entry.name);
            });
    } catch (const Failure &failure) {
        const bool unchanged = isAsBefore(replaced);
        // Empty receipts mean that remember was never reached, so there is no record to restore.
        // If the files did change, the new record must stay, as a revert depends on it.
        if (unchanged && !replaced.isEmpty()) m_record.restore(earlier);
        throw loaderError(failure, unchanged);
    }

    report.loaded = plan.prefsCount();
    try {
        const auto written =
            PrefsFile::read(m_mac.files, ProTools::defaultPrefs(m_mac.places), maps.schema);
        report.notAsWritten = writer(maps).notAsWritten(plan.prefs, written);
    } catch (const PrefsError &) {
        // The write has compared the whole file already.
    }
    return report;
}

bool LoaderFiles::isAsBefore(const SafeWriter::Receipts &replaced) const
{
    // A file with a backup must equal it byte for byte, and one without must not exist. Empty
    // receipts give true. A file that can't be read gives false: sameness isn't proved, so the
    // record stays.
    try {
        for (const auto &[path, backup, written] : replaced)
            if (backup ? m_mac.files.read(path) != m_mac.files.read(*backup)
                       : m_mac.files.exists(path))
                return false;
        return true;
    } catch (const FileError &) {
        return false;
    }
}

std::optional<LoaderFiles::Loaded> LoaderFiles::loadedSinceRevert() const
{
    try {
        const auto state = m_record.state();
        return state ? std::optional(Loaded{state->profiles, state->date}) : std::nullopt;
    } catch (const FileError &) {
        return {};
    }
}

LoadRecord::MacState LoaderFiles::revertFiles()
{
    const auto state = m_record.state();
    if (!state) throw Failure("Nothing to revert - no profile has been loaded here.");
    if (ProTools::isRunning(m_mac.workspace)) throw PrefsError::proToolsRunning();
    // Checked for all files before the first is touched, so a missing backup stops the revert
    // while everything is still in place.
    const QStringList missing = m_record.missingBackups(*state);
    if (!missing.isEmpty())
        throw Failure(
            "Nothing was put back, because these backups are missing: " + quoted(missing) + ".");
    // The preferences go first, in the same order that remember expects. A path without a backup
    // stands for a file that didn't exist before the load.
    SafeWriter::Receipts replaced{{ProTools::defaultPrefs(m_mac.places), state->prefsBackup}};
    for (const auto &[path, backup] : state->files.asKeyValueRange())
        replaced.append({path, backup});
    // Empty maps are passed because undo is given only paths and backups here, with no settings to
    // plan.
    writer({}).undo(replaced);
    // Only the MacState part is returned; the caller still has to set those values back and then
    // remove the record.
    return *state;
}
