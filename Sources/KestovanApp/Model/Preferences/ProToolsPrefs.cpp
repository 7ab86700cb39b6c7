/*
 * Holds the app's picture of Pro Tools' preferences as a snapshot that is replaced as a whole when
 * a reading differs. Three state files next to the backup folder keep the window queue, the last
 * check and the learned positions; they are recalled at first and written on each change. Learned
 * positions alter the map that the engine reads with, and the last check marks settings as
 * doubtful, so both have to be up to date before a reading is built. Comparisons, plug-in names
 * and differences are worked out from the current snapshot on demand.
 */
#include "KestovanApp/Model/Preferences/ProToolsPrefs.h"

#include "KestovanApp/Model/Profiles/ProfilePlaces.h"
#include "KestovanKit/Base/AppName.h"
#include "KestovanKit/Base/PrefsError.h"
#include "KestovanKit/Base/TextRules.h"
#include "KestovanKit/Preferences/FileSettings.h"
#include "KestovanKit/Preferences/ProTools.h"

namespace {

constexpr const char *queueFile = "Window Queue.json", *checkFile = "Last Check.json",
                     *learnedFile = "Learned Positions.json";

// Whether nothing that a person could see has changed.
bool sameReading(const PrefsSnapshot &a, const PrefsSnapshot &b)
{
    // Two files are compared by their bytes. If one is missing the pointers are compared, which
    // are equal just when both are missing.
    const bool sameFile = a.file && b.file ? a.file->bytes() == b.file->bytes() : a.file == b.file;
    // The engine is compared by pointer, so a new one counts as a change even if the file is the
    // same. Values read from the file aren't compared, since they follow from its bytes and the
    // engine.
    return sameFile && a.path == b.path && a.isThere == b.isThere && a.error == b.error &&
           a.unreadable == b.unreadable && a.files == b.files &&
           a.unreadableFiles == b.unreadableFiles && a.doubtful == b.doubtful &&
           a.engine == b.engine;
}

} // namespace

ProToolsPrefs::ProToolsPrefs(Common &common, Library &library)
    : m_common(common), m_library(library),
      m_plugins(std::make_shared<const PluginCatalog::Catalog>())
{
    // There is a snapshot with an engine from the start, so readers needn't test for null. It has
    // to be in m_now before refreshLearned() runs, which takes the engine's version from it.
    const auto nothing = std::make_shared<PrefsSnapshot>();
    nothing->path = ProTools::defaultPrefs(common.mac.places);
    nothing->engine = std::make_shared<const MergeEngine>(common.maps.settings, std::nullopt);
    m_now = nothing;
    refreshLearned();
}

void ProToolsPrefs::recall()
{
    // Sets the limit up to which recalled() waits, on the steady clock so that a change of the
    // time of day doesn't matter.
    m_patience = m_common.mac.clock.steady() + std::chrono::seconds(10);
    recall(queueFile, m_queue);
    recall(checkFile, m_check);
    recall(learnedFile, m_positions);
}

QCoro::Task<bool> ProToolsPrefs::recalled()
{
    Clock &clock = m_common.mac.clock;
    // Waits for all the state files, but the answer is about the queue alone. If just the last
    // check is still unread after ten seconds, the result is true.
    while (!m_unread.isEmpty() && clock.steady() < m_patience)
        co_await clock.sleep(m_scope, std::chrono::seconds(1));
    co_return !m_unread.contains(queueFile);
}

QString ProToolsPrefs::stateFile(const char *name) const
{
    return parentFolder(m_common.writer.backupFolder()) + u'/' + name;
}

bool ProToolsPrefs::store(const char *name, const QByteArray &bytes)
{
    // A failure becomes false here. setWindowQueue() tells the person about it, while the check
    // and the learned positions simply stay in memory.
    try {
        m_common.mac.files.makePath(parentFolder(stateFile(name)));
        m_common.writer.swapIn(stateFile(name), bytes);
        return true;
    } catch (const Failure &) {
        return false;
    }
}

QStringList ProToolsPrefs::stateFiles() const
{
    return {stateFile(checkFile), stateFile(queueFile), stateFile(learnedFile)};
}

LearnedPositions ProToolsPrefs::learnedByVersion() const
{
    return m_positions.value().value_or(LearnedPositions());
}

