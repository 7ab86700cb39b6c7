#include "KestovanKit/Preferences/PrefsWriter.h"
#include "KestovanKit/Preferences/ProTools.h"
#include "Studio/Samples/PrefsSample.h"
#include "Studio/Studio.h"

#include <QElapsedTimer>
#include <QTemporaryDir>
#include <benchmark/benchmark.h>

// Every setting of a 5 MB preferences file is changed: read, plan, back up, write, read back. As
// a multiple of copying the file to disk twice; at most three times, as it waits for the disk five
// times against two. A power cut leaves the old or the new preferences and a backup that is found
// again only with each of them: for the backup, for the list of where all backups came from, for
// the names of both, which share one, for the new preferences, and for their taking the old ones'
// place.
static void wholeProfileLoad(benchmark::State &state)
{
    QTemporaryDir folder;
    Studio studio(folder.path());
    studio.useResources(KESTOVAN_RESOURCES);

    const QString prefs = ProTools::defaultPrefs(studio.places);
    studio.files.makePath(ProTools::prefsFolder(studio.places));
    const QByteArray bytes = PrefsSample::large().bytes(studio.mac);
    studio.files.create(prefs, bytes);

    const MergeEngine engine(SettingsMap::bundled(studio.mac), {});
    const auto schema = BlockSchema::bundled(studio.mac);
    SafeWriter backups(studio.mac);
    PrefsWriter writer(studio.mac, backups, engine, schema, prefs);
    const SavedPreferences fresh = engine.capture(PrefsFile(bytes, schema)).preferences;
    SavedPreferences changed = fresh;
    for (const Setting &setting : engine.map().settings)
        for (const QStringList &value : setting.values)
            if (value != setting.factory) changed.settings[setting.label].spans = value;

    qint64 copying = 0, loading = 0;
    bool isFresh = true;
    for (auto _ : state) {
        QElapsedTimer timer;
        timer.start();
        for (const char *copy : {"/copy 1", "/copy 2"})
            studio.files.copy(prefs, copy);
        copying += timer.nsecsElapsed();
        for (const char *copy : {"/copy 1", "/copy 2"})
            studio.files.remove(copy);

        timer.start();
        const PrefsFile now = PrefsFile::read(studio.files, prefs, schema);
        const auto plan = engine.plan(isFresh ? changed : fresh, now, {});
        writer.write(plan, now, "");
        if (!writer.notAsWritten(plan, PrefsFile::read(studio.files, prefs, schema)).isEmpty())
            state.SkipWithError("It wasn't written.");
        loading += timer.nsecsElapsed();
        isFresh = !isFresh;
        state.counters["changes"] = double(plan.changes.size());
    }
    state.counters["ratio"] = double(loading) / double(copying);
}
BENCHMARK(wholeProfileLoad)->Unit(benchmark::kMillisecond)->MinTime(2);
