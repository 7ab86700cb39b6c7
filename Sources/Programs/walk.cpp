// Shows on a fresh studio Mac what the library can do, as long as there is no window for it.
#include "KestovanKit/Preferences/PrefsWriter.h"
#include "KestovanKit/Preferences/ProTools.h"
#include "Mac/Studio/FurnishedStudio.h"

#include <QCoreApplication>
#include <QTemporaryDir>
#include <QTextStream>

// Captures a profile, lets proTools change some settings, then plans and writes the way back to
// the profile. Each stage relies on the file that the one before left, so the order matters.
static void walk(Studio &studio, QTextStream &out)
{
    furnish(studio);
    const QString prefs = ProTools::defaultPrefs(studio.places);
    const auto schema = BlockSchema::bundled(studio.mac);
    // The file is read anew at each use, because it changes in between.
    const auto read = [&] { return PrefsFile::read(studio.files, prefs, schema); };
    const MergeEngine engine(SettingsMap::bundled(studio.mac),
                             ProTools::installedVersion(studio.mac));
    const Profile anna = engine.capture(read(), "Anna", studio.clock.now()).profile;
    out << "Anna's profile holds " << anna.settings.size() << " settings of Pro Tools "
        << *engine.proToolsVersion() << ".\n";

    studio.proTools.start();
    studio.runUntil([&] { return studio.proTools.isRunning(); });
    // Just the first span of each is held, with every byte set to 1: a span of 2 bytes gets 01 01.
    for (const Setting &setting : engine.map().settings)
        if (setting.isMergeable() && setting.title.startsWith("Draw "))
            studio.proTools.hold(setting.spans[0], QByteArray(setting.spans[0].length, '\1'));
    studio.proTools.quit();
    // The plan has to see the file as it is after the quit, so the process must be gone first.
    studio.runUntil([&] { return studio.proTools.pid() == 0; });

    const auto plan = engine.plan(anna, read(), {});
    out << "Somebody else worked in Pro Tools. Now these differ:\n";
    for (const auto &change : plan.changes)
        out << "  " << change.setting.label << ": "
            << change.setting.describe(change.fromHex).value_or("?") << " -> "
            << change.setting.describe(change.toHex).value_or("?") << '\n';

    SafeWriter backups(studio.mac);
    PrefsWriter writer(studio.mac, backups, engine, schema, prefs);
    const UndoInfo undo = writer.write(plan, read(), "before loading Anna");
    // The count comes from a new plan against the file just written, so settings that still differ
    // would show.
    out << "Anna's profile is loaded; " << engine.plan(anna, read(), {}).changes.size()
        << " settings differ. The earlier file is kept as\n  " << undo.prefs << '\n';
}

int main(int argc, char *argv[])
{
    const QCoreApplication program(argc, argv);
    // Declared before the studio, so the folder is removed after the studio is destroyed.
    const QTemporaryDir folder;
    Studio studio(folder.path());
    studio.useResources(KESTOVAN_RESOURCES);
    QTextStream out(stdout);
    try {
        walk(studio, out);
        return 0;
    } catch (const Failure &failure) {
        out << failure.text() << '\n';
        return 1;
    }
}