void ProToolsPrefs::refreshLearned()
{
    const auto version = ProTools::installedVersion(m_common.mac);
    auto learned =
        version ? learnedByVersion().versions.value(*version) : QMap<QString, QList<SpanRef>>();
    const SettingsMap map = m_common.maps.settings.overriding(learned);
    // A place that the map has no use for any more says nothing about its setting.
    learned.removeIf([&map](const std::pair<const QString &, QList<SpanRef> &> &place) {
        const Setting *setting = map.setting(place.first);
        // After the overriding, the setting must have exactly the learned spans. If it has others
        // or is gone from the map, the learned place isn't in use and would wrongly clear the
        // setting of doubt.
        return !setting || setting->spans != place.second;
    });
    const auto before = m_now.value();
    // Keeping the same engine matters: read() comes through here each time, and a fresh engine
    // would make sameReading() see a change in an unchanged file.
    if (learned == m_learned && before->engine->proToolsVersion() == version) return;
    m_learned = learned;
    // Snapshots are shared with readers, so a copy gets the new engine and the old one stays as it
    // was. The values in the copy still come from the former engine until the file is read again.
    const auto now = std::make_shared<PrefsSnapshot>(*before);
    now->engine = std::make_shared<const MergeEngine>(map, version);
    m_now = now;
}

void ProToolsPrefs::changeLearned(
    const std::function<void(QMap<QString, QList<SpanRef>> &)> &change)
{
    const auto version = ProTools::installedVersion(m_common.mac);
    // While the stored positions haven't been read, writing would replace them with just the new
    // ones.
    if (!version || m_unread.contains(learnedFile)) return; // it is learned anew
    // Nothing here, although the file counts as read, means that there was no file or that it made
    // no sense. In the second case it is backed up before it is overwritten.
    auto positions = m_positions.value();
    if (!positions) {
        // Another program's version may still make sense of it.
        try {
            if (m_common.mac.files.exists(stateFile(learnedFile)))
                m_common.writer.backup(stateFile(learnedFile), "couldn't be read");
        } catch (const FileError &) {
            return; // it is learned anew when it can be kept
        }
        positions.emplace();
    }
    // A version without positions gets an empty entry here, and positions of other versions stay
    // untouched.
    change(positions->versions[*version]);
    store(learnedFile, encode(*positions));
    // Set whether or not the file could be stored, so the positions hold at least while the app
    // runs. It has to come before refreshLearned(), which reads them from here.
    m_positions = positions;
    refreshLearned();
}

void ProToolsPrefs::addLearned(const QMap<QString, QList<SpanRef>> &spans)
{
    if (spans.isEmpty()) return;
    // A place learned anew replaces the one held for the same label.
    changeLearned([&](auto &learned) { learned.insert(spans); });
}

void ProToolsPrefs::dropLearned(const QSet<QString> &labels)
{
    if (labels.isEmpty()) return;
    changeLearned([&](auto &learned) {
        for (const QString &label : labels)
            learned.remove(label);
    });
}

// What the last check of this version found to read differently, and nobody has learned since.
QMap<QString, QString> ProToolsPrefs::doubtful(const std::optional<QString> &version) const
{
    const auto check = m_check.value();
    // A report about another version says nothing about this one, and without an installed version
    // nothing can be matched.
    if (!check || !version || check->proToolsVersion != version) return {};
    QMap<QString, QString> shown;
    // Maps each label to the text that the window showed, or to an empty text if there was none.
    // With A and B differing and a place learned for B since, just A is left.
    for (const PrefsCheck::Item &item : check->differing())
        if (!m_learned.contains(item.label))
            shown.insert(item.label, item.window.value_or(QString()));
    return shown;
}

// Pro Tools writes these into its preferences, too.
QMap<QString, QString> ProToolsPrefs::options(const PrefsFile &file) const
{
    QMap<QString, QString> values;
    for (const LiveSetting &setting : m_common.maps.live.settings) {
        if (!setting.prefs || !setting.prefs->proven) continue;
        try {
            QStringList held;
            for (const SpanRef &span : setting.prefs->spans)
                held << file.hex(span);
            // Looks up the value by its bytes: all spans together must equal one of the known
            // states. Bytes that fit none give an empty value, and the option is left out.
            const QString value = setting.prefs->values.key(held);
            if (!value.isEmpty()) values.insert(setting.id, value);
        } catch (const PrefsError &) {
            // This version keeps it elsewhere.
        }
    }
    return values;
}

