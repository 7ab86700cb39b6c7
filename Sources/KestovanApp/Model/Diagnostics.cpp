/*
 * Collects preference files, profiles, state files and recent crash reports into a temporary
 * folder, adds a text summary and packs it all into one zip. `exportLogs` asks for the place and
 * reports failures; `writeLogs` does the work in order: gather, summarise, pack, then swap the
 * finished zip into place. `gather` passes each file to `copyInto`, which lets single files fail
 * without ending the export. The summary is built by `facts` from the state that `logSummary` has
 * just reloaded.
 */
#include "KestovanApp/Model/Diagnostics.h"

#include "KestovanApp/Model/Profiles/BackupLabel.h"
#include "KestovanKit/Base/AppName.h"
#include "KestovanKit/Base/Readable.h"
#include "KestovanKit/Base/TextRules.h"
#include "KestovanKit/Preferences/ProTools.h"

namespace {

// Gone when this goes; a leftover in the temporary folder does no harm.
struct WorkFolder {
    // Only chooses a unique path; the folder itself comes into being when something is made below
    // it.
    explicit WorkFolder(Mac &mac)
        : files(mac.files), path(mac.places.temporary() + u'/' + mac.system.uuid())
    {
    }
    ~WorkFolder()
    {
        // A destructor must not let an exception out, least of all while a failure from
        // `writeLogs` is already on its way, since that would end the program.
        try {
            if (files.exists(path)) files.remove(path);
        } catch (const FileError &) {
        }
    }
    FileOps &files;
    const QString path;
};

} // namespace

Diagnostics::Diagnostics(Common &common, Library &library, ProToolsPrefs &prefs)
    : m_common(common), m_library(library), m_prefs(prefs)
{
}

QCoro::Task<> Diagnostics::exportLogs()
{
    Mac &mac = m_common.mac;
    const AppName name(mac);
    mac.application.activate();
    const auto zip = co_await mac.dialogs.save(
        m_scope, {.message = name.display() + " logs: Pro Tools' preferences, your profiles and " +
                             name.possessive() + " checks - send this file to us.",
                  .name = name.display() + " Logs " +
                          mac.clock.local().toString("yyyy-MM-dd HH.mm") + ".zip",
                  .folder = mac.places.desktop(),
                  .extension = "zip"});
    // No path means that the dialog was left without a choice, which is no error.
    if (!zip) co_return;
    try {
        co_await writeLogs(*zip);
    } catch (const Failure &failure) {
        m_common.messages.showError("Couldn't export the logs", failure.text());
        co_return;
    }
    mac.workspace.reveal({*zip});
}

QCoro::Task<> Diagnostics::writeLogs(QString zip)
{
    Mac &mac = m_common.mac;
    // Lives in the coroutine's frame across every wait, so the folder is still there when the
    // finished zip is read, and it is removed on a throw as well.
    const WorkFolder work(mac);
    // With --keepParent this folder becomes the single top entry of the archive, so unpacking
    // gives a folder named after the zip.
    const QString top = work.path + u'/' + fileTitle(zip);
    const QString made = work.path + "/logs.zip";
    mac.files.makePath(top);
    co_await gather(top);
    mac.files.create(top + "/Summary.txt", logSummary().toUtf8());

    // Runs on a background queue, so the paths are captured by value; `top` and `made` don't
    // depend on the frame.
    const auto pack = [&processes = mac.processes, top, made] {
        return processes.run("/usr/bin/ditto",
                             {"-c", "-k", "--sequesterRsrc", "--keepParent", top, made},
                             std::chrono::minutes(10));
    };
    const auto packed = co_await mac.background.off(m_scope, Background::Queue::General, pack);
    // Without a status there is no exit code to judge, only a problem text; a status other than 0
    // means that ditto ran and failed. Both must be ruled out before the zip is read.
    if (!packed.status) throw PrefsError::io(packed.problem);
    if (*packed.status != 0)
        throw PrefsError::io(
            QStringLiteral("ditto couldn't make the zip (status %1)").arg(*packed.status));
    // The chosen place is first touched here, after packing has succeeded, so a failure before
    // this leaves an earlier file there as it was.
    co_await m_common.reachability.write(m_scope, parentFolder(zip),
                                         [&files = mac.files, writer = m_common.writer, zip, made] {
                                             writer.swapIn(zip, files.read(made));
                                         });
}

QCoro::Task<> Diagnostics::gather(QString folder)
{
    // The file in use may lie among somebody's own ones.
    const QString own = ProTools::prefsFolder(m_common.mac.places), used = m_prefs.now()->path;
    // `filesIn` lists hidden files too, so names with a leading dot are dropped here.
    for (const QString &name : filesIn(own))
        if (!name.startsWith(u'.'))
            co_await copyInto(folder + "/Pro Tools Prefs Folder", own + u'/' + name);
    // Within the usual folder the loop above has already copied it; a second copy would only
    // appear under a numbered name.
    if (parentFolder(used) != own) co_await copyInto(folder + "/Pro Tools Prefs Folder", used);
    // Profiles are sorted by the name of the folder they lie in. Two folders of the same name in
    // different places share one here, and `copyBeside` keeps their files apart.
    for (const StoredProfile &profile : m_library.profiles())
        co_await copyInto(folder + "/Profiles/" + lastComponent(parentFolder(profile.file)),
                          profile.file);
    for (const QString &state : m_prefs.stateFiles())
        co_await copyInto(folder + u'/' + AppName(m_common.mac).display(), state);
    for (const QString &report : recentReports())
        co_await copyInto(folder + "/Crash Reports", report);
}

