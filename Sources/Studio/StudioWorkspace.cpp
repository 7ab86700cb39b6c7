#include "Studio/StudioWorkspace.h"

#include "KestovanKit/Base/TextRules.h"
#include "Mac/Plist.h"

#include <QDir>

// Ends in a slash, so a drive's name is appended to it directly.
static const QString ejected = QStringLiteral("/private/ejected/");

// A copy made under the lock, so the caller can go through it while programs come and go.
QList<RunningApp> StudioWorkspace::running() const
{
    const QMutexLocker locked(&m_lock);
    QList<RunningApp> apps;
    for (const Running &running : m_running)
        apps << running.app;
    return apps;
}

// end() leaves m_front as it is, so after the front program has ended no pid matches and the
// answer is empty until another comes forward.
std::optional<RunningApp> StudioWorkspace::frontmost() const
{
    for (const RunningApp &app : running())
        if (app.pid == m_front) return app;
    return {};
}

// Gives back a copy with its callbacks, so that they can be called without the lock. The mutex
// isn't recursive: a callback that called running() or end() under it would hang. For the same
// reason the condition passed in must not call back into the workspace.
std::optional<StudioWorkspace::Running>
StudioWorkspace::find(const std::function<bool(const RunningApp &)> &wanted) const
{
    const QMutexLocker locked(&m_lock);
    for (const Running &running : m_running)
        if (wanted(running.app)) return running;
    return {};
}

// An unknown pid gives false, otherwise the program itself says whether it quits.
bool StudioWorkspace::terminate(qint64 pid)
{
    const auto running = find([=](const RunningApp &app) { return app.pid == pid; });
    return running && running->program.terminate();
}

void StudioWorkspace::activate(qint64 pid)
{
    const auto running = find([=](const RunningApp &app) { return app.pid == pid; });
    if (!running) return;
    // Set before the callback, so a program that asks for frontmost() in it already finds itself.
    m_front = pid;
    if (running->program.activated) running->program.activated();
}

// What can't be read or isn't a dictionary counts as empty, so callers only have to deal with
// missing keys.
static Value::Dictionary information(const FileOps &files, const QString &bundle)
{
    try {
        const auto plist = parsePlist(files.read(bundle + "/Contents/Info.plist", 1 << 20));
        const auto entries = plist ? plist->as<Value::Dictionary>() : std::nullopt;
        if (entries) return *entries;
    } catch (const FileError &) {
        // Not an application.
    }
    return {};
}

std::optional<QString> StudioWorkspace::bundleId(const FileOps &files, const QString &bundle)
{
    return information(files, bundle).value("CFBundleIdentifier", Value(false)).as<QString>();
}

// The first match in the order of the listing wins if two bundles carry the same identifier.
std::optional<QString> StudioWorkspace::application(const QString &wanted) const
{
    try {
        for (const QString &name : m_files.list("/Applications"))
            if (name.endsWith(".app") && bundleId(m_files, "/Applications/" + name) == wanted)
                return "/Applications/" + name;
    } catch (const FileError &) {
        // No applications at all.
    }
    return {};
}

// A running program that can take files is brought forward and given the document, or merely
// brought forward if there is none. One without openFiles is started once more, with the document
// as an argument. False means that nothing is installed for the identifier.
bool StudioWorkspace::open(const QString &application, const QString &document)
{
    const auto id = bundleId(m_files, application);
    const auto running = find([&](const RunningApp &app) { return app.bundleId == id; });
    if (running && running->program.openFiles) {
        activate(running->app.pid);
        if (!document.isEmpty()) running->program.openFiles({document});
        return true;
    }
    // A bundle without an identifier and one without an installed start both end up at constEnd(),
    // so one check covers them.
    const auto start = id ? m_starts.constFind(*id) : m_starts.constEnd();
    if (start == m_starts.constEnd()) return false;
    const Start now = *start; // it may install itself anew
    now(application, document);
    return true;
}

// Leaves a note in m_behind that begin() uses up when the program comes up. The installed start is
// checked first: if open() failed after the note was made, the note would stay and hold back a
// later, ordinary start.
bool StudioWorkspace::openBehind(const QString &application)
{
    const auto id = bundleId(m_files, application);
    if (!id || !m_starts.contains(*id)) return false;
    if (!running(*id).isEmpty()) return true;
    m_behind << *id;
    return open(application);
}

// The scheme is compared as it stands, so it has to arrive in the lower case that openUrl() gives
// it.
static bool takes(const Value::Dictionary &information, const QString &scheme)
{
    const auto types = information.value("CFBundleURLTypes", Value(false)).as<Value::List>();
    for (const Value &type : types.value_or(Value::List())) {
        const auto entries = type.as<Value::Dictionary>().value_or(Value::Dictionary());
        const auto schemes = entries.value("CFBundleURLSchemes", Value(false)).as<Value::List>();
        if (schemes && schemes->contains(Value(scheme))) return true;
    }
    return false;
}