bool ProToolsPrefs::isOwn(const QString &path) const
{
    return parentFolder(path) == ProTools::prefsFolder(m_common.mac.places);
}

QCoro::Task<> ProToolsPrefs::read(QString path)
{
    struct Found {
        std::optional<FileInfo> info;
        Handover<PrefsFile> file;
    };
    // Goes first, because the engine and the doubtful settings used further down depend on the
    // installed version and its learned places.
    refreshLearned();
    Mac &mac = m_common.mac;
    // The check after the wait compares with the path that was in use, not with `path`. A newly
    // chosen file is thus let through, while a reading that another choice has overtaken is
    // dropped.
    const QString used = this->path();
    Found found = co_await on(path, [&files = mac.files, path, schema = m_common.maps.schema,
                                     last = m_now.value(), written = m_written] {
        Found found{files.target(path), {}};
        const auto read = [&] {
            try {
                return PrefsFile::read(files, path, schema);
            } catch (const PrefsError &) {
                // Something may hold on to it for a moment.
                if (!last->file || last->path != path || written != found.info) throw;
                // Path and file info are those of the last reading that worked, so the parsed copy
                // stands in for the file. If either differs, the error goes on.
                return *last->file;
            }
        };
        found.file.take(read);
        return found;
    });
    if (this->path() != used) co_return; // another one was chosen meanwhile
    const auto before = m_now.value();
    const auto now = std::make_shared<PrefsSnapshot>();
    now->path = path;
    now->isThere = found.info.has_value();
    now->engine = before->engine;
    now->doubtful = doubtful(now->engine->proToolsVersion());
    // These settings live outside the Prefs file and are read before the try, so they are known
    // even when that file can't be read.
    const FileSettings::Current files = FileSettings::read(mac, now->engine->map());
    now->files = files.texts;
    now->unreadableFiles = files.unreadable;
    try {
        now->file = std::make_shared<const PrefsFile>(found.file.give());
        // Kept together with the parsed file, so that a later reading that fails can tell whether
        // the parsed copy still stands for what is on disk.
        m_written = found.info;
        const PrefsFile &file = *now->file;
        now->current = now->engine->capture(file).preferences;
        now->options = options(file);
        now->unreadable = now->engine->untrusted(file);
        const QString note =
            "Check Against Pro Tools found " + AppName(mac).display() +
            " reads this differently in this Pro Tools version - it loads through Pro "
            "Tools' Preferences window";
        // A reason that the engine gave stays; the note just fills in for doubtful settings that
        // would otherwise count as readable.
        for (const QString &label : now->doubtful.keys())
            if (!now->unreadable.contains(label)) now->unreadable.insert(label, note);
        now->health = PrefsHealth::check(file.bytes(), file.headerLength());
        now->notInThisVersion = now->engine->absent(file);
    } catch (const Failure &failure) {
        now->file.reset(); // it may look sound, and hold what makes no sense
        now->error = failure.text();
        now->unreadable = before->unreadable; // the same settings are listed until it is back
        now->notInThisVersion = before->notInThisVersion;
        const auto *error = dynamic_cast<const PrefsError *>(&failure);
        // Just the default file gets these explanations. A file that the person chose keeps the
        // plain error.
        if (path == ProTools::defaultPrefs(mac.places)) {
            if (!now->isThere)
                now->error = "Pro Tools has no preferences yet. It builds fresh ones when it opens "
                             "and saves them when it quits.";
            else if (error && error->kind == PrefsError::Kind::NotAPrefsFile) // emptied by a crash
                *now->error += QString(" ") + PrefsSnapshot::remedy;
        }
        // Each failed reading of this kind sets the timer again, so the file is tried every second
        // or so until it can be read or is gone.
        if (now->isThere && error && error->kind == PrefsError::Kind::Io) // held for a moment
            m_again = mac.clock.after(std::chrono::seconds(1), [this] { reload(); });
    }
    // An equal reading leaves the old snapshot in place, so what is built on its pointer stays
    // valid.
    if (!sameReading(*now, *before)) m_now = now;
}

void ProToolsPrefs::useDefaultFile()
{
    read(ProTools::defaultPrefs(m_common.mac.places));
}

