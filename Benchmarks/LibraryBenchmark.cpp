#include "KestovanApp/Model/AppModel.h"
#include "ProfileOf.h"
#include "Stall.h"
#include "Studio/Studio.h"

#include <QTemporaryDir>
#include <benchmark/benchmark.h>

// 500 people with a profile of 500 settings each, and a drive with a differing copy of every one.
// Profiles are read in the background: what counts is how long the main thread is held at once. A
// window that draws 60 times a second has 16 ms.

namespace {

constexpr int people = 500;
const QString rig = "/Users/anna/Documents/Kestovan/Profiles", drive = "/Volumes/TRAVEL/Profiles";

QString fileOf(const QString &folder, int person)
{
    return folder + QString("/Person %1.kestovan").arg(person);
}

struct Desk {
    QTemporaryDir folder;
    Studio studio{folder.path()};
    AppModel model{studio.mac, Maps()};
    int changes = 0;

    Desk()
    {
        studio.workspace.mount("TRAVEL");
        for (int person = 0; person < people; ++person) {
            put(rig, person, {});
            put(drive, person, "2026.3");
        }
    }
    void put(const QString &folder, int person, const std::optional<QString> &version)
    {
        Profile profile = profileOf(QString("Person %1").arg(person), 500, person);
        profile.proToolsVersion = version;
        studio.files.put(fileOf(folder, person), encode(profile));
    }
    // In seconds: the longest time for which nothing else could happen.
    double longestHold(const std::function<void()> &work)
    {
        const double first = mainThreadSeconds(work);
        return std::max(first, longestStall([this] { return !studio.background.busy(); }));
    }
};

void listFirst(benchmark::State &state)
{
    for (auto _ : state) {
        Desk desk;
        state.SetIterationTime(desk.longestHold([&] { desk.model.library.refresh(); }));
    }
}

void aDriveComes(benchmark::State &state)
{
    for (auto _ : state) {
        Desk desk;
        desk.longestHold([&] { desk.model.library.refresh(); });
        state.SetIterationTime(desk.longestHold([&] {
            desk.model.library.addLocation(drive, true);
            desk.model.drives.checkCopies();
        }));
    }
}

void listAfterAChange(benchmark::State &state)
{
    Desk desk;
    desk.longestHold([&] { desk.model.library.addLocation(drive, true); });
    std::atomic<int> read = 0;
    desk.studio.files.onCall = [&](StudioFiles::Call call, const QString &path) {
        read += call == StudioFiles::Call::Read && path.endsWith(".kestovan");
    };
    for (auto _ : state) {
        desk.put(rig, 7, QString::number(++desk.changes));
        state.SetIterationTime(desk.longestHold([&] { desk.model.library.refresh(); }));
    }
    state.counters["profilesRead"] = benchmark::Counter(read, benchmark::Counter::kAvgIterations);
    desk.studio.files.onCall = {};
}

BENCHMARK(listFirst)->UseManualTime()->Iterations(5)->Unit(benchmark::kMillisecond);
BENCHMARK(aDriveComes)->UseManualTime()->Iterations(5)->Unit(benchmark::kMillisecond);
BENCHMARK(listAfterAChange)->UseManualTime()->Iterations(20)->Unit(benchmark::kMillisecond);

} // namespace