std::optional<QString> StudioWorkspace::takerOf(const QString &scheme) const
{
    try {
        for (const QString &name : m_files.list("/Applications")) {
            const auto about = information(m_files, "/Applications/" + name);
            if (takes(about, scheme)) return about.value("CFBundleIdentifier", "").as<QString>();
        }
    } catch (const FileError &) {
        // No applications at all.
    }
    return {};
}

// Addresses for the browser and System Settings are merely recorded. With others the part before
// the first colon picks the program: "Abc:x" looks for a taker of "abc". False means that nobody
// took it, and then nothing is recorded.
bool StudioWorkspace::openUrl(const QString &url)
{
    const QString scheme = url.section(u':', 0, 0).toLower();
    if (scheme != u"https" && scheme != u"http" && scheme != u"x-apple.systempreferences") {
        const auto id = takerOf(scheme);
        const auto running = find([&](const RunningApp &app) { return app.bundleId == id; });
        if (running && running->program.openUrl) {
            activate(running->app.pid);
            running->program.openUrl(url);
        } else if (id && m_starts.contains(*id)) {
            // Kept before the start, because the start may call begin() at once, and that is where
            // the kept URLs are handed over.
            m_kept[*id].urls << url;
            m_starts.value (*id)(application(*id).value_or(QString()), {});
        } else {
            return false;
        }
    }
    // Recorded before the notification, so whoever listens finds it as the last entry.
    openedUrls << url;
    showsUrl.notify();
    return true;
}

// The whole selection is recorded, but only the folder of its first path is shown.
void StudioWorkspace::reveal(const QStringList &paths)
{
    revealed << paths;
    if (showFolder && !paths.isEmpty()) showFolder(parentFolder(paths.first()));
}

void StudioWorkspace::openFolder(const QString &folder)
{
    openedFolders << folder;
    if (showFolder) showFolder(folder);
}

QStringList StudioWorkspace::volumes() const
{
    QStringList found;
    try {
        for (const QString &name : m_files.list("/Volumes"))
            found << "/Volumes/" + name;
    } catch (const FileError &) {
        // No drive was ever there.
    }
    return found;
}

// The program is listed and, unless it starts behind, in front before launched is told, so
// listeners find it there. Only then come the kept URLs, and after them the kept files.
qint64 StudioWorkspace::begin(const QString &bundleId, const QString &name, Program program)
{
    // Taken out, not just read, so a second start doesn't open the same things again.
    const Kept kept = m_kept.take(bundleId);
    RunningApp app;
    {
        const QMutexLocker locked(&m_lock);
        app = {m_nextPid++, bundleId, name};
        m_running.append({app, program});
    }
    if (!m_behind.removeOne(bundleId)) m_front = app.pid;
    launched.notify(app);
    for (const QString &url : kept.urls)
        if (program.openUrl) program.openUrl(url);
    if (!kept.files.isEmpty() && program.openFiles) program.openFiles(kept.files);
    return app.pid;
}

// An unknown pid does nothing, so ending a program twice is told once. Listeners are told after
// the lock is released, as they may ask what is running.
void StudioWorkspace::end(qint64 pid)
{
    std::optional<RunningApp> app;
    {
        const QMutexLocker locked(&m_lock);
        // The loop stops as soon as one is taken out, before the shifted indexes could matter.
        for (qsizetype i = 0; i < m_running.size() && !app; ++i)
            if (m_running[i].app.pid == pid) app = m_running.takeAt(i).app;
    }
    if (app) terminated.notify(*app);
}

// A drive isn't made or moved by the Mac's own file calls: it appears and goes whole.
void StudioWorkspace::mount(const QString &name)
{
    const QString path = "/Volumes/" + name;
    // Already there: no second notification.
    if (m_files.exists(path)) return;
    m_files.makePath("/Volumes");
    // The rename brings back a drive ejected earlier with its contents. If there is none it fails,
    // and an empty folder serves as a new drive.
    if (!QFile::rename(m_files.real(ejected + name), m_files.real(path)))
        QDir().mkpath(m_files.real(path));
    mounted.notify(path);
}

// Only a rename that worked is told, so ejecting a drive that isn't mounted stays silent.
void StudioWorkspace::eject(const QString &name)
{
    m_files.makePath(ejected);
    if (QFile::rename(m_files.real("/Volumes/" + name), m_files.real(ejected + name)))
        unmounted.notify("/Volumes/" + name);
}