QCoro::Task<> ProToolsPrefs::choosePrefsFile()
{
    const QStringList chosen = co_await m_common.mac.dialogs.open(
        m_scope, {.message = "Choose the Pro Tools Prefs file", .folder = parentFolder(path())});
    if (chosen.isEmpty()) co_return;
    if (sameText(parentFolder(standardPath(chosen.first())), m_common.writer.backupFolder()))
        m_common.messages.showError("That's a backup",
                                    "Pro Tools wouldn't use what is loaded into it. Revert to a "
                                    "Backup… in Settings › Advanced puts it back.");
    else
        co_await read(chosen.first());
}

QCoro::Task<> ProToolsPrefs::reloadPluginCatalog()
{
    Mac &mac = m_common.mac;
    auto loaded = co_await mac.background.off(
        m_scope, Background::Queue::General,
        [&files = mac.files, paths = PluginInventory::Paths::standard()] {
            return PluginCatalog::load(files, paths);
        });
    // An unchanged catalog keeps its pointer, as the names and comparisons are looked up with it.
    if (loaded != *m_plugins.value())
        m_plugins = std::make_shared<const PluginCatalog::Catalog>(std::move(loaded));
}

QCoro::Task<> ProToolsPrefs::rescanPlugins()
{
    co_await reloadPluginCatalog();
    // A set, because one plug-in can come in several variants: three variants of the same name
    // count as one.
    QSet<QString> names;
    for (const PluginCatalog::Variant &variant : m_plugins.value()->variants)
        names.insert(variant.name);
    m_common.messages.notify("Plug-in list updated",
                             "Found " + QString::number(names.size()) +
                                 " plug-ins on this Mac. Rescan after installing or removing "
                                 "plug-ins.");
}

QMap<QString, QString> ProToolsPrefs::pluginNames() const
{
    // The function below reads from nothing but this, so a new source of names has to be added
    // here as well.
    const Names from{m_now, m_plugins, m_common.settings.learnedPluginNames.value(),
                     m_library.favoriteNames()};
    return m_names.of(from, [&from] {
        QMap<QString, QString> names = from.plugins->names;
        // Later sources win for the same plug-in: learned names over the scanned ones, then those
        // in the current preferences, then those in saved favorites.
        names.insert(from.learned);
        const FavoriteNames current = favoriteNames(from.prefs->current);
        for (const Setting &setting : from.prefs->engine->map().settings) {
            if (setting.control != Setting::Control::PluginList) continue;
            names.insert(current.value(setting.label));
            names.insert(from.saved.value(setting.label));
        }
        return names;
    });
}

// Finds a missing name by elimination. If favorites A and B have names, C has none, and the top of
// the AudioSuite menu shows A, B and X, then C is X. Whenever the match isn't unique, nothing is
// learned.
QCoro::Task<> ProToolsPrefs::learnAudioSuiteNames()
{
    const auto prefs = m_now.value();
    const auto &settings = prefs->engine->map().settings;
    const auto setting = std::find_if(settings.begin(), settings.end(), [](const Setting &one) {
        return one.control == Setting::Control::PluginList && one.title.startsWith("AudioSuite");
    });
    if (setting == settings.end()) co_return;
    const QStringList spans = prefs->current.settings.value(setting->label).spans;
    const auto favorites = spans.isEmpty() ? std::nullopt : Setting::favorites(spans.first());
    if (!favorites) co_return;

    const QMap<QString, QString> names = pluginNames();
    QSet<QString> known;
    QStringList unnamed;
    for (const FavoritePlugin &plugin : *favorites) {
        if (names.contains(plugin.id))
            known.insert(names[plugin.id]);
        else if (!plugin.name)
            unnamed << plugin.id;
    }
    // With none unnamed there is nothing to learn, and with two the menu couldn't tell which name
    // belongs to which.
    if (unnamed.size() != 1) co_return;

    QList<MenuItemInfo> items;
    try {
        items = co_await m_common.menus.off(
            m_scope, [menus = m_common.menus] { return menus.list(QStringList{"AudioSuite"}); });
    } catch (const Failure &) {
        co_return; // the next session that opens tells
    }
    // The favourites stand at the top, before the first submenu.
    qsizetype count = 0;
    QStringList candidates;
    for (const MenuItemInfo &item : items) {
        // A path of two parts is an entry directly in the menu; deeper ones belong to submenus.
        if (item.path.size() != 2) continue;
        if (item.hasSubmenu) break;
        ++count;
        if (!known.contains(item.path.last())) candidates << item.path.last();
    }
    // The number at the top must equal the number of favorites. Otherwise the menu shows another
    // state than the file, and the one name left over could belong to something else.
    if (count != favorites->size() || candidates.size() != 1) co_return;
    auto learned = m_common.settings.learnedPluginNames.value();
    learned.insert(unnamed.first(), candidates.first());
    m_common.settings.learnedPluginNames.set(learned);
}

