#include "KestovanApp/Features/Main/Sidebar.h"
#include "ProfileOf.h"
#include "Studio/Studio.h"

#include <QTemporaryDir>
#include <benchmark/benchmark.h>

// 100 people with five copies each of their profile, of 500 settings, in five folders. After a
// change of one, only that is read; listing them anew and describing the sidebar must stay below
// what a person notices: 100 ms together.

namespace {

Profile sample(int person)
{
    return profileOf(QString("Person %1").arg(person), 500, person);
}

struct Desk {
    QTemporaryDir folder;
    Studio studio{folder.path()};
    AppModel model{studio.mac, Maps()};
    int changes = 0;

    Desk()
    {
        for (int person = 0; person < 100; ++person) {
            const QByteArray bytes = encode(sample(person));
            for (int place = 0; place < 5; ++place)
                studio.files.put(file(place, person), bytes);
        }
        Value::List places;
        for (int place = 1; place < 5; ++place)
            places << QString("/Users/anna/Place %1").arg(place);
        studio.defaults.set("profileLocations", places);
    }
    static QString file(int place, int person)
    {
        const QString folder = place ? QString("/Users/anna/Place %1").arg(place)
                                     : "/Users/anna/Documents/Kestovan/Profiles";
        return folder + QString("/Person %1.kestovan").arg(person);
    }
};

void listFirst(benchmark::State &state)
{
    for (auto _ : state) {
        state.PauseTiming();
        auto desk = std::make_unique<Desk>();
        state.ResumeTiming();
        desk->model.library.refresh();
        state.PauseTiming();
        desk.reset();
        state.ResumeTiming();
    }
}

void listAfterAChange(benchmark::State &state)
{
    Desk desk;
    desk.model.library.refresh();
    std::atomic<int> read = 0;
    desk.studio.files.onCall = [&](StudioFiles::Call call, const QString &path) {
        read += call == StudioFiles::Call::Read && path.endsWith(".kestovan");
    };
    for (auto _ : state) {
        state.PauseTiming();
        Profile changed = sample(7);
        changed.proToolsVersion = QString::number(++desk.changes);
        desk.studio.files.put(Desk::file(3, 7), encode(changed));
        state.ResumeTiming();
        desk.model.library.refresh();
        benchmark::DoNotOptimize(sidebar(desk.model, sidebarState(desk.model)));
    }
    state.counters["profilesRead"] = benchmark::Counter(read, benchmark::Counter::kAvgIterations);
    desk.studio.files.onCall = {};
}

BENCHMARK(listFirst)->Unit(benchmark::kMillisecond);
BENCHMARK(listAfterAChange)->Unit(benchmark::kMillisecond);

} // namespace