QStringList Diagnostics::filesIn(const QString &folder) const
{
    QStringList files = Readable::names(m_common.mac.files, folder, FileOps::Hidden::Show);
    // Drops folders and also names whose details can't be read, such as a file that vanished after
    // the listing.
    files.removeIf([&](const QString &name) {
        const auto info = m_common.mac.files.info(folder + u'/' + name);
        return !info || !info->isFile();
    });
    return files;
}

QStringList Diagnostics::recentReports() const
{
    const QString folder = m_common.mac.places.library() + "/Logs/DiagnosticReports";
    const QDateTime weekAgo = m_common.mac.clock.now().addDays(-7);
    const QStringList programs{"Pro Tools", "ProTools", AppName(m_common.mac).display(),
                               "KestovanApp"};
    QStringList reports;
    for (const QString &name : filesIn(folder)) {
        const auto info = m_common.mac.files.info(folder + u'/' + name);
        // Matches the start of the name only, so what follows the program's name doesn't matter;
        // upper and lower case do.
        const auto isOf = [&](const QString &program) { return name.startsWith(program); };
        if (std::any_of(programs.begin(), programs.end(), isOf) && info && info->modified > weekAgo)
            reports << folder + u'/' + name;
    }
    return reports;
}

// Never overwrites: a second "a.txt" becomes "2 a.txt", a third "3 a.txt". The folder is made only
// once there is a file to put in it, so groups without files leave no empty folder in the zip.
static void copyBeside(FileOps &files, const QString &folder, const QString &file)
{
    if (!files.exists(file)) return;
    const QString name = lastComponent(file);
    QString target = folder + u'/' + name;
    for (int count = 2; files.exists(target); ++count)
        target = folder + u'/' + QString::number(count) + ' ' + name;
    files.makePath(folder);
    files.copy(file, target);
}

// The parameters are taken by value because the coroutine can be suspended after the caller's
// temporary strings are gone.
QCoro::Task<> Diagnostics::copyInto(QString folder, QString file)
{
    if (m_common.reachability.isOutOfReach(file)) co_return;
    try {
        co_await m_common.reachability.on(
            m_scope, parentFolder(file),
            [&files = m_common.mac.files, folder, file] { copyBeside(files, folder, file); });
    } catch (const Failure &) {
        // The others still help.
    }
}

QString Diagnostics::logSummary()
{
    m_prefs.reload();
    // The leading colons pick the free function; without them the name would find this method,
    // which takes no arguments.
    return ::logSummary(facts());
}

LogFacts Diagnostics::facts() const
{
    Mac &mac = m_common.mac;
    // Gives nothing both when the key is absent and when its value isn't text.
    const auto info = [&](const char *key) {
        const auto value = mac.application.info(key);
        return value ? value->as<QString>() : std::nullopt;
    };
    const auto prefs = m_prefs.now();
    // Designated initialisers must follow the order in which LogFacts declares its fields, so a
    // new one has to go in at the matching position.
    LogFacts facts{.locale = mac.system.locale(),
                   .zone = mac.clock.zone(),
                   .now = mac.clock.now(),
                   .display = AppName(mac).display(),
                   .version = info("CFBundleShortVersionString"),
                   .build = info("CFBundleVersion"),
                   .mapVersion = m_common.maps.settings.version,
                   .checkedVersions =
                       m_common.maps.settings.checkedVersions.value_or(QStringList()),
                   .proTools = ProTools::installedVersion(mac),
                   .running = m_common.proTools.now().running,
                   .macOS = mac.system.osVersion(),
                   .accessibility = m_common.proTools.accessibilityOK(),
                   .following = m_common.settings.watchSessions.value(),
                   .prefs = *prefs,
                   .currentProfile = m_common.settings.currentProfileName.value(),
                   .lastLoaded = m_common.settings.lastLoadedProfile.value(),
                   .profiles = m_library.profiles().size(),
                   .check = m_prefs.prefsCheck(),
                   .queue = m_prefs.windowQueue(),
                   .learned = m_prefs.learnedByVersion().versions,
                   .messages = m_common.messages.recentMessages()};
    // Compared once before the loop, so that all titles come from the same comparison.
    const auto shown = m_prefs.compare();
    for (const Setting &setting : m_common.maps.settings.settings)
        facts.titles.insert(setting.label, shown->displayTitle(setting));
    for (const SafeWriter::Backup &backup : m_common.writer.backups(prefs->path))
        facts.backups << backupLabel(mac, backup.path);
    return facts;
}