QCoro::Task<> ProToolsPrefs::keepVersionSample()
{
    const auto version = ProTools::installedVersion(m_common.mac);
    if (!version) co_return;
    const QString folder = AppName(m_common.mac).supportFolder() + "/Pro Tools Versions";
    // A slash in the version would be taken for a folder, so it becomes a hyphen.
    const QString sample =
        folder + "/Pro Tools Prefs " + QString(*version).replace(u'/', u'-') + ".prefs";
    try {
        co_await on([&files = m_common.mac.files, path = path(), folder, sample] {
            if (!files.target(path)) return;
            files.makePath(folder);
            // The first sample of a version stays, and later calls for the same version copy
            // nothing.
            if (!files.exists(sample)) files.copy(path, sample);
        });
    } catch (const Failure &) {
        // The next quit tries again.
    }
}

void ProToolsPrefs::setWindowQueue(std::optional<WindowQueue> queue)
{
    // An empty queue is the same as none, so readers needn't tell the two apart and no file is
    // kept for it.
    if (queue && queue->settings.isEmpty()) queue.reset();
    // The queue set here takes the place of the stored one, so recalled() no longer has to wait
    // for that file.
    m_unread.remove(queueFile);
    // Set before the file is written: even if storing fails, the queue holds while the app stays
    // open, which is what the message below relies on.
    m_queue = queue;
    if (queue) {
        if (!store(queueFile, encode(*queue, JsonStyle::Compact)))
            m_common.messages.notify("A part of the load couldn't be noted down",
                                     "Keep " + AppName(m_common.mac).display() +
                                         " open until Pro Tools has started: what only Pro Tools' "
                                         "Preferences window can set is forgotten otherwise.");
        return;
    }
    try {
        if (m_common.mac.files.exists(stateFile(queueFile)))
            m_common.mac.files.remove(stateFile(queueFile));
    } catch (const FileError &) {
        store(queueFile, "{}"); // counts as none
    }
}

void ProToolsPrefs::setPrefsCheck(PrefsCheck::Report report)
{
    m_unread.remove(checkFile);
    // Encoded before the next line moves the report away. A failed write passes silently, and the
    // report then lasts as long as the app runs.
    store(checkFile, encode(report));
    m_check = std::move(report);
}

void ProToolsPrefs::shownInWindow(const QMap<QString, QString> &values)
{
    auto check = m_check.value();
    if (!check) return;
    // Just the shown text changes. The outcome stays as the check found it, so a doubtful setting
    // remains doubtful but is told with its present value.
    for (PrefsCheck::Item &item : check->items)
        if (values.contains(item.label)) item.window = values[item.label];
    setPrefsCheck(*check);
}

Comparison::Facts ProToolsPrefs::facts() const
{
    const auto queue = m_queue.value();
    // Holds everything that a Comparison is built from, queued values included. compare() uses it
    // both for the lookup and for building, so a new input belongs here.
    return {m_now,
            m_plugins,
            pluginNames(),
            m_common.settings.recallDefaults.value(),
            queue ? queue->settings : QMap<QString, QStringList>(),
            ProfilePlaces::roomName};
}

std::shared_ptr<const Comparison> ProToolsPrefs::compare() const
{
    const Comparison::Facts now = facts();
    // The result is shared, so a caller can hold on to it while the preferences change underneath.
    return m_comparison.of(now, [&now] { return std::make_shared<const Comparison>(now); });
}

QSet<QString> ProToolsPrefs::differing(const Profile &profile) const
{
    // Looked up by the comparison as well as the profile, because the same profile differs in
    // other settings once the preferences have changed.
    return m_differing.of(profile, compare());
}

QSet<QString> ProToolsPrefs::suggestedTicks(const Profile &profile) const
{
    return compare()->suggestedTicks(profile, differing(profile));
}

QStringList ProToolsPrefs::changedByLoad(const Profile &profile) const
{
    const auto by = compare();
    return m_changedByLoad.of({by, profile}, [&] { return by->changedByLoad(profile); });
}
