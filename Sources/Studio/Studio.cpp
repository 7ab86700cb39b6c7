/*
 * Sets up a studio Mac in a folder, joins its parts and drives it until a condition holds. The
 * constructor makes the basic folders and sets callbacks on scripts, events, workspace and
 * processes, which lead to the finder, the settings readers and ditto. These callbacks keep
 * `this`, so a studio must stay where it was built.
 */
#include "Studio/Studio.h"

#include "Studio/StudioDitto.h"

#include <QCoreApplication>
#include <QDir>
#include <QTimer>
#include <QUuid>

QString StudioSystem::uuid()
{
    return QUuid::createUuid().toString(QUuid::WithoutBraces).toUpper();
}

static QString madeRoot(const QString &root, const QString &home)
{
    for (const QString &folder :
         {home + "/Documents", home + "/Desktop", home + "/Downloads",
          home + "/Library/Application Support", home + "/Library/Preferences",
          QString("/Applications"), QString("/Library/Application Support"),
          QString("/Users/Shared"), QString("/Volumes"), QString("/private/tmp")})
        QDir().mkpath(root + folder);
    return QDir(root).absolutePath();
}

Studio::Studio(const QString &root, StudioClock::Time time, const QString &home)
    : clock(time), files(madeRoot(root, home), home, clock), places(home), application(files),
      defaults(files, places.preferences()), workspace(files)
{
    // The screen is built from proTools and after it, so it can only be handed over here.
    proTools.screen = proToolsScreen;
    scripts.interpreter = [this](const QString &script) { return finder.run(script); };
    events.pressed = [this](const StudioEvents::Key &key) { finder.press(key); };
    workspace.showFolder = [this](const QString &folder) { finder.reveal(folder); };
    processes.tools.insert("/usr/bin/killall", [this](const QStringList &arguments) {
        if (arguments != QStringList{"Dock"}) return 1; // no such process
        dock.read();
        return 0;
    });
    processes.tools.insert("/System/Library/PrivateFrameworks/SystemAdministration.framework"
                           "/Resources/activateSettings",
                           [this](const QStringList &) {
                               inputSettings.read();
                               return 0;
                           });
    processes.tools.insert(
        "/usr/bin/ditto", [this](const QStringList &arguments) { return ditto(files, arguments); });
}

// Needs an absolute folder: the links keep the path as given, and a relative one would be looked
// up from Resources. Links of an earlier call are removed, but not their targets.
void Studio::useResources(const QString &folder)
{
    QDir resources(files.real(application.path + "/Contents/Resources"));
    resources.removeRecursively();
    resources.mkpath(".");
    for (const QFileInfo &file :
         QDir(folder).entryInfoList(QDir::AllEntries | QDir::NoDotAndDotDot))
        QFile::link(file.filePath(), resources.filePath(file.fileName()));
}

void Studio::runUntil(const std::function<bool()> &done)
{
    QTimer wake; // `done` may hang on something that is no event
    while (!done()) {
        QCoreApplication::processEvents();
        if (done()) return;
        // Time moved by hand steps only when no background work is pending beyond what `files`
        // holds up. With 3 pending and 2 held up the loop waits, about 50 ms at most; with 2 and 2
        // it steps the clock. A clock that runs by itself always waits here and doesn't reach the
        // throw.
        if (!clock.byHand() || background.pending() > files.heldUp()) {
            wake.start(50);
            QCoreApplication::processEvents(QEventLoop::WaitForMoreEvents);
        } else if (!clock.step()) {
            throw Failure("Nothing is left that could happen.");
        }
    }
}
