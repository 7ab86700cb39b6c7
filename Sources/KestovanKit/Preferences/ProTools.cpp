/*
 * Finds Pro Tools' preferences, its process and its version through the Mac's services, and
 * compares releases. isRunning() rests on process(), and prefsWritten() asks it again at each look
 * at the file. Versions are compared by their first two numbers through release().
 */
#include "KestovanKit/Preferences/ProTools.h"

#include "KestovanKit/Base/TextRules.h"
#include "Mac/Plist.h"

using namespace std::chrono_literals;

// The two numbers that name a release: 2024.6 of "2024.6.1".
static std::pair<qint64, qint64> release(const QString &version)
{
    // A missing or unreadable part counts as 0, so "2024" equals "2024.0".
    const QStringList parts = version.split(u'.');
    return {parseInt64(parts[0]).value_or(0), parseInt64(parts.value(1)).value_or(0)};
}

QString ProTools::prefsFolder(const Places &places)
{
    return places.preferences() + "/Avid/Pro Tools";
}

QString ProTools::defaultPrefs(const Places &places)
{
    return prefsFolder(places) + "/Pro Tools Prefs";
}

qint64 ProTools::process(const Workspace &workspace)
{
    for (const RunningApp &app : workspace.running())
        if (app.bundleId == bundleId || app.name == u"Pro Tools") return app.pid;
    return 0;
}

bool ProTools::isRunning(const Workspace &workspace)
{
    return process(workspace) != 0;
}

QCoro::Task<bool> ProTools::prefsWritten(Mac &mac, Scope &scope)
{
    const QString prefs = defaultPrefs(mac.places);
    co_await mac.clock.sleep(scope, 2s);
    std::optional<FileInfo> before;
    // After the first 2 seconds, 56 looks half a second apart make about 30 seconds at most.
    for (int looks = 0; looks < 56 && !isRunning(mac.workspace); ++looks) {
        const auto now = mac.files.target(prefs);
        // Two looks in a row must find the same file with something in it; the first look has
        // nothing to match.
        if (now && now->size > 0 && now == before) break;
        before = now;
        co_await mac.clock.sleep(scope, 500ms);
    }
    // Running out of looks also gives true, provided that Pro Tools isn't running.
    co_return !isRunning(mac.workspace);
}

std::optional<QString> ProTools::installedVersion(const AnyThread &mac)
{
    const auto application = mac.workspace.application(bundleId);
    if (!application) return {};
    try {
        const auto plist =
            parsePlist(mac.files.read(*application + "/Contents/Info.plist", 1 << 20));
        const auto entries = plist ? plist->as<Value::Dictionary>() : std::nullopt;
        const auto version = entries ? entries->constFind("CFBundleShortVersionString")
                                     : Value::Dictionary::const_iterator();
        // Without entries the iterator is a default one that mustn't be compared, so entries is
        // tested first.
        if (entries && version != entries->constEnd()) return version->as<QString>();
    } catch (const FileError &) {
        // An application without its information file has no version.
    }
    return {};
}

bool ProTools::isOlder(const QString &version, const QStringList &than)
{
    // all_of is true for an empty list, hence the test before it. Numbers are compared, not text:
    // 2024.6 is older than 2024.10.
    return !than.isEmpty() && std::all_of(than.begin(), than.end(), [&](const QString &other) {
        return release(version) < release(other);
    });
}

bool ProTools::sameRelease(const QString &a, const QString &b)
{
    return release(a) == release(b);
}
