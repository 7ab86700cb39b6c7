/*
 * Compares a full plug-in inventory with the bare file reading it can't do without. Both run one
 * after the other in every iteration over the same installed samples, and the result is the
 * counter "ratio", while the reported time covers both together.
 */
#include "KestovanKit/Plugins/PluginBundle.h"
#include "KestovanKit/Plugins/PluginInventory.h"
#include "Studio/Samples/PluginSamples.h"

#include <QElapsedTimer>
#include <QTemporaryDir>
#include <benchmark/benchmark.h>

// A scan of 1,500 plug-ins, as a multiple of reading their information files and executables'
// beginnings alone.
static void scanOfManyPlugins(benchmark::State &state)
{
    QTemporaryDir folder;
    Studio studio(folder.path());
    PluginSamples::installMany(studio.files, 1500);
    const PluginInventory::Paths paths;
    const QStringList bundles = PluginInventory::aaxFiles(studio.files, paths.plugIns);

    // Starting from the largest value, the first round always replaces it. Taking the minimum
    // drops rounds that something else slowed down: 9, 7 and 8 ms count as 7.
    qint64 reading = INT64_MAX, scanning = INT64_MAX; // the best of each
    for (auto _ : state) {
        QElapsedTimer timer;
        timer.start();
        for (const QString &bundle : bundles) {
            const QString path = paths.plugIns + '/' + bundle;
            const Value::Dictionary info = PluginInventory::info(studio.files, path);
            benchmark::DoNotOptimize(PluginInventory::archs(studio.files, path, info));
        }
        reading = std::min(reading, timer.nsecsElapsed());
        timer.start();
        benchmark::DoNotOptimize(PluginInventory::read(studio.mac, "id", "Rig", paths, {}));
        scanning = std::min(scanning, timer.nsecsElapsed());
    }
    state.counters["ratio"] = double(scanning) / double(reading);
}
BENCHMARK(scanOfManyPlugins)->Unit(benchmark::kMillisecond);
